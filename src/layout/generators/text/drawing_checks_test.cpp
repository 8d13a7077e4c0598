/*
 * Tries two of the drawing checks on small made-up pages. The first test draws regions as rows of
 * characters and asks, for each edition, whether their rulings make a table. The second paints a
 * panel before or after a text and expects it to cover the text only when it came later.
 */
#include "layout/generators/text/drawing_checks.h"

#include <gtest/gtest.h>

#include "testing/test_region.h"

namespace layout {
namespace {

TEST(DrawingTests, TellTablesFromTextWithRules) {
  const struct {
    const char* what;
    std::vector<std::string_view> drawing;
    bool is_table;
  } cases[] = {
      {"a table under its caption",
       {"Table 1: Sales", "+------+------+", "| 2021 |  112 |", "+------+------+", "| 2022 |  120 |",
        "+------+------+"},
       true},
      {"text between two rules",
       {"---------------", "  some text    ", "  goes on      ", "---------------"},
       false},
      {"underlined words",
       {"some underlined", "     __________", "text with words", "____           "},
       false},
      {"a small box beside text",
       {"some text that goes on   ", "for a number of lines    ", "and then there is a  +--+",
        "box to be ticked     |  |", "after the last line  +--+", "of all the text that     ",
        "can be read here         "},
       false},
  };
  for (const Edition edition : kEditions) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what);
      test::TestRegion region(c.drawing, {.edition = edition});
      const SectionContent content = SortSectionElements(region.section(), region.elements(), 10);
      // The small box fails by its size: 4 of 25 columns and 3 of 7 rows are about 7 percent of
      // the region, below the fifth that a grid has to take.
      EXPECT_EQ(HasTableLikeGraphic(content, {BoxOf(region.section()), 10}), c.is_table);
    }
  }
}

TEST(DrawingTests, APanelPaintedOverTextCoversIt) {
  for (const bool text_first : {true, false}) {
    test::TestPage page;
    if (text_first) page.Text("hidden text", {.x = 50, .y = 100});
    // The panel reaches from 40 to 140 and from 90 to 120, around the text that starts at 50, 100.
    page.Path("40 90 m 130 90 l 130 100 l 140 120 l 40 120 l h", {.fill = 0xCCCCCC});
    if (!text_first) page.Text("shown text", {.x = 50, .y = 100});
    SectionContent content;
    for (CJXQDFLR_ContentElement* element : page.Elements())
      (element->IsText() ? content.text : content.others).push_back(element);
    EXPECT_EQ(IsTextCoveredByFrame(content), text_first);
  }
}

}  // namespace
}  // namespace layout
