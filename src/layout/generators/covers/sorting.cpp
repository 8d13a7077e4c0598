/*
 * Sorts the graphics of a CoverContext into content and covers; the passes share that context and
 * move items between its lists. One pass absorbs rows of small graphics by their place in the
 * drawing order. Another judges candidates at the gaps between columns and leaves the unclear ones
 * listed, and these are then tried one by one by the number of gaps they leave open. A further
 * pass hands content over to a cover that it was drawn next to.
 */
#include "layout/generators/covers/sorting.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <unordered_set>

#include "layout/basics/range_algebra.h"
#include "layout/basics/rect_checks.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_boxes.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/text/font_size.h"
#include "layout/generators/covers/column_gaps.h"

namespace layout::covers {
namespace {

// ---- Small graphics in a row

bool IsRunOfSmallGraphics(const ElementList& run) {
  constexpr float kMostTextSizes = 1.5f;
  const auto is_first_kind = [&](const auto* element) { return element->GetKind() == run[0]->GetKind(); };
  if (run.size() < 2 || !std::ranges::all_of(run, is_first_kind)) return false;
  float sizes = 0, largest = 0;
  int count = 0;
  for (const CJXQDFLR_ContentElement* element : run) {
    largest = std::max(largest, BoxOf(*element, Measure::kFontClipped).LongSide());
    const std::optional<float> size =
        HasPathOrImageParts(*element) ? GetElementFontSize(*element) : std::nullopt;
    if (size) sizes += *size;
    count += size.has_value();
  }
  // Without a single font size the run passes, however large it is. Otherwise its longest side is
  // held against the mean: with sizes 10 and 12 it may reach 1.5 * 22 / 2 = 16.5.
  return count == 0 || largest <= kMostTextSizes * sizes / count;
}

// ---- One candidate

enum class Verdict : uint8_t { kUndecided, kContent, kCover };

// What a gap tells of a graphic that reaches into it.
Verdict JudgeAtGap(const CoverContext& context, const CoverItem& item, const CJXQDFLR_FloatRange& gap,
                   const CJXQDFLR_FloatRange& before, const CJXQDFLR_FloatRange& after) {
  if (before.Contains(item.primary) || after.Contains(item.primary)) return Verdict::kContent;
  const CJXQDFLR_FloatRange common = gap.Intersection(item.primary);
  if (!common.HasLength()) return Verdict::kUndecided;
  if (common.Contains(gap)) return Verdict::kCover;
  CJXQDFLR_RangeList filled{before, after};
  filled.InsertRange(item.primary);
  if (filled.GapCount() == 0) return Verdict::kCover;
  if (IsInlineGraphic(context.content, item)) return Verdict::kContent;
  // A graphic wholly within the gap is content if less than half a text size parts it from a
  // column.
  if (CloseNarrowGaps(filled, 0.5f * context.text_size) > 0 && common.Contains(item.primary))
    return Verdict::kContent;

  // A flat graphic that reaches into a clear gap between high columns.
  const CoverBand *a = FindBand(context.bands, before), *b = FindBand(context.bands, after);
  if (!a || !b || gap.Length() <= BandPairGapThreshold(a, b, /*beside_graphic=*/true)) {
    return Verdict::kUndecided;
  }
  const float height =
      std::min(a->secondary_projection.Extent().Length(), b->secondary_projection.Extent().Length());
  // With a text size of 10 and a lower column of 100, graphics less than 40 high are flat. Columns
  // of 20 or less are too low to tell.
  const bool is_flat = height > 2 * context.text_size && 0.4f * height > item.secondary.Length();
  return is_flat ? Verdict::kCover : Verdict::kUndecided;
}

// Takes the first verdict that is not undecided, so the earliest gap that can tell settles a
// graphic that reaches into several. With one column there is no gap to ask at, and it stays
// undecided.
Verdict JudgeCandidate(const CoverContext& context, const CoverItem& item) {
  const CJXQDFLR_RangeList& columns = context.all_primary;
  for (int i = 0; i < columns.GapCount(); ++i) {
    if (!columns.GapAt(i).HasLength()) continue;
    const Verdict verdict = JudgeAtGap(context, item, columns.GapAt(i), columns.At(i), columns.At(i + 1));
    if (verdict != Verdict::kUndecided) return verdict;
  }
  return Verdict::kUndecided;
}

// ---- What belongs to a cover

// Takes elements one after the other for as long as each lies beside those before it.
template <class Walk>
void FollowDrawing(const CJXQDFLR_ContentElement& cover, Walk&& elements,
                   std::unordered_set<const CJXQDFLR_ContentElement*>& attached) {
  constexpr float kAlmostOneBox = 0.85f;
  CJXQDFLR_Rect grown = BoxOf(cover, Measure::kFontClipped);
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(*element, Measure::kFontClipped);
    // Kind and colours are compared with the cover, but nearness with all that was taken so far,
    // so a chain can lead away from the cover. The first piece that fails ends the walk, even if
    // later ones would fit.
    if (element->GetKind() != cover.GetKind() || PathColorsClash(cover, *element) ||
        (!RectsNear(grown, box) && !RectOverlapShareExceeds(grown, box, kAlmostOneBox))) {
      return;
    }
    attached.insert(element);
    grown.Union(box);
  }
}

}  // namespace

