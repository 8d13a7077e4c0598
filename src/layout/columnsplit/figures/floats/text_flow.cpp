#include "layout/columnsplit/figures/floats/text_flow.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/flow/reading_flow.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/line_walks.h"
#include "layout/columnsplit/lines/space_checks.h"
#include "layout/columnsplit/relations/gap_questions.h"

namespace layout::ColumnSplit {
namespace {

// ---- What stands beside the figure, along the lines

struct TextAtFigure {
  CJXQDFLR_RangeList lines;   // across the lines
  CJXQDFLR_RangeList beside;  // along them
  CJXQDFLR_RangeList over;    // what the figure meets
};

// Text that the figure only touches stands beside it.
TextAtFigure SortTextAtFigure(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                              const FigureRecord& figure) {
  const float unit = GetContextMinUnit(context);
  TextAtFigure text;
  for (const ColumnTextLine& line : lines) {
    text.lines.InsertRange(line.extent);
    for (const CJXQDFLR_FloatRange& piece : GetLinePieces(context, line)) {
      const CJXQDFLR_FloatRange common = piece.Intersection(figure.cross_extent);
      const float shorter = std::min(piece.Length(), figure.cross_extent.Length());
      const float limit = std::min(std::max(0.3f * unit, 0.45f * shorter), 3.5f * unit);
      const bool meets = common.IsValid() && common.Length() > limit;
      (meets ? text.over : text.beside).InsertRange(piece);
    }
  }
  return text;
}

// Text that reaches over the figure on both sides: the line has a blank for it, across which it reads on.
bool HasBlankForFigure(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                       const FigureRecord& figure, const TextAtFigure& text) {
  if (text.over.Count() != 1 || text.beside.Count() != 1 ||
      !RangesOverlap(text.over.Front(), text.beside.Front())) {
    return false;
  }
  return !text.over.Front().Contains(figure.cross_extent) ||
         std::ranges::any_of(lines, [&](const ColumnTextLine& line) {
           const int gap = IndexOfGapHolding(line.item_ranges, figure.cross_extent);
           return gap >= 0 && IsSemanticSucInlineGapPair(context, {&line, gap});
         });
}

// Where text stands beside the figure, across the lines; none when it does not belong to lines that leave
// room for the figure.
CJXQDFLR_RangeList FindTextBeside(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                                  const FigureRecord& figure) {
  const float unit = GetContextMinUnit(context);
  TextAtFigure text = SortTextAtFigure(context, lines, figure);
  if (RangeListKeepOverlapping(text.lines, figure.profile).IsEmpty() ||
      IsInlineFigureAcross(context, figure.extent, figure.cross_extent) || text.beside.IsEmpty() ||
      RangeListCoversAll(figure.cross_profile, text.beside, 0.2f * unit) ||
      (!RangeListCoversAll(figure.cross_profile, text.over, 0.5f * unit) &&
       !HasBlankForFigure(context, lines, figure, text))) {
    return {};
  }
  return std::move(text.beside);
}

// The lite edition asks that half of the lines leave the figure free.
CJXQDFLR_RangeList FindTextBesideLite(const ColumnContext& context, std::span<const ColumnTextLine> lines,
                                      const FigureRecord& figure) {
  const float unit = GetContextMinUnit(context);
  const CJXQDFLR_FloatRange core = figure.cross_extent.Deflate(0.3f * unit, 0.3f * unit);
  TextAtFigure text;
  int lines_over = 0;
  for (const ColumnTextLine& line : lines) {
    text.lines.InsertRange(line.extent);
    const CJXQDFLR_RangeList met = RangesMeeting(line.item_ranges, core);
    const CJXQDFLR_RangeList& pieces = GetLinePieces(context, line);
    if (met.IsEmpty()) {
      text.beside.AddAll(pieces);
    } else {
      const CJXQDFLR_RangeList over = RangeListKeepOverlapping(pieces, met);
      text.over.AddAll(over);
      text.beside.AddAll(RangeListSplitByGaps(pieces, UniteRangeLists(figure.cross_profile, over)));
    }
    lines_over += RangeListAnyOverlaps(line.profile, core, Touching::DoesNotCount);
  }
  if (RangeListKeepOverlapping(text.lines, figure.profile).IsEmpty() ||
      IsInlineFigureAcross(context, figure.extent, figure.cross_extent) || text.beside.IsEmpty() ||
      lines_over > 0.5f * lines.size() || text.lines.CoverageRatio() < 0.33f ||
      RangeListCoversAll(figure.cross_profile, text.beside, 0.2f * unit) ||
      !RangeListCoversAll(figure.cross_profile, text.over, 0.5f * unit)) {
    return {};
  }
  return std::move(text.beside);
}

// ---- Does that text flow on above the figure, or below it?

class FlowPastFigure {
 public:
  FlowPastFigure(const ColumnContext& context, const FigureRecord& figure, const CJXQDFLR_RangeList& beside)
      : context_(context), figure_(figure), beside_(beside) {}

