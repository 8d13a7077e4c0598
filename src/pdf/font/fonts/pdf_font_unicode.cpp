// Between character codes and Unicode.

#include <algorithm>

#include "base/work_limits.h"
#include "pdf/core/objects/object.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/cmaps/cmap.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/faces/unicode_encoding.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/simple_font.h"
#include "pdf/font/fonts/thai_forms.h"

using pdf::kNoCharCode;

namespace {

// Charged for each byte of the "ToUnicode" data before it is parsed.
constexpr int64_t kParsingWorkPerByte = 8;

// The code that will stand for a taught character in the saved file.
uint32_t SavedCode(const CJXQPDF_Font& font, uint32_t code, int glyph) {
  // `glyph` must be a real glyph number, since kNoGlyph would turn into a code. For code 0x41
  // drawn by glyph 36, the result is 0x41 if the font keeps byte codes, else 36.
  return pdf::KeepsByteCodes(font) ? code : glyph;
}

}  // namespace

// Threads that come here together may each parse a map, but the first one stored stays and the
// others are dropped. A later `ReloadToUnicode` makes the next call replace the map, so pointers
// from before it must not be kept.
CJXQPDF_ToUnicodeMap* CJXQPDF_Font::GetToUnicodeMap() const {
  if (to_unicode_loaded_.load(std::memory_order_acquire)) return to_unicode_.get();

  std::unique_ptr<CJXQPDF_ToUnicodeMap> map;
  if (const CJXQPDF_Stream* stream = dictionary_ ? dictionary_->GetStreamFor("ToUnicode") : nullptr) {
    const CJXQPDF_StreamReader reader(stream);
    map = std::make_unique<CJXQPDF_ToUnicodeMap>();
    // If the work budget is spent, the map exists but stays empty, and lookups fall back to the
    // encoding.
    if (base::BudgetScope::Spend(std::ssize(reader.GetData()) * kParsingWorkPerByte))
      map->Parse(reader.GetText());
  }
  // Taken only after reading and parsing, because this mutex must not be held while objects are
  // read.
  const std::lock_guard lock(mutex_);
  if (!to_unicode_loaded_) to_unicode_ = std::move(map);
  // Set last: a thread that sees the flag without taking the lock must also see the finished map.
  to_unicode_loaded_.store(true, std::memory_order_release);
  return to_unicode_.get();
}

CJXQ_WideString CJXQPDF_Font::ToUnicodeText(uint32_t code) const {
  const CJXQPDF_ToUnicodeMap* map = GetToUnicodeMap();
  return map ? map->Lookup(code) : CJXQ_WideString();
}

// The map comes first. An empty entry or a lone U+0000 counts as none and leaves the answer to the
// encoding.
CJXQ_WideString CJXQPDF_Font::UnicodeFromCharCode(uint32_t code) const {
  CJXQ_WideString text = ToUnicodeText(code);
  if (text.empty() || (text.size() == 1 && text[0] == 0)) {
    const char16_t unit = GetEncodingUnicode(code);
    // The count is 1 or 0, so a unit of 0 gives an empty text.
    text.assign(unit != 0, unit);
  } else if (IsPrivateUseChar(text[0])) {
    // Only the first unit is kept: F70A 0041 becomes U+0E48 alone.
    text.assign(1, NormalizeThaiPresentationForm(text[0]));
  }
  return text;
}

uint32_t CJXQPDF_Font::CharCodeFromUnicode(char16_t unit) const {
  CJXQPDF_ToUnicodeMap* map = GetToUnicodeMap();
  if (!map) return FindCodeInEncoding(unit);
  // A result of 0 means that the map has no code for the character.
  if (const uint32_t code = map->ReverseLookup(unit)) return AdjustCodeForUnicode(code, unit);
  return UsesGlyphIdCodes() ? GlyphIdCodeFromUnicode(*map, unit) : FindCodeInEncoding(unit);
}

// In a font whose codes are glyph numbers, any glyph of the face can be written; the map learns it.
uint32_t CJXQPDF_Font::GlyphIdCodeFromUnicode(CJXQPDF_ToUnicodeMap& map, char16_t unit) const {
  if (kind_ == FontKind::kType3) return kNoCharCode;
  int glyph = face_.GetServiceGlyph(unit);
  const size_t charmaps = face_.GetCharmaps().size();
  // Tries the charmaps in order until one gives a glyph other than 0.
  for (size_t i = 0; glyph == 0 && i < charmaps; ++i) glyph = face_.GlyphOfCodeInCharmapAt(unit, i);
  if (glyph == 0) return FindCodeInEncoding(unit);
  // The glyph number is the code, so from now on both directions find it in the map.
  map.Set(glyph, {&unit, 1});
  return glyph;
}

// An embedded Identity font may have a better glyph for the character than its ToUnicode map names.
uint32_t CJXQPDF_Font::AdjustCodeForUnicode(uint32_t code, char16_t unit) const {
  const CJXQPDF_CIDFont* font = AsCIDFont();
  if (!font || !has_font_file_ || font->GetCMap().GetCoding() != CMapCoding::kIdentity) return code;
  if (!font->HasGlyphMapStream() || to_unicode_->CountCodesFor(unit) > 1) return code;
  const int glyph = font->GetGlyphIndex(unit).index;
  if (glyph == 0 || !face_.GlyphHasInk(glyph)) return code;
  const uint16_t cid = font->CIDFromGlyphIndex(glyph).value_or(0);
  return cid != 0 ? cid : code;
}

