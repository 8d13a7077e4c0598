/*
 * Tells boxes drawn inside the cells of a grid from the lines of the grid itself, then finds those
 * lines again as if the boxes were not there. Collecting sorts paths into rules from side to side
 * and candidate boxes, and gives an empty list where the two do not come apart clearly. Rederiving
 * takes such a list, turns the rulings of the boxes' page objects into areas, in the picture and
 * in the marks alike, and looks for lines in what remains. If that makes no frame, both are turned
 * back.
 */
#include "layout/generators/tables/grid/boxed_graphics.h"

#include <unordered_set>

#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/frame/framed_section.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/mark_checks.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr float kSideToSide = 0.95f;  // of the section

CJXQDFLR_Rect BoxOfObject(const CJXQDFLR_ContentElement& element) {
  return element.link()->GetBBox(Space::kPage).NullIfZero();
}

// Adds a rule that runs from side to side of the section to `rules`.
bool AddFullRule(const CJXQDFLR_Rect& rule, const CJXQDFLR_Rect& section,
                 PerAxis<std::vector<CJXQDFLR_Rect>>& rules) {
  // The first axis that fits takes the rule, so it lands in one list at most. In a section 400
  // wide, a rule along x must be longer than 380.
  for (const Axis axis : base::kAxes) {
    if (!(Along(rule, axis).Length() > kSideToSide * Along(section, axis).Length())) continue;
    rules[axis].push_back(rule);
    return true;
  }
  return false;
}

// A path that was taken apart into the four sides of its own box.
bool IsDrawnBySides(const ElementMark& mark, const CJXQDFLR_Rect& box) {
  constexpr float kNearlyAll = 0.98f;
  constexpr size_t kSides = 4;
  if (mark.segments.size() != kSides) return false;
  std::vector<CJXQDFLR_Rect> sides;
  PerAxis<int> count;
  for (const GridPlace& segment : mark.segments) {
    const CJXQDFLR_Rect& side = segment.rect;
    if (side.Width() > side.Height() && side.Width() > kNearlyAll * box.Width()) ++count.x;
    if (side.Height() > side.Width() && side.Height() > kNearlyAll * box.Height()) ++count.y;
    sides.push_back(side);
  }
  // Lengths do not tell where the segments lie, so RectsFrameBox has the last word. For a box of
  // 100 by 50, two must be wider than 98 and two taller than 49.
  return count.x == 2 && count.y == 2 && RectsFrameBox(box, sides);
}

// One unit each way and two in at least one: with a unit of 3, a box of 3 by 6 is large enough,
// one of 5 by 5 is not.
bool HasSizeOfGraphic(const CJXQDFLR_Rect& box, float unit, float tolerance) {
  return box.Width() >= unit && box.Height() >= unit &&
         (box.Width() >= 2 * unit || box.Height() >= 2 * unit) && !box.IsDotLike(tolerance) &&
         !box.IsRuleLike(tolerance);
}

// Whether a rule runs through a box, and not only along it.
bool CutsBox(const CJXQDFLR_Rect& rule, const CJXQDFLR_Rect& box) {
  const CJXQDFLR_Rect common = box.Intersection(rule);
  // Sharing an edge is no cut. A rule or box without thickness can share no area at all, so there
  // mere contact has to count.
  return !common.IsInvalid() && (common.HasArea() || !box.HasArea() || !rule.HasArea());
}

// Looks at the outermost rules, not at the gaps between them: in a section 500 high, rules at 2
// and 496 span 494, and 490 are enough.
bool RulesSpanSection(const PerAxis<std::vector<CJXQDFLR_Rect>>& rules, const CJXQDFLR_Rect& section) {
  constexpr float kNearlyAll = 0.98f;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    CJXQDFLR_FloatRange spanned;
    for (const CJXQDFLR_Rect& rule : rules[axis]) spanned.Union(Across(rule, axis));
    return spanned.Length() >= kNearlyAll * Across(section, axis).Length();
  });
}

// Good for one Run, which moves the boxes out.
class BoxCollector {
 public:
  explicit BoxCollector(const TableRegion& region) : region_(region), section_(BoxOf(region.section())) {}

  ElementList Run() {
    constexpr float kNoTiling = 0.9f;
    for (CJXQDFLR_ContentElement* element : region_.elements) {
      if (!element->IsPath() || !region_.marks.ElementHasLineRecord(*element)) continue;
      if (!Take(*element)) return {};
    }
    float sum = 0;
    CJXQDFLR_Rect all;
    for (const CJXQDFLR_Rect& place : places_) {
      sum += place.Area();
      all.Union(place);
    }
    // Boxes that fill their common outline are more like cells. Two of 100 by 50 with a gap of 50
    // between them cover 10000 of 12500, which passes; a single box fills its outline wholly and
    // does not.
    if (boxes_.empty() || sum > kNoTiling * all.Area() || rules_.x.size() < 2 || rules_.y.size() < 2 ||
        !RulesSpanSection(rules_, section_)) {
      return {};
    }
    // Has to wait until all elements are taken, as a rule may come after the box it cuts.
    for (const Axis axis : base::kAxes) {
      for (const CJXQDFLR_Rect& rule : rules_[axis]) {
        const auto is_cut = [&](const CJXQDFLR_Rect& place) { return CutsBox(rule, place); };
        if (std::ranges::any_of(places_, is_cut)) return {};
      }
    }
    return std::move(boxes_);
  }

