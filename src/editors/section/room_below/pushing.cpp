/*
 * Works out how far the neighbours of a growing text have to go down. The constructor sorts out
 * the surroundings once: it joins pieces of lines, finds numbers and decides whether the text
 * stands in a row. Push then walks from top to bottom, carrying the push that remains and the span
 * covered so far; both change with what moves, so the order given to it matters. Nothing moves
 * here: the result is a list of distances, indexed like the neighbours.
 */
#include "editors/section/room_below/pushing.h"

#include <algorithm>
#include <cmath>

#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/surroundings.h"

namespace editors {

// Below a share of 1, gaps give way in proportion: with a least of 12 and a share of 0.5, a gap of
// 20 keeps 16. At 1 they may go down to `least`, and above the foot to half of that, held between
// 6 and 12. An overlap, which is a negative gap, comes back unchanged.
float Shrinking::Keep(float gap, bool is_above_foot) const {
  if (share < 1) return is_above_foot ? std::min(gap, kUsualGap) : gap - share * std::max(gap - least, 0.0f);
  const float above_foot = std::clamp(least / 2, kLeastGapAboveFoot, kUsualGap);
  return std::min({gap, least, is_above_foot ? above_foot : least});
}

Pushing::Pushing(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours, size_t text_count,
                 float line_height)
    : text_(text),
      neighbours_(JoinPiecesOfLines(neighbours)),
      text_count_(text_count),
      line_height_(line_height),
      usual_line_height_(line_height),
      is_number_(FindNumbers(text, neighbours, text_count)) {
  constexpr float kTallestCell = 80;  // else paragraphs of two columns happen to be level
  const auto is_beside = [&](const CJXQ_FloatRect& next) {
    // Justified paragraphs are as wide as their columns, and may end level in both.
    const bool is_column =
        text.Height() > kTallestLine && std::abs(next.Width() - text.Width()) < kSameHeight;
    return AreInOneRow(next, text) && std::abs(next.bottom - text.bottom) < kSameHeight && !is_column;
  };
  const std::span<const CJXQ_FloatRect> texts = neighbours.first(text_count);
  const bool goes_on_in_rows = GoesOnInRows(text, texts);
  if (goes_on_in_rows) line_height_ = kAnyHeight;  // the label of a row may have several lines
  is_in_row_ = text.Height() < kTallestCell && std::ranges::any_of(texts, is_beside) &&
               (text.Height() <= kTallestLine || goes_on_in_rows);
  if (is_in_row_ && !goes_on_in_rows) column_ = ColumnOfRow(text, neighbours, text_count);
}

std::vector<float> Pushing::Push(float growth, std::span<const size_t> order, const Shrinking& gaps) const {
  std::vector<float> distances(neighbours_.size());
  float push = growth, left = text_.left, right = text_.right, bottom = text_.bottom;
  const auto is_in_the_way = [&](size_t other) {
    const CJXQ_FloatRect& rect = neighbours_[other];
    return SharedWidth(rect, left, right) >= std::min(kTouching, rect.Width() / 2);
  };
  std::vector<size_t> passed;
  for (size_t k = 0; k < order.size(); ++k) {
    const size_t i = order[k];
    const CJXQ_FloatRect& next = neighbours_[i];
    const bool is_in_row = is_in_row_ && column_.Holds(next);
    if (!is_number_[i] && !is_in_the_way(i) &&
        !(is_in_row && std::ranges::any_of(RowOf(order, k), is_in_the_way))) {
      passed.push_back(i);
      continue;
    }
    const float gap = bottom - next.top, kept = gaps.Keep(gap, IsFoot(next, gaps.foot));
    // Enough white space is left without moving this one, so the walk ends, and only labels can
    // still be taken along below.
    if (gap - push >= std::min(kept, gaps.enough)) break;
    // Gaps are measured between the places from before the push. With a push of 14, a gap of 20
    // that keeps 12 gives up 8, so what follows moves by 6.
    push -= gap - kept;
    if (push <= 0) break;
    // What follows a wide table or picture has to make room for all of that.
    const auto move = [&](size_t moved) {
      const CJXQ_FloatRect& rect = neighbours_[moved];
      const bool widens = rect.left < left || rect.right > right;
      distances[moved] = push;
      left = std::min(left, rect.left);
      right = std::max(right, rect.right);
      bottom = std::min(bottom, rect.bottom);
      return widens;
    };
    // The outer rules of a table begin beside the text, and above the rule that joins them.
    const auto goes_along = [&](size_t other) {
      return neighbours_[other].bottom < next.top - kTouching && is_in_the_way(other);
    };
    if (!move(i)) continue;
    // Each move may widen the span and so bring others into the way. The search therefore starts
    // anew after each, and ends because what has moved is erased.
    for (auto found = std::ranges::find_if(passed, goes_along); found != passed.end();
         found = std::ranges::find_if(passed, goes_along)) {
      move(*found);
      passed.erase(found);
    }
  }
  TakeLabelsAlong(neighbours_, text_count_, order, line_height_, usual_line_height_, distances);
  return distances;
}

bool Pushing::IsFoot(const CJXQ_FloatRect& rect, float foot) const {
  return rect.top < foot && text_.bottom > foot && rect.Height() < kTallestLine;
}

// As the order goes from top to bottom, level neighbours lie around `k`, and each walk stops at
// the first that is not level. A path gets an empty row.
std::vector<size_t> Pushing::RowOf(std::span<const size_t> order, size_t k) const {
  std::vector<size_t> row;
  if (order[k] >= text_count_) return row;
  const CJXQ_FloatRect& text = neighbours_[order[k]];
  const auto is_level = [&](size_t other) {
    return std::abs(neighbours_[order[other]].top - text.top) < std::max(kSameHeight, text.Height() / 2);
  };
  for (size_t i = k; i > 0 && is_level(i - 1); --i) row.push_back(order[i - 1]);
  for (size_t i = k + 1; i < order.size() && is_level(i); ++i) row.push_back(order[i]);
  std::erase_if(row,
                [&](size_t other) { return other >= text_count_ || !AreInOneRow(neighbours_[other], text); });
  return row;
}

}  // namespace editors
