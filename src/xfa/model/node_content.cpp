// What fields and data hold, and how the two are bound to each other.

#include <algorithm>

#include "xfa/model/document.h"
#include "xfa/script/script_context.h"
#include "xfa/xml/xml_tree.h"

bool IsMultiSelectChoiceList(const CXFA_Node& field) {
  if (!field.Is(XfaElement::kField)) return false;
  const CXFA_Node* ui = field.FindChildByElement(XfaElement::kUi);
  const CXFA_Node* list = ui ? ui->FindChildByElement(XfaElement::kChoiceList) : nullptr;
  return list && list->GetEnumOrUnknown(XfaAttribute::kOpen) == XfaEnum::kMultiSelect;
}

namespace {

bool HoldsOwnText(const CXFA_Node& node) {
  const XfaObjectType type = node.GetObjectType();
  return type == XfaObjectType::kValueNode || type == XfaObjectType::kTextLeafNode ||
         type == XfaObjectType::kContentValueNode || node.Is(XfaElement::kDataValue);
}

}  // namespace

// The only child of a node that holds text; made when there is none.
CXFA_Node* CXFA_Node::GetOrCreateContentLeaf() {
  if (first_child_) return first_child_;
  XfaElement kind = XfaElement::kTextNode;
  if (Is(XfaElement::kExData)) {
    const CJXQ_WideString type = GetTextOrEmpty(XfaAttribute::kContentType);
    if (type == u"text/html") kind = XfaElement::kXhtmlNode;
    if (type == u"text/xml") kind = XfaElement::kXmlNode;
  }
  return AppendNew(kind);
}

// Whose "value" is this node's content. Null for nodes without one.
CXFA_Node* CXFA_Node::FindContentNode() {
  if (HoldsOwnText(*this)) return this;
  if (GetObjectType() == XfaObjectType::kContentHolderNode) return GetOrCreateContentLeaf();
  if (!IsContainer() || Is(XfaElement::kExclGroup)) return nullptr;
  const CXFA_Node* value = FindChildByElement(XfaElement::kValue);
  CXFA_Node* content = value ? value->first_child_ : nullptr;
  if (!content) return nullptr;
  if (IsMultiSelectChoiceList(*this)) content->WriteTextValue(XfaAttribute::kContentType, u"text/xml");
  return content->FindContentNode();
}

std::optional<CJXQ_WideString> CXFA_Node::ReadContent(bool by_script, bool use_template) {
  CXFA_Node* node = FindContentNode();
  if (!node) return std::nullopt;
  if (by_script) GetDocument().GetScriptContext()->AddRunScriptNode(*node);
  return node->ReadTextValue(XfaAttribute::kValue, false, use_template);
}

// Makes the data of a list hold one value for each line.
void CXFA_Node::WriteLinesToData(CJXQ_WideView value, XfaWrite how) {
  CXFA_Node* data = GetBoundDataNode();
  if (!data) return;
  std::vector<CJXQ_WideView> lines;
  while (!value.empty()) {
    const size_t end = std::min(value.find(u'\n'), value.size());
    lines.push_back(value.substr(0, end));
    value.remove_prefix(std::min(end + 1, value.size()));
  }
  while (data->TallyChildren(XfaElement::kDataValue) > static_cast<int>(lines.size())) {
    data->UnlinkChild(*data->FindChildByElement(XfaElement::kDataValue), true);
  }
  CXFA_Node* item = data->FindChildByElement(XfaElement::kDataValue);
  for (const CJXQ_WideView line : lines) {
    if (!item) {
      item = data->CreateNodeInPacket(XfaElement::kDataValue);
      if (!item) return;
      item->WriteTextValue(XfaAttribute::kName, u"value");
      item->GetOrCreateXmlNode();
      data->AppendChild(*item);
    }
    item->WriteValueAndXml(line, line, how);
    item = item->FindNextSiblingByElement(XfaElement::kDataValue);
  }
}

