// Tells charts from tables: both have a frame, and lines that run through it at even distances.
//
//   30 |----------------__---      30 |-----------------------
//      |     ___      _/   \          |         ___
//   20 |----/---\----/------      20  |---___---| |---
//      |  _/     \__/                 |   | |   | |   ___
//   10 |-/-----------------       10  |---| |---| |---| |---

#include "layout/generators/tables/frame/charts.h"

#include <map>
#include <set>
#include <unordered_set>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/path_parts.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

using Stroke = std::vector<CJXQDFLR_Segment>;  // each begins where the one before it ends

constexpr float kLevel = 0.05f;  // in page units; what rises less over a piece runs along an axis

CJXQDFLR_Rect BoxAround(const CJXQDFLR_Segment& line) {
  return {std::min(line.start.x, line.end.x), std::max(line.start.x, line.end.x),
          std::min(line.start.y, line.end.y), std::max(line.start.y, line.end.y)};
}

CJXQDFLR_Rect BoxAround(const Stroke& stroke) {
  CJXQDFLR_Rect box;
  for (const CJXQDFLR_Segment& line : stroke) box.Union(BoxAround(line));
  return box;
}

bool IsSlanted(const CJXQDFLR_Segment& line) { return BoxAround(line).ShortSide() > kLevel; }

std::vector<Stroke> StrokesOf(const CJXQDFLR_PathElement& path) {
  std::vector<Stroke> strokes;
  const CJXQ_Matrix& matrix = path.link()->GetMatrix();
  std::optional<CJXQDFLR_Point> last_end;
  for (const PathPart& part : ListPathParts(path.GetPathObject().path.GetPoints())) {
    if (!last_end || !(part.start == *last_end)) strokes.emplace_back();
    last_end = part.end;
    CJXQDFLR_Segment line = part;
    for (CJXQDFLR_Point* end : {&line.start, &line.end}) matrix.TransformPoint(end->x, end->y);
    strokes.back().push_back(line);
  }
  return strokes;
}

// ---- Curves

bool IsMostlySlanted(const Stroke& stroke) {
  float slanted = 0, all = 0;
  for (const CJXQDFLR_Segment& line : stroke) {
    all += line.Length();
    if (IsSlanted(line)) slanted += line.Length();
  }
  return slanted > all / 2;
}

// Joins strokes that meet end to end: many programs draw each piece of a curve by itself.
class Curves {
 public:
  void Add(const Stroke& stroke) {
    const size_t start = CurveAt(stroke.front().start), end = CurveAt(stroke.back().end);
    Curve& whole = curves_[start];
    if (start != end) {
      Curve& rest = curves_[end];
      whole.box.Union(rest.box);
      whole.pieces += rest.pieces;
      whole.is_closed |= rest.is_closed;
      rest.joined_to = start;
    } else {
      whole.is_closed = true;
    }
    whole.box.Union(BoxAround(stroke));
    whole.pieces += stroke.size();
  }

  // Those that no few lines make, as the diagonals of a cell do.
  std::vector<CJXQDFLR_Rect> Boxes() const {
    constexpr size_t kFewestPieces = 5;
    return BoxesIf([](const Curve& curve) { return curve.pieces >= kFewestPieces; });
  }
  // Also those of few lines, if these are no outline of a shape.
  std::vector<CJXQDFLR_Rect> OpenBoxes() const {
    constexpr size_t kFewestPieces = 3;
    return BoxesIf([](const Curve& curve) { return curve.pieces >= kFewestPieces && !curve.is_closed; });
  }

 private:
  struct Curve {
    size_t joined_to;
    CJXQDFLR_Rect box;
    size_t pieces = 0;
    bool is_closed = false;
  };

  std::vector<CJXQDFLR_Rect> BoxesIf(bool (*fits)(const Curve&)) const {
    std::vector<CJXQDFLR_Rect> boxes;
    for (size_t i = 0; i < curves_.size(); ++i) {
      if (curves_[i].joined_to == i && fits(curves_[i])) boxes.push_back(curves_[i].box);
    }
    return boxes;
  }

  size_t CurveAt(CJXQDFLR_Point point) {
    constexpr float kPerUnit = 10;
    const auto place = std::pair(std::lround(kPerUnit * point.x), std::lround(kPerUnit * point.y));
    const auto [found, is_new] = ends_.try_emplace(place, curves_.size());
    if (is_new) curves_.push_back({.joined_to = curves_.size(), .box = {}});
    size_t& curve = found->second;
    while (curves_[curve].joined_to != curve) {
      curve = curves_[curve].joined_to = curves_[curves_[curve].joined_to].joined_to;
    }
    return curve;
  }

