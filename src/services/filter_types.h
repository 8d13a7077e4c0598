#pragma once

// What goes into filters and what comes out.

#include "base/bytes.h"

namespace pdf {

struct Decoded {
  base::Bytes data;
  size_t consumed = 0;  // bytes of the input, its end marker included
};

struct PredictorParameters {
  int predictor = 0;  // 2: TIFF; from 10: PNG
  int colors = 1;
  int bits_per_component = 8;
  int columns = 1;
};

struct FaxParameters {
  int k = 0;  // below 0: Group 4; 0: Group 3, one-dimensional; above: Group 3, mixed
  bool end_of_line = false;
  bool encoded_byte_align = false;
  bool black_is_1 = false;
  int columns = 1728;
  int rows = 0;  // 0: not known
};

}  // namespace pdf
