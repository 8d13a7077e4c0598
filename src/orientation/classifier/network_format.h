#pragma once

// The two files of a network: its description and its weights. Both are little-endian words;
// tools/orientation_model/blobs.py writes them.

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "base/bytes.h"

namespace orientation {

enum class LayerType : int32_t {
  Convolution = 6,
  Flatten = 14,
  InnerProduct = 15,
  Input = 16,
  Pooling = 21,
  Reduction = 25,
  Split = 33,
  BinaryOp = 40,
  ConvolutionDepthWise = 42,
  HardSigmoid = 65,
  HardSwish = 67,
  RePermute = 83,
  GemmV2 = 84,
  LayerNormV2 = 85,
};

struct LayerDescription {
  LayerType type{};
  std::vector<int> inputs, outputs;              // blob numbers
  std::map<int, std::vector<int32_t>> settings;  // by their ids: one word, or an array

  int Int(int id, int fallback = 0) const;
  float Float(int id, float fallback) const;

  // Returns false if the layer has other settings. One that ignored a setting would compute something else
  // than the network's author meant.
  bool HasOnlySettings(std::initializer_list<int> known_ids) const;
};

// Every blob is written by one layer, and read only by later ones.
struct NetworkDescription {
  int blob_count = 0;
  std::vector<LayerDescription> layers;
};

std::optional<NetworkDescription> ReadNetworkDescription(base::ByteSpan bytes);

// Hands the layers their weights, one after the other. Both reads return nothing for a count that
// is not positive or goes past the end.
class WeightReader {
 public:
  explicit WeightReader(base::ByteSpan bytes) : rest_(bytes) {}

  std::optional<std::vector<float>> ReadTagged(int64_t count);  // a tag tells half or single precision
  std::optional<std::vector<float>> ReadFloats(int64_t count);
  bool IsAtEnd() const { return rest_.empty(); }

 private:
  base::ByteSpan rest_;
};

}  // namespace orientation
