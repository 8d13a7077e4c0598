#include "host/heap.h"

#include <malloc.h>
#include <sys/mman.h>

#include <cstdint>
#include <cstdlib>

namespace host {
namespace {

constexpr size_t kHugePage = 2 << 20;
constexpr int kLargestHeapBlock = 32 << 20;  // the most that glibc allows; larger ones are mapped one by one
constexpr int kHugeHeap = 1 << 30;           // only address space, until it is used
// More than the range, which is free memory itself and would be given back at once.
constexpr int kKeptWhenFree = kHugeHeap + (128 << 20);
constexpr int kUsualGrowth = 1 << 20;

}  // namespace

void PrepareHeap() {
  // Fails under a sanitizer, which brings its own allocator.
  if (!mallopt(M_MMAP_THRESHOLD, kLargestHeapBlock)) return;
  mallopt(M_TRIM_THRESHOLD, kKeptWhenFree);

  // A block that is too large for the young heap makes it grow, by the padding too.
  mallopt(M_TOP_PAD, kHugeHeap);
  void* const block = std::malloc(kUsualGrowth);
  mallopt(M_TOP_PAD, kUsualGrowth);
  if (!block) return;

  // Huge pages can only begin beyond what the allocator has touched. The block stays, unused, up to there.
  const auto start = reinterpret_cast<uintptr_t>(block);
  const uintptr_t boundary = ((start + kUsualGrowth) / kHugePage + 1) * kHugePage;
  madvise(reinterpret_cast<void*>(boundary), kHugeHeap, MADV_HUGEPAGE);
  [[maybe_unused]] static void* volatile filler = std::realloc(block, boundary - start);
}

}  // namespace host
