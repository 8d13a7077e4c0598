/*
 * Tests the edits and the searches on small trees built by hand. The editing tests change a line
 * or a figure, then compare its lists, and some let CheckTree look over the result. The walking
 * tests put many questions to one tree, where the order of the boxes matters: they count as page
 * objects 0, 1, 2 and so on as they are made. The last test changes attributes between its
 * questions, so its checks depend on their order.
 */
#include "layout/elements/tree/tree_edit.h"

#include <gmock/gmock.h>

#include "layout/elements/region_elements.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/section_neighbours.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;
using testing::ElementsAre;
using testing::IsEmpty;

TEST(TreeEdit, ChangesTheListOfALineWhenTheScopeEnds) {
  test::TestTree tree;
  auto &a = tree.Box(), &b = tree.Box(), &c = tree.Box(), &stranger = tree.Box();
  auto& line = tree.Leaf(kLine, {&a, &b});
  {
    ContentEdit content(line);
    // The second call runs only because the first returns false, so both are tried.
    EXPECT_FALSE(content.Remove(stranger) || content.Replace(stranger, {&c}));
    // The list goes from {a, b} to {a, c, b}, then {a, stranger, c, b}, then {a, stranger, c}.
    // Each step needs the one before it.
    EXPECT_TRUE(content.InsertAfter(a, c) && content.Replace(c, {&stranger, &c}) && content.Remove(b));
    EXPECT_THAT(Content(line), ElementsAre(&a, &b));
  }
  EXPECT_THAT(Content(line), ElementsAre(&a, &stranger, &c));
  EXPECT_EQ(CheckTree(line), std::nullopt);
}

TEST(TreeEdit, MovesChildrenBetweenTheTwoLists) {
  test::TestTree tree;
  auto &word = tree.Leaf(kSpan), &rule = tree.Leaf(kSpan), &other = tree.Leaf(kSpan);
  auto& line = tree.Group(kLine, {&word, &rule});
  // One child is in neither list, the other is in the main one only. Both calls must leave the
  // line as it is.
  EXPECT_FALSE(MoveChildToHead(line, other));
  EXPECT_FALSE(MoveHeadChildToMain(line, word));

  // Each move appends, so the leading order is that of the calls, not the {word, rule} of the main
  // list.
  EXPECT_TRUE(MoveChildToHead(line, rule) && MoveChildToHead(line, word));
  EXPECT_THAT(LeadingChildren(line), ElementsAre(&rule, &word));
  EXPECT_THAT(MainChildren(line), IsEmpty());
  // An emptied line still holds structure children by its kind and has not become a leaf.
  EXPECT_EQ(line.GetContentsKind(), ContentsKind::kFlow);

  // Set by hand, to show that the way back to the main list takes it off.
  word.SetAttr(attr::kDecoration, Decoration::kUnderline);
  // The word goes first, so the main list is filled again before the last leading child leaves.
  EXPECT_TRUE(MoveHeadChildToMain(line, word) && RemoveHeadStructureElement(line, rule));
  EXPECT_FALSE(word.HasAttr(attr::kDecoration));
  EXPECT_THAT(Children(line), ElementsAre(&word));
  EXPECT_EQ(CheckTree(line), std::nullopt);
}

TEST(TreeEdit, APieceOfTextComesBesideThatWhichItBelongsTo) {
  test::TestTree tree;
  auto &a = tree.Box(), &b = tree.Box(), &c = tree.Box();
  auto &line = tree.Leaf(kLine, {&a, &b}), &section = tree.Group(kSection, {&line});
  // The section holds the line, not the boxes, so `a` is not found there.
  EXPECT_FALSE(InsertContentElementByCharOrder(section, a, c));
  // The new box does not begin before `a`, so it comes directly behind it and not at the end of
  // the line.
  EXPECT_TRUE(InsertContentElementByCharOrder(line, a, c));
  EXPECT_THAT(Content(line), ElementsAre(&a, &c, &b));
}

TEST(TreeEdit, ADetectedFigureBecomesOneElement) {
  for (const Edition edition : kEditions) {
    CJXQDFLR_RecognizeOptions options;
    options.version = edition;
    test::TestTree tree(options);
    auto &axis = tree.Box(), &label = tree.Box();
    auto &caption = tree.Leaf(kLine, {&label}), &drawing = tree.Leaf(kGroup, {&axis});
    auto &chart = tree.Group(kFigure, {&drawing, &caption}), &note = tree.Leaf(kDecoration, {&tree.Box()});
    auto& root = tree.Root({&chart, &note});
    note.SetAttr(attr::kDecoration, Decoration::kFootNote);
    // A figure that names no region is refused. It must stay whole, since the same figure is
    // converted below.
    EXPECT_EQ(ConvertToAIContentElement(chart), nullptr);

    chart.SetAttr(attr::kDecoration, Decoration::kAxisChart);
    const CJXQDFLR_AIContentElement* region = ConvertToAIContentElement(chart);
    ASSERT_TRUE(region);
    EXPECT_EQ(region->GetKind(), ElementKind::kAxisChart);
    EXPECT_EQ(region->GetOwner(), &root);
    // The content of both leaves in one list, in the order of the leaves: the drawing, then the
    // caption.
    EXPECT_THAT(region->children(), ElementsAre(&axis, &label));
    EXPECT_TRUE(chart.IsRetired());
    // Only the structure around the content is retired.
    EXPECT_FALSE(label.IsRetired());
    // A footnote is a decoration, and its row in the table holds for the full edition only.
    EXPECT_EQ(ConvertToAIContentElement(note) != nullptr, edition == Edition::Full);
  }
}

