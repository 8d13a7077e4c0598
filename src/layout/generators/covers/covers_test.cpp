#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/covers/cover_generator.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using test::TestPage;

// The elements of each layer, as indices in painting order; empty when the section is refused.
std::vector<std::vector<int>> FindLayers(TestPage& page) {
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  std::vector<std::vector<int>> layers;
  if (!CJXQDFLR_ColumnCoverGenerator::Run(attempt)) return layers;
  for (const LayerRef& layer : recipe->layers) {
    std::vector<int>& indices = layers.emplace_back();
    for (const CJXQDFLR_ContentElement* element : layer->elements) {
      indices.push_back(element->GetPageObjectIndex());
    }
    std::ranges::sort(indices);
  }
  return layers;
}

constexpr int kTexts = 40;

// Two columns, painted one after the other, with a gap from 184 to 210 between them. Their lines stand at
// different heights: lines side by side would be the rows of a table.
void DrawColumns(TestPage& page) {
  for (const float x : {40.0f, 210.0f}) {
    for (int line = 0; line < kTexts / 2; ++line) {
      page.Text("words of the text of one", {.x = x, .y = 340 - 8.0f * line - (x > 200 ? 4 : 0)});
    }
  }
}

TEST(Covers, AGraphicLeavesTheSectionWhenItLiesAcrossTheGap) {
  struct Case {
    const char* what;
    std::vector<CJXQDFLR_Rect> pictures;  // painted after the text
    std::vector<size_t> layers;           // by the number of elements
  };
  const Case cases[] = {
      {"a picture over the gap, which hides text on both sides", {{150, 240, 200, 260}}, {kTexts, 1}},
      {"two of them far apart", {{150, 240, 195, 215}, {150, 240, 260, 300}}, {kTexts, 1, 1}},
      {"two that touch", {{150, 240, 200, 230}, {150, 240, 230, 260}}, {kTexts, 2}},
      {"a picture within a column", {{60, 150, 200, 260}}, {}},
      {"a sign in the gap", {{192, 202, 200, 210}}, {}},
      {"no picture", {}, {}},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    TestPage page(400, 400);
    DrawColumns(page);
    for (const CJXQDFLR_Rect& box : each.pictures) page.Image(box, 0x3060A0);
    std::vector<size_t> sizes;
    for (const std::vector<int>& layer : FindLayers(page)) sizes.push_back(layer.size());
    EXPECT_EQ(sizes, each.layers);
  }
}

}  // namespace
}  // namespace layout
