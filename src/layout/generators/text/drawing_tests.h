#pragma once

// Reasons why a section with text is a drawing or a table all the same.

#include "layout/generators/text/section_content.h"

namespace layout {

// Nothing looks for them yet, so that graphics stay beside the text.
inline bool HasConnectedRotatedLabels(const SectionContent&) { return false; }
inline bool IsTextCoveredByFrame(const SectionContent&) { return false; }
inline bool HasDominantGraphic(const SectionContent&) { return false; }
inline bool HasTableLikeGraphic(const SectionContent&) { return false; }

}  // namespace layout
