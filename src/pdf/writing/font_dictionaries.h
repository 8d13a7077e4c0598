#pragma once

// The parts of a composite font whose character codes are the glyph numbers of its face.

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>

#include "base/byte_string.h"
#include "base/bytes.h"
#include "pdf/core/objects/fwd.h"
#include "pdf/font/fonts/fwd.h"

namespace pdf {

using GlyphSet = std::set<int>;
using CodeTexts = std::map<uint32_t, std::u16string>;

// Numbers `object` and lets `dictionary` refer to it.
void SetIndirectFor(CJXQPDF_Dictionary& dictionary, std::string_view key, CJXQPDF_Document& document,
                    std::unique_ptr<CJXQPDF_Object> object);

// The face's PostScript name, else `fallback`; without blanks.
CJXQ_ByteString BaseFontName(const CJXQ_Font& face, std::string_view fallback);

// The descriptor's flags for italic, bold and fixed pitch.
uint32_t StyleFlags(const CJXQ_Font& face);

void SetFontBox(CJXQPDF_Dictionary& descriptor, const CJXQ_Font& face);

std::unique_ptr<CJXQPDF_Stream> NewFlateStream(base::ByteSpan data);

// A "W" array: runs of one width as ranges, the rest as lists.
std::unique_ptr<CJXQPDF_Array> BuildWidthArray(const std::map<int, int>& widths);

std::unique_ptr<CJXQPDF_Dictionary> BuildCIDSystemInfo(std::string_view ordering, int supplement);

// An "Encoding" that leads codes of one byte to these CIDs.
std::unique_ptr<CJXQPDF_Stream> BuildByteCodeCMap(const std::map<uint32_t, int>& cids_by_code);

}  // namespace pdf

std::unique_ptr<CJXQPDF_Stream> BuildToUnicodeStream(const pdf::CodeTexts& texts, int bytes_per_code = 2);
// Adds texts to the "ToUnicode" of a font that came with the document. Does nothing if it has none. Codes
// have one byte or two.
void AppendToUnicode(CJXQPDF_Document& document, CJXQPDF_Dictionary& font, const pdf::CodeTexts& texts,
                     int bytes_per_code);

// The face's advances of `glyphs`, and what `earlier`, a "W" array or null, says of other glyphs.
std::unique_ptr<CJXQPDF_Array> BuildWidthsFromGlyphs(const CJXQ_Font& face, const pdf::GlyphSet& glyphs,
                                                     const CJXQPDF_Array* earlier);

std::unique_ptr<CJXQPDF_Dictionary> BuildFontDescriptorDict(const CJXQ_Font& face, std::string_view name);

// These two number what they refer to, but not their result. Neither has widths or a program yet.
std::unique_ptr<CJXQPDF_Dictionary> BuildCIDFontType2Dict(CJXQPDF_Document& document, const CJXQ_Font& face,
                                                          std::string_view name);
std::unique_ptr<CJXQPDF_Dictionary> BuildType0FontDict(CJXQPDF_Document& document, const CJXQ_Font& face,
                                                       std::string_view name, bool vertical);
