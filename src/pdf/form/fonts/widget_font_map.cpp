/*
 * Finds, for characters and texts, a font that can show them and the code to write in it. The
 * fonts stand in a list of entries that callers address by index; an entry also keeps its alias,
 * its charset and the codes looked up so far. Searches go from near to far: the font at hand,
 * other entries, fonts of the same face in the document, then installed ones, which are added to
 * the document or, if MayAdd() is false, merely looked at. A candidate has to become an entry
 * before CoversChar() can test it, and some searches take it out again when it fails.
 */
#include "pdf/form/fonts/widget_font_map.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "base/ascii.h"
#include "base/text/unicode_classes.h"
#include "base/utf8.h"
#include "pdf/core/objects/document.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/font/cmaps/cmap.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/faces/face_names.h"
#include "pdf/font/faces/font_mapper.h"
#include "pdf/font/faces/look_alikes.h"
#include "pdf/font/faces/scaled_font_file.h"
#include "pdf/font/faces/standard_names.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/encodings.h"
#include "pdf/font/fonts/type3_font.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/fonts/character_sets.h"
#include "pdf/form/fonts/ideograph_forms.h"
#include "pdf/form/fonts/letter_design.h"
#include "pdf/form/fonts/letter_size.h"
#include "pdf/interaction/system_handler.h"
#include "pdf/page/cache/document_resource_cache.h"
#include "pdf/writing/type3_in_ems.h"

using pdf::FontCharset;
using pdf::FontPtr;
using pdf::kNoCharCode;

