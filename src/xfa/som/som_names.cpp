/*
 * Matches nodes by name or class, numbers them and writes paths such as a[0].c[1].b[0]. To number
 * a node, the code picks the ancestor it is counted under, collects the matches below that in tree
 * order, looking through transparent nodes, and takes the node's position in the list.
 * BuildSomName needs this for each part of a path, so SomNumbers can keep the indices until the
 * document is edited.
 */
#include "xfa/som/som_names.h"

#include <algorithm>

#include "base/number_text.h"
#include "xfa/model/document.h"

namespace xfa {
namespace {

// Deeper than any honest form groups its fields without a name.
constexpr int kMaxTransparentDepth = 256;

// Tries properties first if asked, and other children only if that found nothing. Recursive calls
// pass false, so properties are matched only directly below the first parent.
void CollectMatchingChildren(const CXFA_Node& parent, const SomName& name, bool include_properties,
                             std::vector<CXFA_Node*>& found, int depth = 0) {
  if (depth > kMaxTransparentDepth) return;
  const size_t count = found.size();
  if (include_properties) {
    for (CXFA_Node& child : parent.Children()) {
      if (!IsPropertyNode(child)) continue;
      // In this loop these three match by class only. A pageSet can still match by name in the
      // loop below, which lets it through.
      const bool never_by_name =
          child.Is(XfaElement::kPageSet) || child.Is(XfaElement::kExtras) || child.Is(XfaElement::kItems);
      if (name.Fits(child) && (name.by_class || !never_by_name)) found.push_back(&child);
      if (child.Is(XfaElement::kPageSet) && child.GetName().empty())
        CollectMatchingChildren(child, name, false, found, depth + 1);
    }
    if (found.size() > count) return;
  }
  for (CXFA_Node& child : parent.Children()) {
    if (child.Is(XfaElement::kVariables) || (IsPropertyNode(child) && !child.Is(XfaElement::kPageSet)))
      continue;
    if (name.Fits(child)) found.push_back(&child);
    // A node that matched is entered too. If c holds an unnamed subform with field b, b is found
    // as if it were c's own child.
    if (IsTransparentNode(child) && !child.Is(XfaElement::kPageSet))
      CollectMatchingChildren(child, name, false, found, depth + 1);
  }
}

}  // namespace

SomName::SomName(CJXQ_WideView text, bool by_class)
    : text(text), hash(by_class ? 0 : HashWideString(text)), by_class(by_class) {}

bool SomName::Fits(const CXFA_Node& node) const {
  // Unequal hashes spare the text comparison; equal ones still need it, as two names can share a
  // hash.
  return by_class ? node.GetElementName() == text : node.GetNameHash() == hash && node.GetName() == text;
}

bool IsTransparentNode(const CXFA_Node& node) {
  return node.Is(XfaElement::kSubformSet) || node.Is(XfaElement::kArea) || node.Is(XfaElement::kProto) ||
         (node.IsContainer() && node.GetNameHash() == 0);
}

bool IsPropertyNode(const CXFA_Node& node) {
  using enum XfaElement;
  // Most nodes of a form, which are no element's properties.
  for (const XfaElement content : {kField, kSubform, kDraw, kDataValue, kDataGroup}) {
    if (node.Is(content)) return false;
  }
  const CXFA_Node* const parent = node.GetParent();
  return parent && XfaGetElementChild(parent->GetElementId(), node.GetElementId());
}

CXFA_Node* GetLogicalParent(const CXFA_Node& node) {
  CXFA_Node* parent = node.GetParent();
  // Climbs past unnamed nodes and past subformSets even if named, but stops at variables even if
  // unnamed. Null once the root is passed.
  while (parent && !parent->Is(XfaElement::kVariables) &&
         (parent->GetName().empty() || parent->Is(XfaElement::kSubformSet)))
    parent = parent->GetParent();
  return parent;
}

std::vector<CXFA_Node*> CollectLikeSiblings(const CXFA_Node& node, bool by_class) {
  std::vector<CXFA_Node*> siblings;
  const bool is_property = IsPropertyNode(node);
  // Pages are counted within their set.
  const bool is_in_page_set = node.GetParent() && node.GetParent()->Is(XfaElement::kPageSet);
  // A property stays with its direct parent, named or not: the search looks for properties only
  // one level down and would miss it from higher up.
  const CXFA_Node* const parent = is_property || is_in_page_set ? node.GetParent() : GetLogicalParent(node);
  if (!parent) return siblings;
  const CJXQ_WideString name = by_class ? CJXQ_WideString(node.GetElementName()) : node.GetName();
  CollectMatchingChildren(*parent, SomName(name, by_class), is_property, siblings);
  return siblings;
}

int GetLikeSiblingIndex(const CXFA_Node& node, bool by_class) {
  const std::vector<CXFA_Node*> siblings = CollectLikeSiblings(node, by_class);
  const auto found = std::ranges::find(siblings, &node);
  // A root has no parent to be counted under, so its list is empty and it gets 0.
  return found == siblings.end() ? 0 : static_cast<int>(found - siblings.begin());
}

int SomNumbers::GetLikeSiblingIndex(const CXFA_Node& node, bool by_class) {
  const uint64_t edit_count = node.GetDocument().GetEditCount();
  // The keys are node addresses and the indices depend on the tree, so an edit makes all of them
  // stale.
  if (std::exchange(edit_count_, edit_count) != edit_count) known_.clear();
  const auto known = known_.find({&node, by_class});
  if (known != known_.end()) return known->second;
  int index = 0;
  // One search numbers the whole group: for 100 like rows the first call stores 0 to 99, and later
  // calls look them up.
  for (const CXFA_Node* sibling : CollectLikeSiblings(node, by_class)) known_[{sibling, by_class}] = index++;
  return known_[{&node, by_class}];
}

CJXQ_WideString BuildSomName(const CXFA_Node& node, bool full_path, SomNumbers* numbers) {
  std::vector<CJXQ_WideString> names;
  for (const CXFA_Node* part = &node; part; part = full_path ? part->GetParent() : nullptr) {
    const CJXQ_WideString name = part->GetName();
    // A property is written by class even if it has a name; a pageSet with a name keeps it.
    const bool by_class = name.empty() || (IsPropertyNode(*part) && !part->Is(XfaElement::kPageSet));
    std::u16string text;
    if (by_class) {
      text.append(u"#").append(part->GetElementName());
    } else {
      // A bare dot would read as the start of the next step, so the name a.b is written a\.b.
      for (const char16_t c : name) text.append(c == '.' ? u"\\" : u"") += c;
    }
    text.append(u"[").append(Int64ToWideText(numbers ? numbers->GetLikeSiblingIndex(*part, by_class)
                                                     : GetLikeSiblingIndex(*part, by_class))) += u']';
    names.emplace_back(std::move(text));
  }
  // The names run from the node up to the root, so they are joined backwards: b[0], c[1], a[0]
  // gives a[0].c[1].b[0]. A single name skips the loop.
  CJXQ_WideString path = names.back();
  for (size_t i = names.size() - 1; i-- > 0;) path.append(u".").append(names[i]);
  return path;
}

// Searches depth first, each node before its children and properties before other children. The
// starting node itself is not tested.
CXFA_Node* FindDescendantByName(const CXFA_Node& node, const SomName& name) {
  std::vector<CXFA_Node*> pending;  // the next one last
  const auto add_children = [&](const CXFA_Node& parent) {
    const size_t start = pending.size();
    for (const bool properties : {true, false}) {
      for (CXFA_Node& child : parent.Children()) {
        if (IsPropertyNode(child) == properties) pending.push_back(&child);
      }
    }
    // Reverses only the children just added: x, y become y, x, so x is popped first and its
    // descendants are searched before y.
    std::reverse(pending.begin() + start, pending.end());
  };
  add_children(node);
  while (!pending.empty()) {
    CXFA_Node* const next = pending.back();
    pending.pop_back();
    if (name.Fits(*next)) return next;
    add_children(*next);
  }
  return nullptr;
}

}  // namespace xfa
