/*
 * Reads which widgets of a check box or radio group are on, with their export values, and writes a
 * changed list back. A widget's on state is a name in its appearance dictionary, which AS, V and
 * DV have to repeat exactly, so storing renames the states and these entries together. Export
 * values that can serve as names become the state names; otherwise the states are numbered and the
 * values go into the field's Opt. Reading follows the same scheme, taking Opt first and the
 * state's name if there is none.
 */
#include "editors/form_fields/button_states.h"

#include <algorithm>
#include <set>

#include "pdf/core/objects/object.h"
#include "pdf/form/model/field_type.h"
#include "pdf/form/model/form_field.h"

namespace editors {
namespace {

constexpr std::string_view kOff = "Off";

// The first name in the normal appearance that is not Off. Empty if the widget has no such
// appearance, and it then can never be on.
std::string OnStateOf(const CJXQPDF_Dictionary& widget) {
  const CJXQPDF_Dictionary* const looks = widget.GetDictFor("AP");
  const CJXQPDF_Dictionary* const normal = looks ? looks->GetDictObjectFor("N") : nullptr;
  if (!normal) return {};
  for (const auto& [name, look] : *normal) {
    if (name != kOff) return name;
  }
  return {};
}

// NameFor turns each unit into one byte, so units above 0xFF would lose their upper half; callers
// check here first. Off is taken by the off state.
bool IsNameSafe(std::u16string_view text) {
  return !text.empty() && text != u"Off" &&
         std::ranges::all_of(text, [](char16_t unit) { return unit <= 0xFF; });
}

std::string NameFor(std::u16string_view text) {
  std::string name;
  for (const char16_t unit : text) name += static_cast<char>(unit);
  return name;
}

// Check boxes with the same value go on and off together without a flag, while radio buttons need
// one, which may be inherited from a parent.
bool IsUnison(const CJXQPDF_Dictionary& field) {
  const CJXQPDF_Object* const flags = GetFieldAttrInherited(&field, "Ff");
  return FieldTypeOfDictionary(&field) == pdf::FieldType::CheckBox ||
         (flags && (flags->GetInteger() & pdf::field_flag::kRadiosInUnison) != 0);
}

void RenameOnState(CJXQPDF_Dictionary& widget, const std::string& from, const std::string& to) {
  CJXQPDF_Dictionary* const looks = widget.GetDictFor("AP");
  if (!looks || from.empty() || from == to) return;
  // The states for normal, pressed and hovered must keep one name, or the widget would lose its
  // look in some of them.
  for (const char* const mode : {"N", "D", "R"}) {
    CJXQPDF_Dictionary* const states = looks->GetDictObjectFor(mode);
    if (!states || !states->KeyExist(from)) continue;
    states->ReplaceKey(from, to);
    states->MarkChanged();
  }
  looks->MarkChanged();
}

}  // namespace

// A field without Kids is merged with its only widget, so the field's dictionary is returned as
// the widget.
std::vector<CJXQPDF_Dictionary*> WidgetsOf(CJXQPDF_Dictionary& field) {
  const CJXQPDF_Array* const kids = field.GetArrayFor("Kids");
  if (!kids) return {&field};
  std::vector<CJXQPDF_Dictionary*> widgets;
  for (size_t i = 0; i < kids->size(); ++i) {
    if (CJXQPDF_Dictionary* const kid = kids->GetDictObjectAt(i)) widgets.push_back(kid);
  }
  return widgets;
}

std::vector<ButtonState> ReadButtonStates(CJXQPDF_Dictionary& field) {
  const auto text_of = [&](const char* key) {
    const CJXQPDF_Object* const value = GetFieldAttrInherited(&field, key);
    return value ? std::string(value->GetConstString()) : std::string();
  };
  const std::string value = text_of("V"), default_value = text_of("DV");
  const CJXQPDF_Array* const values = field.GetArrayFor("Opt");
  std::vector<ButtonState> states;
  for (CJXQPDF_Dictionary* const widget : WidgetsOf(field)) {
    ButtonState state{.widget = widget, .on_state = OnStateOf(*widget)};
    const CJXQPDF_Array* const own = widget->GetArrayFor("Opt");
    // The number of states so far is this widget's index, which selects its entry in the field's
    // Opt. Past the end of that list the widget's own Opt is tried, then the name of its on state.
    const CJXQPDF_Object* const export_value = values && states.size() < values->size()
                                                   ? values->GetDirectObjectAt(states.size())
                                               : own && !own->empty() ? own->GetDirectObjectAt(0)
                                                                      : nullptr;
    state.export_value = export_value ? std::u16string(export_value->GetUnicodeText())
                                      : std::u16string(CJXQ_WideString::FromLatin1(state.on_state));
    const std::string_view shown = widget->GetConstStringFor("AS");
    // AS decides; the field's value is used only for a widget without AS.
    state.is_on = !state.on_state.empty() && (shown.empty() ? value : shown) == state.on_state;
    state.is_default = !state.on_state.empty() && default_value == state.on_state;
    states.push_back(std::move(state));
  }
  return states;
}

// Expects one state for each widget in the order of WidgetsOf, because a position in the list
// becomes an index into Opt.
void StoreButtonStates(CJXQPDF_Dictionary& field, const std::vector<ButtonState>& states) {
  const bool is_unison = IsUnison(field);
  std::set<std::u16string> values;
  bool are_names = true;
  for (const ButtonState& state : states) {
    const bool is_new = values.insert(state.export_value).second;
    // One unsuitable value is enough to number all the states. So is a repeated one outside
    // unison, where two buttons with the same name would go on together.
    are_names = are_names && IsNameSafe(state.export_value) && (is_new || is_unison);
  }
  std::string value, default_value;
  for (size_t i = 0; i < states.size(); ++i) {
    const ButtonState& state = states[i];
    if (state.on_state.empty()) continue;
    const auto first = std::ranges::find(states, state.export_value, &ButtonState::export_value);
    // With values x, y, x the numbers are 0, 1, 0 in unison, so equal values share a state, and 0,
    // 1, 2 otherwise.
    const size_t number = is_unison ? static_cast<size_t>(first - states.begin()) : i;
    const std::string name = are_names ? NameFor(state.export_value) : std::to_string(number);
    RenameOnState(*state.widget, state.on_state, name);
    // Only in unison may several be on.
    const bool is_on = value.empty() ? state.is_on : is_unison && name == value;
    if (is_on) value = name;
    if (state.is_default && default_value.empty()) default_value = name;
    state.widget->SetNameFor("AS", is_on ? std::string_view(name) : kOff);
    // The field's list replaces those of its widgets. If the widget is the field itself, the entry
    // is dealt with below.
    if (state.widget != &field) state.widget->RemoveFor("Opt");
    state.widget->MarkChanged();
  }
  // One that comes after the first of its kind which is on.
  for (const ButtonState& state : states) {
    // With two widgets named x, the first off and the second on, the loop above set the first to
    // Off before the value was known. Here it follows.
    if (is_unison && !value.empty() && OnStateOf(*state.widget) == value)
      state.widget->SetNameFor("AS", value);
  }
  if (are_names) {
    // The names now say it all: without Opt, reading takes the export value from the on state.
    field.RemoveFor("Opt");
  } else {
    CJXQPDF_Array& list = *field.SetFor("Opt", NewPdfArray());
    // States that were skipped above are listed as well, so that indices and widgets stay in step.
    for (const ButtonState& state : states) list.Add(NewPdfStringFromText(state.export_value));
  }
  // When nothing is on, Off is written only over an existing value; a field that never had one
  // stays without.
  if (!value.empty() || field.KeyExist("V"))
    field.SetNameFor("V", value.empty() ? kOff : std::string_view(value));
  if (!default_value.empty()) field.SetNameFor("DV", default_value);
  field.MarkChanged();
}

}  // namespace editors
