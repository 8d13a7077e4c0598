/*
 * Declares the font types so that headers can name them without including their definitions.
 */
#pragma once

class CJXQ_Font;
class CJXQPDF_CIDFont;
class CJXQPDF_Font;
class CJXQPDF_SimpleFont;
class CJXQPDF_TrueTypeFont;
class CJXQPDF_Type1Font;
class CJXQPDF_Type3Font;
struct CJXQ_SubstFont;
struct CJXQPDF_Type3Glyph;

namespace pdf {
class Typeface;
struct GlyphBox;
}  // namespace pdf
