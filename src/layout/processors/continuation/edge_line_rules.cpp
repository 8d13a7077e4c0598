/*
 * Judges by wording, type size and position whether a line may begin or end a paragraph that is
 * split between two pages. AcceptHeadParagraph and AcceptTailLine put the line to a table of named
 * rules, kNoHead or kNoTail, and one rule that holds is enough to refuse it. The rules describe
 * what running text does not look like: titles, captions, labels, dates, numbers and lines with
 * wide gaps. Distances are mostly measured in multiples of the line's mean type size, so that they
 * scale with the text. The text tests keep no state, and some also serve the search for
 * candidates.
 */
#include "layout/processors/continuation/edge_line_rules.h"

#include "base/ascii.h"
#include "base/text/list_label.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/list_labels.h"
#include "layout/framework/characters/text_likeness.h"
#include "layout/framework/verdicts.h"
#include "layout/processors/continuation/page_furniture.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

using Line = CJXQDFLR_ParaLine;
using base::CharClass;

constexpr float kWideGap = 30;  // points

bool HasClass(char16_t c, std::initializer_list<CharClass> classes) {
  return std::ranges::find(classes, GetCharClass(c)) != classes.end();
}

// ---- Texts

bool HasColonNotBeforeQuote(std::u16string_view text) {
  // A colon at the very end counts, and so does one followed by a space. A colon directly before
  // an opening quote introduces speech that goes on, so the search moves past it.
  for (size_t i = 0; i < text.size(); ++i) {
    if (IsColonChar(text[i]) && (i + 1 == text.size() || !IsOneOf(text[i + 1], U"“\""))) return true;
  }
  return false;
}

// "run v. to go fast"
bool IsDictionaryEntry(std::u16string_view text) {
  constexpr std::u16string_view kParts[] = {u"n",   u"v",    u"vt",  u"vi",  u"a",    u"ad",   u"adj",
                                            u"adv", u"pron", u"art", u"num", u"conj", u"prep", u"interj"};
  const size_t space = text.find(u' ');
  const size_t stop = space == text.npos ? text.npos : text.find(u'.', space);
  // For "run v. to go fast" the space is at 3 and the stop at 5, which leaves "v" between them. A
  // leading space is ruled out first, because an empty word would pass the test for lower case.
  return space != 0 && stop != text.npos && std::ranges::all_of(text.substr(0, space), base::IsAsciiLower) &&
         std::ranges::find(kParts, text.substr(space + 1, stop - space - 1)) != std::end(kParts);
}

bool EndsWithDate(std::u16string_view text) {
  if (text.size() <= 2) return false;
  const size_t year = text.rfind(u'年'), month = text.rfind(u'月'), day = text.find_last_of(u"日号");
  const auto ends_at = [&](size_t place) { return place + 1 == text.size(); };
  // With a year and a later month, the text must end at the month, as in "2023年5月", or at a day
  // that follows it, as in "2023年5月6日".
  if (year != text.npos && year > 0 && month != text.npos && year < month) {
    return day == text.npos ? ends_at(month) : month < day && ends_at(day);
  }
  // A year alone must close the text, with no month or day mark anywhere.
  if (day != text.npos || month != text.npos || year == text.npos || !ends_at(year)) return false;
  size_t digits = 0;
  while (digits < year && IsDigitOfAnyWidth(text[year - 1 - digits])) ++digits;
  // At most one character may stand before the digits. "于2023年" has its mark at 5 and four digits,
  // which leaves 1 and passes; a longer sentence that happens to end with a year does not.
  return year - digits <= 1;
}

bool IsOfDigitsAndMarks(std::u16string_view text) {
  return text.size() > 5 && std::ranges::all_of(text, [](char16_t c) {
           return HasClass(c, {CharClass::Digit, CharClass::Space, CharClass::OtherPunctuation});
         });
}

bool IsSourceLabel(std::u16string_view text) {
  for (const std::u16string_view label : {std::u16string_view(u"注"), std::u16string_view(u"数据来源")}) {
    if (text.size() > label.size() && text.starts_with(label)) {
      // The character after the label decides: "注：" is a label, while "注意" is an ordinary word.
      const char16_t next = text[label.size()];
      return HasClass(next, {CharClass::ClosePunctuation, CharClass::Space}) || IsColonChar(next);
    }
  }
  return false;
}

// ---- Lines

