#pragma once

// Carries the value of one widget into a control when it is edited, and back when that is done. Each type of
// field has a filler of its own; these are what they have in common.

#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/core/navigation/actions.h"
#include "pdf/form/widgets/control_owner.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/interaction/pointer_event.h"
#include "pdf/sdk/fwd.h"

class CJXQ_RenderDevice;
class CPWL_Edit;
class CPWL_Wnd;
struct CPWL_CreateParams;

class CFFL_FormFiller : public IPWL_Provider, public pdf::Removable {
 public:
  CFFL_FormFiller(CPDFDoc_Environment& environment, CPDFSDK_Widget& widget);
  CFFL_FormFiller(const CFFL_FormFiller&) = delete;
  CFFL_FormFiller& operator=(const CFFL_FormFiller&) = delete;
  ~CFFL_FormFiller() override;

  CPDFDoc_Environment& GetEnvironment() const { return environment_; }
  CPDFSDK_Widget& GetWidget() const { return widget_; }
  // A filler is valid from the click or the focus until either is gone. Only then the control is drawn and
  // takes keys.
  bool IsValid() const { return valid_; }

  // ---- For the controls ----
  CJXQ_Matrix GetWindowMatrix(const pdf::AttachedWidget* attached) override;
  std::u16string LoadMenuString(int index) override;

  // ---- The control; one for each page view ----
  CPWL_Wnd* FindWindow(const CPDFSDK_ViewPage* view) const;
  // Makes the window if it is missing, and anew if the widget has changed behind its back. A font size above
  // 0 is that of the present appearance, for text that chooses its own size.
  CPWL_Wnd* GetWindow(CPDFSDK_ViewPage& view, float font_size = -1);
  void DropWindow(const CPDFSDK_ViewPage& view);
  void ShowWindow(const CPDFSDK_ViewPage& view, bool visible);
  void InvalidateAndDrop(CPDFSDK_ViewPage& view, bool drop);
  virtual CPWL_Wnd* RebuildWindow(CPDFSDK_ViewPage& view, bool keep_typed_value);
  CPDFSDK_ViewPage* GetCurrentPageView(bool existing_only = false) const;

  // ---- Looks ----
  virtual CJXQ_IntRect GetViewBBox(CPDFSDK_ViewPage& view);
  virtual void OnDraw(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);
  virtual void OnDrawInactive(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);
  CJXQ_FloatRect GetFocusRect(CPDFSDK_ViewPage& view) const;

  // ---- Events, in page space ----
  virtual bool OnPointer(CPDFSDK_ViewPage& view, const pdf::PointerEvent& event);
  virtual bool OnKeyDown(int key, pdf::EventFlags flags);
  virtual bool OnChar(char32_t character, pdf::EventFlags flags);
  virtual bool OnInsertText(std::u16string_view text, int caret);
  virtual bool TakeFocus(pdf::EventFlags flags);
  virtual bool ReleaseFocus(pdf::EventFlags flags);

  // Ends an edit: asks the scripts, stores the value, and calculates and formats what follows from it. A
  // refused value is replaced by the stored one. True in either case.
  bool CommitValue(CPDFSDK_ViewPage& view, pdf::EventFlags flags);
  virtual bool HasUnsavedChange(CPDFSDK_ViewPage&) { return false; }
  bool ResetToDefault();

  // ---- What the scripts see and change ----
  virtual void FillActionRecord(CPDFSDK_ViewPage& view, pdf::Trigger trigger, CPDFSDK_FieldActionData& data);
  virtual void ApplyActionRecord(CPDFSDK_ViewPage&, pdf::Trigger, const CPDFSDK_FieldActionData&) {}
  virtual void KeepState(CPDFSDK_ViewPage&) {}
  virtual void RestoreKeptState(CPDFSDK_ViewPage&) {}

