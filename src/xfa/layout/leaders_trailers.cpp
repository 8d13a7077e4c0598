// Subforms that the layout adds: at the foot of a page that is full, on top of the next one.

#include <algorithm>

#include "xfa/fields/property_views.h"
#include "xfa/layout/node_layouter.h"
#include "xfa/model/document.h"

CXFA_ContentLayoutItem* xfa::FirstContent(const CXFA_LayoutItem& parent) {
  return parent.GetFirstChild() ? parent.GetFirstChild()->AsContent() : nullptr;
}

void xfa::ReleaseFromData(CXFA_Node& top) {
  for (CXFA_Node* node = &top; node; node = node->GetNextInOrder(top)) {
    // The link goes both ways, so it is undone on both sides, else the data would still list a
    // node that has left it.
    if (CXFA_Node* const data = node->GetBoundDataNode()) {
      data->RemoveBoundNode(*node);
      node->SetBoundDataNode(nullptr);
    }
    node->ChangeFlag(kNodeUnmerged, true);
  }
}

void xfa::DiscardGeneratedNode(CXFA_Node* node) {
  if (!node) return;
  // The data is released first, while the node still stands in the form. A node without a parent
  // is released and nothing more.
  ReleaseFromData(*node);
  if (node->GetParent()) node->GetParent()->UnlinkChild(*node, true);
}

// Asking already counts, so call it once for each leader or trailer wanted. With a maximum of 2,
// the first two calls return true and the third false. A negative maximum means no limit, and
// nothing is counted then.
bool CXFA_NodeLayouter::CountLeaderOrTrailer(CXFA_Node* node) {
  if (!node) return false;
  // All nodes made from one template share its count.
  const CXFA_Node* const form_template = node->GetTemplateNode() ? node->GetTemplateNode() : node;
  CXFA_Node* const occur = form_template->FindChildByElement(XfaElement::kOccur);
  const int max = CXFA_OccurData(occur).GetOccurMax();
  if (max < 0) return true;
  int& count = made_count_[form_template];
  if (count >= max) return false;
  ++count;
  return true;
}

void CXFA_NodeLayouter::QueuePending(CXFA_Node& node, bool counts_height) {
  pending_.push_back(&node);
  // There is one flag for the whole queue, so the latest call decides for the nodes queued before
  // it too.
  pending_counts_height_ = counts_height;
}

float CXFA_NodeLayouter::PlacePendingItems() {
  // If the node has no box, the queue stays as it is.
  if (pending_.empty() || !MakeItem()) return 0;
  float height = 0;
  for (CXFA_Node* const node : std::exchange(pending_, {})) {
    // Without pages, a leader is laid out in one go and cannot overflow itself.
    CXFA_NodeLayouter layouter(*node, items_);
    layouter.Layout();
    CXFA_ContentLayoutItem* const item = layouter.TakeItem();
    if (!item) continue;
    PlaceLeaderOnTop(*item);
    if (pending_counts_height_) height += item->box.height;
  }
  return height;
}

float CXFA_NodeLayouter::PlaceKeepItems() {
  if (keep_items_.empty() || !MakeItem()) return 0;
  float height = 0;
  const std::vector<CXFA_ContentLayoutItem*> items = std::exchange(keep_items_, {});
  // Backwards, because each box goes above those placed before it; so they end up in their old
  // order.
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    if ((*item)->GetParent()) continue;  // it has stayed on the page before
    PlaceLeaderOnTop(**item);
    height += (*item)->box.height;
  }
  return height;
}

void CXFA_NodeLayouter::PlaceLeaderOnTop(CXFA_ContentLayoutItem& leader) {
  if (xfa::IsRowLayout(leader.GetFormNode())) PlaceRowCells(leader, column_widths_);
  // A leader 20 points high moves boxes at y 0 and 50 to 20 and 70, and the whole box grows by 20.
  for (CXFA_LayoutItem* item = item_->GetFirstChild(); item; item = item->GetNextSibling()) {
    if (item->AsContent()) item->AsContent()->box.y += leader.box.height;
  }
  const xfa::Insets insets = xfa::GetInsets(node_);
  leader.box.y = 0;
  // In a box 500 wide with insets of 20, a leader 300 wide leaves 180 to share out. One wider than
  // the inner width would get a negative x, which is raised to 0.
  leader.box.x = std::max(
      xfa::ShareBefore(leader.GetFormNode(), item_->box.width - insets.Width() - leader.box.width), 0.0f);
  item_->box.height += leader.box.height;
  item_->PrependChild(leader);
}

bool CXFA_NodeLayouter::TrailerNeedsOwnRow(const CXFA_ContentLayoutItem* trailer) const {
  return trailer && (xfa::GetLayoutOf(node_) == XfaEnum::kTb || last_row_room_ <= trailer->box.width);
}

void CXFA_NodeLayouter::PlaceTrailer(CXFA_ContentLayoutItem& trailer) {
  if (xfa::IsRowLayout(trailer.GetFormNode())) PlaceRowCells(trailer, column_widths_);
  if (TrailerNeedsOwnRow(&trailer)) {
    const xfa::Insets insets = xfa::GetInsets(node_);
    // The height of the box includes both insets, while y counts from inside the margins: a box
    // 200 high with insets of 30 puts the trailer at 170.
    trailer.box.y = std::max(item_->box.height - insets.Height(), 0.0f);
    trailer.box.x = std::max(
        xfa::ShareBefore(trailer.GetFormNode(), item_->box.width - insets.Width() - trailer.box.width), 0.0f);
    item_->box.height += trailer.box.height;
  } else {
    // In the last row, the trailer stands right of what is there, and the box grows in width
    // instead of height.
    trailer.box.x = last_row_width_;
    trailer.box.y = last_row_y_;
    item_->box.width += trailer.box.width;
  }
  item_->AppendChild(trailer);
}
