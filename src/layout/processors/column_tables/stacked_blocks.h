#pragma once

// Blocks that stand on each other may be one table: tables, sets of columns, and the rules between them.
//
//   ---------------------      a rule
//   Name     Price   Left      columns
//   ---------------------      a rule
//   Apples    3.20     12      a table that was found in the text
//   Pears     2.80      5
//
// Each block says where it has lines and which cells it holds. If the columns of all agree, each cell finds
// its place among the common lines.

#include "layout/processors/column_tables/block_tables.h"

namespace layout {

// Makes one table of the blocks, which are given from the top; their regions need not be set. Returns false
// and changes nothing when their columns do not agree.
bool CombineStackedBlocks(TextBlocks blocks, ColumnWork& work);

// ---- What one block gives

enum class BlockRole : uint8_t {
  kTable,
  kColumns,
  kFramedColumns,  // in a frame, whose sides are lines of the table
  kHeadedColumns,  // below a strip, whose rules are lines of the table
  kRule,
};

struct BlockPart {
  TextBlock block;
  BlockRole role;
  CJXQDFLR_CPGridLineList columns{}, rows{};  // its lines, from the left and from the top
  std::vector<CJXQDFLR_CPGridCell> cells{};
  std::vector<CJXQDFLR_CPRule> rules{};
};

// Lines and their edges go by the same index.
struct CommonLines {
  CJXQDFLR_CPGridLineList columns, rows;
  GridEdges edges;
};

// Returns nothing when the block can't be part of a table.
std::optional<BlockPart> ReadBlock(const TextBlock& block);
// Gives each cell its box between the common lines.
bool FitToCommonLines(BlockPart& part, const CommonLines& common);

// ---- For the roles

// Classifies a strip that is clearly longer than thick: Axis::X for an upright one, which parts columns.
std::optional<Axis> ClassifySeparatorShape(const CJXQDFLR_StructureElement& element);

// A separator, and the lines at its two ends, which nobody drew. `reach` is where else it may stand.
struct SeparatorLines {
  CJXQDFLR_CPGridLine line;
  CJXQDFLR_CPGridLineList ends;
};
std::optional<SeparatorLines> MakeSeparatorLines(CJXQDFLR_StructureElement& separator, Axis axis,
                                                 const TextBlock& block, const CJXQDFLR_FloatRange& reach);

bool ReadTable(BlockPart& part);
bool FitTable(BlockPart& part, const CommonLines& common);
bool ReadColumns(BlockPart& part);
bool FitColumns(BlockPart& part, const CommonLines& common);

}  // namespace layout
