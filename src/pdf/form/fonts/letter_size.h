#pragma once

#include <cstdint>
#include <optional>

#include "pdf/font/fonts/fwd.h"

namespace pdf {

// Returns the code of a letter, also in embedded fonts of which only the encoding tells it; kNoCharCode if
// there is none.
uint32_t CodeOfLetter(const CJXQPDF_Font& font, char16_t letter);

// How many times as large letters are that one sees to be larger, and that can't be so by their design.
inline constexpr float kVisiblyLarger = 1.06f, kPlainlyLarger = 1.3f;

// Returns how much larger than those of an installed face the letters of `font` are at the same font size:
// some programs embed fonts whose letters are twice as large as text in them claims. Nothing if they have no
// letter in common that tells.
std::optional<float> MeasureLetterSize(const CJXQPDF_Font& font, const CJXQ_Font& installed);

// The same by letters of Arabic, Hebrew or Thai, for text in these. Latin letters tell little about them.
std::optional<float> MeasureForeignLetterSize(const CJXQPDF_Font& font, const CJXQ_Font& installed);

// Returns such a size, but 1 unless letters are at least `difference` times as large or small.
float VisibleLetterSize(float size, const CJXQ_Font& installed, float difference);

}  // namespace pdf
