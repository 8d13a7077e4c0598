#include "layout/generators/cascade.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/generator_rows.h"
#include "layout/generators/layer_plan.h"
#include "layout/generators/recipe_layers.h"
#include "testing/test_page.h"

namespace layout {
namespace {

constexpr CJXQDFLR_IntRange kFirstWord{0, 3};

// Cuts a word in two, dresses up the recipe, and then thinks better of it.
bool CutAndRefuse(Attempt& attempt) {
  auto* text = AsTextElement(attempt.elements()[0]);
  // The tail of "one two" from position 4 becomes an element of its own and is added to the
  // section, so both the list of elements and the range of the first one have to be restored.
  ContentEdit(attempt.section).Append(text->SplitOffTail(4));
  attempt.recipe.type = StructureType::kTable;
  attempt.recipe.attributes.SetAttr(attr::kColor, 1u);
  attempt.recipe.layers.push_back(MakeCounted<CJXQDFLR_SectRecipeLayer>(&attempt.recipe));
  // The candidates are filled as well, so that the tests can tell when the cascade clears them and
  // when it leaves them.
  attempt.candidates = attempt.recipe.layers;
  return false;
}

Worth Try(const Attempt&) { return Worth::kTry; }
Worth Stop(const Attempt&) { return Worth::kStop; }

bool TakeAll(Attempt& attempt) {
  LayerPlan plan(attempt);
  plan.Add(attempt.elements());
  return plan.Apply();
}

// The row takes part in both editions, so that the verdict and the generator alone decide what
// happens.
GeneratorRow Row(LRMode code, bool (*run)(Attempt&), Worth (*worth)(const Attempt&) = Try) {
  return {"test", code, InFullEdition::kAlways, InLiteEdition::kAlways, worth, run};
}

// The order of the members matters: the attempt keeps references to the section, the recipe and
// the candidates and must therefore come last. The page has to show something, because the recipe
// is dereferenced at once.
struct TrySection {
  explicit TrySection(test::TestPage& page)
      : section(NewLeaf(page.context(), StructureType::kGroup, page.Elements())),
        recipe(MakeSectionRecipe(section)),
        attempt(section, *recipe, candidates) {}

