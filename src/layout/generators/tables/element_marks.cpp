/*
 * Groups the paint records of a region by element, so that marks can be read or changed through
 * their element. All marks lie in one array, and the entries are spans of it, so the array must
 * not grow once the constructor has cut it up.
 */
#include "layout/generators/tables/element_marks.h"

#include "layout/elements/content_element.h"

namespace layout {

ElementMarks::ElementMarks(ElementSpan elements, std::vector<CJXQDFLR_ThumbnailColourRecord> records) {
  marks_.reserve(records.size());
  for (CJXQDFLR_ThumbnailColourRecord& record : records) marks_.push_back({std::move(record)});
  std::span<ElementMark> rest = marks_;
  // Both lists are walked in step, which is why their order must agree. With elements A, B, C and
  // records A, A, C, element A gets two marks, B no entry and C one.
  for (CJXQDFLR_ContentElement* element : elements) {
    const auto end = std::ranges::find_if(rest, [&](const auto& mark) { return mark.element != element; });
    if (end == rest.begin()) continue;
    index_[element] = entries_.size();
    entries_.push_back({element, {rest.begin(), end}});
    rest = {end, rest.end()};
  }
}

void ElementMarks::Move(PixelPoint by) {
  for (ElementMark& mark : marks_) {
    mark.place.box = mark.place.box.Moved(by);
    for (GridPlace& segment : mark.segments) segment.box = segment.box.Moved(by);
  }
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
