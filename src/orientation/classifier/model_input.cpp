/*
 * Resamples a picture into the network's square input by area averages, one axis at a time. A plan
 * for each axis lists the picture pixels under each input pixel and their shares. Make adds up the
 * covered rows into one row of ink, then adds that up across the columns and subtracts it from
 * white, so padding costs nothing.
 */
#include "orientation/classifier/model_input.h"

#include <algorithm>
#include <cstdint>
#include <tuple>

namespace orientation {

namespace {

constexpr int kColors = 3;

}  // namespace

void ModelInputMaker::AxisCovers::Plan(int size, int padding_before, int side) {
  covers.clear();
  shares.clear();
  // In these units a picture pixel is kModelInputSide long and an input pixel `side`: all edges are whole.
  const int64_t picture_end = int64_t{size} * kModelInputSide;
  for (int64_t i = 0; i < kModelInputSide; ++i) {
    const int64_t start = i * side - int64_t{padding_before} * kModelInputSide;
    const int64_t end = std::min(start + side, picture_end);
    // A cover wholly in the padding gets no pixels and no shares. For a width of 416 in a square
    // of 832, the padding before is 208: input pixel 104 starts at 104 * 832 - 208 * 416 = 0 and
    // takes pixels 0 and 1 with shares of 416 / 832 = 0.5.
    int64_t position = std::max<int64_t>(start, 0);
    Cover& cover = covers.emplace_back(Cover{static_cast<int>(position / kModelInputSide), 0});
    for (; position < end; ++cover.count) {
      const int64_t next = std::min((position / kModelInputSide + 1) * kModelInputSide, end);
      shares.push_back(static_cast<float>(next - position) / static_cast<float>(side));
      position = next;
    }
  }
}

void ModelInputMaker::ReadRow(const ModelImage& image, int y) {
  using Channels = int32_t __attribute__((vector_size(16)));
  for (int x = 0; x < image.width(); ++x) {
    const uint32_t pixel = image.GetPixel(x, y);
    // The complement of a colour byte is 255 minus it. Opaque black gives 255 * 255 / (255 * 255)
    // = 1, and a transparent pixel gives 0, which is white.
    const auto darkness = static_cast<int32_t>(~pixel);
    const Channels ink = Channels{darkness >> 16, darkness >> 8, darkness, 0} & 0xFF;
    picture_row_[x] =
        __builtin_convertvector(ink, Ink) * (static_cast<float>(pixel >> 24) * (1.0f / (255 * 255)));
  }
}

void ModelInputMaker::Make(const ModelImage& image, Blob& input) {
  std::ignore = input.Reshape({kModelInputSide, kModelInputSide, kColors});
  // The 1 keeps the shares' divisor above zero for an empty picture, which comes out all white.
  const int side = std::max({image.width(), image.height(), 1});
  columns_.Plan(image.width(), (side - image.width()) / 2, side);
  rows_.Plan(image.height(), (side - image.height() + 1) / 2, side);
  picture_row_.resize(image.width());

  float* value = input.Values().data();
  const float* row_share = rows_.shares.data();
  int row_read = -1;
  for (const Cover& rows : rows_.covers) {
    summed_row_.assign(image.width(), Ink{});
    for (int y = rows.first; y < rows.first + rows.count; ++y) {
      // Neighbouring covers can share a picture row, above all when enlarging, so the last one
      // read is kept.
      if (y != row_read) ReadRow(image, row_read = y);
      const float share = *row_share++;
      for (size_t x = 0; x < summed_row_.size(); ++x) summed_row_[x] += picture_row_[x] * share;
    }

    const float* column_share = columns_.shares.data();
    for (const Cover& columns : columns_.covers) {
      Ink light = Ink{} + 1;
      for (int x = columns.first; x < columns.first + columns.count; ++x)
        light -= summed_row_[x] * *column_share++;
      for (int color = 0; color < kColors; ++color) *value++ = light[color];
    }
  }
}

void TurnByHalf(Blob& input) {
  const std::span<float> values = input.Values();
  // Reversing all values turns rows and columns at once, but also each pixel's colours: r1 g1 b1
  // r2 g2 b2 becomes b2 g2 r2 b1 g1 r1.
  std::ranges::reverse(values);
  for (size_t i = 0; i < values.size(); i += kColors) std::swap(values[i], values[i + 2]);  // red first again
}

}  // namespace orientation
