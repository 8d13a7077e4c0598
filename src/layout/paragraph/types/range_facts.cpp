/*
 * Measures ranges of lines and answers questions about their height, spacing and shape. Measure
 * keeps running sums for the current range, while the least mean height and the notes belong to
 * the whole block and outlast a change of range. The functions at the end judge whether lines read
 * like a sentence or are filled like running text.
 */
#include "layout/paragraph/types/range_facts.h"

#include "layout/paragraph/types/line_break.h"

namespace layout {

void RangeFacts::Measure(CJXQDFLR_IntRange range) {
  const bool has_grown = range.begin == lines.begin && range.end >= lines.end;
  if (!has_grown) {
    lines = {range.begin, range.begin};
    height_sum_ = gap_sum_ = 0;
  }
  for (; lines.end < range.end; ++lines.end) {
    height_sum_ += At(lines.end).line_height;
    // The gap before the first line lies outside the range. Thus n lines have n - 1 gaps, which is
    // the divisor below.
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
  // With a block mean gap of 6 and a mean height of 12, lines at a mean gap of 2 are closer by 4,
  // which exceeds 3.6 and earns the bonus; at a gap of 3 they get nothing.
  const float closer = block.block_mean_line_gap - mean_gap;
  const bool are_close =
      Count() > 1 && !IsWholeBlock() && closer > kClearlyCloser * block.block_mean_line_height;
  return are_close ? kBonus : 0;
}

// A mean cannot fall below the smallest line height of the block. Measured on the first call and
// then kept, so line heights must not change afterwards.
float RangeFacts::LeastMeanHeight() const {
  constexpr float kRounding = 0.99f;  // of a sum over many lines
  if (!least_mean_height_) {
    least_mean_height_ = kRounding * block.SmallestLineHeight({0, block.StateGetItemCount()});
  }
  return *least_mean_height_;
}

// Lists of rules are told apart by address. A call with a new list may move the stored vectors, so
// a reference from an earlier call must not be kept across it.
std::vector<uint32_t>& RangeFacts::NotesOf(const void* rules) const {
  auto found = std::ranges::find(notes_, rules, &std::pair<const void*, std::vector<uint32_t>>::first);
  if (found == notes_.end()) {
    notes_.emplace_back(rules, std::vector<uint32_t>(block.lines.size(), kNothingNoted));
    found = notes_.end() - 1;
  }
  return found->second;
}

// Five blanks are enough when there is a comma, but not without one. Either way the last line must
// end in a full stop.
bool IsLongSentence(const CJXQDFLR_TextBlockProcessorState& block, CJXQDFLR_IntRange lines) {
  constexpr int kFewestBlanks = 8, kFewestWithComma = 4;
  const CJXQDFLR_StatisticLine* below = block.StateGetItem(lines.end);
  if (below && !below->is_emphasized && !below->HasLabels()) return false;  // it stands over its text
  int blanks = 0, commas = 0;
  for (int i = lines.begin; i < lines.end; ++i) {
    blanks += static_cast<int>(std::ranges::count(block.lines[i]->run_text, u' '));
    commas += static_cast<int>(std::ranges::count(block.lines[i]->run_text, u','));
  }
  return blanks >= (commas > 0 ? kFewestWithComma : kFewestBlanks) &&
         block.lines[lines.end - 1]->LastChar() == u'.';
}

// The last line counts for the longest but need not be filled. With a longest line of 200, the
// others need at least 140, and what they leave free must not exceed the room that the next line
// would have needed.
bool AreLinesFilled(const RangeFacts& range, float least_length) {
  constexpr int kFewestLines = 3;
  constexpr float kFilled = 0.7f;  // of the longest line
  if (range.Count() < kFewestLines) return false;
  float longest = 0;
  for (const auto& line : range.Lines()) longest = std::max(longest, range.block.LengthOf(line));
  if (longest < least_length * range.First().font_size) return false;
  for (int i = range.lines.begin + 1; i < range.lines.end; ++i) {
    const LineBreak b(range.block, i);
    if (b.LengthAbove() < kFilled * longest || longest - b.LengthAbove() > b.line.RoomNeededBehind(b.above))
      return false;
  }
  return true;
}

bool HasFilledCentredLines(const RangeFacts& range) {
  constexpr float kLongLine = 12;  // in font sizes
  const auto has_other_centre = [&](int i) {
    const LineBreak b(range.block, i);
    return !FloatNearlyEqual(range.block.frame.Along(b.above.bbox).Center(),
                             range.block.frame.Along(b.line.bbox).Center(), range.mean_height / 2);
  };
  return AreLinesFilled(range, kLongLine) &&
         std::ranges::none_of(std::views::iota(range.lines.begin + 1, range.lines.end), has_other_centre);
}

}  // namespace layout