TEST(TreeWalk, CollectsWithOrWithoutDecorations) {
  test::TestTree tree;
  auto &rule = tree.Box(), &word = tree.Box(), &sum = tree.Box();
  auto& underline = tree.Leaf(kDecoration, {&rule});
  auto &span = tree.Leaf(kSpan, {&word}), &formula = tree.Leaf(kFormula, {&sum});
  auto &line = tree.Group(kLine, {&span, &formula}), &section = tree.Group(kSection, {&line});
  line.GetContents().SetLeadingChildren({&underline});

  // The underline leads the line, so its box comes before the word.
  EXPECT_THAT(GetContentElementsDeep(section), ElementsAre(&rule, &word, &sum));
  EXPECT_THAT(CollectChildContentElementsFrom(section), ElementsAre(&word, &sum));
  // The formula is a direct child of the line, so its box drops out.
  EXPECT_THAT(CollectChildContentElementsNoForm(line, Formulas::kLeftOut), ElementsAre(&word));
  EXPECT_EQ(GetFirstLeafContentElement(section), &rule);
  EXPECT_EQ(FindTextBlockAround(span), &section);
  // The tree has no root yet, so the top of it is the section.
  EXPECT_EQ(GetRootStructureElement(span), nullptr);
  tree.Root({&section});
  EXPECT_EQ(GetRootStructureElement(span), tree.context().result_root);
}

TEST(TreeWalk, KnowsWhetherOnlyArtifactsWerePaintedBetween) {
  test::TestTree tree;
  ElementList painted;
  for (int i = 0; i < 8; ++i) painted.push_back(&tree.Box());
  auto& text = tree.Leaf(kLine, {painted[0], painted[3], painted[7]});
  tree.Root({&text, &tree.Leaf(kArtifacts, {painted[1], painted[2], painted[5]})});
  CJXQDFLR_RecognizeContext& context = tree.context();

  // Between 0 and 3 lie 1 and 2, both set aside. The order of the two arguments does not matter.
  EXPECT_TRUE(SpanCoveredByContent(context, 3, 0));
  // Nothing lies between neighbours, which counts as covered.
  EXPECT_TRUE(SpanCoveredByContent(context, 6, 7));
  // Of 4, 5 and 6 only 5 has been set aside.
  EXPECT_FALSE(SpanCoveredByContent(context, 3, 7));
  EXPECT_FALSE(SpanCoveredByContent(context, -1, 0));
  // The ranges exclude their ends, so the gaps are 1 to 2 and 5, all set aside.
  EXPECT_TRUE(GapsCoveredByContent(context, {{0, 1}, {3, 5}, {6, 7}}));
  // The text has 0, 3 and 7. The gap from 4 to 6 fails.
  EXPECT_FALSE(GapsCoveredByContent(context, CollectContentIndexRangesDeep(text)));
  EXPECT_FALSE(GapsCoveredByContent(context, {}));
}

//  +-----------+-----+
//  | a         |     |
//  +-----+-----+  d  |
//  | b   | c   |     |
//  +-----+-----+-----+
TEST(SectionNeighbours, AreFoundThroughAllColumnsAround) {
  test::TestTree tree;
  auto &a = tree.Leaf(kSection), &b = tree.Leaf(kSection), &c = tree.Leaf(kSection), &d = tree.Leaf(kSection);
  auto &lower = tree.Group(kGroup, {&b, &c}), &left = tree.Group(kGroup, {&a, &lower});
  auto& page = tree.Group(kGroup, {&left, &d});
  for (auto* section : {&lower, &left, &page}) section->SetAttr(attr::kLRMode, LRMode::kColumn);

  // `b` is the first in its group, so the search has to climb one level to reach `a`.
  EXPECT_EQ(FindAdjacentColumnSection(b, Neighbour::kPrevious), &a);
  // `c` is the last in `lower`, and `lower` the last in `left`, so this one climbs two levels.
  EXPECT_EQ(FindAdjacentColumnSection(c, Neighbour::kNext), &d);
  EXPECT_EQ(FindAdjacentColumnSection(d, Neighbour::kNext), nullptr);
  // One level on the way that is not in column mode is enough to end the climb.
  left.SetAttr(attr::kLRMode, LRMode::kOther);
  EXPECT_EQ(FindAdjacentColumnSection(c, Neighbour::kNext), nullptr);

  // Spans rows only, so it counts as spanned and yet has no column span.
  d.SetAttr(attr::kRowColSpan, {.rows = {1, 2}});
  EXPECT_TRUE(IsSpannedColumnSection(d) && HasNoColumnSpan(d));
  EXPECT_FALSE(IsSpannedColumnSection(c));
}

}  // namespace
}  // namespace layout
