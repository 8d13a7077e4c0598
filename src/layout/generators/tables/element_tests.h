#pragma once

// Small questions about the elements of a table region.

#include "layout/basics/box_grid.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// A path in which no characters have been recognised.
bool IsPlainPathElement(const CJXQDFLR_ContentElement& element);
// Its stroke's colour, or else that of its fill. Nothing for what is no path, or has neither.
std::optional<Argb> GetPathLineColour(const CJXQDFLR_ContentElement& element);
// A rectangle, or two opposite sides of one.
bool IsBoxLikePathElement(const CJXQDFLR_PathElement& path);

// Whether two boxes meet, or go on in each other, give or take `tolerance`.
bool RectsConnect(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float tolerance);

// ---- Rules among other elements

// The paths among some elements that are rules or dots, kept so that the neighbours of one are found without
// trying all. It does not follow changes of the list.
class RuleNeighbours {
 public:
  explicit RuleNeighbours(ElementSpan elements);

  // No other rule comes near the element, which must be a path. Along a rule the distance is half a unit,
  // across it `tolerance`.
  bool IsIsolatedRuleElement(const CJXQDFLR_ContentElement& element, float tolerance) const;
  // The other rules of one colour, taken together, are about as long as the section is wide or high.
  bool RuleLengthsCoverSection(const CJXQDFLR_ContentElement& element, float width, float height) const;

 private:
  bool IsMember(const CJXQDFLR_ContentElement& element) const;

  ElementList rules_;
  BoxGrid boxes_;
  PerAxis<float> coloured_lengths_;
};

// As IsIsolatedRuleElement, but nor may a path come near that counts as one single rule.
bool IsPathClearOfRulesAndLineMarks(const TableRegion& region, const CJXQDFLR_ContentElement& element,
                                    float tolerance);

// Rules run along both long sides of a box.
bool IsRectFramedOnTwoSides(ElementSpan elements, const CJXQDFLR_Rect& box, float max_thickness);
// Rules lie along most of `box` in the direction of the element, a rule itself.
bool IsRectCoveredByRules(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box,
                          ElementSpan elements);
// Whether a path is one of the arcs that round off the corners of a frame, and the two boxes meet. `own_box`
// is that of the path.
bool IsArcPathTouchingRect(const PixelRect& box, const CJXQDFLR_ContentElement& element,
                           const PixelRect& own_box, bool only_markers);
// The boxes cover their common box without noticeable gaps, and that is no rule.
bool ElementsTileTheirUnion(ElementSpan elements);

// ---- Places

struct StripContent {
  CJXQDFLR_RangeList text, areas;  // what they cover of X, in page space
  float font_size = -1;            // the usual one; -1 without text
};
StripContent CollectBoxTextAndAreaRanges(const TableRegion& region, const PixelRect& box);

// Those that lie in the box, or have more than half of their pixels in it.
ElementList CollectElementsInPixelRect(const TableRegion& region, const PixelRect& box);
// All content of the page that the section is part of, but for what has been set aside.
ElementList CollectSectionContentElements(const CJXQDFLR_StructureElement& section);
// Around that.
CJXQDFLR_Rect StructureElementBBox(const CJXQDFLR_StructureElement& section);

// The outermost columns are ruled from top to bottom, the region is as large as the page's content, and so
// are the records behind `index`, each a rule.
bool AreSideColumnsFullyRuled(const TableRegion& region, std::span<const PixelRect> records, size_t index);

// Elements that lie on the two sides of a cut, or on neither.
struct SidedElements {
  ElementList first, second, rest;
};
// Loose text joins the shorter side if that is text as well and was painted with it.
void MergeLooseTextIntoShorterList(SidedElements& elements);

// The file says that a preprint server has made it from TeX.
bool HasArxivCreator(const CJXQDFLR_RecognizeContext& context);

// ---- Order

// By the middle of their boxes.
void SortElementsByMiddle(ElementList& elements, Axis axis);
// From top to bottom, and from left to right where layers lie side by side.
bool LayerReadingOrderLess(const CJXQDFLR_SectRecipeLayer& a, const CJXQDFLR_SectRecipeLayer& b);

}  // namespace layout