  // ---- The edit inside the control; null for other controls ----
  CPWL_Edit* GetEditWindow(const CPDFSDK_ViewPage& view) const;
  int GetEditCharCount(const CPDFSDK_ViewPage& view) const;  // a line break that was typed counts as one
  float GetEditFontSize(const CPDFSDK_ViewPage& view) const;
  CJXQ_WideString GetEditText(const CPDFSDK_ViewPage& view) const;
  bool ClearEditText(const CPDFSDK_ViewPage& view);
  bool GetEditSelection(const CPDFSDK_ViewPage& view, int& start, int& end) const;  // -1 and -1: none
  bool HasEditSelection() const;
  void SetEditSelection(int start, int end);
  void InsertTextToEdit(std::u16string_view text);
  bool SetFocusTextSize(CPDFSDK_ViewPage& view, int font_index, float size);
  bool GetCaretBox(CPDFSDK_ViewPage& view, CJXQ_FloatRect& rect) const;  // in window space
  bool GetCaretLine(CPDFSDK_ViewPage& view, std::vector<CJXQ_PointF>& points) const;
  bool GetEditCaretRect(CPDFSDK_ViewPage& view, CJXQ_FloatRect& rect) const;

  // ---- Other controls ----
  bool IsOverScrollBar(CPDFSDK_ViewPage& view, CJXQ_PointF point) const;
  bool GetScrollThumbRect(CPDFSDK_ViewPage& view, CJXQ_FloatRect& rect) const;
  CPWL_Wnd* GetWindowAtPoint(CPDFSDK_ViewPage& view, CJXQ_PointF point) const;
  virtual bool GetWindowState(CPDFSDK_ViewPage& view);  // whether the user has changed it
  bool ComboBoxQuery(const CPDFSDK_ViewPage& view) const;
  bool TextFieldQuery(const CPDFSDK_ViewPage& view) const;
  bool ListBoxQuery(const CPDFSDK_ViewPage& view) const;
  int GetComboCurSel() const;  // -1: none
  std::vector<int> GetComboSelectedIndices() const;
  void SetComboCurSel(int index);
  bool IsCheckBoxChecked() const;
  void SetCheckBoxChecked(bool checked);

  // ---- Window space: the widget upright, its lower left corner at the origin ----
  CJXQ_Matrix GetWidgetMatrix() const;  // to the page
  CJXQ_PointF PageToWindowPoint(CJXQ_PointF point) const;
  CJXQ_PointF WindowToPagePoint(CJXQ_PointF point) const;
  CJXQ_FloatRect WindowToPageRect(const CJXQ_FloatRect& rect) const;
  CJXQ_FloatRect GetWindowBox(const CPDFSDK_ViewPage& view) const;
  void MoveWindowTo(CPDFSDK_ViewPage& view, const CJXQ_FloatRect& rect);

  void RepaintRect(const CJXQ_FloatRect& rect) const;

 protected:
  // ---- What a type of field adds ----
  virtual std::unique_ptr<CPWL_Wnd> MakeWindow(const CPWL_CreateParams& params, CPDFSDK_ViewPage& view) = 0;
  virtual CPWL_CreateParams BuildCreateParams();
  virtual bool NeedsQuietSave(CPDFSDK_ViewPage&) { return false; }  // no scripts are asked
  // Stores the value, and no more: the scripts have run. `page_closes`: no page view may be made.
  virtual void StoreData(CPDFSDK_ViewPage&, bool /*page_closes*/) {}

  void RepaintViewBox(CPDFSDK_ViewPage& view);
  void NotifyHostDataChanged() const;
  void SetValid(bool valid) { valid_ = valid; }

 private:
  struct Window;

  void Hover(CPDFSDK_ViewPage& view, bool is_over);
  bool Press(CPDFSDK_ViewPage& view, const pdf::PointerEvent& event);

  CPDFDoc_Environment& environment_;
  CPDFSDK_Widget& widget_;
  bool valid_ = false;
  std::unordered_map<const CPDFSDK_ViewPage*, std::unique_ptr<Window>> windows_;
};

// Push buttons, check boxes and radio buttons show their stored appearances, not their controls.
class CFFL_Button : public CFFL_FormFiller {
 public:
  using CFFL_FormFiller::CFFL_FormFiller;

  void OnDraw(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) override;
  void OnDrawInactive(CPDFSDK_ViewPage& view, CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix) override {
    OnDraw(view, device, matrix);
  }
  bool OnPointer(CPDFSDK_ViewPage& view, const pdf::PointerEvent& event) override;

 protected:
  bool IsMouseDown() const { return mouse_down_; }

 private:
  bool mouse_inside_ = false;
  bool mouse_down_ = false;
};

namespace pdf {

// The filler for the widget's type; null for signatures. In field_fillers.cpp, with the types.
std::unique_ptr<CFFL_FormFiller> MakeFieldFiller(CPDFDoc_Environment& environment, CPDFSDK_Widget& widget);

}  // namespace pdf
