/*
 * Runs the events, calculations and validations of a form and decides when each is due. A changed
 * value puts the controllers that read it into the calculation queue; running that queue fills the
 * validation queue and may queue more readers. OpenForm does the first full round in a fixed
 * order, and later changes come in through OnValueChanged. Controllers are made on demand, one for
 * a node, and the reader lists and both queues hold bare pointers to them.
 */
#include "xfa/fields/form_view.h"

#include <algorithm>

#include "pdf/sdk/xfa_providers.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"

using xfa::EventType;

namespace {

constexpr int kMaxRuns = 11;  // of one calculation in a pass: some calculate each other for ever

// The word by which a form names the event, and what must be ready.
struct Activity {
  EventType type;
  XfaEnum name;
  CJXQ_WideView reference = {};
};
// Form and layout readiness share one name and are told apart by what the event refers to.
// Calculating and validating are not listed, as RunEventOf hands them to the controller itself.
constexpr Activity kActivities[] = {{EventType::kClick, XfaEnum::kClick},
                                    {EventType::kChange, XfaEnum::kChange},
                                    {EventType::kDocClose, XfaEnum::kDocClose},
                                    {EventType::kDocReady, XfaEnum::kDocReady},
                                    {EventType::kEnter, XfaEnum::kEnter},
                                    {EventType::kExit, XfaEnum::kExit},
                                    {EventType::kFull, XfaEnum::kFull},
                                    {EventType::kIndexChange, XfaEnum::kIndexChange},
                                    {EventType::kInitialize, XfaEnum::kInitialize},
                                    {EventType::kMouseDown, XfaEnum::kMouseDown},
                                    {EventType::kMouseEnter, XfaEnum::kMouseEnter},
                                    {EventType::kMouseExit, XfaEnum::kMouseExit},
                                    {EventType::kMouseUp, XfaEnum::kMouseUp},
                                    {EventType::kPostOpen, XfaEnum::kPostOpen},
                                    {EventType::kPostPrint, XfaEnum::kPostPrint},
                                    {EventType::kPostSave, XfaEnum::kPostSave},
                                    {EventType::kPostSign, XfaEnum::kPostSign},
                                    {EventType::kPostSubmit, XfaEnum::kPostSubmit},
                                    {EventType::kPreOpen, XfaEnum::kPreOpen},
                                    {EventType::kPrePrint, XfaEnum::kPrePrint},
                                    {EventType::kPreSave, XfaEnum::kPreSave},
                                    {EventType::kPreSign, XfaEnum::kPreSign},
                                    {EventType::kPreSubmit, XfaEnum::kPreSubmit},
                                    {EventType::kFormReady, XfaEnum::kReady, u"$form"},
                                    {EventType::kLayoutReady, XfaEnum::kReady, u"$layout"}};

pdf::XfaSubmission SubmissionOf(CXFA_Node& submit) {
  using Format = pdf::XfaSubmission::Format;
  const CXFA_SubmitData data(submit);
  const XfaEnum format = data.GetSubmitFormat();
  // URL-encoded data is passed on as XML as well; whatever is neither of these nor XDP counts as
  // other.
  const bool is_data = format == XfaEnum::kXml || format == XfaEnum::kUrlencoded;
  return {.target = data.GetSubmitTarget(),
          .format = format == XfaEnum::kXdp ? Format::Xdp
                    : is_data               ? Format::Xml
                                            : Format::Other,
          .packets = data.GetSubmitXdpContent()};
}

// A field, a group of them, or a subform: whoever has scripts.
CXFA_Node* OwnerOf(CXFA_Node& node) {
  // A changed value often lies in a node below its field, and readers are kept by the field.
  if (node.IsContainer()) return &node;
  return node.GetRelativeOfType(XfaRelative::kParent, XfaObjectType::kFormContainerNode);
}

// The containers at and below the node, each behind all that it holds.
void CollectInnermostFirst(CXFA_Node& node, std::vector<CXFA_Node*>& found) {
  // A subform with fields "a" and "b" comes out as a, b, subform, so scripts of the outer one find
  // the inner ones done.
  for (CXFA_Node& child : node.Children()) {
    if (child.IsContainer() && !child.Is(XfaElement::kVariables)) CollectInnermostFirst(child, found);
  }
  if (node.IsContainer()) found.push_back(&node);
}

}  // namespace

CXFA_FormDocView::~CXFA_FormDocView() {
  // The nodes still point to the controllers, which are destroyed right after this. The nodes must
  // therefore be alive when the view goes.
  for (const auto& [node, controller] : controllers_) controller->GetNode().SetWidgetDataLink(nullptr);
}

CXFA_FieldController& CXFA_FormDocView::GetController(CXFA_Node& node) {
  // The map owns the controller through a pointer, so its address stays the same when the map
  // grows; the queues and reader lists depend on that.
  std::unique_ptr<CXFA_FieldController>& controller = controllers_[&node];
  if (!controller) {
    controller = std::make_unique<CXFA_FieldController>(node, *this);
    node.SetWidgetDataLink(controller.get());
  }
  return *controller;
}

// ---- Events ----

