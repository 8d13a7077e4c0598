/*
 * Finds columns that are marked by shading rather than by lines, and adds the separators that the
 * shading implies. FindFillColumns does the search: it tests the rulings and the text, reads the
 * shaded runs of each pixel line and gathers them into a map from a column's span to its shaded
 * rows, which is empty if any test fails. RunGridPass uses it below a shaded header,
 * CompleteHalfTableFillRulings for tables with no column lines but their sides. Both draw through
 * AddColumnEdge and AddRowEdges, which leave out lines that are there already.
 */
#include "layout/generators/tables/fill/shading/fill_columns.h"

#include "layout/basics/range_gaps.h"
#include "layout/elements/element_access.h"
#include "layout/elements/text/measured_chars.h"
#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/gaps/divisions.h"
#include "layout/generators/tables/fill/line_passes.h"
#include "layout/generators/tables/fill/region_checks.h"
#include "layout/generators/tables/fill/shading/fill_edges.h"
#include "layout/generators/tables/fill/shading/shading_bands.h"
#include "layout/generators/tables/fill/shading/shading_mask.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

constexpr std::string_view kShadedColumn = "a shaded column", kShadedRows = "rows shaded in a column";

// Lines between columns may begin below a caption.
int CaptionSlack(const CJXQDFLR_BorderInfoData& lines) {
  constexpr int kMost = 4;
  const std::vector<int>& rows = lines.Separators(kRowLines);
  // A second row line at 3 gives a slack of 3, one at 20 gives 4. Without a caption there is none.
  // The result depends on has_caption, so the caption must be noted before.
  return rows.size() > 1 && lines.has_caption ? std::min(rows[1], kMost) : 0;
}

bool IsRuledWithFewColumns(const CJXQDFLR_BorderInfoData& lines, int slack) {
  constexpr float kNearlyAll = 0.95f;
  const KeyBitmap picture = lines.region().picture();
  // At most three column separators, that is two columns. The row lines may miss a twentieth of
  // the width, the column lines only the slack.
  return lines.Separators(kRowLines).size() >= 2 && lines.Separators(kColumnLines).size() <= 3 &&
         AreLinesDrawn(lines, kRowLines, kNearlyAll * static_cast<float>(picture.width())) &&
         AreLinesDrawn(lines, kColumnLines, static_cast<float>(picture.height() - slack));
}

// The rows that text covers on the page; nothing when there are too few of them, when the text is one block,
// or when a picture stands among it.
std::optional<CJXQDFLR_RangeList> CollectTextRows(const TableRegion& region, int first_row) {
  constexpr int kFewest = 3;
  constexpr float kLargePicture = 2;
  const float unit = region.section_pixel_size();
  PerAxis<CJXQDFLR_RangeList> text;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    // Elements that begin above the first row, such as those of a caption, count neither as text
    // nor as a picture in the way.
    if (entry.marks.front().place.box.y < first_row) continue;
    const CJXQDFLR_TextElement* const element = AsTextElement(entry.element);
    if (entry.element->IsImage() && entry.marks.front().ink == InkClass::kGraphic &&
        BoxOf(*entry.element).LongSide() >= kLargePicture * unit) {
      return std::nullopt;
    }
    if (!element) continue;
    for (const MeasuredChar& character : MeasuredChars(*element)) {
      const CJXQDFLR_Rect box = character.Box();
      for (const Axis axis : base::kAxes) text[axis].InsertRange(Along(box, axis));
    }
  }
  // Characters from all rows are laid onto one axis, so a gap wider than the unit runs through the
  // whole text from top to bottom. Without one, the text is a single block.
  const bool has_columns = text.x.ExtremeGap(Extreme::kLargest) > unit;
  if (text.x.Count() < kFewest || text.y.Count() < kFewest || !has_columns) return std::nullopt;
  return text.y;
}

void NoteShadingLine(Fill& fill, Axis axis, int last_pixel, std::optional<float> place) {
  // The place is noted for the whole extent of the region or table, even if the line itself is
  // shorter. Where no place could be found, nothing is noted.
  if (place) fill.closed_places[axis][{0, last_pixel}].insert(*place);
}

