// Loading a CID font; its codes and their Unicode.

#include "pdf/font/fonts/cid_font.h"

#include <algorithm>

#include "base/code_page.h"
#include "base/work_limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/cmaps/cid_to_unicode.h"
#include "pdf/font/cmaps/cmap.h"
#include "pdf/font/cmaps/cmap_registry.h"
#include "pdf/font/faces/vertical_glyphs.h"
#include "services/engine_context.h"

using pdf::CharmapEncoding;
using pdf::FontCharset;

namespace {

constexpr int kUsualVerticalOriginY = 880;
constexpr int64_t kCMapWorkPerByte = 8;

// One row ties together the names that a national character set has in CMaps, CID collections,
// code pages, substitute requests and face charmaps.
struct NationalCoding {
  CMapCoding coding;
  CIDCharset collection;
  int code_page;
  FontCharset charset;
  CharmapEncoding charmap;
};

constexpr NationalCoding kNationalCodings[] = {
    {CMapCoding::kGB, CIDCharset::kGB1, base::kGbkCodePage, FontCharset::kGb2312, CharmapEncoding::kGb2312},
    {CMapCoding::kBig5, CIDCharset::kCNS1, base::kBig5CodePage, FontCharset::kBig5, CharmapEncoding::kBig5},
    {CMapCoding::kJIS, CIDCharset::kJapan1, base::kShiftJisCodePage, FontCharset::kShiftJis,
     CharmapEncoding::kShiftJis},
    {CMapCoding::kKorean, CIDCharset::kKorea1, base::kKoreanCodePage, FontCharset::kHangul,
     CharmapEncoding::kJohab},
};

// Searches by whichever column `field` points to, so that codings and collections share one table.
// Null means no national set, as for Unicode and identity codings.
template <class Key>
const NationalCoding* FindNational(Key NationalCoding::*field, Key key) {
  const NationalCoding* row = std::ranges::find(kNationalCodings, key, field);
  return row == std::end(kNationalCodings) ? nullptr : row;
}

bool IsUnicodeCoding(CMapCoding coding) {
  return coding == CMapCoding::kUCS2 || coding == CMapCoding::kUTF16;
}

bool IsCourierStd(std::string_view name) {
  return name == "CourierStd" || name == "CourierStd-Bold" || name == "CourierStd-BoldOblique" ||
         name == "CourierStd-Oblique";
}

// A code up to 0xFF is decoded from its low byte alone, a larger one from two bytes: 0xB0A1 gives
// B0 A1. Returns 0 unless the result is exactly one UTF-16 unit.
char16_t DecodeInCodePage(int code_page, uint32_t code) {
  const char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  const auto text = base::DecodeExactly(code_page, std::string_view(bytes, 2).substr(code <= 0xFF));
  return text && text->size() == 1 ? text->front() : 0;
}

// Half-width and other forms of a character have CIDs of their own, and a subset has only some of them.
uint16_t FindDrawnCID(const CJXQPDF_CIDFont& font, const CJXQPDF_CIDToUnicodeMap& characters, char16_t unit) {
  const uint16_t first = characters.FindFirstCID(unit).value_or(0);
  // Goes up from the character's first CID to the first one that draws something; 0 means the
  // character has no CID.
  for (uint32_t cid = first; cid != 0 && cid <= UINT16_MAX; ++cid) {
    if (characters.Lookup(static_cast<uint16_t>(cid)) != unit) continue;
    // A CID may pass for a code here because the caller asks only under an identity coding.
    const pdf::FontGlyph glyph = font.GlyphForCharCode(cid);
    if (glyph.index > 0 && glyph.face->GlyphHasInk(glyph.index)) return static_cast<uint16_t>(cid);
  }
  return first;
}

}  // namespace

// The methods use cmap_ without a null check, so it starts out as Identity-H until a dictionary is
// loaded.
CJXQPDF_CIDFont::CJXQPDF_CIDFont(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary)
    : CJXQPDF_Font(FontKind::kCID, document, dictionary),
      cmap_(pdf::CMapData().registry.GetPredefinedCMap("Identity-H")) {}

// Defined here, where CJXQ_CTTGSUBTable is complete, as its unique_ptr needs for deletion.
CJXQPDF_CIDFont::~CJXQPDF_CIDFont() = default;

