#pragma once

// The elements that are no page object: detected regions and annotations.

#include <string_view>

#include "layout/elements/content_element.h"

namespace layout {

// Elements that a detection step has recognised as one thing. Its box is that of all, its place in painting
// order that of the first.
class CJXQDFLR_AIContentElement : public CJXQDFLR_ContentElement {
 public:
  // Sorts the children into painting order.
  CJXQDFLR_AIContentElement(ElementKind kind, CJXQDFLR_RecognizeContext& context,
                            CJXQDFLR_StructureElement* owner, ElementList children);

  int GetPageObjectIndex() const override;
  CJXQDFLR_IntRange GetCharIntRange() const override;
  CJXQDFLR_Rect CalcBBox(Space space) const override;
  CJXQDFLR_Rect CalcFontClippedBBox(Space space) const override;

  ElementSpan children() const { return children_; }
  ElementList TakeChildren();

 private:
  ElementList children_;
};

template <ElementKind kRegionKind>
class RegionElement final : public CJXQDFLR_AIContentElement {
 public:
  static constexpr ElementKind kKind = kRegionKind;

  RegionElement(CJXQDFLR_RecognizeContext& context, CJXQDFLR_StructureElement* owner, ElementList children)
      : CJXQDFLR_AIContentElement(kKind, context, owner, std::move(children)) {}
};

using CJXQDFLR_FormulaElement = RegionElement<ElementKind::kFormula>;
using CJXQDFLR_AxisChartElement = RegionElement<ElementKind::kAxisChart>;
using CJXQDFLR_FlowChartElement = RegionElement<ElementKind::kFlowChart>;
using CJXQDFLR_PieChartElement = RegionElement<ElementKind::kPieChart>;
using CJXQDFLR_ChemFormulaElement = RegionElement<ElementKind::kChemFormula>;
using CJXQDFLR_AIFigureElement = RegionElement<ElementKind::kFigure>;
using CJXQDFLR_FootNoteElement = RegionElement<ElementKind::kFootNote>;
using CJXQDFLR_BibliographyElement = RegionElement<ElementKind::kBibliography>;

// A region of any kind; null for anything else.
inline CJXQDFLR_AIContentElement* AsAIContentElement(CJXQDFLR_ContentElement* element) {
  return element && element->IsRegion() ? static_cast<CJXQDFLR_AIContentElement*>(element) : nullptr;
}
inline const CJXQDFLR_AIContentElement* AsAIContentElement(const CJXQDFLR_ContentElement* element) {
  return element && element->IsRegion() ? static_cast<const CJXQDFLR_AIContentElement*>(element) : nullptr;
}

// An annotation as a whole; its box is its rectangle.
class CJXQDFLR_AnnotElement final : public CJXQDFLR_ContentElement {
 public:
  static constexpr ElementKind kKind = ElementKind::kAnnotation;

  CJXQDFLR_AnnotElement(LinkRef link, CJXQDFLR_StructureElement* owner)
      : CJXQDFLR_ContentElement(kKind, std::move(link), owner) {}

  // The element of its pop-up, which then stands nowhere else in the tree.
  CJXQDFLR_AnnotElement* GetPopupElement() const { return popup_; }
  void SetPopupElement(CJXQDFLR_AnnotElement& popup) { popup_ = &popup; }
  CJXQPDF_Annot* GetPopupAnnot() const { return popup_ ? popup_->GetAnnot() : nullptr; }

 private:
  CJXQDFLR_AnnotElement* popup_ = nullptr;
};

inline auto* AsAnnotElement(auto* element) { return ElementCast<CJXQDFLR_AnnotElement>(element); }

// False, and empty, for an element that is no annotation.
bool IsAnnotElementVisible(const CJXQDFLR_ContentElement& element);
std::string_view GetAnnotSubtypeString(const CJXQDFLR_ContentElement& element);

}  // namespace layout