// A line at the edge of a column, unless there is one.
void AddColumnEdge(Fill& fill, int x, CJXQDFLR_IntRange rows, int last_row) {
  if (fill.lines.HasLineNear(kColumnLines, x)) return;
  const std::optional<float> place = PixelLineCoordinate(fill, kColumnLines, x);
  AddColumn(fill, x, place, rows, kShadedColumn);
  NoteShadingLine(fill, kColumnLines, last_row, place);
}

// Lines above and below each shaded stretch of a column. Known lines beside them count for them.
void AddRowEdges(Fill& fill, CJXQDFLR_IntRange columns, const CJXQDFLR_IntRangeSet& shaded, int last_column) {
  const int height = fill.region().height();
  for (const CJXQDFLR_IntRange& run : shaded) {
    for (const int edge : {run.begin, run.end == height ? height - 1 : run.end}) {
      int row = edge;
      if (fill.lines.IsSeparator(kRowLines, edge - 1)) {
        row = edge - 1;
      } else if (fill.lines.IsSeparator(kRowLines, edge + 1)) {
        row = edge + 1;
      }
      // A separator found beside the edge may still lack a recorded length; then it gets its line
      // here.
      if (fill.lines.Lengths(kRowLines).contains(row)) continue;
      const std::optional<float> place = PixelLineCoordinate(fill, kRowLines, row);
      AddRow(fill, row, place, columns, kShadedRows);
      NoteShadingLine(fill, kRowLines, last_column, place);
    }
  }
}

// The rows that the shaded columns reach over, each up to the next line.
CJXQDFLR_IntRange RowsOfColumns(const FillBandMap& columns, const std::vector<int>& rows) {
  CJXQDFLR_IntRange all;
  for (const auto& [column, shaded] : columns) {
    // Columns whose longest stretch is under three pixels have no say in the reach.
    if (shaded.ExtremeIntLength(Extreme::kLargest) < 3) continue;
    CJXQDFLR_IntRange reach = shaded.Extent();
    if (rows.front() < reach.begin) {
      // Asks for the row lines around the upper end of the shading, so that the reach starts at a
      // line and not in the midst of a cell. The lower end is treated likewise.
      const auto band = FindEnclosingPositions(rows, kRowLines, {column.begin, reach.begin, 1, 2});
      if (band) reach.begin = band->begin;
    }
    if (reach.end < rows.back()) {
      const auto band = FindEnclosingPositions(rows, kRowLines, {column.begin, reach.end - 1, 1, 2});
      if (band) reach.end = band->end;
    }
    // This is no union: after 10 to 50, a reach of 40 to 90 is ignored, while one of 0 to 90
    // replaces it.
    if (!all.HasLength() || reach.Contains(all)) all = reach;
  }
  return all;
}

}  // namespace

