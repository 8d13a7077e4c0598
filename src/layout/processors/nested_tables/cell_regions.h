#pragma once

#include <unordered_set>

#include "layout/generators/tables/cells/ruling_looks.h"
#include "layout/processors/nested_tables/table_lines.h"

namespace layout {

// A piece of a cell, on its way to become a cell.
struct CJXQDFLR_NestTableRegion {
  CJXQDFLR_Rect rect;
  StructureList elements;
  Borders borders;
  AttributeMap attributes;  // of the element that held them all
};
using NestTableRegions = std::vector<CJXQDFLR_NestTableRegion>;

// The table that a cell belongs to.
struct TableAround {
  std::span<const PlacedCell> cells;
  const TableLines& lines;
};

// What cutting a cell gives. The tree stays as it is.
struct CutCell {
  const PlacedCell* cell;
  NestTableRegions regions;
  StructureList rules;                    // between the pieces
  StructureList backgrounds;              // figures behind them, which had no say
  PerAxis<std::vector<float>> positions;  // of all lines that were found, and the edges of the cell
};
// Returns nothing unless there are two pieces or more.
std::optional<CutCell> SplitCellContent(const PlacedCell& cell, const TableAround& table);

// ---- Cutting a region into pieces side by side (X) or one above the other (Y)

// The elements of the cell that stand in a row or column, and those that hold them.
using Carriers = std::unordered_set<const CJXQDFLR_StructureElement*>;

class RegionCutter {
 public:
  RegionCutter(CutCell& cut, const Carriers& carriers, const TableAround& table)
      : cut_(cut), carriers_(carriers), table_(table) {}

  // Splits only where the content lies in bands that do not overlap. On failure the region stays as it is.
  std::optional<NestTableRegions> Split(CJXQDFLR_NestTableRegion& region, Axis axis);

 private:
  struct Boundary {
    float position;
    BorderStyle style;
    Argb color;
    float thickness;
  };
  using Boundaries = std::vector<Boundary>;

  float PlaceInGap(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& extent, Axis axis);
  float PlaceOnRule(const CJXQDFLR_FloatRange& rule, const CJXQDFLR_FloatRange& extent, Axis axis) const;
  std::optional<float> PlaceOnKnownLine(const CJXQDFLR_FloatRange& area, const CJXQDFLR_FloatRange& extent,
                                        Axis axis) const;
  // Returns what the other cells of the same columns (X) or rows (Y) cover.
  CJXQDFLR_RangeList ProjectNeighbours(Axis axis) const;
  Boundary DescribeRule(const CJXQDFLR_StructureElement& rule, float position, Axis axis) const;
  void FilterSplitBoundaries(Boundaries& boundaries, const CJXQDFLR_FloatRange& extent, Axis axis) const;
  std::optional<NestTableRegions> SplitAtBoundaries(CJXQDFLR_NestTableRegion& region,
                                                    const StructureList& content,
                                                    const Boundaries& boundaries, Axis axis) const;

  CutCell& cut_;
  const Carriers& carriers_;
  const TableAround& table_;
};

// Returns those of the element that holds all of them, without its borders and colours.
AttributeMap AttributesOfParent(const StructureList& elements);

}  // namespace layout
