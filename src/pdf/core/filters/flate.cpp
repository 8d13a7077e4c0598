/*
 * Decompresses zlib streams by trying the fastest way first: libdeflate into a buffer of known or
 * guessed size, then zlib in growing pieces. libdeflate gives nothing at all for damaged data or
 * too little room, so the last way is the one that saves the readable start of a broken stream.
 * MendFlate builds on this and compresses that start again. The libdeflate path skips the header
 * and checksum itself, and Inflater tells zlib not to compare the checksum, so both accept a wrong
 * one.
 */
#include "pdf/core/filters/flate.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <limits>

#include "base/limits.h"

namespace pdf {
namespace {

using base::limits::kMaxDecodedStreamBytes;

constexpr size_t kHeaderSize = 2;
constexpr size_t kChecksumSize = 4;
constexpr size_t kGreatestRatio = 1032;  // that the format can reach
constexpr size_t kGenerousRatio = 24;
constexpr size_t kLeastRoom = 32 * 1024;
constexpr int kCompressionLevel = 6;

// Looks only at the compression method and the dictionary flag; the check bits of the header may
// be wrong. A stream that needs a preset dictionary is refused, as there is none to give.
bool HasZlibHeader(base::ByteSpan input) {
  constexpr uint8_t kPresetDictionary = 0x20;
  return input.size() >= kHeaderSize && (input[0] & 0x0F) == Z_DEFLATED && !(input[1] & kPresetDictionary);
}

// zlib counts in 32 bits. Without the cap a size of 2^32 + 5 would turn into 5.
uInt ZlibSize(size_t size) { return std::min<size_t>(size, std::numeric_limits<uInt>::max()); }

std::optional<Decoded> InflateToKnownSize(base::ByteSpan input, size_t size) {
  base::Bytes data(size);
  const std::optional<InflatedSizes> sizes = InflateAtOnce(input, data);
  if (!sizes) return std::nullopt;
  // The stream may be shorter than the estimate; a longer one fails above for lack of room.
  data.resize(sizes->produced);
  return Decoded{std::move(data), sizes->consumed};
}

// Memory that is never touched costs nothing, so the guess can be generous.
std::optional<Decoded> InflateToGuessedSize(base::ByteSpan input, size_t most_bytes) {
  // An input of 1,000 bytes gets the least room of 32,768, one of 10,000 gets 240,000. The clamp
  // needs `most_bytes` to be at least kLeastRoom, which Inflate sees to.
  const size_t room = std::clamp(input.size() * kGenerousRatio, kLeastRoom, most_bytes);
  const auto scratch = std::make_unique_for_overwrite<uint8_t[]>(room);
  const std::optional<InflatedSizes> sizes = InflateAtOnce(input, {scratch.get(), room});
  if (!sizes) return std::nullopt;
  return Decoded{base::ToBytes({scratch.get(), sizes->produced}), sizes->consumed};
}

std::optional<Decoded> InflateInPieces(base::ByteSpan input, size_t most_bytes) {
  Inflater inflater;
  base::Bytes data;
  base::ByteSpan rest = input;
  size_t size = 0;
  do {
    // Reached with a full buffer, where it is unknown whether more would follow, so output that
    // exactly fills `most_bytes` is refused here too.
    if (size >= most_bytes) return std::nullopt;
    // The buffer starts at 32 KiB and doubles as long as it gets filled; a read that leaves room
    // ends the loop.
    data.resize(std::clamp(size * 2, kLeastRoom, most_bytes));
    size += inflater.Read(rest, std::span(data).subspan(size));
  } while (size == data.size());
  data.resize(size);
  return Decoded{std::move(data), input.size() - rest.size()};
}

// Keeps nothing of the data, which may be a thousand times as large as `input`.
bool IsWhole(base::ByteSpan input) {
  constexpr size_t kRoomForUsualContent = 1 << 20;
  const auto scratch = std::make_unique_for_overwrite<uint8_t[]>(kRoomForUsualContent);
  const base::MutableByteSpan room(scratch.get(), kRoomForUsualContent);
  // Success is proof enough that the blocks are sound. Failure may only mean more than 1 MiB of
  // output, so zlib has to decide then.
  if (InflateAtOnce(input, room)) return true;
  Inflater inflater;
  while (inflater.Read(input, room) == room.size()) continue;
  return inflater.IsComplete();
}

}  // namespace

std::optional<InflatedSizes> InflateAtOnce(base::ByteSpan input, base::MutableByteSpan output) {
  if (!HasZlibHeader(input)) return std::nullopt;
  const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
      libdeflate_alloc_decompressor(), &libdeflate_free_decompressor);
  if (!decompressor) throw std::bad_alloc();

