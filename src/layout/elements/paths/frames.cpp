/*
 * Judges from their boxes whether loose pieces close up into a rectangle. The box around the
 * pieces serves as the frame, and the bars of either direction must fall into two tracks at its
 * opposite edges, with enough of their length drawn. For a rounded frame the pieces are first
 * sorted into bars, corner curves and background; the corners are matched to the frame, and the
 * bars then take the plain test.
 */
#include "layout/elements/paths/frames.h"

#include "layout/elements/element_access.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"

namespace layout {
namespace {

// In shares of the frame's size.
constexpr float kSideZone = 0.1f;
constexpr float kCornerTolerance = 0.02f;
constexpr float kBackgroundCoverage = 0.9f;

constexpr float kLeastCornerTolerance = 0.2f;  // page units

// Whether the bars that run along `axis` make two sides of `frame`, and nothing else.
bool FormTwoSides(std::span<const CJXQDFLR_Rect> rects, const CJXQDFLR_Rect& frame, Axis axis,
                  float coverage) {
  // A square is a bar in neither direction and is passed over, though it still counts towards the
  // frame's box.
  const auto is_bar = [axis](const CJXQDFLR_Rect& rect) {
    return Along(rect, axis).Length() > Across(rect, axis).Length();
  };
  CJXQDFLR_RangeList tracks;
  for (const CJXQDFLR_Rect& rect : rects) {
    if (is_bar(rect)) tracks.InsertRange(Across(rect, axis));
  }
  if (tracks.Count() != 2) return false;
  const CJXQDFLR_FloatRange across = Across(frame, axis);
  // Along X in a frame 200 wide and 100 high, the zones are the outer 10 of its height at either
  // edge; a coverage of 0.9 then asks for 180 drawn in each track.
  const float zone = kSideZone * across.Length();
  if (!CJXQDFLR_FloatRange{across.lo, across.lo + zone}.Contains(tracks.Front())) return false;
  if (!CJXQDFLR_FloatRange{across.hi - zone, across.hi}.Contains(tracks.Back())) return false;

  for (const CJXQDFLR_FloatRange& track : tracks.Stored()) {
    CJXQDFLR_RangeList drawn;
    for (const CJXQDFLR_Rect& rect : rects) {
      if (is_bar(rect) && track.Contains(Across(rect, axis))) drawn.InsertRange(Along(rect, axis));
    }
    if (drawn.TotalLength() < coverage * Along(frame, axis).Length()) return false;
  }
  return true;
}

bool FillAllCorners(std::span<const CJXQDFLR_Rect> corners, const CJXQDFLR_Rect& frame) {
  std::array<bool, 4> filled{};
  if (corners.size() != filled.size()) return false;
  for (const CJXQDFLR_Rect& corner : corners) {
    size_t quadrant = 0;
    for (const Axis axis : base::kAxes) {
      const bool low = corner.Center()[axis] < frame.Center()[axis];
      const Side side = low ? LowSide(axis) : HighSide(axis);
      // A frame 100 wide allows 2 units of play; one 5 wide would allow 0.1 and so gets 0.2.
      const float tolerance = std::max(kCornerTolerance * Along(frame, axis).Length(), kLeastCornerTolerance);
      if (!FloatNearlyEqual(corner.Edge(side), frame.Edge(side), tolerance)) return false;
      quadrant = 2 * quadrant + low;
    }
    // With exactly four corners and no quadrant taken twice, all four must be filled.
    if (std::exchange(filled[quadrant], true)) return false;
  }
  return true;
}

}  // namespace

bool RectsFormFrame(std::span<const CJXQDFLR_Rect> rects, float width_coverage, float height_coverage) {
  const CJXQDFLR_Rect frame = BoxAround(rects);
  return FormTwoSides(rects, frame, Axis::X, width_coverage) &&
         FormTwoSides(rects, frame, Axis::Y, height_coverage);
}

bool ElementsFormFrame(ElementSpan elements, float width_coverage, float height_coverage) {
  return RectsFormFrame(BoxesOf(elements), width_coverage, height_coverage);
}

// The corners are held to the box of everything, background included, but the bars to their own
// box. Bars stop where the curves begin, so the coverages must leave room: in a box 100 wide with
// corners of radius 4, the top bar draws 92, enough for 0.9.
bool ElementsFormCorneredFrame(ElementSpan elements, float width_coverage, float height_coverage) {
  const CJXQDFLR_Rect frame = BoxOf(elements);
  std::vector<CJXQDFLR_Rect> bars, corners;
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element);
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    if (IsRuleOrDot(box)) {
      bars.push_back(box);
    } else if (!path || path->GetCharIntRange().Length() != 1) {
      return false;
    } else if (path->PartIsCurve(path->GetCharIntRange().begin)) {
      corners.push_back(box);
    } else if (!path->GetShapeRange().HasLength() || !box.NearlyContains(frame, kBackgroundCoverage)) {
      return false;
    }
  }
  return FillAllCorners(corners, frame) && RectsFormFrame(bars, width_coverage, height_coverage);
}

}  // namespace layout
