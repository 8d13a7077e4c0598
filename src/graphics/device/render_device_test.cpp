/*
 * Draws on devices in memory and compares the result with areas worked out by geometry, with rows
 * written as characters, or with exact pixel values. The path builders and Pen make the input;
 * Canvas owns a device that starts out as an 8-bit mask, so its bytes can be read as coverage.
 * Cases in a table get a new Canvas each, as what is drawn stays on the device and would add to
 * the next area. The random tests have fixed seeds, so that a failing round can be run again.
 */
#include "graphics/device/render_device.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>
#include <random>
#include <string>

#include "graphics/bitmap/vectors.h"
#include "graphics/raster/path_data.h"
#include "graphics/raster/stroke_style.h"

namespace pdf {
namespace {

// Without the shortcut, DrawPath doesn't snap a lone rectangle to whole pixels, and the coverage
// of its true edges is what gets measured.
constexpr FillMode kWinding = {.rule = FillRule::Winding, .no_rect_shortcut = true};
constexpr FillMode kEvenOdd = {.rule = FillRule::EvenOdd, .no_rect_shortcut = true};
constexpr double kPi = std::numbers::pi;

// Unless `closed` is set the figure stays open: a stroke then has caps at both ends, where a
// closed one has a join.
CJXQ_PathData Polyline(std::initializer_list<CJXQ_PointF> points, bool closed = false) {
  CJXQ_PathData path;
  for (const CJXQ_PointF point : points)
    path.empty() ? path.MoveTo(point.x, point.y) : path.LineTo(point.x, point.y);
  if (closed) path.CloseFigure();
  return path;
}

// The corners are passed on unsorted, so a caller can reverse the direction of a rectangle by
// swapping its x values.
CJXQ_PathData Rects(std::initializer_list<std::array<float, 4>> rects) {
  CJXQ_PathData path;
  for (const auto& [x0, y0, x1, y1] : rects) path.AppendRect(x0, y0, x1, y1);
  return path;
}

CJXQ_PathData Circle(float x, float y, float radius) {
  // With control points at 0.5523 of the radius, a cubic curve follows a quarter of a circle
  // closely.
  const float r = radius, k = 0.5523f * radius;
  CJXQ_PathData path;
  path.MoveTo(x + r, y);
  path.CurveTo(x + r, y + k, x + k, y + r, x, y + r);
  path.CurveTo(x - k, y + r, x - r, y + k, x - r, y);
  path.CurveTo(x - r, y - k, x - k, y - r, x, y - r);
  path.CurveTo(x + k, y - r, x + r, y - k, x + r, y);
  path.CloseFigure();
  return path;
}

// A device that records coverage.
struct Canvas {
  explicit Canvas(int width = 100, int height = 100) { device.Create(width, height, DIB_Mask8); }
  void Fill(const CJXQ_PathData& path, FillMode mode = kWinding) {
    EXPECT_TRUE(device.DrawPath(path, nullptr, nullptr, kOpaqueBlack, {}, mode));
  }
  // With a pen and an opaque stroke colour, DrawPath takes neither its shortcuts for rectangles
  // and two-point lines nor the group branch.
  void Stroke(const CJXQ_PathData& path, const CJXQ_StrokeStyleData& style, const CJXQ_Matrix& matrix = {}) {
    EXPECT_TRUE(device.DrawPath(path, &matrix, &style, {}, kOpaqueBlack, {}));
  }
  int At(int x, int y) const { return AlphaOf(device.GetBitmap().GetPixel(x, y)); }
  // Partly covered pixels count by their fraction, so two half covered ones add up to an area of
  // 1.
  double Area() const {
    double sum = 0;
    for (const uint8_t cover : device.GetBitmap().GetBuffer()) sum += cover;
    return sum / 255;
  }
  // '.' stands for no coverage, '#' for 255 and '+' for anything between, so a row shows where an
  // edge is soft but not how soft.
  std::string Row(int y) const {
    std::string row;
    for (int x = 0; x < device.width(); ++x) row += At(x, y) == 0 ? '.' : At(x, y) == 255 ? '#' : '+';
    return row;
  }

