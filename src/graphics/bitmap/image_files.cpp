/*
 * Recognises a picture file by its first bytes and decodes it to a bitmap. JPEG is assembled here
 * from the host's decoder: samples are stored row by row with blue first, then a colour profile is
 * applied, then the picture is turned upright. PNG has its own decoder but shares the profile
 * step. TIFF, BMP and GIF are returned as their decoders made them.
 */
#include "graphics/bitmap/image_files.h"

#include <algorithm>

#include "base/file_stream.h"
#include "base/limits.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/cmyk_to_rgb.h"
#include "graphics/bitmap/jpeg_metadata.h"
#include "services/host_module.h"

namespace {

void StoreJpegRow(base::MutableByteSpan row, base::ByteSpan samples, const host::JpegHeader& header) {
  if (header.layout.components == 4) {
    base::Bytes inks = base::ToBytes(samples);
    // Files with an Adobe marker store inks inverted: a stored 255 means no ink and becomes 0, as
    // CmykRowToBgr expects.
    if (header.adobe_marker) std::ranges::transform(inks, inks.begin(), std::bit_not());
    return pdf::CmykRowToBgr(row, inks);
  }
  std::ranges::copy(samples, row.begin());
  if (header.layout.components == 3) {
    for (size_t i = 0; i < samples.size(); i += 3) std::swap(row[i], row[i + 2]);
  }
}

std::unique_ptr<CJXQ_DIBitmap> TurnUpright(std::unique_ptr<CJXQ_DIBitmap> bitmap,
                                           const pdf::JpegMetadata& metadata) {
  const CJXQ_Matrix turn = metadata.ToUpright();
  if (metadata.SwapsSides()) return bitmap->SwapXY(/*flip_x=*/turn.c > 0, /*flip_y=*/turn.b > 0);
  if (metadata.orientation == 1) return bitmap;
  // Here a and d act as signs: with a of -1, width 640 becomes -640, which asks for mirroring.
  return bitmap->StretchTo(static_cast<int>(turn.a) * bitmap->width(),
                           static_cast<int>(turn.d) * bitmap->height());
}

// Cameras of phones and pictures of screens have colours of their own. Greys and palettes stay as they are.
std::unique_ptr<CJXQ_DIBitmap> ConvertToSrgb(std::unique_ptr<CJXQ_DIBitmap> bitmap, base::ByteSpan profile) {
  constexpr size_t kChannels = 3;
  // A null bitmap gives 0, as does DIB_Pal1 (1 / 8), and DIB_Pal8 gives 1; these fall short of
  // three channels and are returned unchanged.
  const size_t pixel_size = bitmap ? bitmap->bits_per_pixel() / 8 : 0;
  const auto transform = pixel_size >= kChannels ? host::Codecs().icc.CreateTransform(profile) : nullptr;
  // A profile for four inks is passed over, as StoreJpegRow has already turned such rows into
  // colours.
  if (!transform || transform->CountComponents() != kChannels || transform->IsLab()) return bitmap;
  const size_t width = bitmap->width();
  base::Bytes rgb(kChannels * width), bgr(rgb.size());
  for (int y = 0; y < bitmap->height(); ++y) {
    uint8_t* const row = bitmap->RowAt(y);
    // The transform takes red first while the rows hold blue first. Copying back three bytes
    // leaves the fourth of DIB_Argb32, its alpha, untouched.
    for (size_t x = 0; x < width; ++x)
      std::reverse_copy(&row[x * pixel_size], &row[x * pixel_size + kChannels], &rgb[x * kChannels]);
    transform->TransformPixels(bgr, rgb, width);
    for (size_t x = 0; x < width; ++x) std::copy_n(&bgr[x * kChannels], kChannels, &row[x * pixel_size]);
  }
  return bitmap;
}

std::unique_ptr<CJXQ_DIBitmap> DecodeJpeg(base::ByteSpan file) {
  const IJXQ_HostDctCodec& codec = host::Codecs().dct;
  const std::optional<host::JpegHeader> header = codec.ReadHeader(file);
  if (!header || header->layout.components == 2 || header->layout.components > 4) return nullptr;
  const auto [width, height, components, bits] = header->layout;
  const host::ScanlineDecoderPtr decoder =
      codec.CreateDecoder(file, width, height, components, header->color_transform);
  auto bitmap =
      decoder ? CJXQ_DIBitmap::Make(width, height, components == 1 ? DIB_Pal8 : DIB_Rgb24) : nullptr;
  // Without a decoder the bitmap is null, so the loop is skipped and null is returned at the end.
  for (int y = 0; bitmap && y < height; ++y) {
    const base::ByteSpan samples = decoder->GetScanline(y);
    // One missing row gives up the whole picture.
    if (samples.empty()) return nullptr;
    StoreJpegRow(bitmap->GetWritableScanline(y), samples, *header);
  }
  const pdf::JpegMetadata metadata = pdf::ReadJpegMetadata(file);
  bitmap = ConvertToSrgb(std::move(bitmap), metadata.color_profile);
  return bitmap ? TurnUpright(std::move(bitmap), metadata) : nullptr;
}

}  // namespace

std::unique_ptr<CJXQ_DIBitmap> LoadBitmapFromFile(const std::string& path) {
  const std::optional<base::Bytes> file = base::ReadWholeFile(path, base::limits::kMaxPictureFileBytes);
  return file ? DecodeImage(*file) : nullptr;
}

std::unique_ptr<CJXQ_DIBitmap> DecodeImage(base::ByteSpan file) {
  const std::string_view start = base::AsText(file);
  if (start.starts_with(pdf::kPngSignature)) {
    base::Bytes profile;
    std::unique_ptr<CJXQ_DIBitmap> bitmap = pdf::DecodePng(file, &profile);
    return ConvertToSrgb(std::move(bitmap), profile);
  }
  if (start.starts_with("\xFF\xD8")) return DecodeJpeg(file);
  // TIFF opens with a mark for either byte order; GIF8 below covers both GIF87a and GIF89a.
  if (start.starts_with("II") || start.starts_with("MM")) return pdf::DecodeTiff(file);
  if (start.starts_with("BM")) return pdf::DecodeBmp(file);
  if (start.starts_with("GIF8")) return pdf::DecodeGif(file);
  return nullptr;
}
