/*
 * Finds the rows that the lines of several columns share. Each line gives a band of height, and
 * bands that overlap across the columns become one row. RecognizeRowGrid refines these bands,
 * sorts the lines into cells by row and column, and joins rows that continue others before it
 * judges the whole. A set that fails at some step yields nothing, and the elements themselves are
 * not regrouped here. Other helpers compare cells by the range of their content indices, to tell
 * whether they were painted in order.
 */
#include "layout/processors/column_tables/row_grid.h"

#include <algorithm>

namespace layout {
namespace {

struct GridLineItem {
  CJXQDFLR_StructureElement* element;
  int column;
  CJXQDFLR_FloatRange band;  // the middle three quarters of its height
};

// Sorted anew, because the index in this list serves as the column number in the cells and must
// match the bounds.
StructureList ColumnsFromLeft(const CJXQDFLR_StructureElement& set) {
  StructureList columns(Children(set).begin(), Children(set).end());
  SortElementsByOrientation(columns, ReadingFrame(), kLineStart);
  return columns;
}

// Halfway between the columns, but at the edge of a painted ground.
std::vector<float> ComputeColumnBounds(const StructureList& columns) {
  const auto is_painted = [](const CJXQDFLR_StructureElement& column) {
    return HasCode(column, attr::kLRMode, LRMode::kBackground);
  };
  // An empty result means no grid, and RecognizeRowGrid stops on it.
  if (columns.size() < 2) return {};
  // There is one bound more than there are columns. Columns at 50 to 100 and 120 to 200 give 50,
  // 110 and 200; if the first has a painted ground the middle bound is 100, and if only the second
  // has one it is 120.
  std::vector<float> bounds{BoxOf(*columns[0]).left};
  for (size_t i = 1; i < columns.size(); ++i) {
    const float before = BoxOf(*columns[i - 1]).right, after = BoxOf(*columns[i]).left;
    if (is_painted(*columns[i - 1])) {
      bounds.push_back(before);
    } else {
      bounds.push_back(is_painted(*columns[i]) ? after : before + (after - before) * 0.5f);
    }
  }
  bounds.push_back(BoxOf(*columns.back()).right);
  return bounds;
}

std::vector<GridLineItem> CollectColumnItems(const StructureList& columns, float line_height) {
  constexpr float kLeftOut = 0.125f;  // at each end
  std::vector<GridLineItem> items;
  for (size_t column = 0; column < columns.size(); ++column) {
    for (CJXQDFLR_StructureElement* line : CollectTopmostLineLikeElements(*columns[column], line_height)) {
      const CJXQDFLR_FloatRange extent = BoxOf(*line, Measure::kFontClipped).Vertical();
      const float margin = kLeftOut * extent.Length();
      items.push_back({line, static_cast<int>(column), extent.Deflate(margin, margin)});
    }
  }
  return items;
}

// ---- Bands

void MergeTightBands(CJXQDFLR_RangeList& bands) {
  if (bands.GapCount() == 0) return;
  // Both means are taken before any merging and stay fixed, so the outcome does not drift as bands
  // are joined.
  const float mean_gap = bands.TotalGap() / static_cast<float>(bands.GapCount());
  const float mean_height = bands.TotalLength() / static_cast<float>(bands.Count());
  for (int i = 0; i < bands.GapCount();) {
    const float gap = bands.GapAt(i).Length();
    const float lower = std::min(bands.At(i).Length(), bands.At(i + 1).Length());
    // With a mean gap of 10, a gap of 1.5 is always closed. A gap of 4 is closed only if one of
    // its two bands is lower than half the mean height.
    if (gap < 0.2f * mean_gap || (gap < 0.5f * mean_gap && lower < 0.5f * mean_height)) {
      // The index stays, because the gap after the merged band has now moved to this place.
      bands.MergeWithNext(i);
    } else {
      ++i;
    }
  }
}

// Lines that stand a little higher in one column than in the next make two bands of one row. They are joined
// where some column is blank beside the second band, and no wider apart than its own lines.
bool RefineRowBands(CJXQDFLR_RangeList& bands, std::span<const GridLineItem> items, size_t column_count) {
  // Each column also gets ranges of its own, which show where it is blank and how close its lines
  // stand.
  std::vector<CJXQDFLR_RangeList> columns(column_count);
  float thickest = 0;
  for (const GridLineItem& item : items) {
    columns[item.column].InsertRange(item.band);
    const float thickness = item.element->GetOrientation().GetBlockRange(BoxOf(*item.element)).Length();
    thickest = std::max(thickest, thickness);
  }
  float least_gap = std::numeric_limits<float>::max();
  for (const CJXQDFLR_RangeList& column : columns)
    least_gap = std::min(least_gap, column.ExtremeGap(Extreme::kSmallest));
  const float widest = std::max(1.8f * bands.ExtremeGap(Extreme::kLargest), 1.2f * thickest);
  // A gap nearly as large as the least one inside a column separates rows. If that least gap is
  // 10, bands 8 or more apart are not joined here.
  const float clear = 0.8f * least_gap;
  // True where the band falls into a blank of the column, and that blank is not too wide to be the
  // space between two of its rows.
  const auto spans = [&](const CJXQDFLR_RangeList& column, const CJXQDFLR_FloatRange& band) {
    const int gap = column.FlipGapIndex(column.FindContainingGap(band));
    return gap >= 0 && column.GapAt(gap).Length() <= widest;
  };
  for (int i = 0; i < bands.GapCount();) {
    // The boundary is kept if it is clear itself, if the one below it is clear, or if no column is
    // blank beside the second band.
    const bool stays =
        bands.GapAt(i).Length() >= clear ||
        (i + 1 < bands.GapCount() && bands.GapAt(i + 1).Length() >= clear) ||
        std::ranges::none_of(columns, [&](const auto& column) { return spans(column, bands.At(i + 1)); });
    if (stays) {
      ++i;
    } else {
      bands.MergeWithNext(i);
    }
  }
  MergeTightBands(bands);
  // A single band is no table.
  return bands.Count() >= 2;
}

// ---- Rows

// The cells of a row stand at one height, and their text runs the same way. Several lines in a cell must have
// been painted one after the other, but for a single pair beside single lines.
bool IsReadableRow(const TableRow& row) {
  if (row.cells.empty()) return true;
  const StructureList& first = row.cells.begin()->second;
  const BlockOrientation orientation = first.back()->GetOrientation();
  const CJXQDFLR_Rect first_box = BoxOf(first);
  // Two cells must have close centres, while three or more need only overlap in height with the
  // first.
  const bool few = row.cells.size() < 3;
  StructureList others;
  for (auto cell = std::next(row.cells.begin()); cell != row.cells.end(); ++cell) {
    for (CJXQDFLR_StructureElement* element : cell->second) {
      if (element->GetOrientation() != orientation) return false;
      others.push_back(element);
    }
    const CJXQDFLR_Rect box = BoxOf(cell->second);
    const bool in_line = few ? CentresAcrossLinesClose(first_box, box, orientation)
                             : OverlapAcrossLinesByRatio(first_box, box, orientation, 1);
    if (!in_line) return false;
  }

  size_t most = 0, singles = 0;
  for (const auto& [column, cell] : row.cells) {
    most = std::max(most, cell.size());
    singles += cell.size() == 1;
  }
  if (most < 2 || ItemsFollowContentOrder(others, RangeEndSpanCovered)) return true;
  // Out of order, a row passes only with at most two lines in a cell and single lines in at least
  // half of its cells. Four cells of 1, 2, 1 and 2 lines pass; three cells of 2, 2 and 1 do not.
  if (most != 2 || singles == 0 || 2 * singles < row.cells.size()) return false;
  CJXQDFLR_RangeList heights;
  for (const CJXQDFLR_StructureElement* element : others)
    heights.InsertRange(orientation.GetBlockRange(BoxOf(*element)));
  return heights.Count() == 1;
}

// Nothing when a line stands in no row.
std::optional<TableRows> FillRowGrid(CJXQDFLR_RangeList bands, std::span<const GridLineItem> items) {
  // Set before the rows are made, because the loop over the bands and FlipIndex must count in the
  // same direction for a line to reach its own row.
  bands.forward = false;  // from the top
  TableRows rows;
  for (const CJXQDFLR_FloatRange band : bands) rows.push_back({band, {}});
  for (const GridLineItem& item : items) {
    const int row = bands.FlipIndex(bands.FindContainingRange(item.band));
    if (row < 0) return std::nullopt;
    rows[row].cells[item.column].push_back(item.element);
  }
  for (TableRow& row : rows) {
    // Within a cell the lines run from the top, as later steps take the front for the upper line
    // and the back for the lower.
    for (auto& [column, cell] : row.cells) SortElementsByOrientation(cell, ReadingFrame(), kHead);
  }
  return std::ranges::all_of(rows, IsReadableRow) ? std::optional(std::move(rows)) : std::nullopt;
}

}  // namespace

CJXQDFLR_IntRange ContentIndexRangeOfElements(StructureSpan elements) {
  CJXQDFLR_IntRange range;
  for (const CJXQDFLR_StructureElement* element : elements)
    range.Union(GetContentIndexRangeIf(*element, [](const auto&) { return true; }));
  return range;
}

CJXQDFLR_IntRange ContentIndexRangeOfRow(const TableRow& row) {
  CJXQDFLR_IntRange range;
  for (const auto& [column, cell] : row.cells) range.Union(ContentIndexRangeOfElements(cell));
  return range;
}

// Each cell is compared with the last one before it that has content. Cells whose elements have
// none are passed over, but a cell without elements, or no cells at all, gives false.
bool CellListsFollowContentOrder(std::span<const StructureList> cells, PaintingTest& test) {
  CJXQDFLR_IntRange previous;
  for (const StructureList& cell : cells) {
    if (cell.empty()) return false;
    const CJXQDFLR_IntRange range = ContentIndexRangeOfElements(cell);
    if (range.IsEmpty()) continue;
    if (!previous.IsEmpty() && !test(cell.front()->GetRecognizeContext(), previous, range)) return false;
    previous = range;
  }
  return !cells.empty();
}

std::optional<RowGrid> RecognizeRowGrid(CJXQDFLR_StructureElement& set, float line_height) {
  const StructureList columns = ColumnsFromLeft(set);
  RowGrid grid{.column_bounds = ComputeColumnBounds(columns), .rows = {}};
  if (grid.column_bounds.empty()) return std::nullopt;
  const std::vector<GridLineItem> items = CollectColumnItems(columns, line_height);
  CJXQDFLR_RangeList bands;
  // Lines of all columns go into one list, so that those at the same height fall into one band.
  for (const GridLineItem& item : items) bands.InsertRange(item.band);
  if (!RefineRowBands(bands, items, columns.size())) return std::nullopt;
  std::optional<TableRows> rows = FillRowGrid(bands, items);
  if (!rows) return std::nullopt;
  grid.rows = std::move(*rows);

  // Joining comes before the count and the checks, since it can reduce the rows to one and changes
  // which lines a cell holds.
  MergeContinuationRows(grid.rows, columns);
  MergeSparseRows(grid.rows, columns, grid.column_bounds);
  // The lines of each column read on from the first to the last: that is running text.
  if (grid.rows.size() < 2) return std::nullopt;
  const auto has_labels = [](const TableRow& row) {
    return !std::ranges::all_of(row.cells,
                                [](const auto& cell) { return CellHasNoStackedLabels(cell.second); });
  };
  if (!IsPlausibleTableGrid(set, grid.rows, line_height) || std::ranges::any_of(grid.rows, has_labels))
    return std::nullopt;
  return grid;
}

}  // namespace layout
