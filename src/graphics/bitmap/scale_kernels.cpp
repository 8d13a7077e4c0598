/*
 * Resamples rows of bytes with 16-bit fixed-point weights. ScaleRow combines neighbouring pixels
 * of one row, while the RowSum functions combine whole rows through a caller's array of 32-bit
 * sums: one start, any rows between, one finish. The start adds the half that makes the final
 * shift round, so it cannot be left out. Premultiply and Unpremultiply scale colours by their
 * alpha and back, for averaging in between.
 */
#include "graphics/bitmap/scale_kernels.h"

#include <algorithm>

#include "graphics/bitmap/vectors.h"

namespace pdf {
namespace {

constexpr int kBits = CJXQ_ScaleWeights::kBits;
constexpr int32_t kHalf = CJXQ_ScaleWeights::kWhole / 2;

// Cubic weights overshoot.
template <class T>
T ToByteRange(T sum) {
  const T level = sum >> kBits;
  const T positive = level < 0 ? 0 : level;
  // Works for one number and for vectors alike, since the conditional then chooses lane by lane.
  return positive > 255 ? 255 : positive;
}

uint32_t GatherBytes(I32x4 lanes) {
  const auto bytes = U8x16(lanes);
  // The lanes must already be 0 to 255, as only the lowest byte of each is kept.
  return U32x4(__builtin_shufflevector(bytes, bytes, 0, 4, 8, 12, 0, 4, 8, 12, 0, 4, 8, 12, 0, 4, 8, 12))[0];
}

// `Taps` is 0 where their number is not known in advance.
template <int Taps>
void ScaleWithTaps(uint8_t* out, const uint8_t* row, int channels, const CJXQ_ScaleWeights& table) {
  const int taps = Taps != 0 ? Taps : table.taps();
  // The pointer just runs on: the table holds the same number of weights for each position, in the
  // order of firsts().
  const int32_t* weights = table.weights(0);
  if (channels == 1) {
    for (const int first : table.firsts()) {
      int32_t sum = kHalf;
      for (int tap = 0; tap < taps; ++tap) sum += row[first + tap] * *weights++;
      *out++ = Taps == 1 ? row[first] : ToByteRange(sum);
    }
    return;
  }
  for (const int first : table.firsts()) {
    const uint8_t* pixel = row + first * channels;
    I32x4 sum = I32x4{} + kHalf;
    // Four bytes are loaded whatever the channel count; with three, the last lane holds a byte of
    // the next pixel.
    for (int tap = 0; tap < taps; ++tap) sum += I32x4(SpreadBytes(Load(pixel + tap * channels))) * *weights++;
    // With three channels the fourth byte written is a stray, which the next pixel overwrites as
    // `out` advances by three. A single tap carries the whole weight, so the pixel is copied.
    Store(out, Taps == 1 ? Load(pixel) : GatherBytes(ToByteRange(sum)));
    out += channels;
  }
}

}  // namespace

PDF_WIDE_LOOPS void ScaleRow(uint8_t* out, const uint8_t* row, int channels,
                             const CJXQ_ScaleWeights& weights) {
  switch (weights.taps()) {
    case 1:
      return ScaleWithTaps<1>(out, row, channels, weights);
    case 2:
      return ScaleWithTaps<2>(out, row, channels, weights);
    case 3:
      return ScaleWithTaps<3>(out, row, channels, weights);
    case 4:
      return ScaleWithTaps<4>(out, row, channels, weights);
    default:
      return ScaleWithTaps<0>(out, row, channels, weights);
  }
}

PDF_WIDE_LOOPS void StartRowSum(int32_t* __restrict sums, const uint8_t* __restrict row, int32_t weight,
                                int count) {
  for (int i = 0; i < count; ++i) sums[i] = kHalf + row[i] * weight;
}

PDF_WIDE_LOOPS void AddToRowSum(int32_t* __restrict sums, const uint8_t* __restrict row, int32_t weight,
                                int count) {
  for (int i = 0; i < count; ++i) sums[i] += row[i] * weight;
}

PDF_WIDE_LOOPS void FinishRowSum(uint8_t* __restrict out, const int32_t* __restrict sums,
                                 const uint8_t* __restrict row, int32_t weight, int count) {
  for (int i = 0; i < count; ++i) out[i] = ToByteRange(sums[i] + row[i] * weight);
}

PDF_WIDE_LOOPS void Premultiply(uint8_t* out, const uint8_t* pixels, const uint8_t* alphas, int count) {
  for (int x = 0; x < count; ++x) {
    const Argb pixel = Load(pixels + 4 * x);
    const uint32_t alpha = alphas[x];
    // Adding 127 turns the truncating division into rounding.
    const auto faded = [alpha](uint32_t channel) { return Div255(channel * alpha + 127); };
    Store(out + 4 * x, MakeArgb(alpha, faded(RedOf(pixel)), faded(GreenOf(pixel)), faded(BlueOf(pixel))));
  }
}

PDF_WIDE_LOOPS void Unpremultiply(uint8_t* out, const uint8_t* pixels, int count) {
  for (int x = 0; x < count; ++x) {
    const Argb pixel = Load(pixels + 4 * x);
    const int alpha = AlphaOf(pixel);
    // An alpha of 0 divides by 1 instead.
    const float factor = 255.0f / static_cast<float>(alpha + (alpha == 0));
    const auto restored = [factor](int channel) {
      // Clamped, because a channel may exceed its alpha. Channel 64 at alpha 128 returns to 64 *
      // 255 / 128 = 127.5, rounded to 128.
      return std::min(static_cast<int>(channel * factor + 0.5f), 255);
    };
    Store(out + 4 * x,
          MakeArgb(alpha, restored(RedOf(pixel)), restored(GreenOf(pixel)), restored(BlueOf(pixel))));
  }
}

}  // namespace pdf
