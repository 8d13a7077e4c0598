#pragma once

// Some pages print a text several times at one place: to make it bolder, for a shadow, or in strips that are
// clipped to a part of its height each.

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Cuts texts that print their own letters several times, so that each print is a text. Returns whether there
// are any.
bool CutReprints(CJXQPDF_PageObjects& page);

// Leaves out texts that only print another one of the group again, wholly or in part. That one's record has
// them from then on. `group` is in drawing order: of two that are alike the upper one stays, since something
// may cover the other.
void LeaveOutReprints(TextGroup& group);

}  // namespace pdf
