// Lists that grow: their bullets and numbers.

#include <gmock/gmock.h>

#include <array>

#include "base/ascii.h"
#include "editors/manager/format_state.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "testing/files.h"
#include "testing/growing_text.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using test::GrowingLine;
using test::GrowingText;
using test::ReopenedPage;
using test::ShownGlyph;

// The lines are one text, or one each.
TEST_P(GrowingText, DrawnBulletsStayBesideTheirLines) {
  // At 14 apart the Zebus line starts at 486, at 40 apart at 460. The expectations below are
  // relative to the distance, so both layouts run through the same steps.
  for (const int distance : {14, 40}) {
    SCOPED_TRACE(distance);
    host.reset();
    const std::string second = std::to_string(500 - distance);
    // Each square has its lower edge 1 above the baseline of its line: 501 over 500, and 501 -
    // distance over 500 - distance. That offset of 1 is what has to survive the growth.
    Open("50 501 5 5 re f 50 " + std::to_string(501 - distance) +
         " 5 5 re f BT /F 10 Tf 65 500 Td (Over the hills and far away) Tj ET BT /F 10 Tf 65 " + second +
         " Td (Zebus graze in the sun) Tj ET");
    host->Click(0, {100, 503});
    host->Press(pdf::key::kEnd);
    // The click and End put the caret behind "away", so the three typed lines push the Zebus line
    // and its bullet down.
    host->Type(u"\nwhere it is warm\nand dry\nall year");
    EXPECT_LT(HeightOf(u'Z'), 480);
    // The bullet of the edited line must not move, while the last one has to follow its text by
    // the same amount.
    EXPECT_NEAR(HeightsOfShapes().front(), 501, 0.1);
    EXPECT_NEAR(HeightsOfShapes().back() - HeightOf(u'Z'), 1, 0.1);
    while (host->Undo()) continue;
    EXPECT_NEAR(HeightsOfShapes().back(), 501 - distance, 0.01);
  }
}

TEST_P(GrowingText, NewItemsGetADrawnBulletAndDeletedOnesLoseTheirs) {
  // Pointwise also compares the number of elements, so a bullet too many or too few fails just as
  // a wrong height does.
  const auto near = [](std::vector<float> heights) {
    return testing::Pointwise(testing::FloatNear(0.1f), std::move(heights));
  };
  // The click hits the second line, whose baseline is 486. A new line begins at 472 and pushes
  // Oxen from 472 to 458, which puts the four bullets at 501, 487, 473 and 459.
  const auto add_item = [&] {
    host->Click(0, {75, 489});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebus");
  };
  // The text starts with the rest of a rectangle: the caller ends its string with x, y and width
  // of the third bullet, and " 5 re f" adds its height and fills it. This lets the last case below
  // vary the width.
  const std::string text =
      " 5 re f BT /F 10 Tf 65 500 Td (Cows) Tj 0 -14 Td (Goats) Tj 0 -14 Td (Oxen) Tj ET";
  Open("50 501 5 5 re f 50 487 5 5 re f 50 473 5" + text);
  add_item();
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473, 459}));
  while (host->Undo()) continue;
  add_item();
  // With the caret at the head of the new item, BackSpace removes its bullet at 473 but not the
  // line, so Zebus stays at 472 and Oxen keeps its bullet at 459.
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kBackSpace);
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 459})) << "the first BackSpace takes the bullet";
  EXPECT_NEAR(HeightOf(u'Z'), 472, 0.1);
  while (host->Undo()) continue;
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473}));

  // Empties the second line and removes it with its bullet. The lines below move up, so calling
  // this again deletes the next item at the same place.
  const auto delete_item = [&] {
    host->Click(0, {75, 489});
    host->Press(pdf::key::kHome);
    host->Press(pdf::key::kEnd, pdf::kShiftKey);
    host->Press(pdf::key::kDelete);
    host->Press(pdf::key::kBackSpace);
  };
  // Two new items make five in all: Cows, Goats, two Zebus and Oxen. The first deletion takes
  // Goats, and four bullets without a gap must remain.
  add_item();
  add_item();
  delete_item();
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473, 459})) << "new items keep theirs";
  // Now both Zebus items go as well, so only the bullets of Cows and Oxen are left, at 501 and
  // 487.
  delete_item();
  delete_item();
  EXPECT_THAT(HeightsOfShapes(), near({501, 487}));
  while (host->Undo()) continue;
  EXPECT_THAT(HeightsOfShapes(), near({501, 487, 473}));

  host.reset();
  // The three shapes measure 5 by 5, 6 by 4 and 4 by 5. As no two are alike they are not taken for
  // the repeated bullet of a list, and the new line gets none.
  Open("50 501 5 5 re f 50 487 6 4 re f 50 473 4" + text);
  add_item();
  EXPECT_EQ(HeightsOfShapes().size(), 3) << "each line has a sign of its own";
}

