/*
 * Turns numbers, strings, points and boxes into JSON text; points and boxes are put together from
 * JsonNumber, so its treatment of odd values holds for them too.
 */
#include "host/command_line/json.h"

#include <array>
#include <charconv>
#include <cmath>

#include "base/number_text.h"
#include "base/utf8.h"

namespace host {

std::string JsonNumber(float value) {
  // The test for zero also catches -0, which would otherwise be printed as "-0".
  if (!std::isfinite(value) || value == 0) return "0";
  std::array<char, 32> digits;
  return {digits.data(), std::to_chars(digits.data(), digits.data() + digits.size(), value).ptr};
}

std::string JsonString(std::u16string_view text) {
  std::string json = "\"";
  json.reserve(text.size() + 2);
  for (size_t index = 0; index < text.size();) {
    const char32_t character = base::NextCodePoint(text, index);
    // JSON forbids bare control characters, and half a surrogate pair has no UTF-8 form. Both fit
    // in the four digits of an escape: a line feed has the code 000A.
    if (character < ' ' || base::IsSurrogate(character)) {
      json += "\\u" + FormatHex16(static_cast<uint16_t>(character));
      continue;
    }
    if (character == '"' || character == '\\') json += '\\';
    AppendUtf8CodePoint(json, character);
  }
  return json + '"';
}

std::string JsonPoint(CJXQ_PointF point) {
  return std::string("[") + JsonNumber(point.x) + ", " + JsonNumber(point.y) + "]";
}

std::string JsonBox(const CJXQ_FloatRect& box) {
  return std::string("[") + JsonNumber(box.left) + ", " + JsonNumber(box.bottom) + ", " +
         JsonNumber(box.right) + ", " + JsonNumber(box.top) + "]";
}

// Starts with a comma, so the object needs a first member already. The value is inserted as it is
// and must be JSON.
std::string JsonField(std::string_view name, std::string_view value) {
  return std::string(", \"").append(name).append("\": ").append(value);
}

}  // namespace host
