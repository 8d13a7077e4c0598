#pragma once

#include <vector>

#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

namespace editors {

// Returns the properties of the marks around an object that give a text to be read in place of what is shown
// (ISO 32000-1, 14.9.4).
std::vector<const CJXQPDF_Dictionary*> ActualTextsOf(const CJXQPDF_PageObject& object);

}  // namespace editors
