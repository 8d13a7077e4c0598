/*
 * Reads and writes through an optional window onto a source. Offsets count from the window's
 * start, which is added before ReadSource or WriteSource gets them. ReadBlock builds on
 * ReadBlockAt and moves the position on.
 */
#include "base/streams.h"

#include <algorithm>

#include "base/numbers.h"

namespace {

// Subtracts instead of adding, since `offset + size` could overflow. With offset 8, size 3 and
// whole 10, 3 <= 2 fails.
bool LiesInside(int64_t offset, int64_t size, int64_t whole) {
  return offset >= 0 && size >= 0 && offset <= whole && size <= whole - offset;
}

}  // namespace

size_t IJXQ_FileRead::ReadBlock(base::MutableByteSpan buffer) {
  const int64_t count = std::clamp<int64_t>(GetSize() - position_, 0, std::ssize(buffer));
  if (!ReadBlockAt(buffer.first(count), position_)) return 0;
  position_ += count;
  return count;
}

bool IJXQ_FileRead::ReadBlockAt(base::MutableByteSpan buffer, int64_t offset) const {
  if (!LiesInside(offset, std::ssize(buffer), GetSize())) return false;
  // The source may have shrunk under its window.
  const int64_t source_offset = WindowStart() + offset;
  return LiesInside(source_offset, std::ssize(buffer), SourceSize()) && ReadSource(buffer, source_offset);
}

bool IJXQ_FileRead::SetRange(int64_t offset, int64_t size) {
  if (!LiesInside(offset, size, SourceSize())) return false;
  window_ = {offset, size};
  position_ = 0;
  return true;
}

void IJXQ_FileRead::ClearRange() {
  // Must come before the reset: without a window WindowStart() is 0.
  position_ += WindowStart();
  window_.reset();
}

bool IJXQ_FileStream::WriteBlockAt(base::ByteSpan bytes, int64_t offset) {
  if (offset < 0 || !(CheckedInt64(offset) + WindowStart() + bytes.size()).IsValid()) return false;
  return bytes.empty() || WriteSource(bytes, WindowStart() + offset);
}
