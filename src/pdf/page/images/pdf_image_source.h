#pragma once

#include <memory>
#include <optional>

#include "graphics/bitmap/bitmap.h"
#include "pdf/core/objects/stream_reader.h"
#include "pdf/page/images/decoded_image.h"
#include "pdf/page/images/image_rows.h"
#include "services/host_codecs.h"

// An image stream as a source of bitmap rows, with its soft mask or stencil mask as a second source.
// JPEG 2000 and JBIG2 data is decoded whole while loading, all else row by row as it is asked for.
// It borrows from the stream, is loaded once, and serves one thread at a time.
class CJXQPDF_DIBSource final : public CJXQ_DIBSource {
 public:
  CJXQPDF_DIBSource();
  ~CJXQPDF_DIBSource() override;

  // A mask that cannot be loaded is left out.
  bool Load(CJXQPDF_Document& document, const CJXQPDF_Stream* stream, const pdf::ImageRequest& request = {});
  // Loads in steps. Only JBIG2 data needs more than the first.
  pdf::LoadProgress StartLoad(CJXQPDF_Document& document, const CJXQPDF_Stream* stream,
                              const pdf::ImageRequest& request = {});
  pdf::LoadProgress ContinueLoad(IJXQ_Pause* pause);

  std::unique_ptr<CJXQPDF_DIBSource> DetachMask() { return std::move(mask_); }
  const std::optional<pdf::Rgb8>& matte() const { return matte_; }
  // Returns whether that is why loading has failed.
  bool is_too_large() const { return is_too_large_; }
  // Returns whether it has fewer pixels than the file has samples.
  bool is_reduced() const { return is_reduced_; }

  // Returns which part of its rows the data holds, from 0 to 1. Reads them all.
  double MeasureDataShare() const;

  // A row that the data lacks has all bits set.
  base::ByteSpan GetScanline(int row) const override;
  bool SkipToScanline(int row, IJXQ_Pause* pause) const override;
  // Works on JPEG data, before the first row is read.
  void SetDecodeSize(int width, int height) override;

 private:
  bool LoadColorInfo(CJXQPDF_Document& document, const CJXQPDF_Dictionary* form_resources,
                     const CJXQPDF_Dictionary* page_resources);
  // Keeps the declared space if it has that many components, and else takes a device space.
  bool AdoptSampleShape(int components, int bits);

  bool CreateDecoder(const pdf::ImageRequest& request);
  bool CreateJpegDecoder(const pdf::ImageRequest& request);
  bool CreateJbig2Decoder();
  bool LoadJpxBitmap(const pdf::ImageRequest& request);
  void LoadJpxAlpha(const host::JpxImage& image);
  void ReduceDecoder(int width, int height);
  bool FinishLoad();

  void StartLoadMask(CJXQPDF_Document& document, const pdf::ImageRequest& request);
  std::optional<pdf::Rgb8> ReadMatte(const CJXQPDF_Dictionary& dictionary) const;
  base::ByteSpan GetPackedRow(int row) const;

  const CJXQPDF_Dictionary* dictionary_ = nullptr;
  pdf::SampleFormat samples_;
  bool lacks_color_space_ = false;  // so that the codec's data has to tell
  bool wants_ink_amounts_ = false;
  bool is_reduced_ = false;
  bool is_too_large_ = false;

  // Packed rows come from the decoder if there is one, else from packed_.
  CJXQPDF_StreamReader reader_;
  host::ScanlineDecoderPtr decoder_;
  base::ByteSpan packed_;
  base::Bytes decoded_whole_;
  CJXQPDF_StreamReader jbig2_globals_;
  std::unique_ptr<host::Jbig2Decoder> jbig2_;  // while it is at work
  mutable std::optional<pdf::ImageRowConverter> converter_;

  std::unique_ptr<CJXQPDF_DIBSource> mask_;
  std::optional<pdf::Rgb8> matte_;
};

namespace pdf {

enum class PixelStorage : uint8_t {
  Decoder,  // rows are decoded whenever they are read: best for a single pass
  Bitmap,   // decoded once into memory, unless the image is huge
};

// Returns what a loaded source and its mask amount to.
DecodedImage TakePixels(std::unique_ptr<CJXQPDF_DIBSource> source, PixelStorage storage);

}  // namespace pdf
