#pragma once

// Grounds that show only after tables and columns have been ruled out. Each function knows one arrangement,
// and has its row in the cascade. A ground is a settled layer; what lies on it is recognised further.

#include "layout/generators/cascade.h"

namespace layout::CJXQDFLR_Background2Generator {

// Takes charts and figures that a detection step has named, each on its own, and the rest.
bool TrySplitDetectedObjects(Attempt& attempt);
// Takes graphics without any text that are one compact thing.
bool TryWholeBackground(Attempt& attempt);
// Takes a run of graphics that fills most of the section, with content on it or under it.
bool TryLayeredBackground(Attempt& attempt);
// Takes a large picture of nearly one colour, painted beneath all that lies on it.
bool TryImageBackground(Attempt& attempt);
// Takes a panel within four rules.
bool TryFrameBackground(Attempt& attempt);

}  // namespace layout::CJXQDFLR_Background2Generator
