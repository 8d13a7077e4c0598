#pragma once

// Editing one place must leave all others alone that show the same thing.

#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

class CJXQPDF_EditHandle;
class IJXQPDF_EditorBase;

namespace editors {

// Whether the page shows the stream with another object than `except`, also within forms.
bool IsShownOnPage(const CJXQPDF_PageObjects& page, const CJXQPDF_Stream* stream,
                   const CJXQPDF_PageObject* except);

// To be called before an object in a form is changed: a form that something else shows too is copied for this
// page. The objects in it stay the same.
void GiveOwnForm(IJXQPDF_EditorBase& editor, CJXQPDF_EditHandle& handle);

// Gives the form another stream with the same content. The objects in it stay the same.
void RebindForm(CJXQPDF_FormObject& form, CJXQPDF_Stream& stream);

}  // namespace editors
