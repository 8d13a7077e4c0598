// What a line has in common with the line above it.

#include "layout/basics/range_gaps.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/text_checks.h"
#include "layout/paragraph/lines/line_content.h"
#include "layout/paragraph/lines/line_texts.h"
#include "layout/paragraph/text_block_state.h"

namespace layout {
namespace {

// Ranges that only touch have nothing in common.
template <class Range>
bool Meet(const Range& a, const Range& b) {
  return a.Intersection(b).HasLength();
}

// Whether graphics that stand for text cover that share of the line.
bool IsMostlyActualText(const LineMeasures& line, const ReadingFrame& frame, float share) {
  const StructureList graphics = CollectDescendants(*line.element, StructureType::kActualText);
  float covered = 0;
  for (const CJXQDFLR_StructureElement* graphic : graphics) {
    if (graphic->GetPartCount() > 0) covered += frame.Along(BoxOf(*graphic)).Length();
  }
  return !graphics.empty() && covered >= 0 && !(covered < share * frame.Along(line.bbox).Length());
}

// The spread of the colours found, with one range for each Lab component. It is complete once
// every component has received a value.
struct InkColors {
  CJXQDFLR_FloatRange l, a, b;

  bool IsComplete() const { return !l.IsEmpty() && !a.IsEmpty() && !b.IsEmpty(); }
};

InkColors ActualTextColors(const CJXQDFLR_StructureElement& line) {
  InkColors colors;
  for (const CJXQDFLR_StructureElement* graphic : CollectDescendants(line, StructureType::kActualText)) {
    const CJXQDFLR_ElementPartList* parts = graphic->FindPartList();
    if (!parts) continue;
    for (const CJXQDFLR_ElementPart& part : parts->parts()) {
      // The colour is packed with red in the highest of three bytes: 0xFF8000 gives 255, 128 and
      // 0.
      const LabColor color = RgbToLab(part.color >> 16 & 0xFF, part.color >> 8 & 0xFF, part.color & 0xFF);
      colors.l.Union(MakePointRange(color.l));
      colors.a.Union(MakePointRange(color.a));
      colors.b.Union(MakePointRange(color.b));
    }
  }
  return colors;
}

}  // namespace

void CJXQDFLR_StatisticLine::CompareStyleWithPrevious() {
  same_style_as_previous = IsSameStyleAsPrevious();
  same_color_as_previous = IsSameColorAsPrevious();
}

// Weight is asked first. If the weights meet, the italics decide alone; only if they do not can
// two lines made up mostly of graphics still count as alike. The first line of a block counts as
// the same.
bool CJXQDFLR_StatisticLine::IsSameStyleAsPrevious() const {
  constexpr float kMostOfLine = 0.51f;
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above) return true;
  if (Meet(above->font_weight_range, font_weight_range)) return Meet(above->italic_range, italic_range);
  return IsMostlyActualText(*above, content_->frame(), kMostOfLine) &&
         IsMostlyActualText(*this, content_->frame(), kMostOfLine);
}

bool CJXQDFLR_StatisticLine::IsSameColorAsPrevious() const {
  constexpr float kMostOfLine = 0.48f;
  constexpr float kVisibleDifference = 3;
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above) return true;
  // The hidden text of a scan has no colour.
  if (!above->color_l_range.IsValid() && !color_l_range.IsValid() &&
      !IsMostlyActualText(*above, content_->frame(), kMostOfLine)) {
    return true;
  }
  if (content_->block().edition() == Edition::Full) {
    // The lower ends of the ranges stand for the colours of both lines. A small difference is
    // enough here, even if the ranges themselves do not meet.
    const LabPoint color_above{above->color_l_range.lo, above->color_a_range.lo, above->color_b_range.lo};
    const LabPoint color{color_l_range.lo, color_a_range.lo, color_b_range.lo};
    if (ColorDifferenceCIE94(color_above, color) < kVisibleDifference) return true;
  }

  InkColors ink_above, ink;  // null, and so without anything in common, unless the lines differ in lightness
  // Graphics can make up for a different lightness of the text, but only if both lines consist
  // mostly of them and both have values in all three components.
  if (!Meet(above->color_l_range, color_l_range)) {
    if (!IsMostlyActualText(*above, content_->frame(), kMostOfLine)) return false;
    ink_above = ActualTextColors(*above->element);
    if (!ink_above.IsComplete() || !IsMostlyActualText(*this, content_->frame(), kMostOfLine)) return false;
    ink = ActualTextColors(*element);
    if (!ink.IsComplete() || !Meet(ink_above.l, ink.l)) return false;
  }
  // The components are judged one by one, so one may agree in the text and the other in the
  // graphics. If the lightness met above, both ink sets are still empty and the text decides
  // alone.
  return (Meet(above->color_a_range, color_a_range) || Meet(ink_above.a, ink.a)) &&
         (Meet(above->color_b_range, color_b_range) || Meet(ink_above.b, ink.b));
}

