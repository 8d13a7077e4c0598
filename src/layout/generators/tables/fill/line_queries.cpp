/*
 * Answers questions about the lines of a table: which of them run along a span or box, whether a
 * box is divided, and where rules are drawn or broken. Two views are used. The Collect functions
 * start from the separators and keep those that recorded or joined runs carry along the span,
 * while other queries look at the drawn runs themselves, so a box can be undivided in the first
 * view and still contain ink. Positions come back in ascending order with the edges included,
 * which is why an undivided box has two lines each way. The lines themselves are not changed here.
 */
#include "layout/generators/tables/fill/line_queries.h"

#include "layout/basics/range_algebra.h"
#include "layout/elements/layers/pixel_grid.h"
#include "layout/elements/scans/bitmap_lines.h"

namespace layout {
namespace {

// A line may stop this much short of both ends of a span, and still run along it.
CJXQDFLR_IntRange LeastSpan(Axis axis, CJXQDFLR_IntRange span) {
  constexpr float kShare = 0.05f;
  constexpr PerAxis<int> kMost{4, 2};
  // At least one pixel of slack, and a small cap so that long spans do not forgive real gaps. A
  // span from 10 to 50 gives 2, so the line has to cover 12 to 48.
  const int slack = std::clamp(static_cast<int>(kShare * static_cast<float>(span.Length())), 1, kMost[axis]);
  const CJXQDFLR_IntRange least{span.begin + slack, span.end - slack};
  if (least.IsValid()) return least;
  // A span too short for the slack shrinks to its middle: from 10 to 11 it becomes 10 to 10.
  const int middle = (span.begin + span.end) / 2;
  return {middle, middle};
}

// Null when there is no line at the position. The pointer leads into the map and is good only as
// long as the entry is.
const CJXQDFLR_IntRangeSet* FindRuns(const LineRuns& runs, int position) {
  const auto line = runs.find(position);
  return line == runs.end() ? nullptr : &line->second;
}

// Recorded runs must cover the whole span. Only drawn ones may stop a little short, as their ends
// depend on the picture.
bool RunsAlong(const CJXQDFLR_BorderInfoData& lines, Axis axis, int position, CJXQDFLR_IntRange span) {
  if (lines.RecordedRuns(axis, position).ContainsRange(span)) return true;
  const CJXQDFLR_IntRangeSet& runs = lines.JoinedRuns(axis, position);
  return runs.ContainsRange(span) || runs.ContainsRange(LeastSpan(axis, span));
}

// Visits the runs of lines strictly between the two positions and stops at the first that is
// accepted. A visitor that returns false throughout sees them all.
template <class Visit>
bool AnyLineInside(const LineRuns& runs, CJXQDFLR_IntRange between, Visit visit) {
  for (auto line = runs.upper_bound(between.begin); line != runs.end() && line->first < between.end; ++line) {
    for (const CJXQDFLR_IntRange& run : line->second) {
      if (visit(run)) return true;
    }
  }
  return false;
}

// Only those within a stretch across them.
std::vector<int> CollectRulingsBetween(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                       CJXQDFLR_IntRange span, int first, int last) {
  const std::vector<int>& all = lines.Separators(axis);
  // An empty span would be covered by nearly anything, and without separators there is no front or
  // back to compare with.
  if (!span.HasLength() || all.empty()) return {};
  std::vector<int> found;
  for (auto line = std::ranges::lower_bound(all, first); line != all.end() && *line <= last; ++line) {
    const int position = *line;
    // The outermost separators are the borders of the table and count even where nothing is drawn.
    // Those between must run along the span.
    if (position == all.front() || position == all.back() || RunsAlong(lines, axis, position, span))
      found.push_back(position);
  }
  // Callers compare the number of lines with two or three, so a position listed twice would look
  // like a division.
  found.erase(std::ranges::unique(found).begin(), found.end());
  return found;
}

}  // namespace

std::vector<int> CollectRulingPositionsInSpan(const CJXQDFLR_BorderInfoData& lines, Axis axis,
                                              CJXQDFLR_IntRange span) {
  return CollectRulingsBetween(lines, axis, span, std::numeric_limits<int>::min(),
                               std::numeric_limits<int>::max());
}

// Both edges of the box belong to the range, so they are found along with whatever divides it.
std::vector<int> CollectLinesInRect(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box) {
  const CJXQDFLR_IntRange across = Along(box, Other(axis));
  return CollectRulingsBetween(lines, axis, Along(box, axis), across.begin, across.end);
}

// Adds to the row lines the edges that line cuts leave, so that text taken out of the columns gets
// its own row. Only the first entry of the cuts is looked at, and only if it contains the span.
std::vector<int> CollectSpanRulings(const CJXQDFLR_BorderInfoData& lines, Axis axis, CJXQDFLR_IntRange span) {
  std::vector<int> found = CollectRulingPositionsInSpan(lines, axis, span);
  const SpanTable<std::vector<LineCut>>& cuts = lines.share.line_cuts;
  if (axis != kRowLines || cuts.empty() || !cuts.begin()->first.Contains(span)) return found;
  const auto add = [&](int edge, CJXQDFLR_IntRange band) {
    // A line already within the band, give or take a pixel, does the work of the new edge.
    const bool is_known = std::ranges::any_of(found, [&](int line) {
      return IsLineInside(band, line - 1) || IsLineInside(band, line) || IsLineInside(band, line + 1);
    });
    // Inserting at the upper bound keeps the positions sorted for the callers that pair
    // neighbours.
    if (!is_known) found.insert(std::ranges::upper_bound(found, edge), edge);
  };
  for (const LineCut& cut : cuts.begin()->second) {
    // Two ranges leave one gap between them. From 0 to 40 and 55 to 100, the edges are 40 and 55.
    if (cut.rows.Count() != 2) continue;
    add(cut.rows.At(0).end, cut.rows.At(0));
    add(cut.rows.At(1).begin, cut.rows.At(1));
  }
  return found;
}

bool AreLinesDrawn(const CJXQDFLR_BorderInfoData& lines, Axis axis, float least_length) {
  const RunMap& lengths = lines.Lengths(axis);
  const int last = lines.LineCount(axis) - 1;
  // Separators at the very edge may lack a measured line, since a table can be open there. The
  // length is asked of all measured lines, those at the edge included.
  return std::ranges::all_of(lines.Separators(axis),
                             [&](int line) { return line <= 1 || line >= last || lengths.contains(line); }) &&
         std::ranges::all_of(
             lengths, [&](const auto& line) { return static_cast<float>(line.second) >= least_length; });
}

// Takes the positions by value because it sorts them. There is no answer when a line goes through
// the box or when one side has none.
std::optional<CJXQDFLR_IntRange> FindEnclosingPositions(std::vector<int> positions, Axis axis,
                                                        const PixelRect& box) {
  const CJXQDFLR_IntRange across = Along(box, Other(axis));
  std::ranges::sort(positions);
  for (size_t i = 1; i < positions.size(); ++i) {
    // The end of a box is one past its last pixel, so a box from 12 to 30 is still enclosed by
    // lines at 12 and 29.
    if (positions[i - 1] <= across.begin && positions[i] >= across.end - 1)
      return CJXQDFLR_IntRange{positions[i - 1], positions[i]};
  }
  return std::nullopt;
}

// Looks one pixel to either side, because a rule may be thicker than a line or lie slightly off.
// One of these lines must cover the span alone; pieces of several are not put together.
bool LineCoversSpan(const LineRuns& runs, int position, CJXQDFLR_IntRange span) {
  for (auto line = runs.lower_bound(position - 1); line != runs.end() && line->first <= position + 1;
       ++line) {
    if (line->second.ContainsRange(span)) return true;
  }
  return false;
}

// The two lines each way are the box's own edges, so a third would divide it.
bool IsSingleBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box) {
  return CollectLinesInRect(lines, kRowLines, box).size() == 2 &&
         CollectLinesInRect(lines, kColumnLines, box).size() == 2;
}

