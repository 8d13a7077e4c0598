// Does a gap between columns set a narrow strip at the edge of the page apart: line numbers, a row of icons,
// a title that is printed sideways?

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/kinds/block_kinds.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/element_facts.h"
#include "layout/columnsplit/context/element_runs.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/relations/question_checks.h"

namespace layout::ColumnSplit {
namespace {

// Graphics lie behind all of the column's text, or it has none.
bool IsOnGraphics(const ColumnContext& context, const ColumnBlock& column) {
  const CJXQDFLR_RangeList figures = GraphicsAndRulesOf(column);
  return !figures.IsEmpty() &&
         (column.text_profile.IsEmpty() ||
          RangeListCoversAll(figures, column.text_profile, 0.25f * GetContextMinUnit(context)));
}

// Drawn things one above the other that take up most of the column, such as buttons.
bool HasStackOfFigures(const ColumnContext& context, const ColumnBlock& column) {
  struct Stack {
    CJXQDFLR_FloatRange across, down;
    float widest = 0;
  };
  // The widest member has to come close to the width of the whole stack: 40 passes for a stack 48
  // wide, as 1.25 * 40 is 50, but not for one 50 wide. The stack must also take up more than half
  // of the column's height and meet two ranges of its profile, so one solid block is no stack.
  const auto is_long = [&](const Stack& stack) {
    return 1.25f * stack.widest > stack.across.Length() &&
           stack.down.Length() > 0.5f * column.cross_extent.Length() &&
           RangesMeeting(column.profile, stack.down).Count() >= 2;
  };
  // Rules and graphics are put into one list, so that a run can hold both.
  ElementList drawn = column.line_elements;
  drawn.insert(drawn.end(), column.graphic_elements.begin(), column.graphic_elements.end());
  const ElementGroups runs = GroupElementsByIndexRuns(
      drawn, [&](const auto& a, const auto& b) { return AreRangesJoinedInFlow(context, a, b); });
  for (const ElementList& run : runs) {
    if (run.size() < 2) continue;
    Stack stack;
    for (const CJXQDFLR_ContentElement* element : run) {
      const CJXQDFLR_Rect box = BoxOf(context, *element);
      // An element joins if it shares some width with the stack but no height. Any other element
      // ends the stack, which is judged before it is cleared.
      if (stack.across.IsEmpty() || (RangesOverlap(box.Horizontal(), stack.across, Touching::DoesNotCount) &&
                                     !RangesOverlap(box.Vertical(), stack.down, Touching::DoesNotCount))) {
        stack.across.Union(box.Horizontal());
        stack.down.Union(box.Vertical());
        stack.widest = std::max(stack.widest, box.Width());
      } else {
        if (is_long(stack)) return true;
        stack = {};
      }
    }
    // No element follows to end the last stack, so it is judged here.
    if (is_long(stack)) return true;
  }
  return false;
}

// Only the first or last gap counts, and the narrower side has to be the outermost column. Widths
// of 20, 200 and 200 give column 0 for gap 0; with 200, 20 and 200 the narrower side is column 1,
// which isn't at the edge.
bool IsStripAtPageEdge(const ColumnContext& context, const ColumnStrips& columns, int gap) {
  if (gap != 0 && gap + 1 != columns.GapCount()) return false;
  const bool right_is_narrower = columns.items[gap].extent.Length() > columns.items[gap + 1].extent.Length();
  const int index = right_is_narrower ? gap + 1 : gap;
  if (index != 0 && index + 1 != columns.Count()) return false;
  const ColumnBlock& strip = columns.items[index];
  if (strip.graphic_elements.empty() && strip.line_elements.empty()) return false;

  // The page is turned into the context's frame first, as the columns are measured there.
  const CJXQDFLR_FloatRange page = context.frame.Turn(context.job().GetPageRect()).Horizontal();
  const float margin = index == 0 ? strip.extent.lo - page.lo : page.hi - strip.extent.hi;
  if (margin > 0.5f * GetContextMinUnit(context)) return false;
  // A strip in one piece has to lie on graphics and not belong to a line of text; one in several
  // pieces has to be a stack.
  if (strip.profile.Count() < 2) {
    return IsOnGraphics(context, strip) && !IsInlineFigureAcross(context, strip.cross_extent, strip.extent);
  }
  return HasStackOfFigures(context, strip);
}

}  // namespace

bool IsEdgeFloat(const ColumnContext& context, const CJXQDFLR_FloatRange& gap) {
  const ColumnStrips& columns = GapContextStrips(context, Axis::X);
  const int index = columns.FindGap(gap);
  if (index < 0) return false;
  const CJXQDFLR_FloatRange all = columns.ranges.Extent();
  // With a unit of 10 and a region 500 long, the reach is max(35, 100) = 100: a gap 60 from the
  // nearer end goes on, one 120 from both ends is turned down.
  const float reach = std::max(3.5f * GetContextMinUnit(context), 0.2f * RegionLengthAlong(context, Axis::X));
  if (std::min(gap.lo - all.lo, all.hi - gap.hi) > reach) return false;
  // Either the strip stands out by itself, or exactly one of the two columns is a DiffWM block;
  // two of them, or none, don't count.
  return IsStripAtPageEdge(context, columns, index) ||
         IsDiffWMBlock(context, columns.items[index]) != IsDiffWMBlock(context, columns.items[index + 1]);
}

}  // namespace layout::ColumnSplit
