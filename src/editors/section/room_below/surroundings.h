#pragma once

// What a page looks like around a text that grows, in the axes of that text: how far down texts may come,
// which pictures and grounds belong to the page as a whole, and where frames are.

#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "editors/section/fwd.h"
#include "pdf/page/path_edges.h"

namespace editors {

// Text goes rather to the paper's edge, but for so much, than over other text.
inline constexpr float kLeastMargin = 4;

inline constexpr float kAnyHeight = std::numeric_limits<float>::max();

// Part of a drawing that stays where it is.
struct FixedRule {
  float left, right, y;
};

struct Floors {
  float usual, lowest;
  float foot = 0;           // single lines that begin below it are the foot of the page
  bool keeps_gaps = false;  // what has to move takes all below along, as far as there is room
  float last_text = 0;      // what begins below it stays then, as the number of a page with a wide margin
  std::vector<FixedRule> frames = {};  // around what stands below; only for that, too
  std::optional<float> bar = {};       // the upper edge of the coloured bar at the foot of a slide
  // Of the paper: before texts cover each other, they go as far down.
  float edge = std::numeric_limits<float>::max();
};

// Slides have a coloured bar along the lower edge of the paper, of one piece or several. Returns its top.
std::optional<float> FindFootBar(std::span<const Neighbour> neighbours, const CJXQ_Matrix& from_page,
                                 const CJXQ_FloatRect& paper);

// What lies around a text or table, in its axes: where all would be if that had not grown.
struct Surroundings {
  CJXQ_FloatRect text;
  std::vector<CJXQ_FloatRect> rects;     // of the neighbours that follow no other one
  std::vector<pdf::PathEdges> edges;     // of those that are paths
  std::vector<CJXQ_FloatRect> drawings;  // the paths that are more than rules and frames
  std::vector<size_t> unseen_grounds;    // white ones behind most of the page, which nobody sees
  std::vector<size_t> picture_sides;     // narrow pictures, as some producers draw frames with them
  size_t text_count = 0;                 // of the first neighbours
  Floors floors;
  float line_height = kAnyHeight;
};

inline std::span<const CJXQ_FloatRect> TextsOf(const Surroundings& around) {
  return std::span(around.rects).first(around.text_count);
}

// Whether something reaches from the end of the paper beyond the foot: a ground or ornament of the page.
inline bool RisesFromPaperEdge(const CJXQ_FloatRect& rect, const Floors& floors) {
  return rect.bottom < floors.lowest && rect.top > floors.foot;
}

// `text` is the first box of a text or table; the page's box is that on the page. `put_back` changes the box
// and the edges of a neighbour to what they would be if the text had not grown.
Surroundings FindSurroundings(
    std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text, const CJXQ_Matrix& from_page,
    const CJXQ_FloatRect& page,
    base::FunctionRef<void(const Neighbour&, CJXQ_FloatRect&, pdf::PathEdges&)> put_back);

}  // namespace editors
