/*
 * Derives the page space of one job from the page's box, its quarter turns and its askew angle;
 * matrices and rectangle are computed anew on each call, so they follow later changes of
 * `rotation` and `askew`, while the page's index is looked up once and kept.
 */
#include "layout/framework/recognize_context.h"

#include <numbers>

#include "base/limits.h"
#include "layout/basics/turns.h"
#include "layout/elements/element.h"
#include "layout/elements/page_object_link.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/page/page.h"

namespace layout {

CJXQDFLR_RecognizeContext::CJXQDFLR_RecognizeContext(CJXQPDF_Page& page,
                                                     const CJXQDFLR_RecognizeOptions& options)
    : page(page), options(options), rotation(page.GetRotation()), budget(base::limits::kLayoutWorkPerPage) {}

CJXQDFLR_RecognizeContext::~CJXQDFLR_RecognizeContext() = default;

CJXQ_Matrix CJXQDFLR_RecognizeContext::GetDisplayMatrix() const {
  CJXQ_Matrix matrix = UprightPageMatrix(page.GetBBox(), rotation);
  // Levelling comes last because it turns about the centre of the upright page's rectangle.
  if (askew != 0) matrix.Concat(GetLevellingMatrix());
  return matrix;
}

CJXQ_Matrix CJXQDFLR_RecognizeContext::GetLevellingMatrix() const {
  const CJXQDFLR_Point centre = GetPageRect().Center();
  CJXQ_Matrix matrix;
  // `askew` counts counter-clockwise, so the sign turns the text back: 2 degrees give about -0.035
  // radians.
  matrix.RotateAt(-askew * std::numbers::pi_v<float> / 180, centre.x, centre.y, /*prepend=*/true);
  return matrix;
}

CJXQDFLR_Rect CJXQDFLR_RecognizeContext::GetPageRect() const {
  const CJXQ_FloatRect& box = page.GetBBox();
  const bool lies_on_its_side = rotation % 2 != 0;
  // After an odd number of quarter turns the box's width runs along Y: 600 by 800 becomes 800 wide
  // and 600 high.
  return CJXQDFLR_Rect::FromRanges(lies_on_its_side ? Axis::Y : Axis::X, {0, box.Width()}, {0, box.Height()})
      .NullIfZero();
}

int CJXQDFLR_RecognizeContext::GetPageIndex() const {
  // An answer of -1 is kept too.
  if (!page_index_) {
    const bool in_document = page.GetDocument() && page.GetDict();
    page_index_ = in_document ? page.GetDocument()->GetPageIndex(page.GetDict()->GetObjNum()) : -1;
  }
  return *page_index_;
}

}  // namespace layout
