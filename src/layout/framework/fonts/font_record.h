#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "layout/basics/geometry.h"
#include "layout/framework/fonts/char_range_extent.h"
#include "layout/framework/fonts/code_text.h"
#include "layout/framework/fonts/font_name.h"
#include "pdf/font/fonts/fwd.h"

namespace layout {

// What one job has found out about a font; all but the name on first use. Boxes and widths are in glyph
// units, thousandths of the font size. Rules ask CJXQDFLR_FontUtils.
class FontRecord {
 public:
  struct Traits {
    bool is_blank;
    bool is_flat_mark, is_full_height, is_text;  // these tell how high the font is
  };
  struct Glyph {
    // What the text says has changed.
    void SetText(CodeText new_text) {
      text = std::move(new_text);
      traits.reset();
      extents = {};
    }

    int code = 0;
    std::optional<CJXQDFLR_Rect> box;
    std::optional<int> width;
    std::optional<CodeText> text;
    std::optional<Traits> traits;
    std::array<std::optional<CharRangeExtent>, 2>
        extents;  // by Measure, of the character alone at the origin
  };

  explicit FontRecord(const CJXQPDF_Font& font);
  FontRecord(const FontRecord&) = delete;
  FontRecord& operator=(const FontRecord&) = delete;

  // The font's box after doubtful ones have been checked against its glyphs; all zero when there is none.
  const CJXQDFLR_Rect& GetFontBox();

  // The entry stays where it is.
  Glyph& GetGlyph(int code) {
    Glyph*& recent = recent_[static_cast<unsigned>(code) % recent_.size()];
    if (!recent || recent->code != code) recent = &FindOrAddGlyph(code);
    return *recent;
  }
  // The glyph's box, cut where it is much larger than its advance or the font allow.
  const CJXQDFLR_Rect& GetGlyphBox(Glyph& glyph) {
    if (!glyph.box) glyph.box = CorrectGlyphBox(glyph.code);
    return *glyph.box;
  }

  const CJXQPDF_Font& font;
  const FontName name;
  const FamilyClass family_class;

  // The font utilities keep it here.
  std::optional<int> weight;
  std::optional<bool> is_bold_by_data, is_fixed_pitch;
  std::optional<int> space_code;
  int word_gap_threshold = 0;

 private:
  Glyph& FindOrAddGlyph(int code);
  CJXQDFLR_Rect CorrectGlyphBox(int code);

  std::optional<CJXQDFLR_Rect> font_box_;
  std::unordered_map<int, Glyph> glyphs_;
  std::array<Glyph*, 256> recent_{};
};

// The box as the font states it; all zero for a code without one.
CJXQDFLR_Rect GetRawCharBBox(const CJXQPDF_Font& font, int code);

// The box around all glyphs that the font's face maps; nothing without a face.
std::optional<CJXQDFLR_Rect> GetGlyphUnionBox(const CJXQPDF_Font& font);

// The most that a glyph or a font may measure where `expected` is usual: 70 % or 460 glyph units more.
inline float PlausibleLimit(float expected) { return std::min(1.7f * expected, expected + 460); }

// Less says nothing about the size of a font: it may be a dot or a dash.
inline constexpr float kSmallGlyphExtent = 230;

}  // namespace layout
