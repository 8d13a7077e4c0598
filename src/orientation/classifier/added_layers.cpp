// RePermute, GemmV2 and LayerNormV2. A description may name them; the orientation model does not,
// so they are written to be plain rather than quick.

#include <array>
#include <cmath>
#include <cstdio>

#include "orientation/classifier/layer.h"

namespace orientation {

namespace {

// ---- RePermute ----

enum BlobAxis { kX, kY, kChannel };

// For each order: the input's axes that become the output's width, height and channels.
constexpr std::array<BlobAxis, 3> kOrders[] = {{kX, kY, kChannel}, {kY, kX, kChannel}, {kX, kChannel, kY},
                                               {kChannel, kX, kY}, {kY, kChannel, kX}, {kChannel, kY, kX}};

// Walks over the input and writes each value to its new place. With order 3, an input 4 wide, 5
// high and 3 channels deep becomes 3 wide, 4 high and 5 deep. Fails for a matrix with an order
// that would move the channels, and when the output cannot be shaped.
bool RePermute(int order, const Blob& input, Blob& output) {
  const Shape& shape = input.shape();
  if (order == 0) return output.CopyFrom(input);
  if (shape.dimensions == 2 && order > 1) return false;

  // Order 4 would make one row into a blob one value wide; it gives a matrix instead.
  const bool drops_axis = order == 4 && shape.height == 1;
  // The axes of order 3 put the single row last, where it can be dropped: an input 4 wide, 1 high
  // and 3 deep gives a matrix 3 wide and 4 high.
  const std::array<BlobAxis, 3>& axes = kOrders[drops_axis ? 3 : order];
  const int sizes[] = {shape.width, shape.height, shape.channels};
  const int dimensions = drops_axis || shape.dimensions == 2 ? 2 : 3;
  if (!output.Reshape({sizes[axes[0]], sizes[axes[1]], sizes[axes[2]], dimensions})) return false;

  // The position in the input, indexed by BlobAxis. At takes channel, row and column, so the
  // output's axes are used from last to first.
  int at[3];
  for (at[kY] = 0; at[kY] < shape.height; ++at[kY]) {
    for (at[kX] = 0; at[kX] < shape.width; ++at[kX]) {
      for (at[kChannel] = 0; at[kChannel] < shape.channels; ++at[kChannel]) {
        output.At(at[axes[2]], at[axes[1]], at[axes[0]]) = input.At(at[kChannel], at[kY], at[kX]);
      }
    }
  }
  return true;
}

// ---- GemmV2 ----

// A blob as a matrix; one of three dimensions has a row in each channel.
template <class BlobType>
struct MatrixView {
  // Only a reference; the blob must outlive the view.
  BlobType& blob;
  bool transposed;

  bool RowsAreChannels() const { return blob.shape().dimensions == 3; }
  int Rows() const { return Size(!transposed); }
  int Columns() const { return Size(transposed); }
  int Size(bool of_stored_rows) const {
    if (!of_stored_rows) return blob.shape().width;
    return RowsAreChannels() ? blob.shape().channels : blob.shape().height;
  }
  // The return type keeps the reference that At gives, so a view of a mutable blob can be assigned
  // to. With three dimensions only the first line of each channel is used.
  decltype(auto) operator()(int row, int column) const {
    if (transposed) std::swap(row, column);
    return RowsAreChannels() ? blob.At(row, 0, column) : blob.At(0, row, column);
  }
};

// alpha * (A * B + beta * C), where C is one row. Each of the three is stored or an input.
class GemmV2 final : public Layer {
 public:
  bool Load(const LayerDescription& layer, WeightReader& weights);
  bool Forward(LayerInputs inputs, Blob& output) const override;

