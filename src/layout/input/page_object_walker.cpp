/*
 * Walks nested object lists with a stack of frames, each of which remembers its next index.
 */
#include "layout/input/page_object_walker.h"

#include "pdf/page/page_objects.h"

namespace layout {

void CJXQDFLR_PageObjectWalker::PushList(LinkRef owner) {
  if (const CJXQPDF_PageObjects* list = owner->GetObjectHolder()) frames_.push_back({std::move(owner), list});
}

CJXQPDF_PageObject* CJXQDFLR_PageObjectWalker::Next() {
  // A frame goes only when its list has run out, so it is still on top for owner() after an object
  // was returned.
  for (; !frames_.empty(); frames_.pop_back()) {
    Frame& frame = frames_.back();
    if (CJXQPDF_PageObject* object = frame.list->GetObjectAtIndex(frame.next++)) return object;
  }
  return nullptr;
}

}  // namespace layout
