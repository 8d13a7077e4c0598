#pragma once

// Web addresses that go on in the next line.

#include <string_view>

namespace base {

// Returns whether it is one of the characters that parts of an address are joined with.
bool IsUrlPunctuation(char16_t c);

// Returns whether the address `above`, which ends its line, goes on with the first word of the next one.
// Where both may be whole, such as "http://example.org/" and "tools", what stands `behind` the word decides.
bool AddressGoesOnWith(std::u16string_view above, std::u16string_view word, std::u16string_view behind);

}  // namespace base
