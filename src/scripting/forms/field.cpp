#include "scripting/forms/field.h"

#include <algorithm>
#include <charconv>

#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/sdk_document.h"
#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/document.h"
#include "scripting/forms/form_access.h"

using pdf::FieldType;
using scripting::ScriptError;

namespace {

// The number at the end of "order.total.1"; -1 if there is none.
int SplitControlSuffix(CJXQ_WideString& name) {
  const size_t dot = name.rfind(u'.');
  if (dot == name.npos) return -1;
  std::string digits = CJXQ_WideString(name.substr(dot + 1)).UTF8Encode();
  int index = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), index);
  if (index == 0) {
    std::erase(digits, ' ');
    if (digits != "0") return -1;
  }
  if (index >= 0) name.resize(dot);
  return index;
}

}  // namespace

CJS_ScriptValue scripting::NewField(CJS_Runtime& runtime, std::u16string_view name) {
  auto& field = runtime.NewObjectOfClass<CJS_Field>(kFieldClass);
  field.BindToFieldName(name);
  return field.GetScriptObject();
}

CJS_Field::CJS_Field(CJS_Runtime& runtime)
    : CJS_EmbedObj(runtime),
      is_changeable_(Document().CheckPermission(scripting::kMayFillForms | scripting::kMayAnnotate |
                                                scripting::kMayModify)) {}

bool CJS_Field::BindToFieldName(std::u16string_view name) {
  CJXQ_WideString clean(name);
  clean.Replace(u"..", u".");
  int control = -1;
  if (scripting::CollectFormFields(Document(), clean).empty()) {
    control = SplitControlSuffix(clean);
    if (control < 0) return false;
  }
  place_ = {clean, control};
  return true;
}

// ---- Which fields are meant ----

CPDFSDK_FormFillDoc& CJS_Field::Document() const { return scripting::DocumentOf(GetRuntime()); }

std::vector<CJXQPDF_FormField*> CJS_Field::Fields() const {
  return scripting::CollectFormFields(Document(), place_.name);
}

bool CJS_Field::HasFields() const {
  const std::vector<CJXQPDF_FormField*> fields = Fields();
  return !fields.empty() && place_.control < std::ssize(fields[0]->GetControls());
}

CJXQPDF_FormField& CJS_Field::FirstField(std::initializer_list<FieldType> types) const {
  const std::vector<CJXQPDF_FormField*> fields = Fields();
  if (fields.empty()) throw ScriptError();
  if (types.size() > 0 && std::ranges::find(types, fields[0]->FormFieldGetPublicType()) == types.end())
    throw ScriptError();
  return *fields[0];
}

CJXQPDF_FormControl& CJS_Field::ControlAt(CJXQPDF_FormField& field, int index) const {
  if (index < 0 || index >= std::ssize(field.GetControls())) throw ScriptError();
  return *field.GetControls()[index];
}

CJXQPDF_FormControl& CJS_Field::ChosenControl(std::initializer_list<FieldType> types) const {
  return ControlAt(FirstField(types), std::max(place_.control, 0));
}

void CJS_Field::RequireChangeable() const {
  if (!is_changeable_) throw ScriptError();
}

void CJS_Field::ChangeNowOrLater(
    std::function<void(CPDFSDK_FormFillDoc&, const scripting::FieldPlace&)> apply) {
  RequireChangeable();
  if (delays_) {
    CJS_Document::Of(GetRuntime()).QueueFieldChange({place_, std::move(apply)});
  } else {
    // The script may drop this object meanwhile.
    const scripting::FieldPlace place = place_;
    apply(Document(), place);
  }
}

// ---- Members ----

CJXQ_WideString CJS_Field::GetName() {
  FirstField();
  return place_.name;
}

std::u16string_view CJS_Field::GetType() {
  constexpr std::u16string_view kTypes[] = {u"unknown",  u"button",  u"checkbox", u"radiobutton",
                                            u"combobox", u"listbox", u"text",     u"signature"};
  return kTypes[static_cast<size_t>(FirstField().FormFieldGetPublicType())];
}

CJS_ScriptValue CJS_Field::GetDoc() { return GetRuntime().GetGlobalThis(); }

