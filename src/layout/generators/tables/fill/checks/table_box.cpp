// Whether a box is a table, by all signs together: AcceptTableBox of region_checks.h.

#include "base/numbers.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/tables/fill/checks/column_checks.h"
#include "layout/generators/tables/fill/column_rules.h"
#include "layout/generators/tables/fill/proposals.h"
#include "layout/generators/tables/fill/region_checks.h"

namespace layout {
namespace {

using TableSign = Rule<bool(const Area&)>;

// One of these signs is enough to accept a box. They are tried on the box without a title across
// it, before the checks of its frame.
constexpr TableSign kTableSigns[] = {
    {"a gap runs through all rows", HasClearColumnGapAcrossRows},
    {"columns line up below a header", IsHeaderedColumnGrid},
    {"every second column is empty", AreAlternatingColumnsAligned},
    {"labels stand in the middle of rows", HasCentredLabelRows},
};

// Nothing is left to divide: the columns are finished, and the rows are either finished or have a
// marked start.
bool IsSettled(const Fill& fill, const PixelRect& box) {
  const bool has_open_rows = IsStripUnfinished(fill, kRowLines, box) && IsStripStartUnmarked(fill, box);
  return !has_open_rows && !IsStripUnfinished(fill, kColumnLines, box);
}

// More than a fifth of the rows have columns, at least one. It is over when those without take up most of the
// height, but not before the lower half.
bool HaveRowsColumns(const Fill& fill, const Area& box) {
  constexpr float kFifth = 0.2f, kMostHeight = 0.75f;
  const std::vector<Area> rows = box.Rows();
  const auto count = static_cast<float>(rows.size());
  // Both are rounded down. Of twelve rows, fifth is 2 and three rows with columns are needed; of
  // four rows it is 0, so one is enough.
  const int half = base::FloorToInt(0.5f * count), fifth = base::FloorToInt(kFifth * count);
  const float most = kMostHeight * static_cast<float>(box.Height());
  int with_columns = 0, height_without = 0;
  for (int i = 0; i < std::ssize(rows); ++i) {
    if (IsFirstColumnNumbered(rows[i]) || HasSplittableCell(fill, rows[i], kRowLines)) {
      if (++with_columns > fifth) return true;
    } else {
      height_without += rows[i].Height();
      if (static_cast<float>(height_without) > most && i >= half) return false;
    }
  }
  // Reached when few rows have columns but these are tall. If two of ten take up 30 percent of the
  // height, the others have 70, below the limit of 75.
  return true;
}

}  // namespace

bool AcceptTableBox(Fill& fill, const Area& box) {
  constexpr int kLeastSide = 4;  // pixels
  if (box.Width() < kLeastSide || box.Height() < kLeastSide || IsSettled(fill, box.box())) return false;
  // A sign accepts the box at once, so CheckFramedBox and the header rulings are only tried on
  // boxes without one.
  if (AnyOf(fill.region().context(), kTableSigns, WithoutTitleAcross(box))) return true;
  if (!CheckFramedBox(fill, box)) return false;

  const std::vector<int>& rows = box.Lines(kRowLines);
  // Three row lines make two rows. Below a caption, a low first row is taken as the header, and
  // the count guards the reads by index.
  if (fill.lines.has_caption && rows.size() == 3 && rows[1] - rows[0] <= kLowHeader) return true;
  const bool is_whole = box.box() == fill.fill_box || box.box() == fill.table_box;
  // This call gets the fill to work on, so it comes last, after the tests for a ruled region and a
  // whole box.
  if (fill.region().kind == TableKind::kRuled && is_whole && CompleteHeaderColumnRulings(fill, box))
    return true;
  return HaveRowsColumns(fill, box);
}

}  // namespace layout
