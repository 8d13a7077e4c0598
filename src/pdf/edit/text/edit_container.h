#pragma once

#include "pdf/edit/text/section.h"

// Where text lies: the plate that it is set in, and the content that it covers.
class CJXQPDF_EditContainer {
 public:
  void SetPlateRect(const CJXQ_FloatRect& rect) { plate_ = rect; }
  const CJXQ_FloatRect& GetPlateRect() const { return plate_; }

  // The rectangle counts from the plate's top left corner.
  void SetContentRect(const pdf::InnerRect& rect) { content_ = rect; }
  const pdf::InnerRect& GetInnerContentRect() const { return content_; }

  CJXQ_PointF ToPagePoint(CJXQ_PointF inner) const { return {plate_.left + inner.x, plate_.top - inner.y}; }
  CJXQ_PointF ToInnerPoint(CJXQ_PointF page) const { return {page.x - plate_.left, plate_.top - page.y}; }
  CJXQ_FloatRect ToPageRect(const pdf::InnerRect& inner) const {
    return {plate_.left + inner.left, plate_.left + inner.right, plate_.top - inner.bottom,
            plate_.top - inner.top};
  }

 protected:
  ~CJXQPDF_EditContainer() = default;

 private:
  CJXQ_FloatRect plate_;
  pdf::InnerRect content_;
};
