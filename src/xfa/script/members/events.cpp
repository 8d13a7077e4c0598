// Scripts that run other scripts, merge the form anew, or ask for data sources.

#include "xfa/data/merge.h"
#include "xfa/model/document.h"
#include "xfa/model/node_lists.h"
#include "xfa/script/members/lists.h"

namespace xfa {
namespace {

// Lets scripts run the events of form objects, recalculate or merge the form, and call members of
// data sources and connections that have no effect. Event requests go through RunBelow to the
// form's notifier, or through RunNamedEvent when the script gives the event's name. A status equal
// to this constant becomes false for the script; other statuses count as passed. The tables at the
// end choose the functions by element, so one name can act on a form and merely answer on a
// template.
constexpr int kValidationFailed = -1;

int RunBelow(CXFA_Node& node, EventType type) {
  // The last argument is false for a field and true for the other elements that reach this: forms,
  // subforms and exclusion groups.
  return node.GetDocument().GetFormNotify()->RunEvent(node, type, !node.Is(XfaElement::kField));
}

template <EventType kType>
void Execute(CXFA_Node& node) {
  // The status is dropped, so the script gets undefined. Only Validate turns it into an answer.
  RunBelow(node, kType);
}
bool Validate(CXFA_Node& node) { return RunBelow(node, EventType::kValidate) != kValidationFailed; }

Value ExecuteEvent(CXFA_Node& node, CJXQ_WideString event) {
  const int status = node.RunNamedEvent(event, node.GetElementId());
  // The event has already run here; this only decides on the answer. A field's "validate" gives
  // true or false, while other events, and "validate" on a subform or group, give undefined. The
  // name is compared exactly.
  if (!node.Is(XfaElement::kField) || event != u"validate") return {};
  return status != kValidationFailed;
}

// A calculation that asks for all calculations would never end.
void Recalculate(CXFA_Node& form, Arguments arguments) {
  // This comes before the arguments are looked at, so within a calculation even a wrong number of
  // them passes quietly. With no current event the work goes on.
  const Event* const event = form.GetDocument().GetScriptContext()->GetCurrentEvent();
  if (event && (event->type == EventType::kCalculate || event->type == EventType::kInitCalculate)) return;
  // A function that takes Arguments skips the count check in Invoke, so it is made by hand.
  if (arguments.size() != 1) ThrowScriptError(kMessageArgumentCount, {u"recalculate"});
  // The argument is converted to a whole number first: true gives 1 and runs the events, while 0,
  // 0.5 and undefined give 0 and run nothing.
  if (!FromValue<int>(arguments[0])) return;
  // The order matters: validation must see the calculated values, and form ready follows both. The
  // statuses are ignored, so a failed validation does not hold back form ready.
  for (const EventType type : {EventType::kCalculate, EventType::kValidate, EventType::kFormReady})
    RunBelow(form, type);
}

void MergeAnew(CXFA_Node& packet) { packet.GetDocument().GetMerge()->RemergeFormData(true); }

CXFA_Object* GetFormNodes(CXFA_Node& form, CXFA_Object* data) {
  // An argument that is no object, undefined included, arrives as null and ends here with an
  // error.
  if (!data) ThrowScriptError(kMessageArgumentMismatch);
  XfaDocument& document = form.GetDocument();
  // The list is new and empty, whatever data was passed. The document takes ownership through
  // Keep, so the returned pointer does not dangle when this function ends.
  return &document.Keep(std::make_unique<CXFA_ArrayNodeList>(document));
}

CJXQ_WideString GetChecksum(CXFA_Node& form) {
  return form.GetAttributeText(XfaAttribute::kChecksum, false).value_or(CJXQ_WideString());
}
void SetChecksum(CXFA_Node& form, CJXQ_WideString checksum) {
  form.SetAttributeFromText(XfaAttribute::kChecksum, checksum);
}
CJXQ_WideString GetLocaleName(CXFA_Node& subform) {
  return subform.FindLocaleName().value_or(CJXQ_WideString());
}
void SetLocaleName(CXFA_Node& subform, CJXQ_WideString name) {
  subform.WriteTextValue(XfaAttribute::kLocale, name, true, true);
}

// Differs from IdleMethod in that it declares no parameters: calling it with an argument is a
// ScriptError, while an idle method takes anything.
void NoArguments(CXFA_Node&) {}
// Runs no event; the answer is whether the node has a widget data link.
bool HasFieldData(CXFA_Node& node) { return node.GetWidgetDataLink(); }
// Needs exactly one argument, of any type, and does not look at it.
bool AcceptOne(CXFA_Node&, Value) { return true; }
// The argument may be missing, but two are an error.
bool NeverConnects(CXFA_Node&, std::optional<Value>) { return false; }

constexpr XfaElement kAllWithEvents[] = {XfaElement::kForm, XfaElement::kSubform, XfaElement::kExclGroup,
                                         XfaElement::kField};
constexpr Member kExecuteMembers[] = {
    Call<Execute<EventType::kCalculate>>(u"execCalculate"),
    Call<Execute<EventType::kInitialize>>(u"execInitialize"),
    Call<Validate>(u"execValidate"),
};
// The form is left out here, so it has the exec members above but no "execEvent".
constexpr XfaElement kWithNamedEvents[] = {XfaElement::kSubform, XfaElement::kExclGroup, XfaElement::kField};
constexpr Member kNamedEventMembers[] = {Call<ExecuteEvent>(u"execEvent")};
constexpr XfaElement kForms[] = {XfaElement::kForm};
constexpr Member kFormMembers[] = {
    Call<GetFormNodes>(u"formNodes"),
    Call<Recalculate>(u"recalculate"),
    Call<MergeAnew>(u"remerge"),
    Property<GetChecksum, SetChecksum>(u"checksum"),
};
constexpr XfaElement kTemplates[] = {XfaElement::kTemplate};
// These names match those of the form, so scripts can call them on either. Only "remerge" does the
// same work in both places.
constexpr Member kTemplateMembers[] = {
    Call<HasFieldData>(u"execCalculate"), Call<HasFieldData>(u"execInitialize"),
    Call<HasFieldData>(u"execValidate"),  Call<AcceptOne>(u"formNodes"),
    Call<AcceptOne>(u"recalculate"),      Call<MergeAnew>(u"remerge"),
};
constexpr XfaElement kEventSubforms[] = {XfaElement::kSubform};
// "getInvalidObjects" gives undefined, not an empty list.
constexpr Member kEventSubformMembers[] = {Call<NoArguments>(u"getInvalidObjects"),
                                           Property<GetLocaleName, SetLocaleName>(u"locale")};
constexpr XfaElement kSources[] = {XfaElement::kSource};
constexpr Member kSourceMembers[] = {
    Call<NoArguments>(u"addNew"),         Call<NoArguments>(u"cancel"),
    Call<NoArguments>(u"cancelBatch"),    Call<NoArguments>(u"close"),
    Call<NoArguments>(u"delete"),         Call<NoArguments>(u"first"),
    Call<NoArguments>(u"hasDataChanged"), Call<NoArguments>(u"isBOF"),
    Call<NoArguments>(u"isEOF"),          Call<NoArguments>(u"last"),
    Call<NoArguments>(u"next"),           Call<NoArguments>(u"open"),
    Call<NoArguments>(u"previous"),       Call<NoArguments>(u"requery"),
    Call<NoArguments>(u"resync"),         Call<NoArguments>(u"update"),
    Call<NoArguments>(u"updateBatch"),
};
constexpr XfaElement kManifests[] = {XfaElement::kManifest};
constexpr Member kManifestMembers[] = {Call<HasFieldData>(u"evaluate")};
constexpr XfaElement kConnections[] = {XfaElement::kWsdlConnection};
constexpr Member kConnectionMembers[] = {Call<NeverConnects>(u"execute")};

// An element may stand in several rows: a subform gets its members from the first, second and
// fifth. A name added to two such rows would count only in the earlier one.
constexpr ElementMembers kAllEventMembers[] = {
    {kAllWithEvents, kExecuteMembers}, {kWithNamedEvents, kNamedEventMembers}, {kForms, kFormMembers},
    {kTemplates, kTemplateMembers},    {kEventSubforms, kEventSubformMembers}, {kSources, kSourceMembers},
    {kManifests, kManifestMembers},    {kConnections, kConnectionMembers},
};

}  // namespace

std::span<const ElementMembers> GetEventMembers() { return kAllEventMembers; }

}  // namespace xfa
