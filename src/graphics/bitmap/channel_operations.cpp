// Changing one channel or the alpha of a bitmap, recolouring it, comparing two.

#include <algorithm>

#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/cmyk_to_rgb.h"
#include "graphics/bitmap/row_converter.h"
#include "graphics/bitmap/vectors.h"

namespace {

// Squared and weighted; about two levels of grey.
constexpr int kInvisibleColorDistance = 16;

// Where a channel lies within a pixel of 24 or 32 bits.
int ByteOfChannel(DIBChannel channel) {
  // Indexed by the distance from Red, so the entries must follow the order of DIBChannel. Blue
  // comes first in memory, which puts red at 2; black and alpha both lie at 3.
  constexpr int kBytes[] = {2, 1, 0, 0, 1, 2, 3, 3};
  return kBytes[static_cast<int>(channel) - static_cast<int>(DIBChannel::Red)];
}

// Inks stay inks: no conversion could bring them back. They come out of a palette, or gain an alpha plane.
bool WidenInks(CJXQ_DIBitmap& bitmap, DIBFormat format) {
  // Everything is built in `wider` and handed over last, so a failure leaves the bitmap as it was.
  // The converter aims at DIB_Cmyk32 even for a format with alpha, since that lies in a plane of
  // its own.
  CJXQ_DIBitmap wider;
  pdf::RowConverter converter;
  if (!wider.Create(bitmap.width(), bitmap.height(), format) ||
      !converter.Init(bitmap.format(), bitmap.palette(), {.format = DIB_Cmyk32})) {
    return false;
  }
  for (int y = 0; y < bitmap.height(); ++y)
    converter.Convert(wider.RowAt(y), bitmap.RowAt(y), 0, bitmap.width());
  bitmap.TakeOver(wider);
  return true;
}

// Brings the bitmap into a format in which the channel has bytes of its own, as ChangeChannel
// needs. Returns false if the bitmap has no buffer, if a colour is asked of a mask, or if the
// pixels lack the channel.
bool MakeRoomFor(CJXQ_DIBitmap& bitmap, DIBChannel channel, DIBFormat opaque_format) {
  if (!bitmap.HasBuffer()) return false;
  if (channel == DIBChannel::Alpha) {
    if (bitmap.alpha_mask()) return true;
    if (bitmap.IsCmyk()) return WidenInks(bitmap, DIB_Cmyk32A);
    // The bytes of a mask are its alpha, so a mask only has to reach 8 bits. Other pixels get a
    // fourth byte.
    return bitmap.ChangeFormat(bitmap.IsMask() ? DIB_Mask8 : DIB_Argb32);
  }
  if (bitmap.IsMask()) return false;
  // Pixels that share a palette entry could not change separately, so indices become colours
  // first. Existing alpha decides for DIB_Argb32, which can hold it.
  if (bitmap.bits_per_pixel() < 24 &&
      !(bitmap.IsCmyk() ? WidenInks(bitmap, DIB_Cmyk32)
                        : bitmap.ChangeFormat(bitmap.HasAlpha() ? DIB_Argb32 : opaque_format))) {
    return false;
  }
  // Turns down black for pixels of three bytes, where byte 3 would belong to the next pixel.
  return ByteOfChannel(channel) < bitmap.bytes_per_pixel();
}

// Sets each byte of a channel that the bitmap has to `change(byte, operand)`. Operands come from an
// 8-bit source of the same size, or are 0.
template <class Change>
bool ChangeChannel(CJXQ_DIBitmap& bitmap, DIBChannel channel, const CJXQ_DIBSource* operands, Change change) {
  CJXQ_DIBitmap& holder = channel == DIBChannel::Alpha && bitmap.alpha_mask() ? *bitmap.alpha_mask() : bitmap;
  const int width = holder.width(), step = holder.bytes_per_pixel();
  // One byte per pixel means a mask or an alpha plane, and that byte is the alpha itself.
  const int byte = step == 1 ? 0 : ByteOfChannel(channel);
  const base::Bytes zeros(operands ? 0 : width);
  for (int y = 0; y < holder.height(); ++y) {
    const base::ByteSpan operand_row = operands ? operands->GetScanline(y) : zeros;
    // A missing row ends the work here, with the rows above already changed.
    if (operand_row.empty()) return false;
    const uint8_t* operand = operand_row.data();
    uint8_t* row = holder.RowAt(y);
    if (step == 4 && byte == 3) {  // whole words vectorise
      for (int x = 0; x < width; ++x) {
        const pdf::Argb pixel = pdf::Load(row + 4 * x);
        pdf::Store(row + 4 * x, pdf::WithAlpha(pixel, change(pdf::AlphaOf(pixel), operand[x])));
      }
    } else {
      for (int x = 0; x < width; ++x) row[x * step + byte] = change(row[x * step + byte], operand[x]);
    }
  }
  return true;
}

// Copies one channel into an 8-bit mask. Returns null if the source does not have it: alpha of an
// opaque picture, a colour of a mask, or black in pixels of three bytes.
std::unique_ptr<CJXQ_DIBitmap> CloneChannel(const CJXQ_DIBSource& source, DIBChannel channel) {
  if (channel == DIBChannel::Alpha)
    return source.HasAlpha() || source.IsMask() ? source.CloneAlphaMask() : nullptr;
  if (source.IsMask()) return nullptr;
  const bool has_indices = source.bits_per_pixel() < 24;
  // Indexed inks are cloned as they are and widened below, since going through DIB_Rgb24 would
  // lose them.
  const auto pixels = has_indices && !source.IsCmyk() ? source.CloneAsFormat(DIB_Rgb24) : source.Clone();
  if (!pixels || (has_indices && source.IsCmyk() && !WidenInks(*pixels, DIB_Cmyk32))) return nullptr;
  auto plane = CJXQ_DIBitmap::Make(source.width(), source.height(), DIB_Mask8);
  if (!plane || ByteOfChannel(channel) >= pixels->bytes_per_pixel()) return nullptr;
  const int step = pixels->bytes_per_pixel();
  for (int y = 0; y < plane->height(); ++y) {
    const uint8_t* from = pixels->RowAt(y) + ByteOfChannel(channel);
    uint8_t* to = plane->RowAt(y);
    for (int x = 0; x < plane->width(); ++x) to[x] = from[x * step];
  }
  return plane;
}

// Fetches the operands, fits them to the bitmap's size and only then widens the bitmap, so a
// source without the channel leaves it untouched.
template <class Change>
bool ChangeChannelBy(CJXQ_DIBitmap& bitmap, DIBChannel channel, const CJXQ_DIBSource& source,
                     DIBChannel source_channel, Change change) {
  std::unique_ptr<CJXQ_DIBitmap> copy;
  const CJXQ_DIBSource* operands = &source;
  // An 8-bit mask already is a plane of operands and is read in place; anything else is copied out
  // first.
  if (source.format() != DIB_Mask8 || source_channel != DIBChannel::Alpha) {
    copy = CloneChannel(source, source_channel);
    operands = copy.get();
  }
  if (operands && operands->bounds() != bitmap.bounds()) {
    // `operands` may point to the old copy. That is still alive while it is stretched, and is
    // freed only by the assignment.
    copy = operands->StretchTo(bitmap.width(), bitmap.height());
    operands = copy.get();
  }
  return operands && MakeRoomFor(bitmap, channel, DIB_Rgb24) &&
         ChangeChannel(bitmap, channel, operands, change);
}

// Byte by byte, from `from` at 0 to `to` at 255.
uint32_t Between(uint32_t from, uint32_t to, int position) {
  uint32_t result = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    // Signed numbers, because a byte may fall: from 255 to 0 at position 51 gives 255 - 51 = 204.
    const int first = from >> shift & 0xFF, second = to >> shift & 0xFF;
    result |= static_cast<uint32_t>(first + (second - first) * position / 255) << shift;
  }
  return result;
}

