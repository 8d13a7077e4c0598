/*
 * Turns a 32-bit bitmap into a PNG of 8-bit grey or RGB samples and sends it to a stream or a
 * path. The rows are searched for colour first, since the header must name the kind of pixel
 * before any pixel data goes out. The samples are then packed into the bitmap's own memory,
 * compressed in one go and framed as chunks. A failed write is remembered in one flag that holds
 * back everything after it. The overload that takes a path turns that flag into a Failure, while
 * the one that takes a stream returns it.
 */
#include "host/command_line/png_writer.h"

#include <libdeflate.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>

#include "base/file_stream.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/vectors.h"
#include "host/command_line/arguments.h"

namespace host {
namespace {

// The view's length runs to the first zero byte; the signature holds none, so all eight bytes are
// kept.
constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
constexpr uint8_t kUnfilteredRow = 0;  // filters would make pages of text larger
constexpr int kQuickAndSmall = 2;

enum class PixelKind : uint8_t { Grey = 0, Rgb = 2 };  // as the header names them

// Takes the highest byte first, whatever the order in memory: 200 becomes 00 00 00 C8.
void AppendBigEndian(base::Bytes& bytes, uint32_t word) {
  for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(word >> shift & 0xFF);
}

// Compares neighbouring channels by xor with the pixel shifted down one byte. With blue lowest,
// the low two bytes then hold blue^green and green^red, and the mask drops what the unused fourth
// byte adds. 0xFF404040 gives 0xFFBF0000, so it is grey; 0x00102030 gives 0x00103010, whose low
// half 0x3010 is not zero. An empty row counts as grey.
PDF_WIDE_LOOPS bool IsGreyRow(const uint8_t* bgrx, size_t pixels) {
  uint32_t difference = 0;
  for (size_t x = 0; x < pixels; ++x) {
    const uint32_t pixel = pdf::Load(bgrx + 4 * x);
    difference |= pixel ^ pixel >> 8;
  }
  return (difference & 0xFFFF) == 0;
}

// Reverses the channel order and drops the fourth byte. __restrict promises that the two buffers
// do not overlap, so a row cannot be packed straight into the bitmap it comes from.
PDF_WIDE_LOOPS void PackRgb(uint8_t* __restrict rgb, const uint8_t* __restrict bgrx, size_t pixels) {
  for (size_t x = 0; x < pixels; ++x) {
    rgb[3 * x] = bgrx[4 * x + 2];
    rgb[3 * x + 1] = bgrx[4 * x + 1];
    rgb[3 * x + 2] = bgrx[4 * x];
  }
}

// Takes blue for all three channels, which holds only once IsGreyRow has accepted every row.
PDF_WIDE_LOOPS void PackGrey(uint8_t* __restrict grey, const uint8_t* __restrict bgrx, size_t pixels) {
  for (size_t x = 0; x < pixels; ++x) grey[x] = bgrx[4 * x];
}

class PngWriter {
 public:
  explicit PngWriter(IJXQ_FileWrite& file) : file_(file) {}

  bool Write(CJXQ_DIBitmap& bitmap) {
    bool is_grey = true;
    // Stops at the first row with a colour; a single coloured pixel makes the whole picture RGB.
    for (int y = 0; y < bitmap.height() && is_grey; ++y) is_grey = IsGreyRow(bitmap.RowAt(y), bitmap.width());
    const PixelKind kind = is_grey ? PixelKind::Grey : PixelKind::Rgb;

    Put(base::AsBytes(kSignature));
    base::Bytes header;
    AppendBigEndian(header, bitmap.width());
    AppendBigEndian(header, bitmap.height());
    header.insert(header.end(),
                  {8, static_cast<uint8_t>(kind), 0, 0, 0});  // depth, kind, three default methods
    PutChunk("IHDR", header);
    PutPixels(bitmap, kind);
    PutChunk("IEND", {});
    return ok_;
  }

