// Makes the form from the template: each container as often as its data and its own limits ask.

#include "xfa/data/merge.h"

#include <algorithm>

#include "base/limits.h"
#include "xfa/data/data_description.h"
#include "xfa/data/data_merge.h"
#include "xfa/data/prototypes.h"
#include "xfa/data/value_transfer.h"
#include "xfa/fields/field_data.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"

using enum XfaElement;

std::unique_ptr<IXFA_DataMerge> MakeDataMerge(XfaDocument& document) {
  return std::make_unique<CXFA_DataMerge>(document);
}

namespace {

// For containers that may also find their data among the siblings and parents of the scope, not
// just inside it.
constexpr xfa::MergeMode kWithData{.bind_data = true, .look_up = true};

// Instance managers get a subform's "occur"; "proto" is only there to be copied from.
bool IsMergedProperty(const CXFA_Node& template_node) {
  return template_node.Is(kVariables) ||
         (!template_node.IsContainer() && !template_node.Is(kProto) && !template_node.Is(kOccur));
}

// A node without a parent is left alone, so a second call does no harm: MergeInstanceManager
// unlinks a manager and Reuse does so again.
void UnlinkFromParent(CXFA_Node& node, bool notify = false) {
  if (node.GetParent()) node.GetParent()->UnlinkChild(node, notify);
}

CXFA_Node* AppendDataGroup(XfaDocument& document, CXFA_Node& parent, XfaElement element, CJXQ_WideView name,
                           CFDE_XMLElement& xml) {
  CXFA_Node* const group = document.CreateNode(xfa::kDatasetsPacket, element);
  if (!group) return nullptr;
  group->WriteTextValue(XfaAttribute::kName, name);
  group->SetXmlNode(&xml);
  parent.AppendChild(*group);
  group->ChangeFlag(kNodeInitialized, true);
  return group;
}

// The group that holds the data. Both it and the packet are made where a form has none.
CXFA_Node* GetOrCreateDataRoot(XfaDocument& document) {
  CXFA_Node* const root = document.GetRoot();
  CXFA_Node* datasets = document.GetPacket(u"datasets");
  if (!datasets) {
    CFDE_XMLElement& xml = document.GetXml().CreateXmlElement(u"xfa:datasets");
    xml.SetString(u"xmlns:xfa", u"http://www.xfa.org/schema/xfa-data/1.0/");
    datasets = AppendDataGroup(document, *root, kDataModel, u"datasets", xml);
    if (!datasets) return nullptr;
    // The element is inserted only when it has no parent yet, so that it cannot get into the tree
    // twice.
    if (root->GetXmlNode() && !xml.GetParent()) root->GetXmlNode()->InsertChildNode(xml);
  }
  if (CXFA_Node* const data = document.GetPacket(u"data")) return data;
  CFDE_XMLElement& xml = document.GetXml().CreateXmlElement(u"xfa:data");
  return AppendDataGroup(document, *datasets, kDataGroup, u"data", xml);
}

// The name alone is not enough: a group of ordinary data may be called the same, so the namespace
// has to match too.
CXFA_Node* FindDataDescription(const CXFA_Node& datasets) {
  for (CXFA_Node& child : datasets.Children()) {
    if (child.Is(kDataGroup) && child.GetName() == u"dataDescription" && IsInDescriptionNamespace(child))
      return &child;
  }
  return nullptr;
}

// A record without any values yet is read as a value.
CXFA_Node* MakeGroupOfEmptyRecord(const CXFA_Node& form_template, CXFA_Node& data_root) {
  // Looks for the first value that is blank and is named like a subform directly below the
  // template, such as an element f with only line breaks in it beside a subform f. A group with
  // the same name and the same XML element takes its place. Values with text in them are never
  // turned into groups.
  for (CXFA_Node& value : data_root.Children()) {
    CXFA_Node* const subform =
        value.Is(kDataValue) ? form_template.FindChildByNameHash(value.GetNameHash()) : nullptr;
    CFDE_XMLElement* const xml = value.GetXmlElement();
    const bool is_blank = value.GetContentText().find_first_not_of(u" \t\r\n") == CJXQ_WideString::npos;
    if (!subform || !subform->Is(kSubform) || !xml || !is_blank) continue;
    // The list of children changes here, which is harmless only because the loop is left right
    // after.
    data_root.UnlinkChild(value, false);
    return AppendDataGroup(data_root.GetDocument(), data_root, kDataGroup, value.GetName(), *xml);
  }
  return nullptr;
}

// The subform named like the record wins over the order in the template. With subforms a and f, a
// record f gives f; a record x, or none, gives a, the first. Null when the template has no
// subform.
CXFA_Node* FindTopSubform(const CXFA_Node& form_template, const CXFA_Node* record) {
  CXFA_Node* const named = record ? form_template.FindChildByNameHash(record->GetNameHash()) : nullptr;
  return named && named->Is(kSubform) ? named : form_template.FindChildByElement(kSubform);
}

// Unused subforms are remembered under the parent they had; other nodes are dropped without a
// trace here.
void KeepForLayout(CXFA_Node& unused, const CXFA_Node& parent) {
  if (unused.Is(kSubform)) parent.GetDocument().pending_leaders[&parent].push_back(&unused);
}

// What an earlier merge has made and this one does not use.
void RemoveUnmerged(CXFA_Node& form) {
  // Whatever still has the mark set at the start of MergeFormData was not taken up by Reuse. Only
  // containers and instance managers go; a property that is left over stays and just loses its
  // mark.
  for (CXFA_Node* node = form.GetFirstChild(); node;) {
    if (node->TestFlag(kNodeUnmerged) && (node->IsContainer() || node->Is(kInstanceManager))) {
      // The next node and the old parent are both read before unlinking, since the node has
      // neither afterwards. What lies below it goes with it and needs no visit.
      CXFA_Node* const next = node->GetNextInOrder(form, false);
      KeepForLayout(*node, *node->GetParent());
      UnlinkFromParent(*node, true);
      node = next;
      continue;
    }
    node->ChangeFlag(kNodeUnmerged, false);
    node->ChangeFlag(kNodeInitialized, true);
    node = node->GetNextInOrder(form);
  }
}

}  // namespace

