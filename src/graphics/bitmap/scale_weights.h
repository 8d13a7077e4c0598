#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "graphics/bitmap/bitmap.h"

// For a run of target positions along one axis: which source pixels make each, and by how much.
// Every position has the same number of taps, some of them 0, so that loops over them never branch.
class CJXQ_ScaleWeights {
 public:
  static constexpr int kBits = 16;
  static constexpr int32_t kWhole = 1 << kBits;  // what the weights of a position add up to

  // Positions [begin, end) of `dest_length`, which mirrors if it is negative.
  CJXQ_ScaleWeights(int dest_length, int begin, int end, int source_length, pdf::ScaleOptions options);

  int size() const { return static_cast<int>(firsts_.size()); }
  int taps() const { return taps_; }
  // The source pixels that are needed at all.
  int source_begin() const { return source_begin_; }
  int source_count() const { return source_count_; }
  // Returns for each position its first tap, counted from source_begin.
  std::span<const int> firsts() const { return firsts_; }
  const int32_t* weights(int position) const {
    return weights_.data() + static_cast<size_t>(position) * taps_;
  }

  bool IsIdentity() const { return is_identity_; }

 private:
  int taps_ = 1;
  int source_begin_ = 0;
  int source_count_ = 0;
  bool is_identity_ = false;
  std::vector<int> firsts_;
  std::vector<int32_t> weights_;
};

namespace pdf {

// This is cubic convolution with a slope of -1 at distance 1.
double CubicKernel(double distance);

}  // namespace pdf
