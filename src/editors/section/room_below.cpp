#include "editors/section/room_below.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"

namespace editors {
namespace {

constexpr float kThickestBar = 8;  // of a frame that is drawn with pictures
constexpr float kLeastSide = 12;   // of any frame: shorter pieces may be those of a dotted line
constexpr float kTightLines = 6;   // how far the boxes of two lines may overlap
constexpr float kSharedWidth = 1;  // neighbouring columns may touch
constexpr float kLeastGapAboveFoot = 6;
constexpr float kWidestGap = 36;  // wider ones make room for what stands above them
constexpr float kUsualGap = 12;   // white space gives way down to this
constexpr float kLeastGap = 6;    // and to this on a full page

float SharedWidth(const CJXQ_FloatRect& rect, float left, float right) {
  return std::min(rect.right, right) - std::max(rect.left, left);
}

bool IsBelow(const CJXQ_FloatRect& next, const CJXQ_FloatRect& text) {
  return next.top <= std::min(text.bottom + kTightLines, text.Center().y) && next.Center().y < text.bottom;
}

// Whether one of the rules lies under `rect`, and above `y`.
bool IsRuleBetween(const CJXQ_FloatRect& rect, float y, std::span<const FixedRule> rules) {
  constexpr float kDescent = 2;  // letters may touch the rule below them
  return std::ranges::any_of(rules, [&](const FixedRule& rule) {
    return SharedWidth(rect, rule.left, rule.right) > kSharedWidth && rule.y < rect.bottom + kDescent &&
           rule.y > y;
  });
}

// How far down the box may reach.
float FloorOf(const CJXQ_FloatRect& rect, std::span<const FixedRule> rules, float floor) {
  for (const FixedRule& rule : rules) {
    if (SharedWidth(rect, rule.left, rule.right) > kSharedWidth && rule.y < rect.Center().y)
      floor = std::max(floor, std::min(rule.y, rect.bottom));
  }
  return floor;
}

// Pieces of one line across the page move together: each gets the width of them all. Word processors draw the
// corners of a frame as pieces of their own.
std::vector<CJXQ_FloatRect> JoinPiecesOfLines(std::span<const CJXQ_FloatRect> neighbours) {
  constexpr float kSameLevel = 0.5f, kGap = 2;
  std::vector<CJXQ_FloatRect> joined(neighbours.begin(), neighbours.end());
  std::vector<size_t> pieces;
  for (size_t i = 0; i < neighbours.size(); ++i) {
    if (neighbours[i].Height() < kThickestRule) pieces.push_back(i);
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

// Texts of one row stand on one line; accents and fonts make some of them taller.
bool AreInOneRow(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kTaller = 0.25f;  // of the height
  const float top = std::abs(a.top - b.top), bottom = std::abs(a.bottom - b.bottom);
  return top < kSameHeight || (bottom < kSameHeight && top < kTaller * std::min(a.Height(), b.Height()));
}

// A bullet, number or box to tick that stands before the first line of a text. Where a line has a known
// height, labels have one, or are a large figure.
bool IsLabelOf(const CJXQ_FloatRect& label, const CJXQ_FloatRect& text, float line_height) {
  constexpr float kWidest = 3, kFarthest = 6, kSameLine = 0.4f;  // in heights of the label
  constexpr float kLeastRatio = 2;  // of the widths; texts of two columns are as wide
  constexpr float kSeveralLines = 1.7f, kNarrowest = 0.3f, kWidestFigure = 0.8f;
  const float height = label.Height();
  const bool is_figure = label.Width() > kNarrowest * height && label.Width() < kWidestFigure * height;
  if (height > kSeveralLines * line_height && !is_figure) return false;
  return label.Width() < kWidest * height && label.Width() * kLeastRatio < text.Width() &&
         label.right <= text.left + kSharedWidth && text.left - label.left < kFarthest * height &&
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

// A box to tick beside any line of a text: forms have several lines of choices. An empty one may be larger
// and stand higher than the line.
bool IsTickBoxOf(const CJXQ_FloatRect& box, const CJXQ_FloatRect& text, float line_height, bool is_empty) {
  constexpr float kSmallest = 0.6f, kLargest = 1.5f, kLargestEmpty = 2, kFarthest = 1.5f;  // in line heights
  constexpr float kSquare = 1, kLeastOverlap = 0.5f;
  const float overlap = std::min(box.top, text.top) - std::max(box.bottom, text.bottom);
  const bool is_beside_line = box.Center().y < text.top && box.Center().y > text.bottom;
  return std::abs(box.Width() - box.Height()) < kSquare && box.Height() > kSmallest * line_height &&
         box.Height() < (is_empty ? kLargestEmpty : kLargest) * line_height && box.right <= text.left &&
         text.left - box.right < kFarthest * line_height &&
         (is_beside_line || (is_empty && overlap > kLeastOverlap * std::min(box.Height(), text.Height())));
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

// Columns of running text are level here and there, but whatever follows in a table stands in a row, too.
bool GoesOnInRows(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> texts) {
  return std::ranges::none_of(texts, [&](const CJXQ_FloatRect& next) {
    if (!IsBelow(next, text) || SharedWidth(next, text.left, text.right) <= kSharedWidth) return false;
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

struct PageColumn {
  bool Holds(const CJXQ_FloatRect& rect) const { return SharedWidth(rect, left, right) > 0; }

  float left = -std::numeric_limits<float>::max(), right = std::numeric_limits<float>::max();
};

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
          SharedWidth(joint, text.left, text.right) <= kSharedWidth ||
          SharedWidth(joint, other.left, other.right) <= kSharedWidth)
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

// Labels that stay go with the text beside them, if that moves. `order` holds those that may. Where a line
// has a known height, labels of several lines have the `label_height`.
void TakeLabelsAlong(std::span<const CJXQ_FloatRect> neighbours, size_t text_count,
                     std::span<const size_t> order, float label_height, float line_height,
                     std::vector<float>& distances) {
  constexpr float kNarrow = 0.5f;  // for its height; rules are no boxes to tick
  std::vector<size_t> upright;     // rules and narrow frames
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
    const bool is_empty = is_drawn && std::ranges::none_of(neighbours.first(text_count), is_within);
    const bool may_be_behind = is_drawn && std::ranges::none_of(neighbours.first(text_count), is_before);
    const auto place = std::ranges::find_if(places, [&](size_t k) {
      const CJXQ_FloatRect& text = neighbours[order[k]];
      return (is_before(text) || (is_drawn && IsTickBoxOf(box, text, line_height, is_empty)) ||
              (may_be_behind && IsBulletBehind(box, text, line_height))) &&
             !are_parted(box, text);
    });
    if (place != places.end()) distances[label] = distances[order[*place]];
  }
}

// How white space gives way.
struct Shrinking {
  // Returns what is left of a gap at least.
  float Keep(float gap, bool is_above_foot) const {
    if (share < 1)
      return is_above_foot ? std::min(gap, kUsualGap) : gap - share * std::max(gap - least, 0.0f);
    const float above_foot = std::clamp(least / 2, kLeastGapAboveFoot, kUsualGap);
    return std::min({gap, least, is_above_foot ? above_foot : least});
  }

  float least;               // down to so much
  float enough = kUsualGap;  // the rest stays where gaps are at least so wide without that
  float share = 1;           // by so much of what could give way
};

class Pushing {
 public:
  Pushing(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours, size_t text_count,
          float line_height, float foot)
      : text_(text),
        neighbours_(JoinPiecesOfLines(neighbours)),
        text_count_(text_count),
        line_height_(line_height),
        usual_line_height_(line_height),
        foot_(foot) {
    constexpr float kTallestCell = 80;  // else paragraphs of two columns happen to be level
    // Justified paragraphs are as wide as their columns, and may end level in both.
    constexpr float kTallestLine = 20;
    const auto is_beside = [&](const CJXQ_FloatRect& next) {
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

  // Pushes those in `order`, which goes from top to bottom.
  std::vector<float> Push(float growth, std::span<const size_t> order, const Shrinking& gaps) const {
    std::vector<float> distances(neighbours_.size());
    float push = growth, left = text_.left, right = text_.right, bottom = text_.bottom;
    const auto is_in_the_way = [&](size_t other) {
      const CJXQ_FloatRect& rect = neighbours_[other];
      return SharedWidth(rect, left, right) >= std::min(kSharedWidth, rect.Width() / 2);
    };
    std::vector<size_t> passed;
    for (size_t k = 0; k < order.size(); ++k) {
      const size_t i = order[k];
      const CJXQ_FloatRect& next = neighbours_[i];
      const bool is_in_row = is_in_row_ && column_.Holds(next);
      if (!is_in_the_way(i) && !(is_in_row && std::ranges::any_of(RowOf(order, k), is_in_the_way))) {
        passed.push_back(i);
        continue;
      }
      const float gap = bottom - next.top, kept = gaps.Keep(gap, IsFoot(next));
      if (gap - push >= std::min(kept, gaps.enough)) break;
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
        return neighbours_[other].bottom < next.top - kSharedWidth && is_in_the_way(other);
      };
      if (!move(i)) continue;
      for (auto found = std::ranges::find_if(passed, goes_along); found != passed.end();
           found = std::ranges::find_if(passed, goes_along)) {
        move(*found);
        passed.erase(found);
      }
    }
    TakeLabelsAlong(neighbours_, text_count_, order, line_height_, usual_line_height_, distances);
    return distances;
  }

  // It stands at the same height on all pages, and stays there as long as it can.
  bool IsFoot(const CJXQ_FloatRect& rect) const {
    constexpr float kTallest = 20;
    return rect.top < foot_ && text_.bottom > foot_ && rect.Height() < kTallest;
  }

 private:
  // The texts that stand beside this one at the same height.
  std::vector<size_t> RowOf(std::span<const size_t> order, size_t k) const {
    std::vector<size_t> row;
    if (order[k] >= text_count_) return row;
    const CJXQ_FloatRect& text = neighbours_[order[k]];
    const auto is_level = [&](size_t other) {
      return std::abs(neighbours_[order[other]].top - text.top) < std::max(kSameHeight, text.Height() / 2);
    };
    for (size_t i = k; i > 0 && is_level(i - 1); --i) row.push_back(order[i - 1]);
    for (size_t i = k + 1; i < order.size() && is_level(i); ++i) row.push_back(order[i]);
    std::erase_if(
        row, [&](size_t other) { return other >= text_count_ || !AreInOneRow(neighbours_[other], text); });
    return row;
  }

  const CJXQ_FloatRect text_;
  const std::vector<CJXQ_FloatRect> neighbours_;
  const size_t text_count_;
  float line_height_;  // of labels, at most
  float usual_line_height_;
  float foot_;
  bool is_in_row_ = false;  // then rows stay together
  PageColumn column_;       // within it
};

// The rules of a form or table that are drawn as one path. A frame, or lines under words, are none.
void AddRulesOf(const pdf::PathEdges& edges, std::vector<FixedRule>& rules) {
  constexpr float kLeastLength = 10, kLeastRow = 6;
  constexpr int kLeastRows = 3;
  std::vector<FixedRule> own;
  for (const CJXQ_FloatRect& edge : edges) {
    if (edge.Width() > kLeastLength) own.push_back({edge.left, edge.right, edge.top});
  }
  std::ranges::sort(own, {}, &FixedRule::y);
  int rows = 0;
  float last = -std::numeric_limits<float>::infinity();
  for (const FixedRule& rule : own) {
    if (rule.y - last < kLeastRow) continue;
    last = rule.y;
    ++rows;
  }
  if (rows >= kLeastRows) rules.insert(rules.end(), own.begin(), own.end());
}

// Producers cut pictures into strips, and may paint a ground under each. Where the text lies on such a
// picture, that is one thing: its strips are neither below the text nor rows of a table.
void JoinStripsBehind(std::span<const Neighbour> neighbours, Surroundings& around) {
  constexpr float kTouching = 1;
  const auto are_as_wide = [](const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
    return std::abs(a.left - b.left) < kTouching && std::abs(a.right - b.right) < kTouching;
  };
  const auto holds_lines = [&](const CJXQ_FloatRect& strip) {
    return strip.left - kTouching <= around.text.left && around.text.right <= strip.right + kTouching;
  };
  std::vector<CJXQ_FloatRect> strips, pictures;
  for (size_t i = 0; i < around.rects.size(); ++i) {
    if (neighbours[i].is_image && holds_lines(around.rects[i])) strips.push_back(around.rects[i]);
  }
  std::ranges::sort(strips, std::greater(), &CJXQ_FloatRect::top);
  for (const CJXQ_FloatRect& strip : strips) {
    const auto upper = std::ranges::find_if(pictures, [&](const CJXQ_FloatRect& picture) {
      return are_as_wide(strip, picture) && strip.top > picture.bottom - kTouching;
    });
    if (upper == pictures.end()) {
      pictures.push_back(strip);
    } else {
      upper->Union(strip);
    }
  }
  for (const CJXQ_FloatRect& picture : pictures) {
    CJXQ_FloatRect reach = picture;
    reach.Inflate(kTouching, kTouching);
    if (!reach.ContainsRect(around.text)) continue;
    for (size_t i = around.text_count; i < around.rects.size(); ++i) {
      CJXQ_FloatRect& rect = around.rects[i];
      const auto is_same = [&](const CJXQ_FloatRect& strip) {
        return are_as_wide(rect, strip) && std::abs(rect.top - strip.top) < kTouching &&
               std::abs(rect.bottom - strip.bottom) < kTouching;
      };
      const bool may_be_strip = neighbours[i].is_image || neighbours[i].path;
      if (!may_be_strip || !are_as_wide(rect, picture) || !reach.ContainsRect(rect) ||
          std::ranges::none_of(strips, is_same))
        continue;
      rect = picture;
      around.edges[i].clear();
    }
  }
}

// A watermark stands in the middle of the paper, and lines of text run over it from side to side. It belongs
// to the page as a whole, as a ground does.
bool IsWatermark(const CJXQ_FloatRect& picture, const CJXQ_FloatRect& text,
                 std::span<const CJXQ_FloatRect> texts, const CJXQ_FloatRect& paper) {
  constexpr float kLeastWidth = 0.4f, kLeastHeight = 0.25f, kSameMiddle = 0.06f;  // of the paper
  constexpr int kLeastTexts = 2;
  if (picture.Width() < kLeastWidth * paper.Width() || picture.Height() < kLeastHeight * paper.Height() ||
      std::abs(picture.Center().x - paper.Center().x) > kSameMiddle * paper.Width())
    return false;
  const auto runs_over = [&](const CJXQ_FloatRect& other) {
    return other.top < picture.top && other.bottom > picture.bottom && other.left < picture.Center().x &&
           other.right > picture.Center().x && (other.left < picture.left || other.right > picture.right);
  };
  return std::ranges::count_if(texts, runs_over) + runs_over(text) >= kLeastTexts;
}

// Watermarks count as large as the paper, like grounds of the page. Those that are texts only count as high,
// since texts tell the margins.
void SpreadWatermarks(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& paper,
                      Surroundings& around) {
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const Neighbour& neighbour = neighbours[i];
    const bool may_be_watermark =
        neighbour.is_text ? neighbour.slanted.has_value() : !neighbour.path && !neighbour.is_annotation;
    CJXQ_FloatRect& rect = around.rects[i];
    if (!may_be_watermark || !IsWatermark(rect, around.text, TextsOf(around), paper)) continue;
    rect.top = paper.top;
    if (!neighbour.is_text) rect = paper;
  }
}

// Frames have long edges, and may have round corners.
bool IsDrawing(const CJXQPDF_PathObject& path, const pdf::PathEdges& edges) {
  constexpr size_t kMostPoints = 10;  // for each edge
  return edges.size() * kMostPoints < path.path.GetPoints().size();
}

// Those that have several pieces may be dashed.
bool IsUprightRule(const CJXQ_FloatRect& rect, const pdf::PathEdges& edges) {
  return rect.Width() < kThickestRule && rect.Height() > kLeastSide && !edges.empty() &&
         std::ranges::all_of(edges, [&](const CJXQ_FloatRect& edge) {
           return edge.Height() > rect.Height() - kThickestRule;
         });
}

// The sides of a frame that is drawn with four lines or pictures begin beside the text, and stay. Where its
// lower edge moves down, they go on to there.
void LengthenSides(const Surroundings& around, const DrawnTable* table, PushedDown& down) {
  const auto is_above_cut = [&](size_t i) {
    return table && around.rects[i].Center().y > table->GetCut() && std::ranges::count(table->paths, i) > 0;
  };
  std::vector<size_t> moved;
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& rect = around.rects[i];
    if (down.distances[i] > 0 && !is_above_cut(i) && rect.Height() < kThickestBar &&
        rect.Width() > 2 * kThickestRule)
      moved.push_back(i);
  }
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& side = around.rects[i];
    const bool is_picture = std::ranges::count(around.picture_sides, i) > 0;
    if (down.distances[i] > 0 || (!is_picture && !IsUprightRule(side, around.edges[i]))) continue;
    const auto rule = std::ranges::find_if(moved, [&](size_t other) {
      const CJXQ_FloatRect& edge = around.rects[other];
      const bool ends_there = std::abs((is_picture ? edge.top : edge.Center().y) - side.bottom) < kRuleReach;
      return ends_there && (is_picture || edge.Height() < kThickestRule) &&
             side.left < edge.right + kRuleReach && side.right > edge.left - kRuleReach;
    });
    if (rule == moved.end()) continue;
    down.sides.push_back(i);
    down.distances[i] = down.distances[*rule];
  }
}

// Finds the sides of frames that are drawn with pictures. Those in one line across the page get the width of
// them all, and move together.
void FindPictureFrames(std::span<const Neighbour> neighbours, Surroundings& around) {
  constexpr float kLeastRatio = 3, kTouching = 1;
  std::vector<size_t> level;
  for (size_t i = around.text_count; i < around.rects.size(); ++i) {
    const CJXQ_FloatRect& rect = around.rects[i];
    if (!neighbours[i].image || std::min(rect.Width(), rect.Height()) > kThickestBar) continue;
    if (rect.Height() > kLeastRatio * rect.Width()) {
      if (rect.Height() > kLeastSide) around.picture_sides.push_back(i);
    } else {
      level.push_back(i);
    }
  }
  std::ranges::sort(level, {}, [&](size_t i) { return around.rects[i].left; });
  std::vector<CJXQ_FloatRect> bars;
  const auto continues = [&](const CJXQ_FloatRect& bar, const CJXQ_FloatRect& piece) {
    return std::abs(bar.top - piece.top) < kTouching && std::abs(bar.bottom - piece.bottom) < kTouching &&
           piece.left < bar.right + kTouching && piece.right > bar.left - kTouching;
  };
  for (const size_t i : level) {
    const auto bar = std::ranges::find_if(
        bars, [&](const CJXQ_FloatRect& other) { return continues(other, around.rects[i]); });
    if (bar == bars.end()) {
      bars.push_back(around.rects[i]);
    } else {
      bar->right = std::max(bar->right, around.rects[i].right);
    }
  }
  for (const size_t i : level) {
    const auto bar = std::ranges::find_if(
        bars, [&](const CJXQ_FloatRect& other) { return continues(other, around.rects[i]); });
    around.rects[i].left = bar->left;
    around.rects[i].right = bar->right;
  }
}

// Whether the last text stands further from the one above it than that from the next. Else it ends a form, a
// list or a table, which may go on further down.
bool StandsApart(std::vector<CJXQ_FloatRect> texts) {
  constexpr float kWider = 1;
  std::ranges::sort(texts, {}, &CJXQ_FloatRect::bottom);
  std::vector<float> gaps;
  float top = texts.front().top;
  for (const CJXQ_FloatRect& text : texts) {
    if (text.bottom > top) gaps.push_back(text.bottom - top);
    top = std::max(top, text.top);
  }
  // The number of a page in its middle may come close.
  const CJXQ_FloatRect& last = texts.front();
  const bool is_aligned = std::any_of(texts.begin() + 1, texts.end(), [&](const CJXQ_FloatRect& text) {
    return std::abs(text.left - last.left) < kWider || std::abs(text.right - last.right) < kWider;
  });
  return gaps.size() < 2 || gaps[0] > gaps[1] + kWider || !is_aligned;
}

// How far down the texts of a page may come. What is last there may be its foot.
Floors FindFloors(std::span<const Neighbour> neighbours, const Surroundings& around,
                  const CJXQ_Matrix& from_page, const CJXQ_FloatRect& paper) {
  constexpr float kUsualMargin = 36, kTallestFoot = 72, kTallestMark = 36;
  constexpr float kFootOfPage = 0.1f, kHighFoot = 0.2f;  // of its height
  constexpr float kHeadOfPage = 0.15f;
  const auto is_head = [&](const CJXQ_FloatRect& text) {
    return text.bottom > paper.top - kHeadOfPage * paper.Height();
  };
  std::vector<CJXQ_FloatRect> texts = {around.text};
  std::ranges::copy_if(TextsOf(around), std::back_inserter(texts),
                       [&](const CJXQ_FloatRect& text) { return text.bottom > paper.bottom; });
  const CJXQ_FloatRect last_text = std::ranges::min(texts, {}, &CJXQ_FloatRect::bottom);
  // The gap below the head of the page may be wider than that above the foot.
  texts.erase(std::remove_if(texts.begin() + 1, texts.end(), is_head), texts.end());
  const bool is_foot = last_text.bottom < around.text.bottom &&
                       last_text.top < paper.bottom + kHighFoot * paper.Height() &&
                       StandsApart(std::move(texts));
  // A small picture beside the number of the page stays with it.
  float foot_top = last_text.top;
  for (const CJXQ_FloatRect& rect : std::span(around.rects).subspan(around.text_count)) {
    const float centre = last_text.Center().y;
    if (rect.Height() < kTallestMark && rect.bottom < centre && rect.top > centre)
      foot_top = std::max(foot_top, rect.top);
  }
  Floors floors = {.usual = std::min(last_text.bottom, paper.bottom + kUsualMargin),
                   .lowest = std::min(last_text.bottom, paper.bottom + kLeastMargin),
                   .foot = paper.bottom + std::min(kTallestFoot, kFootOfPage * paper.Height()),
                   .keeps_gaps = true,
                   .last_text = is_foot ? foot_top + 1 : paper.bottom,
                   .edge = paper.bottom};
  const std::optional<float> bar = FindFootBar(neighbours, from_page, paper);
  if (bar && around.text.Center().y > *bar) {
    floors.bar = bar;
    floors.foot = floors.last_text = *bar;
  }
  return floors;
}

// Moves the lower end of an upright picture, whose box is that in the axes of a text.
void StretchPicture(CJXQPDF_ImageObject& image, const CJXQ_Matrix& to_text, const CJXQ_FloatRect& box,
                    float by) {
  const float share = (box.Height() + by) / box.Height();
  const CJXQ_Matrix change =
      to_text * CJXQ_Matrix{1, 0, 0, share, 0, box.top * (1 - share)} * to_text.InverseOrIdentity();
  if (!image.clip_path.IsNull()) image.clip_path.Transform(change);
  image.matrix = image.matrix * change;
  image.CalcBoundingBox();
}

}  // namespace

CJXQ_FloatRect Neighbour::BoxIn(const CJXQ_Matrix& from_page) const {
  const CJXQ_FloatRect box = from_page.TransformRect(on_page);
  if (!IsSlanted(from_page)) return box;
  if (slanted) return (slanted->ToPage() * from_page).TransformRect(slanted->Rect());
  if (!path || path->path.GetPoints().empty()) return box;
  const CJXQ_Matrix matrix = path->matrix * forms.ToPage() * from_page;
  std::vector<float> xs, ys;
  for (const CJXQ_PathPoint& point : path->path.GetPoints()) {
    const CJXQ_PointF here = matrix.Transform(point.position());
    xs.push_back(here.x);
    ys.push_back(here.y);
  }
  CJXQ_FloatRect drawn = {std::ranges::min(xs), std::ranges::max(xs), std::ranges::min(ys),
                          std::ranges::max(ys)};
  drawn.Intersect(box);
  return drawn;
}

std::optional<float> FindFootBar(std::span<const Neighbour> neighbours, const CJXQ_Matrix& from_page,
                                 const CJXQ_FloatRect& paper) {
  constexpr float kTouching = 2, kTallest = 0.12f, kLeast = 0.01f;  // the last two of the paper's height
  constexpr float kWidestMargin = 0.125f;                           // of its width
  std::vector<CJXQ_FloatRect> grounds;
  for (const Neighbour& neighbour : neighbours) {
    if (!neighbour.path || !neighbour.path->IsFilled() || neighbour.IsWhiteGround()) continue;
    const CJXQ_FloatRect box = neighbour.BoxIn(from_page);
    const float height = (box.top - paper.bottom) / paper.Height();
    if (box.bottom < paper.bottom + kTouching && height > kLeast && height < kTallest) grounds.push_back(box);
  }
  std::ranges::sort(grounds, {}, &CJXQ_FloatRect::left);
  // The bar may have the margins of the page.
  if (grounds.empty() || grounds[0].left > paper.left + kWidestMargin * paper.Width()) return {};
  const float margin = std::max(grounds[0].left - paper.left, 0.0f);
  float end = grounds[0].left, top = paper.bottom;
  for (const CJXQ_FloatRect& piece : grounds) {
    if (piece.left > end + kTouching) return {};
    end = std::max(end, piece.right);
    top = std::max(top, piece.top);
  }
  return end > paper.right - margin - kTouching ? std::optional(top) : std::nullopt;
}

bool Neighbour::IsWhiteGround() const {
  constexpr uint32_t kWhite = 0xFFFFFF;
  if (!path || !path->IsFilled() || path->stroke || path->color_state.IsNull()) return false;
  const std::optional<pdf::Rgb8> color = path->color_state->fill_color.GetRGB();
  return color && color->AsRgbWord() == kWhite;
}

// What may have to make room for a text, from top to bottom.
static std::vector<size_t> FindBelow(const CJXQ_FloatRect& text, std::span<const CJXQ_FloatRect> neighbours,
                                     size_t text_count, std::span<const FixedRule> rules,
                                     const Floors& floors) {
  // An ornament in the corner of the paper stays, and texts may stand half on it.
  const auto is_ornament = [&](size_t i) {
    return i >= text_count && RisesFromPaperEdge(neighbours[i], floors) &&
           std::ranges::any_of(neighbours.first(text_count), [&](const CJXQ_FloatRect& other) {
             return other.Overlaps(neighbours[i]) && !neighbours[i].ContainsRect(other);
           });
  };
  std::vector<size_t> below;
  for (size_t i = 0; i < neighbours.size(); ++i) {
    const CJXQ_FloatRect& next = neighbours[i];
    const bool is_in_other_cell = IsRuleBetween(
        {std::max(text.left, next.left), std::min(text.right, next.right), text.bottom, text.top},
        next.Center().y, rules);
    const bool is_in_bar = floors.bar && next.Center().y < *floors.bar;
    if (IsBelow(next, text) && !is_in_other_cell && !is_in_bar && !is_ornament(i)) below.push_back(i);
  }
  std::ranges::sort(below, std::greater(), [&](size_t i) { return neighbours[i].top; });
  return below;
}

// Whether a line leads to a text, or to the frame around it, as from a note to its place in a drawing.
static bool LeadsTo(const CJXQ_FloatRect& line, const CJXQ_FloatRect& text) {
  constexpr float kWidestMargin = 18;
  const float y = line.Center().y, gap = std::max(line.left - text.right, text.left - line.right);
  return line.Height() < kThickestRule && line.Width() > kThickestRule && y < text.top && y > text.bottom &&
         gap > -kSharedWidth && gap < kWidestMargin;
}

// Whether something moves away from what stands beside it, as one of two columns of a slide, or above it, as
// the heading of a table that is not in the way itself.
static bool PartsNeighbours(std::span<const CJXQ_FloatRect> neighbours, std::span<const size_t> below,
                            std::span<const float> distances) {
  const auto are_parted = [&](size_t moved, size_t other) {
    const CJXQ_FloatRect &rect = neighbours[moved], &above = neighbours[other];
    return (distances[other] != distances[moved] && (AreInOneRow(rect, above) || LeadsTo(above, rect))) ||
           (distances[other] < distances[moved] && !above.IsEmpty() && IsBelow(rect, above) &&
            SharedWidth(rect, above.left, above.right) > kSharedWidth);
  };
  return std::ranges::any_of(below, [&](size_t i) {
    return distances[i] > 0 && std::ranges::any_of(below, [&](size_t other) { return are_parted(i, other); });
  });
}

// On a nearly full page all gaps give way a little, so that nobody sees it. Returns whether that is enough.
static bool PushInProportion(const Pushing& pushing, float growth, std::span<const size_t> below,
                             const std::function<bool()>& is_enough, std::vector<float>& distances) {
  constexpr float kLineGap = 3, kMostShare = 0.5f, kPrecision = 0.01f;
  std::vector<float> found;
  for (float share = kMostShare, step = share / 2; step > kPrecision; step /= 2) {
    distances = pushing.Push(growth, below, {.least = kLineGap, .enough = kWidestGap, .share = share});
    const bool shrinks_enough = is_enough();
    if (shrinks_enough) found = distances;
    if (found.empty()) return false;
    share += shrinks_enough ? -step : step;
  }
  distances = std::move(found);
  return true;
}

PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    size_t text_count, std::span<const FixedRule> rules, Floors floors, float line_height) {
  const std::vector<size_t> below = FindBelow(text, neighbours, text_count, rules, floors);
  const float last_text = std::max(floors.foot, floors.last_text);
  const bool stays_in_cell = growth <= 0 || !IsRuleBetween(text, text.bottom - growth, rules);
  PushedDown pushed{.distances = std::vector<float>(neighbours.size())};
  // With room on the page, the gaps above headings keep their width, or most of it.
  const auto has_free_room = [&](size_t i) {
    const CJXQ_FloatRect& rect = neighbours[i];
    const float distance = pushed.distances[i], bottom = rect.bottom - distance;
    return distance <= 0 || (rect.top > last_text && bottom >= FloorOf(rect, rules, floors.usual) &&
                             !IsRuleBetween(rect, bottom - kLeastGapAboveFoot, floors.frames));
  };
  const Pushing pushing(text, neighbours, text_count, line_height, floors.foot);
  if (floors.keeps_gaps && stays_in_cell) {
    constexpr float kStillWide = 24, kStep = 3;
    const Pushing above_last(text, neighbours, text_count, line_height, last_text);
    pushed.keeps_gaps = true;
    pushed.distances = above_last.Push(growth, below, {.least = kWidestGap, .enough = kWidestGap});
    const auto keeps_page = [&] {
      return std::ranges::all_of(below, has_free_room) &&
             !PartsNeighbours(neighbours, below, pushed.distances);
    };
    if (keeps_page()) return pushed;
    const auto shrink_wide_gaps = [&](float widest, float least) {
      for (float gap = widest; gap > least; gap -= kStep) {
        pushed.distances = above_last.Push(growth, below, {.least = gap});
        if (std::ranges::all_of(below, has_free_room)) return true;
      }
      return false;
    };
    // Where no gap is wide, the last lines may go down into the margin with the others.
    const auto moves_as_one = [&] {
      pushed.distances = pushing.Push(growth, below, {.least = kUsualGap});
      return std::ranges::all_of(below, [&](size_t i) {
        const CJXQ_FloatRect& rect = neighbours[i];
        return rect.IsEmpty() ||
               (pushed.distances[i] == growth && rect.bottom - growth >= FloorOf(rect, rules, floors.usual));
      });
    };
    // Nobody misses some of the white above the notes of a page. Other gaps give way together.
    if (shrink_wide_gaps(kWidestGap, kStillWide) || moves_as_one() ||
        PushInProportion(above_last, growth, below, keeps_page, pushed.distances) ||
        shrink_wide_gaps(kStillWide, kUsualGap))
      return pushed;
    pushed.keeps_gaps = false;
  }
  const auto find_missing = [&](float floor) {
    float missing = 0;
    for (const size_t i : below) {
      if (pushed.distances[i] > 0)
        missing = std::max(
            missing, FloorOf(neighbours[i], rules, floor) - (neighbours[i].bottom - pushed.distances[i]));
    }
    return missing;
  };
  // The last line of a page without a foot is closer to the one above it.
  const auto stands_apart = [&](const CJXQ_FloatRect& rect) {
    return std::ranges::none_of(neighbours.first(text_count), [&](const CJXQ_FloatRect& other) {
      return IsBelow(rect, other) && other.bottom - rect.top < kLeastGapAboveFoot &&
             SharedWidth(other, rect.left, rect.right) > kSharedWidth;
    });
  };
  const auto moves_foot = [&] {
    return std::ranges::any_of(below, [&](size_t i) {
      return pushed.distances[i] > 0 && pushing.IsFoot(neighbours[i]) && stands_apart(neighbours[i]);
    });
  };
  // Before the foot of the page moves, the gaps above it shrink further, and no more than that takes.
  pushed.distances = pushing.Push(growth, below, {.least = kUsualGap});
  if (moves_foot()) {
    for (float gap = kUsualGap - 1; gap >= kLeastGap; --gap) {
      pushed.distances = pushing.Push(growth, below, {.least = gap});
      if (moves_foot() || find_missing(floors.usual) > 0) continue;
      pushed.has_room = stays_in_cell;
      return pushed;
    }
  }
  const std::pair<float, float> attempts[] = {{kUsualGap, floors.usual},
                                              {kLeastGap, floors.usual},
                                              {2.0f, floors.usual},
                                              {2.0f, floors.lowest},
                                              {2.0f, std::min(floors.edge, floors.lowest)}};
  for (const auto& [least_gap, floor] : attempts) {
    pushed.distances = pushing.Push(growth, below, {.least = least_gap});
    const float missing = find_missing(floor);
    pushed.has_room = missing <= 0 && stays_in_cell;
    pushed.missing = missing;
    if (missing <= 0) return pushed;
    for (float& distance : pushed.distances) distance = std::max(distance - missing, 0.0f);
  }
  return pushed;
}

PushedDown GrowRow(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                   size_t text_count, const DrawnTable& table, std::span<const FixedRule> rules,
                   Floors floors, float line_height) {
  constexpr float kMostMargin = 6, kTight = 3;
  constexpr float kNoFloor = -std::numeric_limits<float>::max();
  const float row_bottom = table.cell.bottom;
  struct Group {
    std::vector<size_t> members;
    std::vector<CJXQ_FloatRect> rects;
    size_t text_count = 0;
  } in_row, outside;
  std::vector<size_t> below;
  const std::unordered_set<size_t> drawn_by(table.paths.begin(), table.paths.end());
  const auto add = [&](Group& group, size_t i) {
    group.members.push_back(i);
    group.rects.push_back(neighbours[i]);
    group.text_count += i < text_count;
  };
  // A ground of the page lies around the table, too.
  const auto is_within = [&](const CJXQ_FloatRect& rect) {
    const CJXQ_PointF centre = rect.Center();
    return table.rect.ContainsPoint(centre.x, centre.y) && rect.Width() < table.rect.Width() + kMostMargin &&
           rect.Height() < table.rect.Height() + kMostMargin;
  };
  for (size_t i = 0; i < neighbours.size(); ++i) {
    if (drawn_by.contains(i)) continue;
    const CJXQ_PointF centre = neighbours[i].Center();
    if (!is_within(neighbours[i])) {
      add(outside, i);
    } else if (centre.y < row_bottom) {
      below.push_back(i);
    } else if (centre.y < table.cell.top) {
      add(in_row, i);
    }
  }

  PushedDown pushed{.distances = std::vector<float>(neighbours.size())};
  const auto push_mates = [&](const Floors& ends) {
    return PushDown(text, growth, in_row.rects, in_row.text_count, {}, ends, line_height);
  };
  // In a cell, what follows draws closer. On a white page it keeps its distance where there is room.
  PushedDown mates;
  if (table.is_page) mates = push_mates(floors);
  if (!mates.keeps_gaps) mates = push_mates({kNoFloor, kNoFloor});
  float lowest = text.bottom, lowest_now = text.bottom - growth;
  for (size_t k = 0; k < in_row.members.size(); ++k) {
    pushed.distances[in_row.members[k]] = mates.distances[k];
    lowest = std::min(lowest, in_row.rects[k].bottom);
    lowest_now = std::min(lowest_now, in_row.rects[k].bottom - mates.distances[k]);
  }
  // Another text of the row may have grown, too.
  const float margin = lowest < row_bottom - kTight ? 0 : std::min(lowest - row_bottom, kMostMargin);
  float row = std::max(row_bottom + margin - lowest_now, 0.0f);
  const float lowest_end = std::max(floors.lowest, floors.bar.value_or(floors.lowest));
  const float missing = std::min(row, std::max(lowest_end - (table.rect.bottom - row), 0.0f));
  PushedDown rest =
      PushDown(table.rect, row - missing, outside.rects, outside.text_count, rules, floors, line_height);
  pushed.has_room = missing <= 0 && rest.has_room;
  if (table.is_box) {  // what it holds stays on the page
    for (const size_t i : in_row.members)
      pushed.distances[i] = std::max(pushed.distances[i] - missing - rest.missing, 0.0f);
  }
  row = std::max(row - missing - rest.missing, 0.0f);
  for (size_t k = 0; k < outside.members.size(); ++k)
    pushed.distances[outside.members[k]] = rest.distances[k];
  for (const size_t i : below) pushed.distances[i] = row;
  for (const size_t i : table.paths) pushed.distances[i] = row;
  // Numbers may stand before the first column. Those behind other texts belong to another table.
  const auto begins_line = [&](size_t i) {
    const CJXQ_FloatRect& label = neighbours[i];
    return std::ranges::none_of(neighbours.first(text_count), [&](const CJXQ_FloatRect& other) {
      return other.left < label.left && other.bottom < label.Center().y && other.top > label.Center().y;
    });
  };
  std::vector<size_t> with_labels = below;
  std::ranges::copy_if(outside.members, std::back_inserter(with_labels), begins_line);
  TakeLabelsAlong(neighbours, text_count, with_labels, line_height, line_height, pushed.distances);
  return pushed;
}

void RoomBelow::PutBack(const Neighbour& neighbour, const CJXQ_FloatRect& text, CJXQ_FloatRect& rect,
                        pdf::PathEdges& edges) const {
  if (sides_.contains(neighbour.key)) {
    const float distance = DistanceOf(neighbour);
    rect.bottom += distance;
    for (CJXQ_FloatRect& edge : edges) edge.bottom += distance;
  } else if (stretched_.contains(neighbour.key)) {
    const float cut = text.bottom - cut_ - row_ / 2;
    const auto restore = [&](CJXQ_FloatRect& box) {
      box.bottom += box.bottom < cut ? row_ : 0;
      box.top += box.top < cut ? row_ : 0;
    };
    restore(rect);
    std::ranges::for_each(edges, restore);
  } else if (const auto moved = distances_.find(neighbour.key); moved != distances_.end()) {
    rect.Translate(0, moved->second);
    for (CJXQ_FloatRect& edge : edges) edge.Translate(0, moved->second);
  }
}

Surroundings RoomBelow::GetSurroundings(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text,
                                        const CJXQ_Matrix& from_page, const CJXQ_FloatRect& page) const {
  const CJXQ_FloatRect paper = from_page.TransformRect(page);
  Surroundings around = {.text = text,
                         .rects = {},
                         .edges = {},
                         .drawings = {},
                         .unseen_grounds = {},
                         .picture_sides = {},
                         .floors = {}};
  bool is_bare = true;  // nothing but white is drawn so far
  for (const Neighbour& neighbour : neighbours) {
    if (neighbour.follows) break;
    CJXQ_FloatRect rect = neighbour.BoxIn(from_page);
    pdf::PathEdges edges;
    if (neighbour.path) edges = pdf::EdgesOf(*neighbour.path, neighbour.forms.ToPage() * from_page);
    PutBack(neighbour, text, rect, edges);
    constexpr float kMost = 0.5f;  // of the paper's height
    is_bare = is_bare && (neighbour.is_text || neighbour.IsWhiteGround());
    if (is_bare && !neighbour.is_text && rect.Height() > kMost * paper.Height())
      around.unseen_grounds.push_back(around.rects.size());
    around.rects.push_back(rect);
    if (neighbour.path && IsDrawing(*neighbour.path, edges)) around.drawings.push_back(rect);
    around.edges.push_back(std::move(edges));
    around.text_count += neighbour.is_text;
  }
  around.floors = FindFloors(neighbours, around, from_page, paper);
  JoinStripsBehind(neighbours, around);
  FindPictureFrames(neighbours, around);
  SpreadWatermarks(neighbours, paper, around);
  return around;
}

PushedDown FindRoomBelow(const Surroundings& around, const DrawnTable* table, float growth) {
  std::vector<FixedRule> rules;
  Floors floors = around.floors;
  for (size_t i = 0; i < around.rects.size(); ++i) {
    const bool draws_table = table && std::ranges::count(table->paths, i) > 0;
    if (draws_table || IsBelow(around.rects[i], around.text)) continue;
    AddRulesOf(around.edges[i], rules);
    for (const CJXQ_FloatRect& edge : around.edges[i])
      if (edge.Width() > edge.Height()) floors.frames.push_back({edge.left, edge.right, edge.top});
  }
  if (floors.bar) {
    constexpr float kEverywhere = std::numeric_limits<float>::max();
    rules.push_back({-kEverywhere, kEverywhere, *floors.bar});
  }
  PushedDown down = table ? GrowRow(around.text, growth, around.rects, around.text_count, *table, rules,
                                    floors, around.line_height)
                          : PushDown(around.text, growth, around.rects, around.text_count, rules, floors,
                                     around.line_height);
  LengthenSides(around, table, down);
  return down;
}

float FindRoomAbove(const Surroundings& around, const CJXQ_FloatRect& page) {
  const CJXQ_FloatRect& text = around.text;
  const float least_height = std::max(text.top - kTightLines, text.Center().y);
  float lowest = page.top;
  const auto stop_at = [&](const CJXQ_FloatRect& rect) {
    const bool is_above = rect.bottom >= least_height && rect.Center().y > text.top;
    if (is_above && SharedWidth(rect, text.left, text.right) > kSharedWidth)
      lowest = std::min(lowest, rect.bottom);
  };
  std::ranges::for_each(around.rects, stop_at);
  for (const pdf::PathEdges& edges : around.edges) std::ranges::for_each(edges, stop_at);
  return std::max(lowest - text.top, 0.0f);
}

// Returns what has changed, or null.
static std::shared_ptr<const Push::Stretch> StretchSide(const Neighbour& side, const CJXQ_Matrix& from_page,
                                                        float by) {
  const CJXQ_Matrix to_text = side.forms.ToPage() * from_page;
  const CJXQ_FloatRect box = side.BoxIn(from_page);
  Push::Stretch stretch = {.before = {}, .after = {}, .is_side = true};
  if (side.image) {
    stretch.before.clip = side.image->clip_path;
    stretch.picture_before = side.image->matrix;
    StretchPicture(*side.image, to_text, box, by);
    stretch.after.clip = side.image->clip_path;
    stretch.picture_after = side.image->matrix;
  } else {
    stretch.before = {side.path->path, side.path->clip_path};
    if (!StretchDown(*side.path, to_text, box.Center().y, by)) return nullptr;
    stretch.after = {side.path->path, side.path->clip_path};
  }
  side.forms.ForgetBoxes();
  return std::make_shared<const Push::Stretch>(std::move(stretch));
}

bool RoomBelow::Move(std::span<const Neighbour> neighbours, const PushedDown& down, const DrawnTable* table,
                     const CJXQ_FloatRect& text, const CJXQ_Matrix& to_page, Pushes& pushes) {
  const CJXQ_Matrix from_page = to_page.InverseOrIdentity();
  const float old_row = row_, cut = table ? table->GetCut() : 0;
  const size_t old_count = pushes.size();
  for (size_t i = 0; i < neighbours.size(); ++i) {
    const Neighbour& neighbour = neighbours[i];
    float distance = 0;
    if (neighbour.follows) {
      distance = distances_[neighbour.follows];
    } else {
      constexpr float kSteps = 64;  // of a unit: such sums are exact, and all comes back to where it was
      distance = std::round(down.distances[i] * kSteps) / kSteps;
    }
    // Texts take their grounds along.
    const bool is_stretched = table && std::ranges::count(table->paths, i) > 0;
    if (neighbour.ground_of && (!is_stretched || distances_[neighbour.ground_of] != 0)) continue;
    const float more = distance - distances_[neighbour.key];
    if (more == 0) continue;
    Push push = {neighbour.key, more, CJXQ_PointF{to_page.c, to_page.d} * -more};
    const bool has_moved = distances_[neighbour.key] != 0;
    if (sides_.contains(neighbour.key) || (!has_moved && std::ranges::count(down.sides, i) > 0)) {
      push.stretch = StretchSide(neighbour, from_page, more);
      if (!push.stretch) continue;
      sides_.insert(neighbour.key);
    } else if (is_stretched) {
      ClippedPath before = {neighbour.path->path, neighbour.path->clip_path};
      if (!StretchDown(*neighbour.path, neighbour.forms.ToPage() * from_page, cut - old_row, more)) continue;
      neighbour.forms.ForgetBoxes();
      row_ = distance;
      cut_ = text.bottom - cut;
      stretched_.insert(neighbour.key);
      push.stretch = std::make_shared<Push::Stretch>(
          std::move(before), ClippedPath{neighbour.path->path, neighbour.path->clip_path});
    } else {
      neighbour.move(push.way);
    }
    distances_[neighbour.key] = distance;
    pushes.push_back(std::move(push));
  }
  return pushes.size() > old_count;
}

void RoomBelow::Repeat(std::span<const Neighbour> neighbours, const Pushes& pushes, bool back) {
  for (const Push& push : pushes) {
    const auto neighbour = std::ranges::find(neighbours, push.key, &Neighbour::key);
    if (neighbour == neighbours.end()) continue;
    const float sign = back ? -1.0f : 1.0f;
    distances_[push.key] += push.distance * sign;
    if (push.stretch && neighbour->image) {
      neighbour->image->matrix = back ? push.stretch->picture_before : push.stretch->picture_after;
      neighbour->image->clip_path = (back ? push.stretch->before : push.stretch->after).clip;
      neighbour->image->CalcBoundingBox();
      neighbour->forms.ForgetBoxes();
      sides_.insert(push.key);
    } else if (push.stretch && neighbour->path) {
      const ClippedPath& shape = back ? push.stretch->before : push.stretch->after;
      neighbour->path->path = shape.path;
      neighbour->path->clip_path = shape.clip;
      neighbour->path->CalcBoundingBox();
      neighbour->forms.ForgetBoxes();
      if (push.stretch->is_side) {
        sides_.insert(push.key);
      } else {
        row_ = distances_[push.key];
      }
    } else {
      neighbour->move(push.way * sign);
    }
  }
}

}  // namespace editors
