#pragma once

#include <memory>

#include "xfa/text/field_parts.h"

namespace xfa {

// An application without a screen: it makes boxes and measures fields.
class ReadingHost : public XfaNotifyHandler {
 public:
  explicit ReadingHost(IJXQ_Edit_FontMap& fonts) : measure_(fonts) {}

  CXFA_ContentLayoutItem* CreateLayoutItem(CXFA_Node& node) override;
  Size MeasureField(CXFA_Node& node, std::optional<float> width, std::optional<float> height) override;
  SplitPosition FindSplitPosition(const CXFA_ContentLayoutItem& piece, float height) override;

  FieldMeasure& GetMeasure() { return measure_; }

 private:
  FieldMeasure measure_;
};

}  // namespace xfa
