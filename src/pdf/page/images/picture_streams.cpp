/*
 * Turns JPEG files, PNG files and plain BGRA pixels into image streams, and gets a JPEG file back
 * out of such a stream. A JPEG goes in still compressed, under a dictionary built from its header.
 * A PNG is cut into chunks first; its compressed rows are kept where a PDF can describe them,
 * while interlaced rows and rows with alpha are decoded and written anew. Compressed PNG rows and
 * split pixels meet in SetEncodedData, which builds the dictionary and refuses an image that has a
 * stream already. The colour profile of a PNG is added last, since it changes the dictionary that
 * this step stores.
 */
#include "pdf/page/images/picture_streams.h"

#include <algorithm>
#include <optional>

#include "base/limits.h"
#include "base/streams.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "graphics/bitmap/jpeg_metadata.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/images/bitmap_to_xobject.h"
#include "pdf/page/images/image_dictionary.h"
#include "pdf/page/images/image_resource.h"
#include "services/host_module.h"

namespace {

using pdf::PngColorType;

// With a PNG predictor, decoders take the filter from the byte that starts each row, so this one
// value serves whatever filters the file mixes.
constexpr int kPngPredictor = 10;
constexpr size_t kBytesPerBgra = 4;

struct PngFile {
  pdf::EncodedPicture picture;
  bool is_interlaced = false;
  // Only the presence of the chunk is noted; the opacities themselves come from decoding the whole
  // file.
  bool has_transparency_chunk = false;
  base::Bytes color_profile = {};
};

// Empty on failure.
base::Bytes ReadPicture(const IJXQ_FileRead& file) {
  // The size is checked before the buffer is allocated, so an oversized file costs no memory.
  if (file.GetSize() > base::limits::kMaxPictureFileBytes) return {};
  base::Bytes data(file.GetSize());
  if (!file.ReadBlockAt(data, 0)) data.clear();
  return data;
}

bool HasAlpha(PngColorType type) { return type == PngColorType::GreyAlpha || type == PngColorType::RgbAlpha; }
bool IsGrey(PngColorType type) { return type == PngColorType::Grey || type == PngColorType::GreyAlpha; }

// The depths that PNG permits for each colour type. The type may be a plain cast of a byte from
// the file: a value such as 5 matches no case and ends in false.
bool IsValidDepth(PngColorType type, int bits) {
  const bool is_narrow = bits == 1 || bits == 2 || bits == 4;
  switch (type) {
    case PngColorType::Grey:
      return is_narrow || bits == 8 || bits == 16;
    case PngColorType::Palette:
      return is_narrow || bits == 8;
    case PngColorType::Rgb:
    case PngColorType::GreyAlpha:
    case PngColorType::RgbAlpha:
      return bits == 8 || bits == 16;
  }
  return false;
}

bool ReadPngHeader(base::ByteSpan chunk, PngFile& png) {
  constexpr size_t kHeaderSize = 13;
  if (chunk.size() != kHeaderSize) return false;
  const uint64_t width = base::BigEndian(chunk.first(4));
  const uint64_t height = base::BigEndian(chunk.subspan(4, 4));
  // The sides are still unsigned 64-bit numbers here, so a huge one is refused before the cast to
  // int could turn it negative.
  if (std::min(width, height) == 0 || std::max(width, height) > base::limits::kMaxImageSide) return false;
  png.picture = {static_cast<int>(width), static_cast<int>(height), PngColorType{chunk[9]}, chunk[8]};
  png.is_interlaced = chunk[12] != 0;
  return IsValidDepth(png.picture.color_type, png.picture.bits);
}

bool ReadPngPalette(base::ByteSpan chunk, pdf::EncodedPicture& picture) {
  if (picture.color_type != PngColorType::Palette) return true;  // only a suggestion for poor displays
  // Three bytes for each of the 2^bits indices: 2 bits need 12 bytes. A chunk of 6 bytes is padded
  // with zeros, so indices 2 and 3 become black instead of pointing past the table; a chunk of 15
  // bytes is refused.
  const size_t full_size = size_t{3} << picture.bits;
  picture.palette = base::ToBytes(chunk);
  picture.palette.resize(full_size);
  return chunk.size() <= full_size;
}

// The chunk is a name that ends with 0, the number of the compression, and the compressed profile.
base::Bytes ReadPngProfile(base::ByteSpan chunk) {
  // Without a 0 byte, find returns npos, and adding 2 wraps it round to 1, which the next line
  // catches. For a name of three letters the 0 is at 3 and the profile starts at 5.
  const size_t start = base::AsText(chunk).find('\0') + 2;
  if (start < 2 || start >= chunk.size()) return {};
  std::optional<pdf::Decoded> profile = host::Codecs().flate.DecodeBuffer(chunk.subspan(start), 0);
  return profile ? std::move(profile->data) : base::Bytes();
}

// A chunk is its size, its type, its data and a check value.
std::optional<PngFile> ReadPngChunks(base::ByteSpan rest) {
  // Four bytes each for the size, the type and the check value.
  constexpr size_t kChunkFrameSize = 12;
  if (!base::AsText(rest).starts_with(pdf::kPngSignature)) return std::nullopt;
  rest = rest.subspan(pdf::kPngSignature.size());

  PngFile png;
  for (bool is_first = true; rest.size() >= kChunkFrameSize; is_first = false) {
    const uint64_t size = base::BigEndian(rest.first(4));
    // The loop condition keeps this subtraction from going below zero. A chunk that claims more
    // than is left ends the reading without a result.
    if (size > rest.size() - kChunkFrameSize) break;
    const std::string_view type = base::AsText(rest.subspan(4, 4));
    const base::ByteSpan chunk = rest.subspan(8, size);
    rest = rest.subspan(kChunkFrameSize + size);

    // The header must come first, because the size of the palette depends on its depth.
    if (is_first && (type != "IHDR" || !ReadPngHeader(chunk, png))) break;
    if (type == "PLTE" && !ReadPngPalette(chunk, png.picture)) break;
    if (type == "tRNS") png.has_transparency_chunk = true;
    if (type == "iCCP") png.color_profile = ReadPngProfile(chunk);
    // The IDAT chunks are slices of a single compressed stream, so they are joined in file order
    // and not unpacked one by one.
    if (type == "IDAT") base::Append(png.picture.data, chunk);
    if (type == "IEND") return png;
  }
  return std::nullopt;
}

// Separates colour and opacity, which a PDF keeps in two images: the bytes 33 22 11 80 become the
// samples 11 22 33 and the mask value 80. The type must be one with alpha, as that tells
// SetEncodedData that the data is plain samples and not PNG rows.
bool SplitPixels(int width, int height, base::ByteSpan pixels, PngColorType type, CJXQPDF_Image& image) {
  if (width < 1 || height < 1) return false;
  const size_t count = static_cast<size_t>(width) * height;
  // Dividing the buffer size avoids a product of count and 4 that could overflow. Surplus pixels
  // are ignored.
  if (pixels.size() / kBytesPerBgra < count) return false;

  pdf::EncodedPicture picture{width, height, type};
  picture.data.reserve(IsGrey(type) ? count : 3 * count);
  picture.soft_mask.resize(count);
  for (size_t i = 0; i < count; ++i) {
    const uint8_t* bgra = &pixels[i * kBytesPerBgra];
    // For grey, the blue byte alone stands for the pixel.
    if (!IsGrey(type)) picture.data.insert(picture.data.end(), {bgra[2], bgra[1]});
    picture.data.push_back(bgra[0]);
    picture.soft_mask[i] = bgra[3];
  }
  return image.SetEncodedData(std::move(picture));
}

bool FillWithPng(CJXQPDF_Image& image, base::ByteSpan file, PngFile png, base::ByteSpan decoded_pixels) {
  const PngColorType type = png.picture.color_type;
  // Pixels handed in by the caller take the place of the file's own, even if the file has no
  // alpha.
  const bool is_transparent = HasAlpha(type) || png.has_transparency_chunk || !decoded_pixels.empty();
  if (!is_transparent && !png.is_interlaced) return image.SetEncodedData(std::move(png.picture));

  // Declared out here because decoded_pixels may point into its buffer until SplitPixels has run.
  std::unique_ptr<CJXQ_DIBitmap> bitmap;
  if (decoded_pixels.empty()) {
    bitmap = pdf::DecodePng(file);
    if (!bitmap) return false;
    if (!bitmap->HasAlpha()) return BuildImageXObject(image, *bitmap);
    decoded_pixels = bitmap->GetBuffer();
    if (!HasAlpha(type) && !png.is_interlaced) {  // the colours can stay as they are
      // Starts at the alpha byte of the first pixel and steps from pixel to pixel: 3, 7, 11 and so
      // on.
      for (size_t i = kBytesPerBgra - 1; i < decoded_pixels.size(); i += kBytesPerBgra)
        png.picture.soft_mask.push_back(decoded_pixels[i]);
      return image.SetEncodedData(std::move(png.picture));
    }
  }
  // Samples written this way have 8 bits, whatever the depth in the file.
  return SplitPixels(png.picture.width, png.picture.height, decoded_pixels,
                     IsGrey(type) ? PngColorType::GreyAlpha : PngColorType::RgbAlpha, image);
}

}  // namespace

