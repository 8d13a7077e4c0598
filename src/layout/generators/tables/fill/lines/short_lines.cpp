// Lines that stop short of the next one: a pass of line_passes.h.

#include "layout/generators/tables/fill/add_separator.h"
#include "layout/generators/tables/fill/line_passes.h"

namespace layout {
namespace {

// Added lines inside the table must run through it.
bool AreAddedLinesWhole(const Fill& fill, const PixelRect& cell) {
  // A record may miss up to a twentieth of the cell: at 200 pixels, 190 are enough.
  constexpr double kNearlyAll = 0.95f;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const std::vector<int>& lines = fill.lines.Separators(axis);
    return std::ranges::all_of(fill.lines.Records(axis), [&](const RulingRecord& record) {
      // The first and last separators are exempt, however short their records are. An empty list
      // has to be ruled out before front() and back() are read.
      return (!lines.empty() && (record.position == lines.front() || record.position == lines.back())) ||
             record.segments.TotalLength() >= kNearlyAll * Along(cell, axis).Length();
    });
  });
}

// Lines that reach from side to side, without those that are known to be drawn shorter.
std::vector<int> WithoutShortLines(const Fill& fill, Axis axis, std::vector<int> positions,
                                   const PixelRect& cell) {
  const std::vector<int>& lines = fill.lines.Separators(axis);
  const RunMap& lengths = fill.lines.Lengths(axis);
  // A position is dropped when all of this holds: it lies in the cell, more than a pixel from the
  // outermost separators, its drawn length is known and less than the cell's, and no added line
  // has a record there. A position without a known length stays.
  std::erase_if(positions, [&](int position) {
    const auto length = lengths.find(position);
    return IsLineInside({Across(cell, axis).begin, Across(cell, axis).end + 1}, position) &&
           position - lines.front() > 1 && lines.back() - position > 1 && length != lengths.end() &&
           length->second < Along(cell, axis).Length() &&
           std::ranges::find(fill.lines.Records(axis), position, &RulingRecord::position) ==
               fill.lines.Records(axis).end();
  });
  return positions;
}

// An end may lie a pixel beside the line it meets: for an end at 40, crossing lines at 39, 40 and
// 41 are tried. One counts if its own pixels cover the position.
bool EndsAtLine(const Fill& fill, Axis axis, int position, int end) {
  return std::ranges::any_of(std::array{end - 1, end, end + 1}, [&](int crossing) {
    const LineRuns& lines = fill.lines.GetLinePixelSet(Other(axis));
    const auto line = lines.find(crossing);
    return line != lines.end() && line->second.ContainsRange(CJXQDFLR_IntRange::At(position));
  });
}

//  +----------+      A rule that is half as long as the table goes on to the next line, if nothing stands
//  |  -----   |      beside it.
//  +----------+
bool BridgeDanglingRulings(Fill& fill, const Area& cell, Axis axis) {
  if (!AreAddedLinesWhole(fill, cell.box())) return false;
  const CJXQDFLR_IntRange along = cell.Span(axis), across = cell.Span(Other(axis));
  const std::vector<int> positions = CollectSpanRulings(fill.lines, axis, along);
  const auto is_inside = [&](int position) { return position >= across.begin && position <= across.end; };
  std::vector<int> inside;
  std::ranges::copy_if(positions, std::back_inserter(inside), is_inside);
  if (inside.size() < 2) return false;
  const std::vector<int> kept = WithoutShortLines(fill, axis, positions, cell.box());
  if (kept.size() < 2) return false;

  bool has_added = false;
  const auto bridge = [&](int position, CJXQDFLR_IntRange gap) {
    if (gap.begin < along.begin || gap.end > along.end || !gap.HasLength()) return;
    // The gap has to be blank all the way between the first and last inside line, not just next to
    // the rule.
    if (!cell.At(PixelRect::FromRanges(axis, gap, {inside.front(), inside.back()})).IsEmpty()) return;
    AddLine(fill, axis, position, std::nullopt, gap, "a line that stops short");
    has_added = true;
  };
  for (const auto& [position, runs] : fill.lines.GetLinePixelSet(axis)) {
    // The searches in kept need ascending order, which erase_if leaves as it was. A line broken
    // into several runs is left alone.
    if (!is_inside(position) || std::ranges::binary_search(kept, position) || runs.Count() != 1) continue;
    const CJXQDFLR_IntRange run = runs.At(0);
    // In a cell 300 long, a run of 150 passes and one of 149 doesn't.
    if (2 * int64_t{run.Length()} < along.Length()) continue;
    const bool is_begun = EndsAtLine(fill, axis, position, run.begin),
               is_ended = EndsAtLine(fill, axis, position, run.end);
    // There must be a kept line on either side, as crossing lines are sought in the strip between
    // the two.
    const auto next = std::ranges::upper_bound(kept, position);
    if ((is_begun && is_ended) || next == kept.begin() || next == kept.end()) continue;
    const std::vector<int> crossing = CollectSpanRulings(fill.lines, Other(axis), {*std::prev(next), *next});
    // For a run from 110 to 290 and crossing lines at 0, 100, 200 and 300, the gaps are 100 to 110
    // and 290 to 300.
    const auto before = std::ranges::lower_bound(crossing, run.begin),
               after = std::ranges::upper_bound(crossing, run.end);
    if (!is_begun && before != crossing.begin()) bridge(position, {*std::prev(before), run.begin});
    if (!is_ended && after != crossing.end()) bridge(position, {run.end, *after});
  }
  return has_added;
}

}  // namespace

// Row lines go first, so the column lines are sought in what that pass has left in fill.
bool BridgeDanglingRulingsBothWays(Fill& fill, const Area& cell) {
  BridgeDanglingRulings(fill, cell, kRowLines);
  return BridgeDanglingRulings(fill, cell, kColumnLines);
}

}  // namespace layout
