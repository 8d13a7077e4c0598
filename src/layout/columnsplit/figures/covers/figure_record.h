#pragma once

// Figures that stand in a region's columns without being one: pictures over several columns, and pictures
// that text flows around. All ranges lie in the region's reading frame.

#include <vector>

#include "layout/basics/geometry.h"
#include "layout/basics/range_list.h"
#include "layout/columnsplit/fwd.h"
#include "layout/elements/fwd.h"

namespace layout::ColumnSplit {

enum class FigureKind : uint8_t { kCoversColumns, kFloatsInText };

struct FigureRecord {
  CJXQDFLR_FloatRange extent;                 // across the lines
  CJXQDFLR_FloatRange cross_extent;           // along them
  CJXQDFLR_RangeList profile, cross_profile;  // what its elements cover there; both walk upwards
  CJXQDFLR_IntRangeSet indices;               // of the page objects
  ElementList elements;
  bool is_confirmed = false;  // it is to be a section of its own

  // ---- A cover: what it interrupts

  bool fills_column_gap = false;  // in a row of columns, without holding what stands beside the gap
  bool cuts_columns = false;      // that would go on without it

  // ---- A figure in the text

  // Whether text flows past it and on above, or below; over which lines; and what stands beside the figure
  // there, along the lines.
  bool flows_above = false, flows_below = false;
  CJXQDFLR_FloatRange flow_extent;
  CJXQDFLR_RangeList text_beside;

  CJXQDFLR_Rect Box() const { return CJXQDFLR_Rect::FromRanges(Axis::X, cross_extent, extent); }
  void Add(const ColumnContext& context, ElementSpan more);
};

// Looks for both kinds, once for a region.
void FindFigureCovers(const ColumnContext& context);
void ForgetFigureRecords(ColumnContext& context);
// Returns those of a kind that have been found, from the top down.
std::vector<FigureRecord>& FiguresOf(const ColumnContext& context, FigureKind kind);
std::vector<const FigureRecord*> CollectFigureCoversByFlags(const ColumnContext& context, FigureKind kind,
                                                            bool only_confirmed);

// Elements that stand close together across the lines, and also along them.
std::vector<ElementList> GroupNeighbouringGraphics(const ColumnContext& context, ElementSpan elements);

}  // namespace layout::ColumnSplit
