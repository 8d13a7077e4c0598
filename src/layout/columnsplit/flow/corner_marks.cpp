/*
 * Finds pages whose corners hold two strokes each and tells what these strokes cover along either
 * axis. Paths near the head or foot are gathered by page object, tested corner by corner, and
 * reduced to two ranges per axis. The result is kept with the job by line axis, so the page is
 * searched once per axis, even if nothing is found.
 */
#include "layout/columnsplit/flow/corner_marks.h"

#include <algorithm>
#include <map>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/element_access.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

struct CornerMarksOfPage {
  std::map<Axis, PerAxis<CJXQDFLR_RangeList>> by_line_axis;
};

constexpr size_t kStrokes = 8;  // two in each corner

bool HasTwoInEachCorner(const std::vector<CJXQDFLR_Rect>& strokes, const CJXQDFLR_Rect& page, float width) {
  const CJXQDFLR_FloatRange left{page.left, page.left + width}, right{page.right - width, page.right};
  const CJXQDFLR_FloatRange bottom{page.bottom, page.bottom + width}, top{page.top - width, page.top};
  for (const CJXQDFLR_FloatRange& x : {left, right}) {
    for (const CJXQDFLR_FloatRange& y : {bottom, top}) {
      const CJXQDFLR_Rect corner = CJXQDFLR_Rect::FromRanges(Axis::X, x, y);
      // A stroke counts for a corner if its box lies wholly inside; exactly two must.
      if (std::ranges::count_if(strokes, [&](const auto& s) { return corner.Contains(s); }) != 2)
        return false;
    }
  }
  return true;
}

PerAxis<CJXQDFLR_RangeList> DetectCornerMarks(const ColumnContext& context) {
  constexpr float kWidestMargin = 80;  // points
  const CJXQDFLR_StructureElement* root = GetRootStructureElement(context.region);
  const CJXQDFLR_Rect page = context.frame.Turn(context.job().GetPageRect());
  if (!root || !page.HasArea()) return {};
  // A page 842 high gets 80, one 300 high gets 60.
  const float width = std::min(0.2f * page.Height(), kWidestMargin);
  const CJXQDFLR_FloatRange head{page.top - width, page.top}, foot{page.bottom, page.bottom + width};

  std::map<int, std::vector<CJXQDFLR_Rect>> strokes_of_object;
  ForEachContentElement(*root, [&](CJXQDFLR_ContentElement& element) {
    if (!element.IsPath()) return;
    const CJXQDFLR_Rect box = BoxOf(context, element);
    if (head.Contains(box.Vertical()) || foot.Contains(box.Vertical())) {
      strokes_of_object[element.GetPageObjectIndex()].push_back(box);
    }
  });

  PerAxis<CJXQDFLR_RangeList> marks;
  // Heights run from the top down here, so the range at the head comes first in the test below.
  marks.y.forward = false;
  for (const auto& [index, strokes] : strokes_of_object) {
    if (strokes.size() != kStrokes || !HasTwoInEachCorner(strokes, page, width)) continue;
    for (const CJXQDFLR_Rect& stroke : strokes) {
      for (const Axis axis : base::kAxes) marks[axis].InsertRange(Along(stroke, axis));
    }
  }
  for (const Axis axis : base::kAxes) {
    // Leaves the largest gap open: gaps of 12, 700 and 12 are closed below 699, which gives two
    // ranges. A second gap within a point of the largest would stay open too, and the count then
    // refuses the marks.
    RangeListCloseGapsBelow(marks[axis], marks[axis].ExtremeGap(Extreme::kLargest) - 1);
  }
  const bool frame_the_page = marks.x.Count() == 2 && marks.y.Count() == 2 && head.Contains(marks.y.At(0)) &&
                              foot.Contains(marks.y.At(1));
  return frame_the_page ? marks : PerAxis<CJXQDFLR_RangeList>{};
}

}  // namespace

const CJXQDFLR_RangeList& CornerMarkRanges(const ColumnContext& context, Axis axis) {
  auto& known = context.job().PerJob<CornerMarksOfPage>().by_line_axis;
  // Inserts an empty entry if there is none, so one lookup both finds and reserves the place.
  const auto [marks, is_new] = known.try_emplace(context.frame.LineAxis());
  if (is_new) marks->second = DetectCornerMarks(context);
  return marks->second[axis];
}

}  // namespace layout::ColumnSplit
