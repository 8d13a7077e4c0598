#pragma once

// A line of text on its way out of a section: the cells of the section's thumbnail that it covers, and the
// elements that it holds. Lines are values; merging moves content from one to the other.
//
// Boxes of a line are turned by its frame, so that its text runs right and its lines go down: what is above
// is above, in vertical Japanese too.

#include <map>
#include <optional>
#include <vector>

#include "layout/elements/element_access.h"
#include "layout/generators/text/row_box.h"

namespace layout {

// Returns the box in the terms of a line with that frame. It is null for an element without extent.
inline CJXQDFLR_Rect TurnedBoxOf(const IJXQDFLR_Element& element, const ReadingFrame& frame,
                                 Measure measure = Measure::kGlyphs) {
  return frame.Turn(BoxOf(element, frame, measure));
}

// Moves the elements of `source` behind those of `target`.
void MoveBehind(ElementList& target, ElementList& source);

class CJXQDFLR_TextLine {
 public:
  explicit CJXQDFLR_TextLine(const ReadingFrame& frame) : frame_(frame) {}

  const ReadingFrame& frame() const { return frame_; }
  BlockOrientation GetOrientation() const { return frame_.orientation(); }

  // An initial that is much larger than the text beside it.
  bool is_large_initial = false;

  // ---- Cells, kept as rows of cells: columns of them, for a vertical line

  struct CellExtent {
    CJXQDFLR_IntRange rows;     // from the first to the last; null without cells
    CJXQDFLR_IntRangeSet runs;  // what the rows together cover along the line
  };

  // Adds only those in the first row of the box.
  void AddCells(const PixelRect& cells);
  bool HasCells() const { return !rows_.empty(); }
  bool HasRow(int row) const { return rows_.contains(row); }
  bool IntersectsCells(const PixelRect& cells) const;
  bool ContainsCell(PixelPoint cell) const { return IntersectsCells({cell.x, cell.y, 1, 1}); }
  CellExtent GetCellExtent() const;
  // What lies between the cells is not filled.
  void TakeCellsOf(CJXQDFLR_TextLine& other);

  // ---- Content

  // Files it as text, if it is text or shows some, or as one of the other elements.
  void AddElement(CJXQDFLR_ContentElement& element);
  void AddElements(ElementSpan elements);
  // Files the elements under the kind of mark that it is.
  void AttachDecoration(int kind, ElementList elements);
  void MergeFrom(CJXQDFLR_TextLine& other);
  // All of it, the decorations last. The cells stay.
  ElementList TakeElements();

  const ElementList& text() const { return text_; }
  const ElementList& others() const { return others_; }
  const std::map<int, std::vector<ElementList>>& decorations() const { return decorations_; }
  const CJXQDFLR_IntRangeSet& content_indices() const { return content_indices_; }
  const CJXQDFLR_IntRangeSet& other_indices() const { return other_indices_; }  // of others()
  bool HasContent() const { return !text_.empty() || !others_.empty() || !decorations_.empty(); }

  // ---- Measures

  const CJXQDFLR_Rect& text_box() const { return text_box_; }
  const CJXQDFLR_Rect& full_box() const { return full_box_; }  // of all that it holds
  CJXQDFLR_Rect GetRowBox() const { return row_box_.Get(); }   // of its text, without a tall first sign
  // The stretches of the line that its text covers.
  const CJXQDFLR_RangeList& GetReadingRanges() const;
  // The usual font size of its text; NaN when that is not known.
  float GetTextSize() const;

 private:
  void ForgetMeasures() {
    reading_ranges_.reset();
    text_size_.reset();
  }

  ReadingFrame frame_;
  std::map<int, CJXQDFLR_IntRangeSet> rows_;
  ElementList text_, others_;
  std::map<int, std::vector<ElementList>> decorations_;
  CJXQDFLR_IntRangeSet content_indices_, other_indices_;
  CJXQDFLR_Rect text_box_, full_box_;
  RowBox row_box_;
  mutable std::optional<CJXQDFLR_RangeList> reading_ranges_;
  mutable std::optional<float> text_size_;
};

// Merges the line with its cells, or its content alone. `line` is left empty.
inline void MergeLineInto(CJXQDFLR_TextLine& target, CJXQDFLR_TextLine& line) {
  target.TakeCellsOf(line);
  target.MergeFrom(line);
}
inline void MergeLineContentInto(CJXQDFLR_TextLine& target, CJXQDFLR_TextLine& line) {
  target.MergeFrom(line);
}

// Lines that run the same way.
struct CJXQDFLR_TextSection {
  explicit CJXQDFLR_TextSection(const ReadingFrame& frame) : frame(frame) {}

  CJXQDFLR_TextLine& AppendLine() { return lines.emplace_back(frame); }
  ElementList TakeElements();

  ReadingFrame frame;
  std::vector<CJXQDFLR_TextLine> lines;
  bool is_relined = false;  // its lines were made from characters: they are as they should be
};

}  // namespace layout
