// The functions that the format, keystroke, validate and calculate scripts of nearly all forms call. They
// change the event that is being handled; what they decide stands in scripting/formats.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/ascii.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/form_environment.h"
#include "scripting/engine/messages.h"
#include "scripting/engine/runtime.h"
#include "scripting/formats/date_formats.h"
#include "scripting/formats/masks.h"
#include "scripting/formats/number_formats.h"
#include "scripting/formats/sums.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/field_changes.h"
#include "scripting/forms/form_access.h"
#include "scripting/forms/host_messages.h"
#include "scripting/forms/number_text.h"
#include "scripting/forms/script_dates.h"

using pdf::RefusedValue;
using scripting::Arguments;
using scripting::MessageId;
using scripting::NegativeStyle;
using scripting::ScriptError;
using scripting::SeparatorStyle;

namespace {

// Ends the script function with an error unless the count matches exactly. A count of -1 never
// matches, which AFSimple_Calculate uses to report an argument of the wrong type.
void RequireCount(const Arguments& arguments, int count) {
  if (arguments.size() != count) throw ScriptError{JSGetMessage(MessageId::WrongParameterCount)};
}

// Returns the data of the current event itself, not a copy, so what callers write changes the
// event. Throws when no event is being handled or when it has no value.
CPDFSDK_FieldActionData& DataWithValue(const CJS_Runtime& runtime) {
  CJS_EventHandler* const event = runtime.GetEventHandler();
  if (!event || !event->HasValue()) throw ScriptError();
  return event->GetData();
}

// Reads the event handler without testing it, so callers go through DataWithValue first, which
// throws if there is none.
void Refuse(const CJS_Runtime& runtime) { runtime.GetEventHandler()->SetResult(0); }
void Refuse(const CJS_Runtime& runtime, const RefusedValue& why) {
  Refuse(runtime);
  // The refusal holds in any case; only telling the user depends on message boxes being enabled.
  if (runtime.IsMessageBoxEnabled()) runtime.GetEnvironment().GetHost().OnValueRefused(why);
}
// Only shows the message. Refusing the value or throwing is left to the caller.
void Explain(CJS_Runtime& runtime, std::u16string_view message) {
  if (runtime.IsMessageBoxEnabled()) scripting::ShowAlert(runtime, message);
}

template <class Style>
Style StyleOf(const CJS_ScriptValue& value, Style last) {
  // A number outside the enumeration gives the style with the value 0: separators of 7 become
  // CommaPoint. This needs enumerations that run from 0 to `last` without gaps.
  const int number = value.ToInt();
  return number >= 0 && number <= static_cast<int>(last) ? static_cast<Style>(number) : Style();
}
SeparatorStyle SeparatorsOf(const CJS_ScriptValue& value) {
  return StyleOf(value, SeparatorStyle::Apostrophe);
}
NegativeStyle NegativeStyleOf(const CJS_ScriptValue& value) {
  return StyleOf(value, NegativeStyle::RedParentheses);
}

// A negative count is taken without its sign, so -2 means 2. The limit of -99 comes first, because
// the smallest int has no positive counterpart for abs. FormatMagnitude shows 15 decimals at most.
int DecimalsOf(const CJS_ScriptValue& value) { return std::abs(std::max(value.ToInt(), -99)); }

// Sets black as well as red, so that a field that was red for a negative number changes back when
// the number is no longer negative. Without a target name nothing is colored.
void ColorTarget(const CJS_Runtime& runtime, bool is_red) {
  const CJXQ_WideString& name = runtime.GetEventHandler()->TargetName();
  if (!name.empty()) {
    scripting::ApplyTextColor(scripting::DocumentOf(runtime), {.name = name},
                              is_red ? pdf::RgbColor(1, 0, 0) : pdf::RgbColor(0, 0, 0));
  }
}

// ---- Numbers ----

void AFNumber_Format(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 6);
  // NumberFormat holds only a view of the currency, so this string has to live until FormatNumber
  // is done.
  const CJXQ_WideString currency = arguments[4].ToWideString();
  const scripting::NumberFormat format{.decimals = DecimalsOf(arguments[0]),
                                       .separators = SeparatorsOf(arguments[1]),
                                       .negative = NegativeStyleOf(arguments[2]),
                                       .currency = currency,
                                       .has_currency_first = arguments[5].ToBool()};
  CPDFSDK_FieldActionData& event = DataWithValue(runtime);
  const auto shown = scripting::FormatNumber(event.value, format);
  // For a blank value or one too large to read, both the text and the color stay as they are.
  if (!shown) return;
  event.value = shown->text;
  // The other styles leave the color alone. With Red the text has no minus sign, so the color
  // alone shows that the number is negative.
  if (IsRed(format.negative)) ColorTarget(runtime, shown->is_negative);
}