void CXFA_Node::WriteContent(CJXQ_WideView value, CJXQ_WideView formatted, XfaWrite how) {
  XfaWrite here = how;
  here.sync_data = false;
  if (IsContainer()) {
    const bool is_list = IsMultiSelectChoiceList(*this);
    CXFA_Node* holder = Is(XfaElement::kExclGroup) ? nullptr : GetProperty(XfaElement::kValue);
    if (holder) {
      CXFA_Node* content = holder->first_child_ ? holder->first_child_ : holder->AppendNew(XfaElement::kText);
      if (!content) return;
      if (is_list) content->WriteTextValue(XfaAttribute::kContentType, u"text/xml");
      content->WriteContent(value, formatted, here);
    }
    CXFA_Node* data = how.sync_data ? GetBoundDataNode() : nullptr;
    if (!data) return;
    if (is_list) {
      WriteLinesToData(value, here);
    } else {
      data->WriteContent(value, formatted, here);
    }
    XfaWrite others = here;
    others.by_script = true;
    for (CXFA_Node* other : data->CollectBoundNodes()) {
      if (other != this) other->WriteContent(value, value, others);
    }
    return;
  }

  if (GetObjectType() == XfaObjectType::kContentHolderNode) {
    if (Is(XfaElement::kExData) && GetTextOrEmpty(XfaAttribute::kContentType) == u"text/html") {
      WriteTextValue(XfaAttribute::kContentType, u"");
      while (first_child_) UnlinkChild(*first_child_, false);
    }
    if (CXFA_Node* leaf = GetOrCreateContentLeaf()) leaf->WriteContent(value, formatted, how);
    return;
  }
  if (!HoldsOwnText(*this)) return;

  if (how.sync_data && IsIn(xfa::kFormPacket) && GetObjectType() == XfaObjectType::kTextLeafNode) {
    const CXFA_Node* holder = parent_ ? parent_->parent_ : nullptr;
    const CXFA_Node* container = holder && holder->Is(XfaElement::kValue) ? holder->parent_ : nullptr;
    CXFA_Node* data = container && container->IsContainer() ? container->GetBoundDataNode() : nullptr;
    if (data) data->WriteContent(value, value, here);
  }
  WriteValueAndXml(value, formatted, here);
  if (how.sync_data && HasBoundNode()) {
    for (CXFA_Node* form_node : CollectBoundNodes()) form_node->WriteContent(value, value, here);
  }
}

void CXFA_Node::WriteValueAndXml(CJXQ_WideView value, CJXQ_WideView xml_value, XfaWrite how) {
  Store(XfaAttribute::kValue, CJXQ_WideString(value), how.notify, how.by_script);
  if (!MirrorsXml()) return;
  CFDE_XMLElement* element = GetXmlElement();
  if (!element || ValueIsXmlAttribute()) return MirrorText(XfaAttribute::kValue, xml_value);

  // Elements in a value give way to its new text, but come back when one of them gets a value of its own.
  auto& replaced = GetDocument().replaced_xml_;
  if (!ShowsChildValues() && element->GetFirstElement()) {
    std::vector<CFDE_XMLNode*>& children = replaced[this];
    while (CFDE_XMLNode* child = element->GetFirstChild()) {
      children.push_back(child);
      element->RemoveChildNode(*child);
    }
  }
  CFDE_XMLElement* parent = parent_ ? parent_->GetXmlElement() : nullptr;
  const auto kept = parent ? replaced.find(parent_) : replaced.end();
  if (kept != replaced.end()) {
    parent->DeleteChildren();
    for (CFDE_XMLNode* child : kept->second) parent->InsertBefore(*child, nullptr);
    replaced.erase(kept);
  }
  element->ReplaceText(xml_value);
}

int CXFA_Node::AddBoundNode(CXFA_Node& form_node) {
  if (std::ranges::find(bound_, &form_node) == bound_.end()) bound_.push_back(&form_node);
  return static_cast<int>(bound_.size());
}

int CXFA_Node::RemoveBoundNode(CXFA_Node& form_node) {
  std::erase(bound_, &form_node);
  return static_cast<int>(bound_.size());
}

CXFA_Node* CXFA_Node::GetBoundDataNode() const {
  return IsIn(xfa::kDatasetsPacket) || bound_.empty() ? nullptr : bound_[0];
}

void CXFA_Node::SetBoundDataNode(CXFA_Node* data) {
  bound_.clear();
  if (data) bound_.push_back(data);
}

void CXFA_Node::ClearBoundNodesInSubtree() {
  bound_.clear();
  for (CXFA_Node& node : Descendants()) node.bound_.clear();
}
