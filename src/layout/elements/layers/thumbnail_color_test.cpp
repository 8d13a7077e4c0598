/*
 * Renders small test pages on coarse grids and compares the key-colour picture with rows of
 * letters: T for text, # for rules, G for the rest and a dot for blank. The fixture keeps the
 * elements and the profile of the last Render, and the assertions after it read them, so a test
 * has to render before it counts records. Page space counts upwards from the bottom, while picture
 * rows count from the top. The tests without the fixture check the scaling of boxes, extreme
 * numbers and the grouping of elements by index.
 */
#include "layout/elements/layers/thumbnail_color.h"

#include <gtest/gtest.h>

#include "layout/elements/layers/element_kinds_painter.h"
#include "layout/elements/layers/section_layers.h"
#include "layout/elements/layers/thumbnail_statistics.h"
#include "testing/test_page.h"
#include "testing/test_picture.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using test::PictureRows, test::RowsOf, test::TestPage;

// The values follow the order of the fields, so all are on but `wide_tolerance`: a rule may be as
// thick as one cell, not two.
constexpr CJXQDFLR_ThumbnailOptions kAllDetail{true, false, true, true, true, true};

// Each TEST_P runs once per edition in kEditions, so an expectation holds for all of them unless
// it asks GetParam().
class Thumbnail : public testing::TestWithParam<Edition> {
 protected:
  // This makes 14 columns by 5 rows.
  static constexpr CJXQDFLR_PixelGrid kGrid{{0, 140, 0, 50}, 10};

  // Two cells in one stroked path, a word in the first, and a photo beside them.
  void DrawTableAndPhoto() {
    // The uprights at x = 3, 55 and 97 fall in columns 0, 5 and 9, the cross rules at y = 47 and 3
    // in rows 0 and 4.
    page.Path("3 3 94 44 re 55 3 m 55 47 l", {.fill = std::nullopt, .stroke = 0});
    page.Text("HHH", {.x = 21, .y = 22});
    page.Image({110, 140, 10, 40}, {"rg", "gb"});
  }
  PictureRows Render(const CJXQDFLR_ThumbnailOptions& options, const CJXQDFLR_PixelGrid& grid = kGrid) {
    const LayerBitmap bitmap = CreateLayerBitmap(grid);
    elements = page.Elements();
    // The profile is emptied first, since rendering adds to its flags and lists.
    EXPECT_TRUE(RenderThumbnailColor(*bitmap, grid, elements, options, &(profile = {})));
    return RowsOf(*bitmap);
  }
  ptrdiff_t CountRecords(size_t element) const {
    return std::ranges::count(profile.records, elements[element], &CJXQDFLR_ThumbnailColourRecord::element);
  }

  TestPage page{200, 200, GetParam()};
  ElementList elements;
  CJXQDFLR_ThumbnailColourProfile profile;
};

INSTANTIATE_TEST_SUITE_P(Editions, Thumbnail, testing::ValuesIn(kEditions));

TEST_P(Thumbnail, EveryLookTellsWordsRulingsAndPhotosApart) {
  DrawTableAndPhoto();
  const PictureRows expected = {"##########....",  //
                                "#....#...#.GGG",  //
                                "#.TT.#...#.GGG",  //
                                "#....#...#.GGG",  //
                                "##########...."};
  EXPECT_EQ(Render({}), expected);
  EXPECT_EQ(Render(kAllDetail), expected);
  EXPECT_TRUE(profile.red_seen && profile.green_seen && profile.blue_seen);
  // The four sides and the divider are recorded one by one.
  EXPECT_EQ(CountRecords(0), 5);
  CJXQDFLR_RangeList covered;
  // The table spans 3 to 97, which takes in the word, and the photo 110 to 140, so two ranges
  // remain.
  for (const CJXQDFLR_Rect& piece : profile.painted) covered.InsertRange(piece.Horizontal());
  EXPECT_EQ(covered.Count(), 2);

  const LayerBitmap bitmap = CreateLayerBitmap(kGrid);
  ASSERT_TRUE(RenderThumbnailColorPlain(*bitmap, kGrid, elements));
  EXPECT_EQ(RowsOf(*bitmap), expected);
  const RuleCrossRanges rules = PaintElementKinds(*bitmap, kGrid, elements).value();
  EXPECT_EQ(RowsOf(*bitmap), expected);
  EXPECT_EQ(std::pair(rules.tall.Count(), rules.wide.Count()), std::pair(3, 2));

  // The photo paints 3 by 3 of the 14 by 5 pixels green.
  EXPECT_FLOAT_EQ(ComputeLayerColorProfile(kGrid, elements, kGraphicChannel).value(), 9 / 70.0f);
}

TEST_P(Thumbnail, FilledFrameIsItsEdgesOnlyOnACloseLook) {
  // The even-odd fill leaves a ring one point thick. Row 2 runs through its hollow, so the close
  // look shows only the two sides there.
  page.Draw("0 0 50 30 re 1 1 48 28 re f*");
  const CJXQDFLR_PixelGrid grid{{0, 50, 0, 30}, 5};
  EXPECT_EQ(Render(kAllDetail, grid)[2], "#........#");
  EXPECT_EQ(Render({}, grid)[2], "GGGGGGGGGG");
}

