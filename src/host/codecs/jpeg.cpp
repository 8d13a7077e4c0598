// clang-format off
#include <cstdio>  // jpeglib.h does not include what it needs
#include <jpeglib.h>
#include <jerror.h>
// clang-format on

#include <algorithm>
#include <csetjmp>

#include "base/limits.h"
#include "base/numbers.h"
#include "graphics/bitmap/bitmap.h"
#include "host/codecs/jpeg_markers.h"
#include "host/codecs/own_codecs.h"
#include "host/codecs/row_decoder.h"

namespace host {
namespace {

// The library leaves by a long jump when it fails.
class ErrorTrap : public jpeg_error_mgr {
 public:
  ErrorTrap() {
    jpeg_std_error(this);
    // The library expects this handler not to return. The jump lands in the Run that is on the
    // stack, so library calls that can fail belong inside Run.
    error_exit = [](j_common_ptr info) { std::longjmp(static_cast<ErrorTrap*>(info->err)->target_, 1); };
    // Replaces the default handler, so warnings and trace messages leave no output. Only the
    // warning that a marker cut the image data short is remembered.
    emit_message = [](j_common_ptr info, int) {
      static_cast<ErrorTrap*>(info->err)->ran_dry |= info->err->msg_code == JWRN_HIT_MARKER;
    };
  }

  bool ran_dry = false;  // data was missing, for which the library puts grey

  // False if `calls` failed. Nothing in it may have a destructor.
  template <class Calls>
  [[gnu::noinline]] bool Run(Calls calls) {
    // setjmp gives 0 when it is first called and 1 when error_exit jumps back here, so a failure
    // anywhere in `calls` comes out as false.
    if (setjmp(target_)) return false;
    calls();
    return true;
  }

 private:
  // Overwritten by each Run, so one Run must not be nested in another on the same trap.
  std::jmp_buf target_;
};

// Every scan of a progressive file costs a pass over the whole image, and may take only a few bytes.
void RefuseEndlessScans(j_common_ptr info) {
  // The library calls this monitor again and again as it works, so the limit takes effect in the
  // middle of decoding. Leaving through error_exit makes the enclosing Run return false.
  if (reinterpret_cast<j_decompress_ptr>(info)->input_scan_number > base::limits::kMaxJpegScans) {
    info->err->error_exit(info);
  }
}

// Open must succeed before anything else is asked. Rewind then reads the header once more and
// starts decompression, and NextRow hands out one row at a time. `layout_` holds the size after
// scaling, while the image size in `info_` stays that of the file.
class JpegRows final : public RowDecoder {
 public:
  JpegRows(base::ByteSpan data, bool color_transform) : color_transform_(color_transform) {
    info_.err = &trap_;
    progress_.progress_monitor = RefuseEndlessScans;
    skipped_ = FindJpegStart(data);
    data_ = data.subspan(skipped_);
  }
  ~JpegRows() override { jpeg_destroy_decompress(&info_); }

  bool Open(int known_height) {
    // The mended copy moves into `mended_` and `data_` then points at it. Mending keeps the
    // length, so offsets into the data still hold.
    if (auto mended = MendJpegHeight(data_, known_height)) data_ = mended_ = std::move(*mended);
    return ReadHeader();
  }

  JpegHeader Header() const {
    return {.layout = layout_,
            .color_transform = info_.jpeg_color_space == JCS_YCbCr || info_.jpeg_color_space == JCS_YCCK,
            .adobe_marker = info_.saw_Adobe_marker != 0};
  }

