/*
 * Changes how large a font's letters come out by rewriting its units per em and leaving the
 * outlines alone: a glyph 500 units wide fills half of an em of 1000, but a quarter of one of
 * 2000. WithUnitsPerEm patches the "head" table, and for a CFF font also has WithFontMatrix
 * rebuild the top dictionary, whose matrix states the same scale. That moves what follows the
 * dictionary, so the offsets in it are shifted. The new CFF table goes to the end of the file, and
 * its directory entry is redirected there.
 */
#include "pdf/font/faces/scaled_font_file.h"

#include <algorithm>
#include <array>
#include <bit>
#include <charconv>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace {

using base::Bytes;
using base::ByteSpan;

// Returns less than asked for, or nothing, where the data ends.
ByteSpan Slice(ByteSpan data, size_t begin, size_t size) {
  begin = std::min(begin, data.size());
  return data.subspan(begin, std::min(size, data.size() - begin));
}

size_t NumberAt(ByteSpan data, size_t position, size_t size) {
  return static_cast<size_t>(base::BigEndian(Slice(data, position, size)));
}

// Writes the low byte last: 1000 in two bytes becomes 03 E8. Higher bytes that do not fit are
// dropped, and the place must already exist in `data`.
void Put(Bytes& data, size_t position, size_t size, size_t number) {
  for (size_t i = size; i-- > 0; number >>= 8) data[position + i] = static_cast<uint8_t>(number);
}

void AppendNumber(Bytes& data, size_t size, size_t number) {
  data.resize(data.size() + size);
  Put(data, data.size() - size, size, number);
}

// ---- CFF (Adobe Technical Note 5176) ----

constexpr int kTwoByteOperator = 12;
constexpr int kCharset = 15, kEncoding = 16, kCharStrings = 17, kPrivate = 18;
constexpr int kFontMatrix = kTwoByteOperator << 8 | 7, kRos = kTwoByteOperator << 8 | 30;

struct CffIndex {
  size_t begin = 0, end = 0;  // with its head
  size_t count = 0;
  ByteSpan first;  // of its objects
};

// With one object, `begin` 4 and the one-byte offsets 1 and 11, the objects start at 4 + 3 + 2 =
// 9, the first has 10 bytes and the index ends at 19. An empty index is just its count of two
// bytes.
CffIndex ReadIndex(ByteSpan cff, size_t begin) {
  constexpr size_t kHead = 3;
  CffIndex index{.begin = begin, .end = begin + 2, .count = NumberAt(cff, begin, 2), .first = {}};
  if (index.count == 0) return index;
  constexpr size_t kLargestOffset = 4;
  const size_t offset_size = std::min(NumberAt(cff, begin + 2, 1), kLargestOffset), offsets = begin + kHead;
  const size_t objects = offsets + (index.count + 1) * offset_size;  // offset 1 is their first byte
  index.first = Slice(cff, objects, NumberAt(cff, offsets + offset_size, offset_size) - 1);
  index.end = objects + NumberAt(cff, offsets + index.count * offset_size, offset_size) - 1;
  return index;
}

// The first bytes of operands. Those in between are small integers themselves.
constexpr uint8_t kShort = 28, kLong = 29, kReal = 30, kZero = 139, kPositive = 247, kNegative = 251;

// `operands` are the raw bytes, a view into the dictionary, which lets WriteDict copy reals that
// were never decoded. In `integers` a real only holds its place as 0.
struct CffEntry {
  int name = 0;
  std::vector<int> integers;
  ByteSpan operands;
};

