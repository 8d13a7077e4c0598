/*
 * Draws positioned glyphs on a device, as cached images or as filled outlines. DrawNormalText
 * offers the text to the driver first, hands large glyphs and those for certain printers to
 * DrawTextPath, and otherwise chooses a technique, places the origins on whole pixels or thirds,
 * and draws each run of neighbours that share a face. Images and outlines come from the cache of
 * the face, which is used here only under the lock of its typeface.
 */
#include "pdf/render/text/device_text.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/scope_exit.h"
#include "graphics/bitmap/row_converter.h"
#include "graphics/device/bitmap_device_driver.h"
#include "graphics/device/render_device.h"
#include "pdf/font/fonts/font_face.h"
#include "pdf/font/fonts/typeface.h"
#include "pdf/render/text/glyph_cache.h"
#include "pdf/render/text/lcd_text.h"

namespace pdf {
namespace {

// Larger glyphs are filled as paths: they are rare, and their images would flood the cache.
constexpr float kWidestImageEm = 50;  // pixels
constexpr float kTallestImageEm = 200;

// No glyph image reaches the device from further away; nearer ones cannot overflow an int.
constexpr float kFarAway = 1 << 24;

// Mono and WholePixels put one-bit and grey images at rounded origins. Thirds averages striped
// images to grey for one of three phases, and Stripes leaves the three columns of a pixel to
// DrawStripedGlyphs.
enum class Technique { Mono, WholePixels, Thirds, Stripes };

bool IsDisplay(const CJXQ_RenderDevice& device) {
  return device.GetDeviceCaps(DeviceCap::Class) == kDisplayDevice;
}

bool WantsOutlines(const CJXQ_RenderDevice& device, const TextSmoothing& smoothing) {
  return device.GetDeviceCaps(DeviceCap::Class) == kPrinterDevice && !smoothing.no_outlines_on_paper &&
         !device.GetPlatformData();
}

// The order of the tests is the order of precedence: `thirds` beats everything, and `whole_pixels`
// beats `aliased` and what the device is.
Technique ChooseTechnique(const CJXQ_RenderDevice& device, const TextSmoothing& smoothing) {
  if (smoothing.thirds) return Technique::Thirds;
  if (smoothing.whole_pixels) return Technique::WholePixels;
  if (smoothing.aliased || device.bits_per_pixel() == 1 || !IsDisplay(device)) return Technique::Mono;
  // Tested before the depth, so a device with alpha gets thirds even at 8 bits, and neither it nor
  // a CMYK device gets as far as Stripes.
  if (device.HasAlpha() || device.IsCmyk()) return Technique::Thirds;
  if (device.bits_per_pixel() <= 8) return Technique::WholePixels;
  const bool reads_back = device.GetDeviceCaps(DeviceCap::Rendering) & render_cap::kReadsBack;
  return smoothing.stripes && reads_back ? Technique::Stripes : Technique::Thirds;
}

// Thirds and Stripes share the same striped images. DrawNormalText also goes by this mode to
// decide whether origins are placed on thirds.
GlyphMode ModeFor(Technique technique) {
  if (technique == Technique::Mono) return GlyphMode::Mono;
  return technique == Technique::WholePixels ? GlyphMode::Smooth : GlyphMode::Stripes;
}

// Points into the caller's glyphs, which must outlive it. The exact position is kept for
// RepairSpacing.
struct PixelOrigin {
  const PositionedGlyph* glyph;
  CJXQ_PointF exact;
  int x, y;
  int phase;  // thirds of a pixel right of x
};

std::vector<PixelOrigin> PlaceOnPixels(std::span<const PositionedGlyph> glyphs, const CJXQ_Matrix& to_device,
                                       bool on_thirds) {
  std::vector<PixelOrigin> origins;
  origins.reserve(glyphs.size());
  for (const PositionedGlyph& glyph : glyphs) {
    const CJXQ_PointF exact = to_device.Transform(glyph.origin);
    // Written as a negated comparison so that NaN is dropped as well. The result may thus be
    // shorter than the input, or empty.
    if (!(std::abs(exact.x) < kFarAway && std::abs(exact.y) < kFarAway)) continue;
    // On thirds, 50.7 becomes x 50 and phase 152 - 150 = 2; otherwise it is rounded to 51.
    // Rounding down keeps the phase within 0 to 2, also left of zero: -0.2 gives x -1 and phase 2.
    // The phase later serves as an array index.
    const int x = on_thirds ? base::FloorToInt(exact.x) : base::RoundToInt(exact.x);
    const int phase =
        on_thirds ? base::FloorToInt(double{exact.x} * kStripesPerPixel) - x * kStripesPerPixel : 0;
    origins.push_back({&glyph, exact, x, base::RoundToInt(exact.y), phase});
  }
  return origins;
}

// Two neighbours that are rounded in opposite directions would tear a word apart, or touch.
void RepairSpacing(std::span<PixelOrigin> origins) {
  if (origins.size() < 3) return;
  // Only a line along one axis is repaired, by its x or its y; slanted text stays as rounded.
  const bool level = origins.front().y == origins.back().y;
  if (!level && origins.front().x != origins.back().x) return;
  const auto whole = level ? &PixelOrigin::x : &PixelOrigin::y;
  const auto exact = level ? &CJXQ_PointF::x : &CJXQ_PointF::y;
  // Runs backwards, so that each origin is compared with a neighbour that is already settled. The
  // first and the last never move, which keeps the length of the line.
  for (size_t i = origins.size() - 2; i > 0; --i) {
    PixelOrigin& origin = origins[i];
    const PixelOrigin& next = origins[i + 1];
    // Exact positions 10.4 and 15.6 are rounded to 10 and 16: a gap of 6 instead of 5.2, an error
    // of -0.8. The origin moves to 11, and the gap becomes 5.
    const float error = (next.exact.*exact - origin.exact.*exact) - (next.*whole - origin.*whole);
    if (std::abs(error) > 0.5f) origin.*whole += error > 0 ? -1 : 1;
  }
}

struct GlyphImageRun {
  CJXQ_RenderDevice& device;
  CJXQ_Matrix em_to_pixels;  // y upwards
  Technique technique;
  PaintColor color;
  bool blue_on_the_left;

