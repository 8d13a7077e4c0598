/*
 * Lays out a callout's line and keeps it in the annotation's entries. WriteCalloutLine chooses
 * knee and attaching point for a box and a tip, then stores the line and the margins around the
 * box. The getters read these entries back and return something usable if they are malformed.
 * ComputeCalloutRect joins box, line and arrow head into the rectangle that holds them all.
 */
#include "pdf/annot/free_text/callout.h"

#include <algorithm>
#include <cmath>

#include "pdf/annot/annotation.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/appearance.h"
#include "pdf/annot/appearance/line_endings.h"
#include "pdf/core/objects/object.h"

namespace pdf {

CalloutKnee ComputeCalloutKnee(const CJXQ_FloatRect& box, CJXQ_PointF tip, float length) {
  const CJXQ_PointF middle = box.Center();
  const bool is_below = tip.y < box.bottom;
  const bool is_above = tip.y > box.top;
  // Only a tip straight above or below the box gets an upright start; one beyond a corner goes to
  // a side. For a box of 100 by 20 at the origin and a length of 10, the tip (50,-40) gives the
  // knee (50,-10), but (150,-40) gives (110,10).
  if ((is_below || is_above) && tip.x >= box.left && tip.x <= box.right) {
    return is_below ? CalloutKnee{{middle.x, box.bottom}, {middle.x, box.bottom - length}}
                    : CalloutKnee{{middle.x, box.top}, {middle.x, box.top + length}};
  }
  return tip.x > middle.x ? CalloutKnee{{box.right, middle.y}, {box.right + length, middle.y}}
                          : CalloutKnee{{box.left, middle.y}, {box.left - length, middle.y}};
}

CJXQ_PointF OffsetCalloutAnchor(CJXQ_PointF tip, int quarter_turns) {
  constexpr float kAcross = 35, kAlong = 30;
  const bool goes_left = quarter_turns >= 2, goes_up = quarter_turns % 2 == 1;
  return {tip.x + (goes_left ? -kAcross : kAcross), tip.y + (goes_up ? kAlong : -kAlong)};
}

CJXQ_FloatRect MakeDefaultCalloutBox(CJXQ_PointF corner, int quarter_turns) {
  constexpr float kWidth = 100, kHeight = 20;
  const auto [x, y] = corner;
  // The given corner becomes the upper left one as the page is shown, so odd turns swap the sides:
  // one turn at (50,50) gives x from 50 to 70 and y from 50 to 150.
  switch (quarter_turns) {
    case 1:
      return {x, x + kHeight, y, y + kWidth};
    case 2:
      return {x - kWidth, x, y, y + kHeight};
    case 3:
      return {x - kHeight, x, y - kWidth, y};
    default:
      return {x, x + kWidth, y - kHeight, y};
  }
}

float CalloutEndingWidth(const CJXQPDF_Annot& annot) {
  constexpr float kOfThinLine = 2;
  const float width = AnnotGetBorderWidth(annot);
  return width > 0 ? width : kOfThinLine;
}

bool FitBoxIntoPage(const CJXQ_FloatRect& page, CJXQ_PointF tip, CJXQ_FloatRect& box) {
  constexpr float kStep = 10, kClear = 30;
  bool has_moved = false;
  const auto move_in = [&](float distance, float dx, float dy) {
    // Written this way, the test also turns away a distance that is not a number.
    if (!(distance > 0)) return;
    box.Translate(dx * distance, dy * distance);
    // Goes on in the same direction, away from the crossed edge, until the tip is outside the box.
    while (box.ContainsPoint(tip.x, tip.y)) {
      const CJXQ_FloatRect before = box;
      box.Translate(dx * kStep, dy * kStep);
      if (box == before) break;  // beyond the precision of its numbers
    }
    box.Translate(dx * kClear, dy * kClear);
    has_moved = true;
  };
  // Each distance is taken when its call is made, so it counts the moves before it.
  move_in(page.left - box.left, 1, 0);
  move_in(box.right - page.right, -1, 0);
  move_in(page.bottom - box.bottom, 0, 1);
  move_in(box.top - page.top, 0, -1);
  return has_moved;
}

}  // namespace pdf

// ---- Entries ----

