#include "editors/section/room_below/moving_together.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <utility>

#include "editors/section/drawn_table.h"
#include "editors/section/room_below/box_relations.h"

namespace editors {
namespace {

// For their height: rules, and words that run upwards, are no labels.
constexpr float kNarrow = 0.3f;

// A bullet, number or box to tick that stands before the first line of a text. Where a line has a known
// height, labels have one, or are a large figure.
bool IsLabelOf(const CJXQ_FloatRect& label, const CJXQ_FloatRect& text, float line_height) {
  constexpr float kWidest = 3, kFarthest = 6, kSameLine = 0.4f;  // in heights of the label
  constexpr float kLeastRatio = 2;  // of the widths; texts of two columns are as wide
  constexpr float kSeveralLines = 1.7f, kWidestFigure = 0.8f;
  const float height = label.Height();
  const bool is_figure = label.Width() > kNarrow * height && label.Width() < kWidestFigure * height;
  if (height > kSeveralLines * line_height && !is_figure) return false;
  return label.Width() < kWidest * height && label.Width() * kLeastRatio < text.Width() &&
         label.right <= text.left + kTouching && text.left - label.left < kFarthest * height &&
         std::abs(label.top - text.top) < kSameLine * height;
}

// Small bullets stand at half the height of their line.
bool IsSmallBulletOf(const CJXQ_FloatRect& bullet, const CJXQ_FloatRect& text, float line_height) {
  constexpr float kLargest = 0.6f, kLongest = 1.5f, kFarthest = 2;  // the last in line heights
  return line_height < kAnyHeight && bullet.Height() < kLargest * line_height &&
         bullet.Width() < kLongest * bullet.Height() && bullet.right <= text.left &&
         text.left - bullet.left < kFarthest * line_height && bullet.top <= text.top &&
         bullet.bottom > text.top - line_height;
}

// An empty box to tick beside any line of a text: forms have several lines of choices. It may be larger and
// stand higher than the line.
bool IsTickBoxOf(const CJXQ_FloatRect& box, const CJXQ_FloatRect& text, float line_height) {
  constexpr float kSmallest = 0.6f, kLargest = 2, kFarthest = 1.5f;  // in line heights
  constexpr float kSquare = 1, kLeastOverlap = 0.5f;
  const float overlap = std::min(box.top, text.top) - std::max(box.bottom, text.bottom);
  const bool is_beside_line = box.Center().y < text.top && box.Center().y > text.bottom;
  return std::abs(box.Width() - box.Height()) < kSquare && box.Height() > kSmallest * line_height &&
         box.Height() < kLargest * line_height && box.right <= text.left &&
         text.left - box.right < kFarthest * line_height &&
         (is_beside_line || overlap > kLeastOverlap * std::min(box.Height(), text.Height()));
}

// A label of text that runs to the left.
bool IsBulletBehind(const CJXQ_FloatRect& bullet, const CJXQ_FloatRect& text, float line_height) {
  constexpr float kFarthest = 3;  // in heights of the bullet
  const auto mirrored = [](const CJXQ_FloatRect& rect) {
    return CJXQ_FloatRect{-rect.right, -rect.left, rect.bottom, rect.top};
  };
  return bullet.left - text.right < kFarthest * bullet.Height() &&
         IsLabelOf(mirrored(bullet), mirrored(text), line_height);
}

// A price belongs to the goods before it in its row rather than to a text in the next column.
bool IsPriceBefore(const CJXQ_FloatRect& number, const CJXQ_FloatRect& text,
                   std::span<const CJXQ_FloatRect> texts) {
  constexpr float kColumnGap = 2, kShortestWord = 2;  // in heights
  const auto are_its_goods = [&](const CJXQ_FloatRect& goods) {
    return goods.right <= number.left + kTouching && goods.Width() > kShortestWord * goods.Height() &&
           AreInOneRow(goods, number);
  };
  return number.Width() > number.Height() && text.left - number.right > kColumnGap * number.Height() &&
         std::ranges::any_of(texts, are_its_goods);
}

// Whether a line leads to a text, or to the frame around it, as from a note to its place in a drawing.
bool LeadsTo(const CJXQ_FloatRect& line, const CJXQ_FloatRect& text) {
  constexpr float kWidestMargin = 18;
  const float y = line.Center().y, gap = std::max(line.left - text.right, text.left - line.right);
  return line.Height() < kThickestRule && line.Width() > kThickestRule && y < text.top && y > text.bottom &&
         gap > -kTouching && gap < kWidestMargin;
}

// Texts in another column of running text are wider than the numbers beside an entry.
bool IsShort(const CJXQ_FloatRect& number, const CJXQ_FloatRect& entry) {
  constexpr float kWidest = 0.5f;       // of the entry
  constexpr float kAlwaysShort = 5.5f;  // in its heights, beside short entries; "$1,299.00" fits
  return number.Width() < std::max(kWidest * entry.Width(), kAlwaysShort * number.Height());
}

// Whether a number stands in a row with an entry: on its first or last line, or, if it is short, anywhere
// beside several lines.
bool IsBeside(const CJXQ_FloatRect& number, const CJXQ_FloatRect& entry) {
  constexpr float kSeveralLines = 1.5f;  // in heights of the number
  // Paragraphs of two columns are level here and there.
  if (std::min(number.Height(), entry.Height()) > kTallestLine) return false;
  if (AreInOneRow(number, entry) || std::abs(number.bottom - entry.bottom) < kSameHeight) return true;
  const float y = number.Center().y;
  return entry.Height() > kSeveralLines * number.Height() && y < entry.top && y > entry.bottom &&
         IsShort(number, entry);
}

// Whether a short number stands a little off the only line of an entry. Much larger signs, as beside the
// codes of a font's characters, are no numbers.
bool IsOffLineOf(const CJXQ_FloatRect& number, const CJXQ_FloatRect& entry) {
  constexpr float kFarthest = 3.2f, kTallest = 1.5f;  // the second in heights of the entry
  return entry.Height() <= kTallestLine && number.Height() < kTallest * entry.Height() &&
         std::abs(number.Center().y - entry.Center().y) < kFarthest && IsShort(number, entry);
}

// Numbers stand equally far off the lines of their entries, but the lines of two columns drift apart. `rows`
// are entries and what stands beside them. Texts of different heights say nothing: a number may stand at any
// line of its entry.
bool AreLevelByChance(std::span<const CJXQ_FloatRect> texts, const std::map<size_t, size_t>& rows,
                      const CJXQ_FloatRect& text) {
  float least = kAnyHeight, most = -kAnyHeight;
  for (const auto& [entry, number] : rows) {
    const CJXQ_FloatRect &own = texts[number], &other = texts[entry];
    if (!IsBelow(own, text) || std::abs(own.Height() - other.Height()) >= kSameHeight) continue;
    least = std::min(least, own.Center().y - other.Center().y);
    most = std::max(most, own.Center().y - other.Center().y);
  }
  return most - least >= kSameHeight;
}

}  // namespace

std::vector<CJXQ_FloatRect> JoinPiecesOfLines(std::span<const CJXQ_FloatRect> neighbours) {
  constexpr float kSameLevel = 0.5f, kGap = 2;
  constexpr float kThickestBorder = 6.2f;  // that word processors offer, and a little more
  std::vector<CJXQ_FloatRect> joined(neighbours.begin(), neighbours.end());
  std::vector<size_t> pieces;
  for (size_t i = 0; i < neighbours.size(); ++i) {
    if (neighbours[i].Height() < kThickestBorder) pieces.push_back(i);
  }
  std::ranges::sort(pieces, {}, [&](size_t i) {
    return std::pair(std::round(neighbours[i].Center().y), neighbours[i].left);
  });
  for (size_t begin = 0, end = 0; begin < pieces.size(); begin = end) {
    CJXQ_FloatRect line = neighbours[pieces[begin]];
    for (end = begin + 1; end < pieces.size(); ++end) {
      const CJXQ_FloatRect& next = neighbours[pieces[end]];
      // Where the rounded level differs, the next piece may begin a line of its own further left.
      if (std::abs(next.Center().y - line.Center().y) > kSameLevel || next.left > line.right + kGap ||
          next.left < line.left)
        break;
      line.right = std::max(line.right, next.right);
    }
    for (size_t k = begin; k < end; ++k) {
      joined[pieces[k]].left = line.left;
      joined[pieces[k]].right = line.right;
    }
  }
  return joined;
}

bool GoesOnInRows(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> texts) {
  return std::ranges::none_of(texts, [&](const CJXQ_FloatRect& next) {
    if (!IsBelow(next, text) || SharedWidth(next, text.left, text.right) <= kTouching) return false;
    const auto is_beside = [&](const CJXQ_FloatRect& other) {
      return SharedWidth(other, next.left, next.right) <= 0 && other.bottom < next.top &&
             other.top > next.bottom;
    };
    const auto is_in_row = [&](const CJXQ_FloatRect& other) {
      return is_beside(other) && AreInOneRow(other, next);
    };
    return std::ranges::any_of(texts, is_beside) && std::ranges::none_of(texts, is_in_row);
  });
}

bool PageColumn::Holds(const CJXQ_FloatRect& rect) const { return SharedWidth(rect, left, right) > 0; }

// Menus and price lists may have two columns of goods and prices on a page, whose lines are level here and
// there. Headings and descriptions reach from the goods to their prices, but not into the other column, and
// there lines stand between those of this one. Where that is not so, all of a row is in one column.
PageColumn ColumnOfRow(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours,
                       size_t text_count) {
  constexpr float kFarthest = 10, kFarthestJoint = 5;  // in heights of the text
  const std::span<const CJXQ_FloatRect> texts = neighbours.first(text_count);
  const auto is_far = [&](const CJXQ_FloatRect& joint) {
    return std::max(joint.bottom - text.top, text.bottom - joint.top) > kFarthestJoint * text.Height();
  };
  PageColumn column = {text.left, text.right};
  for (const CJXQ_FloatRect& other : texts) {
    if (!AreInOneRow(other, text)) continue;
    for (const CJXQ_FloatRect& joint : neighbours) {
      const bool is_behind_text = joint.bottom < text.Center().y && joint.top > text.Center().y;
      if (joint.Height() < kThickestRule || is_behind_text || is_far(joint) ||
          SharedWidth(joint, text.left, text.right) <= kTouching ||
          SharedWidth(joint, other.left, other.right) <= kTouching)
        continue;
      column.left = std::min(column.left, joint.left);
      column.right = std::max(column.right, joint.right);
    }
  }
  const auto is_in_column = [&](const CJXQ_FloatRect& other) { return column.Holds(other); };
  const auto stands_between_lines = [&](const CJXQ_FloatRect& other) {
    const bool is_close = other.top < text.bottom && other.top > text.bottom - kFarthest * text.Height();
    const auto is_beside = [&](const CJXQ_FloatRect& own) {
      return is_in_column(own) && own.bottom < other.top && own.top > other.bottom;
    };
    const auto is_in_row = [&](const CJXQ_FloatRect& own) {
      return is_in_column(own) && AreInOneRow(own, other);
    };
    return is_close && !is_in_column(other) && std::ranges::any_of(texts, is_beside) &&
           std::ranges::none_of(texts, is_in_row);
  };
  const bool has_joint = column.left < text.left || column.right > text.right;
  return has_joint && std::ranges::any_of(texts, stands_between_lines) ? column : PageColumn();
}

void TakeLabelsAlong(std::span<const CJXQ_FloatRect> neighbours, size_t text_count,
                     std::span<const size_t> order, float label_height, float line_height,
                     std::vector<float>& distances) {
  std::vector<size_t> upright;  // rules and narrow frames
  for (size_t i = text_count; i < neighbours.size(); ++i)
    if (neighbours[i].Width() < kNarrow * neighbours[i].Height()) upright.push_back(i);
  const auto are_parted = [&](const CJXQ_FloatRect& label, const CJXQ_FloatRect& text) {
    return std::ranges::any_of(upright, [&](size_t i) {
      const CJXQ_FloatRect& rule = neighbours[i];
      return rule.left >= label.right && rule.right <= text.left && rule.bottom < label.Center().y &&
             rule.top > label.Center().y;
    });
  };
  // Each label is held against the texts at its height only.
  std::vector<std::pair<float, size_t>> tops;  // of texts, with their places in `order`
  float tallest = line_height < kAnyHeight ? line_height : 0;
  for (size_t k = 0; k < order.size(); ++k) {
    if (order[k] >= text_count || std::isnan(neighbours[order[k]].top)) continue;
    tops.emplace_back(neighbours[order[k]].top, k);
    tallest = std::max(tallest, neighbours[order[k]].Height());
  }
  std::ranges::sort(tops);
  const auto moved_beside = [&](const CJXQ_FloatRect& label) {
    std::vector<size_t> places;
    const float highest = label.top + std::max(tallest, label.Height());
    for (auto top = std::ranges::lower_bound(tops, std::pair(label.bottom, size_t{0}));
         top != tops.end() && top->first <= highest; ++top)
      if (distances[order[top->second]] > 0) places.push_back(top->second);
    std::ranges::sort(places);
    return places;
  };
  for (const size_t label : order) {
    const CJXQ_FloatRect& box = neighbours[label];
    if (distances[label] > 0 || (label >= text_count && box.Width() < kNarrow * box.Height())) continue;
    const std::vector<size_t> places = moved_beside(box);
    if (places.empty()) continue;
    const auto is_before = [&](const CJXQ_FloatRect& text) {
      return IsLabelOf(box, text, label_height) || IsSmallBulletOf(box, text, line_height);
    };
    const auto is_within = [&](const CJXQ_FloatRect& text) {
      return box.ContainsPoint(text.Center().x, text.Center().y);
    };
    const bool is_drawn = label >= text_count;
    const std::span<const CJXQ_FloatRect> texts = neighbours.first(text_count);
    const auto place = std::ranges::find_if(places, [&](size_t k) {
      const CJXQ_FloatRect& text = neighbours[order[k]];
      return (is_before(text) ||
              (is_drawn && IsTickBoxOf(box, text, line_height) && std::ranges::none_of(texts, is_within)) ||
              (is_drawn && IsBulletBehind(box, text, line_height) &&
               std::ranges::none_of(texts, is_before))) &&
             !are_parted(box, text);
    });
    if (place == places.end() || (!is_drawn && IsPriceBefore(box, neighbours[order[*place]], texts)))
      continue;
    distances[label] = distances[order[*place]];
  }
}

std::vector<bool> FindNumbers(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours,
                              size_t text_count) {
  constexpr size_t kFewest = 3;
  std::vector<CJXQ_FloatRect> texts(neighbours.begin(), neighbours.begin() + text_count);
  texts.push_back(text);
  std::vector<size_t> entries, others, strangers;
  for (size_t i = 0; i < texts.size(); ++i) {
    const bool is_entry = SharedWidth(texts[i], text.left, text.right) > kTouching;
    if (std::isfinite(texts[i].Width())) (is_entry ? entries : others).push_back(i);
  }
  // The widest numbers may reach into the next column.
  std::ranges::sort(others, {}, [&](size_t i) { return texts[i].Width(); });
  std::vector<size_t> entry_of(texts.size());
  for (const size_t i : others) {
    auto entry = std::ranges::find_if(entries, [&](size_t k) { return IsBeside(texts[i], texts[k]); });
    if (entry == entries.end())
      entry = std::ranges::find_if(entries, [&](size_t k) { return IsOffLineOf(texts[i], texts[k]); });
    if (entry == entries.end()) strangers.push_back(i);
    entry_of[i] = entry == entries.end() ? i : *entry;
  }
  const auto belongs_to_stranger = [&](const CJXQ_FloatRect& number) {  // an entry of another column
    return std::ranges::any_of(strangers, [&](size_t i) {
      return AreInOneRow(texts[i], number) &&
             SharedWidth(texts[i], std::min(text.left, number.left), std::max(text.right, number.right)) > 0;
    });
  };
  const auto is_long = [&](const auto& row) { return !IsShort(texts[row.second], texts[row.first]); };
  const auto is_paragraph = [&](const auto& row) {  // beside several lines
    constexpr float kBeside = 6;
    const CJXQ_FloatRect& own = texts[row.second];
    const auto is_beside = [&](size_t k) {
      const bool is_other_cell = k != row.first && AreInOneRow(texts[k], texts[row.first]);
      return !is_other_cell &&
             std::min(own.top, texts[k].top) - std::max(own.bottom, texts[k].bottom) > kBeside;
    };
    return is_long(row) && std::ranges::count_if(entries, is_beside) > 2;
  };

  std::vector<bool> result(neighbours.size()), is_asked(texts.size());
  // All lines of a column of numbers stand beside entries, and none beside the same one. Above the text may
  // be others, as headings of sections, and below the numbers a total. Names and other long texts may stand
  // in such a column as well, but if most are long, with headings between them, it is one of running text.
  // Prices most of which stand beside other goods belong to those.
  for (const size_t first : others) {
    if (is_asked[first]) continue;
    const CJXQ_FloatRect& column = texts[first];
    std::map<size_t, size_t> rows;  // entries and their numbers
    std::vector<size_t> rest;
    float lowest = kAnyHeight, highest = -kAnyHeight;
    for (const size_t i : others) {
      const CJXQ_FloatRect& number = texts[i];
      if (SharedWidth(number, column.left, column.right) <= kTouching) continue;
      is_asked[i] = true;
      if (belongs_to_stranger(number) || !rows.emplace(entry_of[i], i).second) {
        rest.push_back(i);
        continue;
      }
      lowest = std::min(lowest, number.bottom);
      highest = std::max(highest, number.top);
    }
    const bool may_be_text = 2 * std::ranges::count_if(rows, is_long) > std::ssize(rows);
    const auto is_heading_or_total = [&](size_t i) {
      const bool is_aligned = std::abs(texts[i].right - column.right) < kTouching;
      return texts[i].top >= (may_be_text ? std::max(highest, text.top) : text.top) ||
             (texts[i].top <= lowest && is_aligned);
    };
    const auto has_own_goods = [&](size_t i) {
      return std::ranges::any_of(texts, [&](const CJXQ_FloatRect& other) {
        return &other != &texts[i] && AreInOneRow(other, texts[i]);
      });
    };
    if (rows.size() < kFewest || !std::ranges::all_of(rest, is_heading_or_total) ||
        (may_be_text && std::ranges::any_of(rows, is_paragraph)) || AreLevelByChance(texts, rows, text) ||
        std::ranges::count_if(rest, has_own_goods) > std::ssize(rows))
      continue;
    for (const auto& [entry, number] : rows) result[number] = true;
  }
  return result;
}

bool PartsNeighbours(std::span<const CJXQ_FloatRect> neighbours, std::span<const size_t> below,
                     std::span<const float> distances) {
  const auto are_parted = [&](size_t moved, size_t other) {
    const CJXQ_FloatRect &rect = neighbours[moved], &above = neighbours[other];
    return (distances[other] != distances[moved] && (AreInOneRow(rect, above) || LeadsTo(above, rect))) ||
           (distances[other] < distances[moved] && !above.IsEmpty() && IsBelow(rect, above) &&
            SharedWidth(rect, above.left, above.right) > kTouching);
  };
  const auto differs = [&](size_t i) { return distances[i] != distances[below.front()]; };
  if (std::ranges::none_of(below, differs)) return false;
  return std::ranges::any_of(below, [&](size_t i) {
    return distances[i] > 0 && std::ranges::any_of(below, [&](size_t other) { return are_parted(i, other); });
  });
}

}  // namespace editors
