#pragma once

#include <cstdint>
#include <optional>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// Returns the descriptor's flags, but those for a fixed pitch, serifs and italics as the letters show them.
// Many programs leave them out or always set them, and give their subsets names that tell nothing.
uint32_t DesignFlagsOf(const CJXQPDF_Font& font);

// Returns how wide all letters of a fixed-width font are, in thousandths of the font size; nothing for other
// fonts.
std::optional<int> FixedPitchOf(const CJXQPDF_Font& font);

// Returns whether the strokes of a fixed-width font are plainly thicker than those of Courier.
bool IsThickTypewriter(const CJXQPDF_Font& font);

// Returns whether the font is bold, by its letters or, if it has none that tell, by what its face and its
// descriptor say. Its name may be a mere number.
bool IsBoldDesign(const CJXQPDF_Font& font);

// The same, but nothing if only the descriptor's width of stems tells. Many regular fonts have that of a bold
// one.
std::optional<bool> IsSurelyBold(const CJXQPDF_Font& font);

}  // namespace pdf
