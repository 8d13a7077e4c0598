#pragma once

// What layout asks of single annotations.

#include <memory>

#include "layout/elements/fwd.h"
#include "pdf/annot/fwd.h"
#include "pdf/page/fwd.h"

namespace layout {

// Shows a copy of the appearance where the annotation stands, as if it were part of the page.
std::unique_ptr<CJXQPDF_FormObject> CreateAnnotAppearanceFormObject(const CJXQPDF_Annot& annot,
                                                                    const CJXQPDF_Form& appearance);

// Both look into nested forms. An empty form has no text.
bool FormHasTextObjects(const CJXQPDF_PageObjects& form);
bool FormHasOnlyTextObjects(const CJXQPDF_PageObjects& form);

// The annotation of the same page that the link's annotation names as its "Parent", or null.
CJXQPDF_Annot* FindParentAnnot(const CJXQDFLR_PageObjectElement& link);

// Returns whether the annotation has a pop-up on its page that is not hidden, and is open or has something to
// say.
bool IsPopupShown(const CJXQPDF_Annot& annot);

}  // namespace layout
