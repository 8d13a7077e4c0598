/*
 * Turns a description and its weights into a list of steps, and runs them. Load hands the layers
 * to the planner in file order, which must stay so because they all draw on one weight reader. The
 * planner counts the reads still to come for each buffer and reuses a buffer once none are left.
 * Run then follows the steps, with all values in the caller's workspace.
 */
#include "orientation/classifier/network.h"

#include <algorithm>
#include <array>

namespace orientation {

// Turns layers into steps and gives each blob its buffer.
class Network::Planner {
 public:
  explicit Planner(const NetworkDescription& description)
      : buffer_of_(description.blob_count), readers_of_(description.blob_count) {
    for (const LayerDescription& layer : description.layers) {
      for (const int blob : layer.inputs) ++readers_of_[blob];
    }
    // This read is never counted down, so the buffer of the last blob is not given to another
    // step.
    ++readers_of_.back();  // the caller
  }

  bool Add(const LayerDescription& layer, WeightReader& weights) {
    if (layer.type == LayerType::Input) {
      // The input buffer stays out of the read counts and so is never handed out for output, which
      // leaves the caller's input intact.
      buffer_of_[0] = kInputBuffer;
      return layer.inputs.empty() && layer.outputs == std::vector{0};
    }

    if (layer.type == LayerType::Split) {
      if (layer.inputs.size() != 1) return false;
      // A split copies nothing: its outputs become further names for the input's buffer, and their
      // readers are added to its count.
      Place(layer.outputs, buffer_of_[layer.inputs[0]]);
    } else if (std::unique_ptr<Layer> loaded = LoadLayer(layer, weights); !loaded) {
      return false;
    } else if (JoinsLastStep(layer)) {
      Place(layer.outputs, network_.steps_.back().output);
    } else {
      AddStep(layer, std::move(loaded));
    }

    // This has to come after the output is placed. Until then the inputs still count as needed, so
    // AddStep cannot choose one of their buffers for the output. In a plain chain the first step
    // writes buffer 0, the second buffer 1, and the third buffer 0 again.
    for (const int blob : layer.inputs) {
      if (buffer_of_[blob] != kInputBuffer) --reads_to_come_[buffer_of_[blob]];
    }
    return true;
  }

  Network Finish() {
    network_.output_ = buffer_of_.back();
    network_.buffer_count_ = static_cast<int>(reads_to_come_.size());
    return std::move(network_);
  }

 private:
  void Place(const std::vector<int>& blobs, Buffer buffer) {
    for (const int blob : blobs) {
      buffer_of_[blob] = buffer;
      if (buffer != kInputBuffer) reads_to_come_[buffer] += readers_of_[blob];
    }
  }

  // A hard swish can, if nobody else wants to see the last step's output.
  bool JoinsLastStep(const LayerDescription& layer) {
    if (layer.type != LayerType::HardSwish || network_.steps_.empty()) return false;
    Step& last = network_.steps_.back();
    // The one read left must be this layer's own, or another reader would see gated values.
    // AbsorbHardSwish comes last because it changes the layer.
    return buffer_of_[layer.inputs[0]] == last.output && reads_to_come_[last.output] == 1 &&
           last.layer->AbsorbHardSwish(HardGate::From(layer));
  }

  void AddStep(const LayerDescription& layer, std::unique_ptr<Layer> loaded) {
    const auto free_buffer =
        static_cast<Buffer>(std::ranges::find(reads_to_come_, 0) - reads_to_come_.begin());
    // With no free buffer the search ends at the size of the list, which is the index of the one
    // added here.
    if (free_buffer == std::ssize(reads_to_come_)) reads_to_come_.push_back(0);
    Place(layer.outputs, free_buffer);

    Step& step = network_.steps_.emplace_back(Step{std::move(loaded), {}, free_buffer});
    for (const int blob : layer.inputs) step.inputs.push_back(buffer_of_[blob]);
  }

  Network network_;
  std::vector<Buffer> buffer_of_;   // by blob
  std::vector<int> readers_of_;     // by blob
  std::vector<int> reads_to_come_;  // by buffer
};

std::optional<Network> Network::Load(base::ByteSpan description_bytes, base::ByteSpan weight_bytes) {
  const std::optional<NetworkDescription> description = ReadNetworkDescription(description_bytes);
  if (!description) return std::nullopt;

  WeightReader weights(weight_bytes);
  Planner planner(*description);
  for (const LayerDescription& layer : description->layers) {
    if (!planner.Add(layer, weights)) return std::nullopt;
  }
  // Weights left over mean that the two files do not belong together.
  if (!weights.IsAtEnd()) return std::nullopt;
  return planner.Finish();
}

const Blob* Network::Run(Workspace& workspace) const {
  // A workspace whose input was never shaped has a width of 0 and thus no values.
  if (workspace.input.Values().empty()) return nullptr;
  workspace.buffers.resize(buffer_count_);
  const auto blob_in = [&](Buffer buffer) {
    return buffer == kInputBuffer ? &workspace.input : &workspace.buffers[buffer];
  };

  for (const Step& step : steps_) {
    std::array<const Blob*, kMaxLayerInputs> inputs;
    std::ranges::transform(step.inputs, inputs.begin(), blob_in);
    if (!step.layer->Forward({inputs.data(), step.inputs.size()}, *blob_in(step.output))) return nullptr;
  }
  return blob_in(output_);
}

}  // namespace orientation
