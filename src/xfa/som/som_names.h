#pragma once

// How nodes are called: which name and number a node has among its likes, and who those are. Containers
// without a name, such as a subform that only groups fields, are looked through.

#include <map>
#include <vector>

#include "xfa/model/node.h"

namespace xfa {

// Looked for by name or, with `by_class`, by element.
struct SomName {
  CJXQ_WideView text;
  uint32_t hash;
  bool by_class;

  SomName(CJXQ_WideView text, bool by_class);
  bool Fits(const CXFA_Node& node) const;
};

bool IsTransparentNode(const CXFA_Node& node);
bool IsPropertyNode(const CXFA_Node& node);          // of its parent
CXFA_Node* GetLogicalParent(const CXFA_Node& node);  // null if there is none

// The node itself is among them. Without a parent, the list is empty and the index 0.
std::vector<CXFA_Node*> CollectLikeSiblings(const CXFA_Node& node, bool by_class);
int GetLikeSiblingIndex(const CXFA_Node& node, bool by_class);

// The numbers of nodes that were asked for, and of all their likes, while the form stays as it is. Whoever
// names many nodes keeps one.
class SomNumbers {
 public:
  int GetLikeSiblingIndex(const CXFA_Node& node, bool by_class);

 private:
  std::map<std::pair<const CXFA_Node*, bool>, int> known_;
  uint64_t edit_count_ = 0;
};

// "Price[0]", or "#font[0]" for a property or a node without a name. With the full path, from the root on.
CJXQ_WideString BuildSomName(const CXFA_Node& node, bool full_path, SomNumbers* numbers = nullptr);

// Searches in document order, but the properties of a node before its other children. Null if there is none.
CXFA_Node* FindDescendantByName(const CXFA_Node& node, const SomName& name);

}  // namespace xfa
