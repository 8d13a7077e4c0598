/*
 * Finds the file behind an "image" element and makes an image XObject of it, with its size in
 * pixels and its resolution. PictureStore::Get reads the bytes through ReadFile and looks them up
 * in known_, so equal files share one entry, whichever element they come from. New bytes are taken
 * over as JPEG or PNG where possible and otherwise decoded to a bitmap first.
 */
#include "xfa/drawing/pictures.h"

#include "base/base64.h"
#include "base/memory_stream.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/image_files.h"
#include "graphics/bitmap/jpeg_metadata.h"
#include "pdf/core/navigation/name_tree.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/images/bitmap_to_xobject.h"
#include "pdf/page/images/image_resource.h"

namespace xfa {

namespace {

constexpr float kPointsPerMetre = 72 / 0.0254f;

uint32_t ReadBigEndian(std::string_view bytes) {
  uint32_t number = 0;
  // Without the cast, a byte from 0x80 up could be negative and set the higher bits.
  for (const char byte : bytes) number = number << 8 | static_cast<uint8_t>(byte);
  return number;
}

// Of PNG files with a "pHYs" chunk and JPEG files with a JFIF header; 0 for others.
float ReadPointsPerPixel(std::string_view file) {
  if (file.starts_with("\x89PNG")) {
    // Looks only before the pixel data, in which the same four letters could turn up by chance.
    // After the name come two numbers of four bytes and the unit, at 12; unit 1 is the metre. 3780
    // pixels a metre give about 0.75 points each.
    const size_t chunk = file.substr(0, file.find("IDAT")).find("pHYs");
    if (chunk == file.npos || file.size() < chunk + 13 || file[chunk + 12] != 1) return 0;
    const uint32_t per_metre = ReadBigEndian(file.substr(chunk + 4, 4));
    return per_metre > 0 ? kPointsPerMetre / static_cast<float>(per_metre) : 0;
  }
  constexpr size_t kJfifEnd = 18;
  if (file.size() < kJfifEnd || file.substr(6, 4) != "JFIF") return 0;
  const uint32_t density = ReadBigEndian(file.substr(14, 2));
  if (density == 0) return 0;
  // 300 dots an inch make 72 / 300 = 0.24 points a pixel.
  if (file[13] == 1) return 72 / static_cast<float>(density);                     // dots an inch
  if (file[13] == 2) return kPointsPerMetre / 100 / static_cast<float>(density);  // a centimetre
  return 0;
}

}  // namespace

std::string PictureStore::ReadFile(CXFA_Node& image) const {
  const std::string href(image.GetTextOrEmpty(XfaAttribute::kHref).UTF8Encode());
  // A name that is set decides alone: the element's own content is not tried when the name is not
  // found.
  if (!href.empty()) {
    const pdf::NameTreeMatch named = NameTreeSearchNode(NameTreeOpen(pdf_, "XFAImages"), href);
    return std::string(CJXQPDF_StreamReader(named.value ? named.value->AsStream() : nullptr).GetText());
  }
  return Base64Decode(std::string(image.GetContentText().UTF8Encode()));
}

Picture PictureStore::Get(CXFA_Node& image) {
  std::string file = ReadFile(image);
  if (file.empty()) return {};
  // The entry is made before the picture is, so a file that cannot be shown is remembered too,
  // with a null stream, and not tried again.
  const auto [known, is_new] = known_.try_emplace(std::move(file));
  if (!is_new) return known->second;
  const std::string& bytes = known->first;
  CJXQPDF_Image resource(pdf_);
  // A PDF image takes no notice of the orientation noted in a JPEG, so only upright ones go in as
  // they are; the others are decoded.
  if (bytes.starts_with("\xFF\xD8") && pdf::ReadJpegMetadata(base::AsBytes(bytes)).orientation == 1) {
    if (auto dictionary = CJXQPDF_Image::SetJpegHeader(base::AsBytes(bytes)))
      resource.SetStream(base::ToBytes(base::AsBytes(bytes)), std::move(dictionary));
  } else if (bytes.starts_with("\x89PNG")) {
    resource.SetPngFile(CJXQ_MemoryStream(base::ToBytes(base::AsBytes(bytes))));
  } else if (const std::unique_ptr<CJXQ_DIBitmap> bitmap = DecodeImage(base::AsBytes(bytes))) {
    BuildImageXObject(resource, *bitmap);
  }
  const CJXQPDF_Stream* const stream = resource.GetStream();
  if (stream) {
    const CJXQPDF_Dictionary& dictionary = *resource.GetDict();
    known->second = {stream, dictionary.GetIntegerFor("Width"), dictionary.GetIntegerFor("Height")};
    if (const float size = ReadPointsPerPixel(bytes); size > 0) known->second.points_per_pixel = size;
  }
  return known->second;
}

}  // namespace xfa
