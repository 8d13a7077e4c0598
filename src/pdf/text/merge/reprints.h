#pragma once

// Some pages print a text several times at one place: to make it bolder, for a shadow, or in strips that are
// clipped to a part of its height each.

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Leaves out texts that only print another one of the group again, wholly or in part. That one's record has
// them from then on.
void LeaveOutReprints(TextGroup& group);

}  // namespace pdf