// Returns how many bytes an operand has, and its value if it is an integer.
std::pair<size_t, int> ReadOperand(ByteSpan rest) {
  constexpr int kGreatestSmall = 107;
  const int first = rest[0];
  if (first == kReal) {
    // A real packs two digits in a byte and ends with the half byte F. If none comes, the size
    // goes past the end, which stops the loop in ReadDict.
    const auto ends = [](uint8_t digits) { return digits >> 4 == 0xF || (digits & 0xF) == 0xF; };
    return {std::ranges::find_if(rest.subspan(1), ends) - rest.begin() + 1, 0};
  }
  if (first == kShort) return {3, static_cast<int16_t>(NumberAt(rest, 1, 2))};
  if (first == kLong) return {5, static_cast<int32_t>(NumberAt(rest, 1, 4))};
  if (first < kPositive) return {1, first - kZero};
  const int low = static_cast<int>(NumberAt(rest, 1, 1));
  // Continues where the single bytes end at 107: 247 0 is 108, and 250 255 is 3 * 256 + 255 + 108
  // = 1131. The negative side mirrors this.
  if (first < kNegative) return {2, (first - kPositive) * 256 + low + kGreatestSmall + 1};
  return {2, -(first - kNegative) * 256 - low - kGreatestSmall - 1};
}

std::vector<CffEntry> ReadDict(ByteSpan dict) {
  std::vector<CffEntry> entries;
  CffEntry entry;
  for (size_t begin = 0, i = 0; i < dict.size();) {
    // Bytes from 28 up begin operands, and lower ones are operators, which follow their operands.
    // Operands left at the end without an operator are dropped.
    if (dict[i] >= kShort) {
      const auto [size, value] = ReadOperand(dict.subspan(i));
      entry.integers.push_back(value);
      i += size;
      continue;
    }
    entry.operands = dict.subspan(begin, i - begin);
    entry.name = dict[i++];
    if (entry.name == kTwoByteOperator)
      entry.name = entry.name << 8 | static_cast<int>(NumberAt(dict, i++, 1));
    entries.push_back(std::exchange(entry, {}));
    begin = i;
  }
  return entries;
}

// Takes five bytes even for small values, so that the size of a dictionary does not depend on the
// offsets in it. WithFontMatrix relies on that.
void AppendInteger(Bytes& dict, int value) {
  dict.push_back(kLong);
  AppendNumber(dict, 4, static_cast<uint32_t>(value));
}

void AppendReal(Bytes& dict, double value) {
  std::array<char, 32> text{};
  const char* const end =
      std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, 9).ptr;
  std::vector<uint8_t> digits;
  for (const char c : std::string_view(text.data(), end)) digits.push_back(c == '.' ? 0xA : c - '0');
  // Pads to whole bytes and leaves at least one F as the end mark: 0.001000000 makes 11 half
  // bytes, with A for the point, and gets one F. An even count gets two.
  digits.resize(digits.size() / 2 * 2 + 2, 0xF);
  dict.push_back(kReal);
  for (size_t i = 0; i < digits.size(); i += 2)
    dict.push_back(static_cast<uint8_t>(digits[i] << 4 | digits[i + 1]));
}

// `shift` is how far all that follows the dictionary moves.
Bytes WriteDict(const std::vector<CffEntry>& entries, int units_per_em, int shift) {
  Bytes dict;
  for (const bool is_scale : {true, false, false, true, false, false}) {
    if (is_scale) AppendReal(dict, 1.0 / units_per_em);
    if (!is_scale) dict.push_back(kZero);
  }
  dict.push_back(kFontMatrix >> 8);
  dict.push_back(kFontMatrix & 0xFF);
  for (const CffEntry& entry : entries) {
    // Charset and encoding values up to 2 are taken as numbers of predefined tables, not offsets,
    // and must not move. `back` needs an operand, which WithFontMatrix has made sure of.
    const bool is_predefined = entry.name < kCharStrings && entry.integers.back() <= 2;
    if (entry.name >= kCharset && entry.name <= kPrivate && !is_predefined) {
      if (entry.name == kPrivate) AppendInteger(dict, entry.integers.front());  // its size
      AppendInteger(dict, entry.integers.back() + shift);
    } else {
      base::Append(dict, entry.operands);
    }
    if (entry.name > UINT8_MAX) dict.push_back(kTwoByteOperator);
    dict.push_back(static_cast<uint8_t>(entry.name));
  }
  return dict;
}

