// Drawn lines that are rulings, and no part of a drawing: the last part of separator_placement.h.

#include "layout/elements/scans/bitmap_lines.h"
#include "layout/generators/tables/fill/separator_placement.h"
#include "layout/generators/tables/fill/shading/fill_boxes.h"

namespace layout {
namespace {

// Looks at this exact pixel position, not at its neighbours. The result points into the fill's
// lines and must not be used after they change.
const CJXQDFLR_IntRangeSet* FindDrawnLine(const Fill& fill, Axis axis, int position) {
  const LineRuns& lines = fill.lines.GetLinePixelSet(axis);
  const auto line = lines.find(position);
  return line == lines.end() ? nullptr : &line->second;
}

bool AreClose(int a, int b) { return std::abs(a - b) < 2; }

bool HaveEqualRuns(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  // Single runs may differ by a pixel at each end; lines of several runs have to match exactly.
  return a.Equals(b) || (a.Count() == 1 && b.Count() == 1 && AreClose(a.At(0).begin, b.At(0).begin) &&
                         AreClose(a.At(0).end, b.At(0).end));
}

// A rule between rows that begins, or ends, inside the part where others do too: a drawing, or underlines.
bool StopsWithOthers(const Fill& fill, int position, const CJXQDFLR_IntRangeSet& runs, int wanted,
                     bool at_end) {
  const auto end_of = [at_end](const CJXQDFLR_IntRangeSet& line) {
    return at_end ? line.Extent().end : line.Extent().begin;
  };
  const int end = end_of(runs);
  // Within two pixels of the wanted end, the rule counts as going all the way.
  if (std::abs(end - wanted) <= 2) return false;
  int others = 0;
  for (const auto& [other, line] : fill.lines.GetLinePixelSet(kRowLines))
    others += other != position && AreClose(end_of(line), end);
  // Two other rules that stop there are enough. One is enough beside a long rule: in a region 400
  // wide, a rule of more than 200.
  return others > 1 || (others == 1 && runs.TotalLength() > fill.region().width() / 2);
}

}  // namespace

bool IsTableRulingLine(const Fill& fill, Axis axis, CJXQDFLR_IntRange span, int position) {
  constexpr int kManyColumns = 4;
  const CJXQDFLR_BorderInfoData& lines = fill.lines;
  const CJXQDFLR_IntRangeSet* const runs = FindDrawnLine(fill, axis, position);
  if (!runs) return false;
  if (IsBoxEdgeLine(fill, axis, position)) return true;

  // A ruling has no hole where a line across it passes through its position.
  for (const auto& [crossing, line] : lines.GetLinePixelSet(Other(axis))) {
    if (IsLineInside(span, crossing) && line.ContainsRange(CJXQDFLR_IntRange::At(position)) &&
        !runs->ContainsRange(CJXQDFLR_IntRange::At(crossing))) {
      return false;
    }
  }
  if (axis == kColumnLines) {
    // A lone column line passes too, as there is no other to differ from it.
    const bool all_are_alike = std::ranges::all_of(lines.GetLinePixelSet(axis), [&](const auto& other) {
      return other.first == position || HaveEqualRuns(other.second, *runs);
    });
    if (all_are_alike) return true;
  } else if (StopsWithOthers(fill, position, *runs, span.begin, /*at_end=*/false) ||
             StopsWithOthers(fill, position, *runs, span.end, /*at_end=*/true)) {
    return false;
  }

  const std::vector<int>& columns = lines.Separators(kColumnLines);
  const auto inner_columns =
      std::ranges::count_if(lines.Records(kColumnLines), [&](const RulingRecord& record) {
        // Leaves out the outermost two; while no separators are known, all records count.
        return columns.empty() || (record.position != columns.front() && record.position != columns.back());
      });
  if (axis == kRowLines && inner_columns >= kManyColumns) return true;
  const std::vector<int>& borders = lines.Separators(Other(axis));
  if (borders.empty()) return true;
  // A ruling covers the outer borders inside its span. If one of them ends the span, the ruling
  // must end within a pixel of it: for a border at 300, an end at 299 passes and one at 298 does
  // not.
  for (const int border : {borders.front(), borders.back()}) {
    if (IsLineInside(span, border) && !runs->ContainsRange(CJXQDFLR_IntRange::At(border))) return false;
    if (border == span.end && !AreClose(runs->Extent().end, border)) return false;
  }
  return true;
}

// Each run needs a filled box of about its own height, one holding the other by rows. That box
// must be nearly as wide as the fill box, or take up the space between two neighbouring row lines.
bool IsBoxEdgeLine(const Fill& fill, Axis axis, int position) {
  constexpr float kNearlyAll = 0.95f;
  const CJXQDFLR_IntRangeSet* const runs = FindDrawnLine(fill, axis, position);
  if (axis != kColumnLines || !runs) return false;

  const std::span<const RulingRecord> rows = fill.lines.Records(kRowLines);
  const auto lies_between_rows = [&](const PixelRect& box) {
    for (size_t i = 1; i < rows.size(); ++i) {
      if (rows[i - 1].position == box.y && rows[i].position == box.Rows().end &&
          rows[i - 1].segments.ContainsRange(box.Columns()) &&
          rows[i].segments.ContainsRange(box.Columns())) {
        return true;
      }
    }
    return false;
  };
  return std::ranges::all_of(runs->Stored(), [&](CJXQDFLR_IntRange run) {
    return std::ranges::any_of(GetFillBoxes(fill).pixels, [&](const PixelRect& box) {
      // In a fill box 400 wide, nearly all means more than 380.
      return (run.Contains(box.Rows()) || box.Rows().Contains(run)) && AreClose(run.Length(), box.height) &&
             (box.width > static_cast<int>(kNearlyAll * static_cast<float>(fill.fill_box.width)) ||
              lies_between_rows(box));
    });
  });
}

}  // namespace layout
