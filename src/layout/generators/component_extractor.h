#pragma once

#include "layout/generators/cascade.h"

namespace layout {

// Takes a layer apart by what hangs together in its picture: first what rules hold together, then drawings
// and fills. What remains is text, or of one kind.
//
//   a framed table over a paragraph  ->  [table] [paragraph]
class CJXQDFLR_ComponentExtractor {
 public:
  // Returns nothing unless there are at least two components; they are listed as they were found.
  static std::optional<LayerList> Run(Attempt& attempt, const LayerRef& layer);
};

}  // namespace layout