  const base::ByteSpan blocks = input.subspan(kHeaderSize);
  InflatedSizes sizes{};
  // The call for raw blocks is used because the one for zlib streams would reject a wrong
  // checksum.
  if (libdeflate_deflate_decompress_ex(decompressor.get(), blocks.data(), blocks.size(), output.data(),
                                       output.size(), &sizes.consumed,
                                       &sizes.produced) != LIBDEFLATE_SUCCESS) {
    return std::nullopt;
  }
  // The checksum may be cut off: with 100 bytes of blocks the sum is 106, but an input of 103
  // bytes counts as 103.
  sizes.consumed = std::min(input.size(), kHeaderSize + sizes.consumed + kChecksumSize);
  return sizes;
}

std::optional<Decoded> Inflate(base::ByteSpan input, size_t estimated_size, size_t most_bytes) {
  // Raises small limits to 32 KiB, because the clamps in the helpers need their lower bound below
  // the upper.
  most_bytes = std::clamp(most_bytes, kLeastRoom, kMaxDecodedStreamBytes);
  // The estimate may come from a damaged file. 100 bytes of input can give 103,200 at most, so a
  // larger estimate is ignored before memory is set aside for it.
  if (estimated_size > 0 && estimated_size <= std::min(input.size() * kGreatestRatio, most_bytes)) {
    if (auto decoded = InflateToKnownSize(input, estimated_size)) return decoded;
  }
  if (auto decoded = InflateToGuessedSize(input, most_bytes)) return decoded;
  return InflateInPieces(input, most_bytes);
}

base::Bytes Deflate(base::ByteSpan input) {
  const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
      libdeflate_alloc_compressor(kCompressionLevel), &libdeflate_free_compressor);
  if (!compressor) throw std::bad_alloc();

  // With room for the worst case the compression below cannot fail for lack of space.
  const size_t room = libdeflate_zlib_compress_bound(compressor.get(), input.size());
  const auto scratch = std::make_unique_for_overwrite<uint8_t[]>(room);
  const size_t size =
      libdeflate_zlib_compress(compressor.get(), input.data(), input.size(), scratch.get(), room);
  return base::ToBytes({scratch.get(), size});
}

std::optional<base::Bytes> MendFlate(base::ByteSpan input) {
  if (IsWhole(input)) return std::nullopt;
  // An estimate of 0 skips the attempt with a known size.
  const std::optional<Decoded> readable = Inflate(input, 0);
  if (!readable || readable->data.empty()) return std::nullopt;
  // It may only lack its checksum.
  base::Bytes output(readable->data.size() + 1);
  // Unlike IsComplete, this succeeds without the checksum. If it gives as many bytes as could be
  // read before, no data are lost and the stream is left alone.
  const std::optional<InflatedSizes> sizes = InflateAtOnce(input, output);
  if (sizes && sizes->produced == readable->data.size()) return std::nullopt;
  return Deflate(readable->data);
}

Inflater::Inflater() : stream_(std::make_unique<z_stream>()) {
  if (inflateInit(stream_.get()) != Z_OK) throw std::bad_alloc();
  // Has to follow inflateInit, which sets up the state that this changes.
  inflateValidate(stream_.get(), false);
}

Inflater::~Inflater() { inflateEnd(stream_.get()); }

size_t Inflater::Read(base::ByteSpan& input, base::MutableByteSpan output) {
  // After the end or an error nothing more is taken or written, however often this is called.
  if (ended_ || output.empty()) return 0;
  stream_->next_in = input.data();
  stream_->avail_in = ZlibSize(input.size());
  stream_->next_out = output.data();
  stream_->avail_out = ZlibSize(output.size());
  const int status = inflate(stream_.get(), Z_SYNC_FLUSH);
  // Z_BUF_ERROR means only that no progress was possible, so more input may still help. Other
  // results, such as damaged data or a request for a dictionary, are final.
  ended_ = status != Z_OK && status != Z_BUF_ERROR;
  is_complete_ = status == Z_STREAM_END;
  // Leaves the caller with what zlib did not take, such as the bytes behind the end of the stream.
  input = input.subspan(stream_->next_in - input.data());
  return stream_->next_out - output.data();
}

}  // namespace pdf
