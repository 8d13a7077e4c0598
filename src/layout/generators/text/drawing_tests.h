#pragma once

// Reasons why a section with text is a drawing or a table all the same.

#include "layout/generators/text/section_content.h"

namespace layout {

// Nothing looks for them yet, so that graphics stay beside the text.
inline bool HasConnectedRotatedLabels(const SectionContent&) { return false; }
inline bool IsTextCoveredByFrame(const SectionContent&) { return false; }
inline bool HasDominantGraphic(const SectionContent&) { return false; }
inline bool HasTableLikeGraphic(const SectionContent&) { return false; }

// Whether graphics that no line has taken are none that a line could take, and no grounds either. Until the
// steps that find those exist, graphics over most of the text say nothing about it.
inline bool AreGroundsAndMarksKnown() { return false; }

}  // namespace layout
