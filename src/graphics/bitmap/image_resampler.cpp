/*
 * Draws a source bitmap through a matrix by walking over the target's pixels and looking up the
 * place of each in the source. Resample moves the matrix to pixel centres and puts it into fixed
 * point, ResamplePixels chooses the sampling method, and ResampleBy steps along the rows by
 * additions and asks a Sampler for the colours. A position becomes a Place, a whole pixel and a
 * fraction in 256ths, which nearest, linear and cubic sampling all start from. The caller has to
 * fill the target beforehand, since pixels outside the source keep their content.
 */
#include "graphics/bitmap/image_resampler.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "graphics/bitmap/scale_weights.h"
#include "graphics/bitmap/vectors.h"

CJXQ_FixedMatrix FixedMatrixFrom(const CJXQ_Matrix& matrix, int bits) {
  // With 20 bits, 1.5 becomes 1572864. NaN becomes 0, because neither the clamp nor the rounding
  // could make sense of it, while infinities end at the bound.
  const auto fixed = [bits](float value, double bound) {
    return std::isnan(value) ? 0 : std::llround(std::clamp(std::ldexp(double{value}, bits), -bound, bound));
  };
  // Even 2^20 steps of the greatest size add only 2^51 to a shift of at most 2^50, far below the
  // 2^63 of the sums.
  constexpr double kStepBound = 0x1p31, kShiftBound = 0x1p50;
  return {fixed(matrix.a, kStepBound), fixed(matrix.b, kStepBound),  fixed(matrix.c, kStepBound),
          fixed(matrix.d, kStepBound), fixed(matrix.e, kShiftBound), fixed(matrix.f, kShiftBound)};
}

namespace pdf {
namespace {

constexpr int kPlaces = 20;
constexpr int kSteps = 256;  // between two pixels

// The pixel before a position, and how far the position lies towards the next.
struct Place {
  // The shift rounds down, so places left of the origin work too: -0.25 gives pixel -1 and
  // fraction 192, which is three quarters of the way to pixel 0.
  explicit Place(int64_t fixed)
      : pixel(static_cast<int>(fixed >> kPlaces)),
        fraction(static_cast<int>(fixed >> (kPlaces - 8) & 0xFF)) {}
  int pixel;
  int fraction;
};

// Reads a bitmap of `Pixel`s whose border goes on for ever.
template <class Pixel>
class Sampler {
 public:
  explicit Sampler(const CJXQ_DIBitmap& source)
      : pixels_(source.RowAt(0)),
        pitch_(source.pitch()),
        last_x_(source.width() - 1),
        last_y_(source.height() - 1) {}

  uint32_t Nearest(Place x, Place y) const {
    // The comparison adds 1 from the middle onwards, so a tie goes to the later pixel.
    return At(x.pixel + (x.fraction >= kSteps / 2), y.pixel + (y.fraction >= kSteps / 2));
  }

  uint32_t Linear(Place x, Place y) const {
    // LinearInside loads two pixels of four bytes in two rows without clamping, so the next pixel
    // and the next row must exist. Borders and masks take the slower way through At.
    if (sizeof(Pixel) == 4 && x.pixel >= 0 && x.pixel < last_x_ && y.pixel >= 0 && y.pixel < last_y_) {
      return LinearInside(x, y);
    }
    const auto along_row = [&](int row) {
      return Between(At(x.pixel, row), At(x.pixel + 1, row), x.fraction);
    };
    return Between(along_row(y.pixel), along_row(y.pixel + 1), y.fraction);
  }

  uint32_t Cubic(Place x, Place y) const {
    // Takes 4 by 4 pixels, from one before the place to two after it.
    const std::array<float, 4> across = CubicWeights(x), down = CubicWeights(y);
    // Starting at a half makes the cast to int below round instead of cutting off.
    F32x4 sum = F32x4{} + 0.5f;
    for (int row = 0; row < 4; ++row) {
      for (int column = 0; column < 4; ++column) {
        const auto channels = I32x4(SpreadBytes(At(x.pixel - 1 + column, y.pixel - 1 + row)));
        sum += __builtin_convertvector(channels, F32x4) * (across[column] * down[row]);
      }
    }
    // Cubic weights can be negative, so beside sharp edges the sum may leave the range of a byte.
    const auto level = [&](int channel) { return std::clamp(static_cast<int>(sum[channel]), 0, 255); };
    return MakeArgb(level(3), level(2), level(1), level(0));
  }

 private:
  uint32_t At(int x, int y) const {
    return Load<Pixel>(pixels_ + std::clamp(y, 0, last_y_) * pitch_ +
                       std::clamp(x, 0, last_x_) * sizeof(Pixel));
  }

