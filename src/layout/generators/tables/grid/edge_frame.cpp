/*
 * Mends the outline of a region and clears false rulings out of solid blocks, in three steps that
 * do not call each other. The picture and the data in `region.rulings` describe the same lines, so
 * each step has to deal with both. PromoteEdgeFramePaths changes marks and pixels and declares the
 * extracted rulings out of date, CompleteMissingFrameAxis adds records and paints them, and
 * EraseRulingMarksInRect removes pixels first and then the lines that have nothing left.
 */
#include "layout/generators/tables/grid/edge_frame.h"

#include "layout/generators/tables/grid/drawn_segments.h"
#include "layout/generators/tables/grid_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// The lines of pixels along the edges, or the next ones where these are blank.
PerSide<PixelRect> FindEdgeStrips(const KeyBitmap& picture) {
  PerSide<PixelRect> strips;
  for (const Side side : base::kSides) {
    const Axis axis = Other(AxisOf(side));  // along the edge
    const bool is_first = side == Side::Left || side == Side::Top;
    int line = is_first ? 0 : LastLine(picture, axis);
    // The step inwards is a single pixel, and the line it leads to is taken without another test.
    if (IsBitmapLineBlank(picture, axis, line)) line += is_first ? 1 : -1;
    strips[side] = picture.Line(axis, line);
  }
  return strips;
}

// Thinness is asked for in pixels and in points, because in a coarse picture even a thick block
// may cover only two pixels.
bool IsThinBar(const ElementMark& mark) {
  constexpr int kThinInPixels = 2;
  constexpr float kThin = 4;  // points
  return mark.ink == InkClass::kGraphic &&
         std::min(mark.place.box.width, mark.place.box.height) <= kThinInPixels &&
         mark.place.rect.ShortSide() <= kThin;
}

// Of a bar thicker than a pixel, only the line on the edge is a ruling.
void ThinOut(const KeyBitmap& picture, const PerSide<PixelRect>& strips, ElementMark& mark) {
  // The marks of the whole bar are weakened first, then its box shrinks to the line at the edge.
  // The pixels of that line are ruled again at the end of PromoteEdgeFramePaths.
  const Axis axis = mark.place.rect.Width() > mark.place.rect.Height() ? Axis::X : Axis::Y;
  const PixelRect box = mark.place.box;
  if (Across(box, axis).Length() <= 1) return;
  WeakenRulingMarks(picture, box);
  for (const Side side : base::kSides) {
    if (box.Intersection(strips[side]).IsEmpty()) continue;
    const Axis along = Other(AxisOf(side));
    const int line =
        side == Side::Left || side == Side::Top ? Across(box, along).begin : LastLine(picture, along);
    const PixelRect thin = PixelRect::FromRanges(along, Along(box, along), CJXQDFLR_IntRange::At(line));
    if (picture.Bounds().Contains(thin)) mark.place.box = thin;
  }
}

}  // namespace

bool PromoteEdgeFramePaths(TableRegion& region) {
  constexpr float kNearlyAll = 0.95f;
  const KeyBitmap picture = region.picture();
  const PerSide<PixelRect> strips = FindEdgeStrips(picture);
  size_t thin_bars = 0;
  std::vector<ElementMark*> on_edge;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsPath()) continue;
    for (ElementMark& mark : entry.marks) {
      if (!IsThinBar(mark)) continue;
      ++thin_bars;
      const bool is_on_edge = std::ranges::any_of(
          base::kSides, [&](Side side) { return !mark.place.box.Intersection(strips[side]).IsEmpty(); });
      if (is_on_edge) on_edge.push_back(&mark);
    }
  }
  // Of 20 thin bars at least 19 must lie on the edge. Up to here the region is unchanged, so
  // refusing needs no clean-up.
  if (on_edge.empty() || kNearlyAll * static_cast<float>(thin_bars) > static_cast<float>(on_edge.size()))
    return false;
  for (ElementMark* mark : on_edge) {
    region.Promote(*mark);
    ThinOut(picture, strips, *mark);
  }
  // This has to follow the thinning, which weakens marks on the very same strips.
  for (const Side side : base::kSides) MarkRectRuling(picture, strips[side], MarkWhere::kOnlyUnmarked);
  // Marks and pixels have changed, so rulings extracted earlier no longer match them.
  region.rulings_extracted = false;
  return true;
}

void CompleteMissingFrameAxis(TableRegion& region) {
  constexpr float kNoPagePosition = -1;
  const KeyBitmap picture = region.picture();
  // The first axis with lines on both edges decides, and the loop then stops. With rows at the top
  // and bottom, the left and right columns are added.
  for (const Axis ruled : base::kAxes) {
    if (!region.rulings.HasLine(ruled, 0) || !region.rulings.HasLine(ruled, LastLine(picture, ruled)))
      continue;
    const Axis open = Other(ruled);
    for (const int line : {0, LastLine(picture, open)}) {
      region.rulings.MergeLineIntoAxisBucket(open, {line, Along(picture.Bounds(), open), kNoPagePosition},
                                             LineCount(picture, open), /*sort_again=*/true);
    }
    break;
  }
  // Paints all records and not just the new ones, even if no edge was added.
  MarkRulingLinesInBitmap(region);
}

void EraseRulingMarksInRect(TableRegion& region, const PixelRect& box) {
  const KeyBitmap picture = region.picture();
  const PixelRect inside = box.Intersection(picture.Bounds());
  // Those that do not run from edge to edge.
  const auto lines_to_erase = [&](Axis axis) {
    std::vector<int> lines;
    for (int line = Across(inside, axis).begin; line < Across(inside, axis).end; ++line) {
      // A line whose longest run spans the whole picture is real and stays out of the list.
      if (RunOf(region.rulings.lengths[axis], line) != LineLength(picture, axis)) lines.push_back(line);
    }
    return lines;
  };
  const PerAxis<std::vector<int>> lines{lines_to_erase(Axis::X), lines_to_erase(Axis::Y)};
  // Pixels are changed only where two listed lines cross, so both directions are needed.
  if (lines.x.empty() || lines.y.empty()) return;

  for (const int y : lines.x) {
    const std::span<Argb> row = picture.Row(y);
    for (const int x : lines.y) {
      // Moves the rule's share into the area byte, up to 255: rule 0x40 and area 0x20 become rule
      // 0 and area 0x60.
      const Argb rule = row[x] & 0xFF, area = std::min(255u, (row[x] >> 8 & 0xFF) + rule);
      row[x] = kKeyBlank | (row[x] & 0xFF0000) | area << 8;
    }
  }
  for (const Axis axis : base::kAxes) {
    const CJXQDFLR_IntRange along = Along(inside, axis);
    // For a box over columns 40 to 60 of 100, a row is checked from 0 to 40 and from 60 to 100. A
    // run there keeps it in the grid.
    const CJXQDFLR_IntRangeSet outside{{0, along.begin}, {along.end, LineLength(picture, axis)}};
    for (const int line : lines[axis]) {
      if (!RangesFreeOfLineRuns(picture, outside, axis, line)) continue;
      std::erase(region.rulings.positions[axis], line);
      region.rulings.lengths[axis].erase(line);
    }
  }
}

}  // namespace layout
