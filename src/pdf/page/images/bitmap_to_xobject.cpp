/*
 * Turns a bitmap into the stream of an image XObject, with a second stream for its alpha or for a
 * separate mask. BuildImageXObject copies the pixels to a format that can be written, blends in
 * the matte, encodes, and fills the optional store; up to there it touches only local objects and
 * the store. Only then are palette and mask added to the document and the data handed to the
 * resource. Encode serves colours and soft mask alike, and notes its filter in the dictionary that
 * must travel with the returned bytes.
 */
#include "pdf/page/images/bitmap_to_xobject.h"

#include "base/streams.h"
#include "graphics/bitmap/bitmap.h"
#include "pdf/core/filters/decode_stream.h"
#include "pdf/core/objects/document.h"
#include "pdf/page/color/color_space.h"
#include "pdf/page/images/image_dictionary.h"
#include "pdf/page/images/image_resource.h"
#include "services/host_module.h"

namespace {

using pdf::ImageCompression;

// 24 and 32 bits per pixel are several channels of 8 bits each, hence the cap; bitmaps of 1 and 8
// bits keep their depth.
int BitsPerComponent(const CJXQ_DIBSource& bitmap) { return std::min(bitmap.bits_per_pixel(), 8); }

// Rows without padding, and red first. For bitmaps of 1, 8 and 24 bits.
base::Bytes PackSamples(const CJXQ_DIBitmap& bitmap) {
  const size_t row_size = pdf::RowBytes(bitmap.format(), bitmap.width());
  base::Bytes samples;
  samples.reserve(row_size * bitmap.height());
  for (int y = 0; y < bitmap.height(); ++y) base::Append(samples, bitmap.GetScanline(y).first(row_size));
  // With the padding gone, the whole picture can be swapped in place as one long row of pixels.
  if (bitmap.bits_per_pixel() == 24) ReverseRGBLine(samples, samples);
  return samples;
}

// The dictionary must already hold Width and BitsPerComponent, because CompressSamples reads them
// back to lay out its rows.
base::Bytes Encode(const CJXQ_DIBitmap& bitmap, ImageCompression compression, int jpeg_quality,
                   CJXQPDF_Dictionary& image) {
  if (compression == ImageCompression::None) return PackSamples(bitmap);
  const bool is_bilevel = bitmap.bits_per_pixel() == 1;
  if (is_bilevel || compression == ImageCompression::Lossy) {
    const IJXQ_HostCodecs& codecs = host::Codecs();
    // The filter is noted only once the codec has delivered. If it returns nothing, the dictionary
    // is still without a filter and the Flate code below can start afresh.
    if (auto data = is_bilevel ? codecs.jbig2.Encode(bitmap) : codecs.dct.Encode(bitmap, jpeg_quality)) {
      AddImageFilter(image, is_bilevel ? "JBIG2Decode" : "DCTDecode");
      return std::move(*data);
    }
  }
  // One byte per component here: 24 bits give 3 components, 8 bits give 1.
  if (!is_bilevel) return pdf::CompressSamples(PackSamples(bitmap), bitmap.bits_per_pixel() / 8, image);
  // Reached by 1-bit pictures when JBIG2 fails. CompressSamples would reckon their pixel size as 1
  // * 1 / 8 = 0 bytes, so they are deflated without a predictor.
  AddImageFilter(image, "FlateDecode");
  return FlateEncode(PackSamples(bitmap));
}

// Needs 24-bit colours and an 8-bit alpha that covers the same area. Adding 127 before the
// division rounds to the nearest level: a channel of 200 at opacity 128 over a matte of 255 gives
// (25600 + 32385 + 127) / 255 = 227. The channel pointer starts anew in each row, which skips the
// padding.
void BlendWithMatte(CJXQ_DIBitmap& colors, const CJXQ_DIBitmap& alpha, pdf::Argb matte) {
  const int matte_bgr[] = {pdf::BlueOf(matte), pdf::GreenOf(matte), pdf::RedOf(matte)};
  for (int y = 0; y < colors.height(); ++y) {
    uint8_t* channel = colors.RowAt(y);
    for (const int opacity : alpha.GetScanline(y).first(colors.width())) {
      for (const int behind : matte_bgr) {
        *channel = static_cast<uint8_t>((*channel * opacity + behind * (255 - opacity) + 127) / 255);
        ++channel;
      }
    }
  }
}

// JPEG would make nonsense of palette indices.
std::unique_ptr<CJXQ_DIBitmap> CopyColors(const CJXQ_DIBSource& bitmap, ImageCompression compression) {
  // Only a bitmap with a palette has to be expanded for JPEG; 8-bit samples without one are passed
  // on as a single channel.
  const bool has_lossy_indices =
      compression == ImageCompression::Lossy && bitmap.bits_per_pixel() == 8 && !bitmap.palette().empty();
  // Whatever is not cloned here becomes 24-bit. That drops the alpha of a 32-bit bitmap, which
  // BuildImageXObject saves separately as the mask.
  if (bitmap.bits_per_pixel() <= 8 && !bitmap.IsCmyk() && !has_lossy_indices) return bitmap.Clone();
  return bitmap.CloneAsFormat(DIB_Rgb24);
}

// Three bytes for each possible index, used or not: 6 bytes for 1 bit, 768 for 8 bits. This agrees
// with the highest index that NewIndexedRgbSpace writes.
base::Bytes PaletteTable(const CJXQ_DIBSource& bitmap) {
  base::Bytes table;
  for (int index = 0; index < 1 << bitmap.bits_per_pixel(); ++index) {
    const pdf::Argb color = bitmap.GetPaletteArgb(index);
    table.insert(table.end(), {pdf::RedOf(color), pdf::GreenOf(color), pdf::BlueOf(color)});
  }
  return table;
}

// If one of the two colours is fully transparent, the picture becomes a stencil, which PDF paints
// where samples are 0. When index 0 is the transparent one, or the bitmap is a mask, the set bits
// have to paint instead, so Decode is turned round. When index 1 is transparent the default
// already fits. Two visible colours need a palette.
void DescribeBilevelColors(const CJXQ_DIBSource& bitmap, CJXQPDF_Dictionary& image) {
  const bool paints_set_bits = bitmap.IsMask() || pdf::AlphaOf(bitmap.GetPaletteArgb(0)) == 0;
  if (paints_set_bits || pdf::AlphaOf(bitmap.GetPaletteArgb(1)) == 0) {
    image.SetBooleanFor("ImageMask", true);
    if (paints_set_bits) pdf::SetInvertedDecode(image, 1);
  } else {
    image.SetFor("ColorSpace",
                 pdf::NewIndexedRgbSpace(1, NewPdfString(base::AsText(PaletteTable(bitmap)), true)));
  }
}

// Adds objects to the document for a palette of 8 bits, so it must not run before the last step
// that can fail.
void DescribeColors(const CJXQ_DIBSource& bitmap, CJXQPDF_Document& document, CJXQPDF_Dictionary& image) {
  if (bitmap.bits_per_pixel() == 1) return DescribeBilevelColors(bitmap, image);
  if (bitmap.bits_per_pixel() > 8) return image.SetNameFor("ColorSpace", "DeviceRGB");
  if (bitmap.IsMask()) return image.SetNameFor("ColorSpace", "DeviceGray");

  // The larger table gets a stream of its own, whereas the 6 bytes of a 1-bit palette sit in the
  // colour space as a string.
  const CJXQPDF_Stream* table = document.AddIndirectObject(NewPdfStream(PaletteTable(bitmap)));
  const CJXQPDF_Array* space =
      document.AddIndirectObject(pdf::NewIndexedRgbSpace(8, table->ReferenceOrClone(&document)));
  image.SetReferenceFor("ColorSpace", &document, space->GetObjNum());
}

std::unique_ptr<CJXQPDF_Stream> BuildSoftMask(const CJXQ_DIBitmap& mask,
                                              const pdf::ImageWriteOptions& options,
                                              std::optional<pdf::Argb> matte) {
  auto image = pdf::NewImageDictionary(mask.width(), mask.height(), BitsPerComponent(mask), "DeviceGray");
  // Readers need the matte to undo the blending. It is given in the image's own colour space, here
  // DeviceRGB, from 0 to 1: a level of 51 becomes 0.2.
  if (matte) {
    CJXQPDF_Array* components = image->SetFor("Matte", NewPdfArray());
    for (const uint8_t level : {pdf::RedOf(*matte), pdf::GreenOf(*matte), pdf::BlueOf(*matte)}) {
      components->AddNumber(level / 255.0f);
    }
  }
  // The request for a lossy mask comes first. Plain samples are kept for 8-bit masks only, so a
  // 1-bit mask is compressed even when the picture is not.
  const bool is_plain = options.compression == ImageCompression::None && mask.bits_per_pixel() == 8;
  const ImageCompression compression = options.lossy_soft_mask ? ImageCompression::Lossy
                                       : is_plain              ? ImageCompression::None
                                                               : ImageCompression::Lossless;
  base::Bytes data = Encode(mask, compression, options.jpeg_quality, *image);
  return NewPdfStream(std::move(data), std::move(image));
}

}  // namespace

