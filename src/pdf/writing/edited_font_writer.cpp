/*
 * Writes fonts that an editor has added or changed into the dictionaries of a PDF document:
 * widths, ToUnicode map, descendant font and embedded program. The Create functions load a face,
 * build a Type 0 dictionary from it and load the font from that. After editing,
 * UpdateEditedCIDFont and FinalizeEditedFont take the codes of the font's ToUnicode map if it has
 * changed, and most of their work ends in WriteGlyphs, where codes, CIDs and glyph numbers are the
 * same. Embed records the glyphs by descriptor in a service of the document, so that later subsets
 * grow and a program that came with the file is left alone.
 */
#include "pdf/writing/edited_font_writer.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/cmaps/tounicode_map.h"
#include "pdf/font/fonts/cid_font.h"
#include "pdf/font/fonts/simple_font.h"
#include "pdf/page/page.h"
#include "pdf/writing/font_programs.h"

namespace {

using pdf::FaceFormat;
using pdf::GlyphSet;

// What has been embedded into a document so far, by font descriptor: every subset must keep the glyphs
// of the one that it replaces.
struct EmbeddedGlyphs {
  // An entry also marks the program as one that may be replaced. Without an entry, Embed takes an
  // existing program for one that came with the file.
  std::map<const CJXQPDF_Dictionary*, GlyphSet> by_descriptor;
};

// CIDs and glyph numbers have two bytes, so a larger code can't stand for a glyph.
bool IsGlyph(uint32_t code) { return code <= UINT16_MAX; }

// All codes of the font's ToUnicode map if it has learnt any since the last call; else none.
GlyphSet TakeChangedCodes(CJXQPDF_Font& font) {
  CJXQPDF_ToUnicodeMap* const map = font.GetToUnicodeMap();
  if (!map || !map->IsChanged()) return {};
  // Taking the codes uses up the change: until the font learns another code, the next call returns
  // none, and the callers take that for nothing to write.
  map->ClearChanged();
  GlyphSet codes;
  for (const uint32_t code : map->GetCodes()) {
    if (IsGlyph(code)) codes.insert(static_cast<int>(code));
  }
  return codes;
}

// The map must exist. WriteGlyphs gets here after TakeChangedCodes has found codes in it.
std::unique_ptr<CJXQPDF_Stream> BuildToUnicodeForGlyphList(const CJXQPDF_Font& font, const GlyphSet& glyphs) {
  pdf::CodeTexts texts;
  for (const int glyph : glyphs) {
    CJXQ_WideString text = font.GetToUnicodeMap()->Lookup(glyph);
    // For a glyph that the map has no text for, the face is asked for a character. A text that
    // begins with U+0000 is left out below.
    if (text.empty()) base::AppendUtf16CodePoint(text, font.GetFace().FirstCodeOfGlyph(glyph));
    if (text[0] != 0) texts[glyph] = text;
  }
  return BuildToUnicodeStream(texts);
}

// A Type 0 font has exactly one descendant. Any other number gives null, and then there is no CID
// font to write to.
CJXQPDF_Dictionary* OnlyDescendant(const CJXQPDF_Dictionary& font) {
  const CJXQPDF_Array* descendants = font.GetArrayFor("DescendantFonts");
  return descendants && descendants->size() == 1 ? descendants->GetDictAt(0) : nullptr;
}

// Readers look a code up among a CFF font's CIDs, so these must be its glyph numbers.
bool CanEmbedByGlyphNumbers(const CJXQ_Font& face) {
  const FaceFormat format = pdf::FormatOf(face);
  if (!face.IsEmbeddingAllowed() || (format != FaceFormat::TrueType && format != FaceFormat::Cff))
    return false;
  const std::vector<uint16_t> glyphs = face.GetGlyphsOfCids();
  for (size_t cid = 0; cid < glyphs.size(); ++cid) {
    // An entry of 0 does no harm, as that CID has no glyph. If CID 5 led to glyph 7, text written
    // with glyph numbers would show the wrong shapes.
    if (glyphs[cid] != 0 && glyphs[cid] != cid) return false;
  }
  return true;
}

// Without `glyphs`, the whole face.
void Embed(CJXQPDF_Document& document, const CJXQ_Font& face, const GlyphSet* glyphs,
           CJXQPDF_Dictionary& descendant) {
  const bool is_cff = pdf::FormatOf(face) == FaceFormat::Cff;
  // These two are set even if no program can be embedded, so that the dictionary fits the face.
  // CIDToGIDMap belongs to CIDFontType2, so a CFF font has none.
  descendant.SetNameFor("Subtype", is_cff ? "CIDFontType0" : "CIDFontType2");
  descendant.SetFor("CIDToGIDMap", is_cff ? nullptr : NewPdfName("Identity"));

  CJXQPDF_Dictionary* const descriptor = descendant.GetDictFor("FontDescriptor");
  if (!descriptor || !CanEmbedByGlyphNumbers(face)) return;
  const std::string_view key = is_cff ? "FontFile3" : "FontFile2";

  // A program that came with the file stays: nobody knows which of its glyphs other pages show.
  const bool has_program = descriptor->GetStreamFor(key) != nullptr;
  auto& embedded = document.GetService<EmbeddedGlyphs>().by_descriptor;
  // This must come before embedded[descriptor] below, which creates the entry that is asked for
  // here.
  if (has_program && !embedded.contains(descriptor)) return;

  GlyphSet& all = embedded[descriptor];
  // With {3, 36, 37} embedded, {36} changes nothing, while {36, 40} leads to a new program with
  // {3, 36, 37, 40}. Both sets have to be sorted for this test.
  if (glyphs && has_program && std::ranges::includes(all, *glyphs)) return;
  if (glyphs) all.insert(glyphs->begin(), glyphs->end());
  pdf::SetIndirectFor(*descriptor, key, document, EmbedFontSubset(face, glyphs ? &all : nullptr));
  descriptor->MarkChanged();
}

// Returns the glyphs that are embedded for `descendant`, if all there is of it is what would be written for
// these glyphs of `face` today. Then their numbers mean the same, and more glyphs can join them.
std::optional<GlyphSet> GlyphsTakenFrom(const CJXQ_Font& face, const CJXQPDF_Dictionary& descendant) {
  const CJXQPDF_Array* const widths = descendant.GetArrayFor("W");
  const CJXQPDF_Dictionary* const descriptor = descendant.GetDictFor("FontDescriptor");
  const bool is_cff = pdf::FormatOf(face) == FaceFormat::Cff;
  const CJXQPDF_Stream* const program =
      descriptor ? descriptor->GetStreamFor(is_cff ? "FontFile3" : "FontFile2") : nullptr;
  // With a stream as CIDToGIDMap the numbers in "W" would be CIDs with glyphs of their own, not
  // glyph numbers.
  if (!widths || !program || descendant.GetStreamFor("CIDToGIDMap")) return std::nullopt;

  GlyphSet glyphs;
  pdf::CidMetrics known;
  known.LoadMetricsArray(*widths, 1);
  for (int cid = 0; cid <= UINT16_MAX; ++cid) {
    // The glyph list isn't stored anywhere, so it is read back from the widths: a CID that has one
    // counts as a glyph.
    if (known.Find(cid)) glyphs.insert(cid);
  }
  // Differing widths settle the matter before a subset has to be built.
  if (!BuildWidthsFromGlyphs(face, glyphs, nullptr)->Equals(widths)) return std::nullopt;
  // This relies on EmbedFontSubset giving the same program for the same glyphs. If its output
  // changes, programs from earlier sessions are no longer recognised, and the face is embedded
  // once more beside them.
  const auto written = EmbedFontSubset(face, &glyphs);
  const bool is_same =
      CJXQPDF_StreamReader(program).GetText() == CJXQPDF_StreamReader(written.get()).GetText();
  return is_same ? std::optional(glyphs) : std::nullopt;
}

// Earlier sessions may have embedded the face of `font`. Then it shares their glyphs and adds its own, so
// that a document that is edited day after day has each face once.
void ShareEarlierGlyphs(const CJXQPDF_Font& font) {
  CJXQPDF_Document& document = *font.GetDocument();
  CJXQPDF_Dictionary& dictionary = *font.GetFontDict();
  auto& embedded = document.GetService<EmbeddedGlyphs>().by_descriptor;
  const CJXQPDF_Dictionary* const own = OnlyDescendant(dictionary);
  // A descriptor with an entry has been written or shared in this session already, so there is no
  // need to search again.
  if (!own || embedded.contains(own->GetDictFor("FontDescriptor")) || !CanEmbedByGlyphNumbers(font.GetFace()))
    return;

  // Starts with the font's own descendant, so that it isn't found as its own predecessor. Further
  // down it also holds the "Font" dictionaries of pages that have been searched.
  std::set<const CJXQPDF_Dictionary*> seen{own};
  const auto shares = [&](const CJXQPDF_Object* object) {
    const CJXQPDF_Dictionary* const other = object ? object->GetDict() : nullptr;
    // Comparing names comes first because GlyphsTakenFrom may have to build a whole subset.
    if (!other || other->GetConstStringFor("BaseFont") != dictionary.GetConstStringFor("BaseFont"))
      return false;
    CJXQPDF_Dictionary* const descendant = OnlyDescendant(*other);
    // A descendant without an object number can't be referred to from a second font.
    if (!descendant || descendant->GetObjNum() == 0 || !seen.insert(descendant).second) return false;
    std::optional<GlyphSet> glyphs = GlyphsTakenFrom(font.GetFace(), *descendant);
    if (!glyphs) return false;
    // With this entry Embed may replace the earlier program by a larger one. Without it the
    // program would count as one that came with the file, and new glyphs would be missing.
    embedded[descendant->GetDictFor("FontDescriptor")] = std::move(*glyphs);
    dictionary.SetFor("DescendantFonts", NewPdfArray())->AddReference(&document, descendant->GetObjNum());
    descendant->MarkChanged();
    return true;
  };
  for (const uint32_t number : document.GetLoadedObjectNumbers()) {  // also those of notes and fields
    if (shares(document.GetLoadedObject(number))) return;
  }
  for (int i = 0; i < document.GetPageCount(); ++i) {
    const CJXQPDF_Object* const resources =
        CJXQPDF_Page::GetInheritableAttr(document.GetPage(i), "Resources");
    const CJXQPDF_Dictionary* const fonts =
        resources && resources->GetDict() ? resources->GetDict()->GetDictFor("Font") : nullptr;
    // Pages often share one "Font" dictionary, which is then searched once.
    if (!fonts || !seen.insert(fonts).second) continue;
    if (std::ranges::any_of(*fonts, [&](const auto& entry) { return shares(entry.value.get()); })) return;
  }
}

// Here a glyph number serves as code and as CID, so the font needs an Identity encoding. Returns
// false if there isn't exactly one descendant.
bool WriteGlyphs(const CJXQPDF_Font& font, const GlyphSet& glyphs) {
  CJXQPDF_Document& document = *font.GetDocument();
  // Looked up afresh, because ShareEarlierGlyphs or MakeComposite may have put another descendant
  // in place.
  CJXQPDF_Dictionary* const descendant = OnlyDescendant(*font.GetFontDict());
  if (!descendant) return false;
  pdf::SetIndirectFor(*font.GetFontDict(), "ToUnicode", document, BuildToUnicodeForGlyphList(font, glyphs));
  // The present array goes in as well, since a shared descendant can have widths for glyphs that
  // aren't in `glyphs`.
  descendant->SetFor("W", BuildWidthsFromGlyphs(font.GetFace(), glyphs, descendant->GetArrayFor("W")));
  Embed(document, font.GetFace(), &glyphs, *descendant);
  return true;
}

// For old text as well as for what has been taught.
void WriteTextsOfByteCodes(const CJXQPDF_Font& font) {
  pdf::CodeTexts texts;
  for (uint32_t code = 0; code < pdf::kByteCodeCount; ++code) {
    // A taught character goes before what the font's own encoding says about the code.
    const auto taught = font.GetAddedUnicodes().find(code);
    const std::u16string text = taught != font.GetAddedUnicodes().end() ? CJXQ_WideString(1, taught->second)
                                                                        : font.UnicodeFromCharCode(code);
    if (!text.empty()) texts[code] = text;
  }
  pdf::SetIndirectFor(*font.GetFontDict(), "ToUnicode", *font.GetDocument(), BuildToUnicodeStream(texts));
}

void RewriteAsType1(const CJXQPDF_Font& font, std::string_view name) {
  constexpr int kLastCode = 255;
  CJXQPDF_Document& document = *font.GetDocument();
  CJXQPDF_Dictionary& dictionary = *font.GetFontDict();
  const CJXQ_Font& face = font.GetFace();
  dictionary.SetNameFor("Subtype", "Type1");
  dictionary.SetNameFor("BaseFont", name);

  const int first = std::clamp(dictionary.GetIntegerFor("FirstChar"), 0, kLastCode);
  // The range has at least one code and stays within a byte: 32 and 20 become 32 and 32, 300 and
  // 400 become 255 and 255. "Widths" then has one entry for each code of it.
  const int last = std::clamp(dictionary.GetIntegerForOr("LastChar", kLastCode), first, kLastCode);
  dictionary.SetIntegerFor("FirstChar", first);
  dictionary.SetIntegerFor("LastChar", last);
  CJXQPDF_Array* const widths = dictionary.SetFor("Widths", NewPdfArray());
  for (int code = first; code <= last; ++code) {
    const int glyph = font.GlyphForCharCode(code).index;
    widths->AddInteger(glyph > 0 ? face.GetGlyphAdvance(glyph) : 0);
  }

  auto descriptor = BuildFontDescriptorDict(face, name);
  if (face.IsEmbeddingAllowed()) {
    // The program has to be attached before the descriptor is moved into the document below.
    pdf::SetIndirectFor(*descriptor, "FontFile", document, pdf::BuildType1Program(face.GetFontData()));
  }
  pdf::SetIndirectFor(dictionary, "FontDescriptor", document, std::move(descriptor));
  if (!font.GetAddedUnicodes().empty()) WriteTextsOfByteCodes(font);
}

// The glyphs of a simple font's taught codes, or else of `codes`.
GlyphSet GlyphsOfSimpleFont(const CJXQPDF_Font& font, GlyphSet codes) {
  // Taught codes replace the given ones altogether.
  if (!font.GetAddedUnicodes().empty()) codes.clear();
  for (const auto& [code, unit] : font.GetAddedUnicodes()) {
    if (IsGlyph(code)) codes.insert(static_cast<int>(code));
  }

  GlyphSet glyphs;
  for (const int code : codes) {
    const auto taught = font.GetGlyphOverrides().find(code);
    const int glyph =
        taught != font.GetGlyphOverrides().end() ? taught->second : font.GlyphForCharCode(code).index;
    // An override goes before the encoding. A code for which neither gives a glyph is itself taken
    // as the glyph number.
    glyphs.insert(glyph > 0 ? glyph : code);
  }
  return glyphs;
}

// Turns the dictionary into that of a Type 0 font, but leaves "Encoding" to the callers, who need
// different ones.
void MakeComposite(CJXQPDF_Font& font, std::string_view name) {
  CJXQPDF_Document& document = *font.GetDocument();
  CJXQPDF_Dictionary& dictionary = *font.GetFontDict();
  // In a Type 0 font these belong to the descendant.
  for (const char* key : {"FirstChar", "LastChar", "Widths", "FontDescriptor"}) dictionary.RemoveFor(key);
  dictionary.SetNameFor("Subtype", "Type0");
  dictionary.SetNameFor("BaseFont", name);
  // An existing descendant stays, with the glyphs and widths that it has.
  if (dictionary.GetArrayFor("DescendantFonts")) return;

  const CJXQPDF_Object* descendant =
      document.AddIndirectObject(BuildCIDFontType2Dict(document, font.GetFace(), name));
  dictionary.SetFor("DescendantFonts", NewPdfArray())->AddReference(&document, descendant->GetObjNum());
}

// The font gets a CMap of its own, so that its text stays right wherever it stands, also on pages that are
// not open. Without a program glyph numbers would mean nothing, so then it stays a simple font.
bool EmbedUnderByteCodes(CJXQPDF_Font& font, std::string_view name) {
  // Comes first, so that a font that stays simple below has its texts too.
  WriteTextsOfByteCodes(font);
  if (!CanEmbedByGlyphNumbers(font.GetFace())) return true;

  // Only a TrueType program can have a map between CIDs and glyphs, and so a width for each code.
  const bool maps_cids = pdf::FormatOf(font.GetFace()) == FaceFormat::TrueType;
  // Two bytes for each CID, high byte first; CIDs that aren't filled in lead to glyph 0. Code 65
  // with glyph 300 puts 1 and 44 at 130 and 131.
  base::Bytes glyphs_of_cids(2 * pdf::kByteCodeCount);
  std::map<uint32_t, int> cids_by_code;
  std::map<int, int> widths;
  GlyphSet glyphs;
  for (uint32_t code = 0; code < pdf::kByteCodeCount; ++code) {
    const int glyph = std::max(font.GlyphForCharCode(code).index, 0);
    if (glyph == 0 && code != ' ') continue;  // subsets often lack the blank, but not its width
    int width = font.GetCharAdvance(code);
    // A code that has just been taught may have no width in the font yet, so the face supplies it.
    if (width == 0 && font.GetAddedUnicodes().contains(code)) width = font.GetFaceAdvance(code);
    const int cid = cids_by_code[code] = maps_cids ? static_cast<int>(code) : glyph;
    // In a CFF font two codes can share a glyph and thus a CID, which then gets the larger width.
    widths[cid] = std::max(widths[cid], width);
    glyphs_of_cids[2 * code] = static_cast<uint8_t>(glyph >> 8);
    glyphs_of_cids[2 * code + 1] = static_cast<uint8_t>(glyph);
    glyphs.insert(glyph);
  }

  // Glyphs and widths are gathered above, before this removes the simple font's entries.
  MakeComposite(font, name);
  CJXQPDF_Dictionary* const descendant = OnlyDescendant(*font.GetFontDict());
  if (!descendant) return false;
  pdf::SetIndirectFor(*font.GetFontDict(), "Encoding", *font.GetDocument(),
                      pdf::BuildByteCodeCMap(cids_by_code));
  descendant->SetFor("W", pdf::BuildWidthArray(widths));
  Embed(*font.GetDocument(), font.GetFace(), &glyphs, *descendant);
  if (maps_cids) {
    // Has to follow Embed, which sets this entry to "Identity".
    pdf::SetIndirectFor(*descendant, "CIDToGIDMap", *font.GetDocument(), pdf::NewFlateStream(glyphs_of_cids));
  }
  return true;
}

// For a font whose face is loaded.
CJXQPDF_Dictionary& AddType0Dict(CJXQPDF_CIDFont& font, std::u16string_view name, bool vertical) {
  CJXQPDF_Document& document = *font.GetDocument();
  return *document.AddIndirectObject(
      BuildType0FontDict(document, font.GetFace(), WideStringToUtf8(name), vertical));
}

}  // namespace

