/*
 * Takes a table region apart into two layers when something lies beside, around or over the table.
 * Some ways turn a block of pixels into a straight cut and leave the sharing out to
 * SplitSectionIntoLayers; the others sort the elements into two lists by their pixel boxes. Both
 * lead to ReplaceSectionByParts, which refuses when fewer than two lists hold anything, so an
 * empty side makes a rule answer false.
 */
#include "layout/generators/tables/cuts/loose_parts.h"

#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/cuts/part_layers.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

// Along the inner edge of a block that fills the region from side to side, at one of its ends.
std::optional<SectionCut> CutBeside(const PixelRect& bounds, const PixelRect& block) {
  // A block as wide as the region is cut off along X; any other must be as high as the region. In
  // 100 rows, a block over rows 0 to 30 gives the place 30, one over rows 70 to 100 gives 70. A
  // block that fills the region gives 100, which leaves nothing behind the cut, and
  // SplitSectionIntoLayers refuses it.
  const Axis axis = block.width == bounds.width ? Axis::X : Axis::Y;
  const CJXQDFLR_IntRange whole = Across(bounds, axis), part = Across(block, axis);
  if (block.IsEmpty() || Along(block, axis).Length() != Along(bounds, axis).Length()) return std::nullopt;
  if (part.begin != whole.begin && part.end != whole.end) return std::nullopt;
  const int place = part.begin == whole.begin ? part.end : part.begin;
  return SectionCut{.axis = axis, .band = {place, place}};
}

bool SplitBeside(TableRegion& region, const PixelRect& block) {
  const std::optional<SectionCut> cut = CutBeside(region.picture().Bounds(), block);
  return cut && SplitSectionIntoLayers(region, *cut);
}

// The line itself, or the one above it.
std::optional<int> NearRow(const TableRegion& region, int row) {
  // The end of a block's rows is exclusive, so its closing line may be the last row inside it, one
  // less than the number given.
  if (region.rulings.HasLine(Axis::X, row)) return row;
  if (region.rulings.HasLine(Axis::X, row - 1)) return row - 1;
  return std::nullopt;
}

// Annotations, drawings and pictures that are no rules.
bool MayStraddle(const TableRegion& region, const CJXQDFLR_ContentElement& element) {
  if (element.IsPath()) return !PathElementRuleTest(element, 2 * region.pixel_size(), /*strict=*/false);
  if (element.IsImage()) return !IsRuleOrDotElement(element);
  return element.IsAnnotation() && !IsRuleOrDot(BoxOf(element));
}

}  // namespace

bool SplitAtDetectedBlock(TableRegion& region, const PixelRect& block) { return SplitBeside(region, block); }

bool SplitOffEdgeStrip(TableRegion& region) {
  constexpr int kMaxBeside = 2;  // pixels
  const PixelRect lines = MeasureGridExtent(region.picture(), region.rulings.positions);
  // The cut still needs one side of the extent to equal the region's. In 100 by 80 pixels, lines
  // over 100 by 78 from the top give a cut at row 78, while 98 by 78 give none.
  return region.width() - lines.width <= kMaxBeside && region.height() - lines.height <= kMaxBeside &&
         SplitBeside(region, lines);
}

bool SplitOffRuledEdgeBlock(TableRegion& region, std::span<const PixelRect> blocks) {
  if (blocks.size() < 2) return false;
  const auto block = std::ranges::find_if(blocks, [&](const PixelRect& box) {
    return box.y == 0 || box.y == 1 || region.height() - box.Rows().end <= 1;
  });
  if (block == blocks.end()) return false;
  const std::optional<int> top = NearRow(region, block->y), bottom = NearRow(region, block->Rows().end);
  if (!top || !bottom) return false;

  // The row of the lower line belongs to the band: lines at 0 and 30 make it 31 rows high.
  const PixelRect band{0, *top, region.width(), *bottom + 1 - *top};
  ElementList inside, outside;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (const std::optional<PixelRect> box = region.PixelBox(*element))
      (band.Contains(*box) ? inside : outside).push_back(element);
  }
  return InstallTwoLayers(region, std::move(outside), std::move(inside));
}

