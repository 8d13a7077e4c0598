#pragma once

#include <cstddef>
#include <vector>

#include "layout/elements/page_object_link.h"

namespace layout {

// Goes through the objects of a page or of an appearance in painting order, forms before what is in them. It
// may be left at any object and taken up again.
class CJXQDFLR_PageObjectWalker {
 public:
  // Goes on with the objects of this page or form, and then with those behind it. Every form object holds
  // its own content, so there are no circles.
  void PushList(LinkRef owner);

  // Returns null at the end.
  CJXQPDF_PageObject* Next();
  // The page or form that holds the object that Next has just given.
  const LinkRef& owner() const { return frames_.back().owner; }

 private:
  struct Frame {
    LinkRef owner;
    const CJXQPDF_PageObjects* list;
    size_t next = 0;
  };

  std::vector<Frame> frames_;
};

}  // namespace layout
