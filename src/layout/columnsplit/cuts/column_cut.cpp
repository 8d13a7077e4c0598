/*
 * Divides the elements of a region into sections along a cut. DivideAtCut picks the way: by page
 * objects when the cut has index sets, otherwise by strips across the region. For strips,
 * artifacts and the rules beside them are set aside first; then the strips are walked in reading
 * order, and what lies before, in and finally after them is taken out of a shrinking list. The
 * other functions read the cut or wrap this division.
 */
#include "layout/columnsplit/cuts/column_cut.h"

#include <algorithm>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/cuts/cut_groups.h"
#include "layout/elements/element_boxes.h"

namespace layout::ColumnSplit {
namespace {

constexpr float kHair = 0.01f;

// With a hair of 0.01, a strip from 50 to 50.5 reaches from 49.99 to 50.51 when widened, so that a
// rule of just that extent falls inside.
CJXQDFLR_FloatRange WithEdges(const CutStrip& strip) {
  switch (strip.edges) {
    case CutStrip::Edges::kWidened:
      return strip.extent.Inflated(kHair, kHair);
    case CutStrip::Edges::kNarrowed:
      return strip.extent.Deflate(kHair, kHair);
    case CutStrip::Edges::kExact:
      break;
  }
  return strip.extent;
}

// In reading order: columns from the left, bands from the top.
bool StandsBefore(const CutStrip& a, const CutStrip& b, Axis axis) {
  // Of two strips with the same leading edge, the shorter one comes first.
  const CJXQDFLR_FloatRange &one = a.extent, &other = b.extent;
  if (axis == Axis::X) return one.lo != other.lo ? one.lo < other.lo : one.hi < other.hi;
  return one.hi != other.hi ? one.hi > other.hi : one.lo > other.lo;
}

// Sorts elements into sections, strip by strip.
class StripDivision {
 public:
  StripDivision(const ColumnContext& context, const ColumnCut& cut, ElementSpan elements)
      : context_(context), cut_(cut), rest_(elements.begin(), elements.end()) {}

  std::optional<CutGroups> Divide() {
    std::vector<CutStrip> strips = cut_.strips;
    std::ranges::stable_sort(strips,
                             [&](const auto& a, const auto& b) { return StandsBefore(a, b, cut_.axis); });
    // Comes before the strips, since artifacts would otherwise be sorted by where they lie.
    TakeArtifacts();
    // Among many strips, each looks only at what lies near it.
    constexpr size_t kNear = 32;
    for (size_t first = 0; first < strips.size(); first += kNear) {
      const std::span<const CutStrip> some =
          std::span(strips).subspan(first, std::min(kNear, strips.size() - first));
      ElementList later;
      if (first + some.size() < strips.size()) {
        const CJXQDFLR_FloatRange last = WithEdges(some.back());
        // Takes out what lies from the region's start to the end of this batch's last strip; the
        // exchange makes that the working list and sets the others aside. With 70 strips the
        // batches are 32, 32 and 6, and the last needs no such step.
        ElementList near = TakeElementsIn(context_, rest_, last.United(SideBefore(last)), cut_.axis);
        later = std::exchange(rest_, std::move(near));
      }
      for (const CutStrip& strip : some) DivideAt(strip);
      rest_.insert(rest_.end(), later.begin(), later.end());
    }
    Add(after_, SideAfter(WithEdges(strips.back())));
    const bool is_plain_strip = strips.size() == 1 && cut_.artifacts.empty();
    // Checked before leftovers are added, so that elements without area cannot make two sections
    // out of an undivided region.
    if (is_plain_strip && result_.groups.size() < 2) return std::nullopt;

    // Elements without a place, such as those of a form that shows nothing, make a section of their own.
    if (!rest_.empty()) {
      if (BoxOf(context_, rest_).HasArea()) return std::nullopt;
      result_.groups.push_back(std::move(rest_));
    }
    if (result_.groups.size() < 2) return std::nullopt;
    return std::move(result_);
  }

