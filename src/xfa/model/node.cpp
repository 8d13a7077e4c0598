/*
 * Finds, links, unlinks and copies the nodes of the tree and keeps in step what depends on the
 * links. An insert passes CanHold and then LinkBefore, which updates heights, element bits, the
 * detached flag and the edit count, tells the host and changes the XML last. UnlinkChild reverses
 * the link and the XML but leaves heights and bits as they were. Tree edits reach the XML where
 * MirrorsXml holds. Copies are marked ready after their children are in place.
 */
#include "xfa/model/node.h"

#include <algorithm>

#include "base/limits.h"
#include "base/number_text.h"
#include "xfa/model/document.h"
#include "xfa/xml/xml_tree.h"

uint32_t CXFA_Object::GetElementNameHash() const { return HashWideString(GetElementName()); }

CXFA_Node::CXFA_Node(XfaDocument& document, const XfaElementInfo& element, XfaPackets packet)
    : CXFA_Object(document, element.type, element.id), packet_(packet) {}

CXFA_Node* CXFA_Node::GetRelative(XfaRelative which) const {
  switch (which) {
    case XfaRelative::kParent:
      return parent_;
    case XfaRelative::kFirstChild:
      return first_child_;
    case XfaRelative::kNextSibling:
      return next_;
    case XfaRelative::kPreviousSibling:
      return previous_;
  }
  return nullptr;
}

CXFA_Node* CXFA_Node::GetRelativeOfType(XfaRelative which, XfaObjectType type) const {
  CXFA_Node* node = GetRelative(which);
  if (type == XfaObjectType::kAnyType) return node;
  // From the first child the search goes on along its siblings; repeating kFirstChild would go
  // down a level with each step.
  const XfaRelative step = which == XfaRelative::kFirstChild ? XfaRelative::kNextSibling : which;
  while (node && node->GetObjectType() != type) node = node->GetRelative(step);
  return node;
}

namespace {

// Tests `node` itself first and stops at the first match. GetChildAt relies on this, since its
// test counts down as it is called.
CXFA_Node* FindSibling(CXFA_Node* node, auto matches) {
  while (node && !matches(*node)) node = node->GetNextSibling();
  return node;
}

// Ids that differ by 64 share a bit: subform, 126, has bit 62, and so has id 62. A clear bit
// proves that there is no such child, while a set one still calls for a search.
uint64_t ElementBit(XfaElement element) { return uint64_t{1} << (static_cast<unsigned>(element) % 64); }

}  // namespace

CXFA_Node* CXFA_Node::FindChildByElement(XfaElement element) const {
  if (!(child_elements_ & ElementBit(element))) return nullptr;
  return FindSibling(first_child_, [&](const CXFA_Node& node) { return node.Is(element); });
}
CXFA_Node* CXFA_Node::FindNextSiblingByElement(XfaElement element) const {
  return FindSibling(next_, [&](const CXFA_Node& node) { return node.Is(element); });
}
CXFA_Node* CXFA_Node::FindChildByName(CJXQ_WideView name) const {
  // Nodes without a name have hash 0, so an empty name finds the first of them. Otherwise the
  // comparison of names settles the case of equal hashes.
  const uint32_t hash = name.empty() ? 0 : HashWideString(name);
  return FindSibling(first_child_, [&](const CXFA_Node& node) {
    return node.name_hash_ == hash && (name.empty() || node.GetName() == name);
  });
}
CXFA_Node* CXFA_Node::FindChildByNameHash(uint32_t hash) const {
  return FindSibling(first_child_, [&](const CXFA_Node& node) { return node.name_hash_ == hash; });
}
CXFA_Node* CXFA_Node::FindNextSiblingByNameHash(uint32_t hash) const {
  return FindSibling(next_, [&](const CXFA_Node& node) { return node.name_hash_ == hash; });
}

namespace {

bool Counts(const CXFA_Node& parent, const CXFA_Node& child, std::optional<XfaElement> element,
            bool only_content) {
  if (element && !child.Is(*element)) return false;
  // What the schema does not list as a property of the parent is content, such as a field in a
  // subform.
  return !only_content || !XfaGetElementChild(parent.GetElementId(), child.GetElementId());
}

}  // namespace

int CXFA_Node::TallyChildren(std::optional<XfaElement> element, bool only_content) const {
  int count = 0;
  for (const CXFA_Node& child : Children()) count += Counts(*this, child, element, only_content);
  return count;
}

CXFA_Node* CXFA_Node::GetChildAt(int index, std::optional<XfaElement> element, bool only_content) const {
  if (index < 0) return nullptr;
  return FindSibling(first_child_, [&](const CXFA_Node& child) {
    // The index is lowered only for children that count. With index 1 the first of them brings it
    // to 0, and the second is returned.
    return Counts(*this, child, element, only_content) && index-- == 0;
  });
}

