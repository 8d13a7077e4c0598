/*
 * Measures a text block's lines and answers what lies behind and beside them. Distances between
 * neighbouring lines are computed afresh from the boxes through the reading frame, and the range
 * means add up line heights or those gaps. The answers on backdrop colour and surrounding links
 * are worked out at the first call and kept, so lines, backdrop and tree must be complete by then.
 */
#include "layout/paragraph/text_block_state.h"

#include <map>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/page_facts.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

void CJXQDFLR_TextBlockProcessorState::MarkLinesTaken(CJXQDFLR_IntRange range) {
  for (int i = range.begin; i < range.end; ++i) lines[i]->is_used = true;
}

bool CJXQDFLR_TextBlockProcessorState::BackdropShowsColor() const {
  // A block without a backdrop stores false, so the optional is filled on either path before it is
  // read.
  if (!backdrop_shows_color_) {
    CJXQDFLR_Rect covered;
    for (const auto& line : lines) covered.Union(line->bbox);
    backdrop_shows_color_ = backdrop && InkColor(GetContentElementsDeep(*backdrop), covered).has_value();
  }
  return *backdrop_shows_color_;
}

namespace {

constexpr bool IsGroupOrBlock(StructureType type) { return static_cast<uint16_t>(type) & 0x300; }

// The line around an element that stands in no figure or block within it; else null.
const CJXQDFLR_StructureElement* FindLineAround(const CJXQDFLR_ContentElement& element) {
  // The nearest ancestor that matches decides: a link in a figure that itself stands in a line
  // gives null.
  for (const CJXQDFLR_StructureElement* owner = element.GetOwner(); owner; owner = owner->GetOwner()) {
    if (owner->Is(StructureType::kLine)) return owner;
    if (owner->Is(StructureType::kFigure) || IsGroupOrBlock(owner->GetType())) return nullptr;
  }
  return nullptr;
}

}  // namespace

const BoxGrid& CJXQDFLR_TextBlockProcessorState::LinksAround() const {
  if (links_around_) return *links_around_;
  std::vector<CJXQDFLR_Rect> boxes;
  // Remembers the verdict for each line, so that several links in one line walk its content only
  // once.
  std::map<const CJXQDFLR_StructureElement*, bool> holds_text;  // by line
  const CJXQDFLR_StructureElement* around = element ? element->GetOwner() : nullptr;
  const ElementSpan links = around ? FactsOf(*context).LinkAnnotations(*around) : ElementSpan();
  for (const CJXQDFLR_ContentElement* link : links) {
    if (const CJXQDFLR_StructureElement* line = FindLineAround(*link)) {
      const auto [known, is_new] = holds_text.try_emplace(line);
      if (is_new)
        known->second = !std::ranges::all_of(
            GetContentElementsDeep(*line), [](const auto* content) { return IsLinkAnnotElement(*content); });
      // A link is dropped when its line also holds other content. Links outside a line, or in a
      // line of nothing but links, are kept.
      if (known->second) continue;
    }
    if (const CJXQDFLR_Rect box = BoxOf(*link); box.HasArea()) boxes.push_back(box);
  }
  return links_around_.emplace(boxes);
}

// ---- A line and the one above it

float CJXQDFLR_TextBlockProcessorState::LineGapBefore(int index) const {
  if (index < 1) return kNaN;
  const CJXQDFLR_StatisticLine &above = *lines[index - 1], &line = *lines[index];
  // The content boxes of diagonal lines would overlap across the block, hence the levelled ones.
  return is_slanted ? frame.GapAcross(above.upright_box, line.upright_box)
                    : frame.GapAcross(above.content_box, line.content_box);
}

float CJXQDFLR_TextBlockProcessorState::CentreDistance(int index) const {
  if (index < 1) return kNaN;
  const float above = frame.Across(lines[index - 1]->bbox).Center();
  // The sign turns the difference into the block's reading direction, so one threshold serves
  // every orientation.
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
  for (int i = range.begin; i < range.end; ++i) sum += lines[i]->line_height;
  return sum / static_cast<float>(range.Length());
}

float CJXQDFLR_TextBlockProcessorState::MeanLineGap(CJXQDFLR_IntRange range) const {
  if (range.Length() == 1) return kNaN;
  float sum = 0;
  for (int i = range.begin + 1; i < range.end; ++i) {
    // Overlaps add nothing but still count in the divisor: gaps of 4, -2 and 6 give 10 / 3, about
    // 3.3, not 5.
    if (const float gap = LineGapBefore(i); gap > 0) sum += gap;
  }
  return sum / static_cast<float>(range.Length() - 1);
}

}  // namespace layout