// The keys of `texts` are glyph numbers. Returns null if the program can't be loaded as a face or
// the finished dictionary can't be loaded as a font.
std::shared_ptr<CJXQPDF_CIDFont> CreateCIDFontFromFontData(CJXQPDF_Document& document,
                                                           std::u16string_view name, base::ByteSpan program,
                                                           const pdf::CodeTexts& texts, bool vertical) {
  // The font starts without a dictionary, because its dictionary is built from the loaded face.
  auto font = std::make_shared<CJXQPDF_CIDFont>(&document, nullptr);
  if (!font->GetFace().LoadFromMemory(program)) return nullptr;
  CJXQPDF_Dictionary& dictionary = AddType0Dict(*font, name, vertical);
  pdf::SetIndirectFor(dictionary, "ToUnicode", document, BuildToUnicodeStream(texts));

  GlyphSet glyphs;
  for (const auto& [glyph, text] : texts) {
    if (IsGlyph(glyph)) glyphs.insert(static_cast<int>(glyph));
  }
  CJXQPDF_Dictionary& descendant = *OnlyDescendant(dictionary);
  descendant.SetFor("W", BuildWidthsFromGlyphs(font->GetFace(), glyphs, nullptr));
  // The whole program goes in, although only the glyphs in `texts` have got widths above.
  Embed(document, font->GetFace(), nullptr, descendant);
  return font->LoadType0Dict(dictionary) ? font : nullptr;
}

