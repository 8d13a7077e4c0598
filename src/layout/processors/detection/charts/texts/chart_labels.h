#pragma once

// The labels around a chart: values on the left, a title above, a legend on the right, categories below.

#include <optional>
#include <unordered_map>

#include "layout/processors/detection/charts/texts/region_texts.h"

namespace layout {

class CJXQDFLR_ChartTextCollector {
 public:
  explicit CJXQDFLR_ChartTextCollector(CJXQDFLR_RecognizeContext& context) : context_(context) {}

  // This is the size of the text around the charts.
  void SetBodySize(float size) { body_size_ = size; }
  float GetBodySize() const { return body_size_; }
  float GetElementSize(const CJXQDFLR_ContentElement& element);  // 0 when it has none

  // Takes the labels out of the loose content and adds them to `chart`, side by side. `label_size` is that of
  // its own text, or 0 where that is not smaller than the text around it.
  void CollectLabels(ElementList& chart, float label_size, LooseContent& content);

 private:
  struct LabelSide;
  class Search;

  static const LabelSide kFullSides[4], kLiteSides[4];

  CJXQDFLR_RecognizeContext& context_;
  std::unordered_map<const CJXQDFLR_ContentElement*, float> sizes_;
  float body_size_ = 0;
  float chosen_size_ = 0;                       // of labels that were found by their size alone
  std::optional<CJXQDFLR_Point> label_corner_;  // above the labels on the left
};

}  // namespace layout
