// Figures among text: one that stands in a line like a word, and one that goes on across a blank.

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/columnsplit/blocks/local/local_checks.h"
#include "layout/columnsplit/blocks/local/local_contents.h"
#include "layout/columnsplit/blocks/row_contents.h"
#include "layout/columnsplit/lines/kinds/option_lines.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_class.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

// ---- Figures in lines

struct PlaceContent {
  CJXQDFLR_RangeList texts, figures;  // up and down
  // Starts as the probe and grows by the pieces that overlap it, so it can be wider than what was
  // asked.
  CJXQDFLR_FloatRange span;
};

// Gathers what stands in the pieces over the probe. Graphics and rules both go into the figures,
// so a rule adds to the figure height measured later. Pieces that only touch the probe are left
// out.
PlaceContent ContentAt(const ColumnBlock& block, const CJXQDFLR_FloatRange& probe) {
  PlaceContent content{{}, {}, probe};
  for (const ColumnBlock& piece : block.sub_blocks) {
    if (!RangesOverlap(piece.extent, probe, Touching::DoesNotCount)) continue;
    content.figures.AddAll(piece.graphic_profile);
    content.figures.AddAll(piece.line_profile);
    content.texts.AddAll(piece.text_profile);
    content.span.Union(piece.extent);
  }
  return content;
}

// "A. [drawing]   B. [drawing]"
bool IsOptionStyleFigureLine(const ColumnContext& context, const ColumnBlock& block,
                             const PlaceContent& content, std::span<const ColumnTextLine> lines,
                             const CJXQDFLR_FloatRange& probe) {
  // The editions differ twice here: in whether texts or figures must form a single row, and in
  // which neighbours are compared below.
  const bool is_full = context.edition() == Edition::Full;
  if (lines.size() != 1 || (is_full ? content.texts : content.figures).Count() != 1 ||
      !IsOptionLine(context, lines.front()) ||
      !RangeListAnyOverlaps(block.graphic_profile, probe, Touching::DoesNotCount)) {
    return false;
  }
  const CJXQDFLR_RangeList& labels = GetLinePhraseSegments(context, lines.front());
  const CJXQDFLR_RangeList& figures = block.graphic_profile;
  // Labels and figures are paired by index, so the counts must agree before the loop.
  if (labels.Count() != figures.Count()) return false;
  // With labels at 0-10 and 50-60 and figures at 15-40 and 65-90, Full compares 10 <= 15, and
  // other editions compare 40 <= 50.
  for (int i = 0; i + 1 < labels.Count(); ++i) {
    const bool in_turns =
        is_full ? labels.At(i).hi <= figures.At(i).lo : figures.At(i).hi <= labels.At(i + 1).lo;
    if (!in_turns) return false;
  }
  return true;
}

// Filters by height first, then asks whether the lines read on. With a unit of 10, a figure 25
// high may stand among several lines, one 60 high needs a single line, and one 80 high passes only
// as a line of options.
bool IsInlineFigureInLines(const ColumnContext& context, const ColumnBlock& block,
                           const PlaceContent& content, const CJXQDFLR_FloatRange& probe) {
  const std::span<const ColumnTextLine> lines = CollectLinesOverlappingSpan(context, block.extent);
  if (lines.empty()) return false;
  const float unit = GetContextMinUnit(context);
  // The extent runs from the first figure row to the last, so blanks between the rows count as
  // height.
  const float height = content.figures.Extent().Length();
  if (!(height < 3 * unit + kEpsilon) && !(lines.size() == 1 && height < 7 * unit) &&
      !IsOptionStyleFigureLine(context, block, content, lines, probe)) {
    return false;
  }
  // A figure this low needs no further evidence from the lines.
  if (height < 1.8f * unit) return true;
  const bool all_read_on = std::ranges::all_of(
      lines, [&](const ColumnTextLine& line) { return LineHasRObjSucInlineGap(context, line); });
  // When some line does not read on, the figure can still pass as an icon beside text.
  return all_read_on || Recognize(context, block, LocalQuestion::kIconBesideText, probe);
}

