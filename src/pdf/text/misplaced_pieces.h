#pragma once

namespace pdf {

struct OrderedTexts;

// Some programs paint the title, the heads of a table or the foot of a page before or after all the rest.
// They are read where they stand; all other texts keep their order.
void PutMisplacedPiecesBack(OrderedTexts& texts);

}  // namespace pdf