void CJS_Field::SetDelay(const CJS_ScriptValue& value) {
  RequireChangeable();
  delays_ = value.ToBool();
  const scripting::FieldPlace place = place_;
  if (!delays_) CJS_Document::Of(GetRuntime()).ApplyQueuedFieldChanges(place);
}

CJS_ScriptValue CJS_Field::GetArray(const scripting::Arguments&) {
  std::vector<CJXQ_WideString> names;
  for (const CJXQPDF_FormField* const field : Fields()) names.push_back(field->FormFieldGetFullName());
  if (names.empty()) throw ScriptError();
  std::ranges::sort(names);
  std::vector<CJS_ScriptValue> fields;
  for (const CJXQ_WideString& name : names) fields.push_back(scripting::NewField(GetRuntime(), name));
  return fields;
}

// ---- The class ----

namespace {

using scripting::IdleMethod;
using scripting::IdleProperty;
using scripting::Method;
using scripting::Property;
using scripting::ReadOnly;
namespace flag = pdf::field_flag;

// What scripts set here is taken without effect.
template <auto kGet>
constexpr scripting::ClassMember Unapplied(const char* name) {
  return Property<kGet, &CJS_Field::SetUnapplied>(name);
}
template <int kFlag, FieldType... kTypes>
constexpr scripting::ClassMember Flag(const char* name) {
  return Unapplied<&CJS_Field::GetFlag<kFlag, kTypes...>>(name);
}

void FailCall(CJS_Runtime&, const scripting::Arguments&) { throw ScriptError(); }
void FailRead(CJS_Runtime&) { throw ScriptError(); }

constexpr auto kText = FieldType::Text, kCombo = FieldType::ComboBox, kList = FieldType::ListBox,
               kRadio = FieldType::RadioButton;
constexpr int kDoNotSpellCheck = 0x400000;

constexpr scripting::ClassMember kFieldMembers[] = {
    Unapplied<&CJS_Field::GetAlignment>("alignment"),
    Property<&CJS_Field::GetBorderStyle, &CJS_Field::SetBorderStyle>("borderStyle"),
    Unapplied<&CJS_Field::GetButtonAlignX>("buttonAlignX"),
    Unapplied<&CJS_Field::GetButtonAlignY>("buttonAlignY"),
    Unapplied<&CJS_Field::GetButtonFitBounds>("buttonFitBounds"),
    Unapplied<&CJS_Field::GetButtonPosition>("buttonPosition"),
    Unapplied<&CJS_Field::GetButtonScaleHow>("buttonScaleHow"),
    Unapplied<&CJS_Field::GetButtonScaleWhen>("buttonScaleWhen"),
    Unapplied<&CJS_Field::GetCalcOrderIndex>("calcOrderIndex"),
    Unapplied<&CJS_Field::GetCharLimit>("charLimit"),
    Flag<flag::kComb, kText>("comb"),
    Flag<flag::kCommitOnSelection, kCombo, kList>("commitOnSelChange"),
    Property<&CJS_Field::GetCurrentValueIndices, &CJS_Field::SetCurrentValueIndices>("currentValueIndices"),
    {.name = "defaultStyle", .get = &scripting::JSPropertyGetter<&FailRead>, .set = &scripting::RefuseToSet},
    Unapplied<&CJS_Field::GetDefaultValue>("defaultValue"),
    Flag<flag::kDoNotScroll, kText>("doNotScroll"),
    Flag<kDoNotSpellCheck, kText, kCombo>("doNotSpellCheck"),
    Property<&CJS_Field::GetDelay, &CJS_Field::SetDelay>("delay"),
    Property<&CJS_Field::GetDisplay, &CJS_Field::SetDisplay>("display"),
    ReadOnly<&CJS_Field::GetDoc>("doc"),
    Flag<flag::kEditable, kCombo>("editable"),
    Property<&CJS_Field::GetExportValues, &CJS_Field::SetExportValues>("exportValues"),
    Property<&CJS_Field::GetHidden, &CJS_Field::SetHidden>("hidden"),
    Property<&CJS_Field::GetFlag<flag::kFileSelect, kText>, &CJS_Field::SetUnappliedOf<kText>>("fileSelect"),
    Property<&CJS_Field::GetFillColor, &CJS_Field::SetUnappliedColor>("fillColor"),
    Property<&CJS_Field::GetLineWidth, &CJS_Field::SetLineWidth>("lineWidth"),
    Unapplied<&CJS_Field::GetHighlight>("highlight"),
    Flag<flag::kMultiLine, kText>("multiline"),
    Flag<flag::kMultiSelect, kList>("multipleSelection"),
    ReadOnly<&CJS_Field::GetName>("name"),
    ReadOnly<&CJS_Field::GetNumItems>("numItems"),
    ReadOnly<&CJS_Field::GetPage>("page"),
    Flag<flag::kPassword, kText>("password"),
    Property<&CJS_Field::GetPrint, &CJS_Field::SetPrint>("print"),
    Property<&CJS_Field::GetFlag<flag::kRadiosInUnison, kRadio>, &CJS_Field::SetUnappliedOf<>>(
        "radiosInUnison"),
    Property<&CJS_Field::GetFlag<flag::kReadOnly>, &CJS_Field::SetUnappliedOf<>>("readonly"),
    Property<&CJS_Field::GetRect, &CJS_Field::SetRect>("rect"),
    Property<&CJS_Field::GetFlag<flag::kRequired, FieldType::Unknown, FieldType::CheckBox, kRadio, kCombo,
                                 kList, kText, FieldType::Signature>,
             &CJS_Field::SetUnappliedOf<>>("required"),
    Flag<flag::kRichText, kText>("richText"),
    IdleProperty("richValue"),
    Unapplied<&CJS_Field::GetRotation>("rotation"),
    Property<&CJS_Field::GetStrokeColor, &CJS_Field::SetUnappliedColor>("strokeColor"),
    Unapplied<&CJS_Field::GetStyle>("style"),
    IdleProperty("submitName"),
    Property<&CJS_Field::GetTextColor, &CJS_Field::SetTextColor>("textColor"),
    Property<&CJS_Field::GetTextFont, &CJS_Field::SetTextFont>("textFont"),
    Unapplied<&CJS_Field::GetTextSize>("textSize"),
    ReadOnly<&CJS_Field::GetType>("type"),
    Unapplied<&CJS_Field::GetUserName>("userName"),
    Property<&CJS_Field::GetValue, &CJS_Field::SetValue>("value"),
    ReadOnly<&CJS_Field::GetValueAsString>("valueAsString"),
    IdleProperty("source"),

    Method<&CJS_Field::BrowseForFileToSubmit>("browseForFileToSubmit"),
    Method<&CJS_Field::ButtonGetCaption>("buttonGetCaption"),
    Method<&CJS_Field::ButtonGetIcon>("buttonGetIcon"),
    Method<&CJS_Field::ButtonImportIcon>("buttonImportIcon"),
    Method<&FailCall>("buttonSetCaption"),
    Method<&FailCall>("buttonSetIcon"),
    Method<&CJS_Field::CheckThisBox>("checkThisBox"),
    IdleMethod("clearItems"),
    Method<&CJS_Field::DefaultIsChecked>("defaultIsChecked"),
    IdleMethod("deleteItemAt"),
    Method<&CJS_Field::GetArray>("getArray"),
    Method<&CJS_Field::GetItemAt>("getItemAt"),
    Method<&FailCall>("getLock"),
    IdleMethod("insertItemAt"),
    Method<&CJS_Field::IsBoxChecked>("isBoxChecked"),
    Method<&CJS_Field::IsDefaultChecked>("isDefaultChecked"),
    IdleMethod("setAction"),
    Method<&CJS_Field::SetFocus>("setFocus"),
    IdleMethod("setItems"),
    Method<&FailCall>("setLock"),
    Method<&FailCall>("signatureGetModifications"),
    Method<&FailCall>("signatureGetSeedValue"),
    Method<&FailCall>("signatureInfo"),
    Method<&FailCall>("signatureSetSeedValue"),
    Method<&FailCall>("signatureSign"),
    Method<&CJS_Field::SignatureValidate>("signatureValidate"),
};

}  // namespace

const scripting::NativeClass scripting::kFieldClass = {.name = "Field",
                                                       .kind = ObjectKind::Dynamic,
                                                       .members = kFieldMembers,
                                                       .create = scripting::Create<CJS_Field>};
