#pragma once

#include "pdf/page/fwd.h"

namespace pdf {

enum class Editable {
  Yes,
  NotRead,  // part of the content can't be read, and would be lost when the page is written
  TooMuch,  // so is what a limit cut off; or the fonts ask for too much work
};

// Returns whether an editor may open a page, whose content this reads. Editing has the limits that reading
// has.
Editable OpenForEditing(CJXQPDF_Page& page);

}  // namespace pdf
