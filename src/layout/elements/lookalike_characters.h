#pragma once

// Characters that differ in their code but hardly in their look: a fullwidth letter and its ASCII form, a
// Cyrillic and a Latin "o", zero and "O".

#include <string_view>

namespace layout {

// All spaces become one, and fullwidth forms ASCII.
char16_t FoldCharForMatch(char16_t c);

// Both take a character for its lookalike, and that one for its own: "0" for "O" for "o". Only the second
// answers the same when its arguments are exchanged. Two empty texts match.
bool CharsMatchFolded(char16_t a, char16_t b);
bool FirstCharsMatchFolded(std::u16string_view a, std::u16string_view b);

}  // namespace layout
