/*
 * Looks a pattern's picture up by its look and has it made if it is not there, keeping up to 16 of
 * them.
 */
#include "pdf/render/page/pattern_periods.h"

#include <algorithm>

#include "graphics/bitmap/bitmap.h"

namespace pdf {

std::shared_ptr<const CJXQ_DIBitmap> PatternPeriods::FindOrMake(
    const Look& look, const std::function<std::unique_ptr<CJXQ_DIBitmap>()>& make) {
  constexpr size_t kMaxEntries = 16;
  constexpr size_t kLargestPeriod = 1 << 20;  // bytes

  const auto found = std::ranges::find(entries_, look, &Entry::look);
  if (found != entries_.end()) return found->period;
  std::shared_ptr<const CJXQ_DIBitmap> period = make();  // may draw other patterns, and so change the list
  // A picture above 1 MiB is handed out but not kept.
  if (!period || period->GetBuffer().size() > kLargestPeriod) return period;
  // A hit does not move an entry, so the one added first goes.
  if (entries_.size() == kMaxEntries) entries_.erase(entries_.begin());
  entries_.push_back({look, period});
  return period;
}

}  // namespace pdf
