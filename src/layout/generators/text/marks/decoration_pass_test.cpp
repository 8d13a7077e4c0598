/*
 * Checks that an annotation's text takes a box only if it was painted next to the text and also
 * encloses it; one of the four combinations meets both.
 */
#include "layout/generators/text/marks/decoration_pass.h"

#include <gtest/gtest.h>

#include "testing/test_page.h"

namespace layout {
namespace {

TEST(AttachAnnotationGroups, TextTakesTheBoxThatWasDrawnAroundItJustBeforeOrAfter) {
  for (const bool is_painted_next : {true, false}) {
    for (const CJXQDFLR_Rect& box : {CJXQDFLR_Rect{15, 60, 95, 115}, CJXQDFLR_Rect{45, 90, 95, 115}}) {
      test::TestPage page;
      page.Text("Value", {.x = 20, .y = 100});
      // Lies far from the text: it matters only as the element painted between text and box.
      if (!is_painted_next) page.Image({150, 160, 10, 20});
      page.Box(box, {.fill = std::nullopt, .stroke = 0});
      const ElementList elements = page.Elements();
      std::vector<AnnotationText> texts{{nullptr, {elements.front()}}};
      MarkLists marks{{MarkKind::kBoxed, {{{elements.back()}}}}};
      AttachAnnotationGroups(texts, marks);
      // The second box starts at 45, to the right of the text's start at 20.
      const bool takes_it = is_painted_next && box.left < 20;
      EXPECT_EQ(texts[0].elements.size(), takes_it ? 2u : 1u);
      EXPECT_EQ(marks.empty(), takes_it);
    }
  }
}

}  // namespace
}  // namespace layout
