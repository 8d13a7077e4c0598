// A dimension line stands off from what it measures, joined to it by two leader lines. Its text interrupts
// it, or stands above it.

#include <cmath>

#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/caption.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/annot/appearance/line_endings.h"
#include "pdf/annot/appearance/line_frame.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/font/fonts/pdf_font.h"

using pdf::Appearance;
using pdf::Caption;
using pdf::ContentText;
using pdf::LineFrame;
using pdf::MaybeAppearance;

namespace {

// All points are in the annotation's coordinates. Index 0 belongs to the first measured point and
// index 1 to the second.
struct DimensionLine {
  CJXQ_PointF measured[2];     // the two points, where the leader lines begin
  CJXQ_PointF leader_ends[2];  // beyond the line, if the leaders are extended
  CJXQ_PointF ends[2];
  CJXQ_PointF gap[2];  // as wide as the text
  CJXQ_PointF centre, above_centre;
  bool is_shorter_than_text;
};

// Places everything by distance along the measured line and distance off it. The sign of "LL"
// picks the side, and "LLE" lengthens the leaders on that same side: -10 and 3 end them at -13,
// with the line at -10.
DimensionLine LayOutDimensionLine(const CJXQPDF_Dictionary& annotation, const LineFrame& measured,
                                  const pdf::TextSize& text) {
  const float leader = annotation.GetNumberFor("LL");
  const float side = leader < 0 ? -1.0f : 1.0f;
  const float leader_end = leader + side * annotation.GetNumberFor("LLE");
  // A line of 100 with a text of 40 leaves a gap from 30 to 70. Without text both ends of the gap
  // fall on the middle, so the two halves meet.
  const float length = measured.length(), before_gap = (length - text.width) / 2;
  return {.measured = {measured.At(0), measured.At(length)},
          .leader_ends = {measured.At(0, leader_end), measured.At(length, leader_end)},
          .ends = {measured.At(0, leader), measured.At(length, leader)},
          .gap = {measured.At(before_gap, leader), measured.At(length - before_gap, leader)},
          .centre = measured.At(length / 2, leader),
          .above_centre = measured.At(length / 2, leader + side * text.height),
          .is_shorter_than_text = text.width >= length};
}

bool HasTextAbove(const CJXQPDF_Dictionary& annotation) {
  return annotation.GetConstStringFor("CP") == "Top";
}

// Chooses the kind of ending by the same test as WriteDimensionLine, so that the box fits what is
// drawn. The two must stay in step.
CJXQ_FloatRect BoxOfDimensionLine(const CJXQPDF_Annot& annot, const DimensionLine& line) {
  const float width = AnnotGetBorderWidth(annot);
  const pdf::LineEndings endings = pdf::LineEndingsOf(annot.GetDict());
  const auto box_of_ending = line.is_shorter_than_text ? AnnotReversedLineEndingBox : AnnotLineEndingBox;
  CJXQ_FloatRect box = box_of_ending(endings.start, line.ends[0], line.ends[1], width);
  box.Union(box_of_ending(endings.end, line.ends[1], line.ends[0], width));
  for (const int i : {0, 1}) {
    box.UnionPoint(line.measured[i].x, line.measured[i].y);
    box.UnionPoint(line.leader_ends[i].x, line.leader_ends[i].y);
  }
  // Room for the strokes of the leaders, which were added as bare points.
  box.Inflate(2 * width, 2 * width);
  return box;
}

// Each piece is stroked on its own. The stroke style must be in the content already, as none is
// set here.
void WriteDimensionLine(ContentText& content, const CJXQPDF_Annot& annot, const DimensionLine& line) {
  for (const int i : {0, 1}) content.Move(line.measured[i]).Line(line.leader_ends[i]).Operator("S");
  if (HasTextAbove(annot.GetDict())) {
    content.Move(line.ends[0]).Line(line.ends[1]).Operator("S");
  } else {
    for (const int i : {0, 1}) content.Move(line.ends[i]).Line(line.gap[i]).Operator("S");
  }

  const float width = AnnotGetBorderWidth(annot);
  const pdf::LineEndings endings = pdf::LineEndingsOf(annot.GetDict());
  // With a text as long as the line or longer, the endings are written in their reversed form.
  if (line.is_shorter_than_text) {
    AnnotWriteReversedLineEnding(content, endings.start, line.ends[0], line.ends[1], width);
    AnnotWriteReversedLineEnding(content, endings.end, line.ends[1], line.ends[0], width);
  } else {
    const bool filled = pdf::HasInterior(annot);
    AnnotWriteLineEnding(content, endings.start, line.ends[0], line.ends[1], width, filled);
    AnnotWriteLineEnding(content, endings.end, line.ends[1], line.ends[0], width, filled);
  }
}

// Runs along the line, and is black whatever the line's colour.
CJXQ_FloatRect WriteCaption(Appearance& appearance, const Caption& caption, CJXQPDF_Document* document,
                            float font_size, CJXQ_PointF centre, float degrees) {
  // The text is centred on `centre` and turned about that point. The result is the upright box
  // around the turned text, which the caller needs for the annotation's rectangle.
  const auto [width, height] = caption.size;
  CJXQ_FloatRect box{0, width, 0, height};
  box.Translate(centre.x - width / 2, centre.y - height / 2);
  const CJXQ_Matrix turn = MakeRectCenterRotationMatrix(box, degrees);
  // The glyphs start at the origin, so they are first moved to the lower left corner of the box
  // and then turned with it. This must come before the box itself is transformed, as that changes
  // its corner.
  const CJXQ_Matrix placement = CJXQ_Matrix{1, 0, 0, 1, box.left, box.bottom} * turn;
  box.Transform(turn);
  constexpr float kBlack[] = {0, 0, 0};
  // Outlines stand in for the text, so no font resource is added for them.
  if (!caption.outlines.empty()) {
    // A copy, because the caption is constant and its outlines are transformed in place.
    CJXQ_PathData outlines = caption.outlines;
    outlines.Transform(placement);
    appearance.content.Color(kBlack, pdf::Ink::Fill).WritePath(outlines.points()).Operator("f");
    return box;
  }
  appearance.AddResource("Font", "F", caption.font->GetFontDict()->ReferenceOrClone(document));
  appearance.content.Operator("BT")
      .Color(kBlack, pdf::Ink::Fill)
      .Name("F")
      .Number(font_size)
      .Operator("Tf")
      .Matrix(placement)
      .Operator("Tm")
      .Raw(PdfEncodeString(caption.codes))
      .Operator(" Tj")
      .Operator("ET");
  return box;
}

}  // namespace

