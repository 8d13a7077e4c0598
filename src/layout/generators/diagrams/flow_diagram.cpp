// Boxes within a frame, each with something in it: a generator of drawn_kinds.h.

#include <map>

#include "layout/basics/box_grid.h"
#include "layout/elements/scans/bitmap_runs.h"
#include "layout/generators/diagrams/drawn_kinds.h"
#include "layout/generators/header_footer/thumbnail_rows.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/tables/mark_checks.h"
#include "layout/generators/tables/table_region.h"

namespace layout {
namespace {

// Asked for twice: of the outlines found, and again of the boxes that turn out to hold something.
constexpr size_t kFewestBoxes = 4;

// ---- The frame

// How far a rule goes on from a point, up to the first pixel that is none; the last one that is.
int TraceRulingRun(const KeyBitmap& picture, PixelPoint point, PixelPoint step) {
  if (!picture.Bounds().Contains(point)) return -1;
  while (IsRulePixel(picture.At(point.x, point.y))) point = point + step;
  point = point - step;
  return step.x != 0 ? point.x : point.y;
}

PixelPoint PointOn(Axis axis, int line, int place) {
  return axis == Axis::X ? PixelPoint{place, line} : PixelPoint{line, place};
}

// The picture was cut through a box there: two rules end at the edge, and a line joins them further in.
// `axis` is the way the edge runs.
bool IsOpenFrameEdge(const KeyBitmap& picture, Axis axis, int edge) {
  const int last = LastLine(picture, axis);
  // Rules that run into the edge leave a dot there, so two runs of one pixel each are required.
  const CJXQDFLR_IntRangeSet dots = picture.Runs<IsRulePixel>(axis, edge);
  if ((edge != 0 && edge != last) || dots.Count() != 2 || dots.ExtremeIntLength(Extreme::kLargest) != 1)
    return false;
  const int from = dots.At(0).begin, to = dots.At(1).begin;
  if (to - from < 2) return false;

  const int inwards = edge == 0 ? 1 : -1;
  const PixelPoint step = PointOn(axis, inwards, 0);
  const int a = TraceRulingRun(picture, PointOn(axis, edge, from), step);
  const int b = TraceRulingRun(picture, PointOn(axis, edge, to), step);
  if (a < 0 || b < 0 || std::abs(a - b) > 1) return false;
  const CJXQDFLR_IntRange band = edge == 0 ? CJXQDFLR_IntRange{0, std::min(last, std::max(a, b) + 1) + 1}
                                           : CJXQDFLR_IntRange{std::max(0, std::min(a, b) - 1), edge + 1};
  CJXQDFLR_IntRangeSet joining;
  for (int line = band.begin; line < band.end; ++line) {
    const PixelRect between = PixelRect::FromRanges(axis, {from + 1, to}, CJXQDFLR_IntRange::At(line));
    if (picture.AllMatch<IsRulePixel>(between)) joining.Insert(CJXQDFLR_IntRange::At(line));
  }
  // Which of the two ends counts depends on how lines at that edge are rounded.
  const bool takes_nearer = (axis == Axis::Y) == (edge == 0);
  const int target = takes_nearer ? std::min(a, b) : std::max(a, b);
  // The joining lines must form one range, and it must begin where the rules end, give or take a
  // pixel.
  return joining.Count() == 1 && std::abs(joining.At(0).begin - target) <= 1;
}

// Beyond the frame's last line there is nothing, or its shadow.
bool EndsWithFrame(const KeyBitmap& picture, Axis axis, int frame_line) {
  constexpr int kWidestShadow = 3;  // pixels
  const int last = LastLine(picture, axis);
  if (frame_line == last || IsOpenFrameEdge(picture, axis, last)) return true;
  const CJXQDFLR_IntRange beyond{frame_line + 1, last + 1};
  const PixelRect strip = PixelRect::FromRanges(axis, Along(picture.Bounds(), axis), beyond);
  // The frame line is counted too: with the last line at 100, a frame line at 98 gives 3 and may
  // pass, but one at 97 gives 4 and fails.
  if (last + 1 - frame_line > kWidestShadow || picture.Any<IsTextPixel>(strip) ||
      picture.Any<IsRulePixel>(strip))
    return false;
  const CJXQDFLR_IntRangeSet rules = picture.Runs<IsRulePixel>(axis, frame_line);
  const CJXQDFLR_IntRangeSet shadows = picture.Runs<IsGraphicPixel>(axis, last);
  // Compared pair by pair, so a rule without a shadow fails, and so does a shadow without a rule.
  return std::ranges::equal(rules, shadows, [](CJXQDFLR_IntRange rule, CJXQDFLR_IntRange shadow) {
    return IntRangesNearlyOverlap(rule, shadow, 0.9f);
  });
}

// A frame alone gives 2 lines each way and is refused. With two rows of two separate boxes inside
// it there are 6 each way.
bool AreEnough(PerAxis<int> lines) {
  return std::min(lines.x, lines.y) >= 2 && std::max(lines.x, lines.y) >= 6;
}

// The count is checked first, so that front and back have a line to return. The first line each
// way must be at pixel 0, which means that the picture begins with the frame.
bool CheckOuterFrame(const KeyBitmap& picture, const BitmapLineSet& lines) {
  return AreEnough({static_cast<int>(lines.x.size()), static_cast<int>(lines.y.size())}) &&
         lines.x.front() == 0 && lines.y.front() == 0 && EndsWithFrame(picture, Axis::Y, lines.y.back()) &&
         EndsWithFrame(picture, Axis::X, lines.x.back());
}

// A blank row or column right across the picture would split one of the projections in two. Parts
// that are separate but leave no such blank are not noticed.
bool IsInkConnected(const KeyBitmap& picture) {
  return std::ranges::all_of(base::kAxes, [&](Axis axis) {
    return picture.Project<IsGraphicOrRulePixel>(picture.Bounds(), axis).Count() < 2;
  });
}

// A crossing may have lost its pixel, though rules meet there.
void CloseCornerGaps(const KeyBitmap& picture, const BitmapLineSet& lines) {
  constexpr int kArm = 3;  // pixels
  const auto holds = [&](const PixelRect& arm, bool fits) {
    return fits && picture.AllMatch<IsRulePixel>(arm);
  };
  // The entries of lines.y are the x of upright lines and those of lines.x the y of level ones, so
  // each pair is a crossing.
  for (const int x : lines.y) {
    for (const int y : lines.x) {
      if (IsRulePixel(picture.At(x, y))) continue;
      const bool left = holds({x - kArm, y, kArm, 1}, x >= kArm);
      const bool up = holds({x, y - kArm, 1, kArm}, y >= kArm);
      const bool right = holds({x + 1, y, kArm, 1}, x + kArm + 1 <= picture.width() - 1);
      const bool down = holds({x, y + 1, 1, kArm}, y + kArm + 1 <= picture.height() - 1);
      // One arm each way is enough, as at a corner. A break in a straight line has arms in one
      // direction and stays open.
      if ((left || right) && (up || down)) MarkRectRuling(picture, {x, y, 1, 1});
    }
  }
}

// ---- The boxes

// The pixels under an element, cut to the picture.
std::optional<PixelRect> BoxInPicture(const TableRegion& region, const CJXQDFLR_ContentElement& element) {
  const std::optional<PixelRect> box = region.PixelBox(element);
  if (!box) return std::nullopt;
  return box->Intersection(region.picture().Bounds());
}

// The pixels of its box, and of the rules that it is drawn with: these may come out one pixel further.
PixelRect DrawnBox(const TableRegion& region, const CJXQDFLR_ContentElement& path) {
  PixelRect box = BoxInPicture(region, path).value_or(PixelRect());
  for (const ElementMark& mark : region.marks.Of(path)) {
    box.Union(mark.place.box);
    for (const GridPlace& segment : mark.segments) box.Union(segment.box);
  }
  return box.Intersection(region.picture().Bounds());
}

std::vector<PixelRect> CollectBoxes(const TableRegion& region) {
  // Grouped by page object, since an outline may come as several paths. The map also yields the
  // boxes in the order of that index, and AreInPairs relies on it when it pairs neighbours in the
  // list.
  std::map<int, ElementList> by_object;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    if (element->IsPath()) by_object[element->GetPageObjectIndex()].push_back(element);
  }
  std::vector<PixelRect> boxes;
  for (const auto& [object, paths] : by_object) {
    if (paths.size() == 1 && !region.marks.ElementHasLineRecord(*paths[0])) continue;
    PixelRect box;
    for (const CJXQDFLR_ContentElement* path : paths) box.Union(DrawnBox(region, *path));
    if (box.width >= 2 && box.height >= 2 && IsRectOutlineSet(region.picture(), box)) boxes.push_back(box);
  }
  return boxes;
}

bool HaveOverlap(std::span<const PixelRect> boxes) {
  std::vector<CJXQDFLR_Rect> areas;
  for (const PixelRect& box : boxes) {
    // Pixels that only touch do not overlap.
    areas.push_back({box.x + 0.25f, box.x + box.width - 0.25f, box.y + 0.25f, box.y + box.height - 0.25f});
  }
  const BoxGrid grid(areas);
  // Each area meets itself, hence more than one. A box over pixels 0 to 9 becomes 0.25 to 9.75 and
  // stays clear of one that begins at pixel 10.
  return std::ranges::any_of(areas, [&](const CJXQDFLR_Rect& area) { return grid.Meeting(area).size() > 1; });
}

// Each box and its shadow.
bool AreInPairs(std::span<const PixelRect> boxes) {
  if (boxes.size() % 2 != 0) return false;
  for (size_t i = 0; i < boxes.size(); i += 2) {
    // Measured against the larger of the two: a box of 100 by 50 and its shadow, 5 off both ways,
    // share 95 * 45 = 4275 of 5000, about 0.86, which is enough.
    const auto common = static_cast<double>(boxes[i].Intersection(boxes[i + 1]).Area());
    if (common == 0 || common < 0.65 * static_cast<double>(std::max(boxes[i].Area(), boxes[i + 1].Area())))
      return false;
  }
  return true;
}

// What lies in the box: its content, then its outline. Nothing where one of them is missing.
ElementList TakeElementsInBox(TableRegion& region, const PixelRect& box) {
  ElementList content, rules, others;
  for (CJXQDFLR_ContentElement* element : region.elements) {
    const std::optional<PixelRect> own = BoxInPicture(region, *element);
    const bool is_inside =
        own && !own->IsEmpty() && box.Columns().Contains(own->Columns()) && box.Rows().Contains(own->Rows());
    ElementList& list = !is_inside ? others : region.marks.ElementHasLineRecord(*element) ? rules : content;
    list.push_back(element);
  }
  // Returns before the region is changed, so these elements remain for other boxes or the last
  // layer. Elements that are taken leave the region, and so none gets into two groups.
  if (content.empty() || rules.empty()) return {};
  region.elements = std::move(others);
  content.insert(content.end(), rules.begin(), rules.end());
  return content;
}

bool EmitBoxLayers(TableRegion& region, std::vector<PixelRect> boxes, bool are_paired) {
  if (are_paired) {
    // The later drawn of each pair goes first: 0, 1, 2, 3 becomes 1, 0, 3, 2. It has first claim
    // on the elements, and its partner gets what remains.
    for (size_t i = 0; i < boxes.size(); i += 2) std::swap(boxes[i], boxes[i + 1]);
  }
  std::vector<ElementList> groups;
  for (const PixelRect& box : boxes) {
    if (ElementList group = TakeElementsInBox(region, box); !group.empty())
      groups.push_back(std::move(group));
  }
  // Boxes that gave no group are not counted: two pairs pass as four outlines in Run, but may
  // leave two groups here.
  if (groups.size() < kFewestBoxes) return false;
  // What no box took, such as the frame, goes into one last layer.
  if (!region.elements.empty()) groups.push_back(region.elements);
  LayerPlan plan(region.attempt);
  for (const ElementList& group : groups) plan.Add(group);
  if (!plan.Apply(LayerOrder::kAsAdded)) return false;
  region.recipe().type = StructureType::kFlowDiagram;
  return true;
}

}  // namespace

bool CJXQDFLR_FlowDiagramGenerator::Run(Attempt& attempt) {
  TableRegion region(attempt, TableKind::kDiagram);
  if (!region.EnsurePrepared()) return false;
  const KeyBitmap picture = region.picture();
  const BitmapLineSet lines = FindBitmapLines(picture);
  if (!CheckOuterFrame(picture, lines) || !IsInkConnected(picture)) return false;
  // Has to come before CollectBoxes, which asks for complete outlines: one lost pixel at a
  // crossing could cost a box.
  CloseCornerGaps(picture, lines);
  std::vector<PixelRect> boxes = CollectBoxes(region);
  if (boxes.size() < kFewestBoxes) return false;
  const bool are_paired = HaveOverlap(boxes);
  if (are_paired && !AreInPairs(boxes)) return false;
  return EmitBoxLayers(region, std::move(boxes), are_paired);
}

}  // namespace layout
