#pragma once

// May a section be a table whose cells are told apart by shading rather than by rules? The histogram is that
// of the whole picture. `strict` is for the picture that the generator has prepared itself.

#include "layout/basics/edition.h"
#include "layout/elements/layers/color_histogram.h"

namespace layout {

// Returns whether all cells are shaded, with at most hairlines between them, and the text comes near an edge.
bool ShadedTablePreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool strict,
                        Edition edition);
// Gives a table a second chance: returns whether all is shaded, much is ruled, and the text is in columns.
bool ShadedTableRowsPreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap, Edition edition);

// Returns whether the first row is shaded, and about half of the others.
bool HalfRuledTablePreTest(const ColorHistogram& histogram, const KeyBitmap& bitmap, bool strict,
                           Edition edition);
// Gives a table a second chance: returns whether half is shaded, in stripes, and no text crosses the edge of
// a stripe.
bool TextInRuledCells(ElementSpan elements, const ColorHistogram& histogram, const KeyBitmap& bitmap);
bool SectionTextInRuledCells(const CJXQDFLR_StructureElement& section, const ColorHistogram& histogram,
                             const KeyBitmap& bitmap);

}  // namespace layout