namespace {

constexpr int kBoldWeight = 700;

// In these fonts letters stand for the pictures on their keys.
bool ShowsPictureFor(const CJXQPDF_Font& font, char32_t character) {
  // In this range the character itself serves as the code, which GetCharCodeInFont() then returns.
  // The blank shows no picture and goes through the ordinary look-up.
  const bool has_pictures = font.GetBaseFont() == "Symbol" || font.GetBaseFont() == "ZapfDingbats";
  return has_pictures && character > ' ' && character < pdf::kByteCodeCount;
}

// Without an embedded program, other viewers choose glyphs by what the codes mean. Where they mean glyph
// numbers of a face that nobody has, only the font's own list of characters helps.
bool HasMeaninglessCodes(const CJXQPDF_Font& font) {
  const CJXQPDF_CIDFont* const composite = font.AsCIDFont();
  // With an identity CMap the codes are the CIDs themselves, so they carry no meaning unless a
  // table from CIDs to Unicode exists. FindCode() then accepts a character only if the font lists
  // it.
  return composite && !font.IsEmbedded() && !font.UsesGlyphIdCodes() && !composite->HasCIDToUnicode() &&
         composite->GetCMap().GetCoding() == CMapCoding::kIdentity;
}

// A blank that "Widths" or "W" leave out would have any width, or none.
bool HasBlankOfItsOwn(const CJXQPDF_Font& font, uint32_t code) {
  const CJXQPDF_Dictionary* const entries = font.AsSimpleFont() ? font.GetFontDict() : nullptr;
  if (entries && entries->KeyExist("Widths")) {
    // A "FirstChar" of 33 leaves out a blank at code 32, which is then refused. A last code of 0
    // or less sets no upper limit.
    const int64_t first = entries->GetIntegerFor("FirstChar"), last = entries->GetIntegerFor("LastChar");
    if (code < first || (last > 0 && code > last)) return false;
  }
  const int advance = font.GetCharAdvance(code);
  const CJXQPDF_CIDFont* const cid_font = font.AsCIDFont();
  // In a composite font, a blank as wide as the em counts only if the file states that width. If
  // it is merely the default, the blank was probably left out of "W".
  return advance > 0 && (advance < pdf::kGlyphUnitsPerEm || !cid_font || !cid_font->HasDefaultWidth(code));
}

// Fonts for ideographs may leave out the widths of narrow letters, which then stand "f a r  a p a r t".
bool LacksWidthOf(const CJXQPDF_Font& font, uint32_t code, char32_t character) {
  // Of an em. "W" and "m" fill one in some fonts; an embedded program tells whether they do.
  const float narrow = font.IsEmbedded() ? 0.9f : 0.8f;
  const CJXQPDF_CIDFont* const cid_font = font.AsCIDFont();
  // An "i" that gets a full em by default but takes 0.3 em in the face is refused, so that another
  // font shows it. Wide characters are let through, since a full em is their natural width.
  return cid_font && WidthGroupOf(character) != base::WidthGroup::Wide && cid_font->HasDefaultWidth(code) &&
         font.GetCharAdvance(code) >= pdf::kGlyphUnitsPerEm &&
         static_cast<float>(font.GetFaceAdvance(code)) < narrow * pdf::kGlyphUnitsPerEm;
}

// Many files state a width of 0 for what their text does not have; the next character would stand on it.
// Marks are to stand on another, and invisible characters take no room.
bool NeedsWidth(char32_t character) {
  using enum base::MajorClass;
  const base::MajorClass kind = base::MajorClassOf(character);
  return kind == Letter || kind == Number || kind == Punctuation || kind == Symbol;
}

// Subsets lack the glyphs of most characters that their encoding names.
bool HasGlyph(const CJXQPDF_Font& font, uint32_t code, char32_t character) {
  if (character == ' ') return HasBlankOfItsOwn(font, code);
  constexpr char32_t kLastLying = 0xFE;  // on its side in text that runs down; vertical fonts would shift it
  if (font.IsVerticalCIDFont() && character <= kLastLying) return false;
  if (LacksWidthOf(font, code, character)) return false;
  // This comes before the test for embedding, so a stated width of 0 rules out a code in fonts of
  // both kinds.
  if (NeedsWidth(character) && font.GetCharAdvance(code) <= 0) return false;
  // Without an embedded program there are no glyphs of the font's own to check, so the encoding is
  // believed.
  if (!font.IsEmbedded() || IsSpaceChar(character)) return true;
  if (font.AsType3Font()) return !font.IsUnicodeMissing(static_cast<char16_t>(character));
  const pdf::FontGlyph glyph = font.GlyphForCharCode(code);
  // The code may lead to glyph 0, to a glyph of another face or to an empty outline. In each case
  // the embedded program doesn't draw the character.
  return glyph.index > 0 && glyph.face == &font.GetFace() && glyph.face->GlyphHasInk(glyph.index);
}

// Embedded fonts are not looked up by their encoding, since subsets lack much of it. Complete ones, as forms
// have them for filling, show what their codes mean.
uint32_t FindCodeByMeaning(const CJXQPDF_Font& font, char16_t unit) {
  if (!font.HasFontFile() || font.AsCIDFont()) return kNoCharCode;
  // Starts at 1 because FindCode() takes a code of 0 for "not found".
  for (uint32_t code = 1; code < pdf::kByteCodeCount; ++code) {
    if (font.UnicodeFromCharCode(code) == std::u16string_view(&unit, 1)) return code;
  }
  return kNoCharCode;
}

// Whether the glyph of the code has the character's name, whatever the document calls it.
bool ShowsGlyphOf(const CJXQPDF_Font& font, uint32_t code, char16_t unit) {
  // A simple font tells through its encoding what a code shows. For a composite one the face is
  // asked backwards, from the glyph to the first character that has it.
  if (!font.AsCIDFont()) return font.GetEncodingUnicode(code) == unit;
  const int glyph = font.GlyphForCharCode(code).index;
  return glyph > 0 && font.GetFirstFaceCode(glyph) == unit;
}

// By some fonts' own word, ligatures and small capitals are plain letters too. The letter itself is the code
// whose glyph has its name.
uint32_t PlainestCode(const CJXQPDF_Font& font, char16_t unit, uint32_t lowest) {
  const CJXQPDF_ToUnicodeMap* const texts = font.GetToUnicodeMap();
  // The search below goes through all codes of the map, so it is skipped when there is no choice
  // or when the lowest code already shows the letter itself.
  if (!texts || texts->CountCodesFor(unit) < 2 || ShowsGlyphOf(font, lowest, unit)) return lowest;
  for (const uint32_t code : texts->GetCodes()) {
    if (code != lowest && texts->Lookup(code) == std::u16string_view(&unit, 1) &&
        ShowsGlyphOf(font, code, unit))
      return code;
  }
  return lowest;
}

// Documents with right-to-left text may name its brackets by what they mean: their "(" looks like ")".
uint32_t CodeThatLooksSo(const CJXQPDF_Font& font, char16_t unit, uint32_t code) {
  const auto other = static_cast<char16_t>(MirroredChar(unit));
  // Asked for "(", a font may give a code whose glyph is ")". The code for ")" is then taken
  // instead, but only if its glyph really is "("; otherwise the first answer stands.
  if (other == unit || !ShowsGlyphOf(font, code, other)) return code;
  const uint32_t other_code = font.CharCodeFromUnicode(other);
  return ShowsGlyphOf(font, other_code, unit) ? other_code : code;
}

uint32_t FindCode(const CJXQPDF_Font& font, char32_t character) {
  // The look-ups further down work with one UTF-16 unit. Characters beyond that are found only in
  // fonts whose codes are glyph numbers, through the face.
  if (character > UINT16_MAX) {
    if (!font.UsesGlyphIdCodes()) return kNoCharCode;
    const int glyph = font.GetFace().GetServiceGlyph(character);
    if (glyph <= 0) return kNoCharCode;
    std::u16string text;
    base::AppendUtf16CodePoint(text, character);
    // The glyph number says nothing about the text, so the pair of surrogates is entered in the
    // ToUnicode map; otherwise the character couldn't be read back from the file.
    font.GetToUnicodeMap()->Set(glyph, text);
    return glyph;
  }
  const auto unit = static_cast<char16_t>(character);
  if (HasMeaninglessCodes(font) && !font.HasCodeForUnicode(unit)) return kNoCharCode;
  uint32_t code = font.CharCodeFromUnicode(unit);
  if (code == kNoCharCode || code == 0) code = FindCodeByMeaning(font, unit);
  // The order matters: first the plainest of several codes is chosen, then its glyph is checked
  // for being mirrored. Both need a code that exists.
  if (code != kNoCharCode && code != 0) code = CodeThatLooksSo(font, unit, PlainestCode(font, unit, code));
  const bool is_replacement = code == '?' && character != '?';  // from a national encoding
  const bool is_known = code != kNoCharCode && code != 0 && !is_replacement;
  if (is_known && HasGlyph(font, code, character)) return code;
  constexpr char32_t kNoBreakSpace = 0xA0;  // looks like a blank, but few encodings name it
  // Calls itself once at most, since U+0020 is not a no-break space.
  return character == kNoBreakSpace ? FindCode(font, U' ') : kNoCharCode;
}

// Returns those that pages have loaded, in the order of the file.
std::vector<FontPtr> EmbeddedFontsOf(CJXQPDF_Document& document) {
  std::vector<FontPtr> fonts = document.GetDocPageData().GetLoadedFonts();
  std::erase_if(fonts, [&](const FontPtr& font) {
    const CJXQPDF_Dictionary* const dictionary = font->GetFontDict();
    // The dictionary must still be the very object that the document has under its number. This
    // drops fonts whose dictionaries stand inside another object or have been replaced.
    return !font->IsEmbedded() || !dictionary ||
           document.GetIndirectObject(dictionary->GetObjNum()) != dictionary;
  });
  // Pages may be loaded in any sequence; sorting makes the choice among several fitting fonts
  // independent of it.
  std::ranges::sort(fonts, {}, [](const FontPtr& font) { return font->GetFontDict()->GetObjNum(); });
  return fonts;
}

CJXQ_WideString FamilyOf(const CJXQPDF_Font& font) {
  return StripSubsetPrefix(CJXQ_WideString::FromLocal(font.GetBaseFont()));
}

// Some faces are drawn anew for each size: "CMR17" is "CMR10" for titles. Returns nothing for other names, of
// which "F1" and "F2", or "TT2121O00" and "TT2124O00", may be anything.
std::u16string FaceOfAllSizes(std::u16string_view name) {
  constexpr size_t kLeastLetters = 3;
  const auto is_digit = [](char16_t unit) { return base::IsAsciiDigit(unit); };
  // Only the first run of digits is cut out. "CMR17" and "CMR10" both give "CMR". "F1" leaves one
  // letter, which is too few, and "TT2121O00" leaves "TTO00", which still has digits. A name
  // without digits gives nothing either.
  const auto size = std::ranges::find_if(name, is_digit);
  const auto style = std::find_if_not(size, name.end(), is_digit);
  std::u16string face(name.begin(), size);
  face.append(style, name.end());
  const bool is_named = face.size() >= kLeastLetters && std::ranges::all_of(face, [](char16_t unit) {
                          return base::IsAsciiLetter(unit) || unit == u'-';
                        });
  return size != style && is_named ? face : std::u16string();
}

// A face that stands in for another may be embedded with larger or smaller letters than it has elsewhere.
bool HaveLettersOfOneSize(const CJXQ_Font& face, const CJXQ_Font& other) {
  const int units = face.GetUnitsPerEm(), other_units = other.GetUnitsPerEm();
  // Two usual ems may differ and still count as equal. An unusual one hints at a scaled copy,
  // whose size LetterSizeAgainst() then takes from the ratio of the units.
  return units == other_units || (pdf::IsUsualEm(units) && pdf::IsUsualEm(other_units));
}

bool HaveOneWeight(const CJXQPDF_Font& font, const CJXQPDF_Font& other) {
  if (pdf::IsBoldDesign(font) == pdf::IsBoldDesign(other)) return true;
  // This tests whether both fonts have an answer, not whether both are bold. If one of them was
  // judged by its stem width alone, the disagreement isn't trusted and the flags of the faces
  // decide.
  const bool is_sure = pdf::IsSurelyBold(font) && pdf::IsSurelyBold(other);
  return !is_sure && font.GetFace().IsBold() == other.GetFace().IsBold();
}

// Charsets of characters count ideographs as Chinese. The text around them knows better, which `font` shows,
// and then the document.
FontCharset CharsetInText(FontCharset charset, const CJXQPDF_Font* font, CJXQPDF_Document& document) {
  // Other charsets are already certain from the character itself. For ideographs the font is asked
  // first, then the document, and if neither tells, the charset stays as it came.
  if (charset != FontCharset::kGb2312 && charset != FontCharset::kBig5) return charset;
  FontCharset forms = font ? pdf::IdeographFormsOf(*font) : FontCharset::kDefault;
  if (forms == FontCharset::kDefault) forms = pdf::IdeographFormsOf(document);
  return forms == FontCharset::kDefault ? charset : forms;
}

// Where no font tells, ideographs have serifs.
std::u16string_view UsualFontFor(FontCharset charset, FontCharset in_text) {
  // The two charsets differ only where an ideograph was counted as Chinese and the text around it
  // turned out to be Japanese. Kana arrive as Japanese already and get the charset's default font.
  const bool is_japanese = charset != in_text && in_text == FontCharset::kShiftJis;
  return is_japanese ? u"MS Mincho" : DefaultFontNameForCharset(in_text);
}

FontCharset CharsetOfInputMethod(const CJXQ_SystemHandler* system) {
  return system ? system->GetCharsetOverride() : FontCharset::kDefault;
}

// Returns whether the font shows ideographs, kana or Hangul.
bool ShowsWideLetters(const CJXQPDF_Font& font) {
  const CJXQPDF_CIDFont* const composite = font.AsCIDFont();
  const CJXQPDF_ToUnicodeMap* const texts = font.GetToUnicodeMap();
  // A collection of kUnicode doesn't say which script the font is for, so its texts are looked at
  // instead.
  if (composite && composite->GetCharset() != CIDCharset::kUnknown &&
      composite->GetCharset() != CIDCharset::kUnicode)
    return true;
  return texts && std::ranges::any_of(texts->GetCodes(), [&](uint32_t code) {
           const CJXQ_WideString text = texts->Lookup(code);
           return !text.empty() && WidthGroupOf(text[0]) == base::WidthGroup::Wide;
         });
}

CJXQ_ByteString AliasOf(std::u16string_view name, FontCharset charset) {
  CJXQ_ByteString alias = CJXQ_ByteString::FromUnicode(name);
  // A blank would have to be escaped in a PDF name.
  alias.Remove(' ');
  return alias + CJXQ_ByteString::Format("_%02X", static_cast<unsigned>(charset));
}

// The name itself, or the first of "name_1", "name_2" and so on that no entry has. Thousands may want the
// same.
CJXQ_ByteString FreeAlias(const CJXQ_ByteString& name, const auto& entries) {
  // An entry can take one slot at most, so with one slot more than there are entries a free one is
  // always left. With "A", "A_1" and "A_3" present, slots 0, 1 and 3 are taken and the result is
  // "A_2". One pass over the entries is enough.
  std::vector<bool> is_taken(entries.size() + 1);  // the name itself, and each number
  for (const auto& entry : entries) {
    std::string_view rest = entry.alias;
    if (!rest.starts_with(name)) continue;
    rest.remove_prefix(name.size());
    if (rest.empty()) is_taken[0] = true;
    // A leading zero is no number of ours: "A_01" is a different name from "A_1", and "A_0" must
    // not mark the slot of the bare name.
    if (rest.size() < 2 || rest[0] != '_' || rest[1] == '0') continue;
    size_t number = 0;
    const auto [end, error] = std::from_chars(rest.data() + 1, rest.data() + rest.size(), number);
    if (error == std::errc() && end == rest.data() + rest.size() && number < is_taken.size())
      is_taken[number] = true;
  }
  const auto number = std::ranges::find(is_taken, false) - is_taken.begin();
  return number == 0 ? name : CJXQ_ByteString(name + "_" + std::to_string(number));
}

}  // namespace

