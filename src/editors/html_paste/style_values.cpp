/*
 * Turns the text of CSS values and HTML attributes into colours, sizes in points, alignments and
 * borders. The functions keep no state between calls, so their order does not matter. Words are
 * looked up with FromKeyword in small tables that stand beside their use; numbers come from
 * ReadNumber, and the unit is searched for anywhere in the value. Input that cannot be read gives
 * a default, an empty optional or false. ParseBorder builds on LengthToPoints and ParseColor, and
 * changes a border that the caller has already filled.
 */
#include "editors/html_paste/style_values.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "base/numbers.h"

namespace editors {
namespace {

constexpr float kPixelsPerPoint = 1.33f;

template <class Value>
struct Keyword {
  std::string_view word;
  Value value;
};
template <class Value, size_t kCount>
Value FromKeyword(const Keyword<Value> (&keywords)[kCount], std::string_view word, Value other) {
  // The match is exact, so a word in capitals or with a blank around it gets `other`.
  const auto found = std::ranges::find(keywords, word, &Keyword<Value>::word);
  return found == std::end(keywords) ? other : found->value;
}

}  // namespace

std::optional<uint32_t> ParseBackground(std::string_view value) {
  constexpr uint32_t kOpaque = 0xFF000000, kPaper = 0xFFFFFFFF;
  const std::optional<uint32_t> color = ParseColor(value);
  if (!color) return std::nullopt;
  const uint32_t alpha = *color >> 24;
  uint32_t mixed = kOpaque;
  // Mixes each channel with white by the colour's alpha, as the result is opaque. Half-transparent
  // black, 0x80000000, gives (0 * 128 + 255 * 127) / 255 = 127 per channel, so 0xFF7F7F7F. With an
  // alpha of 0 each channel becomes 255, which is paper and so no colour.
  for (const int shift : {0, 8, 16})
    mixed |= ((*color >> shift & 0xFF) * alpha + 255 * (255 - alpha)) / 255 << shift;
  return mixed != kPaper ? std::optional(mixed) : std::nullopt;
}

float ParseFontSize(std::string_view value, float parent_size) {
  constexpr float kUsual = 12, kSmallest = 0.0001f, kLargest = 2000;
  // As office programs write them; others write numbers.
  constexpr Keyword<float> kSizes[] = {{"xx-small", 7}, {"x-small", 10}, {"small", 12},   {"medium", 12},
                                       {"large", 18},   {"x-large", 24}, {"xx-large", 36}};
  const float number = std::abs(ReadNumber(value));
  // Words have no number and land here, but so does "0pt", which is not in the table and becomes
  // 12.
  if (number == 0) return FromKeyword(kSizes, value, kUsual);
  // "rem" has to be tested before "em", which it contains. With a parent of 10 points, "1.5em"
  // gives 15 and "80%" gives 8.
  const float size = base::Contains(value, "pt")    ? number
                     : base::Contains(value, "rem") ? number * kUsual
                     : base::Contains(value, "em")  ? number * parent_size
                     : base::Contains(value, "%")   ? number / 100 * parent_size
                                                    : number / kPixelsPerPoint;
  // A size out of range is replaced, not clamped: "3000pt" becomes 12.
  return size < kSmallest || size > kLargest ? kUsual : size;
}

std::optional<float> FontSizeOfNumber(std::string_view value) {
  constexpr float kSizes[] = {7, 10, 12, 14, 18, 24, 36};
  const int number = base::ToIntClamped(ReadNumber(value));
  // A sign in front, as in "+1", fails the digit test and gives nothing. The number is tested
  // first, as front() needs a value that is not empty.
  if (number < 1 || !base::IsAsciiDigit(static_cast<unsigned char>(value.front()))) return {};
  // Numbers above 7 count as 7, so "9" gives 36.
  return kSizes[std::min(number, 7) - 1];
}

float LengthToPoints(std::string_view value, float page_width) {
  constexpr float kMost = 1e5f;
  constexpr Keyword<float> kUnits[] = {
      {"pt", 1}, {"in", 72}, {"cm", 28.35f}, {"mm", 2.83465f}, {"px", 0.75f}};
  const float number = std::clamp(ReadNumber(value), -kMost, kMost);
  for (const auto& unit : kUnits) {
    if (base::Contains(value, unit.word)) return number * unit.value;
  }
  constexpr float kMargins = 100;
  // With a page width of 595, "50%" gives -(595 - 100) * 50 / 100 / 1.33, about -186.
  if (base::Contains(value, "%")) return -(page_width - kMargins) * number / 100 / kPixelsPerPoint;
  return base::Contains(value, "*") ? 0 : number / kPixelsPerPoint;
}

HtmlHAlign ParseHAlign(std::string_view value) {
  constexpr Keyword<HtmlHAlign> kWords[] = {{"center", HtmlHAlign::Centre}, {"right", HtmlHAlign::Right}};
  return FromKeyword(kWords, value, HtmlHAlign::Left);
}

HtmlVAlign ParseVAlign(std::string_view value) {
  constexpr Keyword<HtmlVAlign> kWords[] = {{"top", HtmlVAlign::Top}, {"bottom", HtmlVAlign::Bottom}};
  return FromKeyword(kWords, value, HtmlVAlign::Middle);
}

HtmlParaAlign ParseParaAlign(std::string_view value) {
  constexpr Keyword<HtmlParaAlign> kWords[] = {{"center", HtmlParaAlign::Centre},
                                               {"right", HtmlParaAlign::Right},
                                               {"justify", HtmlParaAlign::Justify}};
  return FromKeyword(kWords, value, HtmlParaAlign::Left);
}

HtmlTextTransform ParseTextTransform(std::string_view value) {
  using enum HtmlTextTransform;
  constexpr Keyword<HtmlTextTransform> kWords[] = {{"uppercase", Uppercase},
                                                   {"lowercase", Lowercase},
                                                   {"capitalize", Capitalize},
                                                   {"full-width", FullWidth}};
  return FromKeyword(kWords, value, None);
}

std::u16string ApplyTextTransform(std::u16string text, HtmlTextTransform transform) {
  constexpr char16_t kToFullWidth = 0xFEE0;
  if (transform == HtmlTextTransform::None) return text;
  bool in_word = false;
  // Works unit by unit, so the length stays the same, and a letter made of two units stays as it
  // is.
  for (char16_t& unit : text) {
    const auto upper = static_cast<char16_t>(u_toupper(unit)), lower = static_cast<char16_t>(u_tolower(unit));
    switch (transform) {
      case HtmlTextTransform::None:
        break;
      case HtmlTextTransform::Uppercase:
        unit = upper;
        break;
      case HtmlTextTransform::Lowercase:
        unit = lower;
        break;
      case HtmlTextTransform::Capitalize: {
        const bool is_letter = u_isalpha(unit);
        // "hTML page" becomes "Html Page". What is no letter ends the word, a digit too: "a1b"
        // becomes "A1B".
        if (is_letter) unit = in_word ? lower : upper;
        in_word = is_letter;
        break;
      }
      case HtmlTextTransform::FullWidth:
        // Only ASCII letters move: "A", 0x41, becomes 0xFF21, while digits stay.
        if (base::IsAsciiLetter(unit)) unit = static_cast<char16_t>(unit + kToFullWidth);
        break;
    }
  }
  return text;
}

bool ParseBorder(std::string_view value, HtmlBorder& border) {
  constexpr std::string_view kDrawnStyles[] = {"solid",          "hairline",        "dot-dash", "dashed",
                                               "double",         "dot-dot-dash",    "dotted",   "dash-long",
                                               "dash-small-gap", "dot-dash-slanted"};
  if (value.empty() || base::Contains(value, "none")) return false;
  // Each round takes one word off the front. Parts that the value leaves out keep what the border
  // had, so a lone "solid" sets neither width nor colour.
  while (!(value = TrimBlanks(value)).empty()) {
    // Both searches may end in npos; std::min then makes all that is left the word, as for an rgb
    // colour without its closing bracket.
    size_t end = std::min(value.find_first_of(" \t\r\n"), value.size());
    // Colours may hold blanks.
    if (value.starts_with("rgb")) end = std::min(value.find(')'), value.size() - 1) + 1;
    const std::string_view word = value.substr(0, end);
    value.remove_prefix(end);
    if (base::Contains(word, "px") || base::Contains(word, "pt")) {
      border.width = LengthToPoints(word, 0);
      // Pixels are divided by the same factor as a number without a unit, which replaces the
      // result of LengthToPoints: "4px" gives 4 / 1.33, about 3.01, not 3.
      if (base::Contains(word, "px")) border.width = ReadNumber(word) / kPixelsPerPoint;
    } else if (const std::optional<uint32_t> color = ParseColor(word)) {
      border.color = *color;
    } else {
      // A word that is no length, colour or drawn style, such as "hidden", turns the line off,
      // though the border still counts as set.
      border.is_solid = std::ranges::count(kDrawnStyles, word) > 0;
    }
  }
  border.width = std::clamp(border.width, 0.0f, 100.0f);
  border.is_set = true;
  return true;
}

}  // namespace editors