 private:
  float alpha_ = 1, beta_ = 1;
  bool transpose_a_ = false, transpose_b_ = false, transpose_output_ = false, output_as_3d_ = false;
  // Set only for operands that are stored; Forward takes the others from its inputs.
  std::optional<Blob> a_, b_, c_;
};

bool Refuse(const char* message) {
  std::fprintf(stderr, "%s\n", message);
  return false;
}

// Width and height are those of the matrix as it is used in the product. A transposed one is
// stored the other way round: 3 wide and 2 high in use means 2 wide and 3 high in the blob, which
// MatrixView turns back. The product is formed in 64 bits so that large sizes do not overflow.
bool ReadMatrix(WeightReader& weights, int width, int height, bool transposed, std::optional<Blob>& matrix) {
  const std::optional<std::vector<float>> values = weights.ReadTagged(int64_t{width} * height);
  if (transposed) std::swap(width, height);
  if (!values || !matrix.emplace().Reshape(Shape::Matrix(width, height))) return false;
  std::ranges::copy(*values, matrix->Values().begin());
  return true;
}

bool GemmV2::Load(const LayerDescription& layer, WeightReader& weights) {
  alpha_ = layer.Float(0, 1);
  beta_ = layer.Float(1, 1);
  transpose_a_ = layer.Int(2);
  transpose_b_ = layer.Int(3);
  const bool stores_a = layer.Int(4), stores_b = layer.Int(5), stores_c = layer.Int(6);
  const int m = layer.Int(7), n = layer.Int(8), k = layer.Int(9), c_type = layer.Int(10);
  output_as_3d_ = layer.Int(11);
  transpose_output_ = layer.Int(14);

  if (stores_a && (m == 0 || k == 0))
    return Refuse("constantM and constantK must be non-zero when constantA enabled");
  if (stores_b && (n == 0 || k == 0))
    return Refuse("constantN and constantK must be non-zero when constantB enabled");
  if (stores_c && (c_type < -1 || c_type > 4)) {
    return Refuse("constant_broadcast_type_C must be -1 or 0~4 when constantC enabled");
  }

  // The weights are read one after another, so A, B and C must be loaded in this order.
  if (stores_a && !ReadMatrix(weights, k, m, transpose_a_, a_)) return false;
  if (stores_b && !ReadMatrix(weights, n, k, transpose_b_, b_)) return false;
  // With type -1 there is no C at all: nothing is read, c_ stays empty and Forward adds no offset.
  if (stores_c && c_type >= 0) {
    // Width and height for each type from 0 to 4.
    const std::pair<int, int> sizes[] = {{1, 1}, {m, 1}, {1, m}, {n, m}, {n, 1}};
    if (!ReadMatrix(weights, sizes[c_type].first, sizes[c_type].second, false, c_)) return false;
  }
  // Each factor that is not stored must be an input, and C may be one more. With A stored, one
  // input is B and two are B and C; any other number is refused.
  const size_t factors_given = !stores_a + !stores_b;
  return layer.inputs.size() == factors_given || (!stores_c && layer.inputs.size() == factors_given + 1);
}

bool GemmV2::Forward(LayerInputs inputs, Blob& output) const {
  auto next_input = inputs.begin();
  // Gives the stored blob, or else the next input, or null when none is left. Each call may use up
  // an input, so the operands must be asked for in the order A, B, C. Only C may be null, as Load
  // has matched the number of inputs.
  const auto operand = [&](const std::optional<Blob>& stored) {
    return stored ? &*stored : next_input != inputs.end() ? *next_input++ : nullptr;
  };
  const MatrixView<const Blob> a{*operand(a_), transpose_a_};
  const MatrixView<const Blob> b{*operand(b_), transpose_b_};
  const Blob* const c = operand(c_);
  const int m = a.Rows(), n = b.Columns();
  // C needs a value for each of the n columns, and the inner sizes of A and B must agree.
  if (a.Columns() != b.Rows() || (c && std::ssize(c->Values()) < n)) return false;

  const int width = transpose_output_ ? m : n, rows = transpose_output_ ? n : m;
  // In three dimensions each row becomes a channel of height 1, the layout that MatrixView reads.
  if (!output.Reshape(output_as_3d_ ? Shape{width, 1, rows} : Shape::Matrix(width, rows))) return false;
  // The view does the transposing, so the loops can write to (i, j) in either case.
  const MatrixView<Blob> result{output, transpose_output_};
  for (int j = 0; j < n; ++j) {
    // The same for every row of the column, so it is worked out once. Alpha is applied to the
    // whole sum afterwards and scales this part too.
    const float offset = c ? beta_ * c->InReadingOrder(j) : 0;
    for (int i = 0; i < m; ++i) {
      float sum = offset;
      for (int k = 0; k < a.Columns(); ++k) sum += a(i, k) * b(k, j);
      result(i, j) = alpha_ * sum;
    }
  }
  return true;
}

// ---- LayerNormV2 ----

// Brings each row, or each whole channel, to mean 0 and variance 1, then scales and shifts it.
struct LayerNormV2 {
  int norm_size;
  float epsilon;
  std::vector<float> scale, shift;  // empty, or norm_size long

