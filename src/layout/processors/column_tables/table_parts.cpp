// A table that was found before, read back as lines and cells.

#include <algorithm>

#include "layout/processors/column_tables/stacked_blocks.h"

namespace layout {
namespace {

using enum StructureType;
using enum CJXQDFLR_CPGridLine::Flag;

// Gives one coordinate a tiny extent, so that a cell edge can be united with ranges and looked up
// among them like any other range.
CJXQDFLR_FloatRange Sliver(float place) { return {place, place + 0.0001f}; }

const CJXQDFLR_IntRange& PlaceAlong(const CJXQDFLR_CPGridCell& cell, Axis axis) {
  return axis == Axis::X ? cell.columns : cell.rows;
}

// Reads the cells, numbered from 0 on. False when something else stands in the table.
bool ReadExistingTable(BlockPart& part) {
  // The hull of all spans. Its begins are known only after the last cell, which is why the
  // renumbering waits for a second loop.
  CJXQDFLR_IntRange rows, columns;
  for (CJXQDFLR_StructureElement* child : Children(*part.block.inner)) {
    if (child->Is(kRulings)) {
      part.rules.emplace_back().element = child;
      continue;
    }
    // Refusing here can leave some cells already added to the part, so after false its contents
    // must not be used.
    if (!child->Is(kTableRow)) return false;
    for (CJXQDFLR_StructureElement* element : Children(*child)) {
      // Within a row, other elements are skipped, while directly under the table they make the
      // reading fail.
      if (!element->Is(kTableCell)) continue;
      const CellSpan span = element->GetAttr(attr::kRowColSpan);
      // The ends of a span later serve as indexes of two different boundary lines, so an empty
      // span cannot be placed.
      if (!span.rows.HasLength() || !span.columns.HasLength()) return false;
      rows.Union(span.rows);
      columns.Union(span.columns);
      CJXQDFLR_CPGridCell& cell = part.cells.emplace_back();
      cell.source = CellSource::kCell;
      cell.element = element;
      cell.rect = element->GetFixedRect();
      cell.rows = span.rows;
      cell.columns = span.columns;
      ReadCellBorderAttrs(cell);
    }
  }
  // Shifts the numbers so that the lowest is 0. If the table begins at row 3, a cell on rows 3 to
  // 5 becomes 0 to 2.
  for (CJXQDFLR_CPGridCell& cell : part.cells) {
    cell.rows = {cell.rows.begin - rows.begin, cell.rows.end - rows.begin};
    cell.columns = {cell.columns.begin - columns.begin, cell.columns.end - columns.begin};
  }
  return !part.cells.empty();
}

// The lines along which cells have their edges. Nothing when one in between has none.
std::vector<CJXQDFLR_CPGridLine> CollectBoundaryLines(const BlockPart& part, Axis axis) {
  // Rows are numbered from the top.
  const Side first = axis == Axis::X ? Side::Left : Side::Top;
  // Indexed by boundary number: n columns have n + 1 lines, and line i lies before column i.
  std::vector<CJXQDFLR_CPGridLine> lines;
  for (const CJXQDFLR_CPGridCell& cell : part.cells) {
    const CJXQDFLR_IntRange place = PlaceAlong(cell, axis);
    if (std::ssize(lines) <= place.end) lines.resize(place.end + 1);
    for (const auto& [index, side] : {std::pair(place.begin, first), std::pair(place.end, Opposite(first))}) {
      CJXQDFLR_CPGridLine& line = lines[index];
      line.axis = axis;
      // The position grows to hold the edges of all cells that meet here. With edges at 99.8 and
      // 100.4 it reaches from the one to the other.
      line.position.Union(Sliver(cell.rect.Edge(side)));
      line.band = line.position;
      const CJXQDFLR_CPRule& border = cell.borders[side];
      // A hidden border still sets a flag, as the line counts as found. Cells on either side may
      // differ, so a line can carry both flags.
      if (border.style == BorderStyle::kHidden) {
        line.flags |= kPartlyInvisible;
      } else {
        line.flags |= kHasSegments;
        line.segments.push_back({border.thickness, border.color, border.style, Across(cell.rect, axis)});
      }
    }
  }
  const bool is_complete = std::ranges::all_of(lines, [](const auto& line) { return line.flags != 0; });
  return is_complete ? lines : std::vector<CJXQDFLR_CPGridLine>();
}

// What the cells on both sides of each line hold, across it.
std::vector<CJXQDFLR_RangeList> ContentBesideLines(const BlockPart& part, Axis axis,
                                                   const std::vector<CJXQDFLR_CPGridLine>& lines) {
  std::vector<CJXQDFLR_RangeList> content(lines.size());
  for (const CJXQDFLR_CPGridCell& cell : part.cells) {
    // Measures what the cell holds and not its rectangle, which ends at the line itself and would
    // leave no blank beside it.
    const CJXQDFLR_FloatRange extent = Along(BoxOf(Children(*cell.element)), axis);
    const CJXQDFLR_IntRange place = PlaceAlong(cell, axis);
    // A spanning cell counts only for the two lines at its ends, not for those it crosses.
    content[place.begin].InsertRange(extent);
    content[place.end].InsertRange(extent);
  }
  // With nothing on either side, the neighbouring lines bound the blank instead.
  for (size_t i = 0; i < lines.size(); ++i) {
    if (!content[i].IsEmpty()) continue;
    if (i > 0) content[i].InsertRange(lines[i - 1].position);
    if (i + 1 < lines.size()) content[i].InsertRange(lines[i + 1].position);
  }
  return content;
}

// Stretches of one look that meet.
void JoinSegments(std::vector<CJXQDFLR_CPLineSegment>& segments) {
  // Sorted by start, each segment has to be compared only with the last one joined.
  std::ranges::stable_sort(
      segments, {}, [](const auto& segment) { return std::pair(segment.extent.lo, segment.extent.hi); });
  std::vector<CJXQDFLR_CPLineSegment> joined;
  for (const CJXQDFLR_CPLineSegment& segment : segments) {
    if (joined.empty() || segment.extent.lo > joined.back().extent.hi ||
        segment.color != joined.back().color || segment.style != joined.back().style) {
      joined.push_back(segment);
      continue;
    }
    CJXQDFLR_CPLineSegment& before = joined.back();
    // The longer stretch gives the thickness, so this must be compared before the extents are
    // united. Joining 0 to 50 with 50 to 120 takes the thickness of the second, as 70 is more than
    // 50.
    if (segment.extent.Length() > before.extent.Length()) before.thickness = segment.thickness;
    before.extent.Union(segment.extent);
  }
  segments = std::move(joined);
}

// A line that nobody drew may lie anywhere in the blank beside it; those at the sides reach to the end of the
// region.
void FinishBoundaryLines(const BlockPart& part, Axis axis, std::vector<CJXQDFLR_CPGridLine>& lines) {
  // Taken before the loop widens any position, because positions stand in for content beside empty
  // cells.
  const std::vector<CJXQDFLR_RangeList> content = ContentBesideLines(part, axis, lines);
  CJXQDFLR_FloatRange all;
  for (const CJXQDFLR_RangeList& beside : content) all.Union(beside.Extent());
  const auto is_hidden = [](const CJXQDFLR_CPGridLine& line) { return !(line.flags & kHasSegments); };
  for (size_t i = 0; i < lines.size(); ++i) {
    CJXQDFLR_CPGridLine& line = lines[i];
    JoinSegments(line.segments);
    const int gap = content[i].FindContainingGap(line.position);
    // A line with a visible border on even one cell keeps its place, and so does one that lies in
    // no gap.
    if (!is_hidden(line) || gap < 0) continue;
    // With an edge at 100, and content that ends at 92 and goes on at 107, the line may lie
    // anywhere from 92 to 107.
    line.band.Union(content[i].GapAt(gap));
    line.position.Union(content[i].GapAt(gap));
  }
  const Side first = axis == Axis::X ? Side::Left : Side::Top;
  for (const auto& [line, side] :
       {std::pair(&lines.front(), first), std::pair(&lines.back(), Opposite(first))}) {
    // The band of an outer line grows even if the line is drawn, but only a hidden one takes the
    // band as its position. Y grows upwards, so the top line reaches for the highest content.
    line->band.Union(Sliver(part.block.region.Edge(side)));
    if (axis == Axis::Y && all.IsValid()) line->band.Union(Sliver(side == Side::Top ? all.hi : all.lo));
    if (is_hidden(*line)) line->position = line->band;
  }
}

}  // namespace

// Fills the cells first, since the lines of both axes are derived from them. Each axis must have
// all its lines, or the table is given up.
bool ReadTable(BlockPart& part) {
  if (!ReadExistingTable(part)) return false;
  for (const Axis axis : base::kAxes) {
    std::vector<CJXQDFLR_CPGridLine>& lines = (axis == Axis::X ? part.columns : part.rows).lines;
    lines = CollectBoundaryLines(part, axis);
    if (lines.empty()) return false;
    FinishBoundaryLines(part, axis, lines);
  }
  return true;
}

// Needs a part that ReadTable has filled, as the cell numbers index its lines. Only the rectangles
// change, and those of earlier cells stay changed when a later one fails.
bool FitTable(BlockPart& part, const CommonLines& common) {
  for (CJXQDFLR_CPGridCell& cell : part.cells) {
    // Left and top are searched from the end, right and bottom from the start, so that among
    // several matching lines the cell takes the innermost.
    const auto* const left =
        FindMatchingGridLine(common.columns.lines, part.columns.lines[cell.columns.begin], /*from_end=*/true);
    const auto* const right =
        FindMatchingGridLine(common.columns.lines, part.columns.lines[cell.columns.end], /*from_end=*/false);
    const auto* const top =
        FindMatchingGridLine(common.rows.lines, part.rows.lines[cell.rows.begin], /*from_end=*/true);
    const auto* const bottom =
        FindMatchingGridLine(common.rows.lines, part.rows.lines[cell.rows.end], /*from_end=*/false);
    if (!left || !right || !top || !bottom) return false;
    cell.rect = CJXQDFLR_Rect::FromRanges(
        Axis::X, SpanOfCoveredGaps(common.edges.columns, {left->position.lo, right->position.hi}),
        SpanOfCoveredGaps(common.edges.rows, {bottom->position.lo, top->position.hi}));
    if (cell.rect.IsInvalid()) return false;
  }
  return true;
}

}  // namespace layout