// Makes the form, or brings an existing one up to date while keeping its nodes where they still
// fit. The order matters: prototypes are filled in before the template is read, old bindings are
// cleared before new ones are made, and leftovers are removed only when everything has had its
// chance to be reused.
void CXFA_DataMerge::MergeFormData() {
  CXFA_Node* const form_template = document_.GetPacket(u"template");
  if (!form_template || !document_.GetRoot()) return;
  if (!std::exchange(has_prototypes_, true)) ApplyPrototypes(*form_template);
  CXFA_Node* const data_root = GetOrCreateDataRoot(document_);
  if (!data_root) return;
  // The first group below the data root is the record that the top subform is bound to.
  CXFA_Node* record = data_root->FindChildByElement(kDataGroup);
  if (!record) record = MakeGroupOfEmptyRecord(*form_template, *data_root);
  CXFA_Node* const top_template = FindTopSubform(*form_template, record);
  if (!top_template) return;

  CXFA_Node* form = document_.GetPacket(u"form");
  const bool had_form = form;
  if (had_form) {
    // Marks every old node as not yet used. FindUnmergedFormChild offers marked nodes only, Reuse
    // takes the mark away, and RemoveUnmerged clears up the rest. Bindings go on both sides, or
    // data would still count as taken and be passed over.
    for (CXFA_Node& node : form->Descendants()) node.ChangeFlag(kNodeUnmerged, true);
    form->ClearBoundNodesInSubtree();
    data_root->ClearBoundNodesInSubtree();
    document_.global_bindings.clear();
  } else {
    form = document_.CreateNode(xfa::kFormPacket, kForm);
    if (!form) return;
    form->WriteTextValue(XfaAttribute::kName, u"form");
    document_.GetRoot()->AppendChild(*form);
    form->ChangeFlag(kNodeInitialized, true);
  }
  // The old lookup remembers which data it found bound, which no longer holds now that the
  // bindings are cleared.
  lookup_ = xfa::DataLookup(document_);
  empty_instances_ = 0;

  CXFA_Node* const top = ReuseOrCopy(*top_template, *form);
  if (!top) return;
  // Without any record an empty one is made, named like the top subform or, if that has no name,
  // "form". It becomes the first child of the data root, so that the next merge finds it as the
  // record.
  if (!record) {
    const CJXQ_WideString own_name = top_template->GetName();
    const CJXQ_WideString name = own_name.empty() ? CJXQ_WideString(u"form") : own_name;
    record = document_.CreateNode(xfa::kDatasetsPacket, kDataGroup);
    if (!record) return;
    record->WriteTextValue(XfaAttribute::kName, name);
    record->GetOrCreateXmlNode();
    data_root->InsertChildBefore(*record, data_root->GetFirstChild());
    record->ChangeFlag(kNodeInitialized, true);
  }
  // The top subform gets the record directly, without a search by its match rule. Its children
  // then search from the record.
  Bind(*top, *record);
  for (CXFA_Node& child : top_template->Children()) {
    if (IsMergedProperty(child)) {
      MergeProperty(child, *top);
    } else if (child.IsContainer()) {
      Merge(child, *top, record, kWithData);
    }
  }

  if (CXFA_Node* const description = FindDataDescription(*data_root->GetParent()))
    LinkDataDescription(*data_root, *description);
  // Comes after all containers are merged, so that the whole form exists when bindings are
  // completed.
  UpdateFormBindings(*top);
  // Page sets leave the form for a list of the document. Each round unlinks the one it found,
  // which is what ends the loop.
  while (CXFA_Node* const page_set = top->FindChildByElement(kPageSet)) {
    document_.pending_page_sets.push_back(page_set);
    top->UnlinkChild(*page_set, false);
  }
  // Needed only for a form that was there before; in a new one no node has the mark.
  if (had_form) RemoveUnmerged(*form);
  document_.EnsureLayoutProcessor()->MarkAllChanged();
}

