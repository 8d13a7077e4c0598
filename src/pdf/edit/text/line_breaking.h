#pragma once

// Where a line of text may end.

#include <string_view>
#include <vector>

// Returns whether the next character never starts a line.
bool IsOpeningPunctuation(char32_t c);
bool IsLatinLetter(char32_t c);
bool IsCJKChar(char32_t c);

// Returns whether the script of the character parts its words by blanks.
bool HasBlanksBetweenWords(char32_t c);

// Between words of scripts without blanks, only FindWordStarts can tell.
bool CanBreakBetween(char32_t previous, char32_t current);

// Returns whether the script has no blanks between words, and no signs that are words by themselves.
bool IsInScriptWithoutBlanks(char32_t c);

// Asks a dictionary where lines of text in such scripts may begin. One for each unit; none if the text has
// nothing in them.
std::vector<bool> FindWordStarts(std::u16string_view text);
