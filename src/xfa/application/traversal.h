#pragma once

#include "xfa/fwd.h"

namespace xfa {

// The field to which the form itself leads from this one; null if it does not say.
CXFA_Node* FollowTraversal(CXFA_Node& field);

}  // namespace xfa
