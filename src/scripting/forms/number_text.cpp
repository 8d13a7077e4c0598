#include "scripting/forms/number_text.h"

#include <algorithm>
#include <charconv>
#include <string>

#include "base/ascii.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/form/model/form_field.h"
#include "scripting/formats/number_formats.h"

namespace scripting {
namespace {

constexpr std::u16string_view kMarks = u".,";

// Whether the field has a number format that writes a comma before the decimals.
bool HasDecimalComma(const CJXQPDF_FormField& field) {
  CJXQPDF_Dictionary* const actions = field.FormFieldGetAdditionalAction();
  const auto names_it = [&](pdf::Trigger trigger) {
    const CJXQ_WideString script = ActionGetJavaScript(CJXQPDF_AdditionalActions(actions).GetAction(trigger));
    const int call = std::max(script.Find(u"AFNumber_"), script.Find(u"AFPercent_"));
    if (call < 0) return false;
    // The second argument is the separator style. One that is no plain number may be any.
    CJXQ_WideString style = script.MidFrom(script.Find(u",", call) + 1);
    style.TrimLeft();
    return std::u16string_view(u"014").find(style.Left(1)) == std::u16string_view::npos;
  };
  return actions && (names_it(pdf::Trigger::KeyStroke) || names_it(pdf::Trigger::Format));
}

// Longer ones are telephone numbers, whose plus must stay.
bool IsShortNumberWithPlus(std::u16string_view text) {
  constexpr std::ptrdiff_t kMostDigits = 6;
  return text.size() > 1 && text[0] == u'+' &&
         (base::IsAsciiDigit(text[1]) || kMarks.find(text[1]) != kMarks.npos) &&
         std::ranges::count_if(text, base::IsAsciiDigit) <= kMostDigits;
}

}  // namespace

NumberText TextToNumber(std::u16string_view text) {
  // A double holds no longer whole numbers, such as those of cards. Calculated amounts may have more
  // decimals: 16.602300000000003.
  constexpr size_t kMaxWholeDigits = 15;

  NumberText result;
  const size_t first = text.find_first_not_of(u' ');
  if (first == text.npos) return result;
  text = text.substr(first, text.find_last_not_of(u' ') + 1 - first);
  if (IsShortNumberWithPlus(text)) text.remove_prefix(1);

  result.is_number = true;
  std::string digits;
  bool has_digit = false;
  size_t whole_digits = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    const bool is_mark = c == u'.' || c == u',', is_exponent = c == u'e' || c == u'E';
    if (base::IsAsciiDigit(c)) {
      digits += static_cast<char>(c);
      has_digit = true;
      if (!result.has_point) ++whole_digits;
    } else if (c == u' ') {
      result.is_number = false;
    } else if (is_mark && !result.has_point) {
      if (!has_digit) digits += '0';
      has_digit = true;
      digits += '.';
      result.has_point = true;
    } else if ((is_mark || is_exponent) && !result.has_exponent) {
      const char16_t next = ++i < text.size() ? text[i] : u'\0';
      if (is_exponent && has_digit && (next == u'+' || next == u'-')) {
        digits += {'e', static_cast<char>(next)};
        result.has_exponent = true;
      } else {
        result.is_number = false;  // the next character is lost
      }
    } else if (c == u'-' && !has_digit && !result.has_sign) {
      digits += '-';
      result.has_sign = true;
    } else {
      result.is_number = false;
      if (i > 0 && !result.has_point && has_digit) {
        digits += '.';
        result.has_point = true;
      } else {
        result.has_point = has_digit = false;
        digits.clear();
      }
    }
  }
  if (whole_digits > kMaxWholeDigits) result.is_number = false;
  const char* begin = digits.data();
  const char* const end = begin + digits.size();
  if (std::from_chars(begin, end, result.number).ec != std::errc())
    result = {.number = 0, .is_number = false};
  return result;
}

NumberText ReadFieldNumber(const CJXQPDF_FormField& field, std::u16string_view text) {
  const bool has_comma_only = text.find(u',') != text.npos && text.find(u'.') == text.npos;
  if (has_comma_only && HasDecimalComma(field)) return TextToNumber(text);
  NumberText result = TextToNumber(WithoutThousandsMarks(text));
  // Scripts copy telephone numbers such as "912.345.678", which have to keep their points.
  if (std::ranges::count(text, u'.') > 1 && text.find(u',') == text.npos) result.is_number = false;
  return result;
}

}  // namespace scripting
