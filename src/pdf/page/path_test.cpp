/*
 * Runs short strings of PDF operators through TestContent and checks the boxes, fills and hits of
 * the paths that come out. The tests walk tables of cases, except for the last, and print the
 * string when a case fails. Boxes are written left, right, bottom, top.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "pdf/page/path_object.h"
#include "testing/test_content.h"

namespace {

using pdf::FillRule;

CJXQPDF_Path PathOf(const std::string& operators) { return test::TestContent(operators + " f").Path(0).path; }

TEST(PathObject, BoxCoversTheStroke) {
  // The line width is 2 unless a case sets it, so plain sides move out by 1. At (10, 10) the arms
  // meet at a right angle and the tip is 1.414 high; at (20, 0) they meet at 45 degrees, which
  // gives 2.414 sideways.
  const std::pair<const char*, CJXQ_FloatRect> cases[] = {
      {"0 0 m 10 0 l S", {-1, 11, -1, 1}},
      {"0 0 m 10 0 l f", {0, 10, 0, 0}},
      {"0 w 9 0 0 9 0 0 cm 0 0 m 1 0 l S", {-0.5, 9.5, -0.5, 0.5}},
      {"0 0 10 10 re S", {-1, 11, -1, 11}},
      {"0 0 m 10 10 l 20 0 l S", {-1, 22.414f, -1, 11.414f}},  // the end counts as joined to the start
      {"1 j 0 0 m 10 10 l 20 0 l S", {-1, 21, -1, 11}},
      {"0 0 m 1 100 l 2 0 l S", {-1, 3, -1, 101}},    // too sharp for a miter
      {"0 1 m -100 0 l 0 -1 l S", {-101, 1, -2, 2}},  // in either sense
      {"0 -1 m -100 0 l 0 1 l S", {-101, 1, -2, 2}},
      {"0 0 m 0 40 10 40 10 0 c S", {-1, 11, -1, 31}},  // the curve, not its control points
  };
  for (const auto& [content, expected] : cases) {
    SCOPED_TRACE(content);
    const CJXQ_FloatRect box = test::TestContent("2 w " + std::string(content))[0].GetPaintedBox();
    // The tolerance is needed: in the sharp case the end at (2, 0) is joined to the start and
    // reaches 3.01, not 3.
    EXPECT_NEAR(box.left, expected.left, 0.02);
    EXPECT_NEAR(box.right, expected.right, 0.02);
    EXPECT_NEAR(box.bottom, expected.bottom, 0.02);
    EXPECT_NEAR(box.top, expected.top, 0.02);
  }
}

TEST(Path, KnowsWhichPointsItFills) {
  struct Case {
    const char* path;
    CJXQ_PointF point;
    bool winding, even_odd;
  };
  // The nested rectangles count 2 or 0 by their sense. The curve's summit is at 30, so 29 and 31
  // lie on either side of it.
  const Case cases[] = {
      {"0 0 10 10 re", {0, 5}, true, true},
      {"0 0 10 10 re", {10, 5}, false, false},
      {"0 0 10 10 re 2 2 6 6 re", {5, 5}, true, false},
      {"0 0 10 10 re 2 8 6 -6 re", {5, 5}, false, false},
      {"0 0 m 10 0 l 0 10 l 50 50 m 60 60 l", {2, 2}, true, true},  // left open
      {"0 0 m 0 40 10 40 10 0 c", {5, 29}, true, true},
      {"0 0 m 0 40 10 40 10 0 c", {5, 31}, false, false},
      {"0 0 m 0 40 10 40 10 0 c", {20, 30}, false, false},  // level with the summit
  };
  for (const Case& c : cases) {
    EXPECT_EQ(PathOf(c.path).PointInFill(c.point, FillRule::Winding), c.winding) << c.path;
    EXPECT_EQ(PathOf(c.path).PointInFill(c.point, FillRule::EvenOdd), c.even_odd) << c.path;
  }
}

TEST(PathObject, BoxByWidthReachesAWholeLineWidthBeyondTheEnds) {
  // With a width of 2 each end moves out by 2. The curve's top of 7 comes from its end at 5, not
  // from its summit.
  const std::pair<const char*, CJXQ_FloatRect> cases[] = {
      {"0 0 m 10 0 l S", {-2, 12, -2, 2}},
      {"0 0 10 20 re S", {-2, 12, -2, 22}},
      {"0 0 m 0 40 10 40 10 5 c S", {-2, 12, -2, 7}},
      {"0 0 10 20 re f", {0, 10, 0, 20}},
  };
  for (const auto& [content, expected] : cases) {
    const test::TestContent page("2 w " + std::string(content));
    page.Path(0).CalcBoundingBoxByWidth();
    EXPECT_EQ(page[0].GetPaintedBox(), expected) << content;
  }
}

TEST(Path, KnowsWhetherItMeetsARectangle) {
  // The paths are written 100 to the left of the rectangle, so a call that ignored the matrix
  // would miss it.
  const CJXQ_Matrix shift{1, 0, 0, 1, 100, 0};
  const CJXQ_FloatRect rect{110, 120, 10, 20};
  struct Case {
    const char* path;
    bool crosses, touches;
  };
  // The short line within touches by its start, and the large rectangle by its filled centre.
  const Case cases[] = {
      {"0 15 m 30 16 l", true, true},
      {"15 0 m 15 30 l", true, true},
      {"0 19 m 19 0 l", false, false},  // past a corner
      {"12 12 m 18 18 l", false, true},
      {"0 0 30 30 re", false, true},
      {"0 12 m 10 18 20 18 30 12 c 30 -50 l 0 -50 l h", true, true},
      {"0 0 m 0 12 30 12 30 0 c", false, false},  // only its control points reach up
  };
  for (const Case& c : cases) {
    EXPECT_EQ(PathOf(c.path).OutlineIntersectsRect(rect, &shift), c.crosses) << c.path;
    EXPECT_EQ(PathOf(c.path).IntersectsRect(rect, FillRule::Winding, &shift), c.touches) << c.path;
  }
}

TEST(Path, CurvesThatAreNoNumbersAreNotHalvedForEver) {
  // NaN fails every ordered comparison, so the halving must stop at the first box; otherwise each
  // of 32 levels could double the calls.
  const CJXQ_Matrix broken{NAN, 0, 0, NAN, 0, 0};
  EXPECT_FALSE(PathOf("0 0 m 0 40 10 40 10 0 c").IntersectsRect({0, 9, 0, 9}, FillRule::Winding, &broken));
}

}  // namespace
