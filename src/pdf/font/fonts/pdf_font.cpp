// Making fonts, and what all kinds read from their dictionaries.

#include "pdf/font/fonts/pdf_font.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/ascii.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object.h"
#include "pdf/font/cmaps/cmap_registry.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/faces/standard_names.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/font/fonts/typeface.h"
#include "pdf/page/cache/document_resource_cache.h"

using pdf::ClampMetric;
using pdf::GlyphBox;

namespace {

// Chinese producers call these fonts TrueType, and write GBK text in them: 宋体, 楷体, 黑体, 仿宋, 新宋.
bool IsGbkFontInDisguise(const CJXQPDF_Dictionary& font) {
  constexpr std::string_view kFamilies[] = {"\xCB\xCE\xCC\xE5", "\xBF\xAC\xCC\xE5", "\xBA\xDA\xCC\xE5",
                                            "\xB7\xC2\xCB\xCE", "\xD0\xC2\xCB\xCE"};
  const std::string_view name = font.GetConstStringFor("BaseFont");
  // Only the first four bytes, two GBK characters, are compared, so names with a style behind the
  // family match too.
  if (std::ranges::find(kFamilies, name.substr(0, kFamilies[0].size())) == std::end(kFamilies)) return false;
  const CJXQPDF_Dictionary* descriptor = font.GetDictFor("FontDescriptor");
  // With an embedded TrueType program the font is what it claims to be, and stays a TrueType font.
  return !descriptor || !descriptor->KeyExist("FontFile2");
}

std::shared_ptr<CJXQPDF_Font> NewFont(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary) {
  const std::string_view subtype = dictionary->GetConstStringFor("Subtype");
  if (subtype == "Type0" || (subtype == "TrueType" && IsGbkFontInDisguise(*dictionary))) {
    return std::make_shared<CJXQPDF_CIDFont>(document, dictionary);
  }
  if (subtype == "TrueType") return std::make_shared<CJXQPDF_TrueTypeFont>(document, dictionary);
  if (subtype == "Type3") return std::make_shared<CJXQPDF_Type3Font>(document, dictionary);
  // A missing or unknown subtype also ends here, so every dictionary gets some kind of font.
  return std::make_shared<CJXQPDF_Type1Font>(document, dictionary);
}

// These families report the height of their giant mathematical signs.
constexpr int kCambriaAscent = 950;
constexpr int kCambriaDescent = -222;

int SoundAscent(int ascent, std::string_view font) {
  return ascent > 3000 && base::Contains(font, "Cambria") ? kCambriaAscent : ascent;
}

int SoundDescent(int descent, std::string_view font) {
  if (descent < -2000 && base::Contains(font, "Cambria")) return kCambriaDescent;
  if (std::abs(descent) > 2000 && base::Contains(font, "cajcd-fntaa")) return kCambriaDescent;
  // Some files give the depth as a positive number: 220 becomes -220. Values up to 10 stay, as
  // they may be real descents just above the baseline.
  return descent > 10 ? -descent : descent;
}

}  // namespace

// Null for a missing dictionary or when the kind fails to load, so a caller never gets a
// half-loaded font.
std::shared_ptr<CJXQPDF_Font> CreatePdfFont(CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary) {
  if (!dictionary) return nullptr;
  std::shared_ptr<CJXQPDF_Font> font = NewFont(document, dictionary);
  return font->Load() ? font : nullptr;
}

std::shared_ptr<CJXQPDF_Font> GetStockStandardFont(std::string_view name) {
  const std::optional<pdf::StandardFont> standard = StandardFontIndex(name);
  if (!standard) return nullptr;
  // This is a reference into the shared table, so the assignment below fills the slot for later
  // calls. After a failure it stays null, and the next call tries again.
  std::shared_ptr<CJXQPDF_Font>& font = pdf::CMapData().stock_fonts[static_cast<size_t>(*standard)];
  if (font) return font;

  auto dictionary = NewPdfDictionary();
  dictionary->SetNameFor("Type", "Font");
  dictionary->SetNameFor("Subtype", "Type1");
  dictionary->SetNameFor("BaseFont", pdf::StandardFontName(*standard));
  dictionary->SetNameFor("Encoding", "WinAnsiEncoding");
  font = CreatePdfFont(nullptr, dictionary.get());
  // No document owns this dictionary, so the font has to keep it alive itself. Moving the owner
  // leaves the address that the font was given unchanged.
  if (font) font->own_dictionary_ = std::move(dictionary);
  return font;
}

CJXQPDF_Font::CJXQPDF_Font(FontKind kind, CJXQPDF_Document* document, CJXQPDF_Dictionary* dictionary)
    : document_(document), dictionary_(dictionary), kind_(kind) {}

CJXQPDF_Font::~CJXQPDF_Font() = default;

bool CJXQPDF_Font::Load() {
  if (!dictionary_) return false;
  // The name must be there before the kind loads, because LoadFontDescriptor chooses its
  // corrections for ascent and descent by it.
  base_font_ = dictionary_->GetStringFor("BaseFont");
  return LoadKind();
}

