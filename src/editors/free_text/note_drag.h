#pragma once

// What becomes of a note's box and line while the pointer drags a part of it. All in the coordinates in which
// the text is upright.

#include "pdf/annot/free_text/callout.h"

namespace editors {

// Where a note can be taken hold of. Grips are numbered counter-clockwise from the lower left corner; a
// callout has two more, for the knee and the tip of its line.
inline constexpr int kKneeGrip = 8, kTipGrip = 9;

enum class NotePart { Nothing, Text, Frame, Line, Grip };

struct NoteHit {
  NotePart part = NotePart::Nothing;
  int grip = -1;
};

// How far the pointer has come, and how the line is laid out.
struct NoteMove {
  CJXQ_PointF by;
  float font_size = 12;  // a box holds one line at least
  bool is_callout = false;
};

// The line leaves the box where that is nearest to the tip.
CalloutGeometry WithNewLine(CalloutGeometry geometry, float knee_length);

CalloutGeometry MoveBox(const CalloutGeometry& start, const NoteMove& move);    // the tip stays
CalloutGeometry MoveWhole(const CalloutGeometry& start, const NoteMove& move);  // all of it
CalloutGeometry ResizeBox(const CalloutGeometry& start, int grip, const NoteMove& move);
CalloutGeometry MoveTip(const CalloutGeometry& start, const NoteMove& move);  // not into the box
// The knee moves away from the box or towards it, and no further than to its edge.
CalloutGeometry MoveKnee(const CalloutGeometry& start, const NoteMove& move);

// A line that would end under its own box.
inline bool IsTipCovered(const CalloutGeometry& geometry) {
  return geometry.text_box.ContainsPoint(geometry.arrow.x, geometry.arrow.y);
}

}  // namespace editors
