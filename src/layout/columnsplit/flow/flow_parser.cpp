/*
 * Rebuilds the texts of a section from the order in which their elements were painted, and tells
 * whether one of them runs on across a gap. The first question builds everything: elements become
 * lines, lines become texts, and the texts are indexed by height for quick search. IsGapInFlow
 * answers yes or no, while FindGapFlowItem returns the joined lines around the gap if a single
 * text fits. The index holds positions in the list of texts, so that list must not change once it
 * is sorted. The parser is kept with the context of the page section, which its regions share.
 */
#include "layout/columnsplit/flow/flow_parser.h"

#include <algorithm>
#include <numeric>

#include "layout/basics/range_algebra.h"
#include "layout/basics/range_places.h"
#include "layout/basics/value_clusters.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/index_joins.h"
#include "layout/columnsplit/context/preparation.h"
#include "layout/columnsplit/context/region_place.h"
#include "layout/elements/element_access.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout::ColumnSplit {
namespace {

bool Overlap(const CJXQDFLR_FloatRange& a, const CJXQDFLR_FloatRange& b) {
  return RangesOverlap(a, b, Touching::DoesNotCount);
}

// What the section writes as text, in painting order.
ElementList ElementsOfFlow(const ColumnContext& section) {
  // The lite edition goes by their looks alone.
  std::optional<ColumnContext> by_looks;
  if (section.edition() == Edition::Lite) {
    by_looks.emplace(section.region, section.frame.orientation().GetWritingDirection());
  }
  // A reference, so the context made for the lite edition must live until the elements are
  // filtered.
  const ColumnContext& classes = by_looks ? *by_looks : section;
  ElementList found = GetContentElementsDeep(section.region);
  std::erase_if(found, [&](CJXQDFLR_ContentElement* e) { return !IsContentClassElement(classes, *e); });
  SortInPaintingOrder(found);
  return found;
}

// The stretch of text around a place: both sides of a gap, or what overlaps it.
CJXQDFLR_FloatRange ItemSpanAround(const FlowItem& item, const CJXQDFLR_FloatRange& span) {
  // For lines at 0 to 10 and 14 to 24, the place from 10 to 14 lies in the gap and gives 0 to 24.
  // A place that lies in no gap is widened to the lines it overlaps.
  if (!span.IsValid()) return span;
  const CJXQDFLR_RangeList& profile = item.profile;
  const int gap = IndexOfGapHolding(profile, span);
  return span.United(gap >= 0 ? profile.At(gap).United(profile.At(gap + 1))
                              : RangeListSpanOverlapping(profile, span));
}

// The lines of a text over a range, as one.
FlowItem JoinLinkedItems(const FlowText& text, const CJXQDFLR_FloatRange& range) {
  FlowItem joined;
  for (const FlowItem& line : text.lines) {
    // Lines that merely touch the range are left out.
    if (Overlap(line.extent, range)) joined.Add(line);
  }
  return joined;
}

// The usual blank between its lines.
std::optional<CJXQDFLR_FloatRange> GetItemTypicalGap(const FlowItem& item) {
  const CJXQDFLR_RangeList& profile = item.profile;
  if (profile.IsEmpty()) return {};
  // The tolerance follows the mean height of the lines: 12 gives 6.6, and very small or large text
  // is held between 3 and 10.5.
  const float tolerance = std::clamp(0.55f * profile.TotalLength() / profile.Count(), 3.0f, 10.5f);
  const std::optional<CJXQDFLR_FloatRange> widths = RangeListDominantGapRange(profile, tolerance);
  // Widths that spread this far have no usual value, and callers must do without one.
  if (!widths || widths->Length() > 2 * tolerance) return {};
  // The small addition lets the widest of the usual gaps pass the strict comparison in
  // IsSpanInItemFlow.
  return CJXQDFLR_FloatRange{widths->lo, widths->hi + kEpsilon};
}

// Whether a gap is wider than the next one, though the lines go on as evenly as before.
bool IsRegularGapStep(const CJXQDFLR_RangeList& profile, int gap, int step) {
  constexpr float kWider = 3.5f, kSameHeight = 2.5f, kSameGap = 1.5f;  // points
  const auto exists = [&](int index) { return index >= 0 && index < profile.GapCount(); };
  const auto width = [&](int index) { return profile.GapAt(index).Length(); };
  const int next = gap + step, after_next = gap + 2 * step;
  if (!exists(gap) || !exists(next)) return false;
  // Next to a gap of 4 a gap must be at least 7.5 wide, since 4 + 3.5 exceeds 1.5 times 4. Next to
  // one of 10 it must be 15.
  if (width(gap) < std::max(1.5f * width(next), width(next) + kWider)) return false;
  // Evenness shows in either of two ways: the lines on both sides of the next gap are about
  // equally high, or the gap after that is about as wide as this one, as in 10, 4, 10.
  if (std::fabs(profile.At(next).Length() - profile.At(next + 1).Length()) < kSameHeight) return true;
  return exists(after_next) && std::fabs(width(gap) - width(after_next)) < kSameGap;
}

// What the text covers, but for the blanks between its lines.
const CJXQDFLR_RangeList& RefineItemProfile(FlowText& text) {
  // Worked out once per text and kept, which holds good because the lines of a text do not change
  // after building.
  if (text.refined_profile) return *text.refined_profile;
  const CJXQDFLR_RangeList& profile = text.profile;
  const std::optional<CJXQDFLR_FloatRange> typical = GetItemTypicalGap(text);
  std::vector<int> closed;
  for (int i = 0; i < profile.GapCount(); ++i) {
    const float width = profile.GapAt(i).Length();
    // A gap wider than the usual blank stays open, whatever the lines beside it are like.
    if (typical && typical->hi > 0 && width > typical->hi) continue;
    if (width <= std::max(profile.At(i).Length(), profile.At(i + 1).Length()) ||
        (!IsRegularGapStep(profile, i, -1) && !IsRegularGapStep(profile, i, 1))) {
      closed.push_back(i);
    }
  }
  text.refined_profile = profile;
  // The indices belong to the profile before merging, so the gaps are closed in one go and not
  // while counting.
  RangeListMergeByIndexSet(*text.refined_profile, std::move(closed));
  return *text.refined_profile;
}

}  // namespace

