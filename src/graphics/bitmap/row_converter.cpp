/*
 * Brings pixels of all depths into one layout of four bytes, ready for blending or packing. For
 * sources of up to 8 bits, RowConverter::Init fills a table by ConvertColor, and Convert only
 * looks colours up; plain grey needs no table, and deeper pixels go through ConvertDirectColors.
 * Single colours and rows share InTargetOrder for grey and swapped channels, so both come out
 * alike. Init must return true before Convert is called, and the shared scratch_ rules out
 * converting two rows at once.
 */
#include "graphics/bitmap/row_converter.h"

#include "graphics/bitmap/cmyk_to_rgb.h"
#include "graphics/bitmap/vectors.h"

namespace pdf {
namespace {

bool IsGray(DIBFormat format) { return BitsPerPixel(format) == 8; }
// An 8-bit CMYK format counts as grey instead: its pixel is one byte, not four inks.
bool HoldsInks(DIBFormat format) { return IsCmyk(format) && !IsGray(format); }
int ColorBytes(DIBFormat format) { return IsGray(format) ? 1 : HoldsInks(format) ? 4 : 3; }

// Grey in a CMYK target is inverted, because more ink is darker: level 200 becomes 55. Inks skip
// the opaque byte, which would overwrite black.
uint32_t InTargetOrder(uint32_t color, const ColorTarget& target) {
  if (HoldsInks(target.format)) return color;
  if (IsGray(target.format)) return (IsCmyk(target.format) ? ~color : color) | kOpaqueBlack;
  return (target.rgb_order ? SwapRedAndBlue(color) : color) | kOpaqueBlack;
}

PDF_WIDE_LOOPS void WidenGray(uint8_t* __restrict out, const uint8_t* __restrict gray, int count) {
  for (int x = 0; x < count; ++x) Store(out + 4 * x, gray[x] * 0x010101U | kOpaqueBlack);
}

// Loads four bytes for a pixel of three and covers the surplus one with 255. For the last pixel
// that load would run past the row, as with 5 pixels, where it would touch bytes 12 to 15 of 15,
// so it is put together singly.
PDF_WIDE_LOOPS void WidenBgr(uint8_t* __restrict out, const uint8_t* __restrict bgr, int count) {
  int x = 0;
  for (; x + 1 < count; ++x) Store(out + 4 * x, Load(bgr + 3 * x) | kOpaqueBlack);
  if (x < count) Store(out + 4 * x, MakeArgb(255, bgr[3 * x + 2], bgr[3 * x + 1], bgr[3 * x]));
}

PDF_WIDE_LOOPS void CopyOpaque(uint8_t* __restrict out, const uint8_t* __restrict pixels, int count) {
  for (int x = 0; x < count; ++x) Store(out + 4 * x, Load(pixels + 4 * x) | kOpaqueBlack);
}

void Widen(uint8_t* out, const uint8_t* pixels, int bytes, bool inks, int count) {
  if (bytes == 1) return WidenGray(out, pixels, count);
  if (bytes == 3) return WidenBgr(out, pixels, count);
  if (!inks) return CopyOpaque(out, pixels, count);
  std::memcpy(out, pixels, size_t{4} * count);
}

}  // namespace

std::optional<uint32_t> ConvertColor(PaintColor color, const ColorTarget& target) {
  // The word has cyan on top, but pixels have it first in memory, so the bytes are reversed:
  // 0x11223344 becomes 0x44332211, stored as 11 22 33 44.
  const uint32_t bytes = color.is_cmyk ? __builtin_bswap32(color.word) : color.word;
  if (target.transform) {
    std::array<uint8_t, 4> out{};
    target.transform->TransformPixels(out.data(), std::bit_cast<std::array<uint8_t, 4>>(bytes).data(), 1);
    return InTargetOrder(Load(out.data()), target);
  }
  if (HoldsInks(target.format)) return color.is_cmyk ? std::optional(bytes) : std::nullopt;
  const Argb rgb = color.is_cmyk ? CmykWordToRgb(color.word) : color.word;
  // Pure red gives 255 * 30 / 100 = 76 as grey, and 179 after inversion for an 8-bit CMYK target.
  return InTargetOrder(IsGray(target.format) ? GrayOf(rgb) : rgb, target);
}

bool RowConverter::Init(DIBFormat source, std::span<const uint32_t> palette, const ColorTarget& target) {
  source_ = source;
  target_ = target;
  if (HoldsInks(target.format) && !IsCmyk(source) && !target.transform) return false;
  if (BitsPerPixel(source) > 8) return true;

  is_plain_gray_ =
      IsGray(source) && palette.empty() && !IsCmyk(source) && !IsCmyk(target.format) && !target.transform;
  if (is_plain_gray_) return true;
  const uint32_t last = (1 << BitsPerPixel(source)) - 1;
  for (uint32_t index = 0; index <= last; ++index) {
    const uint32_t level = index * 255 / last;
    // Indices beyond the palette fall back to a ramp from black to white, so every possible index
    // has an entry. For CMYK the ramp is in black ink, the word's lowest byte: index 0 gets 255,
    // the last gets 0.
    const uint32_t entry = index < palette.size() ? palette[index]
                           : IsCmyk(source)       ? 255 - level
                                                  : level * 0x010101;
    // The check at the top has refused the one case in which ConvertColor returns nothing.
    table_[index] = *ConvertColor(IsCmyk(source) ? PaintColor::FromCmyk(entry, 255) : entry, target);
  }
  return true;
}

// Lets a caller read the source in place. One that needs 255 in the fourth byte must still call
// Convert.
bool RowConverter::IsIdentity() const {
  return BitsPerPixel(source_) == 32 && !IsGray(target_.format) &&
         IsCmyk(source_) == IsCmyk(target_.format) && !target_.rgb_order && !target_.transform;
}

void RowConverter::Convert(uint8_t* out, const uint8_t* row, int first, int count) {
  if (is_plain_gray_) {
    WidenGray(out, row + first, count);
  } else if (BitsPerPixel(source_) == 1) {
    for (int x = 0; x < count; ++x) Store(out + 4 * x, table_[BitAt(row, first + x)]);
  } else if (IsGray(source_)) {
    for (int x = 0; x < count; ++x) Store(out + 4 * x, table_[row[first + x]]);
  } else {
    ConvertDirectColors(out, row + static_cast<size_t>(first) * BytesPerPixel(source_), count);
  }
}

void RowConverter::ConvertDirectColors(uint8_t* out, const uint8_t* pixels, int count) {
  const size_t size = count;
  int bytes = BytesPerPixel(source_);
  if (target_.transform) {
    scratch_.resize(4 * size);
    // The transform reads three bytes per RGB pixel, so four-byte ones are packed first. The
    // output row serves as the space for this; its contents are replaced once the result is in
    // scratch_.
    if (bytes != ColorBytes(source_)) {
      PackColors(out, pixels, 3, count);
      pixels = out;
    }
    target_.transform->TransformPixels(scratch_.data(), pixels, count);
    pixels = scratch_.data();
    bytes = ColorBytes(target_.format);
  } else if (IsCmyk(source_) && !HoldsInks(target_.format)) {
    scratch_.resize(3 * size);
    CmykRowToBgr(scratch_, {pixels, 4 * size});
    pixels = scratch_.data();
    bytes = 3;
  }
  Widen(out, pixels, bytes, HoldsInks(target_.format), count);

  // Grey from a transform passes unchanged, since the weights add up to 100; this step then only
  // inverts it for CMYK.
  const bool to_gray = IsGray(target_.format);
  if (!to_gray && !target_.rgb_order) return;
  const ColorTarget target = target_;
  for (int x = 0; x < count; ++x) {
    const Argb color = Load(out + 4 * x);
    Store(out + 4 * x, InTargetOrder(to_gray ? GrayOf(color) : color, target));
  }
}

// For one byte the first of four is enough, because that is where converted colours hold their
// grey level.
PDF_WIDE_LOOPS void PackColors(uint8_t* __restrict out, const uint8_t* __restrict colors, int bytes,
                               int count) {
  if (bytes == 1) {
    for (int x = 0; x < count; ++x) out[x] = colors[4 * x];
  } else if (bytes == 3) {
    for (int x = 0; x < count; ++x) {
      for (int c = 0; c < 3; ++c) out[3 * x + c] = colors[4 * x + c];
    }
  } else {
    std::memcpy(out, colors, size_t{4} * count);
  }
}

}  // namespace pdf