// No program is embedded here; that is left to WriteGlyphs, once the font has learnt codes.
std::shared_ptr<CJXQPDF_CIDFont> CreateCIDFontFromSubstitute(CJXQPDF_Document& document,
                                                             const pdf::SubstituteRequest& request) {
  auto font = std::make_shared<CJXQPDF_CIDFont>(&document, nullptr);
  if (!font->GetFace().LoadSubstitute(request)) return nullptr;
  return font->LoadType0Dict(AddType0Dict(*font, request.name, request.vertical)) ? font : nullptr;
}

std::shared_ptr<CJXQPDF_CIDFont> CreateCIDFontFromData(CJXQPDF_Document& document,
                                                       const pdf::FaceLocation& location) {
  auto font = std::make_shared<CJXQPDF_CIDFont>(&document, nullptr);
  CJXQ_Font& face = font->GetFace();
  if (!face.LoadFromSystemFace(location, /*vertical=*/false)) return nullptr;
  return font->LoadType0Dict(AddType0Dict(*font, face.GetDisplayName(), false)) ? font : nullptr;
}

bool UpdateEditedCIDFont(CJXQPDF_Font& font, bool force) {
  // Unless forced, this is for fonts whose text was written with glyph numbers. The flag is
  // cleared below, so a second call without `force` ends here.
  if (!force && !font.UsesGlyphIdCodes()) return true;
  if (!font.GetDocument() || !font.GetFontDict()) return false;
  font.ClearFlags(pdf::font_state::kGlyphIdCodes);
  const GlyphSet glyphs = TakeChangedCodes(font);
  if (glyphs.empty()) return true;
  // Must come before WriteGlyphs, which then adds the new glyphs to the shared descendant.
  ShareEarlierGlyphs(font);
  return WriteGlyphs(font, glyphs);
}

