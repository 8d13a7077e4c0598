/*
 * Translates between byte codes, Unicode and glyph names through the included tables.
 * PredefinedEncodingTable is the way to the Unicode tables, for the character map functions (by
 * way of TableOf) as well as for writing an "Encoding" entry. That entry is a plain name where a
 * table matches one exactly, and otherwise a list of differences from WinAnsi. Reading names goes
 * through the same list of named encodings as writing them.
 */
#include "pdf/font/fonts/encodings.h"

#include <algorithm>

#include "pdf/core/objects/object.h"
#include "pdf/font/fonts/glyph_names.h"

namespace {

using pdf::BaseEncoding;
using pdf::CharmapEncoding;

#include "pdf/font/fonts/encoding_tables.inc"

struct NamedEncoding {
  std::string_view name;
  BaseEncoding encoding;
};

// Used both to read names and to write them, but PDFDocEncoding is only read:
// EncodingObjectForUnicodes passes over it.
constexpr NamedEncoding kNamedEncodings[] = {
    {"WinAnsiEncoding", BaseEncoding::kWinAnsi},
    {"MacRomanEncoding", BaseEncoding::kMacRoman},
    {"MacExpertEncoding", BaseEncoding::kMacExpert},
    {"PDFDocEncoding", BaseEncoding::kPdfDoc},
};

// Names without their "-H" or "-V" ending, which UsesCJKCMapName strips before it searches here.
constexpr std::string_view kCjkCMapFamilies[] = {"GB-EUC",     "GBK-EUC",   "B5pc",
                                                 "ETen-B5",    "ETenms-B5", "90ms-RKSJ",
                                                 "90msp-RKSJ", "KSCms-UHC", "KSCms-UHC-HW"};

// The tables start with the encoding whose value is 1. A value of 0 wraps round to the largest
// size_t, so the callers' single upper bound check turns it away as well.
size_t TableIndex(BaseEncoding encoding) { return static_cast<size_t>(encoding) - 1; }

// Picks the table that stands for a character map; null for the Unicode map and for encodings
// without a case here.
const pdf::EncodingTable* TableOf(CharmapEncoding encoding) {
  switch (encoding) {
    case CharmapEncoding::kAppleRoman:
      return PredefinedEncodingTable(BaseEncoding::kMacRoman);
    case CharmapEncoding::kAdobeStandard:
      return PredefinedEncodingTable(BaseEncoding::kStandard);
    case CharmapEncoding::kAdobeExpert:
      return PredefinedEncodingTable(BaseEncoding::kMacExpert);
    case CharmapEncoding::kAdobeCustom:
      return PredefinedEncodingTable(BaseEncoding::kPdfDoc);
    case CharmapEncoding::kLatin1:
      return PredefinedEncodingTable(BaseEncoding::kWinAnsi);
    case CharmapEncoding::kSymbol:
      return PredefinedEncodingTable(BaseEncoding::kSymbol);
    default:
      return nullptr;
  }
}

}  // namespace

const pdf::EncodingTable* PredefinedEncodingTable(BaseEncoding encoding) {
  return TableIndex(encoding) < std::size(kEncodingUnicodes) ? &kEncodingUnicodes[TableIndex(encoding)]
                                                             : nullptr;
}

const char* GetEncodingGlyphName(BaseEncoding encoding, uint32_t code) {
  if (TableIndex(encoding) >= std::size(kEncodingGlyphNames) || code >= pdf::kByteCodeCount) return nullptr;
  const char* name = kEncodingGlyphNames[TableIndex(encoding)][code];
  // An empty entry in the name table means that the code has no glyph name, and callers get null
  // for it.
  return *name ? name : nullptr;
}

std::optional<BaseEncoding> EncodingFromName(std::string_view name) {
  const NamedEncoding* named = std::ranges::find(kNamedEncodings, name, &NamedEncoding::name);
  if (named == std::end(kNamedEncodings)) return std::nullopt;
  return named->encoding;
}

pdf::ObjectPtr EncodingObjectForUnicodes(const pdf::EncodingTable& unicodes) {
  // Dereferences the result, so ask only about encodings that have a table.
  const auto is = [&](BaseEncoding encoding) { return unicodes == *PredefinedEncodingTable(encoding); };
  if (is(BaseEncoding::kStandard) || is(BaseEncoding::kSymbol)) return nullptr;
  for (const auto& [name, encoding] : kNamedEncodings) {
    // PDFDocEncoding is not a name that a font's "Encoding" may use in PDF, so a table equal to it
    // is written as differences instead.
    if (encoding != BaseEncoding::kPdfDoc && is(encoding)) return NewPdfName(name);
  }

  auto dictionary = NewPdfDictionary();
  dictionary->SetNameFor("BaseEncoding", "WinAnsiEncoding");
  // The dictionary owns the array; this pointer only serves to fill it.
  CJXQPDF_Array* differences = dictionary->SetFor("Differences", NewPdfArray());
  const pdf::EncodingTable& win_ansi = *PredefinedEncodingTable(BaseEncoding::kWinAnsi);
  for (uint32_t code = 0; code < pdf::kByteCodeCount; ++code) {
    // Codes that agree with WinAnsi are left to the base encoding. Each other code gets its own
    // number before its name, even when codes follow one another, as in "65 /periodcentered 66
    // /rcaron".
    if (unicodes[code] == win_ansi[code]) continue;
    differences->AddInteger(static_cast<int>(code));
    differences->AddName(GlyphNameFromUnicode(unicodes[code]));
  }
  return dictionary;
}

char16_t UnicodeFromCharmapEncoding(CharmapEncoding encoding, uint32_t code) {
  if (encoding == CharmapEncoding::kUnicode) return static_cast<char16_t>(code);
  // The codes of these two mean whatever the font wants.
  if (encoding == CharmapEncoding::kAdobeCustom || encoding == CharmapEncoding::kSymbol) return 0;
  const pdf::EncodingTable* table = TableOf(encoding);
  return table && code < table->size() ? (*table)[code] : 0;
}

uint32_t CodeFromUnicodeInCharmapEncoding(CharmapEncoding encoding, char32_t unicode) {
  if (encoding == CharmapEncoding::kUnicode) return unicode;
  // Unlike UnicodeFromCharmapEncoding, this does use the tables for kAdobeCustom and kSymbol.
  const pdf::EncodingTable* table = TableOf(encoding);
  if (!table) return 0;
  // Where a character occurs at several codes, the lowest one is returned.
  const auto entry = std::ranges::find(*table, unicode);
  return entry == table->end() ? 0 : static_cast<uint32_t>(entry - table->begin());
}

bool UsesCJKCMapName(const CJXQPDF_Dictionary* font) {
  const CJXQPDF_Object* encoding = font ? font->GetDirectObjectFor("Encoding") : nullptr;
  // "Encoding" may be the name itself or a dictionary that holds it under "BaseEncoding". A
  // missing font, entry or name ends in false.
  if (encoding && encoding->IsDictionary())
    encoding = encoding->GetDict()->GetDirectObjectFor("BaseEncoding");
  if (!encoding || !encoding->IsName()) return false;
  std::string_view name = encoding->GetConstString();
  if (!name.ends_with("-H") && !name.ends_with("-V")) return false;
  // Both endings are two characters long. "90ms-RKSJ-V" becomes "90ms-RKSJ" and is found;
  // "Identity-H" becomes "Identity" and is not.
  name.remove_suffix(2);
  return std::ranges::find(kCjkCMapFamilies, name) != std::end(kCjkCMapFamilies);
}