bool SplitBgraPixels(int width, int height, base::ByteSpan pixels, CJXQPDF_Image& image) {
  return SplitPixels(width, height, pixels, PngColorType::RgbAlpha, image);
}

// Describes a JPEG by its header alone and attaches nothing. SetJpegFile stores the result, and
// GetJpegFile compares the stored dictionary with it.
std::unique_ptr<CJXQPDF_Dictionary> CJXQPDF_Image::SetJpegHeader(base::ByteSpan data) {
  const std::optional<host::JpegHeader> header = host::Codecs().dct.ReadHeader(data);
  if (!header) return nullptr;
  const auto [width, height, components, bits] = header->layout;
  if (components != 1 && components != 3 && components != 4) return nullptr;

  auto image = pdf::NewImageDictionary(width, height, bits,
                                       components == 1   ? "DeviceGray"
                                       : components == 3 ? "DeviceRGB"
                                                         : "DeviceCMYK");
  // CMYK files with an Adobe marker hold inverted inks.
  if (components == 4 && header->adobe_marker) pdf::SetInvertedDecode(*image, components);
  AddImageFilter(*image, "DCTDecode");
  // By default DCTDecode converts three components from YCbCr, so samples that are RGB already
  // need this entry to keep their colours.
  if (!header->color_transform)
    image->SetFor("DecodeParms", NewPdfDictionary())->SetIntegerFor("ColorTransform", 0);
  return image;
}

