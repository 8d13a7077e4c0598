#pragma once

// Finds words that stand in the text as small images, such as a rare ideograph that no font had.

#include "layout/framework/fwd.h"

namespace layout {

// Gives such images their characters as parts. The job has a root, and both OCR models.
void ReadTextImages(CJXQDFLR_RecognizeContext& context);

}  // namespace layout
