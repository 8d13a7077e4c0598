#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdf/font/fonts/simple_font.h"

class CJXQ_DIBitmap;
class CJXQPDF_Form;

namespace pdf {
class ContentCharge;
}

// One glyph of a Type 3 font: a small content stream, parsed.
struct CJXQPDF_Type3Glyph {
  CJXQPDF_Type3Glyph();
  ~CJXQPDF_Type3Glyph();

  // Turns a glyph that is one image into `bitmap` and `image_matrix`. False if the glyph has other
  // content, which must be drawn from `form`. Defined beside the text renderer.
  bool TakeSingleImage(CJXQPDF_Document* document);

  bool is_colored = false;  // "d0": it sets its own colours
  int width = 0;            // this and the box: in 1/1000 of text space
  pdf::GlyphBox box;

  std::unique_ptr<CJXQPDF_Form> form;                // null if the glyph draws nothing
  std::shared_ptr<const pdf::ContentCharge> charge;  // parsing is dear even where nothing comes of it
  std::shared_ptr<CJXQ_DIBitmap> bitmap;
  CJXQ_Matrix image_matrix;
};

// A font whose glyphs are content streams.
class CJXQPDF_Type3Font final : public CJXQPDF_SimpleFont {
 public:
  CJXQPDF_Type3Font(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary);
  ~CJXQPDF_Type3Font() override;

  const CJXQ_Matrix& GetFontMatrix() const { return font_matrix_; }
  // The size that the letters have at a font size of 1, which is 1 in ordinary fonts. Many programs draw
  // glyphs in pixels instead, and show text of 11 points at a size of 1. Below 0: the letters stand on their
  // heads in text space, and the text matrix turns them upright.
  float GetEmSize() const;
  // Without letters that can be measured, the size is a guess.
  bool IsEmSizeKnown() const;

  // The resources of the content that uses the font, for a font without its own. Call EnsureFontBox next.
  void SetFallbackResources(CJXQPDF_Dictionary* resources);

  CJXQPDF_Dictionary* GetResources() const { return resources_ ? resources_ : fallback_resources_; }

  // Returns null if the code has no glyph. The record lives as long as the font.
  CJXQPDF_Type3Glyph* LoadGlyph(uint32_t code) const;
  // The box of what the glyph really draws, whatever its d1 claims, in 1/1000 of text space.
  std::optional<CJXQ_FloatRect> MeasureGlyphInkBox(uint32_t code) const;

  // Forgets all glyphs, whose content may hold this very font. For a document that is being closed.
  void ReleaseGlyphs();

  int GetCharAdvance(uint32_t code) const override;
  int GetFaceAdvance(uint32_t code) const override { return GetCharAdvance(code); }
  pdf::GlyphBox GetCharBox(uint32_t code) const override;
  bool HasUnicodeFor(uint32_t code) const override;
  bool IsUnicodeMissing(char16_t unit) const override;

 private:
  struct CachedGlyph {
    CJXQPDF_Type3Glyph* glyph = nullptr;
    bool had_resources = false;
    bool is_loading = false;
  };

  bool LoadKind() override;
  uint32_t FindCodeInEncoding(char16_t unit) const override;
  void LoadScaledWidths();
  void NameTexLigatures();
  void ReadNumberedNames();
  float MeasureEmSize() const;
  bool AreTallGlyphs(std::vector<int> heights) const;
  std::unique_ptr<CJXQPDF_Type3Glyph> ParseGlyph(uint32_t code, bool trust_stated_box) const;

  CJXQ_Matrix font_matrix_;
  CJXQPDF_Dictionary* glyph_streams_ = nullptr;
  CJXQPDF_Dictionary* resources_ = nullptr;
  CJXQPDF_Dictionary* fallback_resources_ = nullptr;
  bool has_numbered_names_ = false;
  mutable float em_size_ = 0;  // 0 until it is measured
  mutable bool is_em_size_known_ = false;
  mutable std::array<CachedGlyph, pdf::kByteCodeCount> cache_;
  mutable std::vector<std::unique_ptr<CJXQPDF_Type3Glyph>> records_;
};
