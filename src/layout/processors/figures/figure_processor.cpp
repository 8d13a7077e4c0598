/*
 * Runs the search for figures, their building and the clean-up of the tree as five stages, in an
 * order where the regions and groups exist before they are used. Both live in the state, so that
 * they outlast a pause.
 */
#include "layout/processors/figures/figure_processor.h"

#include "layout/processors/figures/figure_elements.h"
#include "layout/processors/figures/lone_wrappers.h"

namespace layout {

Status CJXQDFLR_AIFigureProcessor::Run(IJXQDFLR_CallBack* callback) {
  CJXQDFLR_StructureElement* const root = context().result_root;
  if (context().options.detection_model == 0 || !root || root->IsLeaf()) return kFinished;
  FigureRegions& regions = state_->regions;
  std::vector<FigureGroup>& groups = state_->groups;
  return RunStages(state_->cursor,
                   {[&] {
                      // Without regions there are no groups, yet the last stage still clears away
                      // wrappers.
                      regions = CollectFigureRegions(context());
                      groups = CollectFigureGroups(*root, regions);
                    },
                    [&] {
                      MergeFigureGroups(groups, regions);
                      FilterFigureGroups(groups);
                    },
                    [&] { BuildFigureElements(groups); }, [&] { MergeFigureDivs(*root, regions); },
                    [&] { CollapseLoneWrappers(*root); }},
                   callback);
}

}  // namespace layout
