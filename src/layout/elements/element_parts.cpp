/*
 * Joins the texts of recognised characters, counts their rows and derives a thin band near their
 * baseline. The row count picks the default direction of the band, level for one row and upright
 * for a stack. GetCachedBand and GetBand share one stored band, so the latest GetBand decides what
 * later cached calls return until Add clears it.
 */
#include "layout/elements/element_parts.h"

namespace layout {
namespace {

using Parts = std::span<const CJXQDFLR_ElementPart>;

// Where the baseline of recognised characters is taken to be, and how thick the band around it, in shares of
// their height.
constexpr double kBaselineHeight = 1 / 4.473118;
constexpr double kBandThickness = 0.05;

// For a level line through parts reaching from 0 to 20, the middle is at 4.47 and the band runs
// from about 3.97 to 4.97. A single part without area makes the whole result null.
CJXQDFLR_Rect BandAlong(Axis line_axis, Parts parts) {
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_ElementPart& part : parts) {
    if (!part.box.HasArea()) return {};
    all.Union(part.box);
  }
  const CJXQDFLR_FloatRange across = Across(all, line_axis);
  const double middle = across.lo + across.Length() * kBaselineHeight;
  const double reach = across.Length() * kBandThickness / 2;
  return CJXQDFLR_Rect::FromRanges(line_axis, Along(all, line_axis),
                                   {static_cast<float>(middle - reach), static_cast<float>(middle + reach)});
}

CJXQDFLR_FloatRange WholeUnits(CJXQDFLR_FloatRange range) {
  return {std::trunc(range.lo), std::trunc(range.hi)};
}

struct Stack {
  CJXQDFLR_Rect box;
  CJXQDFLR_FloatRange tallest;  // in whole units

  void Add(const CJXQDFLR_Rect& part) {
    box.Union(part);
    const CJXQDFLR_FloatRange height = WholeUnits(part.Vertical());
    if (!tallest.IsValid() || height.Length() > tallest.Length()) tallest = height;
  }
};

Stack StackOf(Parts parts) {
  Stack by_line_box, by_box;
  for (const CJXQDFLR_ElementPart& part : parts) {
    if (!part.line_box.IsEmpty()) by_line_box.Add(part.line_box);
    if (part.box.HasArea()) by_box.Add(part.box);
  }
  // One usable line box is enough to choose that stack, and parts without one are then left out of
  // the count.
  return by_line_box.box.IsInvalid() ? by_box : by_line_box;
}

}  // namespace

CJXQ_WideString CJXQDFLR_ElementPartList::CollectEntryTexts() const {
  CJXQ_WideString text;
  for (const CJXQDFLR_ElementPart& part : parts_) text += part.text;
  return text;
}

CJXQ_WideString CJXQDFLR_ElementPartList::CollectTextsInRect(const CJXQDFLR_Rect& rect) const {
  CJXQ_WideString text;
  for (const CJXQDFLR_ElementPart& part : parts_) {
    if (part.box.Intersects(rect)) text += part.text;
  }
  return text;
}

CJXQDFLR_Rect CJXQDFLR_ElementPartList::GetUnionRect() const {
  CJXQDFLR_Rect all;
  for (const CJXQDFLR_ElementPart& part : parts_) all.Union(part.box);
  return all;
}

// One row is wider than tall, or its tallest part nearly spans it.
int CJXQDFLR_ElementPartList::CountRows() const {
  constexpr double kMarginShare = 0.10000002384185791, kLeastMargin = 2.5;
  if (Count() < 2) return Count();
  const Stack stack = StackOf(parts_);
  if (!stack.box.HasArea() || stack.box.Width() > stack.box.Height()) return 1;
  const CJXQDFLR_FloatRange all = WholeUnits(stack.box.Vertical());
  // With parts at 0 to 20 and 20 to 22, a tenth of 22 is less than 2.5, so the margin is 2.5. The
  // tallest part misses the top by 2, and both stay one row.
  const double margin = std::max(kMarginShare * all.Length(), kLeastMargin);
  return stack.tallest.lo - all.lo <= margin && all.hi - stack.tallest.hi <= margin ? 1 : 2;
}

CJXQDFLR_Rect CJXQDFLR_ElementPartList::GetPartsBand(BlockOrientation orientation) const {
  if (orientation.GetRotation() == BlockRotation::kOblique) return GetPartsBandDefault();
  return BandAlong(orientation.LineAxis(), parts_);
}

CJXQDFLR_Rect CJXQDFLR_ElementPartList::GetPartsBandDefault() const {
  return BandAlong(IsSingleOrEmpty() ? Axis::X : Axis::Y, parts_);
}

std::optional<CJXQDFLR_Rect> CJXQDFLR_ElementPartList::GetCachedBand() const {
  // Only an empty band is measured here, so one that GetBand stored for another direction is
  // returned as it stands.
  if (band_.IsEmpty()) band_ = GetPartsBandDefault();
  return band_.HasArea() ? std::optional(band_) : std::nullopt;
}

std::optional<CJXQDFLR_Rect> CJXQDFLR_ElementPartList::GetBand(BlockOrientation orientation) const {
  band_ = GetPartsBand(orientation);
  return band_.HasArea() ? std::optional(band_) : std::nullopt;
}

}  // namespace layout
