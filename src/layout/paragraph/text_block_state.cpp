#include "layout/paragraph/text_block_state.h"

#include "layout/elements/ink/element_colour.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

void CJXQDFLR_TextBlockProcessorState::MarkLinesTaken(CJXQDFLR_IntRange range) {
  for (int i = range.begin; i < range.end; ++i) lines[i]->isUsed = true;
}

bool CJXQDFLR_TextBlockProcessorState::BackdropShowsColour() const {
  if (!backdrop_shows_colour_) {
    CJXQDFLR_Rect covered;
    for (const auto& line : lines) covered.Union(line->bbox);
    backdrop_shows_colour_ = backdrop && InkColour(GetContentElementsDeep(*backdrop), covered).has_value();
  }
  return *backdrop_shows_colour_;
}

// ---- A line and the one above it

float CJXQDFLR_TextBlockProcessorState::LineGapBefore(int index) const {
  if (index < 1) return kNaN;
  const CJXQDFLR_StatisticLine &above = *lines[index - 1], &line = *lines[index];
  return is_slanted ? frame.GapAcross(above.uprightBox, line.uprightBox)
                    : frame.GapAcross(above.contentBox, line.contentBox);
}

float CJXQDFLR_TextBlockProcessorState::CentreDistance(int index) const {
  if (index < 1) return kNaN;
  const float above = frame.Across(lines[index - 1]->bbox).Center();
  return (frame.Across(lines[index]->bbox).Center() - above) * frame.Sign(kHead);
}

float CJXQDFLR_TextBlockProcessorState::BaselineDistance(int index) const {
  if (index < 1) return kNaN;
  const CJXQDFLR_Rect* above = lines[index - 1]->element->FindAttr(attr::kBaseline);
  const CJXQDFLR_Rect* baseline = lines[index]->element->FindAttr(attr::kBaseline);
  return above && baseline ? frame.GapAcross(*above, *baseline) : kNaN;
}

// ---- Measures of a range. Sums grow line by line, so that they agree with those of RangeFacts to the last
// bit.

float CJXQDFLR_TextBlockProcessorState::MeanLineHeight(CJXQDFLR_IntRange range) const {
  float sum = 0;
  for (int i = range.begin; i < range.end; ++i) sum += lines[i]->lineHeight;
  return sum / static_cast<float>(range.Length());
}

float CJXQDFLR_TextBlockProcessorState::MeanLineGap(CJXQDFLR_IntRange range) const {
  if (range.Length() == 1) return kNaN;
  float sum = 0;
  for (int i = range.begin + 1; i < range.end; ++i) {
    if (const float gap = LineGapBefore(i); gap > 0) sum += gap;
  }
  return sum / static_cast<float>(range.Length() - 1);
}

}  // namespace layout
