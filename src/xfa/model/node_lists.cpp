#include "xfa/model/node_lists.h"

#include <algorithm>

void CXFA_ArrayNodeList::SetArray(const std::vector<CXFA_Node*>& nodes) {
  if (!nodes.empty()) nodes_ = nodes;
}

bool CXFA_ArrayNodeList::Append(CXFA_Node& node) {
  nodes_.push_back(&node);
  return true;
}

bool CXFA_ArrayNodeList::Insert(CXFA_Node& node, CXFA_Node* before) {
  const auto place = before ? std::ranges::find(nodes_, before) : nodes_.end();
  if (!before || place != nodes_.end()) nodes_.insert(place, &node);
  return true;
}

bool CXFA_ArrayNodeList::Remove(CXFA_Node& node) {
  const auto place = std::ranges::find(nodes_, &node);
  if (place != nodes_.end()) nodes_.erase(place);
  return true;
}

CXFA_Node* CXFA_ArrayNodeList::Item(int index) const {
  return index >= 0 && index < GetLength() ? nodes_[index] : nullptr;
}

int CXFA_AttachNodeList::GetLength() const { return node_.TallyChildren({}, SkipsProperties()); }

CXFA_Node* CXFA_AttachNodeList::Item(int index) const {
  return node_.GetChildAt(index, {}, SkipsProperties());
}

bool CXFA_AttachNodeList::Insert(CXFA_Node& node, CXFA_Node* before) {
  if (before == &node || (before && before->GetParent() != &node_) || node_.IsAtOrBelow(node)) return false;
  if (CXFA_Node* parent = node.GetParent()) parent->UnlinkChild(node, true);
  return node_.InsertChildBefore(node, before);
}

bool CXFA_AttachNodeList::Remove(CXFA_Node& node) { return node_.UnlinkChild(node, true); }
