#pragma once

// Where a line of text may end.

// The next character never starts a line.
bool IsOpeningPunctuation(char32_t c);
bool IsBreakPunctuation(char32_t c);
bool IsLatinLetter(char32_t c);
bool IsCJKChar(char32_t c);
bool IsCurrencySign(char32_t c);
bool IsJoiningPunctuation(char32_t c);

namespace pdf {

using LineBreakRule = bool(char32_t previous, char32_t current);

}  // namespace pdf

bool CanBreakBetween(char32_t previous, char32_t current);