 private:
  void DivideAt(const CutStrip& strip) {
    const CJXQDFLR_FloatRange extent = WithEdges(strip);
    // The range reaches back to the region's start, so it also takes what an earlier strip that is
    // no section left behind.
    Add(before_, SideBefore(extent));
    if (strip.is_section && Add(inside_, extent)) {
      result_.strips.push_back(static_cast<int>(result_.groups.size()) - 1);
    }
  }

  // Coordinates grow against the reading order of bands.
  CJXQDFLR_FloatRange SideBefore(const CJXQDFLR_FloatRange& strip) const {
    // In a region from 0 to 100, a strip from 41 to 59 has {0, 41} before it on X and {59, 100} on
    // Y.
    const CJXQDFLR_FloatRange region = Along(context_.box, cut_.axis);
    return cut_.axis == Axis::X ? CJXQDFLR_FloatRange{region.lo, strip.lo}
                                : CJXQDFLR_FloatRange{strip.hi, region.hi};
  }
  CJXQDFLR_FloatRange SideAfter(const CJXQDFLR_FloatRange& strip) const {
    const CJXQDFLR_FloatRange region = Along(context_.box, cut_.axis);
    return cut_.axis == Axis::X ? CJXQDFLR_FloatRange{strip.hi, region.hi}
                                : CJXQDFLR_FloatRange{region.lo, strip.lo};
  }

  // A group of what is in it already and what lies in the range.
  bool Add(ElementList& group, const CJXQDFLR_FloatRange& range) {
    // Taking removes the elements from `rest_`, so none lands in two sections. The exchange below
    // empties the group, so that what was settled beforehand goes out once.
    const ElementList taken = TakeElementsIn(context_, rest_, range, cut_.axis);
    group.insert(group.end(), taken.begin(), taken.end());
    if (group.empty()) return false;
    result_.groups.push_back(std::exchange(group, {}));
    return true;
  }

  void TakeArtifacts() {
    if (!cut_.artifacts.empty()) {
      inside_ = TakeElementsIf(rest_, [&](const CJXQDFLR_ContentElement& element) {
        return std::ranges::find(cut_.artifacts, &element) != cut_.artifacts.end();
      });
    }
    if (cut_.exclusion_rect.HasArea()) DistributeAroundExclusionRect();
  }

  // Rules at the height of the artifacts, but beside them, belong to what they are nearer to.
  void DistributeAroundExclusionRect() {
    const CJXQDFLR_Rect inner = cut_.exclusion_rect;
    // The margin is 2% of the side, at most 2: it is 1 for a width of 50 and 2 for a width of 200.
    const CJXQDFLR_Rect place =
        inner.Inflated(std::min(0.02f * inner.Width(), 2.0f), std::min(0.02f * inner.Height(), 2.0f));
    const CJXQDFLR_FloatRange along = Along(place, cut_.axis), across = Across(place, cut_.axis);
    std::erase_if(rest_, [&](CJXQDFLR_ContentElement* element) {
      if (GetElementCacheEntry(context_, *element) != ElementClass::kRule) return false;
      const CJXQDFLR_Rect box = BoxOf(context_, *element);
      const CJXQDFLR_FloatRange extent = Along(box, cut_.axis);
      if (!across.Contains(Across(box, cut_.axis)) || along.Contains(extent)) return false;
      // A rule at {10, 30} beside artifacts at {40, 60} gives -30 at the high end and 30 at the
      // low one, so it is low. Low means before on X, but after on Y, where reading runs down.
      const bool is_high = extent.hi - along.hi > along.lo - extent.lo;
      (is_high == (cut_.axis == Axis::X) ? after_ : before_).push_back(element);
      return true;
    });
  }

