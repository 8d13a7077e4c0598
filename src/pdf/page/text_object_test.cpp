/*
 * Runs short pieces of page content through the parser and checks the text objects that come out:
 * their boxes, positions, hit tests, styles and edits. Most tests use the font M at size 10, so
 * that expected numbers can be worked out by hand. Origins takes each character through the text
 * matrix, which lets edits on scaled or turned text be compared in page coordinates before and
 * after.
 */
#include "pdf/page/text_object.h"

#include <gmock/gmock.h>

#include "testing/test_content.h"

namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

// Every glyph advances by 6.
test::TestContent Show(const std::string& operators) { return test::TestContent("BT /M 10 Tf " + operators); }

// The word spacing of 9 is there to show up in the positions if it were wrongly applied. The font
// states no vertical metrics, so the defaults of the PDF format hold: an origin 880 up and an
// advance of -1000.
test::TestContent VerticalText(const std::string& operators) {
  return test::TestContent(
      "BT /V 10 Tf 9 Tw 50 100 Td " + operators,
      "/Font<</V<</Type/Font/Subtype/Type0/BaseFont/X/Encoding/Identity-V/DescendantFonts[<</Type/Font"
      "/Subtype/CIDFontType2/BaseFont/X/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement "
      "0>>>>]>>>>");
}

// Where the characters stand, along the page's x or y.
std::vector<float> Origins(const CJXQPDF_TextObject& text, float CJXQ_PointF::*axis = &CJXQ_PointF::x) {
  std::vector<float> origins;
  for (int i = 0; i < text.CountChars(); ++i) {
    origins.push_back(text.GetTextMatrix().Transform(text.GetCharInfo(i).origin).*axis);
  }
  return origins;
}

auto AreNear(std::vector<float> expected) { return Pointwise(FloatNear(0.001f), std::move(expected)); }

TEST(TextObject, BoxHugsTheGlyphsAndTheirStroke) {
  // "0 0 Td" goes back to the start of the line, so both letters stand at 50, 50 and differ only
  // in their stroke.
  const test::TestContent page = Show("50 50 Td (H) Tj 0 0 Td 2 Tr 4 w (H) Tj");
  CJXQ_FloatRect box = page[0].GetPaintedBox();
  EXPECT_TRUE((CJXQ_FloatRect{50, 56, 49.9f, 58}).ContainsRect(box));
  EXPECT_GT(box.Height(), 5);
  // Half of the line width of 4 on each side.
  box.Inflate(2, 2);
  EXPECT_EQ(page[1].GetPaintedBox(), box);

  // Unlike the painted box, this one spans the advance of 6 and reaches down to the font's
  // descent.
  const CJXQ_FloatRect line = page[0].GetBBox();
  EXPECT_EQ(line.left, 50);
  EXPECT_EQ(line.right, 56);
  EXPECT_LT(line.bottom, 49);
}

TEST(TextObject, KeepsTheBoxOfTheWholeTextWhenItIsCut) {
  const test::TestContent page = Show("(Hi) Tj");
  CJXQPDF_TextObject& text = page.Text(0);
  const CJXQ_FloatRect whole = text.GetPaintedBox();
  // Drops the box that was just measured, so KeepItems has to measure again while both letters are
  // there.
  text.CalcPositions();
  text.KeepItems(0, 1);
  EXPECT_EQ(text.GetPaintedBox(), whole);
}

TEST(TextObject, VerticalTextRunsDownAndTakesNoWordSpacing) {
  const test::TestContent page = VerticalText("[<0020> 500 <0022> 100] TJ <0023> Tj");
  EXPECT_THAT(Origins(page.Text(0)), AreNear({45, 45}));
  // The first glyph is drawn 8.8 below 100. The second follows after an advance of 10 and a
  // kerning of 5, at 76.2; the two-byte code 0020 adds no word spacing.
  EXPECT_THAT(Origins(page.Text(0), &CJXQ_PointF::y), AreNear({91.2f, 76.2f}));
  // The last kerning is not kept as an item but still moves the text that follows: 100 - 10 - 5 -
  // 10 - 1 = 74.
  EXPECT_EQ(page.Text(1).GetPosition(), (CJXQ_PointF{50, 74}));
}

TEST(TextObject, FindsTheItemAtAPoint) {
  const test::TestContent page = Show("50 50 Td [(H) -1000 (HH)] TJ");
  // The letters cover 50 to 56, 66 to 72 and 72 to 78, and item 1 is the kerning. Points before,
  // between and behind them still find a character; only 101, outside the line's box, finds none.
  const std::pair<float, std::optional<int>> cases[] = {{10, 0}, {53, 0}, {60, 2},
                                                        {75, 3}, {90, 3}, {101, {}}};
  for (const auto& [x, item] : cases)
    EXPECT_EQ(page.Text(0).HitTestChar({x, 50}, {0, 100, 40, 60}), item) << x;
}

