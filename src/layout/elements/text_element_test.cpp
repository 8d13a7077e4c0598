/*
 * Checks text elements on small pages that each test builds itself, with TestPage's text helpers
 * or from raw content streams. Elements are fetched by the number of their object on the page, and
 * expected ranges count items, blanks and kernings included. Many of the expected numbers rest on
 * characters 6 units wide at size 10, so positions can be added up by hand.
 */
#include "layout/elements/text_element.h"

#include <gmock/gmock.h>

#include "layout/framework/fonts/code_text.h"
#include "layout/framework/fonts/font_utils.h"
#include "testing/script_font.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;
using Range = CJXQDFLR_IntRange;

TEST(TextElement, CoversTheAskedCharactersWithoutBlanksAtTheEnds) {
  TestPage page;
  page.Text(" ab cdefg ");
  const Range all{1, 9};
  // The blanks are items 0, 3 and 9. Ranges that are null, reversed, empty or start below 0 mean
  // the whole text, {0, 10}, which trims to {1, 9}. {3, 6} loses its leading blank, and {3, 4}, a
  // blank alone, shrinks to nothing.
  const std::pair<Range, Range> cases[] = {{{0, -1}, all},   {{}, all},       {{-3, 5}, all},
                                           {{7, 4}, all},    {{5, 5}, all},   {{2, 1000}, {2, 9}},
                                           {{3, 6}, {4, 6}}, {{3, 4}, {4, 4}}};
  for (const auto& [asked, expected] : cases) {
    EXPECT_EQ(page.TextElement(0, asked).GetCharIntRange(), expected) << asked.begin << " " << asked.end;
  }
  // This range has a length, so it does not stand for the whole text, and the element stays empty.
  const CJXQDFLR_TextElement& blank = page.TextElement(0, {3, 4});
  EXPECT_TRUE(blank.GetBBox().IsNull());
  EXPECT_EQ(blank.GetText(), u"");
}

// Many fonts call the hyphen at the end of a line a soft one, which is a control character.
TEST(TextElement, KeepsInkWhateverItSays) {
  TestPage page;
  test::AddScriptFont(page, "F", {{'-', u"\u00AD"}});
  page.Draw("BT /F 10 Tf (docu-) Tj ET");
  // Trimming must go by ink here: going by the code point would drop the final hyphen and leave 4.
  EXPECT_EQ(page.TextElement(0).GetCharCount(), 5);
}

TEST(TextElement, KerningsHaveAnIndexButNeitherTextNorBox) {
  TestPage page;
  page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  // The items are H at 0, the kerning at 1 and H at 2. A negative number moves on by thousandths
  // of the font size, so -1000 at size 10 adds 10 units.
  page.Draw("BT /F 10 Tf 20 30 Td [(H) -1000 (H)] TJ ET");
  const CJXQDFLR_TextElement& text = page.TextElement(0);
  EXPECT_EQ(text.GetText(), u"HH");
  EXPECT_EQ(text.CountCodedChars(), 2);
  EXPECT_EQ(text.FindNthCodedChar(1), 2);
  EXPECT_TRUE(text.GetCharBBox(1).IsNull());
  // The start, the first H, the kerning and the second H: 42.
  EXPECT_FLOAT_EQ(text.GetCharBBox(2).right, 20 + 6 + 10 + 6);
  EXPECT_FLOAT_EQ(text.GetBBox().right, 42);
}

TEST(TextElement, TextBeyondTheFirstPlaneKeepsItsPlace) {
  TestPage page;
  test::AddScriptFont(page, "F", {{'x', u"\U0001D465"}});
  // The kerning leaves a unit over and each x needs one more, so both corrections in GetText are
  // exercised: 7 items make 8 UTF-16 units.
  page.Draw("BT /F 10 Tf [(2x) -100 (+x=y)] TJ ET");
  EXPECT_EQ(page.TextElement(0).GetText(), u"2\U0001D465+\U0001D465=y");
}

