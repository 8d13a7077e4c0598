#pragma once

// The loops of scaling. They trust their pointers and counts.

#include <cstdint>

#include "graphics/bitmap/scale_weights.h"

namespace pdf {

// Rows of three channels are read and written by whole words: both need this many bytes to spare.
inline constexpr size_t kScaleRowSlack = 4;

// `row` begins at the weights' source_begin; pixels have 1, 3 or 4 channels.
void ScaleRow(uint8_t* out, const uint8_t* row, int channels, const CJXQ_ScaleWeights& weights);

// A weighted sum of rows: its first term, those in between, and its last, which gives the result.
void StartRowSum(int32_t* sums, const uint8_t* row, int32_t weight, int count);
void AddToRowSum(int32_t* sums, const uint8_t* row, int32_t weight, int count);
void FinishRowSum(uint8_t* out, const int32_t* sums, const uint8_t* row, int32_t weight, int count);

// Colours are averaged by their alpha, so that what is invisible does not bleed into what shows.
void Premultiply(uint8_t* out, const uint8_t* pixels, const uint8_t* alphas, int count);
void Unpremultiply(uint8_t* out, const uint8_t* pixels, int count);

}  // namespace pdf
