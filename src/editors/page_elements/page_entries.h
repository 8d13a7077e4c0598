#pragma once

#include "pdf/core/objects/object.h"

namespace editors {

// What an element changes in a page's dictionary. All other objects of the page stay as they are, so a page
// gets its old look back with its old entries.
struct PageEntries {
  static PageEntries Of(const CJXQPDF_Dictionary& page);
  PageEntries Copy() const;
  void StoreIn(CJXQPDF_Dictionary& page) const;
  bool HasSameContent(const PageEntries& other) const;

  // Null where the page has no such entry.
  pdf::ObjectPtr contents, resources;
};

}  // namespace editors
