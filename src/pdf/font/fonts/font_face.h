#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/byte_string.h"
#include "base/bytes.h"
#include "base/wide_string.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/font/fonts/fwd.h"

struct FT_FaceRec_;
class CJXQ_PathData;

// How an installed face stands in for a font that the file does not embed.
struct CJXQ_SubstFont {
  CJXQ_WideString family;
  pdf::FontCharset charset = pdf::FontCharset::kAnsi;
  bool is_exact = false;    // the very font that was asked for
  bool is_generic = false;  // nothing like it is installed: glyphs may be wider than the font's widths say

  // What drawing must add because the face lacks it; a face that is bold or italic itself leaves these
  // as they are.
  int weight = pdf::kNormalWeight;
  int italic_angle = 0;  // degrees, negative leans right
};

namespace pdf {

// What is known of a font that needs a substitute.
struct SubstituteRequest {
  std::u16string name;
  uint32_t flags = 0;  // font_flag bits
  int weight = 0;      // 0: not known
  int italic_angle = 0;
  FontCharset charset = FontCharset::kAnsi;
  bool vertical = false;
  std::optional<char32_t> must_cover = std::nullopt;
  // How many times as large letters are wanted at the same font size. Faces that can't be had so keep theirs.
  float letter_size = 1;
};

// A font file on this machine, and which face of it.
struct FaceLocation {
  std::string path;
  int index = 0;
};

struct Charmap {
  CharmapIds ids;
  CharmapEncoding encoding = CharmapEncoding::kOther;
};

struct FontData;

}  // namespace pdf

// A face as one font uses it: embedded or a substitute, with the character map that this font chose.
// Metrics are in 1/1000 em. Without a face, every question is answered with 0, false or nothing.
class CJXQ_Font {
 public:
  // ---- Loading ----
  bool LoadFromMemory(base::ByteSpan data);  // keeps a copy
  bool LoadFromMemory(pdf::FontData data);
  bool LoadSubstitute(const pdf::SubstituteRequest& request);
  // Takes the very face that is named, whatever fonts the system knows.
  bool LoadFromSystemFace(const pdf::FaceLocation& location, bool vertical);

  void ReleaseFace() { *this = CJXQ_Font(); }

  bool HasFace() const { return typeface_ != nullptr; }
  pdf::Typeface* GetTypeface() const { return typeface_.get(); }
  std::shared_ptr<const pdf::Typeface> ShareTypeface() const { return typeface_; }
  const CJXQ_SubstFont* GetSubstFont() const { return substitute_ ? &*substitute_ : nullptr; }
  bool IsVertical() const { return vertical_; }
  base::ByteSpan GetFontData() const;
  base::Bytes LoadTable(std::string_view tag) const;  // of an SFNT face, such as "GSUB"

  // ---- Names and style ----
  CJXQ_WideString GetFamilyName() const;
  // The family, and the style if it is not "Regular".
  CJXQ_WideString GetDisplayName() const;
  CJXQ_ByteString GetPsName() const;
  CJXQ_WideString GetNameTableString(int name_id, int language_id) const;
  bool IsBold(bool style_flag_only = false) const;
  bool IsItalic(bool style_flag_only = false) const;
  bool IsFixedWidth() const;
  bool IsSfnt() const;
  bool HasGlyphNames() const;
  bool IsEmbeddingAllowed() const;

  // ---- Metrics of the face ----
  int GetUnitsPerEm() const;
  int GetFaceAscender() const;                     // in the face's own units
  int GetFaceDescender() const;                    // in the face's own units
  int FontUnitsToGlyphSpace(int64_t units) const;  // rounds, where the getters below truncate
  int GetAscent() const;
  int GetDescent() const;
  std::optional<pdf::GlyphBox> GetBBox() const;
  pdf::GlyphBox GetRoundedBBox() const;
  int GetMaxAdvanceWidth() const;
  int GetFixedAdvance() const;
  int GetCapHeight() const;
  int GetXHeight() const;
  int GetAvgWidthStem() const;
  int GetWeightStem() const;
  int GetWeightClass() const;
  int GetWidthClass() const;
  float GetItalicAngle() const;

  // ---- Character maps. Unicode is selected after loading, if the face has it; 0 is "no glyph". ----
  std::vector<pdf::Charmap> GetCharmaps() const;
  std::optional<pdf::Charmap> GetSelectedCharmap() const;
  void SelectCharmapAt(size_t index);
  bool SelectCharmap(pdf::CharmapEncoding encoding);
  bool SelectCharmapByIds(pdf::CharmapIds ids);
  bool SelectNonUnicodeCharmap();
  int GlyphOfCode(uint32_t code) const;  // in the selected map
  // Returns nothing if the face has no such map. These two leave the selection alone.
  std::optional<int> GlyphOfCode(uint32_t code, pdf::CharmapEncoding encoding) const;
  int GlyphOfCodeInCharmapAt(uint32_t code, size_t index) const;
  uint32_t FirstCodeOfGlyph(int glyph) const;           // in the selected map
  std::vector<int> GetMappedGlyphs(size_t most) const;  // of the selected map's first codes
  int GlyphOfName(const char* name) const;
  std::string NameOfGlyph(int glyph) const;
  // Returns the glyphs by CID, for a CID-keyed CFF font inside an OpenType file; empty where CIDs select
  // glyphs directly.
  std::vector<uint16_t> GetGlyphsOfCids() const;
  int GetServiceGlyph(char32_t unicode) const;
  int GetServiceGlyphCount() const;

  // ---- Glyphs ----
  struct GlyphMetrics {
    pdf::GlyphBox box;
    int advance = 0;
  };
  // Rounded, as PDF fonts report them. Faces that hinting assembles are measured in pixels, and kept
  // between ascender and descender unless asked not to.
  std::optional<GlyphMetrics> MeasureGlyph(int glyph, bool clamp_tricky = true) const;
  pdf::GlyphBox GetGlyphBBox(int glyph) const;
  int GetGlyphWidth(int glyph) const;
  int GetGlyphAdvance(int glyph) const;
  bool GlyphHasInk(int glyph) const;

  // The outline in units of the em; null if it is empty. Defined beside the glyph cache.
  std::unique_ptr<CJXQ_PathData> LoadGlyphPath(int glyph, int width) const;

 private:
  static constexpr int kNoCharmap = -1;

  bool Adopt(std::shared_ptr<pdf::Typeface> typeface);
  FT_FaceRec_* handle() const;

  std::shared_ptr<pdf::Typeface> typeface_;
  std::optional<CJXQ_SubstFont> substitute_;
  int charmap_ = kNoCharmap;  // kept here because other fonts share the face
  bool vertical_ = false;
};