CJXQ_WideString CJXQPDF_Font::DecodeText(std::string_view bytes) const {
  CJXQ_WideString text;
  // Ends because `ReadNextCharCode` always advances `offset`, even over a code cut off by the end.
  for (size_t offset = 0; offset < bytes.size();) {
    const uint32_t code = ReadNextCharCode(bytes, offset);
    const CJXQ_WideString piece = UnicodeFromCharCode(code);
    text += piece.empty() ? CJXQ_WideString(1, static_cast<char16_t>(code)) : piece;
  }
  return text;
}

CJXQ_ByteString CJXQPDF_Font::EncodeText(std::u16string_view text) const {
  CJXQ_ByteString bytes;
  // Units without a code are not skipped: 0 or kNoCharCode goes to `AppendChar`. Ask
  // `CanEncodeText` first.
  for (const char16_t unit : text) AppendChar(bytes, CharCodeFromUnicode(unit));
  return bytes;
}

bool CJXQPDF_Font::CanEncodeText(std::u16string_view text) const {
  return std::ranges::all_of(text, [this](char16_t unit) {
    const uint32_t code = CharCodeFromUnicode(unit);
    // Both values mean "no code", depending on the kind of font. An empty text can be encoded.
    return code != 0 && code != kNoCharCode;
  });
}

bool CJXQPDF_Font::HasUnicodeFor(uint32_t code) const {
  return !ToUnicodeText(code).empty() || GetEncodingUnicode(code) != 0;
}

bool CJXQPDF_Font::HasCodeForUnicode(char16_t unit) const {
  const CJXQPDF_ToUnicodeMap* map = GetToUnicodeMap();
  // Looks only in the "ToUnicode" map; a code known from the encoding does not count.
  return map && map->CountCodesFor(unit) > 0;
}

bool CJXQPDF_Font::IsCodeMappedTo(char16_t unit, uint32_t code) const {
  // A code for several characters counts for the first one only.
  return ToUnicodeText(code).starts_with(unit);
}

bool CJXQPDF_Font::IsCIDFontWithoutUnicode() const {
  return AsCIDFont() && !GetToUnicodeMap() && !AsCIDFont()->HasCIDToUnicode();
}

bool CJXQPDF_Font::IsUnicodeMissing(char16_t unit) const {
  if (unit == u' ') return false;
  const int face_glyph = CJXQ_UnicodeEncoding(face_).GlyphFromCharCode(unit);
  if (face_glyph == 0 && !IsEmbedded()) return true;
  // A glyph number equal to the character itself settles nothing; the search then goes on by
  // character code.
  if (face_glyph != 0 && face_glyph != unit) return !face_.GlyphHasInk(face_glyph);

  const uint32_t code = CharCodeFromUnicode(unit);
  if (code == kNoCharCode) return true;
  // In an embedded font 0 may be a real code, so it counts only if its text begins with the
  // character.
  if (code == 0 && IsEmbedded()) return !UnicodeFromCharCode(0).starts_with(unit);
  const pdf::FontGlyph glyph = GlyphForCharCode(code);
  return !glyph.face->GlyphHasInk(glyph.index);
}

void CJXQPDF_Font::AddUnicodeForCode(uint32_t code, char16_t unit) {
  // The call has already marked the map as loaded, so the one made here is not replaced on the
  // next use.
  if (!GetToUnicodeMap()) to_unicode_ = std::make_unique<CJXQPDF_ToUnicodeMap>();
  // The first character taught for a code stays; a different one is ignored.
  if (added_unicodes_.try_emplace(code, unit).first->second != unit) return;

  int glyph = GlyphForCharCode(code).index;
  if (glyph == pdf::kNoGlyph && UsesGlyphIdCodes()) glyph = static_cast<int>(code);
  if (glyph == pdf::kNoGlyph) return;
  SetToUnicodeValue(SavedCode(*this, code, glyph), unit);
  glyph_overrides_[code] = glyph;
}

void CJXQPDF_Font::SetToUnicodeText(uint32_t code, std::u16string_view text) {
  // Without a map the text is dropped, which is why `AddUnicodeForCode` makes one first.
  if (CJXQPDF_ToUnicodeMap* map = GetToUnicodeMap()) map->Set(code, text);
}

void CJXQPDF_Font::SetToUnicodeValue(uint32_t code, char16_t unit) { SetToUnicodeText(code, {&unit, 1}); }

bool CJXQPDF_Font::ReapplyGlyphOverrides() {
  if (!face_.HasFace()) return false;
  if (added_unicodes_.empty()) return true;
  face_.SelectCharmap(pdf::CharmapEncoding::kUnicode);
  // The saved codes are glyph numbers of the former face, so all entries go and only the taught
  // characters are written back.
  if (GetToUnicodeMap() && !pdf::KeepsByteCodes(*this)) *to_unicode_ = {};
  for (const auto& [code, unit] : added_unicodes_) {
    // Creates an entry of 0 for a code that had no glyph yet. If the new face lacks the character,
    // the former number stays, and an entry still at 0 is not put into the map.
    int& glyph = glyph_overrides_[code];
    if (const int found = face_.GlyphOfCode(unit)) glyph = found;
    if (glyph > 0) SetToUnicodeValue(SavedCode(*this, code, glyph), unit);
  }
  return true;
}
