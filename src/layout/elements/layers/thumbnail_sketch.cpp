/*
 * Collects the strokes of a picture and tells the profile, if there is one, what they stand for.
 */
#include "layout/elements/layers/thumbnail_sketch.h"

#include "base/limits.h"
#include "layout/elements/content_element.h"

namespace layout {

void ThumbnailSketch::PaintBox(const CJXQDFLR_ContentElement& element, InkClass ink, const PixelRect& box) {
  if (element.GetRecognizeContext().budget.Spend(box.Area() / base::limits::kKeyPixelsPerWorkUnit)) {
    strokes_.push_back({box, KeyColorOf(ink)});
  }
}

void ThumbnailSketch::Report(const CJXQDFLR_ContentElement& element, CJXQDFLR_ThumbnailColourRecord record,
                             const CJXQDFLR_Rect& covered) {
  if (!profile_) return;
  profile_->SetColorSeen(record.ink);
  profile_->painted.push_back(covered);
  // Filled in here, so callers can leave it null in the record they pass.
  record.element = &element;
  profile_->records.push_back(std::move(record));
}

void ThumbnailSketch::Draw(const CJXQDFLR_ContentElement& element, InkClass ink, const GridPlace& place,
                           int index) {
  PaintBox(element, ink, place.box);
  // PaintBox does not tell whether the budget sufficed, so a piece is reported even when its
  // stroke was dropped.
  if (profile_) Report(element, {index, ink, place}, place.rect);
}

}  // namespace layout
