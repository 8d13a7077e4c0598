/*
 * Owns the layout boxes and reuses them from one layout to the next, so a node that needs no more
 * pieces than before gets its old objects back. BeginLayout must run first: it gathers the old
 * pieces by node and takes all links apart. MakePiece then hands them out and chains them again.
 * EndLayout deletes the boxes that no page holds and writes the heights that pieces need to know
 * of each other.
 */
#include "xfa/layout/item_store.h"

#include <algorithm>

#include "xfa/model/host.h"
#include "xfa/model/node.h"

LayoutItemStore::~LayoutItemStore() {
  // The nodes must still exist here, since their pointers to the boxes are cleared.
  for (const auto& item : items_) item->GetFormNode().SetLayoutItem(nullptr);
}

void LayoutItemStore::BeginLayout() {
  pieces_.clear();
  for (const auto& item : items_) {
    if (item->GetPreviousPiece()) continue;
    Pieces& pieces = pieces_[&item->GetFormNode()];
    for (CXFA_ContentLayoutItem* piece = item.get(); piece; piece = piece->GetNextPiece())
      pieces.old.push_back(piece);
    // Reversed so that pop_back hands out the first piece first.
    std::ranges::reverse(pieces.old);
  }
  // This needs a second loop, since unlinking would break the chains that the first one follows.
  for (const auto& item : items_) {
    item->GetFormNode().SetLayoutItem(nullptr);
    item->UnlinkPiece();
    if (item->GetParent()) item->GetParent()->DetachChild(*item);
  }
}

CXFA_ContentLayoutItem* LayoutItemStore::MakePiece(CXFA_Node& node) {
  Pieces& pieces = pieces_[&node];
  CXFA_ContentLayoutItem* item = nullptr;
  if (!pieces.old.empty()) {
    item = pieces.old.back();
    pieces.old.pop_back();
  } else {
    item = host_.CreateLayoutItem(node);
    if (!item) return nullptr;
    items_.emplace_back(item);
  }
  item->box = {};
  if (pieces.last) {
    pieces.last->LinkAfter(*item);
  } else {
    node.SetLayoutItem(item);
  }
  pieces.last = item;
  return item;
}

void LayoutItemStore::Delete(std::unique_ptr<CXFA_ContentLayoutItem> item) {
  host_.OnLayoutItemRemoved(*item);
  CXFA_Node& node = item->GetFormNode();
  if (node.GetLayoutItem() == item.get()) node.SetLayoutItem(item->GetNextPiece());
  while (item->GetFirstChild()) item->DetachChild(*item->GetFirstChild());
  if (item->GetParent()) item->GetParent()->DetachChild(*item);
}

void LayoutItemStore::EndLayout() {
  pieces_.clear();
  // Whatever stands on a page stays.
  std::unordered_map<const CXFA_LayoutItem*, bool> is_placed;
  is_placed.reserve(items_.size());
  const auto find_out = [&](CXFA_LayoutItem* item) {
    std::vector<const CXFA_LayoutItem*> way;
    bool placed = false;
    for (; item; item = item->GetParent()) {
      if (const auto known = is_placed.find(item); known != is_placed.end()) {
        placed = known->second;
        break;
      }
      way.push_back(item);
      if (item->AsContainer()) {
        placed = true;
        break;
      }
    }
    for (const CXFA_LayoutItem* passed : way) is_placed[passed] = placed;
    return placed;
  };
  std::vector<std::unique_ptr<CXFA_ContentLayoutItem>> unused;
  std::erase_if(items_, [&](auto& item) {
    if (find_out(item.get())) return false;
    // Set aside, not yet deleted, because the search may still climb through this box as the
    // parent of another.
    unused.push_back(std::move(item));
    return true;
  });
  for (auto& item : unused) Delete(std::move(item));
  for (const auto& item : items_) {
    if (item->GetPreviousPiece()) continue;
    float height = 0;
    for (CXFA_ContentLayoutItem* piece = item.get(); piece; piece = piece->GetNextPiece()) {
      // Pieces of 100 and 60 get 0 and 100 above them, and both get 160 as the whole.
      piece->height_above = height;
      height += piece->box.height;
    }
    for (CXFA_ContentLayoutItem* piece = item.get(); piece; piece = piece->GetNextPiece())
      piece->whole_height = height;
  }
}
