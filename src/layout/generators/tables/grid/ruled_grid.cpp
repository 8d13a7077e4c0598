/*
 * Turns the rulings of a region into a grid of lines and drawn segments. BuildRuledGrid extracts
 * the lines, lets TryGutterGrid settle the region early, and otherwise runs two lists of rules
 * over one GridStage. The first list rejects what is no table and repairs the lines on the way,
 * the second adds missing lines and rebuilds the segments. The rules share the region by
 * reference, so each sees what earlier ones changed, and a failed list ends the build with false.
 * Between the lists, a region that falls into separate groups leaves without a completed grid.
 */
#include "layout/generators/tables/grid/ruled_grid.h"

#include "layout/framework/verdicts.h"
#include "layout/generators/tables/cuts/blank_bands.h"
#include "layout/generators/tables/fill/ruled_fill.h"
#include "layout/generators/tables/frame/framed_section.h"
#include "layout/generators/tables/frame/ruled_drawings.h"
#include "layout/generators/tables/frame/ruling_groups.h"
#include "layout/generators/tables/grid/columns_of_rows.h"
#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid/grid_completion.h"
#include "layout/generators/tables/grid/grid_review.h"
#include "layout/generators/tables/grid/grid_vetoes.h"
#include "layout/generators/tables/grid/gutter_grid.h"
#include "layout/generators/tables/grid/implied_lines.h"
#include "layout/generators/tables/grid/lattice_checks.h"
#include "layout/generators/tables/grid/ruling_frame.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/grid/ruling_spacing.h"
#include "layout/generators/tables/grid/thin_cells.h"

namespace layout {
namespace {

struct GridStage {
  TableRegion& region;
  ElementCoverage coverage;  // all of it, when it cannot be told

  // A region whose coverage cannot be measured gets a count of 1, so it is treated as having text
  // and passes HasLinesOfTable without further tests.
  bool HasNoText() const { return std::fabs(coverage.count) < kEpsilon; }
};

bool HasLinesBothWays(GridStage& stage) {
  return stage.region.rulings.rows().size() >= 2 && stage.region.rulings.columns().size() >= 2;
}

// ---- Without text, rulings may be a drawing

// Many lines from side to side, and not too many long ones for what there is room for.
bool HasDenseLines(const TableRegion& region) {
  constexpr float kFull = 0.95f, kLong = 0.67f;
  constexpr ptrdiff_t kSeveral = 5;
  // Counts the lines whose run is longer than the given share of the picture's side. In a picture
  // 400 pixels wide, a full row needs more than 380 pixels and a long one more than 268.
  const auto count = [&](Axis axis, float share) {
    const float least = share * static_cast<float>(LineLength(region.picture(), axis));
    return std::ranges::count_if(region.rulings.lengths[axis],
                                 [&](const auto& line) { return static_cast<float>(line.second) > least; });
  };
  const ptrdiff_t full_rows = count(Axis::X, kFull), full_columns = count(Axis::Y, kFull);
  const ptrdiff_t long_rows = count(Axis::X, kLong), long_columns = count(Axis::Y, kLong);
  // Asks for two full lines each way, six full ones along one axis and six long ones along both.
  // The quarter is a whole number of pixels: at a height of 100, up to 24 long rows pass and 25
  // fail.
  return std::min(full_rows, full_columns) >= 2 && std::max(full_rows, full_columns) > kSeveral &&
         std::min(long_rows, long_columns) > kSeveral && long_rows < region.height() / 4 &&
         long_columns < region.width() / 4;
}

bool HasLinesOfTable(GridStage& stage) {
  constexpr float kMany = 0.5f, kSome = 0.2f;
  TableRegion& region = stage.region;
  if (!stage.HasNoText() || HasDenseLines(region)) return true;
  const auto adjacent = AdjacentIndexRatios(region.rulings.positions);
  // Missing ratios count in favour of a table. Otherwise both limits must hold: 0.4 and 0.15 pass
  // here, while 0.4 and 0.3 go on to the spacing and the recheck below.
  if (!adjacent ||
      (std::max(adjacent->x, adjacent->y) <= kMany && std::min(adjacent->x, adjacent->y) <= kSome)) {
    return true;
  }
  return HasRegularRulingSpacing(region) && RecheckAtFineRaster(region, {0, 0});
}

// Those that cover a region without text. It may leave the tree then, and is no table.
bool NoteLaterGraphics(GridStage& stage) {
  // The flag is written either way, so a value set earlier does not survive this step. With text
  // in the region, the graphics are not looked at.
  stage.region.may_leave_tree = stage.HasNoText() && HasLaterGraphicOverRegion(stage.region);
  return !stage.region.may_leave_tree;
}

// ---- Repairs

bool RepairLines(GridStage& stage) {
  TableRegion& region = stage.region;
  EraseDoubleLineStubs(region);
  CloseCrossings(region);
  CompleteColumnLines(region, stage.coverage.count);
  FindFrameInsets(region, Rulings::kComplete);
  ReclassifyHairlineElements(region);
  return true;
}

// ---- Review

// In a region of countless dots, or of rules that are no paths, neighbours say nothing.
bool CanJudgeNeighbours(const TableRegion& region) {
  constexpr int kManyDots = 10'000, kManyOthers = 1000;
  constexpr float kMostOthers = 0.3f;
  int dots = 0, others = 0, all = 0;
  // Counts marks, not elements, so an element with several marks weighs more. One mark can count
  // both as a dot and as a rule that is no path.
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      dots += mark.place.rect.IsDotLike(region.section_pixel_size());
      others += mark.IsRule() && !entry.element->IsPath();
      ++all;
    }
  }
  // The share matters even for small numbers: 400 such rules among 1000 marks are below the limit
  // of 1000, but not below 300. Without any marks the answer is false, since 0 is not less than 0.
  return dots < kManyDots && others < kManyOthers &&
         static_cast<float>(others) < kMostOthers * static_cast<float>(all);
}

