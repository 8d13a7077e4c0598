// Strokes within the height of a text, such as those of struck-out words: see strokes.h.

#include "layout/basics/typical_size.h"
#include "layout/elements/element_access.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/generators/tables/fill/content/region_content.h"
#include "layout/generators/tables/fill/content/strokes.h"
#include "layout/generators/tables/fill/text/line_kinds.h"

namespace layout {
namespace {

// Compared with the box on the page, since in pixels a fine stroke and a thicker rule may both be
// one high.
constexpr float kThinStroke = 0.25f;  // of a pixel

// The stretch is part of a grid, or ends at one of its columns.
bool MeetsColumn(const Fill& fill, int row, CJXQDFLR_IntRange run) {
  const CJXQDFLR_IntRange here = CJXQDFLR_IntRange::At(row);
  const LineRuns& columns = fill.lines.GetLinePixelSet(kColumnLines);
  // A drawn column right at the exclusive end of the stretch is not seen here. Among the records
  // below, one at that place does count.
  for (auto line = columns.lower_bound(run.begin); line != columns.end() && line->first < run.end; ++line) {
    if (line->second.ContainsRange(here)) return true;
  }
  return std::ranges::any_of(fill.lines.Records(kColumnLines), [&](const RulingRecord& record) {
    return record.position >= run.begin && record.position <= run.end && record.segments.ContainsRange(here);
  });
}

}  // namespace

// Returns the stretches that could be strokes in a text: not on a ruling, not meeting a column,
// and not yet in `known`. It decides by pixels alone; whether there is text around them is for
// AddInTextStrokeRuns to find out.
LineRuns CollectStrokeCandidateRows(Fill& fill, const LineRuns& known) {
  constexpr int kShortest = 7, kThinBand = 15;  // pixels
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  const int width = lines.TableBox().width;
  const std::vector<int> rulings = CollectSpanRulings(lines, kRowLines, {0, width});

  // Rules that only repeat the first one in a thin head are rulings.
  CJXQDFLR_IntRangeSet head;
  // Remembers the first head it meets, so the rows must come from top to bottom, as the map gives
  // them.
  const auto is_ruling = [&](int row, const CJXQDFLR_IntRangeSet& runs) {
    if (std::ranges::any_of(runs.Stored(), [](auto run) { return run.Length() < kShortest; })) return false;
    // The number of rulings at or above the row. With rulings at 0, 12 and 40, row 5 gives 1 and
    // lies in a band 12 high, thin enough for a head; row 20 gives 2, and its band of 28 is too
    // high.
    const size_t below = std::ranges::upper_bound(rulings, row) - rulings.begin();
    const bool is_between = below > 0 && below < rulings.size();
    const auto height = [&](size_t band) { return rulings[band + 1] - rulings[band]; };
    if (is_between && below <= 2 && height(below - 1) < kThinBand && head.IsEmpty()) {
      head = runs;
      return true;
    }
    // A row with the same stretches as the head is a ruling wherever it lies.
    if (runs.Equals(head)) return true;
    // The third band may also be a thin head, if nothing at all was painted in the second.
    return is_between && below == 3 && height(2) < kThinBand &&
           PaintedAt(fill, {0, rulings[1], width, height(1)}).IsEmpty();
  };

  LineRuns candidates;
  for (const auto& [row, runs] : lines.GetLinePixelSet(kRowLines)) {
    // Rows on a ruling must not reach `is_ruling`, where they could become the head.
    if (std::ranges::binary_search(rulings, row) || is_ruling(row, runs)) continue;
    const auto taken = known.find(row);
    for (const CJXQDFLR_IntRange& run : runs) {
      if (!MeetsColumn(fill, row, run) && (taken == known.end() || !taken->second.ContainsRange(run)))
        candidates[row].Insert(run);
    }
  }
  // Up to two rulings make one band at most, and there repeated stretches are kept.
  if (rulings.size() > 2) DropStackedRunLines(fill.region().width(), candidates);
  return candidates;
}

void AddInTextStrokeRuns(Fill& fill, LineRuns& rows) {
  // A copy, so `rows` can serve as the list of known strokes here and be added to below.
  const LineRuns candidates = CollectStrokeCandidateRows(fill, rows);
  if (candidates.empty()) return;

  const float thin = kThinStroke * fill.lines.region_pixel();
  std::map<int, std::vector<float>> strokes;  // where they lie on the page, by row
  CJXQDFLR_RangeList content;
  for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
    const CJXQDFLR_ContentElement& element = *entry.element;
    const CJXQDFLR_Rect box = BoxOf(element);
    for (const ElementMark& mark : entry.marks) {
      // One pixel high in the picture is not enough. With pixels of 0.8 points, the box must also
      // measure less than 0.2 points in one direction.
      const bool is_thin = mark.place.box.height == 1 && (box.Height() < thin || box.Width() < thin);
      if (is_thin && (element.IsPath() || (element.IsText() && IsLeaderElement(&element)))) {
        strokes[mark.place.box.y].push_back(box.Vertical().Center());
      } else if (!element.IsPath()) {
        // Gathers the heights at which something other than a path stands. Paths that are not thin
        // are left out, or a frame would make each stroke inside it look like part of a text.
        content.InsertRange(box.Vertical());
      }
    }
  }
  for (const auto& [row, runs] : candidates) {
    const auto here = strokes.find(row);
    // No thin element was marked on this row, so there is no place on the page to compare, and the
    // candidate is dropped.
    if (here == strokes.end()) continue;
    const float middle = TrimmedMeanOfValues(here->second);
    // The middle of the strokes decides for the whole row: all its candidate stretches are added,
    // or none.
    if (content.ContainsRange(CJXQDFLR_FloatRange::At(middle))) rows[row].AppendAll(runs);
  }
}

}  // namespace layout
