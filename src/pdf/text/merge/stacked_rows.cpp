#include "pdf/text/merge/stacked_rows.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <optional>

#include "pdf/text/merge/merge_geometry.h"

namespace pdf {

namespace {

// The words of a row that stand on one baseline.
struct Words {
  float baseline = 0, font_size = 0;
  float width = 0;  // without the gaps between them
  CJXQ_FloatRect ink;
};

struct Stack {
  Words upper, lower;
};

std::vector<Words> GroupByBaseline(const TextGroup& texts) {
  std::map<int, Words, std::greater<>> groups;  // from top to bottom
  for (const auto& text : texts) {
    if (text->vertical || text->ink_box.IsEmpty()) continue;
    const float baseline = text->upright_matrix.f;
    Words& words = groups[base::RoundToInt(baseline)];
    words.ink = words.width == 0 ? text->ink_box : United(words.ink, text->ink_box);
    words.baseline = baseline;
    words.font_size = std::max(words.font_size, text->font_size);
    words.width += text->ink_box.Width();
  }
  std::vector<Words> all;
  for (const auto& [place, words] : groups) all.push_back(words);
  return all;
}

std::optional<Stack> FindStack(const TextGroup& texts) {
  constexpr float kLeastDistance = 0.75f;  // between two baselines, in font sizes; scripts are nearer
  constexpr float kLeastWidth = 8;         // in font sizes; the rows of most fractions are shorter
  constexpr float kLeastDensity = 0.6f;    // of the words in their row; matrices have wide gaps
  std::vector<Words> groups = GroupByBaseline(texts);
  std::erase_if(groups, [](const Words& words) {
    return words.width < kLeastWidth * words.font_size || words.width < kLeastDensity * words.ink.Width();
  });
  for (auto upper = groups.begin(); upper != groups.end(); ++upper) {
    const auto lower = std::find_if(upper + 1, groups.end(), [&](const Words& words) {
      return upper->baseline - words.baseline >
                 kLeastDistance * std::min(upper->font_size, words.font_size) &&
             !upper->ink.VerticalOverlapAtLeast(words.ink, kLeastInkOverlap) &&
             HorizontalGap(upper->ink, words.ink) < 0;
    });
    if (lower != groups.end()) return Stack{*upper, *lower};
  }
  return std::nullopt;
}

}  // namespace

std::vector<TextGroup> PartStackedRows(TextGroup row) {
  std::vector<TextGroup> rows;
  while (const std::optional<Stack> stack = FindStack(row)) {
    const float middle = (stack->upper.baseline + stack->lower.baseline) / 2;
    const auto is_upper = [&](const auto& text) {
      return text->upright_matrix.f > middle || text->ink_box.right <= stack->lower.ink.left;
    };
    const auto lower = std::ranges::stable_partition(row, is_upper);
    rows.emplace_back(row.begin(), lower.begin());
    row.erase(row.begin(), lower.begin());
  }
  rows.push_back(std::move(row));
  return rows;
}

}  // namespace pdf
