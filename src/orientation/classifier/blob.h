#pragma once

#include <cstddef>
#include <memory>
#include <span>

namespace orientation {

struct Shape {
  int width = 0, height = 1, channels = 1;
  int dimensions = 3;  // 1: a row; 2: rows; 3: channels of rows

  static Shape Row(int width) { return {width, 1, 1, 1}; }
  static Shape Matrix(int width, int height) { return {width, height, 1, 2}; }

  size_t Pixels() const { return static_cast<size_t>(width) * height; }
  size_t Count() const { return Pixels() * channels; }
  bool operator==(const Shape&) const = default;
};

// The values that flow from layer to layer. The channels of a pixel lie side by side, which is
// what the convolutions' vectors want. A blob keeps its memory when it changes shape.
class Blob {
 public:
  // Leaves the values undefined. False for a shape that is empty or unreasonably large.
  [[nodiscard]] bool Reshape(const Shape& shape);
  [[nodiscard]] bool CopyFrom(const Blob& other);

  const Shape& shape() const { return shape_; }
  std::span<float> Values() { return {values_.get(), shape_.Count()}; }
  std::span<const float> Values() const { return {values_.get(), shape_.Count()}; }

  float& At(int channel, int y, int x) { return Values()[Index(channel, y, x)]; }
  float At(int channel, int y, int x) const { return Values()[Index(channel, y, x)]; }

  // Values are counted channel after channel, row after row.
  float& InReadingOrder(size_t n) { return Values()[ReadingIndex(n)]; }
  float InReadingOrder(size_t n) const { return Values()[ReadingIndex(n)]; }

 private:
  struct FreeAligned {
    void operator()(float* values) const;
  };

  size_t Index(int channel, int y, int x) const {
    return (static_cast<size_t>(y) * shape_.width + x) * shape_.channels + channel;
  }
  size_t ReadingIndex(size_t n) const { return n % shape_.Pixels() * shape_.channels + n / shape_.Pixels(); }

  Shape shape_;
  std::unique_ptr<float[], FreeAligned> values_;
  size_t capacity_ = 0;
};

}  // namespace orientation
