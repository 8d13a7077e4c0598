#include <set>

#include "layout/elements/ink/element_colour.h"
#include "layout/generators/tables/mark_tests.h"
#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {
namespace {

bool IsWhitePixel(Argb colour) { return (colour & 0xFFFFFF) == 0xFFFFFF; }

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
    const std::optional<Argb> colour = GetPathLineColour(*element);
    ++(colour && IsWhitePixel(*colour) ? white : others);
    if (white + others > kEnough) break;
  }
  return white > 0 && white >= others;
}

// Nothing where there are many, as in a picture.
std::set<Argb> CollectFillColours(std::span<const PathMark> marks) {
  constexpr size_t kMost = 5;
  std::set<Argb> colours;
  for (const auto& [element, mark] : marks) {
    const std::optional<Argb> colour =
        mark->ink == InkClass::kGraphic ? GetElementColour(*element) : std::nullopt;
    if (!colour || *colour == 0) continue;
    colours.insert(*colour);
    if (colours.size() > kMost) return {};
  }
  return colours;
}

}  // namespace

void SwapWhiteRuleMarks(TableRegion& region) {
  constexpr float kNearlyAll = 0.9f, kThickest = 3;
  const ColourHistogram& histogram = region.attempt.histogram();
  if (histogram.total == 0 || !(static_cast<float>(histogram.CountWhere(IsGraphicPixel)) >=
                                kNearlyAll * static_cast<float>(histogram.total))) {
    return;
  }
  const std::vector<PathMark> marks = CollectPathMarks(region);
  if (!MostRulesAreWhite(marks)) return;
  const std::set<Argb> fills = CollectFillColours(marks);
  if (fills.empty()) return;

  std::vector<PathMark> white_areas;
  std::vector<ElementMark*> coloured_rules;
  size_t white_rules = 0;
  float thickest = 0;
  for (const auto& [element, mark] : marks) {
    if (std::min(mark->place.box.width, mark->place.box.height) > 1) continue;
    const std::optional<Argb> colour = GetPathLineColour(*element);
    if (!colour || *colour == 0) continue;
    if (mark->IsRule() && IsWhitePixel(*colour)) {
      ++white_rules;
      thickest = std::max(thickest, mark->place.rect.ShortSide());
    } else if (mark->IsRule()) {
      if (!fills.contains(*colour)) return;
      coloured_rules.push_back(mark);
    } else if (IsWhitePixel(*colour)) {
      white_areas.push_back({element, mark});
    }
  }
  if (thickest > kThickest || white_rules / 2 < coloured_rules.size() ||
      std::ranges::any_of(white_areas, [thickest](const PathMark& area) {
        return BoxOf(*area.element).ShortSide() > thickest;
      })) {
    return;
  }
  for (const PathMark& area : white_areas) region.Promote(*area.mark);
  for (ElementMark* rule : coloured_rules) region.Demote(*rule);
}

}  // namespace layout
