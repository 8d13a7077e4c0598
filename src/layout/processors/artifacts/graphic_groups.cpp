/*
 * Measures how densely rules cover a region, cuts graphics apart at blank bands, and rebuilds a
 * block as an ordered list of graphics and the content between. Cutting works on a small picture
 * of the elements: blank bands found in it are turned back into lines in page space, and lists of
 * elements are divided there. The regrouping walks through the runs once, cuts each marked run as
 * far as it goes, and then merges groups of content that are nested or leave no gap. Marked runs
 * must come in rising order of index.
 */
#include "layout/processors/artifacts/graphic_groups.h"

#include <cmath>
#include <deque>

#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/thumbnail_color.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/elements/text_element.h"
#include "layout/processors/artifacts/rule_helpers.h"

namespace layout {
namespace {

// ---- Ink

bool HasRulePart(const CJXQDFLR_PathElement& path, float thickness) {
  // Stops at the first part that looks like a rule or a dot. An invalid range has no parts and is
  // skipped.
  const auto any = [&](CJXQDFLR_IntRange parts, auto box_of) {
    for (int index = parts.begin; parts.IsValid() && index < parts.end; ++index) {
      const CJXQDFLR_Rect box = box_of(index);
      if (box.IsRuleLike(thickness) || box.IsDotLike()) return true;
    }
    return false;
  };
  return any(path.GetSegmentRange(), [&](int index) { return path.GetSegmentRect(index); }) ||
         any(path.GetShapeRange(), [&](int index) { return path.GetShapeRect(index); });
}

// Texts, images and paths are each tested in their own way, and other kinds never count. For a
// path the box is tried first, and the walk through its parts comes last.
bool DrawsRules(const CJXQDFLR_ContentElement& element, float thickness) {
  if (const auto* text = AsTextElement(&element)) {
    return TextElementIsRuleText(*text, /*thickness=*/-1, /*allow_corner=*/false);
  }
  if (element.IsImage()) return IsRuleOrDotElement(element, /*need_color=*/true);
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path) return false;
  const CJXQDFLR_Rect box = BoxOf(*path);
  return box.IsRuleLike(thickness) || box.IsDotLike() ||
         PathElementRuleTest(*path, thickness, /*strict=*/false) || PathElementIsFilledFrame(*path) ||
         path->OnlyRoundsCorners() || HasRulePart(*path, thickness);
}

// ---- Gaps

// `first` is what lies above, or to the left.
struct Halves {
  ElementList first, second;
};

// Nothing when an element crosses the line, or all lie on one side of it.
std::optional<Halves> SplitAtLine(const ElementList& piece, Axis axis, float line) {
  Halves halves;
  for (CJXQDFLR_ContentElement* element : piece) {
    const CJXQDFLR_FloatRange extent = Along(BoxOf(*element), axis);
    // The comparisons put an element that only touches the line on exactly one side. With the line
    // at 50, an element from 40 to 50 lies below it on the Y axis, and one from 50 to 60 lies
    // right of it on the X axis.
    const bool is_high = axis == Axis::X ? extent.lo >= line : extent.lo > line;
    const bool is_low = axis == Axis::X ? extent.hi < line : extent.hi <= line;
    // One crossing element is enough to give up the cut for the whole piece.
    if (!is_high && !is_low) return std::nullopt;
    (is_high == (axis == Axis::Y) ? halves.first : halves.second).push_back(element);
  }
  return halves.first.empty() || halves.second.empty() ? std::nullopt : std::optional(std::move(halves));
}

// Where the picture is blank all across, in page space.
std::vector<float> LinesInGaps(const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid, Axis axis) {
  constexpr float kLeastShare = 0.05f, kLeastPixels = 2;
  // In a picture 175 pixels long a twentieth is 8.75, so a gap needs 9 pixels. Below 40 pixels the
  // floor of 2 takes over.
  const float least = std::max(kLeastPixels, kLeastShare * Along(picture.Bounds(), axis).Length());
  const CJXQDFLR_IntRangeSet inked = picture.Project<IsMarkedPixel>(picture.Bounds(), axis);
  std::vector<float> lines;
  for (int index = 0; index < inked.GapCount(); ++index) {
    const CJXQDFLR_IntRange gap = inked.GapAt(index);
    if (gap.Length() < least) continue;
    const auto band = PixelRectToRect(grid, PixelRect::FromRanges(axis, gap, Across(picture.Bounds(), axis)));
    if (band) lines.push_back(Along(*band, axis).Center());
  }
  return lines;
}

// Each line is tried on every piece, and those it cannot divide pass on unchanged. The halves take
// the place of their piece, so the order from top to bottom or left to right is kept.
void CutPieces(ElementGroups& pieces, Axis axis, const std::vector<float>& lines) {
  for (const float line : lines) {
    ElementGroups cut;
    for (ElementList& piece : pieces) {
      if (std::optional<Halves> halves = SplitAtLine(piece, axis, line)) {
        cut.push_back(std::move(halves->first));
        cut.push_back(std::move(halves->second));
      } else {
        cut.push_back(std::move(piece));
      }
    }
    pieces = std::move(cut);
  }
}

// ---- Content between graphics

struct PlacedGroup {
  ContentGroup group;
  CJXQDFLR_Rect box;
};

bool IsContent(const PlacedGroup& placed) { return placed.group.kind == GroupKind::kContent; }

// Leaves the source group in the list; the caller must erase it, or its elements would appear
// twice.
void MoveInto(PlacedGroup& target, PlacedGroup& source, bool to_front) {
  ElementList& into = target.group.elements;
  ElementList& from = source.group.elements;
  into.insert(to_front ? into.begin() : into.end(), from.begin(), from.end());
  target.box.Union(source.box);
}

// Compares each group of content with the next one, and starts again after every change.
void MergeNestedContent(std::vector<PlacedGroup>& groups) {
  constexpr float kInside = 0.9f;
  // Graphics between two groups of content are stepped over. Erasing invalidates the iterators,
  // and a grown box may now hold an earlier group, hence the fresh start. The loop ends because
  // every merge removes one group.
  for (auto first = groups.begin(); first != groups.end();) {
    first = std::find_if(first, groups.end(), IsContent);
    if (first == groups.end()) return;
    const auto next = std::find_if(first + 1, groups.end(), IsContent);
    if (next == groups.end()) return;
    // The group that holds the other keeps its place in the list. The elements of the earlier
    // group still go before those of the later one.
    if (next->box.NearlyContains(first->box, kInside)) {
      MoveInto(*next, *first, /*to_front=*/true);
      groups.erase(first);
      first = groups.begin();
    } else if (first->box.NearlyContains(next->box, kInside)) {
      MoveInto(*first, *next, /*to_front=*/false);
      groups.erase(next);
      first = groups.begin();
    } else {
      first = next;
    }
  }
}

void MergeContentWithoutGaps(std::vector<PlacedGroup>& groups, Edition edition) {
  constexpr PerEdition<bool> kIntoLast{.full = true, .lite = false};
  CJXQDFLR_RangeList columns, rows;
  ElementList all;
  // With these starting values, a list with no content or a single group of it leaves `first` at
  // or above `last`, and nothing is merged.
  size_t first = groups.size(), last = 0;
  for (size_t index = 0; index < groups.size(); ++index) {
    if (!IsContent(groups[index])) continue;
    columns.InsertRange(groups[index].box.Horizontal());
    rows.InsertRange(groups[index].box.Vertical());
    const ElementList& elements = groups[index].group.elements;
    all.insert(all.end(), elements.begin(), elements.end());
    first = std::min(first, index);
    last = index;
  }
  // Content at 0 to 10 and at 20 to 30 along either axis leaves a gap, and the groups stay apart.
  // Only if both projections are closed do they become one.
  if (first >= last || columns.GapCount() > 0 || rows.GapCount() > 0) return;
  SortInPaintingOrder(all);
  PlacedGroup& target = groups[kIntoLast[edition] ? last : first];
  // The groups are emptied first and the target refilled after, so that the erasing below drops
  // the others but keeps the target and its place.
  for (PlacedGroup& placed : groups) {
    if (IsContent(placed)) placed.group.elements.clear();
  }
  target.group.elements = std::move(all);
  std::erase_if(groups, [](const PlacedGroup& placed) { return placed.group.elements.empty(); });
}

}  // namespace

