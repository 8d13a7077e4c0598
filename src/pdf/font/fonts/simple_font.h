/*
 * Declares the fonts with byte codes: a base class that owns the per-code tables and the loading
 * steps, and its Type 1 and TrueType variants. A variant's LoadKind leads to LoadSimpleFont, which
 * calls back into BuildGlyphMap once face, widths and encoding are ready. The tables are protected
 * so that the variants can fill them directly, while the cache of metrics is private to the base.
 */
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "pdf/font/fonts/lazy_table.h"
#include "pdf/font/fonts/pdf_font.h"

// A font whose character codes are single bytes.
class CJXQPDF_SimpleFont : public CJXQPDF_Font {
 public:
  bool EncodingTableEquals(const pdf::EncodingTable& other) const { return unicodes_ == other; }
  pdf::BaseEncoding GetBaseEncoding() const { return base_encoding_; }
  // The name comes from "Differences" or else the base encoding; null if neither names the code.
  const char* GetCodeGlyphName(uint32_t code) const { return GlyphNameIn(base_encoding_, code); }

  pdf::FontGlyph GlyphForCharCode(uint32_t code) const override;
  int GetCharAdvance(uint32_t code) const override;
  pdf::GlyphBox GetCharBox(uint32_t code) const override;
  bool HasUnicodeMapping() const override;
  // Wraps around for larger codes, whereas GetCharAdvance and GetCharBox fall back to entry 0.
  char16_t GetEncodingUnicode(uint32_t code) const override { return unicodes_[code % pdf::kByteCodeCount]; }
  uint32_t FindCodeInEncoding(char16_t unit) const override;
  bool ReapplyGlyphOverrides() override;

 protected:
  // Means that the code has no glyph at all, unlike 0, which is a glyph of the face and is passed
  // on for drawing.
  static constexpr uint16_t kUnmapped = 0xFFFF;
  static constexpr int kUnknownWidth = -1;

  CJXQPDF_SimpleFont(FontKind kind, CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary);

  bool LoadSimpleFont();
  void LoadEncoding();
  // Fills glyphs_ and unicodes_ for all codes. It runs again when ReapplyGlyphOverrides meets a
  // substitute, so it can't count on finding the tables in their initial state.
  virtual void BuildGlyphMap() {}
  const char* GlyphNameIn(pdf::BaseEncoding encoding, uint32_t code) const;
  const char* DifferenceName(uint32_t code) const;
  char16_t UnicodeOfName(std::string_view name) const;
  int ProbeSymbolArea(uint32_t code) const;
  bool MapThroughSymbolArea();  // false if no code got a glyph
  bool HasAnyGlyph() const;

  pdf::BaseEncoding base_encoding_ = pdf::BaseEncoding::kBuiltIn;
  std::vector<std::string> differences_;  // by code; empty without "Differences"
  // By code; 0 where no character is known.
  pdf::EncodingTable unicodes_{};
  // Has no initializer, like widths_: the constructor fills both with their markers for missing
  // values.
  std::array<uint16_t, pdf::kByteCodeCount> glyphs_;
  std::array<int, pdf::kByteCodeCount> widths_;

 private:
  void LoadWidths(const CJXQPDF_Dictionary* descriptor);
  void LoadDifferences(const CJXQPDF_Array& differences);
  void LoadSubstituteFace();
  bool HasUniformWidths() const;
  void MapGlyphs();
  bool HasWingdingsStandIn() const;
  void MapInWingdingsStandIn();
  bool HasSymbolStandIn() const;
  void MapInSymbolStandIn();
  void DrawLowerCaseAsCapitals();
  CJXQ_Font::GlyphMetrics GetCharMetrics(uint32_t code) const;
  CJXQ_Font::GlyphMetrics LoadCharMetrics(uint32_t code) const;

  // True if the dictionary has no "Widths"; only then do the cached metrics carry an advance.
  bool widths_from_face_ = false;
  // Depends on glyphs_ and has to be cleared whenever that changes after loading.
  pdf::LazyTable<CJXQ_Font::GlyphMetrics, pdf::kByteCodeCount> metrics_;
};

class CJXQPDF_Type1Font final : public CJXQPDF_SimpleFont {
 public:
  CJXQPDF_Type1Font(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary)
      : CJXQPDF_SimpleFont(FontKind::kType1, document, dictionary) {}

  std::optional<pdf::StandardFont> GetStandardFont() const { return standard_font_; }

 private:
  bool LoadKind() override;
  void BuildGlyphMap() override;
  void AssumeStandardFont(pdf::StandardFont font);
  void MapInSfntSubstitute();
  void MapSymbolic();
  void MapByNames();

  std::optional<pdf::StandardFont> standard_font_;
};

class CJXQPDF_TrueTypeFont final : public CJXQPDF_SimpleFont {
 public:
  CJXQPDF_TrueTypeFont(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary)
      : CJXQPDF_SimpleFont(FontKind::kTrueType, document, dictionary) {}

  // Finds nothing in an embedded font, so only substitutes are searched by the base class.
  uint32_t FindCodeInEncoding(char16_t unit) const override;

 private:
  bool LoadKind() override { return LoadSimpleFont(); }
  void BuildGlyphMap() override;
  pdf::BaseEncoding EncodingThatFaceSupports() const;
  void MapInGlyphOrder();
  void MapByNames(pdf::BaseEncoding encoding);
  // Not const, because it may also correct the code's entry in unicodes_.
  int FindGlyphOfLastResort(uint32_t code, const char* name);
  void MapSymbolic(pdf::BaseEncoding encoding);
  bool MapThroughUnicode(pdf::BaseEncoding encoding);
};

namespace pdf {

// Returns whether text in this font is written with the same bytes before and after FinalizeEditedFont.
inline bool KeepsByteCodes(const CJXQPDF_Font& font) {
  return font.AsSimpleFont() && !font.UsesGlyphIdCodes() && !font.HasTwoByteCodes();
}

}  // namespace pdf
