#include "layout/elements/paths/thick_borders.h"

#include <unordered_map>
#include <vector>

#include "layout/basics/box_grid.h"
#include "layout/basics/rule_thickness.h"
#include "layout/elements/page_object_link.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/paths/path_parts.h"
#include "layout/framework/recognize_context.h"
#include "pdf/page/path_object.h"

namespace layout {
namespace {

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
      if (!color || !(box.ShortSide() >= thickest::kLongRule)) continue;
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
      const bool is_border =
          along.Length() < thickest::kBorder || line.Contains(Across((*boxes_)[area], axis));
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
  return box.ShortSide() > thickest::kShortRule && box.ShortSide() < thickest::kBorder &&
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

using Pieces = PerAxis<std::vector<Piece>>;

void AddPiece(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& box, Pieces& pieces) {
  const Axis axis = box.Width() > box.Height() ? Axis::X : Axis::Y;
  pieces[axis].push_back({&link, Along(box, axis), Across(box, axis)});
}

// Several lines that follow each other may be anything, so together they must make a rule. Boxes that follow
// each other are cells, but the side of a lone box may be a rule by itself.
enum class PiecesAre : uint8_t { kLines, kSidesOfBoxes };

// Visits the pieces of all lines that are borders.
void ForEachPieceOfBorder(Pieces& pieces, PiecesAre kind, base::FunctionRef<void(const Piece& piece)> visit) {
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
      const bool is_rule = line.IsRuleLike(), has_several = end - first > 1;
      const bool is_border = line.ShortSide() >= thickest::kLongRule ? IsLineOfGrid(line, axis, crossing)
                             : kind == PiecesAre::kLines             ? is_rule && has_several
                                                                     : is_rule || has_several;
      if (!is_border) continue;
      for (size_t i = first; i < end; ++i) visit(pieces[axis][i]);
    }
  }
}

// How thick the pen draws on the page.
float PenOf(const CJXQDFLR_PageObjectElement& link, const CJXQPDF_PathObject& path) {
  return PathIsStroked(path) ? link.GetMatrix().TransformDistance(std::fabs(LineWidthOf(path))) : 0;
}

// The sides of cells that are drawn as boxes, one or many at once; nothing for any other path. A filled box
// is the ground of its cell.
std::vector<CJXQDFLR_Rect> SidesOfCells(const CJXQDFLR_PageObjectElement& link,
                                        const CJXQPDF_PathObject& path) {
  constexpr size_t kSidesOfCell = 4;
  const float pen = PenOf(link, path);
  if (!(pen > thickest::kShortRule) || !(pen < thickest::kBorder) || PathIsFilled(path)) return {};
  const std::vector<PathPart> parts = ListPathParts(path.path.GetPoints());
  if (parts.size() < kSidesOfCell || CountPathParts(parts).curved > 0) return {};
  const CJXQDFLR_Rect visible = link.GetVisibleBBox(Space::kPage);
  std::vector<CJXQDFLR_Rect> sides;
  for (size_t i = 0; i < parts.size(); ++i) {
    const CJXQDFLR_Rect side = GetPathPartRangeRect(path, PathParts(parts).subspan(i, 1));
    sides.push_back(side.Transformed(link.GetMatrix()).Intersection(visible));
    if (!MayBePiece(sides.back())) return {};
  }
  return sides;
}

CJXQDFLR_Rect ThinnedOut(const CJXQDFLR_Rect& box) {
  constexpr float kThickness = 0.75f;
  const float surplus = (box.ShortSide() - kThickness) / 2;
  return box.Width() > box.Height() ? box.Inflated(0, -surplus) : box.Inflated(-surplus, 0);
}

}  // namespace

const ThickBorders& ThickBorders::Of(CJXQDFLR_RecognizeContext& context) {
  ThickBorders& borders = context.PerJob<ThickBorders>();
  if (borders.links_seen_ != context.object_links.size()) borders.Find(context);
  return borders;
}

CJXQDFLR_Rect ThickBorders::BoxAsRule(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& box) {
  const bool is_piece = MayBePiece(box) && Of(link.GetRecognizeContext()).pieces_.contains(&link);
  return is_piece ? ThinnedOut(box) : box;
}

CJXQDFLR_Rect ThickBorders::SideAsRule(const CJXQDFLR_PageObjectElement& link, const CJXQDFLR_Rect& side) {
  const bool is_border = MayBePiece(side) && ThicknessOfSides(link) > 0;
  return is_border ? ThinnedOut(side) : side;
}

float ThickBorders::ThicknessOfSides(const CJXQDFLR_PageObjectElement& link) {
  const auto& cells = Of(link.GetRecognizeContext()).cells_;
  const auto found = cells.find(&link);
  return found != cells.end() ? found->second : 0;
}

void ThickBorders::Find(const CJXQDFLR_RecognizeContext& context) {
  links_seen_ = context.object_links.size();
  pieces_.clear();
  cells_.clear();
  const Areas areas(context);
  Pieces bars, sides;
  std::unordered_map<const CJXQDFLR_PageObjectElement*, size_t> others;  // sides that are no borders so far
  for (const LinkRef& link : context.object_links) {
    const CJXQPDF_PathObject* path = link->GetPageObject() ? link->GetPageObject()->AsPath() : nullptr;
    if (!path) continue;
    for (const CJXQDFLR_Rect& side : SidesOfCells(*link, *path)) {
      AddPiece(*link, side, sides);
      ++others[link.Get()];
    }
    const CJXQDFLR_Rect box = link->GetVisibleBBox(Space::kPage);
    if (!MayBePiece(box) || !IsBar(*path)) continue;
    const std::optional<Argb> fill = GetPathFillColor(*link);
    if (!fill || !areas.GoOnBeside(box, *fill)) AddPiece(*link, box, bars);
  }
  ForEachPieceOfBorder(bars, PiecesAre::kLines, [&](const Piece& piece) { pieces_.insert(piece.link); });
  ForEachPieceOfBorder(sides, PiecesAre::kSidesOfBoxes, [&](const Piece& piece) {
    if (--others[piece.link] == 0) cells_.emplace(piece.link, piece.across.Length());
  });
}

}  // namespace layout
