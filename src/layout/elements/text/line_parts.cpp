/*
 * Measures the texts of a line once and keeps them until the tree is edited. LineParts looks the
 * line up by its address in a cache of the job; on a miss it walks the line's content, drops what
 * has no text or no valid box, and fills in extent, size and font for the rest. Callers get views
 * into the cached lists, not copies.
 */
#include "layout/elements/text/line_parts.h"

#include <unordered_map>

#include "layout/elements/element_access.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/text/element_texts.h"
#include "layout/elements/text/font_size.h"
#include "layout/elements/text_element.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/fonts/font_utils.h"

namespace layout {
namespace {

struct LinePartCache
    : UntilEdited<std::unordered_map<const CJXQDFLR_StructureElement*, std::vector<LinePart>>> {};

LinePart MeasurePart(CJXQDFLR_ContentElement& element, CJXQ_WideString text, BlockOrientation orientation) {
  LinePart part{
      .element = &element, .span = element.GetOwner(), .text = std::move(text), .box = BoxOf(element)};
  part.extent = orientation.SelectAxisPair(part.box);
  // The fallback measures the ink, not an em: a picture 14 high in a horizontal line counts as
  // size 14.
  part.size = GetElementFontSize(element).value_or(orientation.GetBlockRange(part.box).Length());
  if (const CJXQDFLR_TextElement* characters = AsTextElement(&element)) {
    part.font = characters->GetFont();
    part.weight = element.GetFontUtils().GetFontWeight(characters->GetTextObject());
  }
  return part;
}

std::vector<LinePart> MeasureLine(const CJXQDFLR_StructureElement& line) {
  std::vector<LinePart> parts;
  for (CJXQDFLR_ContentElement* element : CollectChildContentElementsNoForm(line)) {
    CJXQ_WideString text = GetElementText(*element);
    if (text.empty() || BoxOf(*element).IsInvalid()) continue;
    parts.push_back(MeasurePart(*element, std::move(text), line.GetOrientation()));
  }
  return parts;
}

}  // namespace

Argb LinePart::Color() const {
  if (!element->IsText()) return 0;
  return GetTextFillColor(*element->link()).value_or(GetTextStrokeColor(*element->link()).value_or(0));
}

std::span<const LinePart> LineParts(const CJXQDFLR_StructureElement& line) {
  CJXQDFLR_RecognizeContext& context = line.GetRecognizeContext();
  auto& measured = context.PerJob<LinePartCache>().Current(context);
  const auto [place, is_new] = measured.try_emplace(&line);
  // An empty list is stored too, so a line without text is not measured again. A rehash of the map
  // does not move its values, so measuring one line leaves the views of others good.
  if (is_new) place->second = MeasureLine(line);
  return place->second;
}

}  // namespace layout
