#pragma once

// Elements that lie in no cell of a table: grounds behind it, drawings over it, texts beside it. What belongs
// together becomes one group.

#include "layout/basics/box_grid.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/tree/kinds_and_codes.h"

namespace layout {

// ---- Cutting groups

// Splits wherever a blank wider than `gap` runs through all of a group, be it upright or level. The upper and
// the right part come first.
void SplitGroupsAtGaps(ElementGroups& groups, float gap);
// Groups that cover less than `least_coverage` of their box fall into single elements.
void ExplodeSparseGroups(ElementGroups& groups, float least_coverage);
// Returns text by runs of painting order, and all else as the last group, which may be empty.
ElementGroups SeparateTextGroupsFromGraphics(ElementSpan elements);

// ---- Questions

bool AnyCellHoldsTextOrGraphic(
    const ElementGroups& groups);  // text, or graphics in which some was recognised
// Returns whether a graphic is as large as all elements together.
bool HasGraphicCoveringGroup(ElementSpan elements);
// The sum of the boxes, as a share of the box around all.
float ElementAreaCoverage(ElementSpan elements);
// Returns whether the group lies in a cell, give or take `unit`.
bool GroupLiesInCellRect(const BoxGrid& cells, ElementSpan group, float unit);

// ---- Above, below or beside the cells

struct GroupPlacement {
  Placement placement = Placement::kFlat;
  std::optional<Argb> color = std::nullopt;  // known for what covers the section; 0 for several colours
};
// `cell_indices` are the page objects that the table's cells and rulings consist of.
GroupPlacement FindGroupPlacement(const ElementList& group, const CJXQDFLR_IntRangeSet& cell_indices,
                                  const CJXQDFLR_Rect& section);
// The one colour that graphics over each other show, or 0.
Argb ComputeGroupColor(const ElementList& group);

}  // namespace layout
