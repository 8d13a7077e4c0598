#include "pdf/form/handlers/widget_handler.h"

#include "graphics/device/render_device.h"
#include "pdf/annot/annotation.h"
#include "pdf/form/appearance/drawn_frame.h"
#include "pdf/form/filler/field_filler.h"
#include "pdf/form/filler/form_filler.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/render/page/render_options.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using pdf::EventFlags;
using pdf::FieldType;

namespace {

// A click in a list goes by the rows of its control. Other programs draw higher ones, so the control shows as
// soon as the pointer is over it.
bool ShowsOwnRows(const CPDFSDK_ViewPage& view, const CPDFSDK_Widget& widget, const CFFL_FormFiller* filler) {
  return widget.GetFieldType() == FieldType::ListBox && view.GetHoveredAnnot() == &widget && filler &&
         !filler->IsValid();
}

}  // namespace

bool CPDFSDK_BFAnnotHandler::CanAnswer(CPDFSDK_Annot& annot) {
  constexpr uint32_t kAnnotateOrFill = 0x120;
  const CPDFSDK_Widget* const widget = annot.AsWidget();
  if (!widget || !widget->GetFormField() || widget->IsSignature()) return false;
  if (!widget->SDKAnnotIsVisible() || IsWidgetReadOnly(*widget)) return false;
  return widget->GetFieldType() == FieldType::PushButton ||
         environment_.EnvGetSDKDocument().CheckPermission(kAnnotateOrFill);
}

// A widget that belongs to no field takes no part.
std::unique_ptr<CPDFSDK_Annot> CPDFSDK_BFAnnotHandler::NewAnnot(const pdf::AnnotPtr& annot,
                                                                CPDFSDK_ViewPage& view) {
  CPDFSDK_InterForm& form = environment_.EnvGetSDKDocument().FormFillGetOrCreateInterForm();
  const CJXQPDF_FormControl* const control = form.GetInterForm().InterFormGetControlByDict(&annot->GetDict());
  if (!control) return nullptr;
  auto widget = std::make_unique<CPDFSDK_Widget>(annot, view, form);
  form.AddControlMapping(*control, *widget);
  return widget;
}

// Where the stored appearance is missing or out of date, the field's format says how its value shows. Ticks
// that the form leaves to its readers are drawn.
void CPDFSDK_BFAnnotHandler::OnLoad(CPDFSDK_Annot& annot) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  CJXQPDF_FormField* const field = widget ? widget->GetFormField() : nullptr;
  if (!field) return;
  if (field->IsCheckable()) {
    if (!field->GetForm().InterFormNeedsAppearances() || !pdf::HasBlankMark(*widget->GetFormControl()))
      return;
    pdf::KeepDrawnFrames(*field);
    widget->RegenerateAppearance();
    return;
  }
  if (!pdf::HasTypedValue(field->FormFieldGetPublicType()) ||
      (widget->IsWidgetAppearanceValid() && !field->GetForm().InterFormNeedsAppearances()))
    return;
  const CPDFSDK_InterForm::FormattedText shown = widget->GetForm().RunFormatScript(*field);
  if (widget->IsGone()) return;
  // Where nobody has chosen, other programs leave out the default that is shown here.
  const bool shows_default = field->FormFieldGetPublicType() == pdf::FieldType::ComboBox &&
                             !GetFieldAttrInherited(&field->GetDict(), "V") &&
                             !field->FormFieldGetValue().empty();
  if (shown.is_formatted) {
    widget->RegenerateAppearance(shown.text);
  } else if (shows_default) {
    widget->RegenerateAppearance();
  }
}

void CPDFSDK_BFAnnotHandler::OnRelease(CPDFSDK_Annot& annot) {
  CPDFSDK_Widget* const widget = annot.AsWidget();
  if (!widget) return;
  if (filler_) filler_->ForgetWidget(*widget);
  widget->GetForm().RemoveControlMapping(*widget);
}

CPDFSDK_Widget* CPDFSDK_BFAnnotHandler::Fillable(CPDFSDK_Annot* annot) const {
  CPDFSDK_Widget* const widget = annot && filler_ ? annot->AsWidget() : nullptr;
  return widget && !widget->IsSignature() ? widget : nullptr;
}

