#pragma once

// The labels of lists: 2 to 10 are bullets, 13 to 18 numbers or letters. Other kinds have none.

#include <string>
#include <string_view>

constexpr bool IsBulletKind(int list_kind) { return list_kind >= 2 && list_kind <= 10; }
constexpr bool IsNumberKind(int list_kind) { return list_kind >= 13 && list_kind <= 18; }

// Returns what can be the bullet of a kind, the best first: signs of Wingdings, then those of ordinary fonts
// for machines without it. Empty for other kinds.
std::u16string GetBulletSigns(int list_kind);
// Counts from 0: "1.", "a." or "A)" is the first.
std::u16string GetNumberLabelText(int list_kind, int number);
// Returns how many characters at the start of a paragraph can be a label of the kind.
size_t FindNumberLabel(int list_kind, std::u16string_view paragraph);
// Returns the label of the item below: the same bullet, or the next number. Empty if that can't be told. The
// label above tells whether "i." and "v." are letters or Roman numbers.
std::u16string GetNextLabel(std::u16string_view label, std::u16string_view above);