int CXFA_FormDocView::RunEventOf(CXFA_Node& node, EventType type, CXFA_Node& target) {
  // A container that is told of an event in something below it runs only what listens for it,
  // never its own calculation or validation.
  const bool only_listens = &node != &target;
  if (!only_listens) {
    if (type == EventType::kCalculate) return GetController(node).RunCalculate();
    if (type == EventType::kInitCalculate) return GetController(node).RunInitialCalculation();
    if (type == EventType::kValidate)
      return GetController(node).RunValidate(CXFA_FieldController::Missing::kTellAll);
  }
  const auto activity = std::ranges::find(kActivities, type, &Activity::type);
  if (activity == std::end(kActivities)) return xfa::kNothingToRun;

  // Results are flags and are joined, since a node may have several events for one activity.
  int result = xfa::kNothingToRun;
  for (CXFA_Node* child = node.FindChildByElement(XfaElement::kEvent); child;
       child = child->FindNextSiblingByElement(XfaElement::kEvent)) {
    if (child->GetEnumOrUnknown(XfaAttribute::kActivity) != activity->name) continue;
    if (only_listens && child->GetEnumOrUnknown(XfaAttribute::kListen) != XfaEnum::kRefAndDescendants)
      continue;
    if (!activity->reference.empty() && child->GetTextOrEmpty(XfaAttribute::kRef) != activity->reference)
      continue;
    if (CXFA_Node* const script = child->FindChildByElement(XfaElement::kScript)) {
      // An event that is sent from within another starts as a copy of it, so the script sees the
      // same details; type, target and name are then its own.
      xfa::Event* const outer = document_.GetScriptContext()->GetCurrentEvent();
      xfa::Event event = outer ? *outer : xfa::Event();
      event.type = type;
      event.target = &target;
      event.name = XfaGetEnumInfo(activity->name)->name;
      result |= GetController(node).RunScript(script, event);
      // What the script has changed is for those who sent the event.
      if (!outer || outer->type != type) continue;
      // Any script that hears the event may cancel it, but the other details go back only from
      // scripts that ran for the same target. A nested event of another type hands nothing back.
      outer->is_cancelled |= event.is_cancelled;
      if (outer->target == &target) *outer = std::move(event);
    }
    IXFA_DocProvider* const provider = document_.GetFormNotify()->GetDocProvider();
    CXFA_Node* const submit = child->FindChildByElement(XfaElement::kSubmit);
    // Without a provider, or when it declines, the submission does not count as run.
    if (submit && provider && provider->SubmitXFAData(SubmissionOf(*submit))) result |= xfa::kScriptDone;
  }
  return result;
}

int CXFA_FormDocView::RunEvent(CXFA_Node& node, EventType type, bool recursive, const CXFA_Node* except) {
  std::vector<CXFA_Node*> nodes;
  if (recursive) {
    // The nodes are collected before the first script runs, so scripts that add or remove nodes do
    // not disturb the walk.
    CollectInnermostFirst(node, nodes);
  } else {
    nodes.push_back(&node);
  }
  int result = xfa::kNothingToRun;
  for (CXFA_Node* const next : nodes) {
    // A script may have removed it.
    if (next != except && !next->TestFlag(kNodeDetached)) result |= RunEventOf(*next, type, *next);
  }
  // Containers may listen to what happens to anything in them. Who clicks a mark clicks its group.
  const bool happens_to_group =
      type == EventType::kClick || type == EventType::kChange || type == EventType::kFull;
  // A recursive run tells nobody above the node. Otherwise each container up to the first parent
  // that is none hears of it, except the one to be left out.
  for (CXFA_Node* above = recursive ? nullptr : node.GetParent(); above && above->IsContainer();
       above = above->GetParent()) {
    if (above == except) continue;
    // For a click, change or filled field the group becomes the target itself, so its own events
    // run without having to listen. For other events the node stays the target.
    const bool is_own = happens_to_group && above->Is(XfaElement::kExclGroup);
    result |= RunEventOf(*above, type, is_own ? *above : node);
  }
  return result;
}

void CXFA_FormDocView::OpenForm() {
  CXFA_Node* const form = document_.GetPacket(u"form");
  CXFA_Node* const top = form ? form->FindChildByElement(XfaElement::kSubform) : nullptr;
  // Without a form there is nothing to run, and the view does not count as open.
  if (!top) return;
  // Scripts may set up values and items here, so this has to come before the first calculation.
  RunEvent(*top, EventType::kInitialize, true);
  for (CXFA_Node* const node : GetCalculated()) {
    const CJXQ_WideString before = node->GetContentText();
    GetController(*node).RunInitialCalculation();
    // Only a value that has really changed concerns its readers; the queue below brings them up to
    // date.
    if (node->GetContentText() != before) QueueReaders(*node);
  }
  // Calculations come before validations because each one that has run queues its field for
  // validation.
  RunCalculateQueue();
  RunValidateQueue();
  RunEvent(*top, EventType::kFormReady, true);
  RunEvent(*top, EventType::kDocReady, true);
  // Until this is set, OnValueChanged only queues the readers and does not start a pass for each
  // value written during opening.
  is_open_ = true;
}

