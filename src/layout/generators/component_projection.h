#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Puts the layers of a section into reading order, from top to bottom, and joins those that share rows: two
// texts side by side, a picture and the legend beside it.
class CJXQDFLR_ComponentProjection {
 public:
  // Returns false, and leaves the list as it was, when there is nothing to order.
  static bool Run(Attempt& attempt, LayerList& layers);
};

}  // namespace layout
