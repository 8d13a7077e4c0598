/*
 * Paints spans of coverage in one colour, in a way that depends on the target. Init must have
 * succeeded before the first scanline, as it settles the way: bits on a 1-bit target, replacement
 * if there is a fitting backdrop, or else plain compositing. For replacement, a span is first
 * composed at full strength in side buffers and then mixed into the target by its coverage, so
 * that what was drawn there before gives way.
 */
#include "graphics/device/solid_span_renderer.h"

#include "graphics/bitmap/vectors.h"

namespace {

int CoverAt(const pdf::Span& span, int index) { return span.covers ? span.covers[index] : span.cover; }

// Moves a pixel of so many channels towards another; each colour counts by its alpha.
void MixTransparent(uint8_t* pixel, uint8_t& alpha, const uint8_t* other, uint8_t other_alpha, int channels,
                    int weight) {
  // An opaque pixel at weight 128 towards an alpha of 128 has parts of 32385 and 16384, which
  // gives an alpha of 191. If both parts are 0 the colours stay as they are, since there is
  // nothing to divide by.
  const int own_part = alpha * (255 - weight), other_part = other_alpha * weight;
  const int both = own_part + other_part;
  for (int c = 0; c < channels && both != 0; ++c)
    pixel[c] = (pixel[c] * own_part + other[c] * other_part) / both;
  alpha = both / 255;
}

}  // namespace

bool CJXQ_SolidSpanRenderer::Init(CJXQ_DIBitmap& target, const CJXQ_DIBitmap* backdrop, pdf::PaintColor color,
                                  const pdf::CompositeOptions& options) {
  target_ = &target;
  clip_ = options.clip;
  if (target.bits_per_pixel() == 1) {
    bit_ = target.FindPalette(color.word) == 1;
    return true;
  }
  // A backdrop of another size or depth is ignored without an error, and the colour then goes
  // straight on top.
  const bool fits = backdrop && backdrop->bounds() == target.bounds() &&
                    backdrop->bits_per_pixel() == target.bits_per_pixel();
  backdrop_ = fits ? backdrop : nullptr;
  return compositor_.InitMaskColor(target.format(), color, options);
}

void CJXQ_SolidSpanRenderer::RenderScanline(const CJXQ_Scanline& scanline) {
  for (const pdf::Span& span : scanline.spans) {
    if (bit_) {
      SetBits(scanline.y, span);
    } else if (backdrop_) {
      ReplaceOverBackdrop(scanline.y, span);
    } else if (span.covers) {
      compositor_.CompositeByteMaskRow({*target_, span.x, scanline.y, clip_}, span.covers, span.length);
    } else {
      compositor_.CompositeSolidRow({*target_, span.x, scanline.y, clip_}, span.cover, span.length);
    }
  }
}

void CJXQ_SolidSpanRenderer::SetBits(int y, const pdf::Span& span) {
  const uint8_t* clip = clip_ ? clip_->CoverageAt(span.x, y) : nullptr;
  for (int i = 0; i < span.length; ++i) {
    // A bit has no levels, so even faint coverage sets it: 1 under a full clip is enough, while 15
    // * 16 is not.
    if (CoverAt(span, i) * (clip ? clip[i] : 255) >= 255) pdf::SetBitAt(target_->RowAt(y), span.x + i, *bit_);
  }
}

void CJXQ_SolidSpanRenderer::ReplaceOverBackdrop(int y, const pdf::Span& span) {
  const size_t bytes = target_->bytes_per_pixel();
  const bool has_alpha = target_->HasAlpha();
  // A group with alpha holds nothing of its backdrop, so there the colour is composed with nothing.
  const uint8_t* backdrop = backdrop_->RowAt(y) + span.x * bytes;
  if (has_alpha) {
    composed_.assign(span.length * bytes, 0);
  } else {
    composed_.assign(backdrop, backdrop + span.length * bytes);
  }
  const pdf::TargetRow target(*target_, span.x, y, clip_);
  pdf::TargetRow aside = target;
  aside.pixels = composed_.data();
  composed_alpha_.assign(target.alpha ? span.length : 0, 0);
  if (target.alpha) aside.alpha = composed_alpha_.data();
  // The clip is counted in the weight below; applied here as well, it would count twice.
  aside.clip = nullptr;
  compositor_.CompositeSolidRow(aside, 255, span.length);

  for (int i = 0; i < span.length; ++i) {
    // Half coverage under a half clip, 128 and 128, gives a weight of 64.
    const int weight = target.clip ? pdf::Div255(CoverAt(span, i) * target.clip[i]) : CoverAt(span, i);
    uint8_t* pixel = target.pixels + i * bytes;
    const uint8_t* composed = &composed_[i * bytes];
    if (target.alpha) {
      MixTransparent(pixel, target.alpha[i], composed, composed_alpha_[i], static_cast<int>(bytes), weight);
    } else if (has_alpha) {
      // Alpha is the fourth byte here, so just three channels are mixed as colours.
      MixTransparent(pixel, pixel[3], composed, composed[3], 3, weight);
    } else {
      for (size_t c = 0; c < bytes; ++c) pixel[c] = pdf::Mix<int>(pixel[c], composed[c], weight);
    }
  }
}
