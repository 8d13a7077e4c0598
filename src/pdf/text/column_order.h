#pragma once

#include "pdf/text/object_order.h"

namespace pdf {

// Some programs paint a page from the top down, and so go from column to column in each line. Puts the
// columns of running text behind each other. Tables and forms, which are read across, stay as they are.
void ReadColumnsOneByOne(OrderedTexts& texts);

}  // namespace pdf