// What is kept for each glyph must give the box that its range has, wherever the character stands.
TEST(TextElement, CharactersHaveTheBoxesOfTheirRanges) {
  TestPage page;
  page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
  // 9000 thousandths at size 10 go back by 90 units, while the four characters before it take up
  // only about 10.
  page.Draw("BT /F 10 Tf 50 50 Td [(i, i) 9000 (i,)] TJ ET");  // the last two stand before the first
  page.Ideographs(u"国，国", {.x = 100, .y = 150}, /*vertical=*/true);
  const auto edges = [](const CJXQDFLR_Rect& box) {
    return std::array{box.left, box.right, box.bottom, box.top};
  };
  for (const int object : {0, 1}) {
    const CJXQDFLR_TextElement& text = page.TextElement(object);
    CJXQDFLR_FontUtils& fonts = text.GetFontUtils();
    for (int i = text.GetCharIntRange().begin; i < text.GetCharIntRange().end; ++i) {
      SCOPED_TRACE(i);
      // Blanks have NaN for their lower and upper edges, and NaN equals nothing under an ordinary
      // comparison, so the matcher has to accept a pair of them.
      EXPECT_THAT(edges(text.GetCharRect(i)),
                  testing::Pointwise(testing::NanSensitiveFloatEq(),
                                     edges(fonts.GetCharRangeRect(text.GetTextObject(), Range::At(i)))));
      EXPECT_THAT(
          edges(text.GetCharRect(i, Measure::kFontClipped)),
          testing::Pointwise(testing::NanSensitiveFloatEq(),
                             edges(fonts.GetCharRangeRectFontClipped(text.GetTextObject(), Range::At(i)))));
    }
  }
}

TEST(TextElement, OddFontSizesGiveAProperBoxOrNone) {
  TestPage page;
  page.Text("HH", {.x = 50, .y = 50, .size = 10, .angle = 180});
  // A negative size mirrors the text both ways, which is the same as turning it by 180 degrees.
  page.Text("HH", {.x = 50, .y = 50, .size = -10});
  // About the smallest float above zero: products with it may vanish and quotients overflow, so
  // either the null box or one without NaN will do.
  page.Text("HH", {.x = 50, .y = 50, .size = 1e-45f});
  EXPECT_NEAR(page.TextElement(1).GetBBox().left, page.TextElement(0).GetBBox().left, 0.001);
  EXPECT_NEAR(page.TextElement(1).GetBBox().top, page.TextElement(0).GetBBox().top, 0.001);
  const CJXQDFLR_Rect box = page.TextElement(2).GetBBox();
  EXPECT_TRUE(box.IsNull() || !box.HasNaN());
}

TEST(TextElement, VerticalTextHangsFromItsPlace) {
  TestPage page;
  page.Ideographs(u"国語学", {.x = 100, .y = 150}, /*vertical=*/true);
  const CJXQDFLR_TextElement& text = page.TextElement(0);
  EXPECT_EQ(text.GetText(), u"国語学");
  EXPECT_NEAR(text.GetBBox().Center().x, 100, 0.5);
  EXPECT_NEAR(text.GetBBox().top, 150, 0.5);
  EXPECT_NEAR(text.GetBBox().bottom, 120, 0.5);
  // The characters are 10 high and go down from 150. The rectangle from 128 to 143 holds 3 of the
  // first, all of the second and 2 of the third, and half of 10 is asked for.
  EXPECT_EQ(text.FindCharRangeInRect({90, 110, 128, 143}, 0.5f), (Range{1, 2}));
  // Across a vertical line the core is a tenth of the width, not of the height.
  EXPECT_NEAR(text.GetCoreRect().Width(), text.GetBBox().Width() / 10, 0.001);
}

TEST(TextElement, FindsTheCharactersInABox) {
  TestPage page;
  page.Text("HH   HH", {.x = 0, .y = 50});          // 6 units each
  page.Text("HH", {.x = 0, .y = 50, .size = 100});  // 60 each
  const CJXQDFLR_TextElement& text = page.TextElement(0);
  const auto strip = [](float left, float right) { return CJXQDFLR_Rect{left, right, 0, 200}; };

  // The first H, from 0 to 6, has 2 units in the strip, short of the 3 that a half asks for but
  // above the 1.2 of a fifth. Item 5, from 30 to 36, has 5. A share of 0 is out of range and
  // counts as a half.
  EXPECT_EQ(text.FindCharRangeInRect(strip(4, 35), 0.5f), (Range{1, 6}));
  EXPECT_EQ(text.FindCharRangeInRect(strip(4, 35), 0.2f), (Range{0, 6}));
  EXPECT_EQ(text.FindCharRangeInRect(strip(4, 35), 0), (Range{1, 6}));
  EXPECT_EQ(text.FindCharRangeInRect(strip(14, 28), 0.5f), std::nullopt);
  // Only 6 of the first letter's 60 units lie inside, far below half, yet that width is enough;
  // the 5 of the second are not.
  EXPECT_EQ(page.TextElement(1).FindCharRangeInRect(strip(54, 65), 0.5f), (Range{0, 1}));

  // The ink ends at 12 and resumes at 30, so 14 to 28 falls between. Starting at 11, the strip
  // touches the second H and no gap holds it.
  EXPECT_EQ(text.FindCharRangeAtGap(strip(14, 28)), (Range{2, 5}));
  EXPECT_EQ(text.FindCharRangeAtGap(strip(11, 28)), std::nullopt);
}