// ---- Entries ----

CPWL_FontMap::Entry* CPWL_FontMap::At(int index) {
  // The pointer must not be kept across calls that add or remove entries.
  return index >= 0 && index < GetFontCount() ? &entries_[index] : nullptr;
}

int CPWL_FontMap::IndexOf(const CJXQPDF_Font* font) const {
  const auto entry = std::ranges::find(entries_, font, [](const Entry& e) { return e.font.get(); });
  return entry == entries_.end() ? -1 : static_cast<int>(entry - entries_.begin());
}

CPWL_FontMap::Entry CPWL_FontMap::NewEntry(const FontPtr& font, FontCharset charset,
                                           std::string_view alias) const {
  const CJXQ_ByteString name = alias.empty() ? AliasOf(FamilyOf(*font), charset) : CJXQ_ByteString(alias);
  return {.font = font, .charset = charset, .alias = FreeAlias(name, entries_), .codes = {}, .extent = {}};
}

// Accepts null and returns -1, so that callers can pass on the result of a failed search or load
// directly. A font that is already listed keeps its index, charset and alias, whatever is passed
// for them.
int CPWL_FontMap::AddEntry(const FontPtr& font, FontCharset charset, std::string_view alias) {
  if (!font) return -1;
  if (const int known = IndexOf(font.get()); known >= 0) return known;
  entries_.push_back(NewEntry(font, charset, alias));
  return GetFontCount() - 1;
}

