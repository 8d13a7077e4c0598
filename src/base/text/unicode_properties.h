#pragma once

// Other forms of a UTF-16 character, for text that is extracted, searched or set.

#include <cstdint>
#include <string>

#include "base/text/unicode_classes.h"

// The character as it looks in right-to-left text (`mirror`: brackets and quotes face the other way),
// and then in vertical text.
char16_t GetUnicodeCharProps(char16_t c, bool mirror, bool vertical);

// The plain characters that somebody would type to find this one: "é" is "e", "ﬁ" is "fi", "½" is "1/2".
std::u16string DecomposeUnicodeChar(char16_t c);

namespace base {

// One unit for one, so that a text keeps its length.
char16_t ToLowerCase(char16_t c);

enum class ArabicMark : uint8_t {
  None,
  VowelAbove,
  VowelBelow,
  Shadda,
  QuranicAbove,
  QuranicBelow,
  SuperscriptAlef,
  Madda,
  Hamza,
};

}  // namespace base

constexpr bool IsArabicIndicDigit(char32_t c) { return base::InRange(c, 0x660, 0x669); }
base::ArabicMark ArabicMarkClass(char16_t c);

// Returns the one character that shows a shadda together with this vowel; other characters as they are.
constexpr char16_t ShaddaLigatureChar(char16_t vowel) {
  return base::InRange(vowel, 0x64C, 0x650) ? static_cast<char16_t>(vowel - 0x64C + 0xFC5E) : vowel;
}

// Returns whether it is an Arabic mark, or a presentation form of one.
bool HasArabicMarkDecomposition(char16_t c);
