#pragma once

#include "layout/processors/detection/claim.h"
#include "layout/processors/detection/page_picture.h"

namespace layout {

// Returns what the service is sure enough of, on the page. In the full edition only of kinds that have
// candidates.
DetectedBoxes RunDetectionModel(CJXQDF_Detection_Module& service, const PagePicture& picture,
                                const DetectionCandidates& candidates, Edition edition);

// Keeps what was found for later steps: see GetDetectionItems.
void AppendDetections(CJXQDFLR_RecognizeContext& context, const DetectedBoxes& found);

}  // namespace layout