// Replaces the font at index 0 without moving the others. The new entry starts without codes and
// extent, since those of the old font would be wrong for it. A null font changes nothing.
void CPWL_FontMap::SetFirstEntry(const FontPtr& font, FontCharset charset, std::string_view alias) {
  if (entries_.empty()) {
    AddEntry(font, charset, alias);
  } else if (font && entries_[0].font != font) {
    entries_[0].alias.clear();  // the new font may have the same
    entries_[0] = NewEntry(font, charset, alias);
  }
}

FontPtr CPWL_FontMap::GetFontByIndex(int index) {
  const Entry* const entry = At(index);
  return entry ? entry->font : nullptr;
}

pdf::FontExtent CPWL_FontMap::GetFontExtent(int index) {
  Entry* const entry = At(index);
  if (!entry) return {};
  // Measured at the first request and then kept with the entry.
  if (!entry->extent) entry->extent = IJXQ_Edit_FontMap::GetFontExtent(index);
  return *entry->extent;
}

CJXQ_ByteString CPWL_FontMap::GetFontAlias(int index) {
  const Entry* const entry = At(index);
  return entry ? entry->alias : CJXQ_ByteString();
}

FontCharset CPWL_FontMap::GetFontCharset(int index) {
  const Entry* const entry = At(index);
  return entry ? entry->charset : FontCharset::kDefault;
}

int CPWL_FontMap::FindFontByDictionary(const CJXQPDF_Dictionary* font) {
  const auto entry = std::ranges::find(entries_, font, [](const Entry& e) { return e.font->GetFontDict(); });
  return entry == entries_.end() ? -1 : static_cast<int>(entry - entries_.begin());
}

int CPWL_FontMap::GetOrAddFont(const FontPtr& font) {
  return font ? AddEntry(font, CharsetOfFontName(font->GetDisplayFontName())) : -1;
}

int CPWL_FontMap::GetOrAddFontWithAlias(std::string_view alias, const FontPtr& font) {
  return AddEntry(font, FontCharset::kDefault, alias);
}

