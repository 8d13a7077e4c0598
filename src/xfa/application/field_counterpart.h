#pragma once

// What a PDF field asks of the XFA field that it shows, in a file whose form has both.

#include "pdf/form/widgets/xfa_widget.h"
#include "xfa/application/form_events.h"

namespace xfa {

class FieldCounterpart final : public pdf::XfaWidget {
 public:
  FieldCounterpart(CXFA_Node& node, FormEvents& events) : node_(node), events_(events) {}

  CJXQ_WideString GetValue(bool as_shown) const override;
  std::vector<int> GetSelection() const override;
  int CountItems() const override;
  bool IsChecked() const override;
  void TakeValueOf(const CJXQPDF_FormControl& control) override;
  void UpdateDisplay() override {}  // the PDF field is what shows
  bool HandleEvent(pdf::Trigger trigger, CPDFSDK_FieldActionData& data) override;

 private:
  CXFA_Node& node_;
  FormEvents& events_;
};

}  // namespace xfa
