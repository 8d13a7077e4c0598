/*
 * Finds ruled lines among page elements by drawing them into a raster of cells and following the
 * connected strokes. One entry point keeps to thin rules and answers the closed rectangles that
 * they form. The other draws horizontal and vertical rules into separate grids, decides which
 * strokes frame or divide the region, and sorts the elements accordingly. Both need PrepareRaster
 * to succeed before any cell is used, and otherwise find no frame. Decisions are made on cells and
 * carried back to page coordinates or elements at the end.
 */
#include "layout/processors/detection/frame_lines.h"

#include <algorithm>

#include "layout/basics/rule_thickness.h"
#include "layout/processors/detection/analyzer_raster.h"

namespace layout {
namespace {

using Analyzer = CJXQDFLR_BaseAnalyzer;

constexpr float kSlender = 5;  // times as long as thick

// ---- Closed frames

bool IsThinRule(const CJXQDFLR_ContentElement& element) {
  if (!element.IsPath() && !element.IsImage()) return false;
  const CJXQDFLR_Rect box = GetElementBox(element);
  return box.IsRuleLike() && box.LongSide() > kSlender * box.ShortSide() &&
         box.ShortSide() <= thickest::kSlenderRule;
}

// At least a cell each way, of the two beside the edge.
CJXQDFLR_IntRange Widened(CJXQDFLR_IntRange cells, int count) {
  // An empty range at 7 becomes 6 to 8; at 0 it becomes 0 to 1, clipped to the grid. Without this
  // a rule of no thickness would fill no cell.
  return cells.HasLength() ? cells
                           : CJXQDFLR_IntRange{std::max(cells.begin - 1, 0), std::min(cells.end + 1, count)};
}

// Whether a rule runs along each side, give or take two cells.
bool IsClosedFrame(const PixelRect& cells, const Analyzer& raster) {
  constexpr float kMostOfSide = 0.85f;
  const int last_column = cells.x + cells.width - 1, last_row = cells.y + cells.height - 1;
  const auto is_ruled = [&](CJXQDFLR_IntRange along, int place, int limit, auto cell_at) {
    // A side may come to lie in a neighbouring cell, so those are tried as well, nearest first;
    // places off the grid are skipped.
    for (const int offset : {0, 1, -1, 2, -2}) {
      if (place + offset < 0 || place + offset >= limit) continue;
      int filled = 0;
      for (int i = along.begin; i < along.end; ++i) {
        filled += raster.rules[cell_at(i, place + offset)] == Analyzer::kFilled;
      }
      // A side of 20 cells needs 18 filled, as 17 is no more than 0.85 of it.
      if (static_cast<float>(filled) > kMostOfSide * static_cast<float>(along.Length())) return true;
    }
    return false;
  };
  // The two swap their arguments so that is_ruled can walk along either direction.
  const auto in_row = [&](int column, int row) { return raster.IndexOf(column, row); };
  const auto in_column = [&](int row, int column) { return raster.IndexOf(column, row); };
  const CJXQDFLR_IntRange columns{cells.x, last_column}, rows{cells.y, last_row};
  return is_ruled(columns, cells.y, raster.rows(), in_row) &&
         is_ruled(columns, last_row, raster.rows(), in_row) &&
         is_ruled(rows, cells.x, raster.columns(), in_column) &&
         is_ruled(rows, last_column, raster.columns(), in_column);
}

// ---- Rules around a region

struct Stroke {
  // Rows count upwards from the region's foot, so `top` is the greater value.
  float left, right, bottom, top;  // in cells
  size_t component;

