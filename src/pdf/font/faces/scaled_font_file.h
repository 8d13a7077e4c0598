#pragma once

#include "base/bytes.h"

namespace pdf {

// Returns whether fonts are designed with such an em. Those that are scaled get another one, which tells
// them.
bool IsUsualEm(int units_per_em);

// Returns the font file with another em, so that its letters are larger or smaller at the same font size.
// Empty for what is not one TrueType or plain CFF font in an SFNT file.
base::Bytes WithUnitsPerEm(base::ByteSpan file, int units_per_em);

}  // namespace pdf