FillBandMap FindFillColumns(const Fill& fill, std::optional<CJXQDFLR_IntRange> band) {
  constexpr float kSlit = 0.1f;  // of a pixel
  constexpr int kShortest = 2;   // pixels
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  const TableRegion& region = fill.region();
  // With a band given, everything above its top is left out; otherwise only the slack below a
  // caption is.
  const int slack = band ? band->begin : CaptionSlack(lines);
  if (!IsRuledWithFewColumns(lines, slack)) return {};

  std::optional<CJXQDFLR_RangeList> text_rows = CollectTextRows(region, slack);
  if (!text_rows) return {};
  std::vector<ShadedFill> fills = CollectFillPathColors(region);
  // Fills that serve as lines would show up as shaded columns or rows of their own.
  std::erase_if(fills, [slack](const ShadedFill& area) { return area.is_rule || area.box.y < slack; });
  LineRuns shaded = BuildFillMaskRowMap(region, fills, band ? band->begin : 0);
  std::vector<int> rows;
  for (const auto& line : shaded) rows.push_back(line.first);
  SmoothRowRunMap(shaded);

  std::vector<int> positions = lines.Separators(kRowLines);
  // The band's edges need not be drawn lines, so they join the separators here; they are appended
  // at the end, hence the sorting.
  if (band) positions.insert(positions.end(), {band->begin, band->end});
  std::ranges::sort(positions);
  if (!AreFilledRowBandsContiguous(region.width(), shaded, positions)) return {};

  FillBandMap columns;
  // Spans come from comparing neighbouring lines. A pair in which one line has no shading adds
  // nothing, so a stretch of bare lines parts the shading of a column.
  for (size_t i = 1; i < rows.size(); ++i) {
    const CJXQDFLR_IntRangeSet &upper = shaded[rows[i - 1]], &lower = shaded[rows[i]];
    if (!upper.IsEmpty() && !lower.IsEmpty())
      TagRangesOfLinePair(upper, lower, rows[i - 1], rows[i], columns);
  }
  for (auto& column : columns) column.second.RemoveShorterThan(kShortest);
  // Must follow the removal of short stretches, which can leave a column with no rows.
  std::erase_if(columns, [](const auto& column) { return column.second.IsEmpty(); });
  text_rows->MergeCloserThan(kSlit * lines.region_pixel());
  // More shaded columns than gaps between the rows of text speak against a table. Slits of less
  // than a tenth of a pixel were closed just before, as they would raise the number of gaps.
  if (!ReduceSpanMap(columns) || static_cast<int>(columns.size()) > text_rows->GapCount()) return {};
  return columns;
}

bool RunGridPass(Fill& fill) {
  constexpr int kShortest = 2, kMargin = 4;  // pixels
  const int width = fill.region().width(), height = fill.region().height();
  if (fill.lines.Separators(kRowLines).size() < 2) return false;
  // Comes before CaptionSlack, which reads has_caption.
  NoteCaptionInTopRows(fill.lines);
  if (!IsRuledWithFewColumns(fill.lines, CaptionSlack(fill.lines))) return false;
  const std::optional<CJXQDFLR_IntRange> header = FindShadedHeaderBand(fill.lines);
  if (!header || header->Length() <= 1 || !IsBottomRuleFullWidth(fill.lines)) return false;
  // Returning false up to here means that no line has been added; once there are columns, the pass
  // reports true.
  const FillBandMap columns = FindFillColumns(fill, *header);
  if (columns.empty()) return false;

  TallyFillEdges(fill);
  for (const int row : {header->begin, header->end}) {
    if (!fill.lines.HasLineNear(kRowLines, row))
      AddRow(fill, row, PixelLineCoordinate(fill, kRowLines, row), {0, width}, "a shaded header");
  }
  for (const auto& [span, shaded] : columns) {
    if (shaded.ExtremeIntLength(Extreme::kLargest) <= kShortest) continue;
    CJXQDFLR_IntRange column = span;
    // The lines start at the top of the header even if the column's own shading begins further
    // down, and end with its last shaded stretch.
    const CJXQDFLR_IntRange rows{header->begin, shaded.Extent().end};
    const auto is_margin = [&](int begin, int end) {
      // Both are needed: a strip of up to three pixels, and nothing painted in it. With shading
      // from pixel 3 on, the column is then taken to begin at 0 and needs no line there.
      return end - begin < kMargin &&
             PaintedAt(fill, {begin, rows.begin, end - begin, rows.Length()}).IsEmpty();
    };
    // Shading that stops a little short of the frame reaches to it.
    if (!fill.lines.HasLineNear(kColumnLines, column.begin) && is_margin(0, column.begin)) {
      column.begin = 0;
    } else {
      AddColumnEdge(fill, column.begin, rows, height - 1);
    }
    // The end of a column at the right border equals the width, which is no pixel line, so the
    // last one stands in for it.
    const int right = std::min(column.end, width - 1);
    if (!fill.lines.HasLineNear(kColumnLines, right) && is_margin(right, width)) {
      column.end = width;
    } else {
      AddColumnEdge(fill, right, rows, height - 1);
    }
    // Uses the column as widened above, so that row lines reach the frame as well.
    AddRowEdges(fill, column, shaded, width - 1);
  }
  return true;
}

