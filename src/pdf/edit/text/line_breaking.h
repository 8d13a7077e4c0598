#pragma once

// Where a line of text may end.

// Returns whether the next character never starts a line.
bool IsOpeningPunctuation(char32_t c);
bool IsLatinLetter(char32_t c);
bool IsCJKChar(char32_t c);

// Returns whether the script of the character parts its words by blanks.
bool HasBlanksBetweenWords(char32_t c);

bool CanBreakBetween(char32_t previous, char32_t current);
