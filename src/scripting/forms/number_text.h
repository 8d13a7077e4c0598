#pragma once

#include <string_view>

#include "pdf/form/model/fwd.h"

namespace scripting {

struct NumberText {
  double number = 0;
  // The text is a number as a whole. Else `number` is what could be made of it.
  bool is_number = false;
  bool has_point = false, has_sign = false, has_exponent = false;
};

// Reads numbers as users type them: "1,5" is 1.5, "$7" is 7, "+2" is 2.
NumberText TextToNumber(std::u16string_view text);

// The same for a text that stands in the field. There, "1,200" is 1200 and "1,234.56" is 1234.56, unless the
// field's own format has a comma before the decimals; "1,5" stays 1.5, and "0,125" 0.125.
NumberText ReadFieldNumber(const CJXQPDF_FormField& field, std::u16string_view text);

}  // namespace scripting
