#pragma once

// Where an element goes on a page. It is placed on the page as the reader sees it, from the lower left corner
// on, and turned into the page's own coordinates once.

#include "base/geometry.h"
#include "pdf/page/fwd.h"

namespace editors {

struct PageFrame {
  static PageFrame Of(const CJXQPDF_Page& page);

  int index = 0;
  float width = 0, height = 0;  // as seen
  CJXQ_Matrix seen_to_page;
};

enum class Horizontal { Left = 0, Centre = 1, Right = 2 };
enum class Vertical { Top = 0, Centre = 1, Bottom = 2 };

struct Placement {
  // Returns where the lower left corner of something of this size comes.
  CJXQ_PointF Corner(CJXQ_PointF size, const PageFrame& page) const;

  Horizontal horizontal = Horizontal::Centre;
  Vertical vertical = Vertical::Centre;
  CJXQ_PointF offset;    // to the right and up
  bool inwards = false;  // the offset counts from the edge instead
};

}  // namespace editors
