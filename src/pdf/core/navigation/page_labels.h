#pragma once

#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"

// Returns what the document calls a page, such as "iv" or "A-8"; where it says nothing, the page's number
// from 1.
CJXQ_WideString PageLabelGetLabel(const CJXQPDF_Document& document, int page_index);
