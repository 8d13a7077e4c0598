/*
 * Joins the painted areas of a region into larger boxes, with pixel and page rectangles kept in
 * step. Both merging functions feed FillBoxMerger one box at a time with their own rule for
 * joining: MergeFillBoxes takes a given list of elements and measures touching on the page, while
 * MergeFillElementRects takes the marks of the whole region, measures in pixels, keeps a title
 * apart from its head and drops results that their parts do not fill. GetFillBoxes runs the first
 * on coloured fills and stores the result in Fill, where IsInsideLargeFill uses it.
 */
#include "layout/generators/tables/fill/shading/fill_boxes.h"

#include <map>
#include <numeric>
#include <tuple>

#include "layout/basics/box_grid.h"
#include "layout/elements/ink/color_distance.h"
#include "layout/elements/page_object_readers.h"
#include "layout/generators/tables/element_checks.h"

namespace layout {
namespace {

bool Contains(const PixelRect& outer, const PixelRect& inner) {
  return outer.Columns().Contains(inner.Columns()) && outer.Rows().Contains(inner.Rows());
}
// Ranges exclude their end, so 0 to 5 and 5 to 9 share nothing; such neighbours must pass a test
// for touching instead.
bool Share(CJXQDFLR_IntRange a, CJXQDFLR_IntRange b) { return a.Intersection(b).HasLength(); }

struct FillBox {
  PixelRect pixels;
  CJXQDFLR_Rect page;
  std::optional<Argb> color = std::nullopt;  // if it is known, and the same everywhere
  CJXQDFLR_IntRange row = {};                // its columns, with those of like boxes beside it
};

// A title above a head in another shade, each as high as a line of text. The shaded cells of a body may be
// narrower than the head above them.
bool AreTitleAndHead(const FillBox& a, const FillBox& b) {
  constexpr float kLowest = 8, kOverlap = 1;  // points
  // The rows must be equal from end to end: a blue row over columns 100 to 300 and a grey one over
  // 150 to 300 are no title and head, and may join. A box that has swallowed another color has
  // none itself and fails here as well.
  return a.color && b.color && a.color != b.color && a.row == b.row &&
         std::min(a.page.Height(), b.page.Height()) > kLowest &&
         a.page.Vertical().Intersection(b.page.Vertical()).Length() < kOverlap;
}

// Adds boxes one by one. Each swallows those before it that it joins, and has grown by them when it meets the
// next.
template <class Joins>
class FillBoxMerger {
 public:
  // Boxes that are further apart, in pixels, never join.
  FillBoxMerger(const PixelRect& area, size_t count, float reach, Joins joins)
      : area_(PixelsAsBox(area)), count_(count), grid_(area_, count), reach_(reach), joins_(joins) {}

  void Add(FillBox box) {
    // Swallow resumes behind the box just taken, so one with a lower index that the grown box
    // reaches only now is not tried again in this call. The order of adding can therefore change
    // the result.
    for (int next = 0; next >= 0;) next = Swallow(box, next);
    // The grid's index of a box is its index in boxes_, so the two must grow together.
    grid_.Add(PixelsAsBox(box.pixels));
    boxes_.push_back(box);
    // With 65 swallowed, 100 slots are cleaned up, since 65 is more than 50, but 200 slots are
    // not.
    if (swallowed_ > kFew && swallowed_ > static_cast<int>(boxes_.size()) / 2) ForgetSwallowed();
  }
  FillBoxes Take() const {
    FillBoxes all;
    for (const std::optional<FillBox>& box : boxes_) {
      if (!box) continue;
      all.pixels.push_back(box->pixels);
      all.page.push_back(box->page);
    }
    return all;
  }

