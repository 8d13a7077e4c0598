/*
 * Tells whether a gap lies between rows of a grid by trying a table of layouts, each a finder with
 * a test for neighbouring rows. KnownGrids is kept with the region and holds one flag per gap for
 * each layout, so later questions about other gaps are answered without a new search.
 * IsGridLayoutGap goes over the table twice, first for results that exist and then starting the
 * finders that have not run.
 */
#include "layout/columnsplit/relations/grids/grid_layouts.h"

#include <array>

#include "base/limits.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/relations/grids/grid_finders.h"
#include "layout/columnsplit/relations/question_checks.h"
#include "layout/framework/verdicts.h"

namespace layout::ColumnSplit {
namespace {

struct GridLayout {
  Rule<GridFinder> finder;
  RowTest* are_alike;
  bool of_section_too = false;  // the section around the region may have found such a grid before
  bool between_lines = false;   // its gaps are those between lines, not between bands
};

// The place in this table is the layout's number and also its index in KnownGrids. Within a pass
// the first layout that has the gap decides.
constexpr GridLayout kLayouts[] = {
    {{"a grid of figures", FindWrappedFigures}, HaveImagesInOrder, true},
    {{"a grid of figures beside texts", FindFiguresInCells, kFullOnly}, HaveFiguresInLine, true},
    {{"a grid of figures with titles", FindFiguresWithTitles, kFullOnly}, HaveFiguresInLine, true},
    {{"a grid of figures under rules", FindFiguresUnderRules, kFullOnly}, HaveFiguresAroundGap},
    {{"a grid of labels with details", FindLabelsWithDetails, kFullOnly}, HaveTextsInLine, false, true},
    {{"a column of figures", FindFiguresInOneColumn, kFullOnly}, HaveFiguresInLine},
    {{"a grid of texts with marks", FindTextsWithMarks, kFullOnly}, HaveMarksOnly},
    {{"a grid of figures with captions", FindCaptionedFigures, kFullOnly}, HaveFiguresInLine},
};

// The gaps of a region that lie between rows of grids. Each layout is looked for once, when first asked
// about.
class KnownGrids {
 public:
  bool IsKnown(size_t layout) const { return found_[layout].is_begun; }

  bool HasGap(const ColumnContext& region, size_t layout, const CJXQDFLR_FloatRange& gap) {
    Found& found = found_[layout];
    if (!found.is_begun) {
      // A question about the same layout from within its own finder then sees no flags yet and
      // gets false, where it would otherwise start the search again without end.
      found.is_begun = true;  // the finders ask about gaps themselves
      // The ranges must be set before Mark runs, since its gap indexes and those of later
      // questions refer to this list.
      found.ranges =
          kLayouts[layout].between_lines ? region.text_extents.y : GapContextRangesForAxis(region, Axis::Y);
      for (const CellGrid& grid : kLayouts[layout].finder.ask(region)) Mark(region, layout, grid);
    }
    if (found.is_between_rows.empty()) return false;
    const int index = GapNear(found.ranges, gap);
    return index >= 0 && found.is_between_rows[index];
  }

 private:
  struct Found {
    bool is_begun = false;
    CJXQDFLR_RangeList ranges;
    std::vector<bool> is_between_rows;  // for each gap; empty when there is no grid
  };

  void Mark(const ColumnContext& region, size_t layout, const CellGrid& grid) {
    if (grid.rows.size() > base::limits::kMaxGridRows) return;
    Found& found = found_[layout];
    std::vector<int> gaps;
    for (size_t i = 1; i < grid.rows.size(); ++i) {
      const GridRow &above = grid.rows[i - 1], &below = grid.rows[i];
      const int gap = GapNear(found.ranges, GridCellEnvelopeGap(below, above));
      // One pair of rows that fails rejects the whole grid. The gaps are therefore collected
      // first, and no flag is set until the last pair has passed.
      if (gap < 0 || !kLayouts[layout].are_alike(region, above, below)) return;
      gaps.push_back(gap);
    }
    // Flags from an earlier grid of the same finder survive, as the size is the same each time. A
    // grid of one row has no gaps and leaves the list as it was.
    if (!gaps.empty()) found.is_between_rows.resize(found.ranges.GapCount());
    for (const int gap : gaps) found.is_between_rows[gap] = true;
    if (!gaps.empty()) NoteDecision(region.job(), kLayouts[layout].finder.name);
  }

  std::array<Found, std::size(kLayouts)> found_;
};

}  // namespace

bool IsGridLayoutGap(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  // Without a context for the section the answer is false, even if the region itself would form a
  // grid.
  const ColumnContext* section = LookupColumnContext(&GetSpannedRegionAnchor(context));
  if (!section) return false;
  // What is known already comes first.
  for (const bool only_known : {true, false}) {
    for (size_t i = 0; i < std::size(kLayouts); ++i) {
      if (!kLayouts[i].finder.editions[context.edition()]) continue;
      // The section is asked only in the first pass and only for layouts marked for it, so no
      // finder is ever started on the section from here.
      const ColumnContext& region = only_known && kLayouts[i].of_section_too ? *section : context;
      KnownGrids& grids = region.Keep<KnownGrids>();
      if ((!only_known || grids.IsKnown(i)) && grids.HasGap(region, i, gap)) return true;
    }
  }
  return false;
}

}  // namespace layout::ColumnSplit
