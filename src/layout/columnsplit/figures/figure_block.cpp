/*
 * Decides whether a band of a region is a figure. The band's elements are sorted into graphics,
 * text that may be labels, and the rest, and text lying on exactly one graphic is then left out of
 * the count. The graphics that remain must make up about two thirds of the count and stand clear
 * of the other content on at least one axis. The public function hands this work to AskOnce
 * together with the block's kinds.
 */
#include "layout/columnsplit/figures/figure_block.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/elements/element_access.h"

namespace layout::ColumnSplit {
namespace {

using Boxes = std::vector<CJXQDFLR_Rect>;

bool MostlyOverlap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  // Ranges 0..10 and 2..12 share 8 of 12 and pass, while 0..10 and 5..15 share 5 of 15 and fail. A
  // label much shorter than its figure fails too.
  return a.Intersection(b).Length() > 0.5f * a.United(b).Length();
}

bool SitsOn(const CJXQDFLR_Rect& label, const CJXQDFLR_Rect& figure) {
  // The area is needed besides both axes, because two shifts add up. Squares of side 10 moved by
  // 2.5 both ways share 7.5 of 12.5 on either axis, yet only 56.25 of 156.25 in area.
  return MostlyOverlap(label.Horizontal(), figure.Horizontal()) &&
         MostlyOverlap(label.Vertical(), figure.Vertical()) &&
         label.Intersection(figure).Area() > 0.5f * label.United(figure).Area();
}

// Takes out the labels that sit on exactly one figure, and tells how many these were.
int TakeFigureLabels(Boxes& labels, Boxes& figures) {
  // Both lists must be in order from left to right, since start moves forward only and is kept
  // from one label to the next.
  std::ranges::stable_sort(labels, {}, &CJXQDFLR_Rect::left);
  std::ranges::stable_sort(figures, {}, &CJXQDFLR_Rect::left);
  size_t start = 0;  // all figures before it end left of the labels that are still to come
  return std::erase_if(labels, [&](const CJXQDFLR_Rect& label) {
    while (start < figures.size() && figures[start].right < label.left) ++start;
    int below = 0;
    for (size_t i = start; i < figures.size() && figures[i].left <= label.right && below < 2; ++i) {
      below += SitsOn(label, figures[i]);
    }
    // A label that matches two stacked figures stays a label, so the search can stop at two.
    return below == 1;
  });
}

struct Covered {
  PerAxis<CJXQDFLR_RangeList> of;

  void Add(const CJXQDFLR_Rect& box) {
    for (const Axis axis : base::kAxes) of[axis].InsertRange(Along(box, axis));
  }
};

bool IsFigureBlock(const ColumnContext& context, const ColumnBlock& block) {
  constexpr float kMostElements = 0.67f;
  if (block.axis == Axis::X || (block.graphic_profile.IsEmpty() && block.line_profile.IsEmpty()))
    return false;
  const float size = block.font_size > kEpsilon ? block.font_size : GetContextMinUnit(context);
  const float aspect = MaxPartedElementAspect(block.elements, 1.5f);
  const bool loose = IsMidPathPartShareHigh(context);

  Boxes figures, labels;
  Covered by_figures, by_others;
  for (const CJXQDFLR_ContentElement* element : block.elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (!box.HasArea()) continue;
    if (IsInlineGraphicElement(*element, size, aspect, loose)) {
      figures.push_back(box);
      by_figures.Add(box);
    } else if (element->IsText() && IsContentClassElement(context, *element)) {
      labels.push_back(box);
    } else {
      by_others.Add(box);
    }
  }
  if (figures.empty() || by_figures.of.x.TotalLength() < 0.5f * block.covered_length) return false;

  const int counted = static_cast<int>(block.elements.size()) - TakeFigureLabels(labels, figures);
  // With twelve squares and twelve labels on them, 12 * 0.67 = 8.04 is not above 12, so the band
  // goes on. With the texts beside the squares, 24 * 0.67 = 16.08 is, and it fails. Elements
  // without area count as well.
  if (counted * kMostElements > figures.size()) return false;
  for (const CJXQDFLR_Rect& label : labels) by_others.Add(label);
  // Small graphics inside the text are none.
  return !std::ranges::all_of(base::kAxes, [&](Axis axis) {
    // The band fails only if the other content covers the figures on both axes, give or take a
    // quarter of the font size. Labels taken out above no longer count as such content.
    return RangeListCoversAll(by_others.of[axis], by_figures.of[axis], 0.25f * size);
  });
}

}  // namespace

bool IsFigureBand(const ColumnContext& context, const ColumnBlock& block) {
  return AskOnce(context, block.kinds, BlockKind::kFigure, [&] { return IsFigureBlock(context, block); });
}

}  // namespace layout::ColumnSplit
