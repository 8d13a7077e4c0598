/*
 * Makes a table of a section that has some rulings but not a full grid, or splits the section
 * where it holds more than one thing. The steps of kSteps run in order on one HalfTable, and the
 * first that answers ends the run. Early steps mend the picture and refuse what is no table, the
 * middle ones cut off captions, separate blocks and stray content, and the later ones complete the
 * lines and build cells. State passes on through the region and the fields of HalfTable, so a step
 * may only move if what it reads is still set before it.
 */
#include "layout/generators/tables/half_ruled/half_table_generator.h"

#include <unordered_set>

#include "layout/framework/verdicts.h"
#include "layout/generators/tables/cells/grid_cells.h"
#include "layout/generators/tables/cells/single_cell.h"
#include "layout/generators/tables/cuts/blank_bands.h"
#include "layout/generators/tables/cuts/blank_ranges.h"
#include "layout/generators/tables/cuts/captions.h"
#include "layout/generators/tables/cuts/nested_table.h"
#include "layout/generators/tables/cuts/repeated_headers.h"
#include "layout/generators/tables/cuts/stray_content.h"
#include "layout/generators/tables/cuts/wide_gaps.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/fill/half_ruled_fill.h"
#include "layout/generators/tables/fill/ruled_fill.h"
#include "layout/generators/tables/frame/charts.h"
#include "layout/generators/tables/frame/crossed_text.h"
#include "layout/generators/tables/frame/detached_rule.h"
#include "layout/generators/tables/frame/region_shape_checks.h"
#include "layout/generators/tables/frame/ruled_drawings.h"
#include "layout/generators/tables/frame/ruling_groups.h"
#include "layout/generators/tables/frame/section_detachment.h"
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
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/half_ruled/entry_gates.h"
#include "layout/generators/tables/half_ruled/frame_shapes.h"
#include "layout/generators/tables/half_ruled/outer_frame.h"
#include "layout/generators/tables/half_ruled/ruled_rows_table.h"
#include "layout/generators/tables/half_ruled/ruling_quality.h"
#include "layout/generators/tables/half_ruled/surroundings.h"
#include "layout/generators/tables/hidden_rules.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/marks/arrow_diagrams.h"
#include "layout/generators/tables/marks/mark_pass.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

// What steps tell later ones.
struct HalfTable {
  TableRegion& region;
  // Taken in AreRulingsLines, after the repairs and before shading, completion and the outer frame
  // add lines. HasSparseLines compares the solid lines with it.
  PerAxis<int> first_lines = {};  // how many there were before any was added

  std::optional<PixelRect> head = {};  // the shading across the top
  bool is_on_panel = false;            // which has the size of the section
  PixelRect lines = {};                // the extent of the rulings when MeasureLines was last called
  // Set in JoinHead and not by MeasureLines, so it keeps the extent of that moment even when
  // `lines` is measured again.
  PixelRect lines_and_head = {};
  bool has_shaded_column = false;  // from the head to the bottom
  bool is_framed = false;          // the rulings are a closed frame, smaller than the region
  bool has_three_sides = false;
  bool has_titled_box = false;  // all below the titles is a ruled table
  bool is_doubtful = false;     // the review was not content with the lines

  // The height may be reached with the help of the shaded head, the width has to be reached by the
  // rulings themselves.
  bool FillsRegion() const {
    return lines_and_head.height == region.height() && lines.width == region.width();
  }
  // Has to be called again after a step has added or moved lines, since `lines` is a plain copy of
  // the extent.
  void MeasureLines() { lines = MeasureGridExtent(region.picture(), region.rulings.positions); }
};

// ---- How a step answers. Nothing lets the next one go on; false refuses the section; true has split it, or
// made a table of it.

using Answer = std::optional<bool>;

// A condition that holds gives no answer, so that the next step runs. It can never accept a
// section, only refuse it.
Answer Require(bool condition) { return condition ? Answer() : Answer(false); }

