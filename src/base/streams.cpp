#include "base/streams.h"

#include <algorithm>

#include "base/numbers.h"

size_t IJXQ_FileRead::ReadBlock(base::MutableByteSpan buffer) {
  const int64_t count = std::clamp<int64_t>(GetSize() - position_, 0, std::ssize(buffer));
  if (!ReadBlockAt(buffer.first(count), position_)) return 0;
  position_ += count;
  return count;
}

bool IJXQ_FileRead::ReadBlockAt(base::MutableByteSpan buffer, int64_t offset) const {
  const int64_t size = GetSize();
  return offset >= 0 && offset <= size && std::ssize(buffer) <= size - offset && ReadSource(buffer, offset);
}

bool IJXQ_FileStream::WriteBlockAt(base::ByteSpan bytes, int64_t offset) {
  if (offset < 0 || !(CheckedInt64(offset) + bytes.size()).IsValid()) return false;
  return bytes.empty() || WriteSource(bytes, offset);
}
