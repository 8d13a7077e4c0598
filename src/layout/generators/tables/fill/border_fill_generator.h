#pragma once

// Adds the lines that a table has but nobody drew. It works on a copy of the region's rulings and writes
// nothing but rulings, so no rule here can lose content; a wrong one gives wrong cells.
//
// This is what all rules know and share. A rule is a function that takes it first:
//
//   bool SplitTallColumnAtSharedGap(Fill& fill, const Area& strip);
//
// The lists of rules are the table of contents: `column_rules.h`, `row_rules.h`, `line_passes.h`,
// `box_passes.h`, `region_checks.h`. How the kinds of tables use them stands in `fill_kinds.cpp`.

#include <set>
#include <string_view>

#include "layout/generators/tables/fill/area.h"

namespace layout {

// Boxes of pixels, and the same on the page: `pixels[i]` belongs to `page[i]`.
struct FillBoxes {
  bool IsEmpty() const { return pixels.empty(); }

  std::vector<PixelRect> pixels;
  std::vector<CJXQDFLR_Rect> page;
};

// Where shaded areas begin and end, by pixel line.
struct FillEdgeStat {
  bool begins = false, ends = false;  // both when one area ends where the next begins
  int count = 0;
  double sum = 0;  // of the places on the page

  float Mean() const { return static_cast<float>(sum / count); }
};
using FillEdgeTally = std::map<int, FillEdgeStat>;

// Shaded rows with the columns of pixels that are shaded in them.
using FillBandMap = SpanTable<CJXQDFLR_IntRangeSet>;

// An element with its pixels.
struct PlacedElement {
  PixelRect box;
  CJXQDFLR_ContentElement* element;
};

// A separator that a rule has proposed. It becomes a line when the proposals are committed.
struct ProposedLine {
  float page_position;
  CJXQDFLR_IntRange span;  // of pixels along the line
  std::string_view rule;
};

// Rectangles that are settled: `Covers` one that lies within a marked stretch on the first axis and within
// what is marked for that stretch across it.
class SpanMap {
 public:
  void Mark(CJXQDFLR_IntRange stretch, CJXQDFLR_IntRange across) { spans_[stretch].Insert(across); }
  bool Covers(CJXQDFLR_IntRange stretch, CJXQDFLR_IntRange across) const;
  const SpanTable<CJXQDFLR_IntRangeSet>& spans() const { return spans_; }
  SpanTable<CJXQDFLR_IntRangeSet>& spans() { return spans_; }

 private:
  SpanTable<CJXQDFLR_IntRangeSet> spans_;
};

class CJXQDFLR_BorderFillGenerator {
 public:
  explicit CJXQDFLR_BorderFillGenerator(TableRegion& region) : lines(region) {}
  CJXQDFLR_BorderFillGenerator(const CJXQDFLR_BorderFillGenerator&) = delete;
  CJXQDFLR_BorderFillGenerator& operator=(const CJXQDFLR_BorderFillGenerator&) = delete;

  TableRegion& region() const { return lines.region(); }
  Edition edition() const { return region().edition(); }
  bool IsBorderless() const { return region().kind == TableKind::kBorderless; }

  // Returns the part of the table with all its content.
  Area At(const PixelRect& box) const { return Area(lines, content, box); }

  CJXQDFLR_BorderInfoData lines;

  // ---- What the table holds, besides its lines (see content/region_content.h)

  RowContent content;
  mutable RowContent painted;               // with all that draws its lines; see PaintedAt
  std::vector<PlacedElement> images;        // that stand apart from the text
  std::vector<PlacedElement> shaded_areas;  // painted, and no content
  std::vector<PlacedElement> turned_texts;  // that run up or down the page

  // ---- Where we are

  PixelRect table_box;  // from the corner to the last line each way
  PixelRect fill_box;   // without what does not belong to the table, once it is accepted
  PixelRect pass_box;   // the part that is being filled

  bool single_split = false;        // columns are sought again right of the first one
  bool beside_header_cell = false;  // columns are sought beside a cell of the header
  bool nested_bands = false;        // the filler of rows looks for columns
  // The top of the part whose columns are sought. Set beyond the search that has set it: strips that follow
  // count on it.
  int pass_top_row = -1;
  int column_searches = 0;  // that run inside each other

  // Columns are sought first, since they tell which lines of text are one row. What that search finds out
  // about the header, the search for rows goes by: rows that its lines set apart, which stay whole, until the
  // next search for columns; and the rows whose cells were divided last, with the strip below them.
  CJXQDFLR_IntRange whole_header, divided_header;
  PixelRect header_strip;

  // ---- What is settled

  // Holds, for kRowLines, stretches of rows with the columns in them that need no more row lines; for
  // kColumnLines the other way round.
  PerAxis<SpanMap> finished;
  // Rows of a part that have been found from its columns, with the columns of that part.
  SpanTable<CJXQDFLR_IntRange> row_bands;
  // Holds below a header cell, which spans these columns, the rows of the strips that were divided.
  SpanTable<std::vector<CJXQDFLR_IntRange>> header_cells;

  PerAxis<std::vector<ProposedLine>> proposals;  // see proposals.h
  // Places by what a line there would span. Nobody adds one at the closed places: shading shows it already,
  // or a row goes on there, or the columns were against it. The others have got lines from gaps in the text.
  PerAxis<SpanTable<std::set<float>>> closed_places, text_lines;

  // ---- Shading, each measured by one pass (see shading/)

  PerAxis<FillEdgeTally> fill_edges;            // by TallyFillEdges
  FillBandMap fill_bands;                       // by CollectFillBands
  std::optional<FillBoxes> path_boxes;          // by AddShadedEdges, if a row or column may be shaded
  mutable std::optional<FillBoxes> fill_boxes;  // see GetFillBoxes
};

using Fill = CJXQDFLR_BorderFillGenerator;

}  // namespace layout
