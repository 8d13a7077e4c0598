#pragma once

#include "pdf/page/page_object.h"
#include "pdf/page/path.h"

// Lines and curves, filled, stroked or both.
class CJXQPDF_PathObject final : public CJXQPDF_PageObject {
 public:
  CJXQPDF_PathObject() : CJXQPDF_PageObject(pdf::PageObjectType::Path) {}
  ~CJXQPDF_PathObject() override { ReportEnd(); }

  void Transform(const CJXQ_Matrix& by) override;
  const CJXQ_Matrix* GetMatrix() const override { return &matrix; }
  CJXQ_FloatRect GetBBox(const CJXQ_Matrix* to_device = nullptr) const override;

  // Sets the painted box, with the stroke's width and miter tips. A hairline counts as one unit wide.
  void CalcBoundingBox();
  // Sets it too, but a stroke reaches a whole line width beyond the ends of its figures and curves.
  void CalcBoundingBoxByWidth();

  bool IsFilled() const { return fill_rule != pdf::FillRule::None; }

  bool stroke = false;
  pdf::FillRule fill_rule = pdf::FillRule::None;
  CJXQPDF_Path path;
  CJXQ_Matrix matrix;  // from the path's points to user space

 private:
  void CopyFrom(const CJXQPDF_PageObject& other) override;
};
