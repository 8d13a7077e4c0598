// The measures of a face and of its glyphs.

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_ADVANCES_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"

namespace {

using pdf::GlyphBox;
using pdf::kGlyphUnitsPerEm;

// Without scaling, FreeType reports metrics in font units, whatever pixel size is set on the face.
// Converting to glyph space is then left to the callers.
constexpr FT_Int32 kLoadUnscaled = FT_LOAD_NO_SCALE | FT_LOAD_IGNORE_GLOBAL_ADVANCE_WIDTH;

// Keeps the sums and differences that callers form within an int.
int Bounded(int64_t value) { return static_cast<int>(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX)); }

// The division drops the fraction: with 2048 units to the em, 1001 units give 488, where
// FontUnitsToGlyphSpace rounds to 489. An em of 0 would divide by zero, so such values pass
// unscaled.
int Truncated(FT_Face face, int64_t units) {
  return Bounded(face->units_per_EM == 0 ? units : units * kGlyphUnitsPerEm / face->units_per_EM);
}

// Null without a face or without an OS/2 table. The table belongs to the face and must not be
// freed or outlive it.
const TT_OS2* Os2Table(FT_Face face) {
  return face ? static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2)) : nullptr;
}

// Integer division makes steps of 65: a weight of 400 gives 6 + 50 = 56, and 700 gives 60.
int StemFor(int weight) { return weight / 65 + 50; }

template <class Scale>
GlyphBox BoxOf(const FT_Glyph_Metrics& glyph, Scale scale) {
  // The far edges are summed before scaling, so each edge is rounded once. As y runs upwards, a
  // top of 700 and a height of 900 put the bottom at -200.
  return {scale(glyph.horiBearingX), scale(glyph.horiBearingY), scale(glyph.horiBearingX + glyph.width),
          scale(glyph.horiBearingY - glyph.height)};
}

// The hints of tricky glyphs move single points about, far outside of what is drawn. In pixels.
GlyphBox DrawnBox(const FT_Outline& outline) {
  // One or two points enclose no area, so such contours draw nothing and are left out of the box.
  constexpr int kFewestPoints = 3;
  FT_BBox box{.xMin = 0, .yMin = 0, .xMax = 0, .yMax = 0};
  bool is_empty = true;
  for (int contour = 0, first = 0; contour < outline.n_contours; ++contour) {
    const int last = outline.contours[contour];
    if (last - first + 1 >= kFewestPoints) {
      for (const FT_Vector& point : std::span(outline.points + first, outline.points + last + 1)) {
        // The first point replaces the zero box. Otherwise the origin would count as drawn, and a
        // glyph from x = 100 to 500 would get a left edge of 0.
        if (std::exchange(is_empty, false)) box = {point.x, point.y, point.x, point.y};
        box = {std::min(box.xMin, point.x), std::min(box.yMin, point.y), std::max(box.xMax, point.x),
               std::max(box.yMax, point.y)};
      }
    }
    // FreeType stores the index of each contour's last point, so this must also run for skipped
    // contours.
    first = last + 1;
  }
  // Low edges round down and high edges up, so that the box encloses the outline: 65 sixty-fourths
  // become 1 as a low edge and 2 as a high one.
  const auto low = [](FT_Pos sixty_fourths) { return Bounded(sixty_fourths >> 6); };
  const auto high = [](FT_Pos sixty_fourths) { return Bounded((sixty_fourths + 63) >> 6); };
  return {low(box.xMin), high(box.yMax), high(box.xMax), low(box.yMin)};
}

