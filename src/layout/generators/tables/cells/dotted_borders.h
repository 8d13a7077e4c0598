#pragma once

// Borders that are drawn of a hundred dots, dashes or short strokes. Each has its own centre, so their
// positions are found by counting.

#include "layout/generators/tables/cells/border_location.h"

namespace layout {

// How much of a side is drawn, and in how many pieces, tells its style.
BorderStyle BorderStyleFromSegments(CJXQDFLR_FloatRange side, const CJXQDFLR_RangeList& drawn);

class DottedBorders {
 public:
  explicit DottedBorders(const TableRegion& region) : region_(region) {}

  // Returns nothing when the cell's lines are drawn otherwise. `about` is its place by the grid.
  std::optional<CellPlace> Locate(const CJXQDFLR_TableCell& cell, const CJXQDFLR_Rect& about);

 private:
  // How many pieces lie at a place across the line.
  struct Tally {
    CJXQDFLR_FloatRange place;
    int count;
  };
  using Tallies = std::vector<Tally>;

  struct Line {
    int members = 0, pieces = 0;
    float length = 0;                   // of the pieces
    Tallies short_pieces, long_pieces;  // the latter count their length
    std::vector<CJXQDFLR_Rect> boxes;   // of all pieces, by where they begin
    float longest_box = 0;
  };
  struct Pair {  // the two lines on opposite sides of a cell
    const Line *first, *second;

    int Members() const { return first->members + second->members; }
    int Pieces() const { return first->pieces + second->pieces; }
    float MeanLength() const;
  };

  static Tallies Sorted(Tallies tallies);
  static std::optional<CJXQDFLR_FloatRange> FindTwoPlaces(const Pair& lines, float distance);
  const Line& Measure(Axis axis, int position);
  Pair LinesOf(const CJXQDFLR_TableCell& cell, Axis axis);

  const TableRegion& region_;
  PerAxis<std::map<int, Line>> lines_;
};

}  // namespace layout
