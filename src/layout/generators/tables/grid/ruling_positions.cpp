/*
 * Scans a picture for long runs of rule pixels along each axis and stores them as the region's
 * rulings. ExtractRulingLines scans the rows first, then the columns if they can still matter, and
 * decides whether the lines are enough for a table. The flag `rulings_extracted` ties the calls
 * together: while it is set, later calls judge the stored lines without scanning.
 */
#include "layout/generators/tables/grid/ruling_positions.h"

#include "layout/elements/scans/ruling_patterns.h"

namespace layout {
namespace {

void ScanRulings(const KeyBitmap& bitmap, Axis axis, int least_run, RulingGrid& rulings) {
  constexpr float kMostDotted = 0.5f;
  const std::vector<BitmapRun> runs = FindBitmapRuns(bitmap, axis, least_run);
  // A screen of dots looks dotted on every line.
  const bool is_screen = static_cast<float>(std::ranges::count_if(runs, &BitmapRun::dotted)) >
                         kMostDotted * static_cast<float>(LineCount(bitmap, axis));
  for (const BitmapRun& run : runs) {
    if (run.dotted && is_screen) continue;
    rulings.positions[axis].push_back(run.line);
    rulings.lengths[axis].emplace_hint(rulings.lengths[axis].end(), run.line, run.length);
    if (run.dotted) rulings.dotted[axis].push_back(run.line);
  }
}

// One line each way, both from edge to edge, through the middle third.
bool IsCentredCross(const KeyBitmap& bitmap, const RulingGrid& rulings) {
  // Needs a line along both axes, which the caller ensures. Of 6 lines, only numbers 2 and 3 lie
  // in the middle third, and a run across 8 pixels must cover at least 7.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const int line = rulings.positions[axis].front(), lines = LineCount(bitmap, axis);
    return line >= lines / 3 && line < 2 * lines / 3 &&
           RunOf(rulings.lengths[axis], line) > LineLength(bitmap, axis) - 2;
  });
}

bool PassesWithSingleLines(TableRegion& region, const KeyBitmap& bitmap) {
  const size_t rows = region.rulings.rows().size(), columns = region.rulings.columns().size();
  if (rows >= 2 || columns >= 2) return true;
  if (rows == 0) return false;
  // One row and one column can only pass as a cross, one row alone only as a rule below a head.
  // The flag keeps a success from an earlier call.
  bool& flag = columns == 1 ? region.single_cross : region.single_bottom_rule;
  const bool passes = columns == 1
                          ? IsCentredCross(bitmap, region.rulings)
                          : LayerHasTopBandAndBottomRule(bitmap, region.rulings.lengths.x, region.edition());
  flag |= passes;
  return passes;
}

}  // namespace

bool ExtractRulingLines(TableRegion& region, const RulingRequest& request) {
  RulingGrid& rulings = region.rulings;
  const bool scan = !region.rulings_extracted;
  if (scan) {
    rulings = {};
    region.frame_insets = {};
  }
  const KeyBitmap bitmap = request.bitmap.IsEmpty() ? region.picture() : request.bitmap;
  // Leaves before the flag is set, so the next call scans again.
  if (bitmap.IsEmpty()) return false;

  if (scan) ScanRulings(bitmap, Axis::X, request.least_run.x, rulings);
  // With fewer than two rows, a strict request fails anyway and skips the columns. The flag is set
  // all the same, so a later lenient call finds no columns unless it is cleared first.
  const bool try_columns = request.accept_single_lines || rulings.rows().size() >= 2;
  if (scan && try_columns) ScanRulings(bitmap, Axis::Y, request.least_run.y, rulings);

  const bool enough = request.accept_single_lines ? PassesWithSingleLines(region, bitmap)
                                                  : try_columns && rulings.columns().size() >= 2;
  // Taken on every call, so after a call without a scan it holds the positions as they stand by
  // then, with any changes made since the scan.
  rulings.extracted_positions = rulings.positions;
  region.rulings_extracted = true;
  return enough;
}

}  // namespace layout
