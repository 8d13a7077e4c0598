#include "layout/generators/tables/border_generator.h"

#include "layout/framework/verdicts.h"
#include "layout/generators/tables/cells/grid_cells.h"
#include "layout/generators/tables/cells/single_cell.h"
#include "layout/generators/tables/frame/framed_section.h"
#include "layout/generators/tables/grid/ruled_grid.h"
#include "layout/generators/tables/hidden_rules.h"

namespace layout {
namespace {

bool IsFramed(TableRegion& region) { return DetectFramedSection(region, region.picture()); }

bool IsMoreThanInk(TableRegion& region) {
  return !region.picture().AllMatch<IsRulePixel>(region.picture().Bounds());
}

bool BuildCells(TableRegion& region) {
  if (region.gap_split_pending) return false;
  const bool is_single = region.rulings.rows().size() <= 2 && region.rulings.columns().size() <= 2;
  return is_single ? BuildSingleCellTable(region) : BuildGridCells(region);
}

constexpr Rule<bool(TableRegion&)> kMakesTable[] = {
    {"large enough to be looked at", [](TableRegion& region) { return region.EnsurePrepared(); }},
    {"rulings frame it", IsFramed},
    {"rulings leave room", IsMoreThanInk},
    {"its rulings make a grid", BuildRuledGrid},
    {"the grid has cells", BuildCells},
};

}  // namespace

bool CJXQDFLR_BorderGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kRuled);
  if (!AllOf(region.context(), kMakesTable, region)) return false;
  CommitHeldOutElements(region);
  return true;
}

}  // namespace layout
