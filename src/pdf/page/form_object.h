#pragma once

#include <memory>

#include "pdf/page/form.h"
#include "pdf/page/page_object.h"

// One use of a form XObject, with its own parsed copy of the form's content.
class CJXQPDF_FormObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_FormObject() : CJXQPDF_PageObject(pdf::PageObjectType::Form) {}
  ~CJXQPDF_FormObject() override { ReportEnd(); }

  void Transform(const CJXQ_Matrix& by) override;
  CJXQPDF_Stream* GetSourceStream() const override;
  // The size of the form's "BBox".
  CJXQ_PointF GetScale() const override;
  const CJXQ_Matrix* GetMatrix() const override { return &matrix; }

  void CalcBoundingBox();

  std::unique_ptr<CJXQPDF_Form> form;
  CJXQ_Matrix matrix;  // from the form's objects, which already hold its "Matrix", to user space

 private:
  void CopyFrom(const CJXQPDF_PageObject& other) override;
  CJXQ_FloatRect MeasurePaintedBox() const override;
};
