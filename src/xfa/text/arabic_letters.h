#pragma once

#include "base/wide_string.h"

namespace xfa {

// Replaces Arabic letters by the forms that they take between their neighbours. Text in reading order.
CJXQ_WideString JoinArabicLetters(CJXQ_WideView text);

}  // namespace xfa