// The test is a template argument, so each use is a function with the signature that kSteps takes.
// IsNone does the same for tests that must fail.
template <bool (*kTest)(const TableRegion&)>
Answer Needs(HalfTable& table) {
  return Require(kTest(table.region));
}
template <bool (*kTest)(const TableRegion&)>
Answer IsNone(HalfTable& table) {
  return Require(!kTest(table.region));
}
template <std::optional<SectionCut> (*kFind)(const TableRegion&)>
Answer CutIf(HalfTable& table) {
  // Once a cut is found the step answers in any case: if the split does not succeed, its false
  // refuses the section.
  const std::optional<SectionCut> cut = kFind(table.region);
  return cut ? Answer(SplitSectionIntoLayers(table.region, *cut)) : Answer();
}

// ---- Gates

// Between a shaded head and a shaded total only the rows have rules. The outer edges of the shading close the
// table.
void CloseShadedHeadAndTotal(const KeyBitmap& picture) {
  constexpr int kLeastHeight = 10, kLowest = 2;  // pixels
  constexpr float kHighest = 0.3f, kAcross = 0.95f;
  const int last = LastLine(picture, Axis::X);
  const auto is_full = [&](int pixels) {
    return static_cast<float>(pixels) > kAcross * static_cast<float>(picture.width());
  };
  const auto is_shaded = [&](int row) { return is_full(CountOnLine<IsGraphicPixel>(picture, Axis::X, row)); };
  // The two scans count the shaded rows at either end. With 41 rows, of which the first four and
  // the last three are shaded, `head` stops at 4 and `total` at 37, which gives 4 and 3 rows.
  int head = 0, total = last;
  while (head < last && is_shaded(head)) ++head;
  while (total > head && is_shaded(total)) --total;
  // The thinner band needs two rows and the thicker one may take up to 30% of the height. If all
  // rows are shaded, `head` runs to the last one, the lower band counts as 0 rows, and nothing is
  // drawn.
  const int low = std::min(head, last - total), high = std::max(head, last - total);
  if (last < kLeastHeight || low < kLowest || static_cast<float>(high) > kHighest * static_cast<float>(last))
    return;
  // One full rule between the bands is enough; then the first and last row are marked as rulings,
  // and the search ends.
  for (int row = head; row <= total; ++row) {
    if (!is_full(CountOnLine<IsRulePixel>(picture, Axis::X, row))) continue;
    for (const int edge : {0, last}) MarkRectRuling(picture, picture.Line(Axis::X, edge));
    return;
  }
}

// The picture is mended before it is judged, so the closing question sees the added marks. Whether
// the rows are even is handed on to the search for columns, and its result later decides in
// FindsMissingLines how the table is filled.
Answer LooksHalfRuled(HalfTable& table) {
  TableRegion& region = table.region;
  CloseShadedHeadAndTotal(region.picture());
  LengthenRowsToLabels(region);
  const bool has_even_rows = CloseOpenRows(region);
  table.has_titled_box = CompleteColumnsOfRows(region, has_even_rows);
  return Require(region.attempt.IsWorthFinerLook(region.picture()));
}

// A lone line is kept, since a half-ruled table may have no more in one direction. The steps after
// this one rely on the positions found here.
Answer HasRulings(HalfTable& table) {
  return Require(ExtractRulingLines(table.region, {.accept_single_lines = true}));
}

// The top rule of a table whose other rules are shorter is often one of its own.
Answer SplitOffTopRule(HalfTable& table) {
  const std::optional<OpenSides> open = DetectTopRuledHeader(table.region);
  if (!open) return {};
  const std::optional<SectionCut> cut = HasRuleBelowTopLines(table.region, *open);
  // Once the header shape has been recognised, the step always answers. Without a place to cut
  // below it the section is refused, unlike in CutIf, where no cut means going on.
  return cut && SplitSectionIntoLayers(table.region, *cut);
}

// Never answers. Without a measured coverage the columns are completed as if the count were 1.
Answer RepairRulings(HalfTable& table) {
  TableRegion& region = table.region;
  CloseCrossings(region);
  CompleteColumnLines(region, MeasureElementCoverage(region).value_or(ElementCoverage{1, 1}).count);
  FindFrameInsets(region, Rulings::kPartial);
  ReclassifyHairlineElements(region);
  EraseDoubleLineStubs(region);
  return {};
}

