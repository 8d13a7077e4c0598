// Builds the appearance of line, polyline and polygon annotations.

#include <algorithm>
#include <span>
#include <vector>

#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/appearance/clouds.h"
#include "pdf/annot/appearance/generators.h"
#include "pdf/annot/appearance/line_endings.h"

using pdf::Appearance;
using pdf::ContentText;
using pdf::FillRule;
using pdf::MaybeAppearance;

namespace {

// Only the first corner is a Move, the others are Lines, so the path is one open run. Closing and
// painting it is left to the caller.
void WriteCorners(ContentText& content, std::span<const CJXQ_PointF> corners) {
  for (size_t i = 0; i < corners.size(); ++i) i == 0 ? content.Move(corners[i]) : content.Line(corners[i]);
}

// Where a line comes from that ends at the first of the points: the next that lies elsewhere.
template <class Iterator>
CJXQ_PointF PointBefore(Iterator tip, Iterator end) {
  // The comparison is exact. With corners (0,0), (0,0), (5,0) the first tip gets (5,0), not its
  // own duplicate, so the ending has a direction. Where all points coincide the tip itself comes
  // back.
  const Iterator other = std::find_if(tip, end, [&](CJXQ_PointF point) { return point != *tip; });
  return other == end ? *tip : *other;
}

// Expects at least one corner. Forward iterators find the neighbour of the first corner and
// reverse ones that of the last, so for A, B, C both endings point away from B.
void WritePolyLineEndings(ContentText& content, const CJXQPDF_Annot& annot,
                          const std::vector<CJXQ_PointF>& corners) {
  const auto [first, last] = pdf::LineEndingsOf(annot.GetDict());
  const float width = AnnotGetBorderWidth(annot);
  const bool filled = pdf::HasInterior(annot);
  AnnotWriteLineEnding(content, first, corners.front(), PointBefore(corners.begin(), corners.end()), width,
                       filled);
  AnnotWriteLineEnding(content, last, corners.back(), PointBefore(corners.rbegin(), corners.rend()), width,
                       filled);
}

// The rectangle takes in the endings.
void UpdateLineRect(CJXQPDF_Annot& annot, CJXQ_PointF start, CJXQ_PointF end) {
  // Each box takes the tip first and the other end second, so the two calls swap the points.
  const auto [first, last] = pdf::LineEndingsOf(annot.GetDict());
  const float width = AnnotGetBorderWidth(annot);
  CJXQ_FloatRect rect = AnnotLineEndingBox(first, start, end, width);
  rect.Union(AnnotLineEndingBox(last, end, start, width));
  float margin = width;
  // A single open arrow drops the boxes above and takes the bare points with three widths around
  // them. A line from (20, 50) to (120, 50) of width 4 gets a rectangle from (8, 38) to (132, 62).
  if ((first == "None" && last == "OpenArrow") || (first == "OpenArrow" && last == "None")) {
    rect = BoundingRectOfPoints(std::array{start, end});
    margin = 3 * width;
  }
  rect.Inflate(margin, margin);
  annot.GetDict().SetRectFor("Rect", rect);
}

// Clouds reach beyond the polygon. "RD" says how far.
void UpdatePolygonCloudRect(CJXQPDF_Annot& annot, std::span<const CJXQ_PointF> corners) {
  CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const std::optional<float> radius = pdf::CloudRadiusOf(dictionary);
  // An "RD" with a left side other than 0 is kept, so margins that were already chosen survive.
  if (radius && dictionary.GetRectFor("RD").left == 0)
    dictionary.SetRectFor("RD", {*radius, *radius, *radius, *radius});

  const float width = AnnotGetBorderWidth(annot);
  const float margin = AnnotPolygonCloudRadius(dictionary, width) + width;
  CJXQ_FloatRect box = BoundingRectOfPoints(corners);
  box.Inflate(margin, margin);
  // The rectangle is replaced only where the clouds would stick out. One that is larger than
  // needed stays.
  if (!AnnotGetRectFromDict(annot).ContainsRect(box)) dictionary.SetRectFor("Rect", box);
}

}  // namespace

MaybeAppearance AnnotBuildLineAppearance(CJXQPDF_Annot& annot) {
  const CJXQPDF_Array* const line = annot.GetDict().GetArrayFor("L");
  // Both points are read below without another check, so four numbers are the least.
  if (!line || line->size() < 4) return std::nullopt;
  const std::vector<CJXQ_PointF> ends = pdf::PointsOf(line);
  // The rectangle is settled before StartShape is handed the annotation, so the appearance starts
  // from the new one.
  UpdateLineRect(annot, ends[0], ends[1]);

  Appearance result = pdf::StartShape(annot, AnnotGetIntent(annot) == "MarkPen" ? "Multiply" : "");
  AnnotWriteStrokeStyle(result.content, annot.GetDict(), AnnotGetBorderWidth(annot));
  result.content.Move(ends[0]).Line(ends[1]).Operator("S");
  // Endings need exactly four numbers. With six, the last of `ends` would be a third point, which
  // the stroked line never reaches. They follow the "S" because the path of the line is finished
  // there.
  if (line->size() == 4) WritePolyLineEndings(result.content, annot, ends);
  return result;
}

MaybeAppearance AnnotBuildPolyLineAppearance(CJXQPDF_Annot& annot) {
  const std::vector<CJXQ_PointF> corners = pdf::PointsOf(annot.GetDict().GetArrayFor("Vertices"));
  // A single point gives no line. Callers take the empty result as nothing to show.
  if (corners.size() < 2) return std::nullopt;
  Appearance result = pdf::StartShape(annot);
  AnnotWriteStrokeStyle(result.content, annot.GetDict(), AnnotGetBorderWidth(annot));
  WriteCorners(result.content, corners);
  result.content.Operator("S");
  WritePolyLineEndings(result.content, annot, corners);
  return result;
}

MaybeAppearance AnnotBuildPolygonAppearance(CJXQPDF_Annot& annot) {
  const CJXQPDF_Dictionary& dictionary = annot.GetDict();
  const std::vector<CJXQ_PointF> corners = pdf::PointsOf(dictionary.GetArrayFor("Vertices"));
  if (corners.size() < 2) return std::nullopt;
  const bool is_cloudy = pdf::CloudRadiusOf(dictionary).has_value();
  // The clouds change "Rect" and "RD", so this comes before StartShape and before the clouds are
  // written from the same dictionary.
  if (is_cloudy) UpdatePolygonCloudRect(annot, corners);

  Appearance result = pdf::StartShape(annot);
  const float width = AnnotGetBorderWidth(annot);
  if (is_cloudy) {
    // A cloudy outline gets its width only. The stroke style of the annotation applies to the
    // plain outline below.
    result.content.Width(width);
    AnnotWritePolygonCloud(result.content, dictionary, width);
  } else {
    AnnotWriteStrokeStyle(result.content, dictionary, width);
    WriteCorners(result.content, corners);
    // Without closing the path, the side from the last corner back to the first would be filled
    // against but not stroked.
    result.content.Operator("h");
  }
  // With the winding rule a polygon that crosses itself, such as a five-pointed star drawn in one
  // go, is filled in its middle too.
  result.content.Paint(pdf::HasInterior(annot) ? FillRule::Winding : FillRule::None, /*stroke=*/true);
  return result;
}
