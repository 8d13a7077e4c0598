#pragma once

// One text object of a page, typed into in place. All places are item indices of the object: characters and
// the kernings between them.

#include <memory>
#include <vector>

#include "editors/page_objects/composite_text.h"
#include "editors/page_objects/sdk_page_object.h"
#include "editors/page_objects/substitute_fonts.h"
#include "editors/undo/undoable.h"

class CJXQPDF_Font;
class CJXQPDF_TextObject;

namespace pdf {

// What typing changes of a text object.
struct EditedText {
  EditedCodes codes;
  int caret = -1;
  std::shared_ptr<CJXQPDF_Font> font;
};

}  // namespace pdf

class CPDFSDK_TextPageObject final : public CPDFSDK_PageObject {
 public:
  CPDFSDK_TextPageObject(CJXQPDF_PageObject& text, CPDFSDK_ViewPage& view);

  CJXQ_FloatRect GetRect() override;
  bool GetCachedRect(CJXQ_FloatRect& rect) const override;
  bool HitTest(CJXQ_PointF point) override;
  bool IsRemoved() const override { return !IsOnPage(); }

  // A click into the text sets the caret. One on its border selects the object as a whole, to be moved.
  bool OnPointer(CPDFSDK_ViewPage& view, const pdf::PointerEvent& event) override;
  bool OnKeyDown(int key, pdf::EventFlags flags) override;
  bool OnChar(char32_t character, pdf::EventFlags flags) override;
  bool OnInsertText(std::u16string_view text) override;
  void OnTimer() override;
  void OnDraw(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) override;

  bool SetTextAttributes(const pdf::TextAttributes& attributes) override;
  bool GetTextAttributes(pdf::TextAttributes& attributes) override;
  bool SetFontName(std::u16string_view name);
  float GetFontSize() const;  // as it shows
  bool SetTextColor(std::uint32_t rgb, editors::Undoable undoable);
  std::uint32_t GetTextColor() const;

  // Inserts the text at the caret. False, and nothing changes, if no font has all characters of the text.
  bool InsertText(std::u16string_view text);
  bool DeleteSelection(bool refresh);
  bool DeleteBackward();
  // Deletes the object itself, if it is selected as a whole.
  bool DeleteForward();
  bool CopySelection();
  bool CutSelection();
  bool PasteText();
  bool SelectAll();
  bool MoveBy(float dx, float dy);
  // Keeps the text on its page.
  CJXQ_PointF ClampToPage(CJXQ_PointF origin);
  void EndEditing() override;
  bool IsEditing() const { return editing_; }
  int GetCaret() const { return caret_; }

  // Steps of undo items.
  bool ApplyState(const pdf::EditedText& state);
  bool SetPosition(CJXQ_PointF origin);
  bool ApplyColors(const CJXQPDF_ColorState& colors);
  bool ApplyFont(const pdf::EditedText& state) { return ApplyState(state); }
  bool ApplyFontSize(float size);

 private:
  bool Press(CJXQ_PointF point);
  bool Drag(CJXQ_PointF point);
  bool Release(const CPDFSDK_ViewPage& view, CJXQ_PointF point);
  bool OpenMenu(CJXQ_PointF point);
  CJXQPDF_TextObject& GetText() const;
  std::shared_ptr<CJXQPDF_Font> GetFont() const;
  bool HasSelection() const { return anchor_ >= 0 || end_ >= 0; }
  void DropSelection();
  bool CanType() const { return IsOnPage() && has_visible_text_ && editing_; }
  void SetCaret(int caret);
  void ReloadComposite();
  pdf::EditedText TakeState() const;
  void RecordTyping(pdf::EditedText before);
  // A font that has the text and all that is there already: the present one if possible. Null if there is
  // none.
  std::shared_ptr<CJXQPDF_Font> FindFontFor(std::u16string_view text) const;
  bool TakeFontFor(std::u16string_view text);
  void WidenClip();
  std::optional<CJXQ_FloatRect> GetItemBox(int item) const;
  std::vector<CJXQ_FloatRect> GetSelectionRects(int first, int last) const;
  void DrawCaret(CJXQ_RenderDevice& device, const CJXQ_Matrix& page_to_device) const;
  bool ShowContextMenu(CJXQ_PointF point);
  void OnPresenceChanged() override;

  const bool has_visible_text_;
  int caret_ = -1;
  int anchor_ = -1, end_ = -1;  // the selected items, in either order
  CJXQ_PointF press_point_, origin_at_press_;
  bool editing_ = false, pressed_ = false, hovered_ = false;
  bool caret_visible_ = true;
  CPDFSDK_CompositeText composite_;
};
