// Rulings that came out on two pixel lines, and thin pictures: stages of mark_pass.h.

#include <map>
#include <unordered_set>

#include "layout/generators/tables/marks/mark_pass.h"

namespace layout {
namespace {

// The count is of marks in the whole region, and exactly 2000 are still looked at. Above that
// DemoteLineImages changes nothing.
constexpr size_t kMaxMarksWithImages = 2000;

// The hairlines on one line of pixels.
struct HairlinesAt {
  // Union of the elements' own boxes, not of their pixels, so that its centre tells more finely
  // than the pixel position how far two neighbouring lines lie apart.
  CJXQDFLR_Rect box;
  // These point into the marks of the region, which must keep their place in memory until the
  // lines have been moved.
  std::vector<ElementMark*> marks;
  CJXQDFLR_IntRangeSet stretches;  // of pixels along it
};

// Where all cells have their sides, two rules that run beside each other are the sides of two cells.
bool ContinueEachOther(const CJXQDFLR_IntRangeSet& a, const CJXQDFLR_IntRangeSet& b) {
  constexpr float kNearlyAll = 0.95f;
  CJXQDFLR_IntRangeSet both = a;
  for (const CJXQDFLR_IntRange stretch : b) both.Insert(stretch);
  // Pieces of one rule take turns along it: they may not cover the same stretch, and joined they
  // may leave hardly a gap. Two lines of full length overlap, and so both stay.
  return !InnerRangesOverlap(a, b) && both.IntCoverageRatio() > kNearlyAll;
}

// A mark keeps its extent along the axis. Across it, the mark gets the single line of pixels at
// `position`.
void MoveLineRecords(TableRegion& region, const HairlinesAt& lines, Axis axis, int position) {
  for (ElementMark* mark : lines.marks) {
    region.MoveRule(
        *mark, PixelRect::FromRanges(axis, Along(mark->place.box, axis), CJXQDFLR_IntRange::At(position)));
  }
}

// ---- Images

// By size alone: an image this thin may well be a rule.
bool IsTooThickForRule(const CJXQDFLR_ContentElement& image) {
  constexpr float kThick = 1.2f;  // points
  // An image of exactly 1.2 points is too thick already, while one of 1 point may stay a rule.
  return BoxOf(image).ShortSide() >= kThick;
}

struct ImageMarks {
  ElementList images, ruled;  // once for each mark
  int path_marks = 0, path_rules = 0;
};

ImageMarks CountImageMarks(const TableRegion& region) {
  ImageMarks counts;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    for (const ElementMark& mark : entry.marks) {
      counts.path_marks += entry.element->IsPath();
      counts.path_rules += entry.element->IsPath() && mark.IsRule();
      if (!entry.element->IsImage()) continue;
      counts.images.push_back(entry.element);
      if (mark.IsRule()) counts.ruled.push_back(entry.element);
    }
  }
  return counts;
}

// Those that are strips of a larger picture, painted one after the other.
ElementList FindStripsOfPictures(const ImageMarks& marks) {
  constexpr int kFewestPaths = 4;
  constexpr size_t kFewestRuled = 11, kManyRuled = 100, kFewestImages = 51, kManyImages = 300;
  // The bounds mean at least 4 marks of paths, 11 to 99 ruled marks of images and 51 to 299 marks
  // of images in all.
  if (marks.path_marks < kFewestPaths || marks.ruled.size() < kFewestRuled ||
      marks.ruled.size() >= kManyRuled || marks.images.size() < kFewestImages ||
      marks.images.size() >= kManyImages) {
    return {};
  }
  const std::unordered_set<const CJXQDFLR_ContentElement*> ruled(marks.ruled.begin(), marks.ruled.end());
  ElementList images = marks.images, strips;
  SortInPaintingOrder(images);
  for (size_t begin = 0, end; begin < images.size(); begin = end) {
    // A group is a run of images whose page objects follow each other without a gap: indices 7, 8,
    // 9 and 12 give one group of three and one of a single image. This needs the painting order
    // from above.
    for (end = begin + 1; end < images.size() &&
                          images[end]->GetPageObjectIndex() == images[end - 1]->GetPageObjectIndex() + 1;) {
      ++end;
    }
    const ElementSpan group = ElementSpan(images).subspan(begin, end - begin);
    if (std::ranges::none_of(group, [&](const auto* image) { return ruled.contains(image); }) ||
        !ElementsTileTheirUnion(group)) {
      continue;
    }
    // The whole group had to tile its union, but just its ruled images are returned, since the
    // others have no rule to lose.
    std::ranges::copy_if(group, std::back_inserter(strips),
                         [&](const auto* image) { return ruled.contains(image); });
  }
  return strips;
}

}  // namespace

