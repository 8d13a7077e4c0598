/*
 * Gets the detected boxes from the context's per-job data, by reference, so that callers can also
 * fill the list.
 */
#include "layout/framework/detected_box.h"

#include "layout/framework/recognize_context.h"

namespace layout {
namespace {

struct DetectionItems {
  std::vector<CJXQDFLR_DetectedBox> boxes;
};

}  // namespace

std::vector<CJXQDFLR_DetectedBox>& GetDetectionItems(CJXQDFLR_RecognizeContext& context) {
  return context.PerJob<DetectionItems>().boxes;
}

}  // namespace layout
