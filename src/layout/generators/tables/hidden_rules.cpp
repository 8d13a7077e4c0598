#include "layout/generators/tables/hidden_rules.h"

#include <unordered_set>

#include "layout/basics/box_grid.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/table_region.h"

namespace layout {
namespace {

// A fill may end with the rule, and with half its thickness.
bool CoversRule(const CJXQDFLR_Rect& fill, const CJXQDFLR_Rect& rule) {
  constexpr float kNearlyAll = 0.98f;
  const Axis axis = LongAxis(rule);
  const CJXQDFLR_FloatRange common = Along(fill, axis).Intersection(Along(rule, axis));
  return fill.Intersects(rule) && Across(fill, axis).Contains(Across(rule, axis)) &&
         common.Length() >= kNearlyAll * Along(rule, axis).Length();
}

bool MayCover(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  if (element.IsText() || element.IsImage() || HasPathOrImageParts(element) || IsRuleOrDot(box)) return false;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  return !path || !path->GetPathObject().path.GetPoints().empty();
}

bool IsOpaque(const CJXQDFLR_ContentElement& element) {
  constexpr Argb kLeastAlpha = 250;
  const std::optional<Argb> color = GetElementColor(element);
  return color && *color >> 24 >= kLeastAlpha && element.IsNormalBlend();
}

}  // namespace

ElementList TakeHiddenRules(ElementList& elements) {
  ElementList rules;
  std::vector<CJXQDFLR_Rect> rule_boxes;
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (!box.IsRuleLike() || HasPathOrImageParts(*element)) continue;
    rules.push_back(element);
    rule_boxes.push_back(box);
  }
  if (rules.empty()) return {};

  const BoxGrid grid(rule_boxes);
  std::unordered_set<const CJXQDFLR_ContentElement*> hidden;
  for (const CJXQDFLR_ContentElement* cover : elements) {
    const CJXQDFLR_Rect box = BoxOf(*cover);
    if (!MayCover(*cover, box)) continue;
    std::vector<const CJXQDFLR_ContentElement*> beneath;
    for (const int index : grid.Meeting(box)) {
      const CJXQDFLR_ContentElement* const rule = rules[index];
      if (rule->GetPageObjectIndex() < cover->GetPageObjectIndex() && !hidden.contains(rule) &&
          CoversRule(box, grid[index])) {
        beneath.push_back(rule);
      }
    }
    // To see its colour, the fill is rendered.
    if (!beneath.empty() && IsOpaque(*cover)) hidden.insert(beneath.begin(), beneath.end());
  }
  return TakeElementsIf(elements, [&](const auto& element) { return hidden.contains(&element); });
}

void CommitHeldOutElements(TableRegion& region) {
  if (region.hidden_rules.empty()) return;
  const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(region.recipe(), region.hidden_rules);
  if (!layer) return;
  layer->type = StructureType::kArtifacts;
  layer->keep = false;
  LayerList& layers = region.attempt.candidates.empty() ? region.recipe().layers : region.attempt.candidates;
  layers.insert(layers.begin(), layer);
  region.hidden_rules.clear();
}

}  // namespace layout