void FlowItem::Add(const FlowItem& other) {
  extent.Union(other.extent);
  cross_extent.Union(other.cross_extent);
  indices.Union(other.indices);
  profile.AddAll(other.profile);
}

// ---- Building

void CJXQDFLR_RObjIdxFlowParser::EnsureFlowBuilt() {
  if (is_built_) return;
  // Set whether or not anything is found, so a section without text is not searched again.
  is_built_ = true;
  const ElementList elements = ElementsOfFlow(section_);
  flow_ranges_ = CollectElementIndexRanges(elements);
  std::vector<FlowItem> lines;
  BuildWorkItems(elements, lines);
  BuildFlowItems(std::move(lines));
  // Comes last, because the index needs the final positions of all texts.
  SortTexts();
}

// Elements that overlap in height, one after the other, are a line.
void CJXQDFLR_RObjIdxFlowParser::BuildWorkItems(ElementSpan elements, std::vector<FlowItem>& lines) const {
  FlowItem line;
  const auto close_line = [&] {
    // A line without height is dropped here, not passed on.
    if (line.extent.HasLength()) lines.push_back(std::move(line));
    line = {};
  };
  for (const CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_Rect box = BoxOf(section_, *element);
    // Heights of 100 to 110 and 102 to 112 make one line; 80 to 90 then begins the next. The
    // comparison is with all of the line so far, not just its last element.
    if (line.extent.HasLength() && !Overlap(line.extent, box.Vertical())) close_line();
    line.extent.Union(box.Vertical());
    line.cross_extent.Union(box.Horizontal());
    line.indices.Union(PageObjectOf(*element));
    line.profile.InsertRange(box.Vertical());
  }
  close_line();
}

