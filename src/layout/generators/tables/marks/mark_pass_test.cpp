/*
 * Draws small pages, turns each into a table region and checks which elements count as rules after
 * CorrectMarks or after one stage alone. WhichAreRules gives a flag for each element of the
 * region, and the tests read these flags in the order of drawing, so the object in question is
 * often drawn last and read with back(). Several tests first assert the state before the stage,
 * since otherwise they could pass without the stage having done anything. The tests of arrowheads
 * and of hairlines call their helper directly and need no page.
 */
#include "layout/generators/tables/marks/mark_pass.h"

#include <gmock/gmock.h>

#include <functional>

#include "testing/test_table.h"

namespace layout {
namespace {

using test::PageTable;
using test::TestPage;

// By page object.
std::vector<bool> WhichAreRules(const TableRegion& region) {
  // The flags follow region.elements, so an index here is also an index there.
  std::vector<bool> rules;
  for (const CJXQDFLR_ContentElement* element : region.elements)
    rules.push_back(region.marks.ElementHasLineRecord(*element));
  return rules;
}

// A frame, and a line of text in it.
void DrawFramedText(TestPage& page) {
  // The frame keeps its rules through the tests that use it, so counts of rules have to allow for
  // it.
  page.Box({20, 380, 20, 380}, {.fill = std::nullopt, .stroke = 0});
  // The text reaches from 100 to 250. The lines that underline or strike it are measured against
  // these two numbers.
  page.Text("the quick brown fox jumps", {.x = 100, .y = 200});  // 150 wide
}

TEST(MarkPass, TellsRulingsByWhatLiesAroundThem) {
  const struct {
    const char* what;
    std::function<void(TestPage&)> draw;
    bool is_ruling;
  } cases[] = {
      {"a rule from side to side",
       [](TestPage& page) {
         page.Line({20, 150}, {380, 150});
       },
       true},
      {"an underline",
       [](TestPage& page) {
         // As long as the text and 2 below its base, where the next case runs 3 above it.
         page.Line({100, 198}, {250, 198}, 0.5f);
       },
       false},
      {"a line through the text",
       [](TestPage& page) {
         page.Line({100, 203}, {250, 203}, 0.5f);
       },
       false},
      {"a line through text and far beyond",
       [](TestPage& page) {
         // Of its 280, just 150 lie on text. That is less than the four fifths of the line that a
         // strike-through needs.
         page.Line({60, 203}, {340, 203}, 0.5f);
       },
       true},
      {"a thin fill from side to side",
       [](TestPage& page) {
         // This fill is 4.5 high and 360 wide. The next two cases change one measure each: first
         // the length, to 50, then the height, to 12.
         page.Box({20, 380, 148, 152.5f});
       },
       true},
      {"a short one",
       [](TestPage& page) {
         page.Box({40, 90, 148, 152.5f});
       },
       false},
      {"a thick one",
       [](TestPage& page) {
         page.Box({20, 380, 140, 152});
       },
       false},
      {"strips that make a gradient",
       [](TestPage& page) {
         // Eighty strips, each starting where the one before it ends. The flag that is checked is
         // that of the last.
         for (float x = 40; x < 200; x += 2) page.Box({x, x + 2, 40, 150});
       },
       false},
      {"shading behind a blank, unseen on its ground",
       [](TestPage& page) {
         page.Box({40, 360, 100, 120}, {.fill = 0x336699});
         // The strip ends 2 short of its ground at the top and at the bottom. The border two cases
         // below has the same colour but spans the full height, and that makes it a ruling.
         page.Box({200, 200.75f, 102, 118}, {.fill = 0x336699});
       },
       false},
      {"in another color",
       [](TestPage& page) {
         page.Box({40, 360, 100, 120}, {.fill = 0x336699});
         page.Box({200, 200.75f, 102, 118}, {.fill = 0xFFFFFF});
       },
       true},
      {"a border between cells of its color",
       [](TestPage& page) {
         page.Box({40, 360, 100, 120}, {.fill = 0x336699});
         page.Box({200, 200.75f, 100, 120}, {.fill = 0x336699});
       },
       true},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      // The frame and its text come first, so that back() below belongs to what the case draws.
      DrawFramedText(page);
      c.draw(page);
      PageTable drawn(page);
      CorrectMarks(drawn.region);
      EXPECT_EQ(WhichAreRules(drawn.region).back(), c.is_ruling);
    }
  }
}

TEST(MarkPass, BoxesToTickAreNoRulings) {
  const struct {
    const char* what;
    // The square begins at 200, so a side of 9 and an answer at 214 leave 5 between them, and an
    // answer at 260 leaves 51. The cell of 30 has its text just 4 away, so there it is the size
    // that decides.
    float side, answer;
    bool is_ruling;
  } cases[] = {{"a square and its answer", 9, 214, false},
               {"an answer far away", 9, 260, true},
               {"a cell beside a text", 30, 234, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    DrawFramedText(page);
    page.Text("yes", {.x = c.answer, .y = 101});
    page.Box({200, 200 + c.side, 100, 100 + c.side}, {.fill = std::nullopt, .stroke = 0, .line_width = 0.7f});
    PageTable drawn(page);
    ASSERT_TRUE(WhichAreRules(drawn.region).back());
    DemoteTickBoxes(drawn.region);
    EXPECT_EQ(WhichAreRules(drawn.region).back(), c.is_ruling);
  }
}

TEST(MarkPass, StruckTextHasTheColorOfItsLine) {
  // The first case is struck text, and each of the others changes one thing about it. From 100 to
  // 170 the line covers 70 of 150, too little of the text; from 100 to 300 it has 150 of its 200
  // on text, too little of the line.
  const struct {
    const char* what;
    float begin, end, y, width;
    uint32_t color;
    bool is_struck;
  } cases[] = {
      {"from end to end", 100, 250, 203, 0.5f, 0, true},
      {"in another colour", 100, 250, 203, 0.5f, 0xFF0000, false},
      {"only the first half", 100, 170, 203, 0.5f, 0, false},
      {"and far beyond", 100, 300, 203, 0.5f, 0, false},
      {"below the middle", 100, 250, 200, 0.5f, 0, false},
      {"too thick", 100, 250, 203, 1.6f, 0, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    TestPage page(400, 400);
    DrawFramedText(page);
    page.Line({c.begin, c.y}, {c.end, c.y}, c.width, c.color);
    PageTable drawn(page);
    ASSERT_TRUE(WhichAreRules(drawn.region).back());
    DemoteStrikeThroughHairlines(drawn.region);
    // A struck text's line is no longer a rule, hence the negation.
    EXPECT_EQ(WhichAreRules(drawn.region).back(), !c.is_struck);
  }
}

// Some programs draw a dashed rule as a hundred small boxes.
TEST(MarkPass, AChainOfDotsIsARuling) {
  for (const float pitch : {4.0f, 20.0f}) {
    SCOPED_TRACE(pitch);
    TestPage page(400, 400);
    DrawFramedText(page);
    // Each dot is 3 wide, so a pitch of 4 leaves gaps of 1 and a pitch of 20 leaves gaps of 17.
    for (float x = 20; x < 380; x += pitch) page.Box({x, x + 3, 100, 101});
    PageTable drawn(page);
    const auto dots = [&] {
      const std::vector<bool> rules = WhichAreRules(drawn.region);
      // One is taken off for the frame, which is a rule as well.
      return std::ranges::count(rules, true) - 1;
    };
    // Dots that count as rules from the start are demoted by hand, so that those found later are
    // the work of the stage. The limit on the width spares the frame.
    for (ElementMarks::Entry& entry : drawn.region.marks.entries()) {
      if (entry.marks.front().IsRule() && BoxOf(*entry.element).Width() < 4)
        drawn.region.Demote(entry.marks.front());
    }
    ASSERT_EQ(dots(), 0);
    PromoteHairlineChains(drawn.region);
    // From 20 to 380 there is room for 360 / 4 = 90 dots, and all of them must become rules.
    EXPECT_EQ(dots(), pitch < 5 ? 90 : 0) << "far apart, they are no line";
  }
}

// Cells of two colours, parted by white lines.
TEST(MarkPass, WhiteLinesBetweenColoredCellsAreTheRulings) {
  for (const Edition edition : kEditions) {
    TestPage page(400, 400, edition);
    for (int row = 0; row < 4; ++row) {
      const float y = 20 + 90 * static_cast<float>(row);
      page.Box({20, 380, y, y + 90}, {.fill = row % 2 ? 0xDDE8F0 : 0x88AACC});
    }
    // It lies in the last row, which has the other of the two colours, so it can be seen and
    // starts as a rule.
    page.Line({20, 300}, {380, 300}, 1, 0x88AACC);  // in the colour of the cells
    for (const float x : {20, 140, 260, 380}) page.Line({x, 20}, {x, 380}, 1, 0xFFFFFF);
    PageTable drawn(page);
    ASSERT_TRUE(WhichAreRules(drawn.region)[4]);
    SwapWhiteRuleMarks(drawn.region);
    // The first four flags are the fills, the fifth is the line in the colour of cells, and the
    // last four are the white lines.
    EXPECT_THAT(WhichAreRules(drawn.region),
                testing::ElementsAre(false, false, false, false, false, true, true, true, true));
  }
}

TEST(MarkPass, ArrowsAndTheBoxesThatTheyJoinAreNoRulings) {
  // The second round adds a triangle that has no shaft. Then nothing may be demoted, not even the
  // arrow that is complete.
  for (const bool has_loose_triangle : {false, true}) {
    SCOPED_TRACE(has_loose_triangle);
    TestPage page(400, 400);
    page.Line({20, 20}, {380, 20});                                       // a rule
    page.Box({40, 140, 180, 240}, {.fill = std::nullopt, .stroke = 0});   // a box
    page.Line({140, 210}, {202, 210});                                    // a shaft
    // The head begins at 200, a little before the shaft ends at 202, and its tip at 208 touches
    // the second box. So the arrow joins both boxes.
    page.Path("200 207 m 208 210 l 200 213 l h");                         // its head
    page.Box({208, 308, 180, 240}, {.fill = std::nullopt, .stroke = 0});  // another box
    if (has_loose_triangle) page.Path("200 307 m 208 310 l 200 313 l h");
    PageTable drawn(page);
    DemoteArrows(drawn.region);
    const std::vector<bool> rules = WhichAreRules(drawn.region);
    EXPECT_TRUE(rules[0]);
    // These are the two boxes and the shaft. Element 3 is the head, which is not checked.
    for (const int part : {1, 2, 4}) EXPECT_EQ(rules[part], has_loose_triangle) << part;
  }
}

TEST(MarkPass, ArrowheadsPointAlongAnAxis) {
  using Corners = std::array<CJXQDFLR_Point, 3>;
  // Heights grow upwards, so a tip above its base points to the top. The corners come in different
  // orders, since the result may not depend on which is named first.
  const struct {
    Corners corners;
    std::optional<Side> direction;
  } cases[] = {
      {{{{0, 0}, {4, 0}, {2, 3}}}, Side::Top},    {{{{2, -3}, {4, 0}, {0, 0}}}, Side::Bottom},
      {{{{0, 0}, {3, 2}, {0, 4}}}, Side::Right},  {{{{3, 0}, {3, 4}, {0, 2}}}, Side::Left},
      {{{{0, 0}, {4, 0}, {1, 3}}}, std::nullopt},  // not the same on both sides
      {{{{0, 0}, {4, 1}, {1, 3}}}, std::nullopt},  // aslant
  };
  for (const auto& c : cases) EXPECT_EQ(ArrowheadDirection(c.corners), c.direction);
}

// Two halves of one rule lie on two lines of pixels, since one was drawn a hair lower.
TEST(MarkPass, ASplitHairlineGoesToOneLine) {
  // A ruled table asks for more than a half-ruled one: the halves must also continue each other,
  // which they do by meeting at 200.
  for (const TableKind kind : {TableKind::kRuled, TableKind::kHalfRuled}) {
    TestPage page(400, 400);
    // The outer two lines spread the rows far apart. With the two halves alone the rows would be
    // too dense for merging.
    page.Line({20, 20}, {380, 20});
    page.Line({20, 380}, {380, 380});
    page.Line({20, 205.7f}, {200, 205.7f}, 0.2f);
    page.Line({200, 205.3f}, {380, 205.3f}, 0.2f);
    page.Text("text", {.x = 100, .y = 100});
    PageTable drawn(page, kind);
    const auto row_of = [&](size_t index) {
      return drawn.region.marks.OnlyOf(*drawn.region.elements[index])->place.box.y;
    };
    // The half drawn higher on the page has the smaller row, and the other one must start right
    // below it.
    ASSERT_EQ(row_of(2) + 1, row_of(3));
    MergeDoubledHairlines(drawn.region);
    ASSERT_EQ(row_of(2), row_of(3));
    // Moving the records is not enough: the pixels must have moved too, so that the first row is
    // ruled throughout and the second has no rule left.
    const KeyBitmap picture = drawn.region.picture();
    EXPECT_TRUE(picture.AllMatch<IsRulePixel>(picture.Line(Axis::X, row_of(2))));
    EXPECT_FALSE(picture.Any<IsRulePixel>(picture.Line(Axis::X, row_of(2) + 1)));
  }
}

// A frame typed with dashes, some of which lie a little lower.
TEST(MarkPass, ATypedEdgeGoesToOneLine) {
  TestPage page(400, 400);
  for (float x = 20; x < 360; x += 30) {
    page.Text("----", {.x = x, .y = 380});
    // Each pair lies 7 lower than the four dashes before it, so the edge changes between two rows
    // twelve times.
    page.Text("--", {.x = x + 18, .y = 373});
  }
  page.Text("text", {.x = 100, .y = 100});
  PageTable drawn(page);
  // Taken before the stage and read again after it, so the last two checks count on a view of the
  // region's pixels, not a copy.
  const KeyBitmap picture = drawn.region.picture();
  const auto ruled = [&](int row) { return picture.Count<IsRulePixel>(picture.Line(Axis::X, row)); };
  ASSERT_GT(std::min(ruled(0), ruled(1)), 0);
  ResolveTextDrawnRules(drawn.region);
  EXPECT_EQ(ruled(0), picture.width());
  EXPECT_EQ(ruled(1), 0);
}

TEST(MarkPass, ADashAmongManyRulesIsText) {
  TestPage page(400, 400);
  for (float y = 20; y <= 380; y += 12) page.Line({20, y}, {40, y});  // 31
  page.Text("text", {.x = 360, .y = 200});
  page.Text("-", {.x = 100, .y = 100});
  PageTable drawn(page);
  // At first the dash passes for a rule. It has to give way because the page has drawn lines,
  // which do better.
  ASSERT_TRUE(WhichAreRules(drawn.region).back());
  ResolveTextDrawnRules(drawn.region);
  EXPECT_FALSE(WhichAreRules(drawn.region).back());
}

TEST(MarkPass, PicturesAreNoRulings) {
  // One flat picture is few enough to be demoted by its thickness, and one of height 1 is too thin
  // for that. Three are more than the two allowed and fewer than the eleven needed for strips, so
  // they stay. Sixty are taken for strips in one edition alone.
  const struct {
    const char* what;
    int count;
    float height;
    PerEdition<int> left;  // as rules
  } cases[] = {
      {"a flat picture", 1, 3, {0, 0}},
      {"a picture used as a rule", 1, 1, {1, 1}},
      {"three of them", 3, 3, {3, 3}},
      {"one cut into sixty strips", 60, 3, {.full = 60, .lite = 0}},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      TestPage page(400, 400, edition);
      // The four lines are the paths without which no image would be demoted, and they are taken
      // off the count below.
      for (const float y : {20, 30, 40, 380}) page.Line({20, y}, {380, y});
      for (int i = 0; i < c.count; ++i) {
        // The strips are stacked without a gap, since they must tile their union to pass for one
        // picture.
        const float y = 100 + c.height * static_cast<float>(i);
        page.Image({50, 250, y, y + c.height}, 0x336699);
      }
      PageTable drawn(page, TableKind::kHalfRuled);
      DemoteLineImages(drawn.region);
      EXPECT_EQ(std::ranges::count(WhichAreRules(drawn.region), true) - 4, c.left[edition]);
    }
  }
}

TEST(MarkPass, HairlinesHaveFewGapsAndNoText) {
  // One gap in ten pixels is allowed and so are two in forty, but neither two in ten nor three in
  // forty. A single T spoils the line, while a plus does not.
  const struct {
    const char* line;
    bool is_hairline;
  } cases[] = {
      {"GGGG.GGGG#", true},
      {"GGG..GGGG#", false},
      {"GGGGTGGGG#", false},
      {"GGGG+GGGG#", true},
      {"#########.##########.##########.########", false},
      {"#########.##########.###################", true},
  };
  for (const auto& c : cases) {
    const LayerBitmap line = test::KeyPicture({c.line});
    EXPECT_EQ(IsHairlineOnMarks(*line, KeyBitmap(*line).Bounds()), c.is_hairline) << c.line;
  }
}

}  // namespace
}  // namespace layout