std::optional<float> MeasureInkShare(float size, ElementSpan elements) {
  constexpr PerEdition<bool> kOnlyPathsWithRules{.full = true, .lite = false};
  CJXQDFLR_PixelGrid grid{{}, (std::isnan(size) ? kDefaultFontSize : size) / 2};
  ElementList drawn;
  for (CJXQDFLR_ContentElement* element : elements) {
    // The region grows by rules alone. Depending on the edition, other paths may also be drawn
    // into it, but they never widen it.
    const bool draws_rules = DrawsRules(*element, grid.cell);
    if (draws_rules) grid.rect.Union(BoxOf(*element));
    if (draws_rules || (element->IsPath() && !kOnlyPathsWithRules[element->GetVersion()])) {
      drawn.push_back(element);
    }
  }
  return ComputeLayerColorProfile(grid, drawn, kRuleChannel);
}

ElementGroups SplitElementAtInkGaps(ElementSpan elements, float size) {
  constexpr int kSide = 175;  // pixels, of a square region
  ElementGroups pieces{ElementList(elements.begin(), elements.end())};
  if (elements.size() < 2) return pieces;
  // The region is clipped to the page, so that content beyond its edge does not coarsen the
  // picture. A size of zero or NaN falls back to the default.
  CJXQDFLR_PixelGrid grid{BoxOf(elements).Intersection(elements.front()->GetRecognizeContext().GetPageRect()),
                          size > kEpsilon ? size : kDefaultFontSize};
  LimitCells(grid, kSide);
  const LayerBitmap bitmap = CreateLayerBitmap(grid);
  if (!bitmap) return pieces;
  const KeyBitmap picture(*bitmap);
  if (!RenderThumbnailColor(picture, grid, elements, {.text_rules = true, .underline_only = true})) {
    return pieces;
  }
  // Both directions use the same picture. Four drawings in two rows and two columns are first cut
  // into rows, and then each row into left and right.
  for (const Axis axis : {Axis::Y, Axis::X}) CutPieces(pieces, axis, LinesInGaps(picture, grid, axis));
  return pieces;
}

