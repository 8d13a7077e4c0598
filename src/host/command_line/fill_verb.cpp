// `pdfhost fill`: fills the fields of a form and saves the document.

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "host/command_line/form_values.h"
#include "host/command_line/opened_document.h"
#include "host/command_line/output_file.h"
#include "host/command_line/script_permission.h"
#include "host/command_line/verbs.h"
#include "host/session/scripted_host.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/appearance/widget_appearance.h"
#include "pdf/form/model/form_control.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/sdk/sdk_document.h"
#include "xfa/application/form_events.h"
#include "xfa/application/read_form.h"

namespace host {
namespace {

using Json = nlohmann::ordered_json;
using Texts = std::vector<CJXQ_WideString>;

// An ordered_json keeps the members as the file has them, so RunFill fills the fields in that
// order. Broken JSON throws no exception of its own: it yields a value that is not an object and
// gets the same message.
Json ReadValues(const std::string& path) {
  Json values = Json::parse(ReadWholeFile(path), nullptr, /*allow_exceptions=*/false);
  if (!values.is_object()) throw Failure(path + ": not a JSON object of field names and values");
  return values;
}

// A string becomes one text and a list one text for each element, so [] becomes none. Anything
// else passes both steps and meets the Failure at the end.
Texts TextsOf(const Json& value) {
  Texts texts;
  if (value.is_string()) texts.push_back(CJXQ_WideString::FromUTF8(value.get_ref<const std::string&>()));
  for (const Json& element : value.is_array() ? value : Json::array()) {
    if (!element.is_string()) throw Failure("its choices must be texts");
    texts.push_back(CJXQ_WideString::FromUTF8(element.get_ref<const std::string&>()));
  }
  if (!value.is_string() && !value.is_array()) throw Failure("its value must be a text or a list of texts");
  return texts;
}

// All of these are false if a script refuses the value, and a Failure if the field can't have it.

// Check boxes and radio buttons take the name of an appearance state.
bool SetState(CJXQPDF_FormField& field, std::u16string_view state) {
  const std::vector<CJXQPDF_FormControl*>& controls = field.GetControls();
  // The search below goes by the names of on states, so controls that have none get their
  // appearance made first.
  for (CJXQPDF_FormControl* const control : controls) {
    if (control->FormControlGetOnState().empty()) pdf::RegenerateAppearance(*control);
  }
  // "Off" is the unchecked state and not the on state of a control, so it is handled before the
  // search. The comma makes the result true whatever the call returns.
  if (state == u"Off") return field.FormFieldSetCheckValue(state, pdf::Notify::Yes), true;
  const auto control = std::ranges::find_if(controls, [&](const CJXQPDF_FormControl* candidate) {
    return std::u16string_view(TextOf(CJXQPDF_Name(candidate->FormControlGetOnState()))) == state;
  });
  if (control == controls.end()) throw Failure("it has no such state");
  field.FormFieldCheckControl(static_cast<int>(control - controls.begin()), true, pdf::Notify::Yes);
  return true;
}

bool SetChoices(CJXQPDF_FormField& field, const Texts& texts) {
  std::vector<int> options = field.FindOptionValues(texts);
  // An unknown text has the index -1. A single empty text clears the selection, but only if no
  // option is itself empty: that one would be chosen instead.
  if (texts.size() == 1 && texts[0].empty() && options[0] < 0) options.clear();  // no choice
  if (std::ranges::count(options, -1) > 0) throw Failure("it has no such option");
  if (options.size() > 1 && !field.HasFlag(pdf::field_flag::kMultiSelect))
    throw Failure("it takes one option only");
  return field.SetSelection(std::move(options), pdf::Notify::Yes);
}

bool SetValue(CJXQPDF_FormField& field, const Texts& texts) {
  const pdf::FieldType type = field.FormFieldGetPublicType();
  // List boxes go first, as the only type here that may take several texts or none.
  if (type == pdf::FieldType::ListBox) return SetChoices(field, texts);
  if (texts.size() != 1) throw Failure("it takes one text only");
  if (field.IsCheckable()) return SetState(field, texts[0]);
  if (type != pdf::FieldType::Text && type != pdf::FieldType::ComboBox) throw Failure("it takes no value");
  const int most_chars = type == pdf::FieldType::Text ? field.FormFieldGetMaxLen() : 0;
  if (most_chars > 0 && texts[0].GetLength() > most_chars)
    throw Failure("it takes at most " + std::to_string(most_chars) + " characters");
  const bool takes_options_only =
      type == pdf::FieldType::ComboBox && !field.HasFlag(pdf::field_flag::kEditable);
  // An empty text skips the search among the options, so a combo box can be cleared even if it
  // accepts nothing but its options.
  if (takes_options_only && !texts[0].empty()) return SetChoices(field, texts);
  return field.FormFieldSetValue(texts[0], pdf::Notify::Yes);
}

// Forms have values that they would refuse, such as a list that shows "Please choose". They may keep them.
bool HasValue(const CJXQPDF_FormField& field, const Texts& texts) {
  // A field without a stored value counts as holding one empty text. An empty list of texts thus
  // matches no field, which matters in RunFill: if TextsOf throws, texts is still empty and the
  // Failure stands.
  const Texts stored = StoredValue(field);
  return texts == (stored.empty() ? Texts{u""} : stored);
}

void FillXfaField(xfa::ReadForm& form, const std::string& path, const std::string& name, const Json& value) {
  CXFA_Node* const field = form.FindField(CJXQ_WideString::FromUTF8(name));
  if (!field) throw Failure(path + ": has no field \"" + name + "\"");
  if (!value.is_string()) throw Failure("field \"" + name + "\": its value must be a text");
  // A value that the form does not take only warns and the run goes on, whereas an unknown name or
  // a value of the wrong type ends the verb.
  if (!form.GetEvents().Fill(*field, CJXQ_WideString::FromUTF8(value.get_ref<const std::string&>())))
    std::fprintf(stderr, "pdfhost: field \"%s\": the form does not take the value as it is\n", name.c_str());
}

}  // namespace

void RunFill(const Arguments& arguments) {
  constexpr uint32_t kAnnotateOrFill = 0x120;
  const OpenedDocument opened(arguments.Operands()[0], arguments);
  const Json values = ReadValues(arguments.Operands()[1]);
  ScriptedHost host(opened.Document());
  host.document_path = CJXQ_WideString::FromUTF8(std::filesystem::absolute(arguments.Operands()[0]).string());
  AllowScripts(host);
  // The path and the permission for scripts have to be in place before the document opens, when
  // its scripts may run.
  host.OpenDocument();
  CPDFSDK_FormFillDoc& document = host.GetEnvironment().EnvGetSDKDocument();
  // Tested before the first field is touched, so a refusal leaves nothing half filled.
  if (!host.HasFormPages() && !document.CheckPermission(kAnnotateOrFill))
    throw Failure(arguments.Operands()[0] + ": the document does not permit filling in its fields");
  CJXQPDF_InterForm& form = document.FormFillGetOrCreateInterForm().GetInterForm();
  for (const auto& [name, value] : values.items()) {
    const pdf::EventScope event;
    if (host.HasFormPages()) {
      FillXfaField(*host.OpenForm(), arguments.Operands()[0], name, value);
      continue;
    }
    CJXQPDF_FormField* const field = form.GetFieldByName(CJXQ_WideString::FromUTF8(name));
    if (!field) FailForField(host, name, arguments.Operands()[0] + ": has no field \"" + name + "\"");
    // Declared outside the try so that the handler can compare it with what the field holds.
    Texts texts;
    try {
      texts = TextsOf(value);
      host.FillField(field->FormFieldGetFullName(), [&] {
        if (!SetValue(*field, texts))
          std::fprintf(stderr, "pdfhost: field \"%s\": its script refuses the value\n", name.c_str());
      });
    } catch (const Failure& failure) {
      if (!HasValue(*field, texts)) throw Failure("field \"" + name + "\": " + failure.what());
    }
  }
  // Reached only if no Failure ended the loop, so a partly filled document is not saved.
  SaveOutput(host, opened, arguments.Operands()[2]);
}

}  // namespace host