  // All glyphs are of one face.
  bool Draw(std::span<const PixelOrigin> origins) const {
    // There must be at least one origin; the runs that DrawNormalText cuts hold at least their
    // first glyph.
    const CJXQ_Font& face = *origins.front().glyph->face;
    if (!face.HasFace()) return true;
    // Held until the device has drawn, since the lists below point at bitmaps inside the cache.
    const auto lock = face.GetTypeface()->Lock();
    CJXQ_FaceCache& cache = GetFaceCache(face);
    // Must come before GetSize: trimming later would destroy the size and the images that are
    // collected below.
    cache.Trim();
    // The sizes live in a std::map, whose entries do not move, so this reference outlasts the
    // GetSize calls for adjusted glyphs.
    CJXQ_FaceCache::Size& upright = cache.GetSize(face, em_to_pixels, ModeFor(technique));

    std::vector<PlacedMask> masks;
    std::vector<StripedGlyph> striped;
    if (technique != Technique::Stripes) masks.reserve(origins.size());
    for (const PixelOrigin& origin : origins) {
      const PositionedGlyph& glyph = *origin.glyph;
      CJXQ_FaceCache::Size& size =
          glyph.adjust ? cache.GetSize(face, *glyph.adjust * em_to_pixels, ModeFor(technique)) : upright;
      const CJXQ_GlyphBitmap* image = technique == Technique::Thirds
                                          ? size.LoadAveraged(glyph.index, glyph.width, origin.phase)
                                          : size.Load(glyph.index, glyph.width);
      if (!image) continue;
      const int left = origin.x + image->left;
      // `top` counts upwards while rows count downwards: an origin in row 50 with top 25 starts
      // the image in row 25.
      const int top = origin.y - image->top;
      if (technique == Technique::Stripes) {
        striped.push_back({&image->bitmap, left, top, origin.phase});
      } else {
        masks.push_back({&image->bitmap, left, top});
      }
    }
    if (technique != Technique::Stripes) return device.DrawMasks(masks, color);
    const Argb in_rgb = WithAlpha(*ConvertColor(color, {}), color.alpha);
    return DrawStripedGlyphs(device, striped, in_rgb, blue_on_the_left);
  }
};

}  // namespace

CJXQ_Matrix PositionedGlyph::Placement(float font_size) const {
  // The adjustment is the left factor, so it acts on the em square before scaling and shifting.
  // Without one, x 0.5 at size 35 and origin 10 lands at 27.5.
  const CJXQ_Matrix placement{font_size, 0, 0, font_size, origin.x, origin.y};
  return adjust ? *adjust * placement : placement;
}

// The shared pointer keeps the outline alive after the lock is released, even if a later Trim
// empties the cache.
std::shared_ptr<const CJXQ_PathData> PositionedGlyph::Outline() const {
  if (!face->HasFace()) return nullptr;
  const auto lock = face->GetTypeface()->Lock();
  CJXQ_FaceCache& cache = GetFaceCache(*face);
  cache.Trim();
  return cache.GetGlyphPath(*face, index, width);
}

}  // namespace pdf

