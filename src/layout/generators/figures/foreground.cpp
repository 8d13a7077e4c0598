#include "layout/generators/figures/foreground.h"

#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/text_element.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/frame/charts.h"

namespace layout {
namespace {

// A round bullet that is drawn twice, as a character and as a path, is text all the same. Other signs may
// well be hidden.
bool IsLoneBullet(const CJXQDFLR_TextElement& text) {
  const int index = text.GetCharIntRange().begin;
  const char32_t sign = text.GetCharCodePoint(index);
  return text.GetCharCount() == 1 && text.GetCharCode(index) != -1 && (sign == U'•' || sign == U'●');
}

// Whether the graphic only touches the text. Of a short text each character counts: a rule may pass between
// them.
bool KeepsClearOf(const CJXQDFLR_ContentElement& graphic, const CJXQDFLR_ContentElement& element) {
  constexpr int kLongText = 50;  // characters
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (!text) return false;
  const CJXQDFLR_Rect box = BoxOf(graphic);
  if (text->GetCharCount() > kLongText) return box.OverlapIsMarginal(BoxOf(element, Measure::kFontClipped));
  const CJXQDFLR_IntRange range = text->GetCharIntRange();
  for (int index = range.begin; index < range.end; ++index) {
    const CJXQDFLR_Rect glyph =
        text->GetCharCode(index) == -1 ? CJXQDFLR_Rect() : text->GetCharFontClippedBBox(index).NullIfZero();
    if (!glyph.IsInvalid() && !box.OverlapIsMarginal(glyph)) return false;
  }
  return true;
}

bool LiesUnder(const CJXQDFLR_ContentElement& element, ElementSpan graphics, const BoxGrid& boxes) {
  const CJXQDFLR_TextElement* text = AsTextElement(&element);
  if (text && IsLoneBullet(*text)) return false;
  const CJXQDFLR_Rect box = BoxOf(element);
  std::vector<int> over = boxes.Meeting(box);
  // A rule underlines or strikes text and covers none: taken for a cover, it would part an underlined address
  // at each full stop, the only character that clears the line.
  std::erase_if(over, [&](int index) {
    return !boxes[index].Intersects(box) || PathElementIsRuleWithin(*graphics[index], /*strict=*/true);
  });
  const bool any_later = std::ranges::any_of(
      over, [&](int index) { return graphics[index]->GetPageObjectIndex() >= element.GetPageObjectIndex(); });
  return any_later && std::ranges::any_of(over, [&](int index) {
           return !KeepsClearOf(*graphics[index], element) && !graphics[index]->LetsContentShowThroughIn(box);
         });
}

}  // namespace

bool SplitForegroundBackground(const FigureParts& parts, ElementSpan graphics) {
  if (graphics.empty()) return false;
  const BoxGrid boxes(BoxesOf(graphics));
  ElementList under, over;
  for (CJXQDFLR_ContentElement* element : parts.text_elements) {
    (LiesUnder(*element, graphics, boxes) ? under : over).push_back(element);
  }
  if (under.empty() && over.empty()) return false;

  LayerPlan plan(parts.attempt);
  if (!under.empty()) {
    CJXQDFLR_SectRecipeLayer& layer = plan.Add(under);
    if (over.empty()) layer.attributes.SetAttr(attr::kForegroundRef, {});
  }
  const bool is_figure = !parts.figures.empty() || IsPlotOfData(parts.attempt.context(), BoxOf(graphics));
  CJXQDFLR_SectRecipeLayer& ground =
      plan.AddSettled(graphics, is_figure ? StructureType::kFigure : StructureType::kDecoration);
  if (under.empty()) ground.attributes.SetAttr(attr::kPlacement, Placement::kBackground);
  if (over.empty()) ground.attributes.SetAttr(attr::kPlacement, Placement::kForeground);
  if (!over.empty()) {
    CJXQDFLR_SectRecipeLayer& layer = plan.Add(over);
    if (under.empty()) layer.attributes.SetAttr(attr::kBackgroundRef, {});
  }
  return plan.Apply(LayerOrder::kAsAdded);
}

}  // namespace layout
