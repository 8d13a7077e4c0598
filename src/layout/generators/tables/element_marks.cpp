#include "layout/generators/tables/element_marks.h"

#include "layout/elements/content_element.h"

namespace layout {

ElementMarks::ElementMarks(ElementSpan elements, const CJXQDFLR_ThumbnailColourProfile& profile) {
  for (CJXQDFLR_ContentElement* element : elements) {
    const std::span<const CJXQDFLR_ThumbnailColourRecord> records = profile.RecordsOf(*element);
    if (records.empty() || !index_.emplace(element, entries_.size()).second) continue;
    Entry& entry = entries_.emplace_back(Entry{element, {}});
    entry.marks.reserve(records.size());
    for (const CJXQDFLR_ThumbnailColourRecord& record : records) entry.marks.push_back({record});
  }
}

void ElementMarks::Move(PixelPoint by) {
  for (Entry& entry : entries_) {
    for (ElementMark& mark : entry.marks) {
      mark.place.box = mark.place.box.Moved(by);
      for (GridPlace& segment : mark.segments) segment.box = segment.box.Moved(by);
    }
  }
}

size_t ElementMarks::Count() const {
  size_t count = 0;
  for (const Entry& entry : entries_) count += entry.marks.size();
  return count;
}

std::span<ElementMark> ElementMarks::Of(const CJXQDFLR_ContentElement& element) {
  const auto found = index_.find(&element);
  if (found == index_.end()) return {};
  return entries_[found->second].marks;
}

std::span<const ElementMark> ElementMarks::Of(const CJXQDFLR_ContentElement& element) const {
  return const_cast<ElementMarks*>(this)->Of(element);
}

const ElementMark* ElementMarks::OnlyOf(const CJXQDFLR_ContentElement& element) const {
  const std::span<const ElementMark> marks = Of(element);
  return marks.size() == 1 ? &marks.front() : nullptr;
}

bool ElementMarks::ElementHasLineRecord(const CJXQDFLR_ContentElement& element) const {
  return std::ranges::any_of(Of(element), &ElementMark::IsRule);
}

}  // namespace layout
