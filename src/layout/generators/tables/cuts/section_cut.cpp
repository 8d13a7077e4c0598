/*
 * Shares out a region's elements between the two sides of a cut and makes layers of them. A cut
 * may bring finished lists, which are used as they are; otherwise a line or a blank band decides.
 * What fits neither side is kept as a rest, which may be shared out again by overlap or have its
 * texts cut in two, and what then remains becomes a third layer. The section itself changes in the
 * last step, ReplaceSectionByParts, which also swaps the cut texts for their pieces.
 */
#include "layout/generators/tables/cuts/section_cut.h"

#include <unordered_set>

#include "layout/elements/layers/element_groups.h"
#include "layout/generators/tables/cuts/element_sharing.h"
#include "layout/generators/tables/cuts/part_layers.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Hidden rules are set aside in another way.
ElementList ContentToShareOut(const TableRegion& region) {
  const std::unordered_set<const CJXQDFLR_ContentElement*> hidden(region.hidden_rules.begin(),
                                                                  region.hidden_rules.end());
  ElementList content;
  std::ranges::copy_if(region.attempt.elements(), std::back_inserter(content),
                       [&](const auto* element) { return !hidden.contains(element); });
  return content;
}

// Shares out elements between what lies before a cut and what lies behind it.
class CutSharing {
 public:
  CutSharing(const TableRegion& region, const SectionCut& cut) : region_(region), cut_(cut) {
    const CJXQDFLR_IntRange along = Along(region.pristine().Bounds(), cut.axis);
    const int end = Across(region.pristine().Bounds(), cut.axis).end;
    // Both parts stay empty when a line decides or when the band reaches out of the region;
    // IsPossible tells the two cases apart. In 100 rows, a band from 40 to 45 gives the parts 0 to
    // 40 and 45 to 100.
    if (HasLine() || cut.band.begin < 0 || cut.band.end > end) return;
    first_ = PixelRect::FromRanges(cut.axis, along, {0, cut.band.begin});
    second_ = PixelRect::FromRanges(cut.axis, along, {cut.band.end, end});
  }

  bool HasLine() const { return !cut_.line.IsEmpty(); }
  bool IsPossible() const { return HasLine() || (!first_.IsEmpty() && !second_.IsEmpty()); }

  SidedElements ShareOut(ElementSpan elements) const {
    return HasLine() ? SplitElementsByMidline(elements, cut_.line, cut_.axis)
                     : SortElementsIntoCellRects(region_, elements, first_, second_);
  }

  // Beside a framed part, what sticks out of one only a little belongs to it after all.
  void ShareOutProtruding(SidedElements& sides) const {
    if (sides.rest.empty() || !HasFramedPart()) return;
    ElementList rest;
    for (CJXQDFLR_ContentElement* element : sides.rest) {
      const std::optional<PixelRect> box = region_.PixelBox(*element);
      ElementList* const side = !box                    ? &rest
                                : BelongsToFirst(*box)  ? &sides.first
                                : BelongsToSecond(*box) ? &sides.second
                                                        : &rest;
      side->push_back(element);
    }
    sides.rest = std::move(rest);
  }

  // From the middle between the parts to the edge of the region. Null when the parts overlap.
  CJXQDFLR_Rect PlaceOfFirst(const SidedElements& sides) const {
    CJXQDFLR_FloatRange between = Across(cut_.line, cut_.axis);
    if (!HasLine()) {
      const CJXQDFLR_Rect first = BoxOf(sides.first), second = BoxOf(sides.second);
      if (first.Intersects(second)) return {};
      // On the page y grows upwards, so the top of the second part is the lower end of the gap.
      // With 480 there and 500 as the bottom of the first part, the place ends at 490.
      between = cut_.axis == Axis::X ? CJXQDFLR_FloatRange{second.top, first.bottom}
                                     : CJXQDFLR_FloatRange{first.right, second.left};
    }
    CJXQDFLR_Rect place = region_.grid().rect;
    (cut_.axis == Axis::X ? place.bottom : place.right) = between.Center();
    return place;
  }