void AFPercent_Format(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 2);
  const int decimals = DecimalsOf(arguments[0]);
  const SeparatorStyle separators = SeparatorsOf(arguments[1]);
  CPDFSDK_FieldActionData& event = DataWithValue(runtime);
  // Nothing comes back for a blank value or one that is not finite, and the event then keeps its
  // value.
  if (auto shown = scripting::FormatPercent(event.value, decimals, separators))
    event.value = std::move(*shown);
}

// Shared by the keystroke functions for numbers and percentages. `count` need not be the real
// number of arguments: it selects what is read from them and which message a refusal shows.
void CheckTypedNumber(CJS_Runtime& runtime, const Arguments& arguments, int count) {
  if (count < 2) throw ScriptError();
  const SeparatorStyle separators = SeparatorsOf(arguments[1]);
  // With a count of 2 there is no style, and CheckNumberKeystroke then refuses whatever is typed
  // before a minus sign.
  const auto negative = count > 2 ? std::optional(NegativeStyleOf(arguments[2])) : std::nullopt;
  const CJXQ_WideString currency = count == 6 ? arguments[4].ToWideString() : CJXQ_WideString();
  CPDFSDK_FieldActionData& event = DataWithValue(runtime);
  const scripting::NumberKeystroke answer =
      scripting::CheckNumberKeystroke(event, separators, negative, currency);
  // Comes before the test for acceptance without harm to refused input, as `turns_red` is set only
  // in accepted answers. It never turns the text black; that is left to formatting.
  if (answer.turns_red) ColorTarget(runtime, true);
  if (answer.is_accepted) return;
  // CheckNumberKeystroke may have shortened a pasted change by now, so this looks at the cleaned
  // text. Longer changes and commits get a message.
  const bool is_key = !event.will_commit && event.change.size() <= 1;
  if (is_key) return Refuse(runtime);  // one sees that it does nothing
  Refuse(runtime, {.kind = count == 6   ? RefusedValue::Kind::FormattedNumber
                           : count == 3 ? RefusedValue::Kind::Percentage
                                        : RefusedValue::Kind::Number});
}

void AFNumber_Keystroke(CJS_Runtime& runtime, const Arguments& arguments) {
  CheckTypedNumber(runtime, arguments, arguments.size());
}
// With a minus sign for negative percentages.
void AFPercent_Keystroke(CJS_Runtime& runtime, const Arguments& arguments) {
  // One more than was passed: the usual two arguments count as 3, which brings in a style for
  // negative numbers and the message for percentages.
  CheckTypedNumber(runtime, arguments, arguments.size() + 1);
}

double AFMakeNumber(CJS_Runtime&, const Arguments& arguments) {
  RequireCount(arguments, 1);
  return scripting::TextToNumber(arguments[0].ToWideString()).number;
}

CJS_ScriptValue AFExtractNums(CJS_Runtime&, const Arguments& arguments) {
  RequireCount(arguments, 1);
  const std::vector<CJXQ_WideString> numbers = scripting::ExtractNumbers(arguments[0].ToWideString());
  // A script gets null, not an empty array, when the text has no digits. Otherwise the numbers
  // stay texts: "a12b345" gives "12" and "345".
  if (numbers.empty()) return nullptr;
  return std::vector<CJS_ScriptValue>(numbers.begin(), numbers.end());
}

// Works on the event, not on its argument, which is merely counted. Outside an event it gives an
// empty text, where functions that use DataWithValue would throw.
CJXQ_WideString AFMergeChange(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  CJS_EventHandler* const event = runtime.GetEventHandler();
  return event ? scripting::MergeChange(event->GetData()) : CJXQ_WideString();
}

