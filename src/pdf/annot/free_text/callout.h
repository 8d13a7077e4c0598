#pragma once

// Where a callout's line runs: from the tip over a knee to the text box. The annotation keeps the line in
// "CL", and how much larger "Rect" is than the box in "RD" (ISO 32000-1, 12.5.6.6).

#include <vector>

#include "base/geometry.h"
#include "graphics/raster/path_data.h"
#include "pdf/annot/fwd.h"

// A callout in the coordinates in which the text is upright.
struct CalloutGeometry {
  CJXQ_PointF arrow = {}, knee = {}, attach = {};
  CJXQ_FloatRect bounds = {};    // with the arrow head
  CJXQ_FloatRect text_box = {};  // with its border
  int attach_handle = -1;        // of the box's grips, where the line ends
  float rotation = 0;            // degrees

  bool operator==(const CalloutGeometry&) const = default;
};

namespace pdf {

inline constexpr float kCalloutKneeLength = 10;

struct CalloutKnee {
  CJXQ_PointF attach, knee;
};
// The line leaves the box in the middle of the side that the tip lies on.
CalloutKnee ComputeCalloutKnee(const CJXQ_FloatRect& box, CJXQ_PointF tip, float length);

// ---- A new callout, on a page that is turned by so many quarters ----
CJXQ_PointF OffsetCalloutAnchor(CJXQ_PointF tip, int quarter_turns);
CJXQ_FloatRect MakeDefaultCalloutBox(CJXQ_PointF corner, int quarter_turns);
// Moves the box back onto the page, and clear of the tip. Whether it had to.
bool FitBoxIntoPage(const CJXQ_FloatRect& page, CJXQ_PointF tip, CJXQ_FloatRect& box);

// The width for which the arrow is drawn. Without a border, the line is as thin as can be, but has its arrow.
float CalloutEndingWidth(const CJXQPDF_Annot& annot);

}  // namespace pdf

// "Rect" without "RD".
CJXQ_FloatRect AnnotGetInnerRect(const CJXQPDF_Annot& annot);
void AnnotSetInnerRect(CJXQPDF_Annot& annot, const CJXQ_FloatRect& outer, const CJXQ_FloatRect& inner);

// Returns the tip, the knee and, unless it is the same, where the line meets the box. Nothing for other
// annotations.
std::vector<CJXQ_PointF> AnnotGetCalloutLine(const CJXQPDF_Annot& annot);
void AnnotSetCalloutLine(CJXQPDF_Annot& annot, CJXQ_PointF tip, CJXQ_PointF knee, CJXQ_PointF attach);
// Lays the line out anew for a box, and stores both.
void WriteCalloutLine(CJXQPDF_Annot& annot, const CJXQ_FloatRect& outer, const CJXQ_FloatRect& box,
                      CJXQ_PointF tip, float knee_length);
CJXQ_PathData BuildCalloutPath(const CJXQPDF_Annot& annot);
// The arrow head; empty without one.
CJXQ_FloatRect AnnotGetCalloutEndingBox(const CJXQPDF_Annot& annot);
// Returns the box around text, line and arrow head, with their strokes.
CJXQ_FloatRect ComputeCalloutRect(const CJXQPDF_Annot& annot, CJXQ_FloatRect box);
