#pragma once

// Thai as fonts draw it, brought back to Thai as it is written.

#include <string_view>
#include <vector>

#include "base/wide_string.h"

constexpr bool IsPrivateUseChar(char16_t unit) { return unit >= 0xE000 && unit <= 0xF8FF; }
constexpr bool IsThaiBlockChar(char16_t unit) { return unit >= 0x0E00 && unit <= 0x0E7F; }
constexpr bool IsThaiBelowVowel(char16_t unit) { return unit >= 0x0E38 && unit <= 0x0E3A; }
constexpr bool IsThaiCombiningChar(char16_t unit) {
  return unit == 0x0E31 || (unit >= 0x0E34 && unit <= 0x0E3A) || (unit >= 0x0E47 && unit <= 0x0E4E);
}

// The standard character for a shifted mark or a letter without its tail; any other unit itself.
char16_t NormalizeThaiPresentationForm(char16_t unit);

// Splits each SARA AM into NIKHAHIT, which goes before the marks above its consonant, and SARA AA.
CJXQ_WideString DecomposeThaiSaraAm(std::u16string_view text);
// The other way round: the letter that keyboards have. `places`, if given, gets the index in `text` of each
// unit of the result.
std::u16string ComposeThaiSaraAm(std::u16string_view text, std::vector<size_t>* places = nullptr);
