#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/wide_string.h"

class CJXQPDF_CIDToUnicodeMap;

// The text that each character code of a font stands for.
class CJXQPDF_ToUnicodeMap {
 public:
  // Adds what a "ToUnicode" stream says; of two entries for a code the later holds.
  void Parse(std::string_view text);

  CJXQ_WideString Lookup(uint32_t code) const;  // empty if there is none
  uint32_t ReverseLookup(char16_t unit) const;  // the lowest code for exactly this unit; 0 if there is none
  size_t CountCodesFor(char16_t unit) const;
  std::vector<uint32_t> GetCodes() const;

  void Set(uint32_t code, std::u16string_view text);
  bool IsChanged() const { return changed_; }  // by Set
  void ClearChanged() { changed_ = false; }

 private:
  friend class CJXQPDF_ToUnicodeParser;
  static constexpr uint32_t kFirstLongText = 0x10000;

  // Codes whose texts count on, as they stand in the file: a few bytes there may speak for all codes.
  struct Range {
    bool Contains(uint32_t code) const { return first <= code && code <= last; }
    // Returns whether one of its codes stands for just this unit; then that is the code.
    std::optional<uint32_t> FindCode(char16_t unit) const;

    uint32_t first, last;
    uint32_t start;  // the code whose text is `value`
    uint32_t value;  // one unit, or kFirstLongText + an index into long_texts_
  };

  void Append(uint32_t first, uint32_t last, std::u16string_view text);
  void SortRanges();

  std::vector<Range> ranges_;  // sorted and apart
  std::vector<std::u16string> long_texts_;
  std::shared_ptr<const CJXQPDF_CIDToUnicodeMap> fallback_;  // takes codes for CIDs
  bool changed_ = false;
};
