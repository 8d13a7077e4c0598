#pragma once

// Small questions about the elements of a table region.

#include "layout/basics/box_grid.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// A path in which no characters have been recognised.
bool IsPlainPathElement(const CJXQDFLR_ContentElement& element);
// A rectangle, or two opposite sides of one.
bool IsBoxLikePathElement(const CJXQDFLR_PathElement& path);

// Of its stroke, or else of its fill. Nothing for what is no path, or has neither.
std::optional<Argb> GetPathLineColour(const CJXQDFLR_ContentElement& element);
// The one colour in which a path is painted. Nothing when stroke and fill differ.
std::optional<Argb> GetPathPaintColour(const CJXQDFLR_ContentElement& element);

// Whether two boxes meet, or go on in each other, give or take `tolerance`.
bool RectsConnect(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float tolerance);

// The paths among some elements, kept so that the neighbours of one are found without trying all. Make one
// for each stage: it does not follow changes of the list.
class PathNeighbours {
 public:
  explicit PathNeighbours(ElementSpan elements);

  // No other rule or dot comes near the element, which must be a path. Along a rule the distance is half a
  // unit, across it `tolerance`.
  bool IsIsolatedRuleElement(const CJXQDFLR_ContentElement& element, float tolerance) const;
  // The same, and no path comes near that was painted as one rule.
  bool IsPathClearOfRulesAndLineMarks(const CJXQDFLR_ContentElement& element, const ElementMarks& marks,
                                      float tolerance) const;
  // The other rules, those of links left out, are together about as long as the section is wide or high.
  bool RuleLengthsCoverSection(const CJXQDFLR_ContentElement& element, float width, float height) const;
  // Other rules lie along most of `box`, in the direction of the element.
  bool IsRectCoveredByRules(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) const;

 private:
  template <class Blocks>
  bool NothingNear(const CJXQDFLR_ContentElement& element, float tolerance, Blocks blocks) const;

  ElementList paths_;
  BoxGrid boxes_;
  mutable std::optional<PerAxis<float>> rule_lengths_;
};

// Rules run along both long sides of a box.
bool IsRectFramedOnTwoSides(ElementSpan elements, const CJXQDFLR_Rect& box, float max_thickness);
// Whether a path is one of the arcs that round off the corners of a frame, and the two boxes meet. `own_box`
// is that of the path.
bool IsArcPathTouchingRect(const PixelRect& box, const CJXQDFLR_ContentElement& element,
                           const PixelRect& own_box, bool only_markers);
// The boxes cover their common box without noticeable gaps, and that is no rule.
bool ElementsTileTheirUnion(ElementSpan elements);

// Elements that follow each other in painting order, as long as all are graphics or none is.
struct DrawingRuns {
  std::vector<ElementList> runs;
  bool all_graphics = true;  // paths and shadings
};
DrawingRuns GroupConsecutivePathElements(ElementSpan elements);

// The paths of a region that count as rules, by size.
struct RulesBySize {
  ElementList small;  // shorter than a pixel of the section's picture
  ElementList large;
  ElementList dots;  // less than a unit both ways
};
RulesBySize SplitPathLinesBySize(const TableRegion& region);

// ---- Places

// For a BoxGrid over boxes of pixels.
CJXQDFLR_Rect PixelsAsBox(const PixelRect& pixels);

struct StripContent {
  CJXQDFLR_RangeList text, areas;  // what they cover of X, in page space
  float font_size = -1;            // the usual one; -1 without text
};
// For many questions about one region. It does not follow changes of the marks.
class StripReader {
 public:
  explicit StripReader(const TableRegion& region);

  StripContent CollectBoxTextAndAreaRanges(const PixelRect& box) const;

 private:
  struct Place {
    CJXQDFLR_ContentElement* element;
    const ElementMark* mark;
  };
  static std::vector<Place> CollectPlaces(const TableRegion& region);
  static std::vector<CJXQDFLR_Rect> PixelBoxes(std::span<const Place> places);

  std::vector<Place> places_;
  BoxGrid boxes_;  // of pixels
};

// Those that lie in the box, or have more than half of their pixels in it.
ElementList CollectElementsInPixelRect(const TableRegion& region, const PixelRect& box);
// All content of the page that the section is part of, but for what has been set aside.
ElementList CollectSectionContentElements(const CJXQDFLR_StructureElement& section);
// Around that.
CJXQDFLR_Rect StructureElementBBox(const CJXQDFLR_StructureElement& section);

// The outermost columns are ruled from top to bottom, the region is as large as the page's content, and the
// records behind `index` are rules from top to bottom too.
bool AreSideColumnsFullyRuled(const TableRegion& region, std::span<const PixelRect> records, size_t index);

// Elements on the two sides of a cut, and those on neither.
struct SidedElements {
  ElementList first, second, rest;
};
// Text on neither side joins the shorter one, if that is text as well and was painted with it.
void MergeLooseTextIntoShorterList(SidedElements& elements);

// The file says that a preprint server has made it from TeX.
bool HasArxivCreator(const CJXQDFLR_RecognizeContext& context);

// ---- Order

// From top to bottom, and from left to right where layers lie side by side. For few layers.
void SortLayersInReadingOrder(LayerList& layers);

}  // namespace layout
