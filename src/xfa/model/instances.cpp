// Repeated subforms: the node "_Row" stands before all subforms "Row" and knows how many there may be.

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "base/limits.h"
#include "base/number_text.h"
#include "xfa/data/merge.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/script/script_error.h"

namespace {

bool IsRepeatable(const CXFA_Node& node) {
  return node.Is(XfaElement::kSubform) || node.Is(XfaElement::kSubformSet);
}

// What "_Row" manages; empty for other names.
CJXQ_WideString ManagedName(const CXFA_Node& manager) {
  const CJXQ_WideString name = manager.GetName();
  return name.starts_with(u'_') ? name.MidFrom(1) : CJXQ_WideString();
}

// The form containers of an instance, itself included, that show data.
std::vector<CXFA_Node*> BoundContainers(CXFA_Node& instance) {
  // Lists containers, not data: two containers that show the same data node both appear, so
  // callers must expect duplicates when they collect the data.
  std::vector<CXFA_Node*> containers;
  for (CXFA_Node* node = &instance; node; node = node->GetNextInOrder(instance, node->IsContainer())) {
    if (node->IsContainer() && node->GetBoundDataNode()) containers.push_back(node);
  }
  return containers;
}

// Moves the data of one instance before that of the next one, group by group, so that both stay in step.
void AlignInstanceData(CXFA_Node& moved, CXFA_Node& next) {
  std::unordered_set<const CXFA_Node*> anchors;
  std::unordered_map<CXFA_Node*, CXFA_Node*> anchor_of_group;
  for (const CXFA_Node* container : BoundContainers(next)) {
    CXFA_Node* data = container->GetBoundDataNode();
    if (!data->GetParent() || !data->GetNameHash()) continue;
    anchors.insert(data);
  }
  std::vector<CXFA_Node*> moving;
  for (const CXFA_Node* container : BoundContainers(moved)) {
    CXFA_Node* data = container->GetBoundDataNode();
    // What both show stays where it is.
    if (data->GetParent() && data->GetNameHash() && !anchors.contains(data)) moving.push_back(data);
  }
  // The first anchor of each group, and the moving data in the group's order.
  const std::unordered_set<const CXFA_Node*> moving_set(moving.begin(), moving.end());
  std::unordered_set<CXFA_Node*> groups;
  for (CXFA_Node* data : moving) groups.insert(data->GetParent());
  for (CXFA_Node* group : groups) {
    CXFA_Node* anchor = nullptr;
    std::vector<CXFA_Node*> run;
    // This loop only collects. Unlinking a child here would change the list while it is being
    // walked.
    for (CXFA_Node& child : group->Children()) {
      if (moving_set.contains(&child)) run.push_back(&child);
      if (!anchor && anchors.contains(&child)) anchor = &child;
    }
    // The next instance shows nothing in this group, so there is no place to align to and the
    // order stays.
    if (!anchor) continue;
    for (CXFA_Node* data : run) {
      group->UnlinkChild(*data, true);
      group->InsertChildBefore(*data, anchor);
    }
  }
}

}  // namespace

// Walks the siblings after the manager up to the next manager. Other kinds of node in between are
// skipped, but a subform of another name ends the run: "_Row", Row, Row, Total gives two
// instances. The first is compared by name, the others by the hash of the first.
std::vector<CXFA_Node*> CXFA_Node::CollectInstances() const {
  std::vector<CXFA_Node*> instances;
  const CJXQ_WideString name = ManagedName(*this);
  if (name.empty()) return instances;
  for (CXFA_Node* node = next_; node && !node->Is(XfaElement::kInstanceManager); node = node->next_) {
    if (!IsRepeatable(*node)) continue;
    if (instances.empty() ? node->GetName() != name : node->name_hash_ != instances[0]->name_hash_) break;
    instances.push_back(node);
  }
  return instances;
}

int CXFA_Node::CountInstances() const { return static_cast<int>(CollectInstances().size()); }

CXFA_Node* CXFA_Node::GetInstance(int index) const {
  const std::vector<CXFA_Node*> instances = CollectInstances();
  return index >= 0 && index < static_cast<int>(instances.size()) ? instances[index] : nullptr;
}

