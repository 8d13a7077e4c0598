#pragma once

// A script that does nothing but call one function, such as AFNumber_Format(2, 0, 0, 0, "$", true);

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace editors {

// Each UTF-16 unit as a script may write it: "\u20ac" for the euro sign.
std::u16string EscapeUnicodeText(std::u16string_view text);

class ScriptCall {
 public:
  // Finds the function's call within a script. Nothing if it is not there, or never ends.
  static std::optional<ScriptCall> Find(std::u16string_view script, std::string_view function);
  // The name that the script begins with, up to its first bracket; empty without one.
  static std::u16string_view FirstFunction(std::u16string_view script);

  explicit ScriptCall(std::string_view function) : function_(function) {}

  ScriptCall& Add(int number);
  ScriptCall& Add(bool value);
  ScriptCall& Quote(std::u16string_view text);  // whatever is in it, it stays a text
  ScriptCall& QuoteEscaped(std::u16string_view text);
  std::u16string GetText() const;

  size_t size() const { return arguments_.size(); }
  std::optional<int> GetNumber(size_t index, int most) const;  // from 0 on
  std::optional<bool> GetFlag(size_t index) const;
  std::optional<std::u16string> GetText(size_t index) const;

 private:
  std::string function_;
  std::vector<std::u16string> arguments_;  // as they are written
};

}  // namespace editors
