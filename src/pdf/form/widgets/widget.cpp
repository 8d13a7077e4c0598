/*
 * Joins an annotation on a page view to its form field and lets controls read and change the
 * field's value, looks, appearances and actions. The control and field are looked up again on each
 * call, so a removed field turns up as null and the readers return a neutral value. Where PDF
 * fields are mixed with XFA, values and certain events are asked of the XFA side first, and silent
 * changes are passed back to it. Regenerating an appearance moves the ages by which controls
 * notice a change.
 */
#include "pdf/form/widgets/widget.h"

#include "pdf/annot/annotation_entries.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/part_changes.h"
#include "pdf/form/actions/action_handler.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/appearance/widget_look.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/xfa_widget.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using pdf::AppearanceMode;
using pdf::FieldType;
using pdf::Notify;
using pdf::Trigger;

namespace {

constexpr int kMaxAppearances = 1000000;

// Any of these rights lets the user fill in fields: to modify, to annotate, to fill in (ISO 32000-1, table
// 22).
constexpr uint32_t kFillingRights = 0x128;

// Compares positions in the enumeration, so the triggers of a field's value must stay in one
// unbroken run from KeyStroke to Calculate.
bool IsFieldTrigger(Trigger trigger) {
  return trigger >= Trigger::KeyStroke && trigger <= Trigger::Calculate;
}

// This too relies on the order of the enumerators: all up to LoseFocus, then KeyStroke alone.
// Other triggers beyond LoseFocus are left to the PDF actions.
bool IsForXfa(Trigger trigger) { return trigger <= Trigger::LoseFocus || trigger == Trigger::KeyStroke; }

// Null has two causes that callers need not tell apart: the form is not mixed, or the environment
// has no XFA handler.
pdf::XfaWidgetHandler* MixedXfaWidgets(CPDFSDK_FormFillDoc& document) {
  return document.IsMixedForm() ? document.GetEnvironment().GetXfaWidgetHandler() : nullptr;
}

}  // namespace

namespace pdf {

// The buttons of a radio group share one field name, so that name alone cannot pick one of them.
// The annotation's own name is tried first, then the field name with the button's export value as
// the mark.
XfaWidget* MixedXfaWidget(const CPDFSDK_Widget& widget) {
  XfaWidgetHandler* const handler = MixedXfaWidgets(widget.GetPageView().GetSDKDocument());
  const CJXQPDF_FormControl* const control = handler ? widget.GetFormControl() : nullptr;
  if (!control) return nullptr;
  if (widget.GetFieldType() != FieldType::RadioButton) return handler->FindWidget(widget.GetName(), {});
  XfaWidget* const named = handler->FindWidget(widget.GetAnnotName(), {});
  return named ? named : handler->FindWidget(widget.GetName(), control->FormControlGetExportValue());
}

// Looks up by the field's name with an empty mark, which suits values that belong to the whole
// field. To reach a single radio button, use MixedXfaWidget.
XfaWidget* MixedXfaField(CPDFSDK_FormFillDoc& document, const CJXQPDF_FormField& field) {
  XfaWidgetHandler* const handler = MixedXfaWidgets(document);
  return handler ? handler->FindWidget(field.FormFieldGetFullName(), {}) : nullptr;
}

TextPlacement MixedXfaPlacement(CPDFSDK_FormFillDoc& document, const CJXQPDF_FormField& field) {
  const XfaWidget* const xfa = MixedXfaField(document, field);
  return xfa ? xfa->GetTextPlacement() : TextPlacement();
}

}  // namespace pdf

CPDFSDK_Widget::CPDFSDK_Widget(pdf::AnnotPtr annot, CPDFSDK_ViewPage& view, CPDFSDK_InterForm& form)
    : CPDFSDK_Annot(std::move(annot), view), form_(form) {}

CJXQPDF_FormControl* CPDFSDK_Widget::GetFormControl() const {
  // The control is found by its dictionary and not kept, so that no stale pointer is left when a
  // script removes the field.
  return form_.GetInterForm().InterFormGetControlByDict(GetAnnotDict());
}

CJXQPDF_FormField* CPDFSDK_Widget::GetFormField() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control ? &control->GetField() : nullptr;
}

CJXQ_ByteString CPDFSDK_Widget::GetSubType() const {
  return IsSignature() ? CJXQ_ByteString("Signature") : CPDFSDK_Annot::GetSubType();
}

