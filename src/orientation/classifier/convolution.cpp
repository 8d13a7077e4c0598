// One loop serves all convolutions: a tile of neighbouring output pixels by neighbouring output
// channels stays in registers while the kernel's taps and the input channels go by. It is compiled
// once for each vector unit.

#include "orientation/classifier/convolution.h"

#include <algorithm>

namespace orientation {

namespace {

// Sixteen registers hold this many sums, the weights and an input.
constexpr int kSumsInRegisters = 12;

struct Job {
  const Convolution& convolution;
  int input_width, input_height;
  const float* input;
  float* output;
};

// The taps along one axis that fall on the picture, for the output at `position`.
struct Taps {
  Taps(const Convolution& convolution, int position, int input_size)
      : origin(position * convolution.stride - convolution.padding),
        first(std::max(0, -origin)),
        end(std::min(convolution.kernel, input_size - origin)) {}

  int origin, first, end;
};

template <int kLanes>
struct VectorOf {
  typedef float Type __attribute__((vector_size(kLanes * sizeof(float)), aligned(sizeof(float)), may_alias));
};

// kPixels output pixels from `output` on, whose taps lie on the picture alike; kVectors * kLanes
// channels of each, from `channel` on.
template <bool kDepthwise, int kLanes, int kVectors, int kPixels>
void ConvolveTile(const Job& job, const Taps& rows, const Taps& columns, int channel, float* output) {
  using Vector = typename VectorOf<kLanes>::Type;
  const Convolution& convolution = job.convolution;
  const ptrdiff_t inputs = convolution.input_channels, outputs = convolution.OutputChannels();
  const ptrdiff_t inputs_read = kDepthwise ? 1 : inputs;
  const ptrdiff_t pixel_step = convolution.stride * inputs;

  Vector sums[kPixels][kVectors];
  for (auto& pixel : sums) {
    for (int v = 0; v < kVectors; ++v)
      pixel[v] = reinterpret_cast<const Vector*>(&convolution.bias[channel])[v];
  }

  // Along a row of taps, inputs and weights both follow each other without a gap.
  const ptrdiff_t steps = (columns.end - columns.first) * inputs_read;
  for (int row = rows.first; row < rows.end; ++row) {
    const ptrdiff_t first_pixel =
        ptrdiff_t{rows.origin + row} * job.input_width + columns.origin + columns.first;
    const float* input = job.input + first_pixel * inputs + (kDepthwise ? channel : 0);
    const float* weights = convolution.weights.Values().data() +
                           (row * convolution.kernel + columns.first) * inputs_read * outputs + channel;
    for (ptrdiff_t step = 0; step < steps; ++step) {
      const auto* weight = reinterpret_cast<const Vector*>(weights + step * outputs);
#pragma GCC unroll 12
      for (int p = 0; p < kPixels; ++p) {
#pragma GCC unroll 2
        for (int v = 0; v < kVectors; ++v) {
          if constexpr (kDepthwise) {
            sums[p][v] +=
                weight[v] * reinterpret_cast<const Vector*>(input + step * inputs + p * pixel_step)[v];
          } else {
            sums[p][v] += weight[v] * input[step + p * pixel_step];
          }
        }
      }
    }
  }

  const Vector zero = {}, one = zero + 1;
  const bool relu = convolution.relu, swish = convolution.hard_swish.has_value();
  const HardGate gate = convolution.hard_swish.value_or(HardGate());
#pragma GCC unroll 12
  for (int p = 0; p < kPixels; ++p) {
#pragma GCC unroll 2
    for (int v = 0; v < kVectors; ++v) {
      Vector value = sums[p][v];
      if (relu) value = value > zero ? value : zero;
      if (swish) {
        Vector factor = value * gate.alpha + gate.beta;
        factor = factor > zero ? factor : zero;
        value *= factor < one ? factor : one;
      }
      reinterpret_cast<Vector*>(output + p * outputs + channel)[v] = value;
    }
  }
}

template <bool kDepthwise, int kLanes, int kVectors>
void ConvolveInTiles(const Job& job) {
  constexpr int kPixels = kSumsInRegisters / kVectors;
  const Convolution& convolution = job.convolution;
  const int width = convolution.OutputSize(job.input_width),
            height = convolution.OutputSize(job.input_height);
  const int channels = convolution.OutputChannels();
  const auto is_whole = [&](int x) {
    const Taps taps(convolution, x, job.input_width);
    return x >= 0 && x < width && taps.end - taps.first == convolution.kernel;
  };

  for (int y = 0; y < height; ++y) {
    const Taps rows(convolution, y, job.input_height);
    for (int x = 0; x < width;) {
      // Rather than go on pixel by pixel, a row's last tile steps back and does some again.
      int start = x;
      while (is_whole(x) && start > x - kPixels + 1 && !is_whole(start + kPixels - 1)) --start;
      const bool tiled = is_whole(x) && is_whole(start) && is_whole(start + kPixels - 1);
      if (!tiled) start = x;

      const Taps columns(convolution, start, job.input_width);
      float* const output = job.output + (ptrdiff_t{y} * width + start) * channels;
      for (int channel = 0; channel < channels; channel += kLanes * kVectors) {
        if (tiled) {
          ConvolveTile<kDepthwise, kLanes, kVectors, kPixels>(job, rows, columns, channel, output);
        } else {
          ConvolveTile<kDepthwise, kLanes, kVectors, 1>(job, rows, columns, channel, output);
        }
      }
      x = start + (tiled ? kPixels : 1);
    }
  }
}

// Takes the widest tile that the number of channels is a multiple of.
template <bool kDepthwise, int kLanes>
void ConvolveWithLanes(const Job& job) {
  const int channels = job.convolution.OutputChannels();
  if (channels % (2 * kLanes) == 0) return ConvolveInTiles<kDepthwise, kLanes, 2>(job);
  if (channels % kLanes == 0) return ConvolveInTiles<kDepthwise, kLanes, 1>(job);
  ConvolveInTiles<kDepthwise, 1, 1>(job);
}

template <int kLanes>
void ConvolveAnyKind(const Job& job) {
  job.convolution.depthwise ? ConvolveWithLanes<true, kLanes>(job) : ConvolveWithLanes<false, kLanes>(job);
}

// "flatten" draws the templates into these functions, and so under their instruction sets.
#ifdef __x86_64__
[[gnu::target("avx512f,fma"), gnu::flatten]] void ConvolveAvx512(const Job& job) { ConvolveAnyKind<16>(job); }
[[gnu::target("avx2,fma"), gnu::flatten]] void ConvolveAvx2(const Job& job) { ConvolveAnyKind<8>(job); }
#endif

}  // namespace

VectorUnit BestVectorUnit() {
#ifdef __x86_64__
  if (__builtin_cpu_supports("avx512f")) return VectorUnit::Avx512;
  if (__builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma")) return VectorUnit::Avx2;
#endif
  return VectorUnit::Plain;
}

void Convolve(const Convolution& convolution, const Shape& shape, const float* input, float* output,
              [[maybe_unused]] VectorUnit unit) {
  // Where no pixel looks at its neighbours the picture is one long row, and tiles fit better.
  const bool pointwise = convolution.kernel == 1 && convolution.stride == 1;
  const Job job{convolution, pointwise ? shape.width * shape.height : shape.width,
                pointwise ? 1 : shape.height, input, output};
#ifdef __x86_64__
  if (unit == VectorUnit::Avx512 && convolution.OutputChannels() % 16 == 0) return ConvolveAvx512(job);
  if (unit != VectorUnit::Plain) return ConvolveAvx2(job);
#endif
  ConvolveAnyKind<4>(job);
}

}  // namespace orientation
