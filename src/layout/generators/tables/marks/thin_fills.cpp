// Fills so thin that they are rulings: stages of mark_pass.h.

#include <ranges>

#include "layout/basics/box_grid.h"
#include "layout/basics/range_places.h"
#include "layout/basics/rule_thickness.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/marks/mark_pass.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

bool IsLargeEnoughForThinFills(const TableRegion& region) {
  constexpr int kLeastSide = 50;  // pixels
  return std::max(region.width(), region.height()) >= kLeastSide;
}

constexpr bool IsMereTextPixel(Argb pixel) { return IsTextPixel(pixel) && !IsGraphicOrRulePixel(pixel); }

bool IsFill(const ElementMarks::Entry& entry, const ElementMark& mark) {
  const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
  return path && mark.ink == InkClass::kGraphic && path->IsFilledPath();
}

// ---- Bars

bool IsBar(const CJXQDFLR_Rect& box) {
  return box.Width() != box.Height() && thickest::kHairline < box.ShortSide() &&
         box.ShortSide() < thickest::kLongRule;
}

// Whether a line of bars may run through what else is painted there: over one area, but not from one to the
// next, and mostly not over a rule and an area at once.
bool LineCrossesCleanly(const KeyBitmap& picture, Axis axis, int line) {
  constexpr int kShortest = 3;  // pixels
  constexpr float kMostCommon = 0.2f;
  if (!picture.Any<IsGraphicPixel>(picture.Line(axis, line))) return true;
  CJXQDFLR_IntRangeSet painted = picture.Runs<IsGraphicOrRulePixel>(axis, line);
  painted.RemoveShorterThan(kShortest);
  const int common = picture.Runs<HasRulingAndAreaMark>(axis, line).ExtremeIntLength(Extreme::kLargest);
  const float most = kMostCommon * static_cast<float>(LineLength(picture, axis));
  // Runs below three pixels are dropped first, then one run must remain. The longest stretch that
  // is rule and area at once may take a fifth of the line, but at least three pixels: 40 of 200,
  // and 3 of 10.
  return painted.Count() == 1 && static_cast<float>(common) <= std::max(float{kShortest}, most);
}

// `bars` shows the bars alone. They are rulings if they make thin lines that run from side to side, also
// together with what is ruled already; or if other areas leave them alone.
bool BarsMakeRulings(const KeyBitmap& picture, const KeyBitmap& bars) {
  constexpr float kNearlyWhole = 0.95f, kMostAdjacent = 0.1f;
  const RunMaps lines = FindRunMaps(bars);
  const size_t count = lines.x.size() + lines.y.size();
  const std::optional<PerAxis<float>> adjacent = AdjacentIndexRatios(LinesOf(lines));
  if (count == 0 || (adjacent && std::max(adjacent->x, adjacent->y) > kMostAdjacent)) return false;

  const auto least = [&](Axis axis) {
    return static_cast<int>(kNearlyWhole * static_cast<float>(LineLength(picture, axis)));
  };
  size_t short_lines = 0, still_short = 0;
  for (const Axis axis : base::kAxes) {
    for (const auto& [line, length] : lines[axis]) {
      if (length >= least(axis)) continue;
      ++short_lines;
      // A short line gets a second look together with the rules already in the picture. The
      // longest run counts, so the pieces must meet: a bar at 0–90 and a rule at 90–200 fill a
      // line of 200, but a gap in the middle leaves it short.
      CJXQDFLR_IntRangeSet ruled = bars.Runs<IsRulePixel>(axis, line);
      ruled.AddAll(picture.Runs<IsRulePixel>(axis, line));
      still_short += ruled.ExtremeIntLength(Extreme::kLargest) < least(axis);
    }
  }
  if (short_lines == 0) return true;
  // If no line is long by itself, at most half may stay short. Of four, two still short go on to
  // the next test and three end it; a single one has to be completed, as 1 / 2 is 0.
  if (short_lines == count && still_short > count / 2) return false;
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return std::ranges::all_of(
        lines[axis], [&](const auto& line) { return LineCrossesCleanly(picture, axis, line.first); });
  });
}

// ---- Chains