CJXQ_FloatRect CPDFSDK_BFAnnotHandler::GetViewBBox(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return widget ? CJXQ_FloatRect::FromIntRect(filler_->GetViewBBox(view, *widget)) : CJXQ_FloatRect();
}

bool CPDFSDK_BFAnnotHandler::HitTest(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, CJXQ_PointF point) {
  return GetViewBBox(view, annot).ContainsPoint(point.x, point.y);
}

void CPDFSDK_BFAnnotHandler::OnDraw(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot, CJXQ_RenderDevice& device,
                                    const CJXQ_Matrix& matrix, const CJXQPDF_RenderOptions* options) {
  if (CPDFSDK_Widget* const widget = Fillable(annot)) {
    const bool printing = options && options->Has(pdf::render_flag::kPrinting);
    CFFL_FormFiller* const filler = filler_->FindFiller(*widget);
    if (!printing && ShowsOwnRows(view, *widget, filler)) return filler->OnDraw(view, device, matrix);
    filler_->OnDraw(view, *widget, device, matrix, printing);
  } else if (annot) {
    annot->DrawAppearance(device, matrix, pdf::AppearanceMode::Normal, options);
  }
}

// ---- Events ----

bool CPDFSDK_BFAnnotHandler::OnPointer(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot,
                                       const pdf::PointerEvent& event) {
  CPDFSDK_Widget* const widget = Fillable(annot);
  if (!widget) return false;
  CFFL_FormFiller* const filler =
      filler_->GetFormFiller(*widget, /*create=*/event.kind == pdf::PointerKind::Enter);
  if (ShowsOwnRows(view, *widget, filler)) filler->GetWindow(view);
  return filler_->OnPointer(view, *widget, event);
}

bool CPDFSDK_BFAnnotHandler::OnChar(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, char32_t character,
                                    EventFlags flags) {
  CPDFSDK_Widget* const widget = Fillable(annot);
  return widget && filler_->OnChar(*widget, character, flags);
}

bool CPDFSDK_BFAnnotHandler::OnKeyDown(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, int key, EventFlags flags) {
  CPDFSDK_Widget* const widget = Fillable(annot);
  return widget && filler_->OnKeyDown(*widget, key, flags);
}

bool CPDFSDK_BFAnnotHandler::OnInsertText(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot, std::u16string_view text,
                                          int caret) {
  CPDFSDK_Widget* const widget = Fillable(annot);
  return widget && filler_->OnInsertText(*widget, text, caret);
}

bool CPDFSDK_BFAnnotHandler::OnSetFocus(CPDFSDK_Annot& annot, EventFlags flags) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return !widget || filler_->OnSetFocus(*widget, flags);
}

bool CPDFSDK_BFAnnotHandler::OnKillFocus(CPDFSDK_Annot& annot, EventFlags flags) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return !widget || filler_->OnKillFocus(*widget, flags);
}

void CPDFSDK_BFAnnotHandler::EndPageEditing(CPDFSDK_ViewPage& view, bool) {
  if (CPDFSDK_Widget* const widget = Fillable(view.GetFocusAnnotIfOnPage())) filler_->OnKillFocus(*widget, 0);
}

// ---- The control that is being used ----

bool CPDFSDK_BFAnnotHandler::IsEditing(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot) {
  CPDFSDK_Widget* const widget = Fillable(annot);
  return widget && filler_->GetWindowState(view, *widget);
}

bool CPDFSDK_BFAnnotHandler::GetCaretRect(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot,
                                          CJXQ_FloatRect& rect) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return widget && filler_->GetCaretRect(view, *widget, rect);
}

bool CPDFSDK_BFAnnotHandler::GetSelectionRect(CPDFSDK_ViewPage& view, CPDFSDK_Annot* annot,
                                              std::vector<CJXQ_PointF>& points) {
  CPDFSDK_Widget* const widget = Fillable(annot);
  return widget && filler_->GetCaretLine(view, *widget, points);
}

bool CPDFSDK_BFAnnotHandler::SetFocusTextSize(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot, int font_index,
                                              float size) {
  CFFL_FormFiller* const filler = Fillable(&annot) ? filler_->FindFiller(*annot.AsWidget()) : nullptr;
  return filler && filler->SetFocusTextSize(view, font_index, size);
}

