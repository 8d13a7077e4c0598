#pragma once

#include <cstdint>
#include <functional>

#include "base/streams.h"

// A file that the host has opened. Any entry may be empty.
struct HostFileHandler {
  std::function<void()> release{};
  std::function<int64_t()> get_size{};
  std::function<bool(base::MutableByteSpan buffer, int64_t offset)> read_block{};
  std::function<bool(base::ByteSpan bytes, int64_t offset)> write_block{};
  std::function<bool()> flush{};
};

// Such a file as a stream. The file is released when the stream goes.
class CPDFSDK_FileStream final : public IJXQ_FileStream {
 public:
  explicit CPDFSDK_FileStream(HostFileHandler file) : file_(std::move(file)) {}
  CPDFSDK_FileStream(const CPDFSDK_FileStream&) = delete;
  CPDFSDK_FileStream& operator=(const CPDFSDK_FileStream&) = delete;
  ~CPDFSDK_FileStream() override;

  bool Flush() override;

 private:
  int64_t SourceSize() const override;
  bool ReadSource(base::MutableByteSpan buffer, int64_t offset) const override;
  bool WriteSource(base::ByteSpan bytes, int64_t offset) override;

  HostFileHandler file_;
};
