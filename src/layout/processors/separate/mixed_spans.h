#pragma once

// The pieces of a line: runs of text, and single graphics, each under the type of its own kind.

#include "layout/elements/tree/structure_element.h"

namespace layout {

// Cuts a leaf between text and graphics and between two graphics. The pieces take over its rows and columns,
// and it is gone. One that needs no cut is the only answer.
StructureList SplitMixedChild(CJXQDFLR_StructureElement& child);

// A graphic in which characters have been recognised stands for their text.
void MarkGraphicSpans(const StructureList& lines);

// A formula that is a piece of its own holds the elements that the formula element stood for.
void UnwrapFormulas(const StructureList& lines);

}  // namespace layout
