#pragma once

// Reads the picture of a single character.

#include <optional>

#include "layout/input/glyph_ocr/line_ocr.h"

namespace layout {

// Returns nothing for a picture that is four times as long as wide. A large one is scaled down for the model.
std::optional<GlyphReading> RecognizeGlyphBitmap(const CJXQ_DIBitmap& bitmap, CJXQDF_OCRV2_Module& model);

// Asks for a second opinion where the line model has found one character and is not sure of it. That may
// confirm the reading, improve it, or refuse it. All other readings pass as they are.
bool AcceptSingleGlyphOcr(const CJXQ_DIBitmap& bitmap, LineReading& reading, CJXQDF_OCRV2_Module& model);

bool IsConfidentLineLikeChar(const LineReading& reading);

}  // namespace layout
