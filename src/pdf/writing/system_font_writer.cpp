/*
 * Builds font dictionaries for fonts of the system and loads them as fonts of the document.
 * AddFont starts from a loaded face, AddWindowsFont from a logical description for which it loads
 * a substitute; both fill a Description and hand it to AddDescribedFont. There the charset decides
 * the form: with a Collection a composite font arises, whose descendant holds widths and
 * descriptor, without one a simple font with up to 224 widths. The entries are complete before the
 * document loads the font, because loading starts from the dictionary.
 */
#include "pdf/writing/system_font_writer.h"

#include <algorithm>
#include <span>

#include "base/code_page.h"
#include "pdf/core/objects/document.h"
#include "pdf/font/faces/unicode_encoding.h"
#include "pdf/font/fonts/glyph_names.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/writing/font_dictionaries.h"
#include "services/engine_context.h"

namespace {

using pdf::FontCharset;
namespace font_flag = pdf::font_flag;

constexpr int kFirstCode = 32, kFirstUpperCode = 128, kLastCode = 255;
// Makes a weight of 400 a stem width of 80.
constexpr int kWeightPerStemWidth = 5;

// Single-byte codes that have CIDs in a row. All other CIDs of a collection are a full em wide.
struct NarrowRun {
  // Code and CID rise together: in the first Japanese run, code 33 has CID 231 + 33 - 32 = 232.
  int first_cid, first_code, last_code;
};

constexpr NarrowRun kAsciiFromOne[] = {{1, 32, 126}};
constexpr NarrowRun kJapaneseRuns[] = {{231, 32, 125}, {326, 160, 160}, {327, 161, 223}, {631, 126, 126}};
constexpr NarrowRun kSimplifiedRuns[] = {{7716, 32, 32}, {814, 33, 126}};

struct Collection {
  FontCharset charset;
  int code_page;
  // The names of the CMaps lack the writing direction, which WriteCompositeFontEntries appends. An
  // empty unicode_cmap means that the charset's own codes are used in any case.
  std::string_view cmap, unicode_cmap, ordering;
  int supplement;
  std::span<const NarrowRun> narrow_runs;
};

constexpr Collection kCjkCollections[] = {
    {FontCharset::kShiftJis, base::kShiftJisCodePage, "90ms-RKSJ", "", "Japan1", 5, kJapaneseRuns},
    {FontCharset::kHangul, base::kKoreanCodePage, "KSCms-UHC", "", "Korea1", 2, kAsciiFromOne},
    {FontCharset::kGb2312, base::kGbkCodePage, "GBK-EUC", "UniGB-UTF16", "GB1", 2, kSimplifiedRuns},
    {FontCharset::kBig5, base::kBig5CodePage, "ETenms-B5", "UniCNS-UTF16", "CNS1", 4, kAsciiFromOne}};

// Shaped Thai needs glyphs that no character names.
constexpr Collection kThaiGlyphs{FontCharset::kThai, base::kThaiCodePage, "Identity", "", "Identity", 0, {}};

// Does not find kThaiGlyphs, which stands outside the table; AddFont chooses it by itself.
const Collection* CjkCollectionOf(FontCharset charset) {
  const Collection* found = std::ranges::find(kCjkCollections, charset, &Collection::charset);
  return found == std::end(kCjkCollections) ? nullptr : found;
}

// Of the single-byte charsets whose upper half is not WinAnsi's.
std::optional<int> UpperHalfCodePage(FontCharset charset) {
  using enum FontCharset;
  constexpr std::pair<FontCharset, int> kCodePages[] = {
      {kThai, 874},     {kEastEuropean, 1250}, {kCyrillic, 1251}, {kGreek, 1253},
      {kTurkish, 1254}, {kHebrew, 1255},       {kArabic, 1256},   {kBaltic, 1257}};
  for (const auto& [known, code_page] : kCodePages) {
    if (known == charset) return code_page;
  }
  // The caller has to tell apart the charsets that end here: some use WinAnsi, others get no upper
  // half.
  return std::nullopt;
}

// 0 for a code that the code page leaves free.
char16_t CharacterOf(int code, int code_page) {
  // The lower half is taken as ASCII whatever the code page, so only codes from 128 up are
  // decoded.
  if (code < kFirstUpperCode) return static_cast<char16_t>(code);
  const std::optional<CJXQ_WideString> text =
      base::DecodeExactly(code_page, std::string(1, static_cast<char>(code)));
  // A byte that does not make exactly one character, such as the first half of a double-byte code,
  // counts as free. So do the control characters from U+0080 to U+009F.
  const bool is_free = !text || text->size() != 1 || (*text)[0] < u'\u00A0';
  return is_free ? 0 : (*text)[0];
}

int AdvanceOf(const CJXQ_Font& face, char16_t character) {
  return face.GetGlyphAdvance(CJXQ_UnicodeEncoding(face).GlyphFromCharCode(character));
}

// What the two ways of naming a font decide; the rest is read from the face.
struct Description {
  // Only borrowed: the face has to live until AddDescribedFont returns, which lets AddWindowsFont
  // use a local one.
  const CJXQ_Font& face;
  CJXQ_ByteString name;
  FontCharset charset;
  const Collection* collection;  // null for a simple font
  bool vertical, unicode_codes, bold, italic;
  uint32_t flags;
  int italic_angle, ascent, descent, stem_width;
};

std::unique_ptr<CJXQPDF_Array> BuildCollectionWidths(const CJXQ_Font& face, const Collection& collection) {
  std::map<int, int> widths;
  // The collection is recognized by its address, so it must be passed on by reference or pointer
  // and not copied. Its CIDs are glyph numbers, which is why the widths are taken glyph by glyph;
  // glyph 0 gets no entry.
  if (&collection == &kThaiGlyphs) {
    for (int glyph = 1; glyph < face.GetServiceGlyphCount(); ++glyph)
      widths[glyph] = face.GetGlyphAdvance(glyph);
  }
  // Only the narrow CIDs are entered. No "DW" is written, so a reader takes its default of 1000
  // for the others, which is the full em.
  for (const NarrowRun& run : collection.narrow_runs) {
    for (int code = run.first_code; code <= run.last_code; ++code) {
      widths[run.first_cid + code - run.first_code] =
          AdvanceOf(face, CharacterOf(code, collection.code_page));
    }
  }
  return pdf::BuildWidthArray(widths);
}

// Returns the descendant.
CJXQPDF_Dictionary& WriteCompositeFontEntries(CJXQPDF_Document& document, const Description& font,
                                              CJXQPDF_Dictionary& dictionary) {
  const Collection& collection = *font.collection;
  CJXQPDF_Dictionary& descendant = *document.AddIndirectObject(NewPdfDictionary());
  descendant.SetNameFor("Type", "Font");
  descendant.SetNameFor("Subtype", "CIDFontType2");
  descendant.SetNameFor("BaseFont", font.name);
  descendant.SetFor("CIDSystemInfo", pdf::BuildCIDSystemInfo(collection.ordering, collection.supplement));
  descendant.SetFor("W", BuildCollectionWidths(font.face, collection));
  // Goes with the "Identity" CMap: the code in the text is the CID, and the CID is the glyph
  // number. The widths above rely on the same equality.
  if (&collection == &kThaiGlyphs) descendant.SetNameFor("CIDToGIDMap", "Identity");

  // Unicode codes need a CMap that reads them. With GB1 the choice is between "UniGB-UTF16" and
  // "GBK-EUC", and vertical writing makes the latter "GBK-EUC-V".
  const std::string cmap(font.unicode_codes && !collection.unicode_cmap.empty() ? collection.unicode_cmap
                                                                                : collection.cmap);
  dictionary.SetNameFor("Subtype", "Type0");
  dictionary.SetNameFor("Encoding", cmap + (font.vertical ? "-V" : "-H"));
  dictionary.SetFor("DescendantFonts", NewPdfArray())->AddReference(&document, descendant.GetObjNum());
  // The caller attaches the font descriptor to it, since in a composite font that belongs to the
  // descendant and not to the outer dictionary.
  return descendant;
}

std::unique_ptr<CJXQPDF_Dictionary> BuildUpperHalfEncoding(int code_page) {
  auto encoding = NewPdfDictionary();
  encoding->SetNameFor("BaseEncoding", "WinAnsiEncoding");
  CJXQPDF_Array* const differences = encoding->SetFor("Differences", NewPdfArray());
  // The number says for which code the first name stands; each name after it belongs to the next
  // code.
  differences->AddInteger(kFirstUpperCode);
  for (int code = kFirstUpperCode; code <= kLastCode; ++code) {
    const char16_t character = CharacterOf(code, code_page);
    const std::string_view name = character ? GlyphNameFromUnicode(character) : "";
    // A free or nameless code needs a placeholder, for a name left out would move all later ones
    // down by one code.
    differences->AddName(name.empty() ? ".notdef" : name);
  }
  return encoding;
}

void WriteSimpleFontEntries(CJXQPDF_Document& document, const Description& font,
                            CJXQPDF_Dictionary& dictionary) {
  // Three cases follow: a charset with its own upper half gets "Differences", one up to kSymbol
  // gets WinAnsi, and the rest gets no "Encoding" and ends at code 127.
  std::optional<int> code_page = UpperHalfCodePage(font.charset);
  if (code_page) {
    pdf::SetIndirectFor(dictionary, "Encoding", document, BuildUpperHalfEncoding(*code_page));
  } else if (font.charset <= FontCharset::kSymbol) {
    dictionary.SetNameFor("Encoding", "WinAnsiEncoding");
    code_page = base::kWesternCodePage;
  }

  // "Widths" must have one entry for each code from "FirstChar" to "LastChar": 224 up to code 255,
  // or 96 up to 127.
  const int last_code = code_page ? kLastCode : kFirstUpperCode - 1;
  dictionary.SetNameFor("Subtype", "TrueType");
  dictionary.SetIntegerFor("FirstChar", kFirstCode);
  dictionary.SetIntegerFor("LastChar", last_code);
  CJXQPDF_Array* const widths = dictionary.SetFor("Widths", NewPdfArray());
  for (int code = kFirstCode; code <= last_code; ++code) {
    // The codes of a symbol font are passed to the face as they are, not as characters of the
    // Western code page. Without a code page only ASCII is left, where code and character are the
    // same.
    const bool is_own_character = font.charset == FontCharset::kSymbol || !code_page;
    widths->AddInteger(AdvanceOf(font.face, is_own_character ? code : CharacterOf(code, *code_page)));
  }
}

std::unique_ptr<CJXQPDF_Dictionary> BuildDescriptor(const Description& font) {
  auto descriptor = NewPdfDictionary();
  descriptor->SetNameFor("Type", "FontDescriptor");
  descriptor->SetNameFor("FontName", font.name);
  const bool is_symbolic = font.charset == FontCharset::kSymbol;
  // Exactly one of the two flags is added; the flags of both callers go in here unchanged
  // otherwise.
  descriptor->SetIntegerFor("Flags",
                            font.flags | (is_symbolic ? font_flag::kSymbolic : font_flag::kNonSymbolic));
  pdf::SetFontBox(*descriptor, font.face);
  descriptor->SetIntegerFor("ItalicAngle", font.italic_angle);
  descriptor->SetIntegerFor("Ascent", font.ascent);
  descriptor->SetIntegerFor("Descent", font.descent);
  descriptor->SetIntegerFor("CapHeight", font.face.GetCapHeight());
  descriptor->SetIntegerFor("StemV", font.stem_width);
  return descriptor;
}

std::shared_ptr<CJXQPDF_Font> AddDescribedFont(CJXQPDF_Document& document, Description font) {
  // Comes before any entry is written, since "BaseFont" and "FontName" have to carry the same
  // name. A simple font that is bold and italic gets the ending ",BoldItalic"; a composite one
  // keeps its name.
  if (!font.collection && (font.bold || font.italic)) {
    font.name.append(",").append(font.bold ? "Bold" : "").append(font.italic ? "Italic" : "");
  }
  CJXQPDF_Dictionary& dictionary = *document.AddIndirectObject(NewPdfDictionary());
  dictionary.SetNameFor("Type", "Font");
  dictionary.SetNameFor("BaseFont", font.name);
  if (!font.collection) WriteSimpleFontEntries(document, font, dictionary);
  CJXQPDF_Dictionary& described =
      font.collection ? WriteCompositeFontEntries(document, font, dictionary) : dictionary;
  // `described` is the descendant of a composite font or the simple font itself.
  pdf::SetIndirectFor(described, "FontDescriptor", document, BuildDescriptor(font));
  return document.LoadFont(&dictionary);
}

// The narrowest of the characters that are little more than one stem.
int StemWidthOf(const CJXQ_Font& face) {
  int width = AdvanceOf(face, u'i');
  for (const char16_t character : {u'I', u'!', u'1'}) {
    if (const int other = AdvanceOf(face, character); other > 0 && other < width) width = other;
  }
  return width;
}

}  // namespace

