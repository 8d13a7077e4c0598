#pragma once

// What stands between two text objects: nothing, a space, or the end of a line.

#include <cstdint>
#include <optional>

#include "base/axis.h"
#include "pdf/text/measured_text.h"

namespace pdf {

enum class GapInsert : uint8_t { None = 0, Space = 1, LineBreak = 2, Hyphen = 3 };

struct TextGap {
  const MeasuredText& previous;
  const MeasuredText& next;
  CJXQ_FloatRect line_box;  // around the line so far
  std::optional<base::Axis> page_flow;
  bool follows_join_hyphen = false;
  bool has_space_object = false;  // between the two, and left out
};

// Decides by the geometry of the two objects. `on_one_line` is what the text-box merge has found.
GapInsert DecideGapByGeometry(const TextGap& gap, bool on_one_line);
// Never a space; a new line also wherever the two are not `on_one_line`.
GapInsert DecideGapByLines(const TextGap& gap, bool on_one_line);

// Returns along which axis most lines of the turned page run; nothing if that is not clear.
std::optional<base::Axis> DetectPageFlowDirection(const CJXQPDF_Page& page, const CJXQ_Matrix& turn);

}  // namespace pdf
