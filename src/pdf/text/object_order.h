#pragma once

#include <vector>

#include "pdf/text/merge/box_table.h"

namespace pdf {

struct OrderedTexts {
  std::vector<PlacedText> objects;  // turned
  TextBoxTable lines;               // as on the page
};

// The page's text objects in the order in which they are read. Of those that draw the same text at the same
// place, as for a bold look or a shadow, only one stays. With `turn` most of them stand upright.
OrderedTexts OrderTextObjects(CJXQPDF_Page& page, const CJXQ_Matrix& turn, bool sort_line_objects);

}  // namespace pdf