bool FinalizeEditedFont(CJXQPDF_Font& font) {
  if (!font.GetDocument() || !font.GetFontDict()) return false;
  const CJXQ_Font& face = font.GetFace();
  // Done before anything is read from `face`, as its glyph numbers and its name go into the file.
  if (face.GetSubstFont() && face.GetSubstFont()->is_generic) font.ReloadSubstituteFace();
  GlyphSet codes = TakeChangedCodes(font);
  if (codes.empty()) return true;
  if (!face.HasFace()) return false;

  const CJXQ_ByteString name =
      face.GetSubstFont() ? pdf::BaseFontName(face, font.GetBaseFont()) : font.GetBaseFont();
  // Has to be asked now, because MakeComposite adds this key.
  const bool is_composite = font.GetFontDict()->KeyExist("DescendantFonts");
  if (pdf::FormatOf(face) == FaceFormat::Type1) {
    if (!is_composite) RewriteAsType1(font, name);
    return true;
  }

  if (pdf::KeepsByteCodes(font)) return EmbedUnderByteCodes(font, name);

  // Some simple fonts are read as CID fonts of a national encoding.
  if (!is_composite && font.AsCIDFont()) font.ReapplyGlyphOverrides();
  // WriteGlyphs wants glyph numbers, but the codes of a simple font are characters of its
  // encoding. Those of a composite CID font are passed on as they are.
  if (!is_composite || !font.AsCIDFont()) codes = GlyphsOfSimpleFont(font, std::move(codes));
  MakeComposite(font, name);
  font.GetFontDict()->SetNameFor("Encoding", font.IsVerticalCIDFont() ? "Identity-V" : "Identity-H");
  // The dictionary now says two bytes for each code, and the loaded font has to agree with it.
  font.SetTwoByteCodes();
  return WriteGlyphs(font, codes);
}

