/*
 * Loads a glyph's outline through FreeType, gives it the width, slant and weight of a style, and
 * hands it on as a bitmap or as a path in ems. LoadOutline leaves the outline in the face's one
 * glyph slot, and the later steps change and read it there, so the face must stay locked from the
 * load until the result is copied out. Images are emboldened at their final size in pixels and
 * paths at the loaded size, hence the two functions for it.
 */
#include "pdf/render/text/glyph_images.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_LCD_FILTER_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cstring>

#include "base/limits.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"

namespace {

constexpr int kFixedOne = 0x10000;  // of FreeType's matrices
constexpr int kOutlineUnitsPerPixel = 64;
constexpr int kOutlineUnitsPerEm = pdf::Typeface::kPixelsPerEm * kOutlineUnitsPerPixel;

// 100 times the tangent, by degrees.
constexpr std::array<uint8_t, 31> kItalicSkewTable = {0,  2,  3,  5,  7,  9,  11, 12, 14, 16, 18,
                                                      19, 21, 23, 25, 27, 29, 31, 32, 34, 36, 38,
                                                      40, 42, 45, 47, 49, 51, 53, 55, 58};

// How much bolder a stem gets for every ten units of weight above normal.
using EmboldenTable = std::array<uint8_t, 100>;
constexpr EmboldenTable kImageEmbolden = {
    0,  4,  7,  8,  9,  10, 12, 13, 15, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 29, 30, 31, 32, 33,
    34, 35, 36, 37, 39, 39, 40, 40, 41, 41, 41, 42, 42, 42, 43, 43, 43, 44, 44, 44, 45, 45, 45, 46, 46,
    46, 46, 43, 47, 47, 48, 48, 48, 48, 45, 50, 50, 50, 46, 51, 51, 51, 52, 52, 52, 52, 53, 53, 53, 53,
    53, 54, 54, 54, 54, 55, 55, 55, 55, 55, 56, 56, 56, 56, 56, 57, 57, 57, 57, 57, 58, 58, 58, 58, 58};
constexpr EmboldenTable kJapaneseEmbolden = {
    0,  0,  1,  2,  3,  4,  5,  7,  8,  10, 11, 13, 14, 16, 17, 19, 21, 22, 24, 26, 28, 30, 32, 33, 35,
    37, 39, 41, 43, 45, 48, 48, 48, 48, 49, 49, 49, 50, 50, 50, 50, 51, 51, 51, 51, 52, 52, 52, 52, 52,
    53, 53, 53, 53, 53, 54, 54, 54, 54, 54, 55, 55, 55, 55, 55, 56, 56, 56, 56, 56, 56, 57, 57, 57, 57,
    57, 57, 57, 58, 58, 58, 58, 58, 58, 58, 59, 59, 59, 59, 59, 59, 59, 60, 60, 60, 60, 60, 60, 60, 60};
// For the loaded size, in steps of two outline units: EmboldenPath doubles an entry and applies
// neither scale nor divisor.
constexpr EmboldenTable kPathEmbolden = {
    0,  3,  6,  7,  8,  9,  11, 12, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30,
    31, 32, 33, 34, 35, 35, 36, 36, 37, 37, 37, 38, 38, 38, 39, 39, 39, 40, 40, 40, 41, 41, 41, 42, 42,
    42, 42, 43, 43, 43, 44, 44, 44, 44, 45, 45, 45, 45, 46, 46, 46, 46, 47, 47, 47, 47, 48, 48, 48, 48,
    48, 49, 49, 49, 49, 50, 50, 50, 50, 50, 51, 51, 51, 51, 51, 52, 52, 52, 52, 52, 53, 53, 53, 53, 53};
constexpr int kEmboldenDivisor = 36655;

// How far a substitute's glyph is squeezed or stretched to its advance.
constexpr float kNarrowest = 0.3f;
constexpr float kWidest = 1.3f;

// The weights add up to 256, which FreeType's filter takes as one, so ink spreads over five
// stripes without getting darker or paler as a whole.
constexpr std::array<uint8_t, 5> kLcdFilterWeights = {8, 77, 86, 77, 8};

// Level 0 means nothing to do. 300 above normal gives level 30, and from 990 above on the level
// stays at 99, the last entry of the tables. Without the first test a much lighter weight would
// become a huge unsigned number and end up as the boldest level.
size_t WeightLevel(const pdf::GlyphStyle& style) {
  if (style.weight <= pdf::kNormalWeight) return 0;
  return std::min<size_t>((style.weight - pdf::kNormalWeight) / 10, kImageEmbolden.size() - 1);
}

CJXQ_Matrix Slant(const pdf::GlyphStyle& style) {
  // Angles below zero lean to the right. Those above 0 count as upright and those below -30 as
  // -30, which keeps the index within the table: -12 gives entry 12, which is 21, and so a skew of
  // 0.21.
  const int degrees = -std::clamp(style.italic_angle, 1 - static_cast<int>(kItalicSkewTable.size()), 0);
  const float skew = kItalicSkewTable[degrees] / 100.0f;
  return style.vertical ? CJXQ_Matrix{.b = -skew} : CJXQ_Matrix{.c = skew};
}

// Compares the wanted width with the face's own advance, both in glyph units: 500 against 625
// squeezes to 0.8, and 500 against 400 stretches to 1.25 if the style widens, else leaves 1. A
// missing width or advance gives 1 too, which avoids a division by zero.
float WidthFactor(const FT_GlyphSlotRec& slot, int width, const pdf::GlyphStyle& style) {
  if (width <= 0 || slot.metrics.horiAdvance <= 0) return 1;
  const float advance =
      static_cast<float>(slot.metrics.horiAdvance) * pdf::kGlyphUnitsPerEm / kOutlineUnitsPerEm;
  return std::clamp(width / advance, kNarrowest, style.widens ? kWidest : 1.0f);
}

// Leaves the outline in the face's glyph slot, in the given style and then under `matrix`.
// Hints are for one size and would only distort the others; but tricky faces are built by them.
FT_Outline* LoadOutline(FT_Face face, int glyph, int width, const pdf::GlyphStyle& style,
                        const CJXQ_Matrix& matrix) {
  if (glyph < 0) return nullptr;
  const bool needs_hints = FT_IS_TRICKY(face) && FT_IS_SFNT(face);
  if (FT_Load_Glyph(face, glyph, FT_LOAD_NO_BITMAP | (needs_hints ? 0 : FT_LOAD_NO_HINTING)) != 0)
    return nullptr;
  FT_GlyphSlotRec& slot = *face->glyph;
  if (slot.format != FT_GLYPH_FORMAT_OUTLINE || slot.outline.n_points == 0) return nullptr;

  // The width comes before the slant; the other way round, squeezing the glyph would also change
  // its angle.
  const CJXQ_Matrix all = CJXQ_Matrix{.a = WidthFactor(slot, width, style)} * Slant(style) * matrix;
  const auto fixed = [](float term) -> FT_Fixed { return base::RoundToInt(term * kFixedOne); };
  // FreeType's xy is the share of y in the new x, thus c, and yx is b. The offset of the matrix is
  // left out, so placing the glyph is up to the caller.
  const FT_Matrix transform{.xx = fixed(all.a), .xy = fixed(all.c), .yx = fixed(all.b), .yy = fixed(all.d)};
  FT_Outline_Transform(&slot.outline, &transform);
  return &slot.outline;
}

void EmboldenImage(FT_Outline& outline, const pdf::GlyphStyle& style, const CJXQ_Matrix& matrix) {
  const size_t level = WeightLevel(style);
  if (level == 0) return;
  const int amount = style.japanese ? kJapaneseEmbolden[level] * 2 : kImageEmbolden[level];
  // The horizontal scale: a counts for upright text, and c for text turned by 90 degrees, where a
  // is 0. With a sum of 1, level 30 of kImageEmbolden gives 65536 * 39 / 36655, about 70 outline
  // units or a little over one pixel.
  const double size = double{std::abs(matrix.a) + std::abs(matrix.c)} * kFixedOne;
  FT_Outline_Embolden(&outline, base::ToIntClamped(size * amount / kEmboldenDivisor));
}

void EmboldenPath(FT_Outline& outline, const pdf::GlyphStyle& style) {
  const size_t level = WeightLevel(style);
  if (level == 0) return;
  // About as strong as EmboldenImage at scale 1: level 30 gives 171 units for a Japanese font and
  // 70 for others.
  FT_Outline_Embolden(&outline, style.japanese ? kJapaneseEmbolden[level] * 2 * kFixedOne / kEmboldenDivisor
                                               : kPathEmbolden[level] * 2);
}

bool IsOversized(const FT_Outline& outline, pdf::GlyphMode mode) {
  constexpr FT_Pos kLimit = FT_Pos{base::limits::kMaxGlyphImageSide} * kOutlineUnitsPerPixel;
  FT_BBox box;
  // The control box also takes in the control points of curves, so it is never smaller than the
  // outline, and it is known before a bitmap is allocated.
  FT_Outline_Get_CBox(&outline, &box);
  const int columns_per_pixel = mode == pdf::GlyphMode::Stripes ? pdf::kStripesPerPixel : 1;
  return (box.xMax - box.xMin) * columns_per_pixel > kLimit || box.yMax - box.yMin > kLimit;
}

bool Rasterize(FT_GlyphSlot slot, pdf::GlyphMode mode) {
  if (mode != pdf::GlyphMode::Stripes) {
    return FT_Render_Glyph(slot,
                           mode == pdf::GlyphMode::Mono ? FT_RENDER_MODE_MONO : FT_RENDER_MODE_NORMAL) == 0;
  }
  std::array weights = kLcdFilterWeights;
  FT_Library_SetLcdFilterWeights(slot->library, weights.data());
  return FT_Render_Glyph(slot, FT_RENDER_MODE_LCD) == 0;
}

// Collects what FT_Outline_Decompose reports, in units of the em.
class OutlineReader {
 public:
  static CJXQ_PathData Read(FT_Outline& outline) {
    static constexpr FT_Outline_Funcs kCallbacks = {
        .move_to = [](const FT_Vector* to, void* self) { return Self(self).OutlineMoveTo(Point(to)); },
        .line_to = [](const FT_Vector* to, void* self) { return Self(self).OutlineLineTo(Point(to)); },
        .conic_to = [](const FT_Vector* control, const FT_Vector* to,
                       void* self) { return Self(self).OutlineConicTo(Point(control), Point(to)); },
        .cubic_to =
            [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self) {
              return Self(self).OutlineCubicTo(Point(first), Point(second), Point(to));
            },
        .shift = 0,
        .delta = 0};
    OutlineReader reader;
    FT_Outline_Decompose(&outline, &kCallbacks, &reader);
    // A figure is ended when the next one starts, so the last one has to be ended here.
    reader.EndFigure();
    return std::move(reader.path_);
  }

