#pragma once

// Which objects of a page can be edited one by one. The lists borrow the objects: they are good until the
// page's own list changes.

#include <vector>

#include "pdf/page/page_object.h"

class IJXQ_Page;

// The objects of one kind, in painting order.
class CJXQPDF_GeomObjectList {
 public:
  CJXQPDF_GeomObjectList(IJXQ_Page& page, pdf::PageObjectType type) { Load(page, type); }

  void Load(IJXQ_Page& page, pdf::PageObjectType type);
  const std::vector<CJXQPDF_PageObject*>& GetObjects() const { return objects_; }

 private:
  std::vector<CJXQPDF_PageObject*> objects_;
};

// The texts that can be seen, in painting order.
class CJXQPDF_PageObjectList {
 public:
  explicit CJXQPDF_PageObjectList(IJXQ_Page& page) { Load(page); }

  void Load(IJXQ_Page& page);
  const std::vector<CJXQPDF_PageObject*>& GetObjects() const { return objects_; }

 private:
  std::vector<CJXQPDF_PageObject*> objects_;
};
