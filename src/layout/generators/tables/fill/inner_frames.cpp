// Frames and drawings inside a table: the second part of table_layout.h.

#include "layout/elements/element_access.h"
#include "layout/generators/tables/fill/line_queries.h"
#include "layout/generators/tables/fill/table_layout.h"

namespace layout {
namespace {

// Two pixels of play, so that corners still meet where a thick or slightly skewed rule puts its
// end beside the line it joins.
bool AreAtOnePlace(int a, int b) { return std::abs(a - b) <= 2; }

// Lines by their position, with the stretch from where each begins to where it ends.
using FrameLines = PerAxis<std::map<int, CJXQDFLR_IntRange>>;

// The outermost of them begin and end where those across them lie, but for one side.
bool MakeFrame(const FrameLines& lines) {
  // A frame needs two lines each way. The check also keeps begin() and rbegin() below from reading
  // an empty map.
  if (lines.x.size() < 2 || lines.y.size() < 2) return false;
  // Counts the sides whose two ends both reach the outermost lines across them. Rows at 10 and 50
  // that run from 20 to 80, with columns at 20 and 80 that run from 10 to 50, close all four.
  int closed = 0;
  for (const Axis axis : base::kAxes) {
    // The maps are sorted by position, so their first and last entries are the outer sides. Lines
    // between them have no say.
    const int first = lines[Other(axis)].begin()->first, last = lines[Other(axis)].rbegin()->first;
    for (const CJXQDFLR_IntRange& side : {lines[axis].begin()->second, lines[axis].rbegin()->second})
      closed += AreBeside(side.begin, first) && AreBeside(side.end, last);
  }
  // One side may be short or interrupted at a corner; with two such sides it is no frame.
  return closed >= 3;
}

// What is ruled of a pixel line within a box, but for the box's own first line.
CJXQDFLR_IntRangeSet InkWithin(const KeyBitmap& picture, Axis axis, int position, const PixelRect& box) {
  // Starting one pixel later keeps the crossing with the box's own border out. Otherwise each line
  // would seem to start at the border, and no inner frame could stand clear of it.
  const CJXQDFLR_IntRange along = Along(box, axis);
  return picture.Project<IsRulePixel>(
      PixelRect::FromRanges(axis, {along.begin + 1, along.end}, CJXQDFLR_IntRange::At(position)), axis);
}

bool IsShareOf(int length, float share, int whole) {
  return static_cast<float>(length) >= share * static_cast<float>(whole);
}

}  // namespace

// Looks among the known separators for two or more lines each way that stay clear of the cell's
// sides. A single line of the wrong length rejects the cell, since it then divides the cell or is
// a stray mark, whatever the others look like.
bool HasInnerFrame(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell) {
  constexpr float kShort = 0.2f, kNearlyAll = 0.95f;
  FrameLines found;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange across = Along(cell, Other(axis));
    const auto length = static_cast<float>(Along(cell, axis).Length());
    for (const int position : lines.Separators(axis)) {
      // The borders of the cell itself are not part of a frame within it.
      if (position <= across.begin || position >= across.end) continue;
      // The extent runs from the first to the last ruled pixel, so a dashed side counts with its
      // full stretch.
      const CJXQDFLR_IntRange ink = InkWithin(lines.region().picture(), axis, position, cell).Extent();
      if (!ink.HasLength()) continue;
      const auto inked = static_cast<float>(ink.Length());
      // In a cell 100 pixels wide, a row line with an extent of 18 is too short and one of 97 runs
      // from side to side; both end the search.
      if (inked < kShort * length || inked > kNearlyAll * length) return false;
      found[axis].emplace(position, ink);
    }
    if (found[axis].size() < 2) return false;
  }
  return MakeFrame(found);
}

// Goes through the bands between lines that run across the whole table, then through the cells of
// each band, until one large cell holds a frame.
bool HasPlainLargeCell(const CJXQDFLR_BorderInfoData& lines) {
  constexpr int kLarge = 20;  // pixels
  if (lines.Separators(kRowLines).empty() || lines.Separators(kColumnLines).empty()) return false;
  const int width = lines.TableBox().width;
  // Only row lines across the full width divide the bands, so a cell that spans several rows stays
  // in one piece.
  const std::vector<int> rows = CollectRulingPositionsInSpan(lines, kRowLines, {0, width});
  for (size_t i = 1; i < rows.size(); ++i) {
    const PixelRect band{0, rows[i - 1], width, rows[i] - rows[i - 1]};
    if (band.height < kLarge) continue;
    const std::vector<int> columns = CollectLinesInRect(lines, kColumnLines, band);
    for (size_t k = 1; k < columns.size(); ++k) {
      const PixelRect cell{columns[k - 1], band.y, columns[k] - columns[k - 1], band.height};
      // Two row lines are the top and bottom of the cell. The sides of an inner frame do not add
      // to them, because they stop short of the cell's sides; HasInnerFrame finds them by their
      // ink instead.
      if (cell.width >= kLarge && CollectLinesInRect(lines, kRowLines, cell).size() == 2 &&
          HasInnerFrame(lines, cell)) {
        return true;
      }
    }
  }
  return false;
}

