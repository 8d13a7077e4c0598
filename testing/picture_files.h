#pragma once

// Small picture files for tests.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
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
  std::string_view color_profile = {};

  std::string Build() const;
};

// A photo of 32 by 16 pixels with four grey corners. It is stored as 1 and 2 above 3 and 4.
struct CornerPhoto {
  int orientation = 1;            // as in Exif
  std::string_view corners = {};  // as one must see them, row by row

  std::string Build() const;
  static std::string CornersOf(const CJXQ_DIBSource& picture, CJXQ_IntRect area);
};
inline constexpr CornerPhoto kPhotosOfAllTurns[] = {{1, "1234"}, {2, "2143"}, {3, "4321"}, {4, "3412"},
                                                    {5, "1324"}, {6, "3142"}, {7, "4231"}, {8, "2413"}};

// Puts a segment right behind the start marker of a JPEG file.
std::string WithJpegSegment(std::string jpeg, char marker, std::string_view content);

// sRGB's primaries, with its own curve or a plain power.
std::string RgbProfile(std::optional<double> gamma);

std::string FromHex(std::string_view hex);

// Row by row. Of a mask only the alpha.
std::vector<pdf::Argb> PixelsOf(const CJXQ_DIBSource& source);

}  // namespace test
