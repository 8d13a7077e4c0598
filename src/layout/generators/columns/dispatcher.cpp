#include "layout/generators/columns/dispatcher.h"

#include <algorithm>

#include "layout/basics/fraction_bar.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/preparation.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/cuts/cut_groups.h"
#include "layout/columnsplit/cuts/word_pieces.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/columns/axis_choice.h"
#include "layout/generators/columns/cut_choice.h"
#include "layout/generators/columns/splitters.h"

namespace layout {
namespace {

using namespace ColumnSplit;

// The same cut at all places that are like it, if there are many.
ColumnSplitResult WithAllAlike(const ColumnContext& context, ColumnSplitResult result) {
  if (std::ssize(result.cut->alike) < (result.cut->axis == Axis::X ? kManyColumns : kManyCuts)) return result;
  ColumnCut all = *result.cut;
  all.TakeAlike();
  return ProposeCut(context, result.kind, std::move(all)).value_or(result);
}

// Rules, figures and gaps all propose a cut on one axis; only if there is none is the other axis tried.
void CutAlongAnAxis(ColumnContext& context) {
  const Axis first = ChooseFirstAxis(context);
  for (const Axis axis : {first, Other(first)}) {
    std::optional<ColumnSplitResult> winner;
    for (const Splitter splitter : {SplitAtArtifact, SplitAtFigure, SplitAtGap}) {
      std::optional<ColumnSplitResult> candidate = splitter(context, axis);
      if (!candidate) continue;
      if (!winner || IsBetterCut(context, *candidate, *winner, axis)) winner = std::move(candidate);
    }
    if (winner && axis == Axis::X &&
        (PartsStrokesFromText(*winner) || PartsLabelsFromValues(context, *winner) ||
         PartsJustifiedText(context, *winner))) {
      continue;
    }
    if (winner) {
      context.split_result = WithAllAlike(context, std::move(*winner));
      return;
    }
  }
}

// "y = a/b", set with bars: no column begins beside one. The region holds nothing else.
bool IsDisplayedFraction(const ColumnContext& context) {
  constexpr size_t kMostElements = 100;
  constexpr float kThick = 0.25f, kHigh = 5;  // in type sizes
  const float size = context.base_unit;
  if (context.elements.size() > kMostElements || !(context.box.Height() < kHigh * size)) return false;
  std::vector<CJXQDFLR_Rect> bars, texts;
  for (const CJXQDFLR_ContentElement* element : context.elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    if (!element->IsText() && !(box.Height() < kThick * std::min(size, box.Width()))) return false;
    (element->IsText() ? texts : bars).push_back(box);
  }
  std::vector<bool> has_numerator(bars.size()), has_denominator(bars.size());
  bool has_more = false;
  for (const CJXQDFLR_Rect& text : texts) {
    bool is_at_bar = false;
    for (size_t i = 0; i < bars.size(); ++i) {
      const PlaceAtBar place = FindPlaceAtBar(text, bars[i], size);
      if (place == PlaceAtBar::kAbove) has_numerator[i] = true;
      if (place == PlaceAtBar::kBelow) has_denominator[i] = true;
      has_more |= place == PlaceAtBar::kBeside;
      is_at_bar |=
          place != PlaceAtBar::kElsewhere || IsStopBehindBar(text.Horizontal(), bars[i].Horizontal(), size);
    }
    if (!is_at_bar) return false;
  }
  return has_more && std::ranges::find(has_numerator, false) == has_numerator.end() &&
         std::ranges::find(has_denominator, false) == has_denominator.end();
}

void ChooseCut(ColumnContext& context) {
  if (IsDisplayedFraction(context)) return;
  const auto is_open = [&] { return context.split_result.kind == SplitKind::kNone; };
  const auto try_splitter = [&](std::optional<ColumnSplitResult> found) {
    if (found) context.split_result = std::move(*found);
  };
  // A region that was cut before, and has come back, is cut at the same place.
  constexpr Editions kKnowsRareLayouts = kFullOnly;
  if (kKnowsRareLayouts[context.edition()]) {
    for (const Axis axis : {Axis::Y, Axis::X}) {
      if (is_open()) try_splitter(SplitOffPageCorner(context, axis));
    }
    if (is_open()) try_splitter(SplitSingleLine(context));
    if (is_open()) try_splitter(SplitAtBorderlessTable(context));
  }
  if (is_open()) try_splitter(SplitBetweenFields(context));
  if (is_open()) try_splitter(SplitOffMarginNotes(context));
  if (is_open()) CutAlongAnAxis(context);
  if (is_open()) try_splitter(SplitOffFloatingFigures(context));
  if (is_open()) try_splitter(SplitOffCoveringFigures(context));
}

// The context of a section that stays whole is of no use, unless it is the one that all inside it look up.
void FinishColumnContext(ColumnContext& context, bool keep) {
  if (keep && GetContextPageObject(context) == &context.region) {
    ResetColumnContext(context);
  } else {
    RemoveColumnContext(context.region);
  }
}

}  // namespace

bool CJXQDFLR_ColumnSectGenerator_Dispatcher::Run(Attempt& attempt) {
  ColumnContext& context = GetOrCreateColumnContext(attempt.section);
  CJXQDFLR_TextEleSplitor words(context);
  words.SplitTextElements();
  if (GetContentElementsDeep(attempt.section).size() < 2) {  // a word, which no cut goes through
    FinishColumnContext(context, /*keep=*/true);
    return false;
  }
  context.recipe_unit = attempt.recipe.canvas->grid.cell;
  ColumnContextPrepare(context);
  ChooseCut(context);
  words.RestoreTextElements();

  ColumnSplitResult& result = context.split_result;
  if (result.kind != SplitKind::kNone) {
    RefreshContent(context);
    const bool same_count = result.kind != SplitKind::kFigureCover && result.kind != SplitKind::kFigureFloat;
    if (AcceptSplit(context, result, attempt, same_count)) {
      ResetColumnContext(context);
      return true;
    }
  }
  FinishColumnContext(context, /*keep=*/!result.is_whole_table);
  return false;
}

}  // namespace layout
