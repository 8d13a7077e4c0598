#pragma once

// Lines go through a proposal when other rules may still speak against them: a strip proposes, and when all
// of it has been looked at, what fits in is committed.

#include "layout/generators/tables/fill/border_fill_generator.h"

namespace layout {

inline void Propose(Fill& fill, Axis axis, float page_position, CJXQDFLR_IntRange span,
                    std::string_view rule) {
  fill.proposals[axis].push_back({page_position, span, rule});
}
// Turns all proposals into lines, but for those that lie outside the picture, or where a line is known to lie
// elsewhere.
void CommitSeparators(Fill& fill);

// Marks a part as done: it needs no more lines along the axis. Always true, for rules that claim a strip.
bool Finish(Fill& fill, Axis axis, const PixelRect& box);
inline bool Finish(Fill& fill, Axis axis, const Area& area) { return Finish(fill, axis, area.box()); }
bool IsStripUnfinished(const Fill& fill, Axis axis, const PixelRect& box);
// Returns whether no rows have been found from columns that begin where the strip does.
bool IsStripStartUnmarked(const Fill& fill, const PixelRect& box);

}  // namespace layout
