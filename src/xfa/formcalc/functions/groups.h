#pragma once

// The built-in functions of FormCalc, by subject.

#include <span>

#include "xfa/formcalc/function.h"

namespace xfa {

std::span<const FormCalcFunction> GetArithmeticFunctions();
std::span<const FormCalcFunction> GetDateFunctions();
std::span<const FormCalcFunction> GetMoneyFunctions();
std::span<const FormCalcFunction> GetChoiceFunctions();
std::span<const FormCalcFunction> GetUnitFunctions();
std::span<const FormCalcFunction> GetTextFunctions();
std::span<const FormCalcFunction> GetPictureFunctions();
std::span<const FormCalcFunction> GetRequestFunctions();

// "One Hundred Twenty-three"; with the unit and the cents as `format` 1 and 2 ask.
CJXQ_WideString NumberToWords(double number, int format);
// `kind` is "html", "xml" or, for anything else, addresses of the web.
CJXQ_WideString DecodeText(CJXQ_WideString text, std::optional<CJXQ_WideString> kind);
CJXQ_WideString EncodeText(CJXQ_WideString text, std::optional<CJXQ_WideString> kind);

}  // namespace xfa
