/*
 * Builds small trees, edits them and checks what other code relies on: boxes that follow edits,
 * the place of leading children, what retiring spares, the faults CheckTree reports, attributes
 * read by key, splitting, and line numbers. Where a result could be stored between edits, it is
 * asked for before and after each one, so that a stale value would show. Rectangles list the lower
 * and upper x, then the lower and upper y.
 */
#include "layout/elements/tree/structure_element.h"

#include <gmock/gmock.h>

#include "layout/elements/tree/attribute_reader.h"
#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/structure_split.h"
#include "layout/elements/tree/tree_walk.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;
using Rect = CJXQDFLR_Rect;
using testing::ElementsAre;

constexpr BlockOrientation kFromRight(BlockRotation::kUpright, WritingDirection::kRightToLeft);

// Each check of the root's box also fills its store, so the next one fails if an edit further down
// doesn't reach the root.
TEST(StructureElement, ItsBoxFollowsEveryEditBelowIt) {
  test::TestTree tree;
  test::BoxElement& word = tree.Box({10, 20, 10, 20});
  // The second box is all but zero. If it counted, the union would stretch to the origin.
  auto& line = tree.Leaf(kLine, {&word, &tree.Box({0, 1e-7f, 0, 0})});
  auto& section = tree.Group(kSection, {&line});
  const auto& root = tree.Root({&section});
  EXPECT_EQ(BoxOf(root), (Rect{10, 20, 10, 20}));

  word.Resize({10, 15, 10, 20});
  EXPECT_EQ(BoxOf(root), (Rect{10, 15, 10, 20}));
  // The new content sits two levels below the root and widens x from 10..15 to 10..40.
  ContentEdit(line).Append(tree.Box({30, 40, 10, 20}));
  EXPECT_EQ(BoxOf(root), (Rect{10, 40, 10, 20}));
  section.GetContents().SetLeadingChildren({&tree.Leaf(kDecoration, {&tree.Box({10, 40, 8, 9})})});
  EXPECT_EQ(BoxOf(root), (Rect{10, 40, 8, 20}));
  section.GetContents().TakeLeading();
  EXPECT_EQ(BoxOf(root), (Rect{10, 40, 10, 20}));
  // The fixed rectangle now hides the words of the line, including those at x = 40.
  line.SetRect({0, 4, 0, 2});
  EXPECT_EQ(BoxOf(root), (Rect{0, 4, 0, 2}));
  // The 4 by 2 box turns about its centre (2, 1) and becomes 2 by 4: x runs over 2 ± 1 and y over
  // 1 ± 2.
  EXPECT_EQ(BoxOf(root, ElementRectRotation{90}), (Rect{1, 3, -1, 3}));
  // The line leaves with its fixed rectangle, so nothing remains to unite.
  TakeChildren(section);
  EXPECT_TRUE(BoxOf(root).IsNull());
}

TEST(StructureContents, LeadingChildrenComeFirstAndSurviveEditsOfTheOthers) {
  test::TestTree tree;
  auto &underline = tree.Leaf(kDecoration), &first = tree.Leaf(kSpan), &second = tree.Leaf(kSpan);
  auto& line = tree.Group(kLine, {}, kFromRight);
  // Refused, as the line has no main children yet; one is enough for the same call to succeed
  // below.
  EXPECT_FALSE(line.GetContents().SetLeadingChildren({&underline}));
  ChildEdit(line).Append(second);
  ASSERT_TRUE(line.GetContents().SetLeadingChildren({&underline}));
  ChildEdit(line).InsertBefore(second, first);

  EXPECT_THAT(Children(line), ElementsAre(&underline, &first, &second));
  EXPECT_EQ(line.GetContents().CountFirst(), 1);
  EXPECT_EQ(line.GetAttr(attr::kWritingMode), WritingMode::kRightToLeft);
  EXPECT_EQ(CheckTree(line), std::nullopt);

  // The underline isn't in the new list and still stays in front. A stacked kind has no writing
  // mode, so the attribute goes, and the unset orientation is stored as the default one.
  line.GetContents().SetStructureChildren({&first}, ContentsKind::kStacked, BlockOrientation::Unset());
  EXPECT_THAT(Children(line), ElementsAre(&underline, &first));
  EXPECT_EQ(line.GetOrientation(), BlockOrientation());
  EXPECT_FALSE(line.HasAttr(attr::kWritingMode));
}