bool CJXQPDF_CIDFont::LoadKind() {
  return dictionary_->GetConstStringFor("Subtype") == "TrueType" ? LoadAsGbkFont() : LoadComposite(false);
}

// Keeps the face: no substitute is loaded and the CFF glyph list is not rebuilt.
bool CJXQPDF_CIDFont::LoadType0Dict(CJXQPDF_Dictionary& dictionary) {
  dictionary_ = &dictionary;
  return LoadComposite(true);
}

// Treats a plain TrueType dictionary as a GBK font. No descendant and no CID widths are read, so
// GetCharAdvance gives printable ASCII half an em and codes from 0x80 the default width, unless
// widths come from the face.
bool CJXQPDF_CIDFont::LoadAsGbkFont() {
  if (const CJXQPDF_Dictionary* descriptor = dictionary_->GetDictFor("FontDescriptor"))
    LoadFontDescriptor(*descriptor);
  CJXQPDF_CMapRegistry& registry = pdf::CMapData().registry;
  charset_ = CIDCharset::kGB1;
  cmap_ = registry.GetPredefinedCMap("GBK-EUC-H");
  cid_to_unicode_ = registry.GetCIDToUnicodeMap(charset_);
  has_half_width_ascii_ = true;
  if (!HasFontFile()) LoadSubstituteFace();
  EnsureFontBox();
  return true;
}

bool CJXQPDF_CIDFont::LoadComposite(bool keep_face) {
  const CJXQPDF_Array* descendants = dictionary_->GetArrayFor("DescendantFonts");
  const CJXQPDF_Dictionary* descendant =
      descendants && descendants->size() == 1 ? descendants->GetDictAt(0) : nullptr;
  // The CMap comes first: it sets the writing direction, the charset and the coding that the steps
  // below read.
  if (!descendant || !LoadCMap(*descendant)) return false;

  base_font_ = descendant->GetStringFor("BaseFont");
  is_cff_ = descendant->GetConstStringFor("Subtype") == "CIDFontType0";
  is_courier_std_ = IsCourierStd(base_font_);
  if (const CJXQPDF_Dictionary* descriptor = descendant->GetDictFor("FontDescriptor"))
    LoadFontDescriptor(*descriptor);
  default_width_ = pdf::ClampMetric(descendant->GetIntegerForOr("DW", pdf::kGlyphUnitsPerEm));
  if (const CJXQPDF_Array* widths = descendant->GetArrayFor("W")) widths_.LoadMetricsArray(*widths, 1);
  if (vertical_) LoadVerticalMetrics(*descendant);

  SelectCharmapForCoding();
  if (!HasFontFile() && !keep_face) LoadSubstituteFace();
  if (HasFontFile() && is_cff_ && !keep_face) cff_glyphs_ = face_.GetGlyphsOfCids();
  // Glyph numbers in the map belong to one particular font, so a substitute that merely resembles
  // it must not use them. IsExactFace() is asked only after the substitute has been chosen.
  if (HasFontFile() || IsExactFace()) LoadGlyphMap(*descendant, HasFontFile() || keep_face);
  EnsureFontBox();
  return true;
}

bool CJXQPDF_CIDFont::LoadCMap(const CJXQPDF_Dictionary& descendant) {
  CJXQPDF_CMapRegistry& registry = pdf::CMapData().registry;
  const CJXQPDF_Object* encoding = dictionary_->GetDirectObjectFor("Encoding");
  if (encoding && encoding->IsName()) {
    cmap_ = registry.GetPredefinedCMap(encoding->GetConstString());
  } else if (encoding && encoding->IsStream()) {
    const auto embedded = std::make_shared<CJXQPDF_CMap>();
    const CJXQPDF_StreamReader reader(encoding->AsStream());
    // Charged before parsing, so a huge CMap counts before the work on it is done: 1000 bytes cost
    // 8000.
    base::BudgetScope::Charge(std::ssize(reader.GetData()) * kCMapWorkPerByte);
    embedded->LoadEmbedded(registry, reader.GetText());
    // "WMode" in the stream's dictionary overrides the CMap's own direction, which is the default
    // here. This must precede the copy into vertical_ below.
    embedded->SetVertical(encoding->GetDict()->GetIntegerForOr("WMode", embedded->IsVertical()) != 0);
    cmap_ = embedded;
  } else {
    return false;
  }
  vertical_ = cmap_->IsVertical();

  charset_ = cmap_->GetCharset();
  const CJXQPDF_Dictionary* system = descendant.GetDictFor("CIDSystemInfo");
  // The collection that the CMap names wins over the descendant's; if both are unknown, no table
  // to Unicode is loaded.
  if (charset_ == CIDCharset::kUnknown && system)
    charset_ = CharsetFromOrdering(system->GetConstStringFor("Ordering"));
  if (charset_ != CIDCharset::kUnknown) cid_to_unicode_ = registry.GetCIDToUnicodeMap(charset_);
  return true;
}

