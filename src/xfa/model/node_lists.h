#pragma once

// Collections of nodes, as scripts see them. The document keeps them (XfaDocument::Keep).

#include <vector>

#include "xfa/model/node.h"

class CXFA_NodeList : public CXFA_Object {
 public:
  explicit CXFA_NodeList(XfaDocument& document)
      : CXFA_Object(document, XfaObjectType::kNodeList, XfaElement::kNodeList) {}

  virtual int GetLength() const = 0;
  virtual bool Append(CXFA_Node& node) = 0;
  virtual bool Insert(CXFA_Node& node, CXFA_Node* before) = 0;  // null: at the end
  virtual bool Remove(CXFA_Node& node) = 0;
  virtual CXFA_Node* Item(int index) const = 0;  // null outside the list
};

// A list of its own: changing it changes no tree.
class CXFA_ArrayNodeList final : public CXFA_NodeList {
 public:
  explicit CXFA_ArrayNodeList(XfaDocument& document, std::vector<CXFA_Node*> nodes = {})
      : CXFA_NodeList(document), nodes_(std::move(nodes)) {}

  void SetArray(const std::vector<CXFA_Node*>& nodes);  // an empty one changes nothing
  int GetLength() const override { return static_cast<int>(nodes_.size()); }
  bool Append(CXFA_Node& node) override;
  bool Insert(CXFA_Node& node, CXFA_Node* before) override;
  bool Remove(CXFA_Node& node) override;
  CXFA_Node* Item(int index) const override;

 private:
  std::vector<CXFA_Node*> nodes_;
};

// The children of a node as they are now; of a subform, only its content.
class CXFA_AttachNodeList final : public CXFA_NodeList {
 public:
  CXFA_AttachNodeList(XfaDocument& document, CXFA_Node& node) : CXFA_NodeList(document), node_(node) {}

  int GetLength() const override;
  bool Append(CXFA_Node& node) override { return Insert(node, nullptr); }
  bool Insert(CXFA_Node& node, CXFA_Node* before) override;
  bool Remove(CXFA_Node& node) override;
  CXFA_Node* Item(int index) const override;

 private:
  bool SkipsProperties() const { return node_.Is(XfaElement::kSubform); }

  CXFA_Node& node_;
};
