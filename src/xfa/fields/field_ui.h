#pragma once

// What kind of field it is, and what kind of value it holds. Each follows from the other where a form says
// only one.

#include <optional>

#include "xfa/locale/canonical_value.h"
#include "xfa/model/node.h"

namespace xfa {

struct FieldUi {
  CXFA_Node* node = nullptr;                    // the child of "ui"
  std::optional<XfaElement> content_type = {};  // of a field, the element of `node`; of a draw, what it shows
};

}  // namespace xfa

// Makes what the form leaves out. Nothing for a node that is neither field nor draw.
xfa::FieldUi ResolveFieldUi(CXFA_Node& node);

// The raw value, with the type that its element has; without one the value is null.
CXFA_CanonicalValue CreateFieldValue(CXFA_Node& field, IJXQ_LocaleMgr& locales);
