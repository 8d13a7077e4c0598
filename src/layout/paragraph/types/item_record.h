#pragma once

// What lists and tables of contents have in common: items of whole lines, which all begin at one indent
// level.

#include "layout/paragraph/paragraph_record.h"

namespace layout {

// Lines without a large gap between them.
struct CJXQDFLR_ListSegment {
  CJXQDFLR_IntRange lines;
  int level = 0;                // the `indent_level` of the first line
  float unit = kNaN;            // the smallest line height; thresholds are multiples of it
  float min_end_indent = kNaN;  // of the line that reaches furthest
  std::vector<CJXQDFLR_IntRange> items{};
};

class ItemRecord : public CJXQDFLR_TBPRecord {
 public:
  using CJXQDFLR_TBPRecord::CJXQDFLR_TBPRecord;

  void CollectEvidence(std::vector<int>& levels) const override {
    levels.insert(levels.end(), segments.size(), kStrongestEvidence);
  }
  bool HasOneLevel() const {
    return std::ranges::all_of(segments, [this](const CJXQDFLR_ListSegment& segment) {
      return segment.level == segments.front().level;
    });
  }

  std::vector<CJXQDFLR_ListSegment> segments;  // in the order of their lines
};

}  // namespace layout
