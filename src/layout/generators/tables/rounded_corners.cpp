/*
 * Corrects how rounded corners appear in the picture, so that a curved piece does not pass for a
 * ruling of the wrong shape. Neighbouring elements of one page object are gathered and handled as
 * a group, corner by corner. A corner may lead to its group being demoted to areas, to its mark
 * being redrawn as straight edges of a frame, or to edges being drawn in its own box. Changes go
 * to the bitmap and, for demotions, to the region's marks as well, so the marks must be recorded
 * first and share the bitmap's coordinates.
 */
#include "layout/generators/tables/rounded_corners.h"

#include <unordered_set>

#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "layout/generators/tables/element_checks.h"
#include "layout/generators/tables/mark_checks.h"

namespace layout {
namespace {

// Gives kNoCorner for elements that are not paths and for paths that do more than round corners,
// so callers can compare codes without checking the type.
int CornerOf(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* const path = AsPathElement(&element);
  return path && path->OnlyRoundsCorners() ? int{path->GetRoundedCorner()} : int{kNoCorner};
}

const ElementMark* FindRuleMark(std::span<const ElementMark> marks) {
  const auto found = std::ranges::find_if(marks, &ElementMark::IsRule);
  return found == marks.end() ? nullptr : &*found;
}

// The colours of rulings that are straight lines. A frame in a colour of its own is decoration.
class RulingColors {
 public:
  // Takes in straight rulings alone: corners and paths with curved parts would bring the colours
  // of frames into the set they are compared with.
  RulingColors(ElementSpan elements, const ElementMarks& marks) {
    for (const CJXQDFLR_ContentElement* element : elements) {
      const CJXQDFLR_PathElement* const path = AsPathElement(element);
      if (!path || !marks.ElementHasLineRecord(*path) || CornerOf(*path) != kNoCorner ||
          path->GetPartCounts().curved > 0) {
        continue;
      }
      ++count_;
      // `last_` is empty if the last straight ruling has no single colour to give, and then no
      // group is called decoration, even if others had one.
      last_ = GetPathPaintColor(*path);
      if (last_) colors_.insert(*last_);
    }
  }

  // The rest of a frame is one path like the corner; `box` is around it.
  bool GroupColorDiffersFromRulings(const CJXQDFLR_Rect& section, const CJXQDFLR_ContentElement& first,
                                    size_t size, const CJXQDFLR_Rect& box) const {
    constexpr float kNearlyAll = 0.9f;
    // There must be at least as many straight rulings as pieces in the group, or the sample is too
    // small to compare with.
    if (count_ < size || !last_ || !first.IsPath()) return false;
    // A frame of 95 by 95 in a section of 100 by 100 encloses nearly all of it, so it is kept
    // whatever its colour.
    if (box.Width() > kNearlyAll * section.Width() && box.Height() > kNearlyAll * section.Height())
      return false;
    const std::optional<Argb> color = GetPathPaintColor(first);
    return color && !colors_.contains(*color);
  }

 private:
  size_t count_ = 0;
  std::optional<Argb> last_;
  std::unordered_set<Argb> colors_;
};

// A small frame, such as a check box: four sides and four corners, each an element. `others` are those
// without the one corner from which it is looked at.
std::optional<PixelRect> RecogniseRoundedFrame(const CJXQDFLR_ContentElement& corner, ElementSpan others,
                                               const CJXQDFLR_PixelGrid& grid) {
  constexpr float kNearlyAll = 0.98f;
  PerAxis<std::vector<CJXQDFLR_Rect>> sides;
  CJXQDFLR_Rect corners;
  size_t corner_count = 0;
  for (const CJXQDFLR_ContentElement* piece : others) {
    const CJXQDFLR_Rect box = BoxOf(*piece);
    const int code = CornerOf(*piece);
    // The corner in hand must be the one with its code. Pieces that are neither corners nor as
    // thin as a rule end the search below.
    if (!piece->IsPath() || code == CornerOf(corner)) return std::nullopt;
    if (code != kNoCorner) {
      corners.Union(box);
      ++corner_count;
    } else if (box.IsRuleLike(grid.cell)) {
      sides[box.Width() > box.Height() ? Axis::X : Axis::Y].push_back(box);
    } else {
      return std::nullopt;
    }
  }
  if (sides.x.size() != 2 || sides.y.size() != 2 || corner_count != 3) return std::nullopt;

  const CJXQDFLR_Rect whole = GetPageObjectCalcBox(*corner.link());
  const CJXQDFLR_Rect level = sides.x[0].United(sides.x[1]), upright = sides.y[0].United(sides.y[1]);
  // The other three corners must nearly cover the whole path object, and the sides must reach
  // along nearly its full height and width. Pieces merely lying near each other fail here.
  if (!corners.NearlyContains(whole, kNearlyAll) || upright.Height() < kNearlyAll * whole.Height() ||
      level.Width() < kNearlyAll * whole.Width()) {
    return std::nullopt;
  }
  PerAxis<CJXQDFLR_IntRange> extent;
  for (const Axis axis : base::kAxes) {
    for (const CJXQDFLR_Rect& side : sides[axis]) {
      const std::optional<PixelRect> box = ClipRectToGrid(grid, side);
      if (!box) return std::nullopt;
      // Level sides settle the vertical extent and upright sides the horizontal one, hence the
      // other axis.
      extent[Other(axis)].Union(Across(*box, axis));
    }
  }
  return PixelRect::FromRanges(Axis::X, extent.x, extent.y);
}

// Elements of one path object, next to each other in the list.
struct PathPieces {
  ElementSpan all;
  std::vector<CJXQDFLR_Rect> before, behind;  // boxes around the pieces up to, and from, each index

