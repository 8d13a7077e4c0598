#pragma once

// Trees of values by name: destinations, scripts, embedded files.

#include <cstddef>
#include <string_view>

#include "pdf/core/objects/fwd.h"

namespace pdf {

struct NameTreeMatch {
  CJXQPDF_Object* value = nullptr;  // resolved; null if the key is not there
  CJXQPDF_Array* names = nullptr;   // the leaf that has the key, or the last one with a lower key
  size_t index = 0;                 // how many entries the search has passed
};

}  // namespace pdf

// The root of one of the catalog's trees, such as "Dests"; null if there is none.
CJXQPDF_Dictionary* NameTreeOpen(const CJXQPDF_Document& document, std::string_view category);

// The node may be null.
pdf::NameTreeMatch NameTreeSearchNode(const CJXQPDF_Dictionary* node, std::string_view key);
