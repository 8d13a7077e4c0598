#pragma once

#include "pdf/form/controls/edit.h"
#include "pdf/form/controls/list_box.h"

// The control of combo boxes: a text, a button beside it, and a list that it opens. While the list is open
// the control is as much higher.
class CPWL_ComboBox final : public CPWL_Wnd {
 public:
  static constexpr uint32_t kEditable = 0x1;  // a style: other values than the options may be typed

  const char* GetClassName() const override { return "CPWL_ComboBox"; }

  void SetFillerNotify(IPWL_Filler_Notify* filler);
  CPWL_Edit* GetEdit() const { return edit_; }
  CPWL_ListBox* GetListBox() const { return list_; }

  // ---- Value ----
  void AddItem(std::u16string_view text) { list_->AddItem(text); }
  void SetSelect(int index);
  int GetSelect() const { return selected_; }  // -1: the text was typed
  CJXQ_WideString GetText() const { return edit_ ? edit_->GetText() : CJXQ_WideString(); }
  void SetEditText(std::u16string_view text) { edit_->SetText(text); }
  // The option that the text stands for though nobody has chosen it: keys go on from there. -1 for none.
  void SetShownOption(int index) { shown_ = index; }
  std::vector<CJXQ_WideString> GetAllTexts() const { return list_->GetAllTexts(); }
  bool IsModified() const override { return changed_ || (edit_ && edit_->IsModified()); }

  // ---- The list ----
  bool IsPopupShown() const override { return open_; }
  void SetPopup(bool open);
  // Takes over what the list shows as its current option, and closes it. Returns true if the control may be
  // gone.
  bool Choose(bool key_down, Flags flags);

  // ---- Events ----
  bool OnKeyDown(int key, Flags flags) override;
  bool OnChar(char32_t character, Flags flags) override;
  bool SetCompositionText(std::u16string_view text, int caret) override;
  bool ClearComposition() override { return edit_ && edit_->ClearComposition(); }
  void SetFocus() override;
  void KillFocus() override;
  void OnButtonPressed(CPWL_Wnd&) override { SetPopup(!open_); }
  CJXQ_FloatRect GetFocusRect() const override { return {}; }

 protected:
  void OnCreate(CPWL_CreateParams& params) override;
  void CreateChildren(const CPWL_CreateParams& params) override;
  void RepositionChildren() override;

 private:
  bool IsEditable() const { return HasFlag(kEditable); }
  int GetFirstHotItem() const;
  void CopyListTextToEdit();
  // Runs `choose` and reports it. If that is refused, all is as before.
  bool ChooseAndReport(const std::function<void()>& choose, bool key_down, Flags flags);
  void SelectEditTextIfEditable();
  void NoteTyping(const CJXQ_WideString& before);

  CPWL_Edit* edit_ = nullptr;  // these three are children
  CPWL_Wnd* button_ = nullptr;
  CPWL_ListBox* list_ = nullptr;
  IPWL_Filler_Notify* filler_ = nullptr;
  bool open_ = false;
  bool opens_upward_ = false;
  CJXQ_FloatRect closed_rect_;
  int selected_ = -1, shown_ = -1;
  bool changed_ = false;
  bool has_moved_ = false;  // with the keys, and nothing was typed since
};

namespace pdf {

// A button that opens something below its parent. It draws an arrow.
class PopupButton : public CPWL_Wnd {
 public:
  static CPWL_CreateParams ParamsFrom(const CPWL_CreateParams& parent);
  bool OnPointer(const PointerEvent& event) override;
};

}  // namespace pdf