bool CJXQ_RenderDevice::DrawNormalText(std::span<const pdf::PositionedGlyph> glyphs, float font_size,
                                       const CJXQ_Matrix& text_to_device, pdf::PaintColor color,
                                       const pdf::TextSmoothing& smoothing) {
  const bool has_own_way =
      pdf::IsDisplay(*this) ? !smoothing.no_own_way_on_display : !smoothing.no_own_way_on_paper;
  if (has_own_way && driver_->DrawDeviceText(glyphs, font_size, text_to_device, color) &&
      !driver_->LacksDeviceText()) {
    return true;
  }
  // Reached only if the driver has not dealt with the text; from here on, each way out of the
  // function ends with this call.
  const base::ScopeExit end_text([this] { driver_->EndDeviceText(); });

  // The vertical terms change sign because device rows run downwards and glyph images want y
  // upwards: {1, 0, 0, -1} at size 35 gives 35 for both a and d. The shift is left to
  // PlaceOnPixels.
  const CJXQ_Matrix em{text_to_device.a * font_size, text_to_device.b * -font_size,
                       text_to_device.c * font_size, text_to_device.d * -font_size};
  // Sums of absolute terms also grow with rotation: size 40 turned by 45 degrees gives about 56.6
  // and goes to paths, though upright it would be an image. The negation sends NaN to paths too.
  if (!(std::abs(em.a) + std::abs(em.b) <= pdf::kWidestImageEm &&
        std::abs(em.c) + std::abs(em.d) <= pdf::kTallestImageEm) ||
      pdf::WantsOutlines(*this, smoothing)) {
    return DrawTextPath(glyphs, font_size, text_to_device, {},
                        {.fill = color, .mode = {.aliased = smoothing.aliased}});
  }

  // With platform data, the smoothing flags and the caller's colour, its alpha included, are
  // passed over for one-bit glyphs in opaque black.
  const bool is_plain = GetPlatformData() != nullptr;
  const pdf::GlyphImageRun run{
      *this, em, is_plain ? pdf::Technique::Mono : pdf::ChooseTechnique(*this, smoothing),
      is_plain ? pdf::PaintColor(pdf::kOpaqueBlack) : color, smoothing.blue_on_the_left};
  const bool on_thirds = pdf::ModeFor(run.technique) == pdf::GlyphMode::Stripes;
  std::vector<pdf::PixelOrigin> origins = pdf::PlaceOnPixels(glyphs, text_to_device, on_thirds);
  // On thirds, the phase carries most of the fraction that rounding to whole pixels would lose.
  if (!on_thirds) pdf::RepairSpacing(origins);

  // Only neighbours are grouped, so the drawing order is kept and a face may come up in several
  // runs. A failed run ends the text, but what earlier runs drew remains.
  for (auto first = origins.begin(); first != origins.end();) {
    const auto end = std::find_if(first, origins.end(), [&](const pdf::PixelOrigin& origin) {
      return origin.glyph->face != first->glyph->face;
    });
    if (!run.Draw({first, end})) return false;
    first = end;
  }
  return true;
}

bool CJXQ_RenderDevice::DrawTextPath(std::span<const pdf::PositionedGlyph> glyphs, float font_size,
                                     const CJXQ_Matrix& text_to_user, const CJXQ_Matrix& user_to_device,
                                     const pdf::GlyphPaint& paint) {
  pdf::FillMode mode = paint.mode;
  // Replaces whatever rule the caller set; a fill without alpha turns filling off, so that text
  // can be stroked only.
  mode.rule = paint.fill.alpha != 0 ? pdf::FillRule::Winding : pdf::FillRule::None;
  mode.text = true;
  mode.no_rect_shortcut = true;  // or "l" and "-" would be bolder than their neighbours
  const CJXQ_StrokeStyleData* style = paint.stroke.alpha != 0 ? paint.stroke_style : nullptr;

  bool all_drawn = true;
  CJXQ_PathData path;
  for (const pdf::PositionedGlyph& glyph : glyphs) {
    if (!MayDraw()) break;
    const std::shared_ptr<const CJXQ_PathData> outline = glyph.Outline();
    if (!outline) continue;
    // The cached outline is shared and must not change, so a copy is transformed.
    path = *outline;
    path.Transform(glyph.Placement(font_size) * text_to_user);
    // A failure is remembered but does not stop the glyphs that follow. Glyphs without an outline
    // do not count as failures.
    all_drawn &= DrawPath(path, &user_to_device, style, paint.fill, paint.stroke, mode);
  }
  return all_drawn;
}
