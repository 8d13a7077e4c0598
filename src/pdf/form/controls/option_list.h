#pragma once

// The options of list boxes and combo boxes: rows of text in a view that scrolls, which of them are selected,
// and where the keys and the mouse lead. Points and rectangles are those of the control, y upwards.

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf/edit/edit_provider.h"
#include "pdf/edit/text/variable_text.h"
#include "pdf/form/appearance/text_runs.h"

class IJXQ_List_Notify {
 public:
  virtual ~IJXQ_List_Notify() = default;
  virtual void ScrollInfoYChanged() = 0;
  virtual void ScrollPosYChanged(float y) = 0;
  virtual void RectInvalidated(const CJXQ_FloatRect& rect) = 0;
};

// -1 is no row. Changes do nothing for a row that there is not.
class CJXQ_ListCtrl {
 public:
  // ---- Settings; the listener is borrowed and may be null ----
  void SetListener(IJXQ_List_Notify* listener) { listener_ = listener; }
  void SetFontMap(IJXQ_Edit_FontMap* fonts);
  void SetFontSize(float size);
  void SetMultiSelect(bool allowed) { is_multiple_ = allowed; }
  void SetViewRect(const CJXQ_FloatRect& rect);
  float GetFontSize() const { return text_.GetFontSize(); }
  bool IsMultiSelect() const { return is_multiple_; }
  const CJXQ_FloatRect& GetViewRect() const { return view_; }

  // ---- Rows ----
  void AddItem(std::u16string_view text);
  void RemoveAll();
  int GetItemCount() const { return static_cast<int>(rows_.size()); }
  bool IsValidIndex(int index) const { return index >= 0 && index < GetItemCount(); }
  CJXQ_FloatRect GetItemRect(int index) const;  // all zero for none
  float GetFirstItemHeight() const { return rows_.empty() ? 1 : rows_[0].height; }
  // Sets the row anew with each call. The runs are drawn halfway up it.
  std::vector<pdf::TextRun> GetItemRuns(int index);
  CJXQ_FloatRect GetContentExtent() const;
  float GetContentHeight() const { return rows_.empty() ? 0 : rows_.back().top + rows_.back().height; }

  // ---- Selection ----
  bool IsSelected(int index) const { return IsValidIndex(index) && rows_[index].is_selected; }
  void SelectItem(int index);
  void ClearSelection();
  int GetSelectedIndex() const { return selected_; }  // of a list that allows one
  int GetFirstSelectedIndex() const;
  int GetCaretIndex() const { return caret_; }  // where keys go on, in a list that allows several
  void SetCaretIndex(int index);
  int GetHotIndex() const { return hot_; }  // under the mouse
  void SetHotItem(int index);
  std::u16string GetCurrentText() const;
  std::vector<CJXQ_WideString> GetAllTexts() const;  // without the empty ones

  // ---- Scrolling ----
  // The position is the y at which the content's top would lie if the view were moved, not the text.
  void SetScrollOrigin(float y);
  float GetScrollOrigin() const { return view_.top - scrolled_; }
  void ScrollIntoView(int index);
  void ScrollItemToTop(int index);
  int GetTopIndex() const;
  int HitTest(CJXQ_PointF point) const;  // the nearest; 0 for an empty list

  // ---- Events ----
  void PointerDown(CJXQ_PointF point, bool shift, bool ctrl);
  void PointerMove(CJXQ_PointF point, bool shift, bool ctrl);
  void MoveTo(int index, bool shift, bool ctrl);
  void KeyUp(bool shift, bool ctrl) { MoveTo(Current() - 1, shift, ctrl); }
  void KeyDown(bool shift, bool ctrl) { MoveTo(Current() + 1, shift, ctrl); }
  void KeyHome(bool shift, bool ctrl) { MoveTo(0, shift, ctrl); }  // also Left
  void KeyEnd(bool shift, bool ctrl) { MoveTo(GetItemCount() - 1, shift, ctrl); }
  void HotPrevious() { SetHotItem(hot_ > 0 ? hot_ - 1 : GetItemCount() - 1); }
  void HotNext() { SetHotItem(hot_ < 0 || hot_ == GetItemCount() - 1 ? 0 : hot_ + 1); }
  // Letters that are typed in a row choose the row that begins so. Where there is none, the last letter alone
  // leads to the next row that begins with it. False if the selection stays.
  bool TypeAhead(char32_t character, bool shift, bool ctrl);
  void EndTypeAhead() { typed_ = {}; }  // the next letter begins another word
  struct Typed {
    std::u16string letters;  // in a row, in lower case
    int row = -1;            // where they have led
  };
  const Typed& GetTyped() const { return typed_; }
  void GoOnTyping(const Typed& typed) { typed_ = typed; }  // of the list that this one replaces
  int FindNextByInitial(int index, char32_t character) const;

 private:
  struct Row {
    std::u16string text;
    float top = 0;  // from the top of the content, downwards
    float height = 0;
    bool is_selected = false;
  };

  int FindTyped(int start) const;  // -1 if no row begins so
  int Current() const { return is_multiple_ ? caret_ : selected_; }
  float MeasureHeight(const std::u16string& text);
  void Relayout(size_t from);
  void SetSelected(int index, bool selected);
  void SelectRange(int a, int b, bool selected);
  void DeselectAll();
  void SelectOnly(int index);
  bool IsWhollyVisible(int index) const;
  void InvalidateItem(int index);  // -1: all
  template <class Call>
  void Notify(Call call);

  IJXQ_List_Notify* listener_ = nullptr;
  bool is_notifying_ = false;
  IJXQ_Edit_FontMap* fonts_ = nullptr;
  std::unique_ptr<CJXQ_Edit_Provider> provider_;
  CJXQPDF_VariableText text_;               // sets one row after the other
  std::unordered_map<int, float> heights_;  // of rows in one font
  std::vector<Row> rows_;
  CJXQ_FloatRect view_;
  float scrolled_ = 0;  // how much of the content lies above the view
  bool is_multiple_ = false;
  int selected_ = -1, anchor_ = 0, caret_ = -1, hot_ = -1;
  bool last_click_selected_ = false;  // with Ctrl
  Typed typed_;
};
