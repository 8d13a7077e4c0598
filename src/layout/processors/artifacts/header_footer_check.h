#pragma once

#include "layout/elements/layers/element_groups.h"
#include "layout/processors/artifacts/partition.h"

namespace layout {

// Producers mark whole pages as headers. A group stays only if it is at the edge of the page with all other
// content beyond it, and not within the frame of a form. The others return to `content`, in painting order.
// `kind` is that of a header or a footer.
void VerifyHeaderFooterGroups(ElementList& content, ElementGroups& groups, const CJXQDFLR_Rect& page,
                              GroupKind kind);

}  // namespace layout
