/*
 * Runs cuts over small made-up pages and compares the sections as text. Show writes the page
 * object numbers of each group, so "01 4 23" means three sections and an empty string means that
 * the cut divided nothing. The ColumnCut tests share the five elements of Boxes; the last test
 * uses a page with text and checks which texts stay in words.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/context/preparation.h"
#include "layout/columnsplit/cuts/cut_groups.h"
#include "layout/columnsplit/cuts/word_pieces.h"
#include "testing/test_page.h"
#include "testing/test_tree.h"

namespace layout::ColumnSplit {
namespace {

std::string Show(const std::optional<ElementGroups>& groups) {
  std::string text;
  for (const ElementList& group : groups.value_or(ElementGroups())) {
    if (!text.empty()) text += ' ';
    for (const CJXQDFLR_ContentElement* element : group)
      text += std::to_string(element->GetPageObjectIndex());
  }
  return text;
}

// Two by two boxes, numbered as horizontal text is read, and a rule between the rows.
struct Boxes {
  explicit Boxes(WritingDirection direction = WritingDirection::kLeftToRight)
      : region(tree.Leaf(StructureType::kGroup), direction) {
    // The boxes are top left, top right, bottom left and bottom right, numbered from 0; the rule,
    // number 4, runs across the full width.
    region.elements = {&tree.Box({0, 40, 60, 100}), &tree.Box({60, 100, 60, 100}), &tree.Box({0, 40, 0, 40}),
                       &tree.Box({60, 100, 0, 40}), &tree.Box({0, 100, 50, 50.5f})};
    region.box = BoxOf(region, region.elements);
  }

  test::TestTree tree;
  ColumnContext region;
};

TEST(ColumnCut, GivesSectionsInReadingOrder) {
  using Strips = std::vector<CutStrip>;
  constexpr auto kRow = WritingDirection::kLeftToRight, kColumn = WritingDirection::kVerticalRightToLeft;
  const CutStrip rule{{50, 50.5f}, CutStrip::Edges::kWidened};
  struct Case {
    const char* what;
    WritingDirection direction;
    Axis axis;
    Strips strips;
    const char* sections;
  };
  // In vertical text the frame's X axis runs down the page with negative values, so the rule at
  // height 50 lies in the strip from -55 to -45. With two strips, the rule gets its section from
  // the space between them.
  const Case cases[] = {
      {"bands at a rule", kRow, Axis::Y, {rule}, "01 4 23"},
      {"its centre decides about the rule", kRow, Axis::X, {{{41, 59}}}, "02 4 13"},
      {"columns of vertical text lie one below the other", kColumn, Axis::X, {{{-55, -45}}}, "01 4 23"},
      {"its lines begin on the right", kColumn, Axis::Y, {{{41, 59}}}, "13 4 02"},
      {"strips in any order", kRow, Axis::Y, {{{0, 40}}, {{60, 100}}}, "01 4 23"},
      {"all in one", kRow, Axis::X, {{{0, 100}}}, ""},
      {"no strip", kRow, Axis::X, {}, ""},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Boxes boxes(c.direction);
    ColumnCut cut;
    cut.axis = c.axis;
    cut.strips = c.strips;
    EXPECT_EQ(Show(cut.Groups(boxes.region, boxes.region.elements)), c.sections);
  }
}

TEST(ColumnCut, LiftsPageObjectsOffTheOthers) {
  Boxes boxes;
  ColumnCut cut;
  // Ranges end before their second number: the first set holds objects 1 and 4, the second object
  // 2, and 0 and 3 stay for the first section.
  cut.index_sets = {{{1, 2}, {4, 5}}, {{2, 3}}};
  EXPECT_EQ(Show(cut.Groups(boxes.region, boxes.region.elements)), "03 14 2");
  cut.index_sets = {{{0, 5}}};
  EXPECT_EQ(Show(cut.Groups(boxes.region, boxes.region.elements)), "") << "nothing is left";
}

TEST(ColumnCut, TellsWhatItCuts) {
  Boxes boxes;
  ColumnCut cut;
  cut.strips = {{{30, 50}}};
  const auto cuts = [&](CJXQDFLR_Rect box, ElementList parts = {}) {
    return cut.Cuts(boxes.region, boxes.tree.Box(box), parts);
  };
  EXPECT_TRUE(cuts({0, 100, 0, 1}));
  EXPECT_TRUE(cuts({45, 60, 0, 1}));
  EXPECT_FALSE(cuts({31, 49, 0, 1})) << "inside";
  EXPECT_FALSE(cuts({50, 60, 0, 1})) << "beside";
  // The box alone lies beside the strip; with the word at 0 to 5 the extent becomes 0 to 60 and
  // holds the strip.
  EXPECT_TRUE(cuts({50, 60, 0, 1}, {&boxes.tree.Box({0, 5, 0, 1})})) << "its words lie on both sides";
}

std::string TextsOf(ElementSpan elements) {
  std::string texts;
  for (const CJXQDFLR_ContentElement* element : elements) {
    for (const char16_t c : element->GetText()) texts += static_cast<char>(c);
    texts += '|';
  }
  return texts;
}

// Between the two calls all texts are in words; afterwards only those that the cut runs through.
TEST(TextEleSplitor, LeavesOnlyCutTextsInWords) {
  for (const Edition edition : kEditions) {
    test::TestPage page(400, 200, edition);
    page.Text("left words          right words", {.x = 10, .y = 100});
    page.Text("left only", {.x = 10, .y = 80});
    CJXQDFLR_StructureElement& section = NewLeaf(page.context(), StructureType::kGroup, page.Elements());
    const std::string whole = TextsOf(Content(section));
    ColumnContext& region = GetOrCreateColumnContext(section);
    // The pass without a cut goes first, since the cut set in the second one stays in the region.
    for (const bool is_cut : {false, true}) {
      CJXQDFLR_TextEleSplitor words(region);
      words.SplitTextElements();
      EXPECT_EQ(TextsOf(Content(section)), "left|words|right|words|left|only|");
      if (is_cut) {
        // The strip lies in the wide space of the first line and beyond the end of the second, so
        // the second is joined again.
        region.split_result.cut.emplace().strips = {{{75, 125}}};
      }
      words.RestoreTextElements();
      EXPECT_EQ(TextsOf(Content(section)), is_cut ? "left|words|right|words|left only|" : whole);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
