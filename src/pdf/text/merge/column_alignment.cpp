#include "pdf/text/merge/column_alignment.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/function_ref.h"

using enum pdf::BlockAlignment;

namespace {

// The lines of all blocks, by the rows that they stand in.
class Rows {
 public:
  explicit Rows(std::span<const TextBoxBlock> blocks) {
    for (const TextBoxBlock& block : blocks) {
      for (const TextBoxLine& line : block.lines) lines_.push_back({line.rect, &block});
    }
    std::ranges::sort(lines_, {}, &Line::Bottom);
  }

  // Returns whether another line stands beside this one, from a block that is accepted.
  bool HasNeighbour(const CJXQ_FloatRect& line, base::FunctionRef<bool(const TextBoxBlock&)> accept) const {
    constexpr float kSameRow = 0.1f;  // of a line's height
    const float reach = kSameRow * line.Height();
    for (auto it = std::ranges::lower_bound(lines_, line.bottom - reach, {}, &Line::Bottom);
         it != lines_.end() && it->Bottom() <= line.bottom + reach; ++it) {
      if ((it->rect.right < line.left || it->rect.left > line.right) && accept(*it->block)) return true;
    }
    return false;
  }

 private:
  struct Line {
    float Bottom() const { return rect.bottom; }

    CJXQ_FloatRect rect;
    const TextBoxBlock* block;
  };

  std::vector<Line> lines_;
};

// Numbers in the column of a table end at one place, and begin at several.
void AlignNumbers(std::vector<TextBoxBlock>& blocks) {
  constexpr float kSamePlace = 0.5f, kElsewhere = 1;
  constexpr float kFarAway = 6;  // in heights of the line
  const Rows rows(blocks);
  const auto is_before = [](const TextBoxBlock& block) {
    return [&block](const TextBoxBlock& other) { return other.rect.right < block.rect.left; };
  };
  std::vector<TextBoxBlock*> by_left;
  for (TextBoxBlock& block : blocks) {
    if (block.lines.size() == 1 && rows.HasNeighbour(block.rect, is_before(block))) by_left.push_back(&block);
  }
  using Edge = float CJXQ_FloatRect::*;
  const auto place_of = [](Edge edge) {
    return [edge](const TextBoxBlock* block) { return block->rect.*edge; };
  };
  constexpr Edge kLeft = &CJXQ_FloatRect::left, kRight = &CJXQ_FloatRect::right;
  std::vector<TextBoxBlock*> by_right = by_left;
  std::ranges::sort(by_left, {}, place_of(kLeft));
  std::ranges::sort(by_right, {}, place_of(kRight));

  // Whether a line nearby has this edge at the same place, and the other one elsewhere.
  const auto shares_only = [&](const CJXQ_FloatRect& rect, Edge edge, Edge other_edge,
                               std::span<TextBoxBlock* const> by_edge) {
    const auto first = std::ranges::lower_bound(by_edge, rect.*edge - kSamePlace, {}, place_of(edge));
    const auto last = std::ranges::upper_bound(by_edge, rect.*edge + kSamePlace, {}, place_of(edge));
    return std::any_of(first, last, [&](const TextBoxBlock* line) {
      return std::abs(line->rect.Center().y - rect.Center().y) < kFarAway * rect.Height() &&
             std::abs(line->rect.*other_edge - rect.*other_edge) > kElsewhere;
    });
  };
  for (TextBoxBlock* block : by_left) {
    if (shares_only(block->rect, kRight, kLeft, by_right) &&
        !shares_only(block->rect, kLeft, kRight, by_left))
      block->SetAlignment(Right);
  }
}

// Short lines of one width, such as the head of a column, are centred if the column below them is.
void AlignEvenLines(std::vector<TextBoxBlock>& blocks) {
  constexpr float kFontSizesPerTolerance = 7.5f;
  constexpr float kWidest = 10, kFarAway = 6;  // in font sizes and in heights of a line
  constexpr float kSamePlace = 0.5f;
  const auto is_same = [](float a, float b) { return std::abs(a - b) < kSamePlace; };
  for (TextBoxBlock& block : blocks) {
    const auto is_even = [&](const TextBoxLine& line) {
      const float tolerance = line.average_font_size / kFontSizesPerTolerance;
      return std::abs(line.rect.left - block.rect.left) < tolerance &&
             std::abs(line.rect.right - block.rect.right) < tolerance;
    };
    if (block.lines.size() < 2 || block.rect.Width() > kWidest * block.lines[0].average_font_size ||
        !std::ranges::all_of(block.lines, is_even))
      continue;
    int centred = 0, others = 0;
    const float reach = kFarAway * block.lines[0].rect.Height();
    for (const TextBoxBlock& other : blocks) {
      const CJXQ_FloatRect& rect = other.rect;
      const bool is_below = rect.top < block.rect.bottom + kSamePlace && rect.top > block.rect.bottom - reach;
      if (!is_below || rect.right < block.rect.left || rect.left > block.rect.right) continue;
      const bool is_centred = is_same(rect.Center().x, block.rect.Center().x);
      ++(is_centred && !is_same(rect.left, block.rect.left) ? centred : others);
    }
    if (centred > others) block.SetAlignment(Centred);
  }
}

}  // namespace

void pdf::AlignColumns(std::vector<TextBoxBlock>& blocks) {
  AlignNumbers(blocks);
  AlignEvenLines(blocks);
}
