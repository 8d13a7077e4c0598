#pragma once

// Where are the words of a line? The walker goes through its elements in reading order and tells the runs of
// characters and the breaks between them:
//
//   "two words" [picture]   ->   run, word gap, run, box gap, whole element

#include <vector>

#include "layout/basics/callback.h"
#include "layout/elements/element_access.h"

namespace layout {

enum class WalkItemKind : uint8_t {
  kCharRun = 0,
  kWholeElement = 1,  // one that is no text
  kSpace = 2,         // not told: spaces only show in the gaps that they leave
  kWordGap = 3,       // within a text element
  kElementGap = 4,    // between two text elements
  kBoxGap = 5,        // between two elements of which one is no text
  kBackStep = 6,      // the text goes on more than half a character back
  kNone = 7,
};

struct CJXQDFLR_TextWalkItem {
  WalkItemKind kind = WalkItemKind::kNone;
  IJXQDFLR_Element* element = nullptr;  // null for a break
  CJXQDFLR_IntRange range = {};         // null for a break and for a structure element
  // Of a break: between the origins of the two characters, in thousandths of the first one's font size; of a
  // box gap, between the boxes in page units.
  float distance = 0;
};

class CJXQDFLR_TextElementWalker {
 public:
  template <Elements List>
  void Start(const List& elements, PageDirection direction = PageDirection::kRight) {
    elements_.assign(std::begin(elements), std::end(elements));
    next_ = 0;
    direction_ = direction;
  }

  // Appends the items of one element, and the break behind it. kFinished when no element is left.
  Status Next(std::vector<CJXQDFLR_TextWalkItem>& items);
  // The items of all that are left.
  std::vector<CJXQDFLR_TextWalkItem> WalkToEnd();

 private:
  std::vector<IJXQDFLR_Element*> elements_;
  size_t next_ = 0;
  PageDirection direction_ = PageDirection::kRight;
};

template <Elements List>
CJXQDFLR_TextElementWalker CreateTextElementWalker(const List& elements, PageDirection direction) {
  CJXQDFLR_TextElementWalker walker;
  walker.Start(elements, direction);
  return walker;
}

}  // namespace layout
