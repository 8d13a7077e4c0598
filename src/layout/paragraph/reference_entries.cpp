/*
 * Splits a bibliography into entries by looking for one mark that the lines starting at the same
 * place have in common. The lines are grouped by indent level first; then each mark is tried on
 * the groups in a fixed order, and the first group that passes supplies the first lines of the
 * entries. Each entry runs from its first line to the next one. The patterns are read by a small
 * cursor that consumes a view of the text from the front.
 */
#include "layout/paragraph/reference_entries.h"

#include <algorithm>
#include <map>
#include <optional>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/leader_chars.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/framework/fonts/font_name.h"

namespace layout {
namespace {

using Lines = std::vector<int>;

// ---- How an entry begins

bool IsInitialOfReference(char32_t c) { return base::IsAsciiUpper(c) || base::InRange(c, 0x4E00, 0x9FFF); }
bool IsKeyCharacter(char32_t c) { return base::IsAsciiLetterOrDigit(c) || c == '+' || IsSpaceChar(c); }

// Reads a text from its start. What has been read is gone from `rest`.
struct ReferenceReader {
  // Returns how many characters were read, `most` at the highest. When the first one fails the
  // test, the result is 0 and `rest` stays as it was, which lets Take fail without consuming
  // anything.
  template <class Test>
  size_t Skip(Test test, size_t most = std::u16string_view::npos) {
    size_t count = 0;
    while (count < std::min(most, rest.size()) && test(rest[count])) ++count;
    rest.remove_prefix(count);
    return count;
  }
  void SkipSpaces() {
    Skip([](char32_t c) { return IsSpaceChar(c); });
  }
  bool Take(char16_t c) {
    return Skip([c](char32_t next) { return next == c; }, 1) == 1;
  }