TEST_P(Thumbnail, TypedRulesAndCorners) {
  page.Ideographs(u"┤", {.x = 0, .y = 20, .size = 50});
  page.Text("________", {.x = 100, .y = 25});
  const CJXQDFLR_PixelGrid grid{{-5, 200, 0, 100}, 5};
  Render(kAllDetail, grid);
  EXPECT_FALSE(profile.red_seen);

  // The character gives two strokes, the upright first, and the row of underscores one.
  const std::vector<KeyStroke> strokes = CJXQDFLR_ThumbnailColourOrigin(grid, kAllDetail).Sketch(elements);
  ASSERT_EQ(strokes.size(), 3u);
  const PixelRect whole = ClipRectToGrid(grid, BoxOf(*elements[0])).value();
  const PixelRect upright = strokes[0].box, arm = strokes[1].box;
  EXPECT_EQ(std::tuple(upright.width, upright.Rows(), arm.height, arm.x),
            std::tuple(1, whole.Rows(), 1, whole.x));
  EXPECT_NEAR(arm.Columns().end, upright.x, 1);

  // Without `text_rules` the same characters are not drawn as rules.
  Render({.detail = true}, grid);
  EXPECT_FALSE(profile.blue_seen);
}

TEST_P(Thumbnail, LiteEditionDrawsOnlySpacedTextByCharacter) {
  page.Text("HHH", {.x = 0, .y = 2});
  // Courier advances 6 points at size 10 and Tc adds 40, so the letters start at 1, 47 and 93, in
  // columns 0, 4 and 9.
  page.Draw("40 Tc BT /Courier 10 Tf 1 22 Td (HHH) Tj ET");
  EXPECT_EQ(Render(kAllDetail)[2], "T...T....T....");
  EXPECT_EQ(CountRecords(0), GetParam() == Edition::Full ? 3 : 1);
  // The plain look paints one box from the first letter to the last.
  EXPECT_EQ(Render({})[2], "TTTTTTTTTT....");
}

TEST_P(Thumbnail, RuleOfTwoPixelsMustCrossThePicture) {
  // Both boxes are two pixels thick, where length decides. This one spans all 40 columns and stays
  // a rule; the next stops at 39 and turns green.
  page.Box({0, 40, 9, 11});
  page.Box({0, 39, 19, 21});
  const PictureRows rows = Render({}, {{0, 40, 0, 30}, 1});
  EXPECT_EQ(rows[20], std::string(40, '#'));
  EXPECT_EQ(rows[10], std::string(39, 'G') + '.');
  EXPECT_TRUE(profile.thin_rule_seen);
  // Both begin at the left edge, but the green one is not passed to ReportThinRule, so only 9 to
  // 11 is listed.
  EXPECT_TRUE(profile.left_edge_rules.Equals({{9, 11}}));
  EXPECT_TRUE(profile.top_edge_rules.IsEmpty());
}

TEST_P(Thumbnail, LayersCutFromItFindTheirElementsByInk) {
  DrawTableAndPhoto();
  const ElementList all = page.Elements();
  const RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();
  recipe->canvas->grid = {{-30, 160, -20, 90}, 10};
  CJXQDFLR_ThumbnailColourOrigin thumbnail(recipe->canvas->grid);
  const TrimmedBitmap picture = thumbnail.RenderTrimmed(all);
  // The grid begins at -30 and its top is 90, so the table's corner at 3 and 47 lies in column 3
  // and row 4.
  ASSERT_EQ(picture.offset, (PixelPoint{3, 4}));
  recipe->canvas->offset = picture.offset;

  // The word lies within the box of the table, but not on its ink.
  const LayerList layers = SplitBitmapIntoConnectedLayers(*picture.bitmap);
  const ElementList expected = {all[0], all[2], all[1]};
  ASSERT_EQ(layers.size(), expected.size());
  for (size_t i = 0; i < layers.size(); ++i) {
    ElementList rest = all;
    EXPECT_EQ(thumbnail.SplitByLayer(*layers[i], rest), ElementList{expected[i]});
    EXPECT_EQ(rest.size(), 2u);
    layers[i]->SetRecipe(recipe.Get());
    // SplitByLayer has taken an element out of `rest`, so it is filled again. With the recipe set,
    // the layer must pick the same element.
    EXPECT_EQ(MoveElementsContainedInLayer(*layers[i], rest = all), ElementList{expected[i]});
  }
}

