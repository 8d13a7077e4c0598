#pragma once

// What becomes of the frame around a section while the pointer or a key moves it. Frames are kept upright;
// what is shown is turned about the centre of the page.

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "base/geometry.h"

namespace pdf {
struct EditGuideLine;
}  // namespace pdf

// Returns the lines along which a rectangle can be aligned: left, right and vertical centre line; top, bottom
// and horizontal centre line. An empty rectangle has none.
std::vector<pdf::EditGuideLine> RectGuideLines(const CJXQ_FloatRect& rect);

namespace editors {

// Handles are numbered counter-clockwise from the lower left corner.
constexpr int kNoHandle = -1;
constexpr int kHandleCount = 8;

// Quarter turns, with 45 degrees counting as none.
int QuarterTurns(float degrees);
// The arrow key that moves a turned section the way the pressed one points on the screen.
int MapArrowKey(float section_angle, float view_angle, int key);
// The handle whose cursor suits the place where this one shows. Angles are degrees.
int RotateHandleIndex(float section_angle, float view_angle, int handle);

// Moves the edges that belong to the handle. They may pass each other: see WithRoomFor.
CJXQ_FloatRect MoveHandleEdges(CJXQ_FloatRect rect, int handle, CJXQ_PointF by);
// Edges in order, and room for a character of this size at least.
CJXQ_FloatRect WithRoomFor(CJXQ_FloatRect rect, float font_size);

// Degrees from 0 to 360, counter-clockwise, as seen from the centre.
float TurnBetween(CJXQ_PointF from, CJXQ_PointF to, CJXQ_PointF centre);
// A rectangle turned about its own centre, in the frame of a section that will stand turned by as much more.
CJXQ_FloatRect TurnedFrame(const CJXQ_FloatRect& rect, float degrees, const CJXQ_FloatRect& page_box);

// Turns a move into the axes of the page from those of a section or an object that is turned by about a
// quarter, half or three quarters.
CJXQ_PointF ToPageAxes(float section_angle, CJXQ_PointF move);
CJXQ_PointF FromPageAxes(float section_angle, CJXQ_PointF move);

// A frame that is dragged along one axis of the page and sticks to guides.
struct SnapAxis {
  bool held = false;
  float offset = 0;    // how far the pointer has come since
  float distance = 0;  // how far the frame jumped

  // Returns by how much the frame moves. It comes loose, to where the pointer is, once that has left the
  // guide.
  float Follow(float move, float reach, bool& came_loose);
  // Returns the jump.
  float Hold(float new_distance) {
    held = true;
    distance = new_distance;
    return -new_distance;
  }
};

// A rectangle's edges and centre along one axis.
constexpr std::array<float, 3> LinesAcross(const CJXQ_FloatRect& rect) {
  return {rect.left, rect.right, rect.Center().x};
}
constexpr std::array<float, 3> LinesUp(const CJXQ_FloatRect& rect) {
  return {rect.top, rect.bottom, rect.Center().y};
}
// The smallest difference below `reach` between a line and one of the others' lines.
std::optional<float> NearestLine(std::span<const float> lines, std::span<const float> others, float reach);

// A turn that the application carries out in small steps. It rests on quarter turns until the steps have
// passed them by more than a degree.
struct SteppedTurn {
  float angle = 0;
  float total = 0;  // of all steps
  bool rests = false;

  enum class Rest { None, Begun, GoesOn };
  Rest Step(float degrees, float section_angle);
};

}  // namespace editors
