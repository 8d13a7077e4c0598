#pragma once

// What a whole range of lines tells. Recognisers ask about ranges that grow line by line, and then only the
// new line is measured.

#include <algorithm>
#include <ranges>

#include "layout/paragraph/text_block_state.h"

namespace layout {

class RangeFacts {
 public:
  using Line = CJXQDFLR_StatisticLine;

  explicit RangeFacts(const CJXQDFLR_TextBlockProcessorState& block) : block(block) {}

  // Must be called before anything is asked.
  void Measure(CJXQDFLR_IntRange range);

  const CJXQDFLR_TextBlockProcessorState& block;
  CJXQDFLR_IntRange lines;
  float mean_height = kNaN;  // of the lines
  float mean_gap = kNaN;     // overlaps count as 0; NaN for a single line

  Edition edition() const { return block.edition(); }
  int Count() const { return lines.Length(); }
  const Line& At(int index) const { return *block.lines[index]; }  // in the block
  const Line& First() const { return At(lines.begin); }
  const Line& Last() const { return At(lines.end - 1); }
  bool IsWholeBlock() const { return Count() == block.StateGetItemCount(); }

  auto Lines() const {
    return std::views::iota(lines.begin, lines.end) |
           std::views::transform([this](int index) -> const Line& { return At(index); });
  }
  // Returns what an item's score gains when its lines stand closer together than those of the block.
  float BonusForCloseLines() const;
  // The mean line height of no range of the block is smaller.
  float LeastMeanHeight() const;
  // What a list of rules has noted of each line of the block, for all ranges; kNothingNoted at first.
  static constexpr uint32_t kNothingNoted = ~0u;
  std::vector<uint32_t>& NotesOf(const void* rules) const;

  // `test` is a predicate or one of the line's flags.
  template <class Test>
  bool Any(Test test) const {
    return std::ranges::any_of(Lines(), test);
  }
  template <class Test>
  bool All(Test test) const {
    return std::ranges::all_of(Lines(), test);
  }
  template <class Test>
  int CountOf(Test test) const {
    return static_cast<int>(std::ranges::count_if(Lines(), test));
  }

 private:
  float height_sum_ = 0, gap_sum_ = 0;
  mutable std::optional<float> least_mean_height_;
  mutable std::vector<std::pair<const void*, std::vector<uint32_t>>> notes_;
};

// Returns whether the lines end a sentence that is too long for a heading.
bool IsLongSentence(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines);

// Returns whether each line but the last is filled up to the longest, as far as its words allow, and that one
// has `least_length` font sizes. Serves three lines or more.
bool AreLinesFilled(const RangeFacts& range, float least_length);
// The same for lines that all stand around one centre.
bool HasFilledCentredLines(const RangeFacts& range);

}  // namespace layout
