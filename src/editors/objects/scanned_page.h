#pragma once

#include "editors/manager/editor_base.h"

namespace editors {

// Returns whether the object, or one of several that are selected, is the picture of a scanned page, and
// tells the person so. Its words stand on it unseen, for the search: they would stay behind.
bool RefusesScannedPage(const IJXQPDF_EditorBase& editor, const CJXQPDF_EditHandle& selection);

}  // namespace editors
