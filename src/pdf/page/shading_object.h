#pragma once

#include <memory>

#include "pdf/page/page_object.h"

class CJXQPDF_ShadingPattern;

// A shading painted by "sh": it covers all that its clip leaves.
class CJXQPDF_ShadingObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_ShadingObject() : CJXQPDF_PageObject(pdf::PageObjectType::Shading) {}
  ~CJXQPDF_ShadingObject() override { ReportEnd(); }

  // Moves the clip too, since that is the shading's shape.
  void Transform(const CJXQ_Matrix& by) override;
  const CJXQ_Matrix* GetMatrix() const override { return &matrix; }

  std::shared_ptr<CJXQPDF_ShadingPattern> shading;
  CJXQ_Matrix matrix;  // from the shading's coordinates to user space

 private:
  void CopyFrom(const CJXQPDF_PageObject& other) override;
};
