#include "pdf/font/cmaps/cmap.h"

#include <algorithm>
#include <numeric>
#include <ranges>

#include "pdf/font/cmaps/cmap_registry.h"
#include "pdf/font/cmaps/package_format.h"

namespace {

uint8_t NextByte(std::string_view bytes, size_t& offset) {
  const size_t at = offset++;
  return at < bytes.size() ? bytes[at] : 0;
}

// How many of the bytes, from the first on, lie within the range.
size_t MatchingBytes(const CodeSpaceRange& range, base::ByteSpan code) {
  size_t i = 0;
  while (i < code.size() && code[i] >= range.lower[i] && code[i] <= range.upper[i]) ++i;
  return i;
}

}  // namespace

bool CJXQPDF_CMap::LoadPredefined(CJXQPDF_CMapRegistry& registry, std::string_view name, int depth) {
  name_ = name;
  vertical_ = name.ends_with('V');
  if (name == "Identity-H" || name == "Identity-V") {
    coding_ = CMapCoding::kIdentity;
    return loaded_by_name_ = true;
  }
  AdoptDescription(name.size() > 2 ? name.substr(0, name.size() - 2) : name);

  const CJXQPDF_FontPackage* package = registry.GetPackage();
  const std::optional<CJXQPDF_PackageBlob> entry = package ? package->ReadEntry(name) : std::nullopt;
  if (!entry) return false;
  const std::string_view used_name = ReadPackageEntry(*entry);
  if (!used_name.empty()) used_cmap_ = registry.GetPredefinedCMap(used_name, depth + 1);
  return loaded_by_name_ = true;
}

void CJXQPDF_CMap::AdoptDescription(std::string_view name) {
  const auto* row = std::ranges::find(pdf::kPredefinedCMaps, name, &pdf::PredefinedCMap::name);
  if (row == std::end(pdf::kPredefinedCMaps)) return;
  charset_ = row->charset;
  coding_ = row->coding;
  for (const auto& [first, last] : row->lead_bytes) {
    for (int byte = first; first != 0 && byte <= last; ++byte) lead_bytes_.set(byte);
  }
  if (lead_bytes_.any()) scheme_ = CMapCodeScheme::kLeadBytes;
}

// Returns the name of the CMap that the entry uses.
std::string_view CJXQPDF_CMap::ReadPackageEntry(const CJXQPDF_PackageBlob& entry) {
  using namespace pdf::package;
  direct_map_.resize(kDirectCodes);
  const uint32_t format = entry.Number(kFormatAt, 1);
  if (format != kRunFormat && format != kRangeFormat) return {};

  const size_t item_size = format == kRunFormat ? sizeof(uint16_t) : kRangeSize;
  const uint64_t start = entry.Number(kDataOffsetAt);
  const uint64_t size = uint64_t{entry.Number(kCountAt)} * item_size;
  const base::ByteSpan data = entry.Slice(start, size);
  const auto word = [&](size_t at) { return static_cast<uint32_t>(base::LittleEndian(data.subspan(at, 2))); };
  uint32_t next_code = entry.Number(kFirstIndexAt);
  for (size_t at = 0; at < data.size(); at += item_size) {
    if (format == kRunFormat) {
      MapDirectly(next_code++, 1, word(at));
    } else {
      MapDirectly(word(at), word(at + 2), word(at + 4));
    }
  }
  return base::AsText(entry.Slice(start + size + sizeof(uint32_t), entry.Number(start + size)));
}

void CJXQPDF_CMap::MapDirectly(uint32_t first_code, uint32_t count, uint32_t first_cid) {
  if (uint64_t{first_code} + count > kDirectCodes) return;
  const auto first = direct_map_.begin() + first_code;
  std::iota(first, first + count, static_cast<uint16_t>(first_cid));
}

uint16_t CJXQPDF_CMap::CIDFromCharCode(uint32_t code) const {
  if (direct_map_.empty()) return static_cast<uint16_t>(code);
  uint16_t cid = 0;
  if (code < kDirectCodes) {
    cid = direct_map_[code];
  } else {
    const auto behind = std::ranges::upper_bound(long_codes_, code, {}, &LongCodeRange::first);
    if (behind != long_codes_.begin() && code <= behind[-1].last)
      cid = behind[-1].cid + (code - behind[-1].first);
  }
  return cid == 0 && used_cmap_ ? used_cmap_->CIDFromCharCode(code) : cid;
}

uint32_t CJXQPDF_CMap::GetNextChar(std::string_view bytes, size_t& offset) const {
  if (scheme_ == CMapCodeScheme::kRanges) return ReadCodeByRanges(bytes, offset);
  const uint32_t first = NextByte(bytes, offset);
  const bool has_second = scheme_ == CMapCodeScheme::kTwoBytes || lead_bytes_[first];
  return has_second ? first << 8 | NextByte(bytes, offset) : first;
}

uint32_t CJXQPDF_CMap::ReadCodeByRanges(std::string_view bytes, size_t& offset) const {
  std::array<uint8_t, CodeSpaceRange::kLongestCode> read;
  for (size_t size = 1; size <= read.size(); ++size) {
    read[size - 1] = NextByte(bytes, offset);
    const base::ByteSpan code(read.data(), size);
    // Ranges of several lengths may share their first bytes, so a whole match counts first.
    const CodeSpaceRange* best = nullptr;
    size_t best_match = 0;
    for (const CodeSpaceRange& range : code_space_ | std::views::reverse) {
      const size_t match = range.size >= size ? MatchingBytes(range, code) : 0;
      if (match <= best_match) continue;
      best = &range;
      best_match = match;
    }
    if (!best) break;
    if (best->size == size) return static_cast<uint32_t>(base::BigEndian(code));
  }
  return 0;
}

size_t CJXQPDF_CMap::CountChar(std::string_view bytes) const {
  if (scheme_ == CMapCodeScheme::kOneByte) return bytes.size();
  if (scheme_ == CMapCodeScheme::kTwoBytes) return (bytes.size() + 1) / 2;
  size_t count = 0;
  for (size_t offset = 0; offset < bytes.size(); ++count) GetNextChar(bytes, offset);
  return count;
}

int CJXQPDF_CMap::GetCharSize(uint32_t code) const {
  if (scheme_ == CMapCodeScheme::kOneByte) return 1;
  if (scheme_ == CMapCodeScheme::kTwoBytes) return 2;
  return code <= 0xFF ? 1 : code <= 0xFFFF ? 2 : code <= 0xFFFFFF ? 3 : 4;
}

int CJXQPDF_CMap::GetWrittenSize(uint32_t code) const {
  return scheme_ == CMapCodeScheme::kRanges && code <= 0xFF ? GetCodeSizeFromRanges(code) : GetCharSize(code);
}

int CJXQPDF_CMap::GetCodeSizeFromRanges(uint8_t code) const {
  const std::array<uint8_t, CodeSpaceRange::kLongestCode> padded{0, 0, 0, code};
  size_t size = 1;
  for (const CodeSpaceRange& range : code_space_) {
    if (MatchingBytes(range, base::ByteSpan(padded).last(range.size)) == range.size)
      size = std::max(size, range.size);
  }
  return static_cast<int>(size);
}

void CJXQPDF_CMap::WriteCode(uint32_t code, std::string& bytes) const {
  for (int i = GetWrittenSize(code); i-- > 0;) bytes += static_cast<char>(code >> (8 * i));
}
