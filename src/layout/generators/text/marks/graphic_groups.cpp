// Finds marks that consist of several graphics: small pictures, symbols and tall drawings.

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/color_histogram.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/elements/path_element.h"
#include "layout/framework/verdicts.h"
#include "layout/generators/figures/figure_picture.h"
#include "layout/generators/text/marks/mark_finders.h"

namespace layout {
namespace {

// A rule along the lines underlines text, or parts it.
bool IsRuleAlongLines(const MarkView& view, const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path || path->GetPartCounts().curved != 0 || path->GetPartCounts().shapes != 0) return false;
  const CJXQDFLR_Rect box = BoxOf(element);
  // The diagonal of the box stands in for the direction of the stroke: a flat box counts as
  // horizontal, a narrow one as vertical. A rule that runs across the lines therefore fails here
  // and may still be part of a drawing.
  const CJXQDFLR_Segment diagonal{{box.left, box.top}, {box.right, box.bottom}};
  return !box.IsDotLike() && PathElementIsRuleWithin(element, /*strict=*/true) &&
         (view.LineAxis() == Axis::X ? diagonal.IsHorizontalLine() : diagonal.IsVerticalLine());
}

// Decides what CollectUnifiedGraphics may join. What is neither an image nor a path fails both
// tests, and each element that fails also ends the group before it.
bool IsPartOfDrawing(const MarkView& view, const CJXQDFLR_ContentElement& element) {
  if (element.IsImage()) return !IsRuleOrDotElement(element);
  return element.IsPath() && !IsLinkOrMarkupAnnotElement(element) && !IsRuleAlongLines(view, element);
}

// The symbols in what was drawn in one go: one that fills its box well, or several that do so even better.
// None for a loose group.
std::vector<Mark> FindDenseSymbols(const MarkView& view, const ElementList& group) {
  constexpr size_t kLeastElements = 3;
  constexpr int kLeastPixels = 4;
  constexpr float kDense = 0.45f, kDenseParts = 0.6f;
  if (group.size() < kLeastElements) return {};
  const FigurePicture drawing(view.FinerGrid(), group);
  const KeyBitmap picture = drawing.picture();
  if (std::min(picture.width(), picture.height()) < kLeastPixels) return {};

  const std::vector<PixelRegion> regions = picture.Regions<IsPaintedPixel>();
  int painted = 0;
  for (const PixelRegion& region : regions) painted += region.count;
  // The share is taken of the whole picture, gaps between regions included. With 50 of 100 pixels
  // painted, a single region passes (0.5 against 0.45), while two regions fail (0.5 against 0.6).
  // A picture with nothing painted has density 0 and is turned down as well, so there is at least
  // one region from here on.
  const float density = static_cast<float>(painted) / static_cast<float>(picture.Bounds().Area());
  if (density < (regions.size() > 1 ? kDenseParts : kDense)) return {};

  const std::vector<int> region_of = drawing.FindRegionOfEach(regions);
  // The split below uses `region_of` as an index, so an element without a region (-1) must not get
  // that far. In that case the whole group stays together as one mark and no element is lost.
  if (regions.size() == 1 || std::ranges::find(region_of, -1) != region_of.end()) return {{group}};
  std::vector<Mark> symbols(regions.size());
  for (size_t i = 0; i < group.size(); ++i) symbols[region_of[i]].elements.push_back(group[i]);
  // A region that no element was assigned to would otherwise come back as a mark without elements.
  std::erase_if(symbols, [](const Mark& symbol) { return symbol.elements.empty(); });
  return symbols;
}

// Of the candidates among the graphics, those painted in one go that pass as a group.
std::vector<Mark> TakeGroups(ElementList& graphics, auto is_candidate, auto passes) {
  std::vector<Mark> marks;
  // The candidates have left `graphics` by now, so each group must end up either in `marks` or
  // back in the list. Refused ones are appended at the end, which costs the list its painting
  // order.
  for (ElementList& group : GroupElementsByExactIndexRuns(TakeElementsIf(graphics, is_candidate))) {
    if (passes(group)) {
      marks.push_back({std::move(group)});
    } else {
      AppendElements(graphics, group);
    }
  }
  return marks;
}

}  // namespace