// Lines that were written one after the other, each below all before it, are a text.
void CJXQDFLR_RObjIdxFlowParser::BuildFlowItems(std::vector<FlowItem> lines) {
  for (FlowItem& line : lines) {
    // Heights grow upwards, so the line must end below the lowest point of the text. After a text
    // from 100 to 140 a line at 80 to 90 goes on, while one at 95 to 105 starts a new text. Only
    // the latest text is asked, so one that was interrupted is not taken up again.
    const bool goes_on = !texts_.empty() && Overlap(texts_.back().cross_extent, line.cross_extent) &&
                         texts_.back().extent.lo > line.extent.hi &&
                         AreRangesJoinedInFlow(section_, texts_.back().indices, line.indices);
    if (!goes_on) texts_.emplace_back();
    // The measures must be added before the line is moved away.
    texts_.back().Add(line);
    texts_.back().lines.push_back(std::move(line));
  }
}

void CJXQDFLR_RObjIdxFlowParser::SortTexts() {
  by_low_end_.resize(texts_.size());
  std::iota(by_low_end_.begin(), by_low_end_.end(), 0);
  std::ranges::stable_sort(by_low_end_, {}, [&](int text) { return texts_[text].extent.lo; });
  for (const int text : by_low_end_) {
    const float end = texts_[text].extent.hi;
    // Holds the highest end among this text and those before it in the order. For texts at 0 to
    // 50, 10 to 20 and 30 to 40 it is 50 each time, which tells a search that an early text still
    // reaches far up.
    reach_.push_back(reach_.empty() ? end : std::max(reach_.back(), end));
    text_extents_.InsertRange(texts_[text].extent);
  }
}

bool CJXQDFLR_RObjIdxFlowParser::AnyTextOver(const CJXQDFLR_FloatRange& range,
                                             base::FunctionRef<bool(const FlowText&)> test) const {
  // Texts from here on begin above the range and cannot overlap it.
  const auto end =
      std::ranges::upper_bound(by_low_end_, range.hi, {}, [&](int text) { return texts_[text].extent.lo; });
  // Goes back from there and stops once no earlier text reaches the range. For 42 to 45 in the
  // example of SortTexts, the walk passes two texts that end too low and still finds the one from
  // 0 to 50.
  for (size_t i = end - by_low_end_.begin(); i-- > 0 && reach_[i] >= range.lo;) {
    const FlowText& text = texts_[by_low_end_[i]];
    if (RangesOverlap(text.extent, range) && test(text)) return true;
  }
  return false;
}

// ---- Asking

bool CJXQDFLR_RObjIdxFlowParser::IsSpanInItemFlow(const FlowText& text,
                                                  const CJXQDFLR_FloatRange& span) const {
  if (!text.extent.HasLength() || !text.extent.Contains(span)) return false;
  const CJXQDFLR_FloatRange around = ItemSpanAround(text, span);
  const FlowItem lines = JoinLinkedItems(text, around);
  const bool has_company = AnyTextOver(around, [&](const FlowText& other) {
    // The text itself is told apart by its address, so callers must pass the object held in the
    // list and not a copy. Another text counts as company if its own lines stand in the place; one
    // that merely has a hole there does not.
    return &other != &text && Overlap(other.extent, around) &&
           Overlap(other.cross_extent, lines.cross_extent) &&
           RangeListAnyOverlaps(other.profile, around, Touching::DoesNotCount);
  });
  if (!has_company) return true;

  // Something else stands there too. Then the hole must be no more than the text's usual blank.
  if (lines.profile.Count() < 2) return false;
  const std::optional<CJXQDFLR_FloatRange> typical = GetItemTypicalGap(text);
  const float widest = lines.profile.ExtremeGap(Extreme::kLargest);
  // The hole must also stay in proportion to the lines: beside a tallest piece of 12 it has to be
  // less than 30.
  return typical && widest < typical->hi && widest < 2.5f * lines.profile.ExtremeLength(Extreme::kLargest);
}

