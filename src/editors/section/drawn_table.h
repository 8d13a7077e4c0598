#pragma once

// The ruled or shaded table around a text, as the paths of its page draw it: with rules of any length, with
// thin rectangles, with a rectangle for each cell or row, or with one path for all.

#include <optional>
#include <span>
#include <vector>

#include "pdf/page/page_objects.h"
#include "pdf/page/path_edges.h"

namespace editors {

// Rules may miss each other by so much, and their ends may lie beside what they end at.
inline constexpr float kRuleReach = 1.5f;
inline constexpr float kThickestRule = 3;

struct DrawnTable {
  CJXQ_FloatRect rect;
  CJXQ_FloatRect cell;        // the one that holds the text, to the middle of its rules
  std::vector<size_t> paths;  // that draw the table
  bool is_box = false;        // the frame or ground of a note
  bool is_page = false;       // the cell is the white ground of the page

  // What draws it is stretched there when the cell grows. A box may have rounded corners.
  float GetCut() const { return is_box ? cell.Center().y : cell.bottom + kRuleReach; }
};
// `point` is a place in the text. Returns nothing if no table with upright edges surrounds it.
std::optional<DrawnTable> FindDrawnTable(CJXQ_PointF point, std::span<const pdf::PathEdges> paths);

// Adds frames that lie around the table without touching it.
void AddFrames(std::span<const pdf::PathEdges> paths, DrawnTable& table);

// A path, and what clips it.
struct ClippedPath {
  CJXQPDF_Path path;
  CJXQPDF_ClipPath clip;
};
// Moves all points of the path down that lie below `cut`, in the axes of a text. Returns whether there are
// any.
bool StretchDown(CJXQPDF_PathObject& path, const CJXQ_Matrix& to_text, float cut, float by);

// Tells which paths go on in another one of the same height beside them: they are the grounds or frames of
// cells in a row. It is used while nothing on the page changes.
class GroundsInRows {
 public:
  explicit GroundsInRows(const CJXQPDF_PageObjects& page);
  bool Contains(const CJXQPDF_PathObject& path) const;

 private:
  std::vector<const CJXQPDF_PageObject*> paths_;  // by their tops
};

}  // namespace editors
