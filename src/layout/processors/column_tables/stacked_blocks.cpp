/*
 * Joins blocks that stand on each other into one table by finding grid lines that fit them all.
 * Each block is first read into its own lines, cells and rules; the lines are then merged into one
 * common set, and only after that are the cells fitted to it, since the common lines depend on
 * every block. Lines, edges and the row and column ranges of cells share one index, so the lines
 * must stay disjoint and in order. Any stage that fails ends the work before the table is built.
 */
#include "layout/processors/column_tables/stacked_blocks.h"

#include <algorithm>

namespace layout {
namespace {

using enum CJXQDFLR_CPGridLine::Flag;

// Each region reaches up and down to the next block, and over the width of all.
bool PrepareBlockRegions(TextBlocks& blocks) {
  CJXQDFLR_Rect all;
  // The region starts as the block's own box, and is widened below once the width of all is known.
  for (TextBlock& block : blocks) all.Union(block.region = BoxOf(*block.outer));
  if (!all.HasArea()) return false;
  for (size_t i = 0; i < blocks.size(); ++i) {
    CJXQDFLR_Rect& region = blocks[i].region;
    region.left = all.left;
    region.right = all.right;
    // Reads the neighbour's own box, not its region, which has been widened already. Blocks from
    // 700 to 600 and from 580 to 500 get regions down to 580 and up to 600, so the gap belongs to
    // both.
    region.top = i > 0 ? BoxOf(*blocks[i - 1].outer).bottom : all.top;
    region.bottom = i + 1 < blocks.size() ? BoxOf(*blocks[i + 1].outer).top : all.bottom;
  }
  return true;
}

// No two of them could be the same.
bool AreLinesApart(const CJXQDFLR_CPGridLineList& list) {
  CJXQDFLR_FloatRange covered;
  for (const CJXQDFLR_CPGridLine& line : list.lines) {
    // `covered` holds the bands so far, and a further line may not touch on it. A line must also
    // lie within its own band.
    if (!line.band.Contains(line.position) || covered.Intersects(line.band)) return false;
    covered.Union(line.band);
  }
  return !list.lines.empty();
}

// All blocks have the lines of the one that has most. A rule has only ends.
bool MergeColumnLines(const std::vector<BlockPart>& parts, CJXQDFLR_CPGridLineList& columns) {
  constexpr size_t kFewMissing = 2;
  bool has_only_rules = true;
  for (const BlockPart& part : parts) {
    if (part.columns.lines.empty()) continue;
    // Read before the flag is updated, so the first block after leading rules is still excused:
    // the lines so far are just the ends of rules.
    const bool may_lack_lines = part.role == BlockRole::kRule || has_only_rules;
    has_only_rules &= part.role == BlockRole::kRule;
    if (columns.lines.empty()) {
      columns = part.columns;
      continue;
    }
    const auto [few, many] = std::minmax({columns.lines.size(), part.columns.lines.size()});
    // Of 6 lines, 4 are enough because only two are missing. 3 are too few, since 3 < 3.96; 6 of 9
    // pass, since 6 is above 5.94.
    if (!may_lack_lines && many - few > kFewMissing &&
        static_cast<float>(few) < 0.66f * static_cast<float>(many)) {
      return false;
    }
    // The count must not grow beyond the larger list. More lines would mean that some line of the
    // smaller list found no partner.
    if (!MergeGridLines(columns, part.columns) || columns.lines.size() != many) return false;
  }
  return AreLinesApart(columns);
}

// Where blocks overlap a little, a line goes through the middle.
bool AddBlockBoundaryLines(const TextBlocks& blocks, CJXQDFLR_CPGridLineList& rows) {
  constexpr float kSliver = 0.0001f;
  CJXQDFLR_CPGridLineList boundaries;
  CJXQDFLR_FloatRange above;
  for (const TextBlock& block : blocks) {
    const CJXQDFLR_FloatRange extent = BoxOf(*block.outer).Vertical(), common = above.Intersection(extent);
    above = extent;
    // The first block has nothing above it, and blocks with a gap between them have no common
    // part; neither gives a line.
    if (!common.IsValid()) continue;
    if (common.Length() > kLineMargin) return false;
    // The sliver gives the band some thickness even where the common part has next to none.
    boundaries.lines.push_back(HiddenLine(Axis::Y, common.Inflated(kSliver, kSliver)));
  }
  return boundaries.lines.empty() || MergeGridLines(rows, boundaries);
}

std::optional<CommonLines> FindCommonLines(const TextBlocks& blocks, const std::vector<BlockPart>& parts) {
  CommonLines common;
  if (!MergeColumnLines(parts, common.columns)) return std::nullopt;
  for (const BlockPart& part : parts) {
    if (!MergeGridLines(common.rows, part.rows)) return std::nullopt;
  }
  if (!AddBlockBoundaryLines(blocks, common.rows) || !AreLinesApart(common.rows)) return std::nullopt;
  for (const CJXQDFLR_CPGridLine& line : common.columns.lines)
    common.edges.columns.InsertRange(EdgeOfLine(line));
  for (const CJXQDFLR_CPGridLine& line : common.rows.lines) common.edges.rows.InsertRange(EdgeOfLine(line));
  // Edges that fell together would shift the index of all that follow, and cells would then take
  // the wrong line. Equal counts rule that out.
  const bool all_apart = common.edges.columns.Count() == std::ssize(common.columns.lines) &&
                         common.edges.rows.Count() == std::ssize(common.rows.lines);
  return all_apart ? std::optional(std::move(common)) : std::nullopt;
}

// The longest stretch drawn beside the cell is its border.
void AssignBorderFromLine(CJXQDFLR_CPGridCell& cell, Side side, const CJXQDFLR_CPGridLine& line) {
  const CJXQDFLR_FloatRange extent = Across(cell.rect, AxisOf(side));
  const CJXQDFLR_CPLineSegment* longest = nullptr;
  for (const CJXQDFLR_CPLineSegment& segment : line.segments) {
    // A segment need only touch the cell's extent; its whole length decides, not the part beside
    // the cell. Without such a segment the border stays as it was.
    if (segment.extent.Intersects(extent) &&
        (!longest || segment.extent.Length() > longest->extent.Length())) {
      longest = &segment;
    }
  }
  if (!longest) return;
  cell.borders[side].thickness = longest->thickness;
  cell.borders[side].color = longest->color;
  cell.borders[side].style = longest->style;
}

void AssignBorders(std::vector<CJXQDFLR_CPGridCell>& cells, const CommonLines& common) {
  for (CJXQDFLR_CPGridCell& cell : cells) {
    AssignBorderFromLine(cell, Side::Top, common.rows.lines[cell.rows.begin]);
    AssignBorderFromLine(cell, Side::Bottom, common.rows.lines[cell.rows.end]);
    AssignBorderFromLine(cell, Side::Left, common.columns.lines[cell.columns.begin]);
    AssignBorderFromLine(cell, Side::Right, common.columns.lines[cell.columns.end]);
  }
}

}  // namespace

// The blocks are a copy, so the regions set here do not show in the caller's list. `work` is
// handed on only in the last step, when the columns are known to agree.
bool CombineStackedBlocks(TextBlocks blocks, ColumnWork& work) {
  if (blocks.size() < 2 || !PrepareBlockRegions(blocks)) return false;
  std::vector<BlockPart> parts;
  for (const TextBlock& block : blocks) {
    std::optional<BlockPart> part = ReadBlock(block);
    if (!part) return false;
    parts.push_back(std::move(*part));
  }
  const std::optional<CommonLines> common = FindCommonLines(blocks, parts);
  if (!common) return false;

  BlockGrid grid{.edges = common->edges, .cells = {}, .rules = {}};
  for (BlockPart& part : parts) {
    if (!FitToCommonLines(part, *common)) return false;
    grid.cells.insert(grid.cells.end(), part.cells.begin(), part.cells.end());
    grid.rules.insert(grid.rules.end(), part.rules.begin(), part.rules.end());
  }
  if (!CompleteGrid(grid)) return false;
  // Comes after CompleteGrid, so that borders are given to the cells as the grid finally has them.
  AssignBorders(grid.cells, *common);
  return BuildTableOfBlocks(blocks, std::move(grid), work);
}

}  // namespace layout
