#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>

#include "base/wide_string.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/font/fonts/fwd.h"

namespace pdf {

class CharacterMapper;

// What text extraction asks of a character code again and again.
struct GlyphFacts {
  CJXQ_WideString text;  // never empty: without Unicode it is the code itself, or U+FFFD
  bool has_unicode = false;
  bool is_right_to_left = false;
  bool is_mark = false;  // stands above or below a letter
  int advance = 0;       // along the writing direction, in 1/1000 em; guessed if the font has none
  GlyphBox box;
};

// The facts of one font, looked up on first use.
class GlyphTable {
 public:
  GlyphTable(const CJXQPDF_Font& font, CharacterMapper* mapper) : font_(font), mapper_(mapper) {}

  const GlyphFacts& operator[](uint32_t code);
  // Returns the width in 1/1000 em; 0 if the font has no space.
  int SpaceWidth();

 private:
  // Whether the codes number the glyphs of a composite font: it knows the letters of some, and the others are
  // no letters at all.
  bool HasGlyphNumbers();

  const CJXQPDF_Font& font_;
  CharacterMapper* const mapper_;
  std::unordered_map<uint32_t, GlyphFacts> glyphs_;
  std::optional<int> space_width_;
  std::optional<bool> has_glyph_numbers_;
};

class GlyphTables {
 public:
  // With a mapper, which may be null, the fonts are not asked for Unicode.
  explicit GlyphTables(CharacterMapper* mapper = nullptr) : mapper_(mapper) {}

  GlyphTable& Of(const CJXQPDF_Font& font) { return tables_.try_emplace(&font, font, mapper_).first->second; }

 private:
  CharacterMapper* const mapper_;
  std::unordered_map<const CJXQPDF_Font*, GlyphTable> tables_;
};

}  // namespace pdf
