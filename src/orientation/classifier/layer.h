#pragma once

#include <memory>
#include <span>

#include "orientation/classifier/blob.h"
#include "orientation/classifier/network_format.h"

namespace orientation {

// x * clamp(alpha * x + beta, 0, 1) is the "hard swish"; the second factor alone the "hard sigmoid".
struct HardGate {
  float alpha = 0.2f, beta = 0.5f;

  static HardGate From(const LayerDescription& layer) { return {layer.Float(0, 0.2f), layer.Float(1, 0.5f)}; }
};

using LayerInputs = std::span<const Blob* const>;

// One step of a network. It never changes once loaded, so any number of threads may run it.
class Layer {
 public:
  virtual ~Layer() = default;

  // Returns false when the inputs do not have the shapes that the layer needs. The output is none of them.
  [[nodiscard]] virtual bool Forward(LayerInputs inputs, Blob& output) const = 0;

  // Returns whether this layer will from now on do the hard swish that follows it, saving a pass.
  virtual bool AbsorbHardSwish(HardGate) { return false; }
};

inline constexpr size_t kMaxLayerInputs = 3;

// All return null for settings that make no sense or are not supported, and for missing weights.
std::unique_ptr<Layer> LoadLayer(const LayerDescription& layer, WeightReader& weights);

std::unique_ptr<Layer> LoadConvolution(const LayerDescription& layer,
                                       WeightReader& weights);  // also depthwise
std::unique_ptr<Layer> LoadInnerProduct(const LayerDescription& layer, WeightReader& weights);
std::unique_ptr<Layer> LoadRePermute(const LayerDescription& layer);
std::unique_ptr<Layer> LoadGemmV2(const LayerDescription& layer, WeightReader& weights);
std::unique_ptr<Layer> LoadLayerNormV2(const LayerDescription& layer, WeightReader& weights);

// A layer that is one function of its inputs.
template <class Function>
std::unique_ptr<Layer> MakeLayer(Function forward) {
  struct FunctionLayer final : Layer {
    explicit FunctionLayer(Function function) : function(std::move(function)) {}
    bool Forward(LayerInputs inputs, Blob& output) const override { return function(inputs, output); }
    Function function;
  };
  return std::make_unique<FunctionLayer>(std::move(forward));
}

}  // namespace orientation
