// Reads the CMaps that files embed. They are PostScript programs; we only look for their sections.

#include <algorithm>
#include <optional>
#include <utility>

#include "base/limits.h"
#include "base/work_limits.h"
#include "pdf/core/objects/token_scanner.h"
#include "pdf/font/cmaps/cmap.h"
#include "pdf/font/cmaps/cmap_registry.h"
#include "pdf/font/cmaps/cmap_words.h"

namespace {

// Charged for the whole table of 0x10000 codes, so even the shortest program costs 16 * 65536 =
// 1048576 units up front.
constexpr int64_t kWorkPerCode = 16;  // and its memory

// Two hex digits make a byte: "<8140>" gives (6 - 2) / 2 = 2. A word that lacks either bracket
// gives 0, which the caller rejects.
size_t ByteCountOf(std::string_view word) {
  return word.starts_with('<') && word.ends_with('>') ? (word.size() - 2) / 2 : 0;
}

// Both bounds must have the same length, from one to four bytes. They are split with the high byte
// first: "<8140>" gives 0x81 with a shift of 8, then 0x40 with a shift of 0.
std::optional<CodeSpaceRange> ParseCodeSpaceRange(std::string_view low, std::string_view high) {
  CodeSpaceRange range{.size = ByteCountOf(low)};
  if (range.size == 0 || range.size > range.kLongestCode || ByteCountOf(high) != range.size)
    return std::nullopt;
  for (size_t i = 0; i < range.size; ++i) {
    const size_t shift = 8 * (range.size - 1 - i);
    range.lower[i] = static_cast<uint8_t>(ParseCMapCode(low) >> shift);
    range.upper[i] = static_cast<uint8_t>(ParseCMapCode(high) >> shift);
  }
  return range;
}

std::string_view StripStringDelimiters(std::string_view word) {
  return word.size() < 2 ? std::string_view() : word.substr(1, word.size() - 2);
}

}  // namespace

class CJXQPDF_CMapParser {
 public:
  CJXQPDF_CMapParser(CJXQPDF_CMap& cmap, CJXQPDF_CMapRegistry& registry, std::string_view text)
      : cmap_(cmap), registry_(registry), scanner_(text) {}

  void Parse() {
    // If the budget refuses, nothing is filled in, and the CMap keeps its two-byte codes.
    if (!base::BudgetScope::Spend(CJXQPDF_CMap::kDirectCodes * kWorkPerCode)) return;
    // The table must have its full size before a section is read, since mappings are written into
    // it by code. Codes without a mapping stay at CID 0.
    cmap_.direct_map_.resize(CJXQPDF_CMap::kDirectCodes);
    // The previous word is kept because PostScript puts an operand before its operator, as in
    // "/90ms-RKSJ-H usecmap".
    for (std::string_view previous, word; !(word = scanner_.GetWord()).empty(); previous = word) {
      ParseWord(word, previous);
    }
    std::ranges::sort(cmap_.long_codes_, {}, &CJXQPDF_CMap::LongCodeRange::first);
  }

 private:
  void ParseWord(std::string_view word, std::string_view previous) {
    if (word == "begincidchar") {
      ReadMappings(false);
    } else if (word == "begincidrange") {
      ReadMappings(true);
    } else if (word == "begincodespacerange") {
      ReadCodeSpace();
    } else if (word == "/WMode") {
      cmap_.vertical_ = ParseCMapCode(scanner_.GetWord()) != 0;
    } else if (word == "/Ordering") {
      // An ordering given here wins over that of a used CMap, whichever comes first: this
      // overwrites, while Use() fills in an unknown one.
      cmap_.charset_ = CharsetFromOrdering(StripStringDelimiters(scanner_.GetWord()));
    } else if (word == "usecmap" && !cmap_.used_cmap_) {
      Use(previous);
    }
  }

  // Empty at the end of the section.
  std::string_view NextOperand() {
    // A section that lacks its end word stops at the next "begin..." word. That word is put back
    // so that Parse() can still open the new section.
    const size_t position = scanner_.GetPosition();
    const std::string_view word = scanner_.GetWord();
    if (word.starts_with("begin")) scanner_.SetPosition(position);
    return word.starts_with("end") || word.starts_with("begin") ? std::string_view() : word;
  }

  void ReadMappings(bool are_ranges) {
    for (std::string_view first; !(first = NextOperand()).empty();) {
      const std::string_view last = are_ranges ? NextOperand() : first;
      // Once an operand has come back empty the section is over; asking again would read words
      // that lie behind it.
      const std::string_view cid = last.empty() ? last : NextOperand();
      if (cid.empty()) return;
      Map(ParseCMapCode(first), ParseCMapCode(last), ParseCMapCode(cid));
    }
  }

  // A range that reaches 0x10000 is kept whole, even if it starts lower, so its length is never
  // computed and cannot wrap. Shorter codes cost one unit each, and a range that the budget
  // refuses is skipped.
  void Map(uint32_t first, uint32_t last, uint32_t cid) {
    if (first > last) return;
    if (last >= CJXQPDF_CMap::kDirectCodes) {
      cmap_.long_codes_.push_back({first, last, static_cast<uint16_t>(cid)});
    } else if (budget_.Spend(last - first + 1) && base::BudgetScope::Spend(last - first + 1)) {
      cmap_.MapDirectly(first, last - first + 1, cid);
    }
  }

  void ReadCodeSpace() {
    std::vector<CodeSpaceRange>& ranges = cmap_.code_space_;
    for (std::string_view low, word; !(word = NextOperand()).empty();) {
      if (!word.starts_with('<')) continue;
      if (low.empty()) {
        low = word;
        continue;
      }
      // The exchange empties `low` even if the pair is rejected, so the next word starts a new
      // pair.
      const std::optional<CodeSpaceRange> range = ParseCodeSpaceRange(std::exchange(low, {}), word);
      if (range && ranges.size() < base::limits::kMaxCodeSpaceRanges) ranges.push_back(*range);
    }
    if (ranges.empty()) return;
    cmap_.lead_bytes_.reset();
    // Decided anew after each section, as ranges add up over sections. A single range of one or
    // two bytes sets just the length; its bounds are not consulted.
    cmap_.scheme_ = ranges.size() > 1 || ranges[0].size > 2 ? CMapCodeScheme::kRanges
                    : ranges[0].size == 2                   ? CMapCodeScheme::kTwoBytes
                                                            : CMapCodeScheme::kOneByte;
  }

  void Use(std::string_view name) {
    std::shared_ptr<const CJXQPDF_CMap> used = registry_.GetPredefinedCMap(name);
    if (!used->IsLoadedByName()) return;
    if (cmap_.charset_ == CIDCharset::kUnknown) cmap_.charset_ = used->charset_;
    // The program's own code space takes precedence; if it follows later, ReadCodeSpace() replaces
    // what is set here.
    if (cmap_.code_space_.empty()) {
      cmap_.scheme_ = used->scheme_;
      cmap_.lead_bytes_ = used->lead_bytes_;
    }
    cmap_.used_cmap_ = std::move(used);
  }

  CJXQPDF_CMap& cmap_;
  CJXQPDF_CMapRegistry& registry_;
  CJXQPDF_TokenScanner scanner_;
  base::WorkBudget budget_{base::limits::kMaxCMapWrites};
};

void CJXQPDF_CMap::LoadEmbedded(CJXQPDF_CMapRegistry& registry, std::string_view text) {
  CJXQPDF_CMapParser(*this, registry, text).Parse();
}
