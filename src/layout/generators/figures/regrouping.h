#pragma once

// Turns what classification has left, and what it found, into the components that are merged afterwards. Each
// looks at how things hang together in a picture.

#include "layout/generators/figures/figure_parts.h"

namespace layout {

// What rules hold together becomes a drawing of rules, other graphics become figures, and the rest is text.
// False when the section cannot be drawn.
bool BuildColorRegionComponents(FigureParts& parts);
// Drawings of rules that are ruled tables, and the boxes in others.
void ConvertPathsToTables(FigureParts& parts);
// Figures anew: by painting order, blending, and by what hangs together.
void RegroupFigureComponents(FigureParts& parts);
// Pieces of text, those inside a frame or a table apart.
void BuildTextComponents(FigureParts& parts);

}  // namespace layout
