// A figure drawn in many small pieces falls apart into several blocks: the bars of a chart, short strokes, a
// patchwork of shapes in one colour.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/kinds/kind_checks.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/elements/ink/element_color.h"

namespace layout::ColumnSplit {
namespace {

// The blocks that may be one figure.
struct Fragments {
  // The axis of the blocks themselves: along is measured on it, across on the other one.
  Axis axis;
  CJXQDFLR_RangeList along, across;  // what they cover
  ElementList drawn;                 // their graphics and rules
  float touching;                    // pieces this close hang together

  // From the first start to the last end, with the gaps included, unlike TotalLength.
  float Length() const { return along.Extent().Length(); }
  float Breadth() const { return across.Extent().Length(); }
};

// Whether pieces of one painting run make up most of a loose drawing.
bool IsConnectedPieceGroup(const ColumnContext& context, const Fragments& figure) {
  if (figure.drawn.size() < 2) return false;
  const ElementGroups runs =
      GroupElementsByIndexRuns(figure.drawn, [&](const CJXQDFLR_IntRange& a, const CJXQDFLR_IntRange& b) {
        return AreRangesJoinableByGap(context, a, b);
      });
  // Rounded up, so of 4 elements a run needs 3 and of 2 it needs both.
  const float least_size = std::ceil(0.66f * figure.drawn.size());
  return std::ranges::any_of(runs, [&](const ElementList& run) {
    if (run.size() < least_size) return false;
    const CJXQDFLR_RangeList along = ProjectElementsOnAxis(context, run, figure.axis);
    const CJXQDFLR_RangeList across = ProjectElementsOnAxis(context, run, base::Other(figure.axis));
    // A run has to hang together and reach three quarters of the figure both ways, yet leave over
    // a quarter uncovered. That last condition keeps out a solid area.
    return along.ExtremeGap(Extreme::kLargest) <= figure.touching &&
           across.ExtremeGap(Extreme::kLargest) <= figure.touching &&
           along.Extent().Length() >= 0.75f * figure.Length() &&
           across.Extent().Length() >= 0.75f * figure.Breadth() &&
           ComputeRunCoverageRatio(context, run) < 0.75f;
  });
}

// Sorts the drawn elements into thin strokes along and across the axis. They make a figure when
// they are the clear majority, cover enough of one direction or belong to one painting run, and
// the pieces leave no real gap.
bool IsStrokeFigure(const ColumnContext& context, const Fragments& figure) {
  const float unit = GetContextMinUnit(context);
  const float length = figure.Length(), breadth = figure.Breadth();
  const float half_area = 0.5f * length * breadth;
  // For a unit of 10 and a figure of 100 by 40 this is 0.3 * 40 = 12. The result stays between 7.5
  // and 15 for that unit, and is never below 2.
  const float thin =
      std::max(std::min(1.5f * unit, std::max(0.75f * unit, 0.3f * std::min(length, breadth))), 2.0f);
  CJXQDFLR_RangeList pieces, strokes_across, strokes_along;
  size_t strokes = 0;
  for (const CJXQDFLR_ContentElement* element : figure.drawn) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (box.IsInvalid()) continue;
    const CJXQDFLR_FloatRange along = Along(box, figure.axis), across = Across(box, figure.axis);
    const float a = along.Length(), d = across.Length();
    pieces.InsertRange(along);
    // A piece larger than half of the figure, such as a background, is no stroke. It still helps
    // to cover the figure and still counts in the number of drawn elements.
    if (a * d > half_area) continue;
    // Thin on the axis and more than twice as long across it. Such a stroke is noted by its place
    // along the axis, so a row of bars fills strokes_across.
    if (a < thin && a < 0.5f * d) {
      strokes_across.InsertRange(along);
      ++strokes;
    } else if (d < thin && d < 0.5f * a) {
      strokes_along.InsertRange(across);
      ++strokes;
    }
  }
  // Of 3 elements 2 are not enough, since 0.67 * 3 = 2.01; of 4 it takes 3.
  if (strokes < 0.67f * figure.drawn.size()) return false;
  // The strokes must cover more than three quarters of one direction. Otherwise one painting run
  // may stand in for that, except in the Lite edition, where the runs are not looked at.
  if (strokes_across.TotalLength() <= 0.75f * length && strokes_along.TotalLength() <= 0.75f * breadth &&
      (context.edition() == Edition::Lite || !IsConnectedPieceGroup(context, figure))) {
    return false;
  }
  return RangeListCoversAll(pieces, figure.along, figure.touching);
}

bool IsColorPatchFigure(const ColumnContext& context, const Fragments& figure) {
  constexpr float kAlikeColors = 50;
  if (figure.drawn.size() < 3) return false;
  CJXQDFLR_RangeList along, across;
  size_t colored = 0;
  int small = 0;
  // Started at the opposite ends, so the first coloured element replaces both.
  Argb least = 0xFFFFFFFF, greatest = 0;
  for (const CJXQDFLR_ContentElement* element : figure.drawn) {
    const std::optional<Argb> color = GetElementColor(*element);
    // Elements passed over here still count in drawn.size(), so many of them pull the coloured
    // share below 0.66.
    if (!color || !IsGraphicClassElement(context, *element)) continue;
    ++colored;
    least = std::min(least, *color);
    greatest = std::max(greatest, *color);
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    along.InsertRange(Along(box, figure.axis));
    across.InsertRange(Across(box, figure.axis));
    // Small means less than half of the figure in at least one direction. Two such pieces are
    // needed, so one large shape with a single detail is no patchwork.
    small += Along(box, figure.axis).Length() < 0.5f * figure.Length() ||
             Across(box, figure.axis).Length() < 0.5f * figure.Breadth();
  }
  return small >= 2 && colored >= 0.66f * figure.drawn.size() &&
         ColorDistance(greatest, least) <= kAlikeColors &&
         RangeListCoversAll(along, figure.along, figure.touching) &&
         RangeListCoversAll(across, figure.across, figure.touching);
}

// Adds up what the blocks cover and judges them as one figure. There must be at least one block,
// because the axis is taken from the first; IsFragFigureBlock checks that before the call.
bool AreFragmentsOfFigure(const ColumnContext& context, std::span<const ColumnBlock> blocks) {
  const float unit = GetContextMinUnit(context);
  Fragments figure{blocks.front().axis, {}, {}, {}, 0.2f * unit};
  CJXQDFLR_RangeList texts, graphics;
  for (const ColumnBlock& block : blocks) {
    figure.along.InsertRange(block.extent);
    figure.across.InsertRange(block.cross_extent);
    texts.AddAll(block.text_profile);
    graphics.AddAll(GraphicsAndRulesOf(block));
    figure.drawn.insert(figure.drawn.end(), block.graphic_elements.begin(), block.graphic_elements.end());
    figure.drawn.insert(figure.drawn.end(), block.line_elements.begin(), block.line_elements.end());
  }
  // Rejects blocks without graphics, too short for a figure or parted by a visible gap. Text must
  // lie within reach of the graphics, so a paragraph beside a drawing gives a no.
  if (graphics.IsEmpty() || figure.along.TotalLength() < 1.25f * unit ||
      figure.along.ExtremeGap(Extreme::kLargest) > figure.touching ||
      !RangeListCoversAll(graphics, texts, figure.touching)) {
    return false;
  }
  return IsStrokeFigure(context, figure) || IsColorPatchFigure(context, figure);
}

}  // namespace

