/*
 * Checks what moves, how far and what stays when a text grows. Many tests hand plain boxes to
 * PushDown, with the texts first and the paths after them, and compare the distances by index.
 * Others build real objects with PageAround and go through GetSurroundings, FindRoomBelow, Move
 * and Repeat, and the last ones look for drawn tables among the edges of paths. Boxes are given as
 * left, right, bottom, top; heights grow upwards, while positive distances lead down.
 */
#include "editors/section/room_below/room_below.h"

#include <gmock/gmock.h>

#include "editors/section/room_below/find_room.h"
#include "editors/section/room_below/neighbours.h"
#include "pdf/page/images/image_object.h"
#include "pdf/page/path_object.h"

namespace {

// Their headings reach from the goods to the prices, and their lines are level by chance. So may be texts
// below a table, and the title of the page reaches over all columns.
TEST(RoomBelow, ColumnsOfAMenuMoveByThemselves) {
  // Entries 3 and 4 are level at 698, and 3 is in the way, 2 points below the text. With the next
  // lines close by, at 684 and 676, the columns go on at different heights, and entry 4 has to
  // stay. Put 110 points lower, these lines no longer speak against a row, and it is expected to
  // go along.
  for (const float below : {0.0f, 110.0f}) {  // where the next lines of the other column stand
    SCOPED_TRACE(below);
    const std::vector<CJXQ_FloatRect> neighbours = {{200, 240, 700, 712},  // the price of the text
                                                    {300, 380, 700, 712},
                                                    {450, 490, 700, 712},  // goods beside, and theirs
                                                    {50, 120, 686, 698},
                                                    {300, 420, 686, 698},  // descriptions
                                                    {50, 120, 672 - below, 684 - below},
                                                    {300, 420, 664 - below, 676 - below},  // the next ones
                                                    {50, 240, 716, 740},
                                                    {300, 490, 716, 740},  // grounds of headings
                                                    {50, 490, 775, 790}};
    // The first seven boxes are texts, and the last three count as paths. The gap of 2 above entry
    // 3 is too narrow to give way, so the whole 12 arrives there.
    const std::vector<float> distances =
        editors::PushDown({50, 110, 700, 712}, 12, neighbours, 7, {}, {.usual = 36, .lowest = 4}).distances;
    EXPECT_EQ(distances[3], 12);
    EXPECT_EQ(distances[4], below > 0 ? 12 : 0);
  }
}

// The text at the left, from 672 to 706, is the first of three dishes.
TEST(RoomBelow, PricesInAColumnOfTheirOwnGoWithTheirDishes) {
  // The variants share the text and two dishes below it, and differ in where the second column
  // stands, how wide it is and what else is on the page. `move` tells whether its two lower
  // entries go along with the dishes.
  const struct {
    const char* what;
    float left, right;  // of the prices
    std::vector<CJXQ_FloatRect> others;
    bool move = true;
  } cases[] = {
      {"prices at half the height of their dishes", 300, 330, {}},
      {"running text, whose lines stand beside one paragraph", 300, 330, {{300, 330, 631, 640}}, false},
      {"notices in another column are wider", 300, 370, {}, false},
      {"such notices above a paragraph that reaches below them", 300, 370, {{50, 370, 400, 440}}, false},
      {"a total below the prices", 300, 330, {{290, 330, 500, 512}}},
      {"a line below them that ends elsewhere", 300, 330, {{300, 420, 500, 512}}, false},
      {"years before the entries of a CV", 10, 40, {}},
      {"years with a heading above", 10, 40, {{50, 150, 760, 794}, {10, 40, 768, 780}, {10, 48, 725, 737}}},
      {"prices of other dishes", 300, 330, {{170, 280, 641, 653}, {170, 280, 599, 611}}, false},
      {"prices of a longer list, some of which are level with the text",
       300,
       330,
       {{300, 330, 710, 722},
        {300, 330, 730, 742},
        {300, 330, 750, 762},
        {300, 330, 770, 782},
        {170, 280, 710, 722},
        {170, 280, 730, 742},
        {170, 280, 750, 762},
        {170, 280, 770, 782}},
       false},
      {"years below an address",
       10,
       40,
       {{10, 40, 710, 722}, {10, 40, 730, 742}, {10, 40, 750, 762}, {10, 40, 770, 782}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The gaps between the dishes are 672 - 664 = 8 and 630 - 622 = 8, both too narrow to give
    // way, so each dish moves by the whole 12. The second and third prices are centred on their
    // dishes: 641 to 653 and 630 to 664 both have their middle at 647.
    std::vector<CJXQ_FloatRect> neighbours = {{50, 150, 630, 664},
                                              {50, 150, 588, 622},
                                              {c.left, c.right, 680, 692},
                                              {c.left, c.right, 641, 653},
                                              {c.left, c.right, 599, 611}};
    neighbours.insert(neighbours.end(), c.others.begin(), c.others.end());
    const std::vector<float> distances = editors::PushDown({50, 150, 672, 706}, 12, neighbours,
                                                           neighbours.size(), {}, {.usual = 36, .lowest = 4})
                                             .distances;
    const float moved = c.move ? 12 : 0;
    // The first price, at index 2, stands beside the growing text itself and so stays in every
    // variant. Only the first five are compared, since the variants add different numbers of
    // others.
    EXPECT_THAT(std::span(distances).first(5), testing::ElementsAre(12, 12, 0, moved, moved));
  }
}

// Amounts may stand a little off their lines, but as the dates at the right of a letter beside the lines of
// an address, or the rows of a ruled table, others are level with these here and there.
TEST(RoomBelow, OnlyLinesThatLieAsFarApartAsThoseBesideThemMove) {
  // The lines below the text are 12 apart, with tops at 671, 659 and so on. Amounts from 680.5 at
  // the same pitch are always 2.5 lower than their line, and those from 685.5 always 2.5 higher,
  // so they belong together. At a pitch of 13.5 from 683 the offset grows from line to line: 669.5
  // against 671, then 656 against 659.
  const struct {
    float top, pitch, moved;
  } cases[] = {{683, 13.5f, 0}, {680, 18, 0}, {680.5f, 12, 12}, {685.5f, 12, 12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.top << " " << c.pitch);
    std::vector<CJXQ_FloatRect> neighbours;
    for (int line = 0; line < 6; ++line) {
      neighbours.push_back({300, 335, c.top - 10, c.top});
      neighbours.back().Translate(0, -c.pitch * line);
    }
    for (int line = 1; line < 7; ++line)
      neighbours.push_back({50, 150, 673 - 12.0f * line, 683 - 12.0f * line});
    const std::vector<float> distances = editors::PushDown({50, 150, 673, 683}, 12, neighbours,
                                                           neighbours.size(), {}, {.usual = 36, .lowest = 4})
                                             .distances;
    // Index 0 is the amount beside the growing text, which stays. The next five are the other
    // amounts, and from index 6 on come the lines of the column, which move in each case.
    EXPECT_EQ(distances[0], 0);
    EXPECT_THAT(std::span(distances).subspan(1, 5), testing::Each(c.moved));
    EXPECT_THAT(std::span(distances).subspan(6), testing::Each(12));
  }
}

// Long texts beside the entries of a list belong to these, but not the lines of another column of news.
TEST(RoomBelow, AnotherColumnOfNewsStays) {
  // `tops` and `bottoms` describe the right column from top to bottom. Its last three boxes are
  // the ones in question and get the given width; those before them are always 250 wide.
  const struct {
    const char* what;
    std::vector<float> tops, bottoms;
    float width, moved;  // of the last three
  } cases[] = {
      {"a text beside each entry", {740, 680, 666, 652}, {728, 668, 654, 640}, 250, 12},
      {"a heading between them", {740, 722, 680, 666, 652}, {728, 710, 668, 654, 640}, 250, 0},
      {"numbers below a heading", {740, 722, 680, 666, 652}, {728, 710, 668, 654, 640}, 20, 12},
      {"paragraphs beside several lines", {680, 638, 596}, {640, 598, 556}, 250, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<CJXQ_FloatRect> neighbours = {{50, 300, 728, 740}};
    // Makes nine lines, with tops from 680 down to 568. They are 12 high and 14 apart, so the gaps
    // of 2 between them, and that of 8 below the text, pass the whole push on.
    for (float top = 680; top > 560; top -= 14) neighbours.push_back({50, 300, top - 12, top});
    // In the second and third case the box from 710 to 722 is level with nothing on the left,
    // where the lines next to it end at 728 and begin at 700. It keeps wide texts below it from
    // moving, but not narrow numbers. In the last case each paragraph of 40 points spans three
    // lines.
    for (size_t i = 0; i < c.tops.size(); ++i)
      neighbours.push_back({320, i + 3 < c.tops.size() ? 570 : 320 + c.width, c.bottoms[i], c.tops[i]});
    const std::vector<float> distances = editors::PushDown({50, 300, 688, 700}, 12, neighbours,
                                                           neighbours.size(), {}, {.usual = 36, .lowest = 4})
                                             .distances;
    EXPECT_THAT(std::span(distances).last(3), testing::Each(c.moved));
  }
}

TEST(RoomBelow, TheLastCellsOfRowsWithoutRulesGoWithTheOthers) {
  // The last cells begin at 420, to the right of the growing text, which ends at 400. Nothing
  // pushes them directly, so they can move only as parts of their rows.
  const struct {
    const char* what;
    float width, off;  // of the last cells; of the first ones from their line
    bool has_joined;   // a short one for the first two rows
  } cases[] = {{"long ones", 140, 0, false},
               {"long ones below a joined one", 140, 0, true},
               {"amounts behind small numbers of the items", 35, 3, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    std::vector<CJXQ_FloatRect> neighbours;
    // It reaches from 680 down to 654, which is the top of the first row and the bottom of the
    // second. These two rows therefore get no last cell of their own below.
    if (c.has_joined) neighbours.push_back({420, 455, 654, 680});
    for (const float top : {680.0f, 666.0f, 652.0f, 638.0f, 624.0f}) {
      if (top > 630) neighbours.push_back({50, 70, top - 12 - c.off, top - c.off});  // the total has none
      neighbours.push_back({80, 180, top - 12, top});
      neighbours.push_back({200, 300, top - 12, top});
      if (!c.has_joined || top < 660) neighbours.push_back({420, 420 + c.width, top - 12, top});
    }
    EXPECT_THAT(editors::PushDown({50, 400, 688, 700}, 12, neighbours, neighbours.size(), {},
                                  {.usual = 36, .lowest = 4})
                    .distances,
                testing::Each(12));
  }
}

// As in a chart of a font: what stands beside its codes is drawn in a grid that stays.
TEST(RoomBelow, MuchLargerSignsBesideSmallLabelsStay) {
  // Labels are 12 points high and signs 24, from 16 below a label's top to 8 above it. The signs
  // begin at 100, beyond the right edge of the text at 70, so they are not in the way themselves.
  std::vector<CJXQ_FloatRect> neighbours;
  for (const float top : {680.0f, 655.0f, 630.0f, 605.0f}) {
    neighbours.push_back({50, 70, top - 12, top});
    neighbours.push_back({100, 115, top - 16, top + 8});
  }
  const std::vector<float> distances =
      editors::PushDown({50, 70, 693, 705}, 12, neighbours, neighbours.size(), {}, {.usual = 36, .lowest = 4})
          .distances;
  // Even indices are labels and odd ones signs. The gaps of 13 between the labels may give way a
  // little, so the test asks only whether something moves, not how far.
  for (size_t i = 0; i < distances.size(); ++i) EXPECT_EQ(distances[i] > 0, i % 2 == 0);
}

TEST(RoomBelow, NumbersGoWithTheirGroundsAndLinesAndTheSumBelowThem) {
  // Both shapes are given relative to the top of a number, which is 12 high. The first is a ground
  // that stands out by 3 on each side, from -15 to 3; the second is a line of one point closely
  // below the number.
  for (const CJXQ_FloatRect& drawn : {CJXQ_FloatRect{7, 43, -15, 3}, CJXQ_FloatRect{7, 43, -14, -13}}) {
    SCOPED_TRACE(drawn.Height());
    std::vector<CJXQ_FloatRect> neighbours = {{50, 150, 630, 664}, {50, 150, 588, 622}, {10, 40, 575, 587}};
    for (const float top : {692.f, 653.f, 611.f}) neighbours.push_back({10, 40, top - 12, top});
    const size_t text_count = neighbours.size();
    for (const float top : {692.f, 653.f, 611.f}) {
      neighbours.push_back(drawn);
      neighbours.back().Translate(0, top);
    }
    const std::vector<float> distances =
        editors::PushDown({50, 150, 672, 706}, 12, neighbours, text_count, {}, {.usual = 36, .lowest = 4})
            .distances;
    // In order: two texts, the sum, three numbers and what is drawn for each of these. The first
    // number, at index 3, stands beside the growing text and stays, and so does its drawing at
    // index 6.
    EXPECT_THAT(distances, testing::ElementsAre(12, 12, 12, 0, 12, 12, 0, 12, 12));
  }
}

// As in a list of addresses and telephone numbers, where the first address has two lines.
TEST(RoomBelow, WideTextsGoWithTheLabelsBesideThem) {
  // The first label below the text has a gap of 700 - 685 = 15 above it. This shrinks to 12 and
  // takes 3 of the growth of 24, which leaves 21. The gaps of 3 further down give nothing, so all
  // below moves by the same 21.
  const std::vector<CJXQ_FloatRect> neighbours = {
      {150, 280, 688, 712}, {50, 90, 673, 685},  {150, 260, 673, 685}, {50, 80, 658, 670},
      {150, 240, 658, 670}, {50, 100, 643, 655}, {150, 290, 643, 655}};
  const std::vector<float> distances =
      editors::PushDown({50, 85, 700, 712}, 24, neighbours, neighbours.size(), {}, {.usual = 36, .lowest = 4})
          .distances;
  EXPECT_EQ(distances[0], 0);
  EXPECT_THAT(std::span(distances).subspan(1), testing::Each(21));
}

// The prices of a bill stand beside each other, and may be wider than the name of their article. That may
// have a description below it.
TEST(RoomBelow, TheAmountsOfABillGoWithTheArticleRatherThanWithEachOther) {
  // The second round mirrors all boxes at the vertical axis, which swaps left and right edges and
  // changes their signs. The rules for what belongs to a line have to hold in both directions.
  for (const bool runs_to_the_left : {false, true}) {
    SCOPED_TRACE(runs_to_the_left);
    const auto place = [&](CJXQ_FloatRect box) {
      return runs_to_the_left ? CJXQ_FloatRect{-box.right, -box.left, box.bottom, box.top} : box;
    };
    std::vector<CJXQ_FloatRect> neighbours;
    for (const float top : {664.f, 622.f, 580.f}) {
      neighbours.push_back(place({280, 310, top - 12, top}));
      neighbours.push_back(place({340, 370, top - 12, top}));
      // In the last row the name is only 15 wide, half as much as each of the two amounts, so the
      // wider amounts could be mistaken for the leading text.
      neighbours.push_back(place({50, top < 600 ? 65.f : 150.f, top - 12, top}));
      neighbours.push_back(place({50, 150, top - 26, top - 14}));
    }
    const std::vector<float> distances = editors::PushDown(place({50, 150, 672, 706}), 12, neighbours,
                                                           neighbours.size(), {}, {.usual = 36, .lowest = 4})
                                             .distances;
    // Four boxes make one article. Its description ends 16 points above the next article, 638
    // against 622, and such a gap may give way, so the rows need not move equally far. Within a
    // row, however, all have to match its first box.
    for (size_t i = 0; i < distances.size(); i += 4) {
      EXPECT_GT(distances[i], 0);
      EXPECT_THAT(std::span(distances).subspan(i, 4), testing::Each(distances[i]));
    }
  }
}

// A text of two lines from 700 to 672 in a column from 50 to 250, which has grown by `growth`.
TEST(RoomBelow, WhatFollowsInTheColumnMovesDown) {
  using Rects = std::vector<CJXQ_FloatRect>;
  constexpr CJXQ_FloatRect kText{50, 250, 672, 700};
  const struct {
    const char* what;
    float growth;
    Rects neighbours;
    // For the case where white space gives way: the gap of 672 - 664 = 8 passes on all 14; that of
    // 600 - 580 = 20 shrinks to 12, which leaves 6; the last one of 500 - 488 = 12 gives nothing,
    // so that paragraph moves by 6 as well.
    std::vector<float> distances;
    // False where the text gets less than it asked for. In the case without room the neighbour
    // ends at 50 and may go down to 30, so it moves by 20 instead of 60.
    bool has_room = true;
    // A rule that spans the text limits it: in the drawn cell the neighbour ends at 642 and the
    // rule lies at 640, so 2 points are left. One from 260 to 400 lies beside the text and limits
    // nothing.
    std::vector<editors::FixedRule> rules = {};
    size_t text_count = 4;  // the others are paths
    // The foot case uses 75. Its line has its top at 66, and the paragraph above moves from 86 to
    // 72, which leaves exactly the 6 points needed above a foot, so the line stays.
    float foot = 0;
  } cases[] = {
      {"paragraphs keep their distances", 14, {{50, 250, 600, 664}, {50, 200, 500, 590}}, {14, 14}},
      {"white space gives way",
       14,
       {{50, 250, 600, 664}, {50, 250, 500, 580}, {50, 250, 400, 488}},
       {14, 6, 6}},
      {"nothing more moves behind it", 14, {{50, 250, 600, 640}, {50, 250, 500, 590}}, {0, 0}},
      {"other columns stay, also where they touch",
       14,
       {{50, 250, 600, 670}, {249.2f, 450, 600, 670}},
       {14, 0}},
      {"a table across the page takes all below along",
       14,
       {{260, 450, 630, 700}, {50, 450, 600, 670}, {260, 450, 500, 595}},
       {0, 14, 14}},
      {"frames and grounds around the text stay", 14, {{40, 260, 600, 710}, {0, 600, 0, 800}}, {0, 0}},
      {"what is above stays", 14, {{50, 250, 705, 740}}, {0}},
      {"not if they overlap", 14, {{50, 250, 600, 670}, {248.7f, 450, 600, 670}}, {14, 14}},
      {"a line that is set tightly moves too", 14, {{50, 250, 663, 677}}, {14}},
      {"one that stands half in the text does not", 14, {{50, 250, 660, 680}}, {0}},
      {"at the bottom gaps get narrower", 14, {{50, 250, 70, 662}, {50, 250, 46, 60}}, {10, 6}},
      {"the foot of the page stays as long as it can",
       14,
       {{50, 250, 86, 664}, {50, 90, 56, 66}},
       {14, 0},
       true,
       {},
       2,
       75},
      {"no room", 60, {{50, 250, 50, 670}}, {20}, false},
      {"rows stay together",
       14,
       {{260, 450, 672, 700}, {260, 300, 640, 668}, {50, 250, 640, 668}, {310, 450, 640, 668}},
       {0, 14, 14, 14}},
      {"bullets go with their text, not with another",
       14,
       {{50, 250, 630, 664}, {30, 36, 650, 664}, {30, 36, 620, 634}, {-60, -20, 650, 664}},
       {14, 14, 0, 0}},
      {"prices stay with the goods before them",
       14,
       {{50, 250, 650, 662}, {-10, 20, 650, 662}, {-80, -20, 650, 662}},
       {14, 0, 0}},
      {"but a number close to a text is its own",
       14,
       {{50, 250, 650, 662}, {10, 40, 650, 662}, {-80, -20, 650, 662}},
       {14, 14, 0}},
      {"texts of two lines at the side are labels in a table",
       14,
       {{50, 250, 624, 664}, {-40, 20, 638, 665}, {50, 250, 570, 614}, {-40, 20, 588, 615}},
       {14, 14, 14, 14}},
      {"but not in a side bar, where one happens to be level",
       14,
       {{50, 250, 624, 664}, {-40, 20, 638, 665}, {50, 250, 570, 614}, {-40, 20, 595, 622}},
       {14, 0, 14, 0}},
      {"paragraphs of the other column are no labels",
       14,
       {{50, 250, 560, 664}, {-170, 40, 560, 670}},
       {14, 0}},
      {"a table takes its outer rules along",
       14,
       {{40, 40.5f, 600, 664.2f},
        {140, 140.5f, 600, 664.2f},
        {260, 260.5f, 600, 664.2f},
        {40, 260.5f, 663.5f, 664}},
       {14, 14, 14, 14},
       true,
       {},
       0},
      {"a frame of pieces takes its corners along",
       14,
       {{40, 40.5f, 663.5f, 664},
        {40.5f, 260, 663.5f, 664},
        {260, 260.5f, 663.5f, 664},
        {40, 40.5f, 600, 663.5f},
        {260, 260.5f, 600, 663.5f}},
       {14, 14, 14, 14, 14},
       true,
       {},
       0},
      {"also one with a thick border",
       14,
       {{40, 46, 658, 664},
        {46, 260, 658, 664},
        {260, 266, 658, 664},
        {40, 46, 600, 658},
        {260, 266, 600, 658}},
       {14, 14, 14, 14, 14},
       true,
       {},
       0},
      {"texts with accents are in the row of those without",
       14,
       {{260, 450, 672, 698}, {50, 250, 649, 664}, {260, 450, 649, 661.4f}},
       {0, 14, 14}},
      {"boxes to tick go with their text",
       14,
       {{50, 250, 650, 662}, {30, 39, 652, 661}},
       {14, 14},
       true,
       {},
       1},
      {"so do numbers in a larger font, whose upper edge is higher",
       14,
       {{50, 250, 650, 662}, {24, 34, 648, 668}},
       {14, 14}},
      {"and a figure as high as two lines", 14, {{50, 250, 622, 662}, {28, 45, 630, 660}}, {14, 14}},
      {"but not words in the margin that run upwards",
       14,
       {{50, 250, 602, 662}, {28, 40, 608, 658}},
       {14, 0}},
      {"nor short words of another column", 14, {{50, 90, 650, 662}, {20, 45, 650, 662}}, {14, 0}},
      {"also those beside its other lines",
       14,
       {{50, 250, 622, 662}, {30, 42, 650, 662}, {29.2f, 42, 636, 648}, {10, 22, 636, 648}},
       {14, 14, 14, 0},
       true,
       {},
       1},
      {"also large ones that stand higher than their line",
       14,
       {{50, 250, 650, 662}, {24, 44, 655, 675}},
       {14, 14},
       true,
       {},
       1},
      {"an ornament in the corner of the page stays, and is not in the way",
       14,
       {{50, 250, 600, 664}, {50, 250, 400, 590}, {200, 300, 0, 500}},
       {14, 14, 0},
       true,
       {},
       2},
      {"so do small bullets, which stand lower",
       14,
       {{50, 250, 622, 662}, {28, 36, 650, 657}, {28, 36, 636, 643}},
       {14, 14, 0},
       true,
       {},
       1},
      {"bullets of text that runs to the left",
       14,
       {{50, 250, 650, 662}, {274, 284, 651, 661}, {310, 320, 651, 661}},
       {14, 14, 0},
       true,
       {},
       1},
      {"not those of the next column",
       14,
       {{50, 250, 650, 662}, {300, 500, 650, 662}, {270, 280, 651, 661}},
       {14, 0, 0},
       true,
       {},
       2},
      {"numbers of another table stay",
       14,
       {{50, 250, 650, 662}, {15, 40, 650, 662}, {44, 44.5f, 600, 665}},
       {14, 0, 0},
       true,
       {},
       2},
      {"justified paragraphs of two columns are no row",
       14,
       {{260, 460, 672, 700}, {50, 250, 640, 668}, {260, 460, 640, 668}},
       {0, 14, 0}},
      {"nor are ragged ones, whose next paragraphs begin at different heights",
       14,
       {{260, 440, 672, 700},
        {50, 250, 640, 664},
        {260, 440, 620, 664},
        {50, 250, 590, 632},
        {260, 440, 580, 612}},
       {0, 14, 0, 14, 0},
       true,
       {},
       5},
      {"pieces of one line stay together",
       14,
       {{50, 250, 660, 661}, {251.8f, 450, 660.4f, 661.4f}, {260, 450, 600, 650}},
       {14, 14, 14}},
      {"a line of the column on the left stays, if it is hardly lower",
       14,
       {{50, 250, 650, 662}, {60, 100, 648.1f, 648.7f}, {-60, -20, 648.3f, 648.9f}},
       {14, 14, 0}},
      {"in a drawn cell, down to its rule",
       14,
       {{50, 250, 642, 664}, {50, 250, 600, 630}},
       {2, 0},
       false,
       {{40, 260, 640}}},
      {"not out of other cells, whose rule letters may touch",
       14,
       {{50, 250, 650, 664}},
       {0},
       false,
       {{40, 260, 673.5f}}},
      {"beside a drawing", 14, {{50, 250, 650, 664}}, {14}, true, {{260, 400, 668}}},
  };
  // Gaps shrink below 12 before anything goes under the floor of 40. Where the neighbours end at
  // 70 and 46, both gaps of 10 become 6: 14 - 4 = 10 for the first and 10 - 4 = 6 for the second,
  // which then ends at 40. Only when that is not enough do texts go on to 30.
  constexpr float kFloor = 40, kLowest = 30, kLineHeight = 14;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Several cases have fewer than four boxes and keep the default count, so it is cut to the
    // number of boxes there are.
    const editors::PushedDown pushed =
        editors::PushDown(kText, c.growth, c.neighbours, std::min(c.text_count, c.neighbours.size()), c.rules,
                          {kFloor, kLowest, c.foot}, kLineHeight);
    // The comparison also fails if the number of distances differs from that of the expected ones.
    EXPECT_THAT(pushed.distances, testing::Pointwise(testing::FloatNear(0.01f), c.distances));
    EXPECT_EQ(pushed.has_room, c.has_room);
  }
}

// A text of two lines moves down by 14, and its labels with it.
TEST(RoomBelow, LabelsAreToldFromWhatStandsBesideAText) {
  // This is the neighbour that moves, not the text that grows. It stands 10 points below the
  // latter, too little to give way, so it always gets the whole 14, and the box beside it either
  // the same or nothing.
  constexpr CJXQ_FloatRect kText{50, 250, 634, 662};
  const struct {
    const char* what;
    CJXQ_FloatRect box;
    // `is_drawn` makes the box a path instead of a text, and other limits hold for these. A text
    // from 14 to 34 that stands a little higher than its line is a number, while a drawn box from
    // 24 to 44 that rises 12 above the text is not.
    bool is_label, is_drawn = false;
  } cases[] = {
      {"a number in the margin", {-5, 5, 650, 662}, true},
      {"a number in a larger font", {14, 34, 646, 664}, true},
      {"a narrow figure as high as two lines", {30, 41, 629, 659}, true},
      {"two such figures", {20, 47, 629, 659}, false},
      {"a word", {8, 49, 650, 662}, false},
      {"a lower line", {30, 40, 644, 656}, false},
      {"a box to tick", {21, 33, 636, 648}, true, true},
      {"one that stands above the text", {24, 44, 654, 674}, false, true},
      {"a button", {28.8f, 42, 636, 648}, false, true},
      {"a dot beside the second line", {38, 45, 636, 643}, false, true},
      {"a dot far to the left", {15, 20, 652, 657}, false, true},
      {"a dot far to the right", {288, 298, 651, 661}, false, true},
      {"a dash", {30, 42, 649, 655}, false, true},
      {"a shape as high as a letter", {30, 42, 648.5f, 657.5f}, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<CJXQ_FloatRect> neighbours = {kText, c.box};
    // With a count of 1 the second box is taken for a path, with 2 for a text.
    EXPECT_THAT(
        editors::PushDown({50, 250, 672, 700}, 14, neighbours, c.is_drawn ? 1 : 2, {}, {36, 4}, 14).distances,
        testing::ElementsAre(14, c.is_label ? 14 : 0));
  }
}

// Rows stay together, although only the cells on the left are in the way. Tall ones are paragraphs of two
// columns, which happen to be level.
TEST(RoomBelow, CellsOfSeveralLinesMakeARow) {
  // The heights lie on either side of the 80 points up to which Pushing takes a text for a cell.
  // The box beside the text ends 1.2 lower and is 10 narrower, so the two are nearly level at the
  // bottom but not as wide as justified columns.
  for (const float height : {60.0f, 100.0f}) {
    SCOPED_TRACE(height);
    const float bottom = 700 - height;
    const std::vector<CJXQ_FloatRect> neighbours = {{260, 450, bottom - 1.2f, 700},
                                                    {50, 250, bottom - 30, bottom - 8},
                                                    {260, 400, bottom - 30, bottom - 8}};
    // The box at the right begins at 260 and the text ends at 250, so it moves only where the row
    // is recognised.
    EXPECT_THAT(editors::PushDown({50, 250, bottom, 700}, 14, neighbours, 3, {}, {36, 4}).distances,
                testing::ElementsAre(0, 14, height < 80 ? 14 : 0));
  }
}

// A heading stands 20 points below the text, which grows by a line of 14, and a paragraph closely below that.
// On a nearly full page both gaps give way, in proportion.
TEST(RoomBelow, GapsAboveHeadingsStayWhereThePageHasRoom) {
  // With free room both gaps, 672 - 652 = 20 and 640 - 632 = 8, stay as they are. Down to the foot
  // the values fit Shrinking::Keep with a least of 3 and a share of 0.375: the gaps give 17 *
  // 0.375 = 6.375 and 5 * 0.375 = 1.875, so 14 becomes 7.625 and then 5.75.
  const struct {
    const char* what;
    CJXQ_FloatRect paragraph;
    std::vector<editors::FixedRule> frames;
    // In the third case the paragraph ends at 66 - 4 = 62, just 6 above the number at 56. In the
    // fourth it ends at 58, below the foot at 60, so the line after it counts as part of the text
    // and moves along.
    std::vector<float> distances;  // of the heading, the paragraph and the page's number
  } cases[] = {{"free room", {50, 250, 300, 632}, {}, {14, 14, 0}},
               {"down to the foot", {50, 250, 74, 632}, {}, {7.625f, 5.75f, 0}},
               {"narrower gaps before the foot moves", {50, 250, 66, 632}, {}, {4, 4, 0}},
               {"the last line of a text is no foot", {50, 250, 58, 632}, {}, {6, 6, 6}},
               {"both gaps give way together", {50, 250, 75.5f, 615}, {}, {10.8125f, 6.6875f, 0}},
               {"in a frame", {50, 250, 116, 632}, {{40, 260, 100}}, {10.8125f, 9.875f, 0}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const std::vector<CJXQ_FloatRect> neighbours = {{50, 250, 640, 652}, c.paragraph, {50, 90, 46, 56}};
    const editors::Floors floors = {
        .usual = 40, .lowest = 4, .foot = 60, .keeps_gaps = true, .frames = c.frames};
    // Exact comparison works here because the expected values are sums of powers of two, which a
    // float holds without rounding.
    EXPECT_EQ(editors::PushDown({50, 250, 672, 700}, 14, neighbours, 3, {}, floors, 14).distances,
              c.distances);
  }
}

TEST(RoomBelow, WideGapsShrinkNoFurtherThanItTakes) {
  // The gaps are 672 - 634 = 38 and 622 - 586 = 36. When the heading moves by 23, 33 points remain
  // above it and 13 below, just more than the usual 12, so the paragraph can stay. With the whole
  // 28 only 8 would be left below.
  const std::vector<CJXQ_FloatRect> neighbours = {{50, 250, 622, 634}, {50, 250, 70, 586}, {50, 90, 46, 56}};
  const editors::Floors floors = {.usual = 40, .lowest = 4, .foot = 60, .keeps_gaps = true};
  EXPECT_THAT(editors::PushDown({50, 250, 672, 700}, 28, neighbours, 3, {}, floors, 14).distances,
              testing::ElementsAre(23, 0, 0));
}

// A heading and its paragraph stand far enough below to stay, but would then stand closer than before.
TEST(RoomBelow, WideGapsStayUnlessColumnsWouldPart) {
  // The gap above the heading is 30, and 16 of it would remain after growing by 14. Both still
  // move by 14, so that the heading keeps its distance from the text.
  constexpr editors::Floors kFloors = {.usual = 40, .lowest = 4, .foot = 60, .keeps_gaps = true};
  std::vector<CJXQ_FloatRect> neighbours = {{50, 250, 630, 642}, {50, 250, 560, 626}};
  // It captures the list by reference, so each call sees the boxes as they have been changed in
  // between.
  const auto push = [&] {
    return editors::PushDown({50, 250, 672, 700}, 14, neighbours, neighbours.size(), {}, kFloors, 14)
        .distances;
  };
  EXPECT_THAT(push(), testing::ElementsAre(14, 14));
  // A second column has a heading at the same height. Moving only the first one would put the two
  // out of line, so now nothing moves.
  neighbours.push_back({300, 500, 630, 642});
  EXPECT_THAT(push(), testing::ElementsAre(0, 0, 0));
  // A heading that is not in the way, but belongs to a table that would be.
  neighbours = {{260, 400, 644, 656}, {50, 400, 560, 642}};
  EXPECT_THAT(push(), testing::ElementsAre(0, 0));
  // A note with the line that leads from its frame to a drawing.
  neighbours = {{50, 250, 560, 642}, {264, 310, 600, 601}};
  EXPECT_THAT(push(), testing::ElementsAre(0, 0));
}

TEST(RoomBelow, TheLastLineLeavesTheMarginBeforeAnotherOneCoversIt) {
  // The text would grow down to 16 and cover the line that reaches up to 26. Moving by 12 puts
  // that line at 2, below the lowest floor of 4 but still above the edge at 0.
  const editors::PushedDown pushed = editors::PushDown({50, 250, 28, 40}, 12, {{{50, 250, 14, 26}}}, 1, {},
                                                       {.usual = 14, .lowest = 4, .edge = 0});
  EXPECT_THAT(pushed.distances, testing::ElementsAre(12));
}

// Returns how far the other texts move when one of two lines in a table grows by a line.
std::vector<float> GrowRow(const editors::DrawnTable& table, const std::vector<CJXQ_FloatRect>& texts) {
  // Surroundings are filled in by hand, with one empty list of edges for each text, so that the
  // lists stay parallel. The growing text always reaches from 672 to 700 and grows by a line of
  // 14.
  const editors::Surroundings around = {.text = {50, 250, 672, 700},
                                        .rects = texts,
                                        .edges = std::vector<pdf::PathEdges>(texts.size()),
                                        .text_count = texts.size(),
                                        .floors = {36, 4},
                                        .line_height = 14};
  return editors::FindRoomBelow(around, &table, 14).distances;
}

// Behind another text, a number is one of a table beside this one.
TEST(RoomBelow, NumbersBeforeATableGoWithItsRows) {
  const editors::DrawnTable table = {{40, 260, 500, 705}, {40, 260, 660, 705}, {}};
  const std::vector<CJXQ_FloatRect> neighbours = {
      {50, 250, 600, 612}, {25, 38, 600, 612}, {50, 250, 560, 572}, {25, 38, 560, 572}, {-60, 20, 560, 572}};
  // The text ends at 672 and the rule of its cell lies at 660. Of these 12 points 6 remain, so the
  // rows below move by 14 - 6 = 8. The number at index 3 has another text to its left and is taken
  // for a part of that table, so both stay.
  EXPECT_THAT(GrowRow(table, neighbours), testing::ElementsAre(8, 8, 8, 0, 0));
}

// Its frame follows it, so the table ends with that beside it.
TEST(RoomBelow, ATallTextMovesWithTheRowInWhichItBegins) {
  // The text begins at 650, inside the table that ends at 600, but reaches down to 400. Both it
  // and the line closely below it have to move by the same 8 as the row.
  const editors::DrawnTable table = {{40, 260, 600, 705}, {40, 260, 660, 705}, {}};
  const std::vector<CJXQ_FloatRect> neighbours = {{160, 250, 400, 650}, {160, 250, 380, 392}};
  EXPECT_THAT(GrowRow(table, neighbours), testing::ElementsAre(8, 8));
}

// Its letters already reach below the rule, as in many narrow rows.
TEST(RoomBelow, ATightRowGrowsWithItsText) {
  // The rule at 674.5 already lies above the lower edge of the text at 672, so there is no white
  // space in the cell to use up, and the next row gets the whole 14.
  const editors::DrawnTable table = {{40, 260, 500, 705}, {40, 260, 674.5f, 705}, {}};
  const std::vector<CJXQ_FloatRect> next_row = {{50, 250, 640, 668}};
  EXPECT_THAT(GrowRow(table, next_row), testing::ElementsAre(14));
}

// What stands on a page of 600 to 800 points, around a text.
class PageAround {
 public:
  // Its move does nothing, so Move can be called on a page with texts, but their boxes stay where
  // they were added.
  void AddText(const CJXQ_FloatRect& rect) {
    Add({.key = nullptr, .on_page = rect, .move = [](CJXQ_PointF) {}, .is_text = true});
  }
  // It has no function to move it, so tests with pictures only ask for room and carry nothing out.
  void AddPicture(const CJXQ_FloatRect& rect) {
    Add({.key = nullptr, .on_page = rect, .move = {}, .is_image = true});
  }
  // Sets the stroke, which makes the shape a drawn line; AddGround sets a fill instead.
  CJXQPDF_PathObject& AddShape(const CJXQ_PathData& shape) {
    CJXQPDF_PathObject& path = AddPath();
    path.path.GetModify() = shape;
    path.stroke = true;
    return Finish(path);
  }
  CJXQPDF_PathObject& AddLine(CJXQ_PointF from, CJXQ_PointF to) {
    CJXQ_PathData line;
    line.MoveTo(from.x, from.y);
    line.LineTo(to.x, to.y);
    return AddShape(line);
  }
  void AddGround(const CJXQ_FloatRect& rect) {
    CJXQPDF_PathObject& path = AddPath();
    path.path = CJXQPDF_Path::FromRect(rect);
    path.fill_rule = pdf::FillRule::Winding;
    Finish(path);
  }

  // Works from the boxes in `neighbours`, which do not follow when objects move. A test that moves
  // something and then asks again has to refresh `on_page` first.
  editors::PushedDown FindRoom(const CJXQ_FloatRect& text, float growth) {
    return editors::FindRoomBelow(room.GetSurroundings(neighbours, text, {}, {0, 600, 0, 800}), nullptr,
                                  growth);
  }

  std::vector<editors::Neighbour> neighbours;
  editors::RoomBelow room;

 private:
  // The address of a small allocation of its own serves as the key, so it is unique and stays
  // valid when the vectors grow.
  void Add(editors::Neighbour neighbour) {
    keys_.push_back(std::make_unique<int>());
    neighbour.key = keys_.back().get();
    neighbours.push_back(std::move(neighbour));
  }
  // Paths are allocated one by one, because tests and the move functions hold references to them
  // while more are added.
  CJXQPDF_PathObject& AddPath() { return *paths_.emplace_back(std::make_unique<CJXQPDF_PathObject>()); }
  // The bounding box has to be calculated before the painted box is taken from the path.
  CJXQPDF_PathObject& Finish(CJXQPDF_PathObject& path) {
    path.CalcBoundingBox();
    Add({.key = nullptr,
         .on_page = path.GetPaintedBox(),
         .move =
             [&path](CJXQ_PointF by) {
               path.Transform({1, 0, 0, 1, by.x, by.y});
             },
         .path = &path});
    return path;
  }

  std::vector<std::unique_ptr<CJXQPDF_PathObject>> paths_;
  std::vector<std::unique_ptr<int>> keys_;
};

// The second text ends 5 points above the ground at the foot. If this counts as a bar, the text
// may move by at most these 5; otherwise it either stays or goes further.
TEST(RoomBelow, TextKeepsOffTheBarAtTheFootOfASlide) {
  const struct {
    const char* what;
    // The first piece runs from `left` to 300, the second from `right - width` to `right`. With a
    // width of 250 and a right edge of 600 it begins at 350, which leaves a gap of 50 between
    // them.
    float left, width, right;  // of the second of its pieces
    bool is_bar;
    float height = 40;
  } cases[] = {
      {"across the paper", 0, 300, 600, true},
      {"with a gap", 0, 250, 600, false},
      {"with the margins of the page", 60, 240, 540, true},
      {"with wider ones", 90, 210, 510, false},
      {"that ends in the page", 50, 200, 500, false},
      {"with two lines of text in it", 0, 300, 600, true, 85},
      {"of the height of a picture", 0, 300, 600, false, 130},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PageAround page;
    page.AddText({50, 550, 300, 660});
    page.AddText({50, 550, c.height + 5, 290});
    page.AddText({310, 400, 10, 20});
    page.AddGround({c.left, 300, 0, c.height});
    page.AddGround({c.right - c.width, c.right, 0, c.height});
    const std::vector<float> distances = page.FindRoom({50, 550, 672, 700}, 14).distances;
    EXPECT_EQ(distances[1] > 0 && distances[1] <= 5, c.is_bar);
    // The line inside the bar and the two pieces of the bar stay in each case, whether or not they
    // are taken for one.
    EXPECT_THAT(std::span(distances).subspan(2), testing::Each(0));
  }
}

// The reasons are checked after Move, since this copies them from the result of the search into
// the room. Each case fills the page a little more than a plain one and so reaches another way of
// making room or another floor.
TEST(RoomBelow, TellsWhyThingsHaveMoved) {
  constexpr CJXQ_FloatRect kText{50, 250, 672, 700}, kNumber{140, 160, 20, 30};
  const struct {
    const char* what;
    std::vector<CJXQ_FloatRect> texts;
    const char *way, *floor;
  } cases[] = {
      {"half a page", {{50, 250, 400, 662}}, "gaps stay", ""},
      {"notes below a wide gap",
       {{50, 250, 110, 662}, {50, 130, 32, 75}, kNumber},
       "wide gaps shrink",
       "the margin"},
      {"a full page with a number", {{50, 250, 42, 658}, kNumber}, "the foot stays", "the foot of the page"},
      {"a full page", {{50, 250, 10, 670}}, "", "the edge of the paper"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PageAround page;
    for (const CJXQ_FloatRect& text : c.texts) page.AddText(text);
    editors::Pushes pushes;
    page.room.Move(page.neighbours, page.FindRoom(kText, 14), nullptr, kText, {}, pushes);
    const editors::Reasons& why = page.room.why;
    EXPECT_EQ(why.way, c.way);
    // Where no floor has limited the move the pointer is null, which the test writes as an empty
    // name.
    EXPECT_EQ(why.floor ? why.floor->name : "", c.floor);
  }
}

// Its lower edge moves, its upper one stays.
TEST(RoomBelow, AFrameOfFourLinesGrowsWithItsSides) {
  PageAround page;
  CJXQPDF_PathObject& upper = page.AddLine({40, 710}, {260, 710});
  CJXQPDF_PathObject& lower = page.AddLine({40, 660}, {260, 660});
  // The sides are drawn in opposite directions, one upwards and one downwards, so the test also
  // shows that the order of their points does not matter for which end moves.
  CJXQPDF_PathObject& left = page.AddLine({40, 660}, {40, 710});
  CJXQPDF_PathObject& right = page.AddLine({260, 710}, {260, 660});
  constexpr CJXQ_FloatRect kText{50, 250, 672, 700};
  // Reads the shapes through their matrices, so that a path counts as moved whether its points or
  // its matrix have changed.
  const auto ends = [&] {
    std::vector<float> found;
    for (const CJXQPDF_PathObject* path : {&upper, &lower, &left, &right}) {
      const CJXQ_FloatRect box = path->path->GetBoundingBox();
      found.push_back(path->matrix.TransformRect(box).bottom);
      found.push_back(path->matrix.TransformRect(box).top);
    }
    return found;
  };
  const std::vector<float> at_first = ends();
  editors::Pushes pushes;
  // Growth is counted from the first layout. The three rounds therefore add pushes of 14, 14 and
  // -14, and the last one brings the frame back to where the first had left it.
  for (const float growth : {14.0f, 28.0f, 14.0f}) {
    SCOPED_TRACE(growth);
    // The room puts back its earlier moves starting from the present boxes. With stale ones it
    // would take them back from boxes that had never moved.
    for (editors::Neighbour& neighbour : page.neighbours) neighbour.on_page = neighbour.path->GetPaintedBox();
    page.room.Move(page.neighbours, page.FindRoom(kText, growth), nullptr, kText, {}, pushes);
    EXPECT_THAT(ends(), testing::ElementsAre(710, 710, 660 - growth, 660 - growth, 660 - growth, 710,
                                             660 - growth, 710));
  }
  // Each side has several stretches by now, and each holds the whole shape from before its own
  // move. Undone in any other order, a later one would leave a shape from the middle.
  std::ranges::reverse(pushes);
  page.room.Repeat(page.neighbours, pushes, /*back=*/true);
  // The ends match exactly because distances are rounded to 1/64, so that adding and subtracting
  // them leaves no remainder.
  EXPECT_EQ(ends(), at_first);
}

// Heights are rounded while somebody types, and each move is a step to undo.
TEST(RoomBelow, NothingMovesByLessThanAnybodySees) {
  constexpr CJXQ_FloatRect kText{50, 250, 672, 700};
  PageAround page;
  page.AddLine({40, 660}, {260, 660});
  editors::Pushes pushes;
  // Move rounds to 1/64: 14.0065 * 64 is 896.4, which becomes 896 and so 14 again. The difference
  // to the first move is zero, so no push is added and Move returns false.
  for (const float growth : {14.0f, 14.0065f}) {
    const editors::PushedDown down = page.FindRoom(kText, growth);
    EXPECT_EQ(page.room.Move(page.neighbours, down, nullptr, kText, {}, pushes), growth == 14);
    page.neighbours[0].on_page = page.neighbours[0].path->GetPaintedBox();
  }
}

// The number of a page stays, and gaps above it shrink instead.
TEST(RoomBelow, TheLastLineOfAFormIsNoFoot) {
  // The last line stands 20.8 or 25 below the one before, which itself has a gap of 20. Nearly
  // equal gaps make it one more line of the form, and a clearly wider one makes it the foot.
  for (const float last_gap : {20.8f, 25.0f}) {  // the gap above it is 20
    SCOPED_TRACE(last_gap);
    PageAround page;
    page.AddText({50, 550, 200, 662});
    page.AddText({50, 250, 168, 180});
    page.AddText({50, 250, 156 - last_gap, 168 - last_gap});
    EXPECT_EQ(page.FindRoom({50, 550, 672, 700}, 14).distances.back(), last_gap > 21 ? 0 : 14);
  }
  PageAround numbered;
  numbered.AddText({50, 550, 200, 662});
  numbered.AddText({50, 250, 168, 180});
  // The gap above this number is 168 - 148 = 20, no wider than the one before, but it stands in
  // the middle of the page and has to stay nevertheless.
  numbered.AddText({290, 310, 136, 148});
  EXPECT_EQ(numbered.FindRoom({50, 550, 672, 700}, 14).distances.back(), 0);
  // The head is 700 - 660 = 40 above the text, and the foot 100 - 75 = 25 below it. The wider gap
  // above must not make the foot look like a line of the text.
  PageAround below_head;  // which stands further from the text than the foot does
  below_head.AddText({50, 550, 700, 712});
  below_head.AddText({50, 90, 63, 75});
  EXPECT_EQ(below_head.FindRoom({50, 550, 100, 660}, 14).distances.back(), 0);
}

// Some producers draw frames with narrow pictures, and dotted lines with one for each dot.
TEST(RoomBelow, SidesThatArePicturesGrowUnlessTheyAreDots) {
  // The first picture stands upright at the left of the text, on a flat one that closes the frame
  // below. The cases differ in width, where 7 is still a side and 10 is not, and in height, where
  // 15 is enough and 9 is not.
  const struct {
    const char* what;
    float width, height;
    bool is_side;
  } cases[] = {{"a side", 0.5f, 40, true},
               {"a short one", 0.5f, 15, true},
               {"a thick one", 7, 40, true},
               {"a picture", 10, 40, false},
               {"a dash", 0.5f, 9, false}};
  CJXQPDF_ImageObject image;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PageAround page;
    page.AddPicture({40, 40 + c.width, 660, 660 + c.height});
    page.AddPicture({40, 260, 659.5f, 660});
    // One image serves for both, because the test only looks for room and leaves the image
    // unchanged.
    for (editors::Neighbour& neighbour : page.neighbours) neighbour.image = &image;
    // The expected size is a truth value: one side or none.
    EXPECT_THAT(page.FindRoom({50, 250, 672, 700}, 14).sides, testing::SizeIs(c.is_side));
  }
}

// The gaps above it shrink instead. A thin line below it is no bar.
TEST(RoomBelow, TheNumberOfAFullPageStays) {
  PageAround page;
  page.AddText({50, 550, 84, 662});
  page.AddText({50, 90, 50, 66});
  page.AddGround({0, 600, 0, 6});
  // After moving by 12 the text ends at 84 - 12 = 72, 6 above the number at 66, which is the least
  // gap above a foot. The remaining 2 points come from the gap above the text, which narrows from
  // 10 to 8.
  EXPECT_THAT(page.FindRoom({50, 550, 672, 700}, 14).distances, testing::ElementsAre(12, 0, 0));
}

// The last text of the page ends so far above the edge of the paper.
TEST(RoomBelow, TextsGoDownToTheMargin) {
  // From 55 the text can move by the whole 14 and ends at 41. From 45 that would lead to 31, so it
  // moves by only 6 and ends at 39, while the gap of 10 above it shrinks to 2.
  for (const float bottom : {55.0f, 45.0f}) {
    SCOPED_TRACE(bottom);
    PageAround page;
    page.AddText({50, 550, bottom, 662});
    EXPECT_EQ(page.FindRoom({50, 550, 672, 700}, 14).distances[0], bottom > 50 ? 14 : 6);
  }
}

// Frames may have round corners.
TEST(RoomBelow, CurvesAreDrawings) {
  PageAround page;
  CJXQ_PathData hill, frame;
  hill.MoveTo(100, 300);
  hill.LineTo(300, 300);
  // Four arches of 50 points lead back along the base from 300 to 100. The frame below has just
  // two curves, each rounding a corner by 10 points, and must not count as a drawing.
  for (const float x : {250.0f, 200.0f, 150.0f, 100.0f}) hill.CurveTo(x + 40, 350, x + 10, 350, x, 300);
  frame.MoveTo(110, 400);
  frame.LineTo(290, 400);
  frame.CurveTo(295, 400, 300, 405, 300, 410);
  frame.LineTo(300, 500);
  frame.LineTo(100, 500);
  frame.LineTo(100, 410);
  frame.CurveTo(100, 405, 105, 400, 110, 400);
  page.AddShape(hill);
  page.AddShape(frame);
  EXPECT_THAT(page.room.GetSurroundings(page.neighbours, {50, 250, 672, 700}, {}, {0, 600, 0, 800}).drawings,
              testing::SizeIs(1));
}

// Only what lies below its growing row moves.
TEST(RoomBelow, RulesThatEndAtTheTopOfATableStay) {
  PageAround page;
  page.AddLine({100, 700}, {100, 740});
  page.AddLine({40, 700}, {260, 700});
  page.AddLine({40, 660}, {260, 660});
  // The last list holds the indices of the table's own paths, here the two horizontal rules. The
  // upright line at index 0 ends at 700, where the table begins, and is not among them.
  const editors::DrawnTable table = {{40, 260, 660, 700}, {40, 260, 660, 700}, {1, 2}};
  const editors::Surroundings around =
      page.room.GetSurroundings(page.neighbours, {50, 250, 662, 695}, {}, {0, 600, 0, 800});
  // The upper rule gets a distance too, as do all paths of the table: it tells how far what lies
  // below the cut is to move. The gap between the text at 662 and the rule at 660 is too narrow to
  // take up any of the 14.
  EXPECT_THAT(editors::FindRoomBelow(around, &table, 14).distances, testing::ElementsAre(0, 14, 14));
}

// Lines run over it from side to side.
TEST(RoomBelow, AWatermarkStays) {
  // The texts are centred at 300, like the page. The seal, with its centre at 330 and a width of
  // 270, still counts, but not the picture centred at 250. Others fail by a width of 200, by a
  // height of 180, or because they end at 580 and do not reach the upper text.
  const struct {
    const char* what;
    CJXQ_FloatRect picture;
    bool is_watermark;
  } cases[] = {{"a large one", {100, 500, 300, 670}, true},
               {"a seal in the middle of uneven margins", {195, 465, 430, 670}, true},
               {"a picture between two texts", {100, 500, 300, 580}, false},
               {"a small one behind the end of a text", {200, 400, 430, 670}, false},
               {"a low one", {100, 500, 490, 670}, false},
               {"one on the left of the page", {70, 430, 430, 670}, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    PageAround page;
    page.AddText({50, 550, 600, 660});
    page.AddText({50, 550, 500, 590});
    page.AddPicture(c.picture);
    EXPECT_THAT(page.FindRoom({50, 550, 672, 700}, 14).distances,
                testing::ElementsAre(14, 14, c.is_watermark ? 0 : 14));
  }
}

// The page's picture is cut into strips, each of which has a white ground. A text lies on the upper two.
TEST(RoomBelow, StripsOfThePictureBehindATextStay) {
  constexpr CJXQ_FloatRect kText{50, 250, 540, 640}, kPage{0, 600, 0, 800};
  std::vector<editors::Neighbour> neighbours = {
      {.key = &kText, .on_page = {50, 250, 480, 530}, .move = {}, .is_text = true}};
  std::vector<std::unique_ptr<CJXQPDF_PathObject>> grounds;
  // The text from 540 to 640 lies on the strips from 600 to 700 and from 500 to 600. The lower two
  // do not touch it, but belong to the same picture and have to stay with the others.
  for (const float bottom : {600.0f, 500.0f, 400.0f, 300.0f}) {
    const CJXQ_FloatRect strip{0, 600, bottom, bottom + 100};
    CJXQPDF_PathObject& ground = *grounds.emplace_back(std::make_unique<CJXQPDF_PathObject>());
    ground.path = CJXQPDF_Path::FromRect(strip);
    ground.fill_rule = pdf::FillRule::Winding;
    ground.CalcBoundingBox();
    // The ground is added before the picture of its strip, and each gets an address of its own as
    // key, since both have the same box.
    neighbours.push_back({.key = &ground, .on_page = strip, .move = {}, .path = &ground});
    neighbours.push_back({.key = &ground.path, .on_page = strip, .move = {}, .is_image = true});
  }
  const editors::Surroundings around = editors::RoomBelow().GetSurroundings(neighbours, kText, {}, kPage);
  EXPECT_FALSE(editors::FindDrawnTable({60, 630}, around.edges));
  // First comes the text below, which moves by the whole 14, then four pairs of ground and
  // picture, which stay.
  EXPECT_THAT(editors::FindRoomBelow(around, nullptr, 14).distances,
              testing::ElementsAre(14, 0, 0, 0, 0, 0, 0, 0, 0));
}

// Draws a hull of many planks with a mast, from 720 to 565, and a rule below it.
void AddBoat(PageAround& page) {
  page.AddLine({300, 600}, {300, 720});
  page.AddLine({300, 720}, {390, 640});
  page.AddLine({390, 640}, {60, 600});
  // With the three lines above these are 18 paths. The planks go from 600 down to 572 and get
  // shorter by 4 each, and the rule below them comes last, at index 18.
  for (int plank = 0; plank < 15; ++plank) {
    const float y = 600.0f - 2 * plank;
    page.AddLine({60.0f + 2 * plank, y}, {390.0f - 2 * plank, y});
  }
  page.AddLine({60, 565}, {390, 565});
}

// Its mast stands beside the text, and its planks reach below it.
TEST(RoomBelow, ABoatOfManyPathsStaysWhole) {
  PageAround page;
  AddBoat(page);
  // Growing by 90, the text would end at 582, among the planks. The boat still has to stay as a
  // whole, and only the rule below it moves.
  const std::vector<float> distances = page.FindRoom({50, 250, 672, 700}, 90).distances;
  EXPECT_THAT(std::span(distances).first(18), testing::Each(0));
  EXPECT_GT(distances[18], 0);
}

TEST(RoomBelow, TheNameOnABoatStaysWhereATextBesideItGrows) {
  PageAround page;
  page.AddText({150, 210, 580, 590});
  page.AddText({400, 580, 722, 752});
  AddBoat(page);
  // The growing text begins at 400, while the boat ends at 390. The name, at index 0, lies on the
  // hull and stays with it; the text at index 1 is 4 points below the growing one and moves by the
  // whole 14.
  const std::vector<float> distances = page.FindRoom({400, 580, 756, 790}, 14).distances;
  EXPECT_EQ(distances[0], 0);
  EXPECT_EQ(distances[1], 14);
}

// Word processors draw its sides line by line, and a dot at each corner.
TEST(RoomBelow, AFrameOfManyPiecesIsNoDrawing) {
  PageAround page;
  for (const float x : {40.0f, 260.0f}) {
    // Each side consists of ten lines of 12 points, and gets two dots of half a point. So many
    // pieces close together could pass for a drawing, which would stay; the lower rule, added
    // last, has to move instead.
    for (float top = 720; top > 600; top -= 12) page.AddLine({x, top}, {x, top - 12});
    for (const float y : {600.0f, 720.0f}) page.AddGround({x - 0.25f, x + 0.25f, y - 0.25f, y + 0.25f});
  }
  page.AddLine({40, 720}, {260, 720});
  page.AddLine({40, 600}, {260, 600});
  EXPECT_GT(page.FindRoom({50, 250, 604, 716}, 14).distances.back(), 0);
}

// Spreadsheets draw all rules of a sheet as one path, also those around what stands below the table.
TEST(DrawnTable, GroupsOfColumnsWithNarrowGapsAreOneTable) {
  // The rules of the left group end at 250, and those of the right one begin at 262 or 290. There
  // are no upright lines, so only the width of the gap can tell whether they belong together.
  for (const float gap : {12.0f, 40.0f}) {
    SCOPED_TRACE(gap);
    std::vector<pdf::PathEdges> paths(1);
    for (const float y : {540.0f, 520.0f, 500.0f, 480.0f}) {
      paths[0].push_back({50, 250, y, y});
      paths[0].push_back({250 + gap, 400, y, y});
    }
    paths[0].push_back({200, 250, 400, 400});
    const auto table = editors::FindDrawnTable({100, 510}, paths);
    ASSERT_TRUE(table);
    EXPECT_EQ(table->cell, CJXQ_FloatRect(50, 250, 500, 520));
    // As one table it also takes in the lone rule at 400, and its path is listed. With the wide
    // gap the table ends at 250 and 480, and the path is not listed, since it also draws the group
    // on the right.
    EXPECT_EQ(table->rect, gap < 20 ? CJXQ_FloatRect(50, 400, 400, 540) : CJXQ_FloatRect(50, 250, 480, 540));
    EXPECT_EQ(table->paths.size(), gap < 20 ? 1 : 0);
  }
}

TEST(DrawnTable, GroundsOfSeveralRowsAreOneTable) {
  const auto ground = [](float bottom, float top) {
    return pdf::PathEdges{
        {50, 250, top, top}, {50, 250, bottom, bottom}, {50, 50, bottom, top}, {250, 250, bottom, top}};
  };
  const std::vector<pdf::PathEdges> paths = {ground(500, 520), ground(460, 480)};
  // The second ground lies 20 points below the first. Without it the table is just the cell; with
  // it the table reaches down to 460 and takes both paths, while the cell stays the same.
  for (const size_t count : {1, 2}) {
    const auto table = editors::FindDrawnTable({160, 510}, std::span(paths).first(count));
    ASSERT_TRUE(table);
    EXPECT_EQ(table->cell, CJXQ_FloatRect(50, 250, 500, 520));
    EXPECT_EQ(table->rect, CJXQ_FloatRect(50, 250, count == 1 ? 500 : 460, 520));
    EXPECT_EQ(table->paths.size(), count);
  }
}

// Notes may be joined to what they speak of. Between cells of several rows, lines go on from their edges,
// too.
TEST(DrawnTable, LinesFromFrameToFrameMakeNoTable) {
  const auto frame = [](float left, float right, float bottom, float top) {
    return pdf::PathEdges{{left, right, top, top},
                          {left, right, bottom, bottom},
                          {left, left, bottom, top},
                          {right, right, bottom, top}};
  };
  // The connecting line meets the left frame at 500, in the middle of its side, as the line of a
  // note does. It must not make the second frame part of the table.
  std::vector<pdf::PathEdges> paths = {
      frame(50, 150, 480, 520), frame(200, 350, 300, 520), {{150, 201, 500, 500}}};
  EXPECT_EQ(editors::FindDrawnTable({100, 500}, paths)->rect, CJXQ_FloatRect(50, 150, 480, 520));
  // This line goes on from the lower edge of the left frame at 480, as the rules between rows do.
  // Now both frames make one table, from 50 to 350 and down to 300.
  paths.push_back({{150, 201, 480, 480}});
  EXPECT_EQ(editors::FindDrawnTable({100, 500}, paths)->rect, CJXQ_FloatRect(50, 350, 300, 520));
}

// Word processors shade a paragraph only between the margins of its cell. Labels, which grow by themselves,
// have round corners.
TEST(DrawnTable, ShadedParagraphsAreNoTableWithinTheirCells) {
  // A corner shortens each edge at both ends, so that the four no longer meet. With 0 they make a
  // plain rectangle.
  const auto frame = [](float left, float right, float bottom, float top, float corner = 0) {
    return pdf::PathEdges{{left + corner, right - corner, top, top},
                          {left + corner, right - corner, bottom, bottom},
                          {left, left, bottom + corner, top - corner},
                          {right, right, bottom + corner, top - corner}};
  };
  for (const float corner : {0.0f, 3.0f}) {
    SCOPED_TRACE(corner);
    // Four cells of 100 by 40 make a table of two rows and columns, and the last two frames lie
    // inside the cells on the left. The point is inside both its cell and the frame there.
    const std::vector<pdf::PathEdges> paths = {
        frame(50, 150, 480, 520),  frame(150, 250, 480, 520),        frame(50, 150, 440, 480),
        frame(150, 250, 440, 480), frame(56, 144, 494, 506, corner), frame(56, 144, 454, 466, corner)};
    const auto table = editors::FindDrawnTable({100, 500}, paths);
    ASSERT_TRUE(table);
    // Square shading is passed over in favour of the cell, which is 40 high in a table 200 wide.
    // With round corners the inner frame counts by itself: 506 - 494 = 12 high, and its straight
    // edges are 88 - 6 = 82 wide.
    EXPECT_EQ(table->cell.Height(), corner > 0 ? 12 : 40);
    EXPECT_EQ(table->rect.Width(), corner > 0 ? 88 - 2 * corner : 200);
  }
}

TEST(DrawnTable, GroundsOfTheLinesOfACellAreNoRows) {
  const auto ground = [](float left, float right, float bottom, float top) {
    return pdf::PathEdges{{left, right, top, top},
                          {left, right, bottom, bottom},
                          {left, left, bottom, top},
                          {right, right, bottom, top}};
  };
  const std::vector<pdf::PathEdges> paths = {ground(60, 140, 500, 513), ground(60, 140, 487, 500),
                                             ground(50, 150, 480, 520), ground(150, 250, 480, 520),
                                             ground(50, 250, 440, 480)};
  // The two strips alone are taken for rows, so the cell is just the upper one, from 500 to 513.
  // Once the real cells are there too, the same point has to give the whole cell from 480 to 520.
  EXPECT_EQ(editors::FindDrawnTable({100, 507}, std::span(paths).first(2))->cell.Height(), 13);
  EXPECT_EQ(editors::FindDrawnTable({100, 507}, paths)->cell, CJXQ_FloatRect(50, 150, 480, 520));
}

// Its clip leaves only the sides of a cell, since the strips behind the lines cover the rest.
TEST(DrawnTable, TheGroundOfACellShowsBetweenStripsThatPart) {
  CJXQ_PathData sides;
  // AppendRect takes left, bottom, right and top, unlike the boxes elsewhere. The two strips are 5
  // wide, at either side of a ground of 100 by 50.
  sides.AppendRect(0, 0, 5, 50);
  sides.AppendRect(95, 0, 100, 50);
  CJXQPDF_Path clip;
  clip.GetModify() = sides;
  CJXQPDF_PathObject ground;
  ground.path = CJXQPDF_Path::FromRect({0, 100, 0, 50});
  ground.fill_rule = pdf::FillRule::Winding;
  ground.clip_path.AppendPath(clip, pdf::FillRule::EvenOdd, /*merge=*/false);
  ground.CalcBoundingBox();
  // The cut at 25 lies in the middle of the ground, and what is below moves by 20. The clip then
  // has to be one rectangle over the whole width, from -20 to 50, or the part between the strips
  // would stay hidden in the grown cell.
  ASSERT_TRUE(editors::StretchDown(ground, {}, 25, 20));
  EXPECT_EQ(ground.clip_path->paths.FromBottom()[0]->path.AsRect(), CJXQ_FloatRect(0, 100, -20, 50));
}

}  // namespace