 private:
  static constexpr size_t kLargestChunk = size_t{1} << 30;  // the format allows twice as much

  // Each row is packed into a separate buffer and then copied to the front of the bitmap. This
  // needs rows that follow one another upwards in memory from RowAt(0), at four bytes a pixel. A
  // grey row of 100 pixels shrinks from 400 bytes to 101; the tightest case, one RGB pixel, takes
  // 1 + 3 = 4 bytes and just fits. So a copy does not reach a row that is still to be read.
  void PutPixels(CJXQ_DIBitmap& bitmap, PixelKind kind) {
    // The packed rows are shorter, and so find room where the pixels were.
    base::Bytes row(1 + (kind == PixelKind::Grey ? 1 : 3) * static_cast<size_t>(bitmap.width()),
                    kUnfilteredRow);
    const auto pack = kind == PixelKind::Grey ? PackGrey : PackRgb;
    uint8_t* const start = bitmap.RowAt(0);
    uint8_t* end = start;
    for (int y = 0; y < bitmap.height(); ++y) {
      // Packing begins behind the first byte, which keeps the filter type for all rows.
      pack(&row[1], bitmap.RowAt(y), bitmap.width());
      end = std::ranges::copy(row, end).out;
    }

    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(kQuickAndSmall), &libdeflate_free_compressor);
    if (!compressor) throw std::bad_alloc();
    // The bound covers the worst case for this length, so the compression below cannot run out of
    // room.
    const size_t room = libdeflate_zlib_compress_bound(compressor.get(), end - start);
    const auto compressed = std::make_unique_for_overwrite<uint8_t[]>(room);
    const size_t size =
        libdeflate_zlib_compress(compressor.get(), start, end - start, compressed.get(), room);
    // Readers join the data of consecutive IDAT chunks, so a cut may fall anywhere. 2.5 GiB of
    // compressed data go out as chunks of 1, 1 and 0.5 GiB.
    for (size_t done = 0; done < size; done += kLargestChunk)
      PutChunk("IDAT", {&compressed[done], std::min(size - done, kLargestChunk)});
  }

  void PutChunk(std::string_view type, base::ByteSpan data) {
    base::Bytes frame;
    AppendBigEndian(frame, data.size());
    base::Append(frame, base::AsBytes(type));
    Put(frame);
    Put(data);
    // The checksum covers the type and the data but not the length. It is begun here and carried
    // on over the data, so the two need not be copied together.
    const uint32_t of_type = libdeflate_crc32(0, type.data(), type.size());
    frame.clear();
    // For no data at all the library returns its initial value.
    AppendBigEndian(frame, data.empty() ? of_type : libdeflate_crc32(of_type, data.data(), data.size()));
    Put(frame);
  }

  // After the first failure the stream is not called again, and the flag stays false. Empty
  // blocks, such as the data of IEND, count as written without reaching the stream.
  void Put(base::ByteSpan bytes) { ok_ = ok_ && (bytes.empty() || file_.WriteBlock(bytes)); }

  IJXQ_FileWrite& file_;
  bool ok_ = true;
};

}  // namespace

void WritePng(CJXQ_DIBitmap bitmap, const std::string& path) {
  // Cleared so that the message below cannot quote an error left over from earlier work. If it is
  // still 0 at the end, the message stops after the path.
  errno = 0;
  base::ReplacingFile file(path);
  // Without a file, writing would fail as well, but with an errno that does not tell why.
  if (file.IsOpen() && PngWriter(file.Stream()).Write(bitmap) && file.Commit()) return;
  throw Failure("cannot write " + path + (errno != 0 ? std::string(": ") + std::strerror(errno) : ""));
}

// A failed write is returned as false here, without a message; running out of memory still throws.
bool WritePng(CJXQ_DIBitmap bitmap, IJXQ_FileWrite& file) { return PngWriter(file).Write(bitmap); }

}  // namespace host
