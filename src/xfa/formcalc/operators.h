#pragma once

#include <span>

#include "xfa/formcalc/runtime.h"

namespace xfa {

// "+", "and", "=" and the like, and what reduces a value; by the names that translated scripts call them.
std::span<const FormCalcFunction> GetOperators();
// "a.b[2]" and "a..b"; Translate.
std::span<const FormCalcFunction> GetAccessors();

// Returns what "foreach" walks over: each object of a list, and every other value itself.
std::vector<Value> ConcatFormCalcObjects(FormCalcArguments arguments);

}  // namespace xfa