// The scripts of a field's value belong to the field, all other actions to the widget.
CJXQPDF_Dictionary* CPDFSDK_Widget::GetAAction(Trigger trigger) const {
  // Triggers up to PageInvisible belong to the annotation. Of the rest, those outside the field's
  // own run have no action here.
  if (trigger <= Trigger::PageInvisible) return CPDFSDK_Annot::GetAAction(trigger);
  if (!IsFieldTrigger(trigger)) return nullptr;
  const CJXQPDF_FormField* const field = GetFormField();
  CJXQPDF_Dictionary* const actions = field ? field->FormFieldGetAdditionalAction() : nullptr;
  // A field that has an additional-actions dictionary decides alone: if that holds only a
  // Calculate script and KeyStroke is asked for, the widget's own entry is not consulted. The
  // widget's entry counts only when the field has no such dictionary.
  return actions ? CJXQPDF_AdditionalActions(actions).GetAction(trigger) : CPDFSDK_Annot::GetAAction(trigger);
}

// ---- The field ----

FieldType CPDFSDK_Widget::GetFieldType() const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetPublicType() : FieldType::Unknown;
}

int CPDFSDK_Widget::GetFieldFlags() const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetFlags() : 0;
}

int CPDFSDK_Widget::GetMaxLen() const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetMaxLen() : 0;
}

CJXQ_WideString CPDFSDK_Widget::GetName() const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetFullName() : CJXQ_WideString();
}

CJXQ_WideString CPDFSDK_Widget::GetDefaultValue() const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetDefaultValue() : CJXQ_WideString();
}

int CPDFSDK_Widget::CountOptions() const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldCountOptions() : 0;
}

CJXQ_WideString CPDFSDK_Widget::GetOptionLabel(int index) const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetOptionLabel(index) : CJXQ_WideString();
}

int CPDFSDK_Widget::GetTopVisibleIndex() const {
  // A top index stored in the widget itself wins over the field's, so two widgets of one field can
  // be scrolled differently.
  if (GetAnnotDict()->KeyExist("TI")) return GetAnnotDict()->GetIntegerFor("TI");
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetTopIndex() : 0;
}

CJXQ_WideString CPDFSDK_Widget::GetValue(bool as_shown) const {
  const CJXQPDF_FormField* const field = GetFormField();
  if (!field) return {};
  const pdf::XfaWidget* const xfa = pdf::MixedXfaField(GetPageView().GetSDKDocument(), *field);
  // XFA answers with nothing while its value and the field's differ, and then the field's value is
  // taken. Without an XFA counterpart as_shown has no effect.
  return (xfa ? xfa->GetValue(*field, as_shown) : std::nullopt).value_or(field->FormFieldGetValue());
}

CJXQ_WideString CPDFSDK_Widget::GetTextToEdit() const {
  const CJXQPDF_FormField* const field = GetFormField();
  if (!field) return {};
  const pdf::XfaWidget* const xfa = pdf::MixedXfaField(GetPageView().GetSDKDocument(), *field);
  // Same fallback as in GetValue, but XFA is asked for the text with which an edit begins, which
  // may differ from the text shown.
  return (xfa ? xfa->GetTextToEdit(*field) : std::nullopt).value_or(field->FormFieldGetValue());
}

int CPDFSDK_Widget::GetSelectedIndex(int n) const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field ? field->FormFieldGetSelectionAt(n) : -1;
}

bool CPDFSDK_Widget::IsOptionSelected(int index) const {
  const CJXQPDF_FormField* const field = GetFormField();
  return field && field->FormFieldIsOptionSelected(index);
}

bool CPDFSDK_Widget::IsChecked() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control && control->FormControlIsChecked();
}

void CPDFSDK_Widget::SetChecked(bool checked, Notify notify) {
  CJXQPDF_FormField* const field = GetFormField();
  if (!field) return;
  // Without appearances there is no name for the state.
  if (GetFormControl()->FormControlGetOnState().empty()) RegenerateAppearance();
  // The field checks by index, so the control is first turned into its position in the field. With
  // Notify::Yes scripts run in this call and can remove the widget.
  field->FormFieldCheckControl(field->FormFieldIndexOfControl(GetFormControl()), checked, notify);
  // Must come before any further use of this object's state, since the scripts may have taken the
  // widget away.
  if (IsGone()) return;
  // The new state may have no stream of its own. If the state is now "Yes" and the normal
  // appearance has only "Off", it is built here.
  if (!IsWidgetAppearanceValid()) ResetAppearance();
  if (notify == Notify::No) SyncToXFAWidget();
}

void CPDFSDK_Widget::SetOptionSelected(int index, bool selected, Notify notify) {
  CJXQPDF_FormField* const field = GetFormField();
  if (field) field->FormFieldSetOptionSelected(index, selected, notify);
  // Only a silent change is passed to XFA from here. With Notify::Yes nothing of the widget is
  // touched after the field call, so a script may have removed it by then.
  if (notify == Notify::No) SyncToXFAWidget();
}

