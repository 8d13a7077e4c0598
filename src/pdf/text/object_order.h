#pragma once

#include <vector>

#include "pdf/text/merge/box_table.h"

namespace pdf {

struct OrderedTexts {
  std::vector<PlacedText> objects;
  TextBoxTable lines;
};

// The page's text objects in the order in which they are read. Of those that draw the same text at the same
// place, as for a bold look or a shadow, only one stays.
OrderedTexts OrderTextObjects(CJXQPDF_Page& page, bool sort_line_objects);

}  // namespace pdf
