/*
 * Builds the PDF objects that describe a font, with values read from a loaded face: descriptor,
 * width array, CMaps and the dictionaries of a composite font. BuildType0FontDict joins most of
 * them: it settles the name, adds an empty text map and hangs in a descendant, which brings its
 * own descriptor. New CMaps, whether they lead to CIDs or to text, are put together by
 * NewCMapStream, while AppendToUnicode extends the text of one that exists. Most builders return
 * an object that no document holds yet; SetIndirectFor gives such an object to the document and
 * leaves a reference under a key.
 */
#include "pdf/writing/font_dictionaries.h"

#include <algorithm>
#include <vector>

#include "base/number_text.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/font/fonts/cid_metrics.h"
#include "pdf/font/fonts/font_face.h"

namespace {

CJXQ_WideString FamilyOf(const CJXQ_Font& face) {
  constexpr int kFamilyNameId = 1, kUsEnglish = 1033;
  CJXQ_WideString family = face.GetNameTableString(kFamilyNameId, kUsEnglish);
  if (family.empty()) family = face.GetFamilyName();

  // FreeType writes "?" for what is not ASCII; the name that was asked for is then the better one.
  const CJXQ_SubstFont* substitute = face.GetSubstFont();
  // The requested name counts only if the substitute is exact; otherwise it would name a family
  // that this face does not belong to.
  const bool has_better = substitute && substitute->is_exact && !substitute->family.empty();
  return has_better && family.FindChar(u'?') >= 0 ? substitute->family : family;
}

// The classes of a font file run from 1 to 9, with 5 as normal; 3 gives Condensed. The remainder
// keeps every number inside the table, so 0 and 10 both give Normal.
std::string_view StretchName(int width_class) {
  constexpr std::string_view kNames[] = {"Normal",        "UltraCondensed", "ExtraCondensed", "Condensed",
                                         "SemiCondensed", "Normal",         "SemiExpanded",   "Expanded",
                                         "ExtraExpanded", "UltraExpanded"};
  return kNames[width_class % std::size(kNames)];
}

enum class CodeSize { OneByte, TwoBytes };

// The number is always written with four digits, and for codes of one byte the first two are
// dropped: 0x41 becomes 0041 and then <41>. A larger code would lose its high byte here.
std::string CodeText(uint32_t code, CodeSize size) {
  const std::string digits = FormatHex16(static_cast<uint16_t>(code));
  return std::string("<").append(digits, size == CodeSize::OneByte ? 2 : 0).append(">");
}

// `kind` names the blocks in which the codes stand with their targets.
std::unique_ptr<CJXQPDF_Stream> NewCMapStream(std::string_view definitions, CodeSize size,
                                              const std::string& kind,
                                              const std::map<uint32_t, std::string>& targets) {
  // The CMap format allows at most 100 entries in one block.
  constexpr size_t kMaxInBlock = 100;
  std::string cmap = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n";
  cmap += definitions;
  // The range tells readers how many bytes to take for a code. It covers all codes of the size:
  // <00> to <FF>, or <0000> to <FFFF>, as CodeText shortens both ends alike.
  cmap += "1 begincodespacerange\n" + CodeText(0, size) + " " + CodeText(UINT16_MAX, size) +
          "\nendcodespacerange\n";

  // Without entries there is no block at all: one that begins must also end.
  auto entry = targets.begin();
  for (size_t left = targets.size(); left > 0;) {
    // The iterator runs on from block to block: 250 targets give blocks of 100, 100 and 50. The
    // number in front of each block must be the exact count of its entries.
    const size_t count = std::min(left, kMaxInBlock);
    cmap += std::to_string(count) + " begin" + kind + "\n";
    for (size_t i = 0; i < count; ++i, ++entry)
      cmap += CodeText(entry->first, size) + " " + entry->second + "\n";
    cmap += "end" + kind + "\n";
    left -= count;
  }
  cmap += "endcmap CMapName currentdict /CMap defineresource pop end end";
  return pdf::NewFlateStream(base::AsBytes(cmap));
}

}  // namespace

