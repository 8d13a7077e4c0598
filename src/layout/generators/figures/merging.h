#pragma once

// Joins components that belong together, until each is something that a reader would name: a drawing with its
// labels, a table with its texts, a text with the marks in it.

#include "layout/generators/figures/figure_parts.h"

namespace layout {

// All passes, in their order. Afterwards the components are the parts that the section falls into.
void MergeComponents(FigureParts& parts);

// ---- Passes that ask what overlaps, and what was painted first

// Gives texts to the last frame, table or figure that they were painted over.
void MergeContainedTexts(FigureParts& parts);
// Gives a text the marks that lie within it.
void MergeFiguresIntoTexts(FigureParts& parts);
// Joins all text if things that overlap are read in the order in which they were painted.
void MergeByTopologicalOrder(FigureParts& parts, bool had_texts);
// A picture behind the section or a frame around much of it stays alone; all else becomes one component.
void SeparateLargeComponents(FigureParts& parts);

}  // namespace layout
