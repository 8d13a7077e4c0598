// White lines between coloured cells: a stage of mark_pass.h.

#include <set>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/ink/element_color.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {
namespace {

// The alpha byte is left out, so white counts at any opacity.
bool IsWhitePixel(Argb color) { return (color & 0xFFFFFF) == 0xFFFFFF; }

struct PathMark {
  CJXQDFLR_ContentElement* element;
  ElementMark* mark;
};

std::vector<PathMark> CollectPathMarks(TableRegion& region) {
  std::vector<PathMark> marks;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsPath()) continue;
    for (ElementMark& mark : entry.marks) marks.push_back({entry.element, &mark});
  }
  return marks;
}

// Judged by the first few.
bool MostRulesAreWhite(std::span<const PathMark> marks) {
  constexpr int kEnough = 10;
  int white = 0, others = 0;
  for (const auto& [element, mark] : marks) {
    if (!mark->IsRule()) continue;
    const std::optional<Argb> color = GetPathLineColor(*element);
    // A rule without a known colour counts against white.
    ++(color && IsWhitePixel(*color) ? white : others);
    if (white + others > kEnough) break;
  }
  // A tie is enough, but not without a white rule.
  return white > 0 && white >= others;
}

// Nothing where there are many, as in a picture.
std::set<Argb> CollectFillColors(std::span<const PathMark> marks) {
  constexpr size_t kMost = 5;
  std::set<Argb> colors;
  for (const auto& [element, mark] : marks) {
    const std::optional<Argb> color =
        mark->ink == InkClass::kGraphic ? GetElementColor(*element) : std::nullopt;
    if (!color || *color == 0) continue;
    colors.insert(*color);
    // The sixth colour empties the result, which ends the stage in SwapWhiteRuleMarks just as
    // having no fill does.
    if (colors.size() > kMost) return {};
  }
  return colors;
}

}  // namespace

// Where white lines part coloured cells, thin white areas become rules and thin rules in the
// colour of a fill are demoted. Nothing is changed until all tests are passed, so each early
// return leaves the marks as they were.
void SwapWhiteRuleMarks(TableRegion& region) {
  constexpr float kNearlyAll = 0.9f;
  const ColorHistogram& histogram = region.attempt.histogram();
  if (histogram.total == 0 || !(static_cast<float>(histogram.CountWhere(IsGraphicPixel)) >=
                                kNearlyAll * static_cast<float>(histogram.total))) {
    return;
  }
  const std::vector<PathMark> marks = CollectPathMarks(region);
  if (!MostRulesAreWhite(marks)) return;
  const std::set<Argb> fills = CollectFillColors(marks);
  if (fills.empty()) return;

  std::vector<PathMark> white_areas;
  std::vector<ElementMark*> colored_rules;
  size_t white_rules = 0;
  float thickest = 0;
  for (const auto& [element, mark] : marks) {
    if (std::min(mark->place.box.width, mark->place.box.height) > 1) continue;
    const std::optional<Argb> color = GetPathLineColor(*element);
    if (!color || *color == 0) continue;
    if (mark->IsRule() && IsWhitePixel(*color)) {
      ++white_rules;
      thickest = std::max(thickest, mark->place.rect.ShortSide());
    } else if (mark->IsRule()) {
      // A thin rule in a colour that no fill has is taken for a real one, and the whole stage
      // gives up.
      if (!fills.contains(*color)) return;
      colored_rules.push_back(mark);
    } else if (IsWhitePixel(*color)) {
      white_areas.push_back({element, mark});
    }
  }
  // Before `::` the name means the namespace, elsewhere the local variable. Whole-number division
  // lets five white rules outweigh two coloured ones but not three. A white area thicker than the
  // thickest white rule also stops the stage, as it may be a cell.
  if (thickest > thickest::kPlainRule || white_rules / 2 < colored_rules.size() ||
      std::ranges::any_of(white_areas, [thickest](const PathMark& area) {
        return BoxOf(*area.element).ShortSide() > thickest;
      })) {
    return;
  }
  for (const PathMark& area : white_areas) region.Promote(*area.mark);
  for (ElementMark* rule : colored_rules) region.Demote(*rule);
}

}  // namespace layout
