/*
 * Turns a region's elements into the measures that the rules of a split work with: the mean font
 * size, the projections on both axes, the usual blank between lines and the text lines themselves.
 * ColumnContextPrepare runs ContentReader once for a context, and a full preparation then asks two
 * questions that need the finished lines. Strays that turn out to be text join the text before the
 * lines are built, but after font size and line gap are settled. Each step in Read uses what
 * earlier ones stored in the context, so their order matters.
 */
#include "layout/columnsplit/context/preparation.h"

#include <algorithm>
#include <unordered_set>

#include "layout/basics/range_algebra.h"
#include "layout/columnsplit/blocks/block_queries.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "layout/columnsplit/lines/heading_phrases.h"
#include "layout/columnsplit/lines/kinds/spaced_phrases.h"
#include "layout/columnsplit/lines/line_building.h"
#include "layout/columnsplit/lines/text_line.h"
#include "layout/columnsplit/rules/band_checks.h"
#include "layout/columnsplit/rules/rule_band.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

// A rounded rectangle is drawn with four straight sides and four curved corners. Other elements
// fail the cast and give false.
bool IsRoundedBox(const CJXQDFLR_ContentElement& element) {
  const auto* path = ElementCast<CJXQDFLR_PathElement>(&element);
  return path && path->GetPartCounts().straight == 4 && path->GetPartCounts().curved == 4;
}

}  // namespace

// Meant for a single Read: text_ is filled but not emptied, so a second Read on the same reader
// would enter the elements twice.
class ContentReader {
 public:
  explicit ContentReader(ColumnContext& context) : context_(context) {}

  void Read() {
    // Results drawn from earlier content go first, because the steps below already ask the context
    // for ranges and facts.
    context_.strips_ = {};
    context_.kept_.Clear();
    context_.lines.clear();
    context_.single_line_bands = false;

    RefreshContent(context_);
    // Sets base_unit and gathers text_, which the projections, the line gap and the lines rely on.
    MeasureText();
    for (const Axis axis : base::kAxes) {
      context_.strips_[axis].ranges = ProjectElementsOnAxis(context_, context_.elements, axis);
      context_.text_extents[axis] = ProjectElementsOnAxis(context_, text_, axis);
    }
    // Needs the text extents and base_unit from above.
    context_.line_gap = UsualLineGap();
    context_.in_table_cell = IsInTableCell(context_.region);
    FindLines();
    JoinHeadingPhrases(context_);
  }

 private:
  // Takes the mean font size weighted by characters, so a short heading hardly moves it: 90
  // characters of size 10 and 10 of size 20 give 11.
  void MeasureText() {
    float sum = 0;
    int chars_in_all = 0;
    for (CJXQDFLR_ContentElement* element : context_.elements) {
      if (!IsContentClassElement(context_, *element)) continue;
      text_.push_back(element);
      const float size = GetElementCachedValue(context_, *element);
      // An element without a size stays in text_ but has no weight in the mean.
      const int chars = size > kEpsilon ? GetElementSourceInfo(context_, *element) : 0;
      sum += size * chars;
      chars_in_all += chars;
    }
    context_.base_unit = chars_in_all > 0 ? sum / chars_in_all : 0;
  }

  // The mean blank between lines that stand close enough, unless there are too few to tell.
  float UsualLineGap() {
    constexpr int kEnoughGaps = 3;
    const CJXQDFLR_RangeList& text = context_.text_extents.y;
    const CJXQDFLR_RangeList& bands = text.IsEmpty() ? GapContextRangesForAxis(context_, Axis::Y) : text;
    if (bands.IsEmpty()) return 0;
    // Blanks above three units are left out, so wide breaks between blocks do not stretch the
    // mean.
    const AverageGap average = RangeListAverageGap(bands, {0, 3 * GetContextMinUnit(context_)});
    const float unit = context_.base_unit;
    // With fewer than three gaps the smaller of mean and unit is taken. For a unit of 10, two gaps
    // that average 14 give 10, and two that average 6 give 6.
    return average.count >= kEnoughGaps || unit <= kEpsilon || unit > average.width ? average.width : unit;
  }

  void FindLines() {
    const ElementList strays = ReclassifyStrayElements(context_);
    // The strays must be in text_ and in the extents before the index ranges and lines are built,
    // or they would be missing from the lines.
    text_.insert(text_.end(), strays.begin(), strays.end());
    for (const Axis axis : base::kAxes) {
      context_.text_extents[axis].AddAll(ProjectElementsOnAxis(context_, strays, axis));
    }
    context_.text_indices = CollectElementIndexRanges(text_);
    BuildColumnTextLines(context_, text_);
  }

  ColumnContext& context_;
  ElementList text_;  // of the text flow, with a font size
};