  CJXQ_GeDevice device;
};

CJXQ_StrokeStyleData Pen(float width, LineCap cap = LineCap::Butt, LineJoin join = LineJoin::Miter,
                         float limit = 10) {
  CJXQ_StrokeStyleData style;
  style.line_width = width;
  style.line_cap = cap;
  style.line_join = join;
  style.miter_limit = limit;
  return style;
}

TEST(Fill, CoversTheAreaOfTheShapeThatIsOnTheDevice) {
  struct Case {
    const char* what;
    CJXQ_PathData path;
    FillMode mode;
    double area;
  };
  // Two squares of 1600 that share 400 cover 2800 by winding, and 2400 if the shared part is left
  // out. The diamond has 11250, less four tips of 625 beyond the sides of the device. The far
  // triangle's long edge is y = x / 2, which leaves half of 100 by 50. Full cover takes each pixel
  // that is touched, 10 by 10 here. Aliased, the first rectangle gets 9 columns, while the second
  // covers just 0.3 of each of two columns and must leave nothing.
  const Case cases[] = {
      {"triangle", Polyline({{10.3f, 10}, {90.3f, 10}, {33, 70}}), kWinding, 2400},
      {"flat sliver", Polyline({{0, 10}, {100, 10}, {100, 11.5f}}), kWinding, 75},
      {"circle", Circle(50, 50, 40), kWinding, kPi * 1600},
      {"overlap, winding", Rects({{10, 10, 50, 50}, {30, 30, 70, 70}}), kWinding, 2800},
      {"overlap, even-odd", Rects({{10, 10, 50, 50}, {30, 30, 70, 70}}), kEvenOdd, 2400},
      {"hole by direction", Rects({{10, 10, 50, 50}, {40, 20, 20, 40}}), kWinding, 1200},
      {"cut by all sides", Polyline({{50, -25}, {125, 50}, {50, 125}, {-25, 50}}), kWinding, 8750},
      {"far corners keep the slope", Polyline({{-1e6, -5e5}, {1e6, 5e5}, {1e6, -5e5}}), kWinding, 2500},
      {"beside the device", Polyline({{-50, 10}, {-1, 50}, {-70, 90}}), kWinding, 0},
      {"full cover",
       Rects({{0.9f, 0.9f, 9.1f, 9.1f}}),
       {.rule = FillRule::Winding, .full_cover = true, .no_rect_shortcut = true},
       100},
      {"aliased",
       Rects({{0.6f, 0, 9.6f, 10}, {20.7f, 0, 21.3f, 10}}),
       {.rule = FillRule::Winding, .aliased = true},
       90},
  };
  for (const Case& c : cases) {
    Canvas canvas;
    canvas.Fill(c.path, c.mode);
    // The tolerance shrinks with the area: 9.6 pixels for the triangle of 2400, but none for the
    // shape beside the device, which may not leave a trace.
    EXPECT_NEAR(canvas.Area(), c.area, c.area * 0.004) << c.what;
  }
}

TEST(Fill, MatchesPointSamplingOfRandomTriangles) {
  std::mt19937 random(1);
  // The range goes 20 beyond the canvas on each side, so that many triangles are cut by its edges.
  std::uniform_real_distribution<float> coordinate(-20, 60);
  for (int round = 0; round < 30; ++round) {
    CJXQ_PointF corners[3];
    for (CJXQ_PointF& corner : corners) corner = {coordinate(random), coordinate(random)};
    // Counts the edges that have the point on one given side. All three or none means inside, so
    // the triangle may run either way round.
    const auto is_inside = [&](CJXQ_PointF point) {
      int sides = 0;
      for (int i = 0; i < 3; ++i) {
        const CJXQ_PointF edge = corners[(i + 1) % 3] - corners[i], to = point - corners[i];
        sides += edge.x * to.y > edge.y * to.x;
      }
      return sides % 3 == 0;
    };
    Canvas canvas(40, 40);
    canvas.Fill(Polyline({corners[0], corners[1], corners[2]}));
    for (int pixel = 0; pixel < 40 * 40; ++pixel) {
      const int x = pixel % 40, y = pixel / 40;
      // Each of the 256 samples has its own column and its own row within the pixel: 99 is odd, so
      // i * 99 % 256 takes each value once. The hits therefore run from 0 to 256 and can be
      // compared with a coverage of 0 to 255.
      int hits = 0;
      for (int i = 0; i < 256; ++i)
        hits += is_inside({x + (i + 0.5f) / 256, y + (i * 99 % 256 + 0.5f) / 256});
      ASSERT_NEAR(canvas.At(x, y), hits, 7) << "round " << round << " at " << x << ", " << y;
    }
  }
}

TEST(Fill, ReachesTheLastColumnOfAVeryWideDevice) {
  // The width is more than 16 bits can count. The slanted edge falls by 2 over 70000 columns: at
  // the last column it is below row 0, and at 52500 it has reached 1.5, which covers half of row
  // 1.
  Canvas canvas(70000, 2);
  canvas.Fill(Polyline({{0, 0}, {70000, 0}, {70000, 2}}));
  EXPECT_EQ(canvas.At(69999, 0), 255);
  EXPECT_NEAR(canvas.At(52500, 1), 128, 2);
}

TEST(Fill, SnapsRectanglesAndShowsWhatHasNoArea) {
  // The first six are single rectangles and go through the snapping: 1.5 to 4.4 and 1.7 to 4.6 are
  // both three pixels wide, though each touches four. The others have no area. Two points make a
  // hairline; the path with three points goes up and back at full strength; the last must show,
  // but weaker than 255.
  const std::pair<CJXQ_PathData, const char*> cases[] = {
      {Rects({{2.3f, 0, 2.7f, 3}}), "..#....."},
      {Rects({{2, 0, 2, 3}}), "..#....."},
      {Rects({{1.2f, 0, 4.9f, 3}}), ".####..."},
      {Rects({{1.5f, 0, 4.4f, 3}}), ".###...."},
      {Rects({{1.7f, 0, 4.6f, 3}}), "..###..."},
      {Rects({{-1e30f, 0, 1e30f, 3}}), "########"},
      {Polyline({{1, 1.5f}, {5, 1.5f}}), ".####..."},
      {Polyline({{3.2f, 0}, {3.2f, 3}, {3.2f, 0}}), "...#...."},
      {Polyline({{0, 1.5f}, {2, 1.5f}, {4, 1.5f}, {2, 1.5f}, {0, 1.5f}}), "++++...."},
  };
  for (const auto& [path, row] : cases) {
    Canvas canvas(8, 3);
    // Here the mode leaves the rectangle shortcut on, unlike kWinding.
    canvas.Fill(path, {.rule = FillRule::Winding});
    EXPECT_EQ(canvas.Row(1), row);
  }
}

TEST(Stroke, CoversTheAreaThatThePenSweeps) {
  // Its length is 60, so a pen of 10 covers 600. Square caps add 5 at each end, and round ones two
  // halves of a circle of radius 5.
  const CJXQ_PathData line = Polyline({{20, 50}, {80, 50}});
  // Under a pen of 20 each leg covers 1000, and they share 100 on the inside of the corner, which
  // leaves 1900. The join adds to that: 100 for a miter, half as much for a bevel, and a quarter
  // of a circle of radius 10, or 25 pi, for a round one.
  const CJXQ_PathData corner = Polyline({{20, 20}, {70, 20}, {70, 70}});
  struct Case {
    const char* what;
    CJXQ_PathData path;
    CJXQ_StrokeStyleData style;
    double area;
    // Comes last and has a default, so that a case can leave it out.
    CJXQ_Matrix matrix{};
  };
  // A miter at a right angle reaches 1.414 times the pen's width, so limits of 1.42 and 1.41 lie
  // just on either side of it. In the square of 4 the pen leaves no hole, and the whole outline of
  // 24 by 24 is covered. A dot made of a single line is expected to have 20 more than the circle,
  // as much as one pixel of length adds under this pen. The stretched pen is 4 * 3 wide and 30 * 2
  // long.
  const Case cases[] = {
      {"butt", line, Pen(10), 600},
      {"square", line, Pen(10, LineCap::Square), 700},
      {"round", line, Pen(10, LineCap::Round), 600 + 25 * kPi},
      {"no width is one pixel", line, Pen(0), 60},
      {"thin is one pixel", line, Pen(0.3f), 60},
      {"miter", corner, Pen(20), 2000},
      {"miter just within its limit", corner, Pen(20, LineCap::Butt, LineJoin::Miter, 1.42f), 2000},
      {"miter beyond its limit", corner, Pen(20, LineCap::Butt, LineJoin::Miter, 1.41f), 1950},
      {"bevel", corner, Pen(20, LineCap::Butt, LineJoin::Bevel), 1950},
      {"round join", corner, Pen(20, LineCap::Butt, LineJoin::Round), 1900 + 25 * kPi},
      {"turning back", Polyline({{20, 50}, {80, 50}, {50, 50}}), Pen(10, LineCap::Butt, LineJoin::Round),
       600 + 12.5 * kPi},
      {"repeated point", Polyline({{20, 50}, {20, 50}, {80, 50}}), Pen(10), 600},
      {"closed", Rects({{20, 20, 80, 80}}), Pen(10), 2400},
      {"wider than the figure", Rects({{48, 48, 52, 52}}), Pen(20), 576},
      {"ring", Circle(50, 50, 30), Pen(10), 600 * kPi},
      {"dot", Polyline({{50, 50}, {50, 50}}), Pen(20, LineCap::Round), 100 * kPi + 20},
      {"dot of several lines", Polyline({{50, 50}, {50, 50}, {50, 50}}), Pen(20, LineCap::Round), 100 * kPi},
      {"no dot without round caps", Polyline({{50, 50}, {50, 50}, {50, 50}}), Pen(20, LineCap::Square), 0},
      {"stretched pen", Polyline({{5, 10}, {5, 40}}), Pen(4), 12 * 60, {3, 0, 0, -2, 10, 100}},
  };
  for (const Case& c : cases) {
    Canvas canvas;
    canvas.Stroke(c.path, c.style, c.matrix);
    EXPECT_NEAR(canvas.Area(), c.area, c.area * 0.01) << c.what;
  }
}

TEST(Stroke, Dashes) {
  struct Case {
    std::vector<float> dashes;
    float phase, start;
    const char* row;
  };
  // A single dash of 3 is also the gap. A phase of 2 leaves 1 of the first dash, and adding a
  // million periods of 4 must not change the row. The line that starts at -3000001 is 1 into its
  // period of 4 when it reaches the device. A gap of 0 gives a solid line, and a dash of 0 must
  // still leave a mark.
  const Case cases[] = {
      {{3}, 0, 0, "###...###..."},
      {{3, 1}, 2, 0, "#.###.###.##"},
      {{1, 1, 3, 2}, 0, 0, "#.###..#.###"},
      {{3, 1}, 4e6f + 2, 0, "#.###.###.##"},
      {{2, 2}, 0, -3e6f - 1, "#..##..##..#"},
      {{0.001f, 0}, 0, 0, "############"},
      {{0, 4}, 0, 0, "+...+...+..."},
  };
  for (const Case& c : cases) {
    CJXQ_StrokeStyleData style;
    style.dashes = c.dashes;
    style.dash_phase = c.phase;
    Canvas canvas(12, 1);
    // The point at x = 5 splits the line in two; the pattern has to run on through it and not
    // start again.
    canvas.Stroke(Polyline({{c.start, 0.5f}, {5, 0.5f}, {12, 0.5f}}), style);
    EXPECT_EQ(canvas.Row(0), c.row);
  }
}

TEST(Stroke, DotsOfAFineLineStayApart) {
  CJXQ_StrokeStyleData style;
  style.line_width = 0.25f;
  style.line_cap = pdf::LineCap::Round;
  const auto area = [&](std::vector<float> dashes) {
    style.dashes = std::move(dashes);
    Canvas canvas(100, 3);
    canvas.Stroke(Polyline({{0, 1.5f}, {100, 1.5f}}), style);
    return canvas.Area();
  };
  // Round dots one pixel across, 1.4 apart, would cover some 56 percent of what the solid line
  // does. Wanted are 20 to 30 percent, around the pen's width of 0.25.
  EXPECT_NEAR(area({0, 1.4f}), 0.25f * area({}), 0.05f * area({}));
}

TEST(Clip, MasksMultiplyAndAreRestored) {
  Canvas canvas(8, 4);
  CJXQ_GeDevice& device = canvas.device;
  // The left edge halves the coverage of column 2. The fifth point lies on that edge and doesn't
  // change the shape.
  const CJXQ_PathData from_half = Polyline({{2.5f, 0}, {7, 0}, {7, 4}, {2.5f, 4}, {2.5f, 2}});
  device.ClipToFilledPath(from_half, nullptr, kWinding);
  device.SaveState();
  // Reaches from y = 0.5 to 3, so row 0 is half covered while rows 1 and 2 are full. The rectangle
  // that follows then takes away row 2.
  device.ClipToStrokedPath(Polyline({{0, 1.75f}, {8, 1.75f}}), nullptr, Pen(2.5f));
  device.SetClipRect({0, 0, 5, 2});
  canvas.Fill(Rects({{0, 0, 8, 4}}));
  EXPECT_EQ(canvas.Row(1), "..+##...");
  EXPECT_EQ(canvas.Row(2), "........");
  // Half from the path's left edge times half from the stroke's upper edge: a quarter of 255.
  EXPECT_NEAR(canvas.At(2, 0), 64, 1);

  // The first pass keeps the saved state, so the second can restore it once more, and then gives
  // it up. Emptying the clip each time makes sure that the restoring brings it back.
  for (const bool keep_saved : {true, false}) {
    device.SetClipRect({});
    device.RestoreState(keep_saved);
    EXPECT_EQ(device.GetClipBox().left, 2);
  }
  // The clip from the stroke ended at y = 3, so that row 3 can be painted shows that it is gone,
  // while the soft edge of the saved clip remains.
  device.FillRect({0, 3, 8, 4}, kOpaqueBlack);
  EXPECT_EQ(canvas.Row(3), "..+####.");
  // The saved state has been used up by now; a further call is expected to open the whole device.
  device.RestoreState();
  EXPECT_EQ(device.GetClipBox(), (CJXQ_IntRect{0, 0, 8, 4}));
}

TEST(Device, ATransparentStrokeReplacesItsFillOnlyInAGroup) {
  for (const bool group : {false, true}) {
    CJXQ_GeDevice device;
    ASSERT_TRUE(device.Create(20, 20, DIB_Rgb24));
    device.GetBitmap().Clear(kOpaqueWhite);
    const CJXQ_StrokeStyleData pen = Pen(4);
    // The stroke reaches 2 pixels to either side of the outline. At (2, 2) it lies on white, at
    // (5, 10) on the red fill, and (10, 10) is fill alone. In a group the first two must look the
    // same, as if there were no red beneath the stroke.
    device.DrawPath(Rects({{4, 4, 16, 16}}), nullptr, &pen, 0xFFFF0000, 0x800000FF,
                    {.rule = FillRule::Winding, .group = group});
    EXPECT_EQ(device.GetBitmap().GetPixel(2, 2), 0xFF7F7FFF);
    EXPECT_EQ(device.GetBitmap().GetPixel(5, 10), group ? 0xFF7F7FFF : 0xFF7F0080);
    EXPECT_EQ(device.GetBitmap().GetPixel(10, 10), 0xFFFF0000);
  }
}

TEST(Device, ATransparentStrokeReplacesItsFillInInksToo) {
  const PaintColor cyan = PaintColor::FromCmyk(0xFF000000, 255), half_black = PaintColor::FromCmyk(255, 128);
  const CJXQ_StrokeStyleData pen = Pen(4);
  for (const DIBFormat format : {DIB_Cmyk32, DIB_Cmyk32A}) {
    CJXQ_GeDevice device;
    ASSERT_TRUE(device.Create(20, 20, format));
    device.DrawPath(Rects({{4, 4, 16, 16}}), nullptr, &pen, cyan, half_black,
                    {.rule = FillRule::Winding, .group = true});
    // Reads the four ink bytes of a pixel in row 10 as one number, with cyan in the lowest byte
    // and black in the highest, the reverse of the order FromCmyk takes.
    const auto inks_at = [&](int x) { return Load(device.GetBitmap().RowAt(10) + 4 * x); };
    EXPECT_EQ(inks_at(2), 0x80000000);
    // Inside the fill, yet no cyan may be left under the half black.
    EXPECT_EQ(inks_at(5), 0x80000000);
    EXPECT_EQ(inks_at(10), 0x000000FF);
  }
}

TEST(Device, ReadsAndBlendsThroughToItsBackdrop) {
  const auto backdrop = CJXQ_DIBitmap::Make(4, 4, DIB_Rgb32), picture = CJXQ_DIBitmap::Make(2, 2, DIB_Rgb24);
  backdrop->Clear(0xFFFFFF00);
  picture->Clear(0xFF00FFFF);
  CJXQ_GeDevice device;
  // Yellow multiplied by cyan gives green, which can only come about if the blending sees the
  // backdrop, as the device itself has nothing drawn on it yet.
  ASSERT_TRUE(device.Create(4, 4, DIB_Argb32, {.backdrop = backdrop.get()}));
  ASSERT_TRUE(device.DrawBitmapWithBlend(*picture, 1, 1, BlendType::Multiply));
  // The picture is reused for the result: its (0, 0) is the device's (2, 2), which was drawn on,
  // and its (1, 1) is (3, 3), where the backdrop shows alone.
  ASSERT_TRUE(device.ReadBitmap(*picture, 2, 2));
  EXPECT_EQ(picture->GetPixel(0, 0), 0xFF00FF00);
  EXPECT_EQ(picture->GetPixel(1, 1), 0xFFFFFF00);
}

TEST(Device, PaintsMasksAndBitsWithinItsClip) {
  const auto glyph = CJXQ_DIBitmap::Make(6, 1, DIB_Mask8);
  glyph->Clear(kOpaqueBlack);
  glyph->SetPixel(4, 0, 0);
  Canvas canvas(12, 1);
  canvas.device.SetClipRect({1, 0, 11, 1});
  // The first mask starts left of the clip and has its empty pixel at x = 2, the second runs past
  // the right end of the clip, and the third lies below the only row.
  const PlacedMask glyphs[] = {{glyph.get(), -2, 0}, {glyph.get(), 8, 0}, {glyph.get(), 4, 1}};
  canvas.device.DrawMasks(glyphs, kOpaqueBlack);
  EXPECT_EQ(canvas.Row(0), ".#.#....###.");

  // Creating the device anew changes its size and format. The path then goes through the filling
  // of shapes and the rectangle through FillRect, and both must stop at the clip, from 3 to 19.
  ASSERT_TRUE(canvas.device.Create(20, 1, DIB_Mask1));
  canvas.device.SetClipRect({3, 0, 19, 1});
  canvas.device.DrawPath(Rects({{0, 0, 5, 1}}), nullptr, nullptr, kOpaqueWhite, {}, kWinding);
  canvas.device.FillRect({7, 0, 30, 1}, kOpaqueWhite);
  EXPECT_EQ(canvas.Row(0), "...##..############.");
}

// Above all for the sanitizers.
TEST(Device, HostileNumbersStayInsideTheClip) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  // The order matters: `number` mostly picks from the first eight, which are ordinary. Among the
  // rest are values too large for an int, and some whose sums exceed what a float can hold.
  const float numbers[] = {0,         1,          -1,           0.5f,  7,      20,      33,    -15,
                           1e-9f,     1e-42f,     3e4f,         -3e6f, 2.2e9f, -2.2e9f, 3e38f, -3e38f,
                           kInfinity, -kInfinity, std::nanf("")};
  const int integers[] = {
      0, 1, -1, 9, 30, -20, 1 << 30, std::numeric_limits<int>::max(), std::numeric_limits<int>::min()};
  const DIBFormat formats[] = {DIB_Pal1,  DIB_Mask1,  DIB_Mask8,  DIB_Pal8,   DIB_Pal8A,   DIB_Rgb24,
                               DIB_Rgb32, DIB_Rgb24A, DIB_Argb32, DIB_Cmyk32, DIB_Cmyk32A, DIB_CmykPal8};
  std::mt19937 random(2);
  const auto any = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
  // One draw in four uses the whole list, so about one number in seven is extreme and many shapes
  // still get drawn.
  const auto number = [&] { return numbers[random() % (random() % 4 == 0 ? std::size(numbers) : 8)]; };
  const auto coin = [&] { return random() % 2 == 0; };