// Counts the subforms and subform sets directly in front. The first sibling of another kind, such
// as the manager, ends the count; names are not compared.
int CXFA_Node::GetInstanceIndex() const {
  int index = 0;
  for (const CXFA_Node* node = previous_; node && IsRepeatable(*node); node = node->previous_) ++index;
  return index;
}

// Goes back through the siblings. The nearest manager decides, even if it manages another name,
// and a subform of another name in between means that this node belongs to no manager's run.
CXFA_Node* CXFA_Node::FindInstanceManager() const {
  if (!IsIn(xfa::kFormPacket) || !parent_ || parent_->Is(XfaElement::kArea)) return nullptr;
  for (CXFA_Node* node = previous_; node; node = node->previous_) {
    if (node->Is(XfaElement::kInstanceManager)) return ManagedName(*node) == GetName() ? node : nullptr;
    if (IsRepeatable(*node) && node->name_hash_ != name_hash_) return nullptr;
  }
  return nullptr;
}

// Merges a new instance from the template and returns it without a parent, so the caller must
// insert it. Null if there is no template or parent, or if the merge makes nothing.
CXFA_Node* CXFA_Node::MakeInstance(bool merge) {
  if (!template_ || !parent_) return nullptr;
  CXFA_Node* scope = nullptr;
  // The data scope is what the nearest bound container above shows. If none is bound, it is the
  // current record.
  for (const CXFA_Node* node = parent_; node && node->IsContainer() && !scope; node = node->parent_) {
    scope = node->GetBoundDataNode();
  }
  if (!scope) scope = GetDocument().GetPacket(u"record");

  IXFA_DataMerge& data_merge = *GetDocument().GetMerge();
  CXFA_Node* instance =
      data_merge.MergeContainer(*template_, *parent_, scope, {.one_instance = true, .bind_data = merge});
  if (!instance) return nullptr;
  data_merge.UpdateFormBindings(*instance);
  for (CXFA_Node& node : instance->Descendants()) {
    const CXFA_Node* bind = node.FindChildByElement(XfaElement::kBind);
    if (bind && bind->GetEnumOrUnknown(XfaAttribute::kMatch) == XfaEnum::kDataRef) {
      data_merge.RebindFormNode(node, nullptr);
    }
  }
  // The merge has put the instance below the parent at a place of its own choice. It is taken out
  // again because the caller decides on the position.
  parent_->UnlinkChild(*instance, true);
  return instance;
}

// A position from 0 to count - 1 goes before the instance that is there now; any other goes after
// the last one, or right after the manager if there are none. `instance` must already be unlinked,
// or it would be counted among its own neighbours.
void CXFA_Node::PlaceInstance(CXFA_Node& instance, int position, std::optional<int> known_count,
                              bool align_data) {
  if (!parent_) return;
  const std::vector<CXFA_Node*> instances = CollectInstances();
  const int count =
      std::min(known_count.value_or(static_cast<int>(instances.size())), static_cast<int>(instances.size()));
  if (position >= 0 && position < count) {
    CXFA_Node& next = *instances[position];
    parent_->InsertChildBefore(instance, &next);
    if (align_data) AlignInstanceData(instance, next);
    return;
  }
  parent_->InsertChildBefore(instance, instances.empty() ? next_ : instances.back()->next_);
  if (!align_data || instances.empty()) return;
  // The last one's data goes before what follows that of the instance in front, unless that moves too.
  std::unordered_set<const CXFA_Node*> moving;
  std::vector<CXFA_Node*> run;
  for (const CXFA_Node* container : BoundContainers(instance)) {
    CXFA_Node* data = container->GetBoundDataNode();
    // Containers may share a data node; the set lets it move only once.
    if (data->parent_ && data->name_hash_ && moving.insert(data).second) run.push_back(data);
  }
  std::unordered_map<CXFA_Node*, CXFA_Node*> last_of_group;
  for (const CXFA_Node* container : BoundContainers(*instances.back())) {
    CXFA_Node* data = container->GetBoundDataNode();
    // Later containers overwrite earlier ones, so the last in the walk remains for each group.
    if (data->parent_ && !moving.contains(data)) last_of_group[data->parent_] = data;
  }
  for (CXFA_Node* data : run) {
    CXFA_Node* group = data->parent_;
    const auto last = last_of_group.find(group);
    if (last == last_of_group.end()) continue;
    // Data that move too can't be the anchor, or the run would be reversed. With children a b x y
    // z, where y belongs to the last instance and a and b move, a goes before z; b then finds a
    // behind y, skips it and also goes before z, which gives x y a b z.
    CXFA_Node* anchor = last->second->next_;
    while (anchor && moving.contains(anchor)) anchor = anchor->next_;
    group->UnlinkChild(*data, true);
    group->InsertChildBefore(*data, anchor);
  }
}