void ColumnContextPrepare(ColumnContext& context, Preparation preparation) {
  if (context.is_prepared) return;
  // Set for a brief preparation too, so a full one asked for later on the same context returns at
  // once.
  context.is_prepared = true;
  ContentReader(context).Read();
  if (preparation == Preparation::kBrief) return;
  context.single_line_bands = AllBandsSingleLines(context);
  // Now, not when a gap asks for them: by then its neighbours have been judged, and some answers are others.
  FindFigureCovers(context);
}

// Reclassified elements keep their class, since overrides survive when the other facts are
// forgotten. Projections and lines are not rebuilt here; Read does that in its later steps.
void RefreshContent(ColumnContext& context) {
  context.elements = GetContentElementsDeep(context.region);
  context.box = BoxOf(context, context.elements);
  ForgetElementFacts(context, Overrides::kKeep);
}

// Looks for a reason to say no, first in each band, then in the rules, then in the blanks within
// lines. A region without measurable text is refused at the start.
bool AllBandsSingleLines(const ColumnContext& context) {
  if (context.base_unit < kEpsilon || IsContextInTableBlock(context)) return false;

  for (const ColumnBlock& band : GapContextVectorForAxis(context, Axis::Y)) {
    constexpr float kSpeck = 3;  // in units of the page
    // A band without text and lower than three units says nothing about lines, so it is passed
    // over.
    if (band.font_size < kEpsilon && band.extent.Length() < kSpeck) continue;
    const ColumnTextLine* line = FindSingleLineOverlappingSpan(context, band.extent);
    if (!line || !LineIsOneLineThick(context, *line)) return false;
    if (!LineHasRObjSucInlineGap(context, *line) && !SubBlocksLineAligned(context, band, 0.75f)) return false;
    // A frame around the text, or cells behind it.
    if (RangeListCoversAll(band.graphic_profile, band.text_profile, 0.2f * line->font_size) &&
        band.graphic_profile.ExtremeGap(Extreme::kLargest) > 0.5f * line->font_size) {
      return false;
    }
  }

  const float tolerance = 0.2f * GetContextMinUnit(context);
  for (const RuleBand& column : GetContextBlockList(context, Axis::X)) {
    if (RangeListAnyGapNear(context.text_extents.y, column.profile, tolerance)) return false;
  }

  const CJXQDFLR_RangeList& columns = GapContextRangesForAxis(context, Axis::X);
  const bool has_gutter = std::ranges::any_of(context.lines, [&](const ColumnTextLine& line) {
    return RangeListAnyGapWiderThan(GetLinePhraseSegments(context, line), columns, context.base_unit) &&
           !IsDispersePhraseLine(context, line);
  });
  // Drops the verdicts on disperse phrases that the search above asked for, now that a gutter is
  // found.
  if (has_gutter) ForgetDispersePhraseLines(context);
  return !has_gutter;
}

// Sorts doubtful elements by whether a first search for rules uses them. The class changes in
// place, and the returned list holds just those that became content, for the caller to add to its
// text.
ElementList ReclassifyStrayElements(const ColumnContext& context) {
  const auto may_be_stray = [&](const CJXQDFLR_ContentElement* element) {
    switch (GetElementCacheEntry(context, *element)) {
      case ElementClass::kGraphic:
        return IsRoundedBox(*element);
      case ElementClass::kRule:
        return element->IsText() || HasPathOrImageParts(*element);
      default:
        return false;
    }
  };
  // Spares the search for rules when no element is in doubt.
  if (std::ranges::none_of(context.elements, may_be_stray)) return {};

  // The lite edition knows elements by their page object.
  std::unordered_set<const CJXQDFLR_ContentElement*> claimed;
  std::unordered_set<int> claimed_indices;
  ColumnContext scratch(context, context.elements);  // what it keeps of the elements would soon be wrong
  const ElementList rules = CollectElementsOfClass(context, context.elements, ElementClass::kRule);
  for (const Axis axis : base::kAxes) {
    for (const RuleBand& band : FindRulesAtFirstLook(scratch, rules, axis)) {
      for (const CJXQDFLR_ContentElement* element : band.elements) {
        claimed.insert(element);
        claimed_indices.insert(element->GetPageObjectIndex());
      }
    }
  }

  ElementList strays;
  for (CJXQDFLR_ContentElement* element : context.elements) {
    if (!may_be_stray(element)) continue;
    const bool is_graphic = GetElementCacheEntry(context, *element) == ElementClass::kGraphic;
    const bool is_claimed = context.edition() == Edition::Full
                                ? claimed.contains(element)
                                : claimed_indices.contains(element->GetPageObjectIndex());
    // A graphic that is part of a rule becomes a rule, and a rule that no band uses becomes
    // content. The two other combinations keep their class.
    if (is_claimed && is_graphic) {
      OverrideElementClass(context, *element, ElementClass::kRule);
    } else if (!is_claimed && !is_graphic) {
      OverrideElementClass(context, *element, ElementClass::kContent);
      strays.push_back(element);
    }
  }
  return strays;
}

}  // namespace layout::ColumnSplit
