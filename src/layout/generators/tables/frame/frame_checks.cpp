/*
 * Decides from pixels and drawn elements whether a region has a frame that its rulings alone do
 * not show, or one that belongs to something other than a table. Some checks turn each side into a
 * strip of the picture one pixel thick and ask how much of it is drawn; others compare the
 * rectangles of marks on the page. They use the rulings and marks that the region holds already,
 * so these must be up to date. Only CloseFrameGaps changes the picture.
 */
#include "layout/generators/tables/frame/frame_checks.h"

#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

constexpr std::array kSidesInTurn{Side::Left, Side::Bottom, Side::Right, Side::Top};

// The line of pixels along a side of the picture, or `inset` lines inside.
PixelRect EdgeStrip(const KeyBitmap& picture, Side side, int inset = 0) {
  const Axis axis = Other(base::AxisOf(side));
  const bool is_first = side == Side::Left || side == Side::Top;
  return picture.Line(axis, is_first ? inset : LastLine(picture, axis) - inset);
}
Axis AlongSide(Side side) { return Other(base::AxisOf(side)); }

}  // namespace

bool IsOpenFramedFillTable(const TableRegion& region) {
  constexpr float kNearlyAll = 0.9f;
  const auto is_framed = [&](Axis axis) {
    return region.rulings.HasLine(axis, 0) && region.rulings.HasLine(axis, LastLine(region.picture(), axis));
  };
  if (is_framed(Axis::X) == is_framed(Axis::Y)) return false;
  const ColorHistogram& histogram = region.attempt.histogram();
  if (histogram.total == 0 || static_cast<float>(histogram.CountWhere(IsGraphicPixel)) <
                                  kNearlyAll * static_cast<float>(histogram.total)) {
    return false;
  }
  int rules = 0, edges_of_fills = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      rules += mark.IsRule();
      edges_of_fills += mark.IsRule() && mark.HasSegments();
    }
  }
  // Of 20 rules, 18 must have segments. With no rule at all, 0 >= 0 holds and the fills suffice.
  return static_cast<float>(edges_of_fills) >= kNearlyAll * static_cast<float>(rules);
}

bool HasCompleteFrame(const TableRegion& region) {
  constexpr float kNearlyWhole = 0.95f, kStraight = 1;
  constexpr CJXQDFLR_ThumbnailOptions kLook{
      .detail = true, .segment_analysis = true, .text_rules = true, .underline_only = true};
  if (!region.context().options.find_borders_in_bitmaps ||
      !LayerHasFullFrame(BuildColorHistogram(region.picture()), region.picture())) {
    return false;
  }
  CJXQDFLR_ThumbnailColourProfile profile;
  const TrimmedBitmap look = CJXQDFLR_ThumbnailColourOrigin(region.recipe().canvas->grid, kLook)
                                 .RenderTrimmed(region.elements, &profile);
  if (!look) return false;

  const KeyBitmap picture = *look.bitmap;
  PerSide<PixelRect> strips;
  for (const Side side : kSidesInTurn) {
    const Axis axis = AlongSide(side);
    strips[side] = EdgeStrip(picture, side);
    // The outermost line may have come out blank. The side is then sought one pixel further in,
    // and the same strip serves below to match elements to sides.
    if (IsBitmapLineBlank(picture, axis, Across(strips[side], axis).begin)) {
      strips[side] = EdgeStrip(picture, side, /*inset=*/1);
    }
    // On a side of 200 pixels at least 190 must be drawn, with no hole wider than one pixel.
    const CJXQDFLR_IntRangeSet drawn = picture.Project<IsGraphicOrRulePixel>(strips[side], axis);
    if (drawn.ExtremeIntGap(Extreme::kLargest) > 1 ||
        !(static_cast<float>(drawn.TotalIntLength()) >=
          kNearlyWhole * static_cast<float>(LineLength(picture, axis)))) {
      return false;
    }
  }

  PerSide<CJXQDFLR_RangeList> places;  // of what draws each side, across it
  PerSide<bool> is_drawn;
  for (const CJXQDFLR_ThumbnailColourRecord& record : profile.records) {
    if (record.element->IsText()) continue;
    // The strips belong to the trimmed bitmap, so boxes move back by its offset. A box has to fit
    // into a strip one pixel thick, which leaves out fills and lines that run inwards.
    const PixelRect box = record.place.box.Moved(PixelPoint{} - look.offset);
    const auto side = std::ranges::find_if(kSidesInTurn, [&](Side s) { return strips[s].Contains(box); });
    if (side == kSidesInTurn.end()) continue;
    is_drawn[*side] = true;
    places[*side].InsertRange(Across(BoxOf(*record.element), AlongSide(*side)));
  }
  // Pixels alone could hide a step in a side, as strokes more than 1 point apart across it may
  // fall on one coarse line. Here the places on the page decide.
  return std::ranges::all_of(kSidesInTurn, [&](Side side) {
    return is_drawn[side] && !(places[side].ExtremeGap(Extreme::kLargest) > kStraight);
  });
}

bool HasEdgesOfFramedCells(const TableRegion& region) {
  return std::ranges::all_of(kSidesInTurn, [&](Side side) {
    const PixelRect edge = EdgeStrip(region.picture(), side);
    const Axis axis = AlongSide(side);
    const CJXQDFLR_IntRangeSet ruled = region.picture().Project<IsRulePixel>(edge, axis);
    // Both ends must be ruled and the holes be single pixels: `##.##` passes, `##..##` and `.####`
    // do not.
    return ruled.IntExtent() == Along(edge, axis) && ruled.ExtremeIntGap(Extreme::kLargest) <= 1;
  });
}