namespace pdf {

// The document takes over the object, and the reference replaces whatever the key held before.
void SetIndirectFor(CJXQPDF_Dictionary& dictionary, std::string_view key, CJXQPDF_Document& document,
                    ObjectPtr object) {
  dictionary.SetReferenceFor(key, &document, document.AddIndirectObject(std::move(object))->GetObjNum());
}

// The name in the face comes first and the fallback serves if it is empty. Either loses its
// spaces, so Liberation Sans becomes LiberationSans.
CJXQ_ByteString BaseFontName(const CJXQ_Font& face, std::string_view fallback) {
  CJXQ_ByteString name = face.GetPsName();
  if (name.empty()) name = fallback;
  name.Remove(' ');
  return name;
}

uint32_t StyleFlags(const CJXQ_Font& face) {
  return (face.IsItalic() ? font_flag::kItalic : 0) | (face.IsBold() ? font_flag::kForceBold : 0) |
         (face.IsFixedWidth() ? font_flag::kFixedPitch : 0);
}

void SetFontBox(CJXQPDF_Dictionary& descriptor, const CJXQ_Font& face) {
  const GlyphBox box = face.GetBBox().value_or(GlyphBox());
  CJXQPDF_Array* const edges = descriptor.SetFor("FontBBox", NewPdfArray());
  // A PDF rectangle goes left, lower, right, upper. The smaller vertical edge is put first,
  // whichever way up the face's box is.
  for (const int edge : {box.left, std::min(box.bottom, box.top), box.right, std::max(box.bottom, box.top)}) {
    edges->AddInteger(edge);
  }
}

std::unique_ptr<CJXQPDF_Stream> NewFlateStream(base::ByteSpan data) {
  auto stream = NewPdfStream(FlateEncode(data));
  // The filter entry must match the packed data, as readers unpack by it.
  stream->GetDict()->SetNameFor("Filter", "FlateDecode");
  return stream;
}

// Writes the two forms of a W array: first, last and width for a run of equal widths, otherwise
// first and a list. For 1:500, 2:600, 3:600, 4:600, 5:1 the result is 1 [500] 2 4 600 5 [1]. The
// map supplies the CIDs in rising order without duplicates, which the look ahead relies on; no
// entries give an empty array.
std::unique_ptr<CJXQPDF_Array> BuildWidthArray(const std::map<int, int>& widths) {
  const std::vector<std::pair<int, int>> entries(widths.begin(), widths.end());
  const auto next_follows = [&](size_t i) {
    // Both forms leave out the numbers in between, so a gap between CIDs must end a run or a list.
    return i + 1 < entries.size() && entries[i + 1].first == entries[i].first + 1;
  };
  const auto next_repeats = [&](size_t i) {
    return next_follows(i) && entries[i + 1].second == entries[i].second;
  };

  auto array = NewPdfArray();
  for (size_t i = 0; i < entries.size(); ++i) {
    // The first CID is written before the loops below move i on to the last entry they take in.
    array->AddInteger(entries[i].first);
    if (next_repeats(i)) {
      while (next_repeats(i)) ++i;
      array->AddInteger(entries[i].first);
      array->AddInteger(entries[i].second);
    } else {
      CJXQPDF_Array* const list = array->Add(NewPdfArray());
      // The list stops before an entry that begins a run of its own. In the example above, 2 has
      // the same width as 3, so the list of 1 closes after 500.
      list->AddInteger(entries[i].second);
      while (next_follows(i) && !next_repeats(i + 1)) list->AddInteger(entries[++i].second);
    }
  }
  return array;
}

// The CMap and the descendant font of a composite font must name the same character collection,
// which is why both callers here pass Identity and 0.
std::unique_ptr<CJXQPDF_Dictionary> BuildCIDSystemInfo(std::string_view ordering, int supplement) {
  auto info = NewPdfDictionary();
  info->SetStringFor("Registry", "Adobe");
  info->SetStringFor("Ordering", ordering);
  info->SetIntegerFor("Supplement", supplement);
  return info;
}

// Maps codes of one byte to CIDs, so a font can become composite while strings in the page content
// stay as they are. Code 0x44 with CID 39 gives the line <44> 39. Codes must be below 256.
std::unique_ptr<CJXQPDF_Stream> BuildByteCodeCMap(const std::map<uint32_t, int>& cids_by_code) {
  std::map<uint32_t, std::string> targets;
  for (const auto& [code, cid] : cids_by_code) targets[code] = std::to_string(cid);
  auto stream = NewCMapStream(
      "/CIDSystemInfo <</Registry (Adobe) /Ordering (Identity) /Supplement 0>> def\n"
      "/CMapName /ByteCodes-H def\n"
      "/CMapType 1 def\n",
      CodeSize::OneByte, "cidchar", targets);
  stream->GetDict()->SetNameFor("Type", "CMap");
  // The name and the system information stand in the CMap text and again in the stream dictionary,
  // and the two must agree.
  stream->GetDict()->SetNameFor("CMapName", "ByteCodes-H");
  stream->GetDict()->SetFor("CIDSystemInfo", BuildCIDSystemInfo("Identity", 0));
  return stream;
}

}  // namespace pdf

