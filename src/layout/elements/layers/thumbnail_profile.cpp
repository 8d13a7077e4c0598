#include "layout/elements/layers/thumbnail_profile.h"

#include "layout/elements/content_element.h"

namespace layout {

void CJXQDFLR_ThumbnailColourProfile::SetColourSeen(InkClass ink) {
  red_seen |= ink == InkClass::kText;
  green_seen |= ink == InkClass::kGraphic;
  blue_seen |= ink == InkClass::kRule;
}

void CJXQDFLR_ThumbnailColourProfile::AddRecord(const CJXQDFLR_ContentElement& element,
                                                CJXQDFLR_ThumbnailColourRecord record) {
  if (!keep_records) return;
  const int index = static_cast<int>(records_.size());
  records_.push_back(std::move(record));
  if (last_element_ != &element) {
    last_element_ = &element;
    range_of_[&element] = ranges_.size();
    ranges_.push_back({index, index});
  }
  ranges_.back().end = index + 1;
}

std::span<const CJXQDFLR_ThumbnailColourRecord> CJXQDFLR_ThumbnailColourProfile::RecordsOf(
    const CJXQDFLR_ContentElement& element) const {
  const auto found = range_of_.find(&element);
  if (found == range_of_.end()) return {};
  const CJXQDFLR_IntRange range = ranges_[found->second];
  return std::span(records_).subspan(range.begin, range.Length());
}

}  // namespace layout
