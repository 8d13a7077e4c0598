#include "pdf/page/text_object.h"

#include <gmock/gmock.h>

#include "testing/test_content.h"

namespace {

using testing::FloatNear;
using testing::Pointwise;

// Every glyph advances by 6.
test::TestContent Show(const std::string& operators) { return test::TestContent("BT /M 10 Tf " + operators); }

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
  const test::TestContent page = Show("50 50 Td (H) Tj 0 0 Td 2 Tr 4 w (H) Tj");
  CJXQ_FloatRect box = page[0].GetPaintedBox();
  EXPECT_TRUE((CJXQ_FloatRect{50, 56, 49.9f, 58}).ContainsRect(box));
  EXPECT_GT(box.Height(), 5);
  box.Inflate(2, 2);
  EXPECT_EQ(page[1].GetPaintedBox(), box);

  const CJXQ_FloatRect line = page[0].GetBBox();
  EXPECT_EQ(line.left, 50);
  EXPECT_EQ(line.right, 56);
  EXPECT_LT(line.bottom, 49);
}

TEST(TextObject, KeepsTheBoxOfTheWholeTextWhenItIsCut) {
  const test::TestContent page = Show("(Hi) Tj");
  CJXQPDF_TextObject& text = page.Text(0);
  const CJXQ_FloatRect whole = text.GetPaintedBox();
  text.CalcPositions();
  text.KeepItems(0, 1);
  EXPECT_EQ(text.GetPaintedBox(), whole);
}

TEST(TextObject, VerticalTextRunsDownAndTakesNoWordSpacing) {
  const test::TestContent page(
      "BT /V 10 Tf 9 Tw 50 100 Td [<0020> 500 <0022> 100] TJ <0023> Tj",
      "/Font<</V<</Type/Font/Subtype/Type0/BaseFont/X/Encoding/Identity-V/DescendantFonts[<</Type/Font"
      "/Subtype/CIDFontType2/BaseFont/X/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement "
      "0>>>>]>>>>");
  EXPECT_THAT(Origins(page.Text(0)), AreNear({45, 45}));
  EXPECT_THAT(Origins(page.Text(0), &CJXQ_PointF::y), AreNear({91.2f, 76.2f}));
  EXPECT_EQ(page.Text(1).GetPosition(), (CJXQ_PointF{50, 74}));
}

TEST(TextObject, FindsTheItemAtAPoint) {
  const test::TestContent page = Show("50 50 Td [(H) -1000 (HH)] TJ");
  const std::pair<float, std::optional<int>> cases[] = {{10, 0}, {53, 0}, {60, 2},
                                                        {75, 3}, {90, 3}, {101, {}}};
  for (const auto& [x, item] : cases)
    EXPECT_EQ(page.Text(0).HitTestChar({x, 50}, {0, 100, 40, 60}), item) << x;
}

TEST(TextObject, MeasuresBlanksAndRefusesMissingItems) {
  const test::TestContent page = Show("50 50 Td (a b) Tj");
  const CJXQPDF_TextObject& text = page.Text(0);
  EXPECT_EQ(text.GetCharBox(1)->box, (CJXQ_FloatRect{56, 62, 50, 60}));
  for (const int missing : {-1, 3}) {
    EXPECT_FALSE(text.GetCharBox(missing) || text.GetCharRect(missing) || text.GetRangeQuad(missing, 1));
  }
  EXPECT_FALSE(text.GetRangeQuad(1, INT32_MAX));
}

TEST(TextObject, QuadOfARangeTurnsWithTheText) {
  const test::TestContent page = Show("(abcd) Tj 0 1 -1 0 50 50 Tm (abcd) Tj");
  CJXQ_Quad expected = *page.Text(0).GetRangeQuad(1, 2);
  EXPECT_EQ(expected.corners[0].x, 6);
  EXPECT_EQ(expected.corners[1].x, 18);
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
  const Case cases[] = {
      {"10 0 3 10 0 0 Tm (a) Tj", true}, {"10 0 4 10 0 0 Tm [( ) 5 ( )] TJ", false}, {"3 Tr (a) Tj", false},
      {"0 0 3 3 re W n (a) Tj", true},   {"90 90 3 3 re W n (a) Tj", false},
  };
  for (const Case& c : cases) {
    const test::TestContent page = Show(c.operators);
    EXPECT_EQ(page.Text(0).HasVisibleText(), c.visible) << c.operators;
  }
}

}  // namespace