// Text in frames that stand side by side: cells, not figures.
bool IsFramedCellLayout(const ColumnContext& context, const ColumnBlock& block, const PlaceContent& content) {
  const float unit = GetContextMinUnit(context);
  const float touching = 0.2f * unit;
  const CJXQDFLR_RangeList &texts = content.texts, &figures = content.figures;
  const CJXQDFLR_RangeList& graphics = block.graphic_profile;
  // Needs one row of text inside one row of figures, with at least two graphics side by side. With
  // a unit of 10, the figure row must be at least 12 high.
  if (texts.Count() != 1 || figures.Count() != 1 || !figures.Front().Contains(texts.Front()) ||
      figures.Front().Length() < 1.2f * unit || graphics.Count() < 2) {
    return false;
  }
  // Only graphics that overlap text can be its frames. They must cover the text, and the graphics
  // must leave a blank of at least 0.2 units somewhere, or nothing stands side by side.
  const CJXQDFLR_RangeList behind_text = RangeListKeepOverlapping(graphics, block.text_profile);
  if (behind_text.IsEmpty() || !RangeListCoversAll(behind_text, block.text_profile, touching) ||
      graphics.ExtremeGap(Extreme::kLargest) < touching) {
    return false;
  }

  // Frames are taken from coloured paths alone, and their boxes are collected in both directions
  // for the comparisons below.
  CJXQDFLR_RangeList frames_across, frames_along;
  for (const CJXQDFLR_ContentElement* element : block.elements) {
    if (element->GetKind() != ElementKind::kPath || !ElementHasColor(*element)) continue;
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    frames_across.InsertRange(box.Vertical());
    frames_along.InsertRange(box.Horizontal());
  }
  // The frames must match the graphics behind the text one to one, and must also cover the figure
  // rows from top to bottom.
  if (frames_along.IsEmpty() ||
      !RangeListsCorrespond(behind_text, frames_along, Counts::kMustBeEqual, 0.95f, Unmatched::kRefused) ||
      !RangeListCoversAll(frames_along, behind_text, touching) ||
      !RangeListCoversAll(frames_across, figures, touching)) {
    return false;
  }
  // Frames less than a unit apart that also cover all graphics are not taken as cells.
  return !(frames_along.ExtremeGap(Extreme::kLargest) < unit &&
           RangeListCoversAll(frames_along, graphics, touching));
}

// ---- Figures that go on

// What was drawn in one go, of graphics and rules.
ElementGroups DrawnRuns(const ColumnBlock& block) {
  ElementList drawn = block.graphic_elements;
  drawn.insert(drawn.end(), block.line_elements.begin(), block.line_elements.end());
  return IndexRuns(drawn);
}

// The drawing that holds the blank is framed, or underlined, as a whole.
bool IsFigureRunInRules(const ColumnContext& context, const ColumnBlock& block,
                        const CJXQDFLR_FloatRange& figures, const CJXQDFLR_RangeList& drawn) {
  const float unit = GetContextMinUnit(context);
  // The tolerance follows the unit within limits: a unit of 5 gives 1.1, 15 gives 1.5 and 30 gives
  // 2.
  const float touching = std::clamp(0.1f * unit, 1.1f, 2.0f);
  const CJXQDFLR_RangeList there = RangesMeeting(drawn, figures);
  // Blanks inside the drawing may be at most 1.25 units wide, or it is not seen as one figure.
  if (there.IsEmpty() || there.ExtremeGap(Extreme::kLargest) > 1.25f * unit) return false;
  std::vector<const RuleBand*> bands;
  for (const RuleBand& band : GetContextBlockList(context, block.axis)) {
    if (RangesOverlap(band.extent, block.extent, Touching::DoesNotCount)) bands.push_back(&band);
  }
  if (bands.empty()) return false;
  // Taken over all the gaps, so a single drawn run must reach across every one of them.
  const CJXQDFLR_FloatRange blanks = RangeListGapEnvelope(there);
  return std::ranges::any_of(DrawnRuns(block), [&](const ElementList& run) {
    const CJXQDFLR_Rect box = BoxOf(context, run);
    // The band has to start and end where the run does, within the tolerance, and to have a rule
    // somewhere over the run's width.
    return box.Horizontal().Contains(blanks) && std::ranges::any_of(bands, [&](const RuleBand* band) {
             return RangesOverlap(band->element_extent, box.Vertical(), Touching::DoesNotCount) &&
                    RangesWithinDistance(band->element_extent, box.Vertical(), touching,
                                         Align::StartsAndEnds) &&
                    RangeListAnyOverlaps(band->profile, box.Horizontal(), Touching::DoesNotCount);
           });
  });
}

