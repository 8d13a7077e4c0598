#pragma once

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "base/byte_string.h"
#include "base/wide_string.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/font_types.h"
#include "pdf/font/fonts/fwd.h"

class CJXQPDF_ToUnicodeMap;

enum class FontKind : uint8_t { kType1 = 1, kTrueType = 2, kType3 = 3, kCID = 4 };

namespace pdf {

// The glyph that draws a character code.
struct FontGlyph {
  int index = kNoGlyph;
  bool is_vertical_form = false;    // already turned or shifted for vertical writing
  const CJXQ_Font* face = nullptr;  // never null: the font's own face, or a fallback that the font owns
};

// What is known of a font besides its dictionary: the bits of CJXQPDF_Font::AddFlags.
//
// What a character code means depends on who made the font:
//
//   an editor                 kGlyphIdCodes: its codes are glyph numbers
//   the file                  the codes are those of the font's encoding or CMap
//   the file, and the text    HasTwoByteCodes: the codes in use stay, but they are saved as the glyph numbers
//   was edited since          that they stand for; simple fonts that can do without it "keep byte codes"
//
// kCidIsGlyph only concerns the step from a CID to the glyph that draws it.
namespace font_state {
constexpr uint32_t kWidthsFromFace = 0x1;  // a CID font without "W" asks its face
constexpr uint32_t kBrokenProgram = 0x2;
constexpr uint32_t kFamilyMarker = 0x4;   // the editors made this font
constexpr uint32_t kCidIsGlyph = 0x10;    // CIDs are glyph numbers in a substitute face too
constexpr uint32_t kGlyphIdCodes = 0x20;  // codes are glyph numbers, until the font is written anew
}  // namespace font_state

enum class FontNameVariant : uint8_t { kFamilyFirst = 0, kBaseNameFirst = 1 };

}  // namespace pdf

// A font that a page names: cuts strings into character codes and tells each code's glyph, advance,
// box and Unicode text. Metrics are in 1/1000 em. Const methods may be called from several threads.
class CJXQPDF_Font {
 public:
  CJXQPDF_Font(const CJXQPDF_Font&) = delete;
  CJXQPDF_Font& operator=(const CJXQPDF_Font&) = delete;
  virtual ~CJXQPDF_Font();

  bool Load();

  // ---- What font it is ----
  FontKind GetKind() const { return kind_; }
  CJXQPDF_SimpleFont* AsSimpleFont();
  CJXQPDF_Type3Font* AsType3Font();
  CJXQPDF_CIDFont* AsCIDFont();
  const CJXQPDF_SimpleFont* AsSimpleFont() const;
  const CJXQPDF_Type3Font* AsType3Font() const;
  const CJXQPDF_CIDFont* AsCIDFont() const;

  CJXQPDF_Document* GetDocument() const { return document_; }  // null for a stock font
  CJXQPDF_Dictionary* GetFontDict() const { return dictionary_; }
  const CJXQ_ByteString& GetBaseFont() const { return base_font_; }
  // What page content calls the font, as far as somebody has noted it.
  const std::string& GetResourceName() const { return resource_name_; }
  void SetResourceName(std::string_view name) { resource_name_ = name; }
  CJXQ_WideString GetDisplayFontName(pdf::FontNameVariant variant = pdf::FontNameVariant::kFamilyFirst) const;

  const CJXQ_Font& GetFace() const { return face_; }
  CJXQ_Font& GetFace() { return face_; }
  bool HasFontFile() const { return has_font_file_; }
  bool IsEmbedded() const { return has_font_file_ || kind_ == FontKind::kType3; }
  bool IsExactFace() const;
  bool IsStandardType1() const;
  virtual bool IsVerticalWriting() const { return face_.IsVertical(); }
  bool IsVerticalCIDFont() const { return kind_ == FontKind::kCID && IsVerticalWriting(); }
  bool IsCIDFontWithoutUnicode() const;

  void AddFlags(uint32_t state_bits) { state_ |= state_bits; }
  void ClearFlags(uint32_t state_bits) { state_ &= ~state_bits; }
  bool HasState(uint32_t state_bits) const { return (state_ & state_bits) != 0; }
  bool UsesGlyphIdCodes() const { return HasState(pdf::font_state::kGlyphIdCodes); }
  bool HasFamilyMarker() const { return HasState(pdf::font_state::kFamilyMarker); }

  // ---- The descriptor ----
  uint32_t GetFlags() const { return flags_; }  // font_flag bits
  const pdf::GlyphBox& GetFontBBox() const { return font_box_; }
  int GetAscent() const { return ascent_; }
  int GetDescent() const { return descent_; }
  // Text objects do this for every glyph that they measure.
  void WidenAscentAndDescent(const pdf::GlyphBox& glyph) {
    if (glyph.top > ascent_) ascent_ = glyph.top;
    if (glyph.bottom < descent_) descent_ = glyph.bottom;
  }
  int GetStemV() const { return stem_width_; }
  int GetItalicAngle() const { return italic_angle_; }
  int GetFaceAscender() const { return face_.GetFaceAscender(); }
  int GetFaceDescender() const { return face_.GetFaceDescender(); }
  // Loading does this, except for Type 3 fonts, whose glyphs may need fallback resources first.
  void EnsureFontBox();