 private:
  // Looks among the boxes from `first` on. Returns where to go on after one has been swallowed, or -1.
  int Swallow(FillBox& box, int first) {
    // The grid only narrows the choice; joins_ decides. The reach must therefore be no smaller
    // than the distance at which joins_ still accepts.
    for (const int i : grid_.Meeting(PixelsAsBox(box.pixels).Inflated(reach_, reach_))) {
      if (i < first || !boxes_[i] || !joins_(*boxes_[i], box)) continue;
      box.pixels.Union(boxes_[i]->pixels);
      box.page.Union(boxes_[i]->page);
      // A known color against an unknown one counts as a difference too. `row` is left as it was,
      // so a grown box still carries the row of the part that was added.
      if (box.color != boxes_[i]->color) box.color.reset();
      // The slot stays behind empty, so that the indexes in the grid remain valid.
      boxes_[i].reset();
      ++swallowed_;
      return i + 1 < grid_.Count() ? i + 1 : -1;
    }
    return -1;
  }

  // Else a box that has grown large would meet all that it has swallowed, again and again.
  void ForgetSwallowed() {
    // The erasing keeps the order, and the grid is filled anew in that order, so indexes agree
    // again. This must not happen while Swallow walks the grid.
    std::erase_if(boxes_, [](const std::optional<FillBox>& box) { return !box; });
    grid_ = BoxGrid(area_, count_);
    for (const std::optional<FillBox>& box : boxes_) grid_.Add(PixelsAsBox(box->pixels));
    swallowed_ = 0;
  }

  static constexpr int kFew = 64;

