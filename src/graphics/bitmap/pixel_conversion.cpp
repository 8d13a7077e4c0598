/*
 * Changes bitmaps from one pixel format to another, as a copy, in place or for one rectangle.
 * ConvertRows is the common path: a RowConverter turns each row into four-byte colours, these are
 * packed or thresholded to the target's depth, and alpha follows last. Converted leaves that path
 * when an 8-bit target needs a palette, and either widens the source's indices or picks colours by
 * histogram. CloneAsFormat and ChangeFormat rely on Converted unless copying or relabelling the
 * bytes is enough; CopyRectFrom clips first and works on rows directly.
 */
#include "graphics/bitmap/pixel_conversion.h"

#include <algorithm>

#include "base/color_histogram.h"
#include "graphics/bitmap/row_converter.h"
#include "graphics/bitmap/row_kernels.h"
#include "graphics/bitmap/vectors.h"
#include "services/engine_context.h"

namespace {

// Above these a colour counts as white, and a mask's pixel as covered.
constexpr int kNearlyWhite = 195;
constexpr int kBarelyCovered = 5;

// The two tests part on saturated colours: yellow (255, 255, 0) has a luminance of about 226 and
// passes, but its lowest channel is 0, so the other test rejects it.
bool IsNearlyWhite(pdf::Argb color, bool by_luminance) {
  const int red = pdf::RedOf(color), green = pdf::GreenOf(color), blue = pdf::BlueOf(color);
  if (by_luminance) return 0.587f * green + 0.299f * red + 0.114f * blue > kNearlyWhite;
  return std::min({red, green, blue}) > kNearlyWhite;
}

bool IsPlainGray(const CJXQ_DIBSource& source) {
  return source.bits_per_pixel() == 8 && source.palette().empty();
}

void CopyPixels(uint8_t* out, int out_first, const uint8_t* row, int first, int count, int bits_per_pixel) {
  if (bits_per_pixel > 1) {
    const size_t bytes = bits_per_pixel / 8;
    std::memmove(out + out_first * bytes, row + first * bytes, count * bytes);
    return;
  }
  // Bits can move as whole bytes only if both positions start a byte. Of 21 such pixels, 16 go as
  // two bytes and the last 5 singly, so that the target's bits beyond the rectangle keep their
  // values.
  int x = 0;
  if (out_first % 8 == 0 && first % 8 == 0) {
    std::memmove(out + out_first / 8, row + first / 8, count / 8);
    x = count / 8 * 8;
  }
  for (; x < count; ++x) pdf::SetBitAt(out, out_first + x, pdf::BitAt(row, first + x));
}

// Alpha lies either in a plane, one byte per pixel, or in the fourth byte of DIB_Argb32, hence the
// two steps. If the source has none, the target's alpha stays as it was.
void CopyAlpha(CJXQ_DIBitmap& target, const pdf::Transfer& area, int y, const CJXQ_DIBSource& source,
               const uint8_t* source_row) {
  const CJXQ_DIBitmap* plane = source.alpha_mask();
  if (!target.HasAlpha() || (!plane && source.format() != DIB_Argb32)) return;
  const uint8_t* from =
      plane ? plane->RowAt(area.source_top + y) + area.source_left : source_row + 4 * area.source_left + 3;
  uint8_t* to = target.alpha_mask() ? target.alpha_mask()->RowAt(area.dest_top + y) + area.dest_left
                                    : target.RowAt(area.dest_top + y) + 4 * area.dest_left + 3;
  const int from_step = plane ? 1 : 4, to_step = target.alpha_mask() ? 1 : 4;
  for (int x = 0; x < area.width; ++x) to[x * to_step] = from[x * from_step];
}

// The same indices in 8 bits, with the palette in RGB.
bool WidenIndices(CJXQ_DIBitmap& target, const CJXQ_DIBSource& source, const pdf::ColorTransform* transform) {
  for (int y = 0; y < source.height(); ++y) {
    const base::ByteSpan row = source.GetScanline(y);
    if (row.empty()) return false;
    uint8_t* out = target.RowAt(y);
    for (int x = 0; x < source.width(); ++x)
      out[x] = source.bits_per_pixel() == 1 ? pdf::BitAt(row.data(), x) : row[x];
  }
  std::vector<uint32_t> palette;
  for (const uint32_t entry : source.palette()) {
    const pdf::PaintColor color = source.IsCmyk() ? pdf::PaintColor::FromCmyk(entry, 255) : entry;
    // The default target, DIB_Rgb32, holds no inks, so ConvertColor has a result for every entry
    // and may be dereferenced.
    palette.push_back(*pdf::ConvertColor(color, {.transform = transform}));
  }
  target.SetPalette(palette);
  return true;
}

// Keeps the 256 most frequent colours.
bool ConvertRgbToPal8(CJXQ_DIBitmap& target, const CJXQ_DIBSource& source,
                      const pdf::ColorTransform* transform) {
  // Applies the transform before counting, so the histogram sees the final colours. The way back
  // through Converted ends there, as DIB_Rgb24 needs no palette.
  const auto colors = source.CloneAsFormat(DIB_Rgb24, nullptr, transform);
  if (!colors) return false;
  const auto histogram = std::make_unique<CJXQ_ColorHistogramPalette>();
  // Leaves out a row's padding, which would be counted as colour: 5 pixels take 15 bytes, but 16
  // when rounded up to words.
  const size_t row_bytes = pdf::RowBytes(DIB_Rgb24, source.width());
  for (int y = 0; y < source.height(); ++y) histogram->AddRow({colors->RowAt(y), row_bytes}, 3);
  histogram->Build();
  for (int y = 0; y < source.height(); ++y) {
    const uint8_t* pixel = colors->RowAt(y);
    uint8_t* out = target.RowAt(y);
    for (int x = 0; x < source.width(); ++x, pixel += 3)
      out[x] = histogram->IndexOf(pixel[2], pixel[1], pixel[0]);
  }
  target.SetPalette(histogram->GetPalette());
  return true;
}

// ConvertRows would reduce an 8-bit target to grey. So sources with colours or a palette go to the
// functions that build one, and those write no alpha, which is why the mask is taken over
// separately at the end.
std::unique_ptr<CJXQ_DIBitmap> Converted(const CJXQ_DIBSource& source, DIBFormat format,
                                         const pdf::ColorTransform* transform, bool by_luminance) {
  auto target = CJXQ_DIBitmap::Make(source.width(), source.height(), format);
  if (!target) return nullptr;
  const bool needs_palette = (format == DIB_Pal8 || format == DIB_Pal8A) &&
                             (source.bits_per_pixel() > 8 || !source.palette().empty());
  if (!needs_palette) {
    if (format == DIB_Mono1) target->BuildPalette();
    const pdf::Transfer all = {.width = source.width(), .height = source.height()};
    return ConvertRows(*target, all, source, transform, by_luminance) ? std::move(target) : nullptr;
  }
  if (!(source.bits_per_pixel() > 8 ? ConvertRgbToPal8 : WidenIndices)(*target, source, transform))
    return nullptr;
  if (target->HasAlpha() && source.HasAlpha()) target->SetAlphaMask(source.CloneAlphaMask().get());
  return target;
}

}  // namespace

