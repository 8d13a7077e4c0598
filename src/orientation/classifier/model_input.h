#pragma once

#include <vector>

#include "orientation/classifier/blob.h"
#include "orientation/classifier/model_image.h"

namespace orientation {

inline constexpr int kModelInputSide = 416;

// Makes the classifier's input: the picture in the middle of a white square, brought to 416 by 416
// values of red, green and blue from 0 to 1. The square is never made; a long receipt would need
// gigabytes for it. Each value is the mean over the area it covers, so thin strokes fade but never
// vanish. The model is trained on what this code gives.
class ModelInputMaker {
 public:
  void Make(const ModelImage& image, Blob& input);

 private:
  // How far red, green and blue lie below white. In these terms the padding is zero.
  using Ink = float __attribute__((vector_size(16)));

  // The picture's rows or columns that one row or column of the input covers.
  struct Cover {
    int first, count;
  };
  struct AxisCovers {
    std::vector<Cover> covers;
    std::vector<float> shares;  // `count` of them for each cover in turn

    void Plan(int size, int padding_before, int side);
  };

  void ReadRow(const ModelImage& image, int y);

  AxisCovers columns_, rows_;
  std::vector<Ink> picture_row_, summed_row_;
};

// The same input as if the square had been turned by a half turn.
void TurnByHalf(Blob& input);

}  // namespace orientation
