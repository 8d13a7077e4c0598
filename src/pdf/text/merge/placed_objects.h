#pragma once

// Page objects together with the way from their form to the page.

#include <vector>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "pdf/page/fwd.h"

namespace pdf {

struct PlacedText {
  CJXQ_Matrix ToPage() const;  // from text space
  CJXQ_FloatRect Box() const;  // on the page, like the position
  CJXQ_PointF Position() const;

  const CJXQPDF_TextObject* object = nullptr;
  CJXQ_Matrix form_matrix;
};

// The box that the path would have if it were transformed.
CJXQ_FloatRect BoxOfPathUnder(const CJXQPDF_PathObject& path, const CJXQ_Matrix& matrix);

// Gets an object, the form that holds it (or null) and the matrix from there to the page.
using ObjectVisitor = base::FunctionRef<void(CJXQPDF_PageObject&, CJXQPDF_FormObject*, const CJXQ_Matrix&)>;

// Visits objects in drawing order; forms are entered instead of visited. The lists must not change meanwhile.
void VisitObjects(const CJXQPDF_PageObjects& objects, ObjectVisitor visit, const CJXQ_Matrix& to_page = {},
                  CJXQPDF_FormObject* form = nullptr);

// All text objects that have a font, those of forms included, in drawing order.
std::vector<PlacedText> CollectTextObjects(const CJXQPDF_PageObjects& objects);

}  // namespace pdf
