#pragma once

// What the editors take for the content of a page. Some producers put all of that into a form as large as the
// page, or each page of a sheet into one; the objects in there count as the page's own.

#include <vector>

#include "base/geometry.h"
#include "pdf/page/fwd.h"

namespace editors {

// The forms around an object, the innermost first; none for an object of the page itself.
class FormsAround {
 public:
  FormsAround Within(CJXQPDF_FormObject& form) const;

  // Returns whether the object is still there.
  bool Hold(const CJXQPDF_PageObjects& page, const CJXQPDF_PageObject* object) const;

  CJXQ_Matrix ToPage() const;  // from the space of the object
  // To be called when the object has changed.
  void ForgetBoxes() const;

 private:
  std::vector<CJXQPDF_FormObject*> forms_;
};

struct PlacedObject {
  CJXQPDF_PageObject* object;
  const CJXQPDF_PageObjects* list;  // that holds it
  FormsAround forms;

  CJXQ_FloatRect GetShownBox() const;  // on the page, within its clip
  void Move(CJXQ_PointF by) const;     // on the page
};

// In drawing order.
std::vector<PlacedObject> ContentOf(const CJXQPDF_PageObjects& page);

}  // namespace editors
