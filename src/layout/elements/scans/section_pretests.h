#pragma once

// One cheap question for each kind of section: is its generator worth trying? They look at the section's
// key-colour picture and at the histogram of all of it. For tables see table_pretests.h.

#include "layout/basics/edition.h"
#include "layout/elements/layers/colour_histogram.h"

namespace layout {

// The section stands for the whole page, and has text.
bool HeaderFooterPreTest(const CJXQDFLR_StructureElement& section, const ColourHistogram& histogram,
                         const KeyBitmap& bitmap);

// Text and rules, with room between them.
bool DiagramPreTest(const ColourHistogram& histogram, Edition edition);
// Mostly graphics.
bool BackgroundPreTest(const ColourHistogram& histogram, Edition edition);
bool SheetMusicPreTest(const ColourHistogram& histogram, const KeyBitmap& bitmap);
bool TextSectionPreTest(const ColourHistogram& histogram);
// With `lenient` any graphic or rule will do.
bool FigurePreTest(const ColourHistogram& histogram, bool lenient);

// The two questions for columns.
bool HistogramHasLineArtOrMix(const ColourHistogram& histogram);
bool TextHeavyNonGrid(const ColourHistogram& histogram, const KeyBitmap& bitmap);

// Every pixel is ruled or tinted.
bool HistogramAllBlue(const ColourHistogram& histogram);
bool HasAllThreeMarks(const ColourHistogram& histogram);

}  // namespace layout