 private:
  static OutlineReader& Self(void* self) { return *static_cast<OutlineReader*>(self); }
  static CJXQ_PointF Point(const FT_Vector* vector) {
    return CJXQ_PointF{static_cast<float>(vector->x), static_cast<float>(vector->y)} *
           (1.0f / kOutlineUnitsPerEm);
  }

  int OutlineMoveTo(CJXQ_PointF to) {
    // Before the first figure there are no points yet, and EndFigure then changes nothing.
    EndFigure();
    figure_start_ = path_.size();
    path_.MoveTo(to.x, to.y);
    return FT_Err_Ok;
  }
  int OutlineLineTo(CJXQ_PointF to) {
    path_.LineTo(to.x, to.y);
    return FT_Err_Ok;
  }
  int OutlineConicTo(CJXQ_PointF control, CJXQ_PointF to) {
    // Raises a quadratic curve to a cubic one of the same shape: from (0,0) over (3,3) to (6,0),
    // the new control points are (2,2) and (4,2). There is a last point to start from because
    // FreeType begins each contour with a move.
    const CJXQ_PointF from = path_.points().back().position();
    return OutlineCubicTo(from + (control - from) * (2.0f / 3), to + (control - to) * (2.0f / 3), to);
  }
  int OutlineCubicTo(CJXQ_PointF first, CJXQ_PointF second, CJXQ_PointF to) {
    path_.CurveTo(first.x, first.y, second.x, second.y, to.x, to.y);
    return FT_Err_Ok;
  }

