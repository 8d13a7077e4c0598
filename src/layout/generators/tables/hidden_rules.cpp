/*
 * Handles rules that a later opaque fill has painted over. TakeHiddenRules removes them from an
 * element list, and CommitHeldOutElements turns those kept in region.hidden_rules into an
 * artifacts layer. EraseLinesUnderBands leaves the elements alone and changes only the marks in
 * the region's picture. Which of two elements lies on top is read from their page object indices,
 * and opacity is tested last because it needs a rendering.
 */
#include "layout/generators/tables/hidden_rules.h"

#include <unordered_set>

#include "layout/basics/box_grid.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/table_region.h"

namespace layout {
namespace {

// A fill may end with the rule, and with half its thickness.
bool CoversRule(const CJXQDFLR_Rect& fill, const CJXQDFLR_Rect& rule) {
  // The thickness must lie within the fill entirely, but the length only to 98 percent: a rule 200
  // long may stick out by 4.
  constexpr float kNearlyAll = 0.98f;
  const Axis axis = LongAxis(rule);
  const CJXQDFLR_FloatRange common = Along(fill, axis).Intersection(Along(rule, axis));
  return fill.Intersects(rule) && Across(fill, axis).Contains(Across(rule, axis)) &&
         common.Length() >= kNearlyAll * Along(rule, axis).Length();
}

bool MayCover(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) {
  // What could be a rule itself is no cover, and neither are texts, images or elements with paths
  // or images inside.
  if (element.IsText() || element.IsImage() || HasPathOrImageParts(element) || IsRuleOrDot(box)) return false;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  // A path without points paints nothing. An element that is no path stays a candidate, and its
  // colour decides.
  return !path || !path->GetPathObject().path.GetPoints().empty();
}

bool IsOpaque(const CJXQDFLR_ContentElement& element) {
  constexpr Argb kLeastAlpha = 250;
  const std::optional<Argb> color = GetElementColor(element);
  // Alpha is the top byte. Without a known colour, or with another blend mode, the rule may still
  // show through, so the element does not count.
  return color && *color >> 24 >= kLeastAlpha && element.IsNormalBlend();
}

}  // namespace

ElementList TakeHiddenRules(ElementList& elements) {
  ElementList rules;
  // Runs parallel to `rules`, so that an index from the grid finds both the box and its element.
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
      // The rule must have been painted before the fill. Rules already known as hidden are
      // skipped, which spares the rendering of further fills over them.
      if (rule->GetPageObjectIndex() < cover->GetPageObjectIndex() && !hidden.contains(rule) &&
          CoversRule(box, grid[index])) {
        beneath.push_back(rule);
      }
    }
    // To see its colour, the fill is rendered.
    if (!beneath.empty() && IsOpaque(*cover)) hidden.insert(beneath.begin(), beneath.end());
  }
  // `elements` changes only here, after both loops over it have ended.
  return TakeElementsIf(elements, [&](const auto& element) { return hidden.contains(&element); });
}

void EraseLinesUnderBands(TableRegion& region) {
  constexpr float kBlank = 0.7f;  // between texts, in heights of a text
  ElementList lines;
  std::vector<CJXQDFLR_Rect> line_boxes, text_boxes;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (element->IsText()) {
      text_boxes.push_back(box);
    } else if (box.IsRuleLike() && LongAxis(box) == Axis::Y && !HasPathOrImageParts(*element)) {
      lines.push_back(element);
      line_boxes.push_back(box);
    }
  }
  if (lines.empty() || text_boxes.empty()) return;

  const BoxGrid line_grid(line_boxes), text_grid(text_boxes);
  for (const CJXQDFLR_ContentElement* band : region.elements) {
    const CJXQDFLR_Rect box = BoxOf(*band);
    if (!MayCover(*band, box)) continue;
    std::vector<CJXQDFLR_Rect> beneath;
    CJXQDFLR_RangeList visible, phrases;
    for (const int index : line_grid.Meeting(box)) {
      const CJXQDFLR_Rect& line = line_grid[index];
      // A line painted after the band can still be seen. It is widened by a pixel to both sides,
      // so that an old line just beneath it is kept as well.
      if (lines[index]->GetPageObjectIndex() > band->GetPageObjectIndex()) {
        visible.InsertRange(line.Horizontal().Inflated(region.pixel_size(), region.pixel_size()));
      } else if (box.Horizontal().Contains(line.Horizontal())) {
        beneath.push_back(line.Intersection(box));
      }
    }
    if (beneath.empty()) continue;
    float height = 0;
    for (const int index : text_grid.Meeting(box)) {
      const CJXQDFLR_Rect& text = text_grid[index];
      // Text of a neighbouring row may reach into the band; only text centred in it counts.
      if (!box.Vertical().ContainsValue(text.Center().y)) continue;
      phrases.InsertRange(text.Horizontal());
      height = std::max(height, text.Height());
    }
    // Words become phrases: with text 10 high, gaps below 7 are closed.
    phrases.MergeCloserThan(kBlank * height);
    const auto is_crossed = [&](const CJXQDFLR_Rect& line) {
      return phrases.ContainsRange(line.Horizontal());
    };
    // Without a text across one of the lines, the columns still hold in this band, and all its
    // lines stay.
    if (std::ranges::none_of(beneath, is_crossed) || !IsOpaque(*band)) continue;
    for (const CJXQDFLR_Rect& line : beneath) {
      // A crossed line lies within a phrase, so Front and Back exist here. With phrases at 10 to
      // 60 and 100 to 140, a line at 80 has text on both sides and stays; one at 30 is crossed and
      // goes, and so does one at 200, with no text to its right.
      const bool parts_texts =
          !is_crossed(line) && phrases.Front().hi < line.right && phrases.Back().lo > line.left;
      const std::optional<PixelRect> pixels = region.PixelBox(line);
      // Below three pixels nothing would be left once both ends are spared.
      if (parts_texts || visible.ContainsRange(line.Horizontal()) || !pixels || pixels->height < 3) continue;
      // Its ends may be those of the rules above and below the band.
      TurnRulingIntoArea(region.picture(), {pixels->x, pixels->y + 1, pixels->width, pixels->height - 2});
    }
  }
}

void CommitHeldOutElements(TableRegion& region) {
  if (region.hidden_rules.empty()) return;
  const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(region.recipe(), region.hidden_rules);
  // Without a layer the rules remain in the region.
  if (!layer) return;
  layer->type = StructureType::kArtifacts;
  layer->keep = false;
  // The layer goes to the front of the candidates if there are any, and otherwise of the recipe's
  // layers.
  LayerList& layers = region.attempt.candidates.empty() ? region.recipe().layers : region.attempt.candidates;
  layers.insert(layers.begin(), layer);
  // Emptying the list makes a second call do nothing.
  region.hidden_rules.clear();
}

}  // namespace layout
