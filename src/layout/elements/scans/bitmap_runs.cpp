/*
 * Finds rows and columns with long enough runs of rule pixels, and tells thick rulings from thin
 * ones. Pixel runs are gathered into one LineInk per line, which is reduced to a single length,
 * solid or dotted; lines that reach the least length go into ordered maps or lists. The tests for
 * thickness rely on that ascending order, since they compare only entries that follow each other.
 */
#include "layout/elements/scans/bitmap_runs.h"

namespace layout {
namespace {

constexpr auto kIsInk = [](Argb pixel) { return IsRulePixel(pixel); };

// The dots of a dotted ruling are too short to count by themselves. With one-pixel dots at 1, 3, 5
// and so on to 99 in a line of 100, the longest run is 1, but the length returned is 99.
BitmapRun RunOfLine(int line, const LineInk& ink, int length) {
  constexpr int kTooFewDots = 6;
  constexpr float kTooFewDotsPerPixel = 0.2f;
  const bool dotted = ink.IsDotted(length, kTooFewDots, kTooFewDotsPerPixel);
  return {line, dotted ? ink.extent.Length() : ink.longest_run, dotted};
}

std::vector<BitmapRun> RunsAmong(std::span<const LineInk> lines, int line_length, int least_length) {
  std::vector<BitmapRun> runs;
  for (int line = 0; line < std::ssize(lines); ++line) {
    const BitmapRun run = RunOfLine(line, lines[line], line_length);
    if (run.length >= least_length) runs.push_back(run);
  }
  return runs;
}

// `joined` is asked about the first of two lines that lie side by side.
template <class Test>
std::optional<PerAxis<float>> SharesOfJoinedLines(const BitmapLineSet& lines, Test joined) {
  PerAxis<float> shares;
  for (const Axis axis : base::kAxes) {
    const std::vector<int>& list = lines[axis];
    int count = 0;
    // Rows 4, 5, 6 and 20 make three pairs, two of them side by side, so the share is 2/3. A count
    // above 0 also means at least two lines, so the divisor below is not 0.
    for (size_t i = 1; i < list.size(); ++i) count += list[i] - 1 == list[i - 1] && joined(axis, list[i - 1]);
    if (count > 0) shares[axis] = static_cast<float>(count) / static_cast<float>(list.size() - 1);
  }
  return shares == PerAxis<float>{} ? std::nullopt : std::optional(shares);
}

constexpr int kInkOverlap = 2, kInnerOverlap = 3;  // positions

bool ShareAtLeast(int positions, const CJXQDFLR_IntRangeSet& first, const CJXQDFLR_IntRangeSet& second) {
  // Both lists ascend, so the range that ends first cannot meet anything later in the other list
  // and is dropped. Each step drops one range, which keeps the walk linear.
  for (auto a = first.Stored(), b = second.Stored(); !a.empty() && !b.empty();) {
    if (a.front().Intersection(b.front()).Length() >= positions) return true;
    auto& behind = a.front().end < b.front().end ? a : b;
    behind = behind.subspan(1);
  }
  return false;
}

// The same for the ink of a line and of the next one.
bool ShareAtLeast(int positions, const KeyBitmap& bitmap, Axis axis, int line) {
  const auto has_ink = [&](int across, int along) {
    return IsRulePixel(axis == Axis::X ? bitmap.At(along, across) : bitmap.At(across, along));
  };
  for (int along = 0, shared = 0, end = LineLength(bitmap, axis); along < end; ++along) {
    // The shared positions must be consecutive; a single miss starts the count again.
    shared = has_ink(line, along) && has_ink(line + 1, along) ? shared + 1 : 0;
    if (shared == positions) return true;
  }
  return false;
}

}  // namespace

void LineInk::Add(CJXQDFLR_IntRange run) {
  if (run.begin != extent.end) {
    if (runs++ == 0) {
      extent.begin = run.begin;
    } else {
      widest_gap = std::max(widest_gap, run.begin - extent.end);
    }
    last_run = 0;
  }
  extent.end = run.end;
  pixels += run.Length();
  // Touching runs add up: 3 to 6 and then 6 to 10 give a run of 7.
  last_run += run.Length();
  longest_run = std::max(longest_run, last_run);
}

bool LineInk::IsDotted(int length, int too_few_dots, float too_few_per_pixel) const {
  constexpr float kTooLittleInk = 0.45f, kMostOfLine = 0.8f;
  const auto reach = static_cast<float>(extent.Length());
  // The number of runs is tested first, which keeps a line without ink from dividing by 0. The
  // share of runs to reach sorts out solid lines with a few breaks: nine runs over 100 pixels are
  // more than six, but not more than 20.
  return runs > too_few_dots && widest_gap <= 1 && pixels / reach > kTooLittleInk &&
         runs > too_few_per_pixel * reach && reach > kMostOfLine * length;
}

LineInk MeasureInk(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange span) {
  const PixelRect box = PixelRect::FromRanges(axis, span.Intersection(Along(bitmap.Bounds(), axis)),
                                              CJXQDFLR_IntRange::At(line));
  LineInk ink;
  bitmap.ForEachRun(box, kIsInk, [&](const PixelRect& run) { ink.Add(Along(run, axis)); });
  return ink;
}

// Columns too are measured row by row.
PerAxis<std::vector<LineInk>> MeasureAllLines(const KeyBitmap& bitmap) {
  PerAxis<std::vector<LineInk>> ink;
  for (const Axis axis : base::kAxes) ink[axis].resize(LineCount(bitmap, axis));
  bitmap.ForEachRun(bitmap.Bounds(), kIsInk, [&](const PixelRect& run) {
    ink.x[run.y].Add(run.Columns());
    // Each run gives its columns one row apiece, and Add joins the rows that touch. This needs the
    // runs from top to bottom.
    for (LineInk& column : std::span(ink.y).subspan(run.x, run.width)) column.Add(run.Rows());
  });
  return ink;
}

BitmapRun FindBitmapRunsInRange(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange span) {
  // The span counts at its full length even where it leaves the picture, so dots must cover more
  // than four fifths of all that was asked for.
  return RunOfLine(line, MeasureInk(bitmap, axis, line, span), span.Length());
}

std::vector<BitmapRun> FindBitmapRuns(const KeyBitmap& bitmap, Axis axis, int least_length) {
  return RunsAmong(MeasureAllLines(bitmap)[axis], LineLength(bitmap, axis), least_length);
}

RunMaps FindRunMaps(const KeyBitmap& bitmap, PerAxis<int> least_length) {
  const PerAxis<std::vector<LineInk>> ink = MeasureAllLines(bitmap);
  RunMaps maps;
  for (const Axis axis : base::kAxes) {
    for (const BitmapRun& run : RunsAmong(ink[axis], LineLength(bitmap, axis), least_length[axis])) {
      // The lines come in ascending order, so each belongs at the end of the map.
      maps[axis].emplace_hint(maps[axis].end(), run.line, run.length);
    }
  }
  return maps;
}

BitmapLineSet FindBitmapLines(const KeyBitmap& bitmap, int least_length) {
  return LinesOf(FindRunMaps(bitmap, {least_length, least_length}));
}

BitmapLineSet LinesOf(const RunMaps& runs) {
  const auto any = [](int) { return true; };
  return {LinesWhere(RowLines(runs), any), LinesWhere(ColumnLines(runs), any)};
}

int RunOf(const RunMap& runs, int line) {
  const auto found = runs.find(line);
  return found == runs.end() ? 0 : found->second;
}

std::optional<PerAxis<float>> AdjacentIndexRatios(const BitmapLineSet& lines) {
  return SharesOfJoinedLines(lines, [](Axis, int) { return true; });
}

std::optional<PerAxis<float>> AdjacentLineOverlapRatios(const KeyBitmap& bitmap, const BitmapLineSet& lines) {
  return SharesOfJoinedLines(
      lines, [&](Axis axis, int line) { return ShareAtLeast(kInkOverlap, bitmap, axis, line); });
}

bool AreRulingsThin(const KeyBitmap& bitmap, const RunMaps& runs) {
  // There are no shares only if no pair was joined either way, so one ruling two pixels thick over
  // three positions is enough to return false.
  return !SharesOfJoinedLines(
      LinesOf(runs), [&](Axis axis, int line) { return ShareAtLeast(kInnerOverlap, bitmap, axis, line); });
}

bool InkRangesOverlap(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  return ShareAtLeast(kInkOverlap, a, b);
}

bool InnerRangesOverlap(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  return ShareAtLeast(kInnerOverlap, a, b);
}

void RemoveLinesMatchingCrossPattern(const KeyBitmap& bitmap, BitmapLineSet& lines, RunMaps& runs,
                                     Axis axis) {
  CJXQDFLR_IntRangeSet thick;
  for (const int line : lines[Other(axis)]) thick.Insert(CJXQDFLR_IntRange::At(line));
  thick.RemoveShorterThan(kShortestRuling);
  // Dotted rulings have no run as long as kShortestRuling, so their ink would equal an empty
  // pattern and they would be removed.
  if (thick.IsEmpty()) return;

  std::erase_if(lines[axis], [&](int line) {
    CJXQDFLR_IntRangeSet ink = bitmap.Runs<IsRulePixel>(axis, line);
    ink.RemoveShorterThan(kShortestRuling);
    // If columns 10, 11, 12 and 40 are rulings, only 10 to 12 are thick. A row with ink just at
    // these four columns is removed, as the lone pixel is dropped; one with ink from 10 to 30
    // stays. The line must leave both the list and the map, to keep them in step.
    if (!ink.Equals(thick)) return false;
    runs[axis].erase(line);
    return true;
  });
}

}  // namespace layout
