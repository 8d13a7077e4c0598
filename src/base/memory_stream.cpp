#include "base/memory_stream.h"

#include <algorithm>
#include <new>
#include <utility>

#include "base/limits.h"

void CJXQ_MemoryStream::AttachBuffer(base::Bytes bytes) {
  Rewind();
  bytes_ = std::move(bytes);
}

base::Bytes CJXQ_MemoryStream::DetachBuffer() {
  Rewind();
  return std::exchange(bytes_, {});
}

bool CJXQ_MemoryStream::ReadSource(base::MutableByteSpan buffer, int64_t offset) const {
  std::copy_n(bytes_.begin() + offset, buffer.size(), buffer.begin());
  return true;
}

bool CJXQ_MemoryStream::WriteSource(base::ByteSpan bytes, int64_t offset) {
  const int64_t end = offset + std::ssize(bytes);
  if (end > base::limits::kMaxMemoryStreamSize) return false;
  try {
    if (end > SourceSize()) bytes_.resize(end);
  } catch (const std::bad_alloc&) {
    return false;
  }
  std::ranges::copy(bytes, bytes_.begin() + offset);
  return true;
}
