#pragma once

// What moves with whom when something on a page makes room: the pieces of a line, the texts of a row, a label
// and its text.

#include <limits>
#include <span>
#include <vector>

#include "base/geometry.h"

namespace editors {

// Pieces of one line across the page move together: each gets the width of them all. Word processors draw the
// corners of a frame as pieces of their own.
std::vector<CJXQ_FloatRect> JoinPiecesOfLines(std::span<const CJXQ_FloatRect> neighbours);

// Columns of running text are level here and there, but whatever follows in a table stands in a row, too.
bool GoesOnInRows(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> texts);

struct PageColumn {
  bool Holds(const CJXQ_FloatRect& rect) const;

  float left = -std::numeric_limits<float>::max(), right = std::numeric_limits<float>::max();
};

// Returns the column in which the row of a text moves, or all of the page. `neighbours` begin with texts.
PageColumn ColumnOfRow(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours,
                       size_t text_count);

// Labels that stay go with the text beside them, if that moves. `order` holds those that may. Where a line
// has a known height, labels of several lines have the `label_height`.
void TakeLabelsAlong(std::span<const CJXQ_FloatRect> neighbours, size_t text_count,
                     std::span<const size_t> order, float label_height, float line_height,
                     std::vector<float>& distances);

// In menus and bills, prices may stand in a column of their own, each beside a dish or article that may have
// several lines; so do the years before the entries of a CV. They move with these. `text` is the entry that
// grows. Returns for each neighbour whether it is such a number.
std::vector<bool> FindNumbers(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours,
                              size_t text_count);

// Whether something moves away from what stands beside it, as one of two columns of a slide, or above it, as
// the heading of a table that is not in the way itself.
bool PartsNeighbours(std::span<const CJXQ_FloatRect> neighbours, std::span<const size_t> below,
                     std::span<const float> distances);

}  // namespace editors