  for (int round = 0; round < 1500; ++round) {
    CJXQ_GeDevice device;
    ASSERT_TRUE(device.Create(32, 32, any(formats), {.rgb_order = coin()}));
    // Row 0 is left out of the clip and serves as the detector: any byte in it that is not 0 at
    // the end of a round was written outside.
    device.SetClipRect({0, 1, 32, 32});
    const CJXQ_Matrix matrix = {number(), coin() ? 0 : number(), coin() ? 0 : number(), number(), number(),
                                number()};
    CJXQ_PathData path = coin() ? Rects({{number(), number(), number(), number()}}) : CJXQ_PathData();
    for (int i = random() % 7; i > 0; --i) {
      // The kinds 2, 4 and 6 come in random order, so the path need not be well formed.
      path.AppendPoint({number(), number(), static_cast<PointKind>(2 + 2 * (random() % 3)), coin()});
    }
    CJXQ_StrokeStyleData pen = Pen(number(), LineCap(random() % 3), LineJoin(random() % 3), number());
    // A width that is not a number fails the comparison too, and then gets no dashes.
    if (round % 4 == 0 && pen.line_width < 100) pen.dashes = {number(), number(), number()};
    pen.dash_phase = number();
    const FillMode mode = {.rule = FillRule(random() % 3), .group = coin()};
    const BlendType blend = coin() ? BlendType::Normal : BlendType::Hue;
    // The result is not looked at; the call only has to get through such numbers.
    path.GetStrokeBoundingBox(number(), number());
    if (round % 3 == 0) device.ClipToFilledPath(path, coin() ? &matrix : nullptr, mode);
    device.DrawPath(path, coin() ? &matrix : nullptr, coin() ? &pen : nullptr, kOpaqueWhite, 0x80FFFFFF, mode,
                    blend);

    const auto picture = CJXQ_DIBitmap::Make(1 + random() % 40, 1 + random() % 40, any(formats));
    if (coin()) picture->BuildPalette();
    const ScaleOptions scaling = {.quick = round % 5 == 0, .bicubic = coin()};
    if (const auto job = device.StartTransformedBitmap(*picture, 200, kOpaqueWhite, matrix, scaling, blend)) {
      // Without a pause the job has to finish in this one call, and false says that no work
      // remains.
      EXPECT_FALSE(device.ContinueTransformedBitmap(*job, nullptr));
    }
    device.DrawStretchedBitmap(*picture, any(integers), any(integers), any(integers), any(integers), {},
                               scaling);
    device.DrawBitmap(*picture, any(integers), any(integers));
    device.FillRect({any(integers), any(integers), any(integers), any(integers)}, kOpaqueWhite);
    device.ReadBitmap(*picture, any(integers), any(integers));
    for (const uint8_t byte : device.GetBitmap().GetScanline(0)) ASSERT_EQ(byte, 0) << "round " << round;
  }
}

}  // namespace
}  // namespace pdf
