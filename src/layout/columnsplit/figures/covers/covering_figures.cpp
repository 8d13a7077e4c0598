/*
 * Finds the graphics that break up a region's columns. Neighbouring graphics are gathered into
 * candidate records, and a look at the region as a whole can reject them all at once; what remains
 * passes through a row of filters. NoteBrokenColumns writes flags into the surviving records and
 * the removal after it reads them, so those two steps must keep their order.
 */
#include "layout/columnsplit/figures/covers/covering_figures.h"

#include <algorithm>

#include "layout/basics/box_grid.h"
#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/covers/cover_checks.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/elements/content_element.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

ElementList CollectGraphics(const ColumnContext& context) {
  const float unit = GetContextMinUnit(context);
  ElementList graphics;
  // Paths that count as lines at this unit stay out, so they neither form a figure nor join others
  // into one.
  for (const ColumnBlock& band : GapContextVectorForAxis(context, Axis::Y)) {
    std::ranges::copy_if(
        band.graphic_elements, std::back_inserter(graphics),
        [&](const CJXQDFLR_ContentElement* element) { return !IsLinePathElement(*element, unit); });
  }
  return graphics;
}

// Whether neighbouring graphics are one figure: paths alone, with no text at their height that was painted
// before the last of them.
bool IsOneDrawing(const ColumnContext& context, const FigureRecord& figure) {
  if (!std::ranges::all_of(figure.elements, &CJXQDFLR_ContentElement::IsPath)) return false;
  CJXQDFLR_IntRange painted;
  for (const ColumnBlock& band : CollectBlocksOverlapping(context, figure.extent, Axis::Y)) {
    for (const SharedElements* elements : {&band.text_elements, &band.line_elements}) {
      for (const CJXQDFLR_ContentElement* element : *elements) {
        if (RangesOverlap(BoxOf(context, *element).Horizontal(), figure.cross_extent,
                          Touching::DoesNotCount)) {
          painted.Union(PageObjectOf(*element));
        }
      }
    }
  }
  // `painted` spans the object indices of the text and lines that overlap the figure along the
  // lines, so the earliest of them decides. With paths at 3 to 8 the extent ends at 9: text from
  // 12 on leaves one drawing, text at 5 or at 1 does not.
  return !painted.HasLength() || painted.begin >= figure.indices.Extent().end;
}

std::vector<FigureRecord> MakeFigures(const ColumnContext& context) {
  std::vector<FigureRecord> figures;
  const auto add = [&](ElementSpan elements) { figures.emplace_back().Add(context, elements); };
  for (const ElementList& group : GroupNeighbouringGraphics(context, CollectGraphics(context))) {
    // The whole group is added on trial, since IsOneDrawing judges a finished record; if it fails,
    // the record gives way to one for each run of object indices.
    add(group);
    if (group.size() == 1 || IsOneDrawing(context, figures.back())) continue;
    figures.pop_back();
    for (const ElementList& run : GroupElementsByBridgedIndexRuns(group)) add(run);
  }
  return figures;
}

// Content without any gap, over which figures overlap, says nothing about columns.
bool IsRegionBlocked(const ColumnContext& context, const std::vector<FigureRecord>& figures) {
  const float narrow = GetClampedTenth(GetContextMinUnit(context));
  for (const Axis axis : base::kAxes) {
    CJXQDFLR_RangeList covered = GapContextRangesForAxis(context, axis);
    if (covered.ExtremeGap(Extreme::kLargest) > narrow) return false;
    for (const FigureRecord& figure : figures) {
      covered.InsertRange(axis == Axis::Y ? figure.extent : figure.cross_extent);
    }
    // Adding figures can also open a gap, when one stands beyond the ranges, so the test is
    // repeated.
    if (covered.ExtremeGap(Extreme::kLargest) > narrow) return false;
  }
  std::vector<CJXQDFLR_Rect> content, boxes;
  for (const CJXQDFLR_ContentElement* element :
       CollectContextBlockElements(context, {.content = true, .rules = true})) {
    content.push_back(BoxOf(context, *element));
  }
  for (const FigureRecord& figure : figures) boxes.push_back(figure.Box());
  const BoxGrid content_grid(content), figure_grid(boxes);
  for (int i = 0; i < std::ssize(boxes); ++i) {
    for (const int other : figure_grid.Meeting(boxes[i])) {
      const CJXQDFLR_Rect common = boxes[i].Intersection(boxes[other]);
      // `other > i` takes each pair once and keeps a figure from meeting itself. Sharing an edge
      // is not enough, and text or rules must lie where the two overlap.
      if (other > i && common.HasArea() && !content_grid.Meeting(common).empty()) return true;
    }
  }
  return false;
}

}  // namespace

std::vector<FigureRecord> FindCoveringFigures(const ColumnContext& context) {
  std::vector<FigureRecord> figures = MakeFigures(context);
  if (figures.empty() || IsRegionBlocked(context, figures)) return {};
  const auto drop_if = [&](auto test) {
    std::erase_if(figures, [&](const FigureRecord& figure) { return test(context, figure); });
  };
  drop_if(EnclosesBlock);
  drop_if(IsPlainFigure);
  DropBlankUnderlays(context, figures);
  // Both flags start out false, so a record for which neither gets set here goes in the next step.
  for (FigureRecord& figure : figures) NoteBrokenColumns(context, figure);
  std::erase_if(figures,
                [](const FigureRecord& figure) { return !figure.fills_column_gap && !figure.cuts_columns; });
  DropTableRowFigures(context, figures);
  return figures;
}

}  // namespace layout::ColumnSplit
