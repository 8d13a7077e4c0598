// Builds the appearance of circle and square annotations.

#include <cmath>

#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/clouds.h"
#include "pdf/annot/appearance/generators.h"

using pdf::Appearance;
using pdf::FillRule;
using pdf::Ink;
using pdf::MaybeAppearance;

namespace {

// 2 to the power of -23, about 1.2e-7. A border or margin thinner than this counts as none.
constexpr float kNoWidth = 0x1p-23f;

// Clouds reach beyond the shape. Once the rectangle has room for them, "RD" says so.
void MakeRoomForClouds(CJXQPDF_Dictionary& annotation) {
  const std::optional<float> radius = pdf::CloudRadiusOf(annotation);
  // A left margin in "RD" means that the room is already there. Without this test the rectangle
  // would grow each time an appearance is made. With a radius of 8, [20 20 120 80] becomes [12 12
  // 128 88] once and then stays.
  if (!radius || std::abs(annotation.GetRectFor("RD").left) >= kNoWidth) return;
  CJXQ_FloatRect rect = annotation.GetRectFor("Rect").Normalized();
  rect.Inflate(*radius, *radius);
  annotation.SetRectFor("Rect", rect);
  annotation.SetRectFor("RD", {*radius, *radius, *radius, *radius});
}

// Takes the width off all four sides, after putting swapped corners in order.
CJXQ_FloatRect Shrunk(CJXQ_FloatRect rect, float border_width) {
  rect.Normalize();
  rect.Inflate(-border_width, -border_width);
  return rect;
}

}  // namespace

MaybeAppearance AnnotBuildCircleAppearance(CJXQPDF_Annot& annot) {
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  // Comes first because StartShape and the clouds get the dictionary with its new "Rect" and "RD".
  MakeRoomForClouds(dictionary);
  const float border_width = AnnotGetBorderWidth(annot);
  const bool has_border = border_width >= kNoWidth, has_interior = pdf::HasInterior(annot);
  if (!has_border && !has_interior) return std::nullopt;
  Appearance circle = pdf::StartShape(annot);
  if (pdf::CloudRadiusOf(dictionary)) {
    circle.content.Width(border_width);
    AnnotWriteEllipseCloud(circle.content, dictionary, border_width);
  } else {
    AnnotWriteStrokeStyle(circle.content, dictionary, border_width);
    // The ellipse moves in by the whole width, not by half as a rectangle does. With a left side
    // of 20 and a width of 4 its path runs at 24 and the stroke covers 22 to 26.
    AnnotWriteEllipse(circle.content, Shrunk(dictionary.GetRectFor("Rect"), border_width));
  }
  circle.content.Paint(has_interior ? FillRule::Winding : FillRule::None, /*stroke=*/has_border);
  return circle;
}

MaybeAppearance AnnotBuildSquareAppearance(CJXQPDF_Annot& annot) {
  MakeRoomForClouds(annot.GetDict());
  // "Rect" is read after the clouds have been given their room, so it is the enlarged one.
  return AnnotBuildRectangleAppearance(annot, annot.GetDict().GetRectFor("Rect"), AnnotGetBorderWidth(annot),
                                       pdf::ColorOf(annot, "IC"), pdf::ColorOf(annot, "C"));
}

// With clouds the outline comes from the dictionary and `rect` is not used, so a caller should
// pass a `rect` that agrees with the annotation.
MaybeAppearance AnnotBuildRectangleAppearance(const CJXQPDF_Annot& annot, const CJXQ_FloatRect& rect,
                                              float border_width, std::span<const float> fill,
                                              std::span<const float> stroke) {
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const std::optional<float> cloud_radius = pdf::CloudRadiusOf(dictionary);
  // Clouds win over dashes. A dashed border counts as a border even without a width, and is then
  // drawn 1 wide.
  const bool is_dashed = !cloud_radius && !AnnotGetBorderDash(annot).empty() &&
                         dictionary.GetDictFor("BS")->GetConstStringFor("S") == "D";
  const bool has_border = is_dashed || border_width >= kNoWidth;
  if (!has_border && fill.empty()) return std::nullopt;

  // With neither colour the border would come out black, because that is the fallback for the
  // stroke. An opacity of 0 keeps it invisible, while the annotation still gets an appearance.
  const bool is_clear = fill.empty() && stroke.empty();
  Appearance frame = pdf::StartAppearance(annot, AnnotGetIntent(annot) == "AreaHighlight" ? "Multiply" : "",
                                          is_clear ? 0 : pdf::ClampedOpacityOf(annot));
  pdf::WriteColorOrBlack(frame.content, stroke, Ink::Stroke);
  frame.content.Color(fill, Ink::Fill);
  if (is_dashed) {
    AnnotWriteStrokeStyle(frame.content, dictionary, border_width >= kNoWidth ? border_width : 1);
  } else {
    frame.content.Width(border_width);
  }
  if (cloud_radius) {
    AnnotWriteRectangleCloud(frame.content, dictionary, border_width, *cloud_radius);
  } else {
    // Half the width keeps the stroke inside. With a left side of 20 and a width of 4 the path
    // runs at 22 and the stroke covers 20 to 24.
    const CJXQ_FloatRect box = Shrunk(rect, border_width / 2);
    frame.content.Rect({box.left, box.bottom}, {box.Width(), box.Height()});
  }
  frame.content.Paint(fill.empty() ? FillRule::None : FillRule::Winding, /*stroke=*/has_border);
  return frame;
}
