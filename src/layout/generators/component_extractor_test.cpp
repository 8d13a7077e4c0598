/*
 * Draws small pages, runs the extractor or the projection step on their elements, and checks how
 * many elements each resulting layer holds. Each test wraps its page in the fixture, which makes a
 * group section, its recipe, an attempt and one layer over all the content. Results are compared
 * by element count and by the order of the layers, not by which elements they hold.
 */
#include "layout/generators/component_extractor.h"

#include <gtest/gtest.h>

#include "layout/elements/layers/section_layers.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/component_projection.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// The members are initialised in the order of their declarations, and the later ones use the
// earlier: the attempt takes the section, the recipe and the candidates, so it has to stay below
// them.
struct Components {
  explicit Components(test::TestPage& page)
      : section(NewLeaf(page.context(), StructureType::kGroup, page.Elements())),
        recipe(MakeSectionRecipe(section)),
        attempt(section, *recipe, candidates),
        all(CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(*recipe, Content(section))) {}

  // How many elements each layer holds.
  std::vector<size_t> Sizes(const LayerList& layers) {
    std::vector<size_t> sizes;
    ElementList rest(Content(section).begin(), Content(section).end());
    for (const LayerRef& layer : layers) sizes.push_back(MoveElementsContainedInLayer(*layer, rest).size());
    return sizes;
  }

  CJXQDFLR_StructureElement& section;
  RecipeRef recipe;
  LayerList candidates;
  Attempt attempt;
  LayerRef all;
};

// A frame of four rules with text in it, and a paragraph beneath.
void DrawFramedBoxOverText(test::TestPage& page) {
  page.Line({20, 100}, {180, 100});
  page.Line({20, 180}, {180, 180});
  page.Line({20, 100}, {20, 180});
  page.Line({180, 100}, {180, 180});
  page.Typewriter({"lines that stand", "below the frame"}, {.x = 20, .y = 60});
}

TEST(Components, RulesThatHangTogetherAreOneAndTheTextIsAnother) {
  for (const Edition edition : kEditions) {
    test::TestPage page(200, 200, edition);
    DrawFramedBoxOverText(page);
    Components test(page);
    const std::optional<LayerList> parts = CJXQDFLR_ComponentExtractor::Run(test.attempt, test.all);
    ASSERT_TRUE(parts);
    // The four rules make the first layer; the two typed lines, one element each, make the second.
    EXPECT_EQ(test.Sizes(*parts), (std::vector<size_t>{4, 2}));
  }
}

TEST(Components, TextAloneIsNotTakenApart) {
  test::TestPage page;
  page.Typewriter({"just text", "", "", "and more"}, {.x = 20, .y = 100});
  Components test(page);
  EXPECT_FALSE(CJXQDFLR_ComponentExtractor::Run(test.attempt, test.all));
}

TEST(Components, TextsSideBySideAreJoinedAndRowsGoFromTopToBottom) {
  test::TestPage page;
  page.Text("foot", {.x = 80, .y = 10});
  page.Text("left", {.x = 5, .y = 150});
  page.Text("right", {.x = 160, .y = 150});
  Components test(page);
  LayerList layers;
  // One layer for each element, so that any joining is the work of the projection step alone.
  for (CJXQDFLR_ContentElement* const& element : Content(test.section)) {
    layers.push_back(CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(*test.recipe, {&element, 1}));
  }
  ASSERT_TRUE(CJXQDFLR_ComponentProjection::Run(test.attempt, layers));
  // "left" and "right" share their rows at y = 150 and become the layer of two; "foot" at y = 10
  // was drawn first but comes last.
  EXPECT_EQ(test.Sizes(layers), (std::vector<size_t>{2, 1}));
}

}  // namespace
}  // namespace layout