bool StartsWithSectionNumber(const Line& line) {
  // Tells numbered headings from text that merely opens with a mark. Labels that are neither
  // enclosed nor a single letter count at once. A letter label proves too little, so it goes on to
  // the last test, where the text before the first space must consist of digits and dots, as in
  // "12 Results".
  constexpr float kRaised = 2;  // points
  if (line.text.size() <= 2) return false;
  if (const ListLabelCode label = ParseListLabel(line.text)) {
    if (label.kind == NumberingKind::kEnclosed) {
      // A number within a circle that stands off its line is a mark of a note.
      const ElementList content = GetContentElementsDeep(*line.element);
      if (content.empty()) return true;
      const ReadingFrame frame = line.Frame();
      const CJXQDFLR_FloatRange own = frame.Across(BoxOf(*content[0])), all = frame.Across(line.box);
      return !(own.Intersection(all).Length() <= 0.75f * all.Length() &&
               std::fabs(own.hi - all.hi) >= kRaised);
    }
    if (label.kind != NumberingKind::kLowerLetter && label.kind != NumberingKind::kUpperLetter) return true;
  }
  const size_t space = line.text.find(u' ');
  return space != line.text.npos && space > 0 &&
         std::ranges::all_of(std::u16string_view(line.text).substr(0, space),
                             [](char16_t c) { return IsDigitOfAnyWidth(c) || IsDotLeaderChar(c); });
}

bool IsBoldCentredTitleLine(const Line& line) {
  constexpr int kBold = 700;
  // The negated comparisons also turn away a size that is not a number, which fails every ordering
  // test.
  if (line.first_weight != kBold || line.last_weight != kBold || !(line.font_start >= 15) ||
      !(std::fabs(line.font_start - line.font_end) <= 0.5f)) {
    return false;
  }
  const ReadingFrame frame = line.Frame();
  const CJXQDFLR_Rect page = line.element->GetRecognizeContext().GetPageRect();
  const float uneven =
      std::fabs(frame.Inset(line.box, page, kLineStart) - frame.Inset(line.box, page, kLineEnd));
  // At 16 points the insets on the two sides may differ by 8, so 100 and 107 still count as
  // centred. Punctuation other than round brackets points to a sentence rather than a title.
  return uneven <= 0.5f * line.font_start && std::ranges::none_of(line.text, [](char16_t c) {
           return IsPunctuation(c) && !IsOneOf(c, U"()（）");
         });
}

bool IsCentredPlainScriptLine(const Line& line) {
  const float slack = std::max(line.MeanSize(), 15.0f);
  // With 12 point text the slack is 15: indents of 40 and 50 count as centred, while 10 and 10 do
  // not, because a line that nearly fills its column has nearly equal indents too.
  return std::fabs(line.start_indent - line.end_indent) < slack && line.end_indent >= slack &&
         line.text.size() > 4 && std::ranges::all_of(line.text, [](char16_t c) {
           return static_cast<int>(GetUnicodeScript(c)) <= 2;
         });
}

// A sentence and then its number, far to the right.
bool HasWideInnerGap(const Line& line) {
  // Only a line that reaches close to the column's end can have a number set against that end.
  if (!(line.end_indent <= 1.5f * line.font_end)) return false;
  CJXQDFLR_RangeList ranges = line.char_ranges;
  // Ordinary word spaces must vanish first. At 10 points, pieces less than 20 apart become one;
  // from 15 points upwards the limit stays at 30.
  ranges.MergeCloserThan(std::isnan(line.font_end) ? kWideGap : std::min(kWideGap, 2 * line.font_end));
  // One piece means no gap, and three or more are enough by themselves. Exactly two need the text
  // as evidence: a finished sentence on the near side, or a bracketed number such as "(12)" on the
  // far side.
  if (ranges.Count() != 2) return ranges.Count() > 2;
  const ReadingFrame frame = line.Frame();
  const auto text_in = [&](CJXQDFLR_FloatRange extent) {
    return GetStructureElementText(
        *line.element, CJXQDFLR_Rect::FromRanges(frame.LineAxis(), extent, frame.Across(line.box)));
  };
  if (EndsParagraph(text_in(ranges.At(0)))) return true;
  const CJXQ_WideString number = text_in(ranges.At(1));
  return (number.starts_with(u'(') && number.ends_with(u')')) ||
         (number.starts_with(u'（') && number.ends_with(u'）'));
}

bool HasSplitGaps(const Line& line) {
  constexpr float kVeryWideGap = 38;  // points
  CJXQDFLR_RangeList ranges = line.char_ranges;
  ranges.MergeCloserThan(kWideGap);
  if (ranges.Count() != 2) return ranges.Count() > 2;
  // A single gap between 30 and 38 points can come from stretched running text. It counts only
  // with a colon in the line or when the line is alone in its section.
  return HasColonNotBeforeQuote(line.text) || CountSectLines(*line.element) == 1 ||
         ranges.GapAt(0).Length() > kVeryWideGap;
}

