#pragma once

#include <memory>
#include <optional>

#include "graphics/bitmap/fwd.h"
#include "pdf/page/images/fwd.h"

class IJXQ_FileStream;

namespace pdf {

// Either way 1-bit pictures become JBIG2 without loss. Should an encoder fail, Flate stands in.
enum class ImageCompression : uint8_t {
  None = 0,      // plain samples
  Lossy = 1,     // JPEG
  Lossless = 2,  // Flate
};

struct ImageWriteOptions {
  ImageCompression compression = ImageCompression::Lossless;
  bool lossy_soft_mask = false;  // JPEG for an 8-bit soft mask
  int jpeg_quality = 75;
  // A DIB_Mask1 or DIB_Mask8, for a bitmap without alpha of its own.
  const CJXQ_DIBSource* mask = nullptr;
  // The colours of a DIB_Argb32 are stored blended with this one.
  std::optional<Argb> matte = {};
  // An empty file that keeps the image's data out of memory until the document is saved.
  std::shared_ptr<IJXQ_FileStream> store = {};
};

}  // namespace pdf

// Makes the bitmap the content of the resource: an image XObject of the document, with a soft mask for its
// alpha. A failure leaves resource and document as they were.
bool BuildImageXObject(CJXQPDF_Image& image, const CJXQ_DIBSource& bitmap,
                       const pdf::ImageWriteOptions& options = {});