bool BuildImageXObject(CJXQPDF_Image& image, const CJXQ_DIBSource& bitmap,
                       const pdf::ImageWriteOptions& options) {
  const std::unique_ptr<CJXQ_DIBitmap> colors = CopyColors(bitmap, options.compression);
  std::unique_ptr<CJXQ_DIBitmap> mask;
  // The bitmap's own alpha wins over options.mask, and an options.mask that is not in a mask
  // format is ignored.
  if (bitmap.HasAlpha() || (options.mask && options.mask->IsMask())) {
    mask = bitmap.HasAlpha() ? bitmap.CloneAlphaMask() : options.mask->Clone();
    if (!mask) return false;
  }
  if (!colors) return false;

  // Blending reads the mask, so a matte is honoured only for the format that brings its own alpha;
  // for others it is dropped.
  const std::optional<pdf::Argb> matte = bitmap.format() == DIB_Argb32 ? options.matte : std::nullopt;
  if (matte) BlendWithMatte(*colors, *mask, *matte);
  auto dictionary = pdf::NewImageDictionary(colors->width(), colors->height(), BitsPerComponent(*colors));
  base::Bytes data = Encode(*colors, options.compression, options.jpeg_quality, *dictionary);
  // Data is written and flushed before the document is touched, so a write error can simply
  // return.
  if (options.store && !(options.store->WriteBlockAt(data, 0) && options.store->Flush())) return false;

  // Nothing can fail any more, so now the document may change.
  DescribeColors(*colors, image.document(), *dictionary);
  if (mask) pdf::AttachSoftMask(image.document(), *dictionary, BuildSoftMask(*mask, options, matte));
  if (options.store) {
    image.SetStream(options.store, std::move(dictionary));
  } else {
    image.SetStream(std::move(data), std::move(dictionary));
  }
  return true;
}