// Unlike MergeFormData alone, this throws the old nodes away, so that nothing of them is reused.
// With `merge` false it only empties the form and clears the bindings.
void CXFA_DataMerge::RemergeFormData(bool merge) {
  // A script may ask for it while the form is being laid out.
  document_.EnsureLayoutProcessor()->RunWhenIdle([this, merge] {
    // Each row may have a script that asks, and would get the same rows again.
    if (merge && merged_edit_count_ == document_.GetEditCount()) return;
    // The packet itself stays and only its children go. MergeFormData then finds a form with
    // nothing in it to reuse and copies from the template.
    CXFA_Node* const form = document_.GetPacket(u"form");
    if (form) {
      while (CXFA_Node* const child = form->GetFirstChild()) form->UnlinkChild(*child, false);
      form->SetBoundDataNode(nullptr);
    }
    if (CXFA_Node* const data = document_.GetPacket(u"data")) data->ClearBoundNodesInSubtree();
    document_.global_bindings.clear();
    document_.pending_page_sets.clear();
    if (merge) {
      MergeFormData();
      // Read after the merge, so that the merge's own edits do not count as a change. If it raises
      // the count from 10 to 50, 50 is stored, and another request at 50 returns at once.
      merged_edit_count_ = document_.GetEditCount();
    }
    if (form) document_.GetFormNotify()->OnFormRebuilt(*form);
    document_.EnsureLayoutProcessor()->MarkAllChanged();
  });
}

CXFA_Node* CXFA_DataMerge::MergeContainer(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* data_scope,
                                          xfa::MergeMode mode) {
  // Data may have been moved and released since the last time.
  lookup_ = xfa::DataLookup(document_);
  // The limit on instances without data applies to each call anew, not to the life of the object.
  empty_instances_ = 0;
  return Merge(template_node, parent, data_scope, mode);
}

// ---- Nodes ----

CXFA_Node* CXFA_DataMerge::Reuse(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node& form_node) {
  // Moving the node to the end keeps the order right: containers are merged one after another, so
  // the children end up in the order of merging, however they stood before.
  UnlinkFromParent(form_node);
  parent.AppendChild(form_node);
  // Without the mark the node cannot be found a second time, nor be removed by RemoveUnmerged.
  form_node.ChangeFlag(kNodeUnmerged, false);
  form_node.SetTemplateLink(&template_node);
  form_node.ChangeFlag(kNodeInitialized, true);
  return &form_node;
}

