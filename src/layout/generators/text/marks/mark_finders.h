#pragma once

// Look among the graphics of a section for groups that are one mark together.

#include "layout/elements/layers/pixel_grid.h"
#include "layout/generators/text/marks/mark.h"
#include "layout/generators/text/text_line.h"

namespace layout {

using MarkLists = std::map<MarkKind, std::vector<Mark>>;

// How the graphics are to be looked at.
struct MarkView {
  ReadingFrame frame;
  CJXQDFLR_PixelGrid grid;  // of the section's picture
  float text_cell;          // of the thumbnail that lines are found in
  Edition edition;

  // The axis is that on the page, also for a block that stands on its side.
  Axis LineAxis() const;
  // The place of the section's picture, with two pixels where the thumbnail of the text has one.
  CJXQDFLR_PixelGrid FinerGrid() const { return {grid.rect, text_cell * 0.5f}; }
};

// ---- Before there are lines: boxes, rings and check marks, and long zigzags. By the page object that they
// come from, and by what was painted in one go. What is found leaves `graphics`.

void CollectPathObjectDecorations(const MarkView& view, ElementList& graphics, MarkLists& marks);
void CollectPathRunDecorations(const MarkView& view, ElementList& graphics, MarkLists& marks);

// The rules of a table with two or more columns, which mark no text. Takes them out of `graphics`.
ElementList TakeRulings(const MarkView& view, ElementList& graphics);

// ---- Beside the lines of a section. Each takes its marks out of `graphics`, which are in painting order;
// what is left may have lost that order.

using MarkFinder = std::vector<Mark>(const MarkView& view, const CJXQDFLR_TextSection& section,
                                     ElementList& graphics);

// One picture, stored as strips or tiles.
MarkFinder CollectImageGroups;
// A logo or a symbol of many strokes.
MarkFinder CollectUnifiedGraphics;
// Thin strokes along the lines. One that was drawn in pieces is one mark, and those of several lines are
// several.
MarkFinder CollectHairlineLayers;
// A brace beside five lines.
MarkFinder CollectTallPathDecorations;

}  // namespace layout
