#pragma once

// The paths that a page has drawn a table with, or the thin pictures that some programs draw rules with. They
// stay as they are while its rows and columns grow and move: only their edges go with those of the table.

#include <unordered_set>
#include <vector>

#include "base/geometry.h"
#include "editors/section/drawn_table.h"
#include "editors/table/model/border_grid.h"
#include "editors/table/model/drawn_lines.h"

class StretchedPaths {
 public:
  // The objects as they are now belong to this grid.
  void Set(const std::vector<CJXQPDF_PageObject*>& objects, const TableBorderGrid& grid);
  // Leaves out what the page doesn't list at present, or what somebody else has moved.
  void Place(const CJXQPDF_Page& page, const TableBorderGrid& grid);
  // Returns those that stood only in rows or columns which have been removed. Some may have been destroyed.
  std::unordered_set<const CJXQPDF_PageObject*> FindInRemovedLines(const TableBorderGrid& grid) const;
  // They were moved together with the grid.
  void MarkMoved(CJXQ_PointF by);
  void Forget(const std::vector<CJXQPDF_PageObject*>& paths);

 private:
  struct Entry {
    CJXQPDF_PageObject* object;
    bool is_picture;
    editors::ClippedPath shape;  // a picture has only a clip
    CJXQ_Matrix matrix;
    CJXQ_FloatRect original;  // the box of that
    CJXQ_FloatRect whole;     // or of the rule that it is a piece of
    CJXQ_FloatRect placed;    // its present box
  };
  using Side = float CJXQ_FloatRect::*;
  void JoinPieces(Side low, Side high, Side near, Side far);
  static void Stretch(Entry& entry, const DrawnLines& columns, const DrawnLines& rows);

  std::vector<Entry> entries_;
  std::vector<float> xs_, ys_;
};
