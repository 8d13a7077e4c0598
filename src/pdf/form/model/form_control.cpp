/*
 * Reads and changes the state of one widget: whether it is checked, which value it exports, and
 * how its text and icons look. Nearly all of it is read from the PDF dictionaries at each call;
 * the control itself keeps just an appearance string that overrides theirs. Text settings are
 * sought from near to far: in the widget, then the field and its ancestors, then the form. Check
 * states build on the name of the stored checked appearance, with fallbacks where there is none.
 * Checking a control writes the widget's "AS" alone, so the field has to bring its own "V" into
 * line.
 */
#include "pdf/form/model/form_control.h"

#include <algorithm>

#include "base/numbers.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/name_and_text_codec.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"

namespace {

// The entry's place in a list of names, or `fallback`.
template <class T, size_t N>
T FindName(const CJXQPDF_Dictionary& dictionary, std::string_view key, const std::string_view (&names)[N],
           T fallback) {
  // The place in the list is cast to the enum, so the names must stand in the order of its values.
  // "S" under "SW" is at place 2, which is ScaleWhen::WhenSmaller. A name outside the list gives
  // `fallback`.
  const auto name = std::ranges::find(names, dictionary.GetConstStringFor(key));
  return name == std::end(names) ? fallback : static_cast<T>(name - std::begin(names));
}

CJXQPDF_Dictionary* FontIn(const CJXQPDF_Object* resources, std::string_view key) {
  const CJXQPDF_Dictionary* const dictionary = pdf::As<CJXQPDF_Dictionary>(resources);
  const CJXQPDF_Dictionary* const fonts = dictionary ? dictionary->GetDictFor("Font") : nullptr;
  return fonts ? fonts->GetDictObjectFor(key) : nullptr;
}

}  // namespace

// ---- Icon fit ----

bool CJXQPDF_IconFitDict::IconFitGetFittingBounds() const {
  return dictionary_ && dictionary_->GetBooleanForOr("FB", false);
}

CJXQ_PointF CJXQPDF_IconFitDict::IconFitGetAlignment() const {
  const CJXQPDF_Array* const shares = dictionary_ ? dictionary_->GetArrayFor("A") : nullptr;
  // Each share has its own fallback: [0.2] gives (0.2, 0.5), and no array gives the middle.
  const auto share = [&](size_t i) { return shares && i < shares->size() ? shares->GetNumberAt(i) : 0.5f; };
  return {share(0), share(1)};
}

ScaleWhen CJXQPDF_IconFitDict::IconFitGetScaleWhen() const {
  constexpr std::string_view kNames[] = {"A", "B", "S", "N"};
  return dictionary_ ? FindName(*dictionary_, "SW", kNames, ScaleWhen::Always) : ScaleWhen::Always;
}

bool CJXQPDF_IconFitDict::IconFitIsProportional() const {
  return !dictionary_ || dictionary_->GetConstStringFor("S") != "A";
}

// ---- Appearance characteristics ----

bool CJXQPDF_WidgetCharacteristics::Has(std::string_view key) const {
  return dictionary_ && dictionary_->KeyExist(key);
}

CJXQ_WideString CJXQPDF_WidgetCharacteristics::WidgetCharacteristicsGetCaption(std::string_view key) const {
  return dictionary_ ? dictionary_->GetUnicodeTextFor(key) : CJXQ_WideString();
}

CJXQPDF_Stream* CJXQPDF_WidgetCharacteristics::GetIcon(std::string_view key) const {
  return dictionary_ ? dictionary_->GetStreamFor(key) : nullptr;
}

CJXQPDF_IconFitDict CJXQPDF_WidgetCharacteristics::GetIconFit() const {
  // Without "IF" the result wraps null and its methods answer with their defaults, so callers need
  // no check of their own.
  return CJXQPDF_IconFitDict(dictionary_ ? dictionary_->GetDictFor("IF") : nullptr);
}