// An old node fits when both element and name agree. A new one is copied without what stands below
// it in the template; the caller merges properties and children into it. Null when copying or
// appending fails.
CXFA_Node* CXFA_DataMerge::ReuseOrCopy(CXFA_Node& template_node, CXFA_Node& parent) {
  CXFA_Node* const kept =
      xfa::FindUnmergedFormChild(parent, template_node.GetElementId(), template_node.GetNameHash());
  if (kept) return Reuse(template_node, parent, *kept);
  CXFA_Node* const copy = template_node.CopyTemplateIntoForm(false);
  return copy && parent.AppendChild(*copy) ? copy : nullptr;
}

// With all properties below it.
CXFA_Node* CXFA_DataMerge::MergeProperty(CXFA_Node& template_node, CXFA_Node& parent) {
  CXFA_Node* const kept =
      xfa::FindUnmergedFormChild(parent, template_node.GetElementId(), template_node.GetNameHash());
  if (kept) {
    Reuse(template_node, parent, *kept);
    // A list keeps the items that were added to it.
    if (!template_node.Is(kItems)) MergeProperties(template_node, *kept);
    return kept;
  }
  CXFA_Node* const copy = template_node.CopyTemplateIntoForm(false);
  if (!copy || !parent.AppendChild(*copy)) return nullptr;
  // A new property has nothing below it to reuse, so its children are copied whole instead of
  // being merged one by one.
  for (CXFA_Node& child : template_node.Children()) {
    if (!IsMergedProperty(child)) continue;
    if (CXFA_Node* const child_copy = child.CopyTemplateIntoForm(true)) copy->AppendChild(*child_copy);
  }
  return copy;
}

// Calls MergeProperty, which comes back here for a kept node, so the two descend together until a
// node has no properties left.
void CXFA_DataMerge::MergeProperties(CXFA_Node& template_node, CXFA_Node& form_node) {
  for (CXFA_Node& child : template_node.Children()) {
    if (IsMergedProperty(child)) MergeProperty(child, form_node);
  }
}

// Containers that may repeat go to MergeInstances, those that stand once to MergeField. For other
// elements nothing is made and null is returned.
CXFA_Node* CXFA_DataMerge::Merge(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* scope,
                                 xfa::MergeMode mode) {
  switch (template_node.GetElementId()) {
    case kSubformSet:
    case kArea:
    case kSubform:
    case kPageArea:
      return MergeInstances(template_node, parent, scope, mode);
    case kField:
    case kContentArea:
    case kExclGroup:
    case kDraw:
      return MergeField(template_node, parent, scope, mode);
    default:
      return nullptr;
  }
}

// The count tells MergeInstances whether an instance has brought any new binding; if not, it stops
// repeating.
void CXFA_DataMerge::Bind(CXFA_Node& form_node, CXFA_Node& data) {
  BindFormToData(form_node, data, XfaTransfer::kDataToForm);
  ++bindings_;
}

// ---- Fields ----

CXFA_Node* CXFA_DataMerge::MergeField(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* scope,
                                      xfa::MergeMode mode) {
  CXFA_Node* const field = ReuseOrCopy(template_node, parent);
  if (!field) return nullptr;
  // The members of a group share its data; without a name it has none, and each member has its own.
  const bool is_anonymous_group = template_node.Is(kExclGroup) && template_node.GetNameHash() == 0;
  // Properties are merged for all. Members of a group without a name search in its scope for data
  // of their own. Members of a named group are made without a scope and without binding, since the
  // group itself is bound.
  for (CXFA_Node& child : template_node.Children()) {
    if (IsMergedProperty(child)) {
      MergeProperty(child, *field);
    } else if (is_anonymous_group && child.Is(kField)) {
      MergeField(child, *field, scope, mode);
    } else if (template_node.Is(kExclGroup) && child.Is(kField)) {
      MergeField(child, *field, nullptr, {.bind_data = false, .look_up = true});
    }
  }
  // Both need the field's properties in place, because they write into them. They also come before
  // Bind, so that a list has its choices when its value arrives.
  ApplySetProperty(template_node, *field, scope, mode.look_up);
  ApplyBindItems(template_node, *field, scope);
  const xfa::DataMatch match = mode.bind_data && !is_anonymous_group
                                   ? lookup_.FindMatchingData(template_node, scope, true, mode.look_up)
                                   : xfa::DataMatch();
  // The search also reports data of a container further down, such as a member of a group. Those
  // are not the field's own, so it is bound only when the match names its own template.
  if (match.data && match.template_node == &template_node) {
    Bind(*field, *match.data);
  } else {
    CXFA_FieldData(*field).GetUiElement();
  }
  return field;
}

