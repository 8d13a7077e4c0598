#pragma once

// The operands in CMap programs.

#include <cstdint>
#include <string_view>

#include "base/ascii.h"

// "<1F>" or "31", as far as the digits go; wraps at 32 bits.
constexpr uint32_t ParseCMapCode(std::string_view word) {
  const bool is_hex = word.starts_with('<');
  const int radix = is_hex ? 16 : 10;
  uint32_t value = 0;
  for (const char c : word.substr(is_hex)) {
    const int digit = base::HexDigitValue(c);
    if (digit < 0 || digit >= radix) break;
    value = value * radix + digit;
  }
  return value;
}