void AbsorbSmallGraphicRuns(CoverContext& context) {
  ElementList graphics = ElementsOf(context.candidates);
  const size_t candidate_count = graphics.size();
  for (const CoverItem* item : context.content) {
    if (HasPathOrImageParts(*item->element)) graphics.push_back(item->element);
  }
  if (graphics.size() == candidate_count) return;
  CJXQDFLR_IntRangeSet absorbed;
  for (const ElementList& run : GroupElementsByBridgedIndexRuns(graphics)) {
    if (IsRunOfSmallGraphics(run)) absorbed.Insert(ElementIndexRange(run));
  }
  // Graphics in the content help to form the runs, but it is candidates that move: those whose
  // page object index falls into an absorbed range. The bands are left as they are.
  std::erase_if(context.candidates, [&](const CoverItem* item) {
    const CJXQDFLR_IntRange place = CJXQDFLR_IntRange::At(item->element->GetPageObjectIndex());
    if (absorbed.FindContaining(place) < 0) return false;
    context.all_primary.InsertRange(item->primary);
    context.all_secondary.InsertRange(item->secondary);
    context.content.push_back(item);
    return true;
  });
}

bool ClassifyGraphics(CoverContext& context) {
  if (context.candidates.empty() || context.bands.empty() || context.text_size < kEpsilon) return false;
  if (context.IsAlongLines()) {
    for (const CoverBand& line : context.line_bands) context.all_primary.AddAll(line.primary_projection);
    RegroupBands(context.bands, context.all_primary);
  }
  // When the gap analysis fails, this still returns true, and the candidates stay listed for
  // SettleGraphicsByGapCount.
  if (!AnalyseColumnGaps(context, context.bands, context.all_primary)) return true;

  // IsInlineGraphic looks at the content, which grows as graphics are decided, so the order can
  // affect later verdicts.
  SortAlongPrimary(context.candidates);
  CoverItems undecided;
  for (const CoverItem* item : context.candidates) {
    switch (item->HasArea() ? JudgeCandidate(context, *item) : Verdict::kContent) {
      case Verdict::kUndecided:
        undecided.push_back(item);
        break;
      case Verdict::kContent:
        context.AddToContent(*item);
        break;
      case Verdict::kCover:
        context.covers.push_back(item);
        break;
    }
  }
  context.candidates = std::move(undecided);
  return true;
}

bool IsInlineGraphic(const CoverItems& content, const CoverItem& item) {
  constexpr float kLeastTextSize = 10, kShare = 0.1f, kLeastMargin = 2.5f;
  if (!item.HasArea()) return false;
  ItemsBeside beside = ProjectItemsBeside(content, item.secondary);
  const float size = std::max(beside.text_size, kLeastTextSize);
  if (beside.projection.IsEmpty() || CloseNarrowGaps(beside.projection, 0.5f * size) == 0) return false;
  for (const CJXQDFLR_FloatRange& piece : beside.projection) {
    const CJXQDFLR_FloatRange common = piece.Intersection(item.primary);
    if (!common.HasLength()) continue;
    const float margin = std::max(kShare * piece.Length(), kLeastMargin);
    // A graphic that nearly fills the piece has no text beside it. For a piece from 0 to 100 the
    // margin is 10, so a graphic from 8 to 95 gives false. One from 30 to 45 goes on to the height
    // test and passes if it is lower than two text sizes.
    if (common.lo - piece.lo <= margin && piece.hi - common.hi <= margin) return false;
    if (2 * size > item.secondary.Length()) return true;
  }
  return false;
}

