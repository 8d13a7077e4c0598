#pragma once

#include <string>
#include <string_view>

namespace xfa {

// Returns whether the name can stand in JavaScript as it is. "class" and "a#b" can't.
bool IsJavaScriptIdentifier(std::u16string_view name);

// The JavaScript variable for a FormCalc name, which may be any word: a field called "new", "!data" or
// "net:sum".
std::u16string JavaScriptName(std::u16string_view name);

// The inverse: what a script means by a global name that it reads or writes.
std::u16string FormCalcName(std::u16string_view javascript_name);

}  // namespace xfa