bool EndsWithWideBlock(const Line& line) {
  const StructureSpan children = MainChildren(*line.element);
  if (children.empty()) return false;
  const CJXQDFLR_StructureElement& last = *children.back();
  if (!last.Is(StructureType::kDecoration) || HasCode(last, attr::kDecoration, Decoration::kUnderline))
    return false;
  const ReadingFrame frame = line.Frame();
  const CJXQDFLR_Rect block = BoxOf(last), others = BoxOf(children.first(children.size() - 1));
  // The block must stand clear of the rest of the line and take up at least 30 percent of it: 60
  // points in a line of 200. Underlines were left out above, as they run along with text.
  return frame.Along(block).Length() >= 0.3f * line.Length() && frame.GapAlong(others, block) > 0;
}

// The only line of a narrow column says more by its end than by its indents.
bool IsCompleteInNarrowColumn(const Line& line) {
  return CountSectLines(*line.element) == 1 && EndsParagraph(line.text);
}

bool FillsItsSection(const Line& line) {
  constexpr float kSlack = 2;  // points
  const CJXQDFLR_StructureElement* section = SectionOf(*line.element);
  if (!section) return false;
  const Axis axis = line.Frame().LineAxis();
  const CJXQDFLR_FloatRange area = Along(BoxOf(*section), axis), own = Along(line.box, axis);
  // Both ends must agree within 2 points. The heading rule uses this to spare a line that spans
  // its whole section, as running text does.
  return std::fabs(area.lo - own.lo) <= kSlack && std::fabs(area.hi - own.hi) <= kSlack;
}

float ColumnLength(const Line& line) { return line.Frame().Along(GetLineColumnRect(*line.element)).Length(); }

// Reasons to refuse the first line of a paragraph. The bullet rule reads the first character
// without a length check, while empty text is already matched by the rule on items and captions
// above it.
constexpr Rule<bool(const Line&)> kNoHead[] = {
    {"the head is indented", [](const Line& line) { return line.start_indent > 5 * line.MeanSize(); }},
    {"the head's column is narrow",
     [](const Line& line) {
       // At 12 points a column shorter than 36 is too narrow, except for a single line that ends
       // its paragraph.
       return 3 * line.MeanSize() > ColumnLength(line) && !IsCompleteInNarrowColumn(line);
     }},
    {"the head is an item or a caption",
     [](const Line& line) {
       return line.type == StructureType::kCaption || line.type == StructureType::kListItem ||
              line.text.empty() || IsCaptionLabelText(line.text) || StartsWithNoteLabel(line.text);
     }},
    {"the head has a number",
     [](const Line& line) { return StartsWithSectionNumber(line) && !StartsWithQuantity(line.text); }},
    {"the head has a bullet",
     [](const Line& line) { return base::IsBulletOrBox(line.text[0]) || IsOneOf(line.text[0], U"*·‧▲▶▼◀"); }},
    {"the head is a title", IsBoldCentredTitleLine},
    {"the head is a heading",
     [](const Line& line) {
       // The type alone does not settle it. A line typed as a heading is still let through if it
       // opens with a quantity, ends like a sentence or fills its section.
       return IsHeadingType(line.type) && line.text.size() > 1 && !StartsWithQuantity(line.text) &&
              !EndsParagraph(line.text) && !FillsItsSection(line);
     }},
    {"the head is no running text",
     [](const Line& line) {
       return HasLeaderDots(line.text) || HasSplitGaps(line) || FormulaCoverage(*line.element) > 0.8f;
     }},
};

bool StandsBesideTable(const Line& line) {
  const CJXQDFLR_StructureElement* section = SectionOf(*line.element);
  if (line.text.size() <= 4 || !section) return false;
  // This side is asked first and its answer is final, so with neighbours on both sides the source
  // label is not looked at.
  if (HasAdjacentTableOrFigure(*section, Beside::kAfter))
    return IsColonChar(line.text.back()) || CountSectLines(*line.element) == 1;
  return HasAdjacentTableOrFigure(*section, Beside::kBefore) && IsSourceLabel(line.text);
}

