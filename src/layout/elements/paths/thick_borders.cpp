#include "layout/elements/paths/thick_borders.h"

#include <vector>

#include "layout/basics/box_grid.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/framework/recognize_context.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

// Up to the first, even a short piece is a rule; from the second on, not even a long one.
constexpr float kThinnest = 2.5f, kThickestRule = 6, kThickest = 9;
constexpr float kLeastLength = 1.5f;  // in thicknesses
constexpr float kRounding = 0.3f;     // points

// The filled areas of the page. Some programs shade a cell in strips, one for each line and margin; a narrow
// one looks like a border, but for the area of its colour beside it.
class Areas {
 public:
  explicit Areas(const CJXQDFLR_RecognizeContext& context) {
    std::vector<CJXQDFLR_Rect> boxes;
    for (const LinkRef& link : context.object_links) {
      if (!link->GetPageObject() || !link->GetPageObject()->AsPath()) continue;
      const CJXQDFLR_Rect box = link->GetVisibleBBox(Space::kPage);
      const std::optional<Argb> color = GetPathFillColor(*link);
      if (!color || !(box.ShortSide() >= kThickestRule)) continue;
      boxes.push_back(box);
      colors_.push_back(*color);
    }
    boxes_.emplace(boxes);
  }

  bool GoOnBeside(const CJXQDFLR_Rect& piece, Argb color) const {
    constexpr float kNear = 0.5f, kHalf = 0.5f;
    const Axis axis = piece.Width() > piece.Height() ? Axis::X : Axis::Y;
    const CJXQDFLR_Rect around = axis == Axis::X ? piece.Inflated(0, kNear) : piece.Inflated(kNear, 0);
    const CJXQDFLR_FloatRange line = Across(around, axis);
    CJXQDFLR_RangeList beside;
    for (const int area : boxes_->Meeting(around)) {
      const CJXQDFLR_FloatRange along = Along((*boxes_)[area], axis);
      const bool is_border = along.Length() < kThickest || line.Contains(Across((*boxes_)[area], axis));
      if (colors_[area] == color && !is_border) beside.InsertRange(along.Intersection(Along(piece, axis)));
    }
    return beside.TotalLength() > kHalf * piece.LongSide();
  }

 private:
  std::optional<BoxGrid> boxes_;
  std::vector<Argb> colors_;
};

struct Piece {
  const CJXQDFLR_PageObjectElement* link;
  CJXQDFLR_FloatRange along, across;
};

bool MayBePiece(const CJXQDFLR_Rect& box) {
  return box.ShortSide() > kThinnest && box.ShortSide() < kThickest &&
         box.LongSide() > kLeastLength * box.ShortSide();
}

// One level or upright stroke, or one box.
bool IsBar(const CJXQPDF_PathObject& path) {
  constexpr size_t kPointsOfBox = 5;
  constexpr float kStraight = 0.01f;
  const std::span<const CJXQ_PathPoint> points = path.path.GetPoints();
  if (points.size() < 2 || points.size() > kPointsOfBox) return false;
  CJXQDFLR_Rect box;
  for (const CJXQ_PathPoint& point : points) box.Union({point.x, point.x, point.y, point.y});
  return PathIsStroked(path) ? box.ShortSide() < kStraight : points.size() >= kPointsOfBox - 1;
}

bool LiesOnLineOf(const Piece& a, const Piece& b) {
  return std::fabs(a.across.lo - b.across.lo) < kRounding && std::fabs(a.across.hi - b.across.hi) < kRounding;
}

// The end of the pieces that begin at `first` and follow each other without a gap, but for the width of a
// border that crosses them.
size_t EndOfChain(const std::vector<Piece>& pieces, size_t first, CJXQDFLR_FloatRange& whole) {
  whole = pieces[first].along;
  size_t end = first + 1;
  for (; end < pieces.size() && LiesOnLineOf(pieces[first], pieces[end]) &&
         pieces[end].along.lo <= whole.hi + pieces[first].across.Length() + kRounding;
       ++end) {
    whole.hi = std::max(whole.hi, pieces[end].along.hi);
  }
  return end;
}

// What is thicker than any rule is a bar, unless as many others cross it as in a table of two columns.
bool IsLineOfGrid(const CJXQDFLR_Rect& line, Axis axis, const BoxGrid& crossing) {
  constexpr int kFewest = 3;
  CJXQDFLR_RangeList places;
  for (const int index : crossing.Meeting(line.Inflated(kRounding, kRounding))) {
    const CJXQDFLR_FloatRange place = Along(crossing[index], axis);
    if (std::fabs(place.Length() - Across(line, axis).Length()) < kRounding) places.InsertRange(place);
  }
  return places.Count() >= kFewest;
}

}  // namespace

CJXQDFLR_Rect ThickBorders::BoxAsRule(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& box) {
  if (!MayBePiece(box)) return box;
  const CJXQDFLR_RecognizeContext& context = link.GetRecognizeContext();
  ThickBorders& borders = link.GetRecognizeContext().PerJob<ThickBorders>();
  if (borders.links_seen_ != context.object_links.size()) borders.Find(context);
  if (!borders.pieces_.contains(&link)) return box;

  const float thickness = 0.75f;
  const float surplus = (box.ShortSide() - thickness) / 2;
  return box.Width() > box.Height() ? box.Inflated(0, -surplus) : box.Inflated(-surplus, 0);
}

void ThickBorders::Find(const CJXQDFLR_RecognizeContext& context) {
  links_seen_ = context.object_links.size();
  pieces_.clear();
  const Areas areas(context);
  PerAxis<std::vector<Piece>> pieces;
  for (const LinkRef& link : context.object_links) {
    const CJXQPDF_PathObject* path = link->GetPageObject() ? link->GetPageObject()->AsPath() : nullptr;
    const CJXQDFLR_Rect box = path ? link->GetVisibleBBox(Space::kPage) : CJXQDFLR_Rect();
    if (!MayBePiece(box) || !IsBar(*path)) continue;
    const std::optional<Argb> fill = GetPathFillColor(*link);
    if (fill && areas.GoOnBeside(box, *fill)) continue;
    const Axis axis = box.Width() > box.Height() ? Axis::X : Axis::Y;
    pieces[axis].push_back({link.Get(), Along(box, axis), Across(box, axis)});
  }
  for (const Axis axis : base::kAxes) {
    std::vector<CJXQDFLR_Rect> others;
    for (const Piece& piece : pieces[Other(axis)])
      others.push_back(CJXQDFLR_Rect::FromRanges(Other(axis), piece.along, piece.across));
    const BoxGrid crossing(others);
    // Coordinates are rounded, so pieces of one line may differ a little.
    constexpr float kGrid = 0.5f;
    std::ranges::stable_sort(pieces[axis], {}, [](const Piece& piece) {
      return std::pair(std::round(piece.across.Center() / kGrid), piece.along.lo);
    });
    CJXQDFLR_FloatRange whole;
    for (size_t first = 0, end = 0; first < pieces[axis].size(); first = end) {
      end = EndOfChain(pieces[axis], first, whole);
      const CJXQDFLR_Rect line = CJXQDFLR_Rect::FromRanges(axis, whole, pieces[axis][first].across);
      const bool is_border = line.ShortSide() < kThickestRule ? end - first > 1 && line.IsRuleLike()
                                                              : IsLineOfGrid(line, axis, crossing);
      if (!is_border) continue;
      for (size_t i = first; i < end; ++i) pieces_.insert(pieces[axis][i].link);
    }
  }
}

}  // namespace layout
