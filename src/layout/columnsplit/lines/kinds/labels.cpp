/*
 * Reads the numbers, letters and bullets in front of texts and tells whether one counts on from
 * another. The Read functions for labels each try one shape at the head of a text and give a label
 * or nothing; ReadLabels runs one of them over the pieces of a line, and AreLabelsConsecutive
 * compares the result pair by pair through CountsOn. ReadItemLabel builds on ReadMarkedLabel for a
 * single item. ExtractListMarker works on the items of a line instead and keeps the marker whole,
 * so that MarkersFollow can take it apart into its numbers.
 */
#include "layout/columnsplit/lines/kinds/labels.h"

#include "base/text/list_label.h"
#include "layout/framework/characters/char_tables.h"
#include "layout/framework/characters/character_sets.h"
#include "layout/framework/characters/keywords.h"

namespace layout::ColumnSplit {
namespace {

constexpr size_t kLongestLabel = 8;  // with its marks

std::u16string_view HeadOf(std::u16string_view text) { return text.substr(0, kLongestLabel); }

bool IsMarkOfLabel(char32_t c) { return IsClosePunctuation(c) || IsLeaderDotChar(c) || IsBasicColonChar(c); }

bool IsItemBullet(char32_t c) {
  return GetCharClassSet(CharClassType::kBullets).Contains(c) || base::IsBullet(c) || c == U'·';
}

// "十一" has no digit before its unit.
std::optional<int> ValueOfLabel(const CJXQ_WideString& label) {
  // Puts 一 in front, so that "十一" is parsed as "一十一" and a lone "十" as "一十".
  if (!label.IsEmpty() && label.front() == u'十') return ParseNumberText(u'一' + std::u16string(label));
  return ParseNumberText(label);
}

bool CountsOn(const CJXQ_WideString& label, const CJXQ_WideString& next, Edition edition) {
  if (label.IsEmpty() || next.IsEmpty()) return false;
  // Neighbouring character codes are enough here, as for A and B or 1 and 2; nothing is parsed.
  if (label.size() == 1 && next.size() == 1 && next[0] == label[0] + 1) return true;
  // 一 and 二 are not neighbours by code, so they do not count on in this edition. 9 and 10 still
  // reach the parser, because their lengths differ.
  if (edition == Edition::Lite && label.size() == 1 && next.size() == 1) return false;
  const std::optional<int> value = ValueOfLabel(label), next_value = ValueOfLabel(next);
  return value && next_value && *next_value == *value + 1;
}

// The last two marks at the head of a text, -1 where there is none: those of "3.2. Boats" are its dots.
struct HeadMarks {
  int before = -1, last = -1;
};

HeadMarks FindHeadMarks(std::u16string_view text) {
  HeadMarks marks;
  const std::u16string_view head = HeadOf(text);
  for (int i = 0; i < std::ssize(head); ++i) {
    if (IsMarkOfLabel(head[i]) || IsOpenPunctuation(head[i])) {
      // The former last mark moves to `before`: "(12)" ends with 0 and 3, "A." with -1 and 1.
      marks.before = std::exchange(marks.last, i);
    } else if (!IsDigitOrChineseNumeral(head[i]) && !IsListMarkerLeadChar(head[i])) {
      break;
    }
  }
  return marks;
}

std::vector<std::u16string_view> NumbersIn(std::u16string_view marker) {
  std::vector<std::u16string_view> numbers;
  for (size_t i = 0; i < marker.size();) {
    size_t end = i;
    while (end < marker.size() && IsDigitOrChineseNumeral(marker[end])) ++end;
    if (end > i) numbers.push_back(marker.substr(i, end - i));
    // Steps over the character that ended the number, so "3.12" gives "3" and "12", and two marks
    // side by side add nothing.
    i = end + 1;
  }
  return numbers;
}

}  // namespace

// ---- Labels

std::optional<Label> ReadBracketedLetter(std::u16string_view text) {
  if (text.size() < 3) return std::nullopt;
  int opening = 0, letters = 0;
  size_t bracket = 0;
  const std::u16string_view head = HeadOf(text);
  for (size_t i = 0; i < head.size(); ++i) {
    if (IsOpenPunctuation(head[i])) {
      if (++opening > 1) return std::nullopt;
    } else if (IsListMarkerLeadChar(head[i])) {
      if (++letters > 1) return std::nullopt;
    } else if (IsClosePunctuation(head[i])) {
      // A bracket at the very front has no letter before it. Because position 0 is refused, 0 can
      // stand for "none found" after the loop.
      if (bracket > 0 || i == 0) return std::nullopt;
      bracket = i;
    } else {
      break;
    }
  }
  if (bracket == 0) return std::nullopt;
  // In "(A) Boats" the bracket is at 2, so the label is the character at 1.
  return Label{text.substr(bracket - 1, 1)};
}

std::optional<Label> ReadMarkedLabel(std::u16string_view text) {
  if (text.size() < 2) return std::nullopt;
  const auto [before, mark] = FindHeadMarks(text);
  if (mark < 0) {
    // Without a mark only the first character can be the label. The cleared flag lets
    // ReadItemLabel refuse such a label.
    if (!IsListMarkerLeadChar(text.front())) return std::nullopt;
    return Label{text.substr(0, 1), /*has_delimiter=*/false};
  }
  const int length = mark - before - 1;
  // In "3.2. Boats" the marks are at 1 and 3, which leaves one character, "2". Two marks side by
  // side leave none and are refused.
  if (length < 1 || length > 3) return std::nullopt;
  return Label{text.substr(before + 1, length)};
}

std::optional<Label> ReadClosedLabel(std::u16string_view text) {
  if (text.size() < 2) return std::nullopt;
  const std::u16string_view head = HeadOf(text);
  const size_t length = std::ranges::find_if_not(head,
                                                 [](char32_t c) {
                                                   return IsDigitOrChineseNumeral(c) ||
                                                          IsListMarkerLeadChar(c) || IsOpenPunctuation(c);
                                                 }) -
                        head.begin();
  // The length is compared with the head before head[length] is read, which would otherwise run
  // past its end. "(A: Boats" has length 2 and gives "(A", with its bracket.
  if (length < 1 || length > 3 || length == head.size() || !IsMarkOfLabel(head[length])) return std::nullopt;
  return Label{text.substr(0, length)};
}

std::optional<Label> ReadSubsectionNumber(std::u16string_view text) {
  if (text.size() < 2) return std::nullopt;
  int last_dot = -1, last_digit = -1;
  const std::u16string_view head = HeadOf(text);
  for (int i = 0; i < std::ssize(head); ++i) {
    if (IsDigitOrChineseNumeral(head[i])) {
      last_digit = i;
    } else if (IsLeaderDotChar(head[i])) {
      last_dot = i;
    } else {
      break;
    }
  }
  // In "3.12" the last dot is at 1 and the last digit at 3, so the length is 2. "3." gives -1, as
  // its dot comes after the digit, and is refused.
  const int length = last_digit - last_dot;
  if (last_dot < 0 || length < 1 || length > 2) return std::nullopt;
  return Label{text.substr(last_dot + 1, length)};
}

std::optional<Label> ReadChapterNumber(std::u16string_view text) {
  if (text.size() < 3 || text.front() != u'第') return std::nullopt;
  const std::u16string_view head = HeadOf(text);
  size_t end = 1;
  while (end < head.size() && IsDigitOrChineseNumeral(head[end])) ++end;
  // A text that stops right after the number, such as "第十二", passes without 章; any other character
  // in that place refuses it.
  if (end == 1 || (end < head.size() && head[end] != u'章')) return std::nullopt;
  return Label{text.substr(1, end - 1)};
}

std::optional<Label> ReadBullet(std::u16string_view text) {
  if (text.empty()) return std::nullopt;
  const char32_t c = text.front();
  if (!base::InRange(c, U'\u25A0', U'\u25FF') && c != '>' && c != U'√') return std::nullopt;
  return Label{text.substr(0, 1)};
}

std::vector<TextSegment> ReadLabels(std::span<const LineItem> pieces, LabelPattern* pattern) {
  std::vector<TextSegment> segments;
  for (const LineItem& piece : pieces) {
    std::optional<Label> label = pattern(piece.text);
    // One piece without a label voids the whole line, so a result that is not empty has one
    // segment for each piece, in the same order.
    if (!label) return {};
    segments.push_back({.extent = piece.extent,
                        .index_range = piece.index_range,
                        .text = std::move(label->text),
                        .has_delimiter = label->has_delimiter});
  }
  return segments;
}

bool AreLabelsConsecutive(std::span<const TextSegment> segments, Edition edition) {
  for (size_t i = 1; i < segments.size(); ++i) {
    if (!CountsOn(segments[i - 1].text, segments[i].text, edition)) return false;
  }
  return segments.size() >= 2;
}

// ---- Items

std::optional<CJXQ_WideString> ReadItemLabel(std::u16string_view text) {
  if (text.size() < 2) return std::nullopt;
  std::optional<Label> label;
  size_t behind = 1;
  if (IsItemBullet(text.front())) {
    label = Label{text.substr(0, 1)};
  } else {
    label = ReadMarkedLabel(text);
    if (!label || !label->has_delimiter) return std::nullopt;
    // The delimiter has been checked, so a mark was found and `last` cannot be -1.
    behind = FindHeadMarks(text).last + 1;
  }
  // In "3.5 m" the 5 right behind the dot shows a decimal number, and a label with nothing behind
  // it begins no item.
  if (behind >= text.size() || IsUnicodeDigit(text[behind]) || IsMarkOfLabel(text[behind]))
    return std::nullopt;
  return label->text;
}

bool DoItemLabelsFollow(const CJXQ_WideString& label, const CJXQ_WideString& next, Edition edition) {
  // The first label must not be empty, because of front(). A bullet has to be repeated exactly;
  // everything else goes through CountsOn.
  return IsItemBullet(label.front()) ? label == next : CountsOn(label, next, edition);
}

// ---- Numbers of list items

std::optional<CJXQ_WideString> ExtractListMarker(const ColumnTextLine& line,
                                                 const CJXQDFLR_FloatRange& span) {
  CJXQ_WideString text, marker;
  for (const LineItem& item : ItemsOver(line, span)) {
    text.append(item.text);
    const auto end = std::ranges::find_if_not(item.text, [](char32_t c) {
      return IsDigitOrChineseNumeral(c) || IsLeaderDotChar(c) || IsOpenPunctuation(c) ||
             IsClosePunctuation(c);
    });
    marker.append(item.text.begin(), end);
    // The next item is read only when this one was used up, so a marker may be spread over items
    // such as "3", "." and "2".
    if (end != item.text.end()) break;
  }

  bool has_number = false, has_mark = false;
  for (size_t i = 0; i < marker.size(); ++i) {
    const bool is_number = IsDigitOrChineseNumeral(marker[i]);
    (is_number ? has_number : has_mark) = true;
    const bool is_inside = i > 0 && i + 1 < marker.size();
    // Brackets may stand only at the two ends: "(4)" passes, "(4)5" does not. Dots may also stand
    // inside, as in "3.2".
    if (!is_number && is_inside && !IsLeaderDotChar(marker[i])) return std::nullopt;
  }
  // Text that stopped the loop is in `text` but not in `marker`, so a bare "3" passes alone but
  // not in "3 Boats".
  if (!has_number || (!has_mark && marker != text)) return std::nullopt;
  return marker;
}

std::optional<CJXQ_WideString> ExtractListMarkerBeforeGap(const ColumnTextLine& line,
                                                          const CJXQDFLR_FloatRange& span) {
  CJXQDFLR_FloatRange first;
  const CJXQDFLR_RangeList& items = line.item_ranges;
  for (int i = 0; i < items.Count(); ++i) {
    if (!RangesOverlap(items.At(i), span, Touching::Counts)) {
      if (first.HasLength()) break;
      continue;
    }
    // The item is added before the gap is tested, so the one in front of a wide blank still
    // belongs to the stretch.
    first.Union(items.At(i));
    if (items.GapAt(i).Length() > line.char_width) break;
  }
  // With the span cut at the blank, a bare "3" can pass although a title follows farther on.
  return ExtractListMarker(line, first);
}

bool MarkersFollow(std::u16string_view a, std::u16string_view b) {
  const std::vector<std::u16string_view> of_a = NumbersIn(a), of_b = NumbersIn(b);
  if (of_a.empty() || of_a.size() != of_b.size()) return false;
  const std::optional<int> last_of_a = ParseNumberText(of_a.back()), last_of_b = ParseNumberText(of_b.back());
  // Only the last number may differ, and by exactly one: "3.2" and "3.3" follow, "3.9" and "4.1"
  // do not. The marks are not compared, so "3." and "4)" follow too.
  return last_of_a && last_of_b && std::abs(*last_of_a - *last_of_b) == 1 &&
         std::equal(of_a.begin(), of_a.end() - 1, of_b.begin());
}

}  // namespace layout::ColumnSplit
