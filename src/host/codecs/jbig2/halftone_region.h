#pragma once

// Shades of grey on a slanted grid, each drawn as its pattern (6.6, 6.7, Annex C).

#include <vector>

#include "host/codecs/jbig2/bitmap.h"

namespace host::jbig2 {

// At least one, all of the same size.
using Patterns = std::vector<Bitmap>;

Patterns DecodePatternDictionary(ByteReader segment, Budget& budget);

// Decodes what follows the place and size in a halftone region segment.
void DecodeHalftoneSegment(ByteReader segment, const Patterns& patterns, Bitmap& bitmap, Budget& budget);

}  // namespace host::jbig2
