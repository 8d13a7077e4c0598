/*
 * Works out which source pixels make up each target position along one axis, and with what
 * fixed-point weights. The constructor chooses one filter from the scale, then visits the
 * positions twice: first to find the largest number of taps and the source range in use, then to
 * fill the table, whose size depends on both. Both passes derive the same Footprint.
 */
#include "graphics/bitmap/scale_weights.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace {

enum class Filter { Nearest, Linear, Cubic, Average };

Filter ChooseFilter(double scale, pdf::ScaleOptions options) {
  // `scale` is source pixels per target pixel, so above 1 the picture shrinks and is averaged,
  // whatever smoothing was asked for short of none.
  if (options.no_smoothing || scale == 1) return Filter::Nearest;
  if (scale > 1) return Filter::Average;
  return options.bicubic ? Filter::Cubic : options.bilinear ? Filter::Linear : Filter::Nearest;
}

// The source pixels under one target pixel, which spans [low, high) of the source. They may lie beyond its
// ends.
struct Footprint {
  Footprint(Filter filter, double low, double high) : filter(filter), low(low), high(high) {
    if (filter == Filter::Average) {
      // A span of [1.5, 3) touches pixels 1 and 2, and Share gives them 1/3 and 2/3.
      first = base::FloorToInt(low);
      last = base::CeilToInt(high) - 1;
    } else if (filter == Filter::Nearest) {
      first = last = base::FloorToInt(Center());
    } else {
      const int reach = filter == Filter::Cubic ? 2 : 1;
      // Takes the `reach` nearest pixel centres on either side. For a linear centre of 2.25 these
      // are pixels 1 and 2, with shares 0.25 and 0.75.
      last = base::FloorToInt(Center() - 0.5) + reach;
      first = last - 2 * reach + 1;
    }
  }

  double Center() const { return (low + high) / 2; }

  double Share(int pixel) const {
    const double distance = std::abs(pixel + 0.5 - Center());
    if (filter == Filter::Linear) return 1 - distance;
    if (filter == Filter::Cubic) return pdf::CubicKernel(distance);
    if (filter == Filter::Nearest) return 1;
    return (std::min<double>(high, pixel + 1) - std::max<double>(low, pixel)) / (high - low);
  }

  Filter filter;
  double low, high;
  int first, last;
};

}  // namespace

CJXQ_ScaleWeights::CJXQ_ScaleWeights(int dest_length, int begin, int end, int source_length,
                                     pdf::ScaleOptions options)
    : is_identity_(dest_length == source_length), firsts_(end - begin) {
  const double length = std::abs(static_cast<double>(dest_length));
  const Filter filter = ChooseFilter(source_length / length, options);
  const auto footprint = [&](int index) {
    // For a mirrored length of -10, position 0 reads where position 9 would.
    const double position = dest_length < 0 ? length - 1 - begin - index : begin + index;
    return Footprint(filter, position * source_length / length, (position + 1) * source_length / length);
  };
  // Pixels beyond the ends count as the edge pixel.
  const auto inside = [&](int pixel) { return std::clamp(pixel, 0, source_length - 1); };

  source_begin_ = source_length;
  int source_end = 0;
  for (int index = 0; index < size(); ++index) {
    const Footprint under = footprint(index);
    taps_ = std::max(taps_, inside(under.last) - inside(under.first) + 1);
    source_begin_ = std::min(source_begin_, inside(under.first));
    source_end = std::max(source_end, inside(under.last) + 1);
  }
  source_count_ = source_end - source_begin_;

  weights_.resize(firsts_.size() * taps_);
  for (int index = 0; index < size(); ++index) {
    const Footprint under = footprint(index);
    // Near the end the first tap moves back, so that all taps_ reads stay inside the source range;
    // the unused ones keep weight 0.
    const int first = std::min(inside(under.first), source_end - taps_);
    firsts_[index] = first - source_begin_;
    // Rounding the running sum keeps the total exact, so that plain areas stay as they are.
    double sum = 0;
    int32_t given = 0;
    for (int pixel = under.first; pixel <= under.last; ++pixel) {
      sum += under.Share(pixel);
      const int32_t due = pixel == under.last ? kWhole : base::RoundToInt(sum * kWhole);
      // Adds rather than assigns, since several pixels clamped to an edge share one tap. Three
      // equal shares become 21845, 21846 and 21845, in total 65536.
      weights_[static_cast<size_t>(index) * taps_ + (inside(pixel) - first)] += due - given;
      given = due;
    }
  }
}

double pdf::CubicKernel(double distance) {
  const double t = std::abs(distance);
  if (t < 1) return 1 + t * t * (t - 2);
  // Negative between 1 and 2, for instance -0.125 at 1.5; this is where the overshoot comes from.
  return t < 2 ? 4 + t * (t * (5 - t) - 8) : 0;
}
