#pragma once

#include "pdf/core/objects/fwd.h"

// Returns whether this is a signature field that has been signed. With `try_parent`, a mere widget stands for
// its field.
bool IsSignatureDict(const CJXQPDF_Dictionary* dictionary, bool try_parent = false);
