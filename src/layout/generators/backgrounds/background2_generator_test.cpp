/*
 * Runs single ground generators on small drawn pages and counts the layers that each puts into a
 * fresh recipe. `TryOn` wraps the page's elements in a group section, calls the generator and
 * sorts the layers into settled and open ones. Each table of cases starts from an arrangement that
 * is accepted and changes one thing at a time, so that a refusal points to that one condition. An
 * empty outcome stands for a refusal.
 */
#include "layout/generators/backgrounds/background2_generator.h"

#include <gtest/gtest.h>

#include "layout/elements/region_elements.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/test_page.h"

namespace layout {
namespace {

using namespace CJXQDFLR_Background2Generator;

struct Outcome {
  size_t settled = 0, open = 0;  // layers
  bool operator==(const Outcome&) const = default;
};

Outcome TryOn(CJXQDFLR_StructureElement& section, bool (*generator)(Attempt&)) {
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  const bool found = generator(attempt);
  // A generator must return true exactly when it has added layers; a success without layers, or
  // layers left behind by a refusal, would mislead the caller.
  EXPECT_EQ(found, !recipe->layers.empty());
  Outcome outcome;
  // A layer with `keep` set counts as open, to be recognised further; the others are settled.
  for (const LayerRef& layer : recipe->layers) ++(layer->keep ? outcome.open : outcome.settled);
  return outcome;
}

Outcome TryOn(test::TestPage& page, bool (*generator)(Attempt&)) {
  return TryOn(NewLeaf(page.context(), StructureType::kGroup, page.Elements()), generator);
}

// `gap` between two columns of text in a frame of rules, of which the left one is `missing` units short.
void DrawPanel(test::TestPage& page, float gap, float missing = 0, bool text_between = false) {
  page.Line({20, 20 + missing}, {20, 180});
  // The order of the calls is the painting order: this word comes after the left rule and before
  // the right one, so the four rules are no longer painted in one go.
  if (text_between) page.Text("x", {.x = 60, .y = 100});
  page.Line({180, 20}, {180, 180});
  page.Line({20, 20}, {180, 20});
  page.Line({20, 180}, {180, 180});
  page.Text("left", {.x = 40, .y = 100});
  // The left text starts at 40 and is taken to be 24 wide, so a gap of 30 puts the right one at
  // 94, and a gap of 2 at 66.
  page.Text("right", {.x = 40 + 24 + gap, .y = 100});
}

TEST(Grounds, FourRulesAroundPartsThatStandApartAreAPanel) {
  struct Case {
    const char* what;
    float gap, missing;
    bool text_between, is_panel;
  };
  const Case cases[] = {
      {"two columns", 30, 0, false, true},
      {"one block of text", 2, 0, false, false},
      {"a side that ends too early", 30, 8, false, false},
      {"content painted between the sides", 30, 0, true, false},
  };
  for (const Edition edition : kEditions) {
    for (const Case& each : cases) {
      SCOPED_TRACE(each.what);
      test::TestPage page(200, 200, edition);
      DrawPanel(page, each.gap, each.missing, each.text_between);
      // A panel gives four settled layers and one open layer for the content within. With 8 units
      // missing, the left rule begins at 28 while the bottom rule lies at 20, and nothing may be
      // emitted.
      EXPECT_EQ(TryOn(page, TryFrameBackground), (each.is_panel ? Outcome{4, 1} : Outcome{}));
    }
  }
}

TEST(Grounds, APlainPictureBeneathAllOtherContentIsOne) {
  struct Case {
    const char* what;
    float height;
    bool text_first, is_ground;
  };
  const Case cases[] = {
      {"high enough", 60, false, true},
      {"a mere strip", 40, false, false},
      {"painted over the text", 60, true, false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    test::TestPage page(400, 400);
    if (each.text_first) page.Text("on the picture", {.x = 60, .y = 60});
    // The text at 60 starts within the picture at either height, 50 to 110 or 50 to 90, so the
    // second case differs from the first by the picture's height alone.
    page.Image({10, 390, 50, 50 + each.height}, 0xFFEE00);
    if (!each.text_first) page.Text("on the picture", {.x = 60, .y = 60});
    page.Text("far above", {.x = 60, .y = 360});
    EXPECT_EQ(TryOn(page, TryImageBackground), (each.is_ground ? Outcome{1, 1} : Outcome{}));
  }
  // A picture with nothing on it is refused, though at 180 units it is higher than the one
  // accepted above.
  test::TestPage alone;
  alone.Image({10, 190, 10, 190}, 0xFFEE00);
  EXPECT_EQ(TryOn(alone, TryImageBackground), Outcome{});
}

TEST(Grounds, GraphicsAloneAreOneIfTheyHangTogether) {
  struct Case {
    const char* what;
    float distance;
    bool with_text, is_ground;
  };
  const Case cases[] = {
      {"two rules close to each other", 5, false, true},
      {"two rules apart", 8, false, false},
      {"a rule and a word", 5, true, false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    test::TestPage page;
    page.Box({20, 180, 100, 101});
    // The first rule ends at 101, so the distance is the clear space between the two: 5 puts the
    // second at 106, 8 at 109. The case with a word keeps the accepted distance of 5, which leaves
    // the text as the only reason to refuse.
    page.Box({20, 180, 101 + each.distance, 102 + each.distance});
    if (each.with_text) page.Text("word", {.x = 30, .y = 110});
    EXPECT_EQ(TryOn(page, TryWholeBackground), (each.is_ground ? Outcome{1, 0} : Outcome{}));
  }
}

TEST(Grounds, NamedChartsStandOnTheirOwnAndFormulasStay) {
  struct Case {
    ElementKind kind;
    Outcome full, lite;
  };
  const Case cases[] = {
      {ElementKind::kPieChart, {1, 1}, {1, 1}},
      {ElementKind::kFigure, {1, 1}, {}},
      {ElementKind::kFormula, {}, {}},
  };
  for (const Edition edition : kEditions) {
    for (const Case& each : cases) {
      test::TestPage page(200, 200, edition);
      page.Box({20, 60, 20, 60});
      page.Text("beside it", {.x = 80, .y = 40});
      ElementList elements = page.Elements();
      // The box was drawn first and so is element 0; wrapping it gives it the kind that a
      // detection step would have named, while the text beside it stays as it is.
      elements[0] = &page.context().New<CJXQDFLR_AIContentElement>(each.kind, page.context(), nullptr,
                                                                   ElementList{elements[0]});
      // A figure is split off in the full edition only, a pie chart in both, a formula in neither.
      EXPECT_EQ(TryOn(NewLeaf(page.context(), StructureType::kGroup, elements), TrySplitDetectedObjects),
                edition == Edition::Full ? each.full : each.lite);
    }
  }
}

}  // namespace
}  // namespace layout
