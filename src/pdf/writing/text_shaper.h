#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/font/fonts/fwd.h"

struct hb_font_t;

namespace pdf {

// Where a glyph goes, in 1/1000 em like a PDF font's widths.
struct GlyphPlacement {
  int x_advance = 0, y_advance = 0;
  int x_offset = 0, y_offset = 0;
};

}  // namespace pdf

struct CJXQ_ShapedGlyph : pdf::GlyphPlacement {
  int glyph = 0;
  int cluster = 0;  // the first unit that it stands for, counted within its piece of the text
};

struct CJXQ_ShapedCluster : pdf::GlyphPlacement {
  int glyph = 0;
  bool continues_cluster = false;
  std::u16string characters;  // of Arabic text only
};

// Turns text into glyphs where that takes more than one glyph for each character: Thai marks stack,
// Arabic letters join. It keeps its face alive and serves one thread at a time.
//
// Text is shaped in pieces, cut between the Thai letters ฤ or ฦ and a following า or ๅ, so that fonts
// cannot make one glyph of them.
class CJXQ_FontShaper {
 public:
  // Without a face, or with one that is no OpenType or TrueType, every glyph is 0.
  explicit CJXQ_FontShaper(const CJXQ_Font& face);

  // Shapes text in any script. Arabic comes out in reading order.
  std::vector<CJXQ_ShapedCluster> ShapeText(std::u16string_view text) const;

  // Each mark is a cluster of its own.
  std::vector<CJXQ_ShapedGlyph> ShapeThaiText(std::u16string_view text) const;
  // Marks belong to their letter's cluster.
  std::vector<CJXQ_ShapedCluster> ShapeThaiClusters(std::u16string_view text) const;
  // Returns one cluster for each unit, in the order of the text; none if the font takes more or fewer.
  std::vector<CJXQ_ShapedCluster> ShapeThaiLetters(std::u16string_view text) const;

  // Returns the glyph of a character that stands alone; 0 if the font has none.
  int GlyphForChar(char32_t character) const;

 private:
  enum class Mode { AnyScript, ThaiCharacters, ThaiClusters };

  std::vector<CJXQ_ShapedGlyph> ShapePiece(std::u16string_view piece, Mode mode) const;
  std::vector<CJXQ_ShapedCluster> ShapeClusters(std::u16string_view text, Mode mode) const;

  std::shared_ptr<const pdf::Typeface> typeface_;
  std::shared_ptr<hb_font_t> font_;
};
