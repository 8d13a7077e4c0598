#pragma once

// The text of a section that no line holds yet, and how lines take it.

#include <unordered_map>

#include "layout/basics/box_grid.h"
#include "layout/generators/text/text_line.h"
#include "layout/generators/text/text_thumbnail.h"

namespace layout {

class PendingText {
 public:
  // The thumbnail must have been drawn, and outlive this.
  PendingText(const TextThumbnail& thumbnail, ElementSpan text);

  // An element that a line has taken before gets its old place back, all others come last.
  void Add(ElementSpan elements);
  bool IsEmpty() const { return pending_count_ == 0; }
  ElementList GetElements() const;
  ElementList TakeAll();

  // Moves into the line what lies on its cells.
  void AssignElementsToLine(CJXQDFLR_TextLine& line);
  // Puts the section's lines in order, fills them, and drops those that hold nothing then.
  void FinishSection(CJXQDFLR_TextSection& section);

 private:
  struct Entry {
    CJXQDFLR_ContentElement* element;
    PixelRect cells;
    bool has_area;
    bool is_pending;
  };

  ElementList TakeOnCells(const CJXQDFLR_TextLine& line);

  const TextThumbnail& thumbnail_;
  std::vector<Entry> entries_;
  BoxGrid cells_;  // of the entries
  std::unordered_map<const CJXQDFLR_ContentElement*, int> index_;
  int pending_count_ = 0;
};

}  // namespace layout
