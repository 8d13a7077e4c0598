#pragma once

// A face as the stream that embeds it.

#include <memory>

#include "pdf/writing/font_dictionaries.h"

namespace pdf {

enum class FaceFormat { TrueType, Cff, Type1, Other };

FaceFormat FormatOf(const CJXQ_Font& face);

// Returns the stream of "FontFile": the program without the segment marks of a PFB file, and its three
// lengths.
std::unique_ptr<CJXQPDF_Stream> BuildType1Program(base::ByteSpan file);

}  // namespace pdf

// Returns the stream of "FontFile2", or "FontFile3" if the face is CFF. Glyphs keep their numbers. What
// cannot be cut down is taken whole, as it is without `glyphs`.
std::unique_ptr<CJXQPDF_Stream> EmbedFontSubset(const CJXQ_Font& face, const pdf::GlyphSet* glyphs);
