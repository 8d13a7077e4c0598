#pragma once

#include "base/text/unicode_classes.h"

namespace base {

// "ff", "fi" and their like, each drawn as one character.
constexpr bool IsLatinLigature(char16_t unit) { return InRange(unit, 0xFB00, 0xFB06); }

// Ligatures, and the shapes that Hebrew and Arabic letters take among their neighbours. DecomposeUnicodeChar
// tells which letters they stand for.
constexpr bool IsPresentationForm(char16_t unit) {
  return InRange(unit, 0xFB00, 0xFDFF) || InRange(unit, 0xFE70, 0xFEFE);
}

// Many fonts name the radical that looks like an ideograph, such as U+2F64 for 用. The one for a door has
// three shapes to choose from.
constexpr bool IsInPlaceOfIdeograph(char16_t unit) {
  constexpr char16_t kDoorRadical = 0x2F3E;
  return InRange(unit, 0x2F00, 0x2FD5) && unit != kDoorRadical;
}

}  // namespace base
