#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/wide_string.h"

class CXFA_FMSimpleExpression;

namespace xfa {

inline constexpr std::u16string_view kRuntime = u"varko_xfa_formcalc_runtime.";
// Holds what the function returns: the value of its last statement.
inline constexpr std::u16string_view kReturnValue = u"varko_xfa_formcalc_runtime_func_return_value";

// The translation while it is being written.
class JavaScriptText {
 public:
  // Writes texts and expressions one after the other.
  template <class... Parts>
  void Write(const Parts&... parts) {
    (Put(parts), ...);
  }

  // Calls a member of the runtime: Call(u"plus_operator", left, right)
  template <class First, class... Rest>
  void Call(std::u16string_view member, const First& first, const Rest&... rest) {
    Write(kRuntime, member, u"(", first);
    (Write(u", ", rest), ...);
    Write(u")");
  }

  // Each loop that needs variables of its own takes a number for them, from 0 on.
  int TakeLoopNumber() { return loop_count_++; }

  std::u16string Take() { return std::move(text_); }

 private:
  void Put(std::u16string_view text) { text_ += text; }
  void Put(const CXFA_FMSimpleExpression& expression);

  std::u16string text_;
  int loop_count_ = 0;
};

// A string literal of JavaScript that holds just this text.
std::u16string QuoteForJavaScript(std::u16string_view text);

}  // namespace xfa
