/*
 * Feeds data through one zlib deflate stream and gathers the output in memory. Init has to come
 * first, then any number of writes, then Finish, which flushes what zlib still holds; before that
 * TakeOutput may give only a part of the stream. The presence of `stream_` marks the time between
 * Init and Finish.
 */
#include "pdf/core/filters/flate_writer.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <utility>

CJXQPDF_FlateWriter::CJXQPDF_FlateWriter() = default;

CJXQPDF_FlateWriter::~CJXQPDF_FlateWriter() { Close(); }

bool CJXQPDF_FlateWriter::Init() {
  // A second Init drops an unfinished stream, but output not yet taken stays.
  Close();
  stream_ = std::make_unique<z_stream>();
  // deflateEnd must not run on a stream that failed to start, so it is dropped here.
  if (deflateInit(stream_.get(), Z_DEFAULT_COMPRESSION) != Z_OK) stream_.reset();
  return stream_ != nullptr;
}

bool CJXQPDF_FlateWriter::Write(base::ByteSpan data) {
  constexpr size_t kLargestPiece = 1 << 30;  // zlib counts in 32 bits
  for (; data.size() > kLargestPiece; data = data.subspan(kLargestPiece)) {
    if (!Compress(data.first(kLargestPiece), Z_NO_FLUSH)) return false;
  }
  return Compress(data, Z_NO_FLUSH);
}

bool CJXQPDF_FlateWriter::Finish() {
  const bool finished = Compress({}, Z_FINISH);
  // Closes after a failure too, so writing again needs a new Init.
  Close();
  return finished;
}

base::Bytes CJXQPDF_FlateWriter::TakeOutput() { return std::exchange(output_, {}); }

bool CJXQPDF_FlateWriter::Compress(base::ByteSpan data, int flush_mode) {
  if (!stream_) return false;
  stream_->next_in = data.data();
  stream_->avail_in = data.size();
  std::array<uint8_t, 16 * 1024> chunk;
  // A chunk filled to the brim may mean that deflate has more to give; spare room means that it is
  // done with this input.
  do {
    stream_->next_out = chunk.data();
    stream_->avail_out = chunk.size();
    // Z_BUF_ERROR only says that there was nothing to do.
    if (deflate(stream_.get(), flush_mode) == Z_STREAM_ERROR) return false;
    base::Append(output_, std::span(chunk).first(chunk.size() - stream_->avail_out));
  } while (stream_->avail_out == 0);
  return true;
}

void CJXQPDF_FlateWriter::Close() {
  if (stream_) deflateEnd(stream_.get());
  stream_.reset();
}
