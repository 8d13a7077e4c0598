/*
 * Holds the orderings and the tests that the search for covers applies to single items and to
 * pairs. One test decides which graphics may be covers at all; the pair tests tell whether two
 * graphics belong together, let each other shine through or differ in colour. They keep no state
 * and change nothing but the order of the lists they sort.
 */
#include "layout/generators/covers/cover_item.h"

#include <algorithm>
#include <optional>

#include "layout/basics/rect_checks.h"
#include "layout/elements/element_access.h"
#include "layout/elements/element_factory.h"
#include "layout/elements/ink/element_ink.h"
#include "layout/elements/ink/element_shapes.h"
#include "layout/elements/page_object_readers.h"
#include "layout/elements/path_element.h"

namespace layout::covers {
namespace {

// The stroke colour wins over the fill; a stroked path without a readable stroke colour falls back
// to its fill, if it is filled.
std::optional<Argb> PathPaintColor(const CJXQDFLR_ContentElement& element) {
  const CJXQDFLR_PathElement* path = AsPathElement(&element);
  if (!path || !path->link()) return std::nullopt;
  if (path->IsStrokedPath()) {
    if (const std::optional<Argb> color = GetPathStrokeColor(*path->link())) return color;
  }
  return path->IsFilledPath() ? GetPathFillColor(*path->link()) : std::nullopt;
}

}  // namespace

ElementList ElementsOf(const CoverItems& items) {
  ElementList elements;
  elements.reserve(items.size());
  for (const CoverItem* item : items) elements.push_back(item->element);
  return elements;
}

void SortByDrawingOrder(CoverItems& items) {
  std::ranges::stable_sort(items, {},
                           [](const CoverItem* item) { return item->element->GetPageObjectIndex(); });
}

void SortAlongPrimary(CoverItems& items) {
  // Intervals 10 to 50, 10 to 80 and 12 to 20 come in this order; equal ones keep the order they
  // had.
  std::ranges::stable_sort(
      items, {}, [](const CoverItem* item) { return std::pair(item->primary.lo, item->primary.hi); });
}

bool IsCoverCandidate(const CoverItem& item, float text_size) {
  constexpr double kLeastShareOfText = 0.2;
  // With text of size 10, a graphic needs 2 points along both axes; exactly 2 is enough.
  const double least = kLeastShareOfText * text_size;
  if (!item.HasArea() || least > item.primary.Length() || least > item.secondary.Length()) return false;
  const CJXQDFLR_ContentElement& element = *item.element;
  switch (element.GetKind()) {
    case ElementKind::kShading:
      return true;
    case ElementKind::kImage:
      return !IsImageWithParts(element) && !IsLinkOrMarkupAnnotElement(element);
    case ElementKind::kAnnotation:
      return !IsLinkOrMarkupAnnotElement(element);
    case ElementKind::kPath:
      return !ElementPartsHaveMarks(element) && !IsLinkOrMarkupAnnotElement(element) &&
             !item.rect.IsRuleLike() && !item.rect.IsDotLike() &&
             !PathElementIsRuleWithin(element, /*strict=*/true);
    default:
      return false;
  }
}

bool RectOverlapShareExceeds(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float share) {
  // The overlap counts twice, so the share can exceed 1. Two 10 by 10 boxes with a gap of 2
  // between them fill 200 of 220, about 0.91; with a gap of 4 it is 200 of 240, about 0.83. The
  // checks for area also keep the divisor from being zero.
  return a.HasArea() && b.HasArea() && (a.Area() + b.Area()) / a.United(b).Area() > share;
}

bool ItemsConnect(const CoverItem& a, const CoverItem& b) {
  constexpr float kAlmostOneBox = 0.85f;
  if (!a.HasArea() || !b.HasArea()) return false;
  // Containment settles it whatever the kinds and however far apart the two were drawn. The tests
  // below ask for like kinds, where a shading goes with any, and for neighbouring indices: 7 and 8
  // pass, 7 and 9 do not.
  if (a.rect.Contains(b.rect) || b.rect.Contains(a.rect)) return true;
  const bool is_one_kind =
      a.element->GetKind() == b.element->GetKind() || a.element->IsShading() || b.element->IsShading();
  if (!is_one_kind || b.is_ruling ||
      std::abs(a.element->GetPageObjectIndex() - b.element->GetPageObjectIndex()) >= 2) {
    return false;
  }
  return RectsNear(a.rect, b.rect) || RectOverlapShareExceeds(a.rect, b.rect, kAlmostOneBox);
}

bool ShowsWhatLiesBeneath(const CoverItem& item, const CJXQDFLR_Rect& rect) {
  constexpr int kOpaque = 210;
  // An opacity of exactly 210 still counts as opaque; then the ink within `rect` decides.
  return item.element->GetOpacity(Paint::kFill) < kOpaque || ElementShowsNoInk(*item.element, rect);
}

bool OneShowsThrough(const CoverItem& a, const CoverItem& b) {
  return a.HasArea() && b.HasArea() && (ShowsWhatLiesBeneath(a, b.rect) || ShowsWhatLiesBeneath(b, a.rect));
}

bool PathColorsClash(const CJXQDFLR_ContentElement& cover, const CJXQDFLR_ContentElement& candidate) {
  constexpr Argb kWhite = 0xFFFFFFFF;
  if (!candidate.IsPath()) return false;
  const std::optional<Argb> color = PathPaintColor(cover), other = PathPaintColor(candidate);
  // A colour that can't be told counts as a clash, whereas a white candidate goes with any known
  // colour.
  if (!color || !other) return true;
  if (*color == *other || *other == kWhite) return false;
  return !cover.GetBBox().Contains(candidate.GetBBox()) && !candidate.GetBBox().Contains(cover.GetBBox());
}

}  // namespace layout::covers
