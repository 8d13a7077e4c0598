#pragma once

// Form nodes bound to their data, and values carried between the two.

#include <optional>

#include "xfa/model/node.h"

enum class XfaTransfer { kDataToForm, kFormToData };

void BindFormToData(CXFA_Node& form_node, CXFA_Node& data, XfaTransfer transfer);

// Writes the text into the content of a "value"; `element` is made where there is none. Without an element
// nothing is made.
void SetFormValueText(CXFA_Node& value, CJXQ_WideView text, std::optional<XfaElement> element);
