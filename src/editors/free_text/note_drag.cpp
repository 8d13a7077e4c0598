/*
 * Works out where a note's box and callout line go for a given movement of the pointer. Each
 * function takes the geometry from the start of the drag and returns a changed copy, so the
 * movement has to be the whole way since then, not the last step. Moving or resizing a callout's
 * box, or moving its tip, lays the line out anew through WithNewLine.
 */
#include "editors/free_text/note_drag.h"

#include <algorithm>
#include <cmath>

#include "editors/section/controller/drag_geometry.h"

namespace editors {
namespace {

float KneeLengthOf(const CalloutGeometry& geometry) {
  const CJXQ_PointF knee = geometry.knee - geometry.attach;
  const float length = std::hypot(knee.x, knee.y);
  // A knee that lies on the box has no length to keep, so it gets the usual one.
  return length > 0 ? length : pdf::kCalloutKneeLength;
}

}  // namespace

CalloutGeometry WithNewLine(CalloutGeometry geometry, float knee_length) {
  const auto [attach, knee] = pdf::ComputeCalloutKnee(geometry.text_box, geometry.arrow, knee_length);
  geometry.attach = attach;
  geometry.knee = knee;
  return geometry;
}

CalloutGeometry MoveBox(const CalloutGeometry& start, const NoteMove& move) {
  CalloutGeometry moved = start;
  moved.text_box.Translate(move.by.x, move.by.y);
  return move.is_callout ? WithNewLine(moved, pdf::kCalloutKneeLength) : moved;
}

CalloutGeometry MoveWhole(const CalloutGeometry& start, const NoteMove& move) {
  CalloutGeometry moved = start;
  moved.text_box.Translate(move.by.x, move.by.y);
  moved.arrow = start.arrow + move.by;
  moved.knee = start.knee + move.by;
  moved.attach = start.attach + move.by;
  return moved;
}

CalloutGeometry ResizeBox(const CalloutGeometry& start, int grip, const NoteMove& move) {
  CalloutGeometry resized = start;
  resized.text_box = WithRoomFor(MoveHandleEdges(start.text_box, grip, move.by), move.font_size);
  return move.is_callout ? WithNewLine(resized, KneeLengthOf(start)) : resized;
}

CalloutGeometry MoveTip(const CalloutGeometry& start, const NoteMove& move) {
  CalloutGeometry moved = start;
  moved.arrow = start.arrow + move.by;
  // A tip over the box gives back the start, not the last good place.
  return IsTipCovered(moved) ? start : WithNewLine(moved, pdf::kCalloutKneeLength);
}

CalloutGeometry MoveKnee(const CalloutGeometry& start, const NoteMove& move) {
  CalloutGeometry moved = start;
  const CJXQ_FloatRect& box = start.text_box;
  const bool is_beside = start.knee.x < box.left || start.knee.x > box.right;
  if (is_beside) {
    const float x = start.knee.x + move.by.x;
    // Stops at the edge: with the box from 100 and the knee at 80, a movement of 30 gives 100, not
    // 110.
    moved.knee.x = start.knee.x < box.left ? std::min(x, box.left) : std::max(x, box.right);
  } else {
    const float y = start.knee.y + move.by.y;
    moved.knee.y = start.knee.y < box.bottom ? std::min(y, box.bottom) : std::max(y, box.top);
  }
  return moved;
}

}  // namespace editors