// ---- Lists and forms repeat the beginning of a line

namespace {

// Of the beginnings of two texts. What is missing at either end costs nothing.
int EditDistance(std::u16string_view a, std::u16string_view b) {
  // Only two rows of the table are kept. Both start at zero and their first entry is never
  // written, so characters left out at the beginning of either text are free: "abc" against "xabc"
  // gives 0.
  std::vector<int> above(b.size() + 1), row(b.size() + 1);
  for (const char16_t c : a) {
    for (size_t k = 1; k <= b.size(); ++k) {
      row[k] = c == b[k - 1] ? above[k - 1] : 1 + std::min({above[k], row[k - 1], above[k - 1]});
    }
    std::swap(above, row);
  }
  return above[b.size()];
}

// "[摘要]", with two to four characters between the brackets.
bool StartsWithBracketedTag(std::u16string_view text) {
  // A missing bracket gives npos, which fails the upper limit, so substr is reached only with a
  // real end.
  const size_t end = text.find(u']');
  return text.starts_with(u'[') && end >= 3 && end <= 5 && AreAllCjk(text.substr(1, end - 1));
}

}  // namespace

void CJXQDFLR_StatisticLine::CompareWithPreviousText() {
  constexpr size_t kShortest = 5, kLongest = 60, kCompared = 30;
  constexpr size_t kShortLine = 14, kMiddlingLine = 19;
  constexpr size_t kCommonLatin = 2, kCommonOther = 8;
  if (!content_->Previous()) return;
  const CJXQDFLR_StatisticLine& above = *content_->Previous();
  const auto [shorter, longer] = std::minmax({text.size(), above.text.size()});
  // The longer text may be at most twice as long as the shorter: 10 and 20 characters are
  // compared, 10 and 21 are not.
  if (shorter < kShortest || shorter > kLongest || longer - shorter > shorter ||
      FirstChar() != above.FirstChar()) {
    return;
  }

  const size_t compared = std::min(shorter, kCompared);
  size_t common = 0;
  while (common <= compared && CharAt(text, common) == CharAt(above.text, common)) ++common;
  const bool are_latin = latin_only && above.latin_only, is_none_latin = !latin_only && !above.latin_only;
  // In a narrow column of text, "who" may follow "when".
  const bool goes_on = BeginsWith(base::CharClass::LowerLetter) && !above.HasRoomFor(*this);
  // For short lines a common beginning is enough: two characters if both are Latin, eight if
  // neither is. A mixed pair is left to the edit distance below.
  repeats_previous_line = (longer <= kShortLine && are_latin && common >= kCommonLatin && !goes_on) ||
                          (longer <= kMiddlingLine && is_none_latin && common >= kCommonOther);
  if (repeats_previous_line) return;

  const auto begin_of = [compared](std::u16string_view whole) { return whole.substr(0, compared); };
  // A fifth of the compared length, but at least 4: 30 characters give 6 and so allow a distance
  // of 5, while 20 or fewer allow 3.
  const int tolerated = std::max(static_cast<int>(0.2 * static_cast<double>(compared)), 4);
  repeats_previous_line = EditDistance(begin_of(above.text), begin_of(text)) < tolerated ||
                          (StartsWithBracketedTag(above.text) && StartsWithBracketedTag(text));
}

bool CJXQDFLR_StatisticLine::IsWrappedBefore(const CJXQDFLR_StatisticLine& below) const {
  constexpr float kLeastRoom = 3;  // points
  if (ends_with_sentence_mark) return false;
  const bool ends_with_mark = !run_text.empty() && IsPunctuation(run_text.back());
  // Either the first token below was too long for the room left, as with 35 against 20, or the two
  // indents together are small. After a punctuation mark, anything under a line height of the line
  // below is small.
  return end_indent < below.first_token_length ||
         end_indent + below.start_indent < (ends_with_mark ? below.line_height : kLeastRoom);
}

