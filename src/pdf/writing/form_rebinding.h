#pragma once

#include "pdf/core/objects/fwd.h"
#include "pdf/page/fwd.h"

namespace pdf {

// Gives the form another stream with the same content. The objects in it stay the same.
void RebindForm(CJXQPDF_FormObject& form, CJXQPDF_Stream& stream);

}  // namespace pdf
