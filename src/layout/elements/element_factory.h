#pragma once

// From links to elements, and small questions about single elements.

#include <optional>
#include <vector>

#include "layout/basics/range_list.h"
#include "layout/basics/turns.h"
#include "layout/elements/fwd.h"
#include "pdf/page/fwd.h"

namespace layout {

// An element over the whole object or annotation, owned by the link's context. Null for a form and for the
// page.
CJXQDFLR_ContentElement* CreateContentElementForPageObject(CJXQDFLR_PageObjectElement& link,
                                                           CJXQDFLR_StructureElement* owner);

// The box that such an element has, without making one for good. In page space the link keeps it.
CJXQDFLR_Rect GetPageObjectBox(CJXQDFLR_PageObjectElement& link, Measure measure, Space space);
inline CJXQDFLR_Rect GetPageObjectCalcBox(CJXQDFLR_PageObjectElement& link, Space space = Space::kPage) {
  return GetPageObjectBox(link, Measure::kGlyphs, space);
}

// ---- Annotations: the element's own, or else the one to whose appearance it belongs

bool IsLinkOrMarkupAnnotElement(const CJXQDFLR_ContentElement& element);
bool IsLinkAnnotElement(const CJXQDFLR_ContentElement& element);
bool IsLinkAnnotationItself(const CJXQDFLR_ContentElement& element);  // its own only
bool IsUnderlineAnnotElement(const CJXQDFLR_ContentElement& element);
bool IsAnnotElementHidden(const CJXQDFLR_ContentElement& element);
bool HasPopupAnnot(const CJXQDFLR_ContentElement& element);

// ---- Recognised characters

bool HasPathOrImageParts(const CJXQDFLR_ContentElement& element);
bool IsImageWithParts(const CJXQDFLR_ContentElement& element);
bool IsPathWithParts(const CJXQDFLR_ContentElement& element);

// ---- Surroundings

// Returns null for an element that is no text.
CJXQPDF_TextObject* GetElementTextObject(const CJXQDFLR_ContentElement& element);

// The links of the forms around it, the innermost first, up to but without `stop`.
std::vector<CJXQDFLR_PageObjectElement*> CollectEnclosingForms(
    const CJXQDFLR_ContentElement& element, const CJXQDFLR_PageObjectElement* stop = nullptr);

// A narrow band along text or recognised characters, by which lines are told apart. Null for other elements.
CJXQDFLR_Rect GetElementCoreBox(const CJXQDFLR_ContentElement& element,
                                const std::optional<ElementRectRotation>& rotation, bool whole_advance);

// ---- Painting order

// Returns whether nothing was painted between the two but what `passed_over` holds, or what has been set
// aside.
bool ElementIndicesAdjacentInSet(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b,
                                 const CJXQDFLR_IntRangeSet& passed_over);
bool AreIndicesContiguousInContent(const CJXQDFLR_ContentElement& a, const CJXQDFLR_ContentElement& b);
// Returns whether the element's index touches one of `ranges`, or `bridges` hold all between.
bool IndexJoinsRangeSet(const CJXQDFLR_ContentElement& element, const CJXQDFLR_IntRangeSet& ranges,
                        const CJXQDFLR_IntRangeSet& bridges);

}  // namespace layout