  CJXQDFLR_Rect area_;
  size_t count_;
  BoxGrid grid_;
  float reach_;
  Joins joins_;
  std::vector<std::optional<FillBox>> boxes_;
  int swallowed_ = 0;
};

// Whether what was merged fills the box, at least from side to side.
std::vector<bool> FindFilledBoxes(const FillBoxes& boxes, std::span<const FillBox> parts) {
  constexpr float kNearlyAll = 0.95f;
  struct Covered {
    int64_t area = 0;
    PixelRect extent;
  };
  std::vector<Covered> covered(boxes.pixels.size());
  std::vector<CJXQDFLR_Rect> places;
  for (const PixelRect& box : boxes.pixels) places.push_back(PixelsAsBox(box));
  const BoxGrid grid(places);
  // A part is credited to the first merged box that contains it and to no other.
  for (const FillBox& part : parts) {
    for (const int i : grid.Meeting(PixelsAsBox(part.pixels))) {
      if (!Contains(boxes.pixels[i], part.pixels)) continue;
      covered[i].area += part.pixels.Area();
      covered[i].extent.Union(part.pixels);
      break;
    }
  }
  const auto spans = [](int part, int whole) {
    // The second condition helps small boxes: 9 of 10 pixels are below 95 percent, but only one
    // pixel is missing.
    return static_cast<float>(part) > kNearlyAll * static_cast<float>(whole) || part >= whole - 1;
  };
  std::vector<bool> filled;
  for (size_t i = 0; i < covered.size(); ++i) {
    const PixelRect& box = boxes.pixels[i];
    // Either the parts reach across the box in both directions, or their areas add up to nearly
    // all of it, such as 96 of 100 pixels.
    filled.push_back(
        (spans(covered[i].extent.width, box.width) && spans(covered[i].extent.height, box.height)) ||
        static_cast<float>(covered[i].area) >= kNearlyAll * static_cast<float>(box.Area()));
  }
  return filled;
}

// Works in place: `kept` never runs ahead of `i`, so no box is overwritten before it has been
// read. `keep` needs one entry for each box.
void KeepBoxes(FillBoxes& boxes, const std::vector<bool>& keep) {
  size_t kept = 0;
  for (size_t i = 0; i < keep.size(); ++i) {
    if (!keep[i]) continue;
    boxes.pixels[kept] = boxes.pixels[i];
    boxes.page[kept++] = boxes.page[i];
  }
  boxes.pixels.resize(kept);
  boxes.page.resize(kept);
}

}  // namespace

void SortBoxesByTop(FillBoxes& boxes) {
  std::vector<size_t> order(boxes.pixels.size());
  std::iota(order.begin(), order.end(), size_t{0});
  // Boxes with the same top stay in the order in which they came.
  std::ranges::stable_sort(order, {}, [&](size_t i) { return boxes.pixels[i].y; });
  FillBoxes sorted;
  for (const size_t i : order) {
    sorted.pixels.push_back(boxes.pixels[i]);
    sorted.page.push_back(boxes.page[i]);
  }
  boxes = std::move(sorted);
}

FillBoxes MergeFillBoxes(const CJXQDFLR_BorderInfoData& lines, ElementSpan elements) {
  constexpr float kTouching = 2;  // on the page
  const TableRegion& region = lines.region();
  const auto joins = [](const FillBox& a, const FillBox& b) {
    const auto touch = [](const CJXQDFLR_FloatRange& x, const CJXQDFLR_FloatRange& y) {
      return std::fabs(x.lo - y.hi) < kTouching || std::fabs(x.hi - y.lo) < kTouching;
    };
    const bool share_columns = Share(a.pixels.Columns(), b.pixels.Columns()),
               share_rows = Share(a.pixels.Rows(), b.pixels.Rows());
    return (share_columns && share_rows) || (share_rows && touch(a.page.Horizontal(), b.page.Horizontal())) ||
           (share_columns && touch(a.page.Vertical(), b.page.Vertical()));
  };
  // Turns the distance on the page into pixels, with one to spare: at half a unit per pixel, 2
  // become 5. The lower bound keeps a pixel size of zero from dividing.
  const float reach = kTouching / std::max(lines.region_pixel(), kEpsilon) + 1;
  FillBoxMerger merger(region.picture().Bounds(), elements.size(), reach, joins);
  for (const CJXQDFLR_ContentElement* const element : elements) {
    const std::span<const ElementMark> marks = region.marks.Of(*element);
    if (marks.empty()) continue;
    // One marked element of another kind voids the whole result. Elements without marks are passed
    // over before this and do no harm.
    if (!element->IsPath() && !element->IsImage()) return {};
    const ElementMark& mark = marks.front();
    const PixelRect& box = mark.place.box;
    // A box one pixel thin that lies on a known separator is that line, and would tie together the
    // areas on both sides of it.
    const bool is_ruling = (box.width == 1 && lines.IsSeparator(kColumnLines, box.x)) ||
                           (box.height == 1 && lines.IsSeparator(kRowLines, box.y));
    if (mark.ink == InkClass::kGraphic && !is_ruling) merger.Add({box, mark.place.rect});
  }
  FillBoxes boxes = merger.Take();
  std::vector<bool> keep;
  // Height is judged after merging, so an area painted as many rows of one pixel has had the
  // chance to become one box.
  for (const PixelRect& box : boxes.pixels) keep.push_back(box.height >= 2);
  KeepBoxes(boxes, keep);
  SortBoxesByTop(boxes);
  return boxes;
}

FillBoxes MergeFillElementRects(const TableRegion& region, bool only_boxes) {
  // A thick frame, perhaps painted row by row, would join all rows that it touches.
  const auto is_side_of_frame = [&](const GridPlace& place) {
    constexpr float kThickest = 8;  // points
    // Thin alone is not enough: the mark must also begin at the first pixel column or end at the
    // last.
    return place.rect.Width() < kThickest && (place.box.x == 0 || place.box.Columns().end == region.width());
  };
  std::vector<FillBox> parts;
  for (const ElementMarks::Entry& entry : region.marks.entries()) {
    const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
    if (path && ((path->GetSegmentRange().Length() == 1 && !path->GetShapeRange().HasLength()) ||
                 (only_boxes && !IsBoxLikePathElement(*path)))) {
      continue;
    }
    // Images, and paths without a link, have no known color. They cannot be title or head, but
    // still share rows with others of unknown color.
    const std::optional<Argb> color = path && path->link() ? GetPathFillColor(*path->link()) : std::nullopt;
    for (const ElementMark& mark : entry.marks) {
      if (mark.ink == InkClass::kGraphic && !is_side_of_frame(mark.place))
        parts.push_back({mark.place.box, mark.place.rect, color});
    }
  }
  // Parts are added from the top down, which also settles who swallows whom.
  std::ranges::stable_sort(parts, {}, [](const FillBox& part) { return part.pixels.y; });
  std::map<std::tuple<int, int, std::optional<Argb>>, CJXQDFLR_IntRange> rows;
  const auto row_of = [&rows](const FillBox& part) -> CJXQDFLR_IntRange& {
    return rows[{part.pixels.y, part.pixels.height, part.color}];
  };
  // Two passes are needed, as a row is complete only when its last part has been seen. Four cells
  // of 50 pixels, side by side from 100 on, all get the row 100 to 300.
  for (const FillBox& part : parts) row_of(part).Union(part.pixels.Columns());
  for (FillBox& part : parts) part.row = row_of(part);

  const auto joins = [](const FillBox& a, const FillBox& b) {
    const auto touch = [](CJXQDFLR_IntRange x, CJXQDFLR_IntRange y, int distance) {
      return std::abs(x.begin - y.end) < distance || std::abs(x.end - y.begin) < distance;
    };
    // Must come before the tests for touching, since a head directly below its title would pass
    // them.
    if (AreTitleAndHead(a, b)) return false;
    const CJXQDFLR_IntRange columns = a.pixels.Columns(), rows = a.pixels.Rows();
    const bool share_columns = Share(columns, b.pixels.Columns()), share_rows = Share(rows, b.pixels.Rows());
    // Side by side, a gap of one pixel is bridged; one above the other, the areas must meet
    // exactly.
    return (share_columns && share_rows) || (share_rows && touch(columns, b.pixels.Columns(), 2)) ||
           (share_columns && touch(rows, b.pixels.Rows(), 1));
  };
  FillBoxMerger merger(region.picture().Bounds(), parts.size(), /*reach=*/2, joins);
  for (const FillBox& part : parts) merger.Add(part);
  FillBoxes boxes = merger.Take();
  // Compares with the unmerged parts, so an L-shaped group whose common box is partly bare can be
  // told from a full one by its area.
  KeepBoxes(boxes, FindFilledBoxes(boxes, parts));
  SortBoxesByTop(boxes);
  return boxes;
}

std::span<const PixelRect> GetPathBoxes(const Fill& fill) {
  return fill.path_boxes ? std::span<const PixelRect>(fill.path_boxes->pixels) : std::span<const PixelRect>();
}

const FillBoxes& GetFillBoxes(const Fill& fill) {
  constexpr Argb kWhite = 0xFFFFFFFF;
  // Built at the first call and then kept in `fill`, although that is const here. Separators added
  // later do not change the stored boxes.
  if (!fill.fill_boxes) {
    ElementList fills;
    for (const ElementMarks::Entry& entry : fill.region().marks.entries()) {
      const CJXQDFLR_PathElement* const path = AsPathElement(entry.element);
      if (!path || !path->IsFilledPath() || !path->link()) continue;
      const std::optional<Argb> color = GetPathFillColor(*path->link());
      if (color && ColorsDiffer(*color, kWhite)) fills.push_back(entry.element);
    }
    fill.fill_boxes = MergeFillBoxes(fill.lines, fills);
  }
  return *fill.fill_boxes;
}

bool IsInsideLargeBox(std::span<const PixelRect> boxes, const PixelRect& table, const PixelRect& box,
                      float width_share, float height_share) {
  // One of the two shares is enough, and it must be exceeded: for 0.75 of a table 100 pixels wide,
  // an outer box of 76 will do and one of 75 will not.
  return std::ranges::any_of(boxes, [&](const PixelRect& outer) {
    return Contains(outer, box) &&
           (width_share * static_cast<float>(table.width) < static_cast<float>(outer.width) ||
            height_share * static_cast<float>(table.height) < static_cast<float>(outer.height));
  });
}

bool IsInsideLargeFill(const Fill& fill, const PixelRect& box) {
  constexpr float kWide = 0.75f, kHigh = 0.9f;
  return IsInsideLargeBox(GetFillBoxes(fill).pixels, fill.lines.TableBox(), box, kWide, kHigh);
}

}  // namespace layout
