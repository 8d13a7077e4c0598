#include "host/command_line/png_writer.h"

#include <libdeflate.h>

#include <algorithm>

#include "base/file_stream.h"
#include "graphics/bitmap/bitmap.h"
#include "graphics/bitmap/vectors.h"

namespace host {
namespace {

constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
constexpr std::array<uint8_t, 5> kPlainRgb = {8, 2, 0, 0, 0};  // depth, colour type, three default methods
constexpr std::array<uint8_t, 2> kZlibHeader = {0x78, 0x01};
constexpr uint8_t kUnfilteredRow = 0;
constexpr uint32_t kEmptyAdler32 = 1;
constexpr size_t kLargestStoredBlock = 0xFFFF;

void AppendBigEndian(base::Bytes& bytes, uint32_t word) {
  for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(word >> shift & 0xFF);
}

PDF_WIDE_LOOPS void PackRgb(uint8_t* __restrict rgb, const uint8_t* __restrict bgrx, size_t pixels) {
  for (size_t x = 0; x < pixels; ++x) {
    rgb[3 * x] = bgrx[4 * x + 2];
    rgb[3 * x + 1] = bgrx[4 * x + 1];
    rgb[3 * x + 2] = bgrx[4 * x];
  }
}

class PngWriter {
 public:
  explicit PngWriter(IJXQ_FileWrite& file) : file_(file) {}

  bool Write(const CJXQ_DIBitmap& bitmap) {
    Put(base::AsBytes(kSignature));
    BeginChunk("IHDR");
    AppendBigEndian(chunk_, bitmap.width());
    AppendBigEndian(chunk_, bitmap.height());
    Append(kPlainRgb);
    EndChunk();
    WritePixels(bitmap);
    BeginChunk("IEND");
    EndChunk();
    return ok_;
  }

 private:
  static constexpr size_t kLengthBytes = 4;

  void WritePixels(const CJXQ_DIBitmap& bitmap) {
    base::Bytes row(1 + pdf::RowBytes(DIB_Rgb24, bitmap.width()), kUnfilteredRow);
    uint32_t checksum = kEmptyAdler32;
    BeginChunk("IDAT");
    Append(kZlibHeader);
    for (int y = 0; y < bitmap.height() && ok_; ++y) {
      PackRgb(row.data() + 1, bitmap.RowAt(y), bitmap.width());
      checksum = libdeflate_adler32(checksum, row.data(), row.size());
      for (size_t done = 0; done < row.size(); done += kLargestStoredBlock) {
        AppendStoredBlock(base::ByteSpan(row).subspan(done, std::min(row.size() - done, kLargestStoredBlock)),
                          false);
      }
      if (chunk_.size() > kLargestStoredBlock) {
        EndChunk();
        BeginChunk("IDAT");
      }
    }
    AppendStoredBlock({}, /*is_last=*/true);
    AppendBigEndian(chunk_, checksum);
    EndChunk();
  }

  void AppendStoredBlock(base::ByteSpan data, bool is_last) {
    const uint8_t low = data.size() & 0xFF;
    const uint8_t high = data.size() >> 8;
    Append(
        std::array<uint8_t, 5>{is_last, low, high, static_cast<uint8_t>(~low), static_cast<uint8_t>(~high)});
    Append(data);
  }

  void BeginChunk(std::string_view type) {
    chunk_.assign(kLengthBytes, 0);
    Append(base::AsBytes(type));
    data_start_ = chunk_.size();
  }

  void EndChunk() {
    base::Bytes length;
    AppendBigEndian(length, chunk_.size() - data_start_);
    std::ranges::copy(length, chunk_.begin());
    AppendBigEndian(chunk_, libdeflate_crc32(0, chunk_.data() + kLengthBytes, chunk_.size() - kLengthBytes));
    Put(chunk_);
  }

  void Append(base::ByteSpan bytes) { chunk_.insert(chunk_.end(), bytes.begin(), bytes.end()); }
  void Put(base::ByteSpan bytes) { ok_ = ok_ && file_.WriteBlock(bytes); }

  IJXQ_FileWrite& file_;
  base::Bytes chunk_;
  size_t data_start_ = 0;
  bool ok_ = true;
};

}  // namespace

bool WritePng(const CJXQ_DIBitmap& bitmap, const std::string& path) {
  base::ReplacingFile file(path);
  return PngWriter(file.Stream()).Write(bitmap) && file.Commit();
}

}  // namespace host
