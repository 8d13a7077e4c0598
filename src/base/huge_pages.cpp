#include "base/huge_pages.h"

#include <sys/mman.h>

namespace base {

void AdviseHugePages(MutableByteSpan block) {
  constexpr size_t kHugePage = 2 << 20;
  constexpr size_t kVeryLarge = 8 << 20;
  if (block.size() < kVeryLarge) return;
  const MutableByteSpan aligned = block.subspan(-reinterpret_cast<uintptr_t>(block.data()) % kHugePage);
  madvise(aligned.data(), aligned.size() / kHugePage * kHugePage, MADV_HUGEPAGE);
}

}  // namespace base
