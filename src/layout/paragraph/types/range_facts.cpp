#include "layout/paragraph/types/range_facts.h"

namespace layout {

void RangeFacts::Measure(CJXQDFLR_IntRange range) {
  const bool has_grown = range.begin == lines.begin && range.end >= lines.end;
  if (!has_grown) {
    lines = {range.begin, range.begin};
    height_sum_ = gap_sum_ = 0;
  }
  for (; lines.end < range.end; ++lines.end) {
    height_sum_ += At(lines.end).line_height;
    if (lines.end == lines.begin) continue;
    const float gap = block.LineGapBefore(lines.end);
    if (gap > 0) gap_sum_ += gap;
  }
  mean_height = height_sum_ / Count();
  mean_gap = Count() > 1 ? gap_sum_ / (Count() - 1) : kNaN;
}

float RangeFacts::BonusForCloseLines() const {
  constexpr float kClearlyCloser = 0.3f;  // in mean line heights
  constexpr float kBonus = 0.01f;
  const float closer = block.block_mean_line_gap - mean_gap;
  const bool are_close =
      Count() > 1 && !IsWholeBlock() && closer > kClearlyCloser * block.block_mean_line_height;
  return are_close ? kBonus : 0;
}

float RangeFacts::LeastMeanHeight() const {
  constexpr float kRounding = 0.99f;  // of a sum over many lines
  if (!least_mean_height_) {
    least_mean_height_ = kRounding * block.SmallestLineHeight({0, block.StateGetItemCount()});
  }
  return *least_mean_height_;
}

std::vector<uint32_t>& RangeFacts::NotesOf(const void* rules) const {
  auto found = std::ranges::find(notes_, rules, &std::pair<const void*, std::vector<uint32_t>>::first);
  if (found == notes_.end()) {
    notes_.emplace_back(rules, std::vector<uint32_t>(block.lines.size(), kNothingNoted));
    found = notes_.end() - 1;
  }
  return found->second;
}

}  // namespace layout
