#pragma once

// A strip whose first rows of pixels are a header. Its columns are sought in what header and body have in
// common:
//
//     Region        Sales 2021          the header, whose cells may have columns of their own
//                  Jan      Jul
//   ============================
//     North         12       40         the body

#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/columns/column_votes.h"

namespace layout {

// ---- Is the first row a header?

// A cell of a header that was divided before stands over the strip.
enum class HeaderCover : uint8_t { kNone, kWider, kSameColumns };
HeaderCover FindHeaderCellOver(const Fill& fill, const Area& strip);
// The low first row goes with the columns below it.
bool ConfirmTopBand(const Fill& fill, const Area& strip);

// ---- Columns below a header

// Returns what header and body cover from left to right, but for gaps that are none between columns.
// Some separators are proposed at once; the others follow from the gaps. Nothing when the strip is settled.
std::optional<CJXQDFLR_RangeList> SplitStripWithHeaderBand(Fill& fill, const Area& strip,
                                                           CJXQDFLR_IntRange header, float width);
// Column lines that end at the foot of the header go on through the body.
bool ExtendHangingHeaderLines(Fill& fill, const Area& strip, CJXQDFLR_IntRange header);

struct HeaderContent {
  CJXQDFLR_RangeList header, body, all;  // from left to right
};
// Gives each cell its side lines, and looks for columns below it.
void SplitHeaderCells(Fill& fill, const Area& strip, const HeaderCells& cells, CJXQDFLR_IntRange header,
                      float width, HeaderContent& content);

// ---- Gaps

// Leaves one gap of the columns below each gap of the header, and none below its text.
void MergeGapsUnderHeaderGap(const Fill& fill, std::span<const TableGridBand> lines,
                             const CJXQDFLR_RangeList& header, CJXQDFLR_RangeList& columns, float width);

// Every row is ruled and has lines between its columns, but none at the place, and a title above runs across
// it: whoever drew the others would have drawn this one too.
//
//   +---------+-----------+
//   |         |   Score   |
//   +---------+-----------+
//   | Knots   |  0  1  2  |
//   +---------+-----------+
//   | Sails   |  0  1  2  |
//   +---------+-----------+
bool CutsTitleOfRuledColumn(const Fill& fill, const Area& strip, float place);

struct ColumnPlaces {
  std::vector<float> in_text;   // the rows are still to be asked
  std::vector<float> on_lines;  // where something is drawn
};
// A line that is drawn in a gap, by its column of pixels and its place on the page.
struct DrawnColumn {
  int column;
  float place;
};
std::optional<DrawnColumn> FindDrawnColumn(const Fill& fill, const Area& strip, const CJXQDFLR_Rect& gap);
// Adds the column unless it is known already, or part of a drawing.
void AddDrawnColumn(const Fill& fill, const Area& strip, const DrawnColumn& drawn, ColumnPlaces& places);
// Puts it into a gap that is wide enough for a column line. `place` is where it goes if there is no better
// one.
void PlaceSeparatorInWideGap(const Fill& fill, const Area& strip, const CJXQDFLR_Rect& gap, float place,
                             ColumnPlaces& places);

}  // namespace layout