bool IsFullGrid(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box) {
  const std::vector<int> columns = CollectLinesInRect(lines, kColumnLines, box);
  const std::vector<int> rows = CollectLinesInRect(lines, kRowLines, box);
  if (columns.size() < 3 || rows.size() < 3) return false;
  for (size_t i = 1; i < rows.size(); ++i) {
    const PixelRect row{box.x, rows[i - 1], box.width, rows[i] - rows[i - 1]};
    // Comparing counts is enough: a column line that exists in some rows only makes their count
    // larger than that of the whole box.
    if (CollectLinesInRect(lines, kRowLines, row).size() != 2 ||
        CollectLinesInRect(lines, kColumnLines, row).size() != columns.size()) {
      return false;
    }
  }
  return true;
}

bool HasLongVerticalRunInBox(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box) {
  constexpr int kLong = 4;  // pixels
  return IsSingleBox(lines, box) &&
         AnyLineInside(lines.GetLinePixelSet(kColumnLines), {box.x - 1, box.Columns().end},
                       [](CJXQDFLR_IntRange run) { return run.Length() > kLong; });
}

bool HasRuleInsideRect(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box, bool only_long) {
  constexpr float kLong = 0.9f;
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange along = Along(box, axis), across = Along(box, Other(axis));
    for (const RulingRecord& record : lines.Records(axis)) {
      if (record.position <= across.begin || record.position >= across.end) continue;
      // A recorded column line must run through the full height, whereas for a row line any shared
      // stretch will do. Records are tested before drawn runs, and only_long does not apply to
      // them.
      if (axis == kColumnLines && !record.segments.ContainsRange(along)) continue;
      for (const CJXQDFLR_IntRange& run : record.segments) {
        if (run.Intersects(along)) return true;
      }
    }
  }
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange along = Along(box, axis), across = Along(box, Other(axis));
    const auto counts = [&](CJXQDFLR_IntRange run) {
      // Where a rule crosses the edge of a column, it shows in the column as a single pixel.
      const int shared = run.Intersection(along).Length();
      if (shared <= 0 || (axis == kColumnLines && shared == 1)) return false;
      // A run that leaves the box counts as long whatever its share. With columns from 100 to 200,
      // a run from 150 to 210 counts and one from 120 to 180 does not.
      return !only_long || run.begin < along.begin || run.end > along.end ||
             static_cast<float>(run.Length()) >= kLong * static_cast<float>(along.Length());
    };
    if (AnyLineInside(lines.GetLinePixelSet(axis), {across.begin, across.end - 1}, counts)) return true;
  }
  return false;
}