// With `unbind_data`, a data node leaves its group only when RemoveBoundNode returns 0 for it. The
// dropped nodes themselves stay in the document's storage.
void CXFA_Node::DropInstance(CXFA_Node& instance, bool unbind_data) {
  if (!parent_ || !parent_->UnlinkChild(instance, true) || !unbind_data) return;
  for (CXFA_Node* container : BoundContainers(instance)) {
    CXFA_Node* data = container->GetBoundDataNode();
    if (data->RemoveBoundNode(*container) == 0 && data->parent_) data->parent_->UnlinkChild(*data, true);
    container->SetBoundDataNode(nullptr);
  }
}

namespace {

void RelayoutForm(XfaDocument& document) {
  if (CXFA_Node* form = document.GetPacket(u"form"))
    document.EnsureLayoutProcessor()->MarkContainerChanged(*form);
}

}  // namespace

// An index that is too large is a script error, while a negative one is ignored if the other is in
// range.
void CXFA_Node::ShiftInstance(int to, int from) {
  const std::vector<CXFA_Node*> instances = CollectInstances();
  const int count = static_cast<int>(instances.size());
  if (from >= count || to >= count) ThrowScriptError(xfa::kMessageIndexOutOfBounds);
  if (from < 0 || to < 0 || from == to) return;
  parent_->UnlinkChild(*instances[from], true);
  // The list was taken before unlinking, so `from` is still right here, but one instance fewer
  // remains in the tree. Moving 0 to 2 in A B C leaves B C with a count of 2; position 2 is then
  // past the end, and the result is B C A.
  PlaceInstance(*instances[from], to, count - 1, true);
  RelayoutForm(GetDocument());
}

void CXFA_Node::SetInstanceCount(int count) {
  const CXFA_Node* occurs = FindChildByElement(XfaElement::kOccur);
  const int min = occurs ? occurs->GetIntegerOrZero(XfaAttribute::kMin) : 1;
  // Without an occur element exactly one instance is allowed. With one that lacks a maximum, the
  // limit is the minimum but at least 1: a minimum of 3 gives 3, and 0 gives 1. A negative maximum
  // means no limit.
  const int max = occurs ? occurs->ReadIntegerValue(XfaAttribute::kMax, false).value_or(std::max(min, 1)) : 1;
  if (count < min) ThrowScriptError(xfa::kMessageOccurrenceViolated, {u"min"});
  const std::vector<CXFA_Node*> instances = CollectInstances();
  const int old_count = static_cast<int>(instances.size());
  // Even without a maximum, one call can add only so many instances. Both limits are checked
  // before the first change, so an error leaves the form as it was.
  if ((max >= 0 && count > max) || count - old_count > base::limits::kMaxXfaInstances) {
    ThrowScriptError(xfa::kMessageOccurrenceViolated, {u"max"});
  }
  if (count == old_count) return;
  for (int i = count; i < old_count; ++i) DropInstance(*instances[i], true);
  // Starting from the manager puts the first new instance right behind it.
  const CXFA_Node* last = instances.empty() ? this : instances.back();
  for (int i = old_count; i < count; ++i) {
    CXFA_Node* instance = MakeInstance(true);
    // Stops short without an error; the instances made so far stay.
    if (!instance) break;
    parent_->InsertChildBefore(*instance, last->next_);
    last = instance;
    // Comes after the insertion, so the handler finds the instance in its place in the tree.
    GetDocument().GetFormNotify()->InitializeNode(*instance);
  }
  RelayoutForm(GetDocument());
}
