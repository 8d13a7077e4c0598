/*
 * Checks the geometry behind annotation borders with small shapes whose numbers can be worked out
 * by hand. Line endings and clouds are compared as content text, so those tests also depend on the
 * Brief number format and on the order of the operators. Arcs, crossings and boxes are compared as
 * numbers, mostly with a tolerance of 0.001.
 */
#include <gmock/gmock.h>

#include "pdf/annot/appearance/arcs.h"
#include "pdf/annot/appearance/clouds.h"
#include "pdf/annot/appearance/line_endings.h"
#include "pdf/core/objects/object.h"
#include "testing/test_document.h"

namespace {

using testing::FloatNear;

// Takes anything with an x and a y, and lets each be off by less than 0.001, as the expected
// values are rounded to a few decimals.
MATCHER_P2(IsAt, x, y, "") { return std::abs(arg.x - x) < 1e-3 && std::abs(arg.y - y) < 1e-3; }

// `from` is the other end of the line and gives the direction. The wings of an open arrow are 5
// long at 20 degrees for a width of 1: 5 cos 20 is 4.698 and 5 sin 20 is 1.71. The reversed arrow
// has its wings beyond the tip. Names are case-sensitive, and a line without length gets no
// ending.
TEST(LineEndings, AreDrawnAtTheTipAndOnlyIfKnown) {
  const struct {
    std::string_view name;
    CJXQ_PointF tip, from;
    float width;
    bool filled;
    std::string_view content;
  } cases[] = {
      {"OpenArrow", {0, 0}, {100, 0}, 1, true, "4.698 1.71 m\n0 0 l\n4.698 -1.71 l\nS\n"},
      {"OpenArrow", {100, 0}, {0, 0}, 1, true, "95.302 1.71 m\n100 0 l\n95.302 -1.71 l\nS\n"},
      // The wings stay apart although the line is nearly level.
      {"OpenArrow", {0, 0}, {100, 0.0001f}, 1, true, "4.698 -1.71 m\n0 0 l\n4.698 1.71 l\nS\n"},
      {"RClosedArrow", {0, 0}, {0, 9}, 1, true, "1.71 -4.698 m\n0 0 l\n-1.71 -4.698 l\nh\nB\n"},
      {"Butt", {0, 0}, {9, 0}, 2, true, "0 2 m\n0 -2 l\nS\n"},
      {"Diamond", {0, 0}, {9, 0}, 2, false, "2 0 m\n0 2 l\n-2 0 l\n0 -2 l\nh\nS\n"},
      {"openarrow", {0, 0}, {9, 0}, 2, true, ""},
      {"Circle", {5, 5}, {5, 5}, 2, true, ""},
  };
  for (const auto& c : cases) {
    pdf::ContentText content(pdf::NumberFormat::Brief);
    AnnotWriteLineEnding(content, c.name, c.tip, c.from, c.width, c.filled);
    EXPECT_EQ(content.text(), c.content) << c.name;
  }
}

// The line is 100 long and 2 wide, so a negative left side tells how far the ending sticks out
// past the tip. For an open arrow that is the point of the mitre, 1 / sin 20 or 2.9238. An unknown
// name gives the bare line without its width, unlike "None".
TEST(LineEndings, BoxesHoldTheirStrokes) {
  const struct {
    std::string_view name;
    float left, bottom, width, height;
  } cases[] = {
      {"None", 0, -1, 100, 2},
      {"OpenArrow", -2.9238f, -4.3599f, 102.9238f, 8.7198f},
      {"ClosedArrow", -2.9238f, -4.8483f, 102.9238f, 9.6967f},
      {"ROpenArrow", -9.7389f, -4.3599f, 109.7389f, 8.7198f},
      {"RClosedArrow", -10.3969f, -4.8483f, 110.3969f, 9.6967f},
      {"Butt", -1, -2, 101, 4},
      {"Diamond", -3.4142f, -3.4142f, 103.4142f, 6.8284f},
      {"Square", -2.4142f, -2.4142f, 102.4142f, 4.8284f},
      {"Slash", -2.1213f, -2.1213f, 102.1213f, 4.2426f},
      {"Circle", -3, -3, 103, 6},
      {"Star", 0, 0, 100, 0},
  };
  const auto numbers = [](const CJXQ_FloatRect& box) {
    return std::array{box.left, box.bottom, box.Width(), box.Height()};
  };
  for (const auto& c : cases) {
    const bool is_arrow = c.name.ends_with("Arrow");
    EXPECT_THAT(numbers(AnnotLineEndingBox(c.name, {0, 0}, {100, 0}, 2)),
                testing::Pointwise(FloatNear(1e-3f), std::array{c.left, c.bottom, c.width, c.height}))
        << c.name;
    // Only the arrows change when they are reversed: their boxes begin at -15 and so are 115 wide.
    // Their heights stay the same.
    EXPECT_THAT(numbers(AnnotReversedLineEndingBox(c.name, {0, 0}, {100, 0}, 2)),
                testing::Pointwise(FloatNear(1e-3f), std::array{is_arrow ? -15 : c.left, c.bottom,
                                                                is_arrow ? 115 : c.width, c.height}))
        << c.name;
  }
}

TEST(Arcs, RunClockwiseFromTheRight) {
  const CJXQ_FloatRect box{0, 2, 0, 2};
  using testing::ElementsAre;
  // The circle has radius 1 around (1, 1). A positive sweep goes down from (2, 1) to (1, 0), and
  // the first control point is 0.5523 below the start.
  EXPECT_THAT(ArcToBezierPoints(box, 0, 90).points,
              ElementsAre(IsAt(2, 0.4477), IsAt(1.5523, 0), IsAt(1, 0)));
  EXPECT_THAT(ArcToBezierPoints(box, 0, -90).points,
              ElementsAre(IsAt(2, 1.5523), IsAt(1.5523, 2), IsAt(1, 2)));
  // An arc without a sweep still has a start, but no curves.
  EXPECT_THAT(ArcToBezierPoints(box, 45, 0).start, IsAt(1.7071, 0.2929));
  EXPECT_EQ(ArcToBezierPoints(box, 45, 0).points.size(), 0);
  // 400 degrees are cut to a full turn: four curves of three points.
  EXPECT_EQ(ArcToBezierPoints(box, 0, 400).points.size(), 12);
  EXPECT_EQ(ArcToBezierPoints(box, -45, 315).points.size(), 12);  // two whole quarters and two halves

  // Every point that a curve ends at lies on the circle, at the angle asked for.
  for (const float sweep : {-300.0f, -90.0f, 10.0f, 200.0f}) {
    for (const float start : {-725.0f, 0.0f, 33.0f, 90.0f}) {
      const pdf::ArcCurves arc = ArcToBezierPoints(box, start, sweep);
      const float end = base::DegreesToRadians(start + sweep);
      // The sine is subtracted because the angles run clockwise while y points up.
      EXPECT_THAT(arc.points.back(), IsAt(1 + std::cos(end), 1 - std::sin(end))) << start << " " << sweep;
      const pdf::CubicCurve first{arc.start, arc.points[0], arc.points[1], arc.points[2]};
      // The last point of the first half is the middle of the curve. It must lie on the circle
      // too, which the end points alone would not show.
      const CJXQ_PointF middle = SplitBezierSegment(first, 0, 0.5f)[3] - CJXQ_PointF{1, 1};
      EXPECT_NEAR(std::hypot(middle.x, middle.y), 1, 1e-3);
    }
  }
}

TEST(Arcs, ReplaceAPathOnlyWithAnEllipse) {
  CJXQ_PathData path;
  path.MoveTo(7, 7);
  // A box without width fails, and the single point that was there stays.
  EXPECT_FALSE(AppendArcToPath(path, {0, 0, 0, 9}, 0, 90));
  EXPECT_EQ(path.size(), 1);
  EXPECT_TRUE(AppendArcToPath(path, {0, 100, 0, 50}, 0, 360));
  // One start and twelve curve points. There would be 14 if the old point had been kept.
  EXPECT_EQ(path.size(), 13);
  EXPECT_THAT(path.GetPoint(1).position(), IsAt(100, 25 - 0.55228 * 25));
}

TEST(Arcs, SegmentsMeetOnlyWithinBoth) {
  EXPECT_THAT(SegmentIntersection({0, 0}, {10, 0}, {4, -1}, {4, 1})->point, IsAt(4, 0));
  EXPECT_EQ(SegmentIntersection({0, 0}, {10, 0}, {4, -1}, {4, 1})->distance, 4);
  // The first segment ends at 3, short of the crossing at 4 that the longer one reaches.
  EXPECT_FALSE(SegmentIntersection({0, 0}, {3, 0}, {4, -1}, {4, 1}));
  EXPECT_FALSE(SegmentIntersection({0, 0}, {3, 0}, {0, 1}, {3, 1}));
  EXPECT_EQ(LineInterpolateY(1, {0, 0}, {2, 4}), 2);
  EXPECT_EQ(LineInterpolateY(1, {0, 0}, {0, 4}), 0);
  // The base is 4 long, twice the length. The head is 2 / tan 30 or 3.464 high, so it reaches
  // 1.7321 to either side of the centre.
  EXPECT_THAT(ArrowHeadPoints({0, 0}, 2, 30),
              testing::ElementsAre(IsAt(1.7321, 0), IsAt(-1.7321, 2), IsAt(-1.7321, -2)));
}

// Each scallop that is not the first of its edge begins with a new curve and ends with a short one back.
TEST(Clouds, HaveAsManyScallopsAsFitAndLieOutside) {
  // The margin of 2 and a border of 0 give scallops of radius 2.
  const auto cloud = [](std::string_view vertices) {
    const auto polygon =
        test::ParseDictionary("<</BE<</S/C/I 1>>/RD[2 2 2 2]/Vertices[" + std::string(vertices) + "]>>");
    pdf::ContentText content(pdf::NumberFormat::Brief);
    AnnotWritePolygonCloud(content, *polygon, 0);
    return content.text();
  };
  // The last corner is there twice, and the outline still starts at the rear of the first scallop,
  // 2 left of the corner.
  EXPECT_THAT(cloud("0 0 20 0 20 0"), testing::StartsWith("-2 0 m\n-2 1.105 -1.105 2 0 2 c\n"));
  EXPECT_EQ(cloud("0 0 0 20 20 20 20 0"), cloud("0 0 20 0 20 20 0 20")) << "whichever way round";
  EXPECT_LT(cloud("0 0 1e9 0 1e9 1e9").size(), 200) << "endless edges are plain";
}

}  // namespace
