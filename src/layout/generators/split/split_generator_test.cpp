/*
 * Tests the search for the band on small pictures written as rows of letters, and the whole cut on
 * a drawn page. In the pictures a callback answers for the elements, so the result hangs on the
 * picture and on that answer alone. The last test calls Run on a section and counts the elements
 * of each layer.
 */
#include "layout/generators/split/split_generator.h"

#include <gtest/gtest.h>

#include "layout/elements/tree/tree_edit.h"
#include "layout/generators/split/band_search.h"
#include "testing/test_page.h"
#include "testing/test_picture.h"

namespace layout {
namespace {

using Band = std::optional<CJXQDFLR_IntRange>;

// Repeats each row as often as its count says, so the ends of a band can be checked by adding up
// the counts.
test::PictureRows Rows(std::initializer_list<std::pair<int, std::string>> blocks) {
  test::PictureRows rows;
  for (const auto& [count, row] : blocks) rows.insert(rows.end(), count, row);
  return rows;
}

TEST(Split, FindsTheRowsOfTwoColumns) {
  struct Case {
    const char* what;
    test::PictureRows picture;
    Band band;
  };
  // An empty band means that none may be found. In the first case the rule takes rows 4 to 15 and
  // the blank rows around it widen the band to 2 up to 18, the end not included.
  const Case cases[] = {
      {"along a rule, with the blank around it up to a blank row",
       Rows({{2, "TTTTTTTTTTTT"},
             {2, "............"},
             {12, "TTTT..#.TTTT"},
             {2, "............"},
             {2, "TTTTTTTTTTTT"}}),
       Band({2, 18})},
      {"a rule from edge to edge", Rows({{12, "TTTT..#.TTTT"}}), {}},
      {"a rule that is too short",
       Rows({{8, "TTTTTTTTTTTT"}, {10, "TTTT..#.TTTT"}, {2, "TTTTTTTTTTTT"}}),
       {}},
      {"a bar, which is thicker than a rule",
       Rows({{2, "TTTTTTTTTTTT"}, {2, "............"}, {16, "TTTT####TTTT"}}),
       {}},
      {"along a gap, from the blank row under the heading",
       Rows({{2, "TTTTTTTTTTTTTTTTTTTTTTTT"},
             {2, "........................"},
             {16, "TTTTTTTTT......TTTTTTTTT"}}),
       Band({2, 20})},
      {"a gap with little text on one side",
       Rows({{2, "TTTTTTTTTTTTTTTTTTTTTTTT"},
             {2, "........................"},
             {3, "TTTTTTTTT......TTTTTTTTT"},
             {13, "TTTTTTTTT..............."}}),
       {}},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    const LayerBitmap picture = test::KeyPicture(each.picture);
    EXPECT_EQ(FindSplitRows(*picture, [](const PixelRect&) { return false; }), each.band);
  }
}

TEST(Split, ANarrowGapThatContentCoversIsNone) {
  const LayerBitmap picture =
      test::KeyPicture(Rows({{2, "TTTTTTTTTTTT"}, {2, "............"}, {16, "TTTTT..TTTTT"}}));
  EXPECT_TRUE(FindSplitRows(*picture, [](const PixelRect&) { return false; }));
  // The gap is columns 5 and 6, and rows 2 to 19 with the blank ones on top: 2 wide and 18 high.
  // The comparison thus also checks which rectangle the search asks about.
  EXPECT_FALSE(FindSplitRows(*picture, [](const PixelRect& gap) { return gap == PixelRect{5, 2, 2, 18}; }));
}

TEST(Split, FindsTheColumnsOfAFigure) {
  const LayerBitmap picture = test::KeyPicture(
      Rows({{3, "TT.T............T.TT"}, {6, "TT.GGGGGGGGGGGGGG.TT"}, {3, "TT.T............T.TT"}}));
  // The figure itself fills columns 3 to 16. The band takes in the blank column on either side,
  // and with the figure the text above and below it.
  EXPECT_EQ(FindSplitColumns(*picture), Band({2, 18}));
}

// A heading, two columns with a rule between them, and a line under both.
TEST(Split, APageWithARuleBetweenItsColumnsFallsIntoThreeBands) {
  test::TestPage page(400, 400);
  page.Text("A heading that stands over both of the columns here", {.x = 30, .y = 370});
  // Ends below the heading at 370 and above the foot at 30, so it marks the height of the columns
  // only.
  page.Line({200, 60}, {200, 340});
  for (int y = 60; y < 340; y += 12) {
    page.Text("words of the column", {.x = 40, .y = static_cast<float>(y)});
    page.Text("words of the column", {.x = 240, .y = static_cast<float>(y)});
  }
  page.Text("A line of text that stands under both of the columns", {.x = 30, .y = 30});

  CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
  const RecipeRef recipe = MakeSectionRecipe(section);
  LayerList candidates;
  Attempt attempt(section, *recipe, candidates);
  ASSERT_TRUE(CJXQDFLR_SplitGenerator::Run(attempt));
  std::vector<size_t> sizes;
  for (const LayerRef& layer : recipe->layers) sizes.push_back(layer->elements.size());
  // The middle layer holds all but the heading and the foot, the rule between the columns
  // included.
  EXPECT_EQ(sizes, (std::vector<size_t>{1, page.Elements().size() - 2, 1}));
  EXPECT_EQ(recipe->contents_kind, ContentsKind::kStacked);
}

}  // namespace
}  // namespace layout