void CJXQDFLR_StatisticLine::DetectAlignedRowWithPrevious() {
  constexpr float kLongestBlock = 50, kSameArea = 5, kSamePlace = 1;
  const ReadingFrame& frame = content_->frame();
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above || frame.Along(content_->block().block_rect).Length() > kLongestBlock) return;
  const StructureSpan parts = Children(*element), parts_above = Children(*above->element);
  if (parts.size() < 2 || parts_above.size() < 2) return;

  const CJXQDFLR_StructureElement &mark = *parts[0], &mark_above = *parts_above[0];
  const auto is_plain_mark = [](const CJXQDFLR_StructureElement& part) {
    // A decoration with the attribute is a rule such as an underline; one without it can be the
    // mark before an item.
    return part.Is(StructureType::kDecoration) && !part.HasAttr(attr::kDecoration);
  };
  if (!is_plain_mark(mark) || !is_plain_mark(mark_above)) return;
  if (mark.GetContents().Count() != mark_above.GetContents().Count()) return;
  const CJXQDFLR_Rect box = BoxOf(mark), box_above = BoxOf(mark_above);
  if (!FloatNearlyEqual(box.Area(), box_above.Area(), kSameArea) || box.IsRuleLike() ||
      box_above.IsRuleLike()) {
    return;
  }
  const auto start_of = [&](const CJXQDFLR_StructureElement* part) {
    return frame.Edge(BoxOf(*part), kLineStart);
  };
  narrow_block_repeat = FloatNearlyEqual(start_of(parts[1]), start_of(parts_above[1]), kSamePlace);
}

void CJXQDFLR_StatisticLine::DetectAfterTableRow() {
  constexpr float kColumnGap = 2, kShortLineRoom = 5;  // in font sizes
  constexpr int kSmallestYear = 1500;                  // no page number is that large
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above || !above->is_contents_entry || HasLabels() || kShortLineRoom * font_size > end_indent) return;
  // An entry with the number 12 stops here as an entry of its own. One with 1998 goes on, because
  // that number may be a year.
  if (is_contents_entry && contents_info.number < kSmallestYear) return;
  // Gaps under two font sizes are closed first, so that columns are counted and not words: at
  // least three above and at most one here.
  follows_table_row = WithoutGapsBelow(above->part_ranges, kColumnGap * font_size).Count() >= 3 &&
                      WithoutGapsBelow(part_ranges, kColumnGap * font_size).Count() <= 1;
}

// "(see there," above "and below) and so on"
void CJXQDFLR_StatisticLine::DetectBracketContinuation() {
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above) return;
  closes_open_bracket = std::ranges::any_of(GetBracketPairMap(), [&](BracketPair pair) {
    // The last opening bracket above must have no closing one behind it, and the first closing one
    // here no opening one before it. One pair for which both hold is enough.
    const size_t opened = above->run_text.rfind(pair.opening);
    if (opened == above->run_text.npos ||
        above->run_text.find(pair.closing, opened) != above->run_text.npos) {
      return false;
    }
    const size_t closed = run_text.find(pair.closing);
    return closed != run_text.npos && run_text.rfind(pair.opening, closed) == run_text.npos;
  });
}

// "a) …;" goes on with "b) …". The marks that part the items are sought in the last two lines.
void CJXQDFLR_StatisticLine::DetectSemicolonList() {
  constexpr size_t kShortestLine = 5;
  const auto& above = content_->block().lines;
  if (above.empty() || !HasLabels()) return;
  const char16_t mark = above.back()->LastChar(), first = FirstChar();
  if (mark != u';' && mark != u'；') return;
  // The index is one past the line looked at, so it can count down without wrapping: with 7 lines
  // it takes 7 and 6, the last two.
  for (size_t i = above.size(); i > 0 && i + 2 > above.size() && !continues_semicolon_list; --i) {
    const CJXQ_WideString& item = above[i - 1]->text;
    // A short line ends the whole search and is not just skipped.
    if (item.size() < kShortestLine) return;
    for (size_t j = 0; j + 1 < item.size(); ++j) {
      // The item right behind the mark may begin with the same character, as in "(1) …;(2) …;"
      // before "(3)", or with the one just before it, as the b in "a) …;b) …;" before "c)".
      if (item[j] == mark && (item[j + 1] == first || item[j + 1] == first - 1))
        continues_semicolon_list = true;
    }
  }
}

}  // namespace layout
