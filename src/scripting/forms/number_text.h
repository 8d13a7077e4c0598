#pragma once

#include <string_view>

namespace scripting {

struct NumberText {
  double number = 0;
  // The text is a number as a whole. Else `number` is what could be made of it.
  bool is_number = false;
  bool has_point = false, has_sign = false, has_exponent = false;
};

// Reads numbers as users type them: "1,5" is 1.5, "$7" is 7.
NumberText TextToNumber(std::u16string_view text);

}  // namespace scripting
