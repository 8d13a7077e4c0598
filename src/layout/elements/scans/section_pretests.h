#pragma once

// One cheap question for each kind of section: is its generator worth trying? They look at the section's
// key-colour picture and at the histogram of all of it. For tables see table_pretests.h.

#include "layout/basics/edition.h"
#include "layout/elements/layers/color_histogram.h"

namespace layout {

// The section stands for the whole page, and has text.
bool HeaderFooterPreTest(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                         const KeyBitmap& bitmap);

// Text and rules, with room between them.
bool DiagramPreTest(const ColorHistogram& histogram, Edition edition);
// Mostly graphics.
bool BackgroundPreTest(const ColorHistogram& histogram, Edition edition);
bool SheetMusicPreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap);
bool TextSectionPreTest(const ColorHistogram& histogram);
// With `lenient` any graphic or rule will do.
bool FigurePreTest(const ColorHistogram& histogram, bool lenient);

// The two questions for columns.
bool HistogramHasLineArtOrMix(const ColorHistogram& histogram);
bool TextHeavyNonGrid(const ColorHistogram& histogram, const KeyBitmap& bitmap);

// Every pixel is ruled or tinted.
bool IsAllRuledOrTinted(const ColorHistogram& histogram);
bool HasAllThreeMarks(const ColorHistogram& histogram);

}  // namespace layout