// Each text is written as UTF-16 with four digits for a unit, so several characters or a surrogate
// pair fit under one code: 0x49 with ffi gives <0049> <006600660069>. Any size other than 1 means
// two bytes.
std::unique_ptr<CJXQPDF_Stream> BuildToUnicodeStream(const pdf::CodeTexts& texts, int bytes_per_code) {
  std::map<uint32_t, std::string> targets;
  for (const auto& [code, text] : texts) {
    std::string& target = targets[code] = "<";
    for (const char16_t unit : text) target += FormatHex16(unit);
    target += ">";
  }
  return NewCMapStream(
      "/CIDSystemInfo <</Registry (Adobe) /Ordering (UCS) /Supplement 0>> def\n"
      "/CMapName /Adobe-Identity-UCS def\n"
      "/CMapType 2 def\n",
      bytes_per_code == 1 ? CodeSize::OneByte : CodeSize::TwoBytes, "bfchar", targets);
}

// Adds entries to the text map the font has. It leaves the font as it is if there is no map or no
// endcmap in it. The caller must pass the code size of the existing map, since its codespace range
// is not changed.
void AppendToUnicode(CJXQPDF_Document& document, CJXQPDF_Dictionary& font, const pdf::CodeTexts& texts,
                     int bytes_per_code) {
  const CJXQPDF_Stream* const old = font.GetStreamFor("ToUnicode");
  if (!old) return;
  std::string map(CJXQPDF_StreamReader(old).GetText());
  // The last endcmap is the end of the map; blocks placed after it would be outside.
  const size_t end = map.rfind("endcmap");
  if (end == map.npos) return;
  std::string entries;
  for (const auto& [code, text] : texts) {
    const std::string digits = FormatHex16(static_cast<uint16_t>(code));
    // Each entry is a block of its own, so the limit of entries in a block never matters.
    entries += "1 beginbfchar\n<" + digits.substr(bytes_per_code == 1 ? 2 : 0) + "> <";
    for (const char16_t unit : text) entries += FormatHex16(unit);
    entries += ">\nendbfchar\n";
  }
  map.insert(end, entries);
  const base::ByteSpan bytes = base::AsBytes(map);
  // The old stream is not changed: the font gets a new one, and another font that refers to the
  // old map keeps it.
  font.SetReferenceFor("ToUnicode", &document,
                       document.AddIndirectObject(NewPdfStream({bytes.begin(), bytes.end()}))->GetObjNum());
}

// The CIDs are glyph numbers here, so the face gives the widths directly. Widths from an earlier
// array are kept for the CIDs that are not in the set.
std::unique_ptr<CJXQPDF_Array> BuildWidthsFromGlyphs(const CJXQ_Font& face, const pdf::GlyphSet& glyphs,
                                                     const CJXQPDF_Array* earlier) {
  std::map<int, int> widths;
  for (const int glyph : glyphs) widths[glyph] = face.GetGlyphAdvance(glyph);
  if (earlier) {
    pdf::CidMetrics known;
    known.LoadMetricsArray(*earlier, 1);
    for (int cid = 0; cid <= UINT16_MAX; ++cid) {
      // Unlike an assignment, emplace leaves an existing entry alone, so the width from the face
      // wins over the earlier one.
      if (const pdf::CidMetrics::Values* values = known.Find(cid)) widths.emplace(cid, values->front());
    }
  }
  return pdf::BuildWidthArray(widths);
}

