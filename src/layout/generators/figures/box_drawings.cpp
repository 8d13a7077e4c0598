/*
 * Judges whether a small group of paths draws one box. The number of elements is checked first,
 * then BoxPieces sorts them into sides, corners and the rest, and the boxes of these lists are
 * compared. IsLineBoxDrawing works without that sorting: it tries the geometry of the whole group
 * and renders a picture only when this fails.
 */
#include "layout/generators/figures/box_drawings.h"

#include "layout/elements/element_access.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/frames.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/generators/figures/figure_picture.h"

namespace layout {
namespace {

constexpr float kDrawnShare = 0.9f;  // of each side of a box

// Pieces of paths by what they are: straight sides, corners, and all else.
struct BoxPieces {
  // Each element must be a path, since the result of AsPathElement is used unchecked. Callers ask
  // AreAllPaths first.
  explicit BoxPieces(ElementSpan elements) {
    for (CJXQDFLR_ContentElement* element : elements) {
      const CJXQDFLR_PathElement& path = *AsPathElement(element);
      const CJXQDFLR_IntRange covered = path.GetCharIntRange();
      // PartIsCurve is asked only once the element is known to be a single segment. Whatever spans
      // more goes to `rest`.
      const bool is_segment = covered.Length() == 1 && path.SegmentRangeContains(covered.begin);
      (!is_segment ? rest : path.PartIsCurve(covered.begin) ? curves : lines).push_back(element);
    }
  }

  ElementList lines, curves, rest;
};

bool AreAllPaths(ElementSpan elements) {
  return std::ranges::all_of(elements, &CJXQDFLR_ContentElement::IsPath);
}

// A single outline around most of the picture.
bool IsOneOutline(const KeyBitmap& picture, float least_share) {
  const std::vector<PixelRegion> regions = picture.Regions<IsRulePixel>();
  if (regions.empty()) return false;
  const PixelRect& box = regions.front().box;
  const float share = static_cast<float>(box.Area()) / picture.Bounds().Area();
  // The divisor is the number of pixels in an outline one pixel thick. A box of 20 by 10 has 56,
  // so 56 ruled pixels give 1.0 and pass, while 70 give 1.25 and fail.
  const float thickness = static_cast<float>(regions.front().count) / (2 * (box.width + box.height) - 4);
  return share > least_share && thickness >= 0.85f && thickness <= 1.2f;
}

}  // namespace

bool IsFramed(const KeyBitmap& picture) { return IsBorderMostlyRuled(picture, /*skip_dark_border=*/false); }

bool IsBoxOfFourLines(ElementSpan elements) {
  if (elements.size() < 4 || elements.size() > 5 || !AreAllPaths(elements)) return false;
  BoxPieces pieces(elements);
  // A curve is no corner here but counts as the one further thing. With at most five elements and
  // four of them lines, `rest` holds one at most.
  pieces.rest.insert(pieces.rest.end(), pieces.curves.begin(), pieces.curves.end());
  return pieces.lines.size() == 4 && ElementsFormFrame(pieces.lines, kDrawnShare, kDrawnShare) &&
         (pieces.rest.empty() || BoxOf(pieces.lines).NearlyContains(BoxOf(pieces.rest), kDrawnShare));
}

bool IsSinglePathFrame(ElementSpan elements) {
  const size_t count = elements.size();
  // Four sides, or four sides with four corners, each with or without one thing inside.
  if (count != 4 && count != 5 && count != 8 && count != 9) return false;
  if (!AreAllPaths(elements)) return false;
  const BoxPieces pieces(elements);
  if (pieces.lines.size() != 4 || pieces.rest.size() > 1) return false;
  const CJXQDFLR_Rect sides = BoxOf(pieces.lines);
  if (!pieces.rest.empty() && !sides.Contains(BoxOf(pieces.rest))) return false;
  if (pieces.curves.empty()) return ElementsFormFrame(pieces.lines, kDrawnShare, kDrawnShare);
  const CJXQDFLR_Rect corners = BoxOf(pieces.curves);
  // Rounded sides stop short of the corners, so the boxes are compared instead: the curves must
  // reach around the sides and stick out only a little. One curve or five fail here.
  return pieces.curves.size() == 4 && corners.Contains(sides) && sides.NearlyContains(corners, kDrawnShare);
}

bool IsLineBoxDrawing(const CJXQDFLR_PixelGrid& grid, ElementSpan elements, float least_share) {
  if (elements.size() != 7 && elements.size() != 8) return false;
  if (ElementsFormCorneredFrame(elements, 0.95f, 0.95f)) return true;
  CJXQDFLR_PixelGrid finer = grid;
  // Half the cell gives twice the resolution each way for the border and thickness tests.
  finer.cell *= 0.5f;
  const FigurePicture picture(finer, elements, FigureLook::kForBorders);
  return picture && (IsFramed(picture.picture()) || IsOneOutline(picture.picture(), least_share));
}

}  // namespace layout