// A property, such as a caption's text, may come from the data.
void CXFA_DataMerge::ApplySetProperty(CXFA_Node& template_node, CXFA_Node& form_node, CXFA_Node* scope,
                                      bool look_up) {
  // Each setProperty is handled by itself: its reference is looked up from the scope, its target
  // from the form node. If no data are found, the property keeps the template's text.
  for (const CXFA_Node* property = template_node.FindChildByElement(kSetProperty); property;
       property = property->FindNextSiblingByElement(kSetProperty)) {
    CXFA_Node* const data = lookup_.FindDataByReference(property->GetTextOrEmpty(XfaAttribute::kRef), scope,
                                                        kDataValue, template_node, false, look_up);
    if (!data) continue;
    const SomResult target = document_.GetScriptContext()->ResolveSomExpression(
        &form_node, property->GetTextOrEmpty(XfaAttribute::kTarget), xfa::kSomFromScript);
    // Only the first target is written, and only if it is a node.
    CXFA_Node* const node = target.objects.empty() ? nullptr : target.objects[0]->AsNode();
    if (node) node->WriteContent(data->GetContentText());
  }
}

// So may the choices of a list. Without any there, it keeps those of the template.
void CXFA_DataMerge::ApplyBindItems(const CXFA_Node& template_node, CXFA_Node& field, CXFA_Node* scope) {
  const CXFA_Node* const source = template_node.FindChildByElement(kBindItems);
  if (!source || !scope) return;
  const auto resolve = [&](CXFA_Node& from, XfaAttribute reference) {
    return document_.GetScriptContext()
        ->ResolveSomExpression(&from, source->GetTextOrEmpty(reference), xfa::kSomFromScript)
        .objects;
  };
  // Only nodes of the datasets count. They are collected before the old choices are deleted, so
  // that a reference that finds nothing leaves the list untouched.
  std::vector<CXFA_Node*> items;
  for (CXFA_Object* const object : resolve(*scope, XfaAttribute::kRef)) {
    CXFA_Node* const node = object->AsNode();
    if (node && node->IsIn(xfa::kDatasetsPacket)) items.push_back(node);
  }
  if (items.empty()) return;
  CXFA_FieldData list(field);
  list.DeleteListItem(-1, {});
  for (CXFA_Node* const item : items) {
    // Label and value are looked up from the item itself. An item with children t = "One" and v =
    // "1" gives that pair for the references t and v; where a reference finds nothing, the item's
    // own text is used.
    const auto read = [&](XfaAttribute reference) {
      const std::vector<CXFA_Object*> found = resolve(*item, reference);
      CXFA_Node* const node = found.empty() ? nullptr : found[0]->AsNode();
      return (node ? node : item)->GetContentText();
    };
    list.InsertListItem(read(XfaAttribute::kLabelRef), read(XfaAttribute::kValueRef), -1, /*notify=*/false);
  }
}

// ---- Repeated subforms ----

