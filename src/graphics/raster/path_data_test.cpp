/*
 * Checks the rectangle tests, the stroke box and the search for areas of no width, with small
 * outlines whose results can be worked out by hand. Polyline builds nearly all of them, as a move
 * followed by lines.
 */
#include "graphics/raster/path_data.h"

#include <gtest/gtest.h>

namespace pdf {
namespace {

CJXQ_PathData Polyline(std::initializer_list<CJXQ_PointF> points, bool closed = false) {
  CJXQ_PathData path;
  for (const CJXQ_PointF point : points)
    path.empty() ? path.MoveTo(point.x, point.y) : path.LineTo(point.x, point.y);
  if (closed) path.CloseFigure();
  return path;
}

TEST(PathData, KnowsRectangles) {
  // The second matrix takes (x, y) to (x - y, x + y), which turns and also enlarges. The diamond's
  // corners (5, -5), (15, 5) and (10, 10) become (10, 0), (10, 20) and (0, 20).
  const CJXQ_Matrix identity, eighth_turn = {1, 1, -1, 1, 0, 0};
  const CJXQ_PathData diamond = Polyline({{0, 0}, {5, -5}, {15, 5}, {10, 10}, {0, 0}});
  const CJXQ_PathData open = Polyline({{0, 0}, {0, 20}, {10, 20}, {10, 0}});
  struct Case {
    const char* what;
    CJXQ_PathData path;
    const CJXQ_Matrix* matrix;
    bool is_rect;
  };
  const Case cases[] = {
      {"closed by a line", Polyline({{10, 20}, {0, 20}, {0, 0}, {10, 0}, {10, 20}}), nullptr, true},
      {"closed by a mark", Polyline({{0, 0}, {0, 20}, {10, 20}, {10, 0}}, true), nullptr, true},
      {"open", open, nullptr, false},
      {"open, under a matrix", open, &identity, true},
      {"ends elsewhere", Polyline({{0, 0}, {0, 20}, {10, 20}, {10, 0}, {1, 0}}), nullptr, false},
      {"slanted last side", Polyline({{0, 0}, {0, 20}, {10, 20}, {10, 5}}, true), &identity, false},
      {"diamond", diamond, nullptr, false},
      {"diamond turned upright", diamond, &eighth_turn, true},
  };
  for (const Case& c : cases) {
    // All the outlines that count are the same rectangle, so one expected value serves every case.
    const std::optional<CJXQ_FloatRect> expected = CJXQ_FloatRect::FromCorners(0, 0, 10, 20);
    EXPECT_EQ(c.path.IsRectTransformed(c.matrix), c.is_rect ? expected : std::nullopt) << c.what;
  }
}

TEST(PathData, StrokeBoxHoldsCapsAndMiters) {
  const CJXQ_FloatRect roof = Polyline({{0, 0}, {30, 40}, {60, 0}}).GetStrokeBoundingBox(5, 10);
  // The legs have the direction (0.6, 0.8). The cap at (0, 0) goes 5 back to (-3, -4), and its
  // corners lie at (1, -7) and (-7, -1), which give the left and bottom sides.
  EXPECT_NEAR(roof.left, -7, 0.001);
  EXPECT_NEAR(roof.right, 67, 0.001);
  EXPECT_NEAR(roof.bottom, -7, 0.001);
  // The miter's tip is straight above the joint, where an edge moved sideways by 5 rises by 5 /
  // 0.6.
  EXPECT_NEAR(roof.top, 40 + 5 / 0.6, 0.001);

  CJXQ_PathData rect;
  EXPECT_TRUE(rect.GetStrokeBoundingBox(2, 10).IsEmpty());
  rect.AppendRect(0, 0, 10, 20);
  // The box grows by the whole line width on each side, not by half of it.
  EXPECT_EQ(rect.GetStrokeBoundingBox(2, 10), CJXQ_FloatRect::FromCorners(-2, -2, 12, 22));
}

TEST(PathData, FindsSpikesInAFill) {
  const auto spike =
      Polyline({{0, 0}, {10, 0}, {10, 30}, {10, 10}, {0, 10}}, true).GetZeroAreaPath(nullptr, true);
  ASSERT_TRUE(spike);
  EXPECT_EQ(spike->lines, Polyline({{10, 30}, {10, 10}}));
  // The point (10, 5) lies on a side that goes straight on, so nothing turns back there.
  EXPECT_FALSE(Polyline({{0, 0}, {10, 0}, {10, 5}, {10, 10}, {0, 10}}, true).GetZeroAreaPath(nullptr, true));
}

}  // namespace
}  // namespace pdf