  void DownScale(int width, int height) override {
    // The divisor is the greatest of 8, 4, 2 and 1 that leaves both sides at least as large as
    // asked. For 1000x800 and a request of 200x150, 8 gives only 125 columns, but 4 gives 250x200
    // and is taken. Negative sizes count by their magnitude.
    const auto suffices = [&](unsigned divisor) {
      return base::DivideRoundingUp<int64_t>(info_.image_width, divisor) >= std::abs(int64_t{width}) &&
             base::DivideRoundingUp<int64_t>(info_.image_height, divisor) >= std::abs(int64_t{height});
    };
    unsigned divisor = 8;
    while (divisor > 1 && !suffices(divisor)) divisor /= 2;
    // With the same divisor the rows go on from where they were.
    if (divisor == divisor_) return;
    divisor_ = divisor;
    ForgetPosition();
    ReadHeader();
  }

  // Counted from the start of the data as it was given, including what came before the start
  // marker. Without an end marker this is the whole length.
  size_t GetConsumedSize() override { return skipped_ + FindJpegEnd(data_); }

 private:
  bool ReadHeader() {
    const bool read = trap_.Run([&] {
      // From scratch, since tables that the data defines late would otherwise hold for its start.
      jpeg_destroy_decompress(&info_);
      // This clears the struct except for its error handler and client data, so the progress
      // monitor, memory limit and source must be set after it each time.
      jpeg_create_decompress(&info_);
      info_.progress = &progress_;
      info_.mem->max_memory_to_use = base::limits::kMaxJpegWorkingBytes;
      jpeg_mem_src(&info_, data_.data(), data_.size());
      jpeg_read_header(&info_, TRUE);
      // The dictionary has a say only where the data has none.
      if (info_.num_components == 3 && !color_transform_ && !info_.saw_Adobe_marker) {
        // Overrides the guess of jpeg_read_header, so it must follow that call. The samples are
        // then taken as RGB and not converted from YCbCr.
        info_.jpeg_color_space = JCS_RGB;
      }
      // Also after jpeg_read_header, which resets the scale to its default.
      info_.scale_denom = divisor_;
      // Gives the scaled size without starting to decompress, so `layout_` is known before the
      // first row is read.
      jpeg_calc_output_dimensions(&info_);
    });
    if (!read) return false;
    layout_ = {.width = static_cast<int>(info_.output_width),
               .height = static_cast<int>(info_.output_height),
               .components = info_.output_components,
               .bits = 8};
    return true;
  }

  bool Rewind() override {
    if (!ReadHeader()) return false;
    row_.resize(layout_.RowSize());
    // Cleared before decompression starts, because for a progressive file jpeg_start_decompress
    // already reads the scans and may meet the end of the data.
    trap_.ran_dry = false;
    return trap_.Run([&] { jpeg_start_decompress(&info_); });
  }

  base::ByteSpan NextRow() override {
    JSAMPROW row = row_.data();
    JDIMENSION count = 0;
    // An empty span stands both for a failure and for the end of the image.
    if (!trap_.Run([&] { count = jpeg_read_scanlines(&info_, &row, 1); }) || count == 0) return {};
    // When the data runs out, the memory source supplies an end marker of its own, so a truncated
    // file looks the same as one whose end marker comes early. The row is still returned.
    if (trap_.ran_dry && info_.unread_marker == JPEG_EOI) NoteEndOfData();
    return row_;
  }

  base::ByteSpan data_;
  // Empty unless Open had to put in a height; otherwise `data_` points into it.
  base::Bytes mended_;
  size_t skipped_ = 0;
  bool color_transform_;
  unsigned divisor_ = 1;
  ErrorTrap trap_;
  jpeg_progress_mgr progress_{};
  // Zeroed because ReadHeader destroys it before it is first created, which does nothing while it
  // has no memory manager.
  jpeg_decompress_struct info_{};
  base::Bytes row_;
};

// Collects the output of the library: it fills `chunk_`, and Flush appends that to `bytes_` and
// offers the chunk anew.
class BytesDestination : public jpeg_destination_mgr {
 public:
  BytesDestination() {
    // Nothing is there to copy yet; this only sets the pointers of the first chunk.
    init_destination = [](j_compress_ptr info) { Of(info).Flush(0); };
    empty_output_buffer = [](j_compress_ptr info) -> boolean {
      // By the library's convention the whole chunk is full here, whatever `free_in_buffer` says.
      Of(info).Flush(kChunkSize);
      return TRUE;
    };
    // The last chunk is partly filled: with 16000 of 16384 bytes free, 384 are kept.
    term_destination = [](j_compress_ptr info) { Of(info).Flush(kChunkSize - info->dest->free_in_buffer); };
  }

