// The glyphs of a CID font and their measures.

#include <algorithm>

#include "base/limits.h"
#include "base/utf8.h"
#include "pdf/font/cmaps/cid_to_unicode.h"
#include "pdf/font/cmaps/cmap.h"
#include "pdf/font/faces/vertical_glyphs.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/encodings.h"

using pdf::CharmapEncoding;
using pdf::FontGlyph;
using pdf::GlyphBox;
using pdf::kNoGlyph;

namespace {

constexpr char32_t kBoxDrawingVertical = 0x2502;  // stays upright in vertical writing
constexpr char32_t kYenSign = 0xA5;
constexpr uint16_t kMirroredSlashCid = 97;     // Japan1's backslash: see Japan1VerticalTransform
constexpr uint32_t kCourierStdFirstCode = 31;  // that font's glyphs are in the order of WinAnsi
constexpr int kHalfWidth = pdf::kGlyphUnitsPerEm / 2;

// Controls below the space and the hexagrams U+4DC0 to U+4DFF never cause a face to be loaded for
// them.
bool DeservesFallbackFace(char32_t unicode) {
  const bool is_hexagram = unicode >= 0x4DC0 && unicode <= 0x4DFF;
  return unicode >= U' ' && !is_hexagram;
}

// The matrix moves in em and the box is in 1/1000 em, so an e of 0.5 becomes 500. Edges are
// rounded outwards, so the result still encloses the turned box.
GlyphBox Transformed(const GlyphBox& box, CJXQ_Matrix matrix) {
  matrix.e *= pdf::kGlyphUnitsPerEm;
  matrix.f *= pdf::kGlyphUnitsPerEm;
  const CJXQ_FloatRect rect =
      matrix.TransformRect(CJXQ_FloatRect::FromIntRect({box.left, box.bottom, box.right, box.top}));
  return {base::FloorToInt(rect.left), base::CeilToInt(rect.top), base::CeilToInt(rect.right),
          base::FloorToInt(rect.bottom)};
}

}  // namespace

FontGlyph CJXQPDF_CIDFont::GlyphForCharCode(uint32_t code) const {
  if (HasState(pdf::font_state::kCidIsGlyph) && !HasFontFile() && !glyph_map_) {
    return {.index = CIDFromCharCode(code), .face = &face_};
  }
  return glyphs_.Get(code, [=, this] { return FindGlyph(code); });
}

// Order matters: an embedded program or a glyph map numbers its own glyphs, so Unicode is asked
// for only in a substitute.
FontGlyph CJXQPDF_CIDFont::FindGlyph(uint32_t code) const {
  if (HasFontFile() || glyph_map_) return FindGlyphInProgram(code);
  if (cid_is_glyph_) return {.index = CIDFromCharCode(code), .face = &face_};
  if (const char32_t unicode = UnicodeForSubstitute(code)) return FindGlyphInSubstitute(code, unicode);

  // Nothing tells what the code means; the substitute may have its glyphs in the same order.
  int glyph = is_courier_std_ ? FindCourierStdGlyph(code) : 0;
  if (glyph == 0) glyph = static_cast<uint16_t>(code);
  return {.index = glyph != 0 ? glyph : kNoGlyph, .face = &face_};
}

// The first source that applies decides: the map stream, the CFF list by CID, the charmap of a
// TrueType font, and last the CID as glyph number.
FontGlyph CJXQPDF_CIDFont::FindGlyphInProgram(uint32_t code) const {
  const uint16_t cid = CIDFromCharCode(code);
  if (glyph_map_) return {.index = GlyphFromGlyphMap(cid), .face = &face_};
  if (!cff_glyphs_.empty()) return {.index = cid < cff_glyphs_.size() ? cff_glyphs_[cid] : 0, .face = &face_};

  // A whole TrueType font under a predefined CMap has its own order of glyphs.
  const std::optional<pdf::Charmap> charmap = face_.GetSelectedCharmap();
  if (!is_cff_ && !cid_is_glyph_ && charmap && cmap_->HasDirectMap() &&
      cmap_->GetCoding() != CMapCoding::kUnknown) {
    const bool is_unicode = charmap->encoding == CharmapEncoding::kUnicode;
    // A Unicode charmap gets the first unit of the code's text; any other gets the code itself,
    // since SelectCharmapForCoding prefers one in the CMap's coding.
    const FontGlyph glyph = GetGlyphIndex(is_unicode ? UnicodeFromCharCode(code).c_str()[0] : code);
    if (glyph.index != 0) return glyph;
  }
  return {.index = cid, .face = &face_};
}

int CJXQPDF_CIDFont::GlyphFromGlyphMap(uint32_t cid) const {
  // Two bytes for each CID, big-endian: CID 5 takes bytes 10 and 11, so the map must have 12.
  // Callers make sure that glyph_map_ is set.
  if (2 * cid + 2 > glyph_map_->size()) return kNoGlyph;
  return static_cast<int>(base::BigEndian(base::ByteSpan(*glyph_map_).subspan(2 * cid, 2)));
}