  CJXQDFLR_Rect Box() const { return {left, right, bottom, top}; }
};

bool AreNear(const Stroke& a, const Stroke& b) {
  const CJXQDFLR_Rect common = a.Box().Intersection(b.Box());
  const float reach_x = std::max(0.05f * (b.right - b.left), 2.5f);
  const float reach_y = std::max(0.05f * (b.top - b.bottom), 2.5f);
  return common.Width() >= -reach_x && common.Height() >= -reach_y;
}

// Whether vertical strokes join both ends of two horizontal ones, the upper one first.
bool AreBoxed(const Stroke& upper, const Stroke& lower, std::span<const Stroke> verticals) {
  constexpr float kReach = 2;  // points
  const auto near = [](float a, float b) { return std::abs(a - b) <= kReach; };
  // One and the same vertical must meet both rules, with its own ends at their heights; two
  // shorter ones, one above the other, do not count.
  const auto is_joined = [&](float upper_end, float lower_end) {
    return std::ranges::any_of(verticals, [&](const Stroke& vertical) {
      const float x = (vertical.left + vertical.right) / 2;
      return near(upper_end, x) && near(lower_end, x) && near((upper.bottom + upper.top) / 2, vertical.top) &&
             near((lower.bottom + lower.top) / 2, vertical.bottom);
    });
  };
  return is_joined(upper.left, lower.left) && is_joined(upper.right, lower.right);
}

// Which components are rules around the region.
struct FrameComponents {
  std::vector<bool> horizontal, vertical;
};

// Collects the strokes first, then marks them in two passes: long rules that meet a tall vertical,
// together with it, and long rules that form no box with a neighbour. Marks are only ever set, so
// a boxed rule stays kept if the first pass took it.
FrameComponents FilterFrameComponents(std::span<const Analyzer::Component> horizontal,
                                      std::span<const Analyzer::Component> vertical, const Analyzer& raster) {
  constexpr float kThickest = 5.25f, kMostOfRegion = 0.8f;
  // Short strokes of this length stand for a mark of one font size and a half.
  constexpr CJXQDFLR_FloatRange kShortStroke{15.5f, 15.75f};
  FrameComponents kept{std::vector<bool>(horizontal.size()), std::vector<bool>(vertical.size())};
  const float scale = raster.scale();
  const auto stroke_of = [&](const Analyzer::Component& component, size_t index) {
    const PixelRect cells = raster.CellsOf(component);
    return Stroke{static_cast<float>(cells.x), static_cast<float>(cells.x + cells.width),
                  static_cast<float>(cells.y), static_cast<float>(cells.y + cells.height), index};
  };

  std::vector<Stroke> long_rules, verticals;
  for (size_t i = 0; i < horizontal.size(); ++i) {
    const Stroke stroke = stroke_of(horizontal[i], i);
    const float width = stroke.right - stroke.left;
    // Kept for its length alone, whatever its thickness and the width of the region.
    if (scale * width > kShortStroke.lo && scale * width < kShortStroke.hi) {
      kept.horizontal[i] = true;
    } else if (scale * (stroke.top - stroke.bottom) < kThickest &&
               width > kMostOfRegion * static_cast<float>(raster.columns())) {
      long_rules.push_back(stroke);
    }
  }
  for (size_t i = 0; i < vertical.size(); ++i) {
    const Stroke stroke = stroke_of(vertical[i], i);
    const float width = stroke.right - stroke.left;
    if (2 * width < stroke.top - stroke.bottom && scale * width < kThickest) verticals.push_back(stroke);
  }

  for (const Stroke& side : verticals) {
    // Only verticals over 0.8 of the region's height can be its sides; the shorter ones remain in
    // the list for AreBoxed.
    if (side.top - side.bottom <= kMostOfRegion * static_cast<float>(raster.rows())) continue;
    for (const Stroke& rule : long_rules) {
      if (AreNear(side, rule)) kept.vertical[side.component] = kept.horizontal[rule.component] = true;
    }
  }
  // AreBoxed wants the upper rule first, and only neighbours in this order are compared.
  std::ranges::stable_sort(long_rules, std::greater(), &Stroke::top);
  std::vector<bool> is_boxed(long_rules.size());
  // Written with i + 1, since size() - 1 would wrap around for an empty list.
  for (size_t i = 0; i + 1 < long_rules.size(); ++i) {
    if (AreBoxed(long_rules[i], long_rules[i + 1], verticals)) is_boxed[i] = is_boxed[i + 1] = true;
  }
  for (size_t i = 0; i < long_rules.size(); ++i) {
    if (!is_boxed[i]) kept.horizontal[long_rules[i].component] = true;
  }
  return kept;
}

// Rules of one direction, and the connected strokes that they form.
class RuleLayer {
 public:
  // Keeps a reference, so the raster must outlive the layer.
  explicit RuleLayer(const Analyzer& raster) : raster_(raster), grid_(raster.rules.size()) {}

