// Buttons with their icons, check boxes, the focus, files and signatures.

#include "base/numbers.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/form_queries.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/form/widgets/widget.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/field.h"
#include "scripting/forms/form_access.h"
#include "scripting/forms/icon.h"

using pdf::FieldType;
using scripting::Arguments;
using scripting::ScriptError;

namespace {

// The keys of a button's captions and icons: at rest, pressed, and with the mouse over it.
constexpr const char* kCaptionKeys[] = {"CA", "AC", "RC"};
constexpr const char* kIconKeys[] = {"I", "IX", "RI"};

size_t FaceOf(const Arguments& arguments) {
  const int face = arguments[0].ToInt();
  if (face < 0 || face > 2) throw ScriptError();
  return static_cast<size_t>(face);
}

// Empty if nobody has chosen one.
CJXQ_WideString BrowseFile(CJS_Runtime& runtime) {
  const std::vector<std::u16string> paths = runtime.GetEnvironment().GetHost().ChooseFiles({});
  return paths.empty() ? CJXQ_WideString() : CJXQ_WideString(paths[0]);
}

}  // namespace

// ---- How an icon fits its button ----

int CJS_Field::GetButtonAlignX() {
  const auto fit = ChosenControl({FieldType::PushButton}).GetCharacteristics().GetIconFit();
  return base::ToIntClamped(fit.IconFitGetAlignment().x);
}
int CJS_Field::GetButtonAlignY() {
  const auto fit = ChosenControl({FieldType::PushButton}).GetCharacteristics().GetIconFit();
  return base::ToIntClamped(fit.IconFitGetAlignment().y);
}
int CJS_Field::GetButtonFitBounds() {
  return ChosenControl({FieldType::PushButton}).GetCharacteristics().GetIconFit().IconFitGetFittingBounds();
}
int CJS_Field::GetButtonPosition() {
  return ChosenControl({FieldType::PushButton}).GetCharacteristics().GetTextPosition();
}
int CJS_Field::GetButtonScaleHow() {
  return !ChosenControl({FieldType::PushButton}).GetCharacteristics().GetIconFit().IconFitIsProportional();
}
int CJS_Field::GetButtonScaleWhen() {
  const auto fit = ChosenControl({FieldType::PushButton}).GetCharacteristics().GetIconFit();
  return static_cast<int>(fit.IconFitGetScaleWhen());
}

// ---- Captions and icons ----

CJXQ_WideString CJS_Field::ButtonGetCaption(const Arguments& arguments) {
  const CJXQPDF_FormControl& control = ChosenControl({FieldType::PushButton});
  return control.GetCharacteristics().WidgetCharacteristicsGetCaption(kCaptionKeys[FaceOf(arguments)]);
}

CJS_ScriptValue CJS_Field::ButtonGetIcon(const Arguments& arguments) {
  const CJXQPDF_FormControl& control = ChosenControl({FieldType::PushButton});
  const CJXQPDF_Stream* const stream = control.GetCharacteristics().GetIcon(kIconKeys[FaceOf(arguments)]);
  auto& icon = GetRuntime().NewObjectOfClass<CJS_Icon>(scripting::kIconClass);
  icon.AttachStream(stream ? stream->GetObjNum() : 0);
  return icon.GetScriptObject();
}

int CJS_Field::ButtonImportIcon(const Arguments&) {
  constexpr int kDone = 0, kNothingChosen = 1, kUnreadable = -1;
  RequireChangeable();
  FirstField();
  const CJXQ_WideString path = BrowseFile(GetRuntime());
  if (path.empty()) return kNothingChosen;
  CJXQPDF_Stream* const icon = scripting::FormOf(GetRuntime()).CreateIconFromImageFile(path.UTF8Encode());
  if (!icon) return kUnreadable;
  CJXQPDF_FormControl& control = ChosenControl();
  control.FormControlSetIcon("I", *icon);
  scripting::RefreshFieldWidgets(Document(), control.GetField(), /*regenerate=*/true);
  return kDone;
}

// ---- Check boxes ----

void CJS_Field::CheckThisBox(const Arguments& arguments) {
  RequireChangeable();
  if (arguments.size() == 0) throw ScriptError();
  CJXQPDF_FormField& field = FirstField({FieldType::CheckBox, FieldType::RadioButton});
  const int index = arguments[0].ToInt();
  ControlAt(field, index);
  const bool checked = arguments.size() < 2 || arguments[1].ToBool();
  field.FormFieldCheckControl(index, checked, pdf::Notify::Yes);
}

int CJS_Field::IsBoxChecked(const Arguments& arguments) {
  CJXQPDF_FormField& field = FirstField();
  const CJXQPDF_FormControl& control = ControlAt(field, arguments.size() > 0 ? arguments[0].ToInt() : -1);
  return field.IsCheckable() && control.FormControlIsChecked();
}

int CJS_Field::IsDefaultChecked(const Arguments& arguments) {
  CJXQPDF_FormField& field = FirstField();
  const CJXQPDF_FormControl& control = ControlAt(field, arguments.size() > 0 ? arguments[0].ToInt() : -1);
  return field.IsCheckable() && control.FormControlIsDefaultChecked();
}

// Would set the default; it only tells whether there is one to set.
int CJS_Field::DefaultIsChecked(const Arguments& arguments) {
  RequireChangeable();
  CJXQPDF_FormField& field = FirstField();
  ControlAt(field, arguments.size() > 0 ? arguments[0].ToInt() : -1);
  return field.IsCheckable();
}

// ---- The rest ----

void CJS_Field::SetFocus(const Arguments&) {
  const CJXQPDF_FormField& field = FirstField();
  if (field.GetControls().empty()) throw ScriptError();
  CPDFSDK_FormFillDoc& document = Document();
  const std::vector<CPDFSDK_Widget*> widgets = document.FormFillGetOrCreateInterForm().GetFieldWidgets(field);
  if (field.GetControls().size() == 1) {
    if (!widgets.empty()) document.FormFillEnvSetFocusAnnot(widgets[0]);
    return;
  }
  // Of several, the one that the user sees.
  const CPDFSDK_ViewPage* const page = document.GetCurrentPageView();
  if (!page) throw ScriptError();
  const auto shown = std::ranges::find_if(
      widgets, [&](const CPDFSDK_Widget* widget) { return &widget->GetPageView() == page; });
  if (shown != widgets.end()) document.FormFillEnvSetFocusAnnot(*shown);
}

void CJS_Field::BrowseForFileToSubmit(const Arguments&) {
  RequireChangeable();
  CJXQPDF_FormField& field = FirstField({FieldType::Text});
  if (!field.HasFlag(pdf::field_flag::kFileSelect)) throw ScriptError();
  const CJXQ_WideString path = BrowseFile(GetRuntime());
  if (path.empty()) return;
  FirstField({FieldType::Text}).FormFieldSetValue(path, pdf::Notify::No);
  scripting::RefreshFieldWidgets(Document(), field, /*regenerate=*/true);
}

int CJS_Field::SignatureValidate(const Arguments&) {
  constexpr int kNoSignature = -1, kUnsigned = 0, kSigned = 2;
  const CJXQPDF_FormField& field = FirstField();
  if (field.FormFieldGetPublicType() != FieldType::Signature) return kNoSignature;
  const bool is_signed =
      IsSignatureDict(&field.GetDict(), /*try_parent=*/true) && field.GetDict().KeyExist("V");
  return is_signed ? kSigned : kUnsigned;
}