bool CJXQPDF_Image::SetJpegFile(const IJXQ_FileRead& file) {
  base::Bytes data = ReadPicture(file);
  auto dictionary = SetJpegHeader(data);
  if (!dictionary) return false;
  // Once the dictionary has taken the profile, the copy inside the JPEG is dropped. If it was not
  // taken, the file's bytes stay untouched.
  if (pdf::SetColorProfile(document_, *dictionary, pdf::ReadJpegMetadata(data).color_profile))
    data = pdf::RemoveColorProfile(data);
  SetStream(std::move(data), std::move(dictionary));
  return true;
}

// Gives a file only if the JPEG by itself would look like the image in the document; otherwise the
// result is empty.
base::Bytes CJXQPDF_Image::GetJpegFile() const {
  const CJXQPDF_StreamReader jpeg(GetStream(), {.image_only = true});
  const auto plain = SetJpegHeader(jpeg.GetData());
  if (!plain) return {};
  const CJXQPDF_Dictionary& image = *GetDict();
  // The loop below skips entries that the image lacks, so a Decode array that only the JPEG's own
  // dictionary would have must be caught here.
  if (image.KeyExist("Decode") != plain->KeyExist("Decode")) return {};
  for (const char* const key : {"Decode", "DecodeParms", "Mask", "SMask"}) {
    const CJXQPDF_Object* const entry = image.GetDirectObjectFor(key);
    if (entry && !entry->Equals(plain->GetObjectFor(key))) return {};
  }
  const CJXQPDF_Array* const space = image.GetArrayFor("ColorSpace");
  // The document shows these samples in a device space, so a profile left in the file would change
  // their look elsewhere.
  if (!space && image.GetConstStringFor("ColorSpace") == plain->GetConstStringFor("ColorSpace"))
    return pdf::RemoveColorProfile(jpeg.GetData());
  if (!space || space->GetConstStringAt(0) != "ICCBased") return {};
  // The profile of an ICCBased space is the stream after the name; it goes back into the file.
  return pdf::ReplaceColorProfile(jpeg.GetData(), CJXQPDF_StreamReader(space->GetStreamAt(1)).GetData());
}

