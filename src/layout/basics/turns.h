#pragma once

// Angles of matrices, and boxes turned by them. Angles are whole degrees.

#include <optional>
#include <vector>

#include "layout/basics/geometry.h"
#include "pdf/page/upright_matrix.h"

namespace layout {

// Returns where the x axis points, counter-clockwise, 0 to 359. A singular matrix gives 0.
int MatrixRotationAngle(const CJXQ_Matrix& matrix);

// The same, but 0, 90, 180 or 270 for text within three degrees of an axis. Mirrored text counts as upright.
int MatrixQuarterTurnAngle(const CJXQ_Matrix& matrix);

using pdf::UprightPageMatrix;

// ---- Text that lies a little askew, as in scans. Here angles are exact, and counter-clockwise.

inline constexpr int kMaxAskew = 5;  // degrees

// Returns by how much text misses an upright or a quarter turn; 0 for mirrored text.
float DegreesAskew(const CJXQ_Matrix& matrix);

struct AskewText {
  float degrees;
  int characters;
};
// The angle that nearly all texts have in common; 0 if there is none, or hardly one. A few words at another
// angle, such as a stamp, do not count.
float CommonDegreesAskew(std::vector<AskewText> texts);

// A request to read an element's box turned clockwise, so that slanted text can be judged as if it were
// level.
struct ElementRectRotation {
  int angle = 0;
  std::optional<CJXQDFLR_Point> centre = std::nullopt;  // without one, each page object turns about its own
};

// The box around `object_rect`, placed by `matrix` and then turned clockwise about `centre`. Turning the
// object rather than its page box keeps slanted text tight. Angles outside 1 to 359 give `page_rect`.
CJXQDFLR_Rect RotatedBBox(const CJXQDFLR_Rect& page_rect, CJXQDFLR_Point centre, const CJXQ_Matrix& matrix,
                          const CJXQDFLR_Rect& object_rect, int angle);

inline CJXQDFLR_Rect RotatedBBox(const CJXQDFLR_Rect& rect, CJXQDFLR_Point centre, int angle) {
  return RotatedBBox(rect, centre, {}, rect, angle);
}

}  // namespace layout
