#pragma once

// What may be part of a ground, and what lies in front of any.

#include "layout/basics/geometry.h"
#include "layout/elements/fwd.h"
#include "layout/generators/backgrounds/element_stack.h"

namespace layout {

bool IsTextOrFormula(const CJXQDFLR_ContentElement& element);
// Returns whether it is text, or a region that a detection step has named. The search after the columns
// counts charts and figures as graphics.
bool IsForegroundKind(const CJXQDFLR_ContentElement& element, GroundSearch search);
// Returns whether it is such an element, or graphics in which characters were recognised.
bool IsForeground(const CJXQDFLR_ContentElement& element, GroundSearch search);

// Returns how far in front an element usually lies: 0 for areas, 2 for rules, 3 for links and markup, 4 for
// text.
int ElementOrderClass(const CJXQDFLR_ContentElement& element);  // for the search before the columns
int ElementLayerClass(const CJXQDFLR_ContentElement& element);  // for the one after them

// Returns whether there is nothing but notes that have a pop-up.
bool AreAllNotesWithPopup(ElementSpan elements);
// Returns whether an annotation is as large as the page.
bool IsPageSizedAnnotation(const CJXQDFLR_ContentElement& element);
// Returns whether the elements are mostly a picture that comes in thin strips.
bool IsRuleImageDominated(ElementSpan elements);

inline constexpr Argb kOpaqueBlack = 0xFF000000;

// Returns whether it covers all of the other but for a margin.
inline bool NearlyCovers(const CJXQDFLR_Rect& outer, const CJXQDFLR_Rect& inner) {
  return outer.NearlyContains(inner, 0.9f);
}
// Returns whether it is a thin rule or a mere mark, in proportion to the box that it is compared with.
bool IsLineAgainst(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& whole);

}  // namespace layout
