#pragma once

#include <span>

namespace base {

// A simplified ideograph with one of its traditional forms, which may be itself.
struct HanVariant {
  char16_t simplified, traditional;
};

// All of a simplified ideograph; none for any other character.
std::span<const HanVariant> CollectVariantEntries(char32_t simplified);

// Returns whether two ideographs are forms of the same character. A character that has only one form is no
// pair with itself.
bool IsVariantPair(char32_t a, char32_t b);

}  // namespace base
