// `util`: texts made of numbers, dates and masks.

#include <v8-exception.h>
#include <v8-function.h>

#include <cmath>

#include "scripting/engine/messages.h"
#include "scripting/engine/runtime.h"
#include "scripting/formats/date_formats.h"
#include "scripting/formats/masks.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/script_dates.h"

using scripting::Arguments;
using scripting::JSValueKind;
using scripting::ScriptError;

// Makes and reads texts for scripts: dates, printf directives, masks and single characters.
// kUtilMembers ties the functions to the names that scripts call. They throw ScriptError when
// arguments are missing, and leave dates and masks to the helpers in scripting/formats. Times
// reach scripts as numbers, which LocalTime turns into wall time and ScriptTimeOf turns back.
// ScriptDateParse asks the script engine's own Date.parse, and ScriptDateValue makes null of a
// missing time.
std::optional<scripting::WallTime> scripting::ScriptDateParse(const CJS_Runtime& runtime,
                                                              std::u16string_view text) {
  const CJS_ScriptValue dates = runtime.GetGlobalValue(u"Date");
  const v8::Local<v8::Value> parse = dates.GetProperty(u"parse").GetHandle();
  // Scripts can overwrite Date and its parse, so what is found here need not be a function.
  if (parse.IsEmpty() || !parse->IsFunction()) return {};
  // Keeps an exception thrown by parse from reaching the calling script; the call then has no
  // answer, and the result is empty.
  const v8::TryCatch caught(runtime.GetIsolate());
  v8::Local<v8::Value> argument = CJS_ScriptValue(text).GetHandle(), answer;
  if (!parse.As<v8::Function>()
           ->Call(runtime.GetScriptContext(), dates.GetHandle(), 1, &argument)
           .ToLocal(&answer)) {
    return {};
  }
  const double time = CJS_ScriptValue(answer).ToNumber();
  // Date.parse answers NaN for a text it cannot read.
  return std::isfinite(time) ? std::optional(LocalTime(time)) : std::nullopt;
}

// Gives the bare number of the time, where ScanD makes a Date object of it.
CJS_ScriptValue scripting::ScriptDateValue(std::optional<WallTime> time) {
  return time ? CJS_ScriptValue(ScriptTimeOf(*time)) : CJS_ScriptValue(nullptr);
}