// Compares colours multiplied by their alpha, so two fully transparent pixels match whatever
// colours they hold.
bool LookAlike(pdf::Argb first, pdf::Argb second) {
  const auto premultiplied = [](pdf::Argb color) {
    const auto [alpha, red, green, blue] = ArgbDecode(color);
    return pdf::ArgbChannels{alpha, red * alpha / 255, green * alpha / 255, blue * alpha / 255};
  };
  const pdf::ArgbChannels a = premultiplied(first), b = premultiplied(second);
  const int mean_red = (a.red + b.red) / 2;
  const int red = a.red - b.red, green = a.green - b.green, blue = a.blue - b.blue;
  // Red weighs more and blue less the redder the pair is. With no red at all, a blue difference of
  // 2 counts 3068 >> 8 = 11 and passes, while 3 counts 26 and does not.
  return ((767 - mean_red) * blue * blue >> 8) + ((512 + mean_red) * red * red >> 8) + 4 * green * green <=
         kInvisibleColorDistance;
}

bool HasReadablePixels(const CJXQ_DIBitmap& bitmap) {
  return !bitmap.IsCmyk() && bitmap.format() != DIB_Mono1;
}

}  // namespace

bool CJXQ_DIBitmap::LoadChannelConst(DIBChannel channel, uint8_t value) {
  return MakeRoomFor(*this, channel, DIB_Rgb32) &&
         ChangeChannel(*this, channel, nullptr, [value](uint8_t, uint8_t) { return value; });
}

