// The decoder of JBIG2Decode streams.

#include <algorithm>

#include "base/pause.h"
#include "graphics/bitmap/bitmap.h"
#include "host/codecs/jbig2/page.h"
#include "host/codecs/own_codecs.h"

namespace host {
namespace {

// Pauses between segments.
class SegmentDecoder final : public Jbig2Decoder {
 public:
  SegmentDecoder(base::ByteSpan data, base::ByteSpan globals, const Jbig2Target& target)
      : globals_(globals), data_(data), target_(target) {}

  // Call again while it returns Paused: the readers keep their positions and decoder_ its page.
  // Once finished or failed, further calls just repeat that status.
  Jbig2Status Continue(IJXQ_Pause* pause) override {
    if (status_ != Jbig2Status::Paused) return status_;
    try {
      status_ = Decode(pause);
    } catch (const jbig2::BadData&) {
      status_ = Jbig2Status::Failed;
    } catch (const std::bad_alloc&) {
      status_ = Jbig2Status::Failed;
    }
    // The outcome is final, so the page's memory need not wait for this object's end.
    if (status_ != Jbig2Status::Paused) decoder_.reset();
    return status_;
  }

 private:
  Jbig2Status Decode(IJXQ_Pause* pause) {
    if (!decoder_) {
      jbig2::Require(IsTargetUsable());
      decoder_.emplace(target_.width, target_.height);
    }
    // Globals come first, since the data's segments may refer to them. After a pause the loop
    // starts over with globals_, finds it used up and goes on in data_.
    for (jbig2::ByteReader* stream : {&globals_, &data_}) {
      while (const std::optional<jbig2::Segment> segment = ReadSegment(*stream)) {
        if (segment->type == jbig2::SegmentType::EndOfPage ||
            segment->type == jbig2::SegmentType::EndOfFile) {
          // Uses up the stream, so that a call after a pause cannot decode what follows the end
          // segment.
          stream->Take(stream->Rest().size());
          break;
        }
        decoder_->Decode(*segment);
        // Asked only after a segment is decoded, so that each call makes progress even if the
        // pause is always due.
        if (base::ShouldPause(pause)) return Jbig2Status::Paused;
      }
    }
    CopyInverted(decoder_->Page());
    return Jbig2Status::Finished;
  }

  bool IsTargetUsable() const {
    // The last row needs only its own pixels, not a full pitch: 10 pixels by 3 rows with a pitch
    // of 4 need 4 * 2 + 2 = 10 bytes.
    const size_t row_size = (target_.width + size_t{7}) / 8;
    return target_.width > 0 && target_.height > 0 && target_.pitch >= row_size &&
           target_.pixels.size() >= target_.pitch * (target_.height - 1) + row_size;
  }

  // The page has 1 for black, the target 0. Padding bits behind a row's last pixel therefore come
  // out as 1.
  void CopyInverted(const jbig2::Bitmap& page) {
    for (int y = 0; y < page.Height(); ++y) {
      std::transform(page.Row(y), page.Row(y) + page.RowSize(), &target_.pixels[y * target_.pitch],
                     [](uint8_t byte) { return ~byte; });
    }
  }

  jbig2::ByteReader globals_;
  jbig2::ByteReader data_;
  Jbig2Target target_;
  std::optional<jbig2::PageDecoder> decoder_;
  Jbig2Status status_ = Jbig2Status::Paused;
};

class Jbig2Codec final : public IJXQ_HostJbig2Codec {
 public:
  std::unique_ptr<Jbig2Decoder> CreateDecoder(base::ByteSpan data, base::ByteSpan globals,
                                              const Jbig2Target& target) const override {
    return std::make_unique<SegmentDecoder>(data, globals, target);
  }

  std::optional<base::Bytes> Encode(const CJXQ_DIBSource& bitmap) const override {
    if (bitmap.bits_per_pixel() != 1) return std::nullopt;
    try {
      // The leading 64-bit factor keeps the product of the two sides from overflowing an int.
      jbig2::Budget budget(uint64_t{1} * bitmap.width() * bitmap.height());
      jbig2::Bitmap page(bitmap.width(), bitmap.height(), budget);
      for (int y = 0; y < page.Height(); ++y) {
        // Take() leaves out the scanline's padding bytes. Inverting mirrors CopyInverted, so that
        // decoding gives back the same pixels.
        page.SetRow(y, jbig2::ByteReader(bitmap.GetScanline(y)).Take(page.RowSize()), /*invert=*/true);
      }
      return EncodePage(page);
    } catch (const jbig2::BadData&) {
      return std::nullopt;
    }
  }
};

constexpr Jbig2Codec kJbig2;

}  // namespace

constinit const IJXQ_HostJbig2Codec& kJbig2Codec = kJbig2;

}  // namespace host
