#include "pdf/form/handlers/markup_shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pdf/core/objects/device_color.h"
#include "pdf/core/objects/object.h"

namespace pdf {
namespace {

constexpr size_t kNumbersPerQuad = 8;

CJXQ_StrokeStyleData LineOf(const CJXQPDF_Dictionary& annotation) {
  CJXQ_StrokeStyleData line;
  const CJXQPDF_Dictionary* const border = annotation.GetDictFor("BS");
  if (!border) return line;
  line.line_width = std::max(border->GetNumberFor("W"), 0.0f);
  const std::string_view style = border->GetConstStringFor("S");
  if (style == "B") line.line_join = LineJoin::Bevel;
  const CJXQPDF_Array* const dashes = style == "D" ? border->GetArrayFor("D") : nullptr;
  for (size_t i = 0; dashes && i < dashes->size(); ++i) line.dashes.push_back(dashes->GetNumberAt(i));
  return line;
}

// ---- Shapes ----

using Quad = std::array<CJXQ_PointF, 4>;  // top left, top right, bottom left, bottom right

std::vector<Quad> QuadsOf(const CJXQPDF_Array* numbers) {
  std::vector<Quad> quads;
  for (size_t i = 0; numbers && i + kNumbersPerQuad <= numbers->size(); i += kNumbersPerQuad) {
    Quad& quad = quads.emplace_back();
    for (size_t corner = 0; corner < 4; ++corner)
      quad[corner] = {numbers->GetNumberAt(i + 2 * corner), numbers->GetNumberAt(i + 2 * corner + 1)};
  }
  return quads;
}

template <class AddQuad>
CJXQ_PathData PathOfQuads(const CJXQPDF_Dictionary& annotation, AddQuad add) {
  CJXQ_PathData path;
  for (const Quad& quad : QuadsOf(annotation.GetArrayFor("QuadPoints"))) add(path, quad);
  return path;
}

void AddLine(CJXQ_PathData& path, CJXQ_PointF from, CJXQ_PointF to) {
  path.MoveTo(from.x, from.y);
  path.LineTo(to.x, to.y);
}

CJXQ_PathData FilledQuads(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  return PathOfQuads(annotation, [](CJXQ_PathData& path, const Quad& quad) {
    path.MoveTo(quad[0].x, quad[0].y);
    for (const int corner : {1, 3, 2}) path.LineTo(quad[corner].x, quad[corner].y);
    path.CloseFigure();
  });
}

CJXQ_PathData Underlines(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  return PathOfQuads(annotation,
                     [](CJXQ_PathData& path, const Quad& quad) { AddLine(path, quad[2], quad[3]); });
}

CJXQ_PathData StrikeOuts(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  return PathOfQuads(annotation, [](CJXQ_PathData& path, const Quad& quad) {
    AddLine(path, (quad[0] + quad[2]) * 0.5f, (quad[1] + quad[3]) * 0.5f);
  });
}

// Up and down by one unit around the lower edge.
CJXQ_PathData Squiggles(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect& visible) {
  constexpr float kStep = 2;
  return PathOfQuads(annotation, [&](CJXQ_PathData& path, const Quad& quad) {
    const float end = std::min(quad[3].x, visible.right);
    const float skipped = std::max(std::floor((visible.left - quad[2].x) / (2 * kStep)), 0.0f);
    const float start = quad[2].x + skipped * 2 * kStep;
    if (!(end > start)) return;
    path.MoveTo(start, quad[3].y - 1);
    for (int i = 1; start + i * kStep < end; ++i)
      path.LineTo(start + i * kStep, quad[3].y + (i % 2 ? 1 : -1));
  });
}

void AddPoints(CJXQ_PathData& path, const CJXQPDF_Array* numbers) {
  for (size_t i = 0; numbers && i + 2 <= numbers->size(); i += 2) {
    const float x = numbers->GetNumberAt(i), y = numbers->GetNumberAt(i + 1);
    i == 0 ? path.MoveTo(x, y) : path.LineTo(x, y);
  }
}

CJXQ_PathData LineOfEnds(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  CJXQ_PathData path;
  const CJXQPDF_Array* const ends = annotation.GetArrayFor("L");
  if (ends)
    AddLine(path, {ends->GetNumberAt(0), ends->GetNumberAt(1)}, {ends->GetNumberAt(2), ends->GetNumberAt(3)});
  return path;
}

CJXQ_PathData OpenVertices(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  CJXQ_PathData path;
  AddPoints(path, annotation.GetArrayFor("Vertices"));
  return path;
}

CJXQ_PathData ClosedVertices(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect& visible) {
  CJXQ_PathData path = OpenVertices(annotation, visible);
  if (!path.empty()) path.CloseFigure();
  return path;
}

CJXQ_PathData PenStrokes(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  CJXQ_PathData path;
  const CJXQPDF_Array* const strokes = annotation.GetArrayFor("InkList");
  for (size_t i = 0; strokes && i < strokes->size(); ++i) AddPoints(path, strokes->GetArrayAt(i));
  return path;
}

CJXQ_PathData Rectangle(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  const CJXQ_FloatRect rect = annotation.GetRectFor("Rect").Normalized();
  CJXQ_PathData path;
  path.AppendRect(rect.left, rect.bottom, rect.right, rect.top);
  return path;
}

// Eight arcs whose two control points coincide.
CJXQ_PathData Ellipse(const CJXQPDF_Dictionary& annotation, const CJXQ_FloatRect&) {
  constexpr float kControl = 0.41421357f, kDiagonal = 0.70710677f;
  constexpr CJXQ_PointF kArcs[][2] = {
      {{1, -kControl}, {kDiagonal, -kDiagonal}},   {{kControl, -1}, {0, -1}},
      {{-kControl, -1}, {-kDiagonal, -kDiagonal}}, {{-1, -kControl}, {-1, 0}},
      {{-1, kControl}, {-kDiagonal, kDiagonal}},   {{-kControl, 1}, {0, 1}},
      {{kControl, 1}, {kDiagonal, kDiagonal}},     {{1, kControl}, {1, 0}},
  };
  const CJXQ_FloatRect rect = annotation.GetRectFor("Rect").Normalized();
  const CJXQ_PointF centre = rect.Center();
  const auto place = [&](CJXQ_PointF p) {
    return centre + CJXQ_PointF{p.x * rect.Width() / 2, p.y * rect.Height() / 2};
  };
  CJXQ_PathData path;
  path.MoveTo(rect.right, centre.y);
  for (const auto& [control, end] : kArcs) {
    const CJXQ_PointF c = place(control), e = place(end);
    path.CurveTo(c.x, c.y, e.x, e.y, e.x, e.y);
  }
  path.CloseFigure();
  return path;
}

enum class Paint { Fill, ThinLine, Line, FillAndLine };

struct ShapeRow {
  std::string_view subtype;
  CJXQ_PathData (*build)(const CJXQPDF_Dictionary&, const CJXQ_FloatRect&);
  Paint paint;
  float opacity = 1;
};

constexpr ShapeRow kShapes[] = {
    {"Highlight", FilledQuads, Paint::Fill, 0.4f},   {"Redact", FilledQuads, Paint::Fill, 0.4f},
    {"Underline", Underlines, Paint::ThinLine},      {"StrikeOut", StrikeOuts, Paint::ThinLine},
    {"Squiggly", Squiggles, Paint::ThinLine},        {"Line", LineOfEnds, Paint::Line},
    {"PolyLine", OpenVertices, Paint::Line},         {"Ink", PenStrokes, Paint::Line},
    {"Polygon", ClosedVertices, Paint::FillAndLine}, {"Square", Rectangle, Paint::FillAndLine},
    {"Circle", Ellipse, Paint::FillAndLine},
};

}  // namespace

std::optional<MarkupShape> MarkupShapeOf(const CJXQPDF_Dictionary& annotation,
                                         const CJXQ_FloatRect& visible) {
  const auto row = std::ranges::find(kShapes, annotation.GetConstStringFor("Subtype"), &ShapeRow::subtype);
  if (row == std::end(kShapes)) return std::nullopt;
  const float opacity = annotation.GetNumberForOr("CA", 1) * row->opacity;
  const auto alpha = static_cast<uint8_t>(std::clamp(opacity, 0.0f, 1.0f) * 255);
  const uint32_t color = ColorToArgb(ReadDeviceColor(annotation.GetArrayFor("C")), alpha);
  const uint32_t interior = row->paint == Paint::FillAndLine
                                ? ColorToArgb(ReadDeviceColor(annotation.GetArrayFor("IC")), alpha)
                                : 0;
  if (color == 0 && interior == 0) return std::nullopt;

  MarkupShape shape;
  shape.path = row->build(annotation, visible);
  if (shape.path.empty()) return std::nullopt;
  shape.fill = row->paint == Paint::Fill ? color : interior;
  if (row->paint != Paint::Fill && color != 0) {
    shape.line = row->paint == Paint::ThinLine ? CJXQ_StrokeStyleData() : LineOf(annotation);
    shape.stroke = color;
  }
  return shape;
}

std::vector<CJXQ_FloatRect> QuadBoxesOf(const CJXQPDF_Array& quad_points) {
  std::vector<CJXQ_FloatRect> boxes;
  for (const Quad& quad : QuadsOf(&quad_points)) boxes.push_back(BoundingRectOfPoints(quad));
  return boxes;
}

}  // namespace pdf