namespace {

// The parts 2025, 4, 3, 9, 5, 7 give "D:20250403090507" for number 0 and "2025.04.03 09:05:07" for
// number 1.
CJXQ_WideString PrintNumberedLayout(int number, scripting::WallTime time) {
  constexpr const char16_t* kLayouts[] = {u"D:%04d%02d%02d%02d%02d%02d", u"%04d.%02d.%02d %02d:%02d:%02d",
                                          u"%04d/%02d/%02d %02d:%02d:%02d"};
  if (number < 0 || number >= std::ssize(kLayouts)) throw ScriptError();
  const scripting::DateParts date = scripting::ScriptDateParts(time);
  return CJXQ_WideString::Format(kLayouts[number], date.year, date.month, date.day, date.hour, date.minute,
                                 date.second);
}

CJXQ_WideString PrintD(CJS_Runtime&, const Arguments& arguments) {
  using scripting::MessageId;
  if (arguments.size() < 2) throw ScriptError();
  if (arguments[1].GetType() != JSValueKind::Date) throw ScriptError{JSGetMessage(MessageId::SecondNoDate)};
  const double script_time = arguments[1].ToNumber();
  // A Date object may hold no valid time; its number is then NaN, which must not get to LocalTime.
  if (std::isnan(script_time)) throw ScriptError{JSGetMessage(MessageId::SecondInvalidDate)};
  const scripting::WallTime time = scripting::LocalTime(script_time);
  if (arguments[0].GetType() == JSValueKind::Number) return PrintNumberedLayout(arguments[0].ToInt(), time);
  // Just for layouts given as text: with a number, the third argument is not looked at.
  if (!arguments[0].IsString() || arguments[2].ToBool()) throw ScriptError();
  return scripting::PrintDate(time, arguments[0].ToWideString());
}

// "%5.2f of it": one directive at the start of the text. What is none stays as it is.
CJXQ_WideString PrintValue(CJXQ_WideString format, const CJS_ScriptValue& value) {
  // Starts behind the "%" and skips flags, width and precision: in "%5.2f of it" it stops at index
  // 4, the "f". A "*" is not skipped, so "%*d" ends in the default case and no width is read from
  // an argument that was not passed.
  const size_t kind = format.find_first_not_of(u" #+-.0123456789", 1);
  switch (kind == format.npos ? u'\0' : format[kind]) {
    case u'c':
    case u'C':
    case u'd':
    case u'i':
    case u'o':
    case u'u':
    case u'x':
    case u'X':
      // The type passed must match the directive, as Format takes what the letter says: an int
      // here, a double for the next group. PrintF cuts at each "%", so there is one directive to
      // serve.
      return CJXQ_WideString::Format(format.c_str(), value.ToInt());
    case u'e':
    case u'E':
    case u'f':
    case u'g':
    case u'G':
      return CJXQ_WideString::Format(format.c_str(), value.ToNumber());
    case u's':
    case u'S':
      format[kind] = u's';
      return CJXQ_WideString::Format(format.c_str(), value.ToWideString().c_str());
    default:
      return format;
  }
}

// Each "%" takes the next value, also one that is no directive.
CJXQ_WideString PrintF(CJS_Runtime&, const Arguments& arguments) {
  constexpr size_t kMaxCharacters = 1 << 24;  // a width makes much of little
  if (arguments.size() == 0) throw ScriptError();
  const CJXQ_WideString format = arguments[0].ToWideString();
  // Without a "%" this is the whole length; the loop is then skipped and the text returned
  // unchanged.
  size_t start = std::min(format.find(u'%'), format.size());
  CJXQ_WideString text(format.substr(0, start));
  for (int i = 1; start < format.size(); ++i) {
    // Each part reaches up to the next "%": "a %d b %s" is cut into "a ", "%d b " and "%s".
    const size_t end = std::min(format.find(u'%', start + 1), format.size());
    const CJXQ_WideString part(format.substr(start, end - start));
    // When the values run out, the directive stays as text: "%d %d" with the single value 1 gives
    // "1 %d".
    text += i < arguments.size() ? PrintValue(part, arguments[i]) : part;
    if (text.size() > kMaxCharacters) throw ScriptError{u"The text is too long."};
    start = end;
  }
  return text;
}

CJXQ_WideString PrintX(CJS_Runtime&, const Arguments& arguments) {
  if (arguments.size() < 2) throw ScriptError();
  return scripting::ApplyMask(arguments[0].ToWideString(), arguments[1].ToWideString());
}

CJS_ScriptValue ScanD(CJS_Runtime&, const Arguments& arguments) {
  if (arguments.size() < 2) throw ScriptError();
  // Null is the value of an empty XFA field.
  const bool is_null = arguments[1].GetType() == scripting::JSValueKind::Null;
  // The script names the format first and the text second; the parser takes them the other way
  // round.
  const std::optional<scripting::WallTime> time =
      scripting::ParseDateWithFormat(is_null ? CJXQ_WideString() : arguments[1].ToWideString(),
                                     arguments[0].ToWideString(), scripting::ScriptNow());
  return time ? CJS_ScriptValue::FromDate(scripting::ScriptTimeOf(*time)) : CJS_ScriptValue(nullptr);
}

CJXQ_WideString ByteToChar(CJS_Runtime&, const Arguments& arguments) {
  if (arguments.size() == 0) throw ScriptError();
  // Takes the lowest eight bits, so 321 gives 65, an "A", and -1 gives 255.
  const char16_t c = arguments[0].ToInt() & 0xFF;
  // Zero gives an empty text, not one with a null character in it.
  return CJXQ_WideString(c ? 1 : 0, c);
}

constexpr scripting::ClassMember kUtilMembers[] = {
    scripting::Method<&PrintD>("printd"),         scripting::Method<&PrintF>("printf"),
    scripting::Method<&PrintX>("printx"),         scripting::Method<&ScanD>("scand"),
    scripting::Method<&ByteToChar>("byteToChar"),
};

}  // namespace

const scripting::NativeClass scripting::kUtilClass = {.name = "util", .members = kUtilMembers};
