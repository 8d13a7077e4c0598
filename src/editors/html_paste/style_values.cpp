#include "editors/html_paste/style_values.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "base/ascii.h"
#include "base/wide_string.h"

namespace editors {
namespace {

constexpr float kPixelsPerPoint = 1.33f;
constexpr uint32_t kOpaque = 0xFF000000;

struct NamedColor {
  std::string_view name;
  uint32_t rgb;
};
constexpr NamedColor kColors[] = {
    {"aqua", 0x00FFFF},     {"black", 0x000000},    {"blue", 0x0000FF},       {"darkblue", 0x00008B},
    {"darkcyan", 0x008B8B}, {"darkgray", 0xA9A9A9}, {"darkgreen", 0x006400},  {"darkred", 0x8B0000},
    {"fuchsia", 0xFF00FF},  {"gray", 0x808080},     {"green", 0x00FF00},      {"lightgrey", 0xD3D3D3},
    {"lime", 0x00FF00},     {"maroon", 0x800000},   {"navy", 0x000080},       {"olive", 0x808000},
    {"orange", 0xFFA500},   {"purple", 0x800080},   {"red", 0xFF0000},        {"silver", 0xC0C0C0},
    {"teal", 0x008080},     {"white", 0xFFFFFF},    {"windowtext", 0x000000}, {"yellow", 0xFFFF00},
};
static_assert(std::ranges::is_sorted(kColors, {}, &NamedColor::name));

int ReadInteger(std::string_view text, int base = 10) {
  text = TrimBlanks(text);
  int value = 0;
  return std::from_chars(text.data(), text.data() + text.size(), value, base).ec == std::errc() ? value : 0;
}

// The parts between "(" and ")".
std::array<std::string_view, 4> ColorParts(std::string_view value) {
  std::array<std::string_view, 4> parts;
  value.remove_prefix(std::min(value.find('(') + 1, value.size()));
  value = value.substr(0, value.find(')'));
  for (std::string_view& part : parts) {
    const size_t end = std::min(value.find(','), value.size());
    part = value.substr(0, end);
    value.remove_prefix(std::min(end + 1, value.size()));
  }
  return parts;
}

template <class Value>
struct Keyword {
  std::string_view word;
  Value value;
};
template <class Value, size_t kCount>
Value FromKeyword(const Keyword<Value> (&keywords)[kCount], std::string_view word, Value other) {
  const auto found = std::ranges::find(keywords, word, &Keyword<Value>::word);
  return found == std::end(keywords) ? other : found->value;
}

}  // namespace

void Declarations::Add(std::string_view text) {
  while (!text.empty()) {
    const size_t end = std::min(text.find(';'), text.size());
    const std::string_view declaration = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    const size_t colon = declaration.find(':');
    if (colon == declaration.npos) continue;
    const Item item{TrimBlanks(declaration.substr(0, colon)), TrimBlanks(declaration.substr(colon + 1))};
    if (!item.name.empty() && !item.value.empty()) items_.push_back(item);
  }
}

std::string_view Declarations::Get(std::string_view name) const {
  const auto found =
      std::find_if(items_.rbegin(), items_.rend(), [&](const Item& i) { return i.name == name; });
  return found == items_.rend() ? std::string_view() : found->value;
}

std::string_view TrimBlanks(std::string_view text) {
  while (!text.empty() && base::IsAsciiSpace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
  while (!text.empty() && base::IsAsciiSpace(static_cast<unsigned char>(text.back()))) text.remove_suffix(1);
  return text;
}

float ReadNumber(std::string_view text) {
  text = TrimBlanks(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  float value = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), value);
  return read.ec == std::errc() && std::isfinite(value) ? value : 0;
}

std::optional<uint32_t> ParseColor(std::string_view value) {
  value = TrimBlanks(value);
  if (value.starts_with('#'))
    return kOpaque | (static_cast<uint32_t>(ReadInteger(value.substr(1), 16)) & 0xFFFFFF);
  const bool has_alpha = value.starts_with("rgba(");
  if (has_alpha || value.starts_with("rgb(")) {
    const auto parts = ColorParts(value);
    uint32_t color =
        has_alpha ? static_cast<uint32_t>(std::clamp(ReadNumber(parts[3]), 0.0f, 1.0f) * 255) : 255;
    for (size_t i = 0; i < 3; ++i)
      color = color << 8 | static_cast<uint32_t>(std::clamp(ReadInteger(parts[i]), 0, 255));
    return color;
  }
  const auto found = std::ranges::lower_bound(kColors, value, {}, &NamedColor::name);
  if (found == std::end(kColors) || found->name != value) return {};
  return kOpaque | found->rgb;
}

std::optional<uint32_t> ParseBackground(std::string_view value) {
  const std::optional<uint32_t> color = ParseColor(value);
  const bool shows = color && *color != 0xFFFFFFFF && *color >> 24 != 0;
  return shows ? color : std::nullopt;
}

float ParseFontSize(std::string_view value) {
  constexpr float kUsual = 12, kSmallest = 0.0001f, kLargest = 2000;
  // As office programs write them; others write numbers.
  constexpr Keyword<float> kSizes[] = {{"xx-small", 7}, {"x-small", 10}, {"small", 12},   {"medium", 12},
                                       {"large", 18},   {"x-large", 24}, {"xx-large", 36}};
  const float number = std::abs(ReadNumber(value));
  if (number == 0) return FromKeyword(kSizes, value, kUsual);
  const float size = base::Contains(value, "pt") ? number : number / kPixelsPerPoint;
  return size < kSmallest || size > kLargest ? kUsual : size;
}

std::optional<float> FontSizeOfNumber(std::string_view value) {
  constexpr float kSizes[] = {7, 10, 12, 14, 18, 24, 36};
  const int number = ReadInteger(value);
  if (number < 1 || !base::IsAsciiDigit(static_cast<unsigned char>(value.front()))) return {};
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
  if (base::Contains(value, "%")) return -(page_width - kMargins) * number / 100 / kPixelsPerPoint;
  return base::Contains(value, "*") ? 0 : number / kPixelsPerPoint;
}

std::u16string CleanFontFamily(std::string_view value) {
  value = TrimBlanks(value);
  const size_t quote = value.find_first_of("\"'");
  // Unquoted names end at the first comma, quoted ones at their quote.
  if (quote == value.npos || quote > value.find(',')) {
    value = TrimBlanks(value.substr(0, value.find(',')));
  } else {
    value = value.substr(quote + 1);
    value = value.substr(0, value.find_first_of("\"'"));
  }
  std::string name(value);
  std::erase_if(name, [](char c) { return c == ',' || c == '\\' || c == '\r' || c == '\n'; });
  return CJXQ_WideString::FromUTF8(name);
}

bool IsBoldWeight(std::string_view value) {
  constexpr float kBold = 700;
  return base::Contains(value, "bold") || ReadNumber(value) >= kBold;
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
        if (is_letter) unit = in_word ? lower : upper;
        in_word = is_letter;
        break;
      }
      case HtmlTextTransform::FullWidth:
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
  while (!(value = TrimBlanks(value)).empty()) {
    size_t end = std::min(value.find_first_of(" \t\r\n"), value.size());
    // Colours may hold blanks.
    if (value.starts_with("rgb")) end = std::min(value.find(')'), value.size() - 1) + 1;
    const std::string_view word = value.substr(0, end);
    value.remove_prefix(end);
    if (base::Contains(word, "px") || base::Contains(word, "pt")) {
      border.width = LengthToPoints(word, 0);
      if (base::Contains(word, "px")) border.width = ReadNumber(word) / kPixelsPerPoint;
    } else if (const std::optional<uint32_t> color = ParseColor(word)) {
      border.color = *color;
    } else {
      border.is_solid = std::ranges::count(kDrawnStyles, word) > 0;
    }
  }
  border.width = std::clamp(border.width, 0.0f, 100.0f);
  border.is_set = true;
  return true;
}

}  // namespace editors
