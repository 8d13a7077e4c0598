/*
 * Finds the data that a template container is to be bound to. FindMatchingData goes through the
 * template with a TemplateWalk and, by each container's match rule, searches by name, globally or
 * by reference. It binds nothing itself: the searches pass over data with a bound node, so the
 * caller has to bind a match before asking for the next. What DataLookup remembers between calls
 * spares repeated searches among many siblings.
 */
#include "xfa/data/data_lookup.h"

#include <algorithm>
#include <ranges>

#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"
#include "xfa/script/script_context.h"

namespace xfa {
namespace {

constexpr unsigned kBindStyle = kSomChildren | kSomBind;

CXFA_Node* NextContainer(CXFA_Node* node) {
  while (node && !node->IsContainer()) node = node->GetNextSibling();
  return node;
}

// Null if each node found is bound already; objects that are no nodes are passed over.
CXFA_Node* FirstUnbound(const SomResult& result) {
  for (CXFA_Object* const object : result.objects) {
    if (object->IsNode() && !object->AsNode()->HasBoundNode()) return object->AsNode();
  }
  return nullptr;
}

bool MayBeSeveral(const SomResult& result) {
  return result.type == SomResult::Type::kCreatedAll || result.type == SomResult::Type::kCreatedInAll ||
         result.objects.size() > 1;
}

// The data to which the references of the containers above lead, from the outermost one down.
CXFA_Node* FindDataScopeOfTemplate(CXFA_Node& template_node) {
  XfaDocument& document = template_node.GetDocument();
  CXFA_Node* scope = document.GetPacket(u"record");
  if (!scope) return nullptr;
  std::vector<CXFA_Node*> path;
  // Collected from the inside out and then gone through in reverse, because each reference is
  // resolved in the scope that the one above it has found.
  for (CXFA_Node* node = &template_node; node && !node->Is(XfaElement::kTemplate); node = node->GetParent()) {
    path.push_back(node);
  }
  CXFA_Node* found = nullptr;
  for (CXFA_Node* const node : path | std::views::reverse) {
    const CXFA_Node* const bind = node->FindChildByElement(XfaElement::kBind);
    // Containers that bind by name or not at all leave the scope as it is.
    if (!bind || GetMatchRule(*node) != XfaEnum::kDataRef) continue;
    const SomResult result = document.GetScriptContext()->ResolveSomExpression(
        scope, bind->GetTextOrEmpty(XfaAttribute::kRef), kBindStyle | kSomSiblings | kSomParent, node);
    if (MayBeSeveral(result)) {
      found = FirstUnbound(result);
    } else if (result.type == SomResult::Type::kCreatedOne) {
      found = result.objects.empty() ? nullptr : result.objects[0]->AsNode();
    } else {
      continue;
    }
    // If a reference finds several nodes but all are bound, `found` becomes null while the scope
    // stays. The result is thus that of the last reference that decided, not of the last one that
    // succeeded.
    if (found) scope = found;
  }
  return found;
}

}  // namespace

// Goes on in document order, containers only. With A holding A1, and B behind A, the walk goes A,
// A1, B; with `enter` false it goes from A straight to B. It never leaves the root: once nothing
// is left below it, the node becomes null and stays so.
void TemplateWalk::Advance(bool enter) {
  if (!node_) return;
  if (enter) {
    if (CXFA_Node* const child = NextContainer(node_->GetFirstChild())) {
      node_ = child;
      return;
    }
  }
  for (; node_ != root_; node_ = node_->GetParent()) {
    if (CXFA_Node* const next = NextContainer(node_->GetNextSibling())) {
      node_ = next;
      return;
    }
  }
  node_ = nullptr;
}

XfaElement GetDataElementFor(const CXFA_Node& container) {
  // A list with multiple selection holds several values, so it needs a group like a subform does.
  const bool is_group = container.Is(XfaElement::kSubform) || IsMultiSelectChoiceList(container);
  return is_group ? XfaElement::kDataGroup : XfaElement::kDataValue;
}

XfaEnum GetMatchRule(const CXFA_Node& container) {
  const CXFA_Node* const bind = container.FindChildByElement(XfaElement::kBind);
  return bind ? bind->GetEnumOrUnknown(XfaAttribute::kMatch) : XfaEnum::kOnce;
}

CXFA_Node* GetDataScopeOfFormNode(const CXFA_Node& form_node) {
  // The nearest bound container decides, starting with the node itself. If none is bound, the
  // whole data packet is the scope.
  for (const CXFA_Node* node = &form_node; node && node->IsContainer(); node = node->GetParent()) {
    if (CXFA_Node* const data = node->GetBoundDataNode()) return data;
  }
  return form_node.GetDocument().GetPacket(u"data");
}

CXFA_Node* FindUnmergedFormChild(const CXFA_Node& parent, XfaElement element, uint32_t name_hash) {
  for (CXFA_Node& child : parent.Children()) {
    if (child.TestFlag(kNodeUnmerged)) {
      if (child.Is(element) && child.GetNameHash() == name_hash) return &child;
    } else if (child.IsContainer()) {
      return nullptr;  // what a merge uses goes to the end, so none is left behind it
    }
  }
  return nullptr;
}

int DataLookup::GetPosition(const CXFA_Node& data) {
  const CXFA_Node* const parent = data.GetParent();
  if (!parent) return 0;
  // The first question about a parent numbers all its children in one pass, so asking for each of
  // them doesn't count anew. The numbers are those of that moment, so the order must not change
  // while they are in use.
  if (counted_.insert(parent).second) {
    int position = 0;
    for (const CXFA_Node& child : parent->Children()) positions_[&child] = position++;
  }
  return positions_[&data];
}

CXFA_Node* DataLookup::NextUnbound(CXFA_Node& parent, uint32_t name_hash, XfaElement element,
                                   const CXFA_Node* except) {
  // A reference into the map, so that the assignment below moves the remembered place for this
  // parent, name and kind.
  CXFA_Node*& until = looked_until_[{&parent, name_hash, element}];
  // The remembered node may have been moved elsewhere since; then the search starts over at the
  // first child.
  CXFA_Node* node = until && until->GetParent() == &parent ? until : parent.GetFirstChild();
  CXFA_Node* passed_over = nullptr;
  for (; node; node = node->GetNextSibling()) {
    if (node->GetNameHash() == name_hash && node->Is(element) && !node->HasBoundNode()) {
      if (node != except) break;
      passed_over = node;
    }
  }
  // Remembers the node itself, not the one behind it, as the caller may not bind it. A node passed
  // over only because of `except` comes first, or later calls would miss it. If nothing was found,
  // the last child is kept, so that children appended later are still seen.
  until = passed_over ? passed_over : node ? node : parent.GetLastChild();
  return node;
}

// In the scope, else in the groups around it.
CXFA_Node* DataLookup::FindOnce(CXFA_Node* scope, uint32_t name_hash, XfaElement element) {
  if (name_hash == 0) return nullptr;
  const CXFA_Node* previous = nullptr;
  for (; scope && scope->IsIn(kDatasetsPacket); scope = scope->GetParent()) {
    if (CXFA_Node* const found = NextUnbound(*scope, name_hash, element, previous)) return found;
    // On the way up, the group just left is no candidate: data inside it must not be bound to the
    // group that encloses them.
    previous = scope;
  }
  return nullptr;
}

// The children of a group come before those of the groups among them.
static CXFA_Node* FindGlobalBelow(const CXFA_Node& group, uint32_t name_hash, XfaElement element,
                                  const CXFA_Node* passed) {
  for (CXFA_Node& node : group.Children()) {
    if (&node != passed && node.GetNameHash() == name_hash && node.Is(element) && !node.HasBoundNode())
      return &node;
  }
  for (CXFA_Node& node : group.Children()) {
    // The passed group has been searched already from within. The others are searched one after
    // the other to their full depth, so a match deep in the first group wins over one directly in
    // the second.
    if (&node == passed || !node.Is(XfaElement::kDataGroup)) continue;
    if (CXFA_Node* const found = FindGlobalBelow(node, name_hash, element, nullptr)) return found;
  }
  return nullptr;
}

// The nearest one: below the scope, then around it.
CXFA_Node* DataLookup::FindGlobalData(CXFA_Node* scope, uint32_t name_hash, XfaElement element) {
  if (name_hash == 0 || missing_globals_.contains(name_hash)) return nullptr;
  const CXFA_Node* previous = nullptr;
  for (; scope && scope->IsIn(kDatasetsPacket); scope = scope->GetParent()) {
    if (CXFA_Node* const found = FindGlobalBelow(*scope, name_hash, element, previous)) return found;
    previous = scope;
  }
  // The climb has covered the groups around the scope up to the top, so the miss is remembered by
  // name alone and spares later searches from other scopes.
  missing_globals_.insert(name_hash);
  return nullptr;
}

// On a match the walk stays at the container found, so the caller has to advance it. If the walk
// runs out, data is null, while asked_data tells whether a container on the way wanted data.
DataMatch DataLookup::FindMatchingData(TemplateWalk& walk, CXFA_Node* scope, bool force, bool look_up) {
  DataMatch match;
  while (CXFA_Node* const node = walk.Current()) {
    const bool can_bind =
        node->Is(XfaElement::kField) || node->Is(XfaElement::kExclGroup) || node->Is(XfaElement::kSubform);
    CXFA_Node* const occur = node->FindChildByElement(XfaElement::kOccur);
    // A container that may occur at most 0 times gets no data.
    if (!can_bind || (occur && CXFA_OccurData(occur).GetOccurLimits().max == 0)) {
      walk.Advance();
      continue;
    }
    const XfaElement element = GetDataElementFor(*node);
    const uint32_t name_hash = node->GetNameHash();
    match.rule = GetMatchRule(*node);
    bool enter = true;
    switch (match.rule) {
      case XfaEnum::kNone:
        // Without data of its own, the container is still entered, and those inside it search in
        // the same scope.
        break;
      case XfaEnum::kOnce:
        match.asked_data = true;
        match.data = FindOnce(scope, name_hash, element);
        break;
      case XfaEnum::kGlobal: {
        match.asked_data = true;
        // Without `force`, a global container only notes that it asked for data.
        if (!force) break;
        // This leaves subforms, which are matched like kOnce: only values and lists share global
        // data.
        if (element != XfaElement::kDataValue && !IsMultiSelectChoiceList(*node)) {
          match.data = FindOnce(scope, name_hash, element);
          break;
        }
        if (name_hash == 0) break;
        // The first container of a name settles the data for the whole document. Later ones get
        // the same node, although it is bound by then.
        const auto known = document_->global_bindings.find(name_hash);
        if (known != document_->global_bindings.end()) {
          match.data = known->second;
        } else if ((match.data = FindGlobalData(scope, name_hash, element))) {
          document_->global_bindings[name_hash] = match.data;
        }
        break;
      }
      case XfaEnum::kDataRef: {
        match.asked_data = true;
        // Not null here: GetMatchRule returns kOnce for a container without a bind element.
        const CXFA_Node* const bind = node->FindChildByElement(XfaElement::kBind);
        match.data = FindDataByReference(bind->GetTextOrEmpty(XfaAttribute::kRef), scope, element, *node,
                                         force, look_up);
        if (match.data && !match.data->Is(element)) match.data = nullptr;
        // If the reference leads nowhere, the containers inside are skipped, as they would
        // otherwise search in the wrong scope.
        enter = false;
        break;
      }
      default:
        return match;
    }
    if (match.data) {
      match.template_node = node;
      return match;
    }
    walk.Advance(enter);
  }
  return match;
}

CXFA_Node* DataLookup::FindDataByReference(CJXQ_WideView reference, CXFA_Node* scope, XfaElement element,
                                           CXFA_Node& template_node, bool force, bool look_up) {
  if (!scope || reference.empty()) return nullptr;
  // The rows of a table all ask with the same reference.
  const std::tuple key{scope, &template_node, look_up};
  if (const auto known = references_.find(key); known != references_.end()) {
    // `next` only moves forward past bound nodes, so a table's rows together go through the list
    // once instead of resolving the reference for each row.
    References& list = known->second;
    while (list.next < list.nodes.size() && list.nodes[list.next]->HasBoundNode()) ++list.next;
    return list.next < list.nodes.size() ? list.nodes[list.next] : nullptr;
  }

  // Without look_up, the reference "name" is sought among the children only; other references may
  // also lead to siblings and parents.
  const unsigned style =
      look_up || reference != u"name" ? kBindStyle | kSomSiblings | kSomParent : kBindStyle;
  const SomResult result =
      document_->GetScriptContext()->ResolveSomExpression(scope, reference, style, &template_node);
  if (result.objects.empty()) return force ? FindDataScopeOfTemplate(template_node) : nullptr;
  if (MayBeSeveral(result)) {
    // Only results with more than one object are kept; a single one is resolved anew each time.
    if (result.objects.size() > 1) {
      References& list = references_[key];
      for (CXFA_Object* const object : result.objects) {
        if (object->IsNode()) list.nodes.push_back(object->AsNode());
      }
    }
    return FirstUnbound(result);
  }
  if (result.type != SomResult::Type::kCreatedOne) return nullptr;
  CXFA_Node* data = result.objects[0]->AsNode();
  if (data && data->Is(XfaElement::kDataGroup) && element == XfaElement::kDataValue) {
    // The text of a group stands in a value without a name.
    for (CXFA_Node& child : data->Children()) {
      // If no such value is there, the group itself stays, and FindMatchingData then drops it for
      // being of the wrong kind.
      if (!child.Is(XfaElement::kDataValue) || child.GetNameHash() != 0) continue;
      data = &child;
      break;
    }
  }
  // With `force`, several containers may share one node; lists of several nodes, handled above,
  // give out unbound ones only.
  return data && (force || !data->HasBoundNode()) ? data : nullptr;
}

}  // namespace xfa
