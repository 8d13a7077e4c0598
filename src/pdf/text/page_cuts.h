#pragma once

namespace pdf {

struct OrderedTexts;

// Some programs paint the title, the heads of a table or the foot of a page before or after all the rest.
// They are read where they stand. Texts side by side are read in the order in which they were painted, as far
// as each part of the page can be read by itself.
void ReadPartsInOrder(OrderedTexts& texts);

}  // namespace pdf
