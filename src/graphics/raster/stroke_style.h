#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace pdf {

// The numbers are those of the operators "J" and "j".
enum class LineCap : uint8_t { Butt = 0, Round = 1, Square = 2 };
enum class LineJoin : uint8_t { Miter = 0, Round = 1, Bevel = 2 };

}  // namespace pdf

// How a path is stroked. Lengths are in user units.
struct CJXQ_StrokeStyleData {
  bool operator==(const CJXQ_StrokeStyleData&) const = default;

  float line_width = 1.0f;  // 0 is the thinnest line that the device can draw
  float miter_limit = 10.0f;
  pdf::LineCap line_cap = pdf::LineCap::Butt;
  pdf::LineJoin line_join = pdf::LineJoin::Miter;
  bool dashes_from_graphic_state = false;  // an ExtGState gave the pattern; drawing does not care
  float dash_phase = 0.0f;
  std::vector<float> dashes;  // dash, gap, dash, ...; none for a solid line
};