bool CanEncodeInCharset(FontCharset charset, char16_t character) {
  const Collection* const collection = CjkCollectionOf(charset);
  // Only the CJK collections can say no. For any other charset, and for character 0, which stands
  // for no probe, the answer is yes.
  return character == 0 || !collection || base::EncodeExactly(collection->code_page, {&character, 1});
}

std::shared_ptr<CJXQPDF_Font> AddFont(CJXQPDF_Document& document, const CJXQ_Font& face, FontCharset charset,
                                      bool vertical, char16_t probe) {
  // Leaves before anything has been added to the document.
  if (!face.HasFace()) return nullptr;
  const CJXQ_SubstFont* const substitute = face.GetSubstFont();
  const bool is_thai = charset == FontCharset::kThai;
  // Thai becomes a composite font only while the context feature is enabled; otherwise it is a
  // simple font with code page 874. A probe that the charset cannot encode asks for Unicode codes,
  // which take effect only where the collection has a CMap for them. A face without a substitute
  // record has no weight to derive the stem from, so it is measured.
  auto font = AddDescribedFont(
      document, {.face = face,
                 .name = pdf::BaseFontName(face, substitute ? substitute->family.UTF8Encode() : ""),
                 .charset = charset,
                 .collection = is_thai && IsContextFeatureEnabled() ? &kThaiGlyphs : CjkCollectionOf(charset),
                 .vertical = vertical,
                 .unicode_codes = !CanEncodeInCharset(charset, probe),
                 .bold = face.IsBold(),
                 .italic = face.IsItalic(),
                 .flags = pdf::StyleFlags(face),
                 .italic_angle = substitute ? substitute->italic_angle : 0,
                 .ascent = face.GetAscent(),
                 .descent = face.GetDescent(),
                 .stem_width = substitute ? substitute->weight / kWeightPerStemWidth : StemWidthOf(face)});
  // Loading may fail, so the pointer is tested first.
  if (font && is_thai) font->AddFlags(pdf::font_state::kCidIsGlyph);
  return font;
}

