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

namespace pdf {

// What can part a label from its text. The second is as wide as an ideograph.
inline constexpr std::u16string_view kLabelBlanks = u" \u3000";

// Labels of one list look alike: "0." stands for "12.", "(a)" for "(iv)", and "0.0" for "3.12".
std::u16string LabelForm(std::u16string_view label);
// Returns what a list counts with: '0', 'a' or 'A', also for Roman numbers; '*' if it has bullets.
char16_t LabelKind(std::u16string_view label);
// Returns how long the number of a section is with which a paragraph begins, such as "3.2." or "2.9.10".
size_t FindSectionNumber(std::u16string_view paragraph);
// Returns how long the number is that a paragraph such as "10.Questions" or "2)Ropes" begins with.
size_t FindTouchingNumber(std::u16string_view paragraph);
// Documents mix "8.3." and "8.4" in one list.
bool EndsWithSpareDot(std::u16string_view label);
std::u16string_view WithoutSpareDot(std::u16string_view label);
// Returns whether somebody who typed the word at the start of an item meant it for a label, though the item
// has one. "3. A. Smith", "3. 24.12." and "3. 5.5 kg" are text.
bool IsLabelToo(std::u16string_view word, std::u16string_view label, std::u16string_view label_above);

}  // namespace pdf
