/*
 * Runs a queue of elements past a fixed row of recognisers, one small step a call. A recogniser
 * that takes the element builds on the next call, and what it makes goes to the end of the queue,
 * to be offered from the first recogniser on.
 */
#include "layout/processors/separate/recognizer_loop.h"

#include "layout/elements/tree/tree_edit.h"
#include "layout/processors/separate/line_recognizer.h"
#include "layout/processors/separate/section_recognizer.h"
#include "layout/processors/separate/table_row_recognizer.h"

namespace layout {

void RecognizerLoop::CollectLeafElements(CJXQDFLR_StructureElement& root) {
  if (root.IsLeaf()) {
    queue_.push_back(&root);
    return;
  }
  for (CJXQDFLR_StructureElement* child : Children(root)) {
    if (!child->Is(StructureType::kArtifacts) && !child->Is(StructureType::kFigure))
      CollectLeafElements(*child);
  }
}

void RecognizerLoop::CreateRecognizers(CJXQDFLR_RecognizeContext& context) {
  recognizers_.clear();
  recognizers_.push_back(std::make_unique<CJXQDFLR_SectionRecognizer>(context));
  recognizers_.push_back(std::make_unique<CJXQDFLR_TableRowRecognizer>(context));
  recognizers_.push_back(std::make_unique<CJXQDFLR_LineRecognizer>(context));
}

StageResult RecognizerLoop::RunRecognizers() {
  if (!current_ && !TakeNextElement()) return kDone;
  CJXQDFLR_SeparateRecognizer& recognizer = *recognizers_[recognizer_];
  if (!has_taken_) {
    has_taken_ = recognizer.Recognize(*current_);
    if (!has_taken_) GoOn();
    return kMore;
  }

  recognizer.Build();
  for (CJXQDFLR_StructureElement* made : recognizer.TakeOutput()) queue_.push_back(made);
  // An emptied element is finished, so the other recognisers are skipped; one that still has
  // contents is offered to the next.
  if (current_->GetContents().Count() == 0) {
    Retire(*current_);
    current_ = nullptr;
  }
  GoOn();
  return kMore;
}

bool RecognizerLoop::TakeNextElement() {
  while (!queue_.empty()) {
    CJXQDFLR_StructureElement* const next = queue_.front();
    queue_.pop_front();
    // May have been retired or emptied since it was queued.
    if (next->IsRetired() || next->GetContents().Count() == 0) continue;
    current_ = next;
    return true;
  }
  return false;
}

void RecognizerLoop::GoOn() {
  has_taken_ = false;
  // With no current element the index is not advanced but reset; after the last recogniser it
  // wraps to 0 and the element is let go.
  if (!current_ || ++recognizer_ == recognizers_.size()) {
    current_ = nullptr;
    recognizer_ = 0;
  }
}

}  // namespace layout
