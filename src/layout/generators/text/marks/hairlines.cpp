// Finds strokes one or two pixels thick beside lines of text.

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/layers/element_groups.h"
#include "layout/generators/figures/figure_picture.h"
#include "layout/generators/text/marks/mark_finders.h"

namespace layout {
namespace {

// Used both to find the regions and to assign elements to them. The two must agree, or elements
// would be matched by pixels that belong to no region.
constexpr Argb kDrawnChannels = kGraphicChannel | kRuleChannel;
constexpr bool IsDrawnPixel(Argb pixel) { return (pixel & kDrawnChannels) != 0; }

// A dot, or one pixel thick along the lines.
bool IsThin(const MarkView& view, const CJXQDFLR_ContentElement& element) {
  constexpr PerEdition<bool> kNeedsColor{.full = false, .lite = true};
  if (element.IsImage()) return IsRuleOrDotElement(element, kNeedsColor[view.edition]);
  if (!element.IsPath() && !element.IsShading()) return false;
  const CJXQDFLR_Rect box = BoxOf(element);
  if (box.IsDotLike()) return true;
  // Thickness is measured across the lines: with horizontal lines, a box 40 pixels wide and 1 high
  // is thin, one 1 wide and 40 high is not.
  const std::optional<PixelRect> pixels = ClipRectToGrid(view.FinerGrid(), box);
  return pixels && Across(*pixels, view.LineAxis()).Length() == 1;
}

// Whether a region is a single stroke. If it is two pixels thick it may also be two that touch.
bool IsOneStroke(const PixelRect& box, const ElementList& elements, Edition edition) {
  // Where only rows count, an upright stroke 1 pixel wide and 30 high has thickness 30 and is
  // split into runs later. Otherwise the smaller side counts, and it is one stroke.
  constexpr Editions kOnlyRowsCount = kFullOnly;
  const int thickness = kOnlyRowsCount[edition] ? box.height : std::min(box.width, box.height);
  if (thickness != 2) return thickness == 1;
  return CollectElementIndexRanges(elements).Count() <= 1 &&
         !std::ranges::all_of(elements,
                              [](const auto* element) { return IsUnderlineAnnotElement(*element); });
}

// The runs of a region along `axis`, in the order of their lines. Each is one pixel thick.
std::vector<PixelRect> RunsAlong(const PixelRegion& region, Axis axis) {
  if (axis == Axis::X) return region.runs;
  std::vector<PixelRect> runs;
  // Indexed by column from the left edge of the region. A pixel lengthens the last run of its
  // column if that run ends right at this row: rows 3 and 4 at x = 7 give one run of height 2, and
  // row 6 then starts another.
  std::vector<int> run_in_column(region.box.width, -1);  // the last one
  for (const PixelRect& row : region.runs) {
    for (int x = row.x; x < row.Columns().end; ++x) {
      int& last = run_in_column[x - region.box.x];
      if (last >= 0 && runs[last].Rows().end == row.y) {
        ++runs[last].height;
      } else {
        last = static_cast<int>(runs.size());
        runs.push_back({x, row.y, 1, 1});
      }
    }
  }
  // FindRun searches by binary search and needs this order: first across the lines, then along
  // them.
  std::ranges::sort(runs, {}, [](const PixelRect& run) { return std::pair(run.x, run.y); });
  return runs;
}

// The run that holds the box, or -1.
int FindRun(std::span<const PixelRect> runs, const PixelRect& box, Axis axis) {
  const auto place = [axis](const PixelRect& run) {
    return std::pair(Across(run, axis).begin, Along(run, axis).begin);
  };
  // The last run that starts at or before the box is the one candidate, as runs in the same pixel
  // line do not overlap. With runs over columns 0 to 10 and 20 to 30, a box at 22 to 25 gives the
  // second, and one at 12 to 15 gives -1. So does a box thicker than a run.
  const auto after = std::ranges::upper_bound(runs, place(box), {}, place);
  return after != runs.begin() && after[-1].Contains(box) ? static_cast<int>(after - runs.begin()) - 1 : -1;
}

}  // namespace

std::vector<Mark> CollectHairlineLayers(const MarkView& view, const CJXQDFLR_TextSection&,
                                        ElementList& graphics) {
  // The thin elements leave `graphics` here, so each way out must return those that become no
  // mark.
  ElementList thin = TakeElementsIf(graphics, [&](const auto& element) { return IsThin(view, element); });
  if (thin.empty()) return {};
  const FigurePicture drawing(view.FinerGrid(), thin);
  if (!drawing) {
    graphics.insert(graphics.end(), thin.begin(), thin.end());
    return {};
  }
  // Joined by sides, so strokes that touch only at a corner stay separate regions.
  const std::vector<PixelRegion> regions =
      drawing.picture().Regions<IsDrawnPixel>(drawing.picture().Bounds(), Connectivity::kBySides);
  // Holds indices into `thin`, not elements, because `is_taken` and PaintedBoxOf go by the same
  // index.
  std::vector<std::vector<size_t>> members(regions.size());
  const std::vector<int> region_of = drawing.FindRegionOfEach(regions, kDrawnChannels);
  for (size_t i = 0; i < thin.size(); ++i) {
    if (region_of[i] >= 0) members[region_of[i]].push_back(i);
  }

  std::vector<Mark> marks;
  std::vector<bool> is_taken(thin.size());
  // Refuses groups that are empty or no larger than a dot at the scale of the section's grid.
  // Their elements stay untaken and go back to `graphics` at the end.
  const auto add = [&](std::span<const size_t> group) {
    ElementList elements;
    for (const size_t i : group) elements.push_back(thin[i]);
    if (group.empty() || BoxOf(elements).IsDotLike(view.grid.cell)) return;
    for (const size_t i : group) is_taken[i] = true;
    marks.push_back({std::move(elements)});
  };
  for (size_t region = 0; region < regions.size(); ++region) {
    ElementList elements;
    for (const size_t i : members[region]) elements.push_back(thin[i]);
    if (elements.empty()) continue;
    if (IsOneStroke(regions[region].box, elements, view.edition)) {
      add(members[region]);
      continue;
    }
    // Several strokes that touch, such as rules in adjacent pixel rows, are told apart by run. An
    // element whose painted box fits in no single run joins no mark.
    const std::vector<PixelRect> runs = RunsAlong(regions[region], view.LineAxis());
    std::vector<std::vector<size_t>> of_run(runs.size());
    for (const size_t i : members[region]) {
      const int run = FindRun(runs, drawing.PaintedBoxOf(i), view.LineAxis());
      if (run >= 0) of_run[run].push_back(i);
    }
    for (const std::vector<size_t>& group : of_run) add(group);
  }
  for (size_t i = 0; i < thin.size(); ++i) {
    if (!is_taken[i]) graphics.push_back(thin[i]);
  }
  return marks;
}

}  // namespace layout
