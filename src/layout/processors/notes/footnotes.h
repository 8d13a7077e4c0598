#pragma once

// Ties the marks of footnotes to their notes. Footnotes are the blocks that earlier steps have marked so.

#include "layout/elements/fwd.h"

namespace layout {

// Returns whether the page has notes with labels, and the section is no part of them.
bool HasFootnotes(const CJXQDFLR_StructureElement& section);
// The raised labels in a line become references of their own: "word¹" is cut into "word" and "¹".
void LinkFootnotes(CJXQDFLR_StructureElement& line);

}  // namespace layout
