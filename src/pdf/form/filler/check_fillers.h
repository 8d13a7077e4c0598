/*
 * Fillers that tie the buttons of a form to their widgets. CheckableFiller turns clicks and keys
 * into one Press and leaves to its subclasses which control is made and which state follows.
 * CFFL_PushButton derives from CFFL_Button directly, as it has no state to store.
 */
#pragma once

#include "pdf/form/filler/field_filler.h"

class CPWL_CheckableButton;

namespace pdf {

// What check boxes and radio buttons have in common. Enter and Space press them too.
class CheckableFiller : public CFFL_Button {
 public:
  using CFFL_Button::CFFL_Button;

  bool OnPointer(CPDFSDK_ViewPage& view, const PointerEvent& event) override;
  bool OnKeyDown(int key, EventFlags flags) override;
  bool OnChar(char32_t character, EventFlags flags) override;

 protected:
  bool HasUnsavedChange(CPDFSDK_ViewPage& view) override;
  void StoreData(CPDFSDK_ViewPage& view, bool page_closes) override;

 private:
  // Asked by Press before the commit, while the widget still holds the old state.
  virtual bool StateAfterPress() const = 0;
  bool Press(CPDFSDK_ViewPage& view, EventFlags flags);
};

}  // namespace pdf

class CFFL_CheckBox final : public pdf::CheckableFiller {
 public:
  using CheckableFiller::CheckableFiller;

 protected:
  std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) override;

 private:
  // Reads the widget, not the control, which may have changed already.
  bool StateAfterPress() const override { return !GetWidget().IsChecked(); }
};

class CFFL_RadioButton final : public pdf::CheckableFiller {
 public:
  using CheckableFiller::CheckableFiller;
  bool OnKeyDown(int key, pdf::EventFlags flags) override;  // arrows lead through the group

 protected:
  std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) override;

 private:
  // Pressing a radio button that is on leaves it on.
  bool StateAfterPress() const override { return true; }
  // Goes round at the ends of the group; null if there is no other button.
  CPDFSDK_Annot* Neighbour(bool forward) const;
};

class CFFL_PushButton final : public CFFL_Button {
 public:
  using CFFL_Button::CFFL_Button;

 protected:
  std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) override;
};
