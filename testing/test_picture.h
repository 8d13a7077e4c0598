#pragma once

// Key-colour pictures as text, a character for each pixel:
//
//   '.' blank    'T' text    'G' graphic    '#' rule    '+' text and rule    '*' any other mixture

#include <string>
#include <vector>

#include "layout/elements/layers/layer_bitmap.h"

namespace test {

using PictureRows = std::vector<std::string>;

// '*' is read as all three.
inline layout::LayerBitmap KeyPicture(const PictureRows& rows) {
  layout::LayerBitmap bitmap =
      layout::CreateLayerBitmap(static_cast<int>(rows.front().size()), static_cast<int>(rows.size()));
  const layout::KeyBitmap picture = *bitmap;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      const char c = rows[y].at(x);
      if (c == 'T' || c == '+' || c == '*') picture.Mark({x, y, 1, 1}, layout::kKeyText);
      if (c == '#' || c == '+' || c == '*') picture.Mark({x, y, 1, 1}, layout::kKeyRule);
      if (c == 'G' || c == '*') picture.Mark({x, y, 1, 1}, layout::kKeyGraphic);
    }
  }
  return bitmap;
}

inline PictureRows RowsOf(const layout::KeyBitmap& picture) {
  PictureRows rows(picture.height());
  for (int y = 0; y < picture.height(); ++y) {
    for (const layout::Argb pixel : picture.Row(y)) {
      rows[y] += ".T#+G***"[layout::IsTextPixel(pixel) + 2 * layout::IsRulePixel(pixel) +
                            4 * layout::IsGraphicPixel(pixel)];
    }
  }
  return rows;
}

}  // namespace test
