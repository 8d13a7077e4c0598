/*
 * Checks the box helpers against tables of worked cases, and the box grid against a plain search
 * through all pairs. Boxes are written as low x, high x, low y, high y, with y growing upwards.
 * Most tests loop over a table and label each row, so that a failure names its case.
 */
#include "layout/basics/geometry.h"

#include <gtest/gtest.h>

#include <random>

#include "layout/basics/box_grid.h"
#include "layout/basics/turns.h"

namespace layout {
namespace {

using Rect = CJXQDFLR_Rect;

TEST(Rect, TellsNullEmptyAndInvalidApart) {
  struct Case {
    const char* what;
    Rect rect;
    bool null, empty, invalid;
  };
  // An inverted box is empty but not null, a NaN edge makes a box invalid but not empty, and a
  // point is none of the three. In conversion 5e-7 still counts as zero, 1e-6 no longer does.
  const Case cases[] = {
      {"default", {}, true, true, true},
      {"all but zero, converted", Rect::FromFloatRect({0, 0, 0, 5e-7f}), true, true, true},
      {"just not zero, converted", Rect::FromFloatRect({0, 0, 0, 1e-6f}), false, false, false},
      {"inverted", {2, 1, 0, 1}, false, true, true},
      {"one edge missing", {kNaN, 1, 0, 1}, false, false, true},
      {"a point", {1, 1, 0, 0}, false, false, false},
      {"intersection of boxes apart", Rect{0, 1, 0, 1}.Intersection({2, 3, 0, 1}), false, true, true},
      {"intersection with the null box", Rect{0, 1, 0, 1}.Intersection({}), true, true, true},
      {"null box, transformed", Rect{}.Transformed({2, 0, 0, 2, 5, 5}), true, true, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.rect.IsNull(), c.null);
    EXPECT_EQ(c.rect.IsEmpty(), c.empty);
    EXPECT_EQ(c.rect.IsInvalid(), c.invalid);
    // A union passes over exactly the empty boxes; the point, though without area, still stretches
    // the result.
    EXPECT_EQ((Rect{5, 6, 5, 6}.United(c.rect) == Rect{5, 6, 5, 6}), c.empty);
  }
}

TEST(Rect, JudgesOverlaps) {
  struct Case {
    const char* what;
    Rect a, b;
    bool intersects, marginal;
  };
  // Several neighbouring rows straddle a limit: the strips reach 1.9 and 2.1 units into a box 10
  // high, the lines share 9 and 11 units of 100. The T and the cross both share one unit square,
  // so there its place decides.
  const Case cases[] = {
      {"sharing an edge", {0, 10, 0, 10}, {10, 20, 0, 10}, false, true},
      {"a line on an edge", {10, 10, 0, 10}, {10, 20, 0, 10}, true, true},
      {"one inside the other", {0, 100, 0, 100}, {1, 2, 1, 2}, true, false},
      {"narrow strip", {0, 100, 0, 10}, {10, 90, 8.1f, 30}, true, true},
      {"wider strip", {0, 100, 0, 10}, {10, 90, 7.9f, 30}, true, false},
      {"small corner", {0, 10, 0, 10}, {6, 20, 6, 20}, true, true},
      {"large corner", {0, 10, 0, 10}, {5, 20, 5, 20}, true, false},
      {"lines end to end", {0, 100, 0, 1}, {91, 200, 0, 1}, true, true},
      {"lines over each other", {0, 100, 0, 1}, {89, 200, 0, 1}, true, false},
      {"lines in a T", {0, 100, 99, 100}, {50, 51, 0, 100}, true, true},
      {"lines in a cross", {0, 100, 50, 51}, {50, 51, 0, 100}, true, false},
      {"a line along a border", {-20, 50, 9.5f, 10.5f}, {0, 100, 0, 10}, true, true},
      {"a line along the border of a flat box", {-20, 50, 1.5f, 2.5f}, {0, 100, 0, 2}, true, false},
      {"the null box", {0, 10, 0, 10}, {}, false, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    for (const auto& [first, second] : {std::pair(c.a, c.b), std::pair(c.b, c.a)}) {
      EXPECT_EQ(first.Intersects(second), c.intersects);
      EXPECT_EQ(first.OverlapIsMarginal(second), c.marginal);
    }
  }
}

TEST(Rect, NearlyContainsAllowsAShareOrAFewUnits) {
  struct Case {
    Rect outer;
    float ratio;
    bool contains;
  };
  // Starting at 9 covers 91 of 100, enough for 0.9; starting at 11 covers 89 and fails. Across the
  // height of 10, a gap of 2.5 passes although only 75% is covered, and one of 2.6 fails.
  const Case cases[] = {
      {{9, 100, 0, 10}, 0.9f, true},    {{11, 100, 0, 10}, 0.9f, false},  {{9, 100, 0, 10}, 1, true},
      {{0, 100, 2.5f, 10}, 0.9f, true}, {{0, 100, 0, 7.4f}, 0.9f, false}, {{}, 0.1f, false},
  };
  for (const Case& c : cases)
    EXPECT_EQ(c.outer.NearlyContains({0, 100, 0, 10}, c.ratio), c.contains) << &c - cases;
}

TEST(Rect, TellsRulesFromDots) {
  struct Case {
    float length, thickness;
    bool rule, dot;
  };
  const Case cases[] = {
      {100, 6, true, false},  {100, 6.5f, false, false}, {20, 2.5f, true, false}, {20, 2.6f, false, false},
      {8, 1.5f, true, false}, {8, 2, false, false},      {4, 0.5f, true, false},  {1, 0.1f, false, true},
      {5, 5, false, true},    {5.25f, 5, false, false},  {0, 0, false, true},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.length << " by " << c.thickness);
    for (const Axis axis : base::kAxes) {
      const Rect rect = Rect::FromRanges(axis, {0, c.length}, {0, c.thickness});
      EXPECT_EQ(rect.IsRuleLike(), c.rule);
      EXPECT_EQ(rect.IsDotLike(), c.dot);
    }
  }
  // The argument caps the thickness: 2 is over 1.5, although 100 by 6 passes above without it.
  EXPECT_FALSE((Rect{0, 100, 0, 2}.IsRuleLike(1.5f)));
}

TEST(Turns, MatrixAngleSnapsToTheAxes) {
  struct Case {
    CJXQ_Matrix matrix;
    int angle;
  };
  // An off-diagonal of 0.035 is a turn of about 2 degrees and snaps to 0; 0.07 is about 4 and
  // stays. Mirroring in one axis, a singular matrix and NaN all give 0.
  const Case cases[] = {
      {{0, 1, -1, 0}, 90},
      {{0, -1, 1, 0}, 270},
      {{-1, 0, 0, -1}, 180},
      {{1, 0, 0, -1}, 0},
      {{-1, 0, 0, 1}, 0},
      {{-1, 0, -0.3f, -1}, 180},
      {{0.866f, 0.5f, -0.5f, 0.866f}, 30},
      {{0.866f, -0.5f, 0.5f, 0.866f}, 330},
      {{0.9994f, 0.035f, -0.035f, 0.9994f}, 0},
      {{0.9976f, 0.07f, -0.07f, 0.9976f}, 4},
      {{1, 1, 1, 1}, 0},
      {{kNaN, 1, 1, 1}, 0},
  };
  for (const Case& c : cases) EXPECT_EQ(MatrixQuarterTurnAngle(c.matrix), c.angle) << &c - cases;
}

TEST(Turns, ABoxTurnsClockwiseAndSlantedTextComesOutTight) {
  const Rect bar{10, 30, 10, 12};
  // The far corner (30, 12) lies (20, 2) from the pivot; a clockwise quarter turn makes that (2,
  // -20), so it lands on (12, -10).
  EXPECT_EQ(RotatedBBox(bar, {10, 10}, 90), (Rect{10, 12, -10, 10}));
  EXPECT_EQ(RotatedBBox(bar, {10, 10}, -90), bar);

  const CJXQ_Matrix slant{0.8660254f, 0.5f, -0.5f, 0.8660254f, 0, 0};
  // The page box of the slanted bar is about 18.3 by 11.7. Turning that box alone would give some
  // 21.7 by 19.3, so the matrix and the untransformed bar are needed to get back to 20 by 2.
  const Rect levelled = RotatedBBox(bar.Transformed(slant), {0, 0}, slant, bar, 30);
  for (const Side side : base::kSides) EXPECT_NEAR(levelled.Edge(side), bar.Edge(side), 1e-4);
}

TEST(BoxGrid, FindsWhatTryingAllPairsFinds) {
  for (const int size : {12, 150}) {  // the latter lie on each other in heaps
    std::mt19937 random(1);
    const auto up_to = [&](int limit) { return static_cast<float>(random() % limit); };
    // The fixed seed repeats the same boxes in each run. Null, inverted, huge and infinite boxes
    // come first, as they fit no ordinary cell.
    std::vector<Rect> boxes{{}, {5, 4, 0, 9}, {0, 500, 0, 500}, {-INFINITY, INFINITY, 7, 7}};
    while (boxes.size() < 2500) {
      const float x = up_to(500), y = up_to(500);
      boxes.push_back({x, x + up_to(boxes.size() % 50 ? size : 400), y, y + up_to(size)});
    }

    const BoxGrid grid(boxes);
    std::vector<std::pair<int, int>> found, expected;
    for (int a = 0; a < std::ssize(boxes); ++a) {
      for (const int b : grid.Meeting(boxes[a])) {
        // Leaves out the box itself and counts each pair once. The comparison below also needs the
        // grid to answer in ascending order and without duplicates.
        if (b > a) found.emplace_back(a, b);
      }
      for (int b = a + 1; b < std::ssize(boxes); ++b) {
        if (boxes[a].Meets(boxes[b])) expected.emplace_back(a, b);
      }
    }
    EXPECT_TRUE(found == expected);
  }

  BoxGrid small({0, 10, 0, 10}, 100);
  // A box far outside the area given to the constructor must still be found, here by a query that
  // only touches it at x = -40.
  small.Add({-50, -40, 900, 910});
  EXPECT_EQ(small.Meeting({-40, -30, 905, 906}), std::vector{0});
}

}  // namespace
}  // namespace layout
