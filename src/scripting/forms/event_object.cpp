// `event`: what has happened, and what the script makes of it. Everything is read and written in the event
// that is being handled.

#include "scripting/engine/runtime.h"
#include "scripting/forms/classes.h"
#include "scripting/forms/field.h"

using scripting::ScriptError;

namespace {

CJS_EventHandler& CurrentEvent(const CJS_Runtime& runtime) {
  CJS_EventHandler* const event = runtime.GetEventHandler();
  if (!event) throw ScriptError();
  return *event;
}

template <auto kMember>
CJXQ_WideString GetEventText(CJS_Runtime& runtime) {
  return CurrentEvent(runtime).GetData().*kMember;
}
template <auto kMember>
int GetEventFlag(CJS_Runtime& runtime) {
  return CurrentEvent(runtime).GetData().*kMember ? 1 : 0;
}

void SetChange(CJS_Runtime& runtime, const CJS_ScriptValue& value) {
  if (value.IsString()) CurrentEvent(runtime).GetData().change = value.ToFieldText();
}

int GetCommitKey(CJS_Runtime& runtime) { return CurrentEvent(runtime).CommitKey(); }
std::u16string_view GetEventName(CJS_Runtime& runtime) { return CurrentEvent(runtime).Name(); }
std::u16string_view GetEventType(CJS_Runtime& runtime) { return CurrentEvent(runtime).Type(); }
CJXQ_WideString GetTargetName(CJS_Runtime& runtime) { return CurrentEvent(runtime).TargetName(); }

int GetReturnCode(CJS_Runtime& runtime) { return CurrentEvent(runtime).GetResult(); }
void SetReturnCode(CJS_Runtime& runtime, const CJS_ScriptValue& value) {
  CurrentEvent(runtime).SetResult(value.ToInt());
}

void SetFieldFull(CJS_Runtime& runtime, const CJS_ScriptValue&) {
  if (!CurrentEvent(runtime).IsKeystroke()) throw ScriptError();
}

// Only what is being typed has a selection.
template <int CPDFSDK_FieldActionData::*kEnd>
CJS_ScriptValue GetSelection(CJS_Runtime& runtime) {
  CJS_EventHandler& event = CurrentEvent(runtime);
  return event.IsKeystroke() ? CJS_ScriptValue(event.GetData().*kEnd) : CJS_ScriptValue();
}
template <int CPDFSDK_FieldActionData::*kEnd>
void SetSelection(CJS_Runtime& runtime, const CJS_ScriptValue& value) {
  CJS_EventHandler& event = CurrentEvent(runtime);
  if (event.IsKeystroke()) event.GetData().*kEnd = value.ToInt();
}

CJS_ScriptValue GetSource(CJS_Runtime& runtime) {
  return scripting::NewField(runtime, CurrentEvent(runtime).SourceName());
}

// The field, or else the document.
CJS_ScriptValue GetTarget(CJS_Runtime& runtime) {
  const CJS_EventHandler& event = CurrentEvent(runtime);
  return event.Type() == u"Field" ? scripting::NewField(runtime, event.TargetName())
                                  : runtime.GetGlobalThis();
}

CJXQ_WideString& ValueOfEvent(const CJS_Runtime& runtime) {
  CJS_EventHandler& event = CurrentEvent(runtime);
  if (!event.HasValue()) throw ScriptError();
  return event.GetData().value;
}
CJXQ_WideString GetEventValue(CJS_Runtime& runtime) { return ValueOfEvent(runtime); }
void SetEventValue(CJS_Runtime& runtime, const CJS_ScriptValue& value) {
  CJXQ_WideString text = value.ToFieldText();  // may run scripts
  ValueOfEvent(runtime) = std::move(text);
}

using scripting::IdleProperty;
using scripting::Property;
using scripting::ReadOnly;
using Data = CPDFSDK_FieldActionData;

constexpr scripting::ClassMember kEventMembers[] = {
    Property<&GetEventText<&Data::change>, &SetChange>("change"),
    ReadOnly<&GetEventText<&Data::change_ex>>("changeEx"),
    ReadOnly<&GetCommitKey>("commitKey"),
    Property<&GetEventFlag<&Data::field_full>, &SetFieldFull>("fieldFull"),
    ReadOnly<&GetEventFlag<&Data::key_down>>("keyDown"),
    ReadOnly<&GetEventFlag<&Data::modifier>>("modifier"),
    ReadOnly<&GetEventName>("name"),
    Property<&GetReturnCode, &SetReturnCode>("rc"),
    IdleProperty("richChange"),
    IdleProperty("richChangeEx"),
    IdleProperty("richValue"),
    Property<&GetSelection<&Data::selection_end>, &SetSelection<&Data::selection_end>>("selEnd"),
    Property<&GetSelection<&Data::selection_start>, &SetSelection<&Data::selection_start>>("selStart"),
    ReadOnly<&GetEventFlag<&Data::shift>>("shift"),
    ReadOnly<&GetSource>("source"),
    ReadOnly<&GetTarget>("target"),
    ReadOnly<&GetTargetName>("targetName"),
    ReadOnly<&GetEventType>("type"),
    Property<&GetEventValue, &SetEventValue>("value"),
    ReadOnly<&GetEventFlag<&Data::will_commit>>("willCommit"),
};

}  // namespace

const scripting::NativeClass scripting::kEventClass = {.name = "event", .members = kEventMembers};
