#pragma once

// An application that recognises scans can make fonts from their letters. It is asked when a text needs
// characters that its own font, made that way, does not have.

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "base/geometry.h"
#include "graphics/bitmap/bitmap.h"

namespace pdf {

// Pictures of characters, black on white.
using GlyphSamples = std::map<char16_t, std::shared_ptr<const CJXQ_DIBitmap>>;

struct FontRequest {
  int page_index = -1;
  std::u16string family;      // of the font that the text has
  std::u16string characters;  // that are missing
  CJXQ_FloatRect block;       // before it is turned by `rotation` degrees about its centre
  float rotation = 0;
  GlyphSamples samples;
};

struct SuppliedFont {
  std::u16string name;
  std::string program;                            // TrueType or OpenType
  std::map<uint32_t, char32_t> unicode_by_glyph;  // what its glyphs stand for
};

}  // namespace pdf
