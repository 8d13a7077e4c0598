#pragma once

// What can be asked about a document's form without building it. Most of the questions are methods of the
// document.

#include "pdf/core/objects/fwd.h"

namespace pdf {

// Where a full name such as "address.street" stands among the fields: what a new field of that name would
// join or collide with.
struct FieldSearch {
  CJXQPDF_Dictionary* field = nullptr;  // the field itself if terminal; else the node to hang it under
  int level = -1;                       // of the last part of the name that was looked for
  bool is_terminal = false;
  bool has_several_widgets = false;
  bool not_found = false;
};

}  // namespace pdf

// Returns whether this is a signature field that has been signed. With `try_parent`, a mere widget stands for
// its field.
bool IsSignatureDict(const CJXQPDF_Dictionary* dictionary, bool try_parent = false);
