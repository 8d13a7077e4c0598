#include "layout/processors/text_blocks/segmentation.h"

#include <cmath>

namespace layout {
namespace {

constexpr int kLongestGroup = 500;  // the work grows with the square of it

// The inverse of a score, and back. What scores next to nothing takes no part.
float Inverse(float value) { return std::fabs(value) < kEpsilon ? 0 : 1 / value; }

// The best result for every range of lines of a block.
class BestResults {
 public:
  explicit BestResults(const RecordTable& records) : count_(records.LineCount()), results_(count_ * count_) {
    for (int length = 1; length <= count_; ++length) {
      for (int begin = 0; begin + length <= count_; ++begin) Find({begin, begin + length}, records);
    }
  }

  void Collect(CJXQDFLR_IntRange lines, std::vector<CJXQDFLR_IntRange>& parts) const {
    // The left part first. Depth is no concern: there are at most as many ends as lines.
    std::vector<int> ends{lines.end};
    int begin = lines.begin;
    while (!ends.empty()) {
      const int end = ends.back(), split = results_[Index(begin, end - 1)].split;
      if (split >= 0) {
        ends.push_back(split);
      } else {
        parts.push_back({begin, end});
        ends.pop_back();
        begin = end;
      }
    }
  }

 private:
  struct Result : CJXQDFLR_TBPBestResult {
    float resistance = 0;
  };

  size_t Index(int first, int last) const { return size_t(first) * count_ + last; }

  void Find(CJXQDFLR_IntRange lines, const RecordTable& records) {
    Result& best = results_[Index(lines.begin, lines.end - 1)];
    if (const CJXQDFLR_TBPRecord* record = records.Find(lines)) best.score = record->score;
    for (int split = lines.end - 1; split > lines.begin; --split) {
      const float score = Inverse(results_[Index(lines.begin, split - 1)].resistance +
                                  results_[Index(split, lines.end - 1)].resistance);
      if (score > best.score) best.SetScore(score, split);
    }
    best.resistance = Inverse(best.score);
  }

  int count_;
  std::vector<Result> results_;
};

// The same choice line by line, for blocks in which looking at every range would take too long.
std::vector<CJXQDFLR_IntRange> LeastResistance(const RecordTable& records) {
  const int count = records.LineCount();
  std::vector<int> ends(count);
  std::vector<float> resistance(count + 1, 0.0f);  // of all from a line on
  for (int first = count - 1; first >= 0; --first) {
    ends[first] = first + 1;
    resistance[first] = kNaN;
    records.ForEachFrom(first, [&](int end, const CJXQDFLR_TBPRecord& record) {
      const float total = Inverse(record.score) + resistance[end];
      if (!(total > resistance[first])) {
        resistance[first] = total;
        ends[first] = end;
      }
    });
    if (std::isnan(resistance[first])) resistance[first] = resistance[first + 1];
  }

  std::vector<CJXQDFLR_IntRange> parts;
  for (int first = 0; first < count; first = ends[first]) parts.push_back({first, ends[first]});
  return parts;
}

}  // namespace

CJXQDFLR_IntRange FontGroupFrom(const CJXQDFLR_TextBlockProcessorState& block, int first_line) {
  const auto may_follow = [&](int line) {
    return block.lines[line - 1]
        ->font_size_range.Intersection(block.lines[line]->font_size_range)
        .HasLength();
  };
  const int furthest = std::min(first_line + kLongestGroup, block.StateGetItemCount());
  int end = first_line + 1;
  while (end < furthest && may_follow(end)) ++end;
  return {first_line, end};
}

std::vector<CJXQDFLR_IntRange> ChooseBestSegmentation(const RecordTable& records) {
  if (records.LineCount() > kLongestGroup) return LeastResistance(records);
  std::vector<CJXQDFLR_IntRange> parts;
  if (records.LineCount() > 0) BestResults(records).Collect({0, records.LineCount()}, parts);
  return parts;
}

}  // namespace layout
