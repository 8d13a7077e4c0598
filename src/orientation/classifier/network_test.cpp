/*
 * Checks the convolution code against a plain sum, single layers against small results worked out
 * by hand, and the whole network for reuse of its memory and for damaged files. Blobs are filled
 * and read channel after channel through MakeBlob and ValuesOf, so the expected numbers do not
 * depend on how values are stored. Forward loads one layer from settings and weights given in the
 * test and runs it. The network tests load the stored model and run it on small made-up inputs.
 */
#include "orientation/classifier/network.h"

#include <gmock/gmock.h>

#include <bit>
#include <cmath>

#include "orientation/classifier/convolution.h"
#include "orientation/classifier/stored_model.h"

namespace orientation {
namespace {

using testing::FloatNear;
using testing::Pointwise;
using Settings = decltype(LayerDescription::settings);
using Values = std::vector<float>;

// Values are given, and answered by ValuesOf, channel after channel.
Blob MakeBlob(const Shape& shape, const Values& values) {
  Blob blob;
  EXPECT_TRUE(blob.Reshape(shape));
  // The values repeat until the blob is full, so {1} fills any shape with ones. The list must not
  // be empty.
  for (size_t i = 0; i < shape.Count(); ++i) blob.InReadingOrder(i) = values[i % values.size()];
  return blob;
}

Values ValuesOf(const Blob& blob) {
  Values values;
  for (size_t i = 0; i < blob.shape().Count(); ++i) values.push_back(blob.InReadingOrder(i));
  return values;
}

// A leading 0 in `weights` is the tag of single precision.
std::optional<Blob> Forward(LayerType type, Settings settings, const std::vector<const Blob*>& inputs,
                            const Values& weights = {}) {
  WeightReader reader({reinterpret_cast<const uint8_t*>(weights.data()), weights.size() * sizeof(float)});
  // The blob numbers are placeholders; what LoadLayer checks is how many there are.
  const auto layer = LoadLayer({type, std::vector<int>(inputs.size()), {1}, std::move(settings)}, reader);
  Blob output;
  // A layer refused at loading and one that fails when run both give nothing, so the tests that
  // expect failure do not tell the two apart.
  if (!layer || !layer->Forward(inputs, output)) return std::nullopt;
  return output;
}

void ExpectBlob(const std::optional<Blob>& blob, const Shape& shape, const Values& values) {
  ASSERT_TRUE(blob);
  EXPECT_EQ(blob->shape(), shape);
  EXPECT_THAT(ValuesOf(*blob), Pointwise(FloatNear(1e-3f), values));
}

// Computes one output value straight from the definition, as a yardstick for the vector code. Taps
// are numbered row by row: with kernel 3, tap 5 is row 1, column 2.
float SumOverKernel(const Convolution& convolution, const Blob& input, int channel, int y, int x) {
  float sum = convolution.bias[channel];
  for (int tap = 0; tap < convolution.kernel * convolution.kernel; ++tap) {
    const int row = y * convolution.stride - convolution.padding + tap / convolution.kernel;
    const int column = x * convolution.stride - convolution.padding + tap % convolution.kernel;
    // Places outside the picture count as zeros, so their taps add nothing.
    if (row < 0 || row >= input.shape().height || column < 0 || column >= input.shape().width) continue;
    // Depthwise weights are one wide, so the loop runs once and the input channel is the output's
    // own.
    for (int i = 0; i < convolution.weights.shape().width; ++i) {
      sum += convolution.weights.At(channel, tap, i) *
             input.At(convolution.depthwise ? channel : i, row, column);
    }
  }
  return sum;
}

TEST(Convolution, EveryVectorUnitAndTileGivesThePlainSum) {
  struct Case {
    int kernel, stride, padding, inputs, outputs, width;
    bool depthwise;
  };
  // The sizes include leftovers such as width 41 or 3 outputs, and in the last case a picture 2
  // wide under a kernel of 5, where every position has taps outside.
  const Case cases[] = {{3, 2, 1, 3, 8, 41, false},  {1, 1, 0, 5, 32, 7, false}, {5, 1, 2, 32, 32, 13, true},
                        {3, 2, 1, 16, 16, 30, true}, {3, 1, 0, 2, 3, 15, false}, {5, 1, 2, 12, 12, 2, true}};
  // Seven weights and eleven input values repeat with lengths that share no factor, so a mixed-up
  // index is unlikely to meet the same value again.
  const Values noise = {0.3f, -1, 0.7f, 2, -0.4f, 0.1f, 1.3f};
  for (const Case& c : cases) {
    const Convolution convolution{
        c.kernel,
        c.stride,
        c.padding,
        c.depthwise,
        c.inputs,
        MakeBlob({c.depthwise ? 1 : c.inputs, c.kernel * c.kernel, c.outputs}, noise),
        ValuesOf(MakeBlob(Shape::Row(c.outputs), noise)),
        false,
        {}};
    const Blob input = MakeBlob({c.width, 5, c.inputs}, {1, 0.5f, -2, 3, 0.25f, -1, 0, 4, -3, 2, 1.5f});
    const Shape shape{convolution.OutputSize(c.width), convolution.OutputSize(5), c.outputs};
    Values expected;
    for (size_t i = 0; i < shape.Count(); ++i) {
      // Splits the index into channel, row and column. For a shape 3 wide and 2 high, i = 10 is
      // channel 10 / 6 = 1, row 10 / 3 % 2 = 1 and column 10 % 3 = 1.
      expected.push_back(SumOverKernel(convolution, input, i / shape.Pixels(), i / shape.width % shape.height,
                                       i % shape.width));
    }
    for (const VectorUnit unit : {VectorUnit::Plain, VectorUnit::Avx2, VectorUnit::Avx512}) {
      // The units are declared in rising order, so this skips those above what BestVectorUnit
      // reports.
      if (unit > BestVectorUnit()) continue;
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", unit " << static_cast<int>(unit));
      // Starting from NaN exposes any output value that Convolve leaves unwritten, since NaN is
      // near nothing.
      Blob output = MakeBlob(shape, {NAN});
      Convolve(convolution, input.shape(), input.Values().data(), output.Values().data(), unit);
      ExpectBlob(std::move(output), shape, expected);
    }
  }
}

TEST(AddedLayers, RePermuteExchangesAxes) {
  // Each value tells its place: 6 * channel + 3 * row + column.
  const Blob box = MakeBlob({3, 2, 2}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11});
  const auto permuted = [](const Blob& blob, int order) {
    return Forward(LayerType::RePermute, {{0, {order}}}, {&blob});
  };
  ExpectBlob(permuted(box, 1), {2, 3, 2}, {0, 3, 1, 4, 2, 5, 6, 9, 7, 10, 8, 11});
  ExpectBlob(permuted(box, 2), {3, 2, 2}, {0, 1, 2, 6, 7, 8, 3, 4, 5, 9, 10, 11});
  ExpectBlob(permuted(box, 3), {2, 3, 2}, {0, 6, 1, 7, 2, 8, 3, 9, 4, 10, 5, 11});
  // The old column becomes the channel, the old channel the row and the old row the column. In
  // channel 1, row 1, column 0 stands 6 * 1 + 3 * 0 + 1 = 7.
  ExpectBlob(permuted(box, 4), {2, 2, 3}, {0, 3, 6, 9, 1, 4, 7, 10, 2, 5, 8, 11});
  ExpectBlob(permuted(box, 5), {2, 2, 3}, {0, 6, 3, 9, 1, 7, 4, 10, 2, 8, 5, 11});
  // A box of height 1 yields a matrix here: one row for each old column, holding its value from
  // both channels.
  ExpectBlob(permuted(MakeBlob({3, 1, 2}, {0, 1, 2, 3, 4, 5}), 4), Shape::Matrix(2, 3), {0, 3, 1, 4, 2, 5});
  EXPECT_FALSE(permuted(MakeBlob(Shape::Matrix(2, 3), {1}), 2));
  EXPECT_FALSE(permuted(box, 6));
}

