#include "layout/elements/scans/bitmap_runs.h"

namespace layout {
namespace {

bool IsDottedRuling(const CJXQDFLR_IntRangeSet& ink, int span_length) {
  constexpr float kLeastInk = 0.45f, kLeastDotsPerPixel = 0.2f, kMostOfSpan = 0.8f;
  constexpr int kTooFewDots = 6;
  if (ink.Count() <= kTooFewDots) return false;
  const float extent = static_cast<float>(ink.Extent().Length());
  return ink.CoverageRatio() > kLeastInk && ink.Count() > kLeastDotsPerPixel * extent &&
         ink.ExtremeGap(Extreme::kLargest) == 1 && extent > kMostOfSpan * span_length;
}

}  // namespace

BitmapRun FindBitmapRunsInRange(const KeyBitmap& bitmap, Axis axis, int line, CJXQDFLR_IntRange span) {
  BitmapRun run{
      .line = line,
      .ink = bitmap.Project<IsRulePixel>(PixelRect::FromRanges(axis, span, {line, line + 1}), axis)};
  run.dotted = IsDottedRuling(run.ink, span.Length());
  run.length = run.dotted ? run.ink.Extent().Length() : run.ink.ExtremeLength(Extreme::kLargest);
  return run;
}

std::vector<BitmapRun> FindBitmapRuns(const KeyBitmap& bitmap, Axis axis, int least_length) {
  std::vector<BitmapRun> runs;
  for (int line = 0; line < Across(bitmap.Bounds(), axis).end; ++line) {
    BitmapRun run = FindBitmapRunsInRange(bitmap, axis, line, Along(bitmap.Bounds(), axis));
    if (run.length >= least_length) runs.push_back(std::move(run));
  }
  return runs;
}

BitmapLineSet FindBitmapLines(const KeyBitmap& bitmap, int least_length) {
  BitmapLineSet lines;
  for (const Axis axis : base::kAxes) {
    for (const BitmapRun& run : FindBitmapRuns(bitmap, axis, least_length)) lines[axis].push_back(run.line);
  }
  return lines;
}

std::optional<PerAxis<float>> AdjacentIndexRatios(const BitmapLineSet& lines) {
  PerAxis<float> ratios;
  for (const Axis axis : base::kAxes) {
    int adjacent = 0;
    for (size_t i = 1; i < lines[axis].size(); ++i) adjacent += lines[axis][i] == lines[axis][i - 1] + 1;
    if (adjacent > 0)
      ratios[axis] = static_cast<float>(adjacent) / static_cast<float>(lines[axis].size() - 1);
  }
  return ratios == PerAxis<float>{} ? std::nullopt : std::optional(ratios);
}

}  // namespace layout
