/*
 * Checks on small trees built by hand how ReadLine tells a mark above a comma from a formula, and
 * how ReadLayoutStructure tells a list from lines that only look like one. The elements come from
 * a test page, so the place and size of each text count.
 */
#include "editors/section_merge/layout_structure.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace {

using enum layout::StructureType;

// The name gives one piece. A star or 12 above a comma or full stop adds two more; n above a
// comma, or 1 above 2, stays a formula, and only the name is counted.
TEST(LayoutStructure, AMarkAboveACommaStandsInItsLine) {
  const struct {
    const char *above, *below;
    size_t pieces;
  } cases[] = {{"*", ",", 3}, {"12", ".", 3}, {"n", ",", 1}, {"1", "2", 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.above);
    test::TestPage page;
    page.Text("Anna", {.x = 20, .y = 90});
    page.Text(c.above, {.x = 60, .y = 95, .size = 6});
    page.Text(c.below, {.x = 60, .y = 90});
    const layout::ElementList texts = page.Elements();
    auto &name = NewLeaf(page.context(), kSpan, {texts[0]}),
         &formula = NewLeaf(page.context(), kFormula, {texts[1], texts[2]});
    const auto& line = NewGroup(page.context(), kLine, {&name, &formula}, layout::ContentsKind::kFlow, {});
    EXPECT_EQ(editors::ReadLine(line).pieces.size(), c.pieces);
  }
}

// Two prices become a paragraph each; numbered items, and also two bare hyphens, stay together in
// one.
TEST(LayoutStructure, PricesBelowEachOtherAreNoList) {
  const struct {
    const char *first, *second;
    size_t paragraphs;
  } cases[] = {{"15,50", "28,80", 2}, {"1. Hay", "2. Corn", 1}, {"-", "-", 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.first);
    test::TestPage page;
    page.Text(c.first, {.x = 20, .y = 90});
    page.Text(c.second, {.x = 20, .y = 60});
    layout::StructureList items;
    for (auto* const text : page.Elements()) {
      auto& span = NewLeaf(page.context(), kSpan, {text});
      auto& line = NewGroup(page.context(), kLine, {&span}, layout::ContentsKind::kFlow, {});
      items.push_back(&NewGroup(page.context(), kListItem, {&line}, layout::ContentsKind::kFlow, {}));
    }
    auto& list = NewGroup(page.context(), kList, items, layout::ContentsKind::kFlow, {});
    const auto& root = NewGroup(page.context(), kSection, {&list}, layout::ContentsKind::kFlow, {});
    EXPECT_EQ(editors::ReadLayoutStructure(root).paragraphs.size(), c.paragraphs);
  }
}

}  // namespace