bool ConvertRows(CJXQ_DIBitmap& target, const pdf::Transfer& area, const CJXQ_DIBSource& source,
                 const pdf::ColorTransform* transform, bool by_luminance) {
  const int bits = target.bits_per_pixel();
  const CJXQ_EngineContext* const context = GetThreadEngineContext();
  by_luminance = by_luminance || (context && context->GetRenderSwitch());
  if (target.IsCmyk() || target.format() == DIB_Pal1) return false;
  pdf::RowConverter converter;
  // Init cannot fail here, since neither format holds inks. Targets of 1 bit also ask for full
  // colours, to be thresholded below.
  converter.Init(source.format(), source.palette(), {bits == 8 ? DIB_Pal8 : DIB_Rgb32, false, transform});
  base::Bytes colors(bits == 32 ? 0 : size_t{4} * area.width);

  for (int y = 0; y < area.height; ++y) {
    const base::ByteSpan row = source.GetScanline(area.source_top + y);
    if (row.empty()) return false;
    uint8_t* out = target.RowAt(area.dest_top + y) + area.dest_left * target.bytes_per_pixel();
    converter.Convert(bits == 32 ? out : colors.data(), row.data(), area.source_left, area.width);
    if (bits == 1) {
      for (int x = 0; x < area.width; ++x) {
        // Plain 8-bit sources are tested as coverage on the raw byte: a level of 100 sets the bit,
        // while the same grey in an RGB pixel is not nearly white and clears it.
        pdf::SetBitAt(out, area.dest_left + x,
                      IsPlainGray(source) ? row[area.source_left + x] > kBarelyCovered
                                          : IsNearlyWhite(pdf::Load(&colors[4 * x]), by_luminance));
      }
    } else if (bits != 32) {
      pdf::PackColors(out, colors.data(), bits / 8, area.width);
    }
    // Must follow the conversion, which sets the fourth byte of each DIB_Argb32 pixel to 255.
    CopyAlpha(target, area, y, source, row.data());
  }
  return true;
}

