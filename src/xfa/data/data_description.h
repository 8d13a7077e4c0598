#pragma once

// Forms may describe the shape of their data, so that data which the form adds have it too.

#include "xfa/model/node.h"

// A new value or group in the data below `parent`. Null when the description has another kind of data under
// that name, or none at all.
CXFA_Node* CreateDescribedDataNode(CXFA_Node* parent, XfaElement element, CJXQ_WideView name);

// Tells the data which part of the description is theirs.
void LinkDataDescription(CXFA_Node& data, CXFA_Node& description);

bool IsInDescriptionNamespace(const CXFA_Node& data_group);
