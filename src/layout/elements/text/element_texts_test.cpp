/*
 * Checks the texts of lines and elements, the parts of a line after an edit, and the script of a
 * span, on small pages made for each test. The order in which a page is filled gives its elements
 * their indices, so a text added in between shifts the ones used below.
 */
#include "layout/elements/text/element_texts.h"

#include <gmock/gmock.h>

#include "layout/elements/element_boxes.h"
#include "layout/elements/text/line_parts.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/framework/characters/element_scripts.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using enum StructureType;
using test::TestPage;

TEST(StructureElementText, IsWhatTheSpansOfTheLineSay) {
  TestPage page;
  page.Text("See", {.x = 0});
  page.Text("bold", {.x = 30});
  // Printed almost on top of the one before, as for fake bold, and joined with it in a unified
  // span below.
  page.Text("bold", {.x = 30.3f});
  page.Text("here", {.x = 60});
  page.Text("logo", {.x = 90});
  const ElementList texts = page.Elements();
  auto& context = page.context();
  const auto span = [&](ElementList content, ContentsKind kind = ContentsKind::kTextRun) {
    return &NewLeaf(context, kSpan, std::move(content), kind);
  };
  auto& link = NewGroup(context, kLink, {span({texts[3]})});
  const auto& line = NewGroup(context, kLine,
                              {span({texts[0]}), span({texts[1], texts[2]}, ContentsKind::kUnified), &link,
                               &NewLeaf(context, kFigure, {texts[4]})},
                              ContentsKind::kFlow);
  // "bold" comes once, the text in the link is included, and the figure's "logo" is not.
  EXPECT_EQ(GetStructureElementText(line), u"Seeboldhere");
  // Characters are 6 wide. The last "e" of "See" covers 12 to 18 and is inside; the "l" of the
  // upper "bold" covers 42.3 to 48.3, of which more than half lies before 47.
  EXPECT_EQ(GetStructureElementText(line, {12, 47, -5, 15}), u"ebol");
  // A link is not a line, even though it has a span.
  EXPECT_EQ(GetStructureElementText(link), u"");
}

TEST(ElementTexts, CountWhatPasses) {
  TestPage page;
  page.Text("a1b2");
  page.Image({0, 5, 0, 5});
  const CharShare digits = AverageOverElementsBy(page.Elements(), [](char32_t c) { return c < 'a'; });
  // Two of the four characters sort before "a". The image has no characters and does not change
  // the total.
  EXPECT_EQ(digits.share, 0.5f);
  EXPECT_EQ(digits.total, 4);
  EXPECT_EQ(GetElementCharCount(page.Element(0)), 4);
  EXPECT_NEAR(GetElementItemBox(page.Element(0), 1).Center().x, 9, 0.1);
  // Four characters have the indices 0 to 3, so 4 is outside.
  EXPECT_TRUE(GetElementItemBox(page.Element(0), 4).IsNull());
  std::map<int, CJXQDFLR_IntRangeSet> characters;
  CollectCharRangesByPageObject(page.Elements(), characters);
  EXPECT_TRUE(characters.at(0).Equals({{0, 4}}));
  EXPECT_EQ(AverageOverElementsBy({}, [](char32_t) { return true; }).share, 0);
}

TEST(LineParts, FollowTheEditsOfTheirLine) {
  TestPage page;
  page.Text("Total", {.size = 10, .font = "Courier-Bold", .color = 0xFF0000});
  page.Text("12", {.x = 60, .size = 8});
  auto& line = NewLeaf(page.context(), kLine, page.Elements());
  ASSERT_EQ(LineParts(line).size(), 2);
  const LinePart& total = LineParts(line)[0];
  EXPECT_EQ(total.text, u"Total");
  EXPECT_EQ(total.Color(), 0xFFFF0000);
  EXPECT_EQ(total.size, 10);
  EXPECT_GT(total.weight, LineParts(line)[1].weight);
  // Five characters of Courier at size 10, each 6 wide.
  EXPECT_NEAR(total.extent.Length(), 30, 2);
  ContentEdit(line).Remove(*Content(line)[0]);
  // The parts are fetched anew after the edit; `total` refers to those from before and is not used
  // again.
  EXPECT_EQ(LineParts(line)[0].text, u"12");
}

// A ring behind a letter may be a misread mark. Thai has one like that.
TEST(TextBlocks, AreKnownByTheirScript) {
  const auto span_of = [](TestPage& page, std::u16string_view text) -> const CJXQDFLR_StructureElement& {
    page.Ideographs(text, {});
    return NewLeaf(page.context(), kSpan, page.Elements(), ContentsKind::kTextRun);
  };
  struct Case {
    std::u16string_view text;
    bool thai, arabic;
  };
  // One Thai character passes in front of two Latin ones but not behind one. For Arabic, 19
  // letters out of 20 are enough and 18 are not.
  const Case cases[] = {
      {u"กoo", true, false},
      {u"oก", false, false},
      {u"ابتثجحخدذرزسشصضطظعغa", false, true},
      {u"ابتثجحخدذرزسشصضطظعab", false, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(CJXQ_WideString(c.text).UTF8Encode());
    // A new page for each case, since the span takes all elements that the page has.
    TestPage page(400);
    const CJXQDFLR_StructureElement& span = span_of(page, c.text);
    EXPECT_EQ(IsThaiTextBlock(span), c.thai);
    EXPECT_EQ(IsArabicTextBlock(span), c.arabic);
  }
}

}  // namespace
}  // namespace layout
