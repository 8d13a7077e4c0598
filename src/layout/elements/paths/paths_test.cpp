/*
 * Checks how paths are listed, measured, grouped, recognised and split, with short PDF content
 * drawn on a test page. Drawing sets up the page and returns its first element, Repeat writes long
 * content from a pattern, and InEveryPlacement runs one check under three matrices in each edition
 * of kEditions. The cases put near misses next to content that is recognised, so that a moved
 * limit shows. The last test asks for survival more than for results.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "layout/elements/element_splitting.h"
#include "layout/elements/path_element.h"
#include "layout/elements/paths/frames.h"
#include "layout/elements/paths/path_shapes.h"
#include "layout/elements/paths/rule_patterns.h"
#include "layout/elements/paths/ruling_pieces.h"
#include "pdf/page/path_object.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// `piece` once for each step, with "@" standing for its x and "#" for the x of the next.
std::string Repeat(int count, float step, std::string_view piece) {
  std::ostringstream content;
  for (int i = 0; i < count; ++i) {
    for (const char c : piece) c == '@' || c == '#' ? content << (i + (c == '#')) * step : content << c;
    content << ' ';
  }
  return content.str();
}

// A page whose first object is a path.
struct Drawing {
  explicit Drawing(const std::string& content, Edition edition = Edition::Full) : page(1200, 1200, edition) {
    page.Draw(content);
  }
  CJXQDFLR_PathElement& Path() { return *AsPathElement(&page.Element(0)); }

  TestPage page;
};

// Boxes are written as left, right, lower and upper edge: a line of width 2 from (10,10) to
// (20,10) is {10, 20, 9, 11}.
void ExpectBox(const CJXQDFLR_Rect& box, const CJXQDFLR_Rect& expected) {
  for (const Side side : base::kSides) EXPECT_NEAR(box.Edge(side), expected.Edge(side), 0.01f);
}

// What a drawing is must not depend on these.
void InEveryPlacement(const std::string& content, auto check) {
  for (const Edition edition : kEditions) {
    // A shift, a quarter turn, and a half turn enlarged by 1.25: (100,0) lands on (400,300),
    // (700,400) and (575,700). The last also scales line widths, so cases must keep clear of
    // limits in page units.
    for (const char* placement : {"1 0 0 1 300 300", "0 1 -1 0 700 300", "-1.25 0 0 -1.25 700 700"}) {
      SCOPED_TRACE(testing::Message() << placement << ", edition " << static_cast<int>(edition));
      Drawing drawing(std::string(placement) + " cm " + content, edition);
      check(drawing);
    }
  }
}

// The point that closes away from the start gives two parts, the second line and the way back from
// (5,5) to (1,1). A closed move is a dot, a lone one nothing.
TEST(PathParts, AreTheLinesThatAreDrawn) {
  using enum pdf::PointKind;
  const struct {
    const char* what;
    std::vector<CJXQ_PathPoint> points;
    std::string_view kinds;  // line, curve, dot, way back
  } cases[] = {
      {"closed at its start", {{1, 1, Move}, {5, 1, Line}, {5, 5, Line}, {1, 1, Line, true}}, "lll"},
      {"closed away from it", {{1, 1, Move}, {5, 1, Line}, {5, 5, Line, true}}, "llw"},
      {"a lone move", {{1, 1, Move}}, ""},
      {"a closed move", {{1, 1, Move, true}}, "d"},
      {"going nowhere", {{1, 1, Move}, {1, 1, Line}, {1, 1, Line}, {2, 2, Move}, {3, 3, Line}}, "dl"},
      {"no move", {{5, 5, Line}}, "l"},
      {"a loop", {{1, 1, Move}, {2, 9, Bezier}, {9, 2, Bezier}, {1, 1, Bezier}}, "c"},
      {"a curve that lacks points", {{1, 1, Move}, {2, 9, Bezier}}, "c"},
  };
  for (const auto& c : cases) {
    std::string kinds;
    // The letters are indexed by the enum's value, so a new or moved PathPart::Kind has to be
    // matched here.
    for (const PathPart& part : ListPathParts(c.points)) kinds += "lcdw"[static_cast<int>(part.kind)];
    EXPECT_EQ(kinds, c.kinds) << c.what;
  }
}

TEST(PathParts, AnExtractDrawsOnlyItsOwnParts) {
  using enum pdf::PointKind;
  const CJXQ_PathPoint triangle[] = {{1, 1, Move}, {5, 1, Line}, {5, 5, Line, true}};
  const std::vector<PathPart> parts = ListPathParts(triangle);
  for (size_t first = 0; first < parts.size(); ++first) {
    for (size_t count = 1; first + count <= parts.size(); ++count) {
      const CJXQ_PathData extract = ExtractPathParts(triangle, PathParts(parts).subspan(first, count));
      std::vector<PathPart> drawn = ListPathParts(extract.points());
      // An extract of the closing part alone ends with a line without length, which is listed as a
      // dot and does not count here.
      std::erase_if(drawn, [](const PathPart& part) { return part.start == part.end; });
      ASSERT_EQ(drawn.size(), count);
      EXPECT_EQ(drawn.front().start, parts[first].start);
      EXPECT_EQ(drawn.back().end, parts[first + count - 1].end);
    }
  }
}

// The filled rectangle ignores its line width. The path with a curve and a line ends at 61, not
// 60, because more than a lone line is widened on every side, butt caps or not. In the last case
// the matrix doubles the clip to 30, which cuts the rectangle of 20 to 80 down to 20 to 30.
TEST(PathElement, BoxFollowsTheStroke) {
  const std::pair<const char*, CJXQDFLR_Rect> cases[] = {
      {"2 w 10 10 m 20 10 l S", {10, 20, 9, 11}},
      {"2 w 1 J 10 10 m 20 10 l S", {9, 21, 9, 11}},
      {"10 w 10 10 m 40 50 l S", {6, 44, 7, 53}},
      {"10 w 10 10 30 5 re f", {10, 40, 10, 15}},
      {"2 w 10 10 m 10 50 30 50 30 10 c S", {9, 31, 9, 41}},
      {"2 w 10 10 m 30 10 l 30 50 10 50 10 10 c h 50 10 m 60 10 l S", {9, 61, 9, 41}},
      {"2 0 0 2 0 0 cm 0 0 15 15 re W n 10 10 30 30 re f", {20, 30, 20, 30}},
  };
  for (const auto& [content, box] : cases) {
    SCOPED_TRACE(content);
    ExpectBox(Drawing(content).Path().GetBBox(), box);
  }
}

// Left as it is, the first line has a box 2.75 high, 1.75 from the slope and 1 from the width.
// With the page's askew angle taken out, the width alone remains.
TEST(PathElement, ARuleThatSlantsWithItsPageIsThinOnceThatIsLevelled) {
  // One degree: 100 units to the right, 1.75 up.
  for (const char* content : {"50 50 m 150 51.75 l S", "50 50 m 90 50.7 l 110 51.05 m 150 51.75 l S"}) {
    SCOPED_TRACE(content);
    Drawing drawing(content);
    drawing.page.context().askew = 1;
    EXPECT_NEAR(drawing.Path().GetBBox().Height(), 1, 0.1f);
    EXPECT_NEAR(drawing.Path().GetBBox().Width(), 100, 1.1f);
  }
}

TEST(PathElement, CountsSegmentsAndShapes) {
  const struct {
    const char* what;
    std::string content;
    int segments, shapes;
  } cases[] = {
      {"a stroke has no shapes", "9 9 20 20 re S", 4, 0},
      {"apart", "9 9 20 20 re 50 9 20 20 re f", 8, 2},
      {"crossing", "9 20 50 2 re 20 9 2 50 re f", 8, 1},
      {"one in the other", "9 9 50 50 re 20 20 5 5 re f", 8, 1},
      {"only the boxes overlap", "9 9 m 99 9 l 9 99 l h 80 80 9 9 re f", 7, 2},
      {"rules of a table, the last not closed",
       "9 9 90 1 re 9 49 90 1 re 9 9 1 40 re 99 9 1 40 re 9 29 m 99 29 l 99 30 l 9 30 l f", 19, 5},
      {"under the bulge of a curve", "9 9 m 9 21 69 21 69 9 c h 23 15.5 1 1 re f", 6, 1},
      {"a bar code", Repeat(60, 2, "@ 9 1 10 re") + "f", 0, 1},
      {"bars too far apart for one", Repeat(60, 9, "@ 9 1 10 re") + "f", 240, 60},
      {"many rules", Repeat(250, 4, "@ 9 m @ 99 l") + "S", 250, 0},
      {"many rules and a curve", Repeat(250, 4, "@ 9 m @ 99 l") + "1 2 3 4 5 6 c S", 0, 1},
      {"many short slanted strokes", Repeat(250, 4, "@ 9 m # 12 l") + "S", 0, 1},
  };
  for (const auto& c : cases) {
    Drawing drawing(c.content);
    const CJXQDFLR_PathElement& path = drawing.Path();
    EXPECT_EQ(path.GetPartCounts().Segments(), c.segments) << c.what;
    EXPECT_EQ(path.GetPartCounts().shapes, c.shapes) << c.what;
  }
}

// 500 rules are 1,000 points: below the limit of 4,500 for a quiet page, above that of 900 for one
// with 70,000.
TEST(PathElement, ACrowdedPageKeepsLargePathsWhole) {
  Drawing drawing(Repeat(500, 2, "@ 9 m @ 99 l") + "S");
  EXPECT_EQ(drawing.Path().GetPartCounts().Segments(), 500);
  drawing.page.context().PerJob<PathShapeCache>().SetPageTotal(70000);
  // The first question left a split path in the cache, so this also shows that a new total drops
  // it.
  EXPECT_EQ(drawing.Path().GetPartCounts().Segments(), 0);
}

// The clip leaves x from 15 to 55, so the strokes at 20, 30, 40 and 50 remain, numbers 2 to 5.
// After the split the numbers still count the object's parts: 5 is the stroke at 50 for the tail
// and nothing for the head.
TEST(PathElement, PiecesAreTrimmedToTheClip) {
  Drawing drawing("15 0 40 200 re W n " + Repeat(8, 10, "@ 9 m @ 99 l") + "S");
  CJXQDFLR_PathElement& head = drawing.Path();
  EXPECT_EQ(head.GetCharIntRange(), (CJXQDFLR_IntRange{2, 6}));
  ExpectBox(head.GetSegmentRect(5), {49.5, 50.5, 9, 99});

  const CJXQDFLR_PathElement& tail = head.SplitOffTail(3);
  ExpectBox(head.GetBBox(), {19.5, 20.5, 9, 99});
  ExpectBox(tail.GetBBox(), {29.5, 50.5, 8.5, 99.5});
  EXPECT_TRUE(head.GetSegmentRect(5).IsNull());
  ExpectBox(tail.GetSegmentRect(5), {49.5, 50.5, 9, 99});
}

// The four answers are joined, so a path that passes for two patterns fails its case. Squares of 2
// with gaps of 2 are dots, with gaps of 1 they are not. The two rejected zigzags have a level
// stretch from 10 to 12, and a valley that reaches down to 1 instead of 0. Dashes of 10 and 30 at
// a tenth of the size equal the 1 and 3 before them.
TEST(RulePatterns, AreToldApart) {
  const std::string zigzag = "0.8 0 0 0.8 0 0 cm 0.2 w 0 0 m 2 2 l ";
  const struct {
    std::string content;
    std::string_view is;
  } cases[] = {
      {"0 0 m 120 0 l S", ""},
      {"0.5 w [1 3] 0 d 0 0 m 120 0 l S", "dotted"},
      {"0.5 w [6 3] 0 d 0 0 m 120 0 l S", "dashed"},
      {"0.1 0 0 0.1 0 0 cm 5 w [10 30] 0 d 0 0 m 1200 0 l S", "dotted"},
      {"[1 3] 0 d 0 0 m 120 90 l S", "diagonal"},
      {"0 0 m 20 1 l S", ""},
      {"0 0 m 5 5 l S", ""},
      {"0 0 m 30 60 90 60 120 90 c S", ""},
      {"0 w " + Repeat(20, 4, "@ 0 2 2 re") + "f", "dotted"},
      {"0 w " + Repeat(20, 3, "@ 0 2 2 re") + "f", ""},
      {"0 w " + Repeat(10, 12, "@ 0 8 1 re") + "f", "dashed"},
      {"0 w " + Repeat(40, 5, "@ 0 m # 0 l") + "S", ""},
      {zigzag + "4 0 l 6 2 l 8 0 l 10 2 l 12 0 l 14 2 l 16 0 l 18 2 l 20 0 l 22 2 l 24 0 l S", "zigzag"},
      {zigzag + "4 0 l 6 2 l 8 0 l 10 2 l 12 2 l 14 0 l 16 2 l 18 0 l 20 2 l 22 0 l 24 2 l S", ""},
      {zigzag + "4 1 l 6 2 l 8 0 l 10 2 l 12 0 l 14 2 l 16 0 l 18 2 l 20 0 l 22 2 l 24 0 l S", ""},
      // Too many curves to be taken apart: judged by their picture.
      {Repeat(70, 4, "@ 0 m @ 0.1 @ 0.3 @ 0.4 c @ 0.5 @ 0.6 @ 0.8 c") + "S", "dotted"},
      {Repeat(70, 4, "@ 0 m @ 0.1 @ 0.3 @ 0.4 c @ 0.5 # 0.5 # 0.4 c") + "S", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.content.substr(0, 60));
    InEveryPlacement(c.content, [&](Drawing& drawing) {
      const CJXQDFLR_PathElement& path = drawing.Path();
      std::string is;
      if (IsDottedRule(path)) is += "dotted";
      if (IsDashedRule(path)) is += "dashed";
      if (IsZigzagRule(path)) is += "zigzag";
      if (IsDiagonalLine(path)) is += "diagonal";
      EXPECT_EQ(is, c.is);
    });
  }
}

// Fifteen hatching strokes, each 20 across and 50 up, are enough and fourteen are not. The slope
// is one unbroken line of 100 steps, each about 2.83 long.
TEST(RulePatterns, DrawingsOfManyStrokesAreNoRules) {
  const struct {
    const char* what;
    std::string content;
    bool few_rules, slanted;
  } cases[] = {
      {"hatching", Repeat(15, 20, "@ 0 m # 50 l") + "S", true, false},
      {"too little of it", Repeat(14, 20, "@ 0 m # 50 l") + "S", false, false},
      {"a comb", Repeat(100, 3, "@ 0 m @ 50 l") + "S", false, false},
      {"a slope in tiny steps", "0 0 m " + Repeat(100, 2, "# # l") + "S", false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    InEveryPlacement(c.content, [&](Drawing& drawing) {
      EXPECT_EQ(StrokedPathHasFewRules(drawing.Path(), kDefaultFontSize), c.few_rules);
      EXPECT_EQ(StrokedPathIsMostlySlanted(drawing.Path(), kDefaultFontSize), c.slanted);
    });
  }
}

TEST(Frames, NeedFourSidesAndTheirCorners) {
  const std::string three = "0 5 m 0 95 l S 200 5 m 200 95 l S 5 0 m 195 0 l S ";
  const std::string top = "5 100 m 195 100 l S ";
  const std::string corners =
      "0 5 m 0 2 2 0 5 0 c S 195 0 m 198 0 200 2 200 5 c S 0 95 m 0 98 2 100 5 100 c S ";
  const std::string large = "0.1 w 1.5 0 0 1.5 0 0 cm ";
  const struct {
    const char* what;
    std::string content;
    bool plain, cornered;
  } cases[] = {
      {"four bars", three + top, true, false},
      {"three", three, false, false},
      {"half a side", three + "5 100 m 100 100 l S", false, false},
      {"divided", three + top + "5 50 m 195 50 l S", false, false},
      {"a side too far in", three + "5 70 m 195 70 l S", false, false},
      {"rounded", three + top + corners + "195 100 m 198 100 200 98 200 95 c S", true, true},
      {"a corner astray", three + top + corners + "105 100 m 108 100 110 98 110 95 c S", true, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    InEveryPlacement(large + c.content, [&](Drawing& drawing) {
      const ElementList all = drawing.page.Elements();
      // Plain cases hand over just the four sides, which come first, so that corners do not count;
      // the others hand over up to five, so that the divider is seen. The minimum is for the case
      // of three elements.
      EXPECT_EQ(ElementsFormFrame(ElementSpan(all).first(std::min<size_t>(all.size(), c.plain ? 4 : 5)),
                                  0.85f, 0.85f),
                c.plain);
      EXPECT_EQ(ElementsFormCorneredFrame(all, 0.85f, 0.85f), c.cornered);
    });
  }
}

// Each path is asked about as an element and as a bare object; the counts differ only for the
// stroked one. Even-odd filling turns nested rectangles into frames: 318 by 218 cut out of 320 by
// 220 leaves a border 1 wide. With two holes, 1 to 159 and 160 to 319, a bar remains between them.
TEST(RulingPieces, AreFoundInFilledPaths) {
  const std::string table =
      "0 0 400 0.4 re 0 150 400 0.4 re 0 300 400 0.4 re 0 0 0.4 300 re 400 0 0.4 300 re ";
  const struct {
    const char* what;
    std::string content;
    bool frame;
    size_t pieces, pieces_of_object;  // five for each bar: its edges and its seam
  } cases[] = {
      {"a rule", "0 0 200 1 re f", false, 1, 1},
      {"an area", "0 0 400 300 re f", false, 0, 0},
      {"an area that a clip hollows", "0 0 400 300 re 0.4 0.4 399.2 299.2 re W* n 0 0 400 300 re f", false, 5,
       5},
      {"a table", table + "f", false, 25, 25},
      {"with a filled cell", table + "0 0 200 150 re f", false, 0, 0},
      {"with a curve", table + "9 9 m 9 9.1 9.1 9.2 9.2 9.2 c f", false, 0, 0},
      {"with a slanted line", table + "0 0 m 400 300 l 400 299.8 l f", false, 0, 0},
      {"stroked", "0.4 w 0 0 m 480 0 l 480 480 l S", false, 0, 2},
      {"a frame of bars", "0 0 400 1 re 0 299 400 1 re 0 0 1 300 re 399 0 1 300 re f", true, 0, 0},
      {"a frame cut out", "0 0 320 220 re 1 1 318 218 re f*", true, 0, 0},
      {"stroked too", "0 0 320 220 re 1 1 318 218 re B*", false, 0, 0},
      {"divided", "0 0 320 220 re 1 1 158 218 re 160 1 159 218 re f*", false, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    InEveryPlacement(c.content, [&](Drawing& drawing) {
      EXPECT_EQ(PathElementIsFilledFrame(drawing.Path()), c.frame);
      EXPECT_EQ(PathElementRulingPieces(drawing.Path(), kDefaultFontSize).size(), c.pieces);
      EXPECT_EQ(PathObjectRulingPieces(drawing.page.Link(0), kDefaultFontSize).size(), c.pieces_of_object);
    });
  }
}

// Three columns between a lower and an upper bar are two cells and give five rulings, one for each
// bar. A hole from 12 to 20 in the upper bar, or another row just 2.4 above the lower one, leaves
// nothing.
TEST(RulingPieces, ASmallGridOfBarsGivesItsRowsAndColumns) {
  const std::string columns = "0 0 0.8 30 re 16 0 0.8 30 re 32 0 0.8 30 re ";
  const std::string comb = "0 0 32.8 0.8 re " + columns;
  const struct {
    const char* what;
    std::string content;
    size_t rulings;
  } cases[] = {
      {"two cells", comb + "0 29.2 32.8 0.8 re f", 5},
      {"a row with a gap", comb + "0 29.2 12 0.8 re 20 29.2 12.8 0.8 re f", 0},
      {"rows side by side", comb + "0 3.2 32.8 0.8 re 0 29.2 32.8 0.8 re f", 0},
      {"bars that do not meet", columns + "f", 0},
      {"an area", "0 0 30 30 re f", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    InEveryPlacement("0 w " + c.content, [&](Drawing& drawing) {
      EXPECT_EQ(PathElementGridPieces(drawing.Path(), 2.5f).size(), c.rulings);
    });
  }
}

// An empty result means that the path is not split that way. The rule with gaps has pieces of 20
// that lie 10 apart; its counterpart has five pieces of 30 that meet end to end.
TEST(Splitting, PathsFallIntoTheirParts) {
  const struct {
    const char* what;
    std::string content;
    size_t as_sparse, as_rule;
  } cases[] = {
      {"two slanted strokes far apart", "0 0 m 20 20 l 100 100 m 120 120 l S", 2, 0},
      {"a cross", "0 0 m 100 100 l 0 100 m 100 0 l S", 0, 0},
      {"a rule with gaps", "0 0 m 20 0 l 30 0 m 50 0 l 60 0 m 80 0 l S", 0, 3},
      {"a rule without", Repeat(5, 30, "@ 0 m # 0 l") + "S", 0, 0},
      {"a box", "0 0 200 100 re S", 0, 4},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    InEveryPlacement(c.content, [&](Drawing& drawing) {
      EXPECT_EQ(SplitSparsePath(drawing.Path(), 10).size(), c.as_sparse);
      EXPECT_EQ(SplitBrokenRule(drawing.Path(), 10).size(), c.as_rule);
    });
  }
}

// Rows 20 high with 20 between them are grounds of their own. One row of 4 beside a proper one
// gives no grounds at all, rather than one.
TEST(Splitting, GroundsOfRowsAreJudgedOneByOne) {
  const struct {
    const char* what;
    std::string content;
    size_t grounds;
  } cases[] = {
      {"every other row", "0 0 300 20 re 0 40 300 20 re 0 80 300 20 re f", 3},
      {"rows that touch are one area", "0 0 300 20 re 0 20 300 20 re f", 0},
      {"a bar too thin for text", "0 0 300 20 re 0 40 300 4 re f", 0},
      {"bars of a chart", "0 0 20 80 re 40 0 20 50 re 80 0 20 30 re f", 0},
      {"frames as well", "0 0 300 20 re 0 40 300 20 re B", 0},
      {"other shapes", "0 0 300 20 re 0 40 m 300 40 l 150 60 l h f", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(SplitGrounds(Drawing(c.content).Path(), 10).size(), c.grounds);
  }
}

// Five bars 0.5 thick are split, the four of a bare frame are not. The 30 cells add up to 120 bars
// and 600 points, more than kLargePath, and ClassifyPath still takes them apart because they form
// a grid.
TEST(Splitting, BordersOfATableFallIntoRules) {
  const std::string frame = "0 0 200 .5 re 0 50 200 .5 re 0 0 .5 50 re 200 0 .5 50 re ";
  const std::string cells = Repeat(30, 18, "@ 0 18 .5 re @ 25 18 .5 re @ 50 18 .5 re @ 0 .5 50 re ");
  const struct {
    const char* what;
    std::string content;
    size_t rules;
  } cases[] = {
      {"a table", frame + "0 25 200 .5 re f", 5},
      {"more rules than most drawings have lines", cells + "f", 120},
      {"a frame", frame + "f", 0},
      {"a shaded cell as well", frame + "0 25 200 .5 re 0 0 200 25 re f", 0},
      {"rules in one direction", Repeat(9, 20, "0 @ 200 .5 re") + "f", 0},
      {"stroked boxes", frame + "0 25 200 .5 re B", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    InEveryPlacement(c.content,
                     [&](Drawing& drawing) { EXPECT_EQ(SplitGrid(drawing.Path(), 10).size(), c.rules); });
  }
}

// The figure has five lines and does not come back to its start. Split, each line is a piece.
TEST(Splitting, OnlyTheFullEditionKeepsALargeFigureWhole) {
  const std::string figure = "9 9 m 209 9 l 259 69 l 209 129 l 109 189 l 9 129 l S";
  EXPECT_EQ(SplitBrokenRule(Drawing(figure, Edition::Full).Path(), 10).size(), 0u);
  EXPECT_EQ(SplitBrokenRule(Drawing(figure, Edition::Lite).Path(), 10).size(), 5u);
}

// An empty string means that nothing was split. Numbers in a TJ array move by thousandths of the
// font size, negative ones to the right: at size 10, -2000 adds a gap of 20 units, which splits,
// and -1000 one of 10, which does not.
TEST(Splitting, TextFallsApartAtLeadersAndGaps) {
  const auto joined = [](const ElementList& pieces) {
    std::string text;
    for (const CJXQDFLR_ContentElement* piece : pieces) {
      for (const char16_t c : piece->GetText()) text += static_cast<char>(c);
      text += '|';
    }
    return text;
  };
  const struct {
    std::string_view shown, at_leaders, at_gaps;
  } cases[] = {
      {"(Part A...5)", "Part A|.|.|.|5|", "Part|A|.|.|.|5|"},
      {"(a-)", "a|-|", ""},
      {"(-12.50)", "", ""},
      {"($3.5 1-2)", "$3|.|5 1|-|2|", "$3.5|1|-|2|"},
      {"(-----)", "", ""},
      {"(Name) -2000 (Value)", "", "Name|Value|"},
      {"(Name) -1000 (Value)", "", ""},
  };
  for (const auto& c : cases) {
    TestPage page;
    page.Text("x");  // brings the font
    page.Draw("BT /Courier 10 Tf 9 99 Td [" + std::string(c.shown) + "] TJ ET");
    EXPECT_EQ(joined(SplitTextAtLeaders(page.TextElement(1))), c.at_leaders) << c.shown;
    EXPECT_EQ(joined(SplitTextAtGaps(page.TextElement(1)).pieces), c.at_gaps) << c.shown;
  }
}

// 38 nines are close to 1e38, which a float still holds, while their products overflow. The zero
// matrix collapses everything to a point. The 890 overlapping rectangles have 4,450 points, just
// below the 4,500 from which such a path stays whole on any page.
TEST(HostilePaths, AreSurvived) {
  const std::string huge(38, '9');
  const std::string contents[] = {
      "0 0 m " + huge + " " + huge + " l -" + huge + " 5 l f",
      huge + " w 5 5 m 5 " + huge + " " + huge + " 5 9 9 c 7 7 m 8 -" + huge + " 9 9 70 70 c B",
      huge + " 0 0 " + huge + " 0 0 cm " + huge + " 0 0 " + huge + " 0 0 cm 0 0 5 5 re 0 0 5 0 re B",
      "0 0 0 0 0 0 cm 0 0 400 300 re f",
      "-5 w 1 J 5 5 m 5 5 l S",
      Repeat(100, 0.01f, "@ 9 m -400000 400000 400000 400000 # 99 c") + "f",
      Repeat(890, 0.001f, "@ @ 900 1 re") + "f",
  };
  const auto ask_everything = [](CJXQDFLR_PathElement& path) {
    const CJXQDFLR_Rect box = path.GetBBox();
    EXPECT_TRUE(box.IsInvalid() || path.GetRecognizeContext().GetPageRect().Contains(box));
    for (const float thickness : {kNaN, 0.0f, 1e-9f, 3.0f, 1e30f}) {
      // The results are dropped: these calls have only to return, also for a thickness that is
      // zero, huge or not a number.
      PathElementRulingPieces(path, thickness);
      PathObjectRulingPieces(*path.link(), thickness);
      PathElementGridPieces(path, thickness);
    }
    EXPECT_FALSE(PathElementIsFilledFrame(path) || IsDottedRule(path) || IsZigzagRule(path));
    SplitBrokenRule(path, 10);
  };
  for (const std::string& content : contents) {
    SCOPED_TRACE(content.substr(0, 60));
    Drawing drawing(content);
    ask_everything(drawing.Path());
  }

  Drawing drawing("9 9 m 99 99 l S");
  CJXQ_PathData& points = drawing.page.Link(0).GetPageObject()->AsPath()->path.GetModify();
  for (int i = 0; i < 1'000'000; ++i) points.LineTo(99 + i * 0.0005f, 99);
  // Over a million points are far above the limit for a stroked path, so it is kept whole and
  // counts as one piece.
  EXPECT_EQ(drawing.Path().GetCharIntRange().Length(), 1);
  ask_everything(drawing.Path());
}

}  // namespace
}  // namespace layout