// The table gets a new owner before its old one is retired, and so survives. The notes still
// belong to the column set and are retired with it, down to their content.
TEST(TreeEdit, RetiringSparesChildrenThatHaveMovedOn) {
  test::TestTree tree;
  auto &table = tree.Leaf(kTable, {&tree.Box()}), &notes = tree.Leaf(kSection, {&tree.Box()});
  auto &columns = tree.Group(kColumnSet, {&table, &notes}), &heading = tree.Leaf(kHeading);
  auto& root = tree.Root({&heading, &columns});
  heading.SetAttr(attr::kLinkElement, {&notes, &table});

  ChildEdit(root).Replace(columns, {&table});
  Retire(columns);
  EXPECT_THAT(Children(root), ElementsAre(&heading, &table));
  EXPECT_EQ(CheckTree(root), std::nullopt);
  EXPECT_TRUE(Content(notes).front()->IsRetired());
  // The link to the retired notes reads as null but keeps its place, so the table is still found
  // at index 1.
  EXPECT_EQ(GetAttrElement(heading, attr::kLinkElement.code, 0), nullptr);
  EXPECT_EQ(GetAttrElement(heading, attr::kLinkElement.code, 1), &table);
}

TEST(CheckTree, SaysWhereTheTreeIsBroken) {
  using Break = void (*)(test::TestTree&, CJXQDFLR_StructureElement & line);
  // Each case breaks a fresh tree in one way. In the second, a new span becomes the owner of a box
  // that the line still lists. The last relies on SetChildren keeping a kind even when it refuses
  // it.
  const std::pair<Break, const char*> cases[] = {
      {[](auto&, auto& line) { ContentEdit(line).Append(*Content(line)[0]); }, "/content[1] is listed twice"},
      {[](auto& tree, auto& line) { tree.Leaf(kSpan, {Content(line)[0]}); },
       "/content[0] names another owner"},
      {[](auto&, auto& line) { Retire(line); }, " is retired"},
      {[](auto&, auto& line) { line.GetContents().SetChildren({}, ContentsKind::kFlow); },
       " holds the wrong sort of items for its kind"},
  };
  for (const auto& [do_break, fault] : cases) {
    test::TestTree tree;
    auto& line = tree.Leaf(kLine, {&tree.Box()});
    const auto& root = tree.Root({&line});
    do_break(tree, line);
    EXPECT_EQ(CheckTree(root), std::string("Page/Line[0]") + fault);
  }
}

TEST(Attributes, ReadersByKeyGetOnlyWhatIsSetAndOfTheirType) {
  AttributeMap cell;
  cell.SetAttr(attr::kRowColSpan, {.rows = {2, 5}});
  cell.GetOrCreateAttr(attr::kBorderStyle).bottom = BorderStyle::kSolid;
  cell.SetAttr(attr::kBaseline, {1, 3, 2, 4});
  // These are created without a value being given, to tell an attribute that exists with its
  // default from one that was never set.
  cell.GetOrCreateAttr(attr::kTitleLevel);
  cell.GetOrCreateAttr(attr::kColumnBlockType);
  cell.GetOrCreateAttr(attr::kDecoration);
  cell.GetOrCreateAttr(attr::kLineHeight);
  cell.GetOrCreateAttr(attr::kColor);

  constexpr int kFallback = 77;
  // The rows {2, 5} read as 2 and then 3, the difference of the two, not as 5. An index outside
  // the value, such as 2 or -1, gives the fallback, and so does a value that isn't an integer.
  const std::tuple<Code, int, int> integers[] = {
      {ToCode("rwsp"), 0, 2},         {ToCode("rwsp"), 1, 3},         {ToCode("rwsp"), 2, kFallback},
      {ToCode("clsp"), 0, kFallback}, {ToCode("rcsp"), 0, kFallback}, {ToCode("tell"), 0, -1},
      {ToCode("cbtp"), 0, kFallback}, {ToCode("blln"), 0, kFallback}, {ToCode("tell"), -1, kFallback},
  };
  for (const auto& [key, index, value] : integers) {
    EXPECT_EQ(GetAttrInt(cell, key, kFallback, index), value) << LettersOf(key) << index;
  }
  EXPECT_EQ(GetAttrEnum(cell, ToCode("bdsl"), kFallback, 0), kFallback);
  // Only the bottom border has a style, and it is found at index 1; index 0 falls back.
  EXPECT_EQ(GetAttrEnum(cell, ToCode("bdsl"), kFallback, 1), ToCode("sold"));
  EXPECT_EQ(GetAttrEnum(cell, ToCode("dert"), kFallback), kNoCode);
  // The attribute exists, but it is no colour, so the colour reader ignores it.
  EXPECT_EQ(GetAttrColor(cell, ToCode("dert"), kFallback), kFallback);
  EXPECT_EQ(GetAttrColor(cell, ToCode("colr"), kFallback), kFallback);
  // Index 1 gives the third number stored, so the reader's order isn't that of the initialiser.
  EXPECT_EQ(GetAttrFloat(cell, ToCode("blln"), kFallback, 1), 2);
  EXPECT_EQ(cell.GetAttr(attr::kLineHeight, kFallback), kFallback);
  EXPECT_EQ(cell.GetAttr(attr::kColumnBlockType, kFallback), 1);
}

