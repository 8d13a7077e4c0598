#pragma once

#include "base/text/unicode_classes.h"
#include "base/text/unicode_records.h"
#include "layout/basics/orientation.h"

namespace layout {

// Returns which way upright text with this character runs; no direction for a character that fits in either
// way.
inline PageDirection CharOrientationCode(char32_t c) {
  using enum base::BidiClass;
  constexpr char32_t kArabicComma = 0x60C;
  // clang-format off
  switch (GetUnicodeBidiClass(c)) {
    case L: case LRE: case LRO: case LRI: case EN: case ES: case ET: case AN: case CS: case ON:
      return c == kArabicComma ? PageDirection::kLeft : PageDirection::kRight;
    case R: case AL: case RLE: case RLO: case RLI:
      return PageDirection::kLeft;
    case NSM:
      return IsArabicChar(c) ? PageDirection::kLeft : IsThaiChar(c) ? PageDirection::kRight : PageDirection{};
    default:
      return {};
  }
  // clang-format on
}

}  // namespace layout