// Unlike HasInnerFrame, this reads every pixel line of the picture and not just the separators, so
// it also finds frames that never became lines of the table. Lines that do not fit are passed over
// and do not reject the box.
bool HasInnerRectangleInBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box) {
  constexpr int kLarge = 20;  // pixels
  constexpr float kLong = 0.1f;
  const KeyBitmap picture = lines.region().pristine();
  if (box.height < kLarge || picture.IsEmpty() || !IsSingleBox(lines, box)) return false;
  FrameLines found;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange across = Along(box, Other(axis));
    const auto length = static_cast<float>(Along(box, axis).Length());
    for (int position = across.begin + 1; position < across.end; ++position) {
      const CJXQDFLR_IntRangeSet ink = InkWithin(picture, axis, position, box);
      // A line in several pieces is more likely text or a drawing. In a box 200 pixels wide, a row
      // line needs one unbroken run of more than 20. A thick side gives several neighbouring
      // positions, which does no harm, as MakeFrame takes the outermost.
      if (ink.Count() == 1 && static_cast<float>(ink.TotalLength()) > kLong * length)
        found[axis].emplace(position, ink.At(0));
    }
  }
  return MakeFrame(found);
}

// An element that takes up most of the region suggests that the lines belong to it. Either one of
// its marks lies between two row lines that are far apart, or its own box is over half as high as
// the grid.
bool HasLargeNestedElement(const CJXQDFLR_BorderInfoData& lines) {
  constexpr float kMostRows = 0.75f, kHalf = 0.5f;
  const TableRegion& region = lines.region();
  const auto may_fill_table = [&](ElementKind kind) {
    switch (kind) {
      case ElementKind::kAxisChart:
      case ElementKind::kFlowChart:
      case ElementKind::kPieChart:
      case ElementKind::kFigure:
        return true;
      case ElementKind::kFootNote:
      case ElementKind::kBibliography:
        return region.edition() == Edition::Full;
      default:
        return false;
    }
  };
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!may_fill_table(entry.element->GetKind())) continue;
    for (const ElementMark& mark : entry.marks) {
      // With four row lines or more the table has rows of its own, so the marks prove nothing.
      // This leaves only the loop over marks: the height of the element is still compared below.
      if (lines.Separators(kRowLines).size() >= 4) break;
      // In a region 200 pixels high, the two row lines around the mark must be more than 150
      // apart.
      const auto rows = FindEnclosingPositions(lines.Separators(kRowLines), kRowLines, mark.place.box);
      if (rows && rows->Length() > static_cast<int>(kMostRows * static_cast<float>(region.height())))
        return true;
    }
    if (BoxOf(*entry.element).Height() > kHalf * region.grid().rect.Height()) return true;
  }
  return false;
}

//  |  +--+  +--+  +--+  |
//  |  |  |  |  |  |  |  |
//  |  ================  |   A drawing in a frame, not a table.
bool HasPartialRuleOverRegionRow(const CJXQDFLR_BorderInfoData& lines, const PixelRect& table,
                                 std::span<const PixelRect> boxes) {
  constexpr size_t kSeveral = 3;
  struct Row {
    CJXQDFLR_IntRange rows;
    std::vector<CJXQDFLR_IntRange> columns;
  };
  // Boxes are gathered by their lower edges, since those that stand on one rule end beside each
  // other even when their heights differ.
  std::vector<Row> rows;
  for (const PixelRect& box : boxes) {
    // Boxes that reach out of the table are left out, so they can neither complete a row nor spoil
    // one.
    if (!table.Columns().Contains(box.Columns()) || !table.Rows().Contains(box.Rows())) continue;
    const auto row = std::ranges::find_if(
        rows, [&](const Row& other) { return AreBeside(other.rows.end, box.Rows().end); });
    if (row == rows.end()) {
      rows.push_back({box.Rows(), {box.Columns()}});
    } else {
      row->rows.Union(box.Rows());
      row->columns.push_back(box.Columns());
    }
  }

  const LineRuns& rules = lines.GetLinePixelSet(kRowLines);
  const auto stands_on_short_rule = [&](Row& row) {
    const CJXQDFLR_IntRange inside = table.Rows();
    // A row near the top or bottom of the table would stand on its border, which says nothing
    // about a drawing.
    if (row.rows.begin - inside.begin <= 2 || inside.end - row.rows.end <= 2 || row.columns.size() < kSeveral)
      return false;
    // The exact edge comes first, then one pixel to either side. The first position that has a
    // rule decides, even if it says no.
    for (const int position : {row.rows.end, row.rows.end - 1, row.rows.end + 1}) {
      const auto rule = rules.find(position);
      if (rule == rules.end()) continue;
      const CJXQDFLR_IntRange run = rule->second.At(0);
      // The rule must be one piece and end more than two pixels inside both sides; a rule that
      // reaches a side is a line of the table.
      if (rule->second.Count() != 1 || run.begin - table.x <= 2 || table.Columns().end - run.end <= 2)
        return false;
      // Once the boxes are sorted by where they begin, comparing neighbours is enough to find an
      // overlap.
      std::ranges::sort(row.columns, {}, &CJXQDFLR_IntRange::begin);
      for (size_t i = 0; i < row.columns.size(); ++i) {
        if (!run.Contains(row.columns[i]) || (i > 0 && row.columns[i - 1].Intersects(row.columns[i])))
          return false;
      }
      return true;
    }
    return false;
  };
  return std::ranges::any_of(rows, stands_on_short_rule);
}