bool IsFrameAroundBoxes(const TableRegion& region) {
  constexpr float kApart = 4, kShortest = 10;  // points; two strokes of one frame may be less far apart
  const CJXQDFLR_Rect inside = region.content_rect.Inflated(-kApart, -kApart);
  PerAxis<CJXQDFLR_RangeList> lines;  // how far they reach
  const auto is_apart = [&](const CJXQDFLR_Rect& rule) {
    const Axis axis = rule.Width() > rule.Height() ? Axis::X : Axis::Y;
    if (!Across(inside, axis).Contains(Across(rule, axis))) return true;  // of the frame itself
    const CJXQDFLR_FloatRange length = Along(rule, axis);
    // A rule of 10 points or less is not counted as part of a box, but must still keep clear of
    // the frame.
    if (length.Length() > kShortest) lines[axis].InsertRange(length);
    return Along(inside, axis).Contains(length);
  };
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (mark.HasSegments()) {
        if (!std::ranges::all_of(mark.segments, is_apart, &GridPlace::rect)) return false;
      } else if (mark.IsRule() && !is_apart(mark.place.rect)) {
        return false;
      }
    }
  }
  if (lines.x.IsEmpty() || lines.y.IsEmpty()) return false;
  // The cells of a table may have frames of their own, but stand closer.
  for (CJXQDFLR_RangeList* list : {&lines.x, &lines.y}) list->MergeCloserThan(kApart);
  // Boxes one below the other leave separate stretches in the heights, boxes side by side in the
  // widths. One axis is enough.
  return std::max(lines.x.Count(), lines.y.Count()) > 1;
}

bool HasOnlyOrnamentsAround(const TableRegion& region) {
  constexpr size_t kFewest = 10;   // on each side
  constexpr float kWidest = 0.1f;  // of the region
  const CJXQDFLR_Rect& whole = region.content_rect;
  // In a region 300 wide, things other than text must stay within the outer 30 on the left and
  // right.
  const CJXQDFLR_Rect inside = whole.Inflated(-kWidest * whole.Width(), -kWidest * whole.Height());
  CJXQDFLR_Rect text;
  PerSide<size_t> ornaments;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const CJXQDFLR_Rect box = BoxOf(*entry.element);
    if (entry.element->IsText()) {
      text.Union(box);
      continue;
    }
    if (box.Intersects(inside)) return false;
    // An ornament in a corner counts for both sides that meet there.
    for (const Side side : base::kSides) ornaments[side] += std::fabs(box.Edge(side) - whole.Edge(side)) < 1;
  }
  return text.HasArea() && inside.Intersects(text) &&
         std::ranges::all_of(base::kSides, [&](Side side) { return ornaments[side] >= kFewest; });
}

bool CloseFrameGaps(TableRegion& region) {
  constexpr int kLeastSide = 10, kShort = 19, kAllowedShare = 20;
  constexpr size_t kMaxMarks = 10000;
  constexpr float kNearlyWhole = 0.95f, kThin = 2, kMostGap = 0.5f;
  // This works on the region's own pixels, so what is written at the end shows in the next
  // `region.picture()`. The checks before it write nothing, and a refusal leaves the picture as it
  // was.
  const KeyBitmap picture = region.picture();
  if (std::min(picture.width(), picture.height()) < kLeastSide || region.marks.Count() > kMaxMarks)
    return false;

  for (const Axis axis : base::kAxes) {
    const float full = kNearlyWhole * static_cast<float>(LineLength(picture, axis));
    for (const auto& [line, length] : region.rulings.lengths[axis]) {
      if (line > 0 && line < LastLine(picture, axis) && static_cast<float>(length) > full) return false;
    }
  }
  for (const Side side : kSidesInTurn) {
    const int length = LineLength(picture, AlongSide(side));
    // A side of 10 or 39 pixels may lack one, a side of 100 may lack five.
    const int allowed = length > kShort ? length / kAllowedShare : 1;
    if (picture.Count<Lacks<IsMarkedPixel>>(EdgeStrip(picture, side)) > allowed) return false;
  }

  // A hole in the pixels can be a real break on the page, so the thin paths along each side must
  // also join up to within half a point.
  PerSide<CJXQDFLR_RangeList> drawn;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    if (!entry.element->IsPath()) continue;
    const CJXQDFLR_Rect box = BoxOf(*entry.element);
    if (!(box.ShortSide() <= kThin)) continue;
    for (const ElementMark& mark : entry.marks) {
      if (!mark.IsRule() || std::min(mark.place.box.width, mark.place.box.height) > 1) continue;
      for (const Side side : kSidesInTurn) {
        if (EdgeStrip(picture, side).Contains(mark.place.box))
          drawn[side].InsertRange(Along(box, AlongSide(side)));
      }
    }
  }
  for (const Side side : kSidesInTurn) {
    if (drawn[side].ExtremeGap(Extreme::kLargest) > kMostGap) return false;
  }
  for (const Side side : kSidesInTurn) {
    picture.ForEach(EdgeStrip(picture, side), [](Argb& pixel) {
      if (!IsMarkedPixel(pixel)) pixel |= kKeyRule;
    });
  }
  return true;
}

}  // namespace layout
