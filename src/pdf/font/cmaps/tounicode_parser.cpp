// Reads "ToUnicode" streams, with the liberties that producers take: only the sections count.

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/token_scanner.h"
#include "pdf/font/cmaps/cmap_registry.h"
#include "pdf/font/cmaps/cmap_words.h"
#include "pdf/font/cmaps/tounicode_map.h"

namespace {

constexpr uint32_t kLongestRange = 0x10000;

// "<0066 0069>" is "fi". An unfinished unit at the end is dropped, unless it is all there is: "<41>".
std::u16string ParseCMapUnicode(std::string_view word) {
  std::u16string text;
  if (!word.starts_with('<')) return text;
  char16_t unit = 0;
  int digits = 0;
  for (const char c : word.substr(1)) {
    if (base::IsAsciiSpace(c) && digits == 0) continue;
    if (base::HexDigitValue(c) < 0) break;
    unit = unit << 4 | base::HexDigitValue(c);
    if (++digits < 4) continue;
    text += unit;
    unit = digits = 0;
  }
  // Two digits count as a lone byte: "<41>" gives U+0041, while "<4>" and "<004>" give no text.
  if (text.empty() && digits == 2) text += unit;
  return text;
}

// "/Adobe-Japan1-UCS2"
CIDCharset CollectionNamedBy(std::string_view word) {
  constexpr std::string_view kPrefix = "/Adobe-", kSuffix = "-UCS2";
  if (!word.starts_with(kPrefix)) return CIDCharset::kUnknown;
  // The prefix goes before the suffix is tested, so that the two can't share a hyphen:
  // "/Adobe-UCS2" leaves "UCS2" and is refused.
  word.remove_prefix(kPrefix.size());
  if (!word.ends_with(kSuffix)) return CIDCharset::kUnknown;
  const CIDCharset charset = CharsetFromOrdering(word.substr(0, word.size() - kSuffix.size()));
  return charset == CIDCharset::kUnicode ? CIDCharset::kUnknown : charset;
}

}  // namespace

// Walks the words once and fills the map section by section. One parser serves one text, because
// scanner and budget aren't reset.
class CJXQPDF_ToUnicodeParser {
 public:
  CJXQPDF_ToUnicodeParser(CJXQPDF_ToUnicodeMap& map, std::string_view text) : map_(map), scanner_(text) {}

  void Parse() {
    for (std::string_view word; !(word = scanner_.GetWord()).empty();) {
      if (word == "beginbfchar") {
        ReadCharacters();
      } else if (word == "beginbfrange") {
        ReadRanges();
      } else if (word == "begincidrange") {
        ReadNumberedRanges();
      } else if (const CIDCharset charset = CollectionNamedBy(word); charset != CIDCharset::kUnknown) {
        map_.fallback_ = pdf::CMapData().registry.GetCIDToUnicodeMap(charset);
      }
    }
    map_.SortRanges();
  }

 private:
  // Empty at `end`.
  std::string_view NextBefore(std::string_view end) {
    const std::string_view word = scanner_.GetWord();
    // The end of the text gives an empty word too, so a section that lacks its end word still
    // stops its loop.
    return word == end ? std::string_view() : word;
  }

  void Add(uint32_t first, uint32_t last, std::u16string_view text) {
    // Unreadable text leaves an earlier entry for the code as it is.
    if (text.empty()) return;
    // The cost is the length of the text, not the number of codes: a range of 0x10000 codes with
    // one unit costs 1.
    if (budget_.Spend(static_cast<int64_t>(text.size()))) {
      map_.Append(first, last, text);
    } else {
      base::BudgetScope::NoteRefusal();
    }
  }

  void ReadCharacters() {
    for (std::string_view code; !(code = NextBefore("endbfchar")).empty();) {
      const uint32_t value = ParseCMapCode(code);
      Add(value, value, ParseCMapUnicode(scanner_.GetWord()));
    }
  }

  void ReadRanges() {
    for (std::string_view low_word; !(low_word = NextBefore("endbfrange")).empty();) {
      const uint32_t low = ParseCMapCode(low_word);
      uint32_t high = ParseCMapCode(scanner_.GetWord());
      // Low 0x1220 and high 0x2F give 0x1200 | 0x2F = 0x122F.
      if (high < low) high = (low & ~0xFFU) | (high & 0xFF);  // only its last byte was given
      const std::string_view destination = scanner_.GetWord();
      // Too long a range keeps its first 0x10000 codes. The sum needs 64 bits, as it would wrap
      // for a low code near 0xFFFFFFFF.
      high = std::min<uint64_t>(high, uint64_t{low} + kLongestRange - 1);
      // A list is read even if high is still below low, or its words would be taken for the next
      // range.
      if (destination == "[") {
        ReadList(low, high);
      } else if (low <= high) {
        Add(low, high, ParseCMapUnicode(destination));
      }
    }
  }

  // Some producers write text as if it were a CID: "<0200> <02ff> 512".
  void ReadNumberedRanges() {
    for (std::string_view low_word; !(low_word = NextBefore("endcidrange")).empty();) {
      const uint32_t low = ParseCMapCode(low_word), high = ParseCMapCode(scanner_.GetWord());
      const uint32_t unit = ParseCMapCode(scanner_.GetWord());
      // Testing the order first keeps high - low from wrapping. Unlike in ReadRanges, too long a
      // range is dropped whole.
      if (low <= high && high - low < kLongestRange && unit <= UINT16_MAX)
        Add(low, high, std::u16string(1, static_cast<char16_t>(unit)));
    }
  }

  // With 64 bits, code can pass 0xFFFFFFFF without starting again at 0. Words beyond last are
  // still read up to the bracket, and a word without text uses up its code.
  void ReadList(uint64_t code, uint32_t last) {
    for (std::string_view word; !(word = NextBefore("]")).empty(); ++code) {
      if (code <= last) Add(static_cast<uint32_t>(code), static_cast<uint32_t>(code), ParseCMapUnicode(word));
    }
  }

  CJXQPDF_ToUnicodeMap& map_;
  CJXQPDF_TokenScanner scanner_;
  base::WorkBudget budget_{base::limits::kMaxToUnicodeUnits};
};

void CJXQPDF_ToUnicodeMap::Parse(std::string_view text) { CJXQPDF_ToUnicodeParser(*this, text).Parse(); }
