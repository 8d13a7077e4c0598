#pragma once

#include <array>
#include <optional>
#include <span>

#include "base/bit_stream.h"
#include "base/bytes.h"
#include "base/geometry.h"
#include "pdf/core/functions/function.h"
#include "pdf/page/color/fwd.h"

namespace pdf {

struct MeshVertex {
  CJXQ_PointF position;
  Rgb color;
  int flag = 0;
};

// What follows the flag of a patch. A flag other than 0 takes an edge from the patch before: four points
// and two colours fewer.
struct PatchSize {
  int points = 0;
  int colors = 0;
};

}  // namespace pdf

// Reads the packed vertices and patches of a mesh shading (types 4 to 7), front to back.
class CJXQPDF_MeshStream {
 public:
  CJXQPDF_MeshStream() = default;
  CJXQPDF_MeshStream(const CJXQPDF_MeshStream&) = delete;
  CJXQPDF_MeshStream& operator=(const CJXQPDF_MeshStream&) = delete;

  // The shading is loaded and outlives the reader. False unless it is a mesh with valid bit widths and
  // a complete "Decode".
  bool Load(const CJXQPDF_ShadingPattern& shading);

  // Triangles. Nothing, or false, when the data holds no further whole vertex or row.
  std::optional<pdf::MeshVertex> ReadVertex(const CJXQ_Matrix& matrix);
  bool ReadVertexRow(std::span<pdf::MeshVertex> row, const CJXQ_Matrix& matrix);

  // Patches: the flag, or nothing unless the whole patch that it announces is there. Then read the points
  // and colours of SizeOfPatch(flag), and call AlignToByte.
  std::optional<int> ReadPatchFlag();
  pdf::PatchSize SizeOfPatch(int flag) const;

  int ReadFlag();  // 0 to 3
  CJXQ_PointF ReadCoords();
  pdf::Rgb ReadColor();
  void SkipColors(int count);
  void AlignToByte();
  // Returns whether that many flags, points and colours are left.
  bool Has(size_t flags, size_t points, size_t colors) const;

  // The ranges of x and y in "Decode".
  pdf::Interval x_range() const { return x_range_; }
  pdf::Interval y_range() const { return y_range_; }

 private:
  static constexpr int kMaxComponents = 8;

  float ReadCoordinate(pdf::Interval range);

  const CJXQPDF_ShadingPattern* shading_ = nullptr;
  int coordinate_bits_ = 0;
  int component_bits_ = 0;
  int flag_bits_ = 0;
  int component_count_ = 0;
  pdf::Interval x_range_;
  pdf::Interval y_range_;
  std::array<pdf::Interval, kMaxComponents> component_ranges_;
  base::Bytes data_;
  CJXQ_BitStream bits_;
};

// The box around all points of a loaded mesh shading, under `matrix`; the zero rectangle without any.
CJXQ_FloatRect GetMeshShadingBBox(const CJXQPDF_ShadingPattern& shading, const CJXQ_Matrix& matrix);
