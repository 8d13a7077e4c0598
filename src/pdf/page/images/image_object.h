#pragma once

#include <memory>

#include "pdf/page/images/fwd.h"
#include "pdf/page/page_object.h"

// An image on a page: a shared resource, and the matrix that lays the unit square on the page.
class CJXQPDF_ImageObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_ImageObject();
  ~CJXQPDF_ImageObject() override { ReportEnd(); }

  void Transform(const CJXQ_Matrix& by) override;
  CJXQPDF_Stream* GetSourceStream() const override;
  const CJXQ_Matrix* GetMatrix() const override { return &matrix; }
  // Returns the box of what the clip path leaves of the image; all zeros without a resource.
  CJXQ_FloatRect GetBBox(const CJXQ_Matrix* to_target = nullptr) const override;

  // Must be called after changing the matrix.
  void CalcBoundingBox();

  std::shared_ptr<CJXQPDF_Image> image;
  CJXQ_Matrix matrix;

 private:
  void CopyFrom(const CJXQPDF_PageObject& other) override;
};