bool ReviewLines(GridStage& stage) {
  constexpr float kLittle = 0.1f, kMostAdjacent = 0.3f;
  TableRegion& region = stage.region;
  // A false from the review means that the lines can stay, and the step passes at once. Only a
  // true leads on to the search for a frame.
  if (!ReviewRulingGrid(region, CanJudgeNeighbours(region))) return true;
  if (!IsolateRulingFrame(region)) {
    // Both values must be small to reject the region. With a count of 0.05 and an area of 0.3, the
    // lines are reviewed once more without their neighbours, and the step passes whatever comes of
    // it.
    if (stage.coverage.count < kLittle && stage.coverage.area < kLittle) return false;
    ReviewRulingGrid(region, /*check_adjacency=*/false);
    return true;
  }
  if (!HasRegularRulingSpacing(region)) return true;
  // Isolating the frame took its paths out of the region's elements. They go back before the
  // recheck, and the other list is emptied so that no path stands in both.
  region.elements.insert(region.elements.end(), region.frame_elements.begin(), region.frame_elements.end());
  region.frame_elements.clear();
  return RecheckAtFineRaster(region, {kMostAdjacent, kMostAdjacent});
}

// ---- Completion

// Only a regular lattice, and lines that the review has accepted, are taken as they are. All other tables go
// to FillRuledTable, even if no line is missing.
bool AddMissingLines(GridStage& stage) {
  TableRegion& region = stage.region;
  CompleteGrid(region, Rulings::kComplete);
  return IsRegularLattice(region) || region.separators_accepted || FillRuledTable(region);
}

// The lines are counted again at the end because dropping the unconnected ones can leave fewer
// than two along an axis, even though the first list has already asked for two.
bool ConnectLines(GridStage& stage) {
  MarkRulingLinesInBitmap(stage.region);
  RebuildSegments(stage.region);
  DropUnconnectedLines(stage.region);
  return HasLinesBothWays(stage);
}

using GridRule = Rule<bool(GridStage&)>;

// The order matters: many steps change marks that later ones read.
constexpr GridRule kMakesGrid[] = {
    {"lines of a table, not of a drawing", HasLinesOfTable},
    {"free of later graphics", NoteLaterGraphics, kFullOnly},
    {"rules enclose the content", [](GridStage& stage) { return HasEnclosingRules(stage.region); },
     kFullOnly},
    {"more than a texture", [](GridStage& stage) { return !IsTextureRegion(stage.region); }},
    {"free of scattered boxes", [](GridStage& stage) { return !DetectScatteredBoxes(stage.region); }},
    {"repair", RepairLines},
    {"the grid fills the region", [](GridStage& stage) { return CheckGridFillsBitmap(stage.region); }},
    {"free of slanted paths", [](GridStage& stage) { return !DetectSlantedPathFigure(stage.region); }},
    {"other than a bar chart", [](GridStage& stage) { return !DetectBarChartGrid(stage.region); }},
    {"bars are areas", [](GridStage& stage) { return ConvertSolidBands(stage.region), true; }},
    {"other than a grid of pictures", [](GridStage& stage) { return CheckImageGrid(stage.region); }},
    {"review of the lines", ReviewLines},
    {"two lines each way", HasLinesBothWays},
};
// Runs only after the test for separate ruling groups has found none, so lines are not completed
// across several tables.
constexpr GridRule kCompletesGrid[] = {
    {"missing lines found", AddMissingLines},
    {"two connected lines each way", ConnectLines},
    {"cells with some extent", [](GridStage& stage) { return MergeAdjacentSeparators(stage.region); }},
};

}  // namespace

bool BuildRuledGrid(TableRegion& region) {
  // These three come before the extraction because it keeps its lines: a ruling drawn into the
  // picture later is not found until `rulings_extracted` is cleared.
  ContinueColumnsBetweenFills(region);
  DrawLineBelowTitle(region);
  CompleteColumnsOfRows(region, false);
  if (!ExtractRulingLines(region)) return false;
  if (TryGutterGrid(region)) return true;
  // Measured once, before the rules run. Later changes to the region's elements do not alter what
  // the stage reports as its coverage.
  GridStage stage{region, MeasureElementCoverage(region).value_or(ElementCoverage{1, 1})};
  if (!AllOf(region.context(), kMakesGrid, stage)) return false;
  // Separate groups are a success only if a split is pending. Without one, the region is given up
  // as no table.
  if (DetectSeparateRulingGroups(region)) return region.gap_split_pending;
  if (!AllOf(region.context(), kCompletesGrid, stage)) return false;
  // The flag is only raised here, never cleared, so one that was set earlier stays.
  if (FindGapBands(region)) region.gap_split_pending = true;
  return true;
}

}  // namespace layout