TEST(AddedLayers, GemmMultipliesStoredAndGivenMatrices) {
  // Matrix takes the width first, so b has two rows of three: (1, 0, 1) and (0, 1, 1).
  const Blob a = MakeBlob(Shape::Matrix(2, 2), {1, 2, 3, 4});
  const Blob b = MakeBlob(Shape::Matrix(3, 2), {1, 0, 1, 0, 1, 1});
  const Blob c = MakeBlob(Shape::Row(3), {10, 20, 30});
  const auto word = std::bit_cast<int32_t, float>;
  // The plain product has the rows (1, 2, 3) and (3, 4, 7). The result is twice that plus c: 2 * 1
  // + 10 = 12 at the start, 2 * 7 + 30 = 44 at the end.
  ExpectBlob(Forward(LayerType::GemmV2, {{0, {word(2)}}, {1, {word(0.5f)}}}, {&a, &b, &c}),
             Shape::Matrix(3, 2), {12, 24, 36, 16, 28, 44});
  // A is stored transposed, and the result is written transposed into channels.
  ExpectBlob(Forward(LayerType::GemmV2, {{2, {1}}, {4, {1}}, {7, {2}}, {9, {2}}, {11, {1}}, {14, {1}}}, {&b},
                     {0, 1, 3, 2, 4}),
             {2, 1, 3}, {1, 3, 2, 4, 3, 7});

  // The refusals are, in turn: three columns against two rows, an addend of two values for three
  // columns, and a missing second matrix.
  const Blob short_row = MakeBlob(Shape::Row(2), {1});
  EXPECT_FALSE(Forward(LayerType::GemmV2, {}, {&b, &a}));
  EXPECT_FALSE(Forward(LayerType::GemmV2, {}, {&a, &b, &short_row}));
  EXPECT_FALSE(Forward(LayerType::GemmV2, {}, {&a}));
}

