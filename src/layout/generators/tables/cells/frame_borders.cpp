/*
 * Measures the colour, width and style of the four sides of a frame from the rulings that draw it.
 * Rulings are split into the lines they consist of, and each line is given to a side of the box
 * around them all. The longest line of a side decides its colour, the mean its width and the most
 * frequent style its style. MeasureFrameBorders runs these steps and then sets double borders over
 * the styles found; WriteBorders stores the result as attributes.
 */
#include "layout/generators/tables/cells/frame_borders.h"

#include <cmath>
#include <map>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_access.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

constexpr float kNoExtent = std::numeric_limits<float>::epsilon();

// Both extents must vanish, so a line without thickness still counts.
bool HasNoExtent(const CJXQDFLR_Rect& box) { return box.Width() < kNoExtent && box.Height() < kNoExtent; }

// The boxes of the lines that one path draws; nothing for a ruling that is one line.
std::optional<std::vector<CJXQDFLR_Rect>> PartsOfRuling(const TableRegion& region,
                                                        const CJXQDFLR_ContentElement& ruling) {
  // With nothing returned, callers take the ruling as one line with its own box. An empty list is
  // different: the ruling has several marks but none is a rule, so it adds no strokes.
  const std::span<const ElementMark> marks = region.marks.Of(ruling);
  if (!ruling.IsPath() || marks.empty() || (marks.size() == 1 && !marks[0].HasSegments()))
    return std::nullopt;
  std::vector<CJXQDFLR_Rect> parts;
  for (const ElementMark& mark : marks) {
    if (marks.size() > 1 && !mark.IsRule()) continue;
    // A mark with segments is represented by these alone; its own box would span them all and
    // count as one more line.
    if (!mark.HasSegments()) parts.push_back(mark.place.rect);
    for (const GridPlace& segment : mark.segments) parts.push_back(segment.rect);
  }
  return parts;
}

// Nearest to which side does a ruling run?
Side SideNearestTo(const CJXQDFLR_Rect& frame, Axis axis, float position) {
  // A ruling along X is placed by its height, one along Y by its distance from the left. Exactly
  // in the middle it goes to the high side.
  const float middle = axis == Axis::X ? frame.Center().y : frame.Center().x;
  return position < middle ? base::LowSide(Other(axis)) : base::HighSide(Other(axis));
}

// ---- Colours

// All stay black when one ruling has no colour.
PerSide<Argb> MeasureFrameColors(const TableRegion& region, ElementSpan rulings, PerSide<Argb> colors) {
  struct Stroke {
    CJXQDFLR_Rect box;
    Argb color;
  };
  std::vector<Stroke> strokes;
  CJXQDFLR_Rect frame;
  for (const CJXQDFLR_ContentElement* ruling : rulings) {
    const CJXQDFLR_Rect box = ruling->GetBBox();
    if (HasNoExtent(box)) continue;
    frame.Union(box);
    const std::optional<Argb> color = GetRulingColor(*ruling);
    // Strokes collected so far are dropped too, so the sides never mix measured colours with the
    // ones passed in. Rulings without extent were skipped before and cannot cause this.
    if (!color) return colors;
    for (const CJXQDFLR_Rect& part : PartsOfRuling(region, *ruling).value_or(std::vector{box})) {
      strokes.push_back({part, *color});
    }
  }
  if (!frame.HasArea()) return colors;

  struct Longest {
    // Below zero, so that even a stroke without length can set the colour.
    float length = -1;
    Argb color = 0;
    int strokes = 0;
  };
  PerSide<Longest> sides;
  for (const Stroke& stroke : strokes) {
    const Axis axis = LongAxis(stroke.box);
    Longest& side = sides[SideNearestTo(frame, axis, Across(stroke.box, axis).Center())];
    ++side.strokes;
    const float length = Along(stroke.box, axis).Length();
    // Of equally long strokes the last one wins. With 40 points of red and then 60 of blue on a
    // side, the side becomes blue and its count is 2.
    if (length >= side.length) side = {length, stroke.color, side.strokes};
  }
  PerSide<SideColor> known;
  for (const Side side : base::kSides) {
    colors[side] = sides[side].color;
    // One stroke makes the colour certain. With several, the longest is only the best guess, which
    // the call below is told, as it is told of sides without any stroke.
    known[side] = sides[side].strokes == 0   ? SideColor::kMissing
                  : sides[side].strokes == 1 ? SideColor::kCertain
                                             : SideColor::kUncertain;
  }
  HarmoniseSideColors(known, {kNaN, kNaN, kNaN, kNaN}, colors);
  return colors;
}

