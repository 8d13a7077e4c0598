#pragma once

// A widget on a page view: one of the places where a field can be filled in.

#include <array>
#include <optional>
#include <string_view>
#include <vector>

#include "pdf/form/appearance/widget_color.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/fwd.h"
#include "pdf/interaction/field_event.h"
#include "pdf/sdk/sdk_annotation.h"

namespace pdf {

struct RichText;

// What is known of a control's window: whose it is, and how old the widget was when the window was made.
struct AttachedWidget {
  CPDFSDK_Widget* widget = nullptr;
  CPDFSDK_ViewPage* view = nullptr;
  int appearance_age = 0;
  int value_age = 0;
};

// A host's own colour for a widget while the mouse is over it, or presses it.
struct StateColor {
  DeviceColor color;
  uint8_t alpha = UINT8_MAX;
};

}  // namespace pdf

class CPDFSDK_Widget final : public CPDFSDK_Annot {
 public:
  CPDFSDK_Widget(pdf::AnnotPtr annot, CPDFSDK_ViewPage& view, CPDFSDK_InterForm& form);

  CPDFSDK_Widget* AsWidget() override { return this; }
  int GetLayoutOrder() const override { return 2; }
  CJXQ_ByteString GetSubType() const override;
  CJXQPDF_Dictionary* GetAAction(pdf::Trigger trigger) const override;

  CPDFSDK_InterForm& GetForm() const { return form_; }
  // Both are null once a script has removed the field. All that follows then returns nothing.
  CJXQPDF_FormControl* GetFormControl() const;
  CJXQPDF_FormField* GetFormField() const;

  // ---- The field ----
  pdf::FieldType GetFieldType() const;
  int GetFieldFlags() const;
  bool IsSignature() const { return GetFieldType() == pdf::FieldType::Signature; }
  int GetMaxLen() const;
  CJXQ_WideString GetName() const;
  CJXQ_WideString GetDefaultValue() const;
  int CountOptions() const;
  CJXQ_WideString GetOptionLabel(int index) const;
  int GetTopVisibleIndex() const;

  CJXQ_WideString GetValue(bool as_shown = true) const;
  CJXQ_WideString GetTextToEdit() const;
  int GetSelectedIndex(int n) const;  // -1: none
  bool IsOptionSelected(int index) const;
  bool IsChecked() const;

  // With Notify::Yes the field's scripts run, and may refuse.
  void SetChecked(bool checked, pdf::Notify notify);
  void SetOptionSelected(int index, bool selected, pdf::Notify notify);
  void ClearSelection(pdf::Notify notify);
  void SetTopIndex(int index);
  void SetValue(std::u16string_view value, pdf::Notify notify, int cause = 0);
  void SetRichText(std::u16string_view value, const pdf::RichText& rich);  // no script runs
  void SyncToXFAWidget();

  // ---- Looks ----
  int GetAlignment() const;  // 0 left, 1 centre, 2 right
  pdf::DeviceColor GetBorderPWLColor() const;
  pdf::DeviceColor GetFillPWLColor() const;
  pdf::DeviceColor GetTextPWLColor() const;  // black unless the field says otherwise
  float GetFontSize() const;                 // 0: what fits
  int GetRotate() const;                     // 0, 90, 180 or 270
  CJXQ_Matrix GetMatrix() const;             // turns the upright widget into its rectangle at the origin
  CJXQ_FloatRect GetRotatedRect() const;

  // Returns the colour for a state: 0 at rest, 1 under the mouse, 2 in use. Nothing unless a host sets them.
  std::optional<pdf::StateColor> GetBackgroundOverride(int state) const { return At(backgrounds_, state); }
  std::optional<pdf::StateColor> GetBorderOverride(int state) const { return At(borders_, state); }
  bool HasColorOverride(int state) const { return At(backgrounds_, state) || At(borders_, state); }

  // ---- Appearances ----
  // A text stands for the field's value, for example formatted.
  void RegenerateAppearance(std::optional<std::u16string_view> text = {}, bool value_changed = false);
  void ResetAppearance();  // with the formatted value
  void ResetFieldAppearances(bool value_changed);
  // Takes away what shows while the mouse is over the widget ("R") or presses it ("D").
  void RemoveAppearance(std::string_view name);
  void InvalidateField();
  bool IsWidgetAppearanceValid(pdf::AppearanceMode mode = pdf::AppearanceMode::Normal) const;

  // Controls compare these to learn whether the widget has changed behind their backs.
  int GetAppearanceAge() const { return appearance_age_; }
  int GetValueAge() const { return value_age_; }
  // Whether an appearance was made since this was last cleared, which the application does.
  bool IsAppModified() const { return is_modified_; }
  void ClearAppModified() { is_modified_ = false; }

  // ---- Events ----
  bool ReactsTo(pdf::Trigger trigger) const;
  // Runs the action that the widget has for the event. False if there was nothing to run.
  bool OnAAction(pdf::Trigger trigger, CPDFSDK_FieldActionData& data);

  // ---- Drawing ----
  bool DrawWidgetAppearance(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix, pdf::AppearanceMode mode,
                            const CJXQPDF_RenderOptions* options = nullptr);
  void DrawCheckFallbackMark(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);
  // Draws the frame that a button has while the mouse is over it.
  void DrawButtonFrame(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);
  void DrawHighlight(CJXQ_RenderDevice& device, const CJXQ_Matrix& matrix);

 private:
  using StateColors = std::array<std::optional<pdf::StateColor>, 3>;
  static std::optional<pdf::StateColor> At(const StateColors& colors, int state) {
    return state >= 0 && state < 3 ? colors[state] : std::nullopt;
  }

  CPDFSDK_InterForm& form_;
  int appearance_age_ = 0;
  int value_age_ = 0;
  bool is_modified_ = false;
  StateColors backgrounds_, borders_;
};

// ---- What controls ask of a widget ----

bool IsWidgetReadOnly(const CPDFSDK_Widget& widget);
bool IsWidgetVisible(const CPDFSDK_Widget& widget);
// Returns whether the document lets the user fill it in. False for push buttons.
bool IsWidgetFillable(const CPDFSDK_Widget& widget);
