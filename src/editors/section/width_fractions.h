#pragma once

#include <cstdint>
#include <map>

#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/fwd.h"

namespace editors {

// Files give widths such as 277.83, of which the engine keeps the whole part. Where a text is written letter
// by letter, what is lost would add up along the line.
class WidthFractions {
 public:
  // Returns thousandths of the font size, -1 to 1.
  float Of(const CJXQPDF_Font& font, uint32_t code);

 private:
  struct Range {
    int last;
    float fraction;
  };
  using Ranges = std::map<int, Range>;  // by their first CID

  static Ranges ReadRanges(const CJXQPDF_Array& widths);

  // Thousands of fonts may share one list of a million widths.
  std::map<const CJXQPDF_Array*, Ranges> by_list_;
};

}  // namespace editors
