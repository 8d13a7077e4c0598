#pragma once

// Small picture files for tests.

#include <string>
#include <string_view>
#include <vector>

#include "graphics/bitmap/fwd.h"

namespace test {

// A PNG file of 2 by 1 pixels.
struct TinyPng {
  int color_type = 0;
  int bits = 8;
  std::string_view row;           // packed samples, in hexadecimal like the next two
  std::string_view palette = {};  // red, green, blue
  std::string_view palette_alpha = {};
  bool interlaced = false;

  std::string Build() const;
};

std::string FromHex(std::string_view hex);

// Row by row. Of a mask only the alpha.
std::vector<pdf::Argb> PixelsOf(const CJXQ_DIBSource& source);

}  // namespace test