void CPWL_FontMap::RemoveFont(const CJXQPDF_Font& font) {
  // Entries behind the removed one move down, so indexes above it that a caller still holds now
  // mean other fonts.
  if (const int index = IndexOf(&font); index >= 0) entries_.erase(entries_.begin() + index);
}

void CPWL_FontMap::RefreshEmbeddedFonts() { pdf::AddedFonts::Of(document_).Refresh(); }

// ---- Characters ----

uint32_t CPWL_FontMap::GetCharCodeInFont(int index, char32_t character) {
  Entry* const entry = At(index);
  if (!entry) return kNoCharCode;
  // Failures are remembered, too, as kNoCharCode, so a character is searched for once per entry.
  const auto [code, is_new] = entry->codes.try_emplace(character);
  if (is_new) code->second = FindCode(*entry->font, character);
  // The picture's code is returned but not stored. The stored kNoCharCode lets CoversChar() still
  // say that the font has no such letter.
  if (code->second == kNoCharCode && ShowsPictureFor(*entry->font, character)) return character;
  return code->second;
}

bool CPWL_FontMap::CoversChar(int index, char32_t character) {
  const Entry* const entry = At(index);
  if (!entry) return false;
  // Called to fill the cache, so that at() below finds the character. Its result is ignored
  // because it may be the code of a picture.
  GetCharCodeInFont(index, character);
  return entry->codes.at(character) != kNoCharCode;
}

bool CPWL_FontMap::CoversText(int index, std::u16string_view text) {
  if (!At(index)) return false;
  // Steps by code points, so a surrogate pair is tested as one character. An empty text is covered
  // by any valid index.
  for (size_t i = 0; i < text.size();) {
    if (!CoversChar(index, base::NextCodePoint(text, i))) return false;
  }
  return true;
}

FontCharset CPWL_FontMap::CharsetOfChar(char32_t character, FontCharset previous) {
  // A charset set by the system handler wins over whatever the character suggests.
  const FontCharset typed = CharsetOfInputMethod(system_);
  if (typed != FontCharset::kDefault) return typed;
  const FontCharset charset = ::CharsetOfChar(character, previous);
  // A known previous charset already stands for the surrounding text. The document is asked only
  // if there is none.
  return previous == FontCharset::kDefault ? CharsetInText(charset, nullptr, document_) : charset;
}

// ---- Fonts for names ----

FontPtr CPWL_FontMap::AddInstalledFont(const pdf::SubstituteRequest& request) {
  // Both ways return a font that can be tested for its characters, but a font from the second
  // isn't meant to be written to the document.
  return MayAdd() ? pdf::AddedFonts::Of(document_).Get(request)
                  : pdf::AddedFonts::GetToLookAt(document_, request);
}

FontPtr CPWL_FontMap::CreateDocumentFont(std::u16string_view name, FontCharset charset) {
  if (!MayAdd()) return nullptr;
  const CJXQ_ByteString standard_name = CJXQ_ByteString::FromUnicode(name);
  for (int i = 0; i < pdf::kStandardFontCount; ++i) {
    const auto font = static_cast<pdf::StandardFont>(i);
    if (pdf::StandardFontName(font) != standard_name) continue;
    // Relies on the order of the enumeration: the fonts from kSymbol on come last. WinAnsi would
    // name letters where these have pictures.
    const bool has_own_encoding = font >= pdf::StandardFont::kSymbol;
    return document_.AddStandardFont(
        standard_name, has_own_encoding ? nullptr : PredefinedEncodingTable(pdf::BaseEncoding::kWinAnsi));
  }
  return AddInstalledFont({.name = std::u16string(name), .charset = charset});
}

int CPWL_FontMap::FontIndexForName(std::u16string_view name, FontCharset charset) {
  const CJXQ_WideString key = NormalizeFaceKey(name, false);
  for (int i = 0; i < GetFontCount(); ++i) {
    const Entry& entry = entries_[i];
    // kDefault as the wanted charset accepts an entry of any charset.
    const bool has_charset = charset == FontCharset::kDefault || entry.charset == charset;
    if (has_charset && (NormalizeFaceKey(FamilyOf(*entry.font), false) == key ||
                        NormalizeFaceKey(entry.font->GetDisplayFontName(), false) == key)) {
      return i;
    }
  }
  return AddEntry(CreateDocumentFont(name, charset), charset);
}

int CPWL_FontMap::FontIndexForCharName(std::u16string_view name, char32_t character) {
  return FontIndexForName(name, CharsetOfChar(character, FontCharset::kDefault));
}

int CPWL_FontMap::GetScriptFontIndex(std::u16string_view name, FontCharset charset) {
  if (name.empty()) name = DefaultFontNameForCharset(charset);
  return AddEntry(AddInstalledFont({.name = std::u16string(name), .charset = charset}), charset);
}

int CPWL_FontMap::GetDocumentFontIndex(std::u16string_view name, std::u16string_view text) {
  CJXQPDF_DocPageData& resources = document_.GetDocPageData();
  for (const FontPtr& font : resources.GetFontList(name, CJXQPDF_DocPageData::FontName::Display)) {
    const bool was_known = IndexOf(font.get()) >= 0;
    const int index = AddEntry(font, FontCharset::kDefault, CJXQ_ByteString::FromUnicode(name));
    if (CoversText(index, text)) return index;
    // Only an entry that this search added is dropped. It is the last one, so the other indexes
    // stay valid.
    if (!was_known) entries_.pop_back();
  }
  return -1;
}