bool IsFragFigureBlock(const ColumnContext& context, const ColumnBlock& block,
                       const CJXQDFLR_RangeList& figures) {
  const int index = IndexOfRangeHolding(figures, block.extent);
  // A block outside all the ranges gets a no, and nothing is stored for it.
  if (index < 0) return false;
  const CJXQDFLR_FloatRange range = figures.At(index);
  // The stored answer holds for one range only. If the same block is asked with another range, it
  // is judged anew.
  if (block.kinds.IsKnown(BlockKind::kFigureFragment) && block.figure_range == range) {
    return block.kinds.IsYes(BlockKind::kFigureFragment);
  }

  const std::span<const ColumnBlock> blocks = CollectBlocksOverlapping(context, range, block.axis);
  const bool answer = !blocks.empty() && AreFragmentsOfFigure(context, blocks);
  // Every block in the range gets the same answer, so asking its neighbours next costs no second
  // judgement. The range is stored with it, since the check above compares both.
  const auto keep = [&](const ColumnBlock& judged) {
    judged.kinds.Set(BlockKind::kFigureFragment, answer);
    judged.figure_range = range;
  };
  std::ranges::for_each(blocks, keep);
  // The block asked about may be a copy that is not among the region's own blocks, so it is noted
  // separately.
  keep(block);
  return answer;
}

}  // namespace layout::ColumnSplit
