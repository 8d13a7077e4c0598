#pragma once

// Streams may be used in several places. These functions see to it that an edit changes only one of them.

#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

class CJXQPDF_EditHandle;
class IJXQPDF_EditorBase;

namespace editors {

// Returns whether any object of the page other than `except` uses the stream. Objects within forms count.
bool IsShownOnPage(const CJXQPDF_PageObjects& page, const CJXQPDF_Stream* stream,
                   const CJXQPDF_PageObject* except);

// Must be called before an object in a form is changed. Copies the stream of the form if it is used elsewhere
// too. The objects in the form stay the same.
void GiveOwnForm(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle);

}  // namespace editors