// ---- Dates and times ----

void RefuseAsNoDate(CJS_Runtime& runtime, const CJXQ_WideString& format) {
  Explain(runtime, CJXQ_WideString::Format(JSGetMessage(MessageId::NoDate), format.c_str()));
  throw ScriptError();
}

void ShowAsDate(CJS_Runtime& runtime, const CJXQ_WideString& format) {
  // This is a copy. The data is fetched again at the end to store the result, so no reference to
  // it is held while the date is parsed.
  const CJXQ_WideString value = DataWithValue(runtime).value;
  if (value.empty()) return;
  std::optional<scripting::WallTime> time;
  // Dates that scripts turned into text contain "GMT" and do not follow the format of the field.
  // They get a parser of their own, with the date parser of scripts as the second try.
  if (base::Contains(value, u"GMT")) {
    time = scripting::ParseDateGmtText(value);
    if (!time) time = scripting::ScriptDateParse(runtime, value);
  } else {
    time = scripting::ParseDateWithFormat(value, format, scripting::ScriptNow());
  }
  if (!time) RefuseAsNoDate(runtime, format);
  DataWithValue(runtime).value = scripting::FormatDateWithFormat(*time, format);
}

void CheckCommittedDate(CJS_Runtime& runtime, const CJXQ_WideString& format) {
  const CPDFSDK_FieldActionData& data = DataWithValue(runtime);
  // While a date is being typed it is still incomplete, so it is checked only on commit. An empty
  // value passes, which lets the field be cleared.
  if (!data.will_commit || data.value.empty()) return;
  // Other than in ShowAsDate, a failure refuses the value and does not throw, so the script goes
  // on.
  if (!scripting::ParseDateWithFormat(data.value, format, scripting::ScriptNow()))
    Refuse(runtime, {.kind = RefusedValue::Kind::Date, .date_format = format});
}

void AFDate_FormatEx(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  ShowAsDate(runtime, arguments[0].ToWideString());
}
void AFDate_Format(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  ShowAsDate(runtime, scripting::BuiltInDateFormat(arguments[0].ToInt()));
}
void AFTime_Format(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  ShowAsDate(runtime, scripting::BuiltInTimeFormat(arguments[0].ToInt()));
}

void AFDate_KeystrokeEx(CJS_Runtime& runtime, const Arguments& arguments) {
  // Has a message of its own in place of the one from RequireCount.
  if (arguments.size() != 1) throw ScriptError{u"AFDate_KeystrokeEx's parameters' size r not correct"};
  CheckCommittedDate(runtime, arguments[0].ToWideString());
}
void AFDate_Keystroke(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  CheckCommittedDate(runtime, scripting::BuiltInDateFormat(arguments[0].ToInt()));
}
// A number stands for a built-in format, as in AFTime_Format; a text is a format itself.
void AFTime_Keystroke(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  CJXQ_WideString format;
  if (arguments[0].IsString()) format = arguments[0].ToWideString();
  // Reached for numbers, but also for an empty text, which is then converted to a number like any
  // other argument.
  if (format.empty()) format = scripting::BuiltInTimeFormat(arguments[0].ToInt());
  CheckCommittedDate(runtime, format);
}

CJS_ScriptValue AFParseDateEx(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 2);
  const CJXQ_WideString value = arguments[0].ToWideString(), format = arguments[1].ToWideString();
  const auto time = scripting::ParseDateWithFormat(value, format, scripting::ScriptNow());
  // Does not come back without a time, so the value returned below is always a parsed one.
  if (!time) RefuseAsNoDate(runtime, format);
  return scripting::ScriptDateValue(time);
}

// ---- Postal codes and the like ----

void AFSpecial_Format(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  const int kind = arguments[0].ToInt();
  CPDFSDK_FieldActionData& event = DataWithValue(runtime);
  // The old value is replaced by what fits the mask; a kind outside 0 to 3 leaves an empty value.
  event.value = scripting::FormatSpecial(kind, event.value);
}

