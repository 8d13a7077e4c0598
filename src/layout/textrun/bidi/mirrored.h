#pragma once

// Text elements hold what the page shows. In right-to-left text, that is ")" for a bracket that opens.

#include <vector>

#include "layout/elements/text/span_text.h"

namespace layout {

// displayed_order.cpp
//
// Returns the characters of the line that are read as their mirror images.
std::vector<SpanText::Origin> FindMirrored(CJXQDFLR_StructureElement& line);

}  // namespace layout
