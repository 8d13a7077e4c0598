/*
 * Checks the tests for rulings, frames and shading on pictures typed as rows of characters. A
 * typed picture becomes a bitmap with its histogram and run maps, which are handed to the function
 * under test, and most cases change a passing picture just enough to flip the verdict. Where rows
 * and columns should be treated alike, the transposed picture must give the same answer. The last
 * test feeds random pictures to nearly all of the functions, to show that odd sizes and strokes
 * break nothing.
 */
#include <gmock/gmock.h>

#include <climits>
#include <random>

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/scans/bitmap_lines.h"
#include "layout/elements/scans/ruled_edges.h"
#include "layout/elements/scans/ruled_table.h"
#include "layout/elements/scans/ruling_patterns.h"
#include "layout/elements/scans/section_pretests.h"
#include "layout/elements/scans/table_pretests.h"
#include "testing/test_picture.h"

namespace layout {
namespace {

using test::PictureRows;
using testing::ElementsAre;

// Typed as in test_picture.h; 'S' is text on shading, 'R' a rule on shading.
class Picture : public KeyBitmap {
 public:
  // The base class is a view and is constructed before the bitmap exists, so it is pointed at the
  // bitmap here. The cast assigns the base part alone.
  explicit Picture(const PictureRows& rows) : bitmap_(test::KeyPicture(rows)) {
    static_cast<KeyBitmap&>(*this) = *bitmap_;
    for (int y = 0; y < height(); ++y) {
      for (int x = 0; x < width(); ++x) {
        // These two letters stand for two marks on one pixel, added here after KeyPicture has made
        // the bitmap.
        if (rows[y][x] == 'S') Mark({x, y, 1, 1}, kKeyText | kKeyGraphic);
        if (rows[y][x] == 'R') Mark({x, y, 1, 1}, kKeyRule | kKeyGraphic);
      }
    }
    // Taken after the marks above, or they would miss them. Neither the histogram nor the runs
    // follow later changes to the picture; a test that paints on it has to build them again.
    histogram = BuildColorHistogram(*this);
    runs = FindRunMaps(*this);
  }

  ColorHistogram histogram;
  RunMaps runs;

