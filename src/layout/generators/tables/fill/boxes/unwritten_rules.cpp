// Passes over boxes that do not exist yet, and leave them as they are. Whoever writes one takes it out here.

#include "layout/generators/tables/fill/box_passes.h"

namespace layout {

Boxes SplitBoxAtSpecialBands(Fill&, const PixelRect& box) { return {box}; }

}  // namespace layout
