/*
 * Works out where an element's lower left corner goes on the page as seen, from an alignment and
 * an offset.
 */
#include "editors/page_elements/placement.h"

#include "pdf/page/page.h"

namespace editors {

PageFrame PageFrame::Of(const CJXQPDF_Page& page) {
  return {.width = page.GetPageWidth(),
          .height = page.GetPageHeight(),
          .seen_to_page = page.GetPageMatrix().InverseOrIdentity()};
}

CJXQ_PointF Placement::Corner(CJXQ_PointF size, const PageFrame& page) const {
  // On a page 600 wide, something 100 wide starts at 0, 250 or 500. Vertical counts from the top,
  // hence the 1 minus.
  const float share_of_width = static_cast<float>(horizontal) / 2;
  const float share_of_height = 1 - static_cast<float>(vertical) / 2;
  const float right = inwards && horizontal == Horizontal::Right ? -offset.x : offset.x;
  const float up = inwards && vertical == Vertical::Top ? -offset.y : offset.y;
  return {share_of_width * (page.width - size.x) + right, share_of_height * (page.height - size.y) + up};
}

}  // namespace editors