// Adds texts for codes that have none; what the map already says stays.
void CompleteToUnicode(CJXQPDF_Font& font, const pdf::CodeTexts& texts) {
  if (!font.GetDocument() || !font.GetFontDict()) return;
  const int bytes_per_code = font.AsCIDFont() ? 2 : 1;
  const CJXQPDF_ToUnicodeMap* const map = font.GetToUnicodeMap();
  pdf::CodeTexts missing;
  for (const auto& [code, text] : texts) {
    const bool is_known = map && !map->Lookup(code).empty();
    // The map is written for codes of one length, so a one-byte code of a CID font is left out.
    if (!is_known && !text.empty() && font.GetCodeByteLength(code) == bytes_per_code) missing[code] = text;
  }
  if (missing.empty()) return;
  if (map) {
    AppendToUnicode(*font.GetDocument(), *font.GetFontDict(), missing, bytes_per_code);
    // The loaded map gets the same texts as the stream, so that both agree without a reload.
    for (const auto& [code, text] : missing) font.SetToUnicodeText(code, text);
    return;
  }
  // Some programs no longer ask the encoding once there is a map.
  for (uint32_t code = 0; bytes_per_code == 1 && code < pdf::kByteCodeCount; ++code) {
    // try_emplace keeps a text from `texts` where the encoding has one too.
    if (CJXQ_WideString text = font.UnicodeFromCharCode(code); !text.empty()) missing.try_emplace(code, text);
  }
  pdf::SetIndirectFor(*font.GetFontDict(), "ToUnicode", *font.GetDocument(),
                      BuildToUnicodeStream(missing, bytes_per_code));
  font.ReloadToUnicode();
}