// Also lets CheckAgainstMask change the event: an accepted change may have gained signs of the
// mask and may replace more than was selected.
void CheckMask(CJS_Runtime& runtime, std::u16string_view mask) {
  const scripting::MaskAnswer answer = scripting::CheckAgainstMask(DataWithValue(runtime), mask);
  if (answer == scripting::MaskAnswer::Accepted) return;
  // A character that does not fit is refused silently; only a value that is invalid or too long is
  // explained.
  Refuse(runtime);
  if (answer == scripting::MaskAnswer::Invalid) Explain(runtime, JSGetMessage(MessageId::InvalidValue));
  if (answer == scripting::MaskAnswer::TooLong) Explain(runtime, JSGetMessage(MessageId::ValueTooLong));
}

void AFSpecial_Keystroke(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 1);
  const int kind = arguments[0].ToInt();
  CPDFSDK_FieldActionData& event = DataWithValue(runtime);
  // Telephone numbers are pasted as they are written: "(505) 555-0142".
  CJXQ_WideString pasted = event.change;
  // Letters stay, so that a paste containing them fails the digit mask instead of quietly losing
  // them.
  std::erase_if(pasted, [](char16_t c) { return !base::IsAsciiLetterOrDigit(c); });
  // A paste of signs alone is kept as it is and left to the mask, since an empty change would be
  // accepted.
  if (event.change.size() > 1 && !pasted.empty()) event.change = pasted;
  // The length is taken after cleaning: "555-0142" counts as 7 in an empty field and gets the mask
  // of seven digits, not the one of ten. For telephone numbers the eighth digit switches to ten.
  CheckMask(runtime, scripting::SpecialKeystrokeMask(kind, event.value.size() + event.change.size()));
}
void AFSpecial_KeystrokeEx(CJS_Runtime& runtime, const Arguments& arguments) {
  // Only a call without arguments is an error; further arguments are ignored.
  if (arguments.size() == 0) RequireCount(arguments, 1);
  CheckMask(runtime, arguments[0].ToWideString());
}

// ---- Sums and ranges ----

double AFSimple(CJS_Runtime&, const Arguments& arguments) {
  // Takes the two numbers directly, unlike AFSimple_Calculate, which collects them from fields and
  // stores the result in the event.
  RequireCount(arguments, 3);
  return scripting::CombineSimple(arguments[0].ToWideString(), arguments[1].ToNumber(),
                                  arguments[2].ToNumber());
}

// Gives exactly one number for each field, and 0 where there is nothing to read. Such zeros count
// in AFSimple_Calculate: the average of 10, 20 and an unchecked box is 30 / 3 = 10.
double NumberOfField(const CJXQPDF_FormField& field) {
  const auto number = [&](std::u16string_view text) {
    return scripting::ReadFieldNumber(field, text).number;
  };
  switch (field.FormFieldGetPublicType()) {
    case pdf::FieldType::CheckBox:
    case pdf::FieldType::RadioButton: {
      const auto& controls = field.GetControls();
      // The first checked control decides, and its export value is the number: a checked box that
      // exports "5" adds 5 to a sum.
      const auto checked = std::ranges::find_if(controls, &CJXQPDF_FormControl::FormControlIsChecked);
      return checked == controls.end() ? 0 : number((*checked)->FormControlGetExportValue());
    }
    case pdf::FieldType::ListBox:
      // Several selected items have no single value and count as 0.
      return field.FormFieldCountSelectedItems() > 1 ? 0 : number(field.FormFieldGetValue());
    case pdf::FieldType::Text:
    case pdf::FieldType::ComboBox:
      return number(field.FormFieldGetValue());
    default:
      return 0;
  }
}

void AFSimple_Calculate(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 2);
  // The names come as an array or as one text with commas; anything else is reported as a wrong
  // count.
  if (!arguments[1].IsArrayObject() && !arguments[1].IsString()) RequireCount(arguments, -1);
  const CJXQ_WideString operation = arguments[0].ToWideString();
  std::vector<CJXQ_WideString> names;
  for (const CJS_ScriptValue& name : arguments[1].ToArray()) names.push_back(name.ToWideString());
  // Replaces whatever the loop above collected, since a text has to be split at its commas.
  if (arguments[1].IsString()) names = scripting::SplitFieldNames(arguments[1].ToWideString());

  CJXQPDF_InterForm& form = scripting::FormOf(runtime).GetInterForm();
  std::vector<double> numbers;
  for (const CJXQ_WideString& name : names) {
    // One name can stand for several fields, and each of them adds a number of its own.
    for (const CJXQPDF_FormField* const field : form.GetFieldsUnder(name))
      numbers.push_back(NumberOfField(*field));
  }
  // Written as a script would write the number, so 0.3 becomes "0.3" without padding; how it is
  // shown is left to the format script.
  DataWithValue(runtime).value =
      CJS_ScriptValue(scripting::CalculateSimple(operation, numbers)).ToWideString();
}