bool CJXQ_DIBitmap::LoadChannelFrom(DIBChannel channel, const CJXQ_DIBSource& source,
                                    DIBChannel source_channel) {
  return ChangeChannelBy(*this, channel, source, source_channel,
                         [](uint8_t, uint8_t value) { return value; });
}

bool CJXQ_DIBitmap::MultiplyAlphaConst(uint8_t alpha) {
  // The product is at most 255 * 255 = 65025, which fits the 16 bits that Div255 works in here.
  return MakeRoomFor(*this, DIBChannel::Alpha, DIB_Rgb32) &&
         ChangeChannel(*this, DIBChannel::Alpha, nullptr,
                       [alpha](uint8_t own, uint8_t) { return pdf::Div255<uint16_t>(own * alpha); });
}

// Takes masks only; one of another size is stretched to the bitmap's by ChangeChannelBy.
bool CJXQ_DIBitmap::MultiplyAlphaMask(const CJXQ_DIBSource& mask) {
  return mask.IsMask() &&
         ChangeChannelBy(*this, DIBChannel::Alpha, mask, DIBChannel::Alpha,
                         [](uint8_t own, uint8_t factor) { return pdf::Div255<uint16_t>(own * factor); });
}

// Replaces each colour by a mixture of the two given ones, chosen by its grey level. Works on the
// palette where there can be one, and on the pixels otherwise.
bool CJXQ_DIBitmap::MapToColorRange(uint32_t for_white, uint32_t for_black) {
  if (!HasBuffer() || IsMask()) return false;
  // Black for white and white for black is how callers ask for plain grey; with inks the pair means just
  // that.
  const bool plain_gray =
      IsCmyk() ? for_white == 0xFF && for_black == 0 : for_white == 0 && for_black == 0xFFFFFF;
  // Without a palette the indices already are levels of grey.
  if (plain_gray && bits_per_pixel() <= 8 && palette_.empty()) return true;
  // Taken literally, this pair would invert the picture. Exchanged, a pixel of level 76 becomes
  // grey 76.
  if (plain_gray && bits_per_pixel() > 8 && !IsCmyk()) std::swap(for_white, for_black);
  const auto recolor = [&](uint32_t color) {
    // The position is reversed for inks: paper white has level 255 and takes `for_black`. With
    // 0xFF and 0, white thus gets no ink and black gets full black ink.
    if (IsCmyk()) return Between(for_black, for_white, 255 - pdf::GrayOf(pdf::CmykWordToRgb(color)));
    return ArgbFromColorRef(255, Between(for_black, for_white, pdf::GrayOf(color)));
  };

  // Gives bitmaps of up to 8 bits a palette, so recolouring its entries is enough. Deeper ones
  // still have none, which is what lets the loop over the pixels run.
  BuildPalette();
  for (uint32_t& entry : palette_) entry = recolor(entry);
  for (int y = 0; palette_.empty() && y < height_; ++y) {
    for (int x = 0; x < width_; ++x) {
      uint8_t* pixel = RowAt(y) + x * bytes_per_pixel();
      if (IsCmyk()) {
        // Swapped on the way in and out, because the first ink lies first in memory but in the top
        // byte of a colour word.
        pdf::Store(pixel, __builtin_bswap32(recolor(__builtin_bswap32(pdf::Load(pixel)))));
      } else {
        const pdf::Argb color = recolor(pdf::MakeArgb(255, pixel[2], pixel[1], pixel[0]));
        // Only three bytes are written, so a fourth one, such as the alpha of DIB_Argb32,
        // survives.
        std::memcpy(pixel, &color, 3);
      }
    }
  }
  return true;
}

// Compares a grid of at most `samples` columns and rows: 1000 columns with 300 samples give steps
// of 4, hence 250 columns. Differences between the grid's points go unnoticed. Bitmaps of
// different sizes never match.
bool CJXQ_DIBitmap::LooksSameAs(const CJXQ_DIBitmap& other, int samples) const {
  if (bounds() != other.bounds() || samples <= 0) return false;
  const int step_x = base::DivideRoundingUp(width_, samples),
            step_y = base::DivideRoundingUp(height_, samples);
  for (int y = 0; y < height_; y += step_y) {
    for (int x = 0; x < width_; x += step_x) {
      if (!LookAlike(GetPixel(x, y), HasReadablePixels(other) ? other.GetPixel(x, y) : pdf::kOpaqueWhite))
        return false;
    }
  }
  return true;
}
