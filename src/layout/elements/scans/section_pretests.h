#pragma once

// One cheap question for each kind of section: is its generator worth trying? They look at the section's
// key-colour picture and at the histogram of all of it. For tables see table_pretests.h.

#include "layout/basics/edition.h"
#include "layout/elements/layers/color_histogram.h"

namespace layout {

// Returns whether the section stands for the whole page, and has text.
bool HeaderFooterPreTest(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                         const KeyBitmap& bitmap);

// Returns whether there are text and rules, with room between them.
bool DiagramPreTest(const ColorHistogram& histogram, Edition edition);
// Returns whether the section is mostly graphics.
bool BackgroundPreTest(const ColorHistogram& histogram, Edition edition);
bool SheetMusicPreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap);
bool TextSectionPreTest(const ColorHistogram& histogram);
// Returns whether enough of the section is graphics for a figure. With `lenient` any graphic or rule will do.
bool FigurePreTest(const ColorHistogram& histogram, bool lenient);

// Returns whether there are graphics, or text and rules. This and the next are the two questions for columns.
bool HistogramHasLineArtOrMix(const ColorHistogram& histogram);
bool TextHeavyNonGrid(const ColorHistogram& histogram, const KeyBitmap& bitmap);

// Returns whether every pixel is ruled or tinted.
bool IsAllRuledOrTinted(const ColorHistogram& histogram);
bool HasAllThreeMarks(const ColorHistogram& histogram);

}  // namespace layout