Answer AreRulingsLines(HalfTable& table) {
  constexpr int kMany = 10;
  const BitmapLineSet& positions = table.region.rulings.positions;
  // The counts are taken before the question below, because HasSparseLines needs them even where
  // the lines pass by number alone. Six rows and four columns make ten, and then it no longer
  // matters how the lines are drawn.
  table.first_lines = {static_cast<int>(positions.x.size()), static_cast<int>(positions.y.size())};
  return Require(table.first_lines.x + table.first_lines.y >= kMany ||
                 AreRulingsMostlyLinePaths(table.region));
}

// ---- Two things in one region

Answer CloseBreaksOfTex(HalfTable& table) {
  // Applies only to documents whose creator is recognised by HasArxivCreator, and kSteps limits
  // the step to the full edition.
  if (HasArxivCreator(table.region.context())) CloseRulingBreaks(table.region);
  return {};
}

Answer SplitRulingGroups(HalfTable& table) {
  if (!DetectSeparateRulingGroups(table.region)) return {};
  // Separate groups rule out a single table. If no split at a gap is pending, or the split fails,
  // the section is refused.
  return table.region.gap_split_pending && SplitAtGapBand(table.region);
}

Answer SplitOffEdgeRule(HalfTable& table) {
  const std::optional<SplitGap> gap = FindDetachedEdgeRule(table.region);
  return gap ? Answer(SplitAtRange(table.region, *gap)) : Answer();
}

Answer SplitAtWideGap(HalfTable& table) {
  const std::optional<SectionCut> cut = FindGapSplit(table.region);
  return cut ? Answer(SplitSectionIntoLayers(table.region, *cut)) : Answer();
}

Answer SplitStackedBlocks(HalfTable& table) {
  const std::vector<PixelRect> blocks = FindStackedRuledBlocks(table.region);
  // An empty list means there is no such stack, and the section goes on as one.
  return blocks.empty() ? Answer() : Answer(SplitOffRuledEdgeBlock(table.region, blocks));
}

Answer SplitOffStraddlers(HalfTable& table) {
  // The head is stored before the early return, because JoinHead, CoversRegion and ReachesEdges
  // read it even if nothing straddles the edge.
  table.head = FindShadedHeadBand(table.region.picture(), table.region.edition());
  const StraddlingBoxes straddling = CollectStraddlingElements(table.region, table.head);
  if (straddling.boxes.empty()) return {};
  // Any outcome but kDone refuses the section.
  return SplitOffStraddlingElements(table.region, straddling) == StraddlerSplit::kDone;
}

// ---- What lies around the rulings

Answer TakePanelForFrame(HalfTable& table) {
  constexpr float kAlike = 0.95f, kFarthest = 5;
  TableRegion& region = table.region;
  const std::optional<CJXQDFLR_Rect> panel = FindBackgroundFrame(region);
  // Set even if the panel is not close enough to widen the content below. Later steps then no
  // longer ask for free margins, look for content outside the rulings, or require the lines to
  // reach the edges.
  table.is_on_panel = panel.has_value();
  if (!panel) return {};
  region.frame_insets = {};
  // The sides may differ by less than a pixel, but no pixel counts for more than 5 units. With a
  // pixel size of 2, edges 1.5 apart are near and edges 2 apart are not.
  const float tolerance = std::min(region.pixel_size(), kFarthest);
  const CJXQDFLR_Rect& own = region.content_rect;
  const auto is_near = [&](float a, float b) { return std::fabs(a - b) < tolerance; };
  if (panel->NearlyContains(own, kAlike) && is_near(panel->left, own.left) &&
      is_near(panel->right, own.right) && is_near(panel->bottom, own.bottom) &&
      is_near(panel->top, own.top) && is_near(panel->Width(), own.Width()) &&
      is_near(panel->Height(), own.Height())) {
    // The content grows to take in the panel, so the table's box ends where the panel does.
    region.content_rect.Union(*panel);
  }
  return {};
}

// The first row is left out, so a column that is unbroken from row 1 to the bottom is enough. A
// picture of one row has nothing below the top.
bool HasShadedColumn(const KeyBitmap& picture) {
  if (picture.height() < 2) return false;
  const PixelRect below_top{0, 1, picture.width(), picture.height() - 1};
  return CountUnbrokenLines<IsGraphicPixel>(picture, below_top, Axis::Y) > 0;
}

