// Draws shadings that are meshes of triangles (ISO 32000-1, 8.7.4.5.5 and 8.7.4.5.6).

#include <algorithm>
#include <array>
#include <vector>

#include "base/limits.h"
#include "pdf/render/shading/mesh_shadings.h"

namespace pdf {
namespace {

// In units of the budget.
constexpr int kTriangleWork = 64;
constexpr int kRowWork = 32;
constexpr int kPixelWork = 10;

struct Crossing {
  float x;
  Rgb color;
};

// `from` lies above `to`.
Crossing CrossEdge(const MeshVertex& from, const MeshVertex& to, float y) {
  // DrawGouraudTriangle samples an edge only at a y from its upper end up to, but not at, its
  // lower one, so the divisor is above zero. An edge from y 2 to 6, crossed at 3.5, gives a share
  // of 0.375.
  const float share = (y - from.position.y) / (to.position.y - from.position.y);
  return {from.position.x + (to.position.x - from.position.x) * share, Mix(from.color, to.color, share)};
}

// Every pixel that the span touches is painted, so that no seam shows between two triangles. An edge that
// lies on that of a pixel may come out a hair beside it.
void DrawSpan(const ShadingCanvas& canvas, int y, Crossing left, Crossing right) {
  constexpr float kHair = 1.0f / 256;
  if (right.x < left.x) std::swap(left, right);
  // A left end of 2.999 that was meant as 3 starts at pixel 3, and a right end of 7.001 ends
  // before pixel 7. A span from 3.2 to 5.1 still paints pixels 3, 4 and 5.
  const int first = std::max(base::FloorToInt(left.x + kHair), 0);
  const int end = std::min(base::CeilToInt(right.x - kHair), canvas.bitmap.width());
  if (first >= end) return;
  canvas.budget.Charge(int64_t{end - first} * kPixelWork);
  // A span without width gets a share of 0 throughout, and so the left colour, instead of a
  // division by zero.
  const float per_pixel = right.x > left.x ? 1 / (right.x - left.x) : 0;
  uint32_t* row = canvas.Row(y);
  for (int x = first; x < end; ++x) {
    // The centre of an end pixel may lie outside the span: with left at 3.8, pixel 3 has its
    // centre at 3.5. Clamping keeps its colour from running past that of the edge.
    const float share = std::clamp((x + 0.5f - left.x) * per_pixel, 0.0f, 1.0f);
    row[x] = canvas.Pixel(Mix(left.color, right.color, share));
  }
}

void DrawGouraudTriangle(const ShadingCanvas& canvas, const MeshVertex& a, const MeshVertex& b,
                         const MeshVertex& c) {
  const MeshVertex* top = &a;
  const MeshVertex* middle = &b;
  const MeshVertex* bottom = &c;
  if (middle->position.y < top->position.y) std::swap(top, middle);
  if (bottom->position.y < middle->position.y) std::swap(middle, bottom);
  if (middle->position.y < top->position.y) std::swap(top, middle);

  // The rows whose centres lie in [top, bottom).
  const int first = std::max(base::CeilToInt(top->position.y - 0.5), 0);
  // The upper limit is never below first, as clamp requires: a triangle that starts at row 120 of
  // a bitmap 100 high gets end 120 and no rows. From top 2.5 to bottom 5.5, rows 2 to 4 are drawn;
  // row 5 is left to the triangle beneath.
  const int end =
      std::clamp(base::CeilToInt(bottom->position.y - 0.5), first, std::max(first, canvas.bitmap.height()));
  // Even a triangle without visible rows costs kTriangleWork, so a long mesh outside the bitmap
  // uses up the budget too.
  if (!canvas.budget.Spend(kTriangleWork + int64_t{end - first} * kRowWork)) return;
  for (int row = first; row < end; ++row) {
    // The long edge bounds each row on one side, and one of the two short edges on the other.
    // Which is left does not matter, as DrawSpan swaps them.
    const float y = row + 0.5f;
    DrawSpan(canvas, row, CrossEdge(*top, *bottom, y),
             y < middle->position.y ? CrossEdge(*top, *middle, y) : CrossEdge(*middle, *bottom, y));
  }
}

}  // namespace

// Each cell between the rows is cut along the diagonal from upper[i] to lower[i - 1]. `lower` must
// be at least as long as `upper`; fewer than two vertices draw nothing.
void DrawTriangleStrip(const ShadingCanvas& canvas, std::span<const MeshVertex> upper,
                       std::span<const MeshVertex> lower) {
  for (size_t i = 1; i < upper.size(); ++i) {
    DrawGouraudTriangle(canvas, upper[i], lower[i - 1], upper[i - 1]);
    DrawGouraudTriangle(canvas, upper[i], lower[i - 1], lower[i]);
  }
}

void DrawFreeFormMesh(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading) {
  // A vertex starts a new triangle, or makes one with an edge of the last.
  constexpr int kNewTriangle = 0;
  constexpr int kOnSecondEdge = 1;

  CJXQPDF_MeshStream mesh;
  if (!mesh.Load(shading)) return;
  std::array<MeshVertex, 3> corners;
  while (canvas.budget.Spend()) {
    const std::optional<MeshVertex> vertex = mesh.ReadVertex(canvas.matrix);
    if (!vertex) return;
    if (vertex->flag == kNewTriangle) {
      // The flags of these two are not looked at. If the data ends here, the incomplete triangle
      // is dropped.
      const std::optional<MeshVertex> second = mesh.ReadVertex(canvas.matrix);
      const std::optional<MeshVertex> third = mesh.ReadVertex(canvas.matrix);
      if (!second || !third) return;
      corners = {*vertex, *second, *third};
    } else {
      // After a triangle A, B, C, flag 1 gives B, C and the new vertex; another flag but 0 gives
      // A, C and the new one. The right side is built in full before corners is overwritten.
      corners = {corners[vertex->flag == kOnSecondEdge ? 1 : 0], corners[2], *vertex};
    }
    DrawGouraudTriangle(canvas, corners[0], corners[1], corners[2]);
  }
}

void DrawLatticeMesh(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading,
                     int vertices_per_row) {
  CJXQPDF_MeshStream mesh;
  // The row length is checked before it sizes the vectors; a row of one vertex has no cells.
  if (vertices_per_row < 2 || vertices_per_row > base::limits::kMaxLatticeRow || !mesh.Load(shading)) return;
  std::vector<MeshVertex> upper(vertices_per_row);
  std::vector<MeshVertex> lower(vertices_per_row);
  if (!mesh.ReadVertexRow(upper, canvas.matrix)) return;
  while (canvas.budget.Spend() && mesh.ReadVertexRow(lower, canvas.matrix)) {
    DrawTriangleStrip(canvas, upper, lower);
    // The row just read becomes the upper edge of the next strip, and the old upper row is the
    // buffer for the next read.
    upper.swap(lower);
  }
}

}  // namespace pdf