void CXFA_FormDocView::OnLayoutReady() {
  CXFA_Node* const form = document_.GetPacket(u"form");
  CXFA_Node* const top = form ? form->FindChildByElement(XfaElement::kSubform) : nullptr;
  if (top) RunEvent(*top, EventType::kLayoutReady, true);
}

// ---- What is due ----

void CXFA_FormDocView::SetReaders(CXFA_FieldController& reader, const std::vector<CXFA_Node*>& read) {
  // Links are only added here: what a calculation read in an earlier run still leads to it.
  for (CXFA_Node* const node : read) {
    CXFA_Node* const owner = OwnerOf(*node);
    // A calculation that reads its own field must not be its own reader, or each new result would
    // call for another run.
    if (!owner || owner == &reader.GetNode()) continue;
    std::vector<CXFA_FieldController*>& readers = readers_[owner];
    if (std::ranges::find(readers, &reader) == readers.end()) readers.push_back(&reader);
  }
}

void CXFA_FormDocView::QueueReaders(const CXFA_Node& node) {
  const auto readers = readers_.find(&node);
  if (readers == readers_.end()) return;
  for (CXFA_FieldController* const reader : readers->second) QueueCalculate(*reader);
}

void CXFA_FormDocView::QueueValidate(CXFA_FieldController& controller) {
  // One validation is enough however often the value changed, and the first place in the queue is
  // kept.
  if (std::ranges::find(validate_queue_, &controller) == validate_queue_.end())
    validate_queue_.push_back(&controller);
}

void CXFA_FormDocView::QueueCalculate(CXFA_FieldController& controller) {
  // Only the last entry is compared. Entries that have already run stay in the list until the pass
  // ends, so a search through all of it would refuse a controller that has to run again.
  if (calculate_queue_.empty() || calculate_queue_.back() != &controller)
    calculate_queue_.push_back(&controller);
}

std::vector<CXFA_Node*> CXFA_FormDocView::GetCalculated() const {
  CXFA_Node* const form = document_.GetPacket(u"form");
  CXFA_Node* const top = form ? form->FindChildByElement(XfaElement::kSubform) : nullptr;
  std::vector<CXFA_Node*> nodes;
  if (top) CollectInnermostFirst(*top, nodes);
  // What remains keeps its order, with inner containers before those that hold them.
  std::erase_if(nodes,
                [](const CXFA_Node* node) { return !node->FindChildByElement(XfaElement::kCalculate); });
  return nodes;
}

void CXFA_FormDocView::QueueAllCalculations() {
  for (CXFA_Node* const node : GetCalculated()) QueueCalculate(GetController(*node));
}

int CXFA_FormDocView::RunCalculateQueue() {
  const IXFA_DocProvider* const provider = document_.GetFormNotify()->GetDocProvider();
  // The queue is kept while calculations are off.
  if (provider && !provider->AreCalculationsOn()) return xfa::kScriptDisabled;
  // A script may ask for a calculation while one is running. What it has queued is reached by the
  // loop below, so nothing needs to start here.
  if (std::exchange(is_calculating_, true)) return xfa::kScriptDone;  // the outer run takes it
  std::unordered_map<const CXFA_FieldController*, int> runs;
  // Counted by index because the queue grows during the loop, which would make iterators invalid.
  for (size_t i = 0; i < calculate_queue_.size(); ++i) {
    CXFA_FieldController& controller = *calculate_queue_[i];
    if (controller.GetNode().TestFlag(kNodeDetached)) continue;
    // Two fields that each add 1 to the other would never settle. When one of them comes up for
    // the twelfth time, the whole pass ends and what is still queued is dropped.
    if (++runs[&controller] > kMaxRuns) break;
    const CJXQ_WideString before = controller.GetRawValue();
    if (controller.RunCalculate() == xfa::kScriptDone) QueueValidate(controller);
    // OnValueChanged ignores changes during a pass, so the value is compared here; an unchanged
    // result queues nobody, and this is how a pass comes to its end.
    if (controller.GetRawValue() != before) QueueReaders(controller.GetNode());
  }
  calculate_queue_.clear();
  is_calculating_ = false;
  return xfa::kScriptDone;
}

int CXFA_FormDocView::RunValidateQueue() {
  const IXFA_DocProvider* const provider = document_.GetFormNotify()->GetDocProvider();
  if (provider && !provider->AreValidationsOn()) return xfa::kNothingToRun;
  // The queue is emptied before the first validation runs. What a script queues meanwhile goes
  // into the new one and waits for the next call.
  for (CXFA_FieldController* const controller : std::exchange(validate_queue_, {})) {
    if (!controller->GetNode().TestFlag(kNodeDetached)) controller->RunValidate();
  }
  return xfa::kScriptDone;
}

void CXFA_FormDocView::OnValueChanged(CXFA_Node& node) {
  const CXFA_Node* const owner = OwnerOf(node);
  if (!owner || is_calculating_) return;  // a running pass looks for changes itself
  // The readers are queued even before the form is open; OpenForm runs the queue then.
  QueueReaders(*owner);
  if (is_open_) RunCalculateQueue();
}
