/*
 * Keeps a working copy of a table's rulings that can be extended, cut and pruned. Answers about a
 * line draw on its record, on the strokes seen in the region's picture and on exact page
 * coordinates set from outside. Edits raise a counter, by which kept runs are found to be out of
 * date. Nothing here changes the region's own rulings before WriteBack, which leaves the exact
 * coordinates behind.
 */
#include "layout/generators/tables/fill/border_info.h"

#include "layout/basics/range_algebra.h"
#include "layout/elements/scans/bitmap_lines.h"

namespace layout {

CJXQDFLR_BorderInfoData::CJXQDFLR_BorderInfoData(TableRegion& region)
    : region_(region), probe_(region.section_pixel_size()), rulings_(region.rulings) {
  // The region marks lines whose place is not known.
  constexpr float kNoPlace = -1;
  for (const Axis axis : base::kAxes) {
    rulings_.SortAxisSeparators(axis);  // and every new line is sorted in
    // PagePosition skips NaN and goes on to the next record or to nothing; left as it is, -1 would
    // pass for a real coordinate.
    for (RulingRecord& record : rulings_.records[axis]) {
      if (record.page_position == kNoPlace) record.page_position = kNaN;
    }
  }
}

// Relies on sorted positions, since it takes the last one as the furthest. An axis without
// separators counts as 0, so the box has no extent that way.
PixelRect CJXQDFLR_BorderInfoData::TableBox() const {
  const auto last = [](const std::vector<int>& positions) {
    return positions.empty() ? 0 : positions.back();
  };
  return {0, 0, last(Separators(kColumnLines)), last(Separators(kRowLines))};
}

bool CJXQDFLR_BorderInfoData::HasLineNear(Axis axis, int position) const {
  return std::ranges::any_of(Separators(axis),
                             [position](int line) { return std::abs(line - position) <= 1; });
}

const LineRuns& CJXQDFLR_BorderInfoData::GetLinePixelSet(Axis axis) const {
  // The picture is scanned on the first call and the result outlives later edits. An empty result
  // looks like one never asked for, so the scan is then repeated.
  LineRuns& lines = line_runs_[axis];
  if (!lines.empty()) return lines;
  const KeyBitmap picture = region_.picture();
  for (const int position : Separators(axis)) {
    if (!Lengths(axis).contains(position)) continue;
    CJXQDFLR_IntRangeSet runs = picture.Runs<IsRulePixel>(axis, position);
    for (int i = runs.Count() - 1; i >= 0; --i) {
      const CJXQDFLR_IntRange run = runs.At(i);
      if (run.Length() == 1 && IsSeparator(Other(axis), run.begin)) runs.RemoveAt(i);
    }
    if (!runs.IsEmpty()) lines.emplace(position, std::move(runs));
  }
  return lines;
}

CJXQDFLR_BorderInfoData::KeptRuns& CJXQDFLR_BorderInfoData::KeepRuns(Axis axis, int position) const {
  if (kept_runs_edits_ != edits_) {
    for (const Axis each : base::kAxes) kept_runs_[each].clear();
    kept_runs_edits_ = edits_;
  }
  // A line without a record gets an empty entry, so the search runs once per position. References
  // into the map survive further insertions, until the runs are cleared.
  const auto [kept, is_new] = kept_runs_[axis].try_emplace(position);
  if (is_new) {
    const std::span<const RulingRecord> records = Records(axis);
    const auto record = std::ranges::find(records, position, &RulingRecord::position);
    if (record != records.end()) kept->second.recorded = record->segments;
  }
  return kept->second;
}

const CJXQDFLR_IntRangeSet& CJXQDFLR_BorderInfoData::RecordedRuns(Axis axis, int position) const {
  return KeepRuns(axis, position).recorded;
}

const CJXQDFLR_IntRangeSet& CJXQDFLR_BorderInfoData::JoinedRuns(Axis axis, int position) const {
  constexpr int kSmallGap = 2;  // pixels
  KeptRuns& kept = KeepRuns(axis, position);
  if (!kept.joined) {
    kept.joined = kept.recorded;
    const LineRuns& drawn = GetLinePixelSet(axis);
    // Gaps are closed only when the picture shows the line; otherwise the recorded stretches come
    // back as they are.
    if (const auto line = drawn.find(position); line != drawn.end()) {
      kept.joined->AddAll(line->second);
      kept.joined->MergeCloserThan(kSmallGap);
    }
  }
  return *kept.joined;
}

bool CJXQDFLR_BorderInfoData::AddRulingSegment(Axis axis, int position, std::optional<float> page_position,
                                               CJXQDFLR_IntRange span) {
  ++edits_;
  return rulings_.MergeLineIntoAxisBucket(axis, RulingRecord(position, span, page_position.value_or(kNaN)),
                                          LineCount(axis), /*sort_again=*/true);
}

void CJXQDFLR_BorderInfoData::CutRecords(Axis axis, CJXQDFLR_IntRange positions,
                                         const CJXQDFLR_IntRangeSet& stretches) {
  ++edits_;
  std::vector<RulingRecord>& records = rulings_.records[axis];
  for (RulingRecord& record : records) {
    if (!positions.ContainsValue(record.position)) continue;
    record.segments = IntRangeListSubtract(record.segments, stretches);
    // Cutting 0 to 60 from a row line over 0 to 100 leaves 60 to 100; cutting the rest removes its
    // position too. A column line cut to nothing keeps its position and an empty record.
    if (axis == kRowLines && record.segments.IsEmpty()) std::erase(rulings_.positions[axis], record.position);
  }
  if (axis != kRowLines) return;
  std::erase_if(records, [&](const RulingRecord& record) {
    return positions.ContainsValue(record.position) && record.segments.IsEmpty();
  });
}

void CJXQDFLR_BorderInfoData::PruneRulingRecords() {
  ++edits_;
  for (const Axis axis : base::kAxes) {
    const int line_count = LineCount(axis), length = LineCount(Other(axis));
    std::erase_if(rulings_.records[axis], [&](const RulingRecord& record) {
      const bool lies_inside = record.position >= 0 && record.position < line_count;
      const CJXQDFLR_IntRange extent = record.segments.Extent();
      // An end may equal the length: in a picture 200 pixels wide, a row line over 0 to 200 stays
      // and one over 0 to 201 goes. Empty records inside the picture stay.
      if (lies_inside && (record.segments.IsEmpty() || (extent.begin >= 0 && extent.end <= length)))
        return false;
      std::vector<int>& positions = rulings_.positions[axis];
      const auto separator = std::ranges::find(positions, record.position);
      if (separator != positions.end()) positions.erase(separator);
      return true;
    });
  }
}

void CJXQDFLR_BorderInfoData::SortLines() {
  for (const Axis axis : base::kAxes) kept_runs_[axis].clear();  // of equal lines, another may come first
  for (const Axis axis : base::kAxes) {
    rulings_.SortAxisSeparators(axis);
    rulings_.SortAxisBands(axis);
  }
}

void CJXQDFLR_BorderInfoData::WriteBack() {
  PruneRulingRecords();
  region_.rulings.positions = rulings_.positions;
  region_.rulings.lengths = rulings_.lengths;
  region_.rulings.records = rulings_.records;
}

void CJXQDFLR_BorderInfoData::SetLineCoordinate(Axis axis, int position, float page_position) {
  // NaN is refused because PagePosition returns an entry of this map without testing it.
  if (std::isnan(page_position)) return;
  ++edits_;
  coordinates_[axis][position] = page_position;
}

std::optional<float> CJXQDFLR_BorderInfoData::PagePosition(Axis axis, int position) const {
  const auto exact = coordinates_[axis].find(position);
  if (exact != coordinates_[axis].end()) return exact->second;
  for (const RulingRecord& record : Records(axis)) {
    if (record.position == position && !std::isnan(record.page_position)) return record.page_position;
  }
  return std::nullopt;
}

std::optional<CJXQDFLR_Rect> CJXQDFLR_BorderInfoData::GetCellEdgeValues(const PixelRect& box) const {
  CJXQDFLR_Rect page = region_.PageBox(box);
  if (page.IsNull()) return std::nullopt;
  // A line without a known place lies at the edge of its pixel.
  page.left = PagePosition(kColumnLines, box.x).value_or(page.left);
  page.right = PagePosition(kColumnLines, box.Columns().end).value_or(page.right);
  page.top = PagePosition(kRowLines, box.y).value_or(page.top);
  page.bottom = PagePosition(kRowLines, box.Rows().end).value_or(page.bottom);
  return page;
}

}  // namespace layout
