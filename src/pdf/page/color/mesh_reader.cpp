/*
 * Unpacks the bit-packed vertices and patches of a mesh shading and measures the box around their
 * points. Load checks the bit widths and "Decode" before any reading, because all later arithmetic
 * rests on them. Each record is then taken in stream order: flag, points, colours, and a step to
 * the next byte boundary. Has is asked before a record is read, so a truncated one at the end of
 * the data is left out as a whole.
 */
#include "pdf/page/color/mesh_reader.h"

#include <algorithm>

#include "base/sample_bits.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/color/pattern.h"

namespace {

constexpr int kCoordinateWidths[] = {1, 2, 4, 8, 12, 16, 24, 32};
// No component is wider than 16 bits, whereas coordinates may take 32.
constexpr int kComponentWidths[] = {1, 2, 4, 8, 12, 16};
constexpr int kFlagWidths[] = {2, 4, 8};

constexpr pdf::PatchSize kCoonsPatch{.points = 12, .colors = 4};
constexpr pdf::PatchSize kTensorPatch{.points = 16, .colors = 4};
constexpr pdf::PatchSize kSharedEdge{.points = 4, .colors = 2};

bool IsOneOf(int width, std::span<const int> widths) { return std::ranges::count(widths, width) > 0; }

// Maps raw 0 to the lower end of the range and the largest sample to the upper end. The product is
// formed in double because a float cannot hold every 32-bit sample exactly. With 2 bits and the
// range 0 to 1, raw 1 gives 1/3.
float Decode(uint32_t raw, int bits, pdf::Interval range) {
  return static_cast<float>(range.min + raw * double{range.Width()} / pdf::MaxSample(bits));
}

// Reads up to the points of the next vertex or patch, and tells how many points and colours it has.
std::optional<pdf::PatchSize> StartRecord(CJXQPDF_MeshStream& mesh, ShadingType type) {
  if (type == ShadingType::CoonsPatchMesh || type == ShadingType::TensorPatchMesh) {
    // ReadPatchFlag has already made sure of the whole patch, so the size can be returned without
    // another check.
    const std::optional<int> flag = mesh.ReadPatchFlag();
    if (!flag) return std::nullopt;
    return mesh.SizeOfPatch(*flag);
  }
  // Of the two vertex meshes only the free-form one stores flags; a lattice record starts with its
  // point.
  const bool has_flag = type == ShadingType::FreeFormMesh;
  if (!mesh.Has(has_flag, 1, 1)) return std::nullopt;
  if (has_flag) mesh.ReadFlag();
  return pdf::PatchSize{.points = 1, .colors = 1};
}

}  // namespace

bool CJXQPDF_MeshStream::Load(const CJXQPDF_ShadingPattern& shading) {
  const CJXQPDF_Stream* stream = pdf::As<CJXQPDF_Stream>(shading.shading_object());
  // The order matters: an unloaded shading has type None and fails IsMesh before its null colour
  // space is touched. The component limit keeps the later writes within component_ranges_.
  if (!stream || !shading.IsMesh() || shading.color_space()->component_count() > kMaxComponents) return false;
  shading_ = &shading;

  const CJXQPDF_Dictionary& dictionary = *stream->GetDict();
  coordinate_bits_ = dictionary.GetIntegerFor("BitsPerCoordinate");
  component_bits_ = dictionary.GetIntegerFor("BitsPerComponent");
  if (!IsOneOf(coordinate_bits_, kCoordinateWidths) || !IsOneOf(component_bits_, kComponentWidths))
    return false;
  if (shading.shading_type() != ShadingType::LatticeMesh) {
    flag_bits_ = dictionary.GetIntegerFor("BitsPerFlag");
    if (!IsOneOf(flag_bits_, kFlagWidths)) return false;
  }

  // With functions, each colour is stored as a single parameter that ColorAt turns into
  // components; without them, the colour space's components are stored directly.
  component_count_ = shading.functions().empty() ? shading.color_space()->component_count() : 1;
  const CJXQPDF_Array* decode = dictionary.GetArrayFor("Decode");
  // Two numbers each are needed for x, y and every component: 6 for a grey mesh, 10 for an RGB
  // mesh without functions.
  if (!decode || std::ssize(*decode) != 4 + 2 * component_count_) return false;
  x_range_ = pdf::IntervalAt(*decode, 0);
  y_range_ = pdf::IntervalAt(*decode, 1);
  for (int i = 0; i < component_count_; ++i) component_ranges_[i] = pdf::IntervalAt(*decode, 2 + i);

  data_ = CJXQPDF_StreamReader(stream).DetachData();
  bits_.Init(data_);
  return true;
}