std::shared_ptr<CJXQPDF_Font> AddWindowsFont(CJXQPDF_Document& document, const pdf::LogicalFont& font,
                                             bool vertical, bool use_name_table) {
  // A weight of 500 still counts as plain, while 600 is bold and gives a stem width of 120.
  constexpr int kHeaviestPlainWeight = 500;
  using Family = pdf::LogicalFont::Family;
  const uint32_t flags = (font.italic ? font_flag::kItalic : 0) |
                         (font.fixed_pitch ? font_flag::kFixedPitch : 0) |
                         (font.family == Family::Serif ? font_flag::kSerif : 0) |
                         (font.family == Family::Script ? font_flag::kScript : 0);
  CJXQ_Font face;
  // The substitute is loaded before the document is touched, so a failure adds no objects to it.
  if (!face.LoadSubstitute(
          {.name = font.face_name, .flags = flags, .weight = font.weight, .charset = font.charset})) {
    return nullptr;
  }

  // Thai has no collection here and always becomes a simple font, unlike in AddFont.
  const Collection* const collection = CjkCollectionOf(font.charset);
  CJXQ_ByteString name = CJXQ_ByteString::FromUnicode(font.face_name);
  // The name goes into the dictionaries without spaces. The substitute above was looked up with
  // the face name as given.
  name.Remove(' ');
  const pdf::GlyphBox box = face.GetRoundedBBox();
  // The name table of the face is consulted only for CJK fonts, and only on request; others keep
  // the given name. Ascent and descent are the edges of the bounding box, where AddFont asks the
  // face for its own values.
  return AddDescribedFont(document,
                          {.face = face,
                           .name = use_name_table && collection ? pdf::BaseFontName(face, name) : name,
                           .charset = font.charset,
                           .collection = collection,
                           .vertical = vertical,
                           .unicode_codes = false,
                           .bold = font.weight > kHeaviestPlainWeight,
                           .italic = font.italic,
                           .flags = flags,
                           .italic_angle = base::ToIntClamped(face.GetItalicAngle()),
                           .ascent = box.top,
                           .descent = box.bottom,
                           .stem_width = font.weight / kWeightPerStemWidth});
}