// The parts of these glyphs come together only through hinting, so they are loaded at a pixel per unit.
std::optional<CJXQ_Font::GlyphMetrics> MeasureTrickyGlyph(FT_Face face, int glyph) {
  std::optional<CJXQ_Font::GlyphMetrics> metrics;
  if (FT_Set_Pixel_Sizes(face, kGlyphUnitsPerEm, kGlyphUnitsPerEm) == 0 &&
      FT_Load_Glyph(face, glyph, FT_LOAD_NO_BITMAP | FT_LOAD_IGNORE_GLOBAL_ADVANCE_WIDTH) == 0) {
    const auto pixels = [](FT_Pos sixty_fourths) { return Bounded(sixty_fourths / 64); };
    // Only outlines have points to examine. Other formats fall back on the metrics of the slot.
    const bool is_outline = face->glyph->format == FT_GLYPH_FORMAT_OUTLINE;
    metrics = {is_outline ? DrawnBox(face->glyph->outline) : BoxOf(face->glyph->metrics, pixels),
               pixels(face->glyph->metrics.horiAdvance)};
  }
  // The pixel size is state of the face, so it is put back even when loading failed. The caller
  // holds the typeface's lock across both changes.
  FT_Set_Pixel_Sizes(face, pdf::Typeface::kPixelsPerEm, pdf::Typeface::kPixelsPerEm);
  return metrics;
}

}  // namespace

int CJXQ_Font::GetUnitsPerEm() const { return HasFace() ? handle()->units_per_EM : 0; }
int CJXQ_Font::GetFaceAscender() const { return HasFace() ? handle()->ascender : 0; }
int CJXQ_Font::GetFaceDescender() const { return HasFace() ? handle()->descender : 0; }
int CJXQ_Font::GetAscent() const { return HasFace() ? Truncated(handle(), handle()->ascender) : 0; }
int CJXQ_Font::GetDescent() const { return HasFace() ? Truncated(handle(), handle()->descender) : 0; }

// Adding half an em before dividing rounds positive values to the nearest unit. Without a face the
// em is 0 and the value is only bounded.
int CJXQ_Font::FontUnitsToGlyphSpace(int64_t units) const {
  const int em = GetUnitsPerEm();
  return Bounded(em == 0 ? units : (units * kGlyphUnitsPerEm + em / 2) / em);
}

std::optional<GlyphBox> CJXQ_Font::GetBBox() const {
  if (!HasFace()) return std::nullopt;
  const FT_Face face = handle();
  return GlyphBox{Truncated(face, face->bbox.xMin), Truncated(face, face->bbox.yMax),
                  Truncated(face, face->bbox.xMax), Truncated(face, face->bbox.yMin)};
}

// Unlike GetBBox, this rounds, and it returns an all-zero box without a face, which ComputeFontBox
// takes as having no box.
GlyphBox CJXQ_Font::GetRoundedBBox() const {
  if (!HasFace()) return {};
  const FT_BBox& box = handle()->bbox;
  return {FontUnitsToGlyphSpace(box.xMin), FontUnitsToGlyphSpace(box.yMax), FontUnitsToGlyphSpace(box.xMax),
          FontUnitsToGlyphSpace(box.yMin)};
}

int CJXQ_Font::GetMaxAdvanceWidth() const {
  return HasFace() ? Truncated(handle(), handle()->max_advance_width) : 0;
}

// In a fixed-width face the widest advance stands for every glyph. If it is 0, or the widths vary,
// glyph 0 supplies the value.
int CJXQ_Font::GetFixedAdvance() const {
  return IsFixedWidth() && handle()->max_advance_width != 0 ? GetMaxAdvanceWidth() : GetGlyphAdvance(0);
}

int CJXQ_Font::GetCapHeight() const {
  const TT_OS2* table = Os2Table(handle());
  return table ? Truncated(handle(), table->sCapHeight) : 0;
}

int CJXQ_Font::GetXHeight() const {
  const TT_OS2* table = Os2Table(handle());
  return table ? Truncated(handle(), table->sxHeight) : 0;
}

// The result of the formula counts as font units here and is scaled, while GetWeightStem returns
// it as it is.
int CJXQ_Font::GetAvgWidthStem() const {
  const TT_OS2* table = Os2Table(handle());
  return table ? Truncated(handle(), StemFor(table->xAvgCharWidth)) : 0;
}

// The table is tested first because a weight class of 0 would otherwise give a stem of 50 instead
// of 0.
int CJXQ_Font::GetWeightStem() const { return Os2Table(handle()) ? StemFor(GetWeightClass()) : 0; }

int CJXQ_Font::GetWeightClass() const {
  const TT_OS2* table = Os2Table(handle());
  return table ? table->usWeightClass : 0;
}

int CJXQ_Font::GetWidthClass() const {
  const TT_OS2* table = Os2Table(handle());
  return table ? table->usWidthClass : 0;
}

