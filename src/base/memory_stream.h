#pragma once

#include "base/bytes.h"
#include "base/streams.h"

// A stream over bytes in memory, which it owns. Writing past the end makes it grow.
class CJXQ_MemoryStream final : public IJXQ_FileStream {
 public:
  CJXQ_MemoryStream() = default;
  explicit CJXQ_MemoryStream(base::Bytes bytes) : bytes_(std::move(bytes)) {}
  explicit CJXQ_MemoryStream(std::string_view text) : bytes_(text.begin(), text.end()) {}

  base::ByteSpan GetBuffer() const { return bytes_; }

  void EstimateSize(size_t size) { bytes_.reserve(size); }

  // Both start anew at position 0, without a window.
  void AttachBuffer(base::Bytes bytes);
  base::Bytes DetachBuffer();

  bool Flush() override { return true; }

 private:
  int64_t SourceSize() const override { return static_cast<int64_t>(bytes_.size()); }
  bool ReadSource(base::MutableByteSpan buffer, int64_t offset) const override;
  bool WriteSource(base::ByteSpan bytes, int64_t offset) override;

  base::Bytes bytes_;
};

using IJXQ_MemoryStream = CJXQ_MemoryStream;
