#pragma once

#include <algorithm>
#include <string_view>

#include "base/text/unicode_classes.h"

namespace layout {

constexpr bool IsKana(char32_t c) { return base::InRange(c, U'\u3041', U'\u30FF'); }

// Returns whether it is the syllables that Japanese readings are written in, and nothing else.
inline bool IsKanaText(std::u16string_view text) {
  return !text.empty() && std::ranges::all_of(text, IsKana);
}

}  // namespace layout
