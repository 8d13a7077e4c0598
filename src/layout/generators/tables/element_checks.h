#pragma once

// Tests of the elements in a table region.

#include "layout/basics/box_grid.h"
#include "layout/elements/path_element.h"
#include "layout/elements/tree/structure_element.h"
#include "layout/generators/tables/table_region.h"

namespace layout {

// Returns whether an element is a path in which no characters were recognised.
bool IsPlainPathElement(const CJXQDFLR_ContentElement& element);
// Returns whether a path is a rectangle, or two opposite sides of one.
bool IsBoxLikePathElement(const CJXQDFLR_PathElement& path);

// Returns the colour of a path's stroke, or of its fill if it has no stroke.
std::optional<Argb> GetPathLineColor(const CJXQDFLR_ContentElement& element);
// Returns the colour of a path whose stroke and fill don't differ.
std::optional<Argb> GetPathPaintColor(const CJXQDFLR_ContentElement& element);

// Returns whether two boxes meet, or continue each other, within `tolerance`.
bool RectsConnect(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b, float tolerance);

// Finds the neighbours of a path without trying all elements. It does not follow changes of the list, so each
// stage makes its own.
class PathNeighbours {
 public:
  explicit PathNeighbours(ElementSpan elements);

  // Returns whether no other rule or dot comes near a path: within half a unit along it, or `tolerance`
  // across it.
  bool IsIsolatedRuleElement(const CJXQDFLR_ContentElement& element, float tolerance) const;
  // The same, and no path comes near that was painted as one rule.
  bool IsPathClearOfRulesAndLineMarks(const CJXQDFLR_ContentElement& element, const ElementMarks& marks,
                                      float tolerance) const;
  // Returns whether the other rules, without those of links, are together about as long as the section is
  // wide or high.
  bool RuleLengthsCoverSection(const CJXQDFLR_ContentElement& element, float width, float height) const;
  // Returns whether other rules, parallel to the element, lie along most of `box`.
  bool IsRectCoveredByRules(const CJXQDFLR_ContentElement& element, const CJXQDFLR_Rect& box) const;

 private:
  template <class Blocks>
  bool NothingNear(const CJXQDFLR_ContentElement& element, float tolerance, Blocks blocks) const;

  ElementList paths_;
  BoxGrid boxes_;
  mutable std::optional<PerAxis<float>> rule_lengths_;
};

// Returns whether rules run along both long sides of a box.
bool IsRectFramedOnTwoSides(ElementSpan elements, const CJXQDFLR_Rect& box, float max_thickness);
// Returns whether a path is an arc that rounds off the corner of a frame, and meets `box`. `own_box` is that
// of the path.
bool IsArcPathTouchingRect(const PixelRect& box, const CJXQDFLR_ContentElement& element,
                           const PixelRect& own_box, bool only_markers);
// Returns whether the boxes of the elements cover their common box without noticeable gaps. False when that
// box is a rule.
bool ElementsTileTheirUnion(ElementSpan elements);

// Runs of elements that follow each other in painting order. In a run all elements are graphics, or none is.
struct DrawingRuns {
  std::vector<ElementList> runs;
  bool all_graphics = true;  // paths and shadings
};
DrawingRuns GroupConsecutivePathElements(ElementSpan elements);

// The paths that count as rules, by size.
struct RulesBySize {
  ElementList small;  // shorter than a pixel of the section's picture
  ElementList large;
  ElementList dots;  // less than a unit both ways
};
RulesBySize SplitPathLinesBySize(const TableRegion& region);

// ---- Places

// Turns a box of pixels into one that a BoxGrid takes.
CJXQDFLR_Rect PixelsAsBox(const PixelRect& pixels);

struct StripContent {
  CJXQDFLR_RangeList text, areas;  // what they cover of X, in page space
  float font_size = -1;            // the usual one; -1 without text
};
// Reads many strips of one region. It does not follow changes of the marks.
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

// Returns the elements that lie in the box, or have more than half of their pixels in it.
ElementList CollectElementsInPixelRect(const TableRegion& region, const PixelRect& box);
// Returns all content of the section's page but for artifacts.
ElementList CollectSectionContentElements(const CJXQDFLR_StructureElement& section);
// Returns the box around that content.
CJXQDFLR_Rect StructureElementBBox(const CJXQDFLR_StructureElement& section);

// Returns whether the outermost columns are ruled from top to bottom, the region is as large as the page's
// content, and the records behind `index` are rules from top to bottom too.
bool AreSideColumnsFullyRuled(const TableRegion& region, std::span<const PixelRect> records, size_t index);

// Elements on the two sides of a cut, and those on neither.
struct SidedElements {
  ElementList first, second, rest;
};
// Moves text on neither side to the shorter one, if that is text too and both were painted together.
void MergeLooseTextIntoShorterList(SidedElements& elements);

// Returns whether the file's creator is the preprint server that makes PDFs from TeX.
bool HasArxivCreator(const CJXQDFLR_RecognizeContext& context);

// ---- Order

// Sorts layers from top to bottom, and from left to right where they lie side by side. Meant for few layers.
void SortLayersInReadingOrder(LayerList& layers);

}  // namespace layout