std::vector<CXFA_Node*> CXFA_Node::CollectChildren(unsigned kinds, std::optional<XfaElement> element,
                                                   int depth) {
  std::vector<CXFA_Node*> found;
  const auto belongs = [&](const CXFA_Node& child) {
    if (element) return child.Is(*element);
    if (kinds == kAllChildren) return true;
    const XfaPropertyInfo* property = XfaGetElementChild(GetElementId(), child.GetElementId());
    if (!property) return (kinds & kContentChildren) != 0;
    const bool reads_as_content = child.Is(XfaElement::kVariables) || child.Is(XfaElement::kPageSet);
    return (kinds & kPropertyChildren) || (property->is_choice && (kinds & kChoiceChildren)) ||
           (reads_as_content && (kinds & kContentChildren));
  };
  for (CXFA_Node& child : Children()) {
    if (depth < 1) break;
    if (!belongs(child)) continue;
    found.push_back(&child);
    // Deeper levels are searched only below children that were taken themselves, and each child
    // goes ahead of what lies below it.
    if (depth > 1 && (element || kinds == kAllChildren)) {
      std::ranges::copy(child.CollectChildren(kinds, element, depth - 1), std::back_inserter(found));
    }
  }
  // Asking for the choice can change the tree: when nothing was found, the schema's default is
  // appended, such as solid below fill. At most one is made.
  if (found.empty() && !element && (kinds & kChoiceChildren) && depth >= 1) {
    for (const XfaPropertyInfo& property : XfaGetElementChildren(GetElementId())) {
      if (!property.is_default) continue;
      if (CXFA_Node* made = AppendNew(property.element)) found.push_back(made);
      break;
    }
  }
  return found;
}

CXFA_Node* CXFA_Node::AppendNew(XfaElement element) {
  CXFA_Node* node = GetDocument().CreateNode(packet_, element);
  if (!node) return nullptr;
  AppendChild(*node);
  node->MarkReady();
  return node;
}

CXFA_Node* CXFA_Node::GetOrCreateProperty(int index, XfaElement element, bool create) {
  const XfaPropertyInfo* property = XfaGetElementChild(GetElementId(), element, packet_);
  if (!property || index < 0 || index >= property->max_count) return nullptr;
  int count = 0;
  bool has_choice = false;
  for (CXFA_Node& child : Children()) {
    if (child.Is(element) && count++ == index) return &child;
    const XfaPropertyInfo* other = XfaGetElementChild(GetElementId(), child.GetElementId(), packet_);
    has_choice |= other && other->is_choice;
  }
  // `count` is now the number of matching children. A choice is not made beside another choice,
  // even one of the same element.
  if (!create || (property->is_choice && has_choice)) return nullptr;
  CXFA_Node* made = nullptr;
  // Fills the gap up to the index: with one present and index 2, two are made and the last is
  // returned.
  for (; count <= index; ++count) made = AppendNew(element);
  return made;
}

// Not for itself or an ancestor, and not deeper than recursions can go.
bool CXFA_Node::CanHold(const CXFA_Node& node) const {
  // Counts the levels of the longest path that would result. A node with one level below it starts
  // at 2, and going under a root without a parent makes 3.
  int depth = node.height_ + 1;
  for (const CXFA_Node* ancestor = this; ancestor; ancestor = ancestor->parent_) {
    if (ancestor == &node || ++depth > base::limits::kMaxXfaDepth) return false;
  }
  return !node.parent_;
}

void CXFA_Node::LinkBefore(CXFA_Node& node, CXFA_Node* before) {
  // Raises heights upwards and stops at the first ancestor that is already taller, since those
  // above it are taller still. A node of height 1 lifts a childless parent from 0 to 2.
  int height = node.height_;
  for (CXFA_Node* ancestor = this; ancestor && ancestor->height_ <= height; ancestor = ancestor->parent_) {
    ancestor->height_ = ++height;
  }
  child_elements_ |= ElementBit(node.GetElementId());
  Link(node, before);
  node.flags_ &= ~kNodeDetached;
  GetDocument().CountTreeEdit();
  GetDocument().GetFormNotify()->OnChildAdded(*this, node);

  if (!MirrorsXml() || !node.xml_) return;
  // Behind the XML of the node in front, since XML has texts and comments that are no nodes.
  CFDE_XMLNode* xml_before = nullptr;
  // Looks from `before` onwards for the first sibling whose XML is a direct child of this node's
  // XML. Siblings without such XML give no position; if none has it, the new XML goes to the end.
  for (const CXFA_Node* next = before; next && !xml_before; next = next->next_) {
    if (next->xml_ && next->xml_->GetParent() == xml_) xml_before = next->xml_;
  }
  xml_->InsertBefore(*node.xml_, xml_before);
}

bool CXFA_Node::InsertChildAt(int index, CXFA_Node& node) {
  if (!CanHold(node)) return false;
  CXFA_Node* before = index < 0 ? nullptr : GetChildAt(index);
  // An index equal to the number of children appends. With 3 children, 3 is accepted and 4
  // refused, as no child stands at 3.
  if (!before && index > 0 && !GetChildAt(index - 1)) return false;
  LinkBefore(node, before);
  return true;
}

