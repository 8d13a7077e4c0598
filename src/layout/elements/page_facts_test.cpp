/*
 * Checks that the links found below an element follow edits of the tree, though the links
 * themselves are gathered only once.
 */
#include "layout/elements/page_facts.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace layout {
namespace {

TEST(PageFacts, LinksAreKnownToAllThatHoldThem) {
  test::TestPage page;
  page.Text("see below", {.x = 20, .y = 150});
  // The stamp is an annotation too, but must not be counted.
  page.page_entries = "/Annots[<</Subtype/Link/Rect[20 150 60 160]>><</Subtype/Stamp/Rect[0 0 9 9]>>]";
  CJXQDFLR_StructureElement& root = *page.Recognize().root;
  PageFacts& facts = FactsOf(root.GetRecognizeContext());
  ASSERT_EQ(facts.LinkAnnotations(root).size(), 1);
  // Keep the element, not the span, which the edits below outdate.
  CJXQDFLR_ContentElement& link = *facts.LinkAnnotations(root)[0];

  auto& added = NewLeaf(root.GetRecognizeContext(), StructureType::kLink, {&link});
  EXPECT_EQ(facts.LinkAnnotations(added).size(), 1);
  Retire(added);
  EXPECT_TRUE(facts.LinkAnnotations(added).empty());
}

}  // namespace
}  // namespace layout