  // All channels of two neighbours in each multiplication.
  uint32_t LinearInside(Place x, Place y) const {
    // The greatest sum is 255 * 256 + 128 = 65408, which just fits in 16 bits.
    const auto mix = [](U16x8 from, U16x8 to, uint16_t fraction) {
      return (from * uint16_t(kSteps - fraction) + to * fraction + uint16_t{kSteps / 2}) >> 8;
    };
    const uint8_t* upper = pixels_ + y.pixel * pitch_ + x.pixel * sizeof(Pixel);
    // Mixes the two rows first, for both columns at once. The right-hand result is then moved to
    // the low half to be mixed with the left one.
    const U16x8 pair = mix(LoadWidened(upper), LoadWidened(upper + pitch_), y.fraction);
    const U16x8 one = mix(pair, __builtin_shufflevector(pair, pair, 4, 5, 6, 7, 4, 5, 6, 7), x.fraction);
    return std::bit_cast<std::array<uint32_t, 2>>(__builtin_convertvector(one, U8x8))[0];
  }

  // Two channels in each multiplication.
  static uint32_t Between(uint32_t from, uint32_t to, uint32_t fraction) {
    // Every other byte is masked out to leave each product 16 bits of room. The odd channels are
    // shifted down beforehand, so their products end up in the right bytes and need no shift back.
    // Halfway from 0 to 255 gives (255 * 128 + 128) >> 8 = 128.
    constexpr uint32_t kEven = 0x00FF00FF, kHalves = 0x00800080;
    const auto mix = [&](uint32_t a, uint32_t b) {
      return (a & kEven) * (kSteps - fraction) + (b & kEven) * fraction + kHalves;
    };
    return (mix(from, to) >> 8 & kEven) | (mix(from >> 8, to >> 8) & ~kEven);
  }

  static std::array<float, 4> CubicWeights(Place place) {
    std::array<float, 4> weights;
    for (int tap = 0; tap < 4; ++tap) {
      // The distances from the place to its four pixels: for a fraction of 128 they are -1.5,
      // -0.5, 0.5 and 1.5.
      weights[tap] = static_cast<float>(CubicKernel(tap - 1 - static_cast<double>(place.fraction) / kSteps));
    }
    return weights;
  }

  const uint8_t* pixels_;
  size_t pitch_;
  int last_x_, last_y_;
};

template <class Pixel, uint32_t (Sampler<Pixel>::*Sample)(Place, Place) const>
void ResampleBy(CJXQ_DIBitmap& target, const CJXQ_DIBitmap& source, const CJXQ_FixedMatrix matrix) {
  const Sampler<Pixel> sampler(source);
  // Half a pixel beyond the source's edges still counts, so that adjoining pictures leave no seam.
  constexpr int64_t kBegin = -(int64_t{1} << kPlaces);
  const int64_t x_end = int64_t{source.width()} << kPlaces, y_end = int64_t{source.height()} << kPlaces;
  const int width = target.width();
  for (int row = 0; row < target.height(); ++row) {
    uint8_t* out = target.RowAt(row);
    int64_t x = matrix.c * row + matrix.e, y = matrix.d * row + matrix.f;
    for (int column = 0; column < width; ++column, x += matrix.a, y += matrix.b) {
      // The first pixel's centre is at 0, so a source of width 4 takes places between -1 and 4,
      // both excluded. That may mean pixel -1 or 4, which At clamps to the border.
      if (x <= kBegin || x >= x_end || y <= kBegin || y >= y_end) continue;
      Store(out + column * sizeof(Pixel), static_cast<Pixel>((sampler.*Sample)(Place(x), Place(y))));
    }
  }
}

template <class Pixel>
void ResamplePixels(CJXQ_DIBitmap& target, const CJXQ_DIBitmap& source, const CJXQ_FixedMatrix& matrix,
                    ScaleOptions options) {
  // Bicubic wins if quick is set as well.
  if (options.bicubic) return ResampleBy<Pixel, &Sampler<Pixel>::Cubic>(target, source, matrix);
  if (options.quick) return ResampleBy<Pixel, &Sampler<Pixel>::Nearest>(target, source, matrix);
  ResampleBy<Pixel, &Sampler<Pixel>::Linear>(target, source, matrix);
}

}  // namespace

void Resample(CJXQ_DIBitmap& target, const CJXQ_DIBitmap& source, const CJXQ_Matrix& target_to_source,
              ScaleOptions options) {
  CJXQ_Matrix centers = target_to_source;
  // The first shift acts before the matrix and the second after it, so that centres map to
  // centres. If the source is twice as large, target pixel 0 goes to 0.5, then 1, then 0.5: midway
  // between source pixels 0 and 1.
  centers.Translate(0.5f, 0.5f, true);
  centers.Translate(-0.5f, -0.5f);
  (source.IsMask() ? ResamplePixels<uint8_t>
                   : ResamplePixels<uint32_t>)(target, source, FixedMatrixFrom(centers, kPlaces), options);
}

}  // namespace pdf
