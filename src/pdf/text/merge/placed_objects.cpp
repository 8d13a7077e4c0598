/*
 * Finds the objects of a page, also those inside nested forms, and maps their boxes and positions
 * to the page with the matrix gathered on the way down.
 */
#include "pdf/text/merge/placed_objects.h"

#include "pdf/page/form_object.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"

namespace pdf {

CJXQ_Matrix PlacedText::ToPage() const { return object->GetTextMatrix() * form_matrix; }
CJXQ_FloatRect PlacedText::Box() const { return form_matrix.TransformRect(object->GetPaintedBox()); }
CJXQ_PointF PlacedText::Position() const { return form_matrix.Transform(object->GetPosition()); }

CJXQ_FloatRect BoxOfPathUnder(const CJXQPDF_PathObject& path, const CJXQ_Matrix& matrix) {
  if (matrix.IsIdentity()) return path.GetPaintedBox().Normalized();
  // Transform changes the object itself, so it is done to a copy and the caller's path stays as it
  // is.
  const std::unique_ptr<CJXQPDF_PageObject> copy = path.Clone();  // shares the points
  copy->Transform(matrix);
  return copy->GetPaintedBox().Normalized();
}

void VisitObjects(const CJXQPDF_PageObjects& objects, ObjectVisitor visit, const CJXQ_Matrix& to_page,
                  CJXQPDF_FormObject* form) {
  for (const auto& object : objects.GetObjects()) {
    CJXQPDF_FormObject* inner = object->AsForm();
    if (!inner) {
      visit(*object, form, to_page);
    } else if (inner->form) {
      // The form's own matrix applies first, then those of the forms around it; in the other order
      // nested forms would land elsewhere. A form without content is passed over.
      VisitObjects(*inner->form, visit, inner->matrix * to_page, inner);
    }
  }
}

std::vector<PlacedText> CollectTextObjects(const CJXQPDF_PageObjects& objects) {
  std::vector<PlacedText> texts;
  VisitObjects(objects, [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix& to_page) {
    if (object.IsText() && object.AsText()->GetFont()) texts.push_back({object.AsText(), to_page});
  });
  return texts;
}

}  // namespace pdf
