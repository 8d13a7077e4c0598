// All built-in functions of FormCalc, found by their names.

#include <algorithm>

#include "xfa/formcalc/functions/groups.h"
#include "xfa/formcalc/operators.h"

// Collects pointers to the entries, not copies, so the arrays behind the groups must outlive the
// result.
std::vector<const xfa::FormCalcFunction*> xfa::GetFormCalcFunctions() {
  std::vector<const FormCalcFunction*> functions;
  for (const std::span<const FormCalcFunction> group :
       {GetArithmeticFunctions(), GetDateFunctions(), GetMoneyFunctions(), GetChoiceFunctions(),
        GetUnitFunctions(), GetTextFunctions(), GetPictureFunctions(), GetRequestFunctions(), GetOperators(),
        GetAccessors()}) {
    for (const FormCalcFunction& function : group) functions.push_back(&function);
  }
  return functions;
}

// The list is built on the first call and kept. The search is linear and minds case. If two
// entries shared a name, the one from the earlier group would win. An unknown name gives null.
const xfa::FormCalcFunction* xfa::FindFormCalcFunction(std::u16string_view name) {
  static const std::vector<const FormCalcFunction*> functions = GetFormCalcFunctions();
  const auto found = std::ranges::find(functions, name, &FormCalcFunction::name);
  return found == functions.end() ? nullptr : *found;
}
