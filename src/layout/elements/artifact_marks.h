#pragma once

#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

namespace layout {

// Returns what the producer says of an artifact (ISO 32000-1, 14.8.2.2). Null for other content, and for
// none.
const CJXQPDF_Dictionary* GetArtifactProperties(const CJXQPDF_PageObject* object);

}  // namespace layout