TEST(TextElement, SplitsLoseAndRepeatNothing) {
  TestPage page;
  page.Text("ab cd ef");
  CJXQDFLR_TextElement& middle = page.TextElement(0);
  const CJXQDFLR_Rect whole = middle.GetBBox(), c = middle.GetCharBBox(3);
  // Leaves "cd ef" in `middle`. The cut at 6 then leaves "cd", items 3 and 4, without the blank,
  // so 5 is the end of the range and the last tail is empty.
  EXPECT_EQ(middle.SplitOffHead(2).GetText(), u"ab");
  EXPECT_EQ(middle.SplitOffTail(6).GetText(), u"ef");
  EXPECT_EQ(middle.SplitOffTail(5).GetText(), u"");
  EXPECT_EQ(middle.GetText(), u"cd");
  // Two of eight characters take up about a quarter of the width; a box kept from before the
  // splits would fail here.
  EXPECT_LT(middle.GetBBox().Width(), whole.Width() / 3);
  EXPECT_EQ(middle.GetCharBBox(3), c);
}

TEST(TextElement, OriginsAndSizesFollowTheMatrices) {
  TestPage page;
  page.Text("ab", {.x = 10, .y = 10});
  page.Draw("2 0 0 3 0 0 cm BT /Courier 4 Tf 20 5 Td (cd) Tj ET");
  const CJXQDFLR_Point origin = GetCharOriginInElement(page.TextElement(0), page.TextElement(1), 1, true);
  // The second character starts 2.4 after the first, 0.6 of size 4. The page matrix doubles x, the
  // frame starts at 10, and one unit is 100 glyph units at its size 10. Upwards, 5 times 3 gives
  // the 15.
  EXPECT_NEAR(origin.x, (2 * (20 + 2.4) - 10) * 100, 0.1);
  EXPECT_NEAR(origin.y, (15 - 10) * 100, 0.1);
  // Size 4 times the vertical scale of 3; the horizontal 2 plays no part.
  EXPECT_FLOAT_EQ(GetScaledFontSize(page.Link(1)), 12);
}

TEST(TextElement, HoldsCharactersThatLieBeyondItsFirstAndLast) {
  TestPage page;
  page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
  // As right-to-left lines are written: the numbers at their ends run to the right. It reads "34 HE 12".
  page.Draw("BT /F 10 Tf 100 30 Td [(12) 2400 (E) 1200 (H) 2400 (34)] TJ ET");
  // The pairs of digits start at 100 and at 64. The first item, "1", covers 100 to 106 and the
  // last, "4", 70 to 76, so a box drawn from these two alone would miss the "3" from 64 and the
  // "2" up to 112.
  const CJXQDFLR_TextElement& text = page.TextElement(0);
  CJXQDFLR_Rect ink;
  for (int i = 0; i < text.GetCharCount(); ++i) {
    // Kernings have no box of their own, so only real characters add to the ink.
    if (!IsInvalidCharCode(text.GetCharCode(i))) ink.Union(text.GetCharFontClippedBBox(i));
  }
  for (const Measure measure : {Measure::kGlyphs, Measure::kFontClipped}) {
    EXPECT_NEAR(text.GetBox(measure, Space::kPage).left, ink.left, 0.001);
    EXPECT_NEAR(text.GetBox(measure, Space::kPage).right, ink.right, 0.001);
  }
}

TEST(TextElement, KeepsAType3GlyphThatHasTheCodeOfTheSpace) {
  // Code 32 counts as a blank only when its glyph draws nothing: with a filled rectangle it stays,
  // without one it is trimmed.
  const std::pair<const char*, Range> cases[] = {{"0 0 400 700 re f", {0, 2}}, {"", {1, 2}}};
  for (const auto& [ink_of_space, expected] : cases) {
    TestPage page;
    // Both glyphs declare the same box with d1, so a declared box alone must not pass for ink.
    const std::string box = "500 0 0 0 400 700 d1 ";
    const std::string space = page.pdf.AddStream("", box + ink_of_space);
    const std::string other = page.pdf.AddStream("", box + "0 0 400 700 re f");
    page.AddFont("F",
                 "<</Type/Font/Subtype/Type3/FontMatrix[0.001 0 0 0.001 0 0]/FontBBox[0 0 400 700]"
                 "/Encoding<</Differences[32/a32/a33]>>/CharProcs<</a32 " +
                     space + "/a33 " + other + ">>>>");
    page.Draw("BT /F 10 Tf 20 30 Td ( !) Tj ET");
    EXPECT_EQ(page.TextElement(0).GetCharIntRange(), expected) << ink_of_space;
  }
}

}  // namespace
}  // namespace layout
