/*
 * Keeps boxes in two independent structures: the tree of parents and siblings, and a doubly linked
 * chain of the pieces into which one box is cut. Moving a box in the tree leaves its chain as it
 * was, and the other way round. A box's position is stored relative to its parent and becomes a
 * page position by walking up to the page area; the same walk finds the page of an item.
 */
#include "xfa/layout/layout_item.h"

#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"

namespace {

// The search starts at the parent. A box whose ancestors are all content has not been put on a
// page yet, so its height may still change.
bool StandsInArea(const CXFA_LayoutItem& item) {
  CXFA_LayoutItem* above = item.GetParent();
  while (above && !above->AsContainer()) above = above->GetParent();
  return above;
}

}  // namespace

void CXFA_LayoutItem::DetachChild(CXFA_LayoutItem& child) {
  if (child.parent_ == this) Unlink(child);
}

void CXFA_LayoutItem::LinkBefore(CXFA_LayoutItem& child, CXFA_LayoutItem* before) {
  // Happens when the first child is prepended again. Once detached, it could not serve as the
  // place before which to link.
  if (&child == before) return;
  if (child.parent_) child.parent_->DetachChild(child);
  Link(child, before);
}

void CXFA_LayoutItem::AppendChild(CXFA_LayoutItem& child) { LinkBefore(child, nullptr); }
void CXFA_LayoutItem::PrependChild(CXFA_LayoutItem& child) { LinkBefore(child, first_child_); }
void CXFA_LayoutItem::InsertAfter(CXFA_LayoutItem& before, CXFA_LayoutItem& child) {
  // If the child already follows `before`, it is itself the `next_` passed on, and LinkBefore
  // leaves it there. If `before` has another parent, the child stays where it was.
  if (before.parent_ == this && &before != &child) LinkBefore(child, before.next_);
}

IXFA_LayoutPage* CXFA_LayoutItem::GetPageOfItem() {
  for (CXFA_LayoutItem* item = this; item; item = item->parent_) {
    if (item->GetFormNode().Is(XfaElement::kPageArea)) return item->AsContainer();
  }
  return nullptr;
}

int CXFA_ContainerLayoutItem::IndexOfPage() const {
  const IXFA_DocLayout& layout = *GetFormNode().GetDocument().EnsureLayoutProcessor();
  // The guess saves a scan over all pages; the scan is needed when the page no longer has the
  // index at which it was made.
  if (layout.GetPageAt(likely_index) == this) return likely_index;
  for (int i = 0; i < layout.GetPageCount(); ++i) {
    if (layout.GetPageAt(i) == this) return i;
  }
  return -1;
}

CJXQ_PointF CXFA_ContainerLayoutItem::GetPageDimensions() const {
  const CXFA_Node* medium = GetFormNode().FindChildByElement(XfaElement::kMedium);
  if (!medium) return {};
  const float short_side = medium->GetPointsOrZero(XfaAttribute::kShort);
  const float long_side = medium->GetPointsOrZero(XfaAttribute::kLong);
  const bool is_landscape = medium->GetEnumOrUnknown(XfaAttribute::kOrientation) == XfaEnum::kLandscape;
  return is_landscape ? CJXQ_PointF{long_side, short_side} : CJXQ_PointF{short_side, long_side};
}

CXFA_ContentLayoutItem::~CXFA_ContentLayoutItem() { UnlinkPiece(); }

CXFA_ContentLayoutItem* CXFA_ContentLayoutItem::GetFirstPiece() {
  CXFA_ContentLayoutItem* piece = this;
  while (piece->previous_piece_) piece = piece->previous_piece_;
  return piece;
}
CXFA_ContentLayoutItem* CXFA_ContentLayoutItem::GetLastPiece() {
  CXFA_ContentLayoutItem* piece = this;
  while (piece->next_piece_) piece = piece->next_piece_;
  return piece;
}

void CXFA_ContentLayoutItem::UnlinkPiece() {
  if (previous_piece_) previous_piece_->next_piece_ = next_piece_;
  if (next_piece_) next_piece_->previous_piece_ = previous_piece_;
  // The neighbours now point at each other, so a deleted piece leaves no pointer to itself in the
  // chain.
  previous_piece_ = next_piece_ = nullptr;
  height_of_earlier_.reset();
}

// A field may go on over thousands of pages: only the pieces since the last known sum are added up.
float CXFA_ContentLayoutItem::GetHeightOfEarlierPieces() const {
  const CXFA_ContentLayoutItem* piece = this;
  while (piece->previous_piece_ && !piece->height_of_earlier_) piece = piece->previous_piece_;
  float height = piece->height_of_earlier_.value_or(0.0f);
  bool is_final = true;
  // With pieces of 300, 500 and 200 points, the third gets 0 + 300 + 500 = 800. If that was
  // stored, a fourth piece starts from it and adds just 200.
  for (; piece != this; piece = piece->next_piece_) {
    height += piece->box.height;
    // From the first piece that is not in an area yet, sums are no longer stored, as they contain
    // a height that may change.
    is_final = is_final && StandsInArea(*piece);
    if (is_final) piece->next_piece_->height_of_earlier_ = height;
  }
  return height;
}

void CXFA_ContentLayoutItem::LinkAfter(CXFA_ContentLayoutItem& other) {
  if (&other == this) return;
  // This must come before `next_piece_` is read: if `other` already is the next piece, unlinking
  // it changes that pointer.
  other.UnlinkPiece();
  other.previous_piece_ = this;
  other.next_piece_ = next_piece_;
  if (next_piece_) next_piece_->previous_piece_ = &other;
  next_piece_ = &other;
}

xfa::Box CXFA_ContentLayoutItem::GetItemRect(bool relative) const {
  xfa::Box result = box;
  if (relative) return result;
  // A box at x 10, in a subform at x 20 with a left inset of 5, in a content area at x 36, stands
  // at 71 on the page. The item's own margins are not added.
  for (CXFA_LayoutItem* parent = GetParent(); parent; parent = parent->GetParent()) {
    const CXFA_Node& node = parent->GetFormNode();
    if (node.Is(XfaElement::kPageArea)) break;
    if (const CXFA_ContentLayoutItem* content = parent->AsContent()) {
      result.x += content->box.x;
      result.y += content->box.y;
      if (const CXFA_Node* margin = node.FindChildByElement(XfaElement::kMargin)) {
        result.x += margin->GetPointsOrZero(XfaAttribute::kLeftInset);
        result.y += margin->GetPointsOrZero(XfaAttribute::kTopInset);
      }
    } else if (node.Is(XfaElement::kContentArea)) {
      result.x += node.GetPointsOrZero(XfaAttribute::kX);
      result.y += node.GetPointsOrZero(XfaAttribute::kY);
    }
  }
  return result;
}
