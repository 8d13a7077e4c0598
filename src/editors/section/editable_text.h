#pragma once

#include <optional>

#include "pdf/interaction/edit_events.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// Returns why a text can't be edited, if its letters would be lost or run the wrong way.
std::optional<pdf::UnsupportedEdit> ReasonAgainstEditing(const TextBoxBlock& block);

}  // namespace editors
