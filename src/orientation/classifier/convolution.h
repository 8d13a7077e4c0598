#pragma once

// The arithmetic in which the classifier spends its time.

#include <optional>
#include <vector>

#include "orientation/classifier/blob.h"
#include "orientation/classifier/layer.h"

namespace orientation {

// A square kernel slid over a picture that is padded with zeros.
struct Convolution {
  int kernel = 1, stride = 1, padding = 0;
  bool depthwise = false;  // each output channel reads only the input channel of its number
  int input_channels = 0;

  // The weights lie At(output channel, tap, input channel); taps count row by row, and a depthwise one has
  // one input.
  Blob weights;
  std::vector<float> bias;  // one for each output channel
  bool relu = false;
  std::optional<HardGate> hard_swish;

  int OutputChannels() const { return static_cast<int>(bias.size()); }
  int OutputSize(int input_size) const {
    const int positions = input_size + 2 * padding - kernel;
    return positions < 0 ? 0 : positions / stride + 1;
  }
};

enum class VectorUnit { Plain, Avx2, Avx512 };

// The widest that this processor has.
VectorUnit BestVectorUnit();

// `input` holds the values of a blob of `shape`, and `output` has room for the result.
void Convolve(const Convolution& convolution, const Shape& shape, const float* input, float* output,
              VectorUnit unit = BestVectorUnit());

}  // namespace orientation
