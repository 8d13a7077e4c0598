#include "pdf/form/handlers/annotation_iterator.h"

#include <algorithm>

#include "pdf/sdk/page_view.h"

void CPDFSDK_AnnotIterator::Rebuild(const CPDFSDK_ViewPage& view) {
  annots_.clear();
  for (const auto& annot : view.GetAnnots()) annots_.push_back(annot.get());
  std::ranges::reverse(annots_);
  std::ranges::stable_sort(annots_, {}, &CPDFSDK_Annot::GetLayoutOrder);
  if (options_.focus_in_place) return;
  const auto focus = std::ranges::find(annots_, view.GetFocusAnnotIfOnPage());
  if (focus != annots_.end()) std::rotate(annots_.begin(), focus, focus + 1);
}

CPDFSDK_Annot* CPDFSDK_AnnotIterator::Step(int& position, bool forward) const {
  const int count = Count();
  if (count == 0) {
    position = -1;
    return nullptr;
  }
  const int first = forward ? 0 : count - 1, last = forward ? count - 1 : 0;
  if (position < 0) {
    position = first;
  } else if (position == last || position >= count) {
    position = options_.wrap ? first : -1;
  } else {
    position += forward ? 1 : -1;
  }
  return position < 0 ? nullptr : annots_[position];
}

// From one that is not among them, it starts anew.
CPDFSDK_Annot* CPDFSDK_AnnotIterator::StepFrom(const CPDFSDK_Annot* annot, bool forward) const {
  const auto found = std::ranges::find(annots_, annot);
  int position = found == annots_.end() ? -1 : static_cast<int>(found - annots_.begin());
  return Step(position, forward);
}