// Everything but a CID font counts as simple, Type 3 included. The cast relies on the constructor
// having been given the kind that matches the class.
CJXQPDF_SimpleFont* CJXQPDF_Font::AsSimpleFont() {
  return kind_ != FontKind::kCID ? static_cast<CJXQPDF_SimpleFont*>(this) : nullptr;
}

CJXQPDF_Type3Font* CJXQPDF_Font::AsType3Font() {
  return kind_ == FontKind::kType3 ? static_cast<CJXQPDF_Type3Font*>(this) : nullptr;
}

CJXQPDF_CIDFont* CJXQPDF_Font::AsCIDFont() {
  return kind_ == FontKind::kCID ? static_cast<CJXQPDF_CIDFont*>(this) : nullptr;
}

const CJXQPDF_SimpleFont* CJXQPDF_Font::AsSimpleFont() const {
  return const_cast<CJXQPDF_Font*>(this)->AsSimpleFont();
}

const CJXQPDF_Type3Font* CJXQPDF_Font::AsType3Font() const {
  return const_cast<CJXQPDF_Font*>(this)->AsType3Font();
}

const CJXQPDF_CIDFont* CJXQPDF_Font::AsCIDFont() const {
  return const_cast<CJXQPDF_Font*>(this)->AsCIDFont();
}

// A face that is no substitute counts as exact, and so does having no face at all.
bool CJXQPDF_Font::IsExactFace() const { return !face_.GetSubstFont() || face_.GetSubstFont()->is_exact; }

bool CJXQPDF_Font::IsStandardType1() const {
  // The kind is tested first because the cast is valid only for a Type 1 font.
  return kind_ == FontKind::kType1 && !has_font_file_ &&
         static_cast<const CJXQPDF_Type1Font*>(this)->GetStandardFont().has_value();
}

void CJXQPDF_Font::LoadFontDescriptor(const CJXQPDF_Dictionary& descriptor) {
  const auto metric = [&](std::string_view key) { return ClampMetric(descriptor.GetIntegerFor(key)); };
  flags_ = descriptor.GetIntegerForOr("Flags", pdf::font_flag::kNonSymbolic);
  // Italics lean to the right at negative angles. A positive angle is treated as 0 and does not
  // make the font italic.
  italic_angle_ = std::min(metric("ItalicAngle"), 0);
  if (italic_angle_ < 0) flags_ |= pdf::font_flag::kItalic;
  stem_width_ = metric("StemV");
  ascent_ = SoundAscent(metric("Ascent"), base_font_);
  descent_ = SoundDescent(metric("Descent"), base_font_);

  constexpr std::string_view kMetrics[] = {"ItalicAngle", "Ascent", "CapHeight", "Descent", "StemV"};
  // A single missing key withholds the flag, while a key that is present with the value 0 counts.
  if (std::ranges::all_of(kMetrics, [&](std::string_view key) { return descriptor.KeyExist(key); })) {
    flags_ |= pdf::font_flag::kCompleteMetrics;
  }
  if (const CJXQPDF_Array* box = descriptor.GetArrayFor("FontBBox")) {
    const auto edge = [&](size_t index) { return ClampMetric(box->GetIntegerAt(index)); };
    // PDF stores the box as left, bottom, right, top, hence the swapped indices 3 and 1.
    font_box_ = {.left = edge(0), .top = edge(3), .right = edge(2), .bottom = edge(1)};
  }
  // The checks below need the face, so the program has to be loaded first.
  LoadFontProgram(descriptor);

  // Some producers write the ascent in the units of a TrueType font, 2048 to the em, instead of thousandths.
  constexpr int kTallest = 1500, kTrueTypeUnits = 2048;
  const int ascent = has_font_file_ ? face_.FontUnitsToGlyphSpace(face_.GetFaceAscender()) : 0;
  // The descriptor's values stay if the ascent is plausible, or if the face itself is that tall.
  if (ascent_ <= kTallest || ascent > kTallest) return;  // or the letters are so tall
  const auto in_thousandths = [](int units) { return units * pdf::kGlyphUnitsPerEm / kTrueTypeUnits; };
  // The face's own measures are preferred. Without them an ascent of 1854 becomes 1854 * 1000 /
  // 2048 = 905, and a descent of -434 becomes -211.
  ascent_ = ascent > 0 ? ascent : in_thousandths(ascent_);
  descent_ = ascent > 0 ? face_.FontUnitsToGlyphSpace(face_.GetFaceDescender()) : in_thousandths(descent_);
}

