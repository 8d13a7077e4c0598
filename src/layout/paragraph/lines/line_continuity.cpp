// What a line has in common with the line above it.

#include "layout/basics/range_gaps.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/characters/text_tests.h"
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
bool IsMostlyActualText(const CJXQDFLR_StatisticLine& line, const ReadingFrame& frame, float share) {
  const StructureList graphics = CollectChildrenOfKind(*line.element, StructureType::kActualText);
  float covered = 0;
  for (const CJXQDFLR_StructureElement* graphic : graphics) {
    if (graphic->GetPartCount() > 0) covered += frame.Along(BoxOf(*graphic)).Length();
  }
  return !graphics.empty() && covered >= 0 && !(covered < share * frame.Along(line.bbox).Length());
}

struct InkColours {
  CJXQDFLR_FloatRange l, a, b;

  bool IsComplete() const { return !l.IsEmpty() && !a.IsEmpty() && !b.IsEmpty(); }
};

InkColours ActualTextColours(const CJXQDFLR_StructureElement& line) {
  InkColours colours;
  for (const CJXQDFLR_StructureElement* graphic : CollectChildrenOfKind(line, StructureType::kActualText)) {
    const CJXQDFLR_ElementPartList* parts = graphic->FindPartList();
    if (!parts) continue;
    for (const CJXQDFLR_ElementPart& part : parts->parts()) {
      const LabColour colour =
          RgbToLab(part.colour >> 16 & 0xFF, part.colour >> 8 & 0xFF, part.colour & 0xFF);
      colours.l.Union(MakePointRange(colour.l));
      colours.a.Union(MakePointRange(colour.a));
      colours.b.Union(MakePointRange(colour.b));
    }
  }
  return colours;
}

}  // namespace

void CJXQDFLR_StatisticLine::CompareStyleWithPrevious() {
  sameStyleAsPrevious = IsSameStyleAsPrevious();
  sameColorAsPrevious = IsSameColorAsPrevious();
}

bool CJXQDFLR_StatisticLine::IsSameStyleAsPrevious() const {
  constexpr float kMostOfLine = 0.51f;
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above) return true;
  if (Meet(above->fontWeightRange, fontWeightRange)) return Meet(above->italicRange, italicRange);
  return IsMostlyActualText(*above, content_->frame(), kMostOfLine) &&
         IsMostlyActualText(*this, content_->frame(), kMostOfLine);
}

bool CJXQDFLR_StatisticLine::IsSameColorAsPrevious() const {
  constexpr float kMostOfLine = 0.48f;
  constexpr float kVisibleDifference = 3;
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above) return true;
  // The hidden text of a scan has no colour.
  if (!above->colorLRange.IsValid() && !colorLRange.IsValid() &&
      !IsMostlyActualText(*above, content_->frame(), kMostOfLine)) {
    return true;
  }
  if (content_->block().edition() == Edition::Full) {
    const LabPoint colour_above{above->colorLRange.lo, above->colorARange.lo, above->colorBRange.lo};
    const LabPoint colour{colorLRange.lo, colorARange.lo, colorBRange.lo};
    if (ColorDifferenceCIE94(colour_above, colour) < kVisibleDifference) return true;
  }

  InkColours ink_above, ink;  // null, and so without anything in common, unless the lines differ in lightness
  if (!Meet(above->colorLRange, colorLRange)) {
    if (!IsMostlyActualText(*above, content_->frame(), kMostOfLine)) return false;
    ink_above = ActualTextColours(*above->element);
    if (!ink_above.IsComplete() || !IsMostlyActualText(*this, content_->frame(), kMostOfLine)) return false;
    ink = ActualTextColours(*element);
    if (!ink.IsComplete() || !Meet(ink_above.l, ink.l)) return false;
  }
  return (Meet(above->colorARange, colorARange) || Meet(ink_above.a, ink.a)) &&
         (Meet(above->colorBRange, colorBRange) || Meet(ink_above.b, ink.b));
}

// ---- Lists and forms repeat the beginning of a line

namespace {

// Of the beginnings of two texts. What is missing at either end costs nothing.
int EditDistance(std::u16string_view a, std::u16string_view b) {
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
  if (shorter < kShortest || shorter > kLongest || longer - shorter > shorter ||
      FirstChar() != above.FirstChar()) {
    return;
  }

  const size_t compared = std::min(shorter, kCompared);
  size_t common = 0;
  while (common <= compared && CharAt(text, common) == CharAt(above.text, common)) ++common;
  const bool are_latin = latinOnly && above.latinOnly, is_none_latin = !latinOnly && !above.latinOnly;
  repeatsPreviousLine = (longer <= kShortLine && are_latin && common >= kCommonLatin) ||
                        (longer <= kMiddlingLine && is_none_latin && common >= kCommonOther);
  if (repeatsPreviousLine) return;

  const auto begin_of = [compared](std::u16string_view whole) { return whole.substr(0, compared); };
  const int tolerated = std::max(static_cast<int>(0.2 * static_cast<double>(compared)), 4);
  repeatsPreviousLine = EditDistance(begin_of(above.text), begin_of(text)) < tolerated ||
                        (StartsWithBracketedTag(above.text) && StartsWithBracketedTag(text));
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
  narrowBlockRepeat = FloatNearlyEqual(start_of(parts[1]), start_of(parts_above[1]), kSamePlace);
}

void CJXQDFLR_StatisticLine::DetectAfterTableRow() {
  constexpr float kColumnGap = 2, kShortLineRoom = 5;  // in font sizes
  constexpr int kSmallestYear = 1500;                  // no page number is that large
  const CJXQDFLR_StatisticLine* above = content_->Previous();
  if (!above || !above->isTocEntry || HasLabels() || kShortLineRoom * fontSize > endIndent) return;
  if (isTocEntry && tocInfo.number < kSmallestYear) return;
  followsTableRow = WithoutGapsBelow(above->partRanges, kColumnGap * fontSize).Count() >= 3 &&
                    WithoutGapsBelow(partRanges, kColumnGap * fontSize).Count() <= 1;
}

}  // namespace layout
