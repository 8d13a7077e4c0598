/*
 * Finds the figures that text flows past, with the text that is their own. Neighbouring graphics
 * and rules are grouped into records, and records that fill one notch of the text are joined.
 * Those without text flowing above or below are dropped, as are those that would split a page
 * object. Labels and captions are added last, so the earlier steps work on graphics alone.
 */
#include "layout/columnsplit/figures/floats/floating_figures.h"

#include <algorithm>
#include <unordered_map>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/floats/figure_texts.h"
#include "layout/columnsplit/figures/floats/text_flow.h"
#include "layout/columnsplit/flow/flow_parser.h"
#include "layout/columnsplit/flow/notches.h"
#include "layout/columnsplit/relations/gap_limits.h"
#include "layout/elements/content_element.h"

namespace layout::ColumnSplit {
namespace {

// ---- Figures in a notch of the text

bool OverlapMoreThanEnds(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return RangesOverlap(a, b, Touching::DoesNotCount);
}

struct FiguresInNotch {
  CJXQDFLR_Rect box;  // of the notch, in this region's reading frame
  uint8_t sides;
  std::vector<FigureRecord> figures;

  // Spans from the first figure to the last, blanks between them included. It stays null without
  // figures, so callers ask only about notches that have some.
  CJXQDFLR_FloatRange Columns() const {
    CJXQDFLR_FloatRange columns;
    for (const FigureRecord& figure : figures) columns.Union(figure.cross_extent);
    return columns;
  }
};

std::vector<FiguresInNotch> NotchesOf(const ColumnContext& context) {
  std::vector<FiguresInNotch> notches;
  for (const Notch& notch : FindNotches(context)) {
    // The notch is given in the frame of the page section. It has to be turned back out of that
    // frame before it can be turned into this one.
    const CJXQDFLR_Rect box = context.frame.Turn(GetPageSectionContext(context)->frame.Back(notch.box));
    notches.push_back({box, notch.sides, {}});
  }
  return notches;
}

// The text beside the notch, seen from the figures in it. Null when there is none.
CJXQDFLR_FloatRange TextBesideNotch(const ColumnContext& context, const FiguresInNotch& notch) {
  const CJXQDFLR_RangeList text = BuildLineRangesInSpan(context, notch.box.Vertical());
  const CJXQDFLR_FloatRange columns = notch.Columns();
  // One step from the figures' own range leads to the text next to it. With ranges 0..90 and
  // 100..200 and figures at 110..190 in a notch at the end of the lines, index 1 - 1 gives 0..90.
  if (notch.sides & Notch::kEnd) return text.At(RangeListFindOverlapping(text, columns, /*first=*/true) - 1);
  return text.At(RangeListFindOverlapping(text, columns, /*first=*/false) + 1);
}

// Where more of the figure may stand, between the notch and the next text: a stretch across the lines.
CJXQDFLR_FloatRange ReachOfNotch(const ColumnContext& context, const FiguresInNotch& notch,
                                 const CJXQDFLR_FloatRange& text_beside) {
  const bool reaches_down = notch.sides & Notch::kBelow;
  const CJXQDFLR_RangeList& bands = GapContextRangesForAxis(context, Axis::Y);
  const int band = RangeListFindOverlapping(bands, notch.box.Vertical(), /*first=*/!reaches_down);
  // Gap i follows band i, so the blank behind the notch has the index of its last band and the
  // blank before it that of its first band less one. At the edge of the region there is no such
  // gap, and the result is null.
  const int gap = reaches_down ? band : band - 1;
  if (band < 0 || gap < 0 || gap >= bands.GapCount()) return {};
  const CJXQDFLR_FloatRange blank = GetNeighbourGapInSpan(context, bands.GapAt(gap), text_beside, Axis::Y);
  return blank.IsValid() ? blank.United(notch.box.Vertical()) : CJXQDFLR_FloatRange{};
}

void TakeFiguresNearNotch(const ColumnContext& context, FiguresInNotch& notch,
                          std::vector<FigureRecord>& others) {
  const CJXQDFLR_FloatRange columns = notch.Columns(), text = TextBesideNotch(context, notch);
  const CJXQDFLR_FloatRange reach = text.IsNull() ? text : ReachOfNotch(context, notch, text);
  if (reach.IsNull()) return;
  // True means that the figure stays with the others. To be taken it must meet the reach, the
  // columns of the notch's figures and the width of the notch, and keep clear of the text beside.
  // The partition returns the taken ones at the back, and both groups keep their order.
  const auto near = std::ranges::stable_partition(others, [&](const FigureRecord& figure) {
    return !OverlapMoreThanEnds(reach, figure.extent) || !OverlapMoreThanEnds(columns, figure.cross_extent) ||
           !OverlapMoreThanEnds(notch.box.Horizontal(), figure.cross_extent) ||
           OverlapMoreThanEnds(text, figure.cross_extent);
  });
  std::ranges::move(near, std::back_inserter(notch.figures));
  others.erase(near.begin(), near.end());
}

bool StandInOneColumn(const std::vector<FigureRecord>& figures) {
  CJXQDFLR_RangeList columns;
  for (const FigureRecord& figure : figures) columns.InsertRange(figure.cross_extent);
  // Overlapping extents merge into one range: 10..50 and 40..90 give one column, 10..50 and 60..90
  // give two. Without figures the count is 0 and the answer false.
  return columns.Count() == 1;
}

// What fills one notch is one figure, unless its parts stand side by side.
void JoinFiguresInNotches(const ColumnContext& context, std::vector<FigureRecord>& figures) {
  std::vector<FiguresInNotch> notches = NotchesOf(context);
  if (notches.empty()) return;
  std::vector<FigureRecord> others;
  for (FigureRecord& figure : figures) {
    // A figure that meets several notches goes to the first of them.
    const auto notch = std::ranges::find_if(notches, [&](const FiguresInNotch& each) {
      return OverlapMoreThanEnds(each.box.Vertical(), figure.extent) &&
             OverlapMoreThanEnds(each.box.Horizontal(), figure.cross_extent);
    });
    (notch == notches.end() ? others : notch->figures).push_back(std::move(figure));
  }
  // This waits until the figures are sorted out, since others must be complete before a notch
  // looks for more. A figure within reach of two notches goes to the earlier one.
  for (FiguresInNotch& notch : notches) {
    if (!notch.figures.empty()) TakeFiguresNearNotch(context, notch, others);
  }
  figures = std::move(others);
  for (FiguresInNotch& notch : notches) {
    // An empty notch also ends up here and adds nothing, so no empty record is made for it.
    if (!StandInOneColumn(notch.figures)) {
      std::ranges::move(notch.figures, std::back_inserter(figures));
      continue;
    }
    FigureRecord& joined = figures.emplace_back();
    // The joined record is built up from the elements, not copied from one of its parts.
    for (const FigureRecord& figure : notch.figures) joined.Add(context, figure.elements);
  }
}

// ---- Whole page objects

// A figure that would tear a page object apart is dropped.
void DropTornPageObjects(const ColumnContext& context, std::vector<FigureRecord>& figures) {
  const auto count = [](ElementSpan elements) {
    std::unordered_map<int, int> counts;
    for (const CJXQDFLR_ContentElement* element : elements) ++counts[element->GetPageObjectIndex()];
    return counts;
  };
  if (figures.empty()) return;
  // Only elements of this region are counted, so parts of an object elsewhere on the page do not
  // make it torn.
  const std::unordered_map<int, int> all = count(context.elements);
  std::erase_if(figures, [&](const FigureRecord& figure) {
    return std::ranges::any_of(count(figure.elements), [&](const auto& part) {
      const auto whole = all.find(part.first);
      // If object 7 has five elements here and the figure holds three of them, the figure is
      // dropped; with all five it stays. Negative indices are not compared.
      return part.first >= 0 && whole != all.end() && whole->second > part.second;
    });
  });
}

}  // namespace

std::vector<FigureRecord> FindFloatingFigures(const ColumnContext& context) {
  std::vector<FigureRecord> figures;
  const ElementList graphics = CollectContextBlockElements(context, {.graphics = true, .rules = true});
  for (const ElementList& group : GroupNeighbouringGraphics(context, graphics)) {
    figures.emplace_back().Add(context, group);
  }
  if (figures.empty()) return figures;
  JoinFiguresInNotches(context, figures);
  for (FigureRecord& figure : figures) NoteTextFlow(context, figure);
  std::erase_if(figures,
                [](const FigureRecord& figure) { return !figure.flows_above && !figure.flows_below; });
  // Must run before the texts are added, as it compares the elements the figure holds at that
  // moment.
  DropTornPageObjects(context, figures);
  // The search is complete before Add changes the record, so it sees the graphics alone. Text
  // among the elements would upset the question whether the figure is made of rules.
  for (FigureRecord& figure : figures) figure.Add(context, FindTextsOfFigure(context, figure));
  return figures;
}

}  // namespace layout::ColumnSplit
