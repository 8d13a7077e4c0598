#pragma once

#include "layout/processors/cross_page/page_frame.h"

namespace layout {

// Sets apart what stands where the last page had its watermark.
void RecognizeRepeatedWatermark(const PageFrame& page);

// Returns whether it is a scan that was cut into strips, and so no watermark.
bool IsStackOfImageStrips(ElementSpan elements, const CJXQDFLR_Rect& page_box);

}  // namespace layout