TEST(AddedLayers, LayerNormTakesRowsOrWholeChannels) {
  const Blob box = MakeBlob({2, 2, 2}, {1, 2, 3, 4, 5, 5, 5, 5});
  // Four values make a whole channel. For 1 to 4 the mean is 2.5 and the variance 1.25, so the
  // first value is about -1.5 / 1.118. The constant channel has variance 0 and must give zeros,
  // not NaN.
  ExpectBlob(Forward(LayerType::LayerNormV2, {{0, {4}}, {2, {0}}}, {&box}), box.shape(),
             {-1.3411f, -0.447f, 0.447f, 1.3411f, 0, 0, 0, 0});
  // Two values make a row, and the weights are two factors, then two offsets, without a tag. The
  // row (1, 2) normalizes to about -0.998 and 0.998; then -0.998 * 1 + 10 = 9.002 and 0.998 * 2 +
  // 20 = 21.996.
  ExpectBlob(Forward(LayerType::LayerNormV2, {{0, {2}}}, {&box}, {1, 2, 10, 20}), box.shape(),
             {9.002f, 21.996f, 9.002f, 21.996f, 10, 20, 10, 20});
  EXPECT_FALSE(Forward(LayerType::LayerNormV2, {{0, {1}}}, {&box}, {1, 0}));
}

TEST(Network, LaterRunsAllocateNothing) {
  const Network network = Network::Load(RotateModelParam(), RotateModelWeights()).value();
  Network::Workspace workspace{MakeBlob({64, 64, 3}, {0.2f, 1}), {}};
  const auto addresses_after_run = [&] {
    EXPECT_TRUE(network.Run(workspace));
    std::vector<const float*> addresses;
    for (const Blob& blob : workspace.buffers) addresses.push_back(blob.Values().data());
    return addresses;
  };
  // The first run may allocate. The second must find each buffer where it was, and three buffers
  // at most have to serve all the layers.
  const auto first = addresses_after_run();
  EXPECT_EQ(addresses_after_run(), first);
  EXPECT_LE(first.size(), 3u);
}

// Damage at every `step`th place of each file. The sanitizers judge what the harmless ones do.
void ExpectDamageRefusedOrHarmless(size_t description_step, size_t weights_step) {
  base::Bytes description = base::ToBytes(RotateModelParam()), weights = base::ToBytes(RotateModelWeights());
  Network::Workspace workspace{MakeBlob({32, 32, 3}, {0.5f}), {}};
  for (const auto& [file, step] :
       {std::pair(&description, description_step), std::pair(&weights, weights_step)}) {
    for (size_t place = 0; place < file->size(); place += step) {
      // Every shortened file must be refused, from the empty one at place 0 onwards; there is no
      // harmless cut.
      const base::Bytes cut(file->begin(), file->begin() + place);
      EXPECT_FALSE(file == &description ? Network::Load(cut, weights) : Network::Load(description, cut))
          << place;

      // One mask changes the lowest bit, the other all eight. Applying the same mask again
      // restores the byte before the next place is tried.
      for (const uint8_t flipped : {0x01, 0xFF}) {
        (*file)[place] ^= flipped;
        // A changed weight can still load, so the result is not judged; the run only has to end
        // without a memory error.
        if (const std::optional<Network> network = Network::Load(description, weights))
          network->Run(workspace);
        (*file)[place] ^= flipped;
      }
    }
  }
}

// Each place costs three loads of the network, hence the wide steps, above all in the weights.
TEST(Network, DamagedFilesAreRefusedOrHarmless) { ExpectDamageRefusedOrHarmless(37, 100'003); }

// Takes minutes: --gtest_also_run_disabled_tests, under the asan preset, after changing the reader.
TEST(Network, DISABLED_EveryDamagedDescriptionIsRefusedOrHarmless) { ExpectDamageRefusedOrHarmless(1, 997); }

}  // namespace
}  // namespace orientation