bool CXFA_Node::InsertChildBefore(CXFA_Node& node, CXFA_Node* before) {
  if ((before && before->parent_ != this) || !CanHold(node)) return false;
  LinkBefore(node, before);
  return true;
}

bool CXFA_Node::UnlinkChild(CXFA_Node& node, bool notify) {
  if (node.parent_ != this) return false;
  Unlink(node);
  GetDocument().CountTreeEdit();
  if (notify) GetDocument().GetFormNotify()->OnChildRemoved(*this, node);
  node.flags_ |= kNodeDetached;

  if (!MirrorsXml() || !node.xml_) return true;
  if (!node.ValueIsXmlAttribute()) {
    xml_->RemoveChildNode(*node.xml_);
    return true;
  }
  // Data that stood in an attribute becomes an element of its own.
  if (CFDE_XMLElement* element = GetXmlElement()) {
    element->RemoveAttribute(node.GetTextOrEmpty(XfaAttribute::kQualifiedName));
  }
  // An attribute has no XML node that could be linked elsewhere. With an element of its own, the
  // node can be inserted again.
  CFDE_XMLElement& element = GetDocument().GetXml().CreateXmlElement(node.GetName());
  element.SetTextData(node.GetTextOrEmpty(XfaAttribute::kValue));
  node.xml_ = &element;
  node.WriteEnumValue(XfaAttribute::kContains, XfaEnum::kUnknown);
  return true;
}

CXFA_Node* CXFA_Node::CreateNodeInPacket(XfaElement element, uint32_t flags) {
  CXFA_Node* node = GetDocument().CreateNode(packet_, element);
  if (node) node->ChangeFlag(flags, true, true);
  return node;
}

void CXFA_Node::ChangeFlag(uint32_t flags, bool on, bool notify) {
  // True only if the bit is new, so a second MarkReady stays silent. The host is told before the
  // bit is set.
  const bool becomes_ready = on && (flags & ~flags_ & kNodeInitialized);
  if (becomes_ready && notify) GetDocument().GetFormNotify()->OnNodeReady(*this);
  flags_ = on ? flags_ | flags : flags_ & ~flags;
}

bool CXFA_Node::TestFlag(XfaNodeFlag flag) const {
  const CXFA_Node* node = this;
  while (flag == kNodeDetached && node->parent_ && !(node->flags_ & flag)) node = node->parent_;
  return node->flags_ & flag;
}

CXFA_Node* CXFA_Node::CopyTemplateIntoForm(bool recursive) {
  CXFA_Node* copy = GetDocument().CreateNode(xfa::kFormPacket, GetElementId());
  if (!copy) return nullptr;
  // The copy stores no attributes of its own and reads them through this link, so it is set before
  // the name hash is refreshed.
  copy->template_ = this;
  copy->xml_ = xml_;
  copy->RefreshNameHash();
  for (CXFA_Node* child = recursive ? first_child_ : nullptr; child; child = child->next_) {
    if (CXFA_Node* child_copy = child->CopyTemplateIntoForm(true)) copy->AppendChild(*child_copy);
  }
  copy->MarkReady();
  return copy;
}

CXFA_Node* CXFA_Node::DuplicateNode(bool recursive) {
  CXFA_Node* copy = GetDocument().CreateNode(packet_, GetElementId());
  if (!copy) return nullptr;
  // Copied straight into the members, past the writing methods, so these values are not reported
  // as changes.
  copy->attributes_ = attributes_;
  copy->custom_attributes_ = custom_attributes_;
  copy->template_ = template_;
  copy->name_hash_ = name_hash_;
  // The XML has to be set before the children are appended, because LinkBefore puts theirs into
  // it. A value held in an attribute has no element to clone and gets a new one.
  if (MirrorsXml()) {
    if (ValueIsXmlAttribute()) {
      CFDE_XMLElement& element = GetDocument().GetXml().CreateXmlElement(GetName());
      element.SetTextData(GetTextOrEmpty(XfaAttribute::kValue));
      copy->xml_ = &element;
      copy->WriteEnumValue(XfaAttribute::kContains, XfaEnum::kUnknown);
    } else {
      copy->xml_ = xml_->Clone(false);
    }
  }
  for (CXFA_Node* child = recursive ? first_child_ : nullptr; child; child = child->next_) {
    if (CXFA_Node* child_copy = child->DuplicateNode(true)) copy->AppendChild(*child_copy);
  }
  copy->MarkReady();
  return copy;
}

CFDE_XMLElement* CXFA_Node::GetXmlElement() const { return xml_ ? xml_->AsElement() : nullptr; }

CFDE_XMLNode* CXFA_Node::GetOrCreateXmlNode() {
  if (!xml_) xml_ = &GetDocument().GetXml().CreateXmlElement(GetName());
  return xml_;
}

// Template and form nodes can carry XML too, and a form copy even shares its template's, so their
// tree edits must stay out of it.
bool CXFA_Node::MirrorsXml() const { return xml_ && (IsIn(xfa::kDatasetsPacket) || Is(XfaElement::kXfa)); }
