#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "pdf/page/images/decoded_image.h"

class CJXQPDF_Page;
class CJXQPDF_Stream;

// Keeps the decoded images of one page for its later renderings, and goes with the page.
// CJXQPDF_ImageLoader fills it.
class CJXQPDF_PageImageCache {
 public:
  explicit CJXQPDF_PageImageCache(CJXQPDF_Page& page) : page_(page) {}

  CJXQPDF_Page& page() const { return page_; }

  // Returns whether the image is here already or there is room for more under the engine context's limit.
  bool IsUsable(const CJXQPDF_Stream* stream) const;

  // Returns whether that many more bytes should be kept by one who wants no more than `limit` in all. An
  // image that was refused before is admitted in any case: a page may show it any number of times.
  bool Admits(const CJXQPDF_Stream* stream, size_t size, size_t limit);

  // The kept pixels, if they are fine enough for the request and were converted for the same purpose.
  std::optional<pdf::DecodedImage> Find(const CJXQPDF_Stream* stream, const pdf::ImageRequest& request) const;
  void Store(std::shared_ptr<CJXQPDF_Image> image, const pdf::ImageRequest& request,
             pdf::DecodedImage pixels);

  // Forgets the pixels of a stream that has changed.
  void RemoveImage(const CJXQPDF_Stream* stream);
  void Clear();

  // Bytes of all bitmaps and masks.
  size_t total_size() const;

 private:
  struct Entry {
    std::shared_ptr<CJXQPDF_Image> image;  // keeps the stream of an inline image, and so the key, alive
    pdf::ImageRequest request;
    pdf::DecodedImage pixels;
    size_t size = 0;
  };

  CJXQPDF_Page& page_;
  mutable std::mutex mutex_;
  std::unordered_map<const CJXQPDF_Stream*, Entry> entries_;
  std::unordered_set<const CJXQPDF_Stream*> refused_;
  size_t total_size_ = 0;
};
