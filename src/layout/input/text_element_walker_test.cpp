/*
 * Checks where the walker breaks a line by turning its items into a short string with one sign for
 * each kind of break. The text cases draw PDF operators on a page and walk the elements that come
 * of them, while the box cases build their elements directly.
 */
#include "layout/input/text_element_walker.h"

#include <gtest/gtest.h>

#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

// Runs as their text, "#" for another element, "_" for a word gap, "|" between texts, "~" between boxes, "<"
// for a back step.
std::string Walk(const ElementList& elements, PageDirection direction = PageDirection::kRight) {
  std::string told;
  for (const auto& item : CreateTextElementWalker(elements, direction).WalkToEnd()) {
    if (item.kind != WalkItemKind::kCharRun) {
      // The kind is the index, so the signs must keep the order of WalkItemKind; the leading blank
      // holds the place of kCharRun, which does not get here.
      told += " #?_|~<"[static_cast<int>(item.kind)];
      continue;
    }
    const CJXQDFLR_TextElement& text = *AsTextElement(item.element->AsContentElement());
    for (int i = item.range.begin; i < item.range.end; ++i) told += text.GetCharText(i).UTF8Encode();
  }
  return told;
}

// At size 10 a Courier character advances 6 units. With 700 in TJ, "b" starts 1 unit before "a"
// and stays in the run; with 1000, "c" starts 4 units before "b", more than half of 6, and makes a
// back step.
TEST(TextElementWalker, FindsTheBreaksInText) {
  // Courier's word gap is 150, so 112.5 beyond the advance makes a break.
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {"(ab cd) Tj", "ab_cd"},
      {"-5.5 Tw (ab cd) Tj", "ab cd"},
      {"[(a) -112 (b) -113 (c)] TJ", "ab_c"},
      {"2.2 Tc (abc) Tj", "abc"},
      {"2.4 Tc (abc) Tj", "a_b_c"},
      {"[(a) 700 (b) 1000 (c)] TJ", "ab<c"},
      {"(ab) Tj 13 0 Td (c) Tj 7.2 0 Td (d) Tj -30 0 Td (e) Tj", "abc|d<e"},
      {"(a) Tj (  ) Tj (b) Tj", "a|b"},
  };
  for (const auto& [content, expected] : cases) {
    test::TestPage page;
    page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
    page.Draw(std::string("BT /F 10 Tf 50 50 Td ") + content + " ET");
    EXPECT_EQ(Walk(page.Elements()), expected) << content;
  }
}

// In the first case "b" at 84 is one advance left of "a" at 90 and joins it; "c" at 71 leaves 7
// units free and is parted.
TEST(TextElementWalker, LinesReadFromTheRight) {
  const std::pair<const char*, const char*> cases[] = {
      {"(a) Tj -6 0 Td (b) Tj -13 0 Td (c) Tj", "ab|c"},
      {"(a) Tj -13 0 Td (bc) Tj -13 0 Td (d) Tj", "abc|d"},                      // "bc" is read from the left
      {"(a) Tj -37 0 Td (bc) Tj 19 0 Td (de) Tj -32 0 Td (f) Tj", "a|bc|de|f"},  // "bc de" as well
      {"(a) Tj -18 0 Td (b) Tj 6 0 Td (c) Tj 6 0 Td (d) Tj -18 0 Td (e) Tj",
       "abcde"},                               // "bcd", letter by letter
      {"[(a) 1200 (b) 1900 (c)] TJ", "ab_c"},  // painted from the right
  };
  for (const auto& [content, expected] : cases) {
    test::TestPage page;
    page.AddFont("F", "<</Type/Font/Subtype/Type1/BaseFont/Courier>>");
    page.Draw(std::string("BT /F 10 Tf 90 50 Td ") + content + " ET");
    EXPECT_EQ(Walk(page.Elements(), PageDirection::kLeft), expected) << content;
  }
}

TEST(TextElementWalker, VerticalTextRunsDownwards) {
  test::TestPage page;
  page.Ideographs(u"国語 学", {.x = 50, .y = 150}, /*vertical=*/true);
  EXPECT_EQ(Walk(page.Elements()), "国語_学");
}

// A quarter of the height 10 is 2.5: the gap of 2 stays below it, the gap of 3 does not. In the
// second walk the width 8 is the thin side, so 3 is compared with 2.
TEST(TextElementWalker, BoxesPartAtAQuarterOfTheThinnerOne) {
  test::TestTree tree;
  EXPECT_EQ(Walk({&tree.Box({0, 40, 0, 10}), &tree.Box({42, 80, 0, 30}), &tree.Box({83, 99, 0, 10})}),
            "##~#");
  EXPECT_EQ(Walk({&tree.Box({0, 8, 20, 60}), &tree.Box({0, 80, 0, 17})}), "#~#");
}

}  // namespace
}  // namespace layout