bool SplitOffOutsideElements(TableRegion& region) {
  constexpr float kTolerance = 0.2f;  // in pixels
  constexpr float kMostlyOver = 0.5f, kSmall = 0.1f;
  const PixelRect lines = MeasureGridExtent(region.picture(), region.rulings.positions);
  // Text may begin a little before rows that no line closes, as the numbers of a program's lines do.
  const int before = region.rulings.HasLine(Axis::Y, lines.x) ? 0 : 1;
  const PixelRect around{lines.x - before, lines.y, lines.width + before, lines.height};
  ElementList inside, outside;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const std::optional<PixelRect> box = region.PixelBox(*element);
    (box && (element->IsText() ? around : lines).Contains(*box) ? inside : outside).push_back(element);
  }
  if (inside.empty() || outside.empty()) return false;

  const CJXQDFLR_Rect table = BoxOf(inside), others = BoxOf(outside);
  const float tolerance = kTolerance * region.pixel_size();
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_FloatRange of_table = Along(table, axis), of_others = Along(others, axis);
    // What sticks out at both ends of one axis surrounds the table instead of lying beside it. For
    // a table from 100 to 200, others from 90 to 210 stop the split; others from 90 to 150 do not.
    if (of_table.lo - tolerance > of_others.lo && of_others.hi > of_table.hi + tolerance) return false;
  }
  const float common = others.Intersection(table).Area();
  // A small thing mostly over the table stays with it: beside a table of area 1000, others of area
  // 80 with 50 in common stop the split.
  if (common > kMostlyOver * others.Area() && kSmall * table.Area() > others.Area()) return false;
  return InstallTwoLayers(region, std::move(outside), std::move(inside));
}

StraddlerSplit SplitOffStraddlingElements(TableRegion& region, const StraddlingBoxes& straddling) {
  constexpr float kMostOfRest = 0.2f;
  const auto& [boxes, all_annotations] = straddling;
  if (region.elements.empty() || boxes.empty()) return StraddlerSplit::kNone;
  const KeyBitmap picture = region.picture();
  if (!all_annotations && std::ranges::any_of(boxes, [&](const PixelRect& box) {
        return picture.Bounds().Contains(box) && picture.Any<IsTextPixel>(box);
      })) {
    return StraddlerSplit::kGiveUp;
  }

  // The grid keeps the order of the boxes, so its indices are theirs. It only narrows the choice
  // in page coordinates; the test in pixels decides.
  std::vector<CJXQDFLR_Rect> places;
  for (const PixelRect& box : boxes) places.push_back(PixelsAsBox(box));
  const BoxGrid grid(places);
  const auto lies_in_box = [&](const PixelRect& place) {
    return std::ranges::any_of(grid.Meeting(PixelsAsBox(place)),
                               [&](int index) { return boxes[index].Contains(place); });
  };

  ElementList straddlers, rest;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const bool may_straddle = MayStraddle(region, *element);
    const std::optional<PixelRect> place = region.PixelBox(*element);
    if (may_straddle && !place) continue;
    (may_straddle && lies_in_box(*place) ? straddlers : rest).push_back(element);
  }
  // Each box stands for one annotation here, so any other number of straddlers means that boxes
  // and elements do not match up.
  if (all_annotations && straddlers.size() != boxes.size()) return StraddlerSplit::kNone;
  if (BoxOf(straddlers).Area() > kMostOfRest * BoxOf(rest).Area()) return StraddlerSplit::kNone;
  return InstallTwoLayers(region, std::move(straddlers), std::move(rest)) ? StraddlerSplit::kDone
                                                                          : StraddlerSplit::kNone;
}

bool InstallTwoLayers(TableRegion& region, ElementList first, ElementList second) {
  // The order of the lists does not matter, since the layers are sorted before they are attached.
  return ReplaceSectionByParts(region, std::array{std::move(first), std::move(second)});
}

}  // namespace layout
