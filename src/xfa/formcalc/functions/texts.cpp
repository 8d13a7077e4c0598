// Functions on text count characters, as their users see them: a letter outside the first plane is one.

#include <algorithm>

#include "base/ascii.h"
#include "base/clock_and_ids.h"
#include "base/numbers.h"
#include "base/utf8.h"
#include "xfa/formcalc/functions/groups.h"

namespace {

using xfa::Value;

// Implements the text functions of scripts. Those that count or cut by position first turn UTF-16
// into one element per code point here, work on that, and go back through FromCharacters, so a
// surrogate pair is neither split nor counted twice. Positions in scripts start at 1, and counts
// below zero are taken as zero. Case changes, trimming and Replace need no positions and work on
// the UTF-16 text directly.
std::u32string Characters(CJXQ_WideView text) {
  std::u32string characters;
  for (size_t i = 0; i < text.size();) characters += base::NextCodePoint(text, i);
  return characters;
}

Value FromCharacters(std::u32string_view characters) {
  std::u16string text;
  for (const char32_t c : characters) base::AppendUtf16CodePoint(text, c);
  return CJXQ_WideString(std::move(text));
}

CJXQ_WideString Repeat(char16_t c, int count) {
  // Checked before the text is allocated. A negative count passes and gives empty text.
  if (count > xfa::kMaxTextLength) ThrowScriptError(xfa::kMessageArgumentMismatch);
  return CJXQ_WideString(std::u16string(std::max(count, 0), c));
}

// 1 for the first character and 0 for not found: "BC" in "ABC" is at 2. An empty part is found at
// 1.
int At(CJXQ_WideString text, CJXQ_WideString part) {
  const size_t found = Characters(text).find(Characters(part));
  return found == std::u32string::npos ? 0 : static_cast<int>(found) + 1;
}

Value Concat(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  CJXQ_WideString text;
  bool has_text = false;
  for (const Value& argument : arguments) {
    if (runtime.IsEmptyValue(argument)) continue;
    text += runtime.ToText(argument);
    has_text = true;
  }
  // has_text decides, not the length of text: null comes back only if every argument was skipped.
  return has_text ? Value(text) : Value(nullptr);
}

Value Left(CJXQ_WideString text, int count) {
  // The view points into a temporary, which lives until the end of the statement, after
  // FromCharacters has copied from it.
  return FromCharacters(std::u32string_view(Characters(text)).substr(0, std::max(count, 0)));
}

Value Right(CJXQ_WideString text, int count) {
  const std::u32string characters = Characters(text);
  // Without the minimum, the subtraction below would wrap around for a count beyond the length.
  const size_t kept = std::min<size_t>(std::max(count, 0), characters.size());
  return FromCharacters(std::u32string_view(characters).substr(characters.size() - kept));
}

int Len(CJXQ_WideString text) { return static_cast<int>(Characters(text).size()); }

// A locale may be given, and changes nothing.
Value Lower(CJXQ_WideString text, std::optional<Value>) {
  for (char16_t& c : text) {
    // The capitals of Latin-1 lie 0x20 below their small letters. 0xD7 is the multiplication sign,
    // which would turn into the division sign. The three codes below are capitals followed
    // directly by their small letters. Each character is changed in place, so the length stays.
    if (base::IsAsciiUpper(c) || (c >= 0xC0 && c <= 0xDE && c != 0xD7)) {
      c += 0x20;
    } else if (c == 0x100 || c == 0x102 || c == 0x104) {
      ++c;
    }
  }
  return text;
}

Value Upper(CJXQ_WideString text, std::optional<Value>) {
  for (char16_t& c : text) {
    // Stops at 0xFE, since 0xFF less 0x20 would be the sharp s, not its capital.
    if (base::IsAsciiLower(c) || (c >= 0xE0 && c <= 0xFE && c != 0xF7)) {
      c -= 0x20;
    } else if (c == 0x101 || c == 0x103 || c == 0x105) {
      --c;
    }
  }
  return text;
}

constexpr CJXQ_WideView kTrimmed = u"\t\n\v\f\r ";

Value Ltrim(CJXQ_WideString text) {
  // Text of blanks alone finds npos, which the minimum turns into the size, leaving nothing.
  return CJXQ_WideView(text).substr(std::min(text.find_first_not_of(kTrimmed), text.size()));
}

Value Rtrim(CJXQ_WideString text) {
  // For blanks alone npos + 1 wraps to 0, which leaves nothing.
  return CJXQ_WideView(text).substr(0, text.find_last_not_of(kTrimmed) + 1);
}

Value Replace(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  if (runtime.IsEmptyValue(arguments[0]) || runtime.IsEmptyValue(arguments[1])) return u"";
  const CJXQ_WideString text = runtime.ToText(arguments[0]);
  const CJXQ_WideString part = runtime.ToText(arguments[1]);
  const CJXQ_WideString replacement = arguments.size() > 2 ? runtime.ToText(arguments[2]) : CJXQ_WideString();
  // An empty part would be found at start again and again, and the loop would not advance.
  if (part.empty()) return text;
  std::u16string result;
  size_t start = 0;
  // The search goes on behind the part in the source, so replacements are not searched: "aa" to
  // "b" turns "aaa" into "ba".
  for (size_t found; (found = text.find(part, start)) != text.npos; start = found + part.size()) {
    result.append(text, start, found - start).append(replacement);
    // Tested within the loop, to stop a long replacement with many matches before it fills the
    // memory.
    if (result.size() > 16 * size_t{xfa::kMaxTextLength}) ThrowScriptError(xfa::kMessageArgumentMismatch);
  }
  return CJXQ_WideString(result.append(text, start));
}

Value Space(int count) { return Repeat(u' ', count); }

// At the right end of `width` characters; stars if it does not fit. Digits beyond the precision are rounded
// off, but cut off where there are to be none.
Value Str(double number, std::optional<double> given_width, std::optional<double> given_precision) {
  const int width = base::ToIntClamped(given_width.value_or(10));
  const int precision = std::max(base::ToIntClamped(given_precision.value_or(0)), 0);
  // Without decimals six are kept at first, so that 2.7 is cut to 2 and not rounded to 3.
  std::u16string text = xfa::RoundToText(number, precision == 0 ? 6 : precision);
  const size_t point = std::min(text.find(u'.'), text.size());
  // The point needs a place too: 31.2345 with width 4 and precision 2 has 2 + 2 digits, but
  // "31.23" takes five, so stars result. The sum is made in 64 bits because a clamped precision
  // can be as large as an int.
  if (static_cast<int64_t>(point) + precision >= width) return Repeat(u'*', width);
  // Cuts surplus decimals or fills missing ones with zeros. The test above ensures that the number
  // of spaces is not negative.
  if (point < text.size()) text.resize(precision == 0 ? point : point + 1 + precision, u'0');
  const CJXQ_WideString spaces = Repeat(u' ', width - static_cast<int>(text.size()));
  return CJXQ_WideString(spaces + text);
}

// Puts text in the place of `count` characters. A start behind the end is taken for the last character.
Value Stuff(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  std::u32string text;
  // A null among the first three leaves text empty, so the insertion alone is returned.
  const bool has_null = std::ranges::any_of(
      arguments.first(3), [&](const Value& value) { return runtime.ResolveArgument(value).IsNull(); });
  if (!has_null) text = Characters(runtime.ToText(arguments[0]));
  const std::u32string insertion =
      arguments.size() > 3 ? Characters(runtime.ToText(arguments[3])) : std::u32string();
  // Must come before the clamp, which needs a size of at least 1.
  if (text.empty()) return FromCharacters(insertion);
  const int size = static_cast<int>(text.size());
  const int start = std::clamp(base::ToIntClamped(runtime.ToDoubleValue(arguments[1])), 1, size);
  const int count = std::max(base::ToIntClamped(runtime.ToDoubleValue(arguments[2])), 0);
  // replace stops at the end of the text if count goes beyond it. "ABCDE" with start 2, count 3
  // and "x" gives "AxE".
  return FromCharacters(text.replace(start - 1, count, insertion));
}

Value Substr(CJXQ_WideString text, double start, double count) {
  const std::u32string characters = Characters(text);
  if (characters.empty()) return u"";
  // A start outside the text moves to its nearest end: in "ABCDE", 99 selects from the "E". Start
  // 3 and count 2 give "CD".
  const int first = std::clamp(base::ToIntClamped(start), 1, static_cast<int>(characters.size()));
  return FromCharacters(
      std::u32string_view(characters).substr(first - 1, std::max(base::ToIntClamped(count), 0)));
}

Value Uuid(FormCalcRuntime& runtime, FormCalcArguments arguments) {
  // Without an argument there are no dashes.
  const bool dashes = !arguments.empty() && base::ToIntClamped(runtime.ToDoubleValue(arguments[0])) != 0;
  return CJXQ_WideString::FromLatin1(FormatUuidBytes(GenerateRandomUuid(), dashes));
}

// The third argument is accepted but has no effect; without a format only the whole number is
// spelled.
Value WordNum(double number, std::optional<double> format, std::optional<Value>) {
  return xfa::NumberToWords(number, base::ToIntClamped(format.value_or(0)));
}

// Replace and Stuff index their first arguments unchecked and rely on the least counts given here.
constexpr xfa::FormCalcFunction kTexts[] = {
    xfa::Call<At>(u"At"),
    xfa::CallWith<Concat>(u"Concat", 1),
    xfa::Call<xfa::DecodeText>(u"Decode"),
    xfa::Call<xfa::EncodeText>(u"Encode"),
    xfa::Call<Left>(u"Left"),
    xfa::Call<Len>(u"Len"),
    xfa::WithSettings(xfa::Call<Lower>(u"Lower")),
    xfa::Call<Ltrim>(u"Ltrim"),
    xfa::CallWith<Replace>(u"Replace", 2, 3),
    xfa::Call<Right>(u"Right"),
    xfa::Call<Rtrim>(u"Rtrim"),
    xfa::Call<Space>(u"Space"),
    xfa::WithSettings(xfa::Call<Str>(u"Str")),
    xfa::CallWith<Stuff>(u"Stuff", 3, 4),
    xfa::Call<Substr>(u"Substr"),
    xfa::CallWith<Uuid>(u"Uuid", 0, 1),
    xfa::WithSettings(xfa::Call<Upper>(u"Upper")),
    xfa::Call<WordNum>(u"WordNum"),
};

}  // namespace

std::span<const xfa::FormCalcFunction> xfa::GetTextFunctions() { return kTexts; }
