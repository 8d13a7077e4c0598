#include "layout/elements/layers/thumbnail_profile.h"

#include "layout/elements/content_element.h"

namespace layout {

bool CJXQDFLR_ThumbnailColourProfile::ByCreation::operator()(const CJXQDFLR_ContentElement* a,
                                                             const CJXQDFLR_ContentElement* b) const {
  return a->GetCreationIndex() < b->GetCreationIndex();
}

void CJXQDFLR_ThumbnailColourProfile::SetColourSeen(InkClass ink) {
  red_seen |= ink == InkClass::kText;
  green_seen |= ink == InkClass::kGraphic;
  blue_seen |= ink == InkClass::kRule;
}

void CJXQDFLR_ThumbnailColourProfile::AddSpans(const CJXQDFLR_Rect& rect) {
  for (const Axis axis : base::kAxes) spans[axis].InsertRange(Along(rect, axis));
}

void CJXQDFLR_ThumbnailColourProfile::AddRecord(const CJXQDFLR_ContentElement& element,
                                                CJXQDFLR_ThumbnailColourRecord record) {
  if (keep_records) records[&element].push_back(std::move(record));
}

std::span<const CJXQDFLR_ThumbnailColourRecord> CJXQDFLR_ThumbnailColourProfile::RecordsOf(
    const CJXQDFLR_ContentElement& element) const {
  const auto found = records.find(&element);
  if (found == records.end()) return {};
  return found->second;
}

}  // namespace layout
