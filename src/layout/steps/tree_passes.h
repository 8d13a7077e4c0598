#pragma once

// Visits of the structure tree that can pause between any two elements: each is a stage for RunStages.

#include <deque>
#include <span>
#include <string_view>

#include "base/function_ref.h"
#include "layout/basics/edition.h"
#include "layout/basics/run_stages.h"
#include "layout/elements/fwd.h"

namespace layout {

enum class Visit : uint8_t {
  kDescend,  // to the children that the element has after the visit
  kSkip,     // not to its children
  kAgain,    // the visit has changed the element, which is to be visited once more
};

// One pass, level by level, from the root on. Elements retired while they wait are left out.
class TreeWalk {
 public:
  // Visits one element. After kDone the walk is ready for another pass.
  StageResult Next(CJXQDFLR_StructureElement& root,
                   base::FunctionRef<Visit(CJXQDFLR_StructureElement&)> visit);
  // Serves a visit that moves children to where the pass has already been: they are visited all the same.
  void Add(CJXQDFLR_StructureElement& element) { queue_.push_back(&element); }

 private:
  std::deque<CJXQDFLR_StructureElement*> queue_;
  int repeats_ = 0;  // of the element in front
};

struct TreePass {
  std::string_view name;
  Visit (*visit)(CJXQDFLR_StructureElement&);
  Editions editions = kBothEditions;
};

// Several passes, one after the other.
class TreePasses {
 public:
  // Visits one element.
  StageResult Next(CJXQDFLR_StructureElement& root, std::span<const TreePass> passes);

 private:
  TreeWalk walk_;
  size_t pass_ = 0;
};

}  // namespace layout
