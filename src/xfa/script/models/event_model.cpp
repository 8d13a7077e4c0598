// "xfa.event", and the models that only exist so that scripts which use them run.

#include "xfa/model/document.h"
#include "xfa/script/models/models.h"

namespace xfa {
namespace {

// Backs xfa.event with the event that the script context is running now. Each property is a pair
// of functions made from a pointer to a member of Event, so reads and writes go straight to that
// event and not to a copy. Outside an event there is none: reads give an empty value, and writes,
// emit and reset do nothing. Logs and data windows get idle members only.
Event* CurrentEvent(CXFA_Object& model) { return model.GetDocument().GetScriptContext()->GetCurrentEvent(); }

template <auto kField>
Value GetEventField(CXFA_Object& model) {
  const Event* const event = CurrentEvent(model);
  return event ? Value(event->*kField) : Value();
}
template <auto kField>
void SetEventField(CXFA_Object& model, Value value) {
  if (Event* const event = CurrentEvent(model))
    event->*kField = FromValue<std::decay_t<decltype(event->*kField)>>(value);
}
template <auto kField>
constexpr Member EventField(std::u16string_view name) {
  return Property<GetEventField<kField>, SetEventField<kField>>(name);
}

Value GetName(CXFA_Object& model) {
  const Event* const event = CurrentEvent(model);
  return event ? Value(CJXQ_WideString(event->name)) : Value();
}
// A container may listen to the events of all fields in it; its script then asks whose event this is.
CXFA_Node* GetTarget(CXFA_Object& model) {
  const Event* const event = CurrentEvent(model);
  return event ? event->target : nullptr;
}
// The setter of name and target: a script may assign to them, but the event keeps what it had.
void Keep(CXFA_Object&, Value) {}

void EmitEvent(CXFA_Object& model, Arguments) {
  const Event* const event = CurrentEvent(model);
  // Runs the same type of event once more on the same target; an event without a target is
  // skipped.
  if (event && event->target)
    model.GetDocument().GetFormNotify()->RunEvent(*event->target, event->type, false);
}

// Whose event it is stays.
void ResetEvent(CXFA_Object& model, Arguments) {
  Event* const event = CurrentEvent(model);
  if (!event) return;
  // Everything not copied below returns to the defaults of Event, such as change, new_text and the
  // selection. A new member of Event is therefore cleared by reset unless it is added here.
  Event empty;
  empty.type = event->type;
  empty.target = event->target;
  empty.name = event->name;
  // The result stays too, so a reset does not undo what the script has already answered.
  empty.result = event->result;
  *event = empty;
}

// The event table holds the only members here with an effect; the tables for logs and data windows
// list names so that scripts find them.
constexpr XfaElement kEvents[] = {XfaElement::kEventPseudoModel};
constexpr Member kEventMembers[] = {
    EventField<&Event::is_cancelled>(u"cancelAction"),
    EventField<&Event::change>(u"change"),
    EventField<&Event::commit_key>(u"commitKey"),
    EventField<&Event::full_text>(u"fullText"),
    EventField<&Event::key_down>(u"keyDown"),
    EventField<&Event::modifier>(u"modifier"),
    EventField<&Event::new_content_type>(u"newContentType"),
    EventField<&Event::new_text>(u"newText"),
    EventField<&Event::previous_content_type>(u"prevContentType"),
    EventField<&Event::previous_text>(u"prevText"),
    EventField<&Event::reenter>(u"reenter"),
    EventField<&Event::selection_end>(u"selEnd"),
    EventField<&Event::selection_start>(u"selStart"),
    EventField<&Event::shift>(u"shift"),
    EventField<&Event::soap_fault_code>(u"soapFaultCode"),
    EventField<&Event::soap_fault_string>(u"soapFaultString"),
    Property<GetName, Keep>(u"name"),
    Property<GetTarget, Keep>(u"target"),
    Call<EmitEvent>(u"emit"),
    Call<ResetEvent>(u"reset"),
};
constexpr XfaElement kLogs[] = {XfaElement::kLogPseudoModel};
constexpr Member kLogMembers[] = {IdleMethod(u"message"), IdleMethod(u"trace"), IdleMethod(u"traceActivate"),
                                  IdleMethod(u"traceDeactivate"), IdleMethod(u"traceEnabled")};
constexpr XfaElement kDataWindows[] = {XfaElement::kDataWindow};
constexpr Member kDataWindowMembers[] = {
    IdleProperty(u"recordsBefore"), IdleProperty(u"currentRecordNumber"), IdleProperty(u"recordsAfter"),
    IdleProperty(u"isDefined"),     IdleMethod(u"moveCurrentRecord"),     IdleMethod(u"record"),
    IdleMethod(u"gotoRecord"),      IdleMethod(u"isRecordGroup"),
};
// Each model has a single entry, so no element takes members from two tables here.
constexpr ElementMembers kEventElementMembers[] = {
    {kEvents, kEventMembers}, {kLogs, kLogMembers}, {kDataWindows, kDataWindowMembers}};

}  // namespace

std::span<const ElementMembers> GetEventModelMembers() { return kEventElementMembers; }

}  // namespace xfa
