#pragma once

#include <memory>

#include "pdf/core/page/page_object.h"
#include "pdf/font/images/fwd.h"

// An image on a page: a shared resource, and the matrix that lays the unit square on the page.
class CJXQPDF_ImageObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_ImageObject();

  void Transform(const CJXQ_Matrix& matrix) override;
  // To be called after changing the matrix.
  void CalcBoundingBox();

  std::shared_ptr<CJXQPDF_Image> image;
  CJXQ_Matrix matrix;
};
