#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/font/cmaps/cid_charset.h"
#include "pdf/font/cmaps/predefined_cmaps.h"

class CJXQPDF_CMapRegistry;
class CJXQPDF_PackageBlob;

// How a string is cut into codes.
enum class CMapCodeScheme : uint8_t { kOneByte = 0, kTwoBytes = 1, kLeadBytes = 2, kRanges = 3 };

// The codes of one length whose bytes each lie between two bounds.
struct CodeSpaceRange {
  static constexpr size_t kLongestCode = 4;

  size_t size = 0;
  std::array<uint8_t, kLongestCode> lower{}, upper{};
};

// Cuts the strings of a composite font into character codes, and maps these to CIDs. It is filled
// once; one that could not be filled has two-byte codes that are their own CIDs.
class CJXQPDF_CMap {
 public:
  bool LoadPredefined(CJXQPDF_CMapRegistry& registry, std::string_view name, int depth = 0);
  void LoadEmbedded(CJXQPDF_CMapRegistry& registry, std::string_view text);
  void SetVertical(bool vertical) { vertical_ = vertical; }

  const std::string& GetName() const { return name_; }  // empty if embedded
  bool IsLoadedByName() const { return loaded_by_name_; }
  bool IsVertical() const { return vertical_; }
  bool HasDirectMap() const { return !direct_map_.empty(); }
  CIDCharset GetCharset() const { return charset_; }
  CMapCoding GetCoding() const { return coding_; }

  uint16_t CIDFromCharCode(uint32_t code) const;

  // Always advances `offset`; bytes beyond the end read as 0.
  uint32_t GetNextChar(std::string_view bytes, size_t& offset) const;
  size_t CountChar(std::string_view bytes) const;
  int GetCharSize(uint32_t code) const;     // as the code's value suggests
  int GetWrittenSize(uint32_t code) const;  // with the leading zeros that the code space asks for
  void WriteCode(uint32_t code, std::string& bytes) const;

 private:
  friend class CJXQPDF_CMapParser;
  static constexpr uint32_t kDirectCodes = 0x10000;

  struct LongCodeRange {
    uint32_t first, last;
    uint16_t cid;
  };

  void AdoptDescription(std::string_view name);
  std::string_view ReadPackageEntry(const CJXQPDF_PackageBlob& entry);
  void MapDirectly(uint32_t first_code, uint32_t count, uint32_t first_cid);
  uint32_t ReadCodeByRanges(std::string_view bytes, size_t& offset) const;
  int GetCodeSizeFromRanges(uint8_t code) const;

  std::string name_;
  bool loaded_by_name_ = false;
  bool vertical_ = false;
  CIDCharset charset_ = CIDCharset::kUnknown;
  CMapCoding coding_ = CMapCoding::kUnknown;
  CMapCodeScheme scheme_ = CMapCodeScheme::kTwoBytes;
  std::bitset<256> lead_bytes_;
  std::vector<CodeSpaceRange> code_space_;
  std::vector<uint16_t> direct_map_;               // by code; empty or kDirectCodes long
  std::vector<LongCodeRange> long_codes_;          // sorted
  std::shared_ptr<const CJXQPDF_CMap> used_cmap_;  // asked where this one has CID 0
};
