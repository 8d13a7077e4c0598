#pragma once

#include <memory>

#include "pdf/page/images/decoded_image.h"

class CJXQPDF_PageImageCache;
class IJXQ_Pause;

// Gets the pixels of an image for drawing: from the page's image cache if they are there, else by decoding,
// in several steps if the codec can pause.
class CJXQPDF_ImageLoader {
 public:
  CJXQPDF_ImageLoader();
  ~CJXQPDF_ImageLoader();

  // Both answer true while Continue has to be called. `cache` and `pause` may be null. An image that would
  // take the cache beyond `cache_limit` bytes is decoded row by row while it is drawn, and not kept.
  bool Start(const CJXQPDF_ImageObject& object, CJXQPDF_PageImageCache* cache,
             const pdf::ImageRequest& request, std::optional<size_t> cache_limit = std::nullopt);
  bool Continue(IJXQ_Pause* pause);

  // The result is complete once the loader has finished. It has no bitmap when the image cannot be decoded.
  // Use it while the loader lives.
  const pdf::DecodedImage& result() const { return result_; }

 private:
  bool Proceed(pdf::LoadProgress progress);

  std::shared_ptr<CJXQPDF_Image> image_;
  CJXQPDF_PageImageCache* cache_ = nullptr;
  std::optional<size_t> cache_limit_;
  pdf::ImageRequest request_;
  std::unique_ptr<CJXQPDF_DIBSource> source_;
  pdf::DecodedImage result_;
};
