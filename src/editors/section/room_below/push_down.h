#pragma once

// How far what follows a text has to move when that grows.

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "editors/section/drawn_table.h"
#include "editors/section/room_below/box_relations.h"
#include "editors/section/room_below/floors.h"

namespace editors {

// Why things have moved as they have, for tests and for whoever debugs an edit.
struct Reasons {
  std::string_view way = {};             // to make room, as named in push_down.cpp; empty if none was enough
  std::optional<Floor> floor = {};       // the last one that the ways tried before would have crossed
  std::optional<DrawnTable> table = {};  // whose row has grown
};

struct PushedDown {
  std::vector<float> distances;    // one for each neighbour, 0 for those that stay
  bool has_room = true;            // else text covers what follows it
  float missing = 0;               // by so much what follows could not move
  bool keeps_gaps = false;         // or most of them: the page has room
  std::vector<size_t> sides = {};  // upright rules, of which only the lower ends move
  Reasons why = {};
};

// `text` is a box that its text has outgrown at the bottom by `growth`; `neighbours` are the boxes of all
// else on the page, of which the first `text_count` are texts. Nothing is pushed over one of the `rules`,
// which go from the lowest upwards, or below the margin; if there is no room otherwise, down to the `deepest`
// floor. White space gives way before more is moved. Labels go with the text beside them; `line_height` is
// that of the text, if known.
PushedDown PushDown(const CJXQ_FloatRect& text, float growth, std::span<const CJXQ_FloatRect> neighbours,
                    size_t text_count, std::span<const FixedRule> rules, const Floors& floors,
                    float line_height = kAnyHeight, Depth deepest = Depth::PaperEdge);

}  // namespace editors