CJXQ_FloatRect AnnotGetInnerRect(const CJXQPDF_Annot& annot) {
  CJXQ_FloatRect rect = AnnotGetRectFromDict(annot);
  const CJXQPDF_Array* const differences = annot.GetDict().GetArrayFor("RD");
  // Without exactly four numbers, or if they leave nothing of the box, "Rect" itself is the
  // answer.
  if (!differences || differences->size() != 4) return rect;
  rect.left += differences->GetNumberAt(0);
  rect.bottom += differences->GetNumberAt(1);
  rect.right -= differences->GetNumberAt(2);
  rect.top -= differences->GetNumberAt(3);
  return rect.IsEmpty() ? AnnotGetRectFromDict(annot) : rect;
}

void AnnotSetInnerRect(CJXQPDF_Annot& annot, const CJXQ_FloatRect& outer, const CJXQ_FloatRect& inner) {
  CJXQPDF_Array& differences = *annot.GetDict().SetFor("RD", NewPdfArray());
  // The order left, bottom, right, top is the one that AnnotGetInnerRect reads. "Rect" is not
  // written here: it must equal the outer rectangle, or reading gives another box.
  for (const float difference : {inner.left - outer.left, inner.bottom - outer.bottom,
                                 outer.right - inner.right, outer.top - inner.top})
    differences.AddNumber(std::abs(difference));
}

std::vector<CJXQ_PointF> AnnotGetCalloutLine(const CJXQPDF_Annot& annot) {
  if (!AnnotIsFreeTextCallout(annot)) return {};
  const CJXQPDF_Array* const line = annot.GetDict().GetArrayFor("CL");
  // Two or three points. A line that isn't empty thus has a second point, on which the arrow
  // head's box relies.
  if (!line || (line->size() != 4 && line->size() != 6)) return {};
  return pdf::PointsOf(line);
}

void AnnotSetCalloutLine(CJXQPDF_Annot& annot, CJXQ_PointF tip, CJXQ_PointF knee, CJXQ_PointF attach) {
  CJXQPDF_Array& line = *annot.GetDict().SetFor("CL", NewPdfArray());
  for (const CJXQ_PointF point : {tip, knee, attach}) {
    line.AddNumber(point.x);
    line.AddNumber(point.y);
  }
}

void WriteCalloutLine(CJXQPDF_Annot& annot, const CJXQ_FloatRect& outer, const CJXQ_FloatRect& box,
                      CJXQ_PointF tip, float knee_length) {
  const auto [attach, knee] = pdf::ComputeCalloutKnee(box, tip, knee_length);
  AnnotSetCalloutLine(annot, tip, knee, attach);
  AnnotSetInnerRect(annot, outer, box);
}

CJXQ_PathData BuildCalloutPath(const CJXQPDF_Annot& annot) {
  CJXQ_PathData path;
  const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(annot);
  for (size_t i = 0; i < line.size(); ++i)
    i == 0 ? path.MoveTo(line[i].x, line[i].y) : path.LineTo(line[i].x, line[i].y);
  return path;
}

CJXQ_FloatRect AnnotGetCalloutEndingBox(const CJXQPDF_Annot& annot) {
  const std::vector<CJXQ_PointF> line = AnnotGetCalloutLine(annot);
  if (line.empty()) return {};
  // The arrow head sits at the tip, and the second point gives its direction.
  return AnnotLineEndingBox(annot.GetDict().GetConstStringFor("LE"), line[0], line[1],
                            pdf::CalloutEndingWidth(annot));
}

CJXQ_FloatRect ComputeCalloutRect(const CJXQPDF_Annot& annot, CJXQ_FloatRect box) {
  // The whole border width is added, not half of it.
  const float reach = pdf::CloudRadiusOf(annot.GetDict()).value_or(0) + AnnotGetBorderWidth(annot);
  box.Normalize();
  box.Inflate(reach, reach);
  // Reads the stored line, so that must be up to date before this is called. With a border of 1, a
  // box of 100 by 20 at the origin grows to -1 to 101 by -1 to 21, and a tip at (150,-40) then
  // stretches it to 150 and -40.
  for (const CJXQ_PointF point : AnnotGetCalloutLine(annot)) box.UnionPoint(point.x, point.y);
  box.UnionNonEmpty(AnnotGetCalloutEndingBox(annot));
  return box;
}
