/*
 * Parts a section into a layer of content and further layers for the graphics that cross its
 * column gaps. Run measures the text, then tries the two page axes in turn: it wraps the elements
 * in items, shares them out between candidates and content, and has FindCovers pick the covers.
 * The steps work on one CoverContext, whose lists point into the vector of items, so that vector
 * has to outlive the context. The order inside FindCovers matters, because later steps read the
 * columns that earlier ones built.
 */
#include "layout/generators/covers/cover_generator.h"

#include <algorithm>
#include <numeric>

#include "layout/elements/element_access.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/order/writing_direction.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text/font_size.h"
#include "layout/generators/covers/refinement.h"
#include "layout/generators/covers/sorting.h"
#include "layout/generators/layer_plan.h"

namespace layout {
namespace {

using namespace covers;

// Each collected size counts the same, so 10, 10 and 16 give 12. Without sizes the result is 0,
// and Run gives up on that.
float MeanTextSize(ElementSpan elements) {
  ElementList texts;
  std::ranges::copy_if(elements, std::back_inserter(texts), &CJXQDFLR_ContentElement::IsText);
  const std::vector<float> sizes = CollectElementFontSizes(texts);
  return sizes.empty() ? 0 : std::reduce(sizes.begin(), sizes.end()) / static_cast<float>(sizes.size());
}

// A rule, or a frame of rules.
bool IsRulingItem(const CJXQDFLR_ContentElement& element) {
  if (const CJXQDFLR_PathElement* path = AsPathElement(&element)) {
    return PathElementIsRuleWithin(*path, /*strict=*/false) || PathElementIsFilledFrame(*path);
  }
  return element.IsImage() && IsRuleOrDotElement(element, /*need_color=*/true);
}

// An element whose box misses the page keeps null intervals. It still gets an item, so it ends up
// in the content layer and is not lost.
std::vector<CoverItem> MakeItems(ElementSpan elements, const CJXQDFLR_Rect& page, Axis primary) {
  std::vector<CoverItem> items;
  items.reserve(elements.size());
  for (CJXQDFLR_ContentElement* element : elements) {
    CoverItem item;
    item.element = element;
    if (const CJXQDFLR_Rect rect = BoxOf(*element, Measure::kFontClipped).Intersection(page);
        !rect.IsInvalid()) {
      item.rect = rect;
      item.primary = Along(rect, primary);
      item.secondary = Across(rect, primary);
    }
    item.is_ruling = IsRulingItem(*element);
    if (element->IsText() && !IsRuleLikeGlyphElement(*element)) {
      item.is_text = true;
      item.text_size = GetElementFontSize(*element).value_or(0);
    }
    items.push_back(item);
  }
  return items;
}

void SortItems(CoverContext& context, std::span<const CoverItem> items) {
  for (const CoverItem& item : items) {
    // Candidates stay out of the projections, or a graphic over a gap would fill that very gap.
    // Rulings are never candidates; those with area are listed twice, as rulings and as content.
    if (!item.is_ruling && IsCoverCandidate(item, context.text_size)) {
      context.candidates.push_back(&item);
      continue;
    }
    if (item.is_ruling && item.HasArea()) context.rulings.push_back(&item);
    if (item.is_text) {
      context.text_items.push_back(&item);
      context.text_secondary.InsertRange(item.secondary);
    }
    context.content.push_back(&item);
    context.all_primary.InsertRange(item.primary);
    context.all_secondary.InsertRange(item.secondary);
  }
}

// After kFailed, Run goes on to the other axis; after kHopeless it stops.
enum class Search : uint8_t {
  kFound,
  kFailed,
  kHopeless,  // along the other axis too
};

// Leaves the covers in the context.
Search FindCovers(CoverContext& context) {
  // IsCoverCandidate treats both axes alike, so no candidate here means none along the other axis.
  if (context.candidates.empty()) return Search::kHopeless;
  AbsorbSmallGraphicRuns(context);
  if (!BuildColumns(context)) return Search::kFailed;

  // What has joined the content since then has to be in the columns.
  size_t count = context.content.size();
  // A changed number of content items is the sign that the columns are out of date. The count is
  // taken again afterwards, so the next call compares with the state this one left.
  const auto are_columns_fresh = [&] {
    const bool is_fresh = context.content.size() == count || BuildColumns(context);
    count = context.content.size();
    return is_fresh;
  };
  if (!ClassifyGraphics(context) || !are_columns_fresh()) return Search::kFailed;
  if (!SettleGraphicsByGapCount(context)) return Search::kHopeless;
  // Order and short circuits count: columns are built again only if neighbours were attached, and
  // covers are verified again only if some were released.
  if (!are_columns_fresh() || (AttachDrawingNeighbours(context) && !BuildColumns(context)) ||
      !VerifyCovers(context) || (ReleaseTextBoxCovers(context) && !VerifyCovers(context))) {
    return Search::kFailed;
  }
  return context.content.empty() || context.covers.empty() ? Search::kFailed : Search::kFound;
}

// Covers that hang together: opaque ones that meet, and pieces of one graphic.
std::vector<ElementList> GroupConnectedCovers(CoverItems covers) {
  SortByDrawingOrder(covers);
  std::vector<ElementList> groups;
  while (!covers.empty()) {
    CoverItems group{covers.front()};
    covers.erase(covers.begin());
    for (size_t i = 0; i < group.size(); ++i) {
      // Refers to the item itself, not to its slot in `group`, so it outlasts the insert below.
      const CoverItem& member = *group[i];
      // The predicate holds for covers that stay, so the returned tail is what joins, still in
      // drawing order. As the group grows while it is walked, A and C share a layer when both meet
      // B, even if they lie apart.
      const auto joined = std::ranges::stable_partition(covers, [&](const CoverItem* cover) {
        const bool meets = member.rect.Intersects(cover->rect) && !OneShowsThrough(member, *cover);
        return !meets && !ItemsConnect(member, *cover);
      });
      group.insert(group.end(), joined.begin(), joined.end());
      covers.erase(joined.begin(), joined.end());
    }
    groups.push_back(ElementsOf(group));
  }
  return groups;
}

}  // namespace

bool CJXQDFLR_ColumnCoverGenerator::Run(Attempt& attempt) {
  const ElementSpan elements = attempt.elements();
  const float text_size = MeanTextSize(elements);
  if (text_size <= kEpsilon) return false;
  const WritingDirection direction = AnalyseElementsToBitmap(elements).direction;
  if (direction == WritingDirection::kUndetermined) return false;

  // With vertical text the gaps are first looked for along Y. Items and context are made afresh
  // for each axis, since primary and secondary change places.
  const Axis first = direction == WritingDirection::kVerticalRightToLeft ? Axis::Y : Axis::X;
  for (const Axis primary : {first, Other(first)}) {
    const std::vector<CoverItem> items = MakeItems(elements, attempt.context().GetPageRect(), primary);
    CoverContext context;
    context.primary = primary;
    context.has_vertical_text = direction == WritingDirection::kVerticalRightToLeft;
    context.text_size = text_size;
    SortItems(context, items);
    const Search search = FindCovers(context);
    // Noted before the result is looked at, so that a failed search reports its refusal too.
    if (context.work.HasRefused()) attempt.context().budget.NoteRefusal();
    if (search == Search::kHopeless) return false;
    if (search == Search::kFailed) continue;

    LayerPlan plan(attempt);
    plan.Add(ElementsOf(context.content));
    for (const ElementList& group : GroupConnectedCovers(context.covers)) plan.Add(group);
    return plan.Apply();
  }
  return false;
}

}  // namespace layout