TEST(StructureSplit, EachHalfTakesTheDirectionOfItsLinesAndKeepsItsPlace) {
  test::TestTree tree;
  auto& paragraph = tree.Group(kParagraph, {&tree.Group(kLine), &tree.Group(kLine, {}, kFromRight)});
  paragraph.SetAttr(attr::kLineAlignment, LineAlignment::kStart);
  paragraph.SetAttr(attr::kDropCap, 1);

  // With two children, index 2 would leave the tail empty. The refusal comes before anything is
  // taken, so the next call still finds both lines.
  EXPECT_EQ(SplitStructureElementAt(paragraph, 2), nullptr);
  const CJXQDFLR_StructureElement& tail = *SplitStructureElementAt(paragraph, 1);
  EXPECT_EQ(paragraph.GetOrientation(), BlockOrientation());
  EXPECT_EQ(paragraph.GetAttr(attr::kLineAlignment), LineAlignment::kStart);
  EXPECT_EQ(tail.GetOrientation(), kFromRight);
  // The tail turned to right-to-left, so its start became its end. The first half kept its
  // direction and therefore its alignment.
  EXPECT_EQ(tail.GetAttr(attr::kLineAlignment), LineAlignment::kEnd);
  EXPECT_FALSE(tail.HasAttr(attr::kDropCap));
}

TEST(StructureSplit, BlocksAreReadAsMostOfTheirLines) {
  // Of five lines, two from the right are too few (4 > 5 fails) and three are enough (6 > 5).
  for (const int from_right : {2, 3}) {
    test::TestTree tree;
    StructureList lines;
    for (int i = 0; i < 5; ++i)
      lines.push_back(&tree.Group(kLine, {}, i < from_right ? kFromRight : BlockOrientation()));
    auto& paragraph = tree.Group(kParagraph, lines);
    EXPECT_EQ(ReconcileInlineDirection(paragraph), from_right == 3);
  }
}

// The group is itself a line, so the one nested in it gets no number: the counted lines are first
// 0, the group 1 and last 2.
TEST(PageLines, AreCountedAnewAfterAnEdit) {
  test::TestTree tree;
  auto &first = tree.Leaf(kLine), &inner = tree.Leaf(kLine), &last = tree.Leaf(kLine);
  auto& section = tree.Group(kSection, {&first, &tree.Group(kLine, {&inner})});
  tree.Root({&section, &tree.Group(kSection, {&last})});
  EXPECT_EQ(LineNumber(last), 2);
  EXPECT_EQ(LineNumber(inner), std::nullopt);
  ChildEdit(section).Remove(first);
  EXPECT_EQ(LineNumber(last), 1);
  EXPECT_EQ(LineNumber(first), std::nullopt);
}

}  // namespace
}  // namespace layout
