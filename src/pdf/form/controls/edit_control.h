#pragma once

// What all controls with text have in common: an edit engine that gets the keys, the mouse and the input
// method, and a caret.

#include <optional>

#include "pdf/edit/edit.h"
#include "pdf/form/controls/caret.h"
#include "pdf/form/controls/control.h"

class CPWL_EditCtrl : public CPWL_Wnd, public IJXQ_Edit_Notify {
 public:
  CJXQ_Edit& GetEdit() { return edit_; }
  const CJXQ_Edit& GetEdit() const { return edit_; }
  CPWL_Caret* GetCaret() const { return caret_; }  // null if it is read-only

  // ---- Events ----
  bool OnKeyDown(int key, Flags flags) override;
  bool OnChar(char32_t character, Flags flags) override;
  bool SetCompositionText(std::u16string_view text, int caret) override;
  bool ClearComposition() override;
  bool OnPointer(const PointerEvent& event) override;
  void OnScrolled(float y) override { edit_.SetScrollPos({edit_.GetScrollPos().x, y}); }
  void SetCursor() override;

  // ---- Text. What is read-only does not change. ----
  CJXQ_WideString GetText() const { return edit_.GetText(); }
  virtual void SetText(std::u16string_view text) { edit_.SetText(text); }
  void InsertText(std::u16string_view text);
  void InsertWord(char32_t character);
  void InsertReturn();
  void Delete();
  void DeleteBackward();
  void Clear();  // the selection
  void Undo();
  void Redo();
  virtual void CopyText() {}
  virtual void CutText() {}
  virtual void PasteText() {}
  // Tells only whether the text has filled the field. Limits to its length are the edit engine's own.
  bool IsPlateFull() const { return !growth_lock_ && !scroll_lock_ && edit_.IsOverflow(); }
  bool IsModified() const override { return edit_.IsModified(); }

  // ---- Selection and caret ----
  void SelectAll() { edit_.SelectAll(); }
  void SetSel(int start, int end) { edit_.SetSelByIndex(start, end); }
  CJXQ_Edit::IndexRange GetSel() const { return edit_.GetSel(); }
  // Finds font and size of the selected text.
  bool QueryItem(int font_index, float size) { return edit_.SetSelFontAndSize(font_index, size); }
  pdf::FontPtr GetCaretFont();
  CJXQ_FloatRect GetCaretRect();
  void RefreshCaret();

  float GetFontSize() const override { return edit_.GetFontSize(); }
  void SetFontSize(float size) override { edit_.SetFontSize(size, /*paint=*/true); }
  virtual void SetTextScaleReference(float value) { edit_.SetUserFloat(value); }

  // While it is edited, a field of several lines grows downwards with its text, as far as the page goes. Then
  // it scrolls.
  bool HasGrown() const { return has_grown_; }
  void SetGrowthLock(bool locked) { growth_lock_ = locked; }
  void SetScrollLock(bool locked) { scroll_lock_ = locked; }

 protected:
  void OnCreate(CPWL_CreateParams& params) override { params.cursor = pdf::cursor::kText; }
  void CreateChildren(const CPWL_CreateParams& params) override;
  void OnCreated() override;
  void RepositionChildren() override;
  void OnDestroy() override;

  virtual bool IsMultiLine() const { return false; }
  // How far the text is lifted; see pdf::GetShiftForLetters.
  float GetLetterShift();
  float GetBorderAround() const;
  CJXQ_FloatRect GetTextArea() const;
  void ShrinkBack();

  // These tell whether the text is higher than its field, while it is edited and otherwise, or wider.
  virtual void SetVScrollNeeded(bool /*needed*/) {}
  virtual void SetVScrollNeededIdle(bool /*needed*/) {}
  virtual void SetHScrollNeeded(bool /*needed*/) {}

  bool IsPressed() const { return pressed_.has_value(); }
  bool IsComposing() const { return composing_; }
  void PlaceCaretAt(CJXQ_PointF point, Flags flags);
  void SelectTo(CJXQ_PointF point);  // from where the press was

 private:
  void OnHorzScrollRange(const pdf::ScrollRange& range) override;
  void OnVertScrollRange(const pdf::ScrollRange& range) override;
  void OnVertScrollPos(float y) override;
  void OnCaret(bool is_visible, CJXQ_PointF head, CJXQ_PointF foot, const CJXQPVT_WordPlace& place) override;
  void OnContentRect(const CJXQ_FloatRect& content) override;
  void OnInvalidateRect(const CJXQ_FloatRect& rect) override;

  bool Grows() const;
  float GetPageBottom() const;
  void ReplaceComposition(std::u16string_view text);

  CJXQ_Edit edit_;
  CPWL_Caret* caret_ = nullptr;
  CJXQ_FloatRect initial_;
  bool has_grown_ = false;
  std::optional<CJXQ_PointF> pressed_;  // inside the text, and not yet released
  bool growth_lock_ = false, scroll_lock_ = false;
  bool is_at_page_edge_ = false;  // it cannot grow any more
  bool composing_ = false;
  int composition_begin_ = 0, composition_end_ = 0;
};