FontPtr CPWL_FontMap::GetSymbolFont() {
  return GetFontByIndex(FontIndexForName(u"wingdings", FontCharset::kAnsi));
}

CJXQ_ByteString CPWL_FontMap::MakeFontAlias(std::u16string_view name) {
  return AliasOf(StripSubsetPrefix(name), CharsetOfFontName(name));
}

FontPtr CPWL_FontMap::GetFontForText(std::u16string_view name, std::u16string_view text) {
  const FontCharset charset = pdf::CharsetOfText(text).charset;
  return GetFontByIndex(FontIndexForName(name, CharsetInText(charset, nullptr, document_)));
}

int CPWL_FontMap::FontIndexForFontName(std::u16string_view name) {
  return FontIndexForName(name, CharsetOfFontName(name));
}

int CPWL_FontMap::GetScriptFontIndexForChar(std::u16string_view name, char32_t character,
                                            std::optional<FontCharset> charset) {
  return GetScriptFontIndex(name, charset ? *charset : CharsetOfChar(character, FontCharset::kDefault));
}

std::vector<FontPtr> CPWL_FontMap::GetDocumentFonts() {
  return document_.GetDocPageData().GetFontList({}, CJXQPDF_DocPageData::FontName::Base);
}

FontPtr CPWL_FontMap::FindDocumentFontForText(std::u16string_view name, std::span<const uint32_t> codes) {
  const auto fonts = document_.GetDocPageData().GetFontList(name, CJXQPDF_DocPageData::FontName::Base);
  // A font fits if it has a text for every one of the codes. With no codes, the first font of that
  // name is returned.
  const auto found = std::ranges::find_if(fonts, [codes](const FontPtr& font) {
    return std::ranges::none_of(codes,
                                [&](uint32_t code) { return font->UnicodeFromCharCode(code).IsEmpty(); });
  });
  return found == fonts.end() ? nullptr : *found;
}

// ---- Fonts for characters ----

int CPWL_FontMap::FirstThatShows(char32_t character, std::optional<bool> bold) {
  // Earlier entries win. Without a value for `bold` the weight doesn't matter.
  for (int i = 0; i < GetFontCount(); ++i) {
    const bool is_alike = !bold || pdf::IsBoldDesign(*entries_[i].font) == *bold;
    if (is_alike && CoversChar(i, character)) return i;
  }
  return -1;
}

// A failure, -1, becomes 0, the index of the first entry.
int CPWL_FontMap::DefaultFontIndex() { return std::max(GetFallbackFontIndex('0'), 0); }

int CPWL_FontMap::GetCharFontIndex(char32_t character, FontCharset charset, int index) {
  const Entry* const present = At(index);
  if (CoversChar(index, character) || (present && ShowsPictureFor(*present->font, character))) return index;
  // Letters that a bold font lacks are to be bold, too.
  const bool is_bold = present && pdf::IsBoldDesign(*present->font);
  // Entries of the same weight come before new fonts, so a text doesn't gather more fonts than it
  // needs.
  if (const int known = FirstThatShows(character, is_bold); known >= 0) return known;
  if (charset == FontCharset::kDefault) charset = CharsetOfChar(character, charset);

  // Resource fonts are taken only if they aren't bold, so none is looked for when the present font
  // is. CoversChar() refuses an index of -1, which keeps the access to `entries_` below within
  // bounds.
  const int offered = is_bold ? -1 : AddEntry(FindResourceFontByCharset(charset), charset);
  if (CoversChar(offered, character) && !pdf::IsBoldDesign(*entries_[offered].font)) return offered;
  // The entry is fetched again because AddEntry() may have changed the list since `present` was
  // set.
  const CJXQ_WideString name =
      At(index) ? FamilyOf(*At(index)->font) : CJXQ_WideString(DefaultFontNameForCharset(charset));
  const int alike = AddEntry(
      AddInstalledFont(
          {.name = name, .weight = is_bold ? kBoldWeight : 0, .charset = charset, .must_cover = character}),
      charset);
  // The last resort drops the condition on weight: a letter in the wrong weight is better than
  // none.
  return CoversChar(alike, character) ? alike : FirstThatShows(character);
}

int CPWL_FontMap::GetLetterFontIndex(char32_t character, int index) {
  if (CoversChar(index, character)) return index;
  // The steps go from the closest likeness to the loosest: the same Type 3 font with a letter
  // added, another font of the same face, a similar installed face, and finally any font for the
  // charset. GetTextFontIndex() may return a font that lacks the character, so its answer is
  // tested once more.
  if (const int extended = GetExtendedFontIndex(character, index); extended >= 0) return extended;
  if (const int family = GetAlternateFontIndex(character, index); family >= 0) return family;
  if (const int alike = GetLookalikeFontIndex(character, index); alike >= 0) return alike;
  std::u16string text;
  base::AppendUtf16CodePoint(text, character);
  const int any = GetTextFontIndex(text, index);
  return CoversChar(any, character) ? any : -1;
}

