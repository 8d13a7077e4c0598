#pragma once

// Do things that lie over each other come in painting order when they are read? For any sort of thing: an
// agent tells what there is to know about them.

#include <algorithm>
#include <cstdint>
#include <vector>

#include "layout/basics/orientation.h"

namespace layout {

template <class T>
class IJXQDFLR_TopologicalOrderAgent {
 public:
  virtual ~IJXQDFLR_TopologicalOrderAgent() = default;

  virtual CJXQDFLR_Rect GetBBox(const T& item) const = 0;
  virtual int GetIndex(const T& item) const = 0;  // in painting order
  // Returns whether it does not matter which comes first.
  virtual bool IsPairUnordered(const T& a, const T& b) const = 0;
  // Returns whether two with the same box were painted in one go.
  virtual bool IsGapCovered(const T& a, const T& b) const = 0;
};

// Returns whether they share a fifth of the smaller one.
bool OverlapSubstantially(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b);

// Returns which comes first. The head decides, then the start of the line; of two that begin in one corner,
// the outer one comes first.
bool IsBefore(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, const ReadingFrame& frame);
// The same, but what the smaller one has outside the larger does not count.
bool IsReadBefore(CJXQDFLR_Rect a, CJXQDFLR_Rect b, const ReadingFrame& frame);

enum class Precedence : uint8_t { kNone, kBefore, kAfter, kConflict };

// The agent must outlive it.
template <class T>
class CJXQDFLR_TopologicalOrderContext {
 public:
  CJXQDFLR_TopologicalOrderContext(const IJXQDFLR_TopologicalOrderAgent<T>& agent,
                                   BlockOrientation orientation)
      : agent_(agent), frame_(orientation) {}

  // Returns where `a` stands to `b`, if place and painting order agree.
  Precedence Relate(const T& a, const T& b) const {
    if (agent_.IsPairUnordered(a, b)) return Precedence::kNone;
    const CJXQDFLR_Rect box_a = agent_.GetBBox(a), box_b = agent_.GetBBox(b);
    if (box_a == box_b) return agent_.IsGapCovered(a, b) ? Precedence::kNone : Precedence::kConflict;
    if (IsReadBefore(box_a, box_b, frame_))
      return PaintedBefore(b, a) ? Precedence::kConflict : Precedence::kBefore;
    return PaintedBefore(a, b) ? Precedence::kConflict : Precedence::kAfter;
  }

  // Orders by place where that matters, else in painting order. This is no strict weak order: only for
  // std::stable_sort.
  bool Less(const T& a, const T& b) const {
    if (agent_.IsPairUnordered(a, b)) return PaintedBefore(a, b);
    const CJXQDFLR_Rect box_a = agent_.GetBBox(a), box_b = agent_.GetBBox(b);
    return box_a == box_b ? agent_.IsGapCovered(a, b) && PaintedBefore(a, b)
                          : IsReadBefore(box_a, box_b, frame_);
  }

 private:
  bool PaintedBefore(const T& a, const T& b) const { return agent_.GetIndex(a) < agent_.GetIndex(b); }

  const IJXQDFLR_TopologicalOrderAgent<T>& agent_;
  const ReadingFrame frame_;
};

template <class T>
struct CJXQLR_AdjacencyTableNode {
  T value;
  int in_degree = 0;
  std::vector<size_t> successors{};
};

// The graph of what must come before what.
template <class T>
class CJXQLR_AdjacencyTable {
 public:
  using Node = CJXQLR_AdjacencyTableNode<T>;

  // Compares it with all that are there. False, and nothing changes, at a conflict.
  bool AddElement(const T& value, const CJXQDFLR_TopologicalOrderContext<T>& context) {
    if (std::ranges::count(nodes_, value, &Node::value) > 0) return true;
    Node added{value};
    std::vector<size_t> predecessors;
    for (size_t index = 0; index < nodes_.size(); ++index) {
      const Precedence precedence = context.Relate(nodes_[index].value, value);
      if (precedence == Precedence::kConflict) return false;
      if (precedence == Precedence::kBefore) predecessors.push_back(index);
      if (precedence == Precedence::kAfter) added.successors.push_back(index);
    }
    for (const size_t index : predecessors) nodes_[index].successors.push_back(nodes_.size());
    for (const size_t index : added.successors) ++nodes_[index].in_degree;
    added.in_degree = static_cast<int>(predecessors.size());
    nodes_.push_back(std::move(added));
    return true;
  }

  // Only things that share their painting index can form a circle.
  bool IsAcyclic() const {
    std::vector<int> waits_for;
    std::vector<const Node*> ordered;
    for (const Node& node : nodes_) {
      waits_for.push_back(node.in_degree);
      if (node.in_degree == 0) ordered.push_back(&node);
    }
    for (size_t done = 0; done < ordered.size(); ++done) {
      for (const size_t index : ordered[done]->successors) {
        if (--waits_for[index] == 0) ordered.push_back(&nodes_[index]);
      }
    }
    return ordered.size() == nodes_.size();
  }

 private:
  std::vector<Node> nodes_;
};

}  // namespace layout
