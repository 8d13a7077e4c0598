#pragma once

// A text or table that grows pushes down what follows in its column instead of covering it. This keeps what
// has moved, and how far, so that all comes back when the text shrinks.

#include <map>
#include <memory>
#include <set>
#include <span>
#include <vector>

#include "base/geometry.h"
#include "editors/section/drawn_table.h"
#include "editors/section/fwd.h"
#include "editors/section/room_below/push_down.h"
#include "pdf/page/path_edges.h"

namespace editors {

// Something on a page was moved down by so much to make room for a text. The key is that of the neighbour.
struct Push {
  const void* key;
  float distance;
  CJXQ_PointF way;  // on the page
  // Of the rules and grounds of a table only what lies below its growing row has moved, and of the sides of a
  // frame only their lower ends.
  struct Stretch {
    ClippedPath before, after;
    bool is_side = false;
    CJXQ_Matrix picture_before = {}, picture_after = {};  // where a side is a picture
  };
  std::shared_ptr<const Stretch> stretch = nullptr;
};
using Pushes = std::vector<Push>;

// What a text or table has moved down so far.
class RoomBelow {
 public:
  // `text` is its first box; the page's box is that on the page.
  Surroundings GetSurroundings(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text,
                               const CJXQ_Matrix& from_page, const CJXQ_FloatRect& page) const;
  // Moves the neighbours to where they shall be, and adds to `pushes` what that takes. Of the paths of
  // `table`, which may be null, only what lies below its cell moves. Returns whether anything has moved.
  bool Move(std::span<const Neighbour> neighbours, const PushedDown& down, const DrawnTable* table,
            const CJXQ_FloatRect& text, const CJXQ_Matrix& to_page, Pushes& pushes);
  void Repeat(std::span<const Neighbour> neighbours, const Pushes& pushes, bool back);
  // By how much it is lower now.
  float DistanceOf(const Neighbour& neighbour) const;

  float growth = 0;  // beyond the first box
  Reasons why;       // of the last move

 private:
  // Changes the box and the edges of a neighbour to what they would be if the text had not grown.
  void PutBack(const Neighbour& neighbour, const CJXQ_FloatRect& text, CJXQ_FloatRect& rect,
               pdf::PathEdges& edges) const;

  std::map<const void*, float> distances_;  // by the keys of neighbours
  // The row of a drawn table has grown by so much. Its paths were stretched so far below the first box.
  float row_ = 0, cut_ = 0;
  std::set<const void*> stretched_;
  std::set<const void*> sides_;  // of frames, whose lower ends have moved
};

}  // namespace editors
