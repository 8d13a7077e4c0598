/*
 * Steps through a container one node at a time: leading bookends, then each child's breaks before,
 * its box and its breaks after, then trailing bookends. Advance chooses the next search from the
 * current stage, and the searches record what they find through SetCurrent. Children that may not
 * split and stay with their next sibling are passed twice: if A and B do and C does not, A and B
 * come as kKeep, then A, B and C as kContainer. The first node is there after one call of Advance.
 */
#include "xfa/layout/child_walk.h"

#include "xfa/layout/box_sizes.h"

using enum XfaElement;

// False for null, so storing the end as a null node with kDone also gives Advance its false
// result.
bool ChildWalk::SetCurrent(CXFA_Node* node, Stage stage) {
  current_ = node;
  stage_ = stage;
  return node;
}

bool ChildWalk::FindBreak(CXFA_Node* from, Stage stage) {
  const bool before = stage == Stage::kBreakBefore;
  for (CXFA_Node* node = from; node; node = node->GetNextSibling()) {
    const bool is_old_break =
        node->Is(kBreak) &&
        node->GetEnumOrUnknown(before ? XfaAttribute::kBefore : XfaAttribute::kAfter) != XfaEnum::kAuto;
    if (is_old_break || node->Is(before ? kBreakBefore : kBreakAfter)) return SetCurrent(node, stage);
  }
  return false;
}

bool ChildWalk::FindBookend(CXFA_Node* from, Stage stage) {
  for (CXFA_Node* node = from; node; node = node->GetNextSibling()) {
    if (node->Is(kBookend) || node->Is(kBreak)) return SetCurrent(node, stage);
  }
  return false;
}

void ChildWalk::StartKeepChain() {
  chain_head_ = current_;
  stage_ = Stage::kKeep;
}

bool ChildWalk::ReturnToChainHead() {
  CXFA_Node* const head = std::exchange(chain_head_, nullptr);
  chain_tail_ = nullptr;
  // From now on breaks within the chain are not searched for, since the first pass has already
  // reported them.
  in_returned_chain_ = true;
  return SetCurrent(head, Stage::kContainer);
}

bool ChildWalk::BreakAfter(CXFA_Node& child) {
  if (!in_returned_chain_ && FindBreak(child.GetFirstChild(), Stage::kBreakAfter)) return true;
  return NextContainer(&child);
}

bool ChildWalk::Advance() {
  switch (stage_) {
    case Stage::kStart:
      return FindBookend(container_.GetFirstChild(), Stage::kLeader) || NextContainer(nullptr);
    case Stage::kLeader:
      return FindBookend(current_->GetNextSibling(), Stage::kLeader) || NextContainer(nullptr);
    case Stage::kBreakBefore: {
      CXFA_Node& child = *current_->GetParent();
      if (!in_returned_chain_ && FindBreak(current_->GetNextSibling(), Stage::kBreakBefore)) return true;
      if (chain_head_ && &child == chain_tail_) return ReturnToChainHead();
      if (chain_head_) return BreakAfter(child);
      return SetCurrent(&child, Stage::kContainer);
    }
    case Stage::kKeep:
    case Stage::kContainer:
      return BreakAfter(*current_);
    case Stage::kBreakAfter:
      return FindBreak(current_->GetNextSibling(), Stage::kBreakAfter) ||
             NextContainer(current_->GetParent());
    case Stage::kTrailer:
      return FindBookend(current_->GetNextSibling(), Stage::kTrailer) || SetCurrent(nullptr, Stage::kDone);
    case Stage::kDone:
      break;
  }
  return false;
}

bool ChildWalk::NextContainer(const CXFA_Node* after) {
  CXFA_Node* child = after ? xfa::NextContainerSibling(*after) : xfa::FirstContainerChild(container_);
  // Leaders and trailers have their places already.
  while (child && child->TestFlag(kNodeLayoutMade)) child = xfa::NextContainerSibling(*child);
  if (!child) {
    // The last child may ask to stay with a sibling that does not exist. The chain has no tail
    // then, but must still be laid out.
    if (chain_head_) return ReturnToChainHead();
    return FindBookend(container_.GetFirstChild(), Stage::kTrailer) || SetCurrent(nullptr, Stage::kDone);
  }

  bool ends_chain = false;
  if (xfa::HasKeepWith(*child, XfaRelative::kNextSibling) && child->ComputeKeepIntact() != XfaEnum::kNone) {
    if (!chain_head_ && !in_returned_chain_) chain_head_ = child;
  } else if (chain_head_) {
    chain_tail_ = child;
    return FindBreak(child->GetFirstChild(), Stage::kBreakBefore) || ReturnToChainHead();
  } else if (std::exchange(in_returned_chain_, false)) {
    // This is the tail on the second pass. Its breaks before are known from the first one, but
    // clearing the flag lets its breaks after be found.
    ends_chain = true;
  }
  if (!in_returned_chain_ && !ends_chain && FindBreak(child->GetFirstChild(), Stage::kBreakBefore))
    return true;
  return SetCurrent(child, chain_head_ ? Stage::kKeep : Stage::kContainer);
}
