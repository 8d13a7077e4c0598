/*
 * Paints small pages, lets the background search split them and checks the layers that come out.
 * RecipeBy makes one group section of a page's elements and runs a generator on it, and LayersOf
 * turns the recipe into a few letters that are easy to compare. The run search tests look at the
 * stack of under, ground and above before there is a recipe, and the EmitGround test starts from a
 * stack made by hand. The results depend on painting order, so the drawing calls of a test must
 * not be reordered.
 */
#include "layout/generators/backgrounds/background_generator.h"

#include <gtest/gtest.h>

#include "layout/elements/ink/color_distance.h"
#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/backgrounds/background2_generator.h"
#include "layout/generators/backgrounds/background_layers.h"
#include "layout/generators/backgrounds/run_search.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// Has no alpha. A ground's colour attribute carries one, so it is compared with 0xFF000000 |
// kPink, which is 0xFFFFD0D8.
constexpr uint32_t kPink = 0xFFD0D8;

// Runs one generator alone, on a fresh section and an empty recipe, so that the layers found
// afterwards can only come from it.
RecipeRef RecipeBy(bool (*generator)(Attempt&), test::TestPage& page) {
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  const bool found = generator(attempt);
  // Success and layers must go together: a generator that gives up may not leave half a recipe
  // behind.
  EXPECT_EQ(found, !recipe->layers.empty());
  return recipe;
}

// The layers as letters, in the order of the recipe: g ground, t text, p other graphics.
std::string LayersOf(const CJXQDFLR_SectRecipe& recipe) {
  std::string layers;
  for (const LayerRef& layer : recipe.layers) {
    // The missing keep is tested first, so a ground reads g whatever it is made of. In other
    // layers one text element is enough for t.
    const bool has_text = std::ranges::any_of(layer->elements, &CJXQDFLR_ContentElement::IsText);
    layers += !layer->keep ? 'g' : has_text ? 't' : 'p';
  }
  return layers;
}

void DrawWords(test::TestPage& page) {
  page.Typewriter(
      {"The text on this panel", "fills it from the top to", "the bottom, so that it",
       "is certain what it lies", "on. Its lines are found", "as if there were nothing",
       "behind them, and the", "panel keeps its colour", "for those who want to", "know it, as cells do."},
      {.x = 26, .y = 160});
}

// The words and the panel from 20 to 180 stay the same and only the way of painting changes, so a
// difference between the cases comes from the search.
TEST(BackgroundGenerator, AGroundIsTheSameHoweverItIsPainted) {
  struct Case {
    const char* what;
    void (*draw)(test::TestPage&);
  };
  const Case cases[] = {
      {"one path",
       [](test::TestPage& page) {
         page.Box({20, 180, 20, 180}, {.fill = kPink});
       }},
      {"a picture",
       [](test::TestPage& page) {
         page.Image({20, 180, 20, 180}, kPink);
       }},
      {"1,000 strips",
       [](test::TestPage& page) {
         // Each strip begins where the last one ended: 1000 times 0.16 is 160, which fills the
         // panel from 20 to 180.
         for (int i = 0; i < 1000; ++i) {
           page.Box({20, 180, 20 + 0.16f * i, 20 + 0.16f * (i + 1)}, {.fill = kPink});
         }
       }},
      {"tiles",
       [](test::TestPage& page) {
         for (int i = 0; i < 64; ++i) {
           // The column is i % 8 and the row i / 8. Tile 63 starts at 160 on both axes and ends at
           // 180, the panel's far corner.
           const float x = 20 + 20.0f * (i % 8), y = 20 + 20.0f * (i / 8);
           page.Box({x, x + 20, y, y + 20}, {.fill = kPink});
         }
       }},
  };
  for (const Edition edition : kEditions) {
    for (const Case& each : cases) {
      SCOPED_TRACE(each.what);
      test::TestPage page(200, 200, edition);
      each.draw(page);
      DrawWords(page);
      const RecipeRef recipe = RecipeBy(CJXQDFLR_BackgroundGenerator::Run, page);
      // Must be an ASSERT, because layers 0 and 1 are read next.
      ASSERT_EQ(LayersOf(*recipe), "gt");
      const AttributeMap &ground = recipe->layers[0]->attributes, &text = recipe->layers[1]->attributes;
      EXPECT_TRUE(HasCode(ground, attr::kPlacement, Placement::kBackground));
      EXPECT_FALSE(ColorsDiffer(ground.GetAttr(attr::kColor), 0xFF000000 | kPink));
      EXPECT_TRUE(text.HasAttr(attr::kBackgroundRef));
    }
  }
}

// An empty string means that no layer was made and, by the check in RecipeBy, that the generator
// returned false.
TEST(BackgroundGenerator, WhatIsNoGroundStaysAsItIs) {
  struct Case {
    const char* what;
    void (*draw)(test::TestPage&);
  };
  const Case cases[] = {
      {"text beside a picture",
       [](test::TestPage& page) {
         page.Image({20, 80, 20, 180}, kPink);
         page.Typewriter({"beside it", "and below"}, {.x = 100, .y = 100});
       }},
      {"a highlighted line",
       [](test::TestPage& page) {
         page.Box({40, 142, 118, 127}, {.fill = kPink});
         page.Text("text on the panel", {.x = 40, .y = 120});
       }},
      {"ruled cells",
       [](test::TestPage& page) {
         // Stops at 20, 52, 84, 116, 148 and 180, so six rules run each way and enclose 25 cells.
         for (float at = 20; at <= 180; at += 32) {
           page.Line({at, 20}, {at, 180});
           page.Line({20, at}, {180, at});
         }
         page.Text("cell", {.x = 24, .y = 120});
       }},
  };
  for (const Edition edition : kEditions) {
    for (const Case& each : cases) {
      SCOPED_TRACE(each.what);
      test::TestPage page(200, 200, edition);
      each.draw(page);
      EXPECT_EQ(LayersOf(*RecipeBy(CJXQDFLR_BackgroundGenerator::Run, page)), "");
    }
  }
}

