#pragma once

// What stands in cells of a table, measured together: several cells share one usual width of characters.

#include <unordered_map>

#include "layout/basics/box_grid.h"
#include "layout/basics/typical_size.h"
#include "layout/generators/tables/fill/area.h"

namespace layout {

class CellContent {
 public:
  // The rows of pixels whose content is looked at.
  explicit CellContent(const Area& rows)
      : lines_(rows.lines()), entries_(rows.content().In(rows.Span(Axis::Y))) {}

  // Returns what lies in the box, from left to right. Its characters count from now on.
  CJXQDFLR_RangeList ColumnsIn(const CJXQDFLR_Rect& cell);
  // Returns the boxes in which ColumnsIn would find something.
  BoxGrid Boxes() const;
  // Returns a copy with only the content in these of the boxes; what was measured before still counts.
  CellContent Only(std::span<const int> boxes) const;
  // A pixel where there are none. Nothing when they have no size.
  std::optional<float> CharacterWidth() const;

 private:
  explicit CellContent(const CJXQDFLR_BorderInfoData& lines) : lines_(lines) {}

  const CJXQDFLR_BorderInfoData& lines_;
  std::vector<RowContent::Entry> entries_;
  // How often each width occurs. There are few, however long the text is; an element counts once in each row
  // of pixels.
  std::unordered_map<float, int64_t> widths_;
};

// A part of the table that is compared with many of its cells, and measured once for all of them.
class PartColumns {
 public:
  explicit PartColumns(const Area& part);

  // See HasWideContentGap, and LacksSharedGapsWithSubCell.
  bool HaveWideGap() const;
  bool EndIn(const Area& cell) const;

 private:
  const Area& part_;
  CellContent content_;
  std::optional<CJXQDFLR_RangeList> columns_;  // unless the part sticks out of the picture
  mutable std::optional<BoxGrid> boxes_;       // of the content, once it was compared with a cell
};

}  // namespace layout
