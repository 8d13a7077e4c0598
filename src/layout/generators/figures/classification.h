#pragma once

// Takes out of a section what can be told without looking at how it all lies: frames, text, painted areas.

#include "layout/generators/figures/figure_parts.h"

namespace layout {

void ClassifyFigureContent(FigureParts& parts);

// ---- The steps, in their order

// Boxes drawn as several paths, one after the other.
void ExtractPathRunFrames(FigureParts& parts);
void SplitOffTextLikeElements(FigureParts& parts);
void ExtractTextBearingGraphics(FigureParts& parts);
// Boxes drawn as one path, perhaps with round corners.
void ExtractSinglePathFrames(FigureParts& parts);
// Areas painted in several pieces.
void ExtractBackgroundComponents(FigureParts& parts);
// Paths of many straight segments, and further boxes.
void ExtractPageObjectDrawings(FigureParts& parts);
// Undoes it all when there was but one kind of thing: then the section is one drawing.
void SettleTextBearingElements(FigureParts& parts);

}  // namespace layout
