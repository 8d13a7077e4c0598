#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// A ground with content on it, or under it: a coloured box, a picture, a hatching. The ground becomes a
// settled layer that says where it lies and which colour it has; what it hides and what lies on it are
// recognised further.
class CJXQDFLR_BackgroundGenerator {
 public:
  static bool Run(Attempt& attempt);
};

}  // namespace layout