int CPWL_FontMap::GetTextFontIndex(std::u16string_view text, int index) {
  if (CoversText(index, text)) return index;
  const auto [character, charset] = pdf::CharsetOfText(text);
  const Entry* const present = At(index);
  const FontCharset in_text = CharsetInText(charset, present ? present->font.get() : nullptr, document_);
  if (present) {
    // The same name is tried with the charset of the text, since a font in use may have been added
    // for another script.
    const int alike = FontIndexForName(present->font->GetDisplayFontName(), in_text);
    if (CoversText(alike, text)) return alike;
  }
  const std::u16string_view usual_name = UsualFontFor(charset, in_text);
  const int usual = FontIndexForName(usual_name.empty() ? u"SimSun" : usual_name, in_text);
  // From here on only the character that CharsetOfText() returned is tested, so the font may lack
  // others of the text.
  return CoversChar(usual, character) ? usual : GetFallbackFontIndex(character);
}

int CPWL_FontMap::GetFallbackFontIndex(char32_t character) {
  const FontCharset charset = CharsetOfChar(character, FontCharset::kDefault);
  const std::u16string name(DefaultFontNameForCharset(charset));
  return AddEntry(AddInstalledFont({.name = name, .charset = charset, .must_cover = character}), charset);
}

std::vector<FontPtr> CPWL_FontMap::GetFontsOfFace(const CJXQPDF_Font& font, bool all_sizes) {
  const CJXQ_WideString name = font.GetDisplayFontName();
  const std::u16string face = all_sizes ? FaceOfAllSizes(name) : std::u16string();
  std::vector<FontPtr> fonts;
  // Entries come first, and embedded fonts that are entries already are not listed twice. The font
  // that was asked about may itself be in the result.
  for (const Entry& entry : entries_) fonts.push_back(entry.font);
  for (const FontPtr& embedded : EmbeddedFontsOf(document_)) {
    if (IndexOf(embedded.get()) < 0) fonts.push_back(embedded);
  }
  std::erase_if(fonts, [&](const FontPtr& other) {
    const CJXQ_WideString other_name = other->GetDisplayFontName();
    const bool has_name =
        all_sizes ? !face.empty() && FaceOfAllSizes(other_name) == face : other_name == name;
    return name.empty() || !has_name ||  // many Type 3 fonts have none, and any look
           !HaveLettersOfOneSize(font.GetFace(), other->GetFace()) ||
           other->GetFace().IsItalic() != font.GetFace().IsItalic() || !HaveOneWeight(font, *other);
  });
  return fonts;
}

int CPWL_FontMap::GetAlternateFontIndex(char32_t character, int index) {
  const FontPtr present = GetFontByIndex(index);
  const CJXQ_WideString name = present ? present->GetDisplayFontName() : CJXQ_WideString();
  if (name.empty()) return -1;
  // Fonts with exactly the same name are tried before those drawn for another size.
  for (const bool all_sizes : {false, true}) {
    for (const FontPtr& other : GetFontsOfFace(*present, all_sizes)) {
      if (other == present) continue;
      // GetFontsOfFace() returned a list of its own, so entries can be added and dropped while it
      // is walked.
      const bool was_known = IndexOf(other.get()) >= 0;
      const int found = AddEntry(other, FontCharset::kDefault);
      if (CoversChar(found, character)) return found;
      if (!was_known) entries_.pop_back();
    }
  }
  const int candidate = FontIndexForCharName(name, character);
  if (candidate < 0 || !CoversChar(candidate, character)) return -1;
  const CJXQPDF_Font& found = *entries_[candidate].font;
  // The request may have been met with a face of another name or weight. That is no alternate of
  // this font, and GetLetterFontIndex() goes on to look for a similar one.
  const bool is_alike =
      found.GetDisplayFontName() == name && pdf::IsBoldDesign(found) == pdf::IsBoldDesign(*present);
  return is_alike ? candidate : -1;
}

bool CPWL_FontMap::IsBold(const CJXQPDF_Font& font) {
  if (const std::optional<bool> is_bold = pdf::IsSurelyBold(font)) return *is_bold;
  // A subset without telling letters can learn its weight from another subset of the same face.
  // The stem width is believed only after that.
  for (const FontPtr& subset : GetFontsOfFace(font)) {
    if (const std::optional<bool> is_bold = pdf::IsSurelyBold(*subset)) return *is_bold;
  }
  return pdf::IsBoldDesign(font);
}

pdf::SubstituteRequest CPWL_FontMap::DescribeLookalike(const CJXQPDF_Font& font, char32_t character) {
  constexpr int kRegularWeight = 400;
  const bool has_letters = font.IsEmbedded() || font.AsType3Font(), is_bold = IsBold(font);
  // Quotation marks, dashes and the like are as wide as the letters around them.
  const bool is_shared = character >= 0x2000 && character <= 0x206F;
  const FontCharset around =
      is_shared && !ShowsWideLetters(font) ? FontCharset::kAnsi : FontCharset::kDefault;
  const FontCharset typed = CharsetOfInputMethod(system_);
  CJXQ_WideString name = FamilyOf(font);
  // Letters that the font itself draws tell more than the descriptor's flags. Without any, the
  // flags are all there is.
  const uint32_t flags = has_letters ? pdf::DesignFlagsOf(font) : font.GetFlags();
  const pdf::FaceName face = pdf::ParseFaceName(name);
  const bool is_thick_typewriter = has_letters && !ShowsWideLetters(font) &&
                                   pdf::GuessDesign(face.key, flags) == pdf::Design::kTypewriter &&
                                   pdf::IsThickTypewriter(font);
  // A name that matches no known face would leave the choice to the design alone and could end in
  // thin strokes like those of Courier. This name asks for thicker ones.
  if (is_thick_typewriter && MatchFontFaceByName(face.family).empty()) name = u"Liberation Mono";
  // Boldness is stated twice, as a flag and as a weight. The charset comes from the input method
  // if it sets one, otherwise from the character, where for ideographs this font and then the
  // document decide.
  return {.name = name,
          .flags = flags | (is_bold ? pdf::font_flag::kForceBold : 0),
          .weight = is_bold ? kBoldWeight : kRegularWeight,
          .italic_angle = font.GetItalicAngle(),
          .charset = typed != FontCharset::kDefault
                         ? typed
                         : CharsetInText(::CharsetOfChar(character, around), &font, document_),
          .must_cover = character};
}