 private:
  // False when two boxes overlap.
  bool Take(CJXQDFLR_ContentElement& element) {
    const float tolerance = region_.pixel_size();
    const CJXQDFLR_Rect box = BoxOf(element);
    const ElementMark* segmented = nullptr;
    // A shorter rule is not dropped here: its page object as a whole may still be a box.
    if (box.IsRuleLike(tolerance)) {
      if (AddFullRule(box, section_, rules_)) return true;
    } else if (const ElementMark& mark = region_.marks.Of(element).front(); mark.HasSegments()) {
      segmented = &mark;
      // A path as large as the section is the grid, so it gives rules and is no box.
      if (box.NearlyContains(section_, kSideToSide)) {
        for (const GridPlace& segment : mark.segments) AddFullRule(segment.rect, section_, rules_);
        return true;
      }
    }
    const CJXQPDF_PageObject* const object = element.GetPageObject();
    // Several elements may share a page object, which must not overlap with itself.
    if (!object || !seen_.insert(object).second) return true;
    if (!AsPathElement(&element)->GetPathObject().path.AsRect() &&
        !(segmented && IsDrawnBySides(*segmented, box))) {
      return true;
    }
    const CJXQDFLR_Rect place = BoxOfObject(element);
    if (!HasSizeOfGraphic(place, region_.section_pixel_size(), tolerance)) return true;
    if (std::ranges::any_of(places_, [&](const CJXQDFLR_Rect& other) { return other.Intersects(place); })) {
      return false;
    }
    boxes_.push_back(&element);
    places_.push_back(place);
    return true;
  }

  const TableRegion& region_;
  const CJXQDFLR_Rect section_;
  PerAxis<std::vector<CJXQDFLR_Rect>> rules_;  // from side to side
  std::unordered_set<const CJXQPDF_PageObject*> seen_;
  // Runs in step with `places_`.
  ElementList boxes_;
  std::vector<CJXQDFLR_Rect> places_;  // of their page objects
};

// The page objects that draw the boxes, or touch them as rules do.
std::unordered_set<int> FindObjectsOfBoxes(const TableRegion& region, ElementSpan boxes) {
  constexpr float kTouching = 0.5f;  // points
  std::unordered_set<int> objects;
  for (const CJXQDFLR_ContentElement* box : boxes) {
    const CJXQDFLR_Rect place = BoxOfObject(*box);
    for (const CJXQDFLR_ContentElement* element : region.elements) {
      if (!element->IsPath()) continue;
      const CJXQDFLR_Rect own = BoxOf(*element);
      // Objects are taken whole: one touching rule brings in whatever else its page object draws.
      if (element->GetPageObjectIndex() == box->GetPageObjectIndex() ||
          (own.IsRuleLike(region.section_pixel_size()) && RectsConnect(own, place, kTouching))) {
        objects.insert(element->GetPageObjectIndex());
        objects.insert(box->GetPageObjectIndex());
      }
    }
  }
  return objects;
}

// A path that was taken apart has painted its segments, and not its box.
template <class Change>
void ForEachPaintedBox(const ElementMark& mark, Change change) {
  if (!mark.HasSegments()) return change(mark.place.box);
  for (const GridPlace& segment : mark.segments) change(segment.box);
}

}  // namespace

ElementList CollectGridFramedBoxes(const TableRegion& region) {
  constexpr size_t kMaxElements = 300;
  return region.elements.size() > kMaxElements ? ElementList{} : BoxCollector(region).Run();
}

bool RederiveGridWithoutBoxes(TableRegion& region, ElementSpan boxes) {
  // No boxes means nothing to hide, so the grid stands as it is.
  if (boxes.empty()) return true;
  const KeyBitmap picture = region.picture();
  const std::unordered_set<int> objects = FindObjectsOfBoxes(region, boxes);
  std::vector<ElementMark*> hidden;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    if (!objects.contains(entry.element->GetPageObjectIndex())) continue;
    for (ElementMark& mark : entry.marks) {
      // A mark taken apart into no segments has painted nothing that could be hidden.
      if (!mark.IsRule() || (mark.HasSegments() && mark.segments.empty())) continue;
      ForEachPaintedBox(mark, [&](const PixelRect& box) { TurnRulingIntoArea(picture, box); });
      mark.ink = InkClass::kGraphic;
      // Kept for the way back, so no marks may be added or removed until then.
      hidden.push_back(&mark);
    }
  }
  const RunMaps lines = FindRunMaps(picture);
  if (lines.x.size() >= 2 && lines.y.size() >= 2 && DetectFramedSection(region, picture)) {
    // Positions and lengths come from the same run maps and must be replaced together.
    region.rulings.positions = LinesOf(lines);
    region.rulings.lengths = lines;
    return true;
  }
  // Goes by the list, not by ink, so that marks that were areas before stay areas.
  for (ElementMark* mark : hidden) {
    ForEachPaintedBox(*mark, [&](const PixelRect& box) { TurnAreaIntoRuling(picture, box); });
    mark->ink = InkClass::kRule;
  }
  return false;
}

}  // namespace layout