// Shading across the page above a framed table, with a blank row between them.
bool IsBannerAboveTable(const KeyBitmap& picture, const PixelRect& banner, const PixelRect& lines) {
  // This comparison comes first because the row after the banner is read further down. With a
  // banner in rows 0 to 4, row 5 has to be blank and the lines may start at row 6 at the earliest.
  return banner.Rows().end < lines.y && lines.width > 1 && lines.height > 1 &&
         IsRectOutlineSet(picture, lines) &&
         picture.AllMatch<IsBlankPixel>(picture.Line(Axis::X, banner.Rows().end)) &&
         picture.AllMatch<IsRulePixel>({1, lines.y, picture.width() - 2, 1});
}

Answer JoinHead(HalfTable& table) {
  constexpr float kLow = 0.3f;
  constexpr Editions kLooksCloser = kFullOnly;
  const TableRegion& region = table.region;
  const KeyBitmap picture = region.picture();
  table.MeasureLines();
  // Without a head, or with one that is not joined, the combined box is that of the rulings alone.
  table.lines_and_head = table.lines;
  if (!table.head) return {};
  const PixelRect& head = *table.head;
  const bool looks_closer = kLooksCloser[region.edition()];
  // Here the rulings found are just the outline of the head, in the upper 30% of the region, and
  // shading runs on below it. CoversRegion and ReachesEdges then accept the section although its
  // lines cover little.
  table.has_shaded_column = looks_closer && table.lines == head &&
                            static_cast<float>(head.height) < kLow * static_cast<float>(picture.height()) &&
                            HasShadedColumn(picture);
  // Head and lines have to make up the height but for one row. In a region of 50 rows, a head of
  // 10 joins lines of 39 but not of 30. A single bottom rule, or rulings without columns, join at
  // any height.
  if (table.lines.height + head.height + 1 < picture.height() && !region.single_bottom_rule &&
      !region.rulings.columns().empty()) {
    return {};
  }
  if (looks_closer && IsBannerAboveTable(picture, head, table.lines)) return false;
  table.lines_and_head.Union(head);
  return {};
}

Answer SplitOffOutside(HalfTable& table) {
  const PixelRect& box = table.lines_and_head;
  const bool fills = box.width >= table.region.width() && box.height >= table.region.height();
  // Nothing is cut off when the box with the head fills the region or a panel lies behind the
  // table.
  if (table.is_on_panel || fills || !DetectContentOutsideBox(table.region)) return {};
  return SplitOffOutsideElements(table.region);
}

Answer AddShadingLines(HalfTable& table) {
  AddLinesOfShading(table.region);
  return {};
}

Answer HasFreeMargins(HalfTable& table) {
  TableRegion& region = table.region;
  // Worked out before the first return, because CompletesLines reads it and leaves the lines of a
  // framed table as they are.
  table.is_framed = !table.FillsRegion() && !table.is_on_panel &&
                    (IsBoxFullyFramed(region, table.lines) || IsLineBoxFramed(region, table.lines));
  // This looks at the rulings alone, without the head, so a table that only fills the region
  // together with its shading still has its margins checked.
  if (table.lines.width >= region.width() && table.lines.height >= region.height()) return {};
  if (table.is_framed) return SplitOffEdgeStrip(region);
  return Require(table.is_on_panel || CheckMarginStrips(region.picture(), table.lines));
}

Answer CoversRegion(HalfTable& table) {
  constexpr float kMost = 0.75f, kNearlyAll = 0.95f;
  const auto whole = static_cast<float>(table.region.picture().Bounds().Area());
  // Of 10,000 pixels the box of the lines needs 7,500. Below that a head is required, along with
  // either a shaded column or a combined box of about 9,500.
  if (kMost * whole <= static_cast<float>(table.lines.Area())) return {};
  return Require(table.head && (table.has_shaded_column ||
                                kNearlyAll * whole <= static_cast<float>(table.lines_and_head.Area())));
}

Answer SplitOffBlock(HalfTable& table) {
  // On a panel no block is looked for, as the panel already ties the content together.
  const std::optional<PixelRect> block = table.is_on_panel ? std::nullopt : FindDetachedBlock(table.region);
  return block ? Answer(SplitAtDetectedBlock(table.region, *block)) : Answer();
}

