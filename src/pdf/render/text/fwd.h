/*
 * Declares the text rendering types for headers that need only their names.
 */
#pragma once

class CJXQ_FaceCache;
class CJXQPDF_GlyphPositions;
struct CJXQ_GlyphBitmap;

namespace pdf {

struct GlyphPaint;
struct PositionedGlyph;
struct TextSmoothing;

}  // namespace pdf
