#pragma once

// The control of text fields, and the text of combo boxes. Scripts are asked before anything is typed.

#include "pdf/form/appearance/rich_field_text.h"
#include "pdf/form/appearance/text_runs.h"
#include "pdf/form/controls/edit_control.h"

class CPWL_DateEdit;

namespace pdf {

class ScreenCanvas;
class UndoRecorder;

// The lower half of a text control's style.
namespace edit_style {
inline constexpr uint32_t kMultiLine = 0x1;
inline constexpr uint32_t kPassword = 0x2;  // shows asterisks, and is never copied
inline constexpr uint32_t kRight = 0x8;     // wins over kCentre
inline constexpr uint32_t kCentre = 0x10;
inline constexpr uint32_t kBottom = 0x40;  // wins over kMiddle
inline constexpr uint32_t kMiddle = 0x80;
inline constexpr uint32_t kComb = 0x100;
inline constexpr uint32_t kAutoScroll = 0x200;
inline constexpr uint32_t kWrap = 0x400;
inline constexpr uint32_t kUndo = 0x800;
inline constexpr uint32_t kSpelling = 0x2000;
inline constexpr uint32_t kOverflow = 0x4000;  // text may leave the field
inline constexpr uint32_t kNoCopy = 0x8000;
}  // namespace edit_style

}  // namespace pdf

class CPWL_Edit : public CPWL_EditCtrl, private IJXQ_Edit_OprNotify {
 public:
  const char* GetClassName() const override { return "CPWL_Edit"; }

  // ---- For whoever makes it ----
  void SetFillerNotify(IPWL_Filler_Notify* filler) { filler_ = filler; }  // null: no scripts
  void SetUndoRecorder(pdf::UndoRecorder* recorder) { recorder_ = recorder; }
  void SetCharLimit(int count) { GetEdit().SetLimitChar(count, /*paint=*/true); }
  void SetCombCells(int count);
  void CreateDateEdit();  // a button that opens a calendar

  // ---- Events ----
  bool OnKeyDown(int key, Flags flags) override;
  bool OnChar(char32_t character, Flags flags) override;
  bool OnPointer(const PointerEvent& event) override;

  // ---- Text ----
  // From now on the text has several looks. What is typed looks like what stands beside it.
  void SetRichText(const pdf::RichFieldText& text, bool undo = false);
  std::optional<pdf::RichFieldText> GetRichText();  // nothing for plain text
  void CopyText() override;
  void CutText() override;
  void PasteText() override;
  void ClearAll();
  void ReplaceSelection(std::u16string_view text);

  // ---- Places ----
  CJXQ_FloatRect GetWindowRect() const override;  // with the calendar, while that is open
  CJXQ_FloatRect GetClientRect() const override;
  CJXQ_FloatRect GetFocusRect() const override;
  bool IsEditScrollBarShown() const override;

 protected:
  void OnCreated() override;
  void OnDestroy() override;
  void OnSetFocus() override;
  void OnKillFocus() override;
  void RepositionChildren() override;
  void Draw(pdf::Canvas& canvas) override;
  bool IsMultiLine() const override { return HasFlag(pdf::edit_style::kMultiLine); }
  void SetVScrollNeeded(bool needed) override;
  void SetVScrollNeededIdle(bool needed) override { overflows_vertically_ = needed; }
  void SetHScrollNeeded(bool needed) override { overflows_horizontally_ = needed; }

 private:
  bool ShowMenu(const PointerEvent& event);
  void ApplyStyle();
  bool MayCopy() const { return !HasFlag(pdf::edit_style::kPassword | pdf::edit_style::kNoCopy); }
  bool IsInText(CJXQ_PointF point) const;
  pdf::KeyStrokeVerdict AskFiller(std::u16string change, CJXQ_Edit::IndexRange selection, Flags flags);
  void OnAddUndo(IJXQ_Edit_UndoItem& item) override;

  // ---- The menu ----
  CJXQ_Edit::Range WordAt(CJXQ_PointF point);
  void RunMenuCommand(int command, const CJXQ_Edit::Range& word,
                      const std::vector<std::u16string>& suggestions);

  // ---- Looks ----
  CJXQ_FloatRect FrameRect() const;
  bool LiesOnInk(const pdf::ScreenCanvas& screen, const CJXQ_FloatRect& face);
  void DrawThemedFrame(pdf::Canvas& canvas);
  void DrawCombLines(pdf::Canvas& canvas, bool is_themed);
  void DrawText(pdf::Canvas& canvas, bool is_themed);
  void DrawOverflowMark(pdf::Canvas& canvas);

  IPWL_Filler_Notify* filler_ = nullptr;
  pdf::UndoRecorder* recorder_ = nullptr;
  pdf::SpellChecker* spelling_ = nullptr;
  std::optional<pdf::RichFieldText> rich_text_;  // as it was set
  CPWL_DateEdit* date_edit_ = nullptr;
  std::shared_ptr<CPWL_Edit*> self_;  // undo items hold it weakly
  CJXQ_FloatRect narrow_rect_;        // without the scroll bar
  bool overflows_vertically_ = false, overflows_horizontally_ = false;
  std::optional<bool> lies_on_ink_;  // empty until it was drawn in use
};
