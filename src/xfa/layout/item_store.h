#pragma once

// Owns the boxes of a form. Each layout takes the boxes of the one before, node by node, so that what the
// application keeps for a box lasts; what a layout does not place is deleted at its end.

#include <memory>
#include <unordered_map>
#include <vector>

#include "xfa/layout/layout_item.h"

class LayoutItemStore {
 public:
  explicit LayoutItemStore(XfaNotifyHandler& host) : host_(host) {}
  ~LayoutItemStore();

  void BeginLayout();
  // The next piece of the node. Null for a node that has no box.
  CXFA_ContentLayoutItem* MakePiece(CXFA_Node& node);
  void EndLayout();

 private:
  struct Pieces {
    std::vector<CXFA_ContentLayoutItem*> old;  // the first one is the last
    CXFA_ContentLayoutItem* last = nullptr;
  };

  void Delete(std::unique_ptr<CXFA_ContentLayoutItem> item);

  XfaNotifyHandler& host_;
  std::vector<std::unique_ptr<CXFA_ContentLayoutItem>> items_;
  std::unordered_map<const CXFA_Node*, Pieces> pieces_;  // while a layout runs
};
