#pragma once

#include <map>

#include "pdf/font/fonts/fwd.h"

namespace editors {

// Files give widths such as 277.83, of which the engine keeps the whole part. Where a text is written letter
// by letter, what is lost would add up along the line.
class WidthFractions {
 public:
  explicit WidthFractions(const CJXQPDF_Font& font);

  // Returns what the engine drops of a glyph's width: 0 to 1, in thousandths of the font size.
  float Of(uint32_t code) const;

 private:
  struct Range {
    int last;
    float fraction;
  };

  const CJXQPDF_Font& font_;
  std::map<int, Range> ranges_;  // by their first code or CID
};

}  // namespace editors
