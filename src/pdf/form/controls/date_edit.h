#pragma once

#include "pdf/form/controls/calendar.h"

// The button in a text field that holds a date, and the calendar that it opens. A child of the field's edit,
// over all of it.
class CPWL_DateEdit final : public CPWL_Wnd {
 public:
  const char* GetClassName() const override { return "CPWL_DateEdit"; }

  void SetFillerNotify(IPWL_Filler_Notify* filler) { filler_ = filler; }

  bool IsOpen() const { return open_; }
  void SetPopup(bool open);
  // Writes a date into the text, as year.month.day.
  void EnterDate(std::chrono::year_month_day date);
  bool IsModified() const override { return modified_; }
  bool IsPopupShown() const override { return open_; }
  bool IsEditScrollBarShown() const override { return open_; }

  bool TakesPoint(CJXQ_PointF point) const;  // what lies beside them is for the text
  bool OnPointer(const PointerEvent& event) override;
  void OnButtonPressed(CPWL_Wnd&) override { SetPopup(!open_); }
  CJXQ_FloatRect GetFocusRect() const override;

 protected:
  void CreateChildren(const CPWL_CreateParams& params) override;
  void RepositionChildren() override;
  void Draw(pdf::Canvas& canvas) override;

 private:
  IPWL_Filler_Notify* filler_ = nullptr;
  CPWL_Wnd* button_ = nullptr;
  CPWL_Calendar* calendar_ = nullptr;
  bool open_ = false;
  bool modified_ = false;
};