void CJXQPDF_Font::LoadFontProgram(const CJXQPDF_Dictionary& descriptor) {
  const CJXQPDF_Stream* stream = descriptor.GetStreamFor("FontFile");
  if (!stream) stream = descriptor.GetStreamFor("FontFile2");
  if (!stream) stream = descriptor.GetStreamFor("FontFile3");
  // A font without a program leaves here and is not marked as broken; that mark is for programs
  // that fail to load.
  if (!stream || !document_) return;

  const std::shared_ptr<const base::Bytes> program = document_->GetDocPageData().GetFontFileStreamAcc(stream);
  // The shared pointer goes along with the bytes, so that they can live as long as the face reads
  // from them.
  has_font_file_ = program && face_.LoadFromMemory(pdf::FontData{*program, program});
  if (!has_font_file_) {
    AddFlags(pdf::font_state::kBrokenProgram);
  } else if (base::Contains(descriptor.GetConstStringFor("FontFamily"), "*JX")) {
    AddFlags(pdf::font_state::kFamilyMarker);
  }
}

void CJXQPDF_Font::EnsureFontBox() {
  // Other fonts get here while they load. Type 3 glyphs are parsed under this lock, and may come back.
  std::unique_lock<std::recursive_mutex> lock;
  if (kind_ == FontKind::kType3 && document_) lock = std::unique_lock(document_->GetMutex());
  // The flag is set before the work begins. A call that comes back while glyphs are parsed then
  // returns at once instead of recursing without end.
  if (std::exchange(font_box_ensured_, true)) return;
  // A box from the descriptor is kept if it has a positive width and height; an empty or inverted
  // one is computed anew.
  if (font_box_.left >= font_box_.right || font_box_.bottom >= font_box_.top) ComputeFontBox();
}

void CJXQPDF_Font::ComputeFontBox() {
  if (face_.HasFace()) {
    font_box_ = face_.GetRoundedBBox();
    // An all-zero box tells nothing, so the descriptor's ascent and descent are kept.
    if (font_box_ == GlyphBox{}) return;
    ascent_ = face_.FontUnitsToGlyphSpace(face_.GetFaceAscender());
    descent_ = face_.FontUnitsToGlyphSpace(face_.GetFaceDescender());
  } else {
    font_box_ = UniteCharBoxes();
  }
  if (ascent_ == 0 && descent_ == 0) EstimateAscentAndDescent();
}

GlyphBox CJXQPDF_Font::UniteCharBoxes() const {
  std::optional<GlyphBox> all;
  for (uint32_t code = 0; code < pdf::kByteCodeCount; ++code) {
    const GlyphBox box = GetCharBox(code);
    // Characters without width are skipped, since their zero boxes would stretch the union to the
    // origin.
    if (box.left == box.right) continue;
    if (!all) all = box;
    all = {std::min(all->left, box.left), std::max(all->top, box.top), std::max(all->right, box.right),
           std::min(all->bottom, box.bottom)};
  }
  // If no character has a width, the font box stays as it was.
  return all.value_or(font_box_);
}

void CJXQPDF_Font::EstimateAscentAndDescent() {
  const auto box_of = [this](char16_t letter) {
    const uint32_t code = CharCodeFromUnicode(letter);
    // When the font has no code for the letter, the letter's own value serves as the code. A box
    // without height gives way to the font box.
    const GlyphBox box = GetCharBox(code == pdf::kNoCharCode ? letter : code);
    return box.bottom == box.top ? font_box_ : box;
  };
  ascent_ = box_of(u'A').top;
  descent_ = box_of(u'g').bottom;
}

// The offset moves even past the end, where the result is 0, so loops over it always finish. The
// cast keeps a byte such as 0xE9 at 233 instead of a huge sign-extended number.
uint32_t CJXQPDF_Font::ReadNextCharCode(std::string_view bytes, size_t& offset) const {
  const size_t at = offset++;
  return at < bytes.size() ? static_cast<uint8_t>(bytes[at]) : 0;
}

// One code per byte, as ReadNextCharCode above reads them; the two have to agree.
size_t CJXQPDF_Font::CountCharCodes(std::string_view bytes) const { return bytes.size(); }
int CJXQPDF_Font::GetCodeByteLength(uint32_t) const { return two_byte_codes_ ? 2 : 1; }
void CJXQPDF_Font::AppendChar(std::string& bytes, uint32_t code) const { bytes += static_cast<char>(code); }
uint32_t CJXQPDF_Font::GetFirstFaceCode(int) const { return 0xFFFF; }
bool CJXQPDF_Font::GlyphHasInk(int) const { return true; }

int CJXQPDF_Font::GetTextWidth(std::string_view bytes) const {
  // The sum is 64 bits wide because many large advances could overflow an int; only the total is
  // clamped.
  int64_t width = 0;
  for (size_t offset = 0; offset < bytes.size();) width += GetCharAdvance(ReadNextCharCode(bytes, offset));
  return base::ToIntClamped(static_cast<double>(width));
}

int CJXQPDF_Font::GetFaceAdvance(uint32_t code) const {
  const pdf::FontGlyph glyph = GlyphForCharCode(code);
  // The test comes before the face is used. The advance is taken from the face that the glyph
  // names, which need not be face_.
  return glyph.index == pdf::kNoGlyph ? 0 : glyph.face->GetGlyphAdvance(glyph.index);
}