bool InnerRulesCoverWidth(const CJXQDFLR_BorderInfoData& lines, const PixelRect& box) {
  constexpr float kNearlyAll = 0.95f;
  // Two lines are only the sides; at least one more must divide the box into columns.
  if (CollectLinesInRect(lines, kColumnLines, box).size() < 3) return false;
  CJXQDFLR_IntRangeSet covered;
  AnyLineInside(lines.GetLinePixelSet(kRowLines), {box.y + 1, box.Rows().end - 1},
                [&](CJXQDFLR_IntRange run) {
                  // Runs of different rows add up, and where they overlap they count once. In a
                  // box 200 wide, pieces from 0 to 100 and 100 to 196 in two rows are enough.
                  covered.Insert(run);
                  return false;
                });
  return static_cast<float>(covered.TotalLength()) > kNearlyAll * static_cast<float>(box.width);
}

void RemoveEdgeLinesSpanningRect(const CJXQDFLR_BorderInfoData& lines, Axis axis, const PixelRect& box,
                                 std::vector<int>& positions) {
  const CJXQDFLR_IntRange along = Along(box, axis), across = Along(box, Other(axis));
  std::erase_if(positions, [&](int position) {
    if (!AreBeside(position, across.begin) && !AreBeside(position, across.end)) return false;
    const CJXQDFLR_IntRangeSet* const runs = FindRuns(lines.GetLinePixelSet(axis), position);
    // The run must begin and end with the box. A longer rule that merely passes along the edge
    // leaves the position in the list.
    return runs && std::ranges::any_of(runs->Stored(), [&](CJXQDFLR_IntRange run) {
             return AreBeside(run.begin, along.begin) && AreBeside(run.end, along.end);
           });
  });
}

// Finds the columns at which the row rules of a cell stop to leave room for its content. Only
// sides that a rule shows are returned, so there may be one, two or none.
std::vector<int> FindRuleBreakAroundRect(const CJXQDFLR_BorderInfoData& lines, const PixelRect& cell,
                                         const CJXQDFLR_Rect& content) {
  constexpr int kWellInside = 10;  // pixels
  const std::optional<PixelRect> pixels = lines.region().PixelBox(content);
  if (!pixels) return {};
  const CJXQDFLR_IntRange inner = pixels->Columns(), outer{inner.begin - 1, inner.end + 1};
  // Content near a side of the cell leaves no room for a rule there, so a break would prove
  // nothing.
  if (outer.begin - cell.x < kWellInside || cell.Columns().end - outer.end < kWellInside) return {};

  // The break, as far as all rules agree on it.
  CJXQDFLR_IntRange gap;
  bool begins = false, ends = false;
  const auto narrow = [&](CJXQDFLR_IntRange range) { gap = gap.IsValid() ? gap.Intersection(range) : range; };
  for (const auto& [row, runs] : lines.GetLinePixelSet(kRowLines)) {
    if (!IsLineInside(cell.Rows(), row)) continue;
    for (const CJXQDFLR_IntRange& run : runs) {
      // A piece wholly beneath the content, such as an underline, is not a part of the broken
      // rule.
      if (outer.Contains(run)) continue;
      if (outer.ContainsValue(run.begin)) {
        // For content from 40 to 80, a rule that begins at 77 leaves 40 to 77 free, and one that
        // ends at 42 leaves 42 to 80. Together they give 42 to 77, and so columns at 42 and 77.
        narrow({inner.begin, run.begin});
        begins = true;
      } else if (outer.ContainsValue(run.end)) {
        narrow({run.end, inner.end});
        ends = true;
      }
    }
  }
  std::vector<int> columns;
  if (!gap.HasLength()) return columns;
  if (ends) columns.push_back(gap.begin);
  if (begins) columns.push_back(gap.end);
  return columns;
}

}  // namespace layout