  // Fonts keep anchors for their hints as figures of one point, which a stroke would show as dots.
  void EndFigure() {
    const auto figure = path_.points().subspan(figure_start_);
    const auto at_start = [&](const CJXQ_PathPoint& point) {
      return point.position() == figure[0].position();
    };
    // Compares places instead of counting points, since a contour of one point can arrive with a
    // closing line back to itself.
    if (std::ranges::all_of(figure, at_start)) {
      path_.mutable_points().resize(figure_start_);
    } else {
      path_.CloseFigure();
    }
  }

  CJXQ_PathData path_;
  size_t figure_start_ = 0;
};

}  // namespace

std::unique_ptr<CJXQ_GlyphBitmap> pdf::RenderGlyph(const CJXQ_Font& font, int glyph, int width,
                                                   const CJXQ_Matrix& matrix, GlyphMode mode) {
  const FT_Face face = font.GetTypeface()->handle();
  const GlyphStyle style = GlyphStyle::Of(font);
  constexpr float kEmsPerPixel = 1.0f / Typeface::kPixelsPerEm;
  // The outline is loaded at kPixelsPerEm pixels to the em, while `matrix` starts from an em of 1.
  const CJXQ_Matrix scale = CJXQ_Matrix{.a = kEmsPerPixel, .d = kEmsPerPixel} * matrix;
  FT_Outline* outline = LoadOutline(face, glyph, width, style, scale);
  if (!outline) return nullptr;
  EmboldenImage(*outline, style, scale);
  // The size is checked after emboldening, which widens the outline, and before rendering, which
  // allocates the bitmap.
  if (IsOversized(*outline, mode) || !Rasterize(face->glyph, mode)) return nullptr;

  const FT_Bitmap& source = face->glyph->bitmap;
  const DIBFormat format = mode == GlyphMode::Mono ? DIB_Mask1 : DIB_Mask8;
  auto image = std::make_unique<CJXQ_GlyphBitmap>();
  image->left = face->glyph->bitmap_left;
  image->top = face->glyph->bitmap_top;
  // In Stripes mode source.width counts stripes, three to a pixel, while left and top are in whole
  // pixels.
  if (!image->bitmap.Create(source.width, source.rows, format)) return nullptr;
  // The coverage stays as it is. Stretched to full black glyph by glyph, small text gets hyphens bolder than
  // letters.
  for (int y = 0; y < image->bitmap.height(); ++y) {
    std::memcpy(image->bitmap.RowAt(y), source.buffer + y * source.pitch, RowBytes(format, source.width));
  }
  return image;
}

std::unique_ptr<CJXQ_PathData> CJXQ_Font::LoadGlyphPath(int glyph, int width) const {
  if (!HasFace()) return nullptr;
  // Held until the path has been read, because the outline lies in the face's slot, which the next
  // load overwrites.
  const auto lock = GetTypeface()->Lock();
  const pdf::GlyphStyle style = pdf::GlyphStyle::Of(*this);
  FT_Outline* outline = LoadOutline(handle(), glyph, width, style, {});
  if (!outline) return nullptr;
  EmboldenPath(*outline, style);
  CJXQ_PathData path = OutlineReader::Read(*outline);
  return path.empty() ? nullptr : std::make_unique<CJXQ_PathData>(std::move(path));
}
