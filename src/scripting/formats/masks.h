#pragma once

// Postal codes, telephone numbers and the like: "(999) 999-9999".

#include <string_view>

#include "base/wide_string.h"
#include "pdf/interaction/field_event.h"

namespace scripting {

// The formats that forms name by a number: 0 zip code, 1 zip code + 4, 2 telephone, 3 social security.

// Puts the characters of `source` into the mask, until they are used up:
//   9 a digit   A a letter   X a digit or a letter   ? anything   * all the rest   < > lower or upper case
// What does not fit is left out. "=" and "\" stand for nothing, other characters for themselves.
CJXQ_WideString ApplyMask(std::u16string_view mask, std::u16string_view source);
CJXQ_WideString FormatSpecial(int kind, std::u16string_view value);

// While something is typed, masks mean: 9 a digit, A a letter, O a digit or a letter, X anything.
std::u16string_view SpecialKeystrokeMask(int kind, size_t length);

enum class MaskAnswer { Accepted, Refused, Invalid, TooLong };  // the user is told of the last two

// Checks what is being typed or committed. The signs of the mask are written for the user: before a letter or
// digit that is typed in their place, and instead of any other sign. A mask of signs alone checks nothing.
MaskAnswer CheckAgainstMask(CPDFSDK_FieldActionData& event, std::u16string_view mask);

}  // namespace scripting
