#include "layout/generators/tables/fill/gap_pairs.h"

namespace layout {
namespace {

std::vector<RangeGap> GapsFromLeft(const CJXQDFLR_RangeList& list) {
  std::vector<RangeGap> gaps;
  for (const RangeGap& gap : Gaps(list)) gaps.push_back(gap);
  if (!list.forward) std::ranges::reverse(gaps);
  return gaps;
}

std::vector<RangeGap> WiderThan(std::vector<RangeGap> gaps, float width) {
  std::erase_if(gaps, [width](const RangeGap& gap) { return !(gap.Width() > width); });
  return gaps;
}

}  // namespace

GapPairs::GapPairs(const CJXQDFLR_RangeList& header, const CJXQDFLR_RangeList& body)
    : header_(GapsFromLeft(header)), body_(GapsFromLeft(body)) {
  size_t first = 0;
  for (const RangeGap& above : header_) {
    while (first < body_.size() && body_[first].range.hi <= above.range.lo) ++first;
    for (size_t i = first; i < body_.size() && body_[i].range.lo < above.range.hi; ++i)
      pairs_.push_back({above, body_[i], above.range.Intersection(body_[i].range)});
  }
}

std::vector<RangeGap> GapPairs::BodyGaps(float width) const { return WiderThan(body_, width); }
std::vector<RangeGap> GapPairs::HeaderGaps(float width) const { return WiderThan(header_, width); }

float GapPairs::Shared(const RangeGap& body_gap) const {
  float widest = 0;
  for (const GapPair& pair : pairs_) {
    if (pair.body.index == body_gap.index) widest = std::max(widest, pair.shared.Length());
  }
  return widest;
}

float GapPairs::SharedByHeader(const RangeGap& header_gap) const {
  float widest = 0;
  for (const GapPair& pair : pairs_) {
    if (pair.header.index == header_gap.index) widest = std::max(widest, pair.shared.Length());
  }
  return widest;
}

}  // namespace layout
