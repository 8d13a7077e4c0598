/*
 * Reads colours from script arrays and writes them back in the same form. Both directions use
 * kColourSpaces by index, so its order has to follow the values of DAColorType.
 */
#include "scripting/forms/colour_arrays.h"

#include <algorithm>
#include <iterator>

namespace scripting {
namespace {

// By the kind of the colour.
constexpr std::u16string_view kColourSpaces[] = {u"T", u"G", u"RGB", u"CMYK"};

}  // namespace

void ArrayToWidgetColor(const CJS_ScriptValue& array, CPWL_Color& colour) {
  // One name and at most four components, as CMYK needs; further elements are not used.
  const std::vector<CJS_ScriptValue> elements = array.ToArray(/*most=*/5);
  if (elements.empty()) return;
  const CJXQ_WideString name = elements[0].ToWideString();
  const auto* const space = std::ranges::find(kColourSpaces, std::u16string_view(name));
  if (space == std::end(kColourSpaces)) return;
  // Resets all components to 0 before the loop, so a short array leaves nothing of the old colour:
  // ["CMYK", 1] gives 1, 0, 0, 0.
  colour = CPWL_Color{static_cast<DAColorType>(space - kColourSpaces), {}};
  for (size_t i = 0; i < pdf::ComponentsOf(colour).size() && i + 1 < elements.size(); ++i) {
    colour.components[i] = static_cast<float>(elements[i + 1].ToNumber());
  }
}

CJS_ScriptValue WidgetColorToArray(const CPWL_Color& colour) {
  std::vector<CJS_ScriptValue> elements{kColourSpaces[static_cast<size_t>(colour.type)]};
  for (const float component : pdf::ComponentsOf(colour))
    elements.emplace_back(static_cast<double>(component));
  return elements;
}

}  // namespace scripting
