#pragma once

#include <algorithm>
#include <array>

#include "base/ciphers.h"

namespace pdf {

// Key bytes that are wiped when they go.
class FileKey {
 public:
  static constexpr size_t kLeastSize = 5;
  static constexpr size_t kGreatestSize = 32;

  FileKey() = default;
  // The first `size` of `bytes`, or all of them and then zeros.
  FileKey(base::ByteSpan bytes, size_t size) : size_(std::min(size, kGreatestSize)) {
    std::ranges::copy(bytes.first(std::min(size_, bytes.size())), bytes_.begin());
  }
  FileKey(const FileKey&) = default;
  FileKey& operator=(const FileKey&) = default;
  ~FileKey() { base::Wipe(bytes_); }

  base::ByteSpan Bytes() const { return std::span(bytes_).first(size_); }
  base::MutableByteSpan Bytes() { return std::span(bytes_).first(size_); }
  size_t Size() const { return size_; }

 private:
  std::array<uint8_t, kGreatestSize> bytes_{};
  size_t size_ = 0;
};

}  // namespace pdf
