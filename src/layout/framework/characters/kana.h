#pragma once

#include <algorithm>
#include <string_view>

#include "base/text/unicode_classes.h"

namespace layout {

// Returns whether it is the syllables that Japanese readings are written in, and nothing else.
inline bool IsKanaText(std::u16string_view text) {
  constexpr char16_t kFirst = u'\u3041', kLast = u'\u30FF';
  return !text.empty() &&
         std::ranges::all_of(text, [](char16_t c) { return base::InRange(c, kFirst, kLast); });
}

}  // namespace layout