// ---- Widths and styles

struct FrameStroke {
  // Kept beside the part's own position, because whether a stroke is a dot is judged by the size
  // of the whole ruling.
  CJXQDFLR_Rect ruling;  // that it is part of
  Axis axis;
  float position;  // across the axis
  float width;
  BorderStyle style;
};

constexpr float kFarthestDot = 2, kFarthestStroke = 3;  // points

// A dot has no direction: it belongs to the edge that it lies on.
std::optional<Side> SideOfDot(const CJXQDFLR_Rect& frame, CJXQDFLR_Point centre) {
  std::optional<Side> nearest;
  float least = frame.LongSide();
  for (const Side side : base::kSides) {
    const float distance = std::fabs(frame.Edge(side) - centre[AxisOf(side)]);
    if (distance >= least) continue;
    least = distance;
    nearest = side;
  }
  // In a large frame with its left edge at 100, a dot centred at 101.5 belongs to that edge, but
  // one at 103 belongs to none unless another edge is near.
  return least <= kFarthestDot ? nearest : std::nullopt;
}

std::optional<Side> SideOfStroke(const CJXQDFLR_Rect& frame, const FrameStroke& stroke, float dot_size) {
  Axis axis = stroke.axis;
  float position = stroke.position;
  // The long axis of so small a box says nothing, so the axis and position are taken from the edge
  // that the dot lies on.
  if (stroke.ruling.LongSide() < dot_size) {
    const std::optional<Side> edge = SideOfDot(frame, stroke.ruling.Center());
    if (!edge) return std::nullopt;
    axis = Other(AxisOf(*edge));
    position = stroke.ruling.Center()[AxisOf(*edge)];
  }
  const Side side = SideNearestTo(frame, axis, position);
  // Lines inside the frame are left out: in a frame from 0 to 20, one at 4 is nearest to the low
  // side but more than 3 points away.
  return std::fabs(frame.Edge(side) - position) <= kFarthestStroke ? std::optional(side) : std::nullopt;
}

std::vector<FrameStroke> StrokesOfRuling(const TableRegion& region, const CJXQDFLR_ContentElement& ruling) {
  const CJXQDFLR_Rect box = BoxOf(ruling);
  std::vector<FrameStroke> strokes;
  const auto parts = PartsOfRuling(region, ruling);
  // An undivided ruling is measured as a whole and can have any style. If its width cannot be
  // measured, it gives no stroke.
  if (!parts) {
    if (const std::optional<float> width = MeasureRulingWidth(ruling, box)) {
      const Axis axis = LongAxis(box);
      strokes.push_back({box, axis, Across(box, axis).Center(), *width, MeasureRulingStyle(ruling)});
    }
    return strokes;
  }
  for (const CJXQDFLR_Rect& part : *parts) {
    const Axis axis = LongAxis(part);
    // Parts of a path count as solid, and their thickness is capped.
    strokes.push_back({box, axis, Across(part, axis).Center(),
                       std::min(ThicknessOfPart(ruling, part), thickest::kLongRule), BorderStyle::kSolid});
  }
  return strokes;
}

// Of equally frequent ones that whose code is lowest.
BorderStyle MajorityStyle(const std::map<BorderStyle, int>& counts) {
  // There must be at least one entry, since the result is dereferenced; the caller asks only for
  // sides that have strokes.
  return std::ranges::max_element(counts, {}, [](const auto& style) { return style.second; })->first;
}

