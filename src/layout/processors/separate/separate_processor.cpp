/*
 * Runs the stages that split a page into finer elements; floating objects are drawn into the text
 * before the leaves are collected, and restored once the recognisers are done.
 */
#include "layout/processors/separate/separate_processor.h"

#include "layout/processors/separate/floating_objects.h"

namespace layout {

Status CJXQDFLR_SeparateProcessor::Run(IJXQDFLR_CallBack* callback) {
  // Without a tree there is nothing to work on.
  if (!context().result_root) return kFailure;
  CJXQDFLR_StructureElement& root = *context().result_root;
  RecognizerLoop& loop = state_->loop;
  return RunStages(state_->cursor,
                   {[&] {
                      InlineFloatingObjects(root);
                      GroupRootFormulas(root);
                    },
                    [&] { loop.CollectLeafElements(root); }, [&] { loop.CreateRecognizers(context()); },
                    [&] { return loop.RunRecognizers(); }, [&] { RestoreDetectedObjects(root); }},
                   callback);
}

}  // namespace layout