// `kept` gets the subforms that an earlier merge or the file has left behind their manager.
CXFA_Node* CXFA_DataMerge::MergeInstanceManager(CXFA_Node& template_node, CXFA_Node& parent,
                                                std::deque<CXFA_Node*>& kept) {
  // A manager is called like its subform with an underscore in front: "_row" for row.
  const CJXQ_WideString name = CJXQ_WideString(u"_") + template_node.GetName();
  CXFA_Node* manager = xfa::FindUnmergedFormChild(parent, kInstanceManager, HashWideString(name));
  if (manager) {
    // Instances stand behind their manager, so the search runs over its next siblings and ends at
    // another manager or at a subform of another name. For _row, row, row, _sum, sum it keeps the
    // two rows. Other nodes in between stay where they are. The next sibling is read first, as
    // unlinking would lose it.
    for (CXFA_Node* node = manager->GetNextSibling(); node && !node->Is(kInstanceManager);) {
      CXFA_Node* const next = node->GetNextSibling();
      if (node->Is(kSubform) || node->Is(kSubformSet)) {
        if (node->GetNameHash() != template_node.GetNameHash()) break;
        UnlinkFromParent(*node);
        kept.push_back(node);
      }
      node = next;
    }
    UnlinkFromParent(*manager);
  } else {
    manager = document_.CreateNode(xfa::kFormPacket, kInstanceManager);
    if (!manager) return nullptr;
    manager->WriteTextValue(XfaAttribute::kName, name);
  }
  // New and old managers alike go to the end of the parent. Instances are appended after that and
  // so stand behind their manager, as the loop above expects.
  return Reuse(template_node, parent, *manager);
}

// The instances of one container of the template, as they are made.
class CXFA_DataMerge::Instances {
 public:
  Instances(CXFA_DataMerge& merge, CXFA_Node& template_node, CXFA_Node& parent)
      : merge_(merge), template_(template_node), parent_(parent) {}

  // Unlinked subforms in their old order. They are used up from the front, and what remains goes
  // to KeepForLayout.
  std::deque<CXFA_Node*> kept;
  // Whether old children of the parent may be taken once `kept` is empty. MergeInstances turns it
  // off for subforms without a name that had none kept.
  bool may_reuse = true;

  CXFA_Node* GetFirst() const { return first_; }
  int Count() const { return count_; }
  // A negative limit means that there is none.
  bool IsBelow(int limit) const { return limit < 0 || count_ < limit; }

  // One that exists already; null when there is none.
  CXFA_Node* NextKept() {
    CXFA_Node* node = nullptr;
    if (!kept.empty()) {
      node = kept.front();
      kept.pop_front();
    } else if (may_reuse) {
      node = xfa::FindUnmergedFormChild(parent_, template_.GetElementId(), template_.GetNameHash());
    }
    return node ? Add(merge_.Reuse(template_, parent_, *node)) : nullptr;
  }
  // Old instances are used up before the template is copied again. Null when copying or appending
  // fails, on which the loops in MergeInstances stop.
  CXFA_Node* Next() {
    if (CXFA_Node* const node = NextKept()) return node;
    CXFA_Node* const copy = template_.CopyTemplateIntoForm(false);
    return copy && parent_.AppendChild(*copy) ? Add(copy) : nullptr;
  }
  // One without data of its own, of which there is a limited number.
  CXFA_Node* NextEmpty() {
    // The count belongs to the whole merge and not to one container, because nested minimums
    // multiply: 1000 rows with 1000 cells each would ask for a million. Old instances taken this
    // way count too; those made for data of their own do not.
    return merge_.empty_instances_++ < base::limits::kMaxXfaInstances ? Next() : nullptr;
  }

 private:
  CXFA_Node* Add(CXFA_Node* node) {
    if (!first_) first_ = node;
    ++count_;
    return node;
  }

  CXFA_DataMerge& merge_;
  CXFA_Node& template_;
  CXFA_Node& parent_;
  CXFA_Node* first_ = nullptr;
  int count_ = 0;
};

