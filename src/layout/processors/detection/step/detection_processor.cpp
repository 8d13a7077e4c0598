/*
 * Runs the detection on a page as a row of stages that can pause in between. The first gathers the
 * leaves of the tree and their elements; then come the analyses, the picture, the model, the
 * claims, the texts of charts and the writing of the tree. What a stage leaves for later ones is
 * kept in the state, not in locals of Run. A stage with nothing to go on skips the rest, including
 * the writing.
 */
#include "layout/processors/detection/step/detection_processor.h"

#include "layout/processors/detection/charts/chart_finder.h"
#include "layout/processors/detection/charts/charts.h"
#include "layout/processors/detection/charts/texts/chart_texts.h"
#include "layout/processors/detection/step/found_boxes.h"
#include "layout/processors/detection/step/tree_clean_up.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

// Gathers the leaves in tree order. Kinds are tested on children only, so the element it starts
// from is not ruled out, while a settled child is left out with all that is below it.
void CollectLeafStructureElements(Element& element, StructureList& leaves) {
  if (element.IsLeaf()) {
    leaves.push_back(&element);
    return;
  }
  for (Element* child : Children(element)) {
    const bool is_settled = child->Is(StructureType::kArtifacts) || child->Is(StructureType::kFigure) ||
                            child->Is(StructureType::kDecoration);
    if (!is_settled) CollectLeafStructureElements(*child, leaves);
  }
}

}  // namespace

Status CJXQDFLR_DetectionProcessor::Run(IJXQDFLR_CallBack* callback) {
  constexpr Editions kFindsChartsItself = kFullOnly, kLaterStepsAskForBoxes = kFullOnly;
  const Edition edition = context().edition();
  CJXQDF_Detection_Module* service = ModelsOf(context()).detection;
  Element* root = context().result_root;
  if (context().options.detection_model == 0 || !root) return kFinished;
  if (!service && !kFindsChartsItself[edition]) return kFinished;

  // From here on a missing service implies the full edition.
  CJXQDFLR_DetectionProcessorState& state = *state_;
  return RunStages(state.cursor,
                   {[&] {
                      StructureList leaves;
                      CollectLeafStructureElements(*root, leaves);
                      if (!service) {
                        // Charts are sought in the content of all leaves at once; with none found
                        // the later stages have nothing to do.
                        ElementList content;
                        for (const Element* leaf : leaves) AppendElements(content, Content(*leaf));
                        state.found = FindAxisCharts(content, context().GetPageRect());
                        if (state.found.empty()) return kSkipRest;
                      }
                      state.page.emplace(context());
                      for (Element* leaf : leaves) {
                        state.leaves.emplace_back(*leaf);
                        AppendElements(state.page->elements, state.leaves.back().loose);
                      }
                      return state.page->elements.empty() ? kSkipRest : kDone;
                    },
                    [&] {
                      if (service) {
                        state.analyses = RunAnalyses(*state.page);
                      } else {
                        // No analyses have sorted the content here, so each element is a candidate
                        // for the charts found.
                        state.analyses.candidates.Add(CandidateKind::kCharts, state.page->elements);
                      }
                    },
                    [&] {
                      if (!service) return kDone;
                      state.picture = PrepareModelInput(state.analyses.candidates.Pictured(*state.page),
                                                        state.analyses.picture);
                      return state.picture ? kDone : kSkipRest;
                    },
                    [&] {
                      if (service)
                        state.found =
                            RunDetectionModel(*service, *state.picture, state.analyses.candidates, edition);
                      // Comes before the test for an empty list, so that the context is also
                      // handed an empty result of the model.
                      if (kLaterStepsAskForBoxes[edition]) AppendDetections(context(), state.found);
                      return state.found.empty() ? kSkipRest : kDone;
                    },
                    [&] {
                      for (DetectedLeaf& leaf : state.leaves) {
                        CollectDetectedElements(leaf, state.found, state.analyses.candidates, *state.page);
                      }
                    },
                    [&] {
                      bool has_cut_charts = false;  // only a service's boxes are rough
                      // The |= does not cut short, so with a service each leaf is restored even
                      // after one has reported a cut chart. This loop has to end before texts are
                      // collected, since all leaves need the final value.
                      for (DetectedLeaf& leaf : state.leaves)
                        has_cut_charts |= service && RestoreCharts(leaf, state.found);
                      if (edition == Edition::Lite && !context().options.restore_charts) return;
                      for (DetectedLeaf& leaf : state.leaves) CollectTexts(leaf, state.found, has_cut_charts);
                    },
                    [&] {
                      int groups = 0;
                      bool has_regions = false;
                      for (DetectedLeaf& leaf : state.leaves) {
                        groups += leaf.IsGroup();
                        // Here too |= makes sure that each leaf is written, not just those up to
                        // the first with a region.
                        has_regions |= leaf.WriteTree();
                      }
                      if (!has_regions || root->IsLeaf()) return;
                      // One group was the whole page, and is only a wrapper around what was detected.
                      if (groups == 1) DissolveSingleDiv(*root);
                      PlaceBibliography(*root);
                    }},
                   callback);
}

}  // namespace layout