  // ---- Strings and character codes ----
  // Always advances `offset`; bytes beyond the end read as 0.
  virtual uint32_t ReadNextCharCode(std::string_view bytes, size_t& offset) const;
  virtual size_t CountCharCodes(std::string_view bytes) const;
  virtual int GetCodeByteLength(uint32_t code) const;
  virtual void AppendChar(std::string& bytes, uint32_t code) const;
  int GetTextWidth(std::string_view bytes) const;

  // ---- Glyphs and metrics ----
  virtual pdf::FontGlyph GlyphForCharCode(uint32_t code) const = 0;
  virtual int GetCharAdvance(uint32_t code) const = 0;  // what the dictionary says
  virtual int GetFaceAdvance(uint32_t code) const;      // what the glyph says
  virtual pdf::GlyphBox GetCharBox(uint32_t code) const = 0;
  virtual uint32_t GetFirstFaceCode(int glyph) const;
  virtual bool GlyphHasInk(int glyph) const;

  // ---- Unicode ----
  CJXQ_WideString UnicodeFromCharCode(uint32_t code) const;  // empty when the code has none
  // Returns kNoCharCode when there is none; CID fonts also answer 0 for that.
  uint32_t CharCodeFromUnicode(char16_t unit) const;
  CJXQ_WideString DecodeText(std::string_view bytes) const;  // a code without text stands for itself
  CJXQ_ByteString EncodeText(std::u16string_view text) const;
  bool CanEncodeText(std::u16string_view text) const;

  virtual bool HasUnicodeMapping() const = 0;
  virtual bool HasUnicodeMappingForText() const { return HasUnicodeMapping(); }
  virtual bool HasUnicodeFor(uint32_t code) const;
  virtual bool IsUnicodeMissing(char16_t unit) const;  // the font cannot draw it
  virtual char16_t GetEncodingUnicode(uint32_t code) const = 0;
  virtual uint32_t FindCodeInEncoding(char16_t unit) const = 0;
  bool HasCodeForUnicode(char16_t unit) const;
  bool IsCodeMappedTo(char16_t unit, uint32_t code) const;
  CJXQPDF_ToUnicodeMap* GetToUnicodeMap() const;  // read on first use; null if the font has none

  // ---- Teaching the font new characters ----
  void AddUnicodeForCode(uint32_t code, char16_t unit);
  void SetToUnicodeText(uint32_t code, std::u16string_view text);
  void SetToUnicodeValue(uint32_t code, char16_t unit);
  // To be called when "ToUnicode" has changed in the font's dictionary.
  void ReloadToUnicode() { to_unicode_loaded_ = false; }
  virtual bool ReapplyGlyphOverrides();  // after the face has changed
  void ReloadSubstituteFace();
  const std::map<uint32_t, int>& GetGlyphOverrides() const { return glyph_overrides_; }
  const std::map<uint32_t, char16_t>& GetAddedUnicodes() const { return added_unicodes_; }
  bool HasTwoByteCodes() const { return two_byte_codes_; }
  void SetTwoByteCodes() { two_byte_codes_ = true; }  // rewritten as an Identity-H font

 protected:
  CJXQPDF_Font(FontKind kind, CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary);

  virtual bool LoadKind() = 0;
  void LoadFontDescriptor(const CJXQPDF_Dictionary& descriptor);
  pdf::SubstituteRequest DescribeForSubstitute() const;
  CJXQ_WideString DecodeBaseFont() const;
  CJXQ_WideString ToUnicodeText(uint32_t code) const;

  CJXQPDF_Document* document_;
  CJXQPDF_Dictionary* dictionary_;
  CJXQ_ByteString base_font_;
  CJXQ_Font face_;
  uint32_t flags_ = 0;
  pdf::GlyphBox font_box_;
  mutable std::recursive_mutex mutex_;  // for what is filled on first use; never held while objects are read

 private:
  friend std::shared_ptr<CJXQPDF_Font> GetStockStandardFont(std::string_view name);

  void LoadFontProgram(const CJXQPDF_Dictionary& descriptor);
  void ComputeFontBox();
  pdf::GlyphBox UniteCharBoxes() const;
  CJXQ_WideString FindDisplayName(pdf::FontNameVariant variant) const;
  void EstimateAscentAndDescent();
  uint32_t AdjustCodeForUnicode(uint32_t code, char16_t unit) const;
  uint32_t GlyphIdCodeFromUnicode(CJXQPDF_ToUnicodeMap& map, char16_t unit) const;

  const FontKind kind_;
  std::unique_ptr<CJXQPDF_Dictionary> own_dictionary_;  // of a stock font
  std::string resource_name_;
  bool has_font_file_ = false;
  bool two_byte_codes_ = false;
  bool font_box_ensured_ = false;
  uint32_t state_ = 0;
  int stem_width_ = 0;
  int ascent_ = 0;
  int descent_ = 0;
  int italic_angle_ = 0;
  std::map<uint32_t, int> glyph_overrides_;
  std::map<uint32_t, char16_t> added_unicodes_;
  mutable std::unique_ptr<CJXQPDF_ToUnicodeMap> to_unicode_;
  mutable std::atomic<bool> to_unicode_loaded_ = false;
  mutable std::array<CJXQ_WideString, 2> display_names_;
};

// Returns null if the dictionary describes no usable font. Pages get their fonts from the document's cache.
std::shared_ptr<CJXQPDF_Font> CreatePdfFont(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary);

// One of the 14 standard fonts in WinAnsi, which belongs to no document; null for other names.
std::shared_ptr<CJXQPDF_Font> GetStockStandardFont(std::string_view name);
