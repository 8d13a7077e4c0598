/*
 * Measures the blocks of a page for the title search. The constructor works in a fixed order: the
 * direction that covers most of the area gives the frame, the frame gives the reading order and
 * the turned boxes, and only then can the head of the page and its side columns be examined, since
 * they are judged by those boxes and blocks. Type sizes are averaged first within a line and then
 * over the lines, and are kept per element for later questions.
 */
#include "layout/processors/headings/heading_blocks.h"

#include <algorithm>
#include <array>

#include "layout/elements/element_access.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

// The direction that covers the largest area; the earlier one of equals.
BlockOrientation MainOrientation(const StructureList& sections) {
  using enum WritingDirection;
  constexpr std::array kDirections = {kLeftToRight, kRightToLeft, kVerticalRightToLeft, kVerticalLeftToRight};
  std::array<float, kDirections.size()> areas{};
  for (const CJXQDFLR_StructureElement* section : sections) {
    const auto direction = std::ranges::find(kDirections, section->GetOrientation().GetWritingDirection());
    if (direction != kDirections.end()) areas[direction - kDirections.begin()] += BoxOf(*section).Area();
  }
  // Without sections all areas are 0, and max_element then returns the first entry, left to right.
  return {BlockRotation::kUpright, kDirections[std::ranges::max_element(areas) - areas.begin()]};
}

// The mean size of a line's text, the longer pieces counting for more. 0 without any.
float SizeOfLine(const CJXQDFLR_StructureElement& line) {
  const BlockOrientation orientation = line.GetOrientation();
  // Pieces are weighted by their extent along the line: 30 points of size 10 and 10 points of size
  // 20 give (300 + 200) / 40 = 12.5.
  float length = 0, weighted = 0;
  for (const CJXQDFLR_StructureElement* span : Children(line)) {
    ForEachContentElement(*span, [&](const CJXQDFLR_ContentElement& element) {
      // Spans of this type count even if their content is no text, and their height across the
      // line serves as the size. Text whose font size is missing or near 0 falls back to the
      // height as well.
      const bool is_drawn = span->Is(StructureType::kActualText);
      if (!is_drawn && !element.IsText()) return;
      const CJXQDFLR_Rect box = BoxOf(element, Measure::kFontClipped);
      if (!box.HasArea()) return;
      const float height = orientation.GetBlockRange(box).Length();
      const float font_size = is_drawn ? height : GetElementFontSize(element).value_or(0);
      const float size = font_size < kEpsilon ? height : font_size;
      if (size < kEpsilon) return;
      length += orientation.SelectAxisPair(box).Length();
      weighted += size * orientation.SelectAxisPair(box).Length();
    });
  }
  return length > 0 ? weighted / length : 0;
}

}  // namespace

bool HeadingBlock::IsTextBlock() const {
  // Relies on the order of the enum: every type declared between these two counts as a text block.
  return StructureType::kParagraph <= element->GetType() && element->GetType() <= StructureType::kHeading6;
}

bool HeadingBlock::IsBold() const {
  bool has_text = false;
  for (const CJXQDFLR_ContentElement* content : CollectChildContentElementsNoForm(*element)) {
    const CJXQDFLR_TextElement* text = AsTextElement(content);
    // Blank text and other content have no say. One piece that is not bold decides against the
    // block, and a block without visible text is not bold.
    if (!text || text->GetAllText().find_first_not_of(u' ') == CJXQ_WideString::npos) continue;
    if (!text->GetFontUtils().IsBoldFont(text->GetTextObject(), StyleBy::kFontData)) return false;
    has_text = true;
  }
  return has_text;
}

HeadingPage::HeadingPage(CJXQDFLR_RecognizeContext& context, StructureList page_sections)
    : context(context), sections(std::move(page_sections)), frame(MainOrientation(sections)) {
  ListBlocks();
  page_box = frame.Turn(context.GetPageRect());
  sections_box = frame.Turn(BoxOf(sections));
  MeasureHead();
  ListSideColumns();
}

void HeadingPage::ListBlocks() {
  StructureList ordered = sections;
  SortElementsByOrientation(ordered, frame, kHead);
  for (CJXQDFLR_StructureElement* section : ordered) {
    StructureList children;
    // A section inside another section is a block itself; any other is opened, and its children
    // become the blocks.
    if (section->GetOwner() && section->GetOwner()->Is(StructureType::kSection)) {
      children = {section};
    } else {
      std::ranges::copy_if(Children(*section), std::back_inserter(children),
                           [](const auto* child) { return !child->Is(StructureType::kDecoration); });
    }
    SortElementsByOrientation(children, frame, kHead);
    for (CJXQDFLR_StructureElement* child : children) {
      blocks.push_back(
          {child, BoxOnPage(*child), MetricsOf(*child), child->GetOrientation().GetWritingDirection()});
    }
  }
}

CJXQDFLR_Rect HeadingPage::BoxOnPage(const CJXQDFLR_StructureElement& element) const {
  return frame.Turn(BoxOf(element));
}

const CJXQDFLR_DocHeadingTextMetrics& HeadingPage::MetricsOf(const CJXQDFLR_StructureElement& element) const {
  // The entry is made before measuring, so an element without measurable lines is remembered too,
  // with zeros. Entries are not renewed if the text changes later. References stay valid as the
  // map grows.
  const auto [known, is_new] = metrics_.try_emplace(&element);
  CJXQDFLR_DocHeadingTextMetrics& metrics = known->second;
  if (!is_new) return metrics;
  float sum = 0;
  for (const CJXQDFLR_StructureElement* line : CollectDescendants(element, StructureType::kLine)) {
    const float size = SizeOfLine(*line);
    if (size < kEpsilon) continue;
    sum += size;
    metrics.largest_size = std::max(metrics.largest_size, size);
    ++metrics.line_count;
  }
  // Each line counts alike, however long: lines of 20 and 10 give 15.
  if (metrics.line_count > 0) metrics.mean_size = sum / static_cast<float>(metrics.line_count);
  return metrics;
}

CJXQ_WideString TextOfLines(const CJXQDFLR_StructureElement& element) {
  CJXQ_WideString text;
  for (const CJXQDFLR_StructureElement* line : CollectDescendants(element, StructureType::kLine)) {
    text += GetStructureElementText(*line);
  }
  return text;
}

}  // namespace layout