// ---- The grid

Answer ReachesEdges(HalfTable& table) {
  if (table.head) AddBandEdgeRulings(table.region, *table.head);
  table.MeasureLines();  // shading has added some
  return Require(table.FillsRegion() || table.is_on_panel || table.has_shaded_column ||
                 LineBoxFillsRegion(table.region, table.lines));
}

// Loose ends are judged before the grid is completed, since completion adds lines that would
// change the count.
Answer CompletesLines(HalfTable& table) {
  if (table.is_framed) return {};
  if (!HasFewLooseEnds(table.region)) return false;
  CompleteGrid(table.region, Rulings::kPartial);
  return {};
}

Answer SplitNestedTable(HalfTable& table) {
  // Both conditions must hold: the strip around the table is free, and rulings stick out of it.
  if (!IsOuterStripFree(table.region) || !DetectOverhangingRulings(table.region)) return {};
  return RunNestedRuledTable(table.region);
}

Answer ClosesFrame(HalfTable& table) { return Require(CompleteOuterFrame(table.region)); }

// Three drawn sides are strong evidence later on: FindsMissingLines adds nothing, HasDrawnGrid
// does not count sparse lines, and a table of a single cell is built without asking for a drawn
// box.
Answer CountDrawnSides(HalfTable& table) {
  table.has_three_sides = HasThreeLongOuterRulings(table.region);
  return {};
}

// Where a drawing in the cells makes most of the rules, the lines are found anew from the long ones.
Answer ReviewLines(HalfTable& table) {
  constexpr size_t kMany = 80;
  TableRegion& region = table.region;
  table.is_doubtful = ReviewRulingGrid(region, /*check_adjacency=*/true);
  if (!table.is_doubtful) return {};
  RulesBySize rules = SplitPathLinesBySize(region);
  // Dots count as large rules here, both for the comparison and for the frame.
  rules.large.insert(rules.large.end(), rules.dots.begin(), rules.dots.end());
  // The lines are isolated anew only with more than 80 large rules and still more small ones, for
  // instance 90 and 200. The frame search comes last in the condition, so it does not touch the
  // region unless the numbers fit.
  if (rules.large.size() <= kMany || rules.small.size() <= rules.large.size() ||
      !IsolateRulingFrame(region, rules.large, /*keep_out=*/true)) {
    // The flag is only ever raised here. Three sides found before the review stay valid if the new
    // lines no longer show them.
    if (RetryWithStrictRulings(region)) table.has_three_sides |= HasThreeLongOuterRulings(region);
    return {};
  }
  table.MeasureLines();
  // The lines are new, so the earlier completion and outer frame have to be repeated on them.
  if (!IsBoxFullyFramed(region, table.lines)) CompleteGrid(region, Rulings::kPartial);
  if (!CompleteOuterFrame(region)) return false;
  table.has_three_sides |= HasThreeLongOuterRulings(region);
  const std::unordered_set<const CJXQDFLR_ContentElement*> frame(region.frame_elements.begin(),
                                                                 region.frame_elements.end());
  // The paths that make up the frame are taken out of the region's elements, so that they are not
  // treated as content of the cells. The set is there for quick lookup.
  std::erase_if(region.elements, [&](const auto* element) { return frame.contains(element); });
  return {};
}

// Two lines in one direction are enough. The test runs as a step and once more in HasDrawnGrid,
// after lines have been dropped.
bool HasTwoLines(const TableRegion& region) {
  return region.rulings.rows().size() >= 2 || region.rulings.columns().size() >= 2;
}

Answer FindsMissingLines(HalfTable& table) {
  if (table.has_three_sides || IsRegularLattice(table.region)) return {};
  // A titled box has been recognised as a ruled table by CompleteColumnsOfRows and is filled like
  // one. Either way, a fill that fails refuses the section.
  return Require(table.has_titled_box ? FillRuledTable(table.region) : FillHalfRuledTable(table.region));
}