// Works in stages: one instance for each piece of data of its own; else one for each round in
// which something below finds data; else the old instances, if no data were asked for; and last,
// empty ones up to the minimum or initial number. Returns the first instance, or null when there
// is none.
CXFA_Node* CXFA_DataMerge::MergeInstances(CXFA_Node& template_node, CXFA_Node& parent, CXFA_Node* scope,
                                          xfa::MergeMode mode) {
  Instances instances(*this, template_node, parent);
  CXFA_Node* manager = nullptr;
  xfa::OccurLimits occurs;
  if (!mode.one_instance && (template_node.Is(kSubform) || template_node.Is(kSubformSet))) {
    CXFA_Node* occur = template_node.FindChildByElement(kOccur);
    // Below an area no manager is made; MergeChildren keeps the occur on the subform itself
    // instead.
    if (!parent.Is(kArea)) {
      manager = MergeInstanceManager(template_node, parent, instances.kept);
      if (!manager) return nullptr;
      if (occur) {
        // From here on the manager's own occur counts, so limits that were changed in the form
        // outlive another merge.
        occur = MergeProperty(*occur, *manager);
      } else if ((occur = manager->FindChildByElement(kOccur))) {
        occur->ChangeFlag(kNodeUnmerged, false);
      }
    }
    if (!parent.Is(kPageArea)) occurs = CXFA_OccurData(occur).GetOccurLimits();
    // Subforms without a name cannot be told apart, so without kept ones an old child might belong
    // to another template.
    instances.may_reuse = template_node.GetNameHash() != 0 || !instances.kept.empty();
  }
  // Taken now, because `kept` shrinks as instances are made.
  const int kept_count = static_cast<int>(instances.kept.size());
  const XfaEnum relation = template_node.Is(kSubformSet)
                               ? template_node.GetEnumOrUnknown(XfaAttribute::kRelation)
                               : XfaEnum::kOrdered;

  bool asked_data = false;
  if (mode.bind_data) {
    xfa::TemplateWalk walk(template_node);
    XfaEnum last_rule = XfaEnum::kUnknown;
    if (template_node.Is(kSubform) || template_node.Is(kPageArea)) {
      // Data decide how many there are. All instances come first, so that none takes what belongs to the
      // next.
      std::vector<std::pair<CXFA_Node*, CXFA_Node*>> bound;
      // Each search passes over data that are bound already, so Bind has to come before the next
      // round. Three records give three instances, or two if the maximum is 2. The loop ends when
      // nothing is found or the match is for a container further down.
      while (instances.IsBelow(occurs.max)) {
        const xfa::DataMatch match = lookup_.FindMatchingData(walk, scope, false, true);
        asked_data |= match.asked_data;
        last_rule = match.rule;
        if (match.template_node != &template_node) break;
        CXFA_Node* const instance = instances.Next();
        if (!instance) break;
        Bind(*instance, *match.data);
        bound.emplace_back(instance, match.data);
      }
      // The children search only within the data of their own instance, not in those of its
      // neighbours.
      for (const auto& [instance, data] : bound) MergeChildren(template_node, *instance, data, false);
    } else {
      // Sets and areas are not bound themselves, so the search starts with what is below them.
      walk.Advance();
    }

    // Containers without data of their own repeat as long as something below them finds some. Where they have
    // some, that would be data of their neighbours.
    const bool has_own_data = instances.Count() > 0;
    while (!has_own_data && instances.IsBelow(occurs.max)) {
      const xfa::DataMatch match = lookup_.FindMatchingData(walk, scope, false, true);
      asked_data |= match.asked_data;
      if (!match.data || (match.rule == XfaEnum::kDataRef && last_rule == XfaEnum::kDataRef)) break;
      // Saved forms are full of empty groups, one for each part that only groups or parts others.
      if (match.data->Is(kDataGroup) && !match.data->GetFirstChild()) break;
      const int bindings_before = bindings_;
      CXFA_Node* const instance = instances.Next();
      if (!instance) break;
      if (relation == XfaEnum::kUnordered || relation == XfaEnum::kChoice) {
        MergeChildrenInDataOrder(template_node, *instance, scope, relation == XfaEnum::kChoice);
      } else {
        MergeChildren(template_node, *instance, scope, true);
      }
      if (bindings_ == bindings_before) break;  // the next one would find the same data again
    }
  }

  const bool is_named = template_node.GetNameHash() != 0;
  if (instances.Count() == 0 && !asked_data) {
    int target = occurs.max;
    // Without a name, the number of old instances decides. With a minimum of 2 and an initial
    // number of 3, one kept instance gives a target of 3, and four give 4.
    if (!is_named && manager) target = kept_count < occurs.min ? occurs.initial : kept_count;
    while (instances.IsBelow(target)) {
      // With a manager, a named container gets back only what was kept behind it, while one
      // without a name is filled up to the target, with new instances if need be. Without a
      // manager only old children are taken, until none is left.
      const bool only_kept = !manager || (is_named && instances.kept.empty());
      if (manager && only_kept) break;
      CXFA_Node* const instance = only_kept ? instances.NextKept() : instances.NextEmpty();
      if (!instance) break;
      MergeChildren(template_node, *instance, scope, true);
    }
  }

  // The initial number counts only where nothing has been made yet. With a minimum of 2 and an
  // initial number of 3, none so far gives three, and one so far gives one more.
  const int wanted = instances.Count() > 0 ? occurs.min : occurs.initial;
  while (instances.Count() < wanted) {
    CXFA_Node* const instance = instances.NextEmpty();
    if (!instance) break;
    // With no data to choose by, a choice gets the first container of its template.
    if (relation == XfaEnum::kChoice) {
      MergeProperties(template_node, *instance);
      const auto children = template_node.Children();
      const auto first = std::ranges::find_if(
          children, [](const CXFA_Node& child) { return child.IsContainer() && !child.Is(kVariables); });
      if (first != children.end()) Merge(*first, *instance, scope, kWithData);
    } else {
      MergeChildren(template_node, *instance, scope, true);
    }
  }
  // They were unlinked by MergeInstanceManager, so RemoveUnmerged will not come across them and
  // they have to be handed over here.
  for (CXFA_Node* const unused : instances.kept) KeepForLayout(*unused, parent);
  return instances.GetFirst();
}

