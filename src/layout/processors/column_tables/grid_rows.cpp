// Finds rows of text that run across columns and can be read as cells.

#include <algorithm>
#include <tuple>

#include "layout/basics/range_checks.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/processors/column_tables/block_tables.h"
#include "layout/processors/column_tables/lone_texts.h"

namespace layout {
namespace {

using enum StructureType;

// A line of text, or a small figure among lines.
struct TextItem {
  CJXQDFLR_StructureElement* element;
  // Indexes of the gaps between column separators, with the end not included.
  CJXQDFLR_IntRange columns;
  CJXQDFLR_FloatRange band;      // its height, later that of its row
  bool belongs_to_line = false;  // a low strip, such as marks, right below a line of text
};
using ItemRow = std::vector<TextItem*>;

// A line counts wherever it stands. Decorations and figures count only as direct children of a
// column set in which no child has a column span.
bool IsGridItem(const CJXQDFLR_StructureElement& element) {
  if (element.Is(kLine)) return true;
  const CJXQDFLR_StructureElement* const parent = element.GetOwner();
  return parent && HasCode(*parent, attr::kLRMode, LRMode::kColumn) && ChildrenAllLackColumnSpan(*parent) &&
         (element.Is(kDecoration) || HasCode(element, attr::kLRMode, LRMode::kFigure));
}

// The columns that an extent meets. Nothing when it sticks out of them.
std::optional<CJXQDFLR_IntRange> ColumnsUnder(const CJXQDFLR_RangeList& separators,
                                              const CJXQDFLR_FloatRange& extent) {
  // With separators at 0, 100 and 200, an extent from 110 to 190 gives {1, 2}, the second column
  // alone, and one from 10 to 190 gives {0, 2}, both columns. Running over a separator is
  // therefore allowed.
  const std::span<const CJXQDFLR_FloatRange> lines = separators.Stored();
  const auto first =
      std::ranges::partition_point(lines, [&](const auto& line) { return line.lo <= extent.lo; }) -
      lines.begin();
  const auto last =
      std::ranges::partition_point(lines, [&](const auto& line) { return line.hi < extent.hi; }) -
      lines.begin();
  // Fails if an end lies inside a separator or outside the outer ones. With a separator from 98 to
  // 102, an extent that ends at 100 is refused. One that lies wholly within the separator makes
  // `first` greater than `last`.
  if (!extent.IsValid() || first == 0 || last == std::ssize(lines) || first > last ||
      lines[first - 1].hi > extent.lo || lines[last].lo < extent.hi) {
    return std::nullopt;
  }
  return CJXQDFLR_IntRange{static_cast<int>(first) - 1, static_cast<int>(last)};
}

CJXQDFLR_Rect BoxOfRow(const ItemRow& row) {
  CJXQDFLR_Rect box;
  for (const TextItem* item : row) box.Union(BoxOf(*item->element));
  return box;
}

// What the cells of a row span. Nothing when two of them overlap in part.
std::vector<CJXQDFLR_IntRange> GetColumnSpans(ItemRow row) {
  // Sorting by first column means that each item needs comparing with the last span only. Items in
  // {0, 1}, {0, 2} and {3, 4} give the spans {0, 2} and {3, 4}, while {0, 2} with {1, 3} gives an
  // empty list. An empty row gives an empty list too, so callers take that as a failure. The row
  // is passed by value because it gets sorted.
  const auto key = [](const TextItem* item) {
    return std::tuple(item->columns.begin, item->columns.end, -item->band.lo, -item->band.hi,
                      -BoxOf(*item->element).top);
  };
  std::ranges::stable_sort(row, {}, key);
  std::vector<CJXQDFLR_IntRange> spans;
  for (const TextItem* item : row) {
    if (spans.empty() || !spans.back().Intersects(item->columns)) {
      spans.push_back(item->columns);
    } else if (spans.back().Contains(item->columns) || item->columns.Contains(spans.back())) {
      spans.back().Union(item->columns);
    } else {
      return {};
    }
  }
  return spans;
}

bool LiesInOneOf(const std::vector<CJXQDFLR_IntRange>& spans, const TextItem& item) {
  return std::ranges::any_of(spans, [&](const auto& span) { return span.Contains(item.columns); });
}

// ---- Are they read as cells?

bool ElementsStackWithoutOverlap(const StructureList& elements) {
  CJXQDFLR_RangeList covered;
  for (const CJXQDFLR_StructureElement* element : elements) {
    const CJXQDFLR_FloatRange extent = BoxOf(*element).Vertical();
    // A quarter of the height is left out at each end, but no less than 1, so close lines may
    // overlap a little. Lines at 100 to 112 and 93 to 105 count as 103 to 109 and 96 to 102, and
    // pass.
    const float margin = std::max(extent.Length() / 4, 1.0f);
    const CJXQDFLR_FloatRange middle = extent.Deflate(margin, margin);
    const auto lies_beside = [&](const CJXQDFLR_FloatRange& other) {
      return other.Intersects(middle) && other.HasLength();
    };
    if (std::ranges::any_of(covered.Stored(), lies_beside)) return false;
    covered.InsertRange(middle);
  }
  return true;
}

// Painted one after the other, as far as their objects can tell.
bool ReadsOnDownwards(const StructureList& cell) {
  // The elements must already be sorted from the top down, since each is compared with the one
  // before it.
  CJXQDFLR_IntRange previous;
  for (const CJXQDFLR_StructureElement* element : cell) {
    const CJXQDFLR_IntRange range = GetContentIndexRangeIf(*element, [](const auto&) { return true; });
    // An element without content indexes says nothing about the order, and the next one is
    // compared with the last that had some.
    if (!range.IsValid()) continue;
    if (previous.IsValid() && !previous.Intersects(range) &&
        !RangeEndReachesAndCovered(element->GetRecognizeContext(), previous, range)) {
      return false;
    }
    previous = range;
  }
  return true;
}

enum class Between : uint8_t { kAnything, kNothing };  // may be painted between two cells

// Deals the items out to the column spans, then checks each cell from top to bottom and finally
// the cells against each other. CanMergeRowBands uses it to try out a merger, BuildCells to
// confirm the finished rows.
bool RowCellsReadInOrder(const ItemRow& row, Between between) {
  const std::vector<CJXQDFLR_IntRange> spans = GetColumnSpans(row);
  std::vector<StructureList> cells(spans.size());
  for (const TextItem* item : row) {
    const auto span =
        std::ranges::find_if(spans, [&](const auto& other) { return other.Contains(item->columns); });
    // Also the way out when the spans are empty because two items overlap in part.
    if (span == spans.end()) return false;
    // Marks overlap the line they belong to or nearly touch it, so they are kept out of the checks
    // on stacking and order.
    if (!item->belongs_to_line) cells[span - spans.begin()].push_back(item->element);
  }
  for (StructureList& cell : cells) {
    // Both the order check and the final comparison of the cells rely on this sorting.
    SortElementsByOrientation(cell, ReadingFrame(), kHead);
    if (!ElementsStackWithoutOverlap(cell) || !ReadsOnDownwards(cell) || !CellHasNoStackedLabels(cell))
      return false;
  }
  return CellListsFollowContentOrder(
      cells, between == Between::kNothing ? RangeEndReachesAndCovered : RangeEndReaches);
}

// ---- Rows

// How high those items reach that lie in none of the spans.
CJXQDFLR_FloatRange ExtentOfMisfits(const ItemRow& row, const std::vector<CJXQDFLR_IntRange>& spans) {
  CJXQDFLR_FloatRange misfits;
  for (const TextItem* item : row) {
    if (!LiesInOneOf(spans, *item)) misfits.Union(BoxOf(*item->element).Vertical());
  }
  return misfits;
}

// Whether the lower band is no line of text, but marks at the foot of the upper one.
bool AreMarksOfRow(const ItemRow& upper, const ItemRow& lower) {
  constexpr float kLow = 0.35f, kNear = 4;
  const std::vector<CJXQDFLR_IntRange> spans = GetColumnSpans(upper);
  if (spans.empty() || lower.empty() || ExtentOfMisfits(lower, spans).HasLength()) return false;
  const CJXQDFLR_FloatRange upper_extent = BoxOfRow(upper).Vertical(), extent = BoxOfRow(lower).Vertical();
  const float low = kLow * upper_extent.Length();
  return (upper_extent.Intersects(extent) ||
          FloatRangeGapBetween(upper_extent, extent).Length() < std::min(low, kNear)) &&
         extent.Length() < std::clamp(low, 1.5f, 4.5f);
}

// Whether the lower band is a second line of the same cells.
bool CanMergeRowBands(const ItemRow& upper, const ItemRow& lower) {
  const std::vector<CJXQDFLR_IntRange> upper_spans = GetColumnSpans(upper);
  if (upper_spans.empty() || lower.empty()) return false;

  const CJXQDFLR_FloatRange misfits = ExtentOfMisfits(lower, upper_spans);
  CJXQDFLR_FloatRange fitting, upper_bands;
  for (const TextItem* item : upper) upper_bands.Union(item->band);
  for (const TextItem* item : lower) {
    if (LiesInOneOf(upper_spans, *item)) fitting.Union(item->band);
  }
  if (misfits.HasLength()) {
    // Meant for a cell set at mid-height beside two lines of its neighbour. With lines at 100 to
    // 112 and 80 to 92, a text at 90 to 102 in another column overlaps the upper line, and so it
    // joins that row even before the lower line is looked at.
    const bool stand_beside =
        misfits.Intersects(BoxOfRow(upper).Vertical()) &&
        (!fitting.HasLength() || FloatRangeGapBetween(upper_bands, fitting).ContainsValue(misfits.Center()));
    const std::vector<CJXQDFLR_IntRange> lower_spans = GetColumnSpans(lower);
    if (!stand_beside &&
        !std::ranges::all_of(upper, [&](const auto* item) { return LiesInOneOf(lower_spans, *item); })) {
      return false;
    }
  }
  ItemRow both = upper;
  both.insert(both.end(), lower.begin(), lower.end());
  // The row may still gain lines, so other content is allowed between its cells for now.
  // BuildCells applies the stricter check once the rows are complete.
  return RowCellsReadInOrder(both, Between::kAnything);
}

struct RowBand {
  // The heights without the strips left out at the ends. SeparateRows keeps the separators clear
  // of these.
  CJXQDFLR_FloatRange middles;  // of its lines
  CJXQDFLR_FloatRange extent;
};

TableRows GroupByColumn(const std::vector<ItemRow>& rows) {
  TableRows grouped(rows.size());
  for (size_t row = 0; row < rows.size(); ++row) {
    // An item that covers several columns is listed under its first one only.
    for (const TextItem* item : rows[row]) grouped[row].cells[item->columns.begin].push_back(item->element);
  }
  return grouped;
}

// Goes from the top down and adds each band to the row above or starts a new row with it. `rows`
// must be in the order of `middles`, because the same index is used for both. The comparison is
// with the last band of text, not with the whole row gathered so far.
std::vector<RowBand> JoinRowBands(const CJXQDFLR_RangeList& middles, const std::vector<ItemRow>& rows) {
  const TableRows table_rows = GroupByColumn(rows);
  const LoneTexts lone_texts(table_rows);
  std::vector<RowBand> bands;
  size_t current = 0;
  for (size_t row = 0; row < rows.size(); ++row) {
    const RowBand band{middles.At(static_cast<int>(row)), BoxOfRow(rows[row]).Vertical()};
    const bool are_marks = row > 0 && AreMarksOfRow(rows[current], rows[row]);
    // Even bands that fit together stay apart when the lone texts in them stand for themselves.
    if ((are_marks || (row > 0 && CanMergeRowBands(rows[current], rows[row]))) &&
        !lone_texts.StandForThemselves(table_rows[current], table_rows[row])) {
      bands.back().middles.Union(band.middles);
      bands.back().extent.Union(band.extent);
      if (are_marks) {
        for (TextItem* item : rows[row]) item->belongs_to_line = true;
        // Leaves `current` at the line of text, so that the next band is compared with that line
        // and not with the marks.
        continue;
      }
    } else {
      bands.push_back(band);
    }
    current = row;
  }
  return bands;
}

// Between the rows, and around all. Nothing when two of them overlap too much.
std::optional<CJXQDFLR_RangeList> SeparateRows(const std::vector<RowBand>& bands) {
  constexpr float kOutside = 0.0001f, kMostOverlap = 3;
  CJXQDFLR_RangeList separators;
  const auto add = [&](float place) { separators.InsertRange(CJXQDFLR_FloatRange::At(place)); };
  add(bands.front().extent.hi + kOutside);
  add(bands.back().extent.lo - kOutside);
  for (size_t i = 1; i < bands.size(); ++i) {
    const RowBand &upper = bands[i - 1], &lower = bands[i];
    const CJXQDFLR_FloatRange common = upper.extent.Intersection(lower.extent);
    if (!common.IsValid()) {
      // Without an overlap the bounds of the intersection are reversed, but its centre is still
      // the middle of the gap: 100 to 112 over 80 to 92 gives 96.
      add(common.Center());
      continue;
    }
    const float thinner = std::min(upper.extent.Length(), lower.extent.Length());
    if (common.Length() > std::max(kMostOverlap, 0.5f * thinner)) return std::nullopt;
    // The separator must also miss the middles of both rows, or FindRowsOfText could not assign
    // their items to a gap. For rows at 100 to 112 and 90 to 102 with middles from 101.5 up and up
    // to 100.5, it lies at 101.
    add(common.Intersection({lower.middles.hi, upper.middles.lo}).Center());
  }
  return separators.Count() > 2 ? std::optional(separators) : std::nullopt;
}

// Two formulas side by side over a line of text are a figure with its caption.
bool IsFormulasOverText(const std::vector<ItemRow>& rows, const GridEdges& edges) {
  constexpr float kMuchTaller = 5.5f;
  // Expects exactly two rows, which BuildCells checks beforehand. Three column edges mean two
  // columns. The formulas must be more than 5.5 times as high as the text, so above 66 for a text
  // row of 12.
  return edges.columns.Count() == 3 && rows[0].size() == 2 && GetColumnSpans(rows[0]).size() == 2 &&
         GetColumnSpans(rows[1]).size() == 1 &&
         edges.rows.GapAt(0).Length() > kMuchTaller * edges.rows.GapAt(1).Length() &&
         std::ranges::all_of(rows[0], [](const TextItem* item) {
           const StructureSpan parts = Children(*item->element);
           return item->element->Is(kLine) && parts.size() == 1 && parts[0]->Is(kFormula);
         });
}

// Makes one cell for each column span of each row, with a box that fills the grid from separator
// to separator instead of hugging the text. If it returns false, `grid` may already hold the cells
// of earlier rows.
bool BuildCells(const std::vector<ItemRow>& rows, BlockGrid& grid) {
  for (size_t row = 0; row < rows.size(); ++row) {
    if (!RowCellsReadInOrder(rows[row], Between::kNothing)) return false;
    const CJXQDFLR_FloatRange height = grid.edges.rows.GapAt(static_cast<int>(row));
    for (const CJXQDFLR_IntRange& span : GetColumnSpans(rows[row])) {
      CJXQDFLR_CPGridCell& cell = grid.cells.emplace_back();
      cell.source = CellSource::kElements;
      // Marks are included here, although the check of the reading order passed over them.
      for (const TextItem* item : rows[row]) {
        if (span.Contains(item->columns)) cell.elements.push_back(item->element);
      }
      const CJXQDFLR_FloatRange width =
          grid.edges.columns.GapAt(span.begin).United(grid.edges.columns.GapAt(span.end - 1));
      cell.rect = CJXQDFLR_Rect::FromRanges(Axis::X, width, height);
    }
  }
  // Two rows are weak evidence, so the upper one must have at least two cells. Three or more rows
  // need no further proof.
  return rows.size() != 2 || (GetColumnSpans(rows[0]).size() > 1 && !IsFormulasOverText(rows, grid.edges));
}

}  // namespace

// Needs the column edges in `grid` and adds row edges and cells. Items are first gathered into
// lines by height, the lines are joined into rows, and separators are set between these. Each item
// is then assigned again, this time to the gap between two separators. Any item that finds no
// place makes the whole attempt fail.
bool FindRowsOfText(const TextBlocks& blocks, BlockGrid& grid) {
  constexpr float kLeftOut = 0.125f;  // of a line, at each end
  std::vector<TextItem> items;
  CJXQDFLR_RangeList middles(/*forward=*/false);
  for (const TextBlock& block : blocks) {
    const auto is_item = [](const CJXQDFLR_StructureElement& element) { return IsGridItem(element); };
    for (CJXQDFLR_StructureElement* element : CollectTopmostStructureElementsIf(*block.inner, is_item)) {
      const CJXQDFLR_Rect box = BoxOf(*element);
      const auto columns = ColumnsUnder(grid.edges.columns, box.Horizontal());
      if (!columns) return false;  // it runs across a separator
      const float margin = kLeftOut * box.Height();
      items.push_back({element, *columns, box.Vertical().Deflate(margin, margin)});
      middles.InsertRange(items.back().band);
    }
  }
  if (items.empty()) return false;

  // From here on the rows hold pointers into `items`, which must not grow any more.
  std::vector<ItemRow> lines(middles.Count());
  for (TextItem& item : items) {
    // The list is stored in ascending order, while the index wanted counts from the top.
    const int line = middles.FlipIndex(middles.FindContainingRange(item.band));
    if (line < 0) return false;
    lines[line].push_back(&item);
  }
  const std::vector<RowBand> bands = JoinRowBands(middles, lines);
  if (bands.size() < 2) return false;
  const std::optional<CJXQDFLR_RangeList> separators = SeparateRows(bands);
  if (!separators) return false;
  grid.edges.rows = *separators;
  // Makes row 0 the top one. GapAt and FlipGapIndex below depend on it.
  grid.edges.rows.forward = false;

  std::vector<ItemRow> rows(grid.edges.rows.GapCount());
  for (TextItem& item : items) {
    const int row = grid.edges.rows.FlipGapIndex(grid.edges.rows.FindContainingGap(item.band));
    if (row < 0) return false;
    // With the same band for all items of a row, GetColumnSpans sorts those in the same columns by
    // their top edge.
    item.band = grid.edges.rows.GapAt(row);
    rows[row].push_back(&item);
  }
  return BuildCells(rows, grid);
}

}  // namespace layout