// Prefers a charmap in the CMap's own national coding, because FindGlyphInProgram can then look
// codes up unconverted. CFF programs skip this; the Unicode charmap comes next, then the first
// one.
void CJXQPDF_CIDFont::SelectCharmapForCoding() {
  const NationalCoding* national =
      is_cff_ ? nullptr : FindNational(&NationalCoding::coding, cmap_->GetCoding());
  if (national && face_.SelectCharmap(national->charmap)) return;
  if (!face_.SelectCharmap(CharmapEncoding::kUnicode)) face_.SelectCharmapAt(0);
}

// A stream takes precedence. The name "Identity" counts only where `identity_counts` says that the
// face is embedded or was kept; an exact substitute may still use a stream.
void CJXQPDF_CIDFont::LoadGlyphMap(const CJXQPDF_Dictionary& descendant, bool identity_counts) {
  if (const CJXQPDF_Stream* stream = descendant.GetStreamFor("CIDToGIDMap")) {
    glyph_map_ = CJXQPDF_StreamReader(stream, {.dense = true}).DetachData();
  } else {
    cid_is_glyph_ = identity_counts && descendant.GetConstStringFor("CIDToGIDMap") == "Identity";
  }
}

void CJXQPDF_CIDFont::LoadVerticalMetrics(const CJXQPDF_Dictionary& descendant) {
  if (const CJXQPDF_Array* metrics = descendant.GetArrayFor("W2"))
    vertical_metrics_.LoadMetricsArray(*metrics, 3);
  // "DW2" holds the origin's height and then the advance; without it they are 880 and one em
  // downwards.
  const CJXQPDF_Array* defaults = descendant.GetArrayFor("DW2");
  default_vertical_origin_y_ = defaults ? pdf::ClampMetric(defaults->GetIntegerAt(0)) : kUsualVerticalOriginY;
  default_vertical_width_ = defaults ? pdf::ClampMetric(defaults->GetIntegerAt(1)) : -pdf::kGlyphUnitsPerEm;
}

pdf::SubstituteRequest CJXQPDF_CIDFont::DescribeCidFont() const {
  pdf::SubstituteRequest request = DescribeForSubstitute();
  if (const NationalCoding* national = FindNational(&NationalCoding::collection, charset_)) {
    request.charset = national->charset;
  }
  return request;
}

// The flag stays cleared after the request, so UnicodeForSubstitute does not treat these fonts as
// symbolic either.
void CJXQPDF_CIDFont::LoadSubstituteFace() {
  // Its producers call this text font symbolic.
  if (base_font_ == "MyriadPro" || base_font_ == "MyriadPro-Regular") flags_ &= ~pdf::font_flag::kSymbolic;
  face_.LoadSubstitute(DescribeCidFont());
}

uint16_t CJXQPDF_CIDFont::CIDFromCharCode(uint32_t code) const { return cmap_->CIDFromCharCode(code); }
size_t CJXQPDF_CIDFont::CountCharCodes(std::string_view bytes) const { return cmap_->CountChar(bytes); }
int CJXQPDF_CIDFont::GetCodeByteLength(uint32_t code) const { return cmap_->GetCharSize(code); }
void CJXQPDF_CIDFont::AppendChar(std::string& bytes, uint32_t code) const { cmap_->WriteCode(code, bytes); }

uint32_t CJXQPDF_CIDFont::ReadNextCharCode(std::string_view bytes, size_t& offset) const {
  return cmap_->GetNextChar(bytes, offset);
}

