// Paragraphs, titles and single lines that grow while somebody types, and what stands around them.

#include "testing/growing_text.h"

#include <gmock/gmock.h>

#include <map>

#include "editors/manager/format_state.h"
#include "host/session/object_edits.h"
#include "host/session/scripted_host.h"
#include "pdf/form/controls/keys.h"
#include "testing/files.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

using test::GrowingLine;
using test::GrowingText;
using test::ReopenedPage;
using test::ShownGlyph;
using test::Way;

// Each GrowingText test runs once for each of the three ways, so its expectations have to hold for
// all of them. A case that does not fit one way must ask GetParam(), as the test of long address
// lines near the end does. GrowingLine tests run with the text tool alone.
INSTANTIATE_TEST_SUITE_P(AllWays, GrowingText, testing::Values(Way::TextTool, Way::ContentTool, Way::InForm));
INSTANTIATE_TEST_SUITE_P(TextTool, GrowingLine, testing::Values(Way::TextTool));

// The figure stands between two letters as a text of its own, smaller and two points lower, with a
// line above and one below. Three sizes are tried, since a figure could be taken for a line of its
// own or pulled up to the baseline of its neighbours.
TEST_P(GrowingText, LoweredFiguresStayInTheirLine) {
  for (const char* const size : {"5", "6", "8"}) {
    SCOPED_TRACE(size);
    host.reset();
    Open("BT /F 12 Tf 50 514 Td (Some water) Tj 0 -14 Td (H) Tj /F " + std::string(size) +
         " Tf 8.7 -2 Td (2) Tj /F 12 Tf 4.5 2 Td (O is wet) Tj 0 -14 Td (everywhere) Tj ET");
    // The height is that of the baseline, 500, plus three points, which lands within the letters.
    // Later tests aim their clicks in the same way and often get the baseline back by taking 3 off
    // again.
    host->Click(0, {80, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Z");
    EXPECT_NEAR(PlaceOf(u'Z').y, 500, 0.05);
    // A Z is 0.611 of the font size wide, 7.33 points at size 12, and what follows it moves by
    // just that much: the 2 from 58.7 to 66.03 and the O from 63.2 to 70.53. The 2 also has to
    // stay at 498.
    EXPECT_NEAR(PlaceOf(u'2').x, 66, 0.1);
    EXPECT_NEAR(PlaceOf(u'2').y, 498, 0.05);
    EXPECT_NEAR(PlaceOf(u'O').x, 70.5, 0.1);
  }
}

TEST_P(GrowingText, LettersTypedForRaisedOnesAreRaised) {
  Open("BT /F 24 Tf 50 500 Td (On May 22) Tj /F 16 Tf 117.4 4 Td (th) Tj /F 24 Tf 13.5 -4 Td (, noon) Tj ET");
  // The raised letters begin at 167.4 and end near 180.75, so this click puts the caret behind the
  // h. The two backspaces then remove all that was raised, and the new letters can take their
  // height of 504 only from what was deleted, as both neighbours stand on 500.
  host->Click(0, {179.5, 510});
  host->Press(pdf::key::kBackSpace);
  host->Press(pdf::key::kBackSpace);
  host->Type(u"rd");
  EXPECT_NEAR(HeightOf(u'r'), 504, 0.1);
  EXPECT_NEAR(HeightOf(u'd'), 504, 0.1);
}

TEST_P(GrowingText, LettersThatOutgrowTheirLineAreShownWhole) {
  Open("BT /F 12 Tf 50 500 Td (HHHH) Tj ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  // This selects the last H alone, so that one letter of 40 points stands in a line that was laid
  // out for 12.
  host->Press(pdf::key::kLeft, pdf::kShiftKey);
  ASSERT_TRUE(host->SetTextFormat({.mask = pdf::text_format::kFontSize, .font_size = 40}));
  // Rows count from the top, so height 525 of this page of 600 points is row 75. An H of 12 points
  // ends below 509, and one of 40 reaches about 528. Dark pixels in this row can therefore come
  // only from the upper part of the enlarged letter, and they vanish if it is clipped to the old
  // line.
  const CJXQ_DIBitmap picture = host->Draw(0, 1);
  int ink = 0;
  for (int x = 50; x < 150; ++x) ink += (picture.GetPixel(x, 600 - 525) & 0xFF) < 0x40;
  EXPECT_GT(ink, 3);
}

// A line of 12 points is cut and pasted behind a word of 20 points. The two have different heights
// above the baseline, so lining up their boxes instead of their baselines would set the Z apart
// from the B.
TEST_P(GrowingText, PastedWordsStandOnItsBaseline) {
  Open("BT /F 12 Tf 50 500 Td (Zebu) Tj ET BT /F 20 Tf 50 400 Td (Big) Tj ET");
  host->Click(0, {60, 503});
  host->Press(pdf::key::kHome);
  host->Press(pdf::key::kEnd, pdf::kShiftKey);
  host->Press('X', pdf::kCtrlKey);
  host->Click(0, {60, 405});
  host->Press(pdf::key::kEnd);
  host->Press('V', pdf::kCtrlKey);
  EXPECT_NEAR(HeightOf(u'Z'), HeightOf(u'B'), 0.01);
}

TEST_P(GrowingText, TakesHtmlThatComesWithoutPlainText) {
  Open("BT /F 12 Tf 50 500 Td (One line) Tj ET");
  // No plain text is put beside the HTML, so the paste has to read the markup. Z comes from the
  // plain part and g from the bold one, and both must end up on the baseline of the line they
  // join.
  host->clipboard_formats["HTML Format"] = "<html><body><p>Zebus <b>graze</b></p></body></html>";
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Press('V', pdf::kCtrlKey);
  EXPECT_NEAR(HeightOf(u'Z'), 500, 0.01);
  EXPECT_NEAR(HeightOf(u'g'), 500, 0.01);
}

TEST_P(GrowingText, TallerLettersLeaveLinesWhereTheyAre) {
  Open("BT /F 12 Tf 50 500 Td (One line) Tj 0 -14 Td (Two lines) Tj 0 -14 Td (Last of all) Tj ET");
  // The Chinese letter has to come from another font with other heights. It goes into the first,
  // the middle and the last line in turn, and after each step all three baselines are checked,
  // since a taller line would push down those below it.
  for (const float y : {500.0f, 486.0f, 472.0f}) {
    host->Click(0, {60, y + 3});
    host->Type(u"\u6F22");
    EXPECT_NEAR(HeightOf(u'O'), 500, 0.01);
    EXPECT_NEAR(HeightOf(u'T'), 486, 0.01);
    EXPECT_NEAR(HeightOf(u'L'), 472, 0.01);
  }
}

// Other programs put watermarks, page numbers and the like on a page, here a turned one into an empty cell.
TEST_P(GrowingText, MayStandInAStamp) {
  std::string table;
  for (const char* const cell : {"50 100", "150 100", "50 160", "150 160", "50 220", "150 220"})
    table += std::string(cell) + " 100 60 re S ";
  Open("q " + table +
           "Q /Artifact<</Subtype/Watermark/Type/Pagination>>BDC q 0 .5 -.5 0 200 100 cm /X Do Q EMC "
           "BT /F 12 Tf 60 240 Td (Over) Tj 100 0 Td (the) Tj -100 -60 Td (hills) Tj 100 0 Td (and) Tj ET",
       "", "BT /F 24 Tf 40 20 Td (Paid) Tj ET");
  // Seen on the page, the word runs from height 120 to about 144, to the left of x = 190. The
  // double click selects it whole, so that typing replaces it.
  host->Click(0, {186, 133}, 0, /*times=*/2);
  host->Type(u"Zum");
  const auto expect_at = [&](char16_t letter, CJXQ_PointF place) {
    EXPECT_NEAR(PlaceOf(letter).x, place.x, 0.1) << static_cast<char>(letter);
    EXPECT_NEAR(PlaceOf(letter).y, place.y, 0.1) << static_cast<char>(letter);
  };
  // An empty place, 0, 0, is what is expected for a letter that the page no longer shows.
  expect_at(u'P', {});
  expect_at(u'Z', {190, 120});
  // Z and u take 7.33 and 6.67 points, so the m stands 14 points farther up, at the same x. The h
  // of the cell above must not move: 160 plus 3.34 for the t.
  expect_at(u'm', {190, 134});
  expect_at(u'h', {163.34f, 240});
  while (host->Undo()) continue;
  expect_at(u'Z', {});
  expect_at(u'P', {190, 120});
}

// To make it bolder, or in strips with a clip each.
TEST_P(GrowingText, ThatIsPrintedSeveralTimesChangesAsOne) {
  // The text sets its matrix with Tm, so that each copy stands at the same place however often the
  // string is added to a page. In the case of one text, the 5810 leads back over a width of 5835
  // thousandths: 25 remain, which is 0.3 points at size 12 and the same shift as in the first
  // case.
  const std::string text = "BT /F 12 Tf 1 0 0 1 50 500 Tm (Over the hills) Tj ET ";
  const struct {
    const char* what;
    std::string content;
    int times;  // that it is printed in the end
  } cases[] = {
      {"bolder", text + "BT /F 12 Tf 1 0 0 1 50.3 500 Tm (Over the hills) Tj ET", 2},
      {"in strips", "q 0 503 400 99 re W n " + text + "Q q 0 480 400 23 re W n " + text + "Q", 1},
      {"bolder, by one text", "BT /F 12 Tf 50 500 Td [(Over the hills) 5810 (Over the hills)] TJ ET", 2},
      {"below a ground and above it", text + "0.6 g 0 480 400 40 re f 0 g " + text, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, {52, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Zebu ");
    host->Commit();
    EXPECT_NEAR(PlaceOf(u'Z').x, 50, 0.5);
    const test::TestDocument saved(test::ReadFile(file));
    const ReopenedPage page(*saved);
    const std::vector<ShownGlyph> glyphs = page.Glyphs();
    // Each of these letters occurs once in "Zebu Over the hills", so their count is the number of
    // copies. The Z is typed, the O stood first before, and the s ends the line: together they
    // show that no copy was left half changed.
    for (const char16_t letter : {u'Z', u'O', u's'})
      EXPECT_EQ(std::ranges::count(glyphs, letter, &ShownGlyph::letter), c.times);
    // "Zebu " is about 30.7 points wide, which takes the O from 50 to about 80.7. A copy that
    // stayed behind would still show it at 50.
    EXPECT_GT(PlaceOf(u'O').x, 70);
    // A clip that was made for a strip of the old text would cut the longer one, so an object may
    // keep its clip only if all that it paints lies within.
    for (const auto& object : page.page.GetObjects())
      EXPECT_TRUE(object->clip_path.IsNull() ||
                  object->clip_path.GetClipBox().ContainsRect(object->GetPaintedBox()));
    // In the last case a grey ground is painted between the two copies. The text that remains has
    // to come after it, or the ground would cover it.
    EXPECT_TRUE(page.page.GetObjects().back()->IsText());
    while (host->Undo()) continue;
    EXPECT_NEAR(PlaceOf(u'O').x, 50, 0.01);
  }
}

// Texts of different sizes stand side by side in each case, and the new word must take the size of
// the one it replaces or precedes. With two clicks a whole word is replaced; with one, the caret
// stands just inside the left edge of a text, where the size of the neighbour before it could win.
TEST_P(GrowingText, IsAsLargeAsTheTextThatItJoins) {
  const struct {
    const char* what;
    std::string content;
    CJXQ_PointF click;
    int times;
    float size;
  } cases[] = {
      {"a word before a raised sign",
       "BT /F 16 Tf 50 500 Td (ACME) Tj /F 8 Tf 47 6 Td (R) Tj /F 16 Tf 11 -6 Td (tools) Tj ET",
       {60, 504},
       2,
       16},
      {"a number before the mark of a note",
       "BT /F 11 Tf 50 500 Td (83.190) Tj /F 6.6 Tf 34 4.5 Td (1) Tj ET",
       {60, 503},
       2,
       11},
      {"a value behind its caption",
       "BT /F 14 Tf 50 500 Td (Date) Tj /F 10 Tf 60 0 Td (Friday) Tj ET",
       {110.5f, 503},
       1,
       10},
      {"a word before the first",
       "BT /F 14 Tf 50 500 Td (Dates) Tj /F 10 Tf 42 0 Td (and names) Tj ET",
       {50.5f, 503},
       1,
       14},
      {"a word before the first of another line",
       "BT /F 12 Tf 50 500 Td (Over the hills and far away) Tj /F 13 Tf 150 0 Td (well-) Tj "
       "/F 12 Tf -150 -14 Td (known zebus graze in the sun all day.) Tj ET",
       {50.5f, 489},
       1,
       12},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, c.click, 0, c.times);
    host->Type(u"Zebu ");
    host->Commit();
    EXPECT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    for (const ShownGlyph& glyph : ReopenedPage(*saved).Glyphs()) {
      // Only Z and b are looked at, since e and u also occur in texts of other sizes. The last
      // page has a b of its own, in "zebus", but that is 12 points as well.
      if (glyph.letter == u'Z' || glyph.letter == u'b') {
        EXPECT_NEAR(glyph.size, c.size, 0.01);
      }
    }
  }
}

// In narrow columns, a justified line may have a single blank.
TEST_P(GrowingText, TheEndKeyPassesBlanksThatFillTheLine) {
  // The number -2000 moves the second word two font sizes, or 20 points, to the right. This gap is
  // as wide as one between columns, yet the caret has to pass it and stop behind "about".
  Open("BT /F 10 Tf 50 500 Td [(Knows) -2000 (about)] TJ 0 -12 Td (electrical tools) Tj ET");
  host->Click(0, {52, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u"Z");
  EXPECT_GT(PlaceOf(u'Z').x, PlaceOf(u'b').x);
}

// Many programs set a blank behind the last word of a line, or leave room for it.
TEST_P(GrowingText, LinesKeepTheirAlignment) {
  // Two X are typed at the end of a line, and the start of the line tells how it is aligned: it
  // stays at the left, moves by the full 13.34 points at the right and by half of that in the
  // middle. The title of 14 points moves by 9.34, half of 18.68. The first date ends at 347.21,
  // and a blank of 2.78 fills the rest up to the margin at 350.
  const struct {
    const char* what;
    std::string content;
    CJXQ_PointF at;  // in the line to which letters are added
    // This has to be the first letter of its line, as its place stands for where the line begins.
    char16_t letter;
    float moved;  // by two letters of 6.67 points for each of 10
  } cases[] = {
      {"a date that ends a blank before the margin of ragged text",
       "BT /F 10 Tf 294.96 560 Td (6 May 2031) Tj ET BT /F 10 Tf 50 500 Td (All who come have to sign the "
       "form, which is in the office of the farm) Tj 0 -12 Td (The zebus graze) Tj ET",
       {310, 563},
       u'6',
       -13.34f},
      {"a line below a full one that ends with a blank, among texts that begin at the left",
       "BT /F 10 Tf 50 540 Td (The zebus graze) Tj 0 -40 Td (All who come have to sign the form, which is in "
       "the office ) Tj 202.86 -12 Td (of the farm) Tj ET",
       {270, 491},
       u'o',
       -13.34f},
      {"lines behind a number, which end at the same place by chance",
       "BT /F 10 Tf 50 540 Td (1.) Tj 20 0 Td (The zebus graze on it) Tj 0 -12 Td (It grazes on the zebus) "
       "Tj ET",
       {110, 531},
       u'I',
       0},
      {"a title in the middle, whose second line begins behind the number by chance",
       "BT /F 10 Tf 248.58 560 Td (2. Zebus of the old hills) Tj 12.5 -12 Td (and of the valleys) Tj ET",
       {290, 551},
       u'a',
       -6.67f},
      {"lines at the right, of which the second begins behind a number by chance",
       "BT /F 10 Tf 276.62 560 Td (1\\) Zebus of the old hills) Tj 12.78 -12 Td (Goats of the old hills) Tj "
       "15 "
       "-12 Td (Oxen of the plain) Tj ET",
       {330, 551},
       u'G',
       -13.34f},
      {"a title whose blank counts",
       "BT /F 14 Tf 143.98 560 Td (Zebus of the Hills) Tj ET",
       {180, 563},
       u'Z',
       -9.34f},
      {"a word in a centred column, below the same one",
       "BT /F 10 Tf 283.05 560 Td (Bat first) Tj 9.17 -30 Td (yes) Tj 0 -30 Td (yes) Tj ET "
       "BT /F 10 Tf 50 400 Td (All who come have to sign the form, which is in the office) Tj ET",
       {300, 503},
       u'y',
       -6.67f},
      {"a line at the margin, nearly in the middle of the one above",
       "BT /F 10 Tf 72.2 530 Td (the) Tj -22.2 -30 Td (Zebu Farm) Tj ET",
       {60, 503},
       u'Z',
       0},
      {"a line at the side of its cell, which shares its middle with others by chance",
       "50 400 300 150 re 50 480 m 350 480 l S BT /F 10 Tf 50 500 Td (Zebu Farm) Tj 10 -50 Td (grazes) Tj "
       "6.67 -40 Td (here) Tj ET",
       {60, 503},
       u'Z',
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(c.content);
    const auto place = [&] {
      EXPECT_TRUE(host->Save(file));
      const test::TestDocument saved(test::ReadFile(file));
      const std::vector<test::ShownGlyph> glyphs = test::ReopenedPage(*saved).Glyphs();
      // The same letter may occur in other lines, so the height decides too: the baseline must lie
      // within a point of the click less 3. In the column with two equal words, this picks the
      // upper one.
      const auto glyph = std::ranges::find_if(glyphs, [&](const test::ShownGlyph& shown) {
        return shown.letter == c.letter && std::abs(shown.at.y + 3 - c.at.y) < 1;
      });
      return glyph == glyphs.end() ? 0 : glyph->at.x;
    };
    // The start is measured on the saved page before the edit as well, so that only the shift
    // counts and not how the page was written.
    const float before = place();
    host->Click(0, c.at);
    host->Press(pdf::key::kEnd);
    host->Type(u"XX");
    EXPECT_NEAR(place() - before, c.moved, 0.1);
  }
}

// Each line of an address stands for itself, even if it is long enough to pass for running text or
// shares a path with its neighbour's ground. So a line that grows must not push words down, and
// one that shrinks must not draw any up.
TEST_P(GrowingText, LinesOfAnAddressStayApart) {
  const struct {
    const char* what;
    std::string content;
  } cases[] = {
      {"as long as running text, in the middle",
       "BT /F 10 Tf 123.6 500 Td (Farm of the Zebus, Hill Road 1233) Tj 3.3 -12 Td (CODE 87301 Box 271 Zebu "
       "Hills) Tj 26.7 -12 Td (Phone 44 3518 1400) Tj ET"},
      {"on grounds that are one path",
       "1 g 50 497 164.5 12 re 50 485 145 12 re f 0 g BT /F 10 Tf 50 500 Td (Zebu Festival 2031 in the Green "
       "Hills) Tj 0 -12 Td (Please send the form to the farm) Tj 0 -40 Td (All who come have to sign the "
       "form, which is in the office of the farm) Tj ET"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(c.content);
    host->Click(0, {160, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" QX");
    EXPECT_NEAR(HeightOf(u'X'), 500, 0.1);
    // Three of the twelve remove what was typed, and nine more shorten the line itself, in the
    // first case by "Road 1233". That leaves room for the first word of the next line, which would
    // come up if the lines were taken for one paragraph.
    for (int i = 0; i < 12; ++i) host->Press(pdf::key::kBackSpace);
    // The first letter of the content tells the cases apart: the page with grounds begins with "1
    // g", and its second line with a P. The other page has its C there.
    EXPECT_NEAR(HeightOf(c.content[0] == '1' ? u'P' : u'C'), 488, 0.1);
  }
}

TEST_P(GrowingText, FlowsOnInANarrowCentredColumn) {
  Open(
      "BT /F 10 Tf 148.6 500 Td (Zebus graze in the hills) Tj 0 -12 Td (and drink from the river) Tj "
      "16.4 -12 Td (until the fox can) Tj -11.7 -12 Td (disappear behind the) Tj "
      "-2.5 -12 Td (mountains of the land.) Tj ET");
  // The click falls into the first letter of the second line, so the new word goes before "and".
  host->Click(0, {149.8f, 491});
  host->Type(u"Quickly ");
  // The v of "river" and the x of "fox" come from the second and the third line. They meet in one
  // line only if the words that are pushed out run on into the next line, instead of standing
  // alone in a line between the two.
  EXPECT_NEAR(HeightOf(u'v'), HeightOf(u'x'), 0.1);
}

// A ground that fades is drawn as strips; they are no rules.
TEST_P(GrowingText, TitlesRunOnOverTheStripsOfTheirGround) {
  std::string strips = ".9 g ";
  // A hundred bars, each 2 points wide and 20 high, stand side by side from 50 to 250. Each has
  // the shape of an upright rule, and the title, which ends at about 112, would have to break at
  // the next one. With the new words it reaches 152.
  for (int x = 50; x < 250; x += 2) strips += std::to_string(x) + " 490 2 20 re f ";
  Open(strips + "0 g BT /F 12 Tf 52 496 Td (Long name) Tj ET");
  host->Click(0, {70, 499});
  host->Press(pdf::key::kEnd);
  host->Type(u" of Xylo");
  EXPECT_NEAR(HeightOf(u'X'), 496, 0.1);
}

// The longer text leaves two points on each side.
TEST_P(GrowingText, ATitleBetweenTwoRulesComesCloserToThem) {
  // The gap between the rules is 55.4 points wide and the title 38.03, centred at 200. Two more
  // figures add 13.34, which leaves 4.03 points in all. It still fits, so the number must neither
  // wrap nor break.
  Open("50 500 m 172.3 500 l S 227.7 500 m 350 500 l S BT /F 12 Tf 180.99 496 Td (Page 3) Tj ET");
  host->Click(0, {195, 499});
  host->Press(pdf::key::kEnd);
  host->Type(u"12");
  EXPECT_NEAR(HeightOf(u'1'), 496, 0.1);
  EXPECT_NEAR(HeightOf(u'2'), 496, 0.1);
}

// Some producers set the blanks of a line as texts of their own.
// It happens to end where a text far above does.
TEST_P(GrowingText, ACaptionStaysClearOfTheParagraphAroundIt) {
  Open(
      "BT /F 10 Tf 200 560 Td (A day in the green hills) Tj ET "
      "BT /F 10 Tf 50 400 Td (The oldest farm of the valley lies) Tj 0 -12 Td (high above the lake, and to) "
      "Tj "
      "0 -12 Td (this day the zebus graze there) Tj 0 -12 Td (without any fence.) Tj 0 -12 Td "
      "(In the summer people come from all over the country to see them.) Tj ET "
      "BT /F 8 Tf 231.35 394 Td (A zebu with her calf) Tj ET");
  host->Click(0, {231.8f, 397});
  host->Type(u"Quite a proud ");
  // Both the caption and the text far above end at 301.16. Taken for aligned at the right, the
  // caption would grow to the left by some 50 points and begin near 181, within the first line of
  // the paragraph, which ends at about 193.
  EXPECT_NEAR(PlaceOf(u'Q').x, 231.35, 0.5);
}

TEST_P(GrowingText, SingleLinesRunOnOverBlanks) {
  // Two blanks, a no-break space, and a blank behind bold text, whose letters have an outline.
  for (const std::string blanks : {"(  )", "(\\001)", "2 Tr .4 w ( )"}) {
    SCOPED_TRACE(blanks);
    host.reset();
    // The blanks begin at 150 on the same baseline. With the new words, "Zebu" reaches from about
    // 138 to 165, so it would wrap if something that can't be seen counted as an obstacle.
    Open("BT /F 12 Tf 50 500 Td (Name) Tj ET BT /F 12 Tf 150 500 Td " + blanks + " Tj 0 -99 Td (12) Tj ET");
    host->Click(0, {80, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the old Zebu");
    EXPECT_NEAR(HeightOf(u'Z'), 500, 0.1);
  }
}

// The last line stands at 22, and each line added 12 points apart would lower it, to 10 and then
// to -2, which is off the page. So the distance between the lines has to shrink while the text
// grows, and undoing must bring back the old one.
TEST_P(GrowingText, StaysOnThePage) {
  Open(
      "BT /F 10 Tf 12 TL 50 46 Td (Over the hills and far away from here where) Tj T* "
      "(the cows graze all day long in the grass, as) Tj T* (they always did when we were kids) Tj ET");
  host->Click(0, {50.5f, 49});
  host->Type(u"On and on and up and up and down again we go, and round and round the Zebus, and ");
  EXPECT_GT(HeightOf(u'k'), 4) << "lines draw closer";
  while (host->Undo()) continue;
  EXPECT_NEAR(HeightOf(u'k'), 22, 0.01);
}

TEST_P(GrowingText, DrawsItsLinesCloserAboveTheLastOneOfAFullPage) {
  Open(
      "BT /F 10 Tf 12 TL 50 60 Td (Over the hills and far away from here where) Tj T* "
      "(the cows graze all day long in the grass, as) Tj T* (they always did when we were kids) Tj ET "
      "BT /F 10 Tf 50 20 Td (Quod erat demonstrandum) Tj ET");
  host->Click(0, {50.5f, 63});
  host->Type(u"On and on and up and up and down again we go, and round and round the Zebus, and ");
  // The paragraph ends at 36 and the single line below it stands at 20, so there are 16 points to
  // share. The lines may draw closer and the last one may give way, but the two must stay 8 points
  // apart and above the edge.
  EXPECT_GT(HeightOf(u'k'), HeightOf(u'Q') + 8);
  EXPECT_GT(HeightOf(u'Q'), 4);
}

TEST_P(GrowingText, NewLineInTheFootOfAPageIsSeen) {
  Open("BT /F 10 Tf 50 8 Td (Over the hills) Tj ET");
  host->Click(0, {60, 11});
  host->Press(pdf::key::kEnd);
  // With the usual 12 points for this size, the new line would stand at -4, where nobody sees what
  // is typed.
  host->Press(pdf::key::kEnter);
  host->Type(u"k");
  EXPECT_GT(HeightOf(u'k'), 0);
}

// No page is long enough for this.
TEST_P(GrowingText, LinesOfAnEndlessTextStayReadable) {
  Open(
      "BT /F 10 Tf 12 TL 50 146 Td (Over the hills and far away from here where) Tj T* "
      "(the cows graze all day long in the grass, as) Tj T* (they always did when we were kids) Tj ET");
  host->Click(0, {50.5f, 149});
  std::u16string text;
  // Each phrase is about 217 points wide and the lines of the paragraph about 194, so at that
  // width forty of them fill more than forty lines.
  for (int i = 0; i < 40; ++i) text += u"on and on and up and up and down again we go ";
  host->Type(u"X " + text);
  const float first = HeightOf(u'X');
  // The old first word has to end up at least 35 lines of 10 points below the new one. Lines may
  // draw closer to save room, but not to less than the size of their letters: then it is right
  // that the text runs off the page.
  EXPECT_GT(first - HeightOf(u'O'), 35 * 10);
}

TEST_P(GrowingText, LinesFarApartStandForThemselves) {
  Open("BT /F 10 Tf 50 500 Td (Report) Tj 0 -60 Td (Members) Tj 0 -60 Td (Business) Tj ET");
  host->Click(0, {70, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" on the hills and on the cows that graze there all day long as well as the Zebus");
  // The long text needs a second line, which belongs some 11 or 12 points below the first and not
  // 60, although that is how far apart the lines of this page stand. There is room for it above
  // "Members", which stays where it is.
  EXPECT_NEAR(HeightOf(u'Z'), 489, 2);
  EXPECT_NEAR(HeightOf(u'M'), 440, 0.1);
}

TEST_P(GrowingLine, LongWordsEndBeforeTheNextText) {
  Open("BT /F 10 Tf 50 500 Td (Hay) Tj 60 0 Td (12) Tj ET 100 480 1 40 re f");
  host->Click(0, {60, 503}, 0, 2);
  host->Type(u"ZebusAndOtherCattle");
  // On one line, the C would begin at about 120.6, beyond the rule at 100 and over the next text
  // at 110. The word has no blank to wrap at, so it must be broken within its letters.
  EXPECT_LT(HeightOf(u'C'), 495);
}

// The text begins 50 points from the left, so it may run to 350 on a page 400 points wide. The
// last word would end at about 351.8 and has to wrap, while all the others fit.
TEST_P(GrowingText, LinesEndAsFarFromTheEdgeAsTheyBegin) {
  Open("BT /F 10 Tf 50 500 Td (Over the hills and far away) Tj ET");
  host->Click(0, {100, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" from here where the zebus graze Quietly");
  EXPECT_NEAR(PlaceOf(u'Q').x, 50, 0.1);
  EXPECT_NEAR(HeightOf(u'O'), 500, 0.1);
}

TEST_P(GrowingText, LinesEndWithTheParagraphsAround) {
  const auto paragraph = [](int y) {
    return "BT /F 10 Tf 50 " + std::to_string(y) +
           " Td (Zebus graze on all the hills around us and) Tj 0 -12 Td (nobody knows where) Tj ET ";
  };
  // The paragraphs above and below end at about 235.7. The line with its new words would reach
  // about 248, well within the page but beyond its neighbours, so it is their edge that makes the
  // last word wrap.
  Open(paragraph(550) + "BT /F 10 Tf 50 520 Td (Over the hills and far) Tj ET " + paragraph(500));
  host->Click(0, {100, 523});
  host->Press(pdf::key::kEnd);
  host->Type(u" away from here Quietly");
  EXPECT_NEAR(PlaceOf(u'Q').x, 50, 0.1);
}

TEST_P(GrowingText, SingleLinesGrowToWhereThereIsRoom) {
  const std::string letter =
      " BT /F 10 Tf 50 500 Td (The zebus graze on the hills all day, and nobody) Tj 0 -12 Td (knows) Tj ET";
  const struct {
    const char* what;
    std::string line;
    CJXQ_PointF click;
    // A zero means that this edge isn't fixed. If first is given, the left edge has to stay; if
    // only last is, the right one; and if neither is, the text has to stay centred on middle, by
    // default that of a page 400 points wide.
    float first, last;  // where the text begins and ends
    float middle = 200;
  } cases[] = {
      {"a date at the right margin",
       "BT /F 10 Tf 297.75 540 Td (6 May 2031) Tj ET" + letter,
       {320, 543},
       0,
       350},
      {"one above a line that ends with blanks",
       "BT /F 10 Tf 217.75 540 Td (6 May 2031) Tj ET BT /F 10 Tf 50 480 Td (The zebus graze on the hills all "
       "day, and nobody       ) Tj ET BT /F 12 Tf 50 510 Td (Head of it) Tj ET",
       {240, 543},
       0,
       270},
      {"a label on a ground that nobody sees",
       "1 g 45 530 81 20 re f 45 505 40 25 re f 0 g BT /F 10 Tf 50 540 Td (Agree to all of it) Tj 0 -28 Td "
       "(Other) Tj ET",
       {60, 543},
       50,
       0},
      {"a title that is the widest line",
       "BT /F 10 Tf 160.82 500 Td (Zebus on the hills) Tj 20.84 -40 Td (by Anna) Tj ET",
       {200, 503},
       0,
       0},
      {"a title of two lines",
       "BT /F 10 Tf 138.87 500 Td (What we have learned from) Tj 19.72 -14 Td (ten years of rowing) Tj ET",
       {200, 503},
       0,
       0},
      {"a title over a column",
       "BT /F 10 Tf 100 500 Td (Zebus on the hills) Tj 20.84 -40 Td (by Anna) Tj ET",
       {140, 503},
       0,
       0,
       139.2f},
      {"a date at a wider right margin",
       "BT /F 10 Tf 217.75 540 Td (6 May 2031) Tj ET" + letter,
       {240, 543},
       0,
       270},
      {"a label that ends where the one below does",
       "BT /F 10 Tf 213.31 540 Td (Subtotal) Tj -53.91 -14 Td (To be paid by 4 May) Tj "
       "28.91 -14 Td (Tax and more) Tj 106.11 0 Td (154.76) Tj 0 14 Td (392.22) Tj 0 14 Td (525.58) Tj ET",
       {235, 543},
       0,
       250},
      {"one in a column at the right margin",
       "BT /F 10 Tf 280 540 Td (Hill and Meadow) Tj 0 -14 Td (Kiel) Tj ET" + letter,
       {300, 543},
       280,
       0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.line);
    host->Click(0, c.click);
    // Letters are added at both ends, so that the first and the last glyph of the grown line are
    // known: Q marks where it begins and X where it ends.
    host->Press(pdf::key::kHome);
    host->Type(u"Q ");
    host->Press(pdf::key::kEnd);
    host->Type(u" X");
    const CJXQ_PointF begin = PlaceOf(u'Q'), end = PlaceOf(u'X');
    EXPECT_NEAR(begin.y, c.click.y - 3, 0.1);
    EXPECT_NEAR(end.y, c.click.y - 3, 0.1);
    // The place of a glyph is its left end, and an X of 10 points is 6.67 wide.
    const float last = end.x + 6.67f;
    if (c.first > 0) {
      EXPECT_NEAR(begin.x, c.first, 0.5);
    } else if (c.last > 0) {
      EXPECT_NEAR(last, c.last, 0.5);
    } else {
      // The sum of both edges is twice the middle, so no half has to be taken. A difference of 1
      // here is half a point on the page.
      EXPECT_NEAR(begin.x + last, 2 * c.middle, 1) << "centred";
    }
  }
}

// The first line is indented by 15 points, and the word spacing stretches or tightens both lines
// to one width. With just two lines, the indent could pass for centring or for a separate text.
// Words that wrap have to begin at 50, while the first line keeps its 65.
TEST_P(GrowingText, AnIndentedParagraphOfTwoFullLinesFlowsOnAtTheLeft) {
  Open(
      "BT /F 10 Tf -0.096 Tw 65 500 Td (Once upon a time there was a king who had a very large Kitchen) Tj "
      "1.013 Tw -15 -12 Td (garden, and in it stood an apple tree that bore golden fruit in May) Tj ET");
  host->Click(0, {65.5f, 503});
  host->Type(u"Quite ");
  EXPECT_NEAR(PlaceOf(u'Q').x, 65, 0.1);
  EXPECT_NEAR(PlaceOf(u'K').x, 50, 0.1);
  // The two lines stand at 500 and 488, so 476 is a new third line. Its x below 120 shows that the
  // few words there stand at the left.
  EXPECT_NEAR(PlaceOf(u'M').y, 476, 0.1);
  EXPECT_LT(PlaceOf(u'M').x, 120);
}

TEST_P(GrowingText, StaysInTheMiddleAmongCentredLines) {
  Open(
      "BT /F 10 Tf 169.15 530 Td (King for a day) Tj ET BT /F 10 Tf 111.89 500 Td (Once upon a time there "
      "was an old king) "
      "Tj -14.45 -12 Td (who had a large garden with many apple trees) Tj ET BT /F 10 Tf 181.65 458 Td (The "
      "end) "
      "Tj ET");
  host->Click(0, {200, 503});
  host->Press(u'A', pdf::kCtrlKey);
  host->Type(u"Quite so");
  // The text that replaces all the lines is 37.24 points wide. Half of that to the left of the
  // middle at 200 gives 181.38, although the lines that had shown the centring in this block are
  // gone.
  EXPECT_NEAR(PlaceOf(u'Q').x, 181.38, 0.5);
}

TEST_P(GrowingText, TitlesStayInTheMiddle) {
  const struct {
    const char* what;
    const char* content;
    // The title is 62.7 points wide, so it begins 31.35 to the left of this, and the click at 31.2
    // falls just into its first letter. "Quick " adds 34 points, half of them on each side, which
    // gives the 48.4 below.
    float middle;
  } cases[] = {
      {"between margins that differ",
       "BT /F 12 Tf 198.64 540 Td (Xylophones) Tj ET BT /F 10 Tf 242.7 515 Td (Harbour of Ronay, 12 May) Tj "
       "-142.7 -25 Td (Dear Mrs Hall,) Tj 0 -25 Td (the zebus graze in the hills all day, and at night they "
       "sleep) Tj ET",
       230},
      {"also on a ground that isn't there, and holds other texts",
       ".8 g 40 452 260 68 re f .9 g 40 412 260 40 re f 0 g BT /F 12 Tf 168.64 502 Td (Xylophones) Tj ET "
       "BT /F 11 Tf 50 483 Td (Over the hills and far away the zebus graze in) Tj 0 -14 Td (the sun, until "
       "it "
       "is high, and then they rest) Tj 0 -14 Td (and wait until it is low again) Tj ET",
       200},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Open(c.content);
    host->Click(0, {c.middle - 31.2f, HeightOf(u'X') + 3});
    host->Type(u"Quick ");
    EXPECT_NEAR(PlaceOf(u'Q').x, c.middle - 48.4f, 1);
  }
}

// What is added makes the longest line longer still. It has to stay in one line, and the next must
// not move, as these are separate entries and not a paragraph that flows.
TEST_P(GrowingText, LinesThatStandForThemselvesStayApart) {
  const struct {
    const char* what;
    std::string page;
    CJXQ_PointF click;  // on the longest line
    float next;         // the height of the next one, which begins with a Z
  } cases[] = {
      {"things to do",
       "BT /F 10 Tf 50 500 Td (Call the plumber about the kitchen tap) Tj 0 -14 Td (Zip up the tent) Tj 0 "
       "-14 "
       "Td (Return the library books) Tj ET",
       {100, 503},
       486},
      {"opening hours in a cell",
       "30 420 340 100 re S 30 460 m 370 460 l S 300 420 m 300 520 l S BT /F 10 Tf 36 504 Td "
       "(Saturday 9 am to 11 pm) Tj 0 -14 Td (Z-day 9 am to 5 pm) Tj 0 -14 Td (Monday 9 am to 5 pm) Tj 0 -40 "
       "Td (Total) Tj 270 0 Td (12) Tj 0 68 Td (Next) Tj ET",
       {60, 507},
       490},
      {"an invitation",
       "BT /F 10 Tf 143.31 500 Td (Wednesday, 4 May, 7 pm) Tj 15.29 -14 Td (Zoo Hall, Mill Lane) Tj 18.62 "
       "-14 "
       "Td (Free entry) Tj ET",
       {200, 503},
       486},
      {"one whose lines are nearly as long",
       "BT /F 10 Tf 97.45 500 Td (Wednesday, 4 May, 7 pm, doors open at 6 pm) Tj -1.11 -14 Td "
       "(Zoo Hall, 5 Mill Lane, behind the next town hall) Tj ET",
       {200, 503},
       486},
      {"the sender of a letter",
       "BT /F 10 Tf 288.87 500 Td (1234 Norwich) Tj 20 -14 Td (Zoe Berg) Tj -11.12 -14 Td (5 May 2031) Tj ET",
       {320, 503},
       486},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.page);
    host->Click(0, c.click);
    host->Press(pdf::key::kEnd);
    host->Type(u" or later, Quincy");
    EXPECT_NEAR(HeightOf(u'Q'), c.click.y - 3, 0.1);
    EXPECT_NEAR(HeightOf(u'Z'), c.next, 0.1);
  }
}

TEST_P(GrowingText, RunsToTheLeftAndStaysInTheMiddle) {
  // The column only makes sense with letters 6 points wide: the first line has 39 of them with its
  // blanks, 234 points from 80, and so its middle is at 197. The other three lines have the same
  // middle.
  OpenHebrew(
      "BT /F 10 Tf 80 500 Td (abcd efgh ijkl mnop abcd efgh ijkl mnop) Tj 3 -14 Td (efgh ijkl mnop abcd efgh "
      "ijkl mnop abc) Tj 3 -14 Td (ijkl mnop abcd efgh ijkl mnop abcd ef) Tj 102 -14 Td (mno) Tj ET");
  host->Click(0, {150, 503}, 0, 2);
  host->Type(u"\u05D0\u05D1");
  ASSERT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  std::map<int, std::pair<float, float>> lines;  // by their heights: where they begin and end
  for (const ShownGlyph& glyph : ReopenedPage(*saved).Glyphs()) {
    // Blanks may hang over the end of a line and would shift its middle.
    if (glyph.letter == u' ') continue;
    // A new height enters the map with this glyph as both its left and its right end. For a height
    // that is already known, nothing is inserted, and the two lines below widen what is there.
    const auto line =
        lines.try_emplace(static_cast<int>(std::lround(glyph.at.y)), glyph.at.x, glyph.at.x).first;
    line->second.first = std::min(line->second.first, glyph.at.x);
    line->second.second = std::max(line->second.second, glyph.at.x);
  }
  EXPECT_GE(lines.size(), 4u);
  // The right end is the left side of the last letter, so its width of 6 is added. Then both ends
  // sum up to 394, twice the middle of 197.
  for (const auto& [height, line] : lines) EXPECT_NEAR(line.first + line.second + 6, 394, 3) << height;
}

// The editor sets names in Latin letters and their quotation marks in another order than this page.
TEST_P(GrowingText, TypedHebrewLettersStandBesideTheOthers) {
  test::PdfBuilder pdf;
  // The map turns the codes from a to z into Hebrew letters beginning with U+05D0, while the font
  // draws the Latin shapes of Helvetica with their widths. The letter typed below, U+05E9, is the
  // code of z, the 26th.
  const std::string letters = pdf.AddStream(
      "", "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfrange <61> <7A> <05D0> endbfrange");
  const std::string latin = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding";
  const std::string latin_font = pdf.Add(latin + ">>"),
                    hebrew_font = pdf.Add(latin + "/ToUnicode " + letters + ">>");
  AddPage(pdf,
          "BT /F 10 Tf 100 500 Td (  \") Tj /G 10 Tf (despite.txt\") Tj /F 10 Tf (,\" ) Tj /G 10 Tf "
          "(scan.txt\") Tj /F 10 Tf ( snq gbt scnulr edkk) Tj ET BT 100 486 Td (   : ok ha eqh gs) Tj ET",
          "/Resources<</Font<</F " + hebrew_font + "/G " + latin_font + ">>>>");
  document.emplace(pdf.Build());
  host.emplace(**document);
  ChooseTool();
  host->Click(0, {281.3f, 503});
  host->Type(u"\u05E9");
  ASSERT_TRUE(host->Save(file));
  const test::TestDocument saved(test::ReadFile(file));
  const std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
  const auto typed = std::ranges::find(glyphs, u'\u05E9', &ShownGlyph::letter);
  // Both neighbours of the typed letter are read next, and the one before it exists only if it
  // isn't the first glyph.
  ASSERT_TRUE(typed != glyphs.begin() && typed != glyphs.end());
  EXPECT_NEAR(typed->at.x - typed[-1].at.x, 5.56, 0.1);
  // A z is half the font size wide, 5 points here, and the letter before it 5.56. If the line were
  // put into another order, its neighbours would be other letters or stand farther away.
  EXPECT_NEAR(typed[1].at.x - typed->at.x, 5, 0.1);
}

// Some producers print the last colon over its blank, and some fonts call their blank a vowel mark.
TEST_P(GrowingText, HebrewWordsAreKnownByTheirBlanks) {
  const struct {
    const char* what;
    CJXQ_PointF click;
    int clicks;
    std::u16string text;  // then, from left to right
  } cases[] = {{"between two letters",
                {153, 503},
                1,
                u":\u05D1\u05D0\u05D3\u05D2\u05D5\u05D4\u05D8\u05D7\u05D6\u05E9\u05D1\u05D0"},
               {"on a word", {138.5f, 503}, 2, u":\u05D1\u05D0\u05D3\u05D2\u05E9\u05D6\u05D1\u05D0"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The old host was built on the document, so it has to go before emplace() below destroys that
    // document.
    host.reset();
    test::PdfBuilder pdf;
    const std::string letters =
        pdf.AddStream("",
                      "1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar "
                      "<20> <064B> endbfchar 1 beginbfrange <61> <7A> <05D0> endbfrange");
    const std::string font = pdf.Add(
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding/ToUnicode " + letters + ">>");
    // The blank is 278 thousandths wide, and the 278 behind it leads back by the same amount, so
    // the colon stands over it at 100. The words follow from 102.78: the second one covers 127.24
    // to 143.36, where the double click falls, and the third begins at 146.14.
    AddPage(pdf, "BT /F 10 Tf 100 500 Td [( )278(:)] TJ (badc feih gba) Tj ET",
            "/Resources<</Font<</F " + font + ">>>>");
    document.emplace(pdf.Build());
    host.emplace(**document);
    ChooseTool();
    host->Click(0, c.click, 0, c.clicks);
    host->Type(u"\u05E9");
    ASSERT_TRUE(host->Save(file));
    const test::TestDocument saved(test::ReadFile(file));
    std::vector<ShownGlyph> glyphs = ReopenedPage(*saved).Glyphs();
    // The order in which a page writes its glyphs need not be that in which they stand, so they
    // are sorted by their x.
    std::ranges::sort(glyphs, {}, [](const ShownGlyph& glyph) { return glyph.at.x; });
    std::u16string text;
    // The font says that its blank is U+064B, so both forms are left out. What remains is the
    // colon and the letters.
    for (const ShownGlyph& glyph : glyphs)
      if (glyph.letter != u' ' && glyph.letter != u'\u064B') text += glyph.letter;
    EXPECT_EQ(text, c.text);
  }
}

// The box of a slanted text on its page reaches over the lines above and below.
TEST_P(GrowingText, SlantedLinesRunOnBelowOthers) {
  Open(
      "BT /F 12 Tf .94 .342 -.342 .94 100 300 Tm (Mole) Tj "
      ".94 .342 -.342 .94 149.6 339.3 Tm (Newts and frogs) Tj ET");
  // The lines rise by about 20 degrees. Measured across that direction, "Newts and frogs" stands
  // 20 points above the first line, but it begins only 60 points along it, just where the new
  // words will pass.
  host->Click(0, {112, 308});
  host->Press(pdf::key::kEnd);
  host->Type(u" digs a long burrow");
  const CJXQ_PointF last = PlaceOf(u'b');
  EXPECT_GT(last.x, 180);
  // This is the distance of the last word from the baseline through 100, 300, measured at a right
  // angle to it. Zero means that the text ran on in its own direction and did not wrap below.
  EXPECT_NEAR((last.y - 300) * .94 - (last.x - 100) * .342, 0, 0.2);
}

TEST_P(GrowingText, FlowsOnBesideADropCapAndBelowIt) {
  const struct {
    const char* what;
    std::string cap;
    int lines;
    // The third line stands at 476. It begins at the left edge of the capital if that has ended
    // above, so at 50 or 59, but still beside it at 83 if its baseline is as low as 464.
    float third_line;  // where it begins
  } cases[] = {{"with a quotation mark", "/F 27 Tf 50 488 Td (\\223O) Tj", 4, 50},
               {"with two lines beside it", "/F 27 Tf 59 488 Td (O) Tj", 2, 59},
               {"deeper than the text", "/F 61 Tf 34 464 Td (O) Tj", 2, 83}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    const char* const lines[] = {"83 500 Tm (nce upon a time there was a king who had)",
                                 "83 488 Tm (three daughters and a great wide garden)",
                                 "50 476 Tm (full of apple trees, and each of the apples in it)",
                                 "50 464 Tm (was counted every evening before the gate)"};
    std::string content = "BT " + c.cap + " /F 10 Tf";
    // With only two lines on the page, the third one comes into being when the long text typed
    // below pushes words down. Its left edge then has to be found from the capital, as no line
    // shows it.
    for (const char* const line : std::span(lines).first(c.lines))
      content += " 1 0 0 1 " + std::string(line) + " Tj";
    Open(content + " ET");
    host->Click(0, {95, 503});
    host->Press(pdf::key::kHome);
    host->Type(u"Far away in a place called Xylo, ");
    EXPECT_NEAR(PlaceOf(u'F').x, 83, 0.5);
    EXPECT_NEAR(HeightOf(u'X'), 500, 0.1);
    host->Click(0, {200, 491});
    host->Press(pdf::key::kHome);
    host->Type(u"Q");
    EXPECT_NEAR(PlaceOf(u'Q').x, 83, 0.5);
    EXPECT_NEAR(HeightOf(u'Q'), 488, 0.1);
    host->Click(0, {200, 479});
    host->Press(pdf::key::kHome);
    host->Type(u"Z");
    EXPECT_NEAR(PlaceOf(u'Z').x, c.third_line, 0.5);
    EXPECT_NEAR(HeightOf(u'Z'), 476, 0.1);
  }
}

// Something raised stands at the start of a line or of the words that move up. The K comes from a
// text on the baseline and must arrive at 500; if it took over the rise of its neighbour, it would
// be at 503 or 504.
TEST_P(GrowingText, WordsFromTheNextLineStandLevelWithItsText) {
  const struct {
    const char *what, *content;
  } cases[] = {
      {"behind a raised number",
       "3 Ts (1.) Tj 0 Ts 20 0 Td (Once upon a time there was a king) Tj 0 -12 Td (Kids ran about in "
       "his great garden) Tj"},
      {"behind a raised letter with its blank",
       "(Once upon a time there was a king) Tj 0 -12 Td (to) Tj 4 Ts (x ) Tj 0 Ts (Kids ran about in "
       "his great garden) Tj"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + std::string(c.content) + " ET");
    host->Click(0, {140, 503});
    host->Press(pdf::key::kEnd);
    // This frees about 64 points at the end of the first line, while "Kids" needs fewer than 20.
    for (int i = 0; i < 14; ++i) host->Press(pdf::key::kBackSpace);
    EXPECT_NEAR(HeightOf(u'K'), 500, 0.1);
  }
}

// Some pages set each letter on its own and write the spacing as numbers between them. New letters
// have to take over the spacing if it is regular, but not what comes from rounding to pixels,
// where the numbers change their sign.
TEST_P(GrowingText, KeepsTheLetterSpacingThatIsWrittenAsKerning) {
  const struct {
    const char* what;
    std::vector<float> spacings;  // of one letter after the other, in font sizes
    float kept;
    int key = pdf::key::kEnd;
  } cases[] = {{"apart", {0.06f}, 0.06f},
               {"tight", {-0.04f}, -0.04f},
               {"on whole pixels", {0.028f, 0.028f, -0.027f}, 0},
               {"apart, before a first letter that stands farther from the next one",
                {0.1f, 0.06f, 0.06f, 0.06f},
                0.06f,
                pdf::key::kHome}};
  constexpr std::string_view kTitle = "The wet journal";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    std::string title;
    // Numbers in a TJ array move to the left, so a wider spacing needs a minus: 0.06 becomes -60,
    // which is 1.2 points at size 20. The list of spacings starts again when the title is longer.
    for (size_t i = 0; i < kTitle.size(); ++i)
      title +=
          "(" + std::string(1, kTitle[i]) + ")" + std::to_string(-1000 * c.spacings[i % c.spacings.size()]);
    Open("BT /F 20 Tf 50 500 Td [" + title + "] TJ ET");
    host->Click(0, {100, 505});
    host->Press(c.key);
    host->Type(u"ZX");
    // A Z is 0.611 of the font size wide, 12.22 points here. With a spacing of 0.06 the X follows
    // after 13.42, with -0.04 after 11.42.
    EXPECT_NEAR(PlaceOf(u'X').x - PlaceOf(u'Z').x, 20 * (0.611f + c.kept), 0.1);
  }
}

// Without the kerning of the page, it is a little wider.
TEST_P(GrowingText, AWordThatIsTypedAgainStaysInItsLine) {
  const struct {
    const char* what;
    std::string others, place;
    CJXQ_PointF word;
  } cases[] = {
      {"before a rule", "339.3 440 1 100 re f", "/F 12 Tf 230 500 Td", {295, 503}},
      {"in a column that is no wider",
       "BT /F 8 Tf 50 528 Td (School of it) Tj 123 0 Td (District of it) Tj 107 0 Td (County of it) Tj "
       "-230 -14 Td (Subject) Tj 230 0 Td (Grade 4) Tj -230 -14 Td (Time 1 hour) Tj ET",
       "/F 8 Tf 280 500 Td",
       {324, 502}},
      {"in the longest line of a ragged paragraph",
       "BT /F 12 Tf 50 514 Td (All of them won the) Tj 0 -28 Td (and a medal) Tj ET",
       "/F 12 Tf 50 500 Td",
       {115, 503}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.others + " BT " + c.place + " [(Full marks 2) 5 (0) 5 ( Zebus)] TJ ET");
    host->Click(0, c.word, 0, /*times=*/2);
    host->Type(u"20");
    EXPECT_NEAR(HeightOf(u'Z'), 500, 0.1);
  }
}

TEST_P(GrowingText, ShortLinesAndLongWordsRunOnWhereThereIsRoom) {
  Open(
      "BT /F 12 Tf 50 500 Td (Name) Tj 0 -14 Td (Place) Tj 0 -14 Td (Country) Tj ET 200 460 2 60 re f "
      "BT /F 12 Tf 50 300 Td (over the) Tj 0 -14 Td (hills and) Tj 0 -14 Td (far away) Tj ET");
  // With the new words the line would end at about 215, past the rule at 200, so "Kids" wraps and
  // "Place" goes down from 486 to 472.
  host->Click(0, {60, 503});
  host->Press(pdf::key::kEnd);
  host->Type(u" of the old Zebu and Kids");
  EXPECT_NEAR(HeightOf(u'Z'), 500, 0.1);
  EXPECT_NEAR(PlaceOf(u'K').x, 50, 0.1) << "before the rule";
  EXPECT_NEAR(HeightOf(u'P'), 472, 0.1);
  host->Click(0, {51, 303});
  // The word is about 100 points wide and the longest line of this paragraph about 44. There is
  // room on the right, so the word has to stay whole instead of being broken at the width of the
  // paragraph.
  host->Type(u"QuiteALongWordX ");
  EXPECT_NEAR(HeightOf(u'X'), HeightOf(u'Q'), 0.1);
  while (host->Undo()) continue;
  EXPECT_NEAR(HeightOf(u'P'), 486, 0.01);
}

// Titles in another font part the paragraphs of such a page.
TEST_P(GrowingText, NewLinesStandAsFarFromOthersAsAllDoAroundThem) {
  const struct {
    const char* what;
    // The distance is the one between the first four lines, last the one before the fifth, and
    // new_distance what a line added behind the third should get. In the last case the gaps of 19
    // and 44 show no common rule, so the usual 1.2 of the font size is expected, 12 points.
    float distance, last, new_distance;
  } cases[] = {{"evenly", 19, 19, 19}, {"double spaced", 25, 25, 25}, {"a list and its title", 19, 44, 12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    const std::string next = " 0 " + std::to_string(-c.distance) + " Td ";
    // The first line stands two distances above 500, which puts "Houses", the one that is clicked,
    // at 500 whatever the distance is.
    Open("BT /F 10 Tf 50 " + std::to_string(500 + 2 * c.distance) + " Td (Farms) Tj /F 13 Tf" + next +
         "(Mills) Tj /F 10 Tf" + next + "(Houses) Tj /F 13 Tf" + next + "(Towns) Tj /F 10 Tf 0 " +
         std::to_string(-c.last) + " Td (Roads) Tj ET");
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_NEAR(HeightOf(u'Z'), 500 - c.new_distance, 1);
  }
}

TEST_P(GrowingText, NewLinesStandAsFarFromOthersAsTheirKindDoes) {
  const auto labels = [](int distance) {
    return "BT /F 10 Tf " + std::to_string(distance) + " TL 50 " + std::to_string(526 + 2 * distance) +
           " Td (Post:) Tj T* (Town:) Tj /F 14 Tf 0 -26 Td (Contact) Tj /F 10 Tf T* (House:) Tj T* (Phone:) "
           "Tj 0 -27 Td (I have seen the rules of this house, and keep them as long) Tj 0 -12 Td (as I live "
           "there.) Tj ET";
  };
  const struct {
    const char* what;
    std::string content;
    float distance;
  } cases[] = {
      {"an address beside another one",
       "BT /F 10 Tf 15 TL 50 530 Td (Farms) Tj /F 13 Tf T* (Mills) Tj /F 10 Tf T* (Houses) Tj /F 13 Tf "
       "T* (Towns) Tj ET BT /F 10 Tf 250 530 Td (Hills) Tj T* (Lake Road) Tj T* (Old Town) Tj T* "
       "(Peru) Tj ET",
       15},
      {"two labels, as others of the column", labels(17), 17},
      {"paragraphs with an empty line between them", labels(24), 12},
      {"paragraphs with a little room between them",
       "BT /F 10 Tf 12 TL 50 540 Td (The zebus of this land) Tj T* (graze there) Tj T* (all day.) Tj 0 -16 "
       "Td "
       "(The rules of the house) Tj 0 -16 Td (Houses stand there) Tj T* (by the lake and) Tj T* (the hills "
       "as "
       "well.) Tj ET",
       12}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open(c.content);
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u"\nZebu");
    EXPECT_NEAR(HeightOf(u'Z'), 500 - c.distance, 1);
  }
}

// The single line has no neighbour that could show how far apart its lines should be. Running text
// elsewhere on the page can tell, but the rows of a table can't, and then 1.2 of the font size is
// used. The rule at 200 forces the wrap: "Kids" would end at about 207.
TEST_P(GrowingText, WrapsAsFarApartAsTheLinesOfItsPage) {
  const std::string running_text =
      " BT /F 10 Tf 50 300 Td (There graze the zebus in the sun all day and some of them) Tj 15 TL T* "
      "(more at night as long as there is a moon above the hills) Tj T* (and then they sleep until the "
      "birds begin to sing again) Tj T* (and the sun comes up) Tj ET";
  const struct {
    const char *what, *text;
    std::string others;
    float distance;
  } cases[] = {
      {"as running text", "(Name of it) Tj", running_text, 15},
      {"as the rows of a table, which tell nothing", "(Name of it) Tj",
       " BT /F 10 Tf 50 300 Td 15 TL (Figs) Tj T* (Dates) Tj T* (Tea) Tj T* (Oil) Tj ET", 12},
      {"double spaced", "25 TL (Name of it) Tj T* (Other thing) Tj T* (Third of all) Tj T* (Last of them) Tj",
       "", 25},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + std::string(c.text) + " ET 200 450 2 90 re f" + c.others);
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" of the old Zebu and Kids");
    EXPECT_NEAR(HeightOf(u'K'), 500 - c.distance, 0.6);
  }
}

TEST_P(GrowingText, NewLinesStandCloseToOneThatStandsFarBelowOthers) {
  Open(
      "BT /F 10 Tf 50 500 Td (Name of it) Tj 0 -60 Td (Other thing) Tj 0 -60 Td (Third of all) Tj ET "
      "200 300 2 250 re f");
  host->Click(0, {60, 443});
  host->Press(pdf::key::kEnd);
  host->Type(u" of the old Zebu and Kids");
  EXPECT_NEAR(HeightOf(u'Z'), 440, 0.1);
  // The other lines are 60 points away, which is no line spacing. The wrapped word has to follow
  // after about 12 points, and so must the old text when a line break is typed before it below.
  EXPECT_NEAR(HeightOf(u'K'), 428, 3);
  host->Click(0, {60, 443});
  host->Press(pdf::key::kHome);
  host->Type(u"Quite\n");
  EXPECT_NEAR(HeightOf(u'Q'), 440, 0.1);
  EXPECT_NEAR(HeightOf(u'O'), 428, 3);
}

// They may have grown longer than any other line of their block.
TEST_P(GrowingText, LinesOfAddressesGoOnWhereThePageHasRoom) {
  const std::string wide = "0 -60 Td (All the people of the town may come to see our cows) Tj ET ";
  // The first of these lines ends at about 232, and " Zebu" would take it to about 257. That is
  // short of the rule at 275, so it goes on, but beyond the picture that begins at 240, so there
  // it has to wrap.
  const std::string several =
      "(and the address: Old Mill Lane, Room 17) Tj 0 -12 Td (Box 3015048277018 with Old Bank) Tj 0 -12 Td "
      "(Pen 111 of town) Tj 0 -12 Td (and the address: Old Mill Lane, Room 1) Tj ";
  const struct {
    const char* what;
    std::string content;
    // If true, the new word stays in its line at 500, although the line then is longer than its
    // block. If false, it wraps to 488, because the lines are running text or the room ends there.
    bool goes_on;
  } cases[] = {
      {"an address", "(Old Mill School Of Farm Care) Tj 0 -12 Td (12 West Mill Road Old Town) Tj " + wide,
       true},
      {"with a ground behind each line",
       "(Old Mill School Of Farm Care) Tj 0 -12 Td (12 West Mill Road Old Town) Tj " + wide +
           "1 g 50 498 136.7 11 re f",
       true},
      {"of several long lines", several + wide + "275 440 m 275 520 l S", true},
      {"as wide as the room beside a picture",
       several + wide + "q 80 0 0 60 240 460 cm BI /W 1 /H 1 /CS /G /BPC 8 ID a EI Q", false},
      {"running text",
       "(Old mill schools have taken care) Tj 0 -12 Td (of the town and its farms) Tj " + wide, false},
      {"a title as wide as its column",
       "(Old Mill School Of Farm Care) Tj 0 -12 Td (12 West Mill Road Old Town) Tj 0 -60 Td "
       "(All the people of the town may) Tj 0 -12 Td (come to see our cows) Tj ET",
       false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    if (GetParam() == Way::InForm && c.content.ends_with("re f"))
      continue;  // there it is no part of the text
    host.reset();
    Open("BT /F 10 Tf 50 500 Td " + c.content);
    host->Click(0, {60, 503});
    host->Press(pdf::key::kEnd);
    host->Type(u" Zebu");
    EXPECT_NEAR(HeightOf(u'Z'), c.goes_on ? 500 : 488, 0.1);
  }
}

}  // namespace