void MergeDoubledHairlines(TableRegion& region) {
  constexpr float kDense = 0.33f, kSamePlace = 0.5f;
  PerAxis<std::map<int, HairlinesAt>> lines;
  for (ElementMarks::Entry& entry : region.marks.entries()) {
    ElementMark& mark = entry.marks.front();
    const PixelRect& box = mark.place.box;
    // Taken are elements with a single, unsegmented rule mark that is at most one pixel thick and
    // longer than one. A lone dot has no direction, so it could not be given an axis.
    if (entry.marks.size() != 1 || !mark.IsRule() || mark.HasSegments() ||
        std::min(box.width, box.height) > 1 || std::max(box.width, box.height) <= 1) {
      continue;
    }
    const Axis axis = box.height < box.width ? Axis::X : Axis::Y;
    HairlinesAt& line = lines[axis][Across(box, axis).begin];
    line.marks.push_back(&mark);
    line.stretches.Insert(Along(box, axis));
    line.box.Union(BoxOf(*entry.element));
  }
  const bool has_all_sides = region.kind != TableKind::kHalfRuled;
  for (const Axis axis : base::kAxes) {
    if (has_all_sides && axis == Axis::Y) continue;  // only between rows one cell may have a thicker rule
    CJXQDFLR_IntRangeSet positions;
    for (const auto& [position, line] : lines[axis]) positions.Insert(CJXQDFLR_IntRange::At(position));
    // Where rules are crowded, neighbouring lines are no sign of a split one. Positions 10, 11 and
    // 200 fill 3 of 191 lines, far below a third. Written as a negation, the test also skips a
    // ratio that is not a number.
    if (!(positions.IntCoverageRatio() < kDense)) continue;
    for (const CJXQDFLR_IntRange pair : positions) {
      // Neighbouring positions have grown together into one range, so a length of 2 means exactly
      // two lines side by side. Three or more in a row are left alone.
      if (pair.Length() != 2) continue;
      const HairlinesAt &first = lines[axis][pair.begin], &second = lines[axis][pair.begin + 1];
      const float distance = Across(first.box, axis).Center() - Across(second.box, axis).Center();
      // Lines drawn at 205.7 and 205.3 are 0.4 apart and may merge, although they fall on
      // different pixels.
      if (!(std::fabs(distance) <= kSamePlace)) continue;
      if (has_all_sides && !ContinueEachOther(first.stretches, second.stretches)) continue;
      // At the edge of the picture, the outer line is the frame.
      const bool to_second = pair.end - 1 == LastLine(region.picture(), axis);
      MoveLineRecords(region, to_second ? first : second, axis, to_second ? pair.begin + 1 : pair.begin);
    }
  }
}

void DemoteLineImages(TableRegion& region) {
  constexpr size_t kFew = 2;
  constexpr Editions kNeedsRulesOfPaths = kFullOnly, kKnowsStripsOfPictures = kLiteOnly;
  if (region.marks.Count() > kMaxMarksWithImages) return;
  const ImageMarks marks = CountImageMarks(region);
  // The editions differ in what counts as a path here: one asks for paths that are rules, the
  // other takes paths with a mark of either sort.
  const int paths = kNeedsRulesOfPaths[region.edition()] ? marks.path_rules : marks.path_marks;
  ElementList images;
  if (paths > 0 && !marks.ruled.empty() && marks.ruled.size() <= kFew) {
    images = marks.ruled;
  } else if (kKnowsStripsOfPictures[region.edition()]) {
    images = FindStripsOfPictures(marks);
  }
  for (const CJXQDFLR_ContentElement* image : images) {
    // An image can be listed once for each of its marks, so its first mark is asked again whether
    // it is still a rule before it is demoted.
    if (IsTooThickForRule(*image) && region.marks.Of(*image).front().IsRule())
      region.Demote(region.marks.Of(*image).front());
  }
}

}  // namespace layout