 private:
  LayerBitmap bitmap_;
};

// Needs at least one row, and rows no longer than the first, which sets the number of columns.
PictureRows Transposed(const PictureRows& rows) {
  PictureRows columns(rows.front().size());
  for (const std::string& row : rows) {
    for (size_t x = 0; x < row.size(); ++x) columns[x] += row[x];
  }
  return columns;
}

// Every second column and row, the insides of the cells, becomes that many.
PictureRows Cells(int width, int height, const PictureRows& rows) {
  const auto stretch = [](const PictureRows& lines, int times) {
    PictureRows longer;
    // Lines with an even index are rulings and stay one pixel thick, the odd ones are repeated.
    for (size_t i = 0; i < lines.size(); ++i) longer.insert(longer.end(), i % 2 ? times : 1, lines[i]);
    return longer;
  };
  // Stretches the columns by turning them into rows and back, then the rows. Three by three
  // characters with insides of 38 and 28 become 40 by 30 pixels: 1 + 38 + 1 and 1 + 28 + 1.
  return stretch(Transposed(stretch(Transposed(rows), width)), height);
}

// Nothing for zero or less. A bool works as the count too, which SectionPreTests uses to print a
// letter or nothing.
std::string Times(int times, std::string_view part) {
  std::string all;
  while (times-- > 0) all += part;
  return all;
}

// Works on a copy, so the base picture can serve several cases. The box must lie inside the rows:
// the row index is not checked, and a width that is too large would lengthen the row.
PictureRows With(PictureRows rows, const PixelRect& box, char mark) {
  for (int y = box.y; y < box.Rows().end; ++y) rows[y].replace(box.x, box.width, box.width, mark);
  return rows;
}

struct Case {
  const char* what;
  PictureRows rows;
  bool expected;
};

// The cast accepts tests that return an optional or another type that converts to bool, not just
// plain bools.
template <class Test>
void Check(Test test, std::initializer_list<Case> cases) {
  for (const Case& c : cases) EXPECT_EQ(static_cast<bool>(test(Picture(c.rows))), c.expected) << c.what;
}

// Transposing swaps rows and columns, so a test that treats its axes differently shows up here.
// Tests meant for rows alone go through Check.
template <class Test>
void CheckBothWays(Test test, std::initializer_list<Case> cases) {
  Check(test, cases);
  for (const Case& c : cases) {
    EXPECT_EQ(static_cast<bool>(test(Picture(Transposed(c.rows)))), c.expected) << c.what << ", transposed";
  }
}

// 40 by 30 pixels, one pixel thick on all sides and empty inside.
const PictureRows kFrame = Cells(38, 28, {"###", "#.#", "###"});

// ---- Lines

TEST(BitmapRuns, ADottedRulingCountsFromItsFirstDotToItsLast) {
  // A dotted ruling ends at its last dot: 20 times "#." is 40 characters, but the run is 39. Where
  // the dots do not join, the length is that of the longest solid piece, hence 1 or 5. Of 40
  // pixels, a span of 31 is too little to join and one of 33 is enough.
  const struct {
    std::string line;
    int length;
    bool dotted;
  } cases[] = {
      {Times(40, "#"), 40, false},
      {Times(20, "#."), 39, true},
      {Times(10, "###."), 39, true},
      {Times(8, "#####."), 5, false},  // too few dashes for its length
      {Times(13, "#.."), 1, false},    // gaps of two
      {Times(6, "#."), 1, false},      // too few dots
      {Times(7, "#."), 13, true},
      {Times(16, "#.") + Times(8, "."), 1, false},  // 31 of 40
      {Times(17, "#.") + Times(6, "."), 33, true},
      {"T##.G+##T", 3, false},
      {"....", 0, false},
  };
  for (const auto& c : cases) {
    for (const Axis axis : base::kAxes) {
      SCOPED_TRACE(c.line);
      // The line is put second, after a blank one, so that its index is 1 and a mix-up with index
      // 0 is noticed. Transposed, it becomes column 1.
      const PictureRows rows{std::string(c.line.size(), '.'), c.line};
      const Picture picture(axis == Axis::X ? rows : Transposed(rows));
      const BitmapRun run = FindBitmapRunsInRange(picture, axis, 1, Along(picture.Bounds(), axis));
      EXPECT_EQ(std::pair(run.length, run.dotted), std::pair(c.length, c.dotted));
      // The run maps leave out lines whose run is below three pixels, although the direct query
      // still reports them.
      EXPECT_EQ(picture.runs[axis], (c.length < 3 ? RunMap{} : RunMap{{1, c.length}}));
    }
  }
}

TEST(BitmapRuns, NeighboursAreOneThickRulingOnlyWhereTheirInkLiesSideBySide) {
  const struct {
    const char* second_row;
    bool overlap, disjoint;
  } cases[] = {{"....####", false, true}, {"...#####", true, true}, {"..######", true, false}};
  // The first row ends at 5 and the second starts at 4, 3 or 2, so they share one, two or three
  // pixels. One shared pixel is no overlap yet; two overlap but still pass as thin; three do not.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.second_row);
    const Picture picture({"#####...", c.second_row, "........", "###....."});
    // Rows 0, 1 and 3 have rulings. One of the two steps between them goes to a direct neighbour,
    // which gives 0.5 in all cases, since the ratio looks at the indices and not at the ink.
    EXPECT_EQ(AdjacentIndexRatios(LinesOf(picture.runs)), (PerAxis<float>{0.5f, 0}));
    EXPECT_EQ(AdjacentLineOverlapRatios(picture, LinesOf(picture.runs)).has_value(), c.overlap);
    EXPECT_EQ(AreRulingsThin(picture, picture.runs), c.disjoint);
    // The extra range at -9 to -7 meets nothing and must not disturb the comparison.
    const CJXQDFLR_IntRangeSet first{{-9, -7}, {0, 5}}, second = picture.Runs<IsRulePixel>(Axis::X, 1);
    EXPECT_EQ(InkRangesOverlap(first, second), c.overlap);
    EXPECT_EQ(InnerRangesOverlap(second, first), !c.disjoint);
  }
}

TEST(BitmapRuns, WhatOnlyCrossesThickRulingsIsNoRuling) {
  Picture picture({"#####", "#####", "#####", "..#..", "#.#..", "..#..", "#####", "#####", "#####"});
  BitmapLineSet lines = LinesOf(picture.runs);
  // Every column crosses the two thick bands of three rows and so has a run of its own. Column 2
  // alone is drawn in the rows between them too, and stays.
  RemoveLinesMatchingCrossPattern(picture, lines, picture.runs, Axis::Y);
  EXPECT_THAT(lines.y, ElementsAre(2));
  // The runs must lose the same lines, or later tests would see rulings that the line set no
  // longer has.
  EXPECT_EQ(LinesOf(picture.runs), lines);
}

TEST(BitmapLines, BlocksAndRegions) {
  const Picture picture({".GG..#", ".GS.#.", "......", "...#.."});
  // Text on shading counts as graphics, a block that reaches outside the picture does not.
  EXPECT_TRUE(IsAllGraphics(picture, {1, 0, 2, 2}));
  EXPECT_FALSE(IsAllGraphics(picture, {1, -1, 2, 2}));
  EXPECT_EQ(GetBitmapContentColumns(picture), (CJXQDFLR_IntRange{1, 6}));
  // The first column is blank. The answer is then the last row, not an empty range.
  EXPECT_EQ(GetBitmapContentRows(picture.Part({0, 0, 1, 4})), (CJXQDFLR_IntRange{3, 4}));

  // Shared by the fills below: what one fill has taken is closed to the next.
  const LayerBitmap marks = CreateBitmapLike(picture);
  // The two rule pixels touch at a corner, and the fill joins them into a box of 2 by 2.
  EXPECT_EQ(FloodFillRegion(picture, *marks, {5, 0}, BothStrongBlue).value().box, (PixelRect{4, 0, 2, 2}));
  // This pixel belongs to the region that was just filled, so there is nothing left to start from.
  EXPECT_FALSE(FloodFillRegion(picture, *marks, {4, 1}, BothStrongBlue));
  EXPECT_EQ(FloodFillRegion(picture, *marks, {1, 0}, BothNotBackground).value().box, (PixelRect{1, 0, 2, 2}));
  // Marks the pixel by hand, to show that the marks stop the fill and not the picture, where it is
  // a rule.
  KeyBitmap(*marks).Set({3, 3, 1, 1}, kKeyBlank | Argb{1} << 16);  // taken
  EXPECT_FALSE(FloodFillRegion(picture, *marks, {3, 3}, BothStrongBlue));

  // Two rows get an alpha of 0x20, equal to the limit, and do not count as opaque. The box asks
  // for nine rows of a picture that has four and is cut to them.
  picture.Set({0, 1, 6, 2}, 0x20000000);
  EXPECT_TRUE(CollectOpaqueLines(picture, {1, 0, 3, 9}, Axis::X, 0x20).Equals({{0, 1}, {3, 4}}));
}

// ---- Edges

TEST(RuledEdges, AllFour) {
  // Of a side of 40 pixels, five may be missing and six may not. In a row of ten, three missing
  // are too many.
  CheckBothWays([](const Picture& p) { return IsBorderMostlyRuled(p, false); },
                {{"five are missing", With(kFrame, {9, 0, 5, 1}, '.'), true},
                 {"six are missing", With(kFrame, {9, 29, 6, 1}, '.'), false},
                 {"more than a fifth", {"###...####", "#........#", "##########"}, false},
                 {"a single rule", {"######"}, false}});
  // The frame stands one pixel inside the picture, which is accepted by the lenient test alone.
  const PictureRows inset = {"........", ".######.", ".#....#.", ".######.", "........"};
  EXPECT_FALSE(IsBorderMostlyRuled(Picture(inset), false));
  EXPECT_TRUE(IsBorderMostlyRuled(Picture(inset), true));
}

TEST(RuledEdges, TwoOpposite) {
  // Two edges with a blank row and a row of text between them, so the other two sides have no
  // rule.
  const auto between = [](const std::string& top, const std::string& bottom) {
    return PictureRows{top, std::string(top.size(), '.'), std::string(top.size(), 'T'), bottom};
  };
  // Both are 64 pixels long with a gap in every eight, at the end of each piece or at its start.
  // The gaps of opposite edges must line up; at 56 pixels even matching dashes are refused.
  const std::string dashed = Times(8, "#######."), shifted = Times(8, ".#######");
  CheckBothWays([](const Picture& p) { return FindRuledOppositeEdges(p, true); },
                {{"one of 20 is missing", between(Times(19, "#") + ".", Times(20, "#")), true},
                 {"two are", between(Times(20, "#"), Times(18, "#") + ".."), false},
                 {"dashed", between(dashed, dashed), true},
                 {"dashed, but not alike", between(dashed, shifted), false},
                 {"dashed and short", between(dashed.substr(8), dashed.substr(8)), false}});
  // The answer names the axis along which the two edges run. One pixel missing at the top spoils
  // that pair for the strict test, and the upright sides are found instead.
  EXPECT_EQ(FindRuledOppositeEdges(Picture(kFrame), false), Axis::X);
  EXPECT_EQ(FindRuledOppositeEdges(Picture(With(kFrame, {9, 0, 1, 1}, '.')), false), Axis::Y);

  // The upper edge changes rows halfway, as a slightly turned scan might; the lenient test follows
  // it.
  const Picture stepped({"#####.....", ".....#####", "..........", "##########"});
  EXPECT_TRUE(FindRuledOppositeEdges(stepped, true));
  EXPECT_FALSE(FindRuledOppositeEdges(stepped, false));
}

TEST(RuledEdges, MarkingClosesTheCornersAndTintsAll) {
  // The first picture has a rule on one side. The second is a full frame whose corner was
  // overwritten with text.
  const Picture open({"#..", "#T.", "#.."}), framed(With(kFrame, {0, 0, 1, 1}, 'T'));
  EXPECT_FALSE(MarkFramedLayer(open));
  // A picture that is refused must be left as it was.
  EXPECT_EQ(open.At(2, 0), kKeyBlank);
  EXPECT_TRUE(MarkFramedLayer(framed));
  // The missing corner gets the rule mark in addition to its text.
  EXPECT_TRUE(IsRulePixel(framed.At(0, 0)) && IsTextPixel(framed.At(0, 0)));
  EXPECT_EQ(framed.At(5, 5), kKeyTint);
  // The histogram is built again because the one kept in the picture dates from before the
  // marking.
  EXPECT_TRUE(IsAllRuledOrTinted(BuildColorHistogram(framed)));
}

TEST(RuledEdges, PairsOfSidesThatOnlyACloserLookShows) {
  // The histogram is passed separately from the picture, so the tests can pair a frame with the
  // histogram of plain text.
  const ColorHistogram only_text = Picture({"TT."}).histogram;
  const PictureRows dotted{"#.#.#.#", ".......", "..TTT..", "#.#.#.#", "......."};
  EXPECT_EQ(CountRuledSidePairs(only_text, Picture(kFrame), true), 2);
  // The dotted edges are found when the last argument is false and missed when it is true.
  EXPECT_EQ(CountRuledSidePairs(only_text, Picture(dotted), false), 1);
  EXPECT_EQ(CountRuledSidePairs(only_text, Picture(dotted), true), 0);
  // With graphics in the histogram not even a full frame is counted.
  EXPECT_EQ(CountRuledSidePairs(Picture({"TG."}).histogram, Picture(kFrame), true), 0);
}

TEST(RuledEdges, FramesOfGraphicsAndRules) {
  // Each ruled edge is half graphics and half rule, and the two together must close it. The thick
  // case puts a second row of the opposite kinds under the first.
  const PictureRows thin{"GGGGG#####", "..........", "..TTTTTT..", "..........", "GGGGG#####"};
  CheckBothWays([](const Picture& p) { return LayerHasThinFrame(p.histogram, p); },
                {{"thin", thin, true},
                 {"thick", With(With(thin, {0, 1, 5, 1}, '#'), {5, 1, 5, 1}, 'G'), false},
                 {"broken", With(thin, {3, 4, 1, 1}, '.'), false}});
  // A side may be drawn as graphics or lie one pixel further in, but four pixels missing of 40 are
  // too many.
  CheckBothWays([](const Picture& p) { return LayerHasFullFrame(p.histogram, p); },
                {{"one side of graphics", With(kFrame, {0, 0, 1, 30}, 'G'), true},
                 {"one side inside", With(With(kFrame, {0, 29, 40, 1}, '.'), {0, 28, 40, 1}, '#'), true},
                 {"a tenth is missing", With(kFrame, {9, 29, 4, 1}, '.'), false},
                 {"filled", With(kFrame, {1, 1, 38, 20}, 'G'), false}});
  // 20 by 11 pixels with rules in rows 0 and 5. The short rule loses two of its 20 pixels, the
  // crossing runs from the first rule to the second.
  const PictureRows shaded = Cells(18, 4, {"RRR", "GGG", "RRR", "GSG", "GGG"});
  CheckBothWays([](const Picture& p) { return ShadedLayerWithParallelRules(p.histogram, p); },
                {{"two rules", shaded, true},
                 {"crossed", With(shaded, {9, 0, 1, 6}, 'R'), false},
                 {"a short rule", With(shaded, {0, 5, 2, 1}, 'G'), false},
                 {"a hole", With(shaded, {5, 2, 3, 1}, '.'), false}});
}

TEST(RuledEdges, MostlyClosedFrame) {
  CheckBothWays([](const Picture& p) { return LayerHasMostlyClosedFrame(p); },
                {{"three sides", {"#####", "#...#", "#.T.#"}, true},
                 {"a corner", {"#####", "#....", "#.T.."}, true},
                 {"two opposite", {"#####", ".....", "#####"}, false},
                 {"one", {"#####", ".....", "..T.."}, false}});
  // The text takes one of five pixels in the top row here and one of nine in the stretched
  // picture, whose insides are three pixels wide.
  const Picture inset({".T...", "#####", "#...#", "#...#", "#.#.#"});
  const Picture wider(Cells(3, 1, {"T....", "#####", "#...#", "#...#", "#.#.#"}));
  EXPECT_FALSE(
      LayerHasMostlyClosedFrame(inset, inset.runs, Edition::Full));  // a fifth of the top row is text
  // The lines that come back are row 4, the bottom one, and no columns.
  EXPECT_EQ(LayerHasMostlyClosedFrame(wider, wider.runs, Edition::Full), (BitmapLineSet{{4}, {}}));

  // The left side is two pixels thick, which the full edition accepts and the lite one does not.
  const Picture one_thick_column({"########", "##..#..#", "##..#..#", "########"});
  EXPECT_TRUE(LayerHasMostlyClosedFrame(one_thick_column, one_thick_column.runs, Edition::Full));
  EXPECT_FALSE(LayerHasMostlyClosedFrame(one_thick_column, one_thick_column.runs, Edition::Lite));
}

// ---- Patterns

TEST(RulingPatterns, StripedRows) {
  // One way only, as stripes are sought in rows. The bottom rule of the passing case is one pixel
  // short of 20. Between two stripes a single blank row is not enough, five rows with text are.
  Check([](const Picture& p) { return LayerHasStripedRows(p, p.runs.x); },
        {{"two stripes", Cells(18, 3, {"###", "GSG", "...", ".T.", "...", "GSG", "##."}), true},
         {"one", Cells(18, 3, {"###", "GSG", "...", ".T.", "###"}), false},
         {"parted by a hairline", Cells(18, 3, {"###", "GSG", "...", "GSG", "###"}), false},
         {"no bottom rule", Cells(18, 3, {"###", "GSG", "...", ".T.", "...", "GSG", "..."}), false}});
}

TEST(RulingPatterns, ShadedHeadsAndColumnsByEdition) {
  // The first answer is for the full edition, the second for the lite one.
  const auto verdicts = [](const PictureRows& rows) {
    const Picture picture(rows);
    return std::pair(BitmapLooksRuledTable(picture, false, Edition::Full).is_table,
                     BitmapLooksRuledTable(picture, false, Edition::Lite).is_table);
  };
  // The head takes 5 of 16 rows, just under a third; shading one more row makes it 6 of 16. The
  // rule at the bottom must span the whole width, so one missing pixel refuses the table.
  const PictureRows head = Cells(18, 4, {"GGG", "GSG", "...", ".T.", "...", ".T.", "###"});
  EXPECT_EQ(verdicts(head), std::pair(true, true));
  EXPECT_EQ(verdicts(With(head, {0, 0, 20, 5}, 'G')), std::pair(false, true));   // no text on it
  EXPECT_EQ(verdicts(With(head, {0, 5, 20, 1}, 'G')), std::pair(false, false));  // more than a third
  EXPECT_EQ(verdicts(With(head, {0, 15, 1, 1}, '.')), std::pair(false, false));  // a short rule

  // The shaded column at the left runs through all 20 rows. Clearing it in row 15 interrupts it,
  // and the full edition refuses as well.
  const PictureRows column =
      Cells(9, 4, {"#####", "GS#T.", "RR###", "GS.T.", "GG...", "GS.T.", "GG...", "GS.T."});
  EXPECT_EQ(verdicts(column), std::pair(true, false));
  EXPECT_EQ(verdicts(With(column, {0, 15, 10, 1}, '.')), std::pair(false, false));
}

TEST(RulingPatterns, RegularGrid) {
  // 31 by 31 pixels with rulings at 0, 10, 20 and 30. Clearing row 20 leaves three rulings, too
  // few, while a second row of pixels at 11 is tolerated. The short top loses 11 of its 21 pixels.
  const PictureRows grid =
      Cells(9, 9, {"#####..", "#.#.#..", "#######", "#.#.#.#", "#######", "..#.#.#", "..#####"});
  CheckBothWays([](const Picture& p) { return LayerIsRegularRuledGrid(p, p.runs); },
                {{"two corners are missing", grid, true},
                 {"thick", With(grid, {0, 11, 31, 1}, '#'), true},
                 {"too short a top", With(grid, {10, 0, 11, 1}, '.'), false},
                 {"three rows", With(grid, {0, 20, 31, 1}, '.'), false}});
}

TEST(RulingPatterns, TextBetweenRulingsOrAnAnnex) {
  const PictureRows cells = Cells(5, 3, {"..#...#..", "#########", "..#...#.."});
  // Text stands in three blocks between the two rulings. Narrowing the middle block from three
  // pixels to two, or removing the first block, is enough to fail.
  const PictureRows text = {"....#.....#.....#..", "###################", ".T..#.TTT.#.TTT.#..",
                            "###################", "....#.....#.....#.."};
  // A table with a narrower box hanging below it. In the last case the text lies beside the box,
  // outside all rulings.
  const PictureRows annex = Cells(5, 4,
                                  {"#########", "#T#T#T#T#", "#########", "#T#T#T#T#", "#########",
                                   "#T#T#T#T#", "#########", "..#TTT#..", "..#####.."});
  CheckBothWays([](const Picture& p) { return LayerIsRuledTextTable(p, p.runs); },
                {{"text in every band", text, true},
                 {"too little in one", With(text, {6, 2, 1, 1}, '.'), false},
                 {"two blocks of text", With(text, {1, 2, 1, 1}, '.'), false},
                 {"no text", cells, false},
                 {"an annex", annex, true},
                 {"an annex above", {annex.rbegin(), annex.rend()}, true},
                 {"text beside the annex", With(annex, {2, 18, 1, 1}, 'T'), false}});
}

TEST(RulingPatterns, FrameBetweenCombs) {
  const auto combs = [](int teeth, int lower_depth) {
    // Each tooth is a rule, a text pixel and a gap. Ten teeth make 33 columns, and a ruled box of
    // text lies between the upper comb, three rows deep, and the lower one.
    const std::string comb = ".." + Times(teeth, "#T.") + ".", rule(comb.size(), '#');
    PictureRows rows(3, comb);
    rows.push_back(rule);
    rows.insert(rows.end(), 8, "#" + std::string(comb.size() - 2, 'T') + "#");
    rows.push_back(rule);
    rows.insert(rows.end(), lower_depth, comb);
    return rows;
  };
  // Depths of 3 and 4 are alike enough, 3 and 5 are not. The open frame lacks two pixels of its
  // left side.
  CheckBothWays([](const Picture& p) { return LayerHasSeparatedOuterBands(p, p.runs); },
                {{"ten teeth", combs(10, 4), true},
                 {"nine", combs(9, 4), false},
                 {"unlike depths", combs(10, 5), false},
                 {"an open frame", With(combs(10, 4), {0, 6, 1, 2}, '.'), false}});
}

TEST(RulingPatterns, ConnectedRules) {
  // 16 by 11 pixels, each step resting on the one before. Clearing row 6 cuts off the lower part,
  // and the thick case adds four pixels right above the rule in row 5.
  const PictureRows stairs = Cells(4, 4, {"#######", "#.#.#..", "#####..", "#.#....", "###...."});
  Check([](const Picture& p) { return LayerRulesConnected(p, p.runs); },
        {{"from the top", stairs, true},
         {"from the bottom", {stairs.rbegin(), stairs.rend()}, true},
         {"cut in two", With(stairs, {0, 6, 16, 1}, '.'), false},
         {"a thick rule", With(stairs, {0, 4, 4, 1}, '#'), false}});
}

// Runs its tests once for each edition, which they pass on to the functions that ask for it.
class RuledTable : public testing::TestWithParam<Edition> {};
INSTANTIATE_TEST_SUITE_P(Editions, RuledTable, testing::ValuesIn(kEditions));

TEST_P(RuledTable, ByItsRulings) {
  const PictureRows blank(30, Times(40, "."));
  // Upright at x, level at y, each across the whole picture of 40 by 30. At 20 the upright stands
  // in the middle, at 4 it is near the side.
  const auto cross = [&](int x, int y) { return With(With(blank, {x, 0, 1, 30}, '#'), {0, y, 40, 1}, '#'); };
  const PictureRows grid = Cells(
      6, 4,
      {"#############", "#.#.#.#.#.#.#", "#############", "#.#.#.#.#.#.#", "#############", "#.#.#.#.#.#.#",
       "#############", "#.#.#.#.#.#.#", "#############", "#.#.#.#.#.#.#", "#############"});
  const PictureRows on_background = Cells(9, 4, {"GGGGG", "GGGGG", "GRRRG", "GSGSG", "GRRRG"});
  // The hole clears all inner rulings down to row 22, leaving the outer frame and stubs above the
  // bottom edge. Two rules amid text fail where three with text between them pass.
  CheckBothWays([&](const Picture& p) { return BitmapLooksRuledTable(p, false, GetParam()); },
                {{"a cross", cross(20, 15), true},
                 {"a cross at the side", cross(4, 15), false},
                 {"a cross and a stub", With(cross(20, 15), {2, 3, 9, 1}, '#'), true},
                 {"the same at the side", With(cross(8, 15), {22, 3, 9, 1}, '#'), false},
                 {"a grid with a hole", With(grid, {1, 1, 41, 22}, '.'), true},
                 {"three rules", Cells(30, 4, {"###", ".T.", "###", ".T.", "###"}), true},
                 {"two rules amid text", Cells(30, 4, {".T.", ".T.", "###", ".T.", "###", ".T."}), false},
                 {"rules on a background", on_background, true},
                 {"text juts out there", With(on_background, {3, 1, 9, 1}, 'S'), false},
                 {"text", Cells(9, 1, {".T.T.", ".....", ".T.T."}), false}});
  // The cross with a stub, refused above, passes when the test is lenient.
  EXPECT_TRUE(BitmapLooksRuledTable(Picture(With(cross(8, 15), {22, 3, 9, 1}, '#')), true, GetParam()));
}

TEST_P(RuledTable, ThickInnerRulingsMustBeEvenlySpaced) {
  // Rulings at 15 and 30 in 45 pixels make thirds. The second column at 32 leaves gaps of 15, 17
  // and 13, at 34 gaps of 15, 19 and 11.
  const auto ruled = [](int second_column) {
    PictureRows rows(45, Times(45, "."));
    for (const int y : {15, 30}) rows = With(rows, {0, y, 45, 1}, '#');
    for (const int x : {15, second_column}) rows = With(rows, {x, 0, 1, 45}, '#');
    // Nine pixels directly below the first row make it two thick, without which the spacing would
    // not be put to the test.
    return With(rows, {0, 16, 9, 1}, '#');
  };
  CheckBothWays([&](const Picture& p) { return BitmapLooksRuledTable(p, false, GetParam()); },
                {{"thirds", ruled(32), true}, {"uneven", ruled(34), false}});
}

// ---- Pre-tests

TEST(SectionPreTests, BySharesOfTheMarks) {
  // The letters appear in the order of the calls below. Just the first two tests are given the
  // edition, so the two columns can differ in B and D alone.
  const struct {
    std::string pixels;
    std::string full, lite;  // Background, Diagram, Figure, Mix, Text
  } cases[] = {
      {"..........", "", ""},         {"GGGGGGT...", "BFMT", "FMT"},    {"GGGGGTT...", "FMT", "FMT"},
      {"GGGGGGGG..", "BFMT", "BFMT"}, {"GT", "BFMT", "BFMT"},           {"TTTT......", "T", "T"},
      {"T##.......", "DMT", "DMT"},   {"TTT##.....", "DMT", "MT"},      {"T########.", "MT", "MT"},
      {"TGGGGG#...", "DFM", "FM"},    {"T" + Times(40, "#"), "M", "M"},
  };
  for (const auto& c : cases) {
    for (const Edition edition : kEditions) {
      const ColorHistogram h = Picture({c.pixels}).histogram;
      const std::string passed = Times(BackgroundPreTest(h, edition), "B") +
                                 Times(DiagramPreTest(h, edition), "D") +
                                 Times(FigurePreTest(h, false), "F") +
                                 Times(HistogramHasLineArtOrMix(h), "M") + Times(TextSectionPreTest(h), "T");
      EXPECT_EQ(passed, edition == Edition::Full ? c.full : c.lite) << c.pixels;
    }
  }
}

TEST_P(RuledTable, ShadedTable) {
  // A blank column and a blank row, one pixel wide, part the shading into four blocks. The gutter
  // further down is two pixels wide and already too much.
  const PictureRows parted{"GSSGGG.GSSGGG", "GGGGGG.GGGGGG", ".............", "GGGGGG.GGGGGG",
                           "GSSGGG.GSSGGG", "GGGGGG.GGGGGG", "GGGGGG.GGGGGG", "GGGGGG.GGGGGG"};
  const PictureRows plain(12, Times(20, "G"));
  for (const bool strict : {false, true}) {
    CheckBothWays([&](const Picture& p) { return ShadedTablePreTest(p.histogram, p, strict, GetParam()); },
                  {{"parted by hairlines", parted, true},
                   {"a wide gutter", With(With(plain, {1, 4, 18, 3}, 'S'), {9, 0, 2, 12}, '.'), false},
                   {"one block of text", With(plain, {1, 4, 9, 3}, 'S'), !strict},
                   {"text on a background", With(plain, {4, 4, 9, 3}, 'S'), false},
                   {"no text", plain, false}});
  }
  // Typed as graphics once and painted again, the first pixel is covered twice, which is accepted.
  // The next fill covers it a third time, and that one pixel refuses the table. The histogram is
  // built again after each fill.
  const Picture thrice(parted);
  FillPixelRect(thrice, kKeyGraphic, {0, 0, 1, 1});
  EXPECT_TRUE(ShadedTablePreTest(BuildColorHistogram(thrice), thrice, false, GetParam()));
  FillPixelRect(thrice, kKeyGraphic, {0, 0, 1, 1});
  EXPECT_FALSE(ShadedTablePreTest(BuildColorHistogram(thrice), thrice, false, GetParam()));

  Check([&](const Picture& p) { return ShadedTableRowsPreTest(p.histogram, p, GetParam()); },
        {{"text in columns", {"SSRRGGGSSG", "SSGGGRRSSG", "SSRRGGGSSG"}, true},
         {"solid text", {"SSSSGGRRGG", "SSSSGGGGRR", "SSSSGGRRGG"}, false}});
}

TEST_P(RuledTable, HalfShadedTable) {
  // Twelve rows, with shading at the top and the bottom. Clearing rows 3 to 8 removes the text
  // that stands on blank ground, clearing rows 10 and 11 the lower stripe.
  const PictureRows stripes = Cells(18, 2, {"GGG", "GSG", "...", ".T.", "...", ".T.", "GGG", "GSG"});
  // Nine rows; the rule in row 8 closes the table in place of a second stripe.
  const PictureRows head = Cells(18, 3, {"GGG", "GSG", "...", ".T.", "###"});
  Check([&](const Picture& p) { return HalfRuledTablePreTest(p.histogram, p, false, GetParam()); },
        {{"stripes", stripes, true},
         {"the top is broken", With(stripes, {0, 0, 2, 1}, '.'), false},
         {"nothing closes it", With(stripes, {0, 10, 20, 2}, '.'), false},
         {"all text is on shading", With(stripes, {0, 3, 20, 6}, '.'), false},
         {"a head and a bottom rule", head, true},
         {"without the rule", With(head, {0, 8, 20, 1}, '.'), false}});
}

// Whatever is drawn, in however few pixels: this run has the checks of the containers switched on.
TEST_P(RuledTable, OddPicturesDoNoHarm) {
  // A fixed seed, so a round that fails comes back when the test is run again.
  std::mt19937 random(7);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int round = 0; round < 3000; ++round) {
    // Sides are below 8 pixels in most rounds and up to 39 in every third or fifth, to reach both
    // tiny pictures and rulings of some length. A side can be 0; without a bitmap the empty view
    // is tested.
    const LayerBitmap bitmap = CreateLayerBitmap(below(round % 3 ? 8 : 40), below(round % 5 ? 8 : 40));
    const KeyBitmap p = bitmap ? KeyBitmap(*bitmap) : KeyBitmap();
    for (int stroke = below(12); stroke > 0; --stroke) {
      // More than half of the strokes start at the edge, where frames are looked for. A length of
      // 50 always runs past the picture, so the fill has to cut it off.
      const PixelRect box{below(2) * below(9), below(2) * below(9), below(2) ? 1 : 50, below(2) ? 1 : 50};
      // Rules are listed twice and so make up half of the strokes.
      FillPixelRect(p, std::array{kKeyText, kKeyGraphic, kKeyRule, kKeyRule}[below(4)], box);
    }
    const ColorHistogram h = BuildColorHistogram(p);
    const RunMaps runs = FindRunMaps(p);
    const bool lenient = round % 2;
    // The elements of a braced list are evaluated from left to right. MarkFramedLayer paints on
    // the picture, so it must stay last.
    const std::array answers{BitmapShowsGrid(p, lenient, GetParam()),
                             BitmapLooksRuledTable(p, LinesOf(runs), lenient, GetParam()).is_table,
                             IsBorderMostlyRuled(p, lenient),
                             CountRuledSidePairs({}, p, lenient) > 0,
                             LayerHasThinFrame(h, p),
                             LayerHasFullFrame(h, p),
                             ShadedLayerWithParallelRules(h, p),
                             LayerHasMostlyClosedFrame(p, runs, GetParam()).has_value(),
                             LayerIsRuledTextTable(p, runs),
                             LayerHasSeparatedOuterBands(p, runs),
                             LayerRulesConnected(p, runs),
                             ShadedTablePreTest(h, p, lenient, GetParam()),
                             ShadedTableRowsPreTest(h, p, GetParam()),
                             HalfRuledTablePreTest(h, p, lenient, GetParam()),
                             TextHeavyNonGrid(h, p),
                             MarkFramedLayer(p)};
    // A picture on which no stroke landed may not pass a single test.
    if (h.colored == 0) {
      ASSERT_THAT(answers, testing::Each(false));
    }
    // Lines before and after the picture, at the limits of int, where adding or subtracting one
    // would overflow. The range also reaches beyond both ends.
    for (const int line : {INT_MIN, -1, INT_MAX}) {
      ASSERT_EQ(FindBitmapRunsInRange(p, Axis::Y, line, {-5, INT_MAX - 1}).length, 0);
    }
  }
}

}  // namespace
}  // namespace layout