  CJXQDFLR_StructureElement& section;
  RecipeRef recipe;
  LayerList candidates;
  Attempt attempt;
};

TEST(Cascade, ARefusalLeavesNothingBehindForTheNextGenerator) {
  for (const Edition edition : kEditions) {
    test::TestPage page(200, 200, edition);
    page.Text("one two");
    TrySection test(page);
    const ElementList before(Content(test.section).begin(), Content(test.section).end());
    const CJXQDFLR_IntRange range = before[0]->GetCharIntRange();
    // Makes sure that the full range differs from that of the first word, or the comparison after
    // the run could not show that the cut was undone.
    ASSERT_NE(range, kFirstWord);

    // The first row spoils the section and refuses; the second takes it and so works on whatever
    // the first has left.
    const GeneratorRow rows[] = {Row(LRMode::kBordered, CutAndRefuse), Row(LRMode::kSection, TakeAll)};
    EXPECT_TRUE(CJXQDFLR_RecipeGenerator::Run(test.attempt, rows));
    EXPECT_EQ(ElementList(Content(test.section).begin(), Content(test.section).end()), before);
    EXPECT_EQ(before[0]->GetCharIntRange(), range);
    // The refused generator had set a table and a colour. The type is back at its default and the
    // attributes are gone.
    EXPECT_EQ(test.recipe->type, StructureType::kGroup);
    EXPECT_TRUE(test.recipe->attributes.attributes().empty());
    // The one layer is that of TakeAll. Had the refused one survived, there would be two.
    EXPECT_EQ(test.recipe->layers.size(), 1u);
    EXPECT_TRUE(test.candidates.empty());
    // The code is that of the row that took the section, not of the one that was tried first.
    EXPECT_TRUE(HasCode(test.section, attr::kLRMode, LRMode::kSection));
  }
}

TEST(Cascade, KeepsOnlyTheCandidatesOfFigures) {
  test::TestPage page;
  page.Text("one two");
  TrySection test(page);
  const GeneratorRow rows[] = {Row(LRMode::kFigure, CutAndRefuse)};
  EXPECT_TRUE(CJXQDFLR_RecipeGenerator::Run(test.attempt, rows));
  // The generator refuses here too, but its row has the code of figures, so its candidate is still
  // there after the section has become a single layer.
  EXPECT_EQ(test.candidates.size(), 1u);
}

TEST(Cascade, WhatNobodyTakesIsOneLayerWhoseTypeTellsWhetherItIsAllPaths) {
  for (const bool with_text : {false, true}) {
    test::TestPage page;
    page.Box({10, 50, 10, 50});
    if (with_text) page.Text("x", {.x = 100, .y = 100});
    TrySection test(page);
    // Without rows the cascade goes straight to the single layer. A box alone makes a decoration;
    // with a letter beside it, a figure.
    EXPECT_TRUE(CJXQDFLR_RecipeGenerator::Run(test.attempt, std::span<const GeneratorRow>()));
    ASSERT_EQ(test.recipe->layers.size(), 1u);
    EXPECT_EQ(test.recipe->layers[0]->type, with_text ? StructureType::kFigure : StructureType::kDecoration);
    EXPECT_TRUE(HasCode(test.section, attr::kLRMode, LRMode::kOther));
  }

  test::TestPage page;
  page.Box({10, 50, 10, 50});
  TrySection stopped(page);
  // Both generators would take the section, so a result of false shows that the second row was
  // never reached after the stop.
  const GeneratorRow rows[] = {Row(LRMode::kBordered, TakeAll, Stop), Row(LRMode::kSection, TakeAll)};
  EXPECT_FALSE(CJXQDFLR_RecipeGenerator::Run(stopped.attempt, rows));
  EXPECT_FALSE(stopped.section.HasAttr(attr::kLRMode));
}

// ---- Which generators are worth trying

void DrawGrid(test::TestPage& page) {
  // Five lines each way, at 20, 60, 100, 140 and 180, enclose four by four cells.
  for (int i = 0; i < 5; ++i) {
    const float at = 20 + 40.0f * i;
    page.Line({20, at}, {180, at});
    page.Line({at, 20}, {at, 180});
  }
  page.Text("cell", {.x = 25, .y = 35});
}

void DrawShadedCells(test::TestPage& page) {
  // Four bands, each 40 high, cover 20 to 180 without a gap. Their two greys alternate, so the
  // rows differ by fill and not by a line.
  for (int i = 0; i < 4; ++i)
    page.Box({10, 190, 20 + 40.0f * i, 60 + 40.0f * i}, {.fill = i % 2 ? 0xDDDDDD : 0xAAAAAA});
  for (int i = 0; i < 4; ++i) page.Text("shaded cell   cell", {.x = 12, .y = 35 + 40.0f * i});
}

void DrawThreeRules(test::TestPage& page) {
  // There are no upright rules, so of the three table rows just the half-ruled one is expected to
  // try.
  for (const float y : {20, 150, 180}) page.Line({10, y}, {190, y});
  page.Typewriter({"head   head", "", "one    two", "three  four"}, {.x = 12, .y = 160});
}

void DrawText(test::TestPage& page) {
  page.Typewriter({"running text in lines", "that are about as long", "as one another", "and go on for long",
                   "enough to fill the page", "of a small leaflet"},
                  {.x = 12, .y = 150});
  page.Text(".", {.x = 150, .y = 150});  // by itself a typed rule
}

void DrawTypedRules(test::TestPage& page) {
  // The rules are typed hyphens and not paths. The table below expects the ruled row to try them
  // at once and the half-ruled one to ask for a finer look.
  page.Typewriter({"---------------------", "one       two", "---------------------"}, {.x = 12, .y = 100});
}

TEST(GeneratorRows, LookAtThePictureBeforeTheyTry) {
  using enum Worth;
  struct Case {
    const char* row;
    Worth grid, shaded, three_rules, text, typed_rules;
  };
  // Each line is a row of the cascade, each column the verdict on one page, in the order of the
  // list of pages below. The names must match those in GeneratorRows(), since the row that is
  // found is used directly.
  const Case cases[] = {
      {"ruled table", kTry, kSkip, kSkip, kSkip, kTry},
      {"shaded table", kSkip, kLookFiner, kSkip, kSkip, kSkip},
      {"half-ruled table", kTry, kSkip, kTry, kSkip, kLookFiner},
      {"columns", kTry, kTry, kTry, kTry, kTry},
      {"running text", kSkip, kTry, kTry, kTry, kTry},
      {"figure", kTry, kTry, kTry, kSkip, kSkip},
  };
  for (const Case& each : cases) {
    const std::pair<void (*)(test::TestPage&), Worth> pages[] = {{DrawGrid, each.grid},
                                                                 {DrawShadedCells, each.shaded},
                                                                 {DrawThreeRules, each.three_rules},
                                                                 {DrawText, each.text},
                                                                 {DrawTypedRules, each.typed_rules}};
    for (size_t i = 0; i < std::size(pages); ++i) {
      SCOPED_TRACE(std::string(each.row) + " on page " + std::to_string(i));
      // Every pair of row and page gets a new page and attempt, so no view computed for one
      // verdict is carried over to the next.
      test::TestPage page;
      pages[i].first(page);
      TrySection test(page);
      const auto row = std::ranges::find(GeneratorRows(), std::string_view(each.row), &GeneratorRow::name);
      EXPECT_EQ(row->worth_trying(test.attempt), pages[i].second);
    }
  }
}

// ---- Lists of layers

TEST(RecipeLayers, AreOrderedByWhatWasPaintedFirstAndByRow) {
  test::TestPage page;
  for (int i = 0; i < 12; ++i) page.Text("x", {.x = 10.0f * i, .y = 50});
  TrySection test(page);
  const ElementSpan all = test.attempt.elements();
  // Makes a layer of the elements with these indices. A row of -1 leaves the attribute off, which
  // gives the sort by rows a layer without one.
  const auto layer = [&](std::initializer_list<int> indices, int row = -1) {
    LayerRef made = MakeCounted<CJXQDFLR_SectRecipeLayer>(test.recipe.Get());
    ElementList members;
    for (const int index : indices) members.push_back(all[index]);
    made->CollectIndexRanges(members);
    if (row >= 0) made->attributes.SetAttr(attr::kRowColSpan, {.rows = {row, row + 1}});
    return made;
  };

  // The names give the exclusive end of the first range: indices 0 to 4 run to 5, and 0 to 6 run
  // to 7.
  const LayerRef to_5 = layer({0, 1, 2, 3, 4}), to_5_and_9 = layer({0, 1, 2, 3, 4, 9}),
                 to_7 = layer({0, 1, 2, 3, 4, 5, 6});
  const LayerRef at_2 = layer({2}), nothing = layer({});
  LayerList layers{nothing, at_2, to_7, to_5_and_9, to_5};
  SortLayersByIndexRanges(layers);
  // Three layers start at 0, and the end of the first range orders them, 5 before 7. Of the two
  // that end at 5, the one with a further range comes second. The layer without elements goes
  // last.
  EXPECT_EQ(layers, (LayerList{to_5, to_5_and_9, to_7, at_2, nothing}));

  const LayerRef row_2 = layer({0}, 2), row_0 = layer({5}, 0), also_row_0 = layer({3}, 0),
                 no_row = layer({1});
  layers = {row_2, no_row, row_0, also_row_0};
  SortLayersByFirstRow(layers);
  // Two layers share row 0, and the one that starts at index 3 goes before that at 5. The layer
  // without a row comes after all that have one.
  EXPECT_EQ(layers, (LayerList{also_row_0, row_0, row_2, no_row}));

  test.recipe->layers = {at_2};
  AttachLayersToRecipe(*test.recipe, layers, /*sort_first=*/true);
  // The recipe held at_2 before, and it is gone: the attached layers replace what was there. They
  // are sorted by first index, 0, 1, 3 and 5, whatever their rows, and the list passed in is left
  // empty.
  EXPECT_EQ(test.recipe->layers, (LayerList{row_2, no_row, also_row_0, row_0}));
  EXPECT_TRUE(layers.empty());
}

TEST(RecipeLayers, ContainerKeepsElementsAndMeasuresThemOnce) {
  test::TestPage page;
  page.Box({10, 20, 10, 20});
  page.Box({30, 40, 10, 20});
  TrySection test(page);
  const ElementSpan all = test.attempt.elements();
  const LayerRef left = MakeCounted<CJXQDFLR_SectRecipeLayer>(test.recipe.Get());
  const LayerRef right = MakeCounted<CJXQDFLR_SectRecipeLayer>(test.recipe.Get());
  CJXQDFLR_RecipeLayerContainer container;
  container.SetElements(left, {all[0]});
  container.SetElements(right, {all[1]});
  // The box is asked for before the layers are combined, so that a stored measurement exists which
  // the combination has to renew. If it stayed, the later check would still see 20 and not 40.
  EXPECT_EQ(container.GetBBox(left).right, 20);
  container.Combine(left, right);
  // The right layer is removed after its element has gone over to the left one, which must keep
  // it.
  container.Remove(right);
  EXPECT_EQ(container.GetBBox(left).right, 40);
  // The removed layer is named first and adds nothing; both elements come from the left layer,
  // each once.
  EXPECT_EQ(container.CollectElements({right, left}), (ElementList{all[0], all[1]}));
}

}  // namespace
}  // namespace layout
