#pragma once

// The order in which a container's children are laid out, with the breaks and bookends between them.

#include "xfa/model/node.h"

class ChildWalk {
 public:
  enum class Stage {
    kStart,
    kLeader,       // a bookend
    kBreakBefore,  // the current node is a break in the child to come
    kKeep,         // a child whose neighbours must be known before it is laid out
    kContainer,
    kBreakAfter,
    kTrailer,
    kDone
  };

  explicit ChildWalk(CXFA_Node& container) : container_(container) {}

  bool Advance();  // false at the end
  Stage GetStage() const { return stage_; }
  bool IsDone() const { return stage_ == Stage::kDone; }
  CXFA_Node* Current() const { return current_; }

  // Lays the current child out only after those that stay with it are known.
  void StartKeepChain();

 private:
  bool SetCurrent(CXFA_Node* node, Stage stage);
  bool FindBreak(CXFA_Node* from, Stage stage);
  bool FindBookend(CXFA_Node* from, Stage stage);
  bool BreakAfter(CXFA_Node& child);
  bool NextContainer(const CXFA_Node* after);
  bool ReturnToChainHead();

  CXFA_Node& container_;
  CXFA_Node* current_ = nullptr;  // null before the first and behind the last one
  Stage stage_ = Stage::kStart;

  // Children that stay together. The walk first passes over all of them for their breaks, then returns.
  CXFA_Node* chain_head_ = nullptr;
  CXFA_Node* chain_tail_ = nullptr;
  bool in_returned_chain_ = false;
};
