// Convolutions and the inner product, which is a convolution whose one pixel has all values as channels.

#include <algorithm>

#include "base/limits.h"
#include "orientation/classifier/convolution.h"

namespace orientation {

namespace {

constexpr int kOutputsId = 0, kActivationId = 9;
constexpr int kNoActivation = 0, kRelu = 1;

class ConvolutionLayer final : public Layer {
 public:
  ConvolutionLayer(Convolution convolution, bool takes_row)
      : convolution_(std::move(convolution)), takes_row_(takes_row) {}

  bool Forward(LayerInputs inputs, Blob& output) const override {
    Shape shape = inputs[0]->shape();
    // A kernel that does not fit the padded picture gives a size of 0 here, which Reshape below
    // turns into a failure.
    Shape result{convolution_.OutputSize(shape.width), convolution_.OutputSize(shape.height),
                 convolution_.OutputChannels()};
    if (takes_row_) {
      if (shape.channels > 1 && shape.Pixels() > 1) return false;  // a picture needs a Flatten first
      // The values of a row or of a single pixel are already contiguous, so they can be read as
      // the channels of one pixel without moving them: a row of 960 becomes 1 by 1 by 960.
      shape = {1, 1, static_cast<int>(shape.Count())};
      result = Shape::Row(result.channels);
    }
    if (shape.channels != convolution_.input_channels || !output.Reshape(result)) return false;
    Convolve(convolution_, shape, inputs[0]->Values().data(), output.Values().data());
    return true;
  }

  bool AbsorbHardSwish(HardGate gate) override {
    // There is room for one gate only, so a second hard swish has to remain a step of its own.
    // Convolve applies relu before the gate, which keeps the order of the layers.
    if (convolution_.hard_swish) return false;
    convolution_.hard_swish = gate;
    return true;
  }

 private:
  Convolution convolution_;
  bool takes_row_;
};

// The file has the weights by output, input and tap. A few outputs at a time keep both sides in the cache.
void Rearrange(std::span<const float> stored, Blob& weights) {
  constexpr int kOutputsAtATime = 8;
  // ReadWeights shaped the blob so that its width counts inputs, its height taps and its channels
  // outputs.
  const auto [inputs, taps, outputs, dimensions] = weights.shape();
  for (int first = 0; first < outputs; first += kOutputsAtATime) {
    for (int tap = 0; tap < taps; ++tap) {
      for (int input = 0; input < inputs; ++input) {
        for (int output = first; output < std::min(first + kOutputsAtATime, outputs); ++output) {
          // In the file taps run fastest, in the blob outputs do. With 2 inputs, 9 taps and 16
          // outputs, the weight for output 1, input 0, tap 4 moves from (1 * 2 + 0) * 9 + 4 = 22
          // to (4 * 2 + 0) * 16 + 1 = 129.
          weights.At(output, tap, input) = stored[(output * inputs + input) * taps + tap];
        }
      }
    }
  }
}

// Completes a convolution whose kernel is set.
bool ReadWeights(const LayerDescription& layer, int count, bool has_bias, WeightReader& reader,
                 Convolution& convolution) {
  const int outputs = layer.Int(kOutputsId), activation = layer.Int(kActivationId);
  if (outputs <= 0 || (activation != kNoActivation && activation != kRelu)) return false;
  const int taps = convolution.kernel * convolution.kernel;
  // The number of inputs is not stored but follows from the count: 4608 weights for 32 outputs and
  // a 3 by 3 kernel make 4608 / 32 / 9 = 16. A count of 4609 would also give 16, and the product
  // below exposes the remainder.
  const int inputs = count / outputs / taps;
  if (inputs * taps * outputs != count || (convolution.depthwise && inputs != 1)) return false;

  const std::optional<std::vector<float>> weights = reader.ReadTagged(count);
  if (!weights || !convolution.weights.Reshape({inputs, taps, outputs})) return false;
  Rearrange(*weights, convolution.weights);

  // Without a stored bias the vector is still filled with zeros, because its size is what
  // OutputChannels returns. A stored one is read after the weights, as it follows them in the
  // file.
  std::optional<std::vector<float>> bias =
      has_bias ? reader.ReadFloats(outputs) : std::vector<float>(outputs);
  if (!bias) return false;
  convolution.bias = std::move(*bias);
  // A depthwise kernel has one input per output, yet the layer as a whole takes as many channels
  // as it gives.
  convolution.input_channels = convolution.depthwise ? outputs : inputs;
  convolution.relu = activation == kRelu;
  return true;
}

}  // namespace

std::unique_ptr<Layer> LoadConvolution(const LayerDescription& layer, WeightReader& weights) {
  constexpr int kKernelId = 1, kStrideId = 3, kPaddingId = 4, kHasBiasId = 5, kCountId = 6, kGroupsId = 7;
  if (!layer.HasOnlySettings(
          {kOutputsId, kKernelId, kStrideId, kPaddingId, kHasBiasId, kCountId, kGroupsId, kActivationId})) {
    return nullptr;
  }

  Convolution convolution;
  convolution.kernel = layer.Int(kKernelId);
  convolution.stride = layer.Int(kStrideId, 1);
  convolution.padding = layer.Int(kPaddingId);
  convolution.depthwise = layer.type == LayerType::ConvolutionDepthWise;
  const auto is_small = [](int size) { return size >= 1 && size <= base::limits::kMaxNetworkKernelSize; };
  if (!is_small(convolution.kernel) || !is_small(convolution.stride)) return nullptr;
  // Padding smaller than the kernel leaves every output at least one tap on the picture along each
  // axis.
  if (convolution.padding < 0 || convolution.padding >= convolution.kernel) return nullptr;
  // Groups are either absent or one per output; anything between the two is refused.
  if (layer.Int(kGroupsId, 1) != (convolution.depthwise ? layer.Int(kOutputsId) : 1)) return nullptr;

  if (!ReadWeights(layer, layer.Int(kCountId), layer.Int(kHasBiasId), weights, convolution)) return nullptr;
  return std::make_unique<ConvolutionLayer>(std::move(convolution), false);
}

std::unique_ptr<Layer> LoadInnerProduct(const LayerDescription& layer, WeightReader& weights) {
  constexpr int kHasBiasId = 1, kCountId = 2;
  if (!layer.HasOnlySettings({kOutputsId, kHasBiasId, kCountId, kActivationId})) return nullptr;
  // Kernel and stride keep their default of 1, so there is one tap and ReadWeights finds count /
  // outputs inputs.
  Convolution convolution;
  if (!ReadWeights(layer, layer.Int(kCountId), layer.Int(kHasBiasId), weights, convolution)) return nullptr;
  return std::make_unique<ConvolutionLayer>(std::move(convolution), true);
}

}  // namespace orientation