bool CPDFSDK_BFAnnotHandler::HasSelection(CPDFSDK_Annot& annot) {
  const CFFL_FormFiller* const filler = Fillable(&annot) ? filler_->FindFiller(*annot.AsWidget()) : nullptr;
  return filler && filler->HasEditSelection();
}

void CPDFSDK_BFAnnotHandler::SetSelection(CPDFSDK_Annot& annot, int start, int end) {
  CFFL_FormFiller* const filler = Fillable(&annot) ? filler_->FindFiller(*annot.AsWidget()) : nullptr;
  if (filler) filler->SetEditSelection(start, end);
}

void CPDFSDK_BFAnnotHandler::ApplyToFocusEdit(CPDFSDK_Annot& annot, std::u16string_view text) {
  CFFL_FormFiller* const filler = Fillable(&annot) ? filler_->FindFiller(*annot.AsWidget()) : nullptr;
  if (filler) filler->InsertTextToEdit(text);
}

bool CPDFSDK_BFAnnotHandler::ComboBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return widget && widget->GetFieldType() == FieldType::ComboBox && filler_->ComboBoxQuery(view, *widget);
}

bool CPDFSDK_BFAnnotHandler::TextFieldQuery(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return widget && widget->GetFieldType() == FieldType::Text && filler_->TextFieldQuery(view, *widget);
}

bool CPDFSDK_BFAnnotHandler::ListBoxQuery(CPDFSDK_ViewPage& view, CPDFSDK_Annot& annot) {
  CPDFSDK_Widget* const widget = Fillable(&annot);
  return widget && widget->GetFieldType() == FieldType::ListBox && filler_->ListBoxQuery(view, *widget);
}

bool CPDFSDK_BFAnnotHandler::RefreshWidgetState(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot) {
  annot.ClearAppearanceCache();
  CFFL_FormFiller* const filler = Fillable(&annot) ? filler_->FindFiller(*annot.AsWidget()) : nullptr;
  return filler && filler->ResetToDefault();
}

// ---- Signatures ----

CJXQ_FloatRect CPDFSDK_SignatureAnnotHandler::GetViewBBox(CPDFSDK_ViewPage&, CPDFSDK_Annot& annot) {
  return annot.GetRect();
}

bool CPDFSDK_SignatureAnnotHandler::OnPointer(CPDFSDK_ViewPage&, CPDFSDK_Annot* annot,
                                              const pdf::PointerEvent& event) {
  using enum pdf::PointerKind;
  if (event.kind != Enter && event.kind != Leave) return event.kind == LeftDown || event.kind == RightDown;
  if (event.kind == Enter) {
    hovered_.insert(annot);
  } else {
    hovered_.erase(annot);
  }
  const CJXQ_FloatRect tag = TagRect(*annot);
  RepaintAnnot(*annot, &tag);
  return true;
}

void CPDFSDK_SignatureAnnotHandler::RepaintAnnot(const CPDFSDK_Annot& annot, const CJXQ_FloatRect* beside) {
  environment_.FormFillEnvRepaintRect(annot.SDKPageObjectGetPage(), annot.GetRect());
  if (beside) environment_.FormFillEnvRepaintRect(annot.SDKPageObjectGetPage(), *beside);
}

// A strip at the top left corner of the signature, as the page is shown.
CJXQ_FloatRect CPDFSDK_SignatureAnnotHandler::TagRect(const CPDFSDK_Annot& annot) const {
  constexpr float kTagHeight = 14;
  const CJXQ_FloatRect rect = annot.GetRect();
  switch (static_cast<int>(annot.GetPageView().PageViewGetRotationDegrees())) {
    case 90:
      return {rect.left, rect.left + kTagHeight, rect.bottom, rect.bottom};
    case 180:
      return {rect.right, rect.right, rect.bottom, rect.bottom + kTagHeight};
    case 270:
      return {rect.right - kTagHeight, rect.right, rect.top, rect.top};
    default:
      return {rect.left, rect.left, rect.top - kTagHeight, rect.top};
  }
}