bool CJXQPDF_Image::SetEncodedData(pdf::EncodedPicture picture) {
  const PngColorType type = picture.color_type;
  const bool is_indexed = type == PngColorType::Palette;
  if (GetStream() || picture.data.empty() || !IsValidDepth(type, picture.bits) ||
      (is_indexed && picture.palette.empty())) {
    return false;
  }

  auto image = pdf::NewImageDictionary(picture.width, picture.height, picture.bits,
                                       IsGrey(type) ? "DeviceGray" : "DeviceRGB");
  if (is_indexed) {
    image->SetFor("ColorSpace",
                  pdf::NewIndexedRgbSpace(picture.bits, NewPdfString(base::AsText(picture.palette), true)));
  }
  // With alpha, the data is plain samples and is compressed here. Otherwise it is compressed
  // already, and the parameters must match the file's rows exactly: 2 RGB pixels of 8 bits make
  // rows of 1 filter byte and 6 sample bytes.
  if (HasAlpha(type)) {
    picture.data = pdf::CompressSamples(picture.data, IsGrey(type) ? 1 : 3, *image);
  } else {
    AddImageFilter(*image, "FlateDecode");
    CJXQPDF_Dictionary* parameters = image->SetFor("DecodeParms", NewPdfDictionary());
    parameters->SetIntegerFor("Predictor", kPngPredictor);
    parameters->SetIntegerFor("Colors", type == PngColorType::Rgb ? 3 : 1);
    parameters->SetIntegerFor("Columns", picture.width);
    parameters->SetIntegerFor("BitsPerComponent", picture.bits);
  }
  if (!picture.soft_mask.empty()) {
    // The mask has 8 bits per pixel even beside a palette image of 2 bits.
    auto mask = pdf::NewImageDictionary(picture.width, picture.height, 8, "DeviceGray");
    base::Bytes opacities = pdf::CompressSamples(picture.soft_mask, 1, *mask);
    pdf::AttachSoftMask(document_, *image, NewPdfStream(std::move(opacities), std::move(mask)));
  }
  SetStream(std::move(picture.data), std::move(image));
  return true;
}

bool CJXQPDF_Image::SetPngFile(const IJXQ_FileRead& file, base::ByteSpan decoded_pixels) {
  const base::Bytes data = ReadPicture(file);
  std::optional<PngFile> png = ReadPngChunks(data);
  if (!png || GetStream()) return false;
  // Taken out first, because the next call consumes the rest of the PngFile.
  base::Bytes profile = std::move(png->color_profile);
  if (!FillWithPng(*this, data, std::move(*png), decoded_pixels)) return false;
  // The result is not looked at: the picture counts as added with or without its profile.
  pdf::SetColorProfile(document_, *GetDict(), std::move(profile));
  return true;
}