void CPDFSDK_Widget::ClearSelection(Notify notify) {
  CJXQPDF_FormField* const field = GetFormField();
  if (field) field->FormFieldClearSelection(notify);
  if (notify == Notify::No) SyncToXFAWidget();
}

void CPDFSDK_Widget::SetTopIndex(int index) {
  if (CJXQPDF_FormField* const field = GetFormField()) field->FormFieldSetTopIndex(index);
}

void CPDFSDK_Widget::SetValue(std::u16string_view value, Notify notify, int cause) {
  CJXQPDF_FormField* const field = GetFormField();
  if (field) field->FormFieldSetValue(value, notify, cause);
  if (notify == Notify::No) SyncToXFAWidget();
}

void CPDFSDK_Widget::SetRichText(std::u16string_view value, const pdf::RichText& rich) {
  CJXQPDF_FormField* const field = GetFormField();
  if (field) field->FormFieldSetRichText(value, rich, Notify::No);
  // Rich text is set with Notify::No, so the sync needs no condition, unlike in SetValue.
  SyncToXFAWidget();
}

void CPDFSDK_Widget::SyncToXFAWidget() {
  // IsGone is asked before the field is looked up, so callers may sync without checking either.
  if (const CJXQPDF_FormField* const field = IsGone() ? nullptr : GetFormField()) form_.SyncToXfa(*field);
}

// ---- Looks ----

int CPDFSDK_Widget::GetAlignment() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control ? control->FormControlGetAlignment() : 0;
}

pdf::DeviceColor CPDFSDK_Widget::GetBorderPWLColor() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control ? control->GetCharacteristics().GetColor("BC") : pdf::DeviceColor();
}

pdf::DeviceColor CPDFSDK_Widget::GetFillPWLColor() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control ? control->GetCharacteristics().GetColor("BG") : pdf::DeviceColor();
}

pdf::DeviceColor CPDFSDK_Widget::GetTextPWLColor() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  // The look is read afresh on each call. Without a control the text is black, not the empty
  // colour that border and fill give.
  return control ? pdf::ReadWidgetLook(*control).text_color : pdf::GrayColor(0);
}

float CPDFSDK_Widget::GetFontSize() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control ? pdf::ReadWidgetLook(*control).font_size : 0;
}

int CPDFSDK_Widget::GetRotate() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  const int degrees = control ? control->GetCharacteristics().WidgetCharacteristicsGetRotation() : 0;
  // The remainder of a negative number is negative in C++, hence the added turn: -90 gives -90,
  // then 270, and 270 stays. 450 gives 90, then 450, then 90 again.
  return (degrees % 360 + 360) % 360;
}

CJXQ_Matrix CPDFSDK_Widget::GetMatrix() const {
  const CJXQPDF_FormControl* const control = GetFormControl();
  return control ? pdf::ReadWidgetLook(*control).matrix : CJXQ_Matrix();
}

CJXQ_FloatRect CPDFSDK_Widget::GetRotatedRect() const {
  const CJXQ_FloatRect rect = GetRect();
  // On its side the widget swaps width and height, so that its content can be laid out upright: a
  // rectangle 20 wide and 200 high, turned by 90, gives one 200 wide and 20 high at the origin.
  const bool lies_on_side = GetRotate() == 90 || GetRotate() == 270;
  return lies_on_side ? CJXQ_FloatRect{0, rect.Height(), 0, rect.Width()}
                      : CJXQ_FloatRect{0, rect.Width(), 0, rect.Height()};
}

// ---- Appearances ----

void CPDFSDK_Widget::RegenerateAppearance(std::optional<std::u16string_view> text, bool value_changed) {
  // The age wraps from 999999 to 0, so compare ages for equality, not for which is greater. Age
  // and modified flag move even if the control is gone.
  appearance_age_ = (appearance_age_ + 1) % kMaxAppearances;
  is_modified_ = true;
  if (value_changed) ++value_age_;
  if (CJXQPDF_FormControl* const control = GetFormControl()) {
    pdf::RegenerateAppearance(*control, text,
                              pdf::MixedXfaPlacement(GetPageView().GetSDKDocument(), control->GetField()));
  }
  // Comes after the new appearance is written, so that the next drawing does not use what was
  // cached from the old one.
  ClearAppearanceCache();
}

