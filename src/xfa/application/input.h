#pragma once

#include "xfa/fwd.h"
#include "xfa/model/schema_ids.h"

namespace xfa {

XfaElement KindOf(CXFA_Node& field);   // of its "ui"
bool TakesText(XfaElement kind);       // from the keyboard
bool MayEdit(const CXFA_Node& field);  // neither it nor anything around it is locked

}  // namespace xfa
