#include "layout/elements/layers/thumbnail_profile.h"

#include "layout/elements/content_element.h"

namespace layout {

void CJXQDFLR_ThumbnailColourProfile::SetColourSeen(InkClass ink) {
  red_seen |= ink == InkClass::kText;
  green_seen |= ink == InkClass::kGraphic;
  blue_seen |= ink == InkClass::kRule;
}

void CJXQDFLR_ThumbnailColourProfile::AddSpans(const CJXQDFLR_Rect& rect) {
  for (const Axis axis : base::kAxes) new_spans_[axis].Append(Along(rect, axis));
}

void CJXQDFLR_ThumbnailColourProfile::UniteSpans() {
  for (const Axis axis : base::kAxes) {
    spans[axis].AddAll(new_spans_[axis]);
    new_spans_[axis].Clear();
  }
}

void CJXQDFLR_ThumbnailColourProfile::AddRecord(const CJXQDFLR_ContentElement& element,
                                                CJXQDFLR_ThumbnailColourRecord record) {
  if (!keep_records) return;
  const int index = static_cast<int>(records_.size());
  records_.push_back(std::move(record));
  if (last_element_ != &element) records_of_[last_element_ = &element].begin = index;
  records_of_[&element].end = index + 1;
}

std::span<const CJXQDFLR_ThumbnailColourRecord> CJXQDFLR_ThumbnailColourProfile::RecordsOf(
    const CJXQDFLR_ContentElement& element) const {
  const auto found = records_of_.find(&element);
  if (found == records_of_.end()) return {};
  return std::span(records_).subspan(found->second.begin, found->second.Length());
}

}  // namespace layout