  // Unions are built up from both ends, so that leaving out one piece takes a single union. For
  // three pieces, BoxWithout(1) joins before[1] and behind[2], the boxes of pieces 0 and 2. The
  // extra entry at each end is an empty box.
  explicit PathPieces(ElementSpan pieces)
      : all(pieces), before(pieces.size() + 1), behind(pieces.size() + 1) {
    for (size_t i = 0; i < pieces.size(); ++i) before[i + 1] = before[i].United(BoxOf(*pieces[i]));
    for (size_t i = pieces.size(); i-- > 0;) behind[i] = behind[i + 1].United(BoxOf(*pieces[i]));
  }

  CJXQDFLR_Rect BoxWithout(size_t index) const { return before[index].United(behind[index + 1]); }
};

// The colours of rulings are gathered once, in the constructor, so demotions made later do not
// alter the comparison for further groups.
class CornerMarker {
 public:
  CornerMarker(TableRegion& region, const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
               ElementSpan elements)
      : region_(region), picture_(picture), grid_(grid), colors_(elements, region.marks) {}

  void Mark(ElementSpan pieces) {
    if (std::ranges::none_of(pieces, [](const auto* piece) { return CornerOf(*piece) != kNoCorner; })) return;
    const PathPieces path(pieces);
    int demotions = 0;
    for (size_t i = 0; i < pieces.size(); ++i) {
      // Looked up anew for each piece, because DemoteAllBut may have changed the mark of a later
      // corner in the meantime.
      const ElementMark* const mark = FindRuleMark(region_.marks.Of(*pieces[i]));
      if (CornerOf(*pieces[i]) == kNoCorner || !mark) continue;
      const PixelRect box = mark->place.box;
      if (pieces.size() == 1) {
        ReplaceByEdges(*pieces[i], box, box);
      } else if (IsDecoration(path, i)) {
        // The second corner turns the first into an area too, and then none is left.
        if (++demotions <= 2) DemoteAllBut(pieces, i);
      } else if (const auto frame = FindFrame(pieces, i)) {
        // The frame may reach beyond the bitmap, so it is clipped before anything is drawn.
        const PixelRect inside = frame->Intersection(picture_.Bounds());
        if (!inside.IsEmpty()) ReplaceByEdges(*pieces[i], box, inside);
      } else if (box.width >= 2 && box.height >= 2) {
        DrawCornerEdges(picture_, box, CornerOf(*pieces[i]));
      }
    }
  }

 private:
  static constexpr size_t kPiecesOfFrame = 8;

  // Needs at least two pieces, since it takes the first one other than the corner. Mark handles a
  // single piece before it gets here.
  bool IsDecoration(const PathPieces& path, size_t corner) const {
    const CJXQDFLR_ContentElement& first = *path.all[corner == 0 ? 1 : 0];
    return colors_.GroupColorDiffersFromRulings(BoxOf(region_.section()), first, path.all.size() - 1,
                                                path.BoxWithout(corner));
  }

  // Changes the pixels and the ink of the mark together, as later steps read both and they must
  // agree.
  void DemoteAllBut(ElementSpan pieces, size_t corner) {
    for (size_t i = 0; i < pieces.size(); ++i) {
      const std::span<ElementMark> marks = region_.marks.Of(*pieces[i]);
      if (i == corner || marks.empty() || !marks.front().IsRule()) continue;
      TurnRulingIntoArea(picture_, marks.front().place.box);
      marks.front().ink = InkClass::kGraphic;
    }
  }

  std::optional<PixelRect> FindFrame(ElementSpan pieces, size_t corner) const {
    if (pieces.size() != kPiecesOfFrame) return std::nullopt;
    ElementList others(pieces.begin(), pieces.end());
    others.erase(others.begin() + static_cast<ptrdiff_t>(corner));
    return RecogniseRoundedFrame(*pieces[corner], others, grid_);
  }

  // Does nothing for a frame wider or higher than half the picture: at a width of 100, a frame of
  // 51 is left as it is. A single corner passes its own box as the frame, and if that is less than
  // two pixels across there is nothing to redraw.
  void ReplaceByEdges(const CJXQDFLR_ContentElement& corner, const PixelRect& box, const PixelRect& frame) {
    const bool is_tiny = frame.width < 2 || frame.height < 2;
    if ((is_tiny && frame == box) || frame.width > picture_.width() / 2 ||
        frame.height > picture_.height() / 2)
      return;
    // The old mark is lightened before the new one is drawn. The boxes may overlap, and the other
    // order would wipe out the fresh edges.
    LightenRectRuling(picture_, box);
    if (is_tiny) {
      MarkRectRuling(picture_, frame, MarkWhere::kOnlyUnmarked);
    } else {
      MarkCornerEdges(picture_, frame, CornerOf(corner));
    }
  }

  TableRegion& region_;
  const KeyBitmap picture_;
  const CJXQDFLR_PixelGrid grid_;
  const RulingColors colors_;
};

}  // namespace

// Splits the list into runs of equal kind and page object index. Only neighbours are joined, so
// pieces of one path must be adjacent in `elements`.
void MarkPathBoxes(TableRegion& region, const KeyBitmap& picture, const CJXQDFLR_PixelGrid& grid,
                   ElementSpan elements) {
  CornerMarker marker(region, picture, grid, elements);
  for (size_t begin = 0, end; begin < elements.size(); begin = end) {
    const CJXQDFLR_ContentElement& first = *elements[begin];
    for (end = begin + 1; end < elements.size(); ++end) {
      if (elements[end]->GetKind() != first.GetKind() ||
          elements[end]->GetPageObjectIndex() != first.GetPageObjectIndex()) {
        break;
      }
    }
    if (first.IsPath()) marker.Mark(elements.subspan(begin, end - begin));
  }
}

}  // namespace layout
