/*
 * Applies the majority of the votes on character text as a single stage, and finishes at once
 * under reduced analysis.
 */
#include "layout/processors/backgrounds/character_vote_processor.h"

#include "layout/framework/fonts/font_utils.h"

namespace layout {

Status CJXQDFLR_SemanticCorrectionProcessor::Run(IJXQDFLR_CallBack* callback) {
  if (context().options.reduced_analysis) return kFinished;
  return RunStages(state_->cursor, {[&] { FontUtilsOf(context()).ApplyMajorityCharText(); }}, callback);
}

}  // namespace layout
