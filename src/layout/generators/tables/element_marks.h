#pragma once

// How each element of a table region was painted into the picture, and what it counts as now: rule, area or
// text.

#include <span>
#include <unordered_map>
#include <vector>

#include "layout/elements/layers/thumbnail_profile.h"

namespace layout {

// `ink` changes when a stage finds that a rule is none, or that an area is one. `place.box` and the boxes of
// the segments are pixels of the region's picture.
struct ElementMark : CJXQDFLR_ThumbnailColourRecord {
  bool IsRule() const { return ink == InkClass::kRule; }
  // Returns whether the element was taken apart: then its segments are rules, not its whole box.
  bool HasSegments() const { return segment_source != SegmentSource::kNone; }

  bool was_promoted = false;  // from an area to a rule
};

// The marks of all elements, in painting order.
class ElementMarks {
 public:
  struct Entry {
    CJXQDFLR_ContentElement* element;
    std::span<ElementMark> marks;  // one for each piece that was painted; never empty
  };

  ElementMarks() = default;
  // Takes the elements that the records tell of, in the same order.
  ElementMarks(ElementSpan elements, std::vector<CJXQDFLR_ThumbnailColourRecord> records);
  ElementMarks(ElementMarks&&) = default;
  ElementMarks& operator=(ElementMarks&&) = default;

  // Moves all boxes, after the picture got another corner.
  void Move(PixelPoint by);

  std::span<Entry> entries() { return entries_; }
  std::span<const Entry> entries() const { return entries_; }

  size_t Count() const { return marks_.size(); }  // of all elements together

  // Returns an empty span for an element that was not painted.
  std::span<ElementMark> Of(const CJXQDFLR_ContentElement& element);
  std::span<const ElementMark> Of(const CJXQDFLR_ContentElement& element) const;
  // Returns null unless the element has exactly one.
  const ElementMark* OnlyOf(const CJXQDFLR_ContentElement& element) const;
  bool ElementHasLineRecord(const CJXQDFLR_ContentElement& element) const;

 private:
  std::vector<ElementMark> marks_;
  std::vector<Entry> entries_;
  std::unordered_map<const CJXQDFLR_ContentElement*, size_t> index_;
};

}  // namespace layout
