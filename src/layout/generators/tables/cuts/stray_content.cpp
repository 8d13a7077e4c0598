/*
 * Decides whether a region holds more than its table, by comparing the extent of the rulings with
 * the text, graphics and elements around them. The pixel tests use half-open ranges, while some
 * comparisons of areas and right edges are made in page space. The small helpers each answer for
 * one side or one element, and DetectContentOutsideBox chains them before it sorts the elements
 * into inside and outside. The region itself is not changed.
 */
#include "layout/generators/tables/cuts/stray_content.h"

#include <set>

#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/region_queries.h"

namespace layout {
namespace {

PixelRect LineBoxOf(const TableRegion& region) {
  return MeasureGridExtent(region.picture(), region.rulings.positions);
}

// Both axes need a ruling, since front() and back() of an empty list are undefined. The + 1 makes
// a half-open end: columns 0 and 12 give a frame 13 pixels wide.
PixelRect OuterFrame(const RulingGrid& rulings) {
  return PixelRect::FromRanges(Axis::X, {rulings.columns().front(), rulings.columns().back() + 1},
                               {rulings.rows().front(), rulings.rows().back() + 1});
}

// A line may lie one pixel inside the edge: in a picture 100 columns wide, a ruling at column 1 or
// 98 is near. The caller must make sure that neither list is empty.
bool IsNearAnyEdge(const TableRegion& region) {
  return std::ranges::any_of(base::kAxes, [&](Axis axis) {
    const std::vector<int>& lines = region.rulings.positions[axis];
    return lines.front() <= 1 || lines.back() >= LineCount(region.picture(), axis) - 2;
  });
}

// ---- Text beside the rulings

bool HasTextAbove(const TableRegion& region, const PixelRect& lines) {
  constexpr float kNarrow = 0.5f;
  const KeyBitmap picture = region.picture();
  if (region.rulings.rows().empty()) return false;
  const PixelRect text = picture.BoxAround<IsTextPixel>({0, 0, picture.width(), lines.y});
  if (text.IsEmpty()) return false;
  if (lines.y != region.rulings.rows().front()) return true;
  const PixelRect rule = picture.BoxAround<IsRulePixel>(picture.Line(Axis::X, lines.y));
  // Directly above a ruling, only text up to half its width counts: over 200 pixels of rule, text
  // of 100 counts and text of 101 does not.
  return static_cast<float>(text.width) <= kNarrow * static_cast<float>(rule.width);
}

// Beyond the outermost line of the axis.
bool HasTextBeyond(const TableRegion& region, const PixelRect& lines, Axis axis, bool is_behind) {
  const KeyBitmap picture = region.picture();
  const std::vector<int>& positions = region.rulings.positions[axis];
  // The extent must end exactly at the outermost ruling of the axis. Where other lines stick out
  // past it, the answer is false.
  const CJXQDFLR_IntRange extent = Across(lines, axis), whole = Across(picture.Bounds(), axis);
  if (positions.empty() ||
      (is_behind ? extent.end != positions.back() + 1 : extent.begin != positions.front()))
    return false;
  const CJXQDFLR_IntRange beyond =
      is_behind ? CJXQDFLR_IntRange{extent.end, whole.end} : CJXQDFLR_IntRange{0, extent.begin};
  return picture.Any<IsTextPixel>(PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), beyond));
}

bool TextReachesBeyondRules(const TableRegion& region) {
  float text = 0, rules = 0;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      if (mark.ink == InkClass::kText) text = std::max(text, mark.place.rect.right);
      if (mark.IsRule()) rules = std::max(rules, mark.place.rect.right);
    }
  }
  return text >= rules + region.pixel_size();
}

bool HasTextBeside(const TableRegion& region, const PixelRect& lines) {
  return HasTextAbove(region, lines) || HasTextBeyond(region, lines, Axis::X, /*is_behind=*/true) ||
         HasTextBeyond(region, lines, Axis::Y, /*is_behind=*/false) ||
         (HasTextBeyond(region, lines, Axis::Y, /*is_behind=*/true) && TextReachesBeyondRules(region));
}

// Of an element that lies wholly outside: above and below anything counts, at the sides only what a ruling
// parts from the table.
bool IsPartedFromTable(const TableRegion& region, const PixelRect& lines, const PixelRect& element) {
  constexpr float kMostOfRegion = 0.8f, kFull = 0.98f;
  if (static_cast<float>(lines.Area()) <=
      kMostOfRegion * static_cast<float>(region.picture().Bounds().Area()))
    return false;
  if (!element.Rows().Intersects(lines.Rows())) return true;
  if (element.Columns().Intersects(lines.Columns())) return false;
  // The outer column of the extent on the element's side. Its run must nearly fill the region: at
  // a height of 200 pixels, more than 196.
  const int column = element.x < lines.x ? lines.x : lines.Columns().end - 1;
  return static_cast<float>(RunOf(region.rulings.lengths.y, column)) >
         kFull * static_cast<float>(region.height());
}

}  // namespace