TEST_P(Thumbnail, LayerOfElementsKeepsThemWhenTheyAreCut) {
  page.Text("HHHHHH", {.x = 21, .y = 22});
  RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();
  recipe->canvas->grid = kGrid;
  // The layer's own offset counts from this one: 1 + 1 gives column 2 and row 2 in GetPixelRect.
  recipe->canvas->offset = {1, 1};
  CJXQDFLR_TextElement& text = page.TextElement(0, {0, 5});
  const LayerRef layer = CJXQDFLR_SectRecipeLayerRef::CreateForRecipe(*recipe, ElementList{&text});
  // The layer has to answer the questions below after the test has let go of its own reference.
  recipe = nullptr;

  EXPECT_TRUE(layer->ContainsElement(text.SplitOffTail(1)));
  // This piece reaches past 5, where the characters of the layer end, so sharing a part is not
  // enough.
  EXPECT_FALSE(layer->ContainsElement(page.TextElement(0, {4, 6})));
  EXPECT_EQ(std::pair(layer->offset, layer->GetPixelRect()),
            std::pair(PixelPoint{1, 1}, PixelRect{2, 2, 3, 1}));
  EXPECT_EQ(RowsOf(layer->picture()), PictureRows{"TTT"});
}

TEST(ThumbnailZoom, ScalesAboutTheCentre) {
  // With a centre of 50, a factor of 0.5 gives 25 to 75 and 2 gives -50 to 150. Zero and NaN are
  // not positive, so they halve the box too.
  for (const auto& [factor, left] : {std::pair{0.5f, 25.0f}, {0, 25}, {kNaN, 25}, {1, 0}, {2, -50}}) {
    EXPECT_EQ(ZoomRect(factor, {0, 100, 0, 0}), (CJXQDFLR_Rect{left, 100 - left, 0, 0})) << factor;
  }
}

TEST(ThumbnailLimits, OddBoxesAndGrids) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  test::TestTree tree;
  const std::vector<CJXQDFLR_Rect> odd = {{},
                                          {0, kNaN, 0, 9},
                                          {9, 0, 9, 0},
                                          {-kInfinity, kInfinity, -kInfinity, kInfinity},
                                          {-1e38f, 1e38f, 0, 1e30f}};
  ElementList elements;
  for (const CJXQDFLR_Rect& box : odd) elements.push_back(&tree.Box(box));
  const RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();

  std::vector<CJXQDFLR_PixelGrid> grids;
  for (const CJXQDFLR_Rect& box : odd) grids.push_back({box, 1});
  // A cell of 0.01 would ask for 60,000 by 80,000 pixels.
  for (const float cell : {0.0f, -1.0f, kNaN, 0.01f, 1e-30f}) grids.push_back({{0, 600, 0, 800}, cell});
  for (const CJXQDFLR_PixelGrid& grid : grids) {
    recipe->canvas->grid = grid;
    EXPECT_FALSE(CreateLayerBitmap(grid));
    EXPECT_FALSE(ComputeLayerColorProfile(grid, elements));
    EXPECT_TRUE(CreateRecipeLayersByIndexGroups(*recipe, elements).empty());
  }

  const CJXQDFLR_PixelGrid grid{{0, 2, 0, 1}, 1};
  // The empty, NaN and reversed boxes paint nothing, and a blank picture is trimmed to a single
  // pixel.
  EXPECT_EQ(RowsOf(*RenderElementsToTrimmedBitmap(grid, ElementSpan(elements).first(3)).bitmap),
            PictureRows{"."});
  EXPECT_EQ(RowsOf(*RenderElementsToTrimmedBitmap(grid, elements).bitmap), PictureRows{"GG"});

  // A heap of page-sized elements is not painted without end.
  const ElementList heap(10'000, elements.back());
  // Each one would paint 16 million pixels. They are all the same element and so draw on one
  // budget, which must end the strokes long before 10,000.
  EXPECT_LT(CJXQDFLR_ThumbnailColour({{0, 4000, 0, 4000}, 1}).Sketch(heap).size(), 1000u);
}

TEST(IndexRuns, OnlyArtifactsBridgeAGap) {
  test::TestTree tree;
  ElementList e;
  for (int i = 0; i < 7; ++i) e.push_back(&tree.Box());
  tree.Root({&tree.Leaf(StructureType::kArtifacts, {e[2], e[4]})});
  const ElementList some = {e[6], e[1], e[3], e[0]};
  // The groups go by index, but within a group the order of `some` is kept, hence e[1] before
  // e[0].
  EXPECT_EQ(GroupElementsByExactIndexRuns(some), (ElementGroups{{e[1], e[0]}, {e[3]}, {e[6]}}));
  // The artifact e[2] joins 1 and 3. Between 3 and 6 lies e[5], which is no artifact, so that gap
  // stays.
  EXPECT_EQ(GroupElementsByBridgedIndexRuns(some), (ElementGroups{{e[1], e[3], e[0]}, {e[6]}}));

  const RecipeRef recipe = MakeCounted<CJXQDFLR_SectRecipe>();
  recipe->canvas->grid = {{0, 1, 0, 1}, 1};
  LayerList layers = CreateRecipeLayersForGroups(*recipe, ElementGroups{{e[5]}, {e[0], e[1]}, {e[2], e[4]}});
  // The group of 2 and 4 skips 3 and so has no single range. It must still be last afterwards, as
  // pop_back is to remove it.
  EXPECT_FALSE(SortProjectionsBySingleRange(layers));
  layers.pop_back();
  EXPECT_TRUE(SortProjectionsBySingleRange(layers));
  EXPECT_EQ(layers.back()->elements, ElementList{e[5]});
}

}  // namespace
}  // namespace layout
