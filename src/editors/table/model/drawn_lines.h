#pragma once

// The rows of a table, or its columns, as the page has drawn them, and where each is now.

#include <optional>
#include <utility>
#include <vector>

#include "base/axis.h"
#include "editors/table/model/border_grid.h"

class DrawnLines {
 public:
  // `edges` are those that the page has drawn.
  DrawnLines(base::Axis axis, const std::vector<float>& edges, const TableBorderGrid& now);

  // Whether something reaches over a whole row or column, and whether only over such that are gone.
  bool CoversAny(float low, float high) const;
  bool IsGone(float low, float high) const;
  // Returns how far a place goes with its row or column. What lies within one keeps its distance from the
  // first edge, and what comes close to the second goes with that. Between two lines, `ends` chooses the
  // first: what ends there does not reach into lines that are inserted.
  float ShiftAt(float place, bool ends = false) const;
  // Returns how far the ends of a ground go with the row or column that it fills up to a padding, if any.
  std::optional<std::pair<float, float>> ShiftsOfPadded(float low, float high) const;
  // The edges of rows fall.
  bool Fall() const { return sign_ < 0; }

 private:
  struct Line {
    float begin = 0, end = 0;
    bool is_gone = true;
  };
  float ReachOfEdge(size_t index) const;

  const std::vector<float>& edges_;
  const float sign_;
  std::vector<Line> now_;
};
