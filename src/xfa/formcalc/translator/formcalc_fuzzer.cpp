// Translates any text. The result must not grow out of proportion.

#include "base/wide_string.h"
#include "xfa/formcalc/translator/translate.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const CJXQ_WideString script = CJXQ_WideString::FromUTF8({reinterpret_cast<const char*>(data), size});
  std::u16string javascript, error;
  if (FormCalcToJavaScript(script, javascript, error) != error.empty()) __builtin_trap();
  if (javascript.size() > 2000 * (size + 1)) __builtin_trap();
  return 0;
}