void CXFA_DataMerge::MergeChildren(CXFA_Node& template_node, CXFA_Node& form_node, CXFA_Node* scope,
                                   bool look_up) {
  // A subform in an area has no manager to hold its occur, so the property stays on the form node.
  const bool keeps_occur = form_node.GetParent() && form_node.GetParent()->Is(kArea);
  for (CXFA_Node& child : template_node.Children()) {
    if (IsMergedProperty(child) || (keeps_occur && child.Is(kOccur))) {
      MergeProperty(child, form_node);
    } else if (child.IsContainer()) {
      Merge(child, form_node, scope, {.bind_data = true, .look_up = look_up});
    }
  }
}

// For sets of subforms that stand in the order of their data, or of which only one is chosen.
void CXFA_DataMerge::MergeChildrenInDataOrder(CXFA_Node& template_node, CXFA_Node& form_node,
                                              CXFA_Node* scope, bool only_first) {
  struct Pair {
    CXFA_Node* child;
    CXFA_Node* data;
  };
  std::deque<Pair> pairs;
  std::vector<CXFA_Node*> others;
  for (CXFA_Node& child : template_node.Children()) {
    if (IsMergedProperty(child)) {
      MergeProperty(child, form_node);
      continue;
    }
    if (!child.IsContainer()) continue;
    // Only looks and binds nothing, so that the order is known before any child is made. Merge
    // searches again for each child and finds the data then.
    const xfa::DataMatch match = lookup_.FindMatchingData(child, scope, false, true);
    if (!match.data) {
      others.push_back(&child);
    } else if (match.template_node == &child) {
      // Children that have data themselves go before those with data further down. The sort is
      // stable, so they stay in front where positions are equal.
      pairs.push_front({&child, match.data});
    } else {
      pairs.push_back({&child, match.data});
    }
  }
  // Data directly below the scope are ordered by their position there, and all others come last.
  // With data b, a and a template a, b, the form gets b before a.
  std::ranges::stable_sort(pairs, {}, [&](const Pair& pair) {
    return pair.data->GetParent() == scope ? lookup_.GetPosition(*pair.data)
                                           : std::numeric_limits<int>::max();
  });
  // A choice takes the child whose data come first and makes no other. If no child has data, only
  // the properties have been merged.
  if (only_first) {
    if (!pairs.empty()) Merge(*pairs.front().child, form_node, scope, kWithData);
    return;
  }
  for (const Pair& pair : pairs) Merge(*pair.child, form_node, scope, kWithData);
  // Children without data follow in the order of the template, so that their minimum and initial
  // numbers are still met.
  for (CXFA_Node* const child : others) Merge(*child, form_node, scope, kWithData);
}