float CJXQ_Font::GetItalicAngle() const {
  if (!HasFace()) return 0;
  const auto* table = static_cast<const TT_Postscript*>(FT_Get_Sfnt_Table(handle(), FT_SFNT_POST));
  // The angle is a 16.16 fixed-point number, so -786432 means -12 degrees. Angles beyond 90
  // degrees either way count as upright.
  const float degrees = table ? static_cast<float>(table->italicAngle) / 65536 : 0;
  return std::abs(degrees) <= 90 ? degrees : 0;
}

std::optional<CJXQ_Font::GlyphMetrics> CJXQ_Font::MeasureGlyph(int glyph, bool clamp_tricky) const {
  if (!HasFace() || glyph < 0) return std::nullopt;
  // Loading overwrites the face's single glyph slot, so the lock has to last until the numbers are
  // copied out.
  const auto lock = typeface_->Lock();
  const FT_Face face = handle();
  const auto rounded = [this](FT_Pos units) { return FontUnitsToGlyphSpace(units); };
  if (FT_IS_TRICKY(face)) {
    std::optional<GlyphMetrics> metrics = MeasureTrickyGlyph(face, glyph);
    if (metrics && clamp_tricky) {
      // Only the vertical edges are limited: with an ascender of 880, a top of 1400 becomes 880.
      // Left and right stay as measured.
      metrics->box.top = std::min(metrics->box.top, rounded(face->ascender));
      metrics->box.bottom = std::max(metrics->box.bottom, rounded(face->descender));
    }
    return metrics;
  }
  if (FT_Load_Glyph(face, glyph, kLoadUnscaled) != 0) return std::nullopt;
  return GlyphMetrics{BoxOf(face->glyph->metrics, rounded), rounded(face->glyph->metrics.horiAdvance)};
}

GlyphBox CJXQ_Font::GetGlyphBBox(int glyph) const {
  if (!HasFace()) return {};
  const FT_Face face = handle();
  // This comes before the lock because MeasureGlyph takes the lock itself. A glyph that cannot be
  // measured gets an empty box.
  if (FT_IS_TRICKY(face)) return MeasureGlyph(glyph).value_or(GlyphMetrics{}).box;
  const auto lock = typeface_->Lock();
  if (FT_Load_Glyph(face, glyph, kLoadUnscaled) != 0) return {};
  return BoxOf(face->glyph->metrics, [face](FT_Pos units) { return Truncated(face, units); });
}

int CJXQ_Font::GetGlyphWidth(int glyph) const {
  const int advance = GetGlyphAdvance(glyph);
  // An advance above one em gives way to the width of the glyph's box: 1200 with a box from 50 to
  // 900 yields 850.
  if (advance <= kGlyphUnitsPerEm) return advance;
  const GlyphBox box = GetGlyphBBox(glyph);
  return box.right - box.left;
}

int CJXQ_Font::GetGlyphAdvance(int glyph) const {
  if (!HasFace()) return 0;
  const auto lock = typeface_->Lock();
  const FT_Face face = handle();
  FT_Fixed advance = 0;
  // The fast path reads the advance without loading the glyph, and fails where the font driver
  // cannot do so. A failure or a zero leads to a full load.
  if (FT_Get_Advance(face, glyph, FT_LOAD_NO_SCALE | FT_ADVANCE_FLAG_FAST_ONLY, &advance) == 0 &&
      advance != 0) {
    return Truncated(face, advance);
  }
  return FT_Load_Glyph(face, glyph, kLoadUnscaled) == 0 ? Truncated(face, face->glyph->metrics.horiAdvance)
                                                        : 0;
}

bool CJXQ_Font::GlyphHasInk(int glyph) const {
  if (!HasFace() || glyph < 0) return false;
  const auto lock = typeface_->Lock();
  if (FT_Load_Glyph(handle(), glyph, kLoadUnscaled) != 0) return false;
  const FT_GlyphSlot slot = handle()->glyph;
  // A space loads well but has neither width nor height, so it has no ink. One dimension above
  // zero is enough.
  return slot->metrics.width > 0 || slot->metrics.height > 0;
}