// Several CIDs may share a glyph; the lowest is returned. The scan stops at the end of the map or
// after CID 65535.
std::optional<uint16_t> CJXQPDF_CIDFont::CIDFromGlyphIndex(int glyph) const {
  for (uint32_t cid = 0; glyph_map_ && cid <= UINT16_MAX && 2 * cid + 2 <= glyph_map_->size(); ++cid) {
    if (GlyphFromGlyphMap(cid) == glyph) return cid;
  }
  return std::nullopt;
}

// Tries the CID's table, then the encoding, then the text that UnicodeFromCharCode gives.
// Returning 0 makes FindGlyph take the code as a glyph number.
char32_t CJXQPDF_CIDFont::UnicodeForSubstitute(uint32_t code) const {
  const uint16_t cid = CIDFromCharCode(code);
  if (const char16_t unit = cid != 0 && cid_to_unicode_ ? cid_to_unicode_->Lookup(cid) : 0) return unit;
  // An embedded CMap's codes are their own Unicode only for want of anything better.
  const bool codes_have_meaning = cmap_->GetCoding() != CMapCoding::kUnknown;
  if (const char16_t unit = codes_have_meaning ? GetEncodingUnicode(code) : 0) return unit;

  // The very font needs no detour through Unicode, which a symbolic one may not even have.
  const bool is_symbolic = (flags_ & pdf::font_flag::kSymbolic) && !HasState(pdf::font_state::kBrokenProgram);
  if (is_symbolic && IsExactFace()) return 0;
  const CJXQ_WideString text = UnicodeFromCharCode(code);
  size_t index = 0;
  // A surrogate pair counts as one character; what follows the first character is ignored.
  return text.empty() ? 0 : base::NextCodePoint(text, index);
}

FontGlyph CJXQPDF_CIDFont::FindGlyphInSubstitute(uint32_t code, char32_t unicode) const {
  if (charset_ == CIDCharset::kJapan1) {
    // Japanese fonts may have the yen sign in place of the backslash.
    if (unicode == U'\\' && CIDFromCharCode(code) == kMirroredSlashCid) unicode = U'/';
    // Follows the slash step, so a backslash put in for a missing yen sign stays a backslash.
    if (unicode == kYenSign && face_.GetServiceGlyph(kYenSign) == 0) unicode = U'\\';
  }
  FontGlyph glyph = face_.GetSelectedCharmap() ? GetGlyphIndex(unicode) : FindGlyphInOtherCharmap(code);
  if (glyph.index != 0) return glyph;
  if (const CJXQ_Font* fallback = GetFallbackFace(unicode))
    return {.index = fallback->GlyphOfCode(unicode), .face = fallback};
  return {.face = &face_};
}

// For a face without a Unicode map.
FontGlyph CJXQPDF_CIDFont::FindGlyphInOtherCharmap(uint32_t code) const {
  const std::vector<pdf::Charmap> charmaps = face_.GetCharmaps();
  for (size_t i = 0; i < charmaps.size(); ++i) {
    // The first charmap whose encoding has a value for the code decides, even if its glyph is 0.
    if (const uint32_t face_code = CodeFromUnicodeInCharmapEncoding(charmaps[i].encoding, code)) {
      return {.index = face_.GlyphOfCodeInCharmapAt(face_code, i), .face = &face_};
    }
  }
  return {.index = face_.GlyphOfCodeInCharmapAt(code, 0), .face = &face_};
}

int CJXQPDF_CIDFont::FindCourierStdGlyph(uint32_t code) const {
  const pdf::EncodingTable& table = *PredefinedEncodingTable(pdf::BaseEncoding::kWinAnsi);
  // Tested before the addition to keep the index within the table: code 34 reads table[65].
  return code < table.size() - kCourierStdFirstCode
             ? face_.GetServiceGlyph(table[code + kCourierStdFirstCode])
             : 0;
}

FontGlyph CJXQPDF_CIDFont::GetGlyphIndex(uint32_t face_code) const {
  const int glyph = face_.GlyphOfCode(face_code);
  const bool may_turn = vertical_ && glyph != 0 && face_code != kBoxDrawingVertical;
  const int vertical_form = may_turn ? FindVerticalForm(glyph).value_or(0) : 0;
  // The flag tells MeasureChar that the form is already vertical and must not be turned again.
  return {vertical_form != 0 ? vertical_form : glyph, vertical_form != 0, &face_};
}

// Loads the table on first use, under the lock since this const method changes a mutable member. A
// failed load leaves an empty table, which is not tried again until ReapplyGlyphOverrides resets
// it.
std::optional<int> CJXQPDF_CIDFont::FindVerticalForm(int glyph) const {
  const std::lock_guard lock(mutex_);
  if (!vertical_forms_) {
    vertical_forms_ = std::make_unique<CJXQ_CTTGSUBTable>();
    vertical_forms_->LoadGSUBTable(face_.LoadTable("GSUB"));
  }
  return vertical_forms_->GetVerticalGlyph(glyph);
}