int CPWL_FontMap::GetExtendedFontIndex(char32_t character, int index) {
  constexpr char32_t kFirstOfOtherScripts = 0x530;  // behind Latin, Greek and Cyrillic
  const Entry* const present = At(index);
  // The limit on characters also makes the cast to char16_t below lossless.
  if (!present || !present->font->AsType3Font() || !MayAdd() || character >= kFirstOfOtherScripts) return -1;
  // Extended copies refer to the original and not to each other, so the search finds the same
  // group from any of its members.
  const FontPtr original = present->extends ? present->extends : present->font;
  int largest = index;
  for (int i = 0; i < GetFontCount(); ++i) {
    if (entries_[i].extends != original) continue;
    if (CoversChar(i, character)) return i;
    // The last copy in the list becomes the base of the next. If "Ä" was added to the original and
    // "ß" to that copy, a third letter is added to the one that has both.
    largest = i;
  }
  const CJXQPDF_Type3Font& font = *entries_[largest].font->AsType3Font();
  // The model is only looked at: its outline is put into the Type 3 font, and the face itself
  // isn't added.
  const FontPtr model = pdf::AddedFonts::GetToLookAt(document_, DescribeLookalike(font, character));
  if (!model) return -1;
  const int added = AddEntry(
      pdf::WithLetter(document_, font, static_cast<char16_t>(character), model->GetFace()), present->charset);
  if (added < 0) return -1;
  entries_[added].extends = original;
  return CoversChar(added, character) ? added : -1;
}

// Tells how many times as large the letters of `font` are as those of `installed`. For the same
// face under an unusual em, the units decide: 2048 installed against 1280 embedded give 1.6.
// Otherwise letters are measured, first those of the other script, if one is involved.
float CPWL_FontMap::LetterSizeAgainst(const CJXQPDF_Font& font, const CJXQ_Font& installed,
                                      bool is_other_script) {
  // An earlier letter or session may have embedded this very face, larger or smaller.
  if (!HaveLettersOfOneSize(font.GetFace(), installed) && font.GetBaseFont() == installed.GetPsName())
    return static_cast<float>(installed.GetUnitsPerEm()) / static_cast<float>(font.GetFace().GetUnitsPerEm());
  if (const auto size = is_other_script ? pdf::MeasureForeignLetterSize(font, installed) : std::nullopt)
    return pdf::VisibleLetterSize(*size, installed, pdf::kVisiblyLarger);
  std::optional<float> size = pdf::MeasureLetterSize(font, installed);
  if (!size) {  // some subsets have no letter that tells, but others of the same face do
    for (const FontPtr& subset : GetFontsOfFace(font)) {
      size = pdf::MeasureLetterSize(*subset, installed);
      if (size) break;
    }
  }
  // Latin letters must differ plainly to count for another script: a ratio of 1.2 gives 1 there,
  // but stays 1.2 for Latin text in a proportional face. Without any measure the size is 1.
  return pdf::VisibleLetterSize(size.value_or(1), installed,
                                is_other_script ? pdf::kPlainlyLarger : pdf::kVisiblyLarger);
}

float CPWL_FontMap::LetterSizeBeside(const Entry& present, const pdf::SubstituteRequest& request) {
  constexpr float kSteps = 100;  // so that the subsets of a face can share a font
  CJXQ_Font face;
  // Scaled letters need a font file that is added to the document. Where that can't be done, the
  // size stays 1.
  if (!MayAdd() || !face.LoadSubstitute(request) || !face.IsEmbeddingAllowed()) return 1;
  const bool is_other_script =
      pdf::HasOwnProportions(present.charset) || pdf::HasOwnProportions(request.charset);
  // Ratios of 1.234 and 1.226 both become 1.23, and thus lead to the same request.
  return std::round(LetterSizeAgainst(*present.font, face, is_other_script) * kSteps) / kSteps;
}

int CPWL_FontMap::GetLookalikeFontIndex(char32_t character, int index) {
  const Entry* const present = At(index);
  if (!present) return -1;
  const CJXQPDF_Font& font = *present->font;
  pdf::SubstituteRequest request = DescribeLookalike(font, character);
  // The face has to be found by the request before it can be measured, so the size is filled in
  // last.
  request.letter_size = LetterSizeBeside(*present, request);
  const int found = AddEntry(AddInstalledFont(request), request.charset);
  if (!CoversChar(found, character)) return -1;
  // Done only once the font is known to show the character, and only where fonts may be added, as
  // AddedFonts belongs to the document.
  if (MayAdd()) pdf::AddedFonts::Of(document_).ReachAsHighAs(font, entries_[found].font);
  return found;
}
