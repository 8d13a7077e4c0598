#include "layout/elements/layers/element_class.h"

#include <gmock/gmock.h>

#include "testing/test_region.h"

namespace layout {
namespace {

// Also shows that regions can be drawn as typed.
TEST(ElementClass, TellsTextRulesAndGraphicsApart) {
  for (const Edition edition : kEditions) {
    test::TestRegion region(
        {"+------+-------+", "| Name | -12   |", "+------+-------+", "  ____    ####  ", "          ####  "},
        {.edition = edition});
    std::map<InkClass, int> counts;
    for (const CJXQDFLR_ContentElement* element : region.elements()) {
      ++counts[ElementClassColor(*element, kDefaultFontSize)];
    }
    EXPECT_THAT(counts, testing::ElementsAre(std::pair(InkClass::kText, 2), std::pair(InkClass::kGraphic, 1),
                                             std::pair(InkClass::kRule, 6)));
    const CJXQDFLR_Rect name = BoxOf(region.Text("Name")), frame = BoxOf(*region.elements()[1]);
    EXPECT_TRUE(frame.Horizontal().Contains(name.Horizontal()));
    EXPECT_GT(frame.bottom, name.top);
  }
}

TEST(ElementClass, ABandOfThePictureIsFoundOnThePage) {
  const CJXQDFLR_PixelGrid grid{{0, 100, 0, 50}, 2};
  EXPECT_EQ(BitmapBandToPageRect(grid, {5, 10, 20, 5}, {1, 3}, Axis::Y), (CJXQDFLR_Rect{10, 50, 24, 28}));
  EXPECT_EQ(BitmapBandToPageRect(grid, {5, 10, 20, 5}, {1, 3}, Axis::X), (CJXQDFLR_Rect{12, 16, 20, 30}));
}

}  // namespace
}  // namespace layout
