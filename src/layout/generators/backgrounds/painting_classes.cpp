/*
 * Decides from kind, shape and size whether an element can belong to a ground or lies in front of
 * it. The tests build on each other: the kind test feeds the foreground test, which comes first
 * when ClassOf assigns a class, and the two public class functions differ just in the search they
 * pass on. Further tests judge whole lists or compare boxes.
 */
#include "layout/generators/backgrounds/painting_classes.h"

#include <algorithm>

#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/region_elements.h"

namespace layout {
namespace {

constexpr int kAreaClass = 0, kRuleClass = 2, kMarkupClass = 3, kTextClass = 4;

bool IsRuleOrDiagonal(const CJXQDFLR_ContentElement& element, GroundSearch search) {
  if (element.IsImage()) return IsRuleOrDotElement(element, /*need_color=*/true);
  // A diagonal counts as a rule before the columns; after them it has to pass the strict rule test
  // like other paths.
  return (search == GroundSearch::kBeforeColumns && IsDiagonalLine(element)) ||
         PathElementIsRuleWithin(element, /*strict=*/true);
}

// The first match wins, from front to back: a rule with recognised characters gets 4, not 2.
int ClassOf(const CJXQDFLR_ContentElement& element, GroundSearch search) {
  if (IsForeground(element, search)) return kTextClass;
  if ((element.IsAnnotation() || element.IsPath()) && IsLinkOrMarkupAnnotElement(element))
    return kMarkupClass;
  const bool is_rule = (element.IsPath() || element.IsImage()) && IsRuleOrDiagonal(element, search);
  return is_rule ? kRuleClass : kAreaClass;
}

}  // namespace

bool IsTextOrFormula(const CJXQDFLR_ContentElement& element) {
  const ElementKind kind = element.GetKind();
  return element.IsText() || kind == ElementKind::kFormula || kind == ElementKind::kChemFormula;
}

bool IsForegroundKind(const CJXQDFLR_ContentElement& element, GroundSearch search) {
  if (search == GroundSearch::kAfterColumns) return IsTextOrFormula(element);
  constexpr PerEdition<ElementKind> kLastRegion{.full = ElementKind::kBibliography,
                                                .lite = ElementKind::kChemFormula};
  // The comparison relies on the order in which ElementKind declares its values: region kinds up
  // to the edition's limit are foreground, later ones are not.
  return element.IsText() || (element.IsRegion() && element.GetKind() <= kLastRegion[element.GetVersion()]);
}

bool IsForeground(const CJXQDFLR_ContentElement& element, GroundSearch search) {
  return IsForegroundKind(element, search) || HasPathOrImageParts(element);
}

int ElementOrderClass(const CJXQDFLR_ContentElement& element) {
  return ClassOf(element, GroundSearch::kBeforeColumns);
}

int ElementLayerClass(const CJXQDFLR_ContentElement& element) {
  return ClassOf(element, GroundSearch::kAfterColumns);
}

bool AreAllNotesWithPopup(ElementSpan elements) {
  // An empty list passes too, which makes TryLayeredBackground give up before it searches.
  return std::ranges::all_of(elements, [](const CJXQDFLR_ContentElement* element) {
    const CJXQDFLR_AnnotElement* annotation = AsAnnotElement(element);
    return annotation && annotation->GetPopupAnnot();
  });
}

bool IsPageSizedAnnotation(const CJXQDFLR_ContentElement& element) {
  constexpr double kMostOfPage = 0.75;
  if (!element.IsAnnotation()) return false;
  const CJXQDFLR_Rect box = BoxOf(element), page = element.GetRecognizeContext().GetPageRect();
  return box.Width() > page.Width() || box.Height() > page.Height() || box.Area() > kMostOfPage * page.Area();
}

bool IsRuleImageDominated(ElementSpan elements) {
  constexpr double kMostOfArea = 0.8f;
  float strips = 0;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (element->IsImage() && IsRuleOrDotElement(*element, /*need_color=*/true)) {
      strips += BoxOf(*element).Area();
    }
  }
  // The strips' areas are summed without regard to overlap: nine strips of 100 by 10 make 9000,
  // more than 0.8 of a 100 by 100 box.
  return strips > 0 && strips > kMostOfArea * BoxOf(elements).Area();
}

bool IsLineAgainst(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& whole) {
  constexpr float kShareOfLongSide = 1 / 20.0f;
  // A long side of 400 allows a thickness of 20, unless the default font size is larger.
  const float thickness = std::max(whole.LongSide() * kShareOfLongSide, kDefaultFontSize);
  return box.IsRuleLike(thickness) || box.IsDotLike(thickness);
}

}  // namespace layout
