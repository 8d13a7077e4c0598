#pragma once

#include "xfa/model/node.h"

// Nodes of a template may name another one ("use", "usehref") from which they take what they do not say
// themselves. Fills that in, everywhere below the template's root.
void ApplyPrototypes(CXFA_Node& form_template);