bool CompleteHalfTableFillRulings(Fill& fill) {
  constexpr int kShortest = 3;  // pixels
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  const std::vector<int>& sides = lines.Separators(kColumnLines);
  // False means that the sides or row lines are missing, or, further down, that the element map
  // could not be built. Where there is simply nothing to add, the answer is true.
  if (sides.empty() || lines.Separators(kRowLines).empty()) return false;
  // Goes on only if no column line has a recorded length and the two sides are the sole
  // separators, the first of them at pixel 0.
  if (!lines.Lengths(kColumnLines).empty() || sides.size() != 2 || sides.front() != 0) return true;

  const PixelRect table = lines.TableBox();
  const std::vector<int> rows = CollectLinesInRect(lines, kRowLines, table);
  // At least a header and a body are needed, and the row lines inside the table must be as many as
  // those with a recorded length.
  if (rows.size() < 3 || rows.size() != lines.Lengths(kRowLines).size()) return true;
  NoteCaptionInTopRows(fill.lines);
  const FillBandMap columns = FindFillColumns(fill);
  if (columns.empty()) return true;

  CJXQDFLR_IntRange reach = RowsOfColumns(columns, rows);
  // For row lines at 0, 20 and 100, shading from 19, 20 or 21 on meets the header, and so does
  // shading that ends within one pixel of 100.
  const bool meets_header = std::abs(reach.begin - rows[1]) <= 1 || std::abs(reach.end - rows.back()) <= 1;
  if (reach != table.Rows() && meets_header && !lines.has_caption) {
    if (!BuildElementRowMap(fill, Images::kLeftOut)) return false;
    const Area header = fill.At({0, rows[0], table.width, rows[1] - rows[0]}),
               body = fill.At({0, rows[1], table.width, rows.back() - rows[1]});
    if (IsTableCaptionRow(header)) {
      // A caption spans the columns, so the reach stays as it is and the new lines do not cut
      // through it.
      fill.lines.has_caption = true;
    } else if (AreRangeListsAligned(header.Content(Axis::X), body.Content(Axis::X), lines.section_pixel())) {
      // Where the words of the first row stand in the same columns as those below, it is a head,
      // and the lines run through it too.
      reach = table.Rows();
    }
  }
  // A tally that is there already is kept.
  if (fill.fill_edges.x.empty() && fill.fill_edges.y.empty()) TallyFillEdges(fill);

  const auto is_free = [&](int begin, int end) {
    // An empty strip is not free: a column that begins at 0 has nothing to be stretched over.
    return end > begin && reach.HasLength() &&
           PaintedAt(fill, {begin, reach.begin, end - begin, reach.Length()}).IsEmpty();
  };
  for (auto column = columns.begin(); column != columns.end(); ++column) {
    const CJXQDFLR_IntRangeSet& shaded = column->second;
    // The same limit as in RowsOfColumns, so a column treated here has also been weighed for the
    // reach.
    if (shaded.ExtremeIntLength(Extreme::kLargest) < kShortest) continue;
    CJXQDFLR_IntRange span = column->first;
    // Only the outermost columns can be stretched to a side of the table, and only if the strip
    // between is bare over the whole reach.
    const bool at_left = column == columns.begin() && is_free(0, span.begin),
               at_right = std::next(column) == columns.end() && is_free(span.end, table.width);
    if (at_left) span.begin = 0;
    if (at_right) span.end = table.width;
    // A column that has been stretched to a side gets row lines but no column lines.
    if (!at_left && !at_right) {
      AddColumnEdge(fill, span.begin, reach, table.height);
      AddColumnEdge(fill, std::min(span.end, fill.region().width() - 1), reach, table.height);
    }
    AddRowEdges(fill, span, shaded, table.width);
  }
  return true;
}

}  // namespace layout