// Handles two places: inside the extent of the only line, where the inline test decides, and
// beside it, where the drawing must also hold together.
bool IsFigureBesideSingleLine(const ColumnContext& context, const ColumnBlock& block,
                              const CJXQDFLR_FloatRange& figures, const CJXQDFLR_RangeList& drawn,
                              const CJXQDFLR_FloatRange& probe) {
  // Text that shares the figures' range rules this case out at once.
  if (RangeListSpanOverlapping(block.text_profile, figures).HasLength()) return false;
  const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, block.extent);
  if (!line) return false;
  const bool is_in_line = line->cross_extent.Contains(probe);
  // Inside the line, the probe has to lie within one of the line's pieces, not in a blank between
  // them.
  if (is_in_line && !GetLinePieces(context, *line).ContainsRange(probe)) return false;
  // Behind the line's text, there is nothing in the gap between two figures.
  constexpr Editions kJudgesFigures = kLiteOnly;
  // Beside the line, the editions of the mask have the whole figure range judged. In all other
  // cases only the probe is judged.
  const bool judges_figures = !is_in_line && kJudgesFigures[context.edition()];
  if (!IsInlineFigureAcross(context, block.extent, judges_figures ? figures : probe)) return false;
  if (is_in_line) return true;
  // With characters 8 wide, the drawn parts may be up to 10 apart, and one run drawn in one go
  // must span them all.
  return RangesMeeting(drawn, figures).ExtremeGap(Extreme::kLargest) <= 1.25f * line->char_width &&
         std::ranges::any_of(DrawnRuns(block), [&](const ElementList& run) {
           return BoxOf(context, run).Horizontal().Contains(figures);
         });
}

}  // namespace

// Collects the content over the probe, then tests it. Without any drawing or without any text in
// the block it returns a null range, so that answer is not kept. Otherwise the answer covers the
// whole span of the pieces, and neighbouring probes inside it need no new test.
LocalAnswer FindInlineFigureAt(const ColumnContext& context, const ColumnBlock& block,
                               const CJXQDFLR_FloatRange& probe) {
  if ((block.graphic_profile.IsEmpty() && block.line_profile.IsEmpty()) || block.text_profile.IsEmpty()) {
    return {};
  }
  const PlaceContent content = ContentAt(block, probe);
  // Both kinds of content must be present before the baselines are compared. The cell test comes
  // last and can only take back a yes.
  const bool found = !content.texts.IsEmpty() && !content.figures.IsEmpty() &&
                     Recognize(context, block, LocalQuestion::kSharedBaselines, probe) &&
                     IsInlineFigureInLines(context, block, content, probe) &&
                     !(context.edition() == Edition::Full && IsFramedCellLayout(context, block, content));
  return {content.span, found};
}

// A probe inside a drawn range is answered at once. Otherwise the figures around it are found and
// must pass one of two tests. The answer is given for the probe alone, so a refusal says nothing
// about the rest of the figure.
LocalAnswer FindRunningFiguresAt(const ColumnContext& context, const ColumnBlock& block,
                                 const CJXQDFLR_FloatRange& probe) {
  const CJXQDFLR_RangeList drawn = UniteRangeLists(block.graphic_profile, block.line_profile);
  if (drawn.ContainsRange(probe)) return {probe, true};
  CJXQDFLR_FloatRange figures = RangeListSpanOverlapping(drawn, probe);
  // A probe in a blank meets no drawing, so the neighbours on both sides are joined: with drawings
  // at 0-40 and 45-90, a probe at 41-44 gives 0-90.
  if (!figures.HasLength()) {
    const int gap = IndexOfGapHolding(drawn, probe);
    if (gap >= 0) figures = drawn.At(gap).United(drawn.At(gap + 1));
  }
  return {probe,
          figures.Contains(probe) && (IsFigureRunInRules(context, block, figures, drawn) ||
                                      IsFigureBesideSingleLine(context, block, figures, drawn, probe))};
}

}  // namespace layout::ColumnSplit