 private:
  struct Overlap {
    explicit Overlap(const PixelRect& box, const PixelRect& part)
        : width(box.Columns().Intersection(part.Columns()).Length()),
          height(box.Rows().Intersection(part.Rows()).Length()) {}

    // The product is taken in 64 bits, as two long sides could overflow an int.
    bool IsMostOf(const PixelRect& box) const { return int64_t{width} * height > box.Area() / 2; }
    bool IsSlight() const { return width <= 2 && height <= 2; }

    int width, height;  // negative where the two are apart
  };

  bool HasFramedPart() const {
    constexpr Editions kPartlyFramedWillDo = kFullOnly;
    const KeyBitmap picture = region_.pristine();
    return IsFilledRectInBitmap(picture, first_) || IsFilledRectInBitmap(picture, second_) ||
           (kPartlyFramedWillDo[region_.edition()] &&
            (HasFramedBand(picture, first_) || HasFramedBand(picture, second_)));
  }

  // The full edition leaves alone what reaches noticeably into both parts.
  static constexpr Editions kLeavesWhatReachesIntoBoth = kFullOnly;
  bool BelongsToFirst(const PixelRect& box) const {
    return Overlap(box, first_).IsMostOf(box) &&
           (!kLeavesWhatReachesIntoBoth[region_.edition()] || Overlap(box, second_).IsSlight());
  }
  bool BelongsToSecond(const PixelRect& box) const {
    return Overlap(box, second_).IsMostOf(box) &&
           (!kLeavesWhatReachesIntoBoth[region_.edition()] || Overlap(box, first_).IsSlight());
  }

  // Both are references, so the region and the cut must outlive this object.
  const TableRegion& region_;
  const SectionCut& cut_;
  PixelRect first_, second_;  // empty where a line tells
};

bool AreAllTexts(const ElementList& elements) {
  // all_of holds for an empty list, hence the first test: without a rest there is nothing to cut.
  return !elements.empty() && std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsText);
}

}  // namespace

bool SplitSectionIntoLayers(TableRegion& region, const SectionCut& cut) {
  // Lists take precedence over line and band, and no limit on what lies across applies to them.
  if (!cut.first.empty() || !cut.second.empty())
    return ReplaceSectionByParts(region, std::array{cut.first, cut.second});

  const CutSharing sharing(region, cut);
  if (!sharing.IsPossible()) return false;
  SidedElements sides = sharing.ShareOut(ContentToShareOut(region));
  if (!sharing.HasLine()) {
    // Text that shows nothing, such as a lone space, says nothing against a cut.
    const auto across = std::ranges::count_if(
        sides.rest, [](const CJXQDFLR_ContentElement* element) { return !BoxOf(*element).IsNull(); });
    // With 4 elements before the cut and 2 behind it, 2 across are allowed and 3 are too many. A
    // cut by a line is not held to this.
    if (std::min(std::ssize(sides.first), std::ssize(sides.second)) < across) return false;
    sharing.ShareOutProtruding(sides);
  }

  std::vector<TextCut> cuts;
  constexpr Editions kCutsTextAtBlankBands = kFullOnly;
  // A single drawing in the rest is enough to keep its texts whole.
  if ((sharing.HasLine() || kCutsTextAtBlankBands[region.edition()]) && AreAllTexts(sides.rest)) {
    cuts = SplitTextElementsAtRect(sides.rest, sharing.PlaceOfFirst(sides));
    // The pieces go through the same sharing as the elements before them, and those that still fit
    // neither side form the new rest.
    const SidedElements pieces = sharing.ShareOut(ReplaceByPieces(sides.rest, cuts));
    AppendElements(sides.first, pieces.first);
    AppendElements(sides.second, pieces.second);
    sides.rest = pieces.rest;
  }
  return ReplaceSectionByParts(region, std::array{sides.first, sides.second, sides.rest}, cuts);
}

}  // namespace layout