// Many lines of which few are drawn for any length are none.
bool HasSparseLines(const HalfTable& table, PerAxis<int> removed, PerAxis<int> solid) {
  constexpr int kMany = 20;
  constexpr float kFew = 0.4f, kHardlyAny = 0.1f;
  // Directions with 20 lines or fewer are never sparse. With 30 lines, ten solid ones are too few
  // by the first share, which has to hold in both directions, and two are too few by the second,
  // where one direction is enough.
  const auto has_few = [&](Axis axis, float share) {
    const int lines = table.first_lines[axis] - removed[axis];
    return lines > kMany && share * static_cast<float>(lines) > static_cast<float>(solid[axis]);
  };
  return (has_few(Axis::X, kFew) && has_few(Axis::Y, kFew)) || has_few(Axis::X, kHardlyAny) ||
         has_few(Axis::Y, kHardlyAny);
}

Answer HasDrawnGrid(HalfTable& table) {
  constexpr int kMaxDoubled = 5;
  TableRegion& region = table.region;
  const BitmapLineSet& positions = region.rulings.positions;
  // `positions` is a reference and follows the changes below, so this copy is needed to tell how
  // many lines were dropped.
  const BitmapLineSet before = positions;
  DropInnerEdgesOfFrame(region);
  // The marks are drawn from the lines that are left and the segments built from the marks, so
  // both calls come after the dropping and before anything is counted.
  MarkRulingLinesInBitmap(region);
  RebuildSegments(region);
  if (!HasTwoLines(region)) return false;
  int doubled = 0;
  for (const Axis axis : base::kAxes) {
    for (size_t i = 1; i < positions[axis].size(); ++i) {
      const int line = positions[axis][i - 1];
      // Two lines on neighbouring pixels count as doubled if their records overlap as well; two
      // rules that merely continue each other do not. Up to five such pairs in both directions
      // together are accepted.
      doubled += positions[axis][i] == line + 1 &&
                 RulingRecordsOverlap(region.rulings.records[axis], line, line + 1);
    }
  }
  if (doubled > kMaxDoubled || !HasRowStructure(region)) return false;
  const PerAxis<int> solid = CountSolidLines(region);
  if (!CheckThreeLineGrid(region, solid)) return false;
  const PerAxis<int> removed{static_cast<int>(before.x.size() - positions.x.size()),
                             static_cast<int>(before.y.size() - positions.y.size())};
  // Lines the review has already doubted, or a frame with three drawn sides, are not held to the
  // share of solid lines.
  return Require(table.is_doubtful || table.has_three_sides || !HasSparseLines(table, removed, solid));
}

// ---- Cells

// Two lines each way, on the region's edges, which were drawn before any was added.
bool IsDrawnBox(const TableRegion& region) {
  // The positions must be exactly the first and last line, so one inner ruling is enough to fail.
  // The recorded runs tell drawn edges from those that were merely added.
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    const int last = LastLine(region.picture(), axis);
    const RunMap& lengths = region.rulings.lengths[axis];
    return region.rulings.positions[axis] == std::vector{0, last} && RunOf(lengths, 0) >= kShortestRuling &&
           RunOf(lengths, last) >= kShortestRuling;
  });
}

bool BuildHalfTable(HalfTable& table) {
  TableRegion& region = table.region;
  const size_t rows = region.rulings.rows().size(), columns = region.rulings.columns().size();
  if (region.segments.IsEmpty()) return false;
  // Two rows of cells with a rule at the bottom and no inner column are taken for a head with a
  // line below it, not for a table.
  const bool is_line_below_head = region.single_bottom_rule && rows == 3 && columns < 3;
  if (is_line_below_head) return false;
  if (!HasSingleCell(region)) return BuildGridCells(region);
  // One cell is weak evidence, so it needs three long sides or a box that was fully drawn.
  if (table.has_three_sides) return BuildSingleCellTable(region);
  return IsDrawnBox(region) && BuildSingleCellTable(region, /*keep_stray_rulings=*/true);
}

Answer SplitOrBuild(HalfTable& table) {
  // Where gaps run through the grid, splitting is tried first, and the table is built in one piece
  // only if that fails. This step always answers, so the last word on the section is said here.
  if (FindGapBands(table.region)) return SplitAtGapBand(table.region) || BuildHalfTable(table);
  return MergeAdjacentSeparators(table.region) && BuildHalfTable(table);
}