  bool operator()(LayerInputs inputs, Blob& output) const {
    const Shape& shape = inputs[0]->shape();
    // Three dimensions are handled by rows only if the width is norm_size. With 3 channels 4 wide
    // and 5 high, a norm_size of 4 makes 15 groups of 4; otherwise there are 3 groups of 20.
    const bool by_rows = shape.dimensions < 3 || shape.width == norm_size;
    const size_t size = by_rows ? shape.width : shape.Pixels();
    // Scale and shift were read with the same length, so checking one covers both. The input is
    // copied first and then changed in place.
    if ((!scale.empty() && scale.size() != size) || !output.CopyFrom(*inputs[0])) return false;
    for (size_t start = 0; start < shape.Count(); start += size) Normalise(output, start, size);
    return true;
  }

  void Normalise(Blob& blob, size_t start, size_t size) const {
    const auto value = [&](size_t i) -> float& { return blob.InReadingOrder(start + i); };
    float mean = 0, variance = 0;
    for (size_t i = 0; i < size; ++i) mean += value(i);
    mean /= static_cast<float>(size);
    for (size_t i = 0; i < size; ++i) variance += (value(i) - mean) * (value(i) - mean);
    // The epsilon keeps the factor finite when all values are equal. For the values 1 and 3 the
    // mean is 2 and the variance (1 + 1) / 2 = 1, so they become nearly -1 and 1.
    const float factor = 1 / std::sqrt(variance / static_cast<float>(size) + epsilon);
    for (size_t i = 0; i < size; ++i) {
      value(i) = (value(i) - mean) * factor;
      if (!scale.empty()) value(i) = value(i) * scale[i] + shift[i];
    }
  }
};

}  // namespace

std::unique_ptr<Layer> LoadRePermute(const LayerDescription& layer) {
  const int order = layer.Int(0);
  // The order is an index into kOrders, so anything outside the table is refused here and
  // RePermute need not check it.
  if (order < 0 || order >= std::ssize(kOrders)) return nullptr;
  return MakeLayer(
      [order](LayerInputs inputs, Blob& output) { return RePermute(order, *inputs[0], output); });
}

std::unique_ptr<Layer> LoadGemmV2(const LayerDescription& layer, WeightReader& weights) {
  auto gemm = std::make_unique<GemmV2>();
  // If loading fails, the partly filled layer is dropped and the caller gets null.
  return gemm->Load(layer, weights) ? std::move(gemm) : nullptr;
}

std::unique_ptr<Layer> LoadLayerNormV2(const LayerDescription& layer, WeightReader& weights) {
  LayerNormV2 norm{.norm_size = layer.Int(0), .epsilon = layer.Float(1, 0.001f), .scale = {}, .shift = {}};
  if (const bool use_affine = layer.Int(2, 1); use_affine) {
    // The scale comes before the shift in the weights. Without them both vectors stay empty, and
    // Normalise leaves out that step.
    auto scale = weights.ReadFloats(norm.norm_size);
    auto shift = weights.ReadFloats(norm.norm_size);
    if (!scale || !shift) return nullptr;
    norm.scale = std::move(*scale);
    norm.shift = std::move(*shift);
  }
  return MakeLayer(std::move(norm));
}

}  // namespace orientation
