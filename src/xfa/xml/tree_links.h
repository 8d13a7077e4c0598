#pragma once

namespace xfa {

// A node's place in a tree. `Node` derives from this; others own the nodes.
template <class Node>
class TreeLinks {
 public:
  Node* GetParent() const { return parent_; }
  Node* GetFirstChild() const { return first_child_; }
  Node* GetLastChild() const { return last_child_; }
  Node* GetPreviousSibling() const { return previous_; }
  Node* GetNextSibling() const { return next_; }

  bool IsAtOrBelow(const Node& ancestor) const {
    const TreeLinks* node = this;
    while (node && node != &ancestor) node = node->parent_;
    return node;
  }
  // Returns the next node in document order, null behind the last one below `root`. Without `enter`, this
  // node's own children are passed over.
  Node* GetNextInOrder(const Node& root, bool enter = true) const {
    if (enter && first_child_) return first_child_;
    for (const TreeLinks* node = this; node && node != &root; node = node->parent_) {
      if (node->next_) return node->next_;
    }
    return nullptr;
  }

 protected:
  // Links a child that has no parent. Null means the end.
  void Link(Node& child, Node* before) {
    child.parent_ = static_cast<Node*>(this);
    child.next_ = before;
    child.previous_ = before ? before->previous_ : last_child_;
    (child.previous_ ? child.previous_->next_ : first_child_) = &child;
    (before ? before->previous_ : last_child_) = &child;
  }
  void Unlink(Node& child) {
    (child.previous_ ? child.previous_->next_ : first_child_) = child.next_;
    (child.next_ ? child.next_->previous_ : last_child_) = child.previous_;
    child.parent_ = child.previous_ = child.next_ = nullptr;
  }

  Node* parent_ = nullptr;
  Node* first_child_ = nullptr;
  Node* last_child_ = nullptr;
  Node* previous_ = nullptr;
  Node* next_ = nullptr;
};

}  // namespace xfa
