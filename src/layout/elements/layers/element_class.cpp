#include "layout/elements/layers/element_class.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_color.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/text_element.h"

namespace layout {
namespace {

constexpr float kNearWhite = 15;

InkClass ClassOfPath(const CJXQDFLR_ContentElement& path) {
  if (ElementPartsHaveMarks(path) || IsLinkOrMarkupAnnotElement(path)) return InkClass::kText;
  const bool is_rule = PathElementIsRuleWithin(path, /*strict=*/false) && !IsNearWhitePathElement(path);
  return is_rule ? InkClass::kRule : InkClass::kGraphic;
}

InkClass ClassOfImage(const CJXQDFLR_ContentElement& image) {
  if (IsImageWithParts(image) || IsLinkOrMarkupAnnotElement(image)) return InkClass::kText;
  return IsRuleOrDotElement(image) ? InkClass::kRule : InkClass::kGraphic;
}

}  // namespace

InkClass ElementClassColor(const CJXQDFLR_ContentElement& element, float thickness) {
  switch (element.GetKind()) {
    case ElementKind::kText:
      return TextElementIsRuleText(*AsTextElement(&element), thickness, /*allow_corner=*/true)
                 ? InkClass::kRule
                 : InkClass::kText;
    case ElementKind::kPath:
      return ClassOfPath(element);
    case ElementKind::kImage:
      return ClassOfImage(element);
    case ElementKind::kAnnotation:
      return IsLinkOrMarkupAnnotElement(element) ? InkClass::kText : InkClass::kGraphic;
    case ElementKind::kFormula:
    case ElementKind::kChemFormula:
      return InkClass::kText;
    default:
      return InkClass::kGraphic;
  }
}

bool ElementHasColor(const CJXQDFLR_ContentElement& element) { return GetElementColor(element).has_value(); }

bool ElementColorNear(const CJXQDFLR_ContentElement& element, Argb color, float distance) {
  const std::optional<Argb> own = GetElementColor(element);
  return own && ColorDistance(*own, color) < distance + kEpsilon;
}

bool IsNearWhitePathElement(const CJXQDFLR_ContentElement& element) {
  return element.IsPath() && ElementColorNear(element, kWhite, kNearWhite);
}

std::optional<CJXQDFLR_Rect> BitmapBandToPageRect(const CJXQDFLR_PixelGrid& grid, const PixelRect& picture,
                                                  CJXQDFLR_IntRange band, Axis axis) {
  const int start = Along(picture, axis).begin;
  return PixelRectToRect(
      grid, PixelRect::FromRanges(axis, {start + band.begin, start + band.end}, Across(picture, axis)));
}

}  // namespace layout
