#include "layout/generators/figures/figure_generator.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/elements/tree/tree_walk.h"
#include "layout/generators/figures/foreground.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// What the section of a page falls into: the indices of the page objects of each layer, "=" before a layer
// that is settled.
std::vector<std::string> LayersOf(test::TestPage& page) {
  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  const bool found = RunGenerator<CJXQDFLR_FigureGenerator>(attempt);
  EXPECT_EQ(found, !recipe->layers.empty());
  EXPECT_EQ(found, candidates.empty());  // else the section stays a candidate
  std::vector<std::string> layers;
  for (const LayerRef& layer : recipe->layers) {
    std::string& text = layers.emplace_back(layer->keep ? "" : "=");
    ElementList elements = layer->elements;
    SortInPaintingOrder(elements);
    for (const CJXQDFLR_ContentElement* element : elements) {
      text += std::to_string(element->GetPageObjectIndex()) + " ";
    }
  }
  return layers;
}

using Layers = std::vector<std::string>;

TEST(FigureGenerator, AnImageOnlyIsOneFigure) {
  for (const Edition edition : kEditions) {
    test::TestPage page(200, 200, edition);
    page.Image({20, 180, 20, 180});
    EXPECT_EQ(LayersOf(page), Layers{"=0 "});
  }
}

TEST(FigureGenerator, AChartKeepsItsLabelsAndLeavesTheCaption) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    page.Box({40, 360, 120, 360}, {.fill = 0xEEEEFF});
    page.Box({80, 120, 140, 260}, {.fill = 0x0000AA});
    page.Box({200, 240, 140, 320}, {.fill = 0xAA0000});
    page.Text("2021", {.x = 84, .y = 126});
    page.Text("2022", {.x = 204, .y = 126});
    page.Text("Figure 1. Sales by year", {.x = 40, .y = 60});
    EXPECT_EQ(LayersOf(page), (Layers{"0 1 2 3 4 ", "5 "}));
  }
}

// As word processors draw the borders of a table.
void DrawRow(test::TestPage& page, float bottom) {
  for (const float x : {40, 120, 200}) page.Box({x, x + 1, bottom, bottom + 20});
  for (const float x : {40, 120}) {
    page.Box({x, x + 80, bottom, bottom + 1});
    page.Box({x, x + 80, bottom + 20, bottom + 21});
  }
}

TEST(FigureGenerator, ATableDrawnRowByRowStaysWhole) {
  for (const Edition edition : kEditions) {
    test::TestPage page(300, 300, edition);
    for (const float y : {200, 180}) {
      page.Text("cell", {.x = 50, .y = y + 6});
      page.Text("12", {.x = 130, .y = y + 6});
      DrawRow(page, y);
    }
    page.Box({40, 201, 179, 180});  // the last row has enough pieces to look like a frame of its own
    page.Text("A note under the table, in two", {.x = 42, .y = 120});
    page.Text("lines of which neither is in it.", {.x = 42, .y = 108});
    EXPECT_EQ(LayersOf(page), (Layers{"0 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 ", "19 20 "}));
  }
}

// The words of the last cell and those under the table were painted in one go, close enough for one run of
// text.
TEST(FigureGenerator, ATableKeepsItsLastCellWhenTextGoesOnBelow) {
  for (const Edition edition : kEditions) {
    test::TestPage page(300, 300, edition);
    for (const float x : {40, 120, 200}) page.Box({x, x + 1, 200, 241});
    for (const float y : {200, 220, 240}) page.Box({40, 201, y, y + 1});
    page.Text("first cell", {.x = 50, .y = 226});
    page.Box({20, 30, 20, 30});
    page.Text("last cells", {.x = 130, .y = 206});
    for (const float y : {186, 174, 162}) page.Text("text that goes on below it", {.x = 42, .y = y});
    const Layers layers = LayersOf(page);
    EXPECT_EQ(std::ranges::count(layers, "0 1 2 3 4 5 6 8 "), 1);
  }
}

// The border is a little larger than the fill and painted later, so place and painting order contradict each
// other.
TEST(FigureGenerator, ParagraphsBesideABorderedPanelAreNotTornApart) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    page.Text("One line that stands on its own,", {.x = 40, .y = 360});
    page.Text("then much room,", {.x = 40, .y = 320});
    page.Text("and one more.", {.x = 240, .y = 280});
    page.Box({40, 360, 40, 200}, {.fill = 0xDDDDDD});
    page.Box({39, 361, 39, 201}, {.fill = std::nullopt, .stroke = 0});
    page.Text("Text in the panel", {.x = 60, .y = 150});
    const Layers layers = LayersOf(page);
    EXPECT_EQ(layers.front(), "0 1 2 ");
    EXPECT_GT(layers.size(), 1u);
  }
}

// The full stop keeps clear of the rule, the letters that reach below the line don't.
TEST(FigureGenerator, AnUnderlinedAddressIsNotTornApart) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 400, edition);
    page.Text("Pages to be opened:", {.x = 40, .y = 360});
    page.Text("http://page", {.x = 40, .y = 300});
    page.Text(".", {.x = 106, .y = 300});
    page.Text("org", {.x = 112, .y = 300});
    page.Box({40, 130, 298, 299});
    EXPECT_EQ(LayersOf(page), (Layers{"=4 ", "0 1 2 3 "}));
  }
}

// Painted later, over the sign.
TEST(FigureGenerator, ABulletUnderItsDrawingIsTextAllTheSame) {
  const std::pair<const char16_t*, size_t> cases[] = {{u"•", 2}, {u"●", 2}, {u"◆", 3}};
  for (const auto& [sign, layers] : cases) {
    test::TestPage page(200, 200);
    page.Ideographs(sign, {.x = 40, .y = 100});
    page.Text("an item", {.x = 80, .y = 100});
    page.Box({30, 60, 90, 120}, {.fill = 0});
    const ElementList elements = page.Elements();
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, elements);
    const RecipeRef recipe = MakeSectionRecipe(section);
    LayerList candidates;
    Attempt attempt(section, *recipe, candidates);
    FigureParts parts(attempt);
    parts.text_elements = {elements[0], elements[1]};
    EXPECT_TRUE(SplitForegroundBackground(parts, std::span(elements).subspan(2)));
    EXPECT_EQ(recipe->layers.size(), layers);
  }
}

}  // namespace
}  // namespace layout