bool SettleGraphicsByGapCount(CoverContext& context) {
  if (context.bands.empty()) return false;
  if (context.candidates.empty()) return true;
  // Taken from the bands, as all_primary may also hold absorbed graphics that are in no column.
  CJXQDFLR_RangeList columns = CollectRanges(context.bands);
  const CJXQDFLR_FloatRange extent = columns.Extent();
  if (!extent.HasLength()) return false;

  // From both sides inwards, as seen from the first column's edge.
  SortAlongPrimary(context.candidates);
  // Graphics that start before the columns keep their order, and the rest is turned round. With
  // columns from 50 to 550, starts at 20, 100, 300 and 500 are tried as 20, 500, 300, 100.
  const auto inner = std::ranges::find_if(context.candidates, [&](const CoverItem* item) {
    return std::pair(extent.lo, extent.hi) < std::pair(item->primary.lo, item->primary.hi);
  });
  std::reverse(inner, context.candidates.end());

  int gaps_to_keep = 0;  // so the first that is tried is always content
  for (const CoverItem* item : context.candidates) {
    if (!context.work.Spend(static_cast<int64_t>(context.bands.size()) * (columns.Count() + 1))) return false;
    CJXQDFLR_RangeList trial_columns = columns;
    trial_columns.InsertRange(item->primary);
    CoverBands trial = context.bands;
    CoverBand alone;
    alone.Add(*item);
    InsertBand(trial, std::move(alone), /*with_items=*/false);
    AnalyseColumnGaps(context, trial, trial_columns);
    // The trial is dropped for a cover, so later graphics are measured without it. If the content
    // so far leaves 2 gaps, a graphic that would leave 1 is a cover; one that leaves 2 or 3
    // becomes content and sets the new mark.
    if (trial_columns.GapCount() < gaps_to_keep) {
      context.covers.push_back(item);
      continue;
    }
    gaps_to_keep = trial_columns.GapCount();
    columns = std::move(trial_columns);
    context.bands = std::move(trial);
    context.all_primary.InsertRange(item->primary);
    context.all_secondary.InsertRange(item->secondary);
    context.content.push_back(item);
  }
  context.candidates.clear();
  return true;
}

bool AttachDrawingNeighbours(CoverContext& context) {
  if (context.covers.empty() || context.content.empty()) return false;
  // The binary searches below need the runs sorted by their first index, hence the drawing order.
  SortByDrawingOrder(context.content);
  const ElementGroups runs = GroupElementsByExactIndexRuns(ElementsOf(context.content));
  const auto start_of = [](const ElementList& run) { return run.front()->GetPageObjectIndex(); };
  std::unordered_set<const CJXQDFLR_ContentElement*> attached;

  SortByDrawingOrder(context.covers);
  const CoverItems& covers = context.covers;
  // Covers drawn back to back are handled as one block, so neighbours are looked for before its
  // head and after its tail.
  for (size_t first = 0, end = 1; first < covers.size(); first = end++) {
    while (end < covers.size() &&
           AreIndicesContiguousInContent(*covers[end - 1]->element, *covers[end]->element)) {
      ++end;
    }
    const CJXQDFLR_ContentElement &head = *covers[first]->element, &tail = *covers[end - 1]->element;
    const auto after_head = std::ranges::upper_bound(runs, head.GetPageObjectIndex(), {}, start_of);
    if (after_head != runs.begin()) {
      // With runs that start at 3 and 12 and a head at 8, this is the run from 3. It counts if its
      // last element comes directly before the head, and it is walked backwards, nearest piece
      // first.
      const ElementList& before = *std::prev(after_head);
      if (start_of(before) < head.GetPageObjectIndex() &&
          AreIndicesContiguousInContent(*before.back(), head)) {
        FollowDrawing(head, std::views::reverse(before), attached);
      }
    }
    const auto after_tail = std::ranges::upper_bound(runs, tail.GetPageObjectIndex(), {}, start_of);
    if (after_tail != runs.end() && AreIndicesContiguousInContent(tail, *after_tail->front())) {
      FollowDrawing(tail, *after_tail, attached);
    }
  }
  if (attached.empty()) return false;
  // The covers grow here and not in the loop above, which walks the same list.
  std::erase_if(context.content, [&](const CoverItem* item) {
    if (!attached.contains(item->element)) return false;
    context.covers.push_back(item);
    return true;
  });
  SortByDrawingOrder(context.covers);
  return true;
}

}  // namespace layout::covers