Answer TakeFramesOfOpenCells(HalfTable& table) {
  // If the cells have frames of their own but the grid cannot be built, the section is refused and
  // no later step runs.
  return TryOpenGutterGrid(table.region) ? Answer(BuildGridCells(table.region)) : Answer();
}

// The order matters: many steps change marks or lines that later ones read.
constexpr Rule<Answer(HalfTable&)> kSteps[] = {
    {"large enough to be looked at", [](HalfTable& table) { return Require(table.region.EnsurePrepared()); }},
    {"free of plotted data", IsNone<ShowsPlottedData>},
    {"text ends at its rulings", IsNone<HasRuleThroughText>},
    {"rulings in a finer picture", LooksHalfRuled},
    {"rulings are told from other strokes",
     [](HalfTable& table) { return CorrectMarks(table.region), Answer(); }},
    {"rulings", HasRulings},
    {"cells with a frame each, to the end of the page", TakeFramesOfOpenCells},
    {"rulings that lie like those of a table",
     [](HalfTable& table) { return Require(CheckRulingLayout(table.region)); }},
    {"other than a rule beside the text", IsNone<HasRuleInMargin>},
    {"thin rulings", Needs<HasThinRulings>},
    {"a strip with rulings between its texts", Needs<CheckThinStrip>},
    {"rules enclose the content", Needs<HasEnclosingRules>},
    {"more than a slice of a wider grid", IsNone<IsColumnOfWiderGrid>},
    {"a top rule of its own", SplitOffTopRule},
    {"repair", RepairRulings},
    {"rulings drawn as lines", AreRulingsLines},
    {"free of slanted paths", IsNone<DetectSlantedPathFigure>},
    {"other than a bar chart", IsNone<DetectBarChartGrid>},
    {"free of scattered boxes", IsNone<DetectScatteredBoxes>},
    {"other than notices in frames", IsNone<DetectFramedNotices>},
    {"free of arrows", IsNone<DetectArrowDiagram>},
    {"other than a chart with a scale", IsNone<HasTickMarkedOuterLines>},
    {"a caption", CutIf<FindCaptionSplit>},
    {"breaks closed", CloseBreaksOfTex, kFullOnly},
    {"separate groups of rulings", SplitRulingGroups},
    {"a rule apart from the table", SplitOffEdgeRule},
    {"two blocks with a wide gap", SplitAtWideGap},
    {"a stack of ruled blocks", SplitStackedBlocks},
    {"one table's last rule, another's first", CutIf<FindDoubleRuleSplit>},
    {"other than a row of tiles", IsNone<IsAlternatingStripPattern>},
    {"areas across the table's edge", SplitOffStraddlers},
    {"a panel behind the table", TakePanelForFrame},
    {"without a banner above the table", JoinHead},
    {"text beside the table", SplitOffOutside},
    {"lines of shading", AddShadingLines},
    {"free margins", HasFreeMargins},
    {"rulings cover the region", CoversRegion},
    {"a block apart from the table", SplitOffBlock},
    {"rulings reach the edges", ReachesEdges},
    {"few loose ends", CompletesLines},
    {"rulings that stick out of the table", SplitNestedTable},
    {"other than a frame of the page", IsNone<IsPageSizedOpenGrid>},
    {"a frame that can be closed", ClosesFrame},
    {"a repeated head", CutIf<FindRepeatedHeaderSplit>},
    {"three sides are drawn", CountDrawnSides},
    {"review of the lines", ReviewLines},
    {"two lines", Needs<HasTwoLines>},
    {"missing lines found", FindsMissingLines},
    {"a repeated head between added lines", CutIf<FindRepeatedHeaderSplit>},
    {"a drawn grid", HasDrawnGrid},
    {"cells", SplitOrBuild},
};

}  // namespace

bool CJXQDFLR_BorderHalfTableGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kHalfRuled);
  HalfTable table{region};
  // A run that ends without an answer counts as a refusal. The section may still be detached from
  // its parent if CheckRulingLayout found other graphics over the rulings.
  if (!FirstAnswer(attempt.context(), kSteps, table).value_or(false))
    return region.may_leave_tree && DetachSectionFromParent(region);
  // Elements that were held out are committed only after success; a refusal returns above without
  // doing so.
  CommitHeldOutElements(region);
  return true;
}

}  // namespace layout