void CPDFSDK_Widget::ResetAppearance() {
  CJXQPDF_FormField* const field = GetFormField();
  // Only types with a typed value have a text to format. Others, and widgets without a field, are
  // rebuilt without running a script.
  if (!field || !pdf::HasTypedValue(GetFieldType())) {
    RegenerateAppearance();
    return;
  }
  const CPDFSDK_InterForm::FormattedText shown = form_.RunFormatScript(*field);
  // The format script may have removed the widget, so nothing of it may be used before this check.
  if (IsGone()) return;
  // The view points into `shown`, which outlives the call. With no formatted text, nullopt makes
  // the field's own value be used.
  RegenerateAppearance(shown.is_formatted ? std::optional<std::u16string_view>(shown.text) : std::nullopt,
                       /*value_changed=*/true);
}

void CPDFSDK_Widget::ResetFieldAppearances(bool value_changed) {
  if (CJXQPDF_FormField* const field = GetFormField())
    form_.ResetFieldAppearances(*field, std::nullopt, value_changed);
}

void CPDFSDK_Widget::RemoveAppearance(std::string_view name) {
  const CJXQPDF_Dictionary* const appearances = GetAnnotDict()->GetDictFor("AP");
  // Returns before anything is marked, so removing an absent entry does not make the document
  // count as changed.
  if (!appearances || !appearances->KeyExist(name)) return;
  pdf::OwnDictionary(*GetAnnotDict(), "AP").RemoveFor(name);
  GetAnnotDict()->MarkChanged();
  ClearAppearanceCache();
}

void CPDFSDK_Widget::InvalidateField() {
  if (const CJXQPDF_FormField* const field = GetFormField()) form_.InvalidateField(*field);
}

bool CPDFSDK_Widget::IsWidgetAppearanceValid(AppearanceMode mode) const {
  const CJXQPDF_Dictionary* const appearances = GetAnnotDict()->GetDictFor("AP");
  if (!appearances) return false;
  const char* const key = mode == AppearanceMode::Down ? "D" : mode == AppearanceMode::Rollover ? "R" : "N";
  // A missing "D" or "R" falls back to "N", so a widget with only a normal appearance can be valid
  // in every mode.
  const CJXQPDF_Object* const entry = appearances->GetDirectObjectFor(appearances->KeyExist(key) ? key : "N");
  if (!entry) return false;
  const CJXQPDF_FormField* const field = GetFormField();
  // With no known field type there is no rule for the entry's form, so its presence is enough.
  if (!field || field->FormFieldGetPublicType() == FieldType::Unknown) return true;
  // Check boxes and radio buttons need a dictionary with a stream for each state, other fields a
  // single stream. "Off" may lack a stream, since an unchecked mark can show nothing: state "Yes"
  // without a "Yes" stream is invalid, "Off" without one is valid.
  if (!field->IsCheckable()) return entry->IsStream();
  if (!entry->IsDictionary()) return false;
  const CJXQ_ByteString state = GetAppState();
  return state == "Off" || entry->AsDictionary()->GetStreamFor(state) != nullptr;
}

// ---- Events ----

bool CPDFSDK_Widget::ReactsTo(Trigger trigger) const {
  // True as soon as an XFA counterpart exists, even if that later declines the event in
  // HandleEvent.
  return GetAAction(trigger) || (IsForXfa(trigger) && pdf::MixedXfaWidget(*this));
}

bool CPDFSDK_Widget::OnAAction(Trigger trigger, CPDFSDK_FieldActionData& data) {
  // An event that is about to commit a value skips XFA and goes straight to the PDF action.
  pdf::XfaWidget* const xfa = IsForXfa(trigger) && !data.will_commit ? pdf::MixedXfaWidget(*this) : nullptr;
  // XFA comes first, and an event it handles does not run the PDF script as well. If it declines,
  // the PDF action gets its turn.
  if (xfa && xfa->HandleEvent(trigger, data)) return true;
  const CJXQPDF_Dictionary* const action = GetAAction(trigger);
  if (ActionGetType(action) == pdf::ActionType::Unknown) return false;
  CPDFSDK_ActionHandler& actions = GetPageView().GetEnvironment().EnvGetActionHandler();
  return actions.DoActionField(action, trigger, GetFormField(), data);
}

// ---- What controls ask ----

bool IsWidgetReadOnly(const CPDFSDK_Widget& widget) {
  // A widget without a field has flags 0 and so counts as not read-only.
  return (widget.GetFieldFlags() & pdf::field_flag::kReadOnly) != 0;
}

bool IsWidgetVisible(const CPDFSDK_Widget& widget) { return widget.SDKAnnotIsVisible(); }

// The rights 0x128 are the bits 0x100, 0x20 and 0x8 joined. The read-only flag plays no part here,
// so callers ask IsWidgetReadOnly separately.
bool IsWidgetFillable(const CPDFSDK_Widget& widget) {
  return widget.GetFieldType() != FieldType::PushButton &&
         widget.GetPageView().GetSDKDocument().CheckPermission(kFillingRights);
}
