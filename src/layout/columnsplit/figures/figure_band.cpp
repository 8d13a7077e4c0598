/*
 * Divides a region along an axis into bands, files elements in them as graphics, text or rules,
 * then merges, trims and drops bands until those with a figure are left. The ranges and items of a
 * FigureBands run in parallel, one range for each band, so merging and removing must change both
 * alike. The result is kept for each axis, and asking for it while it is being built yields an
 * empty set.
 */
#include "layout/columnsplit/figures/figure_band.h"

#include <algorithm>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/band_checks.h"
#include "layout/columnsplit/figures/band_merging.h"
#include "layout/columnsplit/figures/band_trimming.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_groups.h"

namespace layout::ColumnSplit {
namespace {

void AddContent(FigureBand::Content& into, const FigureBand::Content& from) {
  AppendElements(into.elements, from.elements);
  into.own.AddAll(from.own);
  into.across.AddAll(from.across);
}

void FileElement(const ColumnContext& context, FigureBand& band, CJXQDFLR_ContentElement& element,
                 const CJXQDFLR_Rect& box) {
  // Whatever is neither graphic nor content is filed as a rule. The box goes in at full length, so
  // `own` can reach past the band: an element from 5 to 30 in a band from 10 to 20 adds 5 to 30.
  const ElementClass element_class = GetElementCacheEntry(context, element);
  FigureBand::Content& content = element_class == ElementClass::kGraphic   ? band.graphics
                                 : element_class == ElementClass::kContent ? band.text
                                                                           : band.rules;
  content.elements.push_back(&element);
  content.own.InsertRange(Along(box, band.axis));
  content.across.InsertRange(Across(box, band.axis));
}

struct FigureBandsOfRegion {
  // An empty optional means that nobody has asked yet, unlike an answer without bands.
  PerAxis<std::optional<FigureBands>> of;
};

FigureBands BuildFigureBands(const ColumnContext& context, Axis axis) {
  // Where there is only text, no band would be kept in the end.
  if (axis == Axis::Y && std::ranges::all_of(context.elements, [&](const CJXQDFLR_ContentElement* element) {
        return GetElementCacheEntry(context, *element) == ElementClass::kContent;
      })) {
    // A region without elements ends here too, since all_of holds for an empty list.
    return {};
  }
  FigureBands bands =
      MakeFigureBands(context, context.elements, GapContextRangesForAxis(context, axis), axis);
  // Merging comes before trimming and the final choice, so that the joined parts of a figure are
  // judged as a whole.
  MergeFigureBands(context, bands);
  if (axis == Axis::Y) TrimToFigures(context, bands);
  KeepFigures(context, bands);
  return bands;
}

}  // namespace

void FigureBand::Add(const FigureBand& other) {
  axis = other.axis;
  // The gap between the two bands becomes part of the united extent. Answers are not carried over;
  // MergeFigureBandsAcrossGaps clears those of the target.
  extent.Union(other.extent);
  AddContent(graphics, other.graphics);
  AddContent(text, other.text);
  AddContent(rules, other.rules);
  is_grouped = is_grouped || other.is_grouped;
}

ElementList FigureBand::AllElements() const {
  ElementList all = text.elements;
  AppendElements(all, graphics.elements);
  AppendElements(all, rules.elements);
  return all;
}
ElementList FigureBand::DrawnElements() const {
  ElementList drawn = graphics.elements;
  AppendElements(drawn, rules.elements);
  return drawn;
}

CJXQDFLR_RangeList FigureBand::DrawnOwn() const { return UniteRangeLists(graphics.own, rules.own); }
CJXQDFLR_RangeList FigureBand::DrawnAcross() const { return UniteRangeLists(graphics.across, rules.across); }
CJXQDFLR_RangeList FigureBand::TextAndRulesOwn() const { return UniteRangeLists(text.own, rules.own); }
CJXQDFLR_RangeList FigureBand::TextAndRulesAcross() const {
  return UniteRangeLists(text.across, rules.across);
}
CJXQDFLR_RangeList FigureBand::AllAcross() const { return UniteRangeLists(DrawnAcross(), text.across); }

FigureBands MakeFigureBands(const ColumnContext& context, ElementSpan elements,
                            const CJXQDFLR_RangeList& ranges, Axis axis) {
  FigureBands bands;
  bands.ranges = ranges;
  for (const CJXQDFLR_FloatRange& range : ranges) {
    FigureBand& band = bands.items.emplace_back();
    band.axis = axis;
    band.extent = range;
  }
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(context, *element);
    const CJXQDFLR_FloatRange extent = Along(box, axis);
    const CJXQDFLR_IntRange met = IndicesOver(ranges, extent);
    // IndicesOver only narrows the search, and the test on the extents decides. An element that
    // meets several bands is filed in each of them.
    for (int i = met.begin; i < met.end; ++i) {
      if (bands.items[i].extent.Intersects(extent)) FileElement(context, bands.items[i], *element, box);
    }
  }
  return bands;
}

void MergeFigureBandsAcrossGaps(FigureBands& bands, std::span<const int> gaps) {
  MergeAcross(bands.ranges, bands.items, gaps,
              [](FigureBand& into, const FigureBand& from) { into.Add(from); });
  // What was asked of the parts does not hold for the whole.
  for (FigureBand& band : bands.items) {
    band.answers.Forget(FigureBand::Question::kRuleDrawing);
    band.answers.Forget(FigureBand::Question::kStandalone);
  }
}

void RemoveFigureBandsIf(FigureBands& bands, base::FunctionRef<bool(const FigureBand&)> test) {
  std::vector<int> removed;
  std::vector<FigureBand> kept;
  for (int i = 0; i < std::ssize(bands.items); ++i) {
    // The test sees a band before it is moved. The indices collected are those of the old ranges,
    // which are therefore cut only after the loop.
    if (test(bands.items[i])) {
      removed.push_back(i);
    } else {
      kept.push_back(std::move(bands.items[i]));
    }
  }
  bands.items = std::move(kept);
  RangeListRemoveByIndexSet(bands.ranges, std::move(removed));
}

void RebuildFigureBandToRange(const ColumnContext& context, FigureBand& band,
                              const CJXQDFLR_FloatRange& range) {
  if (!range.HasLength() || range.Contains(band.extent)) return;
  // One range gives exactly one band, so items[0] exists. It is a fresh band: its extent is
  // `range` itself, even where that reaches past the old one, is_grouped is false again and
  // earlier answers are gone.
  FigureBands narrowed = MakeFigureBands(context, band.AllElements(), CJXQDFLR_RangeList{range}, band.axis);
  band = std::move(narrowed.items[0]);
}

const FigureBands& GetContextFigureBands(const ColumnContext& context, Axis axis) {
  std::optional<FigureBands>& known = context.Keep<FigureBandsOfRegion>().of[axis];
  if (!known) {
    known.emplace();  // rules that ask while it is worked out find none
    FigureBands bands = BuildFigureBands(context, axis);
    // The slot is looked up again instead of being reached through `known`, so it does not matter
    // whether the build has moved what the context keeps.
    context.Keep<FigureBandsOfRegion>().of[axis] = std::move(bands);
  }
  return *context.Keep<FigureBandsOfRegion>().of[axis];
}

}  // namespace layout::ColumnSplit
