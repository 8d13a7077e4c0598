#pragma once

// Decoding of data that comes in pieces. Where all of it is at hand, decode_stream.h is faster.

#include <memory>
#include <string_view>

#include "base/bytes.h"
#include "pdf/core/objects/stream_reader.h"

// One link of a chain. Filters never fail: bad input ends their data early.
class CJXQ_DataFilter {
 public:
  virtual ~CJXQ_DataFilter() = default;

  // Each call goes through this filter and all that follow it, and appends to `output`.
  void Input(base::ByteSpan input, base::Bytes& output);
  void Finish(base::Bytes& output);

  // Puts `filter` at the end of the chain.
  void Append(std::unique_ptr<CJXQ_DataFilter> filter);

  // Returns whether this filter or one that follows has met the end of its data: only Finish can yield more.
  bool HasEnded() const { return ended_ || (next_ && next_->HasEnded()); }
  // Returns how many bytes this filter was given beyond the end of its data.
  size_t CountUnusedBytes() const { return unused_; }

 protected:
  // After the end of the data only FilterFinish is called, once.
  virtual void FilterIn(base::ByteSpan input, base::Bytes& output) = 0;
  virtual void FilterFinish(base::Bytes& /*output*/) {}

  void ReportEnd(size_t unused_bytes) {
    ended_ = true;
    unused_ = unused_bytes;
  }

 private:
  std::unique_ptr<CJXQ_DataFilter> next_;
  size_t unused_ = 0;
  size_t fruitless_ = 0;  // bytes passed on since anything came out at the end of the chain
  bool ended_ = false;
};

// Returns null for a name or parameters that no filter here serves. The size is the image's, if it is one.
std::unique_ptr<CJXQ_DataFilter> CreateDataFilter(std::string_view name, const CJXQPDF_Dictionary* parameters,
                                                  int width = 0, int height = 0);

// Filters that cannot be created are left out. Returns null if none remains.
std::unique_ptr<CJXQ_DataFilter> CreateFilterChain(const CJXQPDF_Dictionary& stream_dictionary);

// Decodes no more of a stream than is read. The stream must outlive it.
class CJXQPDF_StreamFilter {
 public:
  CJXQPDF_StreamFilter(const CJXQPDF_Stream& stream, std::unique_ptr<CJXQ_DataFilter> chain);

  // Returns how much it wrote: less than fits only at the end.
  size_t ReadBlock(base::MutableByteSpan buffer);

 private:
  void DecodeMore();

  CJXQPDF_StreamReader raw_;
  size_t raw_position_ = 0;
  bool finished_ = false;
  std::unique_ptr<CJXQ_DataFilter> chain_;
  base::Bytes decoded_;
  size_t decoded_position_ = 0;
};

// With `raw` all filters stay undone.
std::unique_ptr<CJXQPDF_StreamFilter> CreateStreamFilter(const CJXQPDF_Stream& stream, bool raw);
