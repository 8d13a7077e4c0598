#pragma once

#include "pdf/edit/text/records.h"
#include "pdf/edit/text_format.h"

namespace pdf {

// Gives a word a property that no font has a say in. Answers whether that changed anything.
bool AssignProperty(TextProperty property, const CJXQPVT_WordProps& wanted, CJXQPVT_WordProps& props);

}  // namespace pdf