void MeasureFrameWidthsAndStyles(const TableRegion& region, ElementSpan rulings, Borders& borders) {
  std::vector<FrameStroke> strokes;
  CJXQDFLR_Rect frame;
  for (const CJXQDFLR_ContentElement* ruling : rulings) {
    const CJXQDFLR_Rect box = BoxOf(*ruling);
    if (HasNoExtent(box)) continue;
    frame.Union(box);
    for (const FrameStroke& stroke : StrokesOfRuling(region, *ruling)) strokes.push_back(stroke);
  }
  // Rulings that span no area leave widths and styles as they were passed in.
  if (!frame.HasArea()) return;

  struct Tally {
    float total = 0;
    std::map<BorderStyle, int> styles;
    int strokes = 0;
  };
  PerSide<Tally> sides;
  const auto add = [&](Side side, const FrameStroke& stroke) {
    sides[side].total += stroke.width;
    ++sides[side].styles[stroke.style];
    ++sides[side].strokes;
  };
  for (const FrameStroke& stroke : strokes) {
    if (const auto side = SideOfStroke(frame, stroke, region.section_pixel_size() / 2)) add(*side, stroke);
  }
  // A filled frame can arrive as a single stroke, which reaches one side at most. The sides
  // without a stroke take over its width and style.
  if (rulings.size() == 1 && strokes.size() == 1) {
    const CJXQDFLR_PathElement* path = AsPathElement(rulings[0]);
    if (path && PathElementIsFilledFrame(*path)) {
      for (const Side side : base::kSides) {
        if (sides[side].strokes == 0) add(side, strokes[0]);
      }
    }
  }
  for (const Side side : base::kSides) {
    const auto& [total, styles, count] = sides[side];
    // Strokes of 0.5 and 1 give 0.75. A side without strokes gets width 0, which also avoids
    // dividing by zero.
    borders.widths[side] = count == 0 ? 0 : total / static_cast<float>(count);
    borders.styles[side] = count == 0 ? BorderStyle::kSolid : MajorityStyle(styles);
  }
}

// ---- One box drawn inside the other

bool DrawTheSame(const CJXQPDF_PathObject& a, const CJXQPDF_PathObject& b) {
  const auto is_same = [](const CJXQ_PathPoint& first, const CJXQ_PathPoint& second) {
    return first.kind == second.kind && std::fabs(first.x - second.x) <= kNoExtent &&
           std::fabs(first.y - second.y) <= kNoExtent;
  };
  // Paths with different numbers of points are never the same.
  return std::ranges::equal(a.path.GetPoints(), b.path.GetPoints(), is_same);
}

// The eight sides of two boxes.
bool IsDoubleFrame(ElementSpan rulings) {
  if (rulings.size() != 8) return false;
  std::vector<const CJXQPDF_PathObject*> objects;
  for (const CJXQDFLR_ContentElement* ruling : rulings) {
    const CJXQDFLR_PathElement* path = AsPathElement(ruling);
    if (!path) return false;
    const CJXQPDF_PathObject& object = path->GetPathObject();
    // Several rulings can come from one path object, so objects are told apart by address and
    // counted once.
    if (std::ranges::find(objects, &object) == objects.end()) objects.push_back(&object);
  }
  // Two objects with the same points are one frame painted twice, not one inside the other.
  return objects.size() == 2 && !DrawTheSame(*objects[0], *objects[1]);
}

}  // namespace

Borders MeasureFrameBorders(const TableRegion& region, ElementSpan rulings) {
  Borders borders = Borders::WithStyles(kAllSolid);
  borders.colors = MeasureFrameColors(region, rulings, borders.colors);
  MeasureFrameWidthsAndStyles(region, rulings, borders);
  // Must come after the measuring, which would overwrite these styles. Colours and widths stay as
  // measured.
  if (region.gutter_grid || IsDoubleFrame(rulings)) {
    borders.styles = {BorderStyle::kDouble, BorderStyle::kDouble, BorderStyle::kDouble, BorderStyle::kDouble};
  }
  return borders;
}

void WriteBorders(const Borders& borders, AttributeMap& attributes) {
  attributes.SetAttr(attr::kBorderStyle, borders.styles);
  attributes.SetAttr(attr::kBorderColor, borders.colors);
  attributes.SetAttr(attr::kBorderThickness, borders.widths);
}

}  // namespace layout
