// A box comes apart at shaded rows, as those of a header or of group titles:
//
//   ############### Assets ###############
//   Cash                      12        15
//   ############ Liabilities #############
//   Loans                      9        11

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/boxes/box_parts.h"
#include "layout/generators/tables/fill/checks/cell_checks.h"
#include "layout/generators/tables/fill/checks/cell_content.h"
#include "layout/generators/tables/fill/shading/fill_edges.h"

namespace layout {
namespace {

// Shading at 0 to 10 and 50 to 60 in the same rows has columns 0 to 60 but covers 20.
// SortShadedBands goes by what is covered, so a few scattered spots do not pass for a shaded row.
struct ShadedBand {
  PixelRect Box() const { return PixelRect::FromRanges(Axis::X, columns, rows); }

  CJXQDFLR_IntRange rows, columns;
  int covered;  // of the columns
};

std::vector<ShadedBand> CollectShadedBands(const Fill& fill, const Area& cell) {
  std::vector<ShadedBand> bands;
  for (const auto& [rows, runs] : fill.fill_bands) {
    if (cell.Span(Axis::Y).Contains(rows) && !runs.IsEmpty())
      bands.push_back({rows, runs.Extent(), runs.TotalLength()});
  }
  return bands;
}

// Two rows that touch are one when both have columns and share them.
bool IsOneRow(const Fill& fill, const ShadedBand& a, const ShadedBand& b) {
  const Area first = fill.At(a.Box()), second = fill.At(b.Box());
  // Without a wide gap in both rows there are no columns to compare, so titles that touch stay
  // apart.
  if (!HasWideContentGap(first) || !HasWideContentGap(second)) return false;
  const Area both = fill.At(UnitedBoxes(a.Box(), b.Box()));
  const PartColumns columns(both);
  return !columns.EndIn(first) && !columns.EndIn(second);
}

// By their rows, from the top. What a merge has changed can only meet bands that reach down to it, so the
// search goes on from the first of these.
void MergeShadedBands(const Fill& fill, std::vector<ShadedBand>& bands) {
  const auto starts_above = [](const ShadedBand& a, const ShadedBand& b) {
    return ByPlace()(a.rows, b.rows);
  };
  for (size_t i = 0; i < bands.size();) {
    bool has_changed = false;
    // The bands are sorted by their rows, so the search can stop at the first that begins below
    // this one. Bands that just touch are still looked at.
    for (size_t j = i + 1; j < bands.size() && bands[j].rows.begin <= bands[i].rows.end; ++j) {
      const ShadedBand& upper = bands[i];
      const ShadedBand& lower = bands[j];
      if (!upper.columns.Intersects(lower.columns)) continue;
      // The upper band lies wholly within the rows of the other and is dropped, without adding its
      // columns.
      if (lower.rows.Contains(upper.rows)) {
        bands.erase(bands.begin() + static_cast<ptrdiff_t>(i));
        has_changed = true;
        break;
      }
      // Bands that overlap in height are merged at once, and those that merely touch must first
      // prove to be one row.
      if (!upper.rows.Intersects(lower.rows) && !IsOneRow(fill, upper, lower)) continue;
      // A copy is needed, because upper and lower refer into the vector and are lost with the
      // first erase.
      ShadedBand both = upper;
      both.rows.Union(lower.rows);
      both.columns.Union(lower.columns);
      // From here on the merged band counts as shaded throughout, including gaps between its runs.
      both.covered = both.columns.Length();
      // The later band goes first. Erasing the earlier one would move it to another index.
      bands.erase(bands.begin() + static_cast<ptrdiff_t>(j));
      bands.erase(bands.begin() + static_cast<ptrdiff_t>(i));
      bands.insert(std::ranges::upper_bound(bands, both, starts_above), both);
      // The search cannot fail, as the merged band itself meets the condition. It may step back to
      // a band further up that now touches the merged one.
      i = std::ranges::find_if(bands,
                               [&](const ShadedBand& band) { return band.rows.end >= both.rows.begin; }) -
          bands.begin();
      has_changed = true;
      break;
    }
    if (!has_changed) ++i;
  }
}

// The line that runs beside an edge of shading.
int SnapToRowLine(const CJXQDFLR_BorderInfoData& lines, int row) {
  const auto is_line = [&](int y) { return lines.IsSeparator(kRowLines, y); };
  // Of two lines side by side the lower one is taken. With lines at 19 and 20, row 20 stays, and
  // with lines at 20 and 21 it becomes 21. Without a line within a pixel the row is kept.
  if (is_line(row - 1)) return is_line(row) ? row : row - 1;
  return is_line(row + 1) ? row + 1 : row;
}

struct SortedBands {
  Boxes rows;     // that may part the cell
  Boxes content;  // shading behind words, or of a single cell
};
SortedBands SortShadedBands(const Fill& fill, const Area& cell, std::span<const ShadedBand> bands) {
  constexpr float kNearlyAll = 0.9f, kHalf = 0.5f;
  constexpr int kLeastHeight = 3;  // pixels
  const PixelRect& box = cell.box();
  const CJXQDFLR_IntRange rows = box.Rows();
  const auto is_between_lines = [&](int row) {
    return IsRowInWideGap(fill.lines, cell.Content(Axis::Y), row);
  };
  SortedBands sorted;
  for (const ShadedBand& band : bands) {
    const int top = SnapToRowLine(fill.lines, band.rows.begin),
              end = SnapToRowLine(fill.lines, band.rows.end);
    const auto covered = static_cast<float>(band.covered), width = static_cast<float>(box.width);
    const bool is_at_edge = top == rows.begin || end == rows.end || band.columns.begin == box.x ||
                            band.columns.end >= box.x + box.width - 1;
    if (covered > kNearlyAll * width) {
      // Shading over more than nine tenths of the width parts the cell whatever stands at its
      // edges.
      sorted.rows.push_back(RowsOf(box, {top, end}));
    } else if ((top != rows.begin && !is_between_lines(top)) || (end != rows.end && !is_between_lines(end)) ||
               !is_at_edge) {
      // An edge that is neither the cell's own nor in a wide gap would cut through a line of text,
      // and shading that touches no side of the cell lies behind words.
      sorted.content.push_back(PixelRect::FromRanges(Axis::X, band.columns, {top, end}));
    } else if (covered >= kHalf * width && end - top >= kLeastHeight) {
      // In a cell 100 wide, shading of 60 at the left side parts it if it is at least three pixels
      // high. One of 40 goes into neither list.
      sorted.rows.push_back(RowsOf(box, {top, end}));
    }
  }
  return sorted;
}

// Thin shading that cuts through text is a stroke of it.
void TakeThinShadingAsContent(Fill& fill, std::span<const PixelRect> bands) {
  std::vector<RowContent::Entry> strokes;
  for (const PixelRect& band : bands) {
    // A band more than one pixel in both directions is a background, and as content it would fill
    // the gaps between lines of text.
    if (band.width > 1 && band.height > 1) continue;
    for (const PlacedElement& area : fill.shaded_areas) {
      if (band.Contains(area.box) && area.box.height > 0) strokes.push_back({area.element, area.box.Rows()});
    }
  }
  if (!strokes.empty()) fill.content = fill.content.With(strokes);
}

void AddEdgeOfShading(Fill& fill, int row) {
  // A line already near this edge serves as well, and a second one beside it would make an empty
  // row.
  if (fill.lines.HasLineNear(kRowLines, row)) return;
  AddRow(fill, row, PixelLineCoordinate(fill, kRowLines, row), {0, fill.region().width()},
         "a shaded row parts the table");
}

// From the top, so that no two pieces overlap.
Boxes CutAtShadedRows(Fill& fill, const PixelRect& cell, const Boxes& bands) {
  constexpr int kRest = 2;  // what is left below a band and no higher belongs to it
  Boxes pieces;
  CJXQDFLR_IntRange rest = cell.Rows();
  for (const PixelRect& band : bands) {
    // A band that begins above the end of the last piece loses that part, and one that lies wholly
    // above it is skipped.
    const CJXQDFLR_IntRange rows{std::max(band.y, rest.begin), band.Rows().end};
    if (rows.Length() <= 0) continue;
    AppendIfAny(pieces, RowsOf(cell, {rest.begin, rows.begin}));
    rest.begin = rows.begin;
    // In a cell from 0 to 100, a band at 90 to 99 leaves one pixel. It is not added here, and the
    // rest from 90 to 100 becomes the last piece.
    if (rest.end - rows.end <= kRest) continue;
    pieces.push_back(RowsOf(cell, rows));
    rest.begin = rows.end;
    AddEdgeOfShading(fill, rows.begin);
    AddEdgeOfShading(fill, rows.end);
  }
  AppendIfAny(pieces, RowsOf(cell, rest));
  return pieces;
}

}  // namespace

// Collects the shading, merges and sorts it, cuts at the bands where columns change, and joins
// pieces that share their columns. On the way it may add strokes to the content and row lines to
// the fill.
Boxes SplitCellByFillBands(Fill& fill, const PixelRect& box) {
  if (fill.shaded_areas.empty()) return {box};
  std::vector<ShadedBand> bands = CollectShadedBands(fill, fill.At(box));
  if (bands.empty()) return {box};
  MergeShadedBands(fill, bands);
  SortedBands sorted = SortShadedBands(fill, fill.At(box), bands);
  TakeThinShadingAsContent(fill, sorted.content);

  // The cell is read anew, because the strokes just taken as content can change where its columns
  // and gaps are.
  const Area cell = fill.At(box);
  const PartColumns columns(cell);
  // A band that neither ends a column nor has a split gap below it is mere colour, as with striped
  // rows, and must not part the table.
  std::erase_if(sorted.rows, [&](const PixelRect& band) {
    const Area row = fill.At(band);
    return !columns.EndIn(row) && !HasSplitColumnGapBelowHeader(cell, row);
  });
  // Snapping to lines may have changed the order, and CutAtShadedRows goes from top to bottom.
  std::ranges::stable_sort(sorted.rows, {}, &PixelRect::y);
  return JoinNeighbours(fill, CutAtShadedRows(fill, box, sorted.rows),
                        [&](const Area& upper, const Area& lower, const Area& both) {
                          // Pieces whose gaps disagree stay apart even if the upper one looks like
                          // a header of the lower.
                          if (!DoCellGapsAgree(upper, lower)) return false;
                          const PartColumns shared(both);
                          return (!shared.EndIn(upper) && !shared.EndIn(lower)) ||
                                 IsHeaderOf(fill, upper, lower);
                        });
}

}  // namespace layout
