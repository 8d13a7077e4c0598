/*
 * Answers questions about the candidate sets of a page and finds its ruled frames when they are
 * first wanted.
 */
#include "layout/processors/detection/candidates.h"

#include <algorithm>

#include "layout/processors/detection/frame_lines.h"

namespace layout {
std::span<const CJXQDFLR_Rect> AnalysedPage::RuledFrames() {
  // An empty result is kept too, so the elements must be complete before the first call.
  if (!ruled_frames_) ruled_frames_ = FindRuledFrames(elements);
  return *ruled_frames_;
}

bool DetectionCandidates::IsEmpty() const {
  return std::ranges::all_of(sets_, [](const Set& set) { return set.empty(); });
}

ElementList DetectionCandidates::Pictured(const AnalysedPage& page) const {
  ElementList pictured;
  // Walks the page instead of the unordered sets, which keeps the order and yields an element of
  // several sets once.
  std::ranges::copy_if(page.elements, std::back_inserter(pictured), [this](const auto* element) {
    return std::ranges::any_of(sets_, [&](const Set& set) { return set.contains(element); });
  });
  return pictured;
}

}  // namespace layout
