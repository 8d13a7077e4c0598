#pragma once

// What the host decodes and encodes for the engine. Codecs hold no state and serve any thread; what
// they create serves one thread at a time and borrows its input for as long as it lives.

#include <array>
#include <memory>
#include <optional>

#include "base/bytes.h"
#include "services/filter_types.h"
#include "services/fwd.h"

class CJXQ_DIBSource;
class IJXQ_Pause;

namespace host {

// Rows of packed samples, each row starting on a byte.
struct SampleLayout {
  int width = 0;
  int height = 0;
  int components = 0;
  int bits = 0;  // per component

  uint64_t RowSize() const { return (uint64_t{1} * width * components * bits + 7) / 8; }
};

}  // namespace host

// Delivers an image row by row. Fastest from top to bottom: going back may start over.
class IJXQ_HostScanlineDecoder {
 public:
  virtual ~IJXQ_HostScanlineDecoder() = default;

  // Lets the decoder deliver a smaller image, but none under this size. Ask for the size afterwards.
  virtual void DownScale(int /*width*/, int /*height*/) {}

  // Layout().RowSize() bytes, valid until the next call; empty if the data does not reach so far.
  virtual base::ByteSpan GetScanline(int line) = 0;

  // Returns how many rows the data was found to hold. Ask after the last row. What follows them is made up
  // by the codec, or empty.
  virtual int CountRowsInData() const { return layout_.height; }

  // Decodes all that lies before `line`. True if it paused before it got there.
  virtual bool SkipToScanline(int line, IJXQ_Pause* pause) = 0;

  // Returns how many bytes of the input the image takes, end marker included. Ask after the last row.
  virtual size_t GetConsumedSize() = 0;

  const host::SampleLayout& Layout() const { return layout_; }
  int GetWidth() const { return layout_.width; }
  int GetHeight() const { return layout_.height; }
  int CountComponents() const { return layout_.components; }
  int GetBitsPerComponent() const { return layout_.bits; }

 protected:
  host::SampleLayout layout_;
};

namespace host {

using ScanlineDecoderPtr = std::unique_ptr<IJXQ_HostScanlineDecoder>;  // null: cannot be decoded

struct JpegHeader {
  SampleLayout layout;
  bool color_transform = false;  // stored as YCbCr or YCCK
  bool adobe_marker = false;     // as a file of its own, such a CMYK picture is stored inverted
};

struct JpxOptions {
  bool keep_indices = false;  // the PDF colour space is Indexed: leave the file's palette aside
  // If set, resolution levels are left out as long as the image stays at least this large.
  int least_width = 0;
  int least_height = 0;
  // Larger images are decoded in bands, which takes less memory but more time. 0 leaves that to the codec.
  uint64_t samples_at_once = 0;
};

struct JpxInfo {
  int width = 0;  // as decoded
  int height = 0;
  int full_width = 0;  // as stored
  int full_height = 0;
  int components = 0;        // alpha included
  int color_components = 0;  // 1, 3 or 4 if the file names its colour space, else 0
};

// A decoded JPEG 2000 image. YCC has become RGB.
class JpxImage {
 public:
  virtual ~JpxImage() = default;
  virtual const JpxInfo& GetInfo() const = 0;

  // Writes pixels of offsets.size() bytes: component i goes to byte offsets[i], further components are
  // left out. Samples are scaled to 8 bits; indices of fewer bits stand in the byte's high bits.
  // May be called again with other offsets.
  virtual bool Decode(base::MutableByteSpan destination, size_t pitch, base::ByteSpan offsets) const = 0;
};

enum class Jbig2Status { Failed = -1, Finished = 0, Paused = 3 };

// 1 bit per pixel, most significant first, 0 for black: what the filter JBIG2Decode yields.
struct Jbig2Target {
  int width = 0;
  int height = 0;
  base::MutableByteSpan pixels;
  size_t pitch = 0;
};

class Jbig2Decoder {
 public:
  virtual ~Jbig2Decoder() = default;
  // Call until it no longer returns Paused.
  virtual Jbig2Status Continue(IJXQ_Pause* pause) = 0;
};

// Turns a profile's colours into sRGB. May be used by several threads at once.
class IccTransform {
 public:
  virtual ~IccTransform() = default;
  virtual int CountComponents() const = 0;
  virtual bool IsLab() const = 0;