// Reasons to refuse the last line of a page. The column must be far longer than for a head: 150
// points at a size of 10, against 30. List items are not refused for their type here, although
// they are among the heads.
constexpr Rule<bool(const Line&)> kNoTail[] = {
    {"the tail's column is narrow",
     [](const Line& line) { return 15 * line.MeanSize() > ColumnLength(line); }},
    {"the tail is a caption or an entry",
     [](const Line& line) {
       return line.type == StructureType::kCaption || line.type == StructureType::kContentsItem ||
              line.text.empty();
     }},
    {"the tail is a title", IsBoldCentredTitleLine},
    {"the tail has a wide gap", HasWideInnerGap},
    {"the tail is a number", [](const Line& line) { return IsOfDigitsAndMarks(line.text); }},
    {"the tail belongs to a table or figure", StandsBesideTable},
    {"the tail is a note",
     [](const Line& line) { return StartsWithNoteLabel(line.text) && line.end_indent > 3; }},
    {"the tail is a dictionary entry", [](const Line& line) { return IsDictionaryEntry(line.text); }},
    {"the tail is a date", [](const Line& line) { return EndsWithDate(line.text); }},
    {"the tail is no running text",
     [](const Line& line) {
       return EndsWithWideBlock(line) || HasLeaderDots(line.text) || HasSplitGaps(line);
     }},
    {"the tail stops early",
     [](const Line& line) {
       // At a mean size of 10, the line may fall short of the column's end by 80 points and begin
       // 70 points in.
       return line.end_indent > 8 * line.MeanSize() || line.start_indent > 7 * line.MeanSize();
     }},
    {"the tail ends its paragraph",
     [](const Line& line) {
       // A sentence that ends flush with the column may be followed by another of the same
       // paragraph, so a full stop counts only when space is left after it: more than 6 points at
       // a size of 10.
       return line.end_indent > 0.6f * line.MeanSize() &&
              (EndsParagraph(line.text) || HasColonNotBeforeQuote(line.text) ||
               FormulaCoverage(*line.element) > 0 || IsCentredPlainScriptLine(line));
     }},
    {"the tail is a caption",
     [](const Line& line) {
       // "Table 2 ..." can also open a line of running text. It is spared when the line comes
       // within two type sizes of the column's end and is not alone in its section.
       return IsCaptionLabelText(line.text) &&
              !(line.end_indent <= 2 * line.MeanSize() && CountSectLines(*line.element) != 1);
     }},
};

}  // namespace

bool AcceptHeadParagraph(const CJXQDFLR_ParaLineArray& paragraph) {
  const Line* line = paragraph.First();
  // A paragraph without a first line is refused before the rules are asked, since they need a
  // line.
  return line && !AnyOf(paragraph.element.GetRecognizeContext(), kNoHead, *line);
}

bool AcceptTailLine(const Line& line) { return !AnyOf(line.element->GetRecognizeContext(), kNoTail, line); }

float FormulaCoverage(const CJXQDFLR_StructureElement& line) {
  if (!line.Is(StructureType::kLine)) return 0;
  const Axis axis = line.GetOrientation().LineAxis();
  float covered = 0;
  for (const CJXQDFLR_StructureElement* child : Children(line)) {
    if (child->Is(StructureType::kFormula)) covered += Along(BoxOf(*child), axis).Length();
  }
  const float length = Along(BoxOf(line), axis).Length();
  // Formulas of 170 points in a line of 200 give 0.85, above the 0.8 that the rules for heads
  // allow. Lines of 1 point or less give 0, which also avoids dividing by zero.
  return length > 1 ? covered / length : 0;
}

int CountSectLines(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* section = SectionOf(element);
  // Counts the lines of the whole section around the element, not those of the element. Without a
  // section the result is 0, so tests for a single line do not hold.
  return section ? static_cast<int>(CollectDescendants(*section, StructureType::kLine).size()) : 0;
}

CJXQ_WideString GetParagraphText(const CJXQDFLR_StructureElement& paragraph) {
  CJXQ_WideString text;
  if (!paragraph.Is(StructureType::kParagraph) && !paragraph.Is(StructureType::kListItem)) return text;
  for (const CJXQDFLR_StructureElement* line : CollectDescendants(paragraph, StructureType::kLine))
    text += TextOfLine(*line);
  return text;
}

