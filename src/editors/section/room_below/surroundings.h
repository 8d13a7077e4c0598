#pragma once

// What a page looks like around a text that grows, in the axes of that text: which pictures and grounds
// belong to the page as a whole, where frames are, and how far down texts may go.

#include <span>
#include <utility>
#include <vector>

#include "base/function_ref.h"
#include "base/geometry.h"
#include "editors/section/fwd.h"
#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/floors.h"
#include "pdf/page/path_edges.h"

namespace editors {

// What lies around a text or table, in its axes: where all would be if that had not grown.
struct Surroundings {
  CJXQ_FloatRect text, paper = {};
  std::vector<CJXQ_FloatRect> rects = {};     // of the neighbours that follow no other one
  std::vector<pdf::PathEdges> edges = {};     // of those that are paths
  std::vector<CJXQ_FloatRect> drawings = {};  // the paths that are more than rules and frames
  std::vector<size_t> unseen_grounds = {};    // white ones behind most of the page, which nobody sees
  std::vector<size_t> shared_grounds = {};    // the text stands on them with others
  std::vector<size_t> picture_sides = {};     // narrow pictures, as some producers draw frames with them
  std::vector<std::pair<size_t, size_t>> names = {};  // in drawings, each with a path of its own one
  size_t text_count = 0;                              // of the first neighbours
  Floors floors = {};
  float line_height = kAnyHeight;
};

inline std::span<const CJXQ_FloatRect> TextsOf(const Surroundings& around) {
  return std::span(around.rects).first(around.text_count);
}

// `text` is the first box of a text or table; the page's box is that on the page. `put_back` changes the box
// and the edges of a neighbour to what they would be if the text had not grown.
Surroundings FindSurroundings(
    std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text, const CJXQ_Matrix& from_page,
    const CJXQ_FloatRect& page,
    base::FunctionRef<void(const Neighbour&, CJXQ_FloatRect&, pdf::PathEdges&)> put_back);

}  // namespace editors