TEST_P(GrowingText, DrawnBulletsOfInnerItemsStayBesideHebrewText) {
  // The lines run from right to left, so the bullets at 300 and 276 lie to the right of their
  // text. The second item is an inner one, set in by 24 at its bullet.
  OpenHebrew(
      "300 501 5 5 re f 276 487 5 5 re f "
      "BT /F 10 Tf 240 500 Td (abcd efgh) Tj -18 -14 Td (ijkl mno) Tj ET");
  host->Click(0, {260, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\n\u05E9");
  // The inner bullet starts at 487 over a baseline of 486. After the new outer item has pushed
  // both down, the difference must still be 1.
  EXPECT_NEAR(HeightsOfShapes().back() - HeightOf(u'\u05D8'), 1, 0.1);

  // A new item that begins with a blank has its bullet where the others are.
  host->Click(0, {270.5f, 503});
  // Enter in the middle of the line parts the outer item, and the blank at the parting begins the
  // new one. It must not shift the bullet away from 300.
  host->Press(pdf::key::kEnter);
  std::vector<float> begins;
  for (const CJXQ_FloatRect& bullet : BoxesOfShapes()) begins.push_back(bullet.left);
  // Three outer bullets belong to the original item, the typed one and the parted one. The fourth
  // is the inner one, which keeps its 276. The order of drawing does not matter here.
  EXPECT_THAT(begins, testing::UnorderedElementsAre(300, 300, 300, 276));
}

TEST_P(GrowingText, PastedItemsBeginBelowEachOther) {
  Open(
      "BT /F 10 Tf 50 500 Td (- Cows) Tj 0 -12 Td (- Goats) Tj 0 -12 Td (- Oxen) Tj 0 -200 Td (They are) Tj "
      "ET");
  host->Click(0, {65, 503});
  // Select all runs while the caret is in the list, so the copy holds the three items, dashes
  // included. The editing is then committed before the click into the other text at 276.
  host->Press('A', pdf::kCtrlKey);
  host->Press('C', pdf::kCtrlKey);
  host->Commit();
  host->Click(0, {65, 279});
  host->Press(pdf::key::kEnd);
  // Enter opens an empty line below "They are", so that the first pasted item begins a line of its
  // own and can be measured like the others.
  host->Press(pdf::key::kEnter);
  host->Press('V', pdf::kCtrlKey);
  host->Type(u"\nZebus");
  host->Commit();
  ASSERT_TRUE(host->Save(file));
  // The file is read back, so the check covers what was written and not just the state of the
  // editor.
  const test::TestDocument saved(test::ReadFile(file));
  int items = 0;
  for (const ShownGlyph& glyph : ReopenedPage(*saved).Glyphs()) {
    if (glyph.letter != u'-') continue;
    ++items;
    // The list on the page has its dashes at x = 50, and "They are" begins there too, so pasted
    // dashes must line up at the same x. An item that began behind the end of another would be far
    // to the right.
    EXPECT_NEAR(glyph.at.x, 50, 0.5) << "item " << items;
  }
  // Three original and three pasted dashes make six. The bound is a lower one, so a dash in front
  // of the typed Zebus is allowed as well.
  EXPECT_GE(items, 6);
}

// White numbers on balls, as slides have them, above the number of the page.
TEST_P(GrowingText, NumbersOnDrawnBulletsAreCountedOn) {
  std::string content;
  // Each row is a ball of 9 by 9 that starts 2 below the baseline, a white number of size 6 at x =
  // 53, and black text of size 10 at x = 65. The differing sizes and colours matter for the check
  // of the typed text below.
  for (const auto& [y, number, text] : {std::tuple{500, "1", "Cows"}, {484, "2", "Goats"}}) {
    const std::string height = std::to_string(y);
    content += "0 0 .6 rg 50 " + std::to_string(y - 2) + " 9 9 re f BT 1 g /F 6 Tf 53 " + height + " Td (" +
               number + ") Tj 0 g /F 10 Tf 12 0 Td (" + text + ") Tj ET ";
  }
  // The page number has the size of the numbers on the balls and begins with a 3. It has to stay
  // "3/12" in all the expected texts, although the list itself reaches 3.
  Open(content + "BT /F 6 Tf 300 20 Td (3/12) Tj ET");
  // Saves and reopens at every call, so one host can be checked after each step without ending the
  // test.
  const auto glyphs = [&] {
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    return ReopenedPage(*saved).Glyphs();
  };
  const auto text_of_page = [&] {
    std::u16string text;
    for (const ShownGlyph& glyph : glyphs()) text += glyph.letter;
    return text;
  };
  host->Click(0, {75, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebus");
  // Zebus takes number 2 and Goats is counted on to 3. Both the digits and the balls must follow:
  // the third ball lies at 482 - 16 = 466.
  EXPECT_EQ(text_of_page(), u"1Cows2Zebus3Goats3/12");
  EXPECT_THAT(HeightsOfShapes(), testing::Pointwise(testing::FloatNear(0.1f), {498.f, 482.f, 466.f}));
  host->Click(0, {75, 487});
  host->Press(pdf::key::kEnd);
  // The first line break begins a new item and the second, in the still empty item, ends it. Ibex
  // is therefore a line without number or ball, and Goats keeps its 3.
  host->Type(u"\n\nIbex");
  EXPECT_EQ(text_of_page(), u"1Cows2ZebusIbex3Goats3/12");
  EXPECT_EQ(HeightsOfShapes().size(), 3u) << "no number, no bullet";
  // The glyphs are kept in a variable because the search returns an iterator into them, which is
  // used again below.
  const std::vector<ShownGlyph> shown = glyphs();
  const auto typed = std::ranges::find(shown, u'I', &ShownGlyph::letter);
  ASSERT_NE(typed, shown.end());
  EXPECT_NEAR(typed->size, 10, 0.1) << "not as small as a number";
  while (host->Undo()) continue;
  EXPECT_EQ(text_of_page(), u"1Cows2Goats3/12");
}

// It moves down while the cell above grows, and is clicked there.
TEST_P(GrowingText, TheGroundOfASingleDigitIsNoBullet) {
  // The lines form a table with columns parted at x = 120 and 260 and rows parted at y = 180. The
  // filled rectangle of 8 by 13 lies behind the "3" of the lower row, much like a ball behind a
  // number.
  Open(
      "40 180 m 380 180 l S 40 118 m 380 118 l S 120 230 m 120 93 l S 260 230 m 260 93 l S "
      "BT /F 11 Tf 128 188.5 Td (All) Tj ET BT /F 11 Tf 268 188.5 Td (Mr Otto) Tj ET "
      "1 1 .3 rg 47 147 8 13 re f 0 g BT /F 11 Tf 48 150 Td (3) Tj ET");
  host->Click(0, {300, 192});
  // The text is too long for the column from 260 to 380, so it wraps and the upper row needs more
  // height.
  host->Type(u" and whoever else has time in the morning before school begins,");
  host->Click(0, {52, 118});
  while (host->Undo()) continue;
  // After everything is undone, the rectangle must be back at the 147 it was drawn at.
  EXPECT_NEAR(BoxesOfShapes().back().bottom, 147, 0.1);
}

TEST_P(GrowingLine, BulletsBelongToTheTextBehindThem) {
  // In a PDF string \225 is octal for the bullet of WinAnsiEncoding. The backslash is doubled so
  // that it reaches the PDF instead of being read by the compiler.
  Open("BT /F 10 Tf 50 500 Td (\\225) Tj 20 0 Td (Hills) Tj -20 -14 Td (\\225) Tj 20 0 Td (Cows) Tj ET");
  host->Click(0, {80, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebus");
  // The bullets stand at x = 50 as texts of their own, and the words at 70. The new line has to
  // begin at 70, below the words, and not below the bullet.
  EXPECT_NEAR(PlaceOf(u'Z').x, 70, 0.1);
}

TEST_P(GrowingText, TheOnlyValueBehindALabelIsPlacedByTheLinesAroundIt) {
  // In the first case both values begin at x = 150, so the column is aligned at its beginning. In
  // the second they begin at 244.44 and 247.78, the shorter one further right, as amounts do that
  // are aligned at their end.
  const struct {
    const char* what;
    std::string lines;
    bool keeps_beginning;
  } cases[] = {
      {"values",
       "50 500 Td (Date:) Tj 100 0 Td (Q 13, 2031 at noon) Tj -100 -30 Td (Place:) Tj 100 0 Td (Hall) Tj",
       true},
      {"amounts", "50 500 Td (Rent) Tj 194.44 0 Td (Q 13) Tj -194.44 -30 Td (Light) Tj 197.78 0 Td (204) Tj",
       false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf " + c.lines + " ET");
    const CJXQ_PointF before = PlaceOf(u'Q');
    // The point is 9 to the right of where Q begins, just behind the letter, so the digits go in
    // behind Q. Q remains the first letter, and its movement is that of the beginning of the
    // value.
    host->Click(0, {before.x + 9, before.y + 3});
    host->Type(u"55");
    const float moved = PlaceOf(u'Q').x - before.x;
    // Two digits of size 10 are 2 * 5.56 = 11.12 wide. An amount keeps its end and grows to the
    // left by that much; an ordinary value keeps its beginning.
    EXPECT_NEAR(moved, c.keeps_beginning ? 0 : -11.12f, 0.5);
  }
}

TEST_P(GrowingText, FlowsOnBelowTheTextOfItsListItem) {
  // `room` is the distance from the label to its text. The long label "6.3.1" would not fit into
  // 13, so it gets 35. The bracket is escaped because it would otherwise end the PDF string.
  const struct {
    std::string label;
    float room = 13;
  } cases[] = {{"1."}, {"\\225"}, {"b\\)"}, {"6.3.1", 35}};
  for (const auto& [label, room] : cases) {
    SCOPED_TRACE(label);
    host.reset();
    // std::to_string writes a float with six decimals, as in "13.000000", which PDF accepts as a
    // number.
    const std::string to_text = std::to_string(room) + " 0 Td ";
    Open("BT /F 10 Tf 50 500 Td (" + label + ") Tj " + to_text +
         "(Once upon a time there was a king who had Kids) Tj 2 -12 Td (and a great wide garden "
         "full of apple trees) Tj " +
         std::to_string(-room - 2) + " -12 Td (" + label + ") Tj " + to_text + "2 0 Td (Zebu) Tj ET");
    host->Click(0, {137 + room, 503});
    // The two letters make the first line too long, so Kids wraps to the line at 488. It must
    // begin at 52 + room, where that second line already began, and not at the 50 + room of the
    // first.
    host->Type(u"Q ");
    EXPECT_NEAR(PlaceOf(u'K').x, 52 + room, 0.5);
    EXPECT_NEAR(HeightOf(u'K'), 488, 0.1);
    // The next item stays below with its text where it was, 2 further right than that of the first
    // item.
    EXPECT_NEAR(PlaceOf(u'Z').x, 52 + room, 0.5);
    host->Click(0, {137 + room, 491});
    host->Press(pdf::key::kEnter);
    host->Type(u"X");
    // Enter in the second line starts a new item. Its text takes the beginning of the item's first
    // line, 50 + room, and not that of the continuation at 52 + room.
    EXPECT_NEAR(PlaceOf(u'X').x, 50 + room, 0.6) << "behind a label, as the text of the item above";
  }
}

// Its first letter is neither a capital nor a small one, as in many scripts.
TEST_P(GrowingText, TheLineBelowAListIsNoPartOfItsLastItem) {
  // A full last item looks as if it wrapped into the line below, which is then taken as its
  // continuation. After a short item the same line stands for itself.
  for (const bool is_full : {false, true}) {
    SCOPED_TRACE(is_full);
    // \252 is octal for the ordinal sign U+00AA in WinAnsiEncoding. That is the letter looked up
    // below, and it is neither upper nor lower case.
    Open(
        "BT /F 12 Tf 50 528 Td (here are all of the orders of this year) Tj 0 -14 Td (1.) Tj 20 0 Td "
        "(tea) Tj -20 -14 Td (2.) Tj 20 0 Td (" +
        std::string(is_full ? "figs and bread for all of the people" : "figs and bread") +
        ") Tj -20 -14 Td (\\252kind regards) Tj ET");
    host->Click(0, {75, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" and Zebus");
    if (is_full) {
      EXPECT_GT(PlaceOf(u'k').x, 60) << "it goes on with the item";
    } else {
      // The closing line stays at the left edge, and the typed words still fit on the item's line
      // at 500.
      EXPECT_NEAR(PlaceOf(u'\u00AA').x, 50, 0.1);
      EXPECT_NEAR(PlaceOf(u'Z').y, 500, 0.1);
    }
  }
}

// "L" begins the lines below the new item.
TEST_P(GrowingText, GetsNewItemsLikeTheOthers) {
  const struct {
    const char *what, *content;
    CJXQ_PointF click;
    char16_t label;
    CJXQ_PointF place;
  } cases[] = {
      {"as far from the last one as others are",
       "(1.) Tj 20 0 Td (Figs and dates for the whole of) Tj 0 -14 Td (our party) Tj -20 -22 Td (2.) Tj 20 0 "
       "Td "
       "(Tea) Tj -20 -22 Td (4.) Tj 20 0 Td (Last of all)",
       {75, 467},
       u'3',
       {50, 442}},
      {"behind lines that stand for themselves",
       "(1.) Tj 20 0 Td (Figs) Tj -20 -19 Td (2.) Tj 20 0 Td (Tea In Bags) Tj 0 -14 Td (Sugar)",
       {75, 470},
       u'3',
       {50, 448}},
      {"between two with a wide gap",
       "-15 0 Td (\\(6\\)) Tj 35 0 Td (Tea is served) Tj -35 -31 Td (\\(7\\)) Tj 35 0 Td (Figs and dates)",
       {75, 503},
       u'7',
       {39, 469}},
      {"behind a single one", "(6.) Tj 20 0 Td (Tea is served at nine)", {75, 503}, u'7', {50, 486}},
      {"whose label a tab has brought to its place",
       "-30 0 Td [( ) -2222 (6.)] TJ 50 0 Td (Tea is served at nine)",
       {75, 503},
       u'7',
       {50, 486}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td " + std::string(c.content) + " Tj ET");
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    // For "(7)" the digit stands behind a bracket 4 wide, hence 35 + 4 = 39. In the tab case the
    // array starts at 20, and two blanks around a shift of 2222 / 1000 * 12 = 26.67 bring the
    // label to about 50.
    EXPECT_NEAR(PlaceOf(c.label).x, c.place.x, 0.1);
    EXPECT_NEAR(PlaceOf(c.label).y, c.place.y, 3);
    EXPECT_NEAR(PlaceOf(u'Z').x, 70, 0.1);
  }
}

// An item may begin with words that look otherwise, and end with a blank.
TEST_P(GrowingText, GoesOnInANewItemAsTheLastWordsLook) {
  // The label and the last words have size 12 and the first word has 14. New text has to take 12,
  // from the words before the caret, even though a blank ends the line.
  Open("BT /F 12 Tf 50 500 Td (6.) Tj /F 14 Tf 20 0 Td (Tea) Tj /F 12 Tf ( is served at nine ) Tj ET");
  host->Click(0, {75, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebu");
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
  const auto typed = std::ranges::find(glyphs, u'Z', &ShownGlyph::letter);
  ASSERT_NE(typed, glyphs.end());
  EXPECT_NEAR(typed->size, 12, 0.1);
}

// The first subset of its face lacks the number.
TEST(GrowingLists, TakeTheNextNumberFromAnotherSubsetOfItsFace) {
  test::PdfBuilder pdf;
  // A width of 0 for "7" marks the font as lacking that digit. The widths run from code 32 to 126,
  // which has to match FirstChar and LastChar.
  const auto font = [&](const std::string& name, int width_of_seven) {
    std::string widths;
    for (char code = ' '; code <= '~'; ++code)
      widths += std::to_string(code == '7' ? width_of_seven : 600) + ' ';
    return pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/" + name +
                   "/Encoding/WinAnsiEncoding/FirstChar 32/LastChar 126/Widths[" + widths + "]>>");
  };
  // The label "6." uses the Courier without a 7. Times-Roman and a second Courier, both with a 7,
  // follow on the same line, so the editor has to choose by face and not take the next font at
  // hand.
  pdf.AddPage("BT /A 12 Tf 50 500 Td (6.) Tj /T 12 Tf 30 0 Td (Tea ) Tj /B 12 Tf (at nine) Tj ET",
              "/MediaBox[0 0 400 600]/Resources<</Font<</A " + font("Courier", 0) + "/T " +
                  font("Times-Roman", 600) + "/B " + font("Courier", 600) + ">>>>");
  test::TestDocument document(pdf.Build());
  host::ScriptedHost host(*document);
  host.ChooseTextTool();
  host.Click(0, {90, 503});
  host.Press(pdf::key::kEnd);
  host.Type(u"\nFigs");
  const test::ScratchFolder folder;
  ASSERT_TRUE(host.Save(folder.Path("saved.pdf")));
  const test::TestDocument saved(test::ReadFile(folder.Path("saved.pdf")));
  const ReopenedPage page(*saved);
  // This stays empty if no text object shows a 7, so a missing number fails the comparison as
  // well.
  std::string shown_by;
  for (const auto& object : page.page.GetObjects()) {
    const CJXQPDF_TextObject* const text = object->AsText();
    if (text && text->GetUnicodeText().find(u'7') != std::u16string::npos)
      shown_by = text->GetFont()->GetBaseFont();
  }
  EXPECT_EQ(shown_by, "Courier");
}

// A number that grows takes its room from the gap behind it, and may leave none.
TEST_P(GrowingText, CountsOnWideNumbersWithoutMovingTheText) {
  // The new item behind the first one takes 9, and the others become 10, 11 and 12. The last two
  // labels touch their text, so there is no gap to take room from.
  Open(
      "BT /F 12 Tf 50 500 Td (8.) Tj 20 0 Td (Tea) Tj -20 -14 Td (9.) Tj 20 0 Td (Figs) Tj -20 -14 Td "
      "(10.Kale) Tj 0 -14 Td (11.Rice) Tj ET");
  host->Click(0, {85, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"\nZebu");
  // "9." is about 10 wide and "10." about 16.67. Both fit into the 20 before the text, so Figs
  // must not move.
  EXPECT_NEAR(PlaceOf(u'F').x, 70, 0.1);
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const std::u16string text = ReopenedPage(*saved).Text();
  for (const std::u16string item : {u"11.Kale", u"12.Rice"}) EXPECT_NE(text.find(item), text.npos);
}

TEST_P(GrowingText, CountsOnAllItemsBelowANewOne) {
  // `last` is the final item as it should read after the new one has been put in, without blanks,
  // since the text of the reopened page is compared that way: "8.3 Kale" becomes "8.4Kale".
  const struct {
    const char *what, *items;
    std::u16string last;
  } cases[] = {{"a bracket touches its number",
                "(8.) Tj 20 0 Td (Tea) Tj -20 -14 Td (9.) Tj 20 0 Td (Figs) Tj -20 -14 Td (10.\\(Kale\\)) Tj",
                u"11.(Kale)"},
               {"only some numbers end with a dot",
                "(8.1. Tea) Tj 0 -14 Td (8.2. Figs) Tj 0 -14 Td (8.3 Kale) Tj", u"8.4Kale"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td " + std::string(c.items) + " ET");
    host->Click(0, {75, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    EXPECT_NE(ReopenedPage(*saved).Text().find(c.last), std::u16string::npos);
  }
}

TEST_P(GrowingText, CountsOnNarrowLettersWithoutMovingTheText) {
  for (const std::string letters : {"efg", "klm"}) {  // the last one leaves hardly any room
    SCOPED_TRACE(letters);
    host.reset();
    // Writes label and text 17 apart and then moves back and down by 14, so that the next item can
    // follow directly.
    const auto item = [&](int i, const std::string& text) {
      return "(" + letters.substr(i, 1) + ".) Tj 17 0 Td (" + text + ") Tj -17 -14 Td ";
    };
    Open("BT /F 12 Tf 50 500 Td " + item(0, "Tea") + item(1, "Figs") + item(2, "Kiwi") + "ET");
    // Deletes the second item as a user would: select its text, delete it, then take away the
    // empty line.
    host->Click(0, {82, 489});
    host->Press(pdf::key::kHome);
    host->Press(pdf::key::kEnd, pdf::kShiftKey);
    host->Press(pdf::key::kDelete);
    host->Press(pdf::key::kBackSpace);
    // The third item is now the second and takes over its letter, as "g." becomes "f." or "m."
    // becomes "l.". The narrower label must neither move nor pull the text away from 67.
    EXPECT_NEAR(PlaceOf(static_cast<char16_t>(letters[1])).x, 50, 0.1);
    EXPECT_NEAR(PlaceOf(u'K').x, 67, 0.1);
  }
}

TEST_P(GrowingText, LosesALabelBeforeItsLineIsJoinedToTheOneAbove) {
  const float joined = 70 + 20.67f + 3.33f;  // behind "Tea" and a blank
  const struct {
    const char* what;
    CJXQ_PointF click;
    std::vector<int> keys;
    // `at` and `height` tell where Figs should begin. A first BackSpace takes just the label, so
    // the text stays at 70 and 486; a second one joins the line to Tea. Delete from the line above
    // does both at once.
    float at, height;
  } cases[] = {
      {"before the text", {70.5f, 489}, {pdf::key::kBackSpace}, 70, 486},
      {"at the head of the line", {75, 489}, {pdf::key::kHome, pdf::key::kBackSpace}, 70, 486},
      {"then the line", {70.5f, 489}, {pdf::key::kBackSpace, pdf::key::kBackSpace}, joined, 500},
      {"from above", {75, 503}, {pdf::key::kEnd, pdf::key::kDelete}, joined, 500},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(
        "BT /F 12 Tf 50 500 Td (1.) Tj 20 0 Td (Tea) Tj -20 -14 Td (2.) Tj 20 0 Td (Figs) Tj "
        "-20 -14 Td (3.) Tj 20 0 Td (Kale) Tj ET");
    host->Click(0, c.click);
    for (const int key : c.keys) host->Press(key);
    EXPECT_NEAR(PlaceOf(u'F').x, c.at, 0.5);
    EXPECT_NEAR(PlaceOf(u'F').y, c.height, 0.1);
    // A letter that is not on the page has the height 0 here. As the label 2 is gone, Kale's "3."
    // must have become "2.".
    EXPECT_EQ(PlaceOf(u'3').y, 0) << "the last item is the second now";
    while (host->Undo()) continue;
    EXPECT_NEAR(PlaceOf(u'F').y, 486, 0.1);
    EXPECT_NEAR(PlaceOf(u'3').y, 472, 0.1);
  }
}

TEST_P(GrowingText, LosesTheBlankBeforeALineThatOnlyWraps) {
  for (const bool from_above : {false, true}) {
    SCOPED_TRACE(from_above);
    host.reset();
    Open(
        "BT /F 12 Tf 50 500 Td (Once upon a time there was a king who) Tj 0 -14 Td (Quietly had a great wide "
        "garden) Tj ET");
    // The line break is removed from either side: Delete at the end of the upper line, or
    // BackSpace at the head of the lower one.
    host->Click(0, {75, from_above ? 503.0f : 489.0f});
    host->Press(from_above ? pdf::key::kEnd : pdf::key::kHome);
    host->Press(from_above ? pdf::key::kDelete : pdf::key::kBackSpace);
    // The two lines are one wrapped paragraph, so the break stands for a blank. With it gone,
    // "who" and "Quietly" form one word, and Q stands behind "who" even if that word wraps to x =
    // 50.
    EXPECT_GT(PlaceOf(u'Q').x, 60) << "one word with the last of the line above";
  }
}

TEST_P(GrowingText, StaysInPlaceBehindATouchingNumberThatGetsShorter) {
  Open(
      "BT /F 12 Tf 50 500 Td (8.) Tj 20 0 Td (Tea) Tj -20 -14 Td (9.) Tj 20 0 Td (Figs) Tj -20 -14 Td "
      "(10.Kale) Tj ET");
  const float before = PlaceOf(u'K').x;
  host->Click(0, {70.5f, 489});
  // BackSpace takes the label "9." from Figs, so "10." has to become "9.". The label gets one
  // digit narrower, and the text that touches it must not follow to the left.
  host->Press(pdf::key::kBackSpace);
  EXPECT_EQ(PlaceOf(u'1').y, 0) << "the last item is the ninth now";
  EXPECT_NEAR(PlaceOf(u'K').x, before, 0.1);
}

// Returns the first letter below a height.
static ShownGlyph FirstBelow(float height, const std::vector<ShownGlyph>& glyphs) {
  // The margin of 1 keeps out letters on the line at `height` itself. "First" means first in the
  // given order, not the highest one. If there is none, an empty glyph is returned.
  const auto found =
      std::ranges::find_if(glyphs, [&](const ShownGlyph& glyph) { return glyph.at.y < height - 1; });
  return found != glyphs.end() ? *found : ShownGlyph{};
}

TEST_P(GrowingText, KeepsTheDistancesOfLinesInPartedItems) {
  const std::string line = " Td (and all the way back to the garden behind the house) Tj ";
  // Lines within an item are 15 apart, and the second item begins 25 below the end of the first,
  // at 470 - 25 = 445.
  Open("BT /F 10 Tf 50 500 Td (1.) Tj 20 0 Td (Over the hills and far away we went one morning) Tj 0 -15" +
       line + "0 -15 Td (Quietly all of them came back with us in the end) Tj -20 -25 Td (2.) Tj 20 0 Td " +
       "(Zebus are far larger than the goats of this village) Tj 0 -15 Td " +
       "(Jam is what we ate with bread on that day of May) Tj 0 -15" + line + "ET");
  host->Click(0, {125, 448});
  // Enter parts the second item in its first line, so a new item 3 begins in between. It needs the
  // distance of items, 25, above it, and its own lines must keep their 15.
  host->Press(pdf::key::kEnter);
  const float item = HeightOf(u'3');
  EXPECT_NEAR(HeightOf(u'Z') - item, 25, 0.3);
  EXPECT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  EXPECT_NEAR(item - FirstBelow(item, ReopenedPage(*saved).Glyphs()).at.y, 15, 0.3);
}

// "5." becomes "15.", and its label has hardly any room.
TEST_P(GrowingText, StaysInPlaceBehindANumberThatGetsLonger) {
  for (const int gap : {4, 20}) {
    SCOPED_TRACE(gap);
    host.reset();
    const std::string text = std::to_string(10 + gap);
    // The label begins at 55 and is about 10 wide, so `gap` is the free room before the text at 69
    // or 85. One more digit needs 6.67, which fits into 20 but not into 4.
    Open("BT /F 12 Tf 50 500 Td (Kale) Tj 5 -14 Td (5.) Tj " + text +
         " 0 Td (Once upon a time there was a king who) Tj 0 -14 Td (had a great wide garden of fig trees) "
         "Tj ET");
    const float before = PlaceOf(u'O').x;
    // The point is just right of the label's beginning at 55, so the "1" goes in front of the "5".
    host->Click(0, {55.2f, 489});
    host->Type(u"1");
    EXPECT_NEAR(PlaceOf(u'O').x, before, 0.1);
    EXPECT_NEAR(PlaceOf(u'O').y, 486, 0.1);
    // "5." is 10 wide, so the 5 must begin more than 10 before the text for the label not to run
    // into it. With the small gap this means that the label grows to the left.
    EXPECT_LT(PlaceOf(u'5').x, before - 10);
    while (host->Undo()) continue;
    EXPECT_NEAR(PlaceOf(u'5').x, 55, 0.1);
  }
}

TEST_P(GrowingText, GoesOnBelowTheTextBehindAPlainNumber) {
  // A single digit without a dot still counts as a label, and the text behind it wraps to 80. A
  // number such as 2025 is part of the sentence, which wraps to 50.
  const struct {
    std::string number;
    float next_line;
  } cases[] = {{"5", 80}, {"2025", 50}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.number);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td (" + c.number +
         ") Tj 30 0 Td (Once upon a time there was a king who had a Zebu) Tj ET");
    host->Click(0, {85, 503});
    host->Type(u"x and very much longer ago than that ");
    // Zebu has to be pushed off the first line; otherwise there would be no second line to
    // measure.
    EXPECT_LT(HeightOf(u'Z'), 495);
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    EXPECT_NEAR(FirstBelow(500, ReopenedPage(*saved).Glyphs()).at.x, c.next_line, 0.1);
  }
}

TEST_P(GrowingText, GetsNoNewItemWhoseNumberAnotherColumnHas) {
  // The new item would be number 3. It gets that number unless the other column already goes on
  // with it. A column with a 2 right before its 3 is a list of its own and does not count.
  const struct {
    const char *what, *column;
    bool has_number;
    std::string chapter = {};
  } cases[] = {
      {"the list goes on there", "(3. Ale) Tj 0 -14 Td (4. Rice) Tj", false},
      {"a list of its own", "(2. Ale) Tj 0 -14 Td (3. Rice) Tj", true},
      {"the list goes on below another", "(2. Ale) Tj 0 -14 Td (3. Rice) Tj 0 -40 Td (3. Oat) Tj", false},
      {"its number and dot are drawn apart", "(3) Tj 6.67 0 Td (. Ale) Tj", false},
      {"a running header repeats the section", "(4.2. Figs) Tj 0 -40 Td (4.3. Rice) Tj", false, "4."}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 12 Tf 50 500 Td (" + c.chapter + "1. Tea) Tj 0 -14 Td (" + c.chapter +
         "2. Figs) Tj ET BT /F 12 Tf 250 300 Td " + std::string(c.column) + " ET");
    host->Click(0, {75, 489});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    const std::u16string text = ReopenedPage(*saved).Text();
    EXPECT_NE(text.find(u"Zebu"), text.npos);
    // The line without a number must still have been typed, which the check above makes sure of.
    // With a chapter, "4.3.Zebu" contains "3.Zebu" too, so one search serves all cases.
    EXPECT_EQ(text.find(u"3.Zebu") != text.npos, c.has_number);
  }
}

// The rows are one text, or one each.
TEST_P(GrowingText, CountsOnOnlyNumbersThatFollowEachOther) {
  // An empty `next` means that the new row gets no number. Times and dates look like numbers of
  // sections but do not follow each other. Parts are counted as whole numbers, so 4.9 is followed
  // by 4.10 and not by 5.0.
  const struct {
    std::array<const char*, 3> numbers;
    int row;  // behind which a new one begins
    std::u16string next = {};
  } cases[] = {{{"9.30", "10.15", "11.00"}, 1},
               {{"24.12.", "1.6.", "19.8."}, 1},
               {{"4.8", "4.9", "5.2"}, 1, u"4.10"},
               {{"2.3", "3.1", "3.2"}, 0, u"2.4"}};
  for (const auto& c : cases) {
    for (const int distance : {14, 40}) {
      SCOPED_TRACE(testing::Message() << c.numbers[c.row] << ", " << distance);
      host.reset();
      std::string rows;
      for (const std::string number : c.numbers)
        rows += "(" + number + ") Tj 40 0 Td (Dates and Figs) Tj -40 " + std::to_string(-distance) + " Td ";
      Open("BT /F 12 Tf 50 500 Td " + rows + "ET");
      // Row r has its baseline at 500 - distance * r, and the click goes 3 above that.
      host->Click(0, {100, 503.0f - static_cast<float>(distance * c.row)});
      host->Press(pdf::key::kEnd);
      host->Type(u"\nZebu");
      EXPECT_TRUE(host->Save(file));
      const test::TestDocument saved(test::ReadFile(file));
      // With an empty `next` this looks for "FigsZebu", which is found only if nothing was put
      // between the two.
      EXPECT_NE(ReopenedPage(*saved).Text().find(u"Figs" + c.next + u"Zebu"), std::u16string::npos);
    }
  }
}

TEST_P(GrowingText, LeavesATimeWhenTheGapBehindItIsDeleted) {
  Open(
      "BT /F 12 Tf 50 500 Td (9.30) Tj 40 0 Td (Tea in the garden) Tj -40 -14 Td (10.15) Tj 40 0 Td "
      "(Dates and Figs) Tj ET");
  // The caret goes to the beginning of "Dates" at 90. BackSpace there would take a label away, but
  // 10.15 is a time, so the number stays and just the gap closes.
  host->Click(0, {90.5f, 489});
  host->Press(pdf::key::kBackSpace);
  EXPECT_NEAR(PlaceOf(u'5').y, 486, 0.1);
  EXPECT_LT(PlaceOf(u'D').x, 89);
}

// Somebody who has clicked on an empty page to write a new text.
struct NewText {
  // The members are ready when this body runs. The tool has to be chosen before the click, since
  // the click is what starts the new text at that place.
  NewText() {
    host::ChooseContentTool(host, host::ContentTool::NewText);
    host.Click(0, {150, 500});
  }
  static std::string EmptyPage() {
    test::PdfBuilder pdf;
    pdf.AddPage("", "/MediaBox[0 0 400 600]");
    return pdf.Build();
  }
  // Selects all the text first, so that the list kind applies to all of it. The selection remains,
  // and later changes of format rely on that.
  void MakeList(int kind) {
    host.Press('A', pdf::kCtrlKey);
    EXPECT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = kind}));
  }

  // The order of the members matters: the host is built on the document, so the document must be
  // created first and destroyed last.
  test::TestDocument document{EmptyPage()};
  host::ScriptedHost host{*document};
};

// Stops the editing, and returns where the words of each line begin.
std::vector<CJXQ_PointF> LineStartsOf(NewText& written) {
  // The editing has to end before the glyphs are read from the page.
  host::SetContentEditing(written.host, false);
  std::vector<CJXQ_PointF> starts;
  for (const ShownGlyph& glyph : test::GlyphsOf(*written.host.OpenPage(0).PageViewGetPDFPage())) {
    // A line begins with its first small letter that lies more than 1 below the previous
    // beginning. Digits, dashes and capitals are skipped, so for "1. zebus" the place of the z is
    // returned. Test texts therefore need words in small letters.
    const bool begins_line = starts.empty() || starts.back().y - glyph.at.y > 1;
    if (base::IsAsciiLower(glyph.letter) && begins_line) starts.push_back(glyph.at);
  }
  return starts;
}

// `label` is typed last, in front of the text; then all becomes a list of the last kind.
std::vector<CJXQ_PointF> LineStartsOf(const std::u16string& text, int list_kind = 0,
                                      const std::u16string& label = {}, int last_kind = 0) {
  NewText written;
  host::ScriptedHost& host = written.host;
  EXPECT_TRUE(host.SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = list_kind}));
  host.Type(text);
  // The caret goes to the very beginning, so the label lands in front of text that has been
  // wrapped already.
  host.Press(pdf::key::kHome, pdf::kCtrlKey);
  host.Type(label);
  if (last_kind != 0) written.MakeList(last_kind);
  return LineStartsOf(written);
}

// Long enough to wrap once in a new text, so two such items give four line beginnings: 0 and 1 for
// the first, 2 and 3 for the second.
const std::u16string kLongItem = u"zebus graze over the hills and far away in the sun";

TEST(NewLists, HaveAllTheirLinesBehindTheirLabels) {
  const int kTyped = 0, kBullets = 2, kNumbers = 13;
  for (const int kind : {kTyped, kBullets, kNumbers}) {
    SCOPED_TRACE(kind);
    const bool is_typed = kind == kTyped;
    const std::vector<CJXQ_PointF> starts =
        LineStartsOf((is_typed ? u"1. " : u"") + kLongItem + (is_typed ? u"\n2. " : u"\n") + kLongItem, kind);
    ASSERT_EQ(starts.size(), 4);
    for (size_t i = 1; i < starts.size(); ++i) {
      EXPECT_NEAR(starts[i].x, starts[0].x, 0.1f);
      // All distances are compared with the one inside the second item, so the step from one item
      // to the next must be as large as that between wrapped lines.
      EXPECT_NEAR(starts[i - 1].y - starts[i].y, starts[2].y - starts[3].y, 0.1f);
    }
  }
}

TEST(NewLists, UndoSelectsWhatWasSelectedBefore) {
  NewText written;
  written.host.Type(u"1. Bread\n2. Cheese\n3. A lamp");
  written.MakeList(3);
  // MakeList selected everything before it changed the list. If Undo restores that selection,
  // typing replaces all three lines and just the four letters of Zebu remain.
  written.host.Undo();
  written.host.Type(u"Zebu");
  host::SetContentEditing(written.host, false);
  EXPECT_EQ(test::GlyphsOf(*written.host.OpenPage(0).PageViewGetPDFPage()).size(), 4);
}

TEST(NewLists, HangBehindBulletsInPlaceOfNumbersThatDidNot) {
  // Typed labels that begin with 24 do not hang their wrapped lines. Turning them into bullets has
  // to indent all four lines alike.
  const std::vector<CJXQ_PointF> starts =
      LineStartsOf(u"24. " + kLongItem + u"\n25. " + kLongItem, 0, {}, /*last_kind=*/3);
  ASSERT_EQ(starts.size(), 4);
  for (const CJXQ_PointF& start : starts) EXPECT_NEAR(start.x, starts[0].x, 0.1f);
}

TEST(NewLists, HangBehindEachNewLabelAlsoIfTheirTextLooksOtherwiseNow) {
  using namespace pdf::text_format;
  const int kNone = 0, kBullets = 3, kNumbers = 13, kJustified = 3;
  const struct {
    CJXQPDF_SectionTextFormat look;
    int last_kind;
  } cases[] = {{{.mask = kFontSize, .font_size = 18}, kBullets},
               {{.mask = kFontSize, .font_size = 18}, kNone},
               {{.mask = kAlignment, .alignment = kJustified}, kNone}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.look.mask << ", " << c.last_kind);
    NewText written;
    // The second item has one word more in small letters, "old", so its beginning is found by the
    // same rule.
    written.host.Type(kLongItem + u"\nold " + kLongItem);
    written.MakeList(kNumbers);
    EXPECT_TRUE(written.host.SetTextFormat(c.look));
    written.MakeList(c.last_kind);
    const std::vector<CJXQ_PointF> starts = LineStartsOf(written);
    // Larger letters may wrap into more than two lines per item, so four is the least number and
    // not the exact one.
    ASSERT_GE(starts.size(), 4);
    for (const CJXQ_PointF& start : starts) EXPECT_NEAR(start.x, starts[0].x, 0.1f);
  }
}

TEST(NewLists, HangBehindALongerNumberAlsoIfTheBlankBehindItIsStretched) {
  NewText written;
  // Selects everything, so the caret has to be placed anew after each call.
  const auto align = [&](int alignment) {
    written.host.Press('A', pdf::kCtrlKey);
    EXPECT_TRUE(written.host.SetTextFormat({.mask = pdf::text_format::kAlignment, .alignment = alignment}));
  };
  // "A" is a capital and gives no line beginning, so all the measured lines belong to the second
  // item. Its very long word cannot share the first line, which leaves wide blanks there when the
  // text is justified.
  written.host.Type(u"1. A\n2. zebus graze over hippopotamusesrhinocerosesandelephants in the sun");
  align(3);
  written.host.Press(pdf::key::kHome, pdf::kCtrlKey);
  written.host.Press(pdf::key::kDown);
  written.host.Press(pdf::key::kHome);
  // Turns "2." into "12." while the blank behind it is stretched. The alignment is then reset, and
  // the wrapped lines must match the blank's ordinary width.
  written.host.Type(u"1");
  align(0);
  const std::vector<CJXQ_PointF> starts = LineStartsOf(written);
  ASSERT_GE(starts.size(), 2);
  for (const CJXQ_PointF& start : starts) EXPECT_NEAR(start.x, starts[0].x, 0.1f);
}

TEST(NewLists, BeginWithABulletOrTheirFirstNumber) {
  // `hang` tells for each item whether its wrapped line begins below its words or at the edge
  // below its label. "24. MAY" adds no line beginning, as it has no small letters, so its case
  // still has four.
  struct Case {
    std::u16string first, second;
    std::array<bool, 2> hang;
  };
  const Case cases[] = {
      {u"1. ", u"\n\n2. ", {true, true}},       {u"\u2013 ", u"\n\u2013 ", {true, true}},
      {u"1. ", u"\n   \u2013 ", {true, true}},  {u"B. ", u"\n1. ", {false, true}},
      {u"3. ", u"\n1. ", {false, true}},        {u"24. ", u"\n25. ", {false, false}},
      {u"24. ", u"\n\n1. ", {false, false}},    {u"\u00A7 5 ", u"\n\u00A7 6 ", {false, false}},
      {u"24. MAY\n1. ", u"\n2. ", {true, true}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.first + c.second));
    const std::vector<CJXQ_PointF> starts = LineStartsOf(c.first + kLongItem + c.second + kLongItem);
    ASSERT_EQ(starts.size(), 4);
    // Beginnings 2 * item and 2 * item + 1 are the two lines of an item. Without hanging, the
    // second lies left of the first by the width of the label; the 1 allows for rounding.
    for (const size_t item : {0, 1}) EXPECT_EQ(starts[2 * item + 1].x > starts[2 * item].x - 1, c.hang[item]);
  }
}

TEST(NewLists, HangAsWellBehindALabelThatIsTypedLast) {
  struct Case {
    std::u16string text, typed_last;
  };
  // In the last case "2" is put in front of "1. ", which makes "21. ". The result must match that
  // of typing "21. " from the start, hanging or not.
  const Case cases[] = {{u"", u"1. "}, {u"", u"\u2013 "}, {u"", u"24. "}, {u"1. ", u"2"}};
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.typed_last + c.text));
    const std::vector<CJXQ_PointF> typed_first = LineStartsOf(c.typed_last + c.text + kLongItem),
                                   typed_last =
                                       LineStartsOf(c.text + kLongItem, /*list_kind=*/0, c.typed_last);
    ASSERT_EQ(typed_last.size(), typed_first.size());
    for (size_t i = 0; i < typed_last.size(); ++i) EXPECT_NEAR(typed_last[i].x, typed_first[i].x, 0.1f);
  }
}

TEST_P(GrowingText, PastedItemsTakeTheNumbersOfANewListOfTheirKind) {
  struct Case {
    const char *first, *second;
    std::u16string typed;
    std::string list;
    std::u16string all;
  };
  // Builds a list paragraph as Word writes it: the label is plain text in a span marked to be
  // ignored. It has to give way to the number from the list on the page, so "1." becomes "9.".
  const auto item = [](const std::string& text) {
    return "<p><span style='mso-list:Ignore'>1.<span>&nbsp; </span></span>" + text + "</p>";
  };
  // `typed` decides where the paste lands: a line break makes a new item first, a blank stays in
  // the line. Lists of the same kind are counted on, so Oxen becomes 11 after two pasted items.
  // Bullets, roman numbers and inner lists do not count, so Oxen stays 9 or follows the outer
  // items.
  const Case cases[] = {
      {"8. Goats", "9. Oxen", u"\n", "<ol><li>Zebus<li>Gnus</ol>", u"8.Goats9.Zebus10.Gnustoo11.Oxen"},
      {"8. Goats", "9. Oxen", u"\n", "<ul><li>Zebus<li>Gnus</ul>", u"8.Goats•Zebus•Gnustoo9.Oxen"},
      {"8. Goats", "9. Oxen", u"\n", "<ol type=i><li>Zebus<li>Gnus</ol>", u"8.Goatsi.Zebusii.Gnustoo9.Oxen"},
      {"8. Goats", "9. Oxen", u"\n", "<ol><li>Zebus<ol><li>old<li>new</ol><li>Gnus</ol>",
       u"8.Goats9.Zebus1.old2.new10.Gnustoo11.Oxen"},
      {"8. Goats", "9. Oxen", u"\n", item("Zebus"), u"8.Goats9.Zebustoo10.Oxen"},
      {"8. Goats", "9. Oxen", u" ", "<ul><li>Zebus</ul>", u"8.GoatsZebustoo9.Oxen"},
      {"Our animals:", "and others", u" ", "<ol><li>Zebus<li>Gnus</ol>",
       u"Ouranimals:1.Zebus2.Gnustooandothers"}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.list);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td (" + std::string(c.first) + ") Tj 0 -12 Td (" + c.second + ") Tj ET");
    host->Click(0, {65, 503});
    host->Press(pdf::key::kEnd);
    host->Type(c.typed);
    host->clipboard_formats = {{"HTML Format", "<html><body>" + c.list + "</body></html>"}};
    host->Press('V', pdf::kCtrlKey);
    // Typing after the paste shows where the caret was left: behind the last pasted item, ahead of
    // the text that follows.
    host->Type(u" too");
    ASSERT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    EXPECT_EQ(ReopenedPage(*saved).Text(), c.all);
  }
}

TEST_P(GrowingLine, AndThoseBelowBecomeOneList) {
  Open(
      "BT /F 12 Tf 50 500 Td (Call the plumber about the tap) Tj 0 -16 Td (Pay the bill) Tj 0 -16 Td "
      "(Return the library books) Tj 0 -40 Td (Thank you) Tj ET");
  // ASSERT_TRUE leaves just this lambda when it fails, and the test goes on.
  const auto choose = [&](int kind) {
    ASSERT_TRUE(host->SetTextFormat({.mask = pdf::text_format::kListKind, .list_kind = kind}));
  };
  host->Click(0, {60, 503});
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kEnd, pdf::kShiftKey);
  choose(13);
  EXPECT_EQ(PlaceOf(u'1').y, 500);
  EXPECT_EQ(PlaceOf(u'2').y, 0);  // only this line was selected
  EXPECT_TRUE(host->Undo());
  host->Press('A', pdf::kCtrlKey);
  choose(13);
  EXPECT_EQ(PlaceOf(u'1').y, 500);
  EXPECT_EQ(PlaceOf(u'2').y, 484);
  EXPECT_EQ(PlaceOf(u'3').y, 468);
  EXPECT_EQ(PlaceOf(u'T').x, 50);
  EXPECT_TRUE(host->Undo());
  // A single Undo has to take the numbers from all three lines.
  EXPECT_EQ(PlaceOf(u'3').y, 0);
  // Clicks with Ctrl pick two separate texts, at 468 and 428. They become one list and are
  // numbered 1 and 2 in spite of the gap between them.
  host->Click(0, {60, 471}, pdf::kCtrlKey);
  host->Click(0, {60, 431}, pdf::kCtrlKey);
  choose(13);
  EXPECT_EQ(PlaceOf(u'1').y, 468);
  EXPECT_EQ(PlaceOf(u'2').y, 428);
}

}  // namespace
