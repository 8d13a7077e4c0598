#pragma once

// Shares the content of a table out among its cells.

#include <unordered_map>
#include <unordered_set>

#include "layout/generators/tables/cells/diagonals.h"

namespace layout {

// Elements that have not found their place yet, found by where they lie.
class LooseElements {
 public:
  explicit LooseElements(ElementSpan elements);

  void Add(CJXQDFLR_ContentElement& element);
  void Remove(const CJXQDFLR_ContentElement& element);

  // All below are in painting order.
  ElementList Near(const CJXQDFLR_Rect& box) const;
  ElementList TakeAll();

 private:
  BoxGrid boxes_;
  ElementList elements_;  // by the index of their box; null for one that has gone
  std::unordered_map<const CJXQDFLR_ContentElement*, int> indices_;
};

// Takes the elements of a region apart, cell by cell. A text or a filled path that runs across a border is
// cut there.
class CellContentCollector {
 public:
  explicit CellContentCollector(TableRegion& region);

  CellDiagonals TakeDiagonals(const CJXQDFLR_Rect& cell);
  // Must be called after the diagonals, since what is left across the cell is cut.
  ElementList CollectCellContent(const CJXQDFLR_Rect& cell);

  // What no cell has taken goes back to the region, and the pieces get their places in the section.
  void Finish();
  // Pieces of paths that nobody can see.
  const ElementList& set_aside() const { return set_aside_; }

 private:
  struct Place;

  void CutTexts(Place& place, ElementList& candidates);
  void CutPaths(const CJXQDFLR_Rect& cell, ElementList& candidates);
  void NoteCut(CJXQDFLR_ContentElement& element, CJXQDFLR_ContentElement& tail);
  bool IsScattered(const CJXQDFLR_PathElement& path);

  bool BelongsToCell(const CJXQDFLR_ContentElement& element, const Place& place) const;
  bool IsSmallTextOfCell(const CJXQDFLR_ContentElement& element, const Place& place) const;
  bool CheckTextMarkNeighbours(const CJXQDFLR_Rect& cell, const CJXQDFLR_TextElement& text) const;
  const CJXQDFLR_ContentElement& FindRecordedSourceElement(const CJXQDFLR_ContentElement& element) const;

  TableRegion& region_;
  const CJXQDFLR_Rect section_box_;
  const float unit_;  // a pixel of the section's picture
  LooseElements loose_;
  ElementList set_aside_;
  std::unordered_set<const CJXQDFLR_ContentElement*> dense_paths_;  // that have been found not to need a cut
  // This leads from what has been cut to the piece behind it, and from pieces to what they were cut from.
  std::unordered_map<const CJXQDFLR_ContentElement*, CJXQDFLR_ContentElement*> next_piece_;
  std::unordered_map<const CJXQDFLR_ContentElement*, const CJXQDFLR_ContentElement*> cut_from_;
};

}  // namespace layout
