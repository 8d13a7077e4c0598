// Finds the one colour with which graphics fill a section behind its text.

#include <algorithm>

#include "layout/basics/box_grid.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/tree/structure_checks.h"
#include "layout/generators/backgrounds/ground_probes.h"
#include "layout/generators/backgrounds/painting_classes.h"

namespace layout {
namespace {

constexpr float kNearlyAllOfSection = 0.9f;

// Graphics painted later that lie over a part of the text worth mentioning.
class TextCovers {
 public:
  // Box and element share one index, and the list is in painting order, so a higher index means
  // painted later. The span is not copied and must outlive this object.
  explicit TextCovers(ElementSpan painted) : painted_(painted), places_(BoxesOf(painted)) {}

  bool Hide(int text) const {
    constexpr double kWorthMentioning = 0.02f;
    const CJXQDFLR_Rect& box = places_[text];
    return std::ranges::any_of(places_.Meeting(box), [&](int index) {
      // A single graphic must cover more than 2 percent of the text's box. Smaller overlaps are
      // not added up.
      return index > text && !painted_[index]->IsText() &&
             box.Intersection(places_[index]).Area() > kWorthMentioning * box.Area() &&
             !painted_[index]->LetsContentShowThroughIn(box);
    });
  }

 private:
  ElementSpan painted_;
  BoxGrid places_;
};

// What is clipped away entirely gets a box without area, which the probe then leaves out.
CJXQDFLR_Rect ClippedBoxOf(const CJXQDFLR_ContentElement& element) {
  return element.HasClip() ? element.GetClippedBBox().NullIfZero() : BoxOf(element);
}

// Cells and frames have sharp edges. Elsewhere the colour must also show along the edges, unless a table or
// frame beside the section takes up its place.
bool MustShowAlongEdges(const CJXQDFLR_StructureElement& section) {
  using enum StructureType;
  constexpr float kAllOfSection = 0.95f;
  const auto has_edges = [](const CJXQDFLR_StructureElement& element) {
    return element.Is(kFrame) || element.Is(kTableRow) || IsTableCell(element);
  };
  // Starts with the section itself and climbs to the root, so a cell or frame further up counts
  // too.
  for (const CJXQDFLR_StructureElement* at = &section; at; at = at->GetOwner()) {
    if (has_edges(*at)) return false;
  }
  if (!section.GetOwner()) return true;
  // The first table or frame among the owner's children decides, and later ones are not looked at.
  for (const CJXQDFLR_StructureElement* sibling : Children(*section.GetOwner())) {
    if (sibling->Is(kTable) || sibling->Is(kFrame)) {
      return !BoxOf(*sibling).NearlyContains(BoxOf(section), kAllOfSection);
    }
  }
  return true;
}

// 0x00FFFFFF becomes 0, so that callers have one value to test for no colour.
Argb UnlessTransparent(Argb color) { return color >> 24 ? color : 0; }

// For grounds with a few specks of other colours.
Argb DominantColor(const ColorCounts& counts) {
  constexpr double kNearlyAll = 0.95f;
  constexpr int64_t kFewPixels = 20;
  int64_t total = 0, most = 0;
  Argb dominant = 0;
  for (const auto& [color, count] : counts) {
    total += count;
    if (count > most) std::tie(most, dominant) = std::pair<int64_t, Argb>(count, color);
  }
  // Of 1,000 pixels, 985 of one colour pass: more than 950, and 15 others are fewer than 20. With
  // 970 the 30 others are too many. Empty counts give 0.
  return most > kNearlyAll * total && total - most < kFewPixels ? dominant : 0;
}

}  // namespace

// Returns 0 whenever one condition fails. The tests on boxes come first because rendering the
// graphics, the last step, is the costly one.
Argb ProbeBackgroundColor(const Attempt& attempt) {
  constexpr size_t kMaxElements = 2000;
  constexpr double kMostOfSection = 0.85f;
  constexpr float kLeastCell = 3.5f, kWidestGap = 1.39f;  // of a cell
  const ElementSpan painted = attempt.painted();
  if (painted.empty() || painted.size() > kMaxElements) return 0;

  const CJXQDFLR_Rect section = BoxOf(attempt.section);
  const auto is_left_out = [](const CJXQDFLR_ContentElement& element) {
    return (!element.IsText() && IsForegroundKind(element, GroundSearch::kBeforeColumns)) ||
           !ClippedBoxOf(element).HasArea();
  };
  ElementList graphics;
  CJXQDFLR_Rect box;
  float area = 0;
  for (CJXQDFLR_ContentElement* element : painted) {
    // What is passed over here is not rendered and adds no area, yet unless it is also left out it
    // still helps to close gaps further down.
    if (element->IsText() || is_left_out(*element) || HasPathOrImageParts(*element) ||
        (element->IsAnnotation() && !IsPageSizedAnnotation(*element) &&
         IsLinkOrMarkupAnnotElement(*element))) {
      continue;
    }
    const CJXQDFLR_Rect own = ClippedBoxOf(*element);
    box.Union(own);
    // Tests the union so far, so a single graphic that reaches well out of the section ends the
    // probe.
    if (!section.NearlyContains(box, kNearlyAllOfSection)) return 0;
    area += own.Area();
    graphics.push_back(element);
  }
  const double least_area = kMostOfSection * section.Area();
  // Both measures are needed. In a section of 100 by 100, two bars of 30 by 100 at its sides have
  // the full box but an area of 6,000, and five boxes of 50 by 50 on one spot have the area but
  // not the box.
  if (graphics.empty() || area < least_area || box.Area() < least_area) return 0;

  const TextCovers covers(painted);
  PerAxis<CJXQDFLR_RangeList> covered;
  for (int index = 0; index < std::ssize(painted); ++index) {
    const CJXQDFLR_ContentElement& element = *painted[index];
    if (is_left_out(element)) continue;
    // Text under a later graphic does not stand on the ground, so no colour behind it can be
    // claimed.
    if (element.IsText() && covers.Hide(index)) return 0;
    for (const Axis axis : base::kAxes) covered[axis].InsertRange(Along(ClippedBoxOf(element), axis));
  }
  // The cell counts as at least 3.5, so gaps up to 4.865 are always allowed; a cell of 10 allows
  // 13.9.
  const float widest_gap = kWidestGap * std::max(attempt.recipe.canvas->grid.cell, kLeastCell);
  // Gaps are sought in the projection on each axis, text included, so an empty patch passes when
  // something else lies beside it and above or below it.
  const auto has_gap = [&](Axis axis) { return covered[axis].ExtremeGap(Extreme::kLargest) > widest_gap; };
  if (std::ranges::any_of(base::kAxes, has_gap)) return 0;

  ColorCounts counts;
  constexpr Editions kForgivesSpecks = kFullOnly;
  // In editions without this allowance the counts stay empty, and DominantColor then returns 0.
  const ColorStatistics statistics{.cluster_counts = kForgivesSpecks[attempt.edition()] ? &counts : nullptr};
  const std::optional<Argb> color =
      GetElementsColorByRendering(graphics, box, MustShowAlongEdges(attempt.section), statistics);
  return UnlessTransparent(color ? *color : DominantColor(counts));
}

}  // namespace layout