// Counts the bits of a record without its padding. A point has two coordinates, so one flag, one
// point and one grey value at 8 bits each need 32 bits.
bool CJXQPDF_MeshStream::Has(size_t flags, size_t points, size_t colors) const {
  return flags * flag_bits_ + points * 2 * coordinate_bits_ + colors * component_count_ * component_bits_ <=
         bits_.BitsLeft();
}

// Only the low two bits count, so a flag byte of 4 reads as 0.
int CJXQPDF_MeshStream::ReadFlag() { return static_cast<int>(bits_.GetBits(flag_bits_) & 3); }

float CJXQPDF_MeshStream::ReadCoordinate(pdf::Interval range) {
  return Decode(bits_.GetBits(coordinate_bits_), coordinate_bits_, range);
}

// The braces guarantee that x is read before y; function arguments would have no fixed order.
CJXQ_PointF CJXQPDF_MeshStream::ReadCoords() { return {ReadCoordinate(x_range_), ReadCoordinate(y_range_)}; }

pdf::Rgb CJXQPDF_MeshStream::ReadColor() {
  std::array<float, kMaxComponents> components{};
  for (int i = 0; i < component_count_; ++i) {
    components[i] = Decode(bits_.GetBits(component_bits_), component_bits_, component_ranges_[i]);
  }
  if (!shading_->functions().empty()) return shading_->ColorAt(std::span(components).first(1));
  return shading_->color_space()->ComponentsToRGB(components).value_or(pdf::Rgb{});
}

void CJXQPDF_MeshStream::SkipColors(int count) {
  // Widening the first factor makes the whole product 64 bits wide.
  bits_.SkipBits(static_cast<uint64_t>(count) * component_count_ * component_bits_);
}

void CJXQPDF_MeshStream::AlignToByte() { bits_.ByteAlign(); }

std::optional<pdf::MeshVertex> CJXQPDF_MeshStream::ReadVertex(const CJXQ_Matrix& matrix) {
  if (!Has(1, 1, 1)) return std::nullopt;
  const int flag = ReadFlag();
  // Again the braces fix the order, so the coordinates leave the stream before the colour.
  const pdf::MeshVertex vertex{matrix.Transform(ReadCoords()), ReadColor(), flag};
  AlignToByte();
  return vertex;
}

// The flags of a lattice are 0 bits wide.
bool CJXQPDF_MeshStream::ReadVertexRow(std::span<pdf::MeshVertex> row, const CJXQ_Matrix& matrix) {
  for (pdf::MeshVertex& place : row) {
    const std::optional<pdf::MeshVertex> vertex = ReadVertex(matrix);
    if (!vertex) return false;
    place = *vertex;
  }
  return true;
}

pdf::PatchSize CJXQPDF_MeshStream::SizeOfPatch(int flag) const {
  const pdf::PatchSize whole =
      shading_->shading_type() == ShadingType::TensorPatchMesh ? kTensorPatch : kCoonsPatch;
  if (flag == 0) return whole;
  // A joined Coons patch stores 8 points and 2 colours, a joined tensor patch 12 points and 2
  // colours.
  return {whole.points - kSharedEdge.points, whole.colors - kSharedEdge.colors};
}

// The size depends on the flag, so the flag is checked and read first. It stays consumed even when
// the rest of the patch turns out to be missing.
std::optional<int> CJXQPDF_MeshStream::ReadPatchFlag() {
  if (!Has(1, 0, 0)) return std::nullopt;
  const int flag = ReadFlag();
  const pdf::PatchSize size = SizeOfPatch(flag);
  if (!Has(0, size.points, size.colors)) return std::nullopt;
  return flag;
}

CJXQ_FloatRect GetMeshShadingBBox(const CJXQPDF_ShadingPattern& shading, const CJXQ_Matrix& matrix) {
  CJXQPDF_MeshStream mesh;
  if (!mesh.Load(shading)) return {};

  std::optional<CJXQ_FloatRect> box;
  while (const std::optional<pdf::PatchSize> record = StartRecord(mesh, shading.shading_type())) {
    for (int i = 0; i < record->points; ++i) {
      const CJXQ_PointF point = mesh.ReadCoords();
      // The box starts at the first point, not at the origin, which would otherwise be included in
      // every result.
      if (!box) box = CJXQ_FloatRect{point.x, point.x, point.y, point.y};
      box->UpdateRect(point.x, point.y);
    }
    // Colours do not affect the box, but their bits must be passed over to reach the next record.
    mesh.SkipColors(record->colors);
    mesh.AlignToByte();
  }
  return box ? matrix.TransformRect(*box) : CJXQ_FloatRect{};
}
