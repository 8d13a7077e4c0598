#include "editors/form_fields/script_call.h"

#include <cstdio>

#include "base/ascii.h"
#include "base/number_text.h"

namespace editors {
namespace {

std::u16string Widen(std::string_view ascii) { return {ascii.begin(), ascii.end()}; }

std::u16string_view StripBlanks(std::u16string_view text) {
  while (text.starts_with(u' ')) text.remove_prefix(1);
  while (text.ends_with(u' ')) text.remove_suffix(1);
  return text;
}

bool IsQuote(char16_t unit) { return unit == u'"' || unit == u'\''; }

std::optional<char16_t> ParseHexUnit(std::u16string_view digits) {
  if (digits.size() != 4) return std::nullopt;
  unsigned value = 0;
  for (const char16_t digit : digits) {
    if (base::HexDigitValue(digit) < 0) return std::nullopt;
    value = value * 16 + static_cast<unsigned>(base::HexDigitValue(digit));
  }
  return static_cast<char16_t>(value);
}

}  // namespace

std::u16string EscapeUnicodeText(std::u16string_view text) {
  std::u16string escaped;
  for (const char16_t unit : text) {
    char escape[8];
    std::snprintf(escape, sizeof escape, "\\u%04x", static_cast<unsigned>(unit));
    escaped += Widen(escape);
  }
  return escaped;
}

std::u16string_view ScriptCall::FirstFunction(std::u16string_view script) {
  const size_t bracket = script.find(u'(');
  return bracket == std::u16string_view::npos ? std::u16string_view() : script.substr(0, bracket);
}

std::optional<ScriptCall> ScriptCall::Find(std::u16string_view script, std::string_view function) {
  const std::u16string start = Widen(function) + u"(";
  const size_t at = script.find(start);
  if (at == std::u16string_view::npos) return std::nullopt;
  ScriptCall call(function);
  std::u16string argument;
  char16_t quote = 0;
  for (size_t i = at + start.size(); i < script.size(); ++i) {
    const char16_t unit = script[i];
    if (quote == 0 && (unit == u',' || unit == u')')) {
      const std::u16string_view written = StripBlanks(argument);
      if (unit == u',' || !written.empty() || !call.arguments_.empty()) call.arguments_.emplace_back(written);
      if (unit == u')') return call;
      argument.clear();
      continue;
    }
    argument += unit;
    if (quote != 0 && unit == u'\\' && i + 1 < script.size()) {
      argument += script[++i];
    } else if (quote != 0 ? unit == quote : IsQuote(unit)) {
      quote = quote != 0 ? u'\0' : unit;
    }
  }
  return std::nullopt;
}

ScriptCall& ScriptCall::Add(int number) {
  arguments_.push_back(Int64ToWideText(number));
  return *this;
}

ScriptCall& ScriptCall::Add(bool value) {
  arguments_.emplace_back(value ? u"true" : u"false");
  return *this;
}

ScriptCall& ScriptCall::Quote(std::u16string_view text) {
  std::u16string escaped;
  for (const char16_t unit : text) {
    const bool is_plain = unit >= u' ' && unit < 0x7F && !IsQuote(unit) && unit != u'\\';
    escaped += is_plain ? std::u16string(1, unit) : EscapeUnicodeText({&unit, 1});
  }
  return QuoteEscaped(escaped);
}

ScriptCall& ScriptCall::QuoteEscaped(std::u16string_view text) {
  arguments_.push_back(u'"' + std::u16string(text) + u'"');
  return *this;
}

std::u16string ScriptCall::GetText() const {
  std::u16string text = Widen(function_) + u"(";
  for (size_t i = 0; i < size(); ++i) text += (i == 0 ? u"" : u", ") + arguments_[i];
  return text + u");";
}

std::optional<int> ScriptCall::GetNumber(size_t index, int most) const {
  if (index >= size() || arguments_[index].empty() || arguments_[index].size() > 2) return std::nullopt;
  int number = 0;
  for (const char16_t digit : arguments_[index]) {
    if (!base::IsAsciiDigit(digit)) return std::nullopt;
    number = number * 10 + (digit - u'0');
  }
  return number <= most ? std::optional(number) : std::nullopt;
}

std::optional<bool> ScriptCall::GetFlag(size_t index) const {
  if (index >= size() || (arguments_[index] != u"true" && arguments_[index] != u"false")) return std::nullopt;
  return arguments_[index] == u"true";
}

std::optional<std::u16string> ScriptCall::GetText(size_t index) const {
  if (index >= size() || arguments_[index].size() < 2 || !IsQuote(arguments_[index].front()))
    return std::nullopt;
  const std::u16string_view written = arguments_[index];
  if (written.back() != written.front()) return std::nullopt;
  std::u16string text;
  for (size_t i = 1; i + 1 < written.size(); ++i) {
    if (written[i] != u'\\' || i + 2 >= written.size()) {
      text += written[i];
      continue;
    }
    const char16_t escaped = written[++i];
    if (const auto unit = ParseHexUnit(written.substr(i + 1, 4)); escaped == u'u' && unit) {
      text += *unit;
      i += 4;
    } else {
      text += escaped == u'n' ? u'\n' : escaped == u't' ? u'\t' : escaped == u'r' ? u'\r' : escaped;
    }
  }
  return text;
}

}  // namespace editors
