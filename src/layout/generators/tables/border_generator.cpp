/*
 * Decides whether a section is a table drawn with rules or a frame around other content, and
 * builds what it finds. Run wraps the attempt in a TableRegion, and MakeTable takes it through
 * named lists of rules, with shorter ways out between them for ornaments, framed cells and frames
 * around boxes or whole tables. The steps share that one region, so their order matters. After a
 * success the held-out elements are committed; after a failure the section may still be detached
 * from its parent.
 */
#include "layout/generators/tables/border_generator.h"

#include "layout/framework/verdicts.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/cells/grid_cells.h"
#include "layout/generators/tables/cells/single_cell.h"
#include "layout/generators/tables/cuts/blank_bands.h"
#include "layout/generators/tables/cuts/blank_ranges.h"
#include "layout/generators/tables/cuts/split_gap.h"
#include "layout/generators/tables/frame/charts.h"
#include "layout/generators/tables/frame/crossed_text.h"
#include "layout/generators/tables/frame/frame_checks.h"
#include "layout/generators/tables/frame/framed_section.h"
#include "layout/generators/tables/frame/section_detachment.h"
#include "layout/generators/tables/grid/edge_frame.h"
#include "layout/generators/tables/grid/gutter_grid.h"
#include "layout/generators/tables/grid/ruled_grid.h"
#include "layout/generators/tables/grid/ruling_positions.h"
#include "layout/generators/tables/half_ruled/ruled_rows.h"
#include "layout/generators/tables/hidden_rules.h"
#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {
namespace {

// Goes from a frame that is found as it stands to one that has to be completed. If a complete
// frame can't be promoted, closing the gaps is still tried.
bool FindOrCloseFrame(TableRegion& region) {
  if (DetectFramedSection(region, region.picture())) return true;
  if (IsOpenFramedFillTable(region)) {
    CompleteMissingFrameAxis(region);
    return true;
  }
  return (HasCompleteFrame(region) && PromoteEdgeFramePaths(region)) || CloseFrameGaps(region);
}

// Fails only if every pixel of the picture belongs to a rule.
bool LeavesRoom(TableRegion& region) {
  return !region.picture().AllMatch<IsRulePixel>(region.picture().Bounds());
}

// Each cell has a frame of its own.
bool TakeFramesOfCells(TableRegion& region) { return ExtractRulingLines(region) && TryGutterGrid(region); }

bool BuildCells(TableRegion& region) {
  if (region.gap_split_pending) return SplitAtGapBand(region);
  return HasSingleCell(region) ? BuildSingleCellTable(region) : BuildGridCells(region);
}

// Whatever is not text counts as an ornament, and goes into the plan as settled, ahead of the
// texts.
bool PartOrnamentsFromText(TableRegion& region) {
  ElementList ornaments, texts;
  for (CJXQDFLR_ContentElement* element : region.attempt.elements())
    (element->IsText() ? texts : ornaments).push_back(element);
  LayerPlan plan(region.attempt);
  plan.AddSettled(ornaments);
  plan.Add(texts);
  return plan.Apply();
}

// The last rule can't refuse: it returns true whatever CorrectMarks does, and is listed for its
// effect on the region.
constexpr Rule<bool(TableRegion&)> kIsOneTable[] = {
    {"large enough to be looked at", [](TableRegion& region) { return region.EnsurePrepared(); }},
    {"free of plotted data", [](TableRegion& region) { return !ShowsPlottedData(region); }},
    {"text ends at its rulings", [](TableRegion& region) { return !HasRuleThroughText(region); }},
    {"rulings are told from other strokes", [](TableRegion& region) { return CorrectMarks(region), true; }},
};
constexpr Rule<bool(TableRegion&)> kHasFrame[] = {
    {"rulings frame it", FindOrCloseFrame},
    {"rulings leave room", LeavesRoom},
};
constexpr Rule<bool(TableRegion&)> kHasCells[] = {
    {"its rulings make a grid", BuildRuledGrid},
    {"the grid has cells", BuildCells},
};

bool MakeTable(TableRegion& region) {
  if (!AllOf(region.context(), kIsOneTable, region)) return false;
  if (HasOnlyOrnamentsAround(region)) return PartOrnamentsFromText(region);
  // Where each cell has a frame of its own, the gaps between them are no places to cut, nor do they break the
  // frame.
  if (HasEdgesOfFramedCells(region) && TakeFramesOfCells(region)) return BuildCells(region);
  if (!AllOf(region.context(), kHasFrame, region)) return false;
  // Tried a second time, now without asking for the edges of framed cells first, but with a frame
  // known to be there.
  if (TakeFramesOfCells(region)) return BuildCells(region);
  if (IsFrameAroundBoxes(region)) return BuildSingleCellTable(region);
  if (AreTablesInFrame(region.elements, BoxOf(region.section()))) return BuildSingleCellTable(region);
  // A gap without room for cells ends the attempt, while a cut that fails there lets the region go
  // on to the grid.
  if (const std::optional<SplitGap> gap = FindSplitGap(region)) {
    if (!HasRoomForCells(region)) return false;
    if (SplitAtRange(region, *gap)) return true;
  }
  return AllOf(region.context(), kHasCells, region);
}

}  // namespace

bool CJXQDFLR_BorderGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kRuled);
  if (!MakeTable(region)) return region.may_leave_tree && DetachSectionFromParent(region);
  CommitHeldOutElements(region);
  return true;
}

}  // namespace layout
