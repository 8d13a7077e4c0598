#pragma once

// A table in the making: its cells with their borders, and the lines between them.

#include "layout/processors/columns/column_facts.h"

namespace layout {

// Where a rule comes from.
enum class RuleSource : uint8_t {
  kBlock = 0,  // a separator or ruling of the block itself
  kProbe = 2,
  kArtifact = 11,
  kFrame = 12,
};

// A rule of the table, or one border of a cell.
struct CJXQDFLR_CPRule {
  float thickness = 0;
  Argb color = 0;
  BorderStyle style = BorderStyle::kHidden;
  RuleSource source = RuleSource::kBlock;
  CJXQDFLR_StructureElement* element = nullptr;  // that draws it; may be null
};

// How a cell gets its structure element.
enum class CellSource : uint8_t {
  kContent = 1,     // a new one around `element`
  kNothing = 2,     // a new one without children
  kKeptCell = 3,    // `element` is the cell, and only learns its place
  kChildrenOf = 4,  // a new one around the children of `element`
  kElements = 5,    // a new one around `elements`
  kCell = 6,        // `element` is the cell, and gets place, box and borders
};

struct CJXQDFLR_CPGridCell {
  PerSide<CJXQDFLR_CPRule> borders;
  CJXQDFLR_Rect rect;
  CJXQDFLR_IntRange rows, columns;
  CellSource source = CellSource::kContent;
  CJXQDFLR_StructureElement* element = nullptr;
  StructureList elements;
};

// A visible stretch of a grid line.
struct CJXQDFLR_CPLineSegment {
  float thickness = 0;
  Argb color = 0;
  BorderStyle style = BorderStyle::kHidden;
  CJXQDFLR_FloatRange extent;
};

// A boundary between two columns (Axis::X) or rows of the grid.
struct CJXQDFLR_CPGridLine {
  enum Flag : uint8_t { kPartlyInvisible = 1, kFromSeparator = 2, kHasSegments = 4 };

  Axis axis = Axis::X;
  int flags = 0;
  CJXQDFLR_FloatRange position;  // on the axis
  CJXQDFLR_FloatRange band;      // where it could as well be: lines of two blocks match when their bands meet
  StructureList elements;        // the separators that form it
  std::vector<CJXQDFLR_CPLineSegment> segments;
};

struct CJXQDFLR_CPGridLineList {
  std::vector<CJXQDFLR_CPGridLine> lines;
  float merge_tolerance = 6.825f;
};

// The line that matches; null without one. `from_end` looks from the last line on.
const CJXQDFLR_CPGridLine* FindMatchingGridLine(const std::vector<CJXQDFLR_CPGridLine>& lines,
                                                const CJXQDFLR_CPGridLine& line, bool from_end);

// ---- Rows and columns. Edges are slivers in a list, and what lies between two of them is a row or a column.

// Returns those that the span covers entirely, in walking order; null without any.
CJXQDFLR_IntRange CoveredGapIndexRange(const CJXQDFLR_RangeList& edges, const CJXQDFLR_FloatRange& span);
// Returns the range from the first of them to the last; null without any.
CJXQDFLR_FloatRange SpanOfCoveredGaps(const CJXQDFLR_RangeList& edges, const CJXQDFLR_FloatRange& span);

struct GridEdges {
  CJXQDFLR_RangeList rows{/*forward=*/false}, columns;
};
GridEdges CollectCellEdgeRanges(const std::vector<CJXQDFLR_CPGridCell>& cells);

// Finds the place of each cell from its box. False when one has none.
bool AssignCellGridSpans(std::vector<CJXQDFLR_CPGridCell>& cells, const GridEdges& edges);

// ---- Borders

// Takes thickness and colour of a rule from the element that draws it, along which it has the extent `span`.
// False when it shows no colour.
bool ResolveBorderFromElements(CJXQDFLR_CPRule& rule, const CJXQDFLR_FloatRange& span, Axis across);
void ResolveCellBorders(std::vector<CJXQDFLR_CPGridCell>& cells);
// Takes over the borders that the cell's element has as attributes.
void ReadCellBorderAttrs(CJXQDFLR_CPGridCell& cell);

// ---- The table

// Makes `table` a table of the rules and of rows with the cells. Cells that lie in no row stay in `cells`.
// Whatever `table` held before must have been taken out.
void BuildGridTableStructure(std::vector<CJXQDFLR_CPGridCell>& cells,
                             const std::vector<CJXQDFLR_CPRule>& rules, const GridEdges& edges,
                             CJXQDFLR_StructureElement& table);

}  // namespace layout
