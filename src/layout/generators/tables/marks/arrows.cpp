// Arrows, and the drawings that they make: see mark_pass.h and arrow_diagrams.h.

#include <map>

#include "layout/elements/element_boxes.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/marks/arrow_diagrams.h"
#include "layout/generators/tables/marks/mark_pass.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// Nothing for what is no triangle.
std::optional<std::array<CJXQDFLR_Point, 3>> CornersOfTriangle(const CJXQDFLR_PathElement& path) {
  const std::span<const CJXQ_PathPoint> points = path.GetPathObject().path.GetPoints();
  // The outline may be closed by a fourth point that repeats the first; a fourth point elsewhere
  // gives no triangle.
  const bool is_triangle =
      points.size() == 3 || (points.size() == 4 && points[3].position() == points[0].position());
  if (!is_triangle) return std::nullopt;
  const CJXQ_Matrix matrix = path.GetMatrix();
  std::array<CJXQDFLR_Point, 3> corners;
  for (size_t i = 0; i < corners.size(); ++i) {
    // Corners are measured after the transformation, since a matrix may stretch or turn the shape,
    // and ArrowheadDirection compares lengths and looks for a side along an axis.
    const CJXQ_PointF place = matrix.Transform(points[i].position());
    corners[i] = {place.x, place.y};
  }
  return corners;
}

struct ArrowHead {
  CJXQDFLR_Rect box;
  Side direction;
};

// The strokes and triangles of a region that may make arrows.
class ArrowParts {
 public:
  // Sorts the marks of paths into thin rules and arrowheads. An index must mean the same path in
  // lines_[axis] and grids_[axis], so lines_ and boxes grow together. A path with several thin
  // rule marks is entered once for each, with its whole box every time.
  explicit ArrowParts(const TableRegion& region) {
    PerAxis<std::vector<CJXQDFLR_Rect>> boxes;
    for (const ElementMarks::Entry& entry : region.marks.entries()) {
      const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
      if (!path) continue;
      for (const ElementMark& mark : entry.marks) {
        if (mark.IsRule() && mark.place.rect.ShortSide() < kThickestShaft) {
          const Axis axis = mark.place.rect.Height() < mark.place.rect.Width() ? Axis::X : Axis::Y;
          lines_[axis].push_back(path);
          boxes[axis].push_back(BoxOf(*path));
        } else if (mark.ink == InkClass::kGraphic && IsSmall(mark.place.box) && path->IsFilledPath()) {
          const auto corners = CornersOfTriangle(*path);
          const std::optional<Side> direction = corners ? ArrowheadDirection(*corners) : std::nullopt;
          if (direction) heads_.push_back({BoxOf(*path), *direction});
        }
      }
    }
    for (const Axis axis : base::kAxes) grids_[axis].emplace(boxes[axis]);
  }

  std::span<const ArrowHead> heads() const { return heads_; }
  std::span<const CJXQDFLR_PathElement* const> lines(Axis axis) const { return lines_[axis]; }

  // The first line that ends in the head; null when there is none.
  const CJXQDFLR_PathElement* FindShaft(const ArrowHead& head) const {
    // The shaft must meet the head in the middle fifth of its breadth. For a head from 100 to 110,
    // the line's centre has to lie from 104 to 106.
    constexpr float kMiddleBegin = 0.4f, kMiddleEnd = 0.6f;
    const Axis axis = base::AxisOf(head.direction);
    const CJXQDFLR_FloatRange across = Across(head.box, axis);
    const CJXQDFLR_FloatRange middle{across.lo + kMiddleBegin * across.Length(),
                                     across.lo + kMiddleEnd * across.Length()};
    for (const int index : grids_[axis]->Meeting(head.box)) {
      const CJXQDFLR_Rect& line = (*grids_[axis])[index];
      // The line's end on the side that the head points to must lie within the head, so a line
      // that runs on past the tip is no shaft.
      if (line.Intersects(head.box) && middle.ContainsValue(Across(line, axis).Center()) &&
          Along(head.box, axis).ContainsValue(line.Edge(head.direction))) {
        return lines_[axis][index];
      }
    }
    return nullptr;
  }