Bytes WithFontMatrix(ByteSpan cff, int units_per_em) {
  const CffIndex names = ReadIndex(cff, NumberAt(cff, 2, 1)), fonts = ReadIndex(cff, names.end);
  const std::vector<CffEntry> entries = ReadDict(fonts.first);
  // Fonts with a collection of characters, or with a matrix, say in several places how large they are.
  const bool is_plain = std::ranges::none_of(entries, [](const CffEntry& entry) {
    return entry.name == kRos || entry.name == kFontMatrix || entry.integers.empty();
  });
  if (fonts.count != 1 || entries.empty() || !is_plain || fonts.end > cff.size()) return {};

  constexpr size_t kHead = 2 + 1 + 2 * 4;  // one object, with offsets of four bytes
  // The first pass only measures. An old index of 40 bytes and a new dictionary of 60 give a shift
  // of 11 + 60 - 40 = 31, which the second pass adds to the offsets.
  const size_t size = WriteDict(entries, units_per_em, 0).size();
  const auto shift = static_cast<int>(kHead + size) - static_cast<int>(fonts.end - fonts.begin);
  Bytes result = base::ToBytes(cff.first(fonts.begin));
  AppendNumber(result, 2, 1);
  AppendNumber(result, 1, 4);
  AppendNumber(result, 4, 1);
  AppendNumber(result, 4, size + 1);
  base::Append(result, WriteDict(entries, units_per_em, shift));
  base::Append(result, cff.subspan(fonts.end));
  return result;
}

// ---- SFNT ----

// Returns the place of the table's entry in the directory.
std::optional<size_t> FindTable(ByteSpan file, std::string_view tag) {
  constexpr size_t kHead = 12, kEntry = 16;
  for (size_t i = 0; i < NumberAt(file, 4, 2); ++i) {
    const size_t entry = kHead + i * kEntry;
    if (entry + kEntry <= file.size() && base::AsText(file.subspan(entry, 4)) == tag) return entry;
  }
  return std::nullopt;
}

constexpr size_t kOffset = 8, kLength = 12;  // in the entry of a table

}  // namespace

bool pdf::IsUsualEm(int units_per_em) {
  return units_per_em % 1000 == 0 || std::has_single_bit(static_cast<unsigned>(units_per_em));
}

base::Bytes pdf::WithUnitsPerEm(base::ByteSpan file, int units_per_em) {
  constexpr int kLeast = 16, kMost = 16384;
  constexpr size_t kUnitsPerEm = 18;  // in "head"
  const std::optional<size_t> head = FindTable(file, "head"), cff = FindTable(file, "CFF ");
  // Without a "head" table the place is the end of the file, so the bounds test below covers a
  // missing table as well as a cut one.
  const size_t place = head ? NumberAt(file, *head + kOffset, 4) + kUnitsPerEm : file.size();
  if (base::AsText(file).starts_with("ttcf") || units_per_em < kLeast || units_per_em > kMost ||
      place + 2 > file.size())
    return {};

  Bytes result = base::ToBytes(file);
  Put(result, place, 2, units_per_em);
  if (!cff) return result;
  const Bytes outlines = WithFontMatrix(
      Slice(file, NumberAt(file, *cff + kOffset, 4), NumberAt(file, *cff + kLength, 4)), units_per_em);
  // With the old matrix the font would state two different scales, so the patched "head" is given
  // up too.
  if (outlines.empty()) return {};
  // Tables start at multiples of four: 1001 bytes grow to 1004. The entry must take this size
  // before the outlines are appended, as they begin there. The other tables keep their offsets.
  result.resize((result.size() + 3) / 4 * 4);
  Put(result, *cff + kOffset, 4, result.size());
  Put(result, *cff + kLength, 4, outlines.size());
  base::Append(result, outlines);
  return result;
}
