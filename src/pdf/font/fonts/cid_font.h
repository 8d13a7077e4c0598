#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "pdf/font/cmaps/cid_charset.h"
#include "pdf/font/fonts/cid_metrics.h"
#include "pdf/font/fonts/lazy_table.h"
#include "pdf/font/fonts/pdf_font.h"

class CJXQ_CTTGSUBTable;
class CJXQPDF_CIDToUnicodeMap;
class CJXQPDF_CMap;

namespace pdf {
// Where a glyph hangs from in vertical writing, seen from its horizontal origin, in 1/1000 em.
struct VerticalOrigin {
  int x = 0;
  int y = 0;
};
}  // namespace pdf

// A composite font: a CMap cuts strings into codes of one to four bytes and gives each a CID, which
// selects a glyph of the embedded program, of a substitute, or of a fallback face.
class CJXQPDF_CIDFont final : public CJXQPDF_Font {
 public:
  CJXQPDF_CIDFont(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary);
  ~CJXQPDF_CIDFont() override;

  // Reads `dictionary`, which the editors built for the face already loaded.
  bool LoadType0Dict(CJXQPDF_Dictionary& dictionary);

  const CJXQPDF_CMap& GetCMap() const { return *cmap_; }
  CIDCharset GetCharset() const { return charset_; }
  bool HasCIDToUnicode() const;
  uint16_t CIDFromCharCode(uint32_t code) const;
  std::optional<uint16_t> CIDFromGlyphIndex(int glyph) const;  // through the "CIDToGIDMap" stream
  bool HasGlyphMapStream() const { return glyph_map_.has_value(); }
  int GetCharSizeForEdit(uint32_t code) const;
  bool HasDefaultWidth(uint32_t code) const { return !widths_.Find(CIDFromCharCode(code)); }  // not in "W"
  bool HasHalfWidthAscii() const { return has_half_width_ascii_; }

  pdf::VerticalOrigin GetVertOrigin(uint16_t cid) const;
  int GetVertWidth(uint16_t cid) const;  // negative: downwards
  // Returns, for a substitute in a Japan1 font, the matrix that makes this CID's vertical form from the
  // horizontal glyph, with e and f in em. It does not apply to a glyph that is_vertical_form.
  std::optional<CJXQ_Matrix> FindJapan1VerticalTransform(uint16_t cid) const;

  // The own face's glyph for a code of its selected character map; index 0 if there is none.
  pdf::FontGlyph GetGlyphIndex(uint32_t face_code) const;
  const CJXQ_Font* GetFallbackFace(char32_t unicode) const;
  // As GetCharBox, but a glyph that only its hints put together may reach above the font's ascender.
  pdf::GlyphBox GetCharBoxUncached(uint32_t code) const { return MeasureChar(code, false); }

  bool IsVerticalWriting() const override { return vertical_; }
  uint32_t ReadNextCharCode(std::string_view bytes, size_t& offset) const override;
  size_t CountCharCodes(std::string_view bytes) const override;
  int GetCodeByteLength(uint32_t code) const override;
  void AppendChar(std::string& bytes, uint32_t code) const override;
  pdf::FontGlyph GlyphForCharCode(uint32_t code) const override;
  int GetCharAdvance(uint32_t code) const override;
  pdf::GlyphBox GetCharBox(uint32_t code) const override;
  uint32_t GetFirstFaceCode(int glyph) const override;
  bool GlyphHasInk(int glyph) const override { return face_.GlyphHasInk(glyph); }
  bool HasUnicodeMapping() const override;
  bool HasUnicodeMappingForText() const override;
  char16_t GetEncodingUnicode(uint32_t code) const override;
  uint32_t FindCodeInEncoding(char16_t unit) const override;
  bool ReapplyGlyphOverrides() override;

 private:
  static constexpr uint32_t kCachedCodes = 0x10000;

  bool LoadKind() override;
  bool LoadAsGbkFont();
  bool LoadComposite(bool keep_face);
  bool LoadCMap(const CJXQPDF_Dictionary& descendant);
  void SelectCharmapForCoding();
  void LoadGlyphMap(const CJXQPDF_Dictionary& descendant, bool identity_counts);
  void LoadVerticalMetrics(const CJXQPDF_Dictionary& descendant);
  void LoadSubstituteFace();
  pdf::SubstituteRequest DescribeCidFont() const;

  pdf::FontGlyph FindGlyph(uint32_t code) const;
  pdf::FontGlyph FindGlyphInProgram(uint32_t code) const;
  pdf::FontGlyph FindGlyphInSubstitute(uint32_t code, char32_t unicode) const;
  char32_t UnicodeForSubstitute(uint32_t code) const;
  pdf::FontGlyph FindGlyphInOtherCharmap(uint32_t code) const;
  int FindCourierStdGlyph(uint32_t code) const;
  char16_t UnicodeOfIdentityCode(uint32_t code) const;
  std::optional<int> FindVerticalForm(int glyph) const;
  int GlyphFromGlyphMap(uint32_t cid) const;
  pdf::GlyphBox MeasureChar(uint32_t code, bool clamp_tricky) const;
  int WidthOfCID(uint16_t cid) const;

  std::shared_ptr<const CJXQPDF_CMap> cmap_;
  std::shared_ptr<const CJXQPDF_CIDToUnicodeMap> cid_to_unicode_;
  CIDCharset charset_ = CIDCharset::kUnknown;
  bool vertical_ = false;
  bool is_cff_ = false;
  bool is_courier_std_ = false;
  bool has_half_width_ascii_ = false;
  bool cid_is_glyph_ = false;
  std::optional<base::Bytes> glyph_map_;
  std::vector<uint16_t> cff_glyphs_;  // by CID, if the face does not take CIDs itself

  int default_width_ = pdf::kGlyphUnitsPerEm;
  int default_vertical_origin_y_ = 0;
  int default_vertical_width_ = 0;
  pdf::CidMetrics widths_;
  pdf::CidMetrics vertical_metrics_;

  pdf::LazyTable<pdf::FontGlyph, kCachedCodes> glyphs_;
  pdf::LazyTable<pdf::GlyphBox, kCachedCodes> boxes_;
  pdf::LazyTable<int, kCachedCodes> advances_;
  pdf::LazyTable<char16_t, kCachedCodes> face_codes_;  // by CID
  pdf::LazyTable<uint16_t, kCachedCodes> drawn_cids_;  // by UTF-16 unit
  mutable std::unique_ptr<CJXQ_CTTGSUBTable> vertical_forms_;
  mutable std::vector<std::unique_ptr<CJXQ_Font>> fallback_faces_;
};
