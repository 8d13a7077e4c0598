/*
 * Splits rows of text where a gap recurs at the same place in nearby rows. GapsOf collects
 * candidates from each row, CutAtGutters keeps those with enough similar gaps close by, and the
 * rows are then moved piecewise into the result. Rows must not be empty, and their records should
 * run from left to right.
 */
#include "pdf/text/merge/gutters.h"

#include <algorithm>
#include <iterator>

namespace {

// In font sizes.
constexpr float kLeastGutter = 0.6f;
constexpr float kLeastColumn = 8;
constexpr float kNearRows = 8;

constexpr int kRowsAlike = 2;  // besides the one in question

struct Gap {
  float left, right;
  float baseline, font_size;
  size_t row, object;  // that the gap is before
};

std::vector<Gap> GapsOf(const std::vector<pdf::TextGroup>& rows) {
  std::vector<Gap> gaps;
  for (size_t i = 0; i < rows.size(); ++i) {
    const pdf::TextGroup& row = rows[i];
    const float end = row.back()->ink_box.right;
    float right = row[0]->ink_box.right;
    for (size_t k = 1; k < row.size(); ++k) {
      const CJXQ_FloatRect& next = row[k]->ink_box;
      const float size = row[k]->font_size;
      // At font size 10 the gap must be wider than 6, with more than 80 of the row on either side
      // of it.
      if (next.left - right > kLeastGutter * size && right - row[0]->ink_box.left > kLeastColumn * size &&
          end - next.left > kLeastColumn * size)
        gaps.push_back({right, next.left, row[k]->upright_matrix.f, size, i, k});
      right = std::max(right, next.right);
    }
  }
  return gaps;
}

}  // namespace

std::vector<pdf::TextGroup> pdf::CutAtGutters(std::vector<TextGroup> rows) {
  std::vector<Gap> gaps = GapsOf(rows);
  const auto is_alike = [](const Gap& a, const Gap& b) {
    return a.row != b.row &&
           std::min(a.right, b.right) - std::max(a.left, b.left) > kLeastGutter * a.font_size;
  };
  std::ranges::sort(gaps, {}, &Gap::baseline);
  std::vector<std::vector<size_t>> cuts(rows.size());
  auto first = gaps.begin();
  for (const Gap& gap : gaps) {
    // Gaps are sorted by baseline, so the window only moves forward. It stops at the gap itself at
    // the latest, where the difference is 0.
    const float reach = kNearRows * gap.font_size;
    while (gap.baseline - first->baseline > reach) ++first;
    int alike = 0;
    for (auto other = first;
         other != gaps.end() && other->baseline - gap.baseline <= reach && alike < kRowsAlike; ++other)
      alike += is_alike(gap, *other);
    if (alike == kRowsAlike) cuts[gap.row].push_back(gap.object);
  }

  std::vector<TextGroup> pieces;
  for (size_t i = 0; i < rows.size(); ++i) {
    std::ranges::sort(cuts[i]);
    // The row's size closes the last piece: cuts at 3 and 7 in a row of 10 give records 0-2, 3-6
    // and 7-9. A row without cuts stays whole.
    cuts[i].push_back(rows[i].size());
    auto begin = std::make_move_iterator(rows[i].begin());
    for (size_t done = 0; const size_t cut : cuts[i]) {
      const auto end = begin + static_cast<ptrdiff_t>(cut - done);
      pieces.emplace_back(begin, end);
      begin = end;
      done = cut;
    }
  }
  return pieces;
}
