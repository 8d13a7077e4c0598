// Text that grows in rows, columns and tables.

#include <gmock/gmock.h>

#include "editors/manager/format_state.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "pdf/text/merge/placed_objects.h"
#include "testing/files.h"
#include "testing/growing_text.h"
#include "testing/test_document.h"

namespace {

using test::GrowingLine;
using test::GrowingText;
using test::ReopenedPage;

// A paragraph that wraps to one more line pushes down the paragraph below it and the rule between
// them, each by one line. Text in another column and text with enough free space above it must
// stay. The single capitals T, A and 7 mark one block each, so that their baselines tell what
// moved.
TEST_P(GrowingText, MovesWhatFollowsInItsColumn) {
  Open(
      "BT /F 12 Tf 50 500 Td (Over the hills and far away) Tj 0 -14 Td (the zebus graze in the sun.) Tj ET "
      "50 470 150 1 re f BT /F 12 Tf 50 455 Td (They sleep at night,) Tj 0 -14 Td (but not for long.) Tj ET "
      "BT /F 12 Tf 250 486 Td (Another) Tj 0 -14 Td (column) Tj ET BT /F 12 Tf 50 100 Td (7) Tj ET");
  host->Click(0, {51, 503});
  host->Type(u"Far, far away from here, ");
  // One more line of 14 points brings the second paragraph from 455 to 441.
  EXPECT_NEAR(HeightOf(u'T'), 441, 0.1);
  EXPECT_NEAR(HeightOf(u'A'), 486, 0.1) << "the other column";
  EXPECT_NEAR(HeightOf(u'7'), 100, 0.1) << "there is room above it";

  // What was moved can be edited where it stands now.
  host->Click(0, {51, 444});
  // The click lies 3 above the new baseline of 441, so the Q lands in the moved paragraph only if
  // the editor looks for text where it stands now and not where the page first had it.
  host->Type(u"Q");
  EXPECT_NEAR(HeightOf(u'Q'), 441, 0.1);
  host->Click(0, {51, 503});
  host->Type(u"And once more, far away, ");
  // A second wrapped line lowers the paragraph by another 14, from 441 to 427, and the typed Q
  // goes with it.
  EXPECT_NEAR(HeightOf(u'Q'), 427, 0.1);
  EXPECT_EQ(times_without_room, 0);

  host->Click(0, {51, 503});
  // Fifty sentences are far more than the space above the 7 at height 100 can hold, so lack of
  // room has to be reported, though how often is left open.
  for (int i = 0; i < 50; ++i) host->Type(u"And on and on it goes. ");
  EXPECT_GT(times_without_room, 0);
  while (host->Undo()) continue;
  // Undoing everything must also bring back what was merely pushed, here from wherever the long
  // text left it up to 455.
  EXPECT_NEAR(HeightOf(u'T'), 455, 0.01);
}

// A cell in the middle row of a table with two columns and three rows of 20 points grows by
// wrapping. The row below, the rules and the text under the table must move by the same distance,
// while the upper edge stays. The cases draw the same grid in different ways, because the editor
// has to recognise a table from loose paths.
TEST_P(GrowingText, TakesTheRulesOfItsTableAlong) {
  const struct {
    const char* what;
    const char* drawing;
    // Content for the form that "/X Do" paints. It stays empty where the rules are drawn straight
    // on the page.
    const char* form = "";
  } cases[] = {
      {"rules for all rows",
       "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S "
       "50 460 m 50 520 l S 150 460 m 150 520 l S 250 460 m 250 520 l S"},
      {"thin rectangles",
       "50 520 200 1 re f 50 500 200 1 re f 50 480 200 1 re f 50 460 200 1 re f "
       "50 460 1 60 re f 150 460 1 60 re f 249 460 1 60 re f"},
      {"one path",
       "50 520 m 250 520 l 50 500 m 250 500 l 50 480 m 250 480 l 50 460 m 250 460 l "
       "50 460 m 50 520 l 150 460 m 150 520 l 250 460 m 250 520 l S"},
      {"shaded cells in a frame",
       ".9 g 50 500 100 20 re f 150 500 100 20 re f .8 g 50 480 100 20 re f 150 480 100 20 re f .9 g "
       "50 460 100 20 re f 150 460 100 20 re f 0 g 48 458 204 64 re S"},
      {"rules of single cells in a form as large as the page", "/X Do",
       "50 520 m 100 520 l S 100 520 m 250 520 l S 50 500 m 100 500 l S 100 500 m 250 500 l S "
       "50 480 m 100 480 l S 100 480 m 250 480 l S 50 460 m 100 460 l S 100 460 m 250 460 l S "
       "50 460 m 50 520 l S 150 460 m 150 520 l S 250 460 m 250 520 l S"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Each case starts without the host of the case before, so no caret, selection or undo step is
    // carried over.
    host.reset();
    // Across all lies a word that no rule belongs to.
    Open(std::string(c.drawing) +
             " BT /F 10 Tf 54 507 Td (Ab) Tj 100 0 Td (Cd) Tj -100 -20 Td (Ef) Tj 100 0 Td (Gh) Tj -100 -20 "
             "Td (Ij) Tj 100 0 Td (Kl) Tj ET BT /F 10 Tf 50 440 Td (Next) Tj ET "
             "BT /F 99 Tf .7 .7 -.7 .7 80 400 Tm (void) Tj ET",
         "", c.form);
    // The lower and upper end of the table, and how many paths reach down to it.
    const auto measure = [&] {
      EXPECT_TRUE(host->Save(file));
      const test::TestDocument saved(test::ReadFile(file));
      const ReopenedPage reopened(*saved);
      std::vector<CJXQ_FloatRect> boxes;
      // Rules inside a form are to be counted like those on the page, so the form and matrix that
      // come with each object are not looked at.
      const auto add = [&](CJXQPDF_PageObject& object, CJXQPDF_FormObject*, const CJXQ_Matrix&) {
        if (object.IsPath()) boxes.push_back(object.GetPaintedBox());
      };
      pdf::VisitObjects(reopened.page, add);
      const float bottom = std::ranges::min(boxes, {}, &CJXQ_FloatRect::bottom).bottom;
      // The allowance of 3 lets paths count that end slightly above the lowest one: the shaded
      // cells end at 460, while the frame around them goes down to 458.
      return std::tuple(
          bottom, std::ranges::max(boxes, {}, &CJXQ_FloatRect::top).top,
          std::ranges::count_if(boxes, [&](const CJXQ_FloatRect& box) { return box.bottom < bottom + 3; }));
    };
    const auto [bottom, top, reaching] = measure();
    host->Click(0, {60, 490});
    host->Press(pdf::key::kEnd);
    host->Type(u" which is a long story of Quebec");
    // The third row has its baseline at 507 - 20 - 20 = 467, so this is how far the row was pushed
    // down. The checks below compare the other parts of the table with it.
    const float row = 467 - HeightOf(u'K');
    EXPECT_GT(row, 9);
    EXPECT_NEAR(HeightOf(u'G'), 487, 0.5);
    // The column ends at the rule at 150. A Q beyond it would mean that the text ran into the next
    // cell instead of wrapping.
    EXPECT_LT(PlaceOf(u'Q').x, 150);
    EXPECT_NEAR(467 - HeightOf(u'I'), row, 0.01);
    EXPECT_LT(HeightOf(u'N'), 440);
    const auto [new_bottom, new_top, now_reaching] = measure();
    // The lower edge has to go down as far as the last row did, or the grown text would leave its
    // table. The upper edge must not move at all.
    EXPECT_NEAR(bottom - new_bottom, row, 1);
    EXPECT_NEAR(new_top, top, 1);
    // Rules may be split or joined when the table is stretched, so the count need not be the same.
    // Three is enough for the three upright rules at 50, 150 and 250, and a table drawn as one
    // path has just one to begin with. The type is named because std::min needs both arguments to
    // have the type that count_if returns.
    EXPECT_GE(now_reaching, std::min<ptrdiff_t>(reaching, 3));
    while (host->Undo()) continue;
    // Compared without any allowance: undo has to restore the very same numbers and the same count
    // of paths.
    EXPECT_EQ(measure(), std::tuple(bottom, top, reaching));
    EXPECT_NEAR(HeightOf(u'N'), 440, 0.01);
  }
}

// The second line of a cell is as near to the text below the rule as to its first line.
TEST_P(GrowingText, MovesWholeRowsBelowCellsWithTwoLines) {
  // Rows are 24 tall here, and Cd at 511 has a second line Xy at 499. Kl in the next row stands at
  // 487, again 12 lower, so distance alone cannot tell where the cell ends. Only the rule at 496
  // parts them.
  const std::pair<const char*, const char*> cases[] = {
      {"one path for the rows and one for the columns",
       "50 520 m 250 520 l 50 496 m 250 496 l 50 472 m 250 472 l 50 448 m 250 448 l S "
       "50 448 m 50 520 l 150 448 m 150 520 l 250 448 m 250 520 l S"},
      {"rows only", "50 520 m 250 520 l 50 496 m 250 496 l 50 472 m 250 472 l 50 448 m 250 448 l S"},
      {"frames with thick lines",
       "2 w 50 496 100 24 re S 150 496 100 24 re S 50 472 100 24 re S 150 472 100 24 re S 50 448 100 24 re S "
       "150 448 100 24 re S"},
  };
  for (const auto& [what, drawing] : cases) {
    SCOPED_TRACE(what);
    Open(std::string(drawing) +
         " BT /F 10 Tf 54 511 Td (Ab) Tj 100 0 Td (Cd) Tj 0 -12 Td (Xy) Tj -100 -12 Td (Ij) Tj 100 0 Td (Kl) "
         "Tj -100 -24 Td (Mn) Tj 100 0 Td (Op) Tj ET");
    host->Click(0, {60, 514});
    host->Press(pdf::key::kEnd);
    host->Type(u" which is a long story of Quebec that nobody has heard");
    const float row = 487 - HeightOf(u'I');
    // The row is already tall enough for two lines, so it grows by less than the text does. That
    // is why a smaller distance is asked for than in tables whose rows hold one line.
    EXPECT_GT(row, 5);
    // Xy belongs to the row that grows and has to stay below Cd. If it were taken for part of the
    // next row, it would go down with Kl.
    EXPECT_NEAR(HeightOf(u'X'), 499, 1);
    EXPECT_NEAR(487 - HeightOf(u'K'), row, 0.1);
    // The last row starts at 487 - 24 = 463 and must be pushed exactly as far as the middle one,
    // in both columns.
    EXPECT_NEAR(463 - HeightOf(u'O'), row, 0.1);
    while (host->Undo()) continue;
    EXPECT_NEAR(HeightOf(u'K'), 487, 0.01);
  }
}

// Without a rule at its side, a cell ends where the rules between the rows do.
TEST_P(GrowingText, EndsWithTheRowsOfItsTable) {
  // The rules run from 50 to 250 and there are no upright ones, so nothing but their ends at 250
  // can limit the second column.
  Open(
      "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S BT /F 10 Tf "
      "54 507 Td (Ab) Tj 100 0 Td (Cd) Tj -100 -20 Td (Ef) Tj 100 0 Td (Gh) Tj ET");
  host->Click(0, {160, 490});
  host->Press(pdf::key::kEnd);
  host->Type(u" which is a story of Xylo");
  // Xylo is about 19.5 wide at this size, so it ends before 250 if it begins before 230. The
  // height below 480 shows that it got there by wrapping and not by running on.
  EXPECT_LT(PlaceOf(u'X').x, 230);
  EXPECT_LT(PlaceOf(u'X').y, 480);
}

// Lines in a cell can be centred or end at the right margin, which the editor has to tell from
// where the lines stand. The text typed must then wrap over the full width of the cell, not over
// that of the short lines, and keep their alignment.
TEST_P(GrowingText, FillsTheWidthOfItsCellWhereLinesAreAligned) {
  if (GetParam() == test::Way::ContentTool) GTEST_SKIP() << "That tool has cells of its own.";
  const std::string table =
      "50 520 m 250 520 l 50 480 m 250 480 l 50 460 m 250 460 l 50 460 m 50 520 l 150 460 m 150 520 l 250 "
      "460 m "
      "250 520 l S BT /F 10 Tf 54 509 Td (Ab) Tj 0 -42 Td (Cd) Tj ET BT /F 10 Tf ";
  // Quebec at size 10 is 7.78 + 4 * 5.56 + 5 = 35.02 wide, half of which is 17.51.
  constexpr float kHalfWidth = 17.51f;  // of the last word that is typed
  const struct {
    const char* lines;
    CJXQ_PointF click;  // on the last line
    // Where the middle of the last word should be. Centred lines share the middle of the cell from
    // 150 to 250, such as 194.44 + 11.12 / 2 = 200. Lines at the right end at 234.88 + 11.12 =
    // 246, so there the middle is half a word before 246.
    float middle;
  } cases[] = {
      {"194.44 509 Td (11) Tj -5.56 -11 Td (2222) Tj 8.34 -11 Td (3) Tj ET", {200, 487}, 200},
      {"194.44 509 Td (11) Tj 2.78 -11 Td (3) Tj -8.34 -11 Td (2222) Tj ET", {200, 487}, 200},
      {"234.88 509 Td (11) Tj -11.12 -11 Td (2222) Tj 16.68 -11 Td (3) Tj ET", {243, 487}, 246 - kHalfWidth},
      {"234.88 509 Td (11) Tj 5.56 -11 Td (3) Tj -16.68 -11 Td (2222) Tj ET", {243, 487}, 246 - kHalfWidth},
      {"188.88 509 Td (2222) Tj 0 -11 Td (4444) Tj 8.34 -31 Td (3) Tj ET", {200, 498}, 200},
      {"194.44 509 Td (11) Tj ET", {200, 509}, 200},
      {"234.88 509 Td (11) Tj ET", {243, 509}, 246 - kHalfWidth},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lines);
    host.reset();
    Open(table + c.lines);
    host->Click(0, {c.click.x, c.click.y + 3});
    host->Press(pdf::key::kEnd);
    host->Type(u" is on the way to Quebec");
    EXPECT_NEAR(PlaceOf(u'Q').x, c.middle - kHalfWidth, 0.5);
    // The new line is expected 11 lower, as the given lines are apart. The allowance of 1.1 is for
    // cells with a single line, where no distance can be read from the text.
    EXPECT_NEAR(PlaceOf(u'Q').y, c.click.y - 11, 1.1);
  }
}

// The alignment of one short line is ambiguous, so the cells above and below in the same column
// have to decide. Typing one digit shows the result: the first letter stays if the column is
// aligned at the left, and goes left by half a digit if it is centred.
TEST_P(GrowingText, StandsInItsCellAsTheOthersOfItsColumn) {
  if (GetParam() == test::Way::ContentTool) GTEST_SKIP() << "That tool has cells of its own.";
  const struct {
    const char *what, *content;
    CJXQ_PointF click;
    // The long line has its middle near 172.2 + 56.15 / 2 = 200.3, almost that of its cell, yet
    // the other cells also begin at 172.2, so it must not move. In the narrow cells the middle is
    // 162: Z1 is 11.67 wide and thus begins at 162 - 5.84 = 156.17.
    float left;  // of the first letter, once another one is typed
  } cases[] = {
      {"a long line that is in the middle by chance",
       "150 440 100 20 re 150 460 100 20 re 150 480 100 40 re S BT /F 10 Tf 172.2 509 Td (Z222222222) Tj 0 "
       "-42 Td (11) Tj 0 -20 Td (333) Tj ET",
       {220, 512},
       172.2f},
      {"a number in a narrow cell",
       "150 440 24 20 re 150 460 24 20 re 150 480 24 40 re S BT /F 10 Tf 158.95 509 Td (Z) Tj -2.51 -42 Td "
       "(11) Tj 0 -20 Td (33) Tj ET",
       {163, 512},
       156.17f},
      {"one among others that are as short",
       "150 440 24 20 re 150 460 24 20 re 150 480 24 40 re S BT /F 10 Tf 158.95 509 Td (Z) Tj 0.27 -42 Td "
       "(1) Tj 0 -20 Td (3) Tj ET",
       {163, 512},
       156.17f},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Type(u"1");
    EXPECT_NEAR(PlaceOf(u'Z').x, c.left, 0.3);
  }
}

// The numbers have one right edge: 228.76 + 16.68, 234.32 + 11.12 and 223.2 + 22.24 all give
// 245.44. Digits added at the end must therefore push the number to the left.
TEST_P(GrowingText, OfNumbersKeepsTheirEnd) {
  Open(
      "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S 50 460 m 50 520 l "
      "S 150 460 m 150 520 l S 250 460 m 250 520 l S BT /F 10 Tf 54 507 Td (Ab) Tj 0 -20 Td (Cd) Tj 0 -20 Td "
      "(Ef) Tj ET BT /F 10 Tf 228.76 507 Td (111) Tj 5.56 -20 Td (22) Tj -11.12 -20 Td (3333) Tj ET");
  host->Click(0, {241, 490});
  host->Press(pdf::key::kEnd);
  host->Type(u"45");
  // The last digit is 5.56 wide and ends at the old edge, so it begins at 245.44 - 5.56 = 239.88.
  EXPECT_NEAR(PlaceOf(u'5').x, 239.88, 0.3);
  EXPECT_NEAR(PlaceOf(u'5').y, 487, 0.3);
}

// Form fields are annotations and not part of the page content, so they have to be moved
// separately when a row grows. The first field lies in the row below the edited one, the second in
// the row above it.
TEST_P(GrowingText, LeavesTheFieldsOfATableInTheirRows) {
  Open(
      "50 520 m 250 520 l S 50 500 m 250 500 l S 50 480 m 250 480 l S 50 460 m 250 460 l S "
      "50 460 m 50 520 l S 150 460 m 150 520 l S 250 460 m 250 520 l S BT /F 10 Tf 54 507 Td (Ab) Tj "
      "100 0 Td (Cd) Tj -100 -20 Td (Ef) Tj 100 0 Td (Gh) Tj -100 -20 Td (Ij) Tj ET",
      "/Annots[<</Subtype/Widget/FT/Tx/T(a)/Rect[160 463 240 477]>>"
      "<</Subtype/Widget/FT/Tx/T(b)/Rect[190 503 240 517]>>]");
  // The rectangle is read from the document at each call, so the same function serves before the
  // edit, after it and after undo.
  const auto bottom_of = [&](size_t field) {
    return (**document).GetPage(0)->GetArrayFor("Annots")->GetDictAt(field)->GetRectFor("Rect").bottom;
  };
  host->Click(0, {60, 490});
  host->Press(pdf::key::kEnd);
  host->Type(u" which is a long story of Quebec");
  const float moved = 467 - HeightOf(u'I');
  EXPECT_GT(moved, 9);
  EXPECT_NEAR(bottom_of(0), 463 - moved, 0.1);
  // A field above the edited row is compared exactly, as its rectangle should not be written at
  // all.
  EXPECT_EQ(bottom_of(1), 503);
  while (host->Undo()) continue;
  EXPECT_NEAR(bottom_of(0), 463, 0.01);
}

// The sign "th" is raised by 4 to 504, and a blank at 500 follows it. The caret at 126.6 is just
// inside the word "of", so new words have to take the baseline and size of the line and not those
// of the raised sign.
TEST_P(GrowingText, WordsTypedBehindARaisedSignStandOnTheLine) {
  Open(
      "BT /F 11 Tf 50 500 Td (due on the 30) Tj /F 7 Tf 67.4 4 Td (th) Tj /F 11 Tf 5.8 -4 Td ( ) Tj "
      "3.1 0 Td (of June each year) Tj ET");
  host->Click(0, {126.6f, 503});
  host->Type(u"Zebu ");
  EXPECT_NEAR(PlaceOf(u'Z').y, PlaceOf(u'J').y, 0.1);
}

TEST_P(GrowingText, WordsTypedBehindAnUnderlinedTitleAreUnderlined) {
  // The second is below all letters, the third an ornament there.
  for (const std::string place : {"66.7 497.5 92.2", "66.7 495.9 92.2", "69.7 495.9 86.2"}) {
    SCOPED_TRACE(place);
    host.reset();
    Open(".6 g " + place + " .5 re f 0 g BT /F 10 Tf 50 500 Td (2.1 Over the hills and far) Tj ET");
    host->Click(0, {100, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" away");
    // A bar that fits the words has to be lengthened until it lies below the new ones too, while
    // the shorter one must keep its width.
    EXPECT_EQ(BoxesOfShapes().at(0).right > PlaceOf(u'y').x, !place.starts_with("69.7"));
  }
}

// The gap of 6000 thousandths at size 10 is 60 points wide. Delete at the end of the first text
// would normally draw the next one near, which must not happen across a gap that parts two texts
// of a row. The Z typed afterwards shows that the caret is still usable there.
TEST_P(GrowingText, DeleteBehindATextOfARowLeavesTheNextOneInPlace) {
  Open("BT /F 10 Tf 50 500 Td [(Single) -6000 (Head)] TJ ET");
  const float place = PlaceOf(u'H').x;
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Press(pdf::key::kDelete);
  host->Type(u"Z");
  EXPECT_NEAR(PlaceOf(u'H').x, place, 0.1);
}

// Typing at the head of a line with leaders must take dots away instead of breaking the line. The
// next entry staying at 486 shows that no line was added.
TEST_P(GrowingText, LeadersGetShorterBeforeTheirLineWraps) {
  Open(
      "BT /F 12 Tf 50 500 Td (Kids . . . . . . . . . . . .) Tj 0 -14 Td (Lambs . . . . . . . . . . .) Tj ET");
  host->Click(0, {50.5f, 503});
  host->Type(u"Old ");
  EXPECT_NEAR(HeightOf(u'L'), 486, 0.1);
  EXPECT_NEAR(HeightOf(u'.'), 500, 0.1);
}

TEST_P(GrowingText, NumbersBehindLeadersStayInTheirColumn) {
  Open("BT /F 12 Tf 50 500 Td (Kids.....................7) Tj ET");
  const float column = PlaceOf(u'7').x;
  host->Click(0, {50.5f, 503});
  host->Type(u"Old ");
  EXPECT_NEAR(HeightOf(u'K'), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'7'), 500, 0.1);
  // "Old " is about 22 wide and a dot 3.34, which makes 6.6 dots. As dots can only be left out
  // whole, the number may be off by a part of one.
  EXPECT_NEAR(PlaceOf(u'7').x, column, 3.4) << "less than a dot";
}

// Here a gap of 3.6 lies between the word and its dots. New words fill it and then replace dots,
// so that the dots start at the end of the text, with Z being 7.3 wide, and the number does not
// move.
TEST_P(GrowingText, LeadersBeginRightBehindTheirText) {
  Open("BT /F 12 Tf 50 500 Td [(Kids) -300 (.....................7)] TJ ET");
  const float column = PlaceOf(u'7').x;
  host->Click(0, {PlaceOf(u's').x + 5, 503});
  host->Type(u" are Z");
  EXPECT_NEAR(PlaceOf(u'.').x, PlaceOf(u'Z').x + 7.3f, 3.4) << "less than a dot";
  EXPECT_NEAR(PlaceOf(u'7').x, column, 0.1);
}

// All lines of the contents end at one place, and few begin where the next one does.
TEST_P(GrowingText, EntriesOfContentsBeginWhereTheyDid) {
  Open(
      "BT /F 12 Tf 50 500 Td (Cows) Tj 90 0 Td (. . . . . . . . . . . . 1) Tj -75 -14 Td (Kids) Tj 75 0 Td "
      "(. . . . . . . . . . . . 2) Tj -60 -14 Td (Lambs) Tj 60 0 Td (. . . . . . . . . . . . 3) Tj ET");
  const float column = PlaceOf(u'2').x;
  host->Click(0, {65.5f, 489});
  host->Type(u"Zebus and other ");
  EXPECT_NEAR(PlaceOf(u'Z').x, 65, 0.1);
  EXPECT_NEAR(HeightOf(u'K'), 486, 0.1);
  EXPECT_NEAR(PlaceOf(u'2').x, column, 6.7) << "less than a dot and its blank";
}

// The entries begin at 50, 65 and 80 again, with nothing but a gap before the numbers at 250. The
// typed text is too long for that gap, and the wrapped entry must still begin at its own 65.
TEST_P(GrowingText, EntriesWithoutLeadersBeginWhereTheyDidWhenTheyWrap) {
  Open(
      "BT /F 12 Tf 50 500 Td (Cows) Tj 200 0 Td (1) Tj -185 -14 Td (Kids) Tj 185 0 Td (2) Tj -170 -14 Td "
      "(Lambs) Tj 170 0 Td (3) Tj ET");
  host->Click(0, {65.5f, 489});
  host->Type(u"Zebus and other animals of the old farm ");
  EXPECT_NEAR(PlaceOf(u'Z').x, 65, 0.1);
}

// The gap is 72 points wide and the entry further down has one like it, so Old begins a column.
// Its wrapped lines have to begin there and not below Kind at the left margin.
TEST_P(GrowingText, TextBehindAWideGapWrapsInItsColumn) {
  Open("BT /F 12 Tf 50 500 Td [(Kind) -6000 (Old)] TJ 0 -80 Td [(Size) -6000 (12)] TJ ET");
  const float column = PlaceOf(u'O').x;
  host->Click(0, {PlaceOf(u'O').x + 10, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" hills where the cows graze with the Zebus");
  EXPECT_NEAR(PlaceOf(u'O').x, column, 0.1);
  EXPECT_GE(PlaceOf(u'Z').x, column - 0.1f);
  EXPECT_LT(HeightOf(u'Z'), 490);
}

// Forms print several choices in a line.
TEST_P(GrowingText, TheEndKeyGoesFromTextToTextInARow) {
  Open("BT /F 10 Tf 50 500 Td [(Single) -6000 (Head of house) -6000 (Other)] TJ ET");
  host->Click(0, {60, 503});
  for (const char16_t* const typed : {u"1", u"2", u"3"}) {
    host->Press(pdf::key::kEnd);
    host->Type(typed);
  }
  ASSERT_TRUE(host->Save(file));
  // The text read back comes without blanks, which is why "Head of house" appears as one word.
  EXPECT_EQ(ReopenedPage(*test::TestDocument(test::ReadFile(file))).Text(), u"Single1Headofhouse2Other3");
}

// The sign of a formula may be a text or drawing of its own.
TEST_P(GrowingText, TheEndKeyPassesGapsInWhichSomethingStands) {
  const std::string line = "BT /F 10 Tf 50 500 Td [(Cows) -3000 (Kids)] TJ ET ";
  const struct {
    std::string in_gap;
    bool passes;
  } cases[] = {
      {"BT /F 24 Tf 82 496 Td (S) Tj ET", true},
      {"82 500 m 86 512 90 512 94 500 c 90 504 86 504 82 500 c f", true},
      {"80 498 m 100 498 l S", false},
      {"88 490 m 88 515 l S", false},
      {"40 500 m 70 530 100 530 140 500 c S", false},
      {"BT /F 10 Tf 82 480 Td (S) Tj ET", false},
  };
  for (const auto& [in_gap, passes] : cases) {
    SCOPED_TRACE(in_gap);
    host.reset();
    Open(line + in_gap);
    host->Click(0, {52, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"Z");
    EXPECT_EQ(PlaceOf(u'Z').x > PlaceOf(u'K').x, passes);
  }
}

// Enter at the end of the goods starts a line below them at the left margin. The price 90 points
// behind belongs to the first line and must not be carried down.
TEST_P(GrowingText, ANewLineBehindGoodsLeavesTheirPriceInPlace) {
  Open("BT /F 10 Tf 50 500 Td [(Vanilla Cake) -9000 ($65)] TJ ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nQ");
  EXPECT_NEAR(HeightOf(u'$'), 500, 0.1);
  EXPECT_LT(HeightOf(u'Q'), 490);
  EXPECT_NEAR(PlaceOf(u'Q').x, 50, 0.1);
}

TEST_P(GrowingText, APriceWithoutRoomBehindItComesCloserToItsGoods) {
  Open("250 400 m 250 560 l S BT /F 10 Tf 50 500 Td (Vanilla Cake" + std::string(41, ' ') + "65) Tj ET");
  host->Click(0, {230.5f, 503});
  host->Type(u"432.10");
  EXPECT_NEAR(HeightOf(u'C'), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'6'), 500, 0.1);
  // The last digit begins at 241.5 and ends near 247, just before the rule.
  EXPECT_NEAR(PlaceOf(u'0').x, 241.5, 0.5);
}

// On a scale, single numbers stand far apart.
TEST_P(GrowingText, ANumberOnAScaleIsAWordOfItsOwn) {
  Open("BT /F 10 Tf 50 500 Td [(0) -2200 (1) -2200 (2) -2200 (3)] TJ ET");
  const float next = PlaceOf(u'1').x;
  // A double click picks the word below it. If the numbers 22 points apart counted as one word or
  // text, the 4 would replace or move the 1 as well.
  host->Click(0, {52, 503}, 0, 2);
  host->Type(u"4");
  EXPECT_NEAR(PlaceOf(u'4').x, 50, 0.1);
  EXPECT_NEAR(PlaceOf(u'1').x, next, 0.1);
}

// Rows begin with a number and a sign, and their text starts behind both. Text that gets onto a
// further line must begin below that text, whose place the 7 marks, and not below the number. It
// may get there by wrapping at the rule at 121 or by Backspace joining the row with the one above.
TEST_P(GrowingText, RowsGoOnBelowTheirText) {
  for (const bool joins_rows : {false, true}) {
    SCOPED_TRACE(joins_rows ? "with the next row" : "with a new word");
    host.reset();
    Open(
        "121 400 m 121 520 l S BT /F 10 Tf 50 500 Td [(2 ) -200 ( ! 1 Hay is)] TJ 0 -13 Td [(3 ) -200 ( ! 7 "
        "Oats)] TJ 0 -13 Td [(4 ) -200 ( ! Zebu)] TJ 0 -13 Td [(5 ) -200 ( ! Barley)] TJ ET");
    const float column = PlaceOf(u'7').x;
    host->Click(0, {joins_rows ? 51.0f : 97.0f, joins_rows ? 477.0f : 490.0f});
    host->Press(joins_rows ? pdf::key::kHome : pdf::key::kEnd);
    joins_rows ? host->Press(pdf::key::kBackSpace) : host->Type(u" Quay");
    const CJXQ_PointF moved = PlaceOf(joins_rows ? u'Z' : u'Q');
    EXPECT_LT(moved.y, 480);
    EXPECT_NEAR(moved.x, column, 0.1);
  }
}

// With the new digits the price is 36.1 wide, and from 140 it would cross the rule at 155. Cakes
// ends near 106.7, which leaves 48 points for it. The different font sizes must not keep the two
// from counting as one line.
TEST_P(GrowingText, APriceInSmallLettersComesCloserToItsGoods) {
  Open("155 400 m 155 560 l S BT /F 20 Tf 50 500 Td (Cakes) Tj /F 10 Tf 90 0 Td (65) Tj ET");
  host->Click(0, {145.5f, 503});
  host->Type(u"432.1");
  EXPECT_NEAR(HeightOf(u'C'), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'6'), 500, 0.1);
}

// Enter before "of" breaks the line ahead of the gap, so Old behind the gap goes down with the
// word, to the same baseline.
TEST_P(GrowingText, AWideGapGoesWithTheLineThatIsBrokenBeforeIt) {
  Open("BT /F 12 Tf 50 500 Td [(Kind of) -6000 (Old)] TJ 0 -80 Td [(Size) -6000 (12)] TJ ET");
  host->Click(0, {PlaceOf(u'o').x + 0.5f, 503});
  host->Press(pdf::key::kEnter);
  EXPECT_LT(HeightOf(u'o'), 490);
  EXPECT_NEAR(PlaceOf(u'o').x, 50, 0.1);
  EXPECT_NEAR(HeightOf(u'O'), HeightOf(u'o'), 0.1);
}

// An upright bar at 150 limits a line that has no other lines to show its width. Unwrapped, Zebu
// would begin near 138 and end near 165, so it has to go to the next line, 1.2 times the font size
// lower: 500 - 14.4 = 485.6.
TEST_P(GrowingText, SingleLinesEndBeforeTheirNeighbours) {
  const std::string cases[] = {
      "BT /F 12 Tf 50 500 Td (Name) Tj ET 150 480 2 40 re f BT /F 12 Tf 50 300 Td (12) Tj ET",
      // A full page, whose frame is no table that would have to grow.
      ".5 .5 399 599 re S 30 0 340 14 re f BT /F 12 Tf 50 500 Td (Name) Tj ET 150 480 2 40 re f 50 24 90 466 "
      "re f"};
  for (const std::string& content : cases) {
    SCOPED_TRACE(content);
    host.reset();
    Open(content);
    host->Click(0, {80, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the old Zebu");
    EXPECT_NEAR(HeightOf(u'N'), 500, 0.1);
    EXPECT_NEAR(PlaceOf(u'Z').x, 50, 0.1);
    EXPECT_NEAR(HeightOf(u'Z'), 485.6, 1);
  }
}

// Spreadsheets colour each cell by itself, also those that the text of another one covers.
TEST_P(GrowingText, RunsOnOverTheGroundsOfEmptyCells) {
  Open(
      ".9 g 50 490 30 20 re f 80 490 30 20 re f 110 490 30 20 re f 140 490 30 20 re f 0 g BT /F 12 Tf 52 496 "
      "Td "
      "(Long name) Tj ET");
  host->Click(0, {70, 499});
  host->Press(pdf::key::kEnd);
  host->Type(u" of Xylo");
  EXPECT_NEAR(PlaceOf(u'X').x, 128.7, 0.5);
  EXPECT_NEAR(HeightOf(u'X'), 496, 0.1);
}

// A line near the foot of the page cannot wrap, as other text stands below it. It runs over the
// bar at 150 instead and the host is told once: "Name of the old " ends near 138, and Zebu takes
// it to 165.
TEST_P(GrowingLine, TellsThatItRunsOverItsNeighbour) {
  Open("BT /F 12 Tf 50 20 Td (Name) Tj ET 150 5 2 40 re f BT /F 7 Tf 50 9 Td (Foot of the page) Tj ET");
  host->Click(0, {80, 23});
  host->Press(pdf::key::kEnd);
  host->Type(u" of the old ");
  EXPECT_EQ(times_without_room, 0);
  host->Type(u"Zebu");
  EXPECT_NEAR(HeightOf(u'Z'), 20, 0.1) << "there is no room for a second line";
  EXPECT_EQ(times_without_room, 1);
}

// The amounts end at the same place, 250 + 38.92 = 258.34 + 30.58 = 288.92, and so form a column.
// The label before them grows into the gap without moving either one.
TEST_P(GrowingLine, LeavesAmountsInTheirColumn) {
  Open(
      "BT /F 10 Tf 50 500 Td (Rent of rooms) Tj 200 0 Td (1,734.50) Tj -200 -12 Td (Heating) Tj 208.34 0 Td "
      "(624.50) Tj ET");
  const CJXQ_PointF first = PlaceOf(u'7'), second = PlaceOf(u'6');
  host->Click(0, {50.5f, 503});
  host->Type(u"Old and new ");
  EXPECT_NEAR(PlaceOf(u'7').x, first.x, 0.1);
  EXPECT_NEAR(HeightOf(u'7'), first.y, 0.1);
  EXPECT_NEAR(PlaceOf(u'6').x, second.x, 0.1);
  EXPECT_NEAR(HeightOf(u'6'), second.y, 0.1);
}

// Some rows have a ground, and no rules join them to the others.
TEST_P(GrowingLine, ANumberBeforeARowDoesNotBreakItsFirstText) {
  Open(
      "BT /F 10 Tf 50 500 Td (Boat Museum) Tj 200 0 Td (14.90) Tj -200 -14 Td (Tea) Tj 200 0 Td (12.50) Tj "
      "-200 -14 Td (Lemonade) Tj 200 0 Td (13.50) Tj ET");
  // Words put before the price make it a longer text of the row. The list format that follows must
  // still reach the first text alone.
  host->Click(0, {250.5f, 503});
  host->Type(u"with a guide, milk and sugar ");
  host->Click(0, {52, 503});
  host->Press(pdf::key::kHome);
  // Home and then End with Shift select the first text of the row, as End stops before a wide gap.
  host->Press(pdf::key::kEnd, pdf::kShiftKey);
  ASSERT_TRUE(host->SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = 13}));
  // The list sign takes room before Boat, which began at 50. Museum has to stay on the same line
  // although the text became wider.
  EXPECT_GT(PlaceOf(u'B').x, 55);
  EXPECT_NEAR(HeightOf(u'M'), 500, 0.1);
}

// The grounds end at 108, and the text begins 4 inside them. The same margin at the right would be
// wrong: "Wed to Sun" already ends near 106.3. "Week to Fri" ends near 105.1 and therefore has to
// fit on its line.
TEST_P(GrowingLine, HasTheMarginsOfItsColumnInAStripedTable) {
  Open(
      ".9 g 50 490 58 24 re f 108 490 150 24 re f 50 442 58 24 re f 108 442 150 24 re f 0 g "
      "BT /F 10 Tf 54 498 Td (Wed to Sun) Tj 70 0 Td (Hay) Tj -70 -24 Td (Sat) Tj 70 0 Td (Oats) Tj "
      "-70 -24 Td (Mon to Fri) Tj 70 0 Td (Corn) Tj ET");
  host->Click(0, {60, 453}, 0, 2);
  host->Type(u"Week");
  EXPECT_NEAR(HeightOf(u'F'), 450, 0.1);
}

// The gaps differ so that 8 and 9 both begin near 203. They have to be taken for a column even
// though words follow the digits.
TEST_P(GrowingLine, LeavesWhatStandsFarBehindItWhereItWas) {
  const struct {
    const char* what;
    std::string lines;
  } cases[] = {
      {"an amount with its currency",
       "[(Rent of rooms) -9000 (8 EUR)] TJ 0 -12 Td [(Heating) -11886 (9 EUR)] TJ"},
      {"a column of words", "[(Rent of rooms) -9000 (8 each)] TJ 0 -12 Td [(Heating) -11886 (9 for all)] TJ"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.lines + " ET");
    const CJXQ_PointF first = PlaceOf(u'8'), second = PlaceOf(u'9');
    host->Click(0, {50.5f, 503});
    host->Type(u"Old and new ");
    EXPECT_NEAR(PlaceOf(u'8').x, first.x, 0.1);
    EXPECT_NEAR(HeightOf(u'8'), first.y, 0.1);
    EXPECT_NEAR(PlaceOf(u'9').x, second.x, 0.1);
    EXPECT_NEAR(HeightOf(u'9'), second.y, 0.1);
  }
}

TEST_P(GrowingText, TheOthersOfItsRowStayInTheirColumns) {
  const struct {
    const char* what;
    std::string line;
    char16_t changed;
    std::u16string typed, stay;
    // How far the edited text itself is expected to move. A number keeps its right edge, so one
    // more digit of 5.56 sends its first letter that far to the left. Labels keep their beginning
    // and have 0.
    float moves = 0;  // the changed text
  } cases[] = {
      {"numbers", "[(Hay) -4000 (12) -2000 (3Q4) -2000 (56) -2000 (78)] TJ", u'Q', u"9", u"H15678", -5.56f},
      {"numbers below an axis", "[(0) -1500 (12) -1500 (37) -1500 (45)] TJ", u'7', u"8", u"01245", -5.56f},
      {"with a label that grows", "[(Hay) -4000 (12) -2000 (34) -2000 (56)] TJ", u'y', u" bales", u"H123456"},
      {"labels with their values", "[(Hay: 1) -4000 (Quinoa: 2) -4000 (Corn: 3)] TJ", u'Q', u"9", u"H1C3"},
      {"parted by blanks", "(Name                    Date              9 Quarters) Tj", u'm', u"mmm",
       u"ND9Q"},
      {"parted by blanks that are named tabs", "[(Hay\\002 ) -9000 (\\002\\002\\002$5)] TJ", u'y', u"mmm",
       u"H$5"},
      {"before blanks that are named tabs", "[(Hay) -9000 ($5\\002\\002)] TJ", u'$', u"6", u"H5", -5.56f},
      {"with a price close behind", "[(Hay) -2000 ($5)] TJ", u'y', u"m", u"H$5"},
      {"below each other, where something else ends with one",
       "0 12 Td [(Calves) -944 (Cows and cubs) -1164 (Kid)] TJ 0 -12 Td [(Hay) -2222 (Wheat) -5110 (Oats)] "
       "TJ "
       "0 -12 Td (Zebus graze behind the old house all day long) Tj 28.33 -60 Td (All zebus) Tj",
       u't', u"s", u"HWO"},
      {"where room is missing, the text before moves back", "[(Hay) -4000 (12) -2000 (3Q4) -2000 (56)] TJ",
       u'Q', u"999999999", u"H56", -35},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.line + " ET");
    std::vector<CJXQ_PointF> before;
    // The places are recorded before typing, one for each letter of a text that must not move. A
    // text that is allowed to move has no letter here, like the 12 in the last case.
    for (const char16_t letter : c.stay) before.push_back(PlaceOf(letter));
    const CJXQ_PointF changed = PlaceOf(c.changed);
    // The click falls near the end of the letter or just behind it, so the caret comes after it.
    host->Click(0, {changed.x + 7.5f, 503});
    host->Type(c.typed);
    for (size_t i = 0; i < c.stay.size(); ++i) {
      EXPECT_NEAR(PlaceOf(c.stay[i]).x, before[i].x, 0.1) << i;
      EXPECT_NEAR(HeightOf(c.stay[i]), 500, 0.1) << i;
    }
    // In the last case nine digits need 50 points. The number goes 35 to the left, taking the text
    // before it along, and grows by the other 15 to the right.
    EXPECT_NEAR(PlaceOf(c.changed).x - changed.x, c.moves, 0.5);
  }
}