  // Only a view: the text behind it must outlive the reader.
  std::u16string_view rest;
};

bool StartsWithBracketedNumber(std::u16string_view text) {
  constexpr std::u16string_view kPairs[] = {u"[]", u"【】", u"［］"};
  // Each pair gets a fresh reader, since a failed attempt may already have consumed the bracket.
  // Both brackets must be of the same pair: "[ 12 ]" passes, "[12】" and "[]" do not.
  return std::ranges::any_of(kPairs, [text](std::u16string_view pair) {
    ReferenceReader reader{text};
    if (!reader.Take(pair[0])) return false;
    reader.SkipSpaces();
    if (reader.Skip(IsDigitOfAnyWidth) == 0) return false;
    reader.SkipSpaces();
    return reader.Take(pair[1]);
  });
}

// "[Knu97] Knuth, D."
bool StartsWithBracketedKey(std::u16string_view text) {
  ReferenceReader reader{text};
  if (!reader.Take(u'[') || !base::IsAsciiUpper(CharAt(reader.rest, 0))) return false;
  reader.Skip(IsKeyCharacter);
  // A space and some more text must follow the bracket. "[Knu97] Knuth, D." passes: the capital K,
  // then "Knu97" is skipped, then "]" and the space. "[Knu97]" alone does not.
  if (!reader.Take(u']') || !IsSpaceChar(CharAt(reader.rest, 0))) return false;
  reader.SkipSpaces();
  return !reader.rest.empty();
}

// What follows a number of up to three digits that begins the text.
std::optional<std::u16string_view> AfterItemNumber(std::u16string_view text) {
  constexpr size_t kMaxDigits = 3;
  ReferenceReader reader{text};
  // A leading zero is no item number. Of a longer number only three digits are read: "2019. A"
  // leaves "9. A", so the callers find neither a dot nor a space next and refuse it.
  if (FullwidthDigitToAscii(CharAt(text, 0)) == '0' || reader.Skip(IsDigitOfAnyWidth, kMaxDigits) == 0) {
    return std::nullopt;
  }
  return reader.rest;
}

// Spaces may stand before the dot, as in "12 . Knuth". What comes after the dot is not looked at,
// so "3.5 mm" passes too; BeginEntries weighs this against the other lines of the group.
bool StartsWithNumberAndDot(std::u16string_view text) {
  const auto rest = AfterItemNumber(text);
  if (!rest) return false;
  ReferenceReader reader{*rest};
  reader.SkipSpaces();
  return reader.Take(u'.') || reader.Take(u'．');
}

// The space behind the number is required, which keeps out "12th". From "12 Knuth, D." the rest is
// " Knuth, D.", and after the space at least two characters must remain, the first being a capital
// or an ideograph.
bool StartsWithNumberAndName(std::u16string_view text) {
  const auto rest = AfterItemNumber(text);
  if (!rest || !IsSpaceChar(CharAt(*rest, 0))) return false;
  ReferenceReader reader{*rest};
  reader.SkipSpaces();
  return reader.rest.size() > 1 && IsInitialOfReference(reader.rest[0]);
}

// An accent may have been set before its letter.
bool StartsWithModifier(std::u16string_view text) { return base::InRange(CharAt(text, 0), 0x2B0, 0x2FF); }

// A dash stands for the author of the entry above.
bool StartsWithInitial(std::u16string_view text) {
  const char16_t first = CharAt(text, StartsWithModifier(text) ? 1 : 0);
  return GetCharClass(first) == base::CharClass::UpperLetter || base::InRange(first, 0x4E00, 0x9FFF) ||
         IsDashLeaderChar(first);
}

// ---- Which lines begin an entry

// The lines that start at the same place, from the outermost place inwards. Nothing when a line has no place.
std::optional<std::vector<Lines>> LinesByStart(const CJXQDFLR_TextBlockProcessorState& block) {
  constexpr int kLastOfHeading = 2;
  // Sorted by level, which gives the order from the outermost place inwards. The lines of a level
  // are added in ascending order, and the test for drift relies on this when it takes front and
  // back as the first and last line.
  std::map<int, Lines> by_start;
  for (int i = 0; i < block.StateGetItemCount(); ++i) {
    const CJXQDFLR_StatisticLine& line = *block.lines[i];
    if (line.indent_level < 0) return std::nullopt;
    // Only the first three lines can be a heading. Left in, it would count as a line that begins
    // no entry.
    if (i <= kLastOfHeading && IsReferencesHeading(line.text)) continue;
    by_start[line.indent_level].push_back(i);
  }

  // On a page that was scanned at a slant the starts drift, so that one place looks like several, one after
  // the other.
  std::vector<Lines> groups;
  for (auto& [place, lines] : by_start) {
    // True when one group lies wholly above the other. Levels with lines {0, 1, 2} and {3, 4, 5}
    // give 3 > 2 and are merged; a hanging indent with {0, 3} and {1, 2, 4} gives 1 > 3 and stays
    // apart.
    const bool drifted = !groups.empty() && std::max(groups.back().front(), lines.front()) >
                                                std::min(groups.back().back(), lines.back());
    if (drifted) {
      lines.insert(lines.end(), groups.back().begin(), groups.back().end());
      // The group merged in may lie below this one, so the ascending order has to be restored
      // before the next level is compared.
      std::ranges::sort(lines);
      groups.pop_back();
    }
    groups.push_back(std::move(lines));
  }
  return groups;
}

// False when two neighbours are too short to tell, or stand in the wrong order.
bool InitialsAscend(const CJXQDFLR_TextBlockProcessorState& block, const Lines& lines) {
  constexpr size_t kShortest = 4;
  for (size_t i = 1; i < lines.size(); ++i) {
    const std::u16string_view above = block.lines[lines[i - 1]]->run_text,
                              text = block.lines[lines[i]]->run_text;
    // Also guarantees that both texts have a first character for the comparison below.
    if (std::min(above.size(), text.size()) < kShortest) return false;
    if (StartsWithModifier(above) || StartsWithModifier(text)) continue;
    // Only pairs of ASCII letters are compared, without regard to case. Equal initials pass, and
    // so does a pair with a dash, an ideograph or an accented capital in it.
    if (base::IsAsciiLetter(above[0]) && base::IsAsciiLetter(text[0]) &&
        base::ToAsciiLower(text[0]) < base::ToAsciiLower(above[0])) {
      return false;
    }
  }
  return true;
}

bool BeginEntries(const CJXQDFLR_TextBlockProcessorState& block, const Lines& lines, ReferenceMark mark) {
  constexpr int kEnough = 6, kMaxOthers = 2;
  constexpr size_t kFewestForGaps = 6;
  constexpr float kWideGap = 2;  // in usual gaps of the block
  if (mark == ReferenceMark::kWideGap && lines.size() < kFewestForGaps) return false;
  if (mark == ReferenceMark::kAlphabetical && !InitialsAscend(block, lines)) return false;
  const auto begins_entry = [&](int line) {
    return mark == ReferenceMark::kWideGap ? block.LineGapBefore(line) > kWideGap * block.block_mean_line_gap
                                           : MatchesReferencePattern(block.lines[line]->run_text, mark);
  };
  const int matching = static_cast<int>(std::ranges::count_if(lines, begins_entry));
  const int others = static_cast<int>(lines.size()) - matching;
  // Either every line fits, or a few strays are outweighed: 6 matches with 2 others pass, 5
  // matches with 1 other do not. An empty group would pass as well, but LinesByStart builds none.
  return others == 0 || (matching >= kEnough && others <= kMaxOthers);
}

// The marks form the outer loop, so an earlier mark at an inner place wins over a later one at the
// outermost place. The result points into `groups` and is valid only as long as that vector is.
const Lines* FindFirstLines(const CJXQDFLR_TextBlockProcessorState& block, const std::vector<Lines>& groups) {
  using enum ReferenceMark;
  for (const ReferenceMark mark :
       {kBracketedKey, kNumberAndDot, kNumberBeforeName, kAlphabetical, kWideGap}) {
    // Without hanging indents every line would have to begin an entry.
    if (mark == kAlphabetical && groups.size() < 2) continue;
    // Initials are compared at the outermost place alone.
    const size_t candidates = mark == kAlphabetical ? 1 : groups.size();
    for (size_t i = 0; i < candidates; ++i) {
      if (BeginEntries(block, groups[i], mark)) return &groups[i];
    }
  }
  return nullptr;
}

}  // namespace

bool DetectReferenceEntries(CJXQDFLR_TextBlockProcessorState& block) {
  constexpr float kSmallestHeight = 5;  // points
  constexpr int kFewestLines = 3;
  const int count = block.StateGetItemCount();
  // The negated comparison refuses a height of NaN, too.
  if (block.region_kind != RegionKind::kBibliography || !(block.block_mean_line_height >= kSmallestHeight) ||
      count < kFewestLines) {
    return false;
  }
  const std::optional<std::vector<Lines>> groups = LinesByStart(block);
  const Lines* first_lines = groups ? FindFirstLines(block, *groups) : nullptr;
  if (!first_lines) return false;

  // A date or a remark in brackets may stand below the list.
  const CJXQDFLR_StatisticLine& last = *block.lines.back();
  // A last line that begins an entry itself is never taken for a remark, so the last range cannot
  // become empty.
  const bool has_remark =
      first_lines->back() < count - 1 && (last.is_chinese_date || last.is_bracket_enclosed);
  block.preset_list_ranges.clear();
  for (size_t i = 0; i < first_lines->size(); ++i) {
    // The flag counts as 0 or 1. With 10 lines, entries beginning at 0, 3 and 7 and a remark in
    // the last line, the ranges are 0 to 3, 3 to 7 and 7 to 9, each without its end.
    const int end = i + 1 < first_lines->size() ? (*first_lines)[i + 1] : count - has_remark;
    block.preset_list_ranges.push_back({(*first_lines)[i], end});
  }
  return true;
}

// The whole text must be the heading, in capitals or small letters. One colon at the end is
// dropped first and then the spaces before it, so "REFERENCES :" counts, while "References and
// notes" does not.
bool IsReferencesHeading(std::u16string_view text) {
  constexpr std::u16string_view kHeadings[] = {u"reference", u"references", u"参考文献"};
  if (!text.empty() && (text.back() == u':' || text.back() == u'：')) text.remove_suffix(1);
  std::u16string plain(text);
  while (!plain.empty() && IsSpaceChar(plain.back())) plain.pop_back();
  std::ranges::transform(plain, plain.begin(), base::ToAsciiLower<char16_t>);
  return std::ranges::find(kHeadings, plain) != std::end(kHeadings);
}

bool MatchesReferencePattern(std::u16string_view text, ReferenceMark mark) {
  constexpr size_t kShortest = 4;
  while (!text.empty() && IsSpaceChar(text.front())) text.remove_prefix(1);
  // Counted without the leading spaces: "12." by itself is too short.
  if (text.size() < kShortest) return false;
  switch (mark) {
    using enum ReferenceMark;
    case kBracketedKey:
      return StartsWithBracketedNumber(text) || StartsWithBracketedKey(text);
    case kNumberAndDot:
      return StartsWithNumberAndDot(text);
    case kNumberBeforeName:
      return StartsWithNumberAndName(text);
    case kAlphabetical:
      return StartsWithInitial(text);
    // A wide gap cannot be seen in the text; BeginEntries measures it.
    default:
      return false;
  }
}

}  // namespace layout
