// Repeated subforms: rows that scripts add, move and remove.

#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/script/members/lists.h"

namespace xfa {
namespace {

// Lets scripts add, insert, move, remove and count the instances of a repeated subform, and read
// or change its occurrence limits. Requests go to the instance manager node, which changes the
// tree; adding and removing check the limits of its occur child first. After a change the form's
// notifier hears of new or renumbered instances, and adding or removing also marks the form for
// layout. Setting an instance's own index finds its manager and takes the same path as moving it.
CXFA_OccurData OccurOf(CXFA_Node& manager) {
  return CXFA_OccurData(manager.FindChildByElement(XfaElement::kOccur));
}

void RelayoutForm(XfaDocument& document) {
  // A document without a form packet has nothing to lay out, so no layout processor is created for
  // it.
  if (CXFA_Node* const form = document.GetPacket(u"form"))
    document.EnsureLayoutProcessor()->MarkContainerChanged(*form);
}

// All of a list's instances in a range have new numbers.
void TellNewIndex(CXFA_Node& manager, int index) {
  CXFA_Node* const instance = manager.GetInstance(index);
  // Only subforms are told. An empty place, or an instance that is a subform set, is passed over.
  if (instance && instance->Is(XfaElement::kSubform))
    manager.GetDocument().GetFormNotify()->OnSubformIndexChanged(*instance);
}

CXFA_Node* AddInstanceAt(CXFA_Node& manager, int index, bool merge, bool align_data) {
  const int count = manager.CountInstances();
  const int most = OccurOf(manager).GetOccurMax();
  // A negative maximum means no limit. With a maximum of 3, a call at 3 instances throws and one
  // at 2 goes on; 0 forbids every addition. The check comes before MakeInstance, so a refused call
  // leaves no node behind.
  if (most >= 0 && count >= most) ThrowScriptError(kMessageOccurrenceViolated, {u"max"});
  CXFA_Node* const instance = manager.MakeInstance(merge);
  if (!instance) return nullptr;
  // The count was taken before the instance was made, so it does not include it. The instance gets
  // its place first, then is initialized, so that what runs there finds it in the tree; layout is
  // marked last.
  manager.PlaceInstance(*instance, index, count, align_data);
  manager.GetDocument().GetFormNotify()->InitializeNode(*instance);
  RelayoutForm(manager.GetDocument());
  return instance;
}

// Appends, as the index equals the present count. A missing argument means merging; only one that
// converts to 0 turns it off.
CXFA_Node* AddInstance(CXFA_Node& manager, std::optional<int> merge) {
  return AddInstanceAt(manager, manager.CountInstances(), merge.value_or(1) != 0, false);
}

CXFA_Node* InsertInstance(CXFA_Node& manager, int index, std::optional<int> bind) {
  // An index equal to the count is allowed and appends: with 3 instances, 0 to 3 pass and 4
  // throws. Here merging is off unless asked for, the reverse of AddInstance.
  if (index < 0 || index > manager.CountInstances()) ThrowScriptError(kMessageIndexOutOfBounds);
  return AddInstanceAt(manager, index, bind.value_or(0) != 0, true);
}

void MoveTo(CXFA_Node& manager, int from, int to) {
  // ShiftInstance takes the destination first, the reverse of this function's parameters.
  manager.ShiftInstance(to, from);
  TellNewIndex(manager, to);
  TellNewIndex(manager, from);
}

// These three let a wrong number of arguments pass, and do nothing then.
void MoveInstance(CXFA_Node& manager, Arguments arguments) {
  if (arguments.size() == 2) MoveTo(manager, FromValue<int>(arguments[0]), FromValue<int>(arguments[1]));
}

void RemoveInstance(CXFA_Node& manager, Arguments arguments) {
  if (arguments.size() != 1) return;
  const int index = FromValue<int>(arguments[0]);
  CXFA_Node* const instance = manager.GetInstance(index);
  if (!instance) ThrowScriptError(kMessageIndexOutOfBounds);
  // The count after the removal is what the minimum is compared with. With 4 instances and a
  // minimum of 3, left is 3 and the removal passes; a second one would leave 2 and throw. Both
  // checks precede DropInstance, so an error changes nothing.
  const int left = manager.CountInstances() - 1;
  if (left < OccurOf(manager).GetOccurMin()) ThrowScriptError(kMessageOccurrenceViolated, {u"min"});
  manager.DropInstance(*instance, true);
  // The instances behind the gap have moved down by one. After dropping index 1 of 4, left is 3
  // and the new 1 and 2 are told; after dropping the last, none are.
  for (int i = index; i < left; ++i) TellNewIndex(manager, i);
  RelayoutForm(manager.GetDocument());
}

void SetInstances(CXFA_Node& manager, Arguments arguments) {
  if (arguments.size() == 1) manager.SetInstanceCount(FromValue<int>(arguments[0]));
}

int GetCount(CXFA_Node& manager) { return manager.CountInstances(); }
void SetCount(CXFA_Node& manager, int count) { manager.SetInstanceCount(count); }
// On the manager the limits can only be read. Scripts change them through the occur element, whose
// "max" and "min" have setters.
int GetMostInstances(CXFA_Node& manager) { return OccurOf(manager).GetOccurMax(); }
int GetLeastInstances(CXFA_Node& manager) { return OccurOf(manager).GetOccurMin(); }

int GetOccurMax(CXFA_Node& occur) { return CXFA_OccurData(&occur).GetOccurMax(); }
void SetOccurMax(CXFA_Node& occur, int max) { CXFA_OccurData(&occur).SetOccurMax(max); }
int GetOccurMin(CXFA_Node& occur) { return CXFA_OccurData(&occur).GetOccurMin(); }
void SetOccurMin(CXFA_Node& occur, int min) { CXFA_OccurData(&occur).SetOccurMin(min); }

int GetInstanceIndex(CXFA_Node& instance) { return instance.GetInstanceIndex(); }
void SetInstanceIndex(CXFA_Node& instance, int index) {
  // The manager stands before its instances among the siblings, so the nearest one going backwards
  // is taken. If there is none, the assignment has no effect and gives no error.
  for (CXFA_Node* node = &instance; node; node = node->GetPreviousSibling()) {
    if (node->Is(XfaElement::kInstanceManager)) return MoveTo(*node, instance.GetInstanceIndex(), index);
  }
}
CXFA_Node* GetInstanceManager(CXFA_Node& instance) { return instance.FindInstanceManager(); }

constexpr XfaElement kManagers[] = {XfaElement::kInstanceManager};
constexpr Member kManagerMembers[] = {
    Call<AddInstance>(u"addInstance"),   Call<InsertInstance>(u"insertInstance"),
    Call<MoveInstance>(u"moveInstance"), Call<RemoveInstance>(u"removeInstance"),
    Call<SetInstances>(u"setInstances"), Property<GetCount, SetCount>(u"count"),
    Property<GetMostInstances>(u"max"),  Property<GetLeastInstances>(u"min"),
};
constexpr XfaElement kOccurs[] = {XfaElement::kOccur};
constexpr Member kOccurMembers[] = {Property<GetOccurMax, SetOccurMax>(u"max"),
                                    Property<GetOccurMin, SetOccurMin>(u"min")};
// Subform sets have an "instanceIndex" too, but "instanceManager" is for subforms alone.
constexpr XfaElement kInstances[] = {XfaElement::kSubform, XfaElement::kSubformSet};
constexpr Member kInstanceMembers[] = {Property<GetInstanceIndex, SetInstanceIndex>(u"instanceIndex")};
constexpr XfaElement kSubforms[] = {XfaElement::kSubform};
constexpr Member kSubformMembers[] = {Property<GetInstanceManager>(u"instanceManager")};

constexpr ElementMembers kAllInstanceMembers[] = {{kManagers, kManagerMembers},
                                                  {kOccurs, kOccurMembers},
                                                  {kInstances, kInstanceMembers},
                                                  {kSubforms, kSubformMembers}};

}  // namespace

std::span<const ElementMembers> GetInstanceMembers() { return kAllInstanceMembers; }

}  // namespace xfa
