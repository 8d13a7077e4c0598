/*
 * Translates between script arrays and device colours in both directions. A name's position in
 * kColorSpaces serves as the numeric value of DAColorType, so the two must keep the same order.
 */
#include "scripting/forms/color_arrays.h"

#include <algorithm>
#include <iterator>

namespace scripting {
namespace {

// By the kind of the colour.
constexpr std::u16string_view kColorSpaces[] = {u"T", u"G", u"RGB", u"CMYK"};

}  // namespace

void ArrayToWidgetColor(const CJS_ScriptValue& array, pdf::DeviceColor& color) {
  // Five is the longest useful array: the name and four CMYK components.
  const std::vector<CJS_ScriptValue> elements = array.ToArray(/*most=*/5);
  if (elements.empty()) return;
  const CJXQ_WideString name = elements[0].ToWideString();
  const auto* const space = std::ranges::find(kColorSpaces, std::u16string_view(name));
  if (space == std::end(kColorSpaces)) return;
  color = pdf::DeviceColor{static_cast<DAColorType>(space - kColorSpaces), {}};
  // Missing components stay 0 and surplus ones are ignored: ["RGB", 1] gives 1, 0, 0, and ["G",
  // 0.5, 9] gives 0.5.
  for (size_t i = 0; i < pdf::ComponentsOf(color).size() && i + 1 < elements.size(); ++i) {
    color.components[i] = static_cast<float>(elements[i + 1].ToNumber());
  }
}

CJS_ScriptValue WidgetColorToArray(const pdf::DeviceColor& color) {
  std::vector<CJS_ScriptValue> elements{kColorSpaces[static_cast<size_t>(color.type)]};
  for (const float component : pdf::ComponentsOf(color))
    elements.emplace_back(static_cast<double>(component));
  return elements;
}

}  // namespace scripting