// A text in a row that is too long for its gap wraps below its own beginning. The others of the
// row keep their places, and the line below the row makes room.
TEST_P(GrowingText, ATextWithoutRoomInItsRowWrapsInItsColumn) {
  const struct {
    const char* what;
    std::string line;
    char16_t changed;
    std::u16string stay;
  } cases[] = {
      {"between words", "[(Hay) -2000 (Corn) -6000 (Wheat) -2000 (Zebus)] TJ", u'C', u"HWZ"},
      {"at the head of the row", "[(Corn) -6000 (Hay) -2000 (Wheat)] TJ", u'C', u"HW"},
      {"behind a bullet", "[(\\225 Corn) -6000 (Hay) -2000 (Wheat)] TJ", u'C', u"HW"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.line + " 0 -14 Td (Next) Tj ET");
    std::vector<CJXQ_PointF> before;
    for (const char16_t letter : c.stay) before.push_back(PlaceOf(letter));
    const CJXQ_PointF changed = PlaceOf(c.changed);
    host->Click(0, {changed.x + 8, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" that is old Quite dry");
    // The end of the text is that of its last line, and the next text is still one of its own.
    host->Press(pdf::key::kEnd);
    // Delete at the end must not join the text with the one below it. The X is expected on the
    // wrapped line, which also shows that End went to the last line and not to the first.
    host->Press(pdf::key::kDelete);
    host->Type(u"X");
    for (size_t i = 0; i < c.stay.size(); ++i) {
      EXPECT_NEAR(PlaceOf(c.stay[i]).x, before[i].x, 0.1) << i;
      EXPECT_NEAR(HeightOf(c.stay[i]), 500, 0.1) << i;
    }
    EXPECT_NEAR(PlaceOf(c.changed).x, changed.x, 0.1);
    // Wrapped lines begin below the C. Behind a bullet this is the start of the words and not that
    // of the bullet.
    EXPECT_NEAR(PlaceOf(u'Q').x, changed.x, 0.1);
    EXPECT_LT(HeightOf(u'Q'), 490);
    EXPECT_LT(HeightOf(u'N'), HeightOf(u'Q') - 8);
    EXPECT_NEAR(HeightOf(u'X'), HeightOf(u'Q'), 0.1);
  }
}

// " Quick" is 28.3 wide and the gap before Wheat at most 25. In a row by itself Wheat may give way
// into the 60 points or more behind it. Where rows below show the same columns, Wheat has to stay
// and Quick wraps.
TEST_P(GrowingLine, ALittleTooMuchMovesWhatIsInNoColumn) {
  const struct {
    const char* what;
    std::string rows;
    bool moves;
  } cases[] = {
      {"a row by itself", "[(Hay and corn) -2000 (Wheat) -6000 (Zebus)] TJ", true},
      {"rows below each other",
       "[(Hay and corn) -2000 (Wheat) -6000 (Zebus)] TJ 0 -14 Td [(Hay and corn) -2000 (Oats) -6000 (Goats)] "
       "TJ 0 -14 Td [(Hay and corn) -2000 (Rice) -6000 (Geese)] TJ",
       false},
      {"parted by typed blanks", "(Hay and corn         Wheat                       Zebus) Tj", true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.rows + " ET");
    const float next = PlaceOf(u'W').x, last = PlaceOf(u'Z').x;
    host->Click(0, {PlaceOf(u'y').x + 1, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" Quick");
    // Either both happen, Quick staying on the line and Wheat moving, or neither does. Zebus must
    // stay in both cases, as the wide gap before it takes up the shift.
    EXPECT_EQ(std::abs(HeightOf(u'Q') - 500) < 0.1f, c.moves);
    EXPECT_EQ(PlaceOf(u'W').x > next + 1, c.moves);
    EXPECT_NEAR(PlaceOf(u'Z').x, last, 0.1);
  }
}

// The new words are 31.7 wide, more than the gap of 20 before the 3. The numbers have to shift
// along the line rather than wrap, since they are choices that are read side by side.
TEST_P(GrowingText, NumbersToChooseFromMakeRoomOnTheirLine) {
  Open("BT /F 10 Tf 50 500 Td [(Hay) -9000 (1) -2000 (2) -2000 (3)] TJ 0 -14 Td (Next) Tj ET");
  host->Click(0, {PlaceOf(u'2').x + 1, 503});
  host->Type(u"new Q ");
  for (const char16_t letter : std::u16string(u"H1Q23")) EXPECT_NEAR(HeightOf(letter), 500, 0.1);
  EXPECT_NEAR(HeightOf(u'N'), 486, 0.1);
}

TEST_P(GrowingText, TheLastNumberOfARowStaysInItsLine) {
  Open("BT /F 10 Tf 50 500 Td [(0) -1500 (12) -1500 (37)] TJ ET");
  // A digit is 5.56 wide, so this puts the caret between 3 and 7. The 7 then ends the grown text
  // and shows whether that wrapped.
  host->Click(0, {PlaceOf(u'3').x + 5.3f, 503});
  host->Type(u" or 8");
  EXPECT_NEAR(HeightOf(u'7'), 500, 0.1);
}

TEST_P(GrowingText, ManyWordsMakeNoTallNarrowColumn) {
  Open("BT /F 10 Tf 50 500 Td [(Hay) -2000 (Corn) -6000 (Wheat) -2000 (Zebus)] TJ 0 -14 Td (Next) Tj ET");
  host->Click(0, {PlaceOf(u'C').x + 8, 503});
  host->Press(pdf::key::kEnd);
  for (int i = 0; i < 8; ++i) host->Type(u" that is old and dry");
  // The column from Corn to Wheat is about 82 wide, as wide as the words typed each time. Wrapping
  // there would add about one line of 14 for each of the eight rounds, so the text has to use more
  // of the page.
  EXPECT_GT(HeightOf(u'N'), 500 - 8 * 14);
}

// The thin bar below Corn is wider than the word, like a line to write on. It must not keep the
// new line from beginning below the word.
TEST_P(GrowingText, ANewLineBehindATextOfARowBeginsBelowIt) {
  Open("BT /F 10 Tf 50 500 Td [(Hay) -6000 (Corn) -6000 (Wheat)] TJ ET 120 498 60 .5 re f");
  const CJXQ_PointF above = PlaceOf(u'C'), next = PlaceOf(u'W');
  host->Click(0, {above.x + 8, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nQ");
  EXPECT_NEAR(PlaceOf(u'Q').x, above.x, 0.1);
  EXPECT_LT(HeightOf(u'Q'), 490);
  EXPECT_NEAR(PlaceOf(u'W').x, next.x, 0.1);
  EXPECT_NEAR(HeightOf(u'W'), 500, 0.1);
}

// Enter splits the text before Queen. The second part begins below Corn, even where a number
// stands before it, and the amount keeps its column.
TEST_P(GrowingText, EnterWithinATextOfARowLeavesTheAmountInItsColumn) {
  for (const std::string line :
       {"[(Hay) -6000 (Corn Queen) -3000 ($5)] TJ", "[(1. Corn Queen) -9000 ($5)] TJ"}) {
    SCOPED_TRACE(line);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + line + " ET");
    const CJXQ_PointF above = PlaceOf(u'C'), amount = PlaceOf(u'5');
    host->Click(0, {PlaceOf(u'Q').x + 0.5f, 503});
    host->Type(u"\n");
    EXPECT_LT(HeightOf(u'Q'), 490);
    EXPECT_NEAR(PlaceOf(u'Q').x, above.x, 0.1);
    EXPECT_NEAR(PlaceOf(u'5').x, amount.x, 0.1);
  }
}

TEST_P(GrowingText, FlowsOnInAFullCellWhereLinesBeginWithCapitals) {
  Open(
      "50 460 m 50 520 l S 150 460 m 150 520 l S BT /F 10 Tf 54 507 Td (Senior Assistants) Tj 0 -12 Td "
      "(Head) "
      "Tj ET");
  host->Click(0, {54.5f, 510});
  host->Type(u"Quick ");
  // Assistants is pushed to the second line, and Head follows it there, at about 102 instead of
  // 54. A capital at the start of a line must not be enough to begin a new paragraph when the line
  // above is full.
  EXPECT_GT(PlaceOf(u'H').x, 80);
  EXPECT_NEAR(HeightOf(u'H'), 495, 0.1);
}

// The baseline is 8 above the edge of the page, so a wrapped line would be lost. The text has to
// stay on its line although it has no room there.
TEST_P(GrowingText, ARowAtTheFootOfThePageStaysOneLine) {
  Open("BT /F 10 Tf 50 8 Td [(Hay) -2000 (Corn) -6000 (Wheat) -2000 (Zebus)] TJ ET");
  host->Click(0, {PlaceOf(u'C').x + 8, 11});
  host->Press(pdf::key::kEnd);
  host->Type(u" that is old Quite dry");
  EXPECT_NEAR(HeightOf(u'Q'), HeightOf(u'H'), 0.1);
}

TEST_P(GrowingText, ATableBelowAListKeepsItsUpperRule) {
  Open(
      "70 495.5 90 .5 re f 160 495.5 120 .5 re f 70 480 210 .5 re f 70 480 .5 15.5 re f 160 480 .5 15.5 re f "
      "280 480 .5 15.5 re f BT /F 10 Tf 50 514 Td (1.) Tj 20 0 Td (Once upon a time there was a king who had "
      "a "
      "garden) Tj -20 -14 Td (2.) Tj 20 0 Td (Tea) Tj 5 -15 Td (Hay) Tj ET");
  host->Click(0, {75, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebu");
  // The upper rule lies 4.5 below the baseline of Tea, as close as an underline. It has to go down
  // with its table when a line is put in, so no part of the table may be above the new line.
  for (const CJXQ_FloatRect& rule : BoxesOfShapes()) EXPECT_LT(rule.top, HeightOf(u'Z'));
}

// When the label leaves no room for its amount, the amount goes to the next line. It must not
// stand there alone, so the last word of the label goes with it, and the amount keeps its column.
TEST_P(GrowingText, AnAmountWithoutRoomTakesAWordAlong) {
  const struct {
    std::string line;
    std::u16string typed;
    char16_t last;
  } cases[] = {{"[(Rent of Zoo) -9000 (8 EUR)] TJ", u"Old and new and very old ", u'U'},
               {"(Rent of Zoo" + std::string(33, ' ') + "$85.00) Tj",
                u"Old and new and very old, even very very very old ", u'5'}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.line + " ET");
    const float column = PlaceOf(u'8').x;
    host->Click(0, {50.5f, 503});
    host->Type(c.typed);
    EXPECT_NEAR(HeightOf(u'R'), 500, 0.1);
    EXPECT_LT(HeightOf(u'Z'), 490);
    EXPECT_NEAR(HeightOf(u'8'), HeightOf(u'Z'), 0.1);
    EXPECT_NEAR(HeightOf(c.last), HeightOf(u'Z'), 0.1);
    EXPECT_NEAR(PlaceOf(u'8').x, column, 0.1);
  }
}

TEST_P(GrowingText, InTheFootOfAPageLeavesThePageNumber) {
  std::string lines;
  // Seventeen lines from 500 down to 308 give the page a body with clear margins. Each line goes
  // back to the origin after its text, so the next one and the foot can use places on the page.
  for (int y = 500; y > 300; y -= 12)
    lines += "50 " + std::to_string(y) +
             " Td (Over the hills and far away the cows graze in the grass) Tj -50 -" + std::to_string(y) +
             " Td ";
  for (const std::string rule : {"", "30 55 340 1 re f "}) {  // which may reach over the margins
    SCOPED_TRACE(rule);
    host.reset();
    Open(rule + "BT /F 10 Tf " + lines +
         "/F 8 Tf 50 40 Td (Zebus and other cattle, 2nd part) Tj 290 0 Td (7) Tj ET");
    const CJXQ_PointF number = PlaceOf(u'7');
    host->Click(0, {60, 43});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the report on all that grazes on hills and in grass where X lives");
    EXPECT_LT(HeightOf(u'X'), 35);
    EXPECT_NEAR(PlaceOf(u'7').x, number.x, 0.1);
    EXPECT_NEAR(HeightOf(u'7'), number.y, 0.1);
    host->Click(0, {number.x + 0.3f, number.y + 3});
    // The caret is now before the page number. The number keeps its right edge, so the 7 stays and
    // the Q goes to its left.
    host->Type(u"Q");
    EXPECT_NEAR(PlaceOf(u'7').x, number.x, 0.1) << "which grows to the left";
  }
}

// The points follow a gap of just 18. A shorter word at the start of the line must not draw them
// along, because they stand at the margin and not in the sentence.
TEST_P(GrowingText, PointsStayAtTheMarginBehindANarrowGap) {
  Open(
      "BT /F 10 Tf 50 500 Td (Zebus graze on the hills. Answer in full.) Tj 0 -12 Td "
      "[(Then say why they graze on the hills.) -1800 ([8])] TJ ET");
  const CJXQ_PointF before = PlaceOf(u'8');
  host->Click(0, {55, 491}, 0, 2);
  host->Type(u"So");
  EXPECT_NEAR(PlaceOf(u'8').x, before.x, 0.1);
}

// Backspace leaves a line that ends before its last sign for a moment. Nothing may close up in
// between: the 9 is as wide as the 8 and has to take its exact place, with the bracket behind it
// unmoved.
TEST_P(GrowingText, ANumberFarBehindOnItsLineIsCorrectedInPlace) {
  const struct {
    const char* what;
    const char* text;
  } cases[] = {
      {"the points behind the last line of an item",
       "BT /F 10 Tf 50 500 Td (\\(b\\)) Tj 20 0 Td (Zebus graze on the hills, and so they) Tj 0 -12 Td "
       "[(like them.) -10500 ([8])] TJ ET"},
      {"a price before blanks that the page has set farther away",
       "BT /F 10 Tf 50 500 Td (for $78) Tj 80 0 Td (    for $125]) Tj ET"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.text);
    const CJXQ_PointF number = PlaceOf(u'8'), last = PlaceOf(u']');
    host->Click(0, {number.x + 4.5f, number.y + 3});
    host->Press(pdf::key::kBackSpace);
    host->Type(u"9");
    EXPECT_NEAR(PlaceOf(u'9').x, number.x, 0.1);
    EXPECT_NEAR(PlaceOf(u']').x, last.x, 0.1);
  }
}

// The gap of 18 is like the one before the points above, but here a sentence goes on behind it.
// The longer first word must therefore push "They" to the next line as in any paragraph.
TEST_P(GrowingText, WideGapsBetweenSentencesPartNoColumns) {
  Open(
      "BT /F 10 Tf 50 500 Td [(Zebus graze on the old hills all day long.) -1800 (They)] TJ 0 -12 Td "
      "(like the grass and the herbs on these hills) Tj ET");
  host->Click(0, {55, 503}, 0, 2);
  host->Type(u"Zebus, a");
  EXPECT_NEAR(PlaceOf(u'T').x, 50, 0.1) << "on the next line";
}

// The numbers of the column are centred at 150: 144.44 + 5.56, 141.66 + 8.34 and 147.22 + 2.78.
// Text typed before the 22 may take more width than the numbers had, but must neither be split nor
// lose its centre.
TEST_P(GrowingLine, KeepsWordsWholeInTheHeadOfAColumn) {
  Open(
      "BT /F 10 Tf 50 500 Td (Region) Tj 94.44 6 Td (22) Tj 0 -12 Td (44) Tj 100 6 Td (78) Tj -194.44 -20 Td "
      "(North) Tj 91.66 0 Td (333) Tj 102.78 0 Td (1) Tj -194.44 -20 Td (South) Tj 97.22 0 Td (5) Tj ET");
  host->Click(0, {144.7f, 509});
  host->Type(u"QuiteX ");
  EXPECT_NEAR(HeightOf(u'X'), HeightOf(u'Q'), 0.1);
  // X is 6.67 wide, and the blank and 22 behind it take 2.78 + 11.12 = 13.9. The sum of the left
  // and right ends is twice the middle, 2 * 150 = 300.
  EXPECT_NEAR(PlaceOf(u'Q').x + PlaceOf(u'X').x + 6.67 + 13.9, 300, 1) << "centred, with the number";
}

}  // namespace