// True when one row line and one or two column lines form a corner, a T or a frame open at the
// top. With full_length they must run nearly all along the box; otherwise they must lie inside it
// and be long, but not that long.
bool HasCornerRulePair(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box, bool full_length) {
  constexpr float kFull = 0.95f;
  constexpr PerAxis<float> kLong{0.5f, 0.4f};
  if (lines.region().kind != TableKind::kHalfRuled) return false;

  struct Rule {
    int position;
    CJXQDFLR_IntRange run;  // the longest of the line
    bool is_whole;          // as long as the line was measured
  };
  PerAxis<std::vector<Rule>> rules;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange across = Along(box, Other(axis));
    const int whole = Along(box, axis).Length();
    for (const auto& [position, length] : lines.Lengths(axis)) {
      const bool is_full = IsShareOf(length, kFull, whole);
      const bool is_inner = position > across.begin && position < across.end;
      const bool is_long = IsShareOf(length, kLong[axis], whole) &&
                           static_cast<float>(length) <= kFull * static_cast<float>(whole);
      if (position < across.begin || position > across.end || !(full_length ? is_full : is_inner && is_long))
        continue;
      const auto drawn = lines.GetLinePixelSet(axis).find(position);
      if (drawn == lines.GetLinePixelSet(axis).end()) continue;
      // The measured length may be made up of several pieces, so the longest drawn run has to be
      // long enough by itself.
      const CJXQDFLR_IntRange run = drawn->second.At(drawn->second.ExtremeIntLengthIndex(Extreme::kLargest));
      if (IsShareOf(run.Length(), kLong[axis], whole))
        rules[axis].push_back({position, run, run.Length() >= length});
    }
  }
  std::vector<Rule>& columns = rules[kColumnLines];
  // More lines than this would make a grid, and the corner tests below could not tell which of
  // them belong together.
  if (rules[kRowLines].size() != 1 || columns.empty() || columns.size() > 2) return false;
  const Rule& row = rules[kRowLines].front();
  if (columns.size() == 2) {
    // A frame that is open at the top.
    const Rule &left = columns[0], &right = columns[1];
    // Sides must be at least half as long as the base: a base of 60 pixels needs sides of 30. Both
    // must stand on its ends and start at the same height.
    if (0.5f * static_cast<float>(row.run.Length()) > static_cast<float>(left.run.Length()) ||
        !AreAtOnePlace(left.position, row.run.begin) || !AreAtOnePlace(left.run.end, row.position) ||
        !AreAtOnePlace(right.position, row.run.end) || !AreAtOnePlace(right.run.end, row.position) ||
        !AreAtOnePlace(left.run.begin, right.run.begin) || !AreAtOnePlace(left.run.end, right.run.end)) {
      return false;
    }
  }
  const Rule& column = columns.front();
  const auto lies_on = [](int position, CJXQDFLR_IntRange run) {
    return position >= run.begin && position <= run.end;
  };
  // The lines must really touch. Two rules that would only meet if they were drawn further are no
  // corner.
  if (!lies_on(column.position, row.run) || !lies_on(row.position, column.run)) return false;
  const bool column_meets_end = column.run.end - row.position <= 2 || row.position - column.run.begin <= 2;
  const bool row_meets_end = column.position - row.run.begin <= 2 || row.run.end - column.position <= 2;
  // Both ending at the meeting point make a corner. If only one ends there, the other must be in
  // one piece, which makes a T. Lines that cross and go on both ways are refused.
  return (column_meets_end && row_meets_end) || (row.is_whole && column_meets_end) ||
         (column.is_whole && row_meets_end);
}

}  // namespace layout