// Returns nothing if "L" has fewer than four numbers or its points give no frame. The caption has
// to be set before the layout, as its width decides the gap and the kind of endings. A missing
// caption is no failure: the line is drawn whole.
MaybeAppearance AnnotBuildDimensionLineAppearance(CJXQPDF_Annot& annot) {
  constexpr float kFontSize = 9;
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const CJXQPDF_Array* const measured = dictionary.GetArrayFor("L");
  if (!measured || measured->size() < 4) return std::nullopt;
  const std::vector<CJXQ_PointF> points = pdf::PointsOf(measured);
  const std::optional<LineFrame> frame = LineFrame::Between(points[0], points[1]);
  if (!frame) return std::nullopt;

  const std::optional<Caption> caption =
      pdf::SetCaption(annot, dictionary.GetUnicodeTextFor("Contents"), kFontSize);
  const DimensionLine line =
      LayOutDimensionLine(dictionary, *frame, caption ? caption->size : pdf::TextSize());
  Appearance result = pdf::StartShape(annot, AnnotGetIntent(annot) == "MarkPen" ? "Multiply" : "");
  AnnotWriteStrokeStyle(result.content, dictionary, AnnotGetBorderWidth(annot));
  WriteDimensionLine(result.content, annot, line);
  if (!caption) return result;

  // The text comes first, so that it is as opaque as the page's own.
  const std::string line_content = result.content.Take();
  // The line's content has been taken out, so the caption is written at the front, and the line is
  // put back after it.
  CJXQ_FloatRect rect = WriteCaption(result, *caption, annot.GetDocument(), kFontSize,
                                     HasTextAbove(dictionary) ? line.above_centre : line.centre,
                                     VectorAngleDegrees(points[1] - points[0]));
  result.content.Raw(line_content);
  rect.Union(BoxOfDimensionLine(annot, line));
  // A viewer fits the form's box into "Rect". Both get the same rectangle, so nothing is scaled or
  // moved.
  dictionary.SetRectFor("Rect", rect);
  result.SetBox(rect);
  return result;
}