int CJXQPDF_WidgetCharacteristics::WidgetCharacteristicsGetRotation() const {
  return dictionary_ ? dictionary_->GetIntegerFor("R") : 0;
}

int CJXQPDF_WidgetCharacteristics::GetTextPosition() const {
  return dictionary_ ? dictionary_->GetIntegerFor("TP") : 0;
}

pdf::DeviceColor CJXQPDF_WidgetCharacteristics::GetColor(std::string_view key) const {
  return pdf::ReadDeviceColor(dictionary_ ? dictionary_->GetArrayFor(key) : nullptr);
}

uint32_t CJXQPDF_WidgetCharacteristics::WidgetCharacteristicsGetColor(std::string_view key) const {
  return ColorToArgb(GetColor(key));
}

CJXQPDF_WidgetCharacteristics CJXQPDF_FormControl::GetCharacteristics() const {
  return CJXQPDF_WidgetCharacteristics(widget_.GetDictFor("MK"));
}

HighlightingMode CJXQPDF_FormControl::FormControlGetHighlightingMode() const {
  constexpr std::string_view kNames[] = {"N", "I", "O", "P", "T"};
  return FindName(widget_, "H", kNames, HighlightingMode::Invert);
}

// Does nothing if the widget has no "MK". The icon is stored as a reference by its number, so it
// must already be an indirect object of this document.
void CJXQPDF_FormControl::FormControlSetIcon(std::string_view key, const CJXQPDF_Stream& icon) {
  CJXQPDF_Dictionary* const characteristics = widget_.GetDictFor("MK");
  if (!characteristics) return;
  characteristics->SetReferenceFor(key, &field_.GetForm().GetDocument(), icon.GetObjNum());
  characteristics->MarkChanged();
}

// ---- Checked or not ----

CJXQ_ByteString CJXQPDF_FormControl::FormControlGetOnState() const {
  const CJXQPDF_Dictionary* const appearances = widget_.GetDictFor("AP");
  const CJXQPDF_Dictionary* const states = appearances ? appearances->GetDictObjectFor("N") : nullptr;
  if (!states) return {};
  // The first name other than "Off" wins; if there are several, the order of the dictionary
  // decides.
  for (const auto& [key, value] : *states) {
    if (key != "Off") return CJXQ_ByteString(key);
  }
  return {};
}

CJXQ_ByteString CJXQPDF_FormControl::FormControlGetOnStateName() const {
  const CJXQ_ByteString state = FormControlGetOnState();
  if (!state.empty()) return state;
  // Without appearances, a checked control keeps the name it has, so checking it once more changes
  // nothing.
  if (FormControlIsChecked()) return CJXQ_ByteString(GetPresentState());
  const CJXQPDF_Array* const options =
      field_.IsCheckable() ? ToArray(GetFieldAttrInherited(&field_.GetDict(), "Opt")) : nullptr;
  if (!options) return "Yes";

  // Options may hold what no name can, so states are named by their numbers. Equal ones share the first.
  const int index = field_.FormFieldIndexOfControl(this);
  // With options [a, b, a], the third control has index 2. It is named "2" on its own, but "0" in
  // unison, the place of the first a.
  if (!field_.FormFieldIsUnisonGroup()) return std::to_string(index);
  const CJXQ_ByteString value = options->GetStringAt(index);
  for (size_t i = 0; i < options->size(); ++i) {
    if (options->GetStringAt(i) == value) return std::to_string(i);
  }
  return "Yes";
}

CJXQ_WideString CJXQPDF_FormControl::FormControlGetExportValue() const {
  CJXQ_ByteString value = FormControlGetOnState();
  const CJXQPDF_Array* const options =
      field_.IsCheckable() ? ToArray(GetFieldAttrInherited(&field_.GetDict(), "Opt")) : nullptr;
  // Options override the state name, which may be a mere number such as "0".
  if (options) value = options->GetStringAt(field_.FormFieldIndexOfControl(this));
  if (value.empty() && FormControlIsChecked()) value = GetPresentState();
  return value.empty() ? CJXQ_WideString(u"Yes") : DecodePdfTextString(value);
}

