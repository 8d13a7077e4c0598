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

  // Returns the objects of the innermost form, or those of the page; null if one of the forms has gone.
  CJXQPDF_PageObjects* FindList(CJXQPDF_PageObjects& page) const;
  // Returns whether the object is still there.
  bool Hold(CJXQPDF_PageObjects& page, const CJXQPDF_PageObject* object) const;

  CJXQ_Matrix ToPage() const;                                   // from the space of the object
  void Move(CJXQPDF_PageObject& object, CJXQ_PointF by) const;  // on the page
  // To be called when the object has changed.
  void ForgetBoxes() const;

 private:
  std::vector<CJXQPDF_FormObject*> forms_;
};

struct PlacedObject {
  CJXQPDF_PageObject* object;
  const CJXQPDF_PageObjects* list;  // that holds it
  FormsAround forms;

  CJXQ_FloatRect GetShownBox() const;                           // on the page, within its clip
  CJXQ_FloatRect GetBoxIn(const CJXQ_Matrix& from_page) const;  // the painted one
};

// Whether it is text that was read from the picture of a scan, and stands there unseen for the search.
bool IsUnseenText(const CJXQPDF_PageObject& object);
// Whether it is a white shape without outline, which is not seen on white paper.
bool IsWhiteGround(const CJXQPDF_PathObject& path);

// In drawing order.
std::vector<PlacedObject> ContentOf(const CJXQPDF_PageObjects& page);

}  // namespace editors
