#pragma once

// What has to move when a text or table outgrows its first box, on the bare page or in a table that is drawn
// there.

#include <span>

#include "editors/section/drawn_table.h"
#include "editors/section/room_below/push_down.h"
#include "editors/section/room_below/surroundings.h"

namespace editors {

// `table`, which may be null, surrounds the text. Nothing goes below the `deepest` floor.
PushedDown FindRoomBelow(const Surroundings& around, const DrawnTable* table, float growth,
                         Depth deepest = Depth::PaperEdge);

// How far letters can reach above the text before they touch what stands there.
float FindRoomAbove(const Surroundings& around, const CJXQ_FloatRect& page);

}  // namespace editors