TEST(TextObject, MeasuresBlanksAndRefusesMissingItems) {
  const test::TestContent page = Show("50 50 Td (a b) Tj");
  const CJXQPDF_TextObject& text = page.Text(0);
  // A blank has no outline, so its box takes the advance, from 56 to 62.
  EXPECT_EQ(text.GetCharBox(1)->box, (CJXQ_FloatRect{56, 62, 50, 60}));
  for (const int missing : {-1, 3}) {
    EXPECT_FALSE(text.GetCharBox(missing) || text.GetCharRect(missing) || text.GetRangeQuad(missing, 1));
  }
  // Adding this count to the first index would overflow an int.
  EXPECT_FALSE(text.GetRangeQuad(1, INT32_MAX));
}

TEST(TextObject, QuadOfARangeTurnsWithTheText) {
  const test::TestContent page = Show("(abcd) Tj 0 1 -1 0 50 50 Tm (abcd) Tj");
  CJXQ_Quad expected = *page.Text(0).GetRangeQuad(1, 2);
  // Items 1 and 2 start after one advance of 6 and end after three.
  EXPECT_EQ(expected.corners[0].x, 6);
  EXPECT_EQ(expected.corners[1].x, 18);
  // The first text has no matrix of its own, so its quad can be taken through the second one's for
  // comparison.
  expected.Transform(page.Text(1).GetTextMatrix());
  const CJXQ_Quad turned = *page.Text(1).GetRangeQuad(1, 2);
  for (int i = 0; i < 4; ++i) {
    EXPECT_NEAR(turned.corners[i].x, expected.corners[i].x, 0.001);
    EXPECT_NEAR(turned.corners[i].y, expected.corners[i].y, 0.001);
  }
}

TEST(TextObject, TellsWhetherItCanBeSeen) {
  struct Case {
    const char* operators;
    bool visible;
  };
  // Blanks, the invisible render mode and a clip away from the text each hide it; a clip that
  // covers just a part of the letter does not.
  const Case cases[] = {
      {"10 0 3 10 0 0 Tm (a) Tj", true}, {"10 0 4 10 0 0 Tm [( ) 5 ( )] TJ", false}, {"3 Tr (a) Tj", false},
      {"0 0 3 3 re W n (a) Tj", true},   {"90 90 3 3 re W n (a) Tj", false},
  };
  for (const Case& c : cases) {
    const test::TestContent page = Show(c.operators);
    EXPECT_EQ(page.Text(0).HasVisibleText(), c.visible) << c.operators;
  }
}

TEST(TextObject, TellsItalicsByTheirSlant) {
  // The slants are 0.3, 0.3 again under a quarter turn, 0.2 and 0.
  const std::pair<const char*, bool> cases[] = {
      {"10 0 3 10 0 0 Tm", true}, {"0 10 -10 3 0 0 Tm", true}, {"10 0 2 10 0 0 Tm", false}, {"", false}};
  for (const auto& [matrix, is_italic] : cases) {
    EXPECT_EQ(Show(std::string(matrix) + " (a) Tj").Text(0).IsItalic(), is_italic) << matrix;
  }
}

TEST(TextObject, ImitatedStylesComeAndGoWithoutTouchingNeighbours) {
  // Each matrix doubles the size, under turns of 0, 90 and 180 degrees.
  for (const std::string matrix : {"2 0 0 2", "0 2 -2 0", "-2 0 0 -2"}) {
    SCOPED_TRACE(matrix);
    const test::TestContent page = Show("1 0 .5 rg " + matrix + " 0 0 Tm (a<&) Tj (b) Tj");
    CJXQPDF_TextObject& text = page.Text(0);
    EXPECT_TRUE(text.SetBold(true) && text.SetItalic(true));
    // Setting a style that is already there reports no change.
    EXPECT_FALSE(text.SetBold(true) || text.SetItalic(true));
    const CJXQPDF_TextStyleInfo style = text.GetStyleInfo();
    EXPECT_TRUE(style.bold && style.italic);
    EXPECT_EQ(style.color, 0xFFFF0080);
    EXPECT_EQ(page.Text(1).GetStyleInfo().font_size, 20);
    EXPECT_NEAR(text.stroke_style->line_width, 0.571, 0.001);
    EXPECT_EQ(text.color_state->stroke_color.GetRGB(), text.color_state->fill_color.GetRGB());
    EXPECT_FALSE(page.Text(1).IsBold() || page.Text(1).IsItalic());

    EXPECT_TRUE(text.SetBold(false) && text.SetItalic(false));
    EXPECT_FALSE(text.IsBold() || text.IsItalic());
    // The second text was never edited, so its matrix shows what the first one's was.
    const pdf::LinearMap now = text.text_state->matrix, before = page[1].text_state->matrix;
    EXPECT_THAT((std::array{now.a, now.b, now.c, now.d}), AreNear({before.a, before.b, before.c, before.d}));
    EXPECT_EQ(text.GetUnicodeTextEscaped(true), u"a&lt;&");
  }
}