bool CJXQDFLR_RObjIdxFlowParser::IsGapInFlow(const CJXQDFLR_FloatRange& gap, const CJXQDFLR_FloatRange& along,
                                             const CJXQDFLR_FloatRange& excluded) {
  EnsureFlowBuilt();
  // A quick refusal. Several texts together may cover a gap that none of them holds alone, so each
  // text is still tested below.
  if (!text_extents_.ContainsRange(gap)) return false;
  return AnyTextOver(gap, [&](const FlowText& text) {
    if (!text.extent.Contains(gap) || !Overlap(text.cross_extent, along)) return false;
    // A text that covers all of the excluded stretch does not count as evidence.
    if (excluded.HasLength() && text.cross_extent.Contains(excluded)) return false;
    // Any text that spans the place will do in the lite edition.
    return section_.edition() == Edition::Lite || IsSpanInItemFlow(text, gap);
  });
}

std::optional<FlowItem> CJXQDFLR_RObjIdxFlowParser::FindGapFlowItem(const CJXQDFLR_FloatRange& gap,
                                                                    const CJXQDFLR_FloatRange& along) {
  EnsureFlowBuilt();
  if (!text_extents_.ContainsRange(gap)) return {};
  const FlowText* only = nullptr;
  const bool has_several = AnyTextOver(gap, [&](const FlowText& text) {
    if (!text.extent.Contains(gap) || !text.cross_extent.Contains(along)) return false;
    const CJXQDFLR_FloatRange around = ItemSpanAround(text, gap);
    if (!around.IsValid()) return false;
    const FlowItem lines = JoinLinkedItems(text, around);
    if (!Overlap(lines.extent, gap) || !Overlap(lines.cross_extent, along) || !IsSpanInItemFlow(text, gap)) {
      return false;
    }
    // The first match stores its address and lets the search go on. A second one ends it and makes
    // the answer ambiguous, so nothing is returned.
    return std::exchange(only, &text) != nullptr;
  });
  if (!only || has_several) return {};

  // The search hands out constant texts, but refining stores its result in the text, so the same
  // object is fetched again by its position.
  FlowText& text = texts_[only - texts_.data()];
  const CJXQDFLR_RangeList& pieces = RefineItemProfile(text);
  const int piece = IndexOfRangeHolding(pieces, gap);
  // The gap stayed open in the refined profile, so the text is parted there and the lines on its
  // two sides do not belong together.
  if (piece < 0) return {};
  return JoinLinkedItems(text, pieces.At(piece));
}

// ---- The section's flow

const ColumnContext* GetPageSectionContext(const ColumnContext& context) {
  CJXQDFLR_StructureElement* page_section = GetContextPageObject(context);
  if (!page_section) return nullptr;
  // The given context is itself that of the page section and is returned as it is, without the
  // preparation below.
  if (page_section == &context.region) return &context;
  ColumnContext& section = GetOrCreateColumnContext(*page_section);
  // A section that was cut keeps its measures. One that never came to be cut has none yet, and may still be
  // prepared in full.
  if (!section.is_prepared && section.text_indices.IsEmpty()) {
    ColumnContextPrepare(section, Preparation::kBrief);
    section.is_prepared = false;
  }
  return &section;
}

CJXQDFLR_RObjIdxFlowParser* GetOrCreateRObjIdxFlowParser(const ColumnContext& context) {
  const ColumnContext* section = GetPageSectionContext(context);
  // The parser belongs to the context of the section. Callers must expect null where the region
  // has no page section.
  return section ? &section->Keep<CJXQDFLR_RObjIdxFlowParser>() : nullptr;
}

}  // namespace layout::ColumnSplit