const CJXQ_Font* CJXQPDF_CIDFont::GetFallbackFace(char32_t unicode) const {
  pdf::SubstituteRequest request = DescribeCidFont();
  request.must_cover = unicode;

  const std::lock_guard lock(mutex_);
  for (const std::unique_ptr<CJXQ_Font>& face : fallback_faces_) {
    if (face->GlyphOfCode(unicode) != 0) return face.get();
  }
  if (fallback_faces_.size() >= base::limits::kMaxFallbackFaces || !DeservesFallbackFace(unicode))
    return nullptr;
  auto face = std::make_unique<CJXQ_Font>();
  // A face that does not cover the character is dropped and takes no place in the list.
  if (!face->LoadSubstitute(request) || face->GlyphOfCode(unicode) == 0) return nullptr;
  // The vector owns the faces through pointers, so growing it leaves earlier results valid; cached
  // glyphs hold such pointers.
  return fallback_faces_.emplace_back(std::move(face)).get();
}

uint32_t CJXQPDF_CIDFont::GetFirstFaceCode(int glyph) const { return face_.FirstCodeOfGlyph(glyph); }

// Forgets what was derived from the face's glyphs. advances_ may stay, since it holds only widths
// by CID from the dictionary.
bool CJXQPDF_CIDFont::ReapplyGlyphOverrides() {
  glyphs_.Clear();
  boxes_.Clear();
  face_codes_.Clear();
  drawn_cids_.Clear();
  vertical_forms_.reset();
  return CJXQPDF_Font::ReapplyGlyphOverrides();
}

int CJXQPDF_CIDFont::WidthOfCID(uint16_t cid) const {
  const pdf::CidMetrics::Values* values = widths_.Find(cid);
  return values ? (*values)[0] : default_width_;
}

int CJXQPDF_CIDFont::GetCharAdvance(uint32_t code) const {
  // Printable ASCII is 500 wide; controls and 0x7F are 0.
  if (has_half_width_ascii_ && code < 0x80) return code >= ' ' && code <= '~' ? kHalfWidth : 0;
  // Not cached here; a "W" array or a missing glyph leads on to the CID's width.
  if (HasState(pdf::font_state::kWidthsFromFace) && widths_.empty()) {
    const FontGlyph glyph = GlyphForCharCode(code);
    if (glyph.index > 0) return glyph.face->GetGlyphAdvance(glyph.index);
  }
  return advances_.Get(code, [=, this] { return WidthOfCID(CIDFromCharCode(code)); });
}

pdf::VerticalOrigin CJXQPDF_CIDFont::GetVertOrigin(uint16_t cid) const {
  if (const pdf::CidMetrics::Values* values = vertical_metrics_.Find(cid))
    return {(*values)[1], (*values)[2]};
  // Without an entry the origin lies over the middle of the glyph: a width of 1000 gives an x of
  // 500.
  return {WidthOfCID(cid) / 2, default_vertical_origin_y_};
}

int CJXQPDF_CIDFont::GetVertWidth(uint16_t cid) const {
  const pdf::CidMetrics::Values* values = vertical_metrics_.Find(cid);
  return values ? (*values)[0] : default_vertical_width_;
}

// Depends on the CID alone, whatever the writing mode.
std::optional<CJXQ_Matrix> CJXQPDF_CIDFont::FindJapan1VerticalTransform(uint16_t cid) const {
  if (charset_ != CIDCharset::kJapan1 || HasFontFile()) return std::nullopt;
  return pdf::Japan1VerticalTransform(cid);
}

// The cache holds only clamped boxes; GetCharBoxUncached measures anew because its boxes may
// differ.
GlyphBox CJXQPDF_CIDFont::GetCharBox(uint32_t code) const {
  return boxes_.Get(code, [=, this] { return MeasureChar(code, true); });
}

GlyphBox CJXQPDF_CIDFont::MeasureChar(uint32_t code, bool clamp_tricky) const {
  const FontGlyph glyph = GlyphForCharCode(code);
  const std::optional<CJXQ_Font::GlyphMetrics> metrics = glyph.face->MeasureGlyph(glyph.index, clamp_tricky);
  if (!metrics) return {};
  GlyphBox box = metrics->box;
  // Raised before any turn, so the extra height turns with the box. The division drops fractions:
  // 640 becomes 650, 63 stays.
  box.top += box.top / 64;  // boxes of CID fonts reach a little higher than their glyphs
  const std::optional<CJXQ_Matrix> turn = FindJapan1VerticalTransform(CIDFromCharCode(code));
  return turn && !glyph.is_vertical_form ? Transformed(box, *turn) : box;
}
