#pragma once

#include <memory>

#include "editors/page_elements/page_source.h"
#include "pdf/interaction/change.h"

namespace editors {

// Lists an optional-content group in the catalog: only so do viewers heed what the group says of the screen
// and of paper. Null without a group.
std::unique_ptr<IJXQPDF_EditUndoRedo> ListLayer(const std::shared_ptr<PageSource>& source, uint32_t group);

}  // namespace editors
