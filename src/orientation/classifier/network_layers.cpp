// The layers without weights, and the choice among all.

#include <algorithm>

#include "orientation/classifier/layer.h"

namespace orientation {

namespace {

// Serves both gates: the hard sigmoid is alpha * x + beta limited to 0..1, and the hard swish
// multiplies that by x.
std::unique_ptr<Layer> LoadHardGate(const LayerDescription& layer) {
  if (!layer.HasOnlySettings({0, 1})) return nullptr;
  const bool is_swish = layer.type == LayerType::HardSwish;
  return MakeLayer([gate = HardGate::From(layer), is_swish](LayerInputs inputs, Blob& output) {
    if (!output.Reshape(inputs[0]->shape())) return false;
    std::ranges::transform(inputs[0]->Values(), output.Values().begin(), [&](float x) {
      return std::clamp(gate.alpha * x + gate.beta, 0.0f, 1.0f) * (is_swish ? x : 1);
    });
    return true;
  });
}

// The mean of each channel, into an output of as many values.
bool AverageChannels(const Blob& input, const Shape& output_shape, Blob& output) {
  if (!output.Reshape(output_shape)) return false;
  const std::span<float> means = output.Values();
  std::ranges::fill(means, 0.0f);
  // The channels of a pixel lie side by side, so each block of means.size() values is one pixel.
  // With two channels, {1, 10, 3, 30} adds up to {4, 40}, and division by two pixels gives {2,
  // 20}. The output must therefore hold exactly one value per channel, as both callers arrange.
  for (std::span<const float> rest = input.Values(); !rest.empty(); rest = rest.subspan(means.size())) {
    std::ranges::transform(means, rest, means.begin(), std::plus());
  }
  for (float& mean : means) mean /= static_cast<float>(input.shape().Pixels());
  return true;
}

std::unique_ptr<Layer> LoadPooling(const LayerDescription& layer) {
  constexpr int kKind = 0, kIsGlobal = 4;
  constexpr int kAverage = 1;
  // Comparing the whole map refuses a setting that is missing, extra or different, so no default
  // has to be assumed.
  if (layer.settings != decltype(layer.settings){{kKind, {kAverage}}, {kIsGlobal, {1}}}) return nullptr;
  return MakeLayer([](LayerInputs inputs, Blob& output) {
    return AverageChannels(*inputs[0], Shape::Row(inputs[0]->shape().channels), output);
  });
}

// Accepts only the mean over height and width that keeps the dimensions. The result is one pixel
// with all channels, a shape that Multiply takes as factors.
std::unique_ptr<Layer> LoadReduction(const LayerDescription& layer) {
  constexpr int kKind = 0, kOverAllAxes = 1, kAxes = 3, kKeepsDimensions = 4;
  constexpr int kMean = 3, kHeight = 2, kWidth = 3;
  const decltype(layer.settings) mean_of_each_channel{
      {kKind, {kMean}}, {kOverAllAxes, {0}}, {kAxes, {kHeight, kWidth}}, {kKeepsDimensions, {1}}};
  if (layer.settings != mean_of_each_channel) return nullptr;
  return MakeLayer([](LayerInputs inputs, Blob& output) {
    return AverageChannels(*inputs[0], {1, 1, inputs[0]->shape().channels}, output);
  });
}

// By a blob of the same shape, or by one factor for each channel.
bool Multiply(LayerInputs inputs, Blob& output) {
  const Shape& shape = inputs[0]->shape();
  if (inputs[1]->shape() != shape && inputs[1]->shape() != Shape{1, 1, shape.channels}) return false;
  if (!output.Reshape(shape)) return false;
  const std::span<const float> factors = inputs[1]->Values();
  // Factors of the same shape are used up in one pass. Factors per channel are applied once for
  // each pixel, which works because a pixel's channels are adjacent. Each transform stops at the
  // end of the factors, the shorter range.
  for (size_t i = 0; i < shape.Count(); i += factors.size()) {
    std::ranges::transform(inputs[0]->Values().subspan(i), factors, &output.Values()[i], std::multiplies());
  }
  return true;
}

std::unique_ptr<Layer> LoadBinaryOp(const LayerDescription& layer) {
  constexpr int kKind = 0, kMultiply = 2;
  // A missing kind reads as 0, which is not the multiplication, so it is refused too.
  if (layer.inputs.size() != 2 || !layer.HasOnlySettings({kKind}) || layer.Int(kKind) != kMultiply)
    return nullptr;
  return MakeLayer(Multiply);
}

bool Flatten(LayerInputs inputs, Blob& output) {
  const Shape& shape = inputs[0]->shape();
  if (!output.Reshape(Shape::Row(static_cast<int>(shape.Count())))) return false;
  // Stored order runs pixel by pixel, but the flat row must run channel by channel: two pixels of
  // channels a and b, stored as a0 b0 a1 b1, become a0 a1 b0 b1.
  for (size_t i = 0; i < shape.Count(); ++i) output.Values()[i] = inputs[0]->InReadingOrder(i);
  return true;
}

}  // namespace

// Gives null for a layer that cannot be computed exactly as described. Layers with weights advance
// the shared reader, so layers must be loaded in the order in which their weights were written.
std::unique_ptr<Layer> LoadLayer(const LayerDescription& layer, WeightReader& weights) {
  const bool takes_several = layer.type == LayerType::BinaryOp || layer.type == LayerType::GemmV2;
  // Layers that may take several inputs are exempt from the check for one; LoadBinaryOp, for
  // instance, insists on two itself.
  if (layer.outputs.size() != 1 || (!takes_several && layer.inputs.size() != 1)) return nullptr;

  switch (layer.type) {
    case LayerType::Convolution:
    case LayerType::ConvolutionDepthWise:
      return LoadConvolution(layer, weights);
    case LayerType::InnerProduct:
      return LoadInnerProduct(layer, weights);
    case LayerType::HardSigmoid:
    case LayerType::HardSwish:
      return LoadHardGate(layer);
    case LayerType::Pooling:
      return LoadPooling(layer);
    case LayerType::Reduction:
      return LoadReduction(layer);
    case LayerType::BinaryOp:
      return LoadBinaryOp(layer);
    case LayerType::Flatten:
      return MakeLayer(Flatten);
    case LayerType::RePermute:
      return LoadRePermute(layer);
    case LayerType::GemmV2:
      return LoadGemmV2(layer, weights);
    case LayerType::LayerNormV2:
      return LoadLayerNormV2(layer, weights);
    // The caller has to deal with these two types before coming here, since null otherwise means
    // refusal.
    case LayerType::Input:
    case LayerType::Split:
      break;  // these compute nothing: the network's plan takes care of them
  }
  return nullptr;
}

}  // namespace orientation
