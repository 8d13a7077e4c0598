// Tables on shading: stripes behind every other group of rows, or one column of a colour. The shading reaches
// from the first row to the last, whatever the box.

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/tables/detected/row_fit.h"
#include "layout/columnsplit/tables/row_checks.h"
#include "layout/columnsplit/tables/row_measures.h"
#include "layout/elements/ink/element_color.h"

namespace layout::ColumnSplit {
namespace {

// ---- Shading

struct Shading {
  CJXQDFLR_RangeList bands{false};  // across the lines, from the top down
  CJXQDFLR_RangeList columns;       // along them
  std::optional<Argb> color;
};

// Adds what shades a block. False when that has another colour.
bool CollectFillBands(const ColumnContext& context, const ColumnBlock& block, Shading& shading) {
  constexpr float kLeastTint = 15;
  for (const CJXQDFLR_ContentElement* element : block.graphic_elements.WrittenOut()) {
    const std::optional<Argb> color = GetElementColor(*element);
    // Elements without ink and tints close to white do not count as shading; they neither set the
    // colour nor end the search.
    if (!color || color == kNoInk || ColorDistance(*color, kWhite) < kLeastTint) continue;
    if (!shading.color) shading.color = color;
    // Compared with the first colour found, not with the one before, so small steps cannot add up
    // to another colour. On false, `shading` may be half filled, and the callers drop it.
    if (ColorDistance(*color, *shading.color) > ColorDistanceThreshold) return false;
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    shading.bands.InsertRange(Along(box, Axis::Y));
    shading.columns.InsertRange(Along(box, Axis::X));
  }
  return true;
}

// The shading behind a table, followed beyond its ends. Nothing when there is none, or it has several
// colours.
std::optional<Shading> FindBackgroundBands(const RowFit& fit) {
  const std::vector<ColumnBlock>& blocks = GapContextVectorForAxis(fit.context, Axis::Y);
  const CJXQDFLR_FloatRange reach = fit.table.extent.Inflated(0.75f * fit.unit, 0.75f * fit.unit);
  Shading shading;
  int first = -1, last = -1;
  for (int i = 0; i < std::ssize(blocks); ++i) {
    if (!blocks[i].extent.Intersects(reach)) continue;
    if (!CollectFillBands(fit.context, blocks[i], shading)) return {};
    if (first < 0) first = i;
    last = i;
  }
  // This also covers the case that no block lies within reach, so `first` and `last` are set from
  // here on.
  if (shading.bands.IsEmpty()) return {};

  const float most_apart = std::max(0.25f * fit.unit, 3.5f);
  // Each block is collected on its own first, so one of another colour ends the walk without
  // spoiling what was found. So does an unshaded block, or a blank above 3.5, or above 5 at a font
  // size of 20.
  const auto follow = [&](int block, int step) {
    for (; block >= 0 && block < std::ssize(blocks); block += step) {
      Shading more;
      more.color = shading.color;
      if (!CollectFillBands(fit.context, blocks[block], more) || more.bands.IsEmpty() ||
          FloatRangeGapBetween(more.bands.Extent(), shading.bands.Extent()).Length() > most_apart) {
        return;
      }
      shading.bands.AddAll(more.bands);
      shading.columns.AddAll(more.columns);
    }
  };
  follow(first - 1, -1);
  follow(last + 1, 1);
  return shading;
}

// Indices into the rows of the region, both ends included; -1 until a row is found.
struct ShadedRows {
  int first = -1, last = -1;
};

bool IsTableRow(const RowFit& fit, int index) {
  return IsLineTableRow(fit.rows[index], fit.columns(), fit.table);
}

// ---- One column of a colour, behind several rows

std::optional<ShadedRows> FindRowsOnShadedColumn(const RowFit& fit, const Shading& shading) {
  if (shading.bands.Count() != 1) return {};
  const CJXQDFLR_FloatRange band = shading.bands.Front();
  ShadedRows found;
  CJXQDFLR_FloatRange extent;
  CJXQDFLR_RangeList shaded_text;
  for (int i = 0; i < std::ssize(fit.rows); ++i) {
    const TextTableRow& row = fit.rows[i];
    if (!row.extent.Intersects(band)) continue;
    // A row that sticks out of the band shows that the shading was not made for these rows.
    if (!band.Contains(row.extent)) return {};
    extent.Union(row.extent);
    shaded_text.AddAll(RangeListKeepOverlapping(row.phrases, shading.columns));
    if (found.first < 0) found.first = i;
    found.last = i;
  }
  // From the first row to the last, the text must cover 0.55 of the band: 110 of a band 200 high.
  // Blanks between the rows count as covered.
  if (found.first < 0 || extent.Length() < 0.55f * band.Length()) return {};
  const bool starts_with_row = IsTableRow(fit, found.first), ends_with_row = IsTableRow(fit, found.last);
  if (!starts_with_row && !ends_with_row) return {};
  // Several shaded columns side by side already follow the table, so the test for a panel is left
  // out.
  if (shading.columns.Count() > 1) return found;

  // A panel behind everything says nothing, so the text must fill it.
  const float margin = std::max(0.25f * fit.unit, 3.0f), most = std::max(2 * fit.unit, 10.0f);
  const bool is_filled = GapWithinRange(
      shaded_text.Extent(), shading.columns.Front().Inflated(margin, margin), {0, most}, Margin::Both);
  // If only one end is a sure row, no more than three rows are accepted.
  if (!is_filled || (!(starts_with_row && ends_with_row) && found.last - found.first > 2)) return {};
  return found;
}

// ---- Stripes

bool AreEvenStripes(const RowFit& fit, const Shading& shading) {
  const CJXQDFLR_RangeList& bands = shading.bands;
  if (shading.columns.Count() != 1 || bands.Count() < 2) return false;
  const float height = fit.table.extent.Length();
  // Stripes and the blanks between them are measured together, because the blanks hold groups of
  // rows just as the stripes do.
  const float thickest =
      std::max(bands.ExtremeLength(Extreme::kLargest), bands.ExtremeGap(Extreme::kLargest));
  const float thinnest =
      std::min(bands.ExtremeLength(Extreme::kSmallest), bands.ExtremeGap(Extreme::kSmallest));
  // For a table 200 high at font size 10, the stripes must reach over 120 and add up to 70, the
  // thickest part must be 18 or more, and thickest and thinnest may differ by 27.5.
  return bands.Extent().Length() >= std::max(0.6f * height, 60.0f) &&
         bands.TotalLength() >= std::max(0.35f * height, 40.0f) &&
         thickest >= std::max(1.75f * fit.unit, 18.0f) &&
         thickest - thinnest <= std::min(3.25f * fit.unit, 27.5f);
}

// Whether two texts begin a row in the same way: both are one long phrase of the same width.
bool FirstPhrasesAlign(const TextTableRow& a, const TextTableRow& b) {
  if (a.phrases.Count() >= 3 || b.phrases.Count() >= 3) return false;
  const float size = a.line->font_size, least = std::max(3 * size, 32.0f);
  const float tolerance = std::min(0.25f * size, 3.0f);
  const CJXQDFLR_FloatRange first = a.phrases.Front(), second = b.phrases.Front();
  if (first.Length() < least) return false;
  if (RangesWithinDistance(first, second, tolerance, Align::StartsAndEnds)) return true;
  // The phrases may end differently, for instance where a second item follows closely. Then the
  // first items are compared instead, and must be long and of one width too.
  return RangesWithinDistance(first, second, tolerance, Align::Starts) && !a.line->items.empty() &&
         !b.line->items.empty() && a.line->items.front().extent.Length() > least &&
         RangesWithinDistance(a.line->items.front().extent, b.line->items.front().extent, tolerance,
                              Align::StartsAndEnds);
}

// Whether the row has two phrases, parted by a wide blank that the table has too.
bool PhraseGapMatchesTableGap(const RowFit& fit, const TextTableRow& row) {
  if (row.phrases.Count() != 2) return false;
  const float size = row.line->font_size, least = std::max(2 * size, 20.0f);
  const CJXQDFLR_FloatRange blank = row.phrases.GapAt(0);
  if (blank.Length() < least) return false;
  // The items of all lines of the table go into one list, so a gap that remains in it is blank in
  // every line.
  CJXQDFLR_RangeList items;
  for (const ColumnTextLine& line : CollectLinesOverlappingSpan(fit.context, fit.table.extent)) {
    items.AddAll(line.item_ranges);
  }
  const int gap = RangeListFindOverlappingGap(items, blank, /*first=*/false);
  return gap >= 0 && items.GapAt(gap).Length() >= least &&
         RangesWithinDistance(items.At(gap + 1), row.phrases.At(1), std::min(0.25f * size, 3.0f),
                              Align::Starts);
}

bool RowsRepeat(const RowFit& fit, const TextTableRow& a, const TextTableRow& b) {
  // Empty rows are refused first, as the comparison takes the first phrase of both. The order
  // matters: the length is tested on `a` and the blank on `b`, so the row in question goes second.
  return !a.phrases.IsEmpty() && !b.phrases.IsEmpty() &&
         std::fabs(a.line->font_size - b.line->font_size) <= 1 &&
         (FirstPhrasesAlign(a, b) || PhraseGapMatchesTableGap(fit, b));
}

// Below the last stripe there may be rows without one, like those on it. `stripe` has its rows.
void ExtendTableToRepeatedRows(const RowFit& fit, const CJXQDFLR_IntRange& stripe, ShadedRows& found) {
  const int count = static_cast<int>(fit.rows.size()), next = stripe.end;
  if (next + 1 >= count) return;
  // `next` is the first row after the stripe. If it neither is a row of the table nor has more
  // than three gaps at separators, nothing is added.
  if (!IsTableRow(fit, next) && CountSingleSeparatorGaps(fit.rows[next].phrases, fit.table) <= 3) return;

  const CJXQDFLR_RangeList blocks = FindRowBlocks(fit.context, fit.rows);
  // The blocks are built from all rows, so the one with the first shaded row is found.
  const CJXQDFLR_FloatRange block = blocks.At(RangeListFindOverlapping(blocks, fit.rows[found.first].extent));
  int end = next;
  while (end < count && block.Contains(fit.rows[end].extent)) ++end;

  const TextTableRow& last = fit.rows[next - 1];
  const int left = end - next;
  if (left >= 2) {
    // Finds the row at the same place in the stripe. With rows 6 to 8 on the stripe and two left
    // after it, 9 and 10, row 10 is compared with row 7.
    const int place_in_stripe = stripe.begin + left - 1;
    if (RowsRepeat(fit, last, fit.rows[end - 1]) ||
        (left < stripe.Length() && RowsRepeat(fit, fit.rows[place_in_stripe], fit.rows[end - 1]))) {
      found.last = end - 1;
      return;
    }
  }
  // Otherwise one more group of the same size is tried: after rows 6 to 8 that ends at row 11.
  // Only its last row is compared, and it may lie beyond the block.
  const int as_many = next + stripe.Length() - 1;
  if (as_many < count && RowsRepeat(fit, last, fit.rows[as_many])) found.last = as_many;
}

std::optional<ShadedRows> FindRowsOnStripes(const RowFit& fit, const Shading& shading) {
  if (!AreEvenStripes(fit, shading)) return {};
  const CJXQDFLR_FloatRange width = shading.columns.Front().Inflated(3, 3);
  if (!width.Contains(fit.width())) return {};

  std::vector<CJXQDFLR_IntRange> stripes(shading.bands.Count());
  for (int i = 0; i < std::ssize(fit.rows); ++i) {
    const TextTableRow& row = fit.rows[i];
    const int stripe = RangeListFindOverlapping(shading.bands, row.extent);
    // Rows between the stripes are passed over here; they come in later, between the first row
    // found and the last.
    if (stripe < 0 || !RangesOverlap(shading.bands.At(stripe), row.extent, Touching::DoesNotCount)) {
      continue;
    }
    if (!shading.bands.At(stripe).Contains(row.extent) || !width.Contains(row.line->cross_extent)) return {};
    stripes[stripe].AddIndex(i);
  }
  int most = 0;
  for (const CJXQDFLR_IntRange& stripe : stripes) {
    // A stripe without text is decoration, or belongs to something else.
    if (!stripe.HasLength()) return {};
    most = std::max(most, stripe.Length());
  }
  const auto has_row_at_end = [&](const CJXQDFLR_IntRange& stripe) {
    return IsTableRow(fit, stripe.begin) || IsTableRow(fit, stripe.end - 1);
  };
  // Groups of two to four rows are expected, and the outer stripes must each begin or end with a
  // sure row.
  if (most < 2 || most > 4 || !has_row_at_end(stripes.front()) || !has_row_at_end(stripes.back())) return {};

  ShadedRows found{stripes.front().begin, stripes.back().end - 1};
  ExtendTableToRepeatedRows(fit, stripes.back(), found);
  // If the table already reaches as far down, the stripes add nothing, and the other rules are
  // left to decide.
  if (fit.table.last_row >= found.last) return {};
  return found;
}

// ---- The table

// Which of the rows at an edge stays? What lies outside the shading must be a row, but for one line.
std::optional<int> EdgeByShading(const RowFit& fit, int edge, int shaded, int inwards) {
  // With shading from row 5 on and the top edge at row 3, row 3 stays if it is a row of the table.
  // If not, row 4 gets the same test, and if that fails there is no answer. An edge at row 4 that
  // fails moves to 5, which is on the shading and needs no test.
  const auto is_outside = [&](int row) { return inwards > 0 ? row < shaded : row > shaded; };
  if (!is_outside(edge)) return shaded;
  if (IsTableRow(fit, edge)) return edge;
  edge += inwards;
  return !is_outside(edge) || IsTableRow(fit, edge) ? std::optional(edge) : std::nullopt;
}

}  // namespace

bool FollowShading(RowFit& fit) {
  if (!fit.table.extent.HasLength() || !fit.width().HasLength()) return false;
  const std::optional<Shading> shading = FindBackgroundBands(fit);
  if (!shading) return false;
  std::optional<ShadedRows> shaded = FindRowsOnShadedColumn(fit, *shading);
  if (!shaded) shaded = FindRowsOnStripes(fit, *shading);
  if (!shaded) return false;
  const std::optional<int> first = EdgeByShading(fit, fit.table.first_row, shaded->first, 1);
  const std::optional<int> last = EdgeByShading(fit, fit.table.last_row, shaded->last, -1);
  if (!first || !last || *last - *first < 1) return false;

  // All further work is on a copy, so the table stays as it was if too few rows come together.
  // `grown` refers to this copy.
  TextTable table = fit.table;
  RowFit grown(fit.context, table);
  grown.SetRows(*first, *last);
  for (const TableEdge edge : {TableEdge::kTop, TableEdge::kBottom}) {
    while (const TextTableRow* next = grown.RowFromEdge(edge, 1)) {
      // Built anew in each round, because MoveEdge changes which row is outermost.
      const RowPair pair{fit.context, grown.columns(), *grown.RowFromEdge(edge, 0), *next, edge};
      if (!IsBackgroundRowContinuation(pair) && !IsRowContinuation(pair)) break;
      grown.MoveEdge(edge, 1);
    }
  }
  if (table.last_row - table.first_row < 2) return false;
  ExtendExtentOverBlocks(grown);
  // The union comes after the rows are set, since SetRows computes the extent afresh and would
  // lose the shading.
  table.extent.Union(shading->bands.Extent());
  fit.table = std::move(table);
  return true;
}

}  // namespace layout::ColumnSplit
