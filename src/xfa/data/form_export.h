#pragma once

// The form as XML text again: what scripts save, and what a file keeps of a form's state.

#include "xfa/model/node.h"

// The whole form packet for its root, else the node with all below it. Values that the data hold are left out
// of a whole packet, and so are passwords.
CJXQ_WideString SaveFormXml(CXFA_Node& node);

// Tells in the XML of the data which of its empty elements are groups.
void MarkDataGroups(CXFA_Node& data);
