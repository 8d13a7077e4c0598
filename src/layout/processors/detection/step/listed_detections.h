#pragma once

#include "layout/framework/detected_box.h"
#include "layout/processors/detection/page_picture.h"

namespace layout {

// A service that finds what it has been told, by boxes in page space: for trying out what detections do.
// Labels are passed on as they are.
class ListedDetections final : public CJXQDF_Detection_Module {
 public:
  explicit ListedDetections(std::vector<CJXQDFLR_DetectedBox> boxes) : boxes_(std::move(boxes)) {}

  std::optional<std::vector<ModelDetection>> Detect(const PagePicture& page) override {
    std::vector<ModelDetection> found;
    for (const CJXQDFLR_DetectedBox& box : boxes_) {
      found.push_back(page.ToPicture(box.rect));
      found.back().label = box.label;
      found.back().score = box.confidence;
    }
    return found;
  }

 private:
  const std::vector<CJXQDFLR_DetectedBox> boxes_;
};

}  // namespace layout