 private:
  static constexpr float kThickestShaft = 2;  // points
  static bool IsSmall(const PixelRect& box) { return std::max(box.width, box.height) <= 2; }

  PerAxis<std::vector<const CJXQDFLR_PathElement*>> lines_;
  PerAxis<std::optional<BoxGrid>> grids_;
  std::vector<ArrowHead> heads_;
};

// An outline in which something may stand that arrows join.
bool IsOutlinedShape(const TableRegion& region, const CJXQDFLR_ContentElement& element) {
  // A filled path, a rule or dot, or an outline larger than half the section either way doesn't
  // count. In a section 400 wide, a width of 200 still passes.
  constexpr float kLargest = 0.5f;
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  if (!path || path->IsFilledPath() || !path->IsStrokedPath()) return false;
  const CJXQDFLR_Rect whole = GetPageObjectCalcBox(*path->link()), section = BoxOf(region.section());
  return !IsRuleOrDot(whole, region.section_pixel_size()) && !(whole.Width() > kLargest * section.Width()) &&
         !(whole.Height() > kLargest * section.Height());
}

// The lines that hang together with an arrow, over whatever others, are taken out of `lines` and returned.
std::vector<CJXQDFLR_Rect> TakeConnectedLines(std::vector<CJXQDFLR_Rect> arrows,
                                              std::vector<CJXQDFLR_Rect>& lines) {
  constexpr float kTouching = 0.5f;  // points
  const BoxGrid grid(lines);
  std::vector<bool> is_taken(lines.size());
  // `arrows` is the work list too: lines found are appended and searched from in turn, so a line
  // that touches an arrow brings in the next one that touches it. is_taken lets a line in once,
  // which ends the loop.
  for (size_t i = 0; i < arrows.size(); ++i) {
    // A copy, because push_back below may move the elements of `arrows`.
    const CJXQDFLR_Rect box = arrows[i];
    for (const int index : grid.Meeting(box.Inflated(kTouching, kTouching))) {
      if (is_taken[index] || !RectsConnect(lines[index], box, kTouching)) continue;
      is_taken[index] = true;
      arrows.push_back(lines[index]);
    }
  }
  std::erase_if(lines, [&, i = size_t{0}](const CJXQDFLR_Rect&) mutable { return is_taken[i++]; });
  return arrows;
}

}  // namespace

bool DetectArrowDiagram(const TableRegion& region) {
  constexpr size_t kMany = 100;
  constexpr float kFull = 0.95f, kMost = 0.8f;
  if (!region.seen.area || !region.seen.rule) return false;
  const ArrowParts parts(region);
  const size_t lines = parts.lines(Axis::X).size() + parts.lines(Axis::Y).size();
  if (parts.heads().empty()) return false;
  if (parts.heads().size() > kMany) return true;
  size_t other_rules = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsPath()) other_rules += std::ranges::count_if(entry.marks, &ElementMark::IsRule);
  }
  // Rules that aren't paths may be twice as many as the lines: with 10 lines, 20 pass and 21
  // don't.
  if (other_rules > 2 * lines || lines > kMany) return false;

  std::vector<CJXQDFLR_Rect> arrows, rest;
  for (const ArrowHead& head : parts.heads()) {
    const CJXQDFLR_PathElement* const shaft = parts.FindShaft(head);
    if (!shaft) return false;
    arrows.push_back(head.box);
    arrows.push_back(BoxOf(*shaft));
  }
  for (const Axis axis : base::kAxes) {
    // The shafts go in too; TakeConnectedLines takes out what connects with an arrow, so `rest`
    // keeps the rules that stand apart.
    for (const CJXQDFLR_PathElement* line : parts.lines(axis)) rest.push_back(BoxOf(*line));
  }
  arrows = TakeConnectedLines(std::move(arrows), rest);

  const CJXQDFLR_Rect section = BoxOf(region.section());
  // Needs two unconnected lines longer than 95 percent of the section, say over 380 of 400.
  const auto has_full_lines = [&](Axis axis) {
    return std::ranges::count_if(rest, [&](const CJXQDFLR_Rect& line) {
             return LongAxis(line) == axis &&
                    Along(line, axis).Length() > kFull * Along(section, axis).Length();
           }) > 1;
  };
  // Full lines in either direction speak against a drawing, unless the arrows and what hangs on
  // them span more than four fifths of the section's area.
  return (!has_full_lines(Axis::X) && !has_full_lines(Axis::Y)) ||
         BoxAround(arrows).Area() > kMost * section.Area();
}