  const ColumnContext& context_;
  const ColumnCut& cut_;
  ElementList rest_;
  ElementList before_, inside_, after_;  // what is settled beforehand
  CutGroups result_;
};

// Each section must get something, the one for what no set lists too.
std::optional<CutGroups> DivideByIndex(const std::vector<CJXQDFLR_IntRangeSet>& sets, ElementSpan elements) {
  CutGroups result;
  result.groups.resize(sets.size() + 1);
  for (CJXQDFLR_ContentElement* element : elements) {
    const CJXQDFLR_IntRange place = PageObjectOf(*element);
    const auto found = std::ranges::find_if(sets, [&](const auto& set) { return set.ContainsRange(place); });
    // Group 0 takes what no set holds in full, and set i fills group i + 1; where sets overlap,
    // the first wins.
    result.groups[found == sets.end() ? 0 : found - sets.begin() + 1].push_back(element);
  }
  if (std::ranges::any_of(result.groups, &ElementList::empty)) return std::nullopt;
  return result;
}

CJXQDFLR_Rect RectAroundStrips(const ColumnContext& context, const ColumnCut& cut) {
  CJXQDFLR_FloatRange extent;
  for (const CutStrip& strip : cut.strips) extent.Union(strip.extent);
  return extent.IsValid() ? CombineRectFromExtents(context.box, extent, cut.axis) : CJXQDFLR_Rect{};
}

}  // namespace

ElementList TakeElementsIn(const ColumnContext& context, ElementList& elements,
                           const CJXQDFLR_FloatRange& range, Axis axis) {
  if (!range.HasLength()) return {};
  // The range is in the reading frame, the elements are on the page: the strip is turned back, and
  // the axis is swapped when the context is not horizontal.
  const CJXQDFLR_Rect strip = context.frame.Back(CombineRectFromExtents(context.box, range, axis));
  const Axis on_page = IsContextHorizontal(context) ? axis : Other(axis);
  return SplitElementsAtGap(elements, Along(strip, on_page), on_page, Centres::kCount);
}

std::optional<CutGroups> DivideAtCut(const ColumnContext& context, const ColumnCut& cut,
                                     ElementSpan elements) {
  if (!cut.index_sets.empty()) return DivideByIndex(cut.index_sets, elements);
  if (cut.strips.empty()) return std::nullopt;
  return StripDivision(context, cut, elements).Divide();
}

// Artifacts and rectangles describe a single strip and would not fit many, so they are dropped.
void ColumnCut::TakeAlike() {
  strips = std::move(alike);
  artifacts.clear();
  exclusion_rect = reported_rect = {};
}

std::optional<ElementGroups> ColumnCut::Groups(const ColumnContext& context, ElementSpan elements) const {
  std::optional<CutGroups> result = DivideAtCut(context, *this, elements);
  if (!result) return std::nullopt;
  return std::move(result->groups);
}

bool ColumnCut::Cuts(const ColumnContext& context, const CJXQDFLR_ContentElement& element,
                     ElementSpan parts) const {
  const CJXQDFLR_FloatRange extent = Along(BoxOf(context, element).United(BoxOf(context, parts)), axis);
  // For a strip from 30 to 50, an extent of 0 to 100 holds it and one of 45 to 60 crosses an edge,
  // so both are cut; 31 to 49 lies inside and is not.
  const bool is_cut = std::ranges::any_of(strips, [&](const CutStrip& strip) {
    return (strip.extent.HasLength() && extent.Contains(strip.extent)) ||
           (strip.extent.Intersects(extent) && !strip.extent.Contains(extent));
  });
  return is_cut || std::ranges::any_of(artifacts, [&](const CJXQDFLR_ContentElement* artifact) {
           // Compared by page object, not by address, so that another element of the same page
           // object counts as well.
           return artifact->GetPageObjectIndex() == element.GetPageObjectIndex();
         });
}

CJXQDFLR_Rect GetSplitRegionRect(const ColumnContext& context, const ColumnSplitResult& result) {
  if (!result.cut) return {};
  const CJXQDFLR_Rect& reported = result.cut->reported_rect;
  return reported.IsInvalid() ? RectAroundStrips(context, *result.cut) : reported;
}

CJXQDFLR_Rect GetSplitBoundsRect(const ColumnContext& context, const ColumnSplitResult& result) {
  return result.cut ? RectAroundStrips(context, *result.cut) : CJXQDFLR_Rect{};
}

}  // namespace layout::ColumnSplit
