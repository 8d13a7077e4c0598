#pragma once

#include <span>
#include <vector>

#include "pdf/page/text_object.h"
#include "pdf/render/text/device_text.h"

namespace pdf {

// Character codes of one font along one line.
struct GlyphRun {
  // The object must have a font.
  static GlyphRun Of(const CJXQPDF_TextObject& text);

  const CJXQPDF_Font& font;
  float font_size = 1;
  std::span<const TextItem> items;
  std::vector<CJXQ_PointF> offsets = {};  // none, or one for each item, in text space
  bool no_vertical_shift = false;         // lays out a vertical font's glyphs as if it were horizontal
};

}  // namespace pdf

// The glyphs of a run, each with its face and its place. Not for Type 3 fonts, which have no faces.
class CJXQPDF_GlyphPositions {
 public:
  explicit CJXQPDF_GlyphPositions(const pdf::GlyphRun& run) { Load(run); }

  void Load(const pdf::GlyphRun& run);
  std::span<const pdf::PositionedGlyph> glyphs() const { return glyphs_; }
  void AppendOutlines(CJXQ_PathData& path, float font_size, const CJXQ_Matrix& text_matrix) const;

 private:
  std::vector<pdf::PositionedGlyph> glyphs_;
};
