/*
 * Judges from the boxes of its paths, and from how many texts and images go with them, whether a
 * group looks like a chart on axes. Simple counts settle the clear cases first; then the paths
 * must look like a filled plot or show bars, and last the axes are examined. For these, paths are
 * sorted into thin lines and thick bars, and the pieces of each are joined. Several thresholds
 * depend on the edition of the group's first element.
 */
#include "layout/processors/detection/charts/axis_charts.h"

#include <algorithm>

#include "layout/basics/rule_thickness.h"
#include "layout/elements/element_boxes.h"
#include "layout/processors/detection/analyzer_raster.h"
#include "layout/processors/detection/box_lists.h"

namespace layout {
namespace {

using Boxes = std::vector<CJXQDFLR_Rect>;

// ---- Lines and bars

struct Strokes {
  explicit Strokes(const Boxes& paths) {
    constexpr float kLong = 2, kBar = 1.05f, kReach = 0.05f, kBarReach = 5, kShortest = 0.5f;
    for (const CJXQDFLR_Rect& box : paths) {
      const float width = box.Width(), height = box.Height();
      // Boxes that are nearly square enter no list: 10 by 9.8 is no bar, since 10 is not above
      // 1.05 * 9.8 = 10.29.
      if (height < thickest::kPlainRule && width > kLong * height) {
        across.push_back(box);
      } else if (width < thickest::kPlainRule && height > kLong * width) {
        upright.push_back(box);
      }
      if (height > thickest::kPlainRule && width > kBar * height) {
        wide_bars.push_back(box);
      } else if (width > thickest::kPlainRule && height > kBar * width) {
        high_bars.push_back(box);
      }
    }
    const CJXQDFLR_Rect whole = BoxAround(paths);
    // Pieces of a broken line are joined before lengths are judged, as each alone could fail the
    // test below. In a drawing 400 wide, horizontal pieces up to 20 apart join, and the result
    // must be at least 200 long.
    MergeCloseSegments(across, kReach * whole.Width());
    MergeCloseSegments(upright, kReach * whole.Height());
    MergeCloseSegments(wide_bars, kBarReach);
    MergeCloseSegments(high_bars, kBarReach);
    std::erase_if(upright, [&](const auto& line) { return line.Height() < kShortest * whole.Height(); });
    std::erase_if(across, [&](const auto& line) { return line.Width() < kShortest * whole.Width(); });
  }