  // Components from 0 to 1 (Lab: L*, a*, b*) become red, green and blue from 0 to 1.
  virtual std::array<float, 3> TranslateColor(std::span<const float> components) const = 0;

  // One byte per component in; blue, green, red out.
  virtual void TransformPixels(base::MutableByteSpan destination, base::ByteSpan source,
                               size_t pixels) const = 0;
};

}  // namespace host

class IJXQ_HostRunLengthCodec {
 public:
  virtual host::ScanlineDecoderPtr CreateDecoder(base::ByteSpan data,
                                                 const host::SampleLayout& layout) const = 0;
};

class IJXQ_HostFaxCodec {
 public:
  // `width` and `height` count where the parameters give no columns or rows.
  virtual host::ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, int width, int height,
                                                 const pdf::FaxParameters& parameters) const = 0;
};

class IJXQ_HostFlateCodec {
 public:
  virtual host::ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, const host::SampleLayout& layout,
                                                 const pdf::PredictorParameters& predictor) const = 0;
  // Inflates a zlib stream. The estimate may be 0.
  virtual std::optional<pdf::Decoded> DecodeBuffer(base::ByteSpan data, size_t estimated_size) const = 0;
  virtual base::Bytes Encode(base::ByteSpan data) const = 0;
};

class IJXQ_HostDctCodec {
 public:
  // Rows are grey, RGB or CMYK as stored (never inverted). Null also if the data is narrower than
  // `width` or, unless `components` is 0, has another number of them: then see ReadHeader. `height`
  // mends data that states none.
  virtual host::ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, int width, int height, int components,
                                                 bool color_transform) const = 0;
  virtual std::optional<host::JpegHeader> ReadHeader(base::ByteSpan data) const = 0;
  // 8-bit bitmaps become grey (a palette is not looked at), those of 24 and 32 bits RGB.
  virtual std::optional<base::Bytes> Encode(const CJXQ_DIBSource& bitmap, int quality) const = 0;
};

class IJXQ_HostJpxCodec {
 public:
  // Returns null if the data cannot be decoded. The data is borrowed: large images are decoded when they are
  // asked for.
  virtual std::unique_ptr<host::JpxImage> Open(base::ByteSpan data,
                                               const host::JpxOptions& options) const = 0;
};

class IJXQ_HostJbig2Codec {
 public:
  virtual std::unique_ptr<host::Jbig2Decoder> CreateDecoder(base::ByteSpan data, base::ByteSpan globals,
                                                            const host::Jbig2Target& target) const = 0;
  // Lossless: decoding gives back the bits of the 1-bit bitmap.
  virtual std::optional<base::Bytes> Encode(const CJXQ_DIBSource& bitmap) const = 0;
};

class IJXQ_HostIccCodec {
 public:
  // Returns null if the profile is unusable.
  virtual std::unique_ptr<host::IccTransform> CreateTransform(base::ByteSpan profile) const = 0;
};

struct IJXQ_HostCodecs {
  const IJXQ_HostRunLengthCodec& run_length;
  const IJXQ_HostFaxCodec& fax;
  const IJXQ_HostDctCodec& dct;
  const IJXQ_HostJpxCodec& jpx;
  const IJXQ_HostJbig2Codec& jbig2;
  const IJXQ_HostIccCodec& icc;
  const IJXQ_HostFlateCodec& flate;
};

using CJXQ_CodecModules = IJXQ_HostCodecs;