void AFRange_Validate(CJS_Runtime& runtime, const Arguments& arguments) {
  RequireCount(arguments, 4);
  // The arguments come in pairs: whether there is a lower limit and its value, then the same for
  // the upper one.
  const bool has_least = arguments[0].ToBool(), has_most = arguments[2].ToBool();
  const double least = arguments[1].ToNumber(), most = arguments[3].ToNumber();
  // The texts are for the message only. An empty one tells that there is no such limit.
  const CJXQ_WideString least_text = has_least ? arguments[1].ToWideString() : CJXQ_WideString(),
                        most_text = has_most ? arguments[3].ToWideString() : CJXQ_WideString();
  const CPDFSDK_FieldActionData& event = DataWithValue(runtime);
  const CJXQ_WideString& target = runtime.GetEventHandler()->TargetName();
  const CJXQPDF_FormField* const field = scripting::FormOf(runtime).GetInterForm().GetFieldByName(target);
  const auto number = field ? scripting::ReadFieldNumber(*field, event.value) : scripting::NumberText();
  // If the text is no number by the rules of the field, ReadDecimal takes the number at its start,
  // or 0: "abc" is refused when the least value is 1.
  const double value = number.is_number ? number.number : scripting::ReadDecimal(event.value);
  // The limits themselves are allowed: from 1 to 10, "10" passes and "10.5" does not. An empty
  // value passes whatever the limits are.
  if (event.value.empty() || !((has_least && value < least) || (has_most && value > most))) return;
  Refuse(runtime, {.kind = RefusedValue::Kind::Range, .least = least_text, .most = most_text});
}

using scripting::Method;

// The names under which scripts call the functions. AFTime_FormatEx and AFTime_KeystrokeEx share
// the functions for dates, because the format passed to them already says whether it means a date
// or a time.
constexpr scripting::ClassMember kFunctions[] = {
    Method<&AFNumber_Format>("AFNumber_Format"),
    Method<&AFNumber_Keystroke>("AFNumber_Keystroke"),
    Method<&AFPercent_Format>("AFPercent_Format"),
    Method<&AFPercent_Keystroke>("AFPercent_Keystroke"),
    Method<&AFDate_FormatEx>("AFDate_FormatEx"),
    Method<&AFDate_KeystrokeEx>("AFDate_KeystrokeEx"),
    Method<&AFDate_Format>("AFDate_Format"),
    Method<&AFDate_Keystroke>("AFDate_Keystroke"),
    Method<&AFDate_FormatEx>("AFTime_FormatEx"),
    Method<&AFDate_KeystrokeEx>("AFTime_KeystrokeEx"),
    Method<&AFTime_Format>("AFTime_Format"),
    Method<&AFTime_Keystroke>("AFTime_Keystroke"),
    Method<&AFSpecial_Format>("AFSpecial_Format"),
    Method<&AFSpecial_Keystroke>("AFSpecial_Keystroke"),
    Method<&AFSpecial_KeystrokeEx>("AFSpecial_KeystrokeEx"),
    Method<&AFSimple>("AFSimple"),
    Method<&AFMakeNumber>("AFMakeNumber"),
    Method<&AFSimple_Calculate>("AFSimple_Calculate"),
    Method<&AFRange_Validate>("AFRange_Validate"),
    Method<&AFMergeChange>("AFMergeChange"),
    Method<&AFParseDateEx>("AFParseDateEx"),
    Method<&AFExtractNums>("AFExtractNums"),
};

}  // namespace

// All functions above are local to this place; other code reaches them through this object and its
// table.
const scripting::NativeClass scripting::kFormatFunctions = {
    .name = "AF", .kind = ObjectKind::Functions, .members = kFunctions};
