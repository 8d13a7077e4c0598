#pragma once

// Trees of values by name: destinations, scripts, embedded files.

#include <cstddef>
#include <string_view>
#include <utility>
#include <vector>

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

// All values of the tree, by the order of their names. The node may be null.
std::vector<std::pair<std::string_view, CJXQPDF_Object*>> NameTreeList(const CJXQPDF_Dictionary* node);

// The node may be null.
pdf::NameTreeMatch NameTreeSearchNode(const CJXQPDF_Dictionary* node, std::string_view key);