// Both texts lie within the panel's box. Only their place in the painting order, before or after
// it, tells them apart.
TEST(RunSearch, TextBeneathAPanelIsNoTextOnIt) {
  test::TestPage page;
  page.Text("beneath", {.x = 100, .y = 40});
  page.Box({20, 180, 20, 180}, {.fill = kPink});
  page.Text("on it", {.x = 100, .y = 80});
  const ElementList elements = page.Elements();
  const std::optional<ElementStack> stack = SplitBackgroundLayer(elements, 5, /*sorted_by_kind=*/false);
  ASSERT_TRUE(stack);
  EXPECT_EQ(stack->under, ElementList{elements[0]});
  EXPECT_EQ(stack->ground, ElementList{elements[1]});
  EXPECT_EQ(stack->above, ElementList{elements[2]});
}

// A map: more than a thousand small areas that leave no gap, on a sheet and with a name here and there.
TEST(RunSearch, OfACrowdedDrawingOnlyTheTextStaysInFront) {
  // Makes 1,000 and 1,300 areas. The first number leaves the sheet alone as the ground, the second
  // draws the areas into it.
  for (const int rows : {20, 26}) {
    test::TestPage page(400, 300);
    page.Box({0, 400, 0, 300}, {.fill = kPink});
    page.Text("name", {.x = 30, .y = 200});
    for (int i = 0; i < 50 * rows; ++i) {
      const float x = 8.0f * (i % 50), y = 10.0f * (i / 50);
      // Every third area has the other colour, so the areas cannot pass for a ground of one
      // colour.
      page.Box({x, x + 8, y, y + 10}, {.fill = i % 3 ? 0x80C080 : 0x8080C0});
    }
    page.Text("another", {.x = 200, .y = 100});
    const std::optional<ElementStack> stack =
        SplitBackgroundRun(page.Elements(), 5, /*sorted_by_kind=*/false);
    ASSERT_TRUE(stack);
    // With 26 rows the ground is the sheet and 1,300 areas, 1,301 in all, and just the two names
    // are left over.
    EXPECT_EQ(stack->ground.size(), rows == 20 ? 1 : 1 + 50u * rows);
    EXPECT_EQ(stack->under.size() + stack->above.size(), rows == 20 ? 2 + 50u * rows : 2);
  }
}

// Nothing is above, so the ground starts out as foreground. At opacity 1 it stays there, while at
// 0.5 its low alpha turns it into background, and the text's reference must change with it.
TEST(EmitGround, WhatShowsItsContentLiesBehindItHoweverItWasPainted) {
  for (const float opacity : {1.0f, 0.5f}) {
    test::TestPage page;
    page.Text("beneath", {.x = 40, .y = 100});
    page.Box({20, 180, 20, 180}, {.fill = kPink, .opacity = opacity});
    const ElementList elements = page.Elements();
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, elements);
    const RecipeRef recipe = MakeSectionRecipe(section);
    LayerList candidates;
    Attempt attempt(section, *recipe, candidates);
    ASSERT_TRUE(EmitGround(attempt, {.under = {elements[0]}, .ground = {elements[1]}, .above = {}},
                           GroundSearch::kBeforeColumns));
    ASSERT_EQ(LayersOf(*recipe), "tg");
    const AttributeMap &text = recipe->layers[0]->attributes, &ground = recipe->layers[1]->attributes;
    EXPECT_TRUE(
        HasCode(ground, attr::kPlacement, opacity == 1 ? Placement::kForeground : Placement::kBackground));
    EXPECT_EQ(text.HasAttr(attr::kForegroundRef), opacity == 1);
    EXPECT_EQ(text.HasAttr(attr::kBackgroundRef), opacity != 1);
  }
}

// Slides on a white sheet, each a box with a smaller one in it.
ElementList Handout(test::TestPage& page, float gap) {
  page.Box({0, 400, 0, 300}, {.fill = 0xFFFFFF});
  // The slides fill 20 to 380 by 20 to 280 for either gap. With a gap of 10 they are 175 by 125
  // and start at 20 and 205 across, at 20 and 155 upwards.
  for (const float bottom : {150 + gap / 2, 20.0f}) {
    for (const float left : {20.0f, 200 + gap / 2}) {
      const float width = 180 - gap / 2, height = 130 - gap / 2;
      page.Box({left, left + width, bottom, bottom + height}, {.fill = 0xFFFFFF});
      page.Box({left + 10, left + 30, bottom + 10, bottom + 30}, {.fill = 0xFFFFFF});
    }
  }
  page.Text("on the last slide", {.x = 240, .y = 60});
  return page.Elements();
}

TEST(RunSearch, OnAHandoutOnlyTheSheetIsTheGround) {
  for (const float gap : {10.0f, 20.0f}) {
    test::TestPage page(400, 300);
    const std::optional<ElementStack> stack =
        SplitBackgroundRun(Handout(page, gap), 5, /*sorted_by_kind=*/false);
    ASSERT_TRUE(stack);
    // The nine boxes are the sheet, four slides and the four smaller boxes. A gap of 10 lets them
    // all join, a gap of 20 leaves the sheet alone.
    EXPECT_EQ(stack->ground.size(), gap < 13 ? 9u : 1u);
  }
}

}  // namespace
}  // namespace layout