  std::map<std::pair<long, long>, size_t> ends_;
  std::vector<Curve> curves_;
};

// A drawing that stays in one of several cells leaves the rest of the table as it is.
bool StaysInCell(const TableRegion& region, const CJXQDFLR_Rect& curve) {
  constexpr float kLong = 0.5f, kMost = 0.5f;
  const std::optional<PixelRect> place = region.PixelBox(curve);
  if (!place) return true;
  const PerAxis<std::vector<LineInk>> rules = MeasureAllLines(region.picture());
  float share = 1;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange across = Across(*place, axis);
    const auto whole = static_cast<float>(LineLength(region.picture(), axis));
    CJXQDFLR_IntRange cell{0, LastLine(region.picture(), axis)};
    for (int line = 0; line < std::ssize(rules[axis]); ++line) {
      if (static_cast<float>(rules[axis][line].pixels) < kLong * whole) continue;
      if (line <= across.begin) {
        cell.begin = std::max(cell.begin, line);
      } else if (line >= across.end - 1) {
        cell.end = std::min(cell.end, line);
      } else {
        return false;
      }
    }
    share *= static_cast<float>(cell.Length()) / static_cast<float>(LastLine(region.picture(), axis));
  }
  return share < kMost;
}

// Small charts side by side, each in a frame of its own: curves of one width run through nearly all cells.
// Returns the box around them.
CJXQDFLR_Rect FindSmallCharts(const Curves& curves, const CJXQDFLR_Rect& whole) {
  constexpr int kFewest = 4;
  constexpr float kSameWidth = 0.95f, kLeast = 0.5f;  // of the region
  std::vector<CJXQDFLR_Rect> boxes = curves.OpenBoxes();
  if (boxes.empty()) return {};
  const float width = std::ranges::max(boxes, {}, &CJXQDFLR_Rect::Width).Width();
  std::erase_if(boxes, [&](const auto& box) { return box.Width() < kSameWidth * width; });
  CJXQDFLR_RangeList columns;
  for (const CJXQDFLR_Rect& box : boxes) columns.InsertRange(box.Horizontal());
  const CJXQDFLR_Rect plot = layout::BoxAround(boxes);
  const bool fill_cells = columns.Count() >= kFewest && columns.TotalLength() > kLeast * whole.Width() &&
                          plot.Height() > kLeast * whole.Height();
  return fill_cells ? plot : CJXQDFLR_Rect();
}

// ---- Bars

struct Bars {
  CJXQDFLR_Rect around;
  float thickness = 0;
  std::set<long> lengths;
  size_t count = 0;
};

long Rounded(float place) { return std::lround(2 * place); }

// The fields of a form begin on one line too, but have others beside them.
bool HasOthersBeside(const Bars& bars, std::span<const CJXQDFLR_Rect> filled) {
  return std::ranges::any_of(filled, [&](const CJXQDFLR_Rect& box) {
    return Rounded(box.Height()) == Rounded(bars.thickness) &&
           Rounded(box.left) > Rounded(bars.around.left) && bars.around.Vertical().Contains(box.Vertical());
  });
}

// Filled boxes of one thickness that begin on one line, but differ in length.
std::vector<Bars> FindBars(std::span<const CJXQDFLR_Rect> filled, Axis base, const CJXQDFLR_Rect& whole) {
  constexpr size_t kFewest = 4;
  constexpr PerAxis<float> kLongest{.x = 0.3f, .y = 0.5f};  // those in a table's cells are shorter
  std::map<std::pair<long, long>, Bars> groups;
  for (const CJXQDFLR_Rect& box : filled) {
    const float thickness = Along(box, base).Length();
    if (thickness <= thickest::kPlainRule) continue;
    Bars& bars = groups[{Rounded(Across(box, base).lo), Rounded(thickness)}];
    bars.around.Union(box);
    bars.thickness = thickness;
    bars.lengths.insert(Rounded(Across(box, base).Length()));
    ++bars.count;
  }
  std::vector<Bars> found;
  for (const auto& [place, bars] : groups) {
    if (bars.lengths.size() >= kFewest && 2 * bars.lengths.size() > bars.count &&
        Across(bars.around, base).Length() > kLongest[base] * Across(whole, base).Length() &&
        (base == Axis::X || !HasOthersBeside(bars, filled))) {
      found.push_back(bars);
    }
  }
  return found;
}

