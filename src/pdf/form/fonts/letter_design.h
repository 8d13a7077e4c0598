#pragma once

#include <cstdint>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// Returns those of the descriptor's flags for a fixed pitch, serifs and italics that the letters show. Many
// programs leave them out, and give their subsets names that tell nothing.
uint32_t DesignFlagsOf(const CJXQPDF_Font& font);

// Returns whether the font is bold, by its face, by what its descriptor says or by its letters. Its name may
// be a mere number.
bool IsBoldDesign(const CJXQPDF_Font& font);

}  // namespace pdf