std::vector<Mark> CollectImageGroups(const MarkView& view, const CJXQDFLR_TextSection&,
                                     ElementList& graphics) {
  constexpr float kFull = 0.9f;
  // Strips or tiles of one picture leave hardly a pixel uncolored between them, while separate
  // pictures leave gaps. With 190 of 200 counted pixels colored the group passes (0.95), with 170
  // it does not (0.85).
  const auto is_one_picture = [&](const ElementList& group) {
    if (group.size() < 2) return false;
    const FigurePicture drawing(view.FinerGrid(), group);
    const KeyBitmap picture = drawing.picture();
    if (std::min(picture.width(), picture.height()) < 2) return false;
    const ColorHistogram histogram = BuildColorHistogram(picture);
    return static_cast<float>(histogram.colored) / static_cast<float>(histogram.total) >= kFull;
  };
  return TakeGroups(
      graphics, [](const auto& element) { return element.IsImage(); }, is_one_picture);
}

std::vector<Mark> CollectUnifiedGraphics(const MarkView& view, const CJXQDFLR_TextSection&,
                                         ElementList& graphics) {
  // What is no part of a drawing ends it, although it is none of the groups.
  std::vector<ElementList> groups;
  ElementList rest;
  const CJXQDFLR_ContentElement* previous = nullptr;
  for (CJXQDFLR_ContentElement* element : graphics) {
    if (!IsPartOfDrawing(view, *element)) {
      rest.push_back(element);
      // Forces the next part of a drawing into a new group, even if its index would follow on.
      previous = nullptr;
      continue;
    }
    // Compares neighbours in the list, so `graphics` must still be in painting order. The null
    // `previous` at the start also guarantees that a group exists before back() is called.
    if (!previous || !AreIndicesContiguousInContent(*previous, *element)) groups.emplace_back();
    groups.back().push_back(element);
    previous = element;
  }

  std::vector<Mark> marks;
  for (const ElementList& group : groups) {
    std::vector<Mark> symbols = FindDenseSymbols(view, group);
    if (symbols.empty()) AppendElements(rest, group);
    std::ranges::move(symbols, std::back_inserter(marks));
  }
  graphics = std::move(rest);
  return marks;
}

std::vector<Mark> CollectTallPathDecorations(const MarkView& view, const CJXQDFLR_TextSection& section,
                                             ElementList& graphics) {
  constexpr size_t kLeastElements = 3;
  constexpr int kFewLines = 3;
  constexpr float kTall = 6;
  // Either an unfilled path with curves, or something that lets content show through. Straight
  // rules are left for other finders.
  const auto is_candidate = [](const CJXQDFLR_ContentElement& element) {
    const CJXQDFLR_PathElement* path = AsPathElement(&element);
    return path && !IsLinkOrMarkupAnnotElement(element) &&
           !PathElementIsRuleWithin(element, /*strict=*/true) &&
           ((!path->IsFilledPath() && path->GetPartCounts().curved > 0) || element.LetsContentShowThrough());
  };
  const auto is_tall = [&](const ElementList& group) {
    if (group.size() < kLeastElements) return false;
    // The boxes are turned by the section's frame, so that "vertical" means across the lines for
    // turned text too. More than one range means that the pieces leave a gap between them and do
    // not form one upright mark.
    CJXQDFLR_RangeList rows;
    for (const CJXQDFLR_ContentElement* element : group)
      rows.InsertRange(TurnedBoxOf(*element, section.frame).Vertical());
    if (rows.Count() > 1) return false;
    const CJXQDFLR_FloatRange extent = rows.Extent();
    int beside = 0;
    float last_height = 0;
    for (const CJXQDFLR_TextLine& line : section.lines) {
      if (!extent.Intersects(line.text_box().Vertical())) continue;
      ++beside;
      last_height = line.text_box().Height();
    }
    // Four lines beside the group are enough. With fewer, its height decides, measured against the
    // last line met: for a line of height 10 and a text cell of 5 it must exceed 60. Without a
    // line beside it, `last_height` stays 0 and the group is refused.
    return beside > kFewLines ||
           (last_height > 0 && extent.Length() > kTall * std::max(last_height, view.text_cell));
  };
  return TakeGroups(graphics, is_candidate, is_tall);
}

}  // namespace layout
