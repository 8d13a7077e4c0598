#pragma once

// Changes of what an object holds directly. A numbered object is saved by itself, a direct one with its
// holder.

#include <string_view>

#include "pdf/core/objects/fwd.h"

namespace pdf {

// Marks the part for saving, and its holder with it if the part is direct.
void MarkPartChanged(CJXQPDF_Object& part, CJXQPDF_Object& holder);

// Returns a direct dictionary of the parent's, new if there is none. A numbered one may belong to others as
// well, so a copy replaces it.
CJXQPDF_Dictionary& OwnDictionary(CJXQPDF_Dictionary& parent, std::string_view key);

}  // namespace pdf