// The font program is not part of this: whoever embeds the face adds it under its own key later.
std::unique_ptr<CJXQPDF_Dictionary> BuildFontDescriptorDict(const CJXQ_Font& face, std::string_view name) {
  auto descriptor = NewPdfDictionary();
  descriptor->SetNameFor("Type", "FontDescriptor");
  descriptor->SetNameFor("FontName", name);
  descriptor->SetUnicodeTextFor("FontFamily", FamilyOf(face));
  descriptor->SetIntegerFor("Ascent", face.GetAscent());
  descriptor->SetIntegerFor("Descent", face.GetDescent());
  pdf::SetFontBox(*descriptor, face);
  descriptor->SetIntegerFor("CapHeight", face.GetCapHeight());
  descriptor->SetIntegerFor("Flags", pdf::font_flag::kNonSymbolic | pdf::StyleFlags(face));
  descriptor->SetNameFor("FontStretch", StretchName(face.GetWidthClass()));
  descriptor->SetIntegerFor("FontWeight", face.GetWeightClass());
  descriptor->SetNumberFor("ItalicAngle", face.GetItalicAngle());
  descriptor->SetIntegerFor("StemV", face.GetWeightStem());
  descriptor->SetIntegerFor("XHeight", face.GetXHeight());
  descriptor->SetIntegerFor("AvgWidth", face.GetAvgWidthStem());
  descriptor->SetIntegerFor("MaxWidth", face.GetMaxAdvanceWidth());
  descriptor->SetIntegerFor("MissingWidth", face.GetFixedAdvance());
  return descriptor;
}

std::unique_ptr<CJXQPDF_Dictionary> BuildCIDFontType2Dict(CJXQPDF_Document& document, const CJXQ_Font& face,
                                                          std::string_view name) {
  auto descendant = NewPdfDictionary();
  descendant->SetNameFor("Type", "Font");
  descendant->SetNameFor("Subtype", "CIDFontType2");
  descendant->SetNameFor("BaseFont", name);
  // Identity makes the CID the glyph number, so with the encoding of the Type0 font a code of two
  // bytes picks its glyph directly.
  descendant->SetNameFor("CIDToGIDMap", "Identity");
  // This width holds for each CID that has no entry in a W array. None is set here, so at first it
  // holds for all.
  descendant->SetIntegerFor("DW", face.GetFixedAdvance());
  pdf::SetIndirectFor(*descendant, "CIDSystemInfo", document, pdf::BuildCIDSystemInfo("Identity", 0));
  pdf::SetIndirectFor(*descendant, "FontDescriptor", document, BuildFontDescriptorDict(face, name));
  return descendant;
}

// The parts are added to the document here, but the font dictionary itself is only returned, and
// the caller has to add it. A name passed in is used just where the face has none.
std::unique_ptr<CJXQPDF_Dictionary> BuildType0FontDict(CJXQPDF_Document& document, const CJXQ_Font& face,
                                                       std::string_view name, bool vertical) {
  const CJXQ_ByteString base_font = pdf::BaseFontName(face, name);
  auto font = NewPdfDictionary();
  font->SetNameFor("Type", "Font");
  font->SetNameFor("Subtype", "Type0");
  font->SetNameFor("BaseFont", base_font);
  font->SetNameFor("Encoding", vertical ? "Identity-V" : "Identity-H");
  // The map starts empty, but the key is there from the start, so AppendToUnicode finds a stream
  // with an endcmap to extend.
  pdf::SetIndirectFor(*font, "ToUnicode", document, BuildToUnicodeStream({}));
  const CJXQPDF_Object* descendant =
      document.AddIndirectObject(BuildCIDFontType2Dict(document, face, base_font));
  font->GetOrCreateArrayFor("DescendantFonts", &document)->AddReference(&document, descendant->GetObjNum());
  return font;
}
