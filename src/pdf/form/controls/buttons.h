#pragma once

// The controls of push buttons, check boxes and radio buttons. They only keep their state: what shows is the
// stored appearance of the field.

#include "pdf/form/controls/control.h"

class CPWL_Button : public CPWL_Wnd {
 public:
  const char* GetClassName() const override { return "CPWL_Button"; }
  bool OnPointer(const PointerEvent& event) override;

 protected:
  void OnCreate(CPWL_CreateParams& params) override { params.cursor = pdf::cursor::kHand; }
};

class CPWL_PushButton final : public CPWL_Button {
 public:
  const char* GetClassName() const override { return "CPWL_PushButton"; }
  CJXQ_FloatRect GetFocusRect() const override;
};

// What check boxes and radio buttons have in common.
class CPWL_CheckableButton : public CPWL_Button {
 public:
  bool IsChecked() const { return checked_; }
  void SetCheck(bool checked);  // counts as a change in any case
  bool IsModified() const override { return changed_; }
  bool OnChar(char32_t character, Flags flags) override;
  bool OnPointer(const PointerEvent& event) override;

 private:
  virtual bool StateAfterPress() const = 0;

  bool changed_ = false;
  bool checked_ = false;
};

class CPWL_CheckBox final : public CPWL_CheckableButton {
 public:
  const char* GetClassName() const override { return "CPWL_CheckBox"; }

 private:
  bool StateAfterPress() const override { return !IsChecked(); }
};

class CPWL_RadioButton final : public CPWL_CheckableButton {
 public:
  const char* GetClassName() const override { return "CPWL_RadioButton"; }

 private:
  bool StateAfterPress() const override { return true; }
};
