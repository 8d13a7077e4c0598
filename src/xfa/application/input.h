#pragma once

#include "xfa/fwd.h"
#include "xfa/model/schema_ids.h"

namespace xfa {

XfaElement KindOf(CXFA_Node& field);  // of its "ui"
bool TakesText(XfaElement kind);      // from the keyboard

}  // namespace xfa
