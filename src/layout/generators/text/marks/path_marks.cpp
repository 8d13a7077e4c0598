// Finds boxes, rings, check marks and zigzags by the path objects that they come from.

#include "layout/elements/element_boxes.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/frames.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/figures/box_drawings.h"
#include "layout/generators/text/marks/mark_finders.h"
#include "layout/generators/text/text_thumbnail.h"

namespace layout {
namespace {

// With cells of 10, this puts the limit at 16: a three-segment mark must stay lower than that, and
// the short side of a box of eight strokes must reach it.
constexpr float kSmallestBox = 1.6f;   // in cells
constexpr float kDrawnOfSide = 0.95f;  // of each side of a box

float HeightAcrossLines(const MarkView& view, ElementSpan group) {
  return Across(BoxOf(group), view.LineAxis()).Length();
}

// "<" or "Z": all of a path of three segments, each an element.
bool IsThreeSegmentMark(const MarkView& view, ElementSpan group) {
  if (group.size() != 3) return false;
  CJXQDFLR_IntRangeSet covered;
  for (const CJXQDFLR_ContentElement* element : group) {
    const CJXQDFLR_PathElement* path = AsPathElement(element);
    if (!path || path->GetPartCounts().Segments() != 3 || path->GetPartCounts().shapes != 0) return false;
    const CJXQDFLR_IntRange segment = path->GetCharIntRange();
    // An element must hold one segment that no earlier element held. Segments 2, 0 and 1 merge
    // into the single range from 0 to 3, whatever their order; a repeated segment 1 fails here.
    if (segment.Length() != 1 || covered.ContainsRange(segment)) return false;
    covered.InsertRange(segment);
  }
  return covered.Count() == 1 && covered.Front() == CJXQDFLR_IntRange{0, 3} &&
         HeightAcrossLines(view, group) < kSmallestBox * view.grid.cell;
}

// A rectangle that came as its four sides, or a flat line of very many strokes, such as a wave.
bool IsOutlineOrLongZigzag(const MarkView& view, ElementSpan group) {
  constexpr size_t kMany = 40;
  constexpr double kHigh = 1.2f;
  // The caller groups by page object and hands over path elements alone, so the cast holds and the
  // counts of the first element stand for the group.
  const CJXQDFLR_PathElement::PartCounts& parts = AsPathElement(group.front())->GetPartCounts();
  if (group.size() == 4) return parts.curved == 0 && parts.straight == 4;
  // A wave needs at least 41 strokes, and as many elements as the path has straight segments. With
  // cells of 10 it must stay lower than 12.
  return group.size() > kMany && parts.curved == 0 && parts.shapes == 0 &&
         parts.straight == std::ssize(group) && HeightAcrossLines(view, group) < kHigh * view.grid.cell;
}

// The tests for a box come first, so a frame that also consists of four straight sides counts as
// boxed. Without an answer the group returns to the graphics.
std::optional<MarkKind> KindOfObject(const MarkView& view, ElementSpan group) {
  constexpr float kMostOfPicture = 0.75f;
  if (IsSinglePathFrame(group) || IsThreeSegmentMark(view, group) ||
      IsLineBoxDrawing(view.grid, group, kMostOfPicture)) {
    return MarkKind::kBoxed;
  }
  return IsOutlineOrLongZigzag(view, group) ? std::optional(MarkKind::kUnified) : std::nullopt;
}

// Eight strokes around an area of some size that is no frame of the whole section.
bool IsBoxOfEightStrokes(const MarkView& view, ElementSpan group) {
  constexpr float kMostOfSection = 0.5f;
  CJXQDFLR_ThumbnailColourProfile profile;
  const TrimmedBitmap picture = RenderBorderThumbnail(view.grid, group, &profile);
  if (!picture) return false;
  const CJXQDFLR_Rect drawn = BoxAround(profile.painted);
  // Where the cell size is zero, the default font size sets the least side, since a limit of zero
  // would let the thinnest drawing through.
  const float cell = view.grid.cell > 0 ? view.grid.cell : kDefaultFontSize;
  return drawn.Area() <= kMostOfSection * view.grid.rect.Area() && drawn.ShortSide() >= kSmallestBox * cell &&
         IsFramed(*picture.bitmap);
}

bool IsBoxOfFourRules(const MarkView& view, ElementSpan group) {
  return std::ranges::all_of(group,
                             [&](const CJXQDFLR_ContentElement* element) {
                               const CJXQDFLR_PathElement& path = *AsPathElement(element);
                               const CJXQDFLR_Rect box = BoxOf(path);
                               const CJXQDFLR_IntRange segments =
                                   path.GetCharIntRange().Intersection(path.GetSegmentRange());
                               for (int i = segments.begin; i < segments.end; ++i) {
                                 if (path.PartIsCurve(i)) return false;
                               }
                               return box.IsRuleLike(view.grid.cell) && !box.IsDotLike();
                             }) &&
         ElementsFormFrame(group, kDrawnOfSide, kDrawnOfSide);
}

}  // namespace

Axis MarkView::LineAxis() const {
  // A quarter turn, 90 or 270, swaps the axes; a half turn of 180 leaves the lines along the same
  // one.
  const bool is_on_its_side = frame.rotation() && frame.rotation()->angle % 180 == 90;
  return is_on_its_side ? Other(frame.LineAxis()) : frame.LineAxis();
}

void CollectPathObjectDecorations(const MarkView& view, ElementList& graphics, MarkLists& marks) {
  std::map<int, ElementList> objects;
  for (CJXQDFLR_ContentElement* element :
       TakeElementsIf(graphics, [](const auto& element) { return element.IsPath(); })) {
    objects[element->GetPageObjectIndex()].push_back(element);
  }
  for (auto& [index, group] : objects) {
    if (const std::optional<MarkKind> kind = KindOfObject(view, group)) {
      marks[*kind].push_back({std::move(group)});
    } else {
      graphics.insert(graphics.end(), group.begin(), group.end());
    }
  }
  // Groups that come back were appended behind the graphics that had stayed, so the painting order
  // has to be restored.
  SortInPaintingOrder(graphics);
}

// Groups the paths by their neighbourhood in painting order, not by page object, so strokes of
// several objects can make up one box.
void CollectPathRunDecorations(const MarkView& view, ElementList& graphics, MarkLists& marks) {
  const ElementList paths = TakeElementsIf(graphics, [](const auto& element) { return element.IsPath(); });
  const auto is_apart = [](const CJXQDFLR_ContentElement* previous, const CJXQDFLR_ContentElement* next) {
    return !ElementIndicesAdjacentInSet(*previous, *next, {});
  };
  // The split compares neighbours in the list, so the paths must arrive in painting order.
  // Something painted between two strokes ends the run.
  for (const auto& run : SplitWhere(paths, is_apart)) {
    ElementList group(run.begin(), run.end());
    // The size must match exactly: a box of four rules with a fifth stroke painted right after it
    // is a run of five and stays in the graphics.
    if ((group.size() == 8 && IsBoxOfEightStrokes(view, group)) ||
        (group.size() == 4 && IsBoxOfFourRules(view, group))) {
      marks[MarkKind::kBoxed].push_back({std::move(group)});
    } else {
      graphics.insert(graphics.end(), group.begin(), group.end());
    }
  }
  SortInPaintingOrder(graphics);
}

}  // namespace layout
