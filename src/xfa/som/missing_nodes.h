#pragma once

// Data nodes that a binding names but the data lack.

#include <optional>

#include "xfa/model/node.h"
#include "xfa/som/som_resolver.h"

namespace xfa {

struct MissingNodes {
  XfaElement element = XfaElement::kDataValue;  // of the last step; those before it are groups
  CXFA_Node* parent = nullptr;                  // null: nothing is to be made
  int count = 0;
  SomResult::Type outcome = SomResult::Type::kCreatedOne;

  // Decides whether the form node needs a group or a value.
  void SetElementFor(const CXFA_Node* bind_item);
  void TakeCount(const SomStep& step);
  // Makes the nodes that the step names below the parent; the last one becomes the next step's parent. False
  // if none could be made.
  bool Create(const SomStep& step, bool is_last);
};

}  // namespace xfa
