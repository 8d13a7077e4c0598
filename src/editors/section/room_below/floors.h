#pragma once

// How far down a page its texts may go, in the axes of the text that grows.

#include <limits>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "editors/section/fwd.h"

namespace editors {

// Text goes rather to the paper's edge, but for so much, than over other text.
inline constexpr float kLeastMargin = 4;

// Part of a drawing that stays where it is.
struct FixedRule {
  float left, right, y;
};

// Where texts end on a page, as `FindFloors` sees it. Ask `FloorUnder` how far down something may go.
struct Floors {
  float usual, lowest;      // the margin, and the least one
  float foot = 0;           // single lines that begin below it are the foot of the page
  bool keeps_gaps = false;  // what has to move takes all below along, as far as there is room
  float last_text = 0;      // what begins below it stays then, as the number of a page with a wide margin
  std::vector<FixedRule> frames = {};  // around what stands below, from the lowest; only for that, too
  std::optional<float> bar = {};       // the upper edge of the coloured bar at the foot of a slide
  // Of the paper: before texts cover each other, they go as far down.
  float edge = std::numeric_limits<float>::max();
};

// Texts go deeper where they would cover each other otherwise.
enum class Depth { Margin, LeastMargin, PaperEdge };

struct Floor {
  std::string_view name;
  float y;
};

// Says how far down something on the page may reach: not over a rule below it, nor beyond the `depth`.
Floor FloorUnder(const CJXQ_FloatRect& rect, const Floors& floors, std::span<const FixedRule> rules,
                 Depth depth);

// Returns the floors of a page. What is last there may be its foot.
Floors FindFloors(std::span<const Neighbour> neighbours, const Surroundings& around,
                  const CJXQ_Matrix& from_page, const CJXQ_FloatRect& paper);

// Slides have a coloured bar along the lower edge of the paper, of one piece or several. Returns its top if
// `text` stands above that.
std::optional<float> FindFootBar(std::span<const Neighbour> neighbours, const CJXQ_FloatRect& text,
                                 const CJXQ_Matrix& from_page, const CJXQ_FloatRect& paper);

// Whether something reaches from the end of the paper beyond the foot: a ground or ornament of the page.
inline bool RisesFromPaperEdge(const CJXQ_FloatRect& rect, const Floors& floors) {
  return rect.bottom < floors.lowest && rect.top > floors.foot;
}

}  // namespace editors
