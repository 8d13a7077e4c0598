#pragma once

#include "layout/basics/geometry.h"

namespace layout {

// Returns whether `a` is so much taller than `b` that it may be an initial before it. Both as turned by a
// frame.
inline bool CrossExtentExceeds(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return a.Height() > 1.5f * b.Height();
}

// The box of a line, as far as it tells what stands on the same row. A sign that stands before a long text
// and is far taller does not count: it reaches into the next line, which is another line all the same.
//
//   /!\  Here is a note for the reader
//   ---  who knows the history
class RowBox {
 public:
  void Add(const CJXQDFLR_Rect& part) {
    if (part.IsEmpty()) return;
    const bool is_first = first_.IsEmpty() || part.left < first_.left;
    behind_.Union(is_first ? first_ : part);
    if (is_first) first_ = part;
  }
  void Add(const RowBox& other) {
    Add(other.first_);
    behind_.Union(other.behind_);
  }

  CJXQDFLR_Rect Get() const {
    constexpr float kLongText = 5;  // times the height of the sign: no limits beside an integral
    CJXQDFLR_Rect box = behind_;
    if (!CrossExtentExceeds(first_, behind_) || behind_.Width() < kLongText * first_.Height())
      box.Union(first_);
    return box;
  }

 private:
  CJXQDFLR_Rect first_;   // what stands first in the line
  CJXQDFLR_Rect behind_;  // all else
};

}  // namespace layout