// The tip is the corner opposite a side that is level on one axis, and the two other sides must be
// equally long. For (0, 0), (4, 0), (2, 3) the first side is level in y, both squared lengths are
// 13, and 3 > 0 gives the high side of Y.
std::optional<Side> ArrowheadDirection(const std::array<CJXQDFLR_Point, 3>& corners) {
  constexpr float kTolerance = 0.1f;  // points
  const auto squared_distance = [](CJXQDFLR_Point a, CJXQDFLR_Point b) {
    return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y);
  };
  for (const Axis axis : {Axis::Y, Axis::X}) {
    for (size_t i = 0; i < corners.size(); ++i) {
      const CJXQDFLR_Point first = corners[i], second = corners[(i + 1) % 3], tip = corners[(i + 2) % 3];
      if (!FloatNearlyEqual(first[axis], second[axis], kTolerance)) continue;
      // The first level side decides: (0, 0), (4, 0), (0, 3) has 9 against 25 and gives nothing,
      // though another side is level in x. The tolerance applies to squared lengths.
      if (!FloatNearlyEqual(squared_distance(first, tip), squared_distance(second, tip), kTolerance))
        return std::nullopt;
      return tip[axis] > first[axis] ? base::HighSide(axis) : base::LowSide(axis);
    }
  }
  return std::nullopt;
}

void DemoteArrows(TableRegion& region) {
  constexpr float kTouching = 0.5f;  // points
  if (!region.seen.area || !region.seen.rule) return;
  const ArrowParts parts(region);
  std::vector<const CJXQDFLR_PathElement*> shafts;
  for (const ArrowHead& head : parts.heads()) {
    shafts.push_back(parts.FindShaft(head));
    // Leaves before a mark is changed, so one head without a shaft keeps all arrows of the region
    // as they are.
    if (!shafts.back()) return;
  }
  if (shafts.empty()) return;

  // The pointers lead into region.marks, whose lists must not grow or move while this map is in
  // use.
  std::map<int, std::vector<ElementMark*>> rules;  // by page object
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    for (ElementMark& mark : entry.marks) {
      if (mark.IsRule()) rules[entry.element->GetPageObjectIndex()].push_back(&mark);
    }
  }
  const auto demote_object_of = [&](const CJXQDFLR_ContentElement& element) {
    // Taking the object out of the map demotes it once: a shaft with a head at both ends comes up
    // twice, and the second call returns an empty list. Rules of other elements from the same page
    // object go with it.
    const auto found = rules.extract(element.GetPageObjectIndex());
    if (found.empty()) return std::vector<ElementMark*>{};
    for (ElementMark* rule : found.mapped()) region.Demote(*rule);
    return std::move(found.mapped());
  };

  std::vector<CJXQDFLR_Rect> arrows;
  for (const ArrowHead& head : parts.heads()) arrows.push_back(head.box);
  for (const CJXQDFLR_PathElement* shaft : shafts) {
    for (const ElementMark* rule : demote_object_of(*shaft)) arrows.push_back(rule->place.rect);
  }
  const BoxGrid grid(arrows);
  // Demoted outlines aren't added to `arrows`, so touching just another outline isn't enough.
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    if (!IsOutlinedShape(region, *element)) continue;
    const CJXQDFLR_Rect box = BoxOf(*element);
    if (std::ranges::any_of(grid.Meeting(box.Inflated(kTouching, kTouching)),
                            [&](int index) { return RectsConnect(box, grid[index], kTouching); })) {
      demote_object_of(*element);
    }
  }
}

}  // namespace layout