bool IsCaptionLabelText(std::u16string_view text) {
  constexpr std::u16string_view kWords[] = {u"Figure", u"figure", u"Fig",   u"fig",   u"Fig.",
                                            u"fig.",   u"Table",  u"TABLE", u"table", u"Tab",
                                            u"tab",    u"Tab.",   u"tab.",  u"图",    u"表"};
  constexpr size_t kLongestLabel = 6;
  CJXQ_WideString plain(text);
  // Spaces and brackets go first, so that "（图 3）结果" is read as "图3结果" and the word directly before
  // the digit can be compared as a whole.
  std::erase_if(plain, [](char16_t c) {
    return HasClass(c, {CharClass::Space, CharClass::OpenPunctuation, CharClass::ClosePunctuation});
  });
  const size_t digit = FirstDigit(plain);
  // The longest word in the list has six letters, so a later digit cannot follow a label. A bare
  // "图3" is too short to count.
  if (plain.size() <= 2 || digit == plain.npos || digit > kLongestLabel) return false;
  const std::u16string_view label = std::u16string_view(plain).substr(0, digit);
  if (std::ranges::find(kWords, label) == std::end(kWords)) return false;
  std::u16string_view rest = std::u16string_view(plain).substr(digit);
  // Skips the rest of the number, so that "图12所示" leaves "所示", which is a reference in running
  // text and not a caption.
  while (!rest.empty() && (HasClass(rest[0], {CharClass::Digit, CharClass::Space}) || IsLeaderChar(rest[0])))
    rest.remove_prefix(1);
  return !rest.starts_with(u"所示");
}

bool StartsWithNoteLabel(std::u16string_view text) {
  constexpr std::u16string_view kLabels[] = {u"定义", u"附件", u"別表", u"附", u"注"};
  constexpr size_t kLongestLabel = 5;
  if (text.size() <= 2) return false;
  // The label must stand within the text before `end`.
  const auto has_label = [&](size_t start, size_t end) {
    // The limit on `end` keeps a distant colon from making a label of a sentence: in "注意事项如下：" the
    // colon is at 6, beyond 5.
    return end <= kLongestLabel && std::ranges::any_of(kLabels, [&](std::u16string_view label) {
             return text.substr(0, end).substr(std::min(start, end)).starts_with(label);
           });
  };
  const auto end_of = [&](auto test) {
    return static_cast<size_t>(std::ranges::find_if(text, test) - text.begin());
  };
  // In "（注）" the bracket closes at 2, and the label is looked for from 1. If this fails, the test
  // without brackets still follows.
  if (HasClass(text[0], {CharClass::OpenPunctuation})) {
    const size_t closed = end_of([](char16_t c) { return HasClass(c, {CharClass::ClosePunctuation}); });
    if (closed < text.size() && has_label(1, closed)) return true;
  }
  // In "注1" the digit at 1 closes the label. Text without a colon or digit gives the full length
  // and is refused.
  const size_t end = end_of([](char16_t c) { return IsColonChar(c) || HasClass(c, {CharClass::Digit}); });
  return end < text.size() && has_label(0, end);
}

bool StartsWithQuantity(std::u16string_view text) {
  constexpr std::u16string_view kUnits[] = {u"ml",   u"ｍｌ", u"mm",   u"ｍｍ",   u"cm",
                                            u"ｃｍ", u"dm",   u"ｄｍ", u"km",     u"ｋｍ",
                                            u"kg",   u"ｋｇ", u"min",  u"ｍｉｎ", u"平方"};
  constexpr char32_t kMeasures[] =
      U"个只条本阶张瓶种米时台件双块分部支万亿秒周美多元指倍人和到类号期°℃℉股卷头日月年亩%套点~～";
  const auto is_greek = [](char16_t c) { return base::InRange(c, 0x391, 0x3FF); };
  if (text.empty()) return false;
  // A symbol counts only when the sign is the very next character, as in "x=5".
  if (base::IsAsciiLower(text[0]) || is_greek(text[0]))
    return text.size() > 1 && IsOneOf(text[1], U"=\u2A75\u2A76");
  if (!IsDigitOfAnyWidth(text[0])) return false;
  // For "3 kg" this leaves "kg". A text of nothing but digits, dots and spaces ends up empty and
  // names no quantity.
  while (!text.empty() && (IsDigitOfAnyWidth(text[0]) || IsDotLeaderChar(text[0]) || text[0] == u' '))
    text.remove_prefix(1);
  if (text.empty()) return false;
  const std::u16string_view next = text.substr(0, 3);
  // A unit may stand anywhere in the next three characters, but letters and the single measures
  // must follow the number directly. One ASCII letter is enough, so a heading such as "3 Results"
  // passes too.
  return std::ranges::any_of(kUnits, [&](auto unit) { return next.find(unit) != next.npos; }) ||
         base::IsAsciiLetter(text[0]) || is_greek(text[0]) || IsOneOf(text[0], kMeasures);
}

}  // namespace layout
