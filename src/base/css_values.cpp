/*
 * Reads a small part of CSS: declarations, numbers, colours, font families and weights.
 * Declarations cuts its text into name and value views without copying, and the free functions
 * then interpret single values. Malformed declarations are skipped and unreadable numbers count as
 * 0, so nothing here reports an error. Property and colour names are compared exactly as written,
 * so case matters.
 */
#include "base/css_values.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "base/ascii.h"
#include "base/wide_string.h"

namespace base {
namespace {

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
// ParseColor finds names by binary search, which could miss entries if a new one were put out of
// order.
static_assert(std::ranges::is_sorted(kColors, {}, &NamedColor::name));

int ReadInteger(std::string_view text, int base = 10) {
  text = TrimBlanks(text);
  int value = 0;
  // from_chars stops at the first character that is no digit, so trailing text is ignored; no
  // digits, or a number too large for int, give 0.
  return std::from_chars(text.data(), text.data() + text.size(), value, base).ec == std::errc() ? value : 0;
}

// The parts between "(" and ")".
std::array<std::string_view, 4> ColorParts(std::string_view value) {
  std::array<std::string_view, 4> parts;
  // Without a parenthesis find returns npos, and npos + 1 wraps to 0, so nothing is cut off.
  value.remove_prefix(std::min(value.find('(') + 1, value.size()));
  value = value.substr(0, value.find(')'));
  for (std::string_view& part : parts) {
    const size_t end = std::min(value.find(','), value.size());
    part = value.substr(0, end);
    // Once the text is used up, the remaining parts come out empty and later read as 0: "rgb(1,
    // 2)" has blue 0.
    value.remove_prefix(std::min(end + 1, value.size()));
  }
  return parts;
}

}  // namespace

void Declarations::Add(std::string_view text) {
  while (!text.empty()) {
    const size_t end = std::min(text.find(';'), text.size());
    const std::string_view declaration = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    // Only the first colon divides, so a value such as "url(a:b)" stays whole.
    const size_t colon = declaration.find(':');
    if (colon == declaration.npos) continue;
    const Item item{TrimBlanks(declaration.substr(0, colon)), TrimBlanks(declaration.substr(colon + 1))};
    if (!item.name.empty() && !item.value.empty()) items_.push_back(item);
  }
}

std::string_view Declarations::Get(std::string_view name) const {
  // Searching from the back lets a later declaration override an earlier one of the same name.
  const auto found =
      std::find_if(items_.rbegin(), items_.rend(), [&](const Item& i) { return i.name == name; });
  return found == items_.rend() ? std::string_view() : found->value;
}

std::string_view TrimBlanks(std::string_view text) {
  while (!text.empty() && IsAsciiSpace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
  while (!text.empty() && IsAsciiSpace(static_cast<unsigned char>(text.back()))) text.remove_suffix(1);
  return text;
}

float ReadNumber(std::string_view text) {
  text = TrimBlanks(text);
  // from_chars accepts a minus sign but not a plus.
  if (text.starts_with('+')) text.remove_prefix(1);
  float value = 0;
  const auto read = std::from_chars(text.data(), text.data() + text.size(), value);
  // from_chars also reads "inf" and "nan"; isfinite turns those into 0.
  return read.ec == std::errc() && std::isfinite(value) ? value : 0;
}

std::optional<uint32_t> ParseColor(std::string_view value) {
  value = TrimBlanks(value);
  if (value.starts_with('#')) {
    const auto digits = static_cast<uint32_t>(ReadInteger(value.substr(1), 16));
    const bool is_short = TrimBlanks(value).size() == 4;  // "#f80" is "#ff8800"
    // The factors double each short digit: 0xF * 0x110000 is 0xFF0000 and 0x8 * 0x1100 is 0x8800.
    return kOpaque |
           (is_short ? (digits >> 8 & 0xF) * 0x110000 | (digits >> 4 & 0xF) * 0x1100 | (digits & 0xF) * 0x11
                     : digits & 0xFFFFFF);
  }
  const bool has_alpha = value.starts_with("rgba(");
  if (has_alpha || value.starts_with("rgb(")) {
    const auto parts = ColorParts(value);
    // Alpha goes in first, and the three shifts below carry it to the top byte: "rgba(1, 2, 3,
    // 0.5)" gives 0.5 * 255, cut to 127, and so 0x7F010203.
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

std::u16string CleanFontFamily(std::string_view value) {
  value = TrimBlanks(value);
  // A quote behind the first comma belongs to a later family, as in "a, 'b'", and must not be
  // taken for the first.
  const size_t quote = value.find_first_of("\"'");
  // Unquoted names end at the first comma, quoted ones at their quote.
  if (quote == value.npos || quote > value.find(',')) {
    value = TrimBlanks(value.substr(0, value.find(',')));
  } else {
    value = value.substr(quote + 1);
    // If the closing quote is missing, find_first_of gives npos and the rest of the value is
    // taken.
    value = value.substr(0, value.find_first_of("\"'"));
  }
  std::string name(value);
  std::erase_if(name, [](char c) { return c == ',' || c == '\\' || c == '\r' || c == '\n'; });
  return CJXQ_WideString::FromUTF8(name);
}

bool IsBoldWeight(std::string_view value) {
  constexpr float kBold = 700;
  // "normal" reads as 0 and so is not bold; 700 itself is.
  return Contains(value, "bold") || ReadNumber(value) >= kBold;
}

}  // namespace base