// The box around all bars, with what is stacked on them.
CJXQDFLR_Rect BoxAroundBars(std::span<const CJXQDFLR_Rect> filled, std::vector<CJXQDFLR_Rect> boxes,
                            const CJXQDFLR_Rect& whole) {
  constexpr float kNear = 0.5f;
  CJXQDFLR_Rect all;
  for (const Axis base : base::kAxes) {
    std::vector<Bars> found = FindBars(filled, base, whole);
    if (found.empty()) continue;
    std::ranges::stable_sort(boxes, {}, [base](const CJXQDFLR_Rect& box) { return Across(box, base).lo; });
    for (Bars& bars : found) {
      for (const CJXQDFLR_Rect& box : boxes) {
        if (Rounded(Along(box, base).Length()) == Rounded(bars.thickness) &&
            bars.around.Inflated(kNear, kNear).Meets(box)) {
          bars.around.Union(box);
        }
      }
      all.Union(bars.around);
    }
  }
  return all;
}

bool IsUprightBox(const Stroke& stroke) {
  return stroke.size() >= 3 && stroke.size() <= 5 && std::ranges::none_of(stroke, IsSlanted);
}

// ---- Points

// Small strokes that lie over each other: the crosses of a crowded plot. Dots and dashes that make a rule
// stand apart.
class Points {
 public:
  void Add(const CJXQDFLR_Rect& stroke) {
    constexpr float kLargest = 6;  // points
    if (stroke.LongSide() > kLargest) return;
    overlaps_ += last_.Inflated(kLevel, kLevel).Meets(stroke) && !(last_ == stroke);
    last_ = stroke;
    box_.Union(stroke);
  }
  CJXQDFLR_Rect Box() const {
    constexpr int kMany = 200;
    return overlaps_ > kMany ? box_ : CJXQDFLR_Rect();
  }

 private:
  CJXQDFLR_Rect last_, box_;
  int overlaps_ = 0;
};

// What is plotted on the page, as far as it has been found. When a chart comes apart, its pieces are no
// tables either.
struct Plots {
  std::vector<CJXQDFLR_Rect> boxes;

  bool Cover(const CJXQDFLR_Rect& part, float share) const {
    return std::ranges::any_of(boxes, [&](const CJXQDFLR_Rect& plot) {
      return plot.Intersection(part).Area() > share * part.Area();
    });
  }
};

CJXQDFLR_Rect FindPlot(const TableRegion& region) {
  constexpr float kLeastWidth = 0.4f;
  Curves curves;
  Points points;
  std::vector<CJXQDFLR_Rect> boxes, filled;
  std::unordered_set<int> seen;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    const CJXQDFLR_PathElement* const path = AsPathElement(element);
    if (!path || !seen.insert(path->GetPageObjectIndex()).second) continue;
    for (const Stroke& stroke : StrokesOf(*path)) {
      if (!path->IsFilledPath()) points.Add(BoxAround(stroke));
      if (IsMostlySlanted(stroke)) {
        curves.Add(stroke);
      } else if (IsUprightBox(stroke)) {
        boxes.push_back(BoxAround(stroke));
        if (path->IsFilledPath()) filled.push_back(boxes.back());
      }
    }
  }
  const CJXQDFLR_Rect& whole = region.content_rect;
  CJXQDFLR_Rect plot = BoxAroundBars(filled, std::move(boxes), whole);
  plot.Union(FindSmallCharts(curves, whole));
  std::vector<CJXQDFLR_Rect> drawn = curves.Boxes();
  if (const CJXQDFLR_Rect box = points.Box(); !box.IsEmpty()) drawn.push_back(box);
  for (const CJXQDFLR_Rect& curve : drawn) {
    if (curve.Width() > kLeastWidth * whole.Width() && !StaysInCell(region, curve)) plot.Union(curve);
  }
  return plot;
}

}  // namespace

bool ShowsPlottedData(const TableRegion& region) {
  Plots& known = region.context().PerJob<Plots>();
  if (known.Cover(region.content_rect, 0.5f)) return true;
  const CJXQDFLR_Rect plot = FindPlot(region);
  if (plot.IsEmpty()) return false;
  known.boxes.push_back(plot);
  return true;
}

bool IsPlotOfData(CJXQDFLR_RecognizeContext& context, const CJXQDFLR_Rect& part) {
  constexpr float kLeast = 0.25f;  // beside the axes and a key
  return context.PerJob<Plots>().Cover(part, kLeast);
}

}  // namespace layout