  base::Bytes Take() { return std::move(bytes_); }

 private:
  static constexpr size_t kChunkSize = 16 * 1024;

  static BytesDestination& Of(j_compress_ptr info) { return *static_cast<BytesDestination*>(info->dest); }

  void Flush(size_t count) {
    base::Append(bytes_, std::span(chunk_).first(count));
    next_output_byte = chunk_.data();
    free_in_buffer = kChunkSize;
  }

  std::array<uint8_t, kChunkSize> chunk_;
  base::Bytes bytes_;
};

void Compress(jpeg_compress_struct& info, const CJXQ_DIBSource& bitmap, int quality) {
  info.image_width = bitmap.width();
  info.image_height = bitmap.height();
  info.input_components = bitmap.bytes_per_pixel();
  // Must be set before jpeg_set_defaults, which chooses the color space of the file by it. The
  // fourth byte of BGRX pixels is ignored.
  info.in_color_space = info.input_components == 1   ? JCS_GRAYSCALE
                        : info.input_components == 3 ? JCS_EXT_BGR
                                                     : JCS_EXT_BGRX;
  jpeg_set_defaults(&info);
  jpeg_set_quality(&info, quality, TRUE);
  jpeg_start_compress(&info, TRUE);
  for (int y = 0; y < bitmap.height(); ++y) {
    JSAMPROW row = const_cast<uint8_t*>(bitmap.GetScanline(y).data());
    if (!row) break;  // finishing then fails
    jpeg_write_scanlines(&info, &row, 1);
  }
  jpeg_finish_compress(&info);
}

class JpegCodec final : public IJXQ_HostDctCodec {
 public:
  ScanlineDecoderPtr CreateDecoder(base::ByteSpan data, int width, int height, int components,
                                   bool color_transform) const override {
    auto decoder = std::make_unique<JpegRows>(data, color_transform);
    // `height` only replaces one that the header lacks. An image wider than `width` is accepted, a
    // narrower one is not.
    if (!decoder->Open(height) || decoder->GetWidth() < width) return nullptr;
    // Zero accepts any number of components.
    if (components != 0 && decoder->CountComponents() != components) return nullptr;
    return decoder;
  }

  std::optional<JpegHeader> ReadHeader(base::ByteSpan data) const override {
    // With the transform on, Header reports the color space that the library finds in the data,
    // and a known height of 0 leaves the data as it is.
    JpegRows decoder(data, /*color_transform=*/true);
    if (!decoder.Open(/*known_height=*/0)) return std::nullopt;
    return decoder.Header();
  }

  std::optional<base::Bytes> Encode(const CJXQ_DIBSource& bitmap, int quality) const override {
    if (bitmap.bits_per_pixel() < 8 || bitmap.IsCmyk()) return std::nullopt;
    ErrorTrap trap;
    // Lives outside Run, since a jump past its destructor would not be allowed.
    BytesDestination destination;
    jpeg_compress_struct info{};
    info.err = &trap;
    const bool done = trap.Run([&] {
      jpeg_create_compress(&info);
      info.dest = &destination;
      Compress(info, bitmap, quality);
    });
    // Needed after success and failure alike. `info` starts zeroed, so this also holds if creating
    // it failed.
    jpeg_destroy_compress(&info);
    return done ? std::optional(destination.Take()) : std::nullopt;
  }
};

constexpr JpegCodec kJpeg;

}  // namespace

constinit const IJXQ_HostDctCodec& kJpegCodec = kJpeg;

}  // namespace host
