// A patch is a bicubic surface over 4 by 4 control points, with a colour in each corner. It is drawn as
// a grid of triangles so small that neither the curves nor the blend of colours show corners.

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "pdf/page/color/pattern.h"
#include "pdf/render/shading/mesh_shadings.h"

namespace pdf {
namespace {

constexpr float kCellSize = 4;  // pixels
constexpr int kMaxCells = 64;   // along one side
constexpr int kPatchWork = 256;

constexpr size_t kBorderPoints = 12;

// As a file has it: the border clockwise, then the inner points; a colour for every third border point.
struct Patch {
  std::array<CJXQ_PointF, 16> points;
  std::array<Rgb, 4> colors;
};

using Curve = std::array<CJXQ_PointF, 4>;
using Net = std::array<Curve, 4>;  // [u][v]

CJXQ_PointF PointAt(const Curve& curve, float t) {
  const float s = 1 - t;
  return curve[0] * (s * s * s) + curve[1] * (3 * s * s * t) + curve[2] * (3 * s * t * t) +
         curve[3] * (t * t * t);
}

// The inner point next to the corner (u, v) that makes a tensor patch of a Coons patch.
CJXQ_PointF CoonsInnerPoint(const Net& net, int u, int v) {
  const int far_u = 3 - u;
  const int far_v = 3 - v;
  const int near_u = u == 0 ? 1 : 2;
  const int near_v = v == 0 ? 1 : 2;
  return (net[u][v] * -4 + (net[u][near_v] + net[near_u][v]) * 6 - (net[u][far_v] + net[far_u][v]) * 2 +
          (net[far_u][near_v] + net[near_u][far_v]) * 3 - net[far_u][far_v]) *
         (1.0f / 9);
}

Net MakeNet(const Patch& patch, bool has_inner_points) {
  const auto& p = patch.points;
  Net net = {{{p[0], p[1], p[2], p[3]},
              {p[11], p[12], p[13], p[4]},
              {p[10], p[15], p[14], p[5]},
              {p[9], p[8], p[7], p[6]}}};
  if (!has_inner_points) {
    net[1][1] = CoonsInnerPoint(net, 0, 0);
    net[1][2] = CoonsInnerPoint(net, 0, 3);
    net[2][1] = CoonsInnerPoint(net, 3, 0);
    net[2][2] = CoonsInnerPoint(net, 3, 3);
  }
  return net;
}

bool Touches(const Net& net, const CJXQ_DIBitmap& bitmap) {
  CJXQ_FloatRect box = BoundingRectOfPoints(net[0]);
  for (const Curve& curve : net) box.Union(BoundingRectOfPoints(curve));
  return box.right > 0 && box.left < bitmap.width() && box.top > 0 && box.bottom < bitmap.height();
}

Net Transposed(const Net& net) {
  Net turned;
  for (size_t u = 0; u < net.size(); ++u) {
    for (size_t v = 0; v < net.size(); ++v) turned[v][u] = net[u][v];
  }
  return turned;
}

int CellsAlong(const Net& curves) {
  float longest = 0;
  for (const Curve& curve : curves) {
    float length = 0;
    for (size_t i = 1; i < curve.size(); ++i) {
      length += std::max(std::abs(curve[i].x - curve[i - 1].x), std::abs(curve[i].y - curve[i - 1].y));
    }
    longest = std::max(longest, length);
  }
  return std::clamp(base::CeilToInt(longest / kCellSize), 1, kMaxCells);
}

// Where a patch folds over itself, the greater v is on top, and then the greater u.
void DrawCoonsPatch(const ShadingCanvas& canvas, const Net& net, const std::array<Rgb, 4>& colors) {
  const int v_cells = CellsAlong(net);
  const int u_cells = CellsAlong(Transposed(net));
  std::vector<MeshVertex> previous(u_cells + 1);
  std::vector<MeshVertex> row(u_cells + 1);
  for (int j = 0; j <= v_cells; ++j) {
    const float v = static_cast<float>(j) / v_cells;
    const Curve across = {PointAt(net[0], v), PointAt(net[1], v), PointAt(net[2], v), PointAt(net[3], v)};
    const Rgb first = Mix(colors[0], colors[1], v);
    const Rgb last = Mix(colors[3], colors[2], v);
    for (int i = 0; i <= u_cells; ++i) {
      const float u = static_cast<float>(i) / u_cells;
      row[i] = {PointAt(across, u), Mix(first, last, u)};
    }
    if (j > 0) DrawTriangleStrip(canvas, previous, row);
    previous.swap(row);
  }
}

// A flag other than 0 names the edge of the previous patch that the new one starts with.
Patch ReadPatch(CJXQPDF_MeshStream& mesh, int flag, const Patch& previous, const CJXQ_Matrix& matrix) {
  Patch patch;
  size_t points = 0;
  size_t colors = 0;
  if (flag != 0) {
    for (; points < 4; ++points) patch.points[points] = previous.points[(3 * flag + points) % kBorderPoints];
    for (; colors < 2; ++colors) patch.colors[colors] = previous.colors[(flag + colors) % 4];
  }
  const PatchSize size = mesh.SizeOfPatch(flag);
  for (int i = 0; i < size.points; ++i) patch.points[points++] = matrix.Transform(mesh.ReadCoords());
  for (int i = 0; i < size.colors; ++i) patch.colors[colors++] = mesh.ReadColor();
  mesh.AlignToByte();
  return patch;
}

}  // namespace

void DrawPatchMesh(const ShadingCanvas& canvas, const CJXQPDF_ShadingPattern& shading) {
  CJXQPDF_MeshStream mesh;
  if (!mesh.Load(shading)) return;
  Patch patch;
  while (canvas.budget.Spend(kPatchWork)) {
    const std::optional<int> flag = mesh.ReadPatchFlag();
    if (!flag) return;
    patch = ReadPatch(mesh, *flag, patch, canvas.matrix);
    const Net net = MakeNet(patch, shading.shading_type() == ShadingType::TensorPatchMesh);
    if (Touches(net, canvas.bitmap)) DrawCoonsPatch(canvas, net, patch.colors);
  }
}

}  // namespace pdf
