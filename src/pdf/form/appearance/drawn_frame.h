#pragma once

#include "pdf/form/model/fwd.h"

namespace pdf {

// Check boxes and radio buttons may have their frame and ground in the stored appearance only. This writes
// them into the entries that appearances are made from, so that a new appearance has them, too.
void KeepDrawnFrames(const CJXQPDF_FormField& field);

// Returns whether the stored appearance of the checked state paints nothing.
bool HasBlankMark(const CJXQPDF_FormControl& control);

// Return whether the stored appearances show what the fields hold. Other programs may have left that to the
// readers of the file (ISO 32000-1, 12.7.2).
bool ShowsValue(const CJXQPDF_FormControl& control);
bool ShowsAllValues(CJXQPDF_InterForm& form);

}  // namespace pdf