  // From the outermost line at the figure. Gives where the flow lies across the lines; null when there is
  // none.
  CJXQDFLR_FloatRange Find(const ColumnTextLine& start, Neighbour side) {
    const ColumnTextLine* end = FindLineOverFigure(start, side);
    if (!end) return {};
    const CJXQDFLR_FloatRange band = end->extent.United(start.extent);
    const Neighbour back = side == Neighbour::kBefore ? Neighbour::kAfter : Neighbour::kBefore;
    const ColumnTextLine* last = NeighbourLine(context_, *end, back);
    if (!last || CountItemRowsInRange(context_, band, figure_.cross_extent) > kMaxItems) return {};
    const CJXQDFLR_FloatRange gap = FloatRangeGapBetween(end->extent, last->extent);
    return context_.edition() == Edition::Lite ? JoinedTextLite(band, gap) : JoinedText(band, gap);
  }

 private:
  static constexpr int kMaxItems = 6, kMaxLines = 6;

  bool ReachesOverFigure(const CJXQDFLR_RangeList& ranges) const {
    return RangeListAnyOverlaps(ranges, figure_.cross_extent, Touching::DoesNotCount);
  }

  // The line in which the text from beside the figure takes up the figure's place too.
  const ColumnTextLine* FindLineOverFigure(const ColumnTextLine& start, Neighbour side) {
    const float least_text = std::max(0.25f * context_.box.Width(), 5 * GetContextMinUnit(context_));
    CJXQDFLR_RangeList text;
    const ColumnTextLine* line = &start;
    for (int i = 0; i < kMaxLines; ++i) {
      const ColumnTextLine* next = NeighbourLine(context_, *line, side);
      if (!next || RangesOverlap(next->extent, line->extent) ||
          IsLargeGapRelation(context_, FloatRangeGapBetween(next->extent, line->extent)) || IsSparse(*next)) {
        return nullptr;
      }
      line = next;
      text.AddAll(GetLinePieces(context_, *line));
      if (text.TotalLength() >= least_text && ReachesOverFigure(RangeListKeepOverlapping(text, beside_))) {
        return line;
      }
    }
    return nullptr;
  }

  // Items far apart, such as the cells of a table. The options of a question are text all the same.
  bool IsSparse(const ColumnTextLine& line) {
    constexpr Editions kTakesOptions = kFullOnly;
    return line.item_ranges.CoverageRatio() < 0.4f && ReachesOverFigure(line.profile) &&
           !(kTakesOptions[context_.edition()] && IsOptionLine(context_, line));
  }

  CJXQDFLR_FloatRange JoinedText(const CJXQDFLR_FloatRange& band, const CJXQDFLR_FloatRange& gap) {
    CJXQDFLR_FloatRange flow;
    for (const CJXQDFLR_FloatRange& text : beside_) {
      if (!ReadsOn(band, text)) continue;
      const std::optional<CJXQDFLR_Rect> item = FindGapFlowItem(context_, gap, text);
      if (item && RangesOverlap(item->Horizontal(), figure_.cross_extent, Touching::DoesNotCount)) {
        flow.Union(item->Vertical());
      }
    }
    return flow;
  }

  // Words may be painted one by one. Then the whole line over the figure counts, not only what stands over
  // the text; but a single line beside the figure is rather a title.
  bool ReadsOn(const CJXQDFLR_FloatRange& band, const CJXQDFLR_FloatRange& text) const {
    return ApplyToLinesInSpan(context_, band, text).IsValid() ||
           (CollectLinesOverlappingSpan(context_, figure_.extent).size() > 1 &&
            ApplyToLinesInSpan(context_, band, text, ClipToLinePieces).IsValid());
  }

  CJXQDFLR_FloatRange JoinedTextLite(const CJXQDFLR_FloatRange& band, const CJXQDFLR_FloatRange& gap) {
    const bool reads_on = WereWrittenAsGroup(context_, gap) &&
                          std::ranges::any_of(beside_, [&](const CJXQDFLR_FloatRange& text) {
                            return !ApplyToLinesInSpan(context_, band, text, ClipToLinePieces).IsNull();
                          });
    return reads_on ? band : CJXQDFLR_FloatRange{};
  }

  const ColumnContext& context_;
  const FigureRecord& figure_;
  const CJXQDFLR_RangeList& beside_;
};

}  // namespace

void NoteTextFlow(const ColumnContext& context, FigureRecord& figure) {
  const float unit = GetContextMinUnit(context);
  if (std::min(figure.extent.Length(), figure.cross_extent.Length()) < 1.2f * unit ||
      figure.cross_profile.ExtremeGap(Extreme::kLargest) > 0.5f * unit) {
    return;
  }
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, figure.extent);
  if (lines.empty()) return;
  CJXQDFLR_RangeList beside = context.edition() == Edition::Lite ? FindTextBesideLite(context, lines, figure)
                                                                 : FindTextBeside(context, lines, figure);
  if (beside.IsEmpty()) return;
  FlowPastFigure flow(context, figure, beside);
  const CJXQDFLR_FloatRange above = flow.Find(lines.front(), Neighbour::kBefore);
  const CJXQDFLR_FloatRange below = flow.Find(lines.back(), Neighbour::kAfter);
  figure.flows_above = above.IsValid();
  figure.flows_below = below.IsValid();
  figure.flow_extent = above.United(below);
  figure.text_beside = std::move(beside);
}

}  // namespace layout::ColumnSplit
