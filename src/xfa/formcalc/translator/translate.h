#pragma once

#include <string>
#include <string_view>

// Form scripts written in FormCalc run as JavaScript: they are translated as a whole. The JavaScript leaves
// nearly all work to an object named "varko_xfa_formcalc_runtime", which knows how FormCalc treats null,
// text, numbers and the objects of a form. Its value is that of the last statement.
//
// Returns false, with a message in `error`, for a script that can't be translated. `javascript` is then
// empty.
bool FormCalcToJavaScript(std::u16string_view source, std::u16string& javascript, std::u16string& error);