int CJXQPDF_CIDFont::GetCharSizeForEdit(uint32_t code) const {
  return HasTwoByteCodes() ? 2 : cmap_->GetWrittenSize(code);
}

bool CJXQPDF_CIDFont::HasCIDToUnicode() const { return cid_to_unicode_ && cid_to_unicode_->IsLoaded(); }

bool CJXQPDF_CIDFont::HasUnicodeMapping() const {
  return (cmap_->IsLoadedByName() && HasCIDToUnicode()) || cmap_->GetCoding() != CMapCoding::kUnknown;
}

// Stricter than HasUnicodeMapping: an identity coding alone does not count, because its codes are
// bare CIDs, and an embedded CMap must have a direct map.
bool CJXQPDF_CIDFont::HasUnicodeMappingForText() const {
  if (has_half_width_ascii_) return true;
  if (!cmap_->IsLoadedByName() && !cmap_->HasDirectMap()) return false;
  const CMapCoding coding = cmap_->GetCoding();
  return GetToUnicodeMap() || cid_to_unicode_ ||
         (coding != CMapCoding::kUnknown && coding != CMapCoding::kIdentity);
}

// Where neither a CID table nor a code page applies, the code itself is returned, low 16 bits
// only; UnicodeForSubstitute therefore rules out unknown codings before it calls this.
char16_t CJXQPDF_CIDFont::GetEncodingUnicode(uint32_t code) const {
  const CMapCoding coding = cmap_->GetCoding();
  if (coding == CMapCoding::kIdentity) return UnicodeOfIdentityCode(code);
  if (IsUnicodeCoding(coding) || (coding == CMapCoding::kGB && code <= ' '))
    return static_cast<char16_t>(code);
  if (cmap_->HasDirectMap() && HasCIDToUnicode()) return cid_to_unicode_->Lookup(CIDFromCharCode(code));
  const NationalCoding* national = FindNational(&NationalCoding::coding, coding);
  return national ? DecodeInCodePage(national->code_page, code) : static_cast<char16_t>(code);
}

char16_t CJXQPDF_CIDFont::UnicodeOfIdentityCode(uint32_t code) const {
  const uint16_t cid = CIDFromCharCode(code);
  if (HasCIDToUnicode()) return cid_to_unicode_->Lookup(cid);
  if (!IsContextFeatureEnabled()) return 0;
  // The last resort runs backwards from CID to glyph to the face's first code for it; without a
  // mapped glyph the CID serves as glyph number. Cached by CID until ReapplyGlyphOverrides.
  return face_codes_.Get(cid, [&] {
    const int mapped = glyph_map_ ? GlyphFromGlyphMap(cid) : pdf::kNoGlyph;
    return static_cast<char16_t>(GetFirstFaceCode(mapped != pdf::kNoGlyph ? mapped : cid));
  });
}

uint32_t CJXQPDF_CIDFont::FindCodeInEncoding(char16_t unit) const {
  const CMapCoding coding = cmap_->GetCoding();
  if (IsUnicodeCoding(coding)) return CIDFromCharCode(unit) != 0 ? unit : 0;
  if (coding == CMapCoding::kIdentity) {
    if (!HasCIDToUnicode()) {
      const int glyph = face_.GetServiceGlyph(unit);
      // The face gives a glyph, but the code must be a CID, so a map stream is searched backwards.
      return glyph_map_ && glyph != 0 ? CIDFromGlyphIndex(glyph).value_or(0) : glyph;
    }
    if (cid_is_glyph_) return GetGlyphIndex(unit).index;
    return drawn_cids_.Get(unit, [&] { return FindDrawnCID(*this, *cid_to_unicode_, unit); });
  }
  const NationalCoding* national = FindNational(&NationalCoding::coding, coding);
  if (!national) return 0;
  const std::optional<CJXQ_ByteString> bytes = base::EncodeExactly(national->code_page, {&unit, 1});
  if (!bytes) return IsContextFeatureEnabled() ? 0 : '?';
  // The reverse of DecodeInCodePage: bytes B0 A1 become 0xB0A1. Longer sequences give 0.
  return bytes->size() <= 2 ? static_cast<uint32_t>(base::BigEndian(base::AsBytes(*bytes))) : 0;
}