StraddlingBoxes CollectStraddlingElements(const TableRegion& region, const std::optional<PixelRect>& head) {
  constexpr float kInside = 0.9f;
  StraddlingBoxes found;
  if (!IsTableWithoutGround(region.picture(), region.rulings.lengths)) return found;
  const CJXQDFLR_Rect lines = PixelsAsBox(LineBoxOf(region));
  bool all_annotations = true;
  std::set<std::array<int, 4>> known;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      const PixelRect& box = mark.place.box;
      if (mark.ink != InkClass::kGraphic || box == head) continue;
      const CJXQDFLR_Rect area = PixelsAsBox(box);
      // What lies nearly inside belongs to the table, and what does not meet the extent is apart
      // from it; neither straddles.
      if (lines.NearlyContains(area, kInside) || !lines.Intersects(area)) continue;
      all_annotations &= entry.element->IsAnnotation();
      if (known.insert({box.x, box.y, box.width, box.height}).second) found.boxes.push_back(box);
    }
  }
  // The flag starts as true, so an empty list has to turn it off.
  found.all_annotations = all_annotations && !found.boxes.empty();
  return found;
}

bool DetectContentOutsideBox(const TableRegion& region) {
  constexpr float kMostlyOver = 0.5f, kSmall = 0.1f;
  const PixelRect lines = LineBoxOf(region), whole = region.picture().Bounds();
  if (lines.IsEmpty() || lines == whole) return false;
  const bool has_both = !region.rulings.rows().empty() && !region.rulings.columns().empty();
  if (has_both && !IsNearAnyEdge(region)) return false;
  const KeyBitmap table = region.picture().Part(lines);
  if (!GridTestIfInked(BuildColorHistogram(table), table, region.context().options.reduced_analysis,
                       region.edition()) ||
      !HasTextBeside(region, lines)) {
    return false;
  }

  ElementList inside, outside;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const std::optional<PixelRect> box = region.PixelBox(*element);
    // The first element wholly outside the extent settles the answer at once, whatever the later
    // ones look like.
    if (box && box->Intersection(lines).IsEmpty()) return IsPartedFromTable(region, lines, *box);
    (box && lines.Contains(*box) ? inside : outside).push_back(element);
  }
  // An element that crosses the edge, or has no pixel box, has been counted as outside.
  if (inside.empty() || outside.empty()) return false;
  const CJXQDFLR_Rect others = BoxOf(outside), content = BoxOf(inside);
  // What is outside is dismissed if it lies mostly over the content and is also under a tenth of
  // its size: with 1000 of content, 60 outside and 40 shared, 40 > 30 and 100 > 60 give false.
  return !(others.Intersection(content).Area() > kMostlyOver * others.Area() &&
           kSmall * content.Area() > others.Area());
}

bool IsOuterStripFree(const TableRegion& region) {
  constexpr float kMostRuled = 0.9f;
  const KeyBitmap picture = region.pristine();
  for (const Axis axis : base::kAxes) {
    const std::vector<int>& lines = region.rulings.positions[axis];
    const int count = LineCount(picture, axis);
    if (lines.size() < 2 || (lines.front() == 0 && lines.back() == count - 1)) continue;
    // If the first line lies on the edge, the strip follows the last line; otherwise it precedes
    // the first, even when the far end is open too.
    const CJXQDFLR_IntRange beyond =
        lines.front() == 0 ? CJXQDFLR_IntRange{lines.back() + 1, count} : CJXQDFLR_IntRange{0, lines.front()};
    const PixelRect strip = PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), beyond);
    if (picture.Any<IsTextPixel>(strip) || picture.Any<IsGraphicPixel>(strip)) return false;
    const int ruled = Along(picture.BoxAround<IsRulePixel>(strip), axis).Length();
    // The first axis with an open edge decides alone. The length is that of the box around the
    // rule pixels, so two short rules at opposite ends count like one long rule.
    return static_cast<float>(ruled) <= kMostRuled * static_cast<float>(LineLength(picture, axis));
  }
  return false;
}

bool DetectOverhangingRulings(const TableRegion& region) {
  constexpr float kMostInside = 0.8f;
  if (region.rulings.rows().size() < 2 || region.rulings.columns().size() < 2) return false;
  const PixelRect frame = OuterFrame(region.rulings);
  PixelRect overhanging;
  bool has_others = false;
  for (const CJXQDFLR_ContentElement* element : region.elements) {
    bool sticks_out = false;
    if (region.marks.ElementHasLineRecord(*element)) {
      for (const ElementMark& mark : region.marks.Of(*element)) {
        if (frame.Contains(mark.place.box)) continue;
        overhanging.Union(mark.place.box);
        sticks_out = true;
      }
    }
    has_others |= !sticks_out;
  }
  if (overhanging.IsEmpty() || !has_others) return false;
  const PixelRect common = overhanging.Intersection(frame);
  if (common.IsEmpty()) return true;
  // A partial overlap counts while less than 80% of the overhanging box lies in the frame: 79 of
  // 100 passes, 80 does not. A box around the whole frame is no overhang.
  return !overhanging.Contains(frame) &&
         static_cast<float>(common.Area()) < kMostInside * static_cast<float>(overhanging.Area());
}

}  // namespace layout