ElementGroups SplitElementCompletely(ElementSpan elements, float size) {
  ElementGroups whole;
  std::deque<ElementList> queue{ElementList(elements.begin(), elements.end())};
  for (; !queue.empty(); queue.pop_front()) {
    // Each piece is rendered again in its own, smaller region, where a narrower gap can reach the
    // twentieth that is asked for. Both halves of a cut hold elements, so the pieces shrink and
    // the queue runs empty.
    ElementGroups pieces = SplitElementAtInkGaps(queue.front(), size);
    if (pieces.size() > 1) {
      std::ranges::move(pieces, std::back_inserter(queue));
    } else {
      whole.push_back(std::move(queue.front()));
    }
  }
  return whole;
}

std::vector<ContentGroup> RegroupAroundGraphics(const ElementGroups& runs,
                                                const std::vector<MarkedRun>& marked, float size) {
  std::vector<PlacedGroup> placed;
  const auto add = [&](GroupKind kind, ElementList elements) {
    if (elements.empty()) return;
    const CJXQDFLR_Rect box = BoxOf(elements);
    placed.push_back({{kind, std::move(elements)}, box});
  };
  // Joins the runs between two marked ones into one group of content. When two marked runs are
  // neighbours there are none, and `add` drops the empty list.
  const auto add_content = [&](size_t first, size_t end) {
    ElementList content;
    for (; first < end; ++first) content.insert(content.end(), runs[first].begin(), runs[first].end());
    add(GroupKind::kContent, std::move(content));
  };

  size_t next = 0;
  for (const MarkedRun& run : marked) {
    add_content(next, run.index);
    next = run.index + 1;
    ElementGroups pieces = SplitElementCompletely(runs[run.index], size);
    // A run that falls into several pieces gives plain graphics, whatever kind it was marked as.
    // The marked kind holds only if it stays whole.
    const GroupKind kind = pieces.size() > 1 ? GroupKind::kGraphic : run.kind;
    for (ElementList& piece : pieces) add(kind, std::move(piece));
  }
  add_content(next, runs.size());

  MergeNestedContent(placed);
  if (!placed.empty()) {
    // Reading the first element is possible because `add` lets no empty group in, and the merging
    // before it leaves none behind.
    MergeContentWithoutGaps(placed, placed.front().group.elements.front()->GetVersion());
  }
  std::vector<ContentGroup> groups;
  for (PlacedGroup& group : placed) groups.push_back(std::move(group.group));
  return groups;
}

}  // namespace layout