  Boxes across, upright, wide_bars, high_bars;
};

// Without bars the share is 0, which exceeds none of the thresholds it is compared with.
float ShareOf(const Boxes& bars, auto test) {
  return static_cast<float>(std::ranges::count_if(bars, test)) / (static_cast<float>(bars.size()) + kEpsilon);
}

// Axes that meet, or bars that begin at one. Where there are none, only a dense drawing is refused.
bool HasAxisEvidence(const Boxes& paths, bool is_dense) {
  constexpr float kReach = 1, kSameEdge = 2, kMostBars = 0.5f, kHanging = 0.8f;
  const Strokes strokes(paths);
  if (!strokes.across.empty() && !strokes.upright.empty()) {
    const CJXQDFLR_Rect across = *std::ranges::max_element(strokes.across, {}, &CJXQDFLR_Rect::Width);
    const CJXQDFLR_Rect upright = *std::ranges::max_element(strokes.upright, {}, &CJXQDFLR_Rect::Height);
    // The longest line of each direction stands for the axis. Both are lengthened by one unit, so
    // that axes which stop just short of their corner still meet.
    if (across.Inflated(kReach, 0).Meets(upright.Inflated(0, kReach))) return true;
  } else if (!strokes.upright.empty()) {
    const float axis = std::ranges::min_element(strokes.upright, {}, &CJXQDFLR_Rect::left)->left;
    // More than half of the wide bars must begin within 2 units of the leftmost line. With the
    // axis at 100, bars that begin at 100, 101 and 140 pass with two of three.
    if (ShareOf(strokes.wide_bars, [&](const auto& bar) { return std::abs(bar.left - axis) <= kSameEdge; }) >
        kMostBars) {
      return true;
    }
  } else if (!strokes.across.empty()) {
    const float axis = std::ranges::min_element(strokes.across, {}, &CJXQDFLR_Rect::bottom)->bottom;
    // Wide bars that mostly lie below the lowest line refuse the drawing at once, before the high
    // bars are looked at and however few paths there are.
    if (ShareOf(strokes.wide_bars, [&](const auto& bar) { return bar.top < axis; }) > kHanging) return false;
    if (ShareOf(strokes.high_bars,
                [&](const auto& bar) { return std::abs(bar.bottom - axis) <= kSameEdge; }) > kMostBars) {
      return true;
    }
  }
  // Two axes that do not meet end here as well, so missing evidence counts only against a dense
  // drawing.
  return !is_dense;
}

// ---- The look of the whole

// Small bars side by side, or marks above a single line.
bool HasBars(const Boxes& paths, const CJXQDFLR_Rect& whole, Edition edition) {
  constexpr float kFullWidth = 0.95f;
  constexpr PerEdition<float> kThinnestBar{.full = 0.8f, .lite = 1.55f}, kWidestBar{.full = 35, .lite = 15},
      kHighestBar{.full = 25.5f, .lite = 15}, kLeastCovered{.full = 0.55f, .lite = 0.6f};
  CJXQDFLR_RangeList covered;
  int full_rules = 0;
  for (const CJXQDFLR_Rect& box : paths) {
    const float width = box.Width(), height = box.Height();
    if (!box.IsRuleLike()) {
      const bool is_bar = width > kThinnestBar[edition] && width < kWidestBar[edition] &&
                          height > kThinnestBar[edition] && height < kHighestBar[edition];
      if (is_bar) covered.InsertRange(box.Horizontal());
    } else if (width > height) {
      // A slender rule across nearly the whole width counts as a base line. With none or several
      // of them, only the covered width can still decide.
      full_rules += width > kFullWidth * whole.Width() && height < thickest::kSlenderRule;
      if (height > thickest::kSlenderRule) covered.InsertRange(box.Horizontal());
    }
  }
  // In the full edition, a drawing 200 wide needs more than 110 units covered, unless it has its
  // single base line and at least one range.
  return covered.TotalLength() > kLeastCovered[edition] * whole.Width() ||
         (!covered.IsEmpty() && full_rules == 1);
}

}  // namespace

bool IsAxisChartGroup(const ElementList& group) {
  constexpr float kSameArea = 0.1605f, kMostRules = 0.9f;
  constexpr PerEdition<float> kLeastFilled{.full = 0.12f, .lite = 0.05f};
  constexpr Editions kMayBeLinesOnly = kFullOnly, kRefusesMuchDetail = kFullOnly;
  constexpr size_t kTextsAPath = 20;
  constexpr int kMaxPaths = 170, kMaxPathsOfClearChart = 260;  // without any text
  if (group.empty()) return false;
  const Edition edition = group.front()->GetVersion();
  Boxes paths, shapes;  // shapes are more than marks and rules
  size_t texts = 0, images = 0;
  for (const CJXQDFLR_ContentElement* element : group) {
    texts += element->IsText();
    images += element->IsImage();
    if (!element->IsPath()) continue;
    const CJXQDFLR_Rect box = GetElementBox(*element);
    if (box.IsInvalid()) continue;
    paths.push_back(box);
    if (!box.IsDotLike() && !(box.IsRuleLike() && box.ShortSide() < thickest::kPlainRule))
      shapes.push_back(box);
  }
  if (paths.size() < 2 && images == 0) return false;
  // Without paths this limit is 0, so in the full edition images with any text among them are
  // refused here, while images alone pass in the next step.
  if (kRefusesMuchDetail[edition] && texts > kTextsAPath * paths.size()) return false;
  if (paths.empty()) return true;

  const CJXQDFLR_Rect whole = BoxAround(paths), plot = BoxAround(shapes);
  // The shapes are among the paths, so this is the share of the whole that their box takes up: 100
  // by 80 within 200 by 200 gives 0.2 and passes.
  const bool fills_axes =
      shapes.empty() || plot.Intersection(whole).Area() / (plot.United(whole).Area() + kEpsilon) > kSameArea;
  // Areas are added without regard to overlap, so shapes on top of each other count several times.
  float filled = 0;
  for (const CJXQDFLR_Rect& shape : shapes) filled += shape.Area();
  // Where no shape has an area, marks and rules must make up over nine tenths of the paths: 19 of
  // 20 pass, 17 do not. In the lite edition such a drawing also needs a shape, or must pass by its
  // bars.
  const bool is_filled = filled > 0 ? filled / (whole.Area() + kEpsilon) > kLeastFilled[edition]
                                    : static_cast<float>(paths.size() - shapes.size()) >
                                          kMostRules * static_cast<float>(paths.size());
  const bool has_bars = HasBars(paths, whole, edition);
  const bool is_plot = fills_axes && is_filled && (kMayBeLinesOnly[edition] || !shapes.empty());
  if (!is_plot && !has_bars) return false;

  // Being both a plot and a set of bars raises the number of paths that still counts as sparse
  // from 170 to 260. Dots are not counted.
  const int most = is_plot && has_bars ? kMaxPathsOfClearChart : kMaxPaths;
  const auto count = std::ranges::count_if(paths, [](const auto& box) { return !box.IsDotLike(); });
  return HasAxisEvidence(paths, kRefusesMuchDetail[edition] && count > most && texts == 0 && images == 0);
}

}  // namespace layout
