#include "pdf/form/model/default_appearance.h"

#include <algorithm>
#include <vector>

#include "base/number_text.h"
#include "base/numbers.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/core/objects/token_scanner.h"

using pdf::DAPaint;

namespace {

// The operands and then the operator; empty if there is none.
using Operation = std::vector<std::string_view>;

Operation FindOperation(std::string_view text, std::string_view name, size_t operand_count) {
  CJXQPDF_TokenScanner scanner(text);
  if (!scanner.FindOperatorParam(name, operand_count)) return {};
  Operation words(operand_count + 1);
  for (std::string_view& word : words) word = scanner.GetWord();
  return words;
}

Operation FindFont(std::string_view text) { return FindOperation(text, "Tf", 2); }

struct ColorOperation {
  DAColorType type = DAColorType::None;
  Operation words;
};

ColorOperation FindColor(std::string_view text, DAPaint paint) {
  struct Kind {
    DAColorType type;
    std::string_view fill, stroke;
    size_t components;
  };
  constexpr Kind kKinds[] = {
      {DAColorType::Gray, "g", "G", 1}, {DAColorType::Rgb, "rg", "RG", 3}, {DAColorType::Cmyk, "k", "K", 4}};
  for (const Kind& kind : kKinds) {
    Operation words = FindOperation(text, paint == DAPaint::Fill ? kind.fill : kind.stroke, kind.components);
    if (!words.empty()) return {kind.type, std::move(words)};
  }
  return {};
}

void AppendWithSpaces(const Operation& words, std::string& text) {
  for (const std::string_view word : words) text.append(word).append(" ");
}

uint32_t Opaque(float red, float green, float blue) {
  uint32_t argb = UINT8_MAX;
  for (const float channel : {red, green, blue}) {
    argb = argb << 8 | std::clamp(base::RoundToInt(channel * UINT8_MAX), 0, UINT8_MAX);
  }
  return argb;
}

}  // namespace

bool CJXQPDF_DAString::DAStringHasFont() const { return !FindFont(text_).empty(); }

pdf::DAFont CJXQPDF_DAString::DAStringGetFont() const {
  const Operation words = FindFont(text_);
  if (words.empty() || words[0].empty()) return {};
  return {PdfNameDecode(words[0].substr(1)), StringToFloat(words[1])};
}

bool CJXQPDF_DAString::DAStringHasColor(DAPaint paint) const {
  return !FindColor(text_, paint).words.empty();
}

pdf::DeviceColor CJXQPDF_DAString::DAStringGetColor(DAPaint paint) const {
  const auto [type, words] = FindColor(text_, paint);
  pdf::DeviceColor color{.type = type};
  for (size_t i = 0; i + 1 < words.size(); ++i) color.components[i] = StringToFloat(words[i]);
  return color;
}

uint32_t CJXQPDF_DAString::DAStringGetColorARGB(DAPaint paint) const {
  const auto [type, c] = DAStringGetColor(paint);
  switch (type) {
    case DAColorType::Gray:
      return Opaque(c[0], c[0], c[0]);
    case DAColorType::Rgb:
      return Opaque(c[0], c[1], c[2]);
    case DAColorType::Cmyk:
      return Opaque(1 - (c[0] + c[3]), 1 - (c[1] + c[3]), 1 - (c[2] + c[3]));
    case DAColorType::None:
      break;
  }
  return 0;
}

CJXQ_ByteString CJXQPDF_DAString::DAStringGetColorOperation(DAPaint paint) const {
  CJXQ_ByteString text;
  AppendWithSpaces(FindColor(text_, paint).words, text);
  if (!text.empty()) text.pop_back();
  return text;
}

CJXQ_ByteString CJXQPDF_DAString::DAStringComposeExcept(unsigned kept) const {
  CJXQ_ByteString text;
  if (kept & DAComponentMask::kStrokeColor) AppendWithSpaces(FindColor(text_, DAPaint::Stroke).words, text);
  if (kept & DAComponentMask::kFillColor) AppendWithSpaces(FindColor(text_, DAPaint::Fill).words, text);
  if (kept & DAComponentMask::kTextMatrix) AppendWithSpaces(FindOperation(text_, "Tm", 6), text);
  if (kept & DAComponentMask::kFont) AppendWithSpaces(FindFont(text_), text);
  if (kept & DAComponentMask::kLeading) AppendWithSpaces(FindOperation(text_, "TL", 1), text);
  return text;
}

void CJXQPDF_DAString::DAStringSetFont(std::string_view key, float size) {
  Replace(DAComponentMask::kFont, "/" + PdfNameEncode(key) + " " + FloatToChars(size) + " Tf ");
}

void CJXQPDF_DAString::DAStringSetColorRGB(float red, float green, float blue, DAPaint paint) {
  const bool fills = paint == DAPaint::Fill;
  Replace(
      fills ? DAComponentMask::kFillColor : DAComponentMask::kStrokeColor,
      FloatToChars(red) + " " + FloatToChars(green) + " " + FloatToChars(blue) + (fills ? " rg " : " RG "));
}

void CJXQPDF_DAString::DAStringSetLeading(float leading) {
  Replace(DAComponentMask::kLeading, FloatToChars(leading) + " TL ");
}

void CJXQPDF_DAString::Replace(unsigned component, const std::string& operation) {
  text_ = operation + DAStringComposeExcept(~component);
}