struct HairlineChain {
  // `box` keeps the outline of the elements and `pixels` that of their marks, since IsRuling tests
  // both; `places` shows whether the pieces are level with each other.
  void Add(const CJXQDFLR_Rect& element_box, ElementMark& mark, Axis axis) {
    pieces.push_back(&mark);
    box.Union(element_box);
    pixels.Union(mark.place.box);
    places.InsertRange(Across(element_box, axis));
  }

  bool IsRuling(const KeyBitmap& picture, Axis axis) const {
    constexpr float kLeastLength = 0.2f;
    const float length = static_cast<float>(std::max(pixels.width, pixels.height));
    // Pieces that are out of line leave several places, or one too thick for a hairline. The chain
    // must also be longer than a fifth of the line, so over 60 pixels of 300, and one pixel thin.
    return places.Count() == 1 && places.Front().Length() < thickest::kHairline &&
           length > kLeastLength * static_cast<float>(LineLength(picture, axis)) &&
           std::min(pixels.width, pixels.height) == 1 && IsHairlineOnMarks(picture, pixels) &&
           box.IsRuleLike();
  }

  std::vector<ElementMark*> pieces;
  CJXQDFLR_Rect box;
  PixelRect pixels;
  CJXQDFLR_RangeList places;  // across the line
};

bool IsHairlinePiece(const ElementMarks::Entry& entry) {
  const ElementMark& mark = entry.marks.front();
  return entry.marks.size() == 1 && IsFill(entry, mark) &&
         std::min(mark.place.box.width, mark.place.box.height) <= 1 &&
         !(mark.place.rect.ShortSide() > thickest::kHairline);
}

}  // namespace

// All bars are judged together on a bitmap of their own and then promoted together, or none is.
void PromoteThinFillBars(TableRegion& region) {
  if (!IsLargeEnoughForThinFills(region)) return;
  std::vector<ElementMark*> bars;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    for (ElementMark& mark : entry.marks) {
      if (IsBar(mark.place.rect) && IsFill(entry, mark)) bars.push_back(&mark);
    }
  }
  const LayerBitmap alone = bars.empty() ? nullptr : CreateBitmapLike(region.picture());
  if (!alone) return;
  // BarsMakeRulings looks for rule pixels, so the bars are painted in the rule key, though their
  // marks are still graphic.
  for (const ElementMark* bar : bars) FillPixelRect(*alone, kKeyRule, bar->place.box);
  if (!BarsMakeRulings(region.picture(), *alone)) return;
  for (ElementMark* bar : bars) region.PromoteOver(*bar);
}

void PromoteHairlineChains(TableRegion& region) {
  constexpr float kTolerance = 0.1f;  // points
  if (!IsLargeEnoughForThinFills(region)) return;
  PerAxis<std::vector<ElementMarks::Entry*>> pieces;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    if (!IsHairlinePiece(entry)) continue;
    const CJXQDFLR_Rect& rect = entry.marks.front().place.rect;
    pieces[rect.Width() > rect.Height() ? Axis::X : Axis::Y].push_back(&entry);
  }

  std::vector<ElementMark*> rulings;
  for (const Axis axis : base::kAxes) {
    CJXQDFLR_RangeList lines;
    const auto place_of = [axis](const ElementMarks::Entry& piece) {
      return Across(piece.marks.front().place.rect, axis);
    };
    // The room on both sides joins pieces less than 0.2 points apart: places 100.00–100.05 and
    // 100.20–100.25 grow to 99.90–100.15 and 100.10–100.35, which overlap.
    for (const ElementMarks::Entry* piece : pieces[axis])
      lines.InsertRange(place_of(*piece).Inflated(kTolerance, kTolerance));
    // All places must be in before this, as an index into `lines` is also the index of a chain.
    std::vector<HairlineChain> chains(lines.Count());
    for (ElementMarks::Entry* piece : pieces[axis]) {
      const int line = IndexOfRangeHolding(lines, place_of(*piece));
      if (line >= 0) chains[line].Add(BoxOf(*piece->element), piece->marks.front(), axis);
    }
    for (const HairlineChain& chain : chains) {
      if (chain.IsRuling(region.picture(), axis))
        rulings.insert(rulings.end(), chain.pieces.begin(), chain.pieces.end());
    }
  }
  // Promoted only after both axes are judged, so that the chains are all tested against the same
  // picture.
  for (ElementMark* ruling : rulings) region.PromoteOver(*ruling);
}