  void Add(size_t element, const CJXQDFLR_Rect& box) {
    PixelRect cells = raster_.CellsUnder(box);
    // A hairline may come out with no cells across; it must still fill one, or MarkElements could
    // not find it again.
    cells.width = std::max(cells.width, 1);
    cells.height = std::max(cells.height, 1);
    rules_.push_back({element, raster_.IndexOf(cells.x, cells.y)});
    for (int row = cells.y; row < cells.y + cells.height; ++row) {
      std::fill_n(grid_.begin() + raster_.IndexOf(cells.x, row), cells.width, Analyzer::kFilled);
    }
  }
  std::vector<Analyzer::Component> Components() const { return raster_.FindConnectedComponents(grid_); }

  // A rule belongs to one component, that of any of its cells.
  void MarkElements(std::span<const Analyzer::Component> components, const std::vector<bool>& is_kept,
                    std::vector<bool>& marked) const {
    // `components` must come from this layer's Components, and `is_kept` runs parallel to them.
    // Marks are only added, so both layers can write to the same list.
    std::vector<bool> cells(grid_.size());
    for (size_t i = 0; i < components.size(); ++i) {
      if (!is_kept[i]) continue;
      for (const int cell : components[i]) cells[cell] = true;
    }
    for (const Rule& rule : rules_) {
      if (cells[rule.cell]) marked[rule.element] = true;
    }
  }

 private:
  struct Rule {
    size_t element;
    int cell;
  };

  const Analyzer& raster_;
  Analyzer::Grid grid_;
  std::vector<Rule> rules_;
};

}  // namespace

std::vector<CJXQDFLR_Rect> FindRuledFrames(ElementSpan elements) {
  constexpr int kLeastSide = 3;  // cells between opposite sides
  std::vector<CJXQDFLR_Rect> frames;
  Analyzer raster(elements);
  if (!raster.PrepareRaster()) return frames;
  for (const CJXQDFLR_ContentElement* element : elements) {
    if (!IsThinRule(*element)) continue;
    const PixelRect cells = raster.CellsOf(GetElementBox(*element));
    raster.FillRuleCells(PixelRect::FromRanges(Axis::X, Widened(cells.Columns(), raster.columns()),
                                               Widened(cells.Rows(), raster.rows())));
  }
  for (const Analyzer::Component& component : raster.FindConnectedComponents(raster.rules)) {
    const PixelRect cells = raster.CellsOf(component);
    if (cells.width <= kLeastSide || cells.height <= kLeastSide || !IsClosedFrame(cells, raster)) continue;
    const auto edge = [&](float origin, int cell) {
      return origin + raster.scale() * static_cast<float>(cell);
    };
    const CJXQDFLR_Rect& region = raster.region();
    // With the region's left at 50, a scale of 0.5 and 41 cells from column 10 on, the frame runs
    // from 55 to 75.
    frames.push_back({edge(region.left, cells.x), edge(region.left, cells.x + cells.width - 1),
                      edge(region.bottom, cells.y), edge(region.bottom, cells.y + cells.height - 1)});
  }
  return frames;
}

FrameLines SplitFrameLines(ElementSpan elements) {
  FrameLines split;
  Analyzer raster(elements);
  if (!raster.PrepareRaster()) {
    // Without a raster no element is taken for a frame, and none is lost.
    split.others.assign(elements.begin(), elements.end());
    return split;
  }
  // Two layers, so that rules which cross are not joined into one component.
  RuleLayer horizontal(raster), vertical(raster);
  for (size_t i = 0; i < elements.size(); ++i) {
    if (!elements[i]->IsPath() && !elements[i]->IsImage()) continue;
    const CJXQDFLR_Rect box = GetElementBox(*elements[i]);
    if (!box.IsRuleLike()) continue;
    // A rule of 10 by 4 is slender in neither direction and stays among the others.
    if (box.Width() > kSlender * box.Height()) {
      horizontal.Add(i, box);
    } else if (box.Height() > kSlender * box.Width()) {
      vertical.Add(i, box);
    }
  }
  const std::vector<Analyzer::Component> across = horizontal.Components(), down = vertical.Components();
  const FrameComponents kept = FilterFrameComponents(across, down, raster);
  std::vector<bool> is_frame(elements.size());
  horizontal.MarkElements(across, kept.horizontal, is_frame);
  vertical.MarkElements(down, kept.vertical, is_frame);
  // Each element lands in exactly one list, and both keep the order of the input.
  for (size_t i = 0; i < elements.size(); ++i) {
    (is_frame[i] ? split.frame : split.others).push_back(elements[i]);
  }
  return split;
}

}  // namespace layout