TEST(TextObject, RemovingCharactersLeavesTheOthersInPlace) {
  for (const auto& [matrix, axis] : {std::pair("2 0 0 3", &CJXQ_PointF::x), {"0 2 -3 0", &CJXQ_PointF::y}}) {
    const test::TestContent page = Show(std::string(matrix) + " 10 10 Tm 1 Tc 2 Tw (a b cd) Tj");
    CJXQPDF_TextObject& text = page.Text(0);
    const std::vector<float> before = Origins(text, axis);
    // Items 0 and 4 are "a" and "c". What stays is "b", the second space and "d", items 2, 3 and 5
    // of the old text.
    ASSERT_TRUE(text.RemoveChars({0, 4}));  // the space that would lead goes too
    EXPECT_EQ(text.GetUnicodeText(), u"b d");
    EXPECT_THAT(Origins(text, axis), AreNear({before[2], before[3], before[5]}));
    // Removing nothing and removing everything are both refused.
    EXPECT_FALSE(text.RemoveChars({}) || text.RemoveChars({0, 1, 2, 3, 4}));
  }
  EXPECT_FALSE(Show("/M 0 Tf (abc) Tj").Text(0).RemoveChars({1}));
}

TEST(TextObject, RemovingCharactersOfVerticalTextLeavesTheOthersInPlace) {
  const test::TestContent page = VerticalText("[<00200021> 500 <0022>] TJ");
  CJXQPDF_TextObject& text = page.Text(0);
  const std::vector<float> before = Origins(text, &CJXQ_PointF::y);
  ASSERT_TRUE(text.RemoveChars({1}));
  EXPECT_THAT(Origins(text, &CJXQ_PointF::y), AreNear({before[0], before[2]}));
  EXPECT_THAT(Origins(text), AreNear({45, 45}));
}

TEST(TextObject, AppendsOnlyTextThatLooksTheSame) {
  for (const auto& [matrix, axis] : {std::pair("2 0 0 2", &CJXQ_PointF::x), {"0 2 -2 0", &CJXQ_PointF::y}}) {
    // The second text starts at 20, doubled by the matrix to 40. Its "d" follows after 6 - 1 = 5,
    // doubled to 10, hence 50.
    const test::TestContent page =
        Show(std::string(matrix) + " 0 0 Tm 3 Tw [(a ) 50 ()] TJ 20 0 Td [(c) 100 (d)] TJ 1 g (e) Tj");
    CJXQPDF_TextObject& text = page.Text(0);
    // The word spacing of 3 is within the limit of 3, and a text cannot be appended to itself.
    EXPECT_FALSE(text.AppendTextObject(page.Text(1), 3) || text.AppendTextObject(text, 0));
    EXPECT_TRUE(text.AppendTextObject(page.Text(1), 0));
    // The third text has another fill colour.
    EXPECT_FALSE(text.AppendTextObject(page.Text(2), 0));
    EXPECT_THAT(text.GetCharCodes(), ElementsAre('a', ' ', 'c', 'd'));
    EXPECT_THAT(Origins(text, axis), AreNear({0, 12, 40, 50}));
  }
}

TEST(TextObject, CodesComeWithTheKerningBehindThem) {
  CJXQPDF_TextObject text;
  const pdf::WideTextSegment segments[] = {{u"A中", 50}, {u"b", 70}};
  text.SetCharCodesFromWide(segments);
  std::vector<std::pair<uint32_t, float>> chars;
  for (const auto& [code, kerning] : text.GetCharCodesAndKernings()) chars.emplace_back(code, kerning);
  // The 70 belongs to the last segment and is dropped.
  EXPECT_THAT(chars, ElementsAre(std::pair('A', 0), std::pair(u'中', 50), std::pair('b', 0)));
  EXPECT_EQ(text.GetCharCodeAndKerning(1).kerning, 50);
  EXPECT_EQ(text.GetCharCodeAndKerning(3).code, 0u);
}

}  // namespace