// Some writers put the state into the field.
std::string_view CJXQPDF_FormControl::GetPresentState() const {
  // The widget's own "AS" wins over the parent's, so one written by FormControlSetChecked takes
  // effect even where the parent had told the state. Use the returned view before "AS" is written
  // again.
  const CJXQPDF_Dictionary* const parent = widget_.KeyExist("AS") ? nullptr : widget_.GetDictFor("Parent");
  return (parent ? *parent : widget_).GetConstStringForOr("AS", "Off");
}

bool CJXQPDF_FormControl::FormControlIsChecked() const {
  const CJXQ_ByteString on_state = FormControlGetOnState();
  const std::string_view state = GetPresentState();
  // Without appearances, any name but "Off" is that of the other state.
  return on_state.empty() ? !state.empty() && state != "Off" : state == on_state;
}

// Without a stored checked appearance there is no name to compare with "DV". The answer is then
// false, and a reset unchecks the control.
bool CJXQPDF_FormControl::FormControlIsDefaultChecked() const {
  const CJXQPDF_Object* const value = GetFieldAttrInherited(&field_.GetDict(), "DV");
  const CJXQ_ByteString state = FormControlGetOnState();
  return value && !state.empty() && value->GetString() == state;
}

bool CJXQPDF_FormControl::FormControlSetChecked(bool checked) {
  // The name is worked out before "AS" changes, because without appearances it can come from the
  // present state.
  const CJXQ_ByteString state = checked ? FormControlGetOnStateName() : CJXQ_ByteString("Off");
  if (GetPresentState() == state) return false;
  widget_.SetNameFor("AS", state);
  widget_.MarkChanged();
  field_.GetForm().MarkChanged();
  return true;
}

// ---- Text ----

int CJXQPDF_FormControl::FormControlGetAlignment() const {
  // The widget may be a separate dictionary below the field, where a search that starts at the
  // field does not look; hence it is asked first.
  if (widget_.KeyExist("Q")) return widget_.GetIntegerFor("Q");
  const CJXQPDF_Object* const alignment = GetFieldAttrInherited(&field_.GetDict(), "Q");
  return alignment ? alignment->GetInteger() : field_.GetForm().InterFormGetAlignment();
}

CJXQPDF_DAString CJXQPDF_FormControl::FormControlGetDefaultAppearance() const {
  if (!default_appearance_.empty()) return CJXQPDF_DAString(default_appearance_);
  if (widget_.KeyExist("DA")) return CJXQPDF_DAString(widget_.GetStringFor("DA"));
  const CJXQPDF_Object* const inherited = GetFieldAttrInherited(&field_.GetDict(), "DA");
  return CJXQPDF_DAString(inherited ? inherited->GetString()
                                    : field_.GetForm().InterFormGetDefaultAppearance());
}

std::shared_ptr<CJXQPDF_Font> CJXQPDF_FormControl::FormControlGetDefaultFont() const {
  const CJXQ_ByteString key = FormControlGetDefaultAppearance().DAStringGetFont().key;
  if (key.empty()) return nullptr;
  CJXQPDF_Document& document = field_.GetForm().GetDocument();
  // A font that is found but does not load is passed over, and the search goes on with the form's
  // fonts and then the resources of the page.
  if (CJXQPDF_Dictionary* const font = FontIn(GetFieldAttrInherited(&widget_, "DR"), key)) {
    if (auto loaded = document.LoadFont(font)) return loaded;
  }
  if (auto loaded = field_.GetForm().InterFormGetFontByKey(key)) return loaded;
  CJXQPDF_Dictionary* const font = FontIn(GetFieldAttrInherited(widget_.GetDictFor("P"), "Resources"), key);
  return font ? document.LoadFont(font) : nullptr;
}
