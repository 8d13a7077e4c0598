#pragma once

#include <cstdint>
#include <memory>

#include "base/bytes.h"
#include "pdf/page/images/decoded_image.h"

class CJXQPDF_Document;
class CJXQPDF_Stream;
class IJXQ_FileRead;

// One image stream, an XObject or an inline image, as page objects share it. Resources of XObjects come from
// CJXQPDF_DocPageData::GetImage.
class CJXQPDF_Image {
 public:
  explicit CJXQPDF_Image(CJXQPDF_Document& document);
  ~CJXQPDF_Image();

  // Binds a stream that the document owns.
  void InitFromStream(CJXQPDF_Stream& stream);
  // Takes over the stream of an inline image.
  void InitFromStream(std::unique_ptr<CJXQPDF_Stream> inline_stream);

  // Makes an inline image's stream a numbered object of the document.
  void MakeIndirect();

  // The document's shared resource for an XObject, a copy for an inline image.
  std::shared_ptr<CJXQPDF_Image> Clone() const;

  CJXQPDF_Document& document() const { return document_; }
  // Returns what the document holds under the object number now. Null for an empty resource.
  CJXQPDF_Stream* GetStream() const;
  CJXQPDF_Dictionary* GetDict() const;
  uint32_t object_number() const { return object_number_; }
  bool is_inline() const { return inline_stream_ != nullptr; }

  int width() const { return width_; }
  int height() const { return height_; }
  // Returns whether "ImageMask" is set, or there is no colour space.
  bool is_mask() const { return is_mask_; }
  bool interpolate() const { return interpolate_; }
  // "OC", or null.
  const CJXQPDF_Dictionary* optional_content() const;

  // Decodes image and mask in one go, past all caches.
  pdf::DecodedImage LoadDIBSource(const pdf::ImageRequest& request = {}) const;

  // ---- Pictures for editors. Failures leave resource and document as they were. ----

  // Gives the resource's stream new content; an empty resource first adds a stream to the document.
  void SetStream(base::Bytes data, std::unique_ptr<CJXQPDF_Dictionary> dictionary);
  void SetStream(std::shared_ptr<IJXQ_FileRead> file, std::unique_ptr<CJXQPDF_Dictionary> dictionary);

  // The image dictionary for JPEG data that starts so; null if the header is not there.
  static std::unique_ptr<CJXQPDF_Dictionary> SetJpegHeader(base::ByteSpan data);
  // The stream holds the file as it is, but for a colour profile, which goes into the colour space.
  bool SetJpegFile(const IJXQ_FileRead& file);
  // The file of which SetJpegFile makes the same picture; empty if there is none, as for one with a mask.
  base::Bytes GetJpegFile() const;

  // These two fill only an empty resource. A PNG file's compressed data is taken over where PDF can hold
  // it; interlaced and transparent pictures are decoded, unless the caller has their pixels already
  // (blue, green, red, alpha).
  bool SetPngFile(const IJXQ_FileRead& file, base::ByteSpan decoded_pixels = {});
  bool SetEncodedData(pdf::EncodedPicture picture);

 private:
  CJXQPDF_Stream& GetOrAddStream();

  CJXQPDF_Document& document_;
  CJXQPDF_Stream* stream_ = nullptr;
  std::unique_ptr<CJXQPDF_Stream> inline_stream_;
  uint32_t object_number_ = 0;
  int width_ = 0;
  int height_ = 0;
  bool is_mask_ = false;
  bool interpolate_ = false;
};