// Looks down from each strip marked as a rule through the fills listed before it. If one of the
// same colour holds it with room to spare before another colour turns up, the strip does not stand
// out and is demoted.
void DemoteUnseenStrips(TableRegion& region) {
  constexpr float kRoom = 0.5f;  // points; a ruling would reach the edge of its ground
  std::vector<CJXQDFLR_Rect> boxes;
  std::vector<std::optional<Argb>> colors;  // none for a pattern
  std::vector<ElementMark*> strips;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
    if (!path || !path->IsFilledPath() || !path->GetPathObject().path.AsRect()) continue;
    ElementMark& mark = entry.marks.front();
    // The three lists share one index. A fill with a null strip is not demoted itself but still
    // counts as ground for later ones.
    strips.push_back(entry.marks.size() == 1 && mark.IsRule() ? &mark : nullptr);
    boxes.push_back(BoxOf(*entry.element));
    colors.push_back(GetPathFillColor(*path->link()));
  }
  const BoxGrid fills(boxes);
  for (int i = 0; i < fills.Count(); ++i) {
    if (!strips[i] || !colors[i]) continue;
    const CJXQDFLR_Rect with_room = fills[i].Inflated(kRoom, kRoom);
    for (const int beneath : std::views::reverse(fills.Meeting(fills[i]))) {
      if (beneath >= i) continue;
      // Another colour ends the search even if it only meets the strip. With a grey ground, a blue
      // cell and a grey strip in that order, the blue cell comes first and the strip stays. A
      // pattern, having no colour, ends it too.
      if (colors[beneath] != colors[i]) break;
      if (!fills[beneath].Contains(with_room)) continue;
      region.Demote(*strips[i]);
      break;
    }
  }
}

void DemoteGradients(TableRegion& region) {
  constexpr size_t kFewestStrips = 6;
  constexpr float kTouching = 0.3f, kSameEnd = 0.5f;  // points
  // Neighbours touch along their long sides and end level. Places 100–102 and 102.1–104 are 0.1
  // apart and pass; the run may go either way across the page.
  const auto is_next = [](const CJXQDFLR_Rect& strip, const CJXQDFLR_Rect& last) {
    return std::ranges::any_of(base::kAxes, [&](Axis axis) {
      const CJXQDFLR_FloatRange a = Across(last, axis), b = Across(strip, axis);
      const CJXQDFLR_FloatRange length = Along(strip, axis), other = Along(last, axis);
      return std::min(std::fabs(a.hi - b.lo), std::fabs(b.hi - a.lo)) < kTouching &&
             std::fabs(length.lo - other.lo) < kSameEnd && std::fabs(length.hi - other.hi) < kSameEnd &&
             length.Length() > b.Length();
    });
  };
  std::vector<ElementMark*> strips;
  const auto end_run = [&] {
    if (strips.size() >= kFewestStrips) std::ranges::for_each(strips, [&](auto* s) { region.Demote(*s); });
    strips.clear();
  };
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    ElementMark& mark = entry.marks.front();
    const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
    // An entry that is not a filled path with a single rule mark ends the run, text included, so a
    // gradient has to be listed without a break.
    if (!path || !path->IsFilledPath() || entry.marks.size() > 1 || !mark.IsRule()) {
      end_run();
      continue;
    }
    if (!strips.empty() && !is_next(mark.place.rect, strips.back()->place.rect)) end_run();
    strips.push_back(&mark);
  }
  // The last run has no entry behind it to end it.
  end_run();
}

// The box has to lie in the bitmap, be one pixel thin and hold no pixel of mere text. From 20
// pixels on, one unmarked pixel in 20 is allowed, so two of 45; shorter boxes may have one.
bool IsHairlineOnMarks(const KeyBitmap& bitmap, const PixelRect& box) {
  constexpr int kLong = 20;
  if (!bitmap.Bounds().Contains(box) || (box.width >= 2 && box.height >= 2)) return false;
  if (bitmap.Any<IsMereTextPixel>(box)) return false;
  const int length = std::max(box.width, box.height), gaps = bitmap.Count<Lacks<IsMarkedPixel>>(box);
  return length >= kLong ? gaps <= length / kLong : gaps < 2;
}

}  // namespace layout
