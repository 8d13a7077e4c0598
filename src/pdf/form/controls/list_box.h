#pragma once

#include "pdf/form/controls/control.h"
#include "pdf/form/controls/option_list.h"

// The control of list boxes, and the list that a combo box opens. Each change of the selection is reported to
// the form filler.
class CPWL_ListBox : public CPWL_Wnd, private IJXQ_List_Notify {
 public:
  static constexpr uint32_t kMultipleSelection = 0x1;  // a style

  const char* GetClassName() const override { return "CPWL_ListBox"; }

  void SetFillerNotify(IPWL_Filler_Notify* filler) { filler_ = filler; }  // null: nobody hears of it
  CJXQ_ListCtrl& GetList() { return list_; }
  const CJXQ_ListCtrl& GetList() const { return list_; }

  // ---- Options ----
  void AddItem(std::u16string_view text) { list_.AddItem(text); }
  int GetItemCount() const { return list_.GetItemCount(); }
  int GetSelectedIndex() const { return list_.GetSelectedIndex(); }
  bool IsSelected(int index) const { return list_.IsSelected(index); }
  void SelectItem(int index) { list_.SelectItem(index); }
  void SetCaretIndex(int index) { list_.SetCaretIndex(index); }
  std::u16string GetCurrentText() const { return list_.GetCurrentText(); }
  std::vector<CJXQ_WideString> GetAllTexts() const { return list_.GetAllTexts(); }
  CJXQ_FloatRect GetContentExtent() const { return list_.GetContentExtent(); }
  float GetFirstItemHeight() const { return list_.GetFirstItemHeight(); }
  void ScrollIntoView(int index) { list_.ScrollIntoView(index); }
  void ScrollItemToTop(int index) { list_.ScrollItemToTop(index); }
  int ScrollToFirstSelected();  // returns the first option that shows

  pdf::KeyStrokeVerdict NotifySelectionChanged(bool key_down, Flags flags);

  // ---- Events ----
  bool OnKeyDown(int key, Flags flags) override;
  bool OnChar(char32_t character, Flags flags) override;
  bool OnPointer(const PointerEvent& event) override;
  void OnScrolled(float y) override { list_.SetScrollOrigin(y); }

  CJXQ_FloatRect GetFocusRect() const override;
  float GetFontSize() const override { return list_.GetFontSize(); }
  void SetFontSize(float size) override { list_.SetFontSize(size); }
  bool IsModified() const override { return has_reported_; }
  bool IsListScrollBarShown() const override;

 protected:
  void OnCreated() override;
  void OnDestroy() override { list_.SetListener(nullptr); }
  void OnKillFocus() override { list_.EndTypeAhead(); }
  void RepositionChildren() override;
  void Draw(pdf::Canvas& canvas) override;

  bool EndPress();  // whether there was one
  bool ScrollByWheel(int delta);

 private:
  // Reports what the user has chosen. If that is refused, `before_` is selected again.
  void Report(bool key_down, Flags flags);
  std::vector<int> GetSelection() const;
  void Press(const PointerEvent& event);
  void ScrollInfoYChanged() override;
  void ScrollPosYChanged(float y) override;
  void RectInvalidated(const CJXQ_FloatRect& rect) override { InvalidateRect(&rect); }
  bool IsThemed(const pdf::Canvas& canvas) const;
  void DrawStateBorder(pdf::Canvas& canvas);
  void DrawItem(pdf::Canvas& canvas, int index);

  CJXQ_ListCtrl list_;
  IPWL_Filler_Notify* filler_ = nullptr;
  std::vector<int> before_;  // the selection, when the user began to change it
  bool pressed_ = false;
  bool has_reported_ = false;
};