std::unique_ptr<CJXQ_DIBitmap> CJXQ_DIBSource::CloneAsFormat(DIBFormat format, const CJXQ_IntRect* clip,
                                                             const pdf::ColorTransform* transform) const {
  if (format == format_ && !transform) return Clone(clip);
  if (!clip) return Converted(*this, format, transform, false);
  auto part = Clone(clip);
  return part && part->ChangeFormat(format, transform) ? std::move(part) : nullptr;
}

bool CJXQ_DIBitmap::ChangeFormat(DIBFormat format, const pdf::ColorTransform* transform, bool by_luminance) {
  if (!HasBuffer()) return false;
  if (format == format_ && !transform) return true;
  // Grey levels serve unchanged as coverage, so a new label is enough. DIB_Mask8 has no alpha, so
  // a plane is dropped.
  if (format == DIB_Mask8 && IsPlainGray(*this)) {
    format_ = format;
    alpha_mask_.reset();
    return true;
  }
  // The fourth byte meant nothing until now and would be read as alpha, so it is filled with 255.
  if (format == DIB_Argb32 && format_ == DIB_Rgb32 && !transform) {
    format_ = format;
    return LoadChannelConst(DIBChannel::Alpha, 255);
  }
  // The result is built apart and taken over only when complete, so a failed conversion leaves
  // this bitmap as it was.
  const auto converted = Converted(*this, format, transform, by_luminance);
  if (converted) TakeOver(*converted);
  return converted != nullptr;
}

bool CJXQ_DIBitmap::CopyRectFrom(int dest_left, int dest_top, int width, int height,
                                 const CJXQ_DIBSource& source, int source_left, int source_top,
                                 const pdf::ColorTransform* transform) {
  if (!HasBuffer()) return false;
  const auto area = GetOverlapRect({dest_left, dest_top, width, height, source_left, source_top},
                                   source.width(), source.height());
  if (!area) return true;
  // ConvertRows writes grey levels into 8-bit targets; a palette here would turn them into indices
  // of unrelated colours.
  if (source.format() != format_ || transform)
    return palette_.empty() && ConvertRows(*this, *area, source, transform);

  for (int y = 0; y < area->height; ++y) {
    const base::ByteSpan row = source.GetScanline(area->source_top + y);
    if (row.empty()) return false;
    CopyPixels(RowAt(area->dest_top + y), area->dest_left, row.data(), area->source_left, area->width,
               bits_per_pixel());
    // In DIB_Argb32 the alpha has moved with the pixels; only a plane needs its own copy.
    if (alpha_mask_) CopyAlpha(*this, *area, y, source, row.data());
  }
  return true;
}
