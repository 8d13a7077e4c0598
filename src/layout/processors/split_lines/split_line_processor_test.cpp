/*
 * Runs the split step on a line of three words with one drawing, for each kind of drawing and both
 * editions. Every case builds a small tree by hand, drives the step through its pauses until it
 * ends, checks that the tree is sound, and then looks at whether the section became a group.
 */
#include "layout/processors/split_lines/split_line_processor.h"

#include "layout/elements/tree/check_tree.h"
#include "layout/elements/tree/tree_edit.h"
#include "testing/test_line.h"

namespace layout {
namespace {

// Asks for a pause at every opportunity, so the step has to resume from its saved state.
class AlwaysPause final : public IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

// Each letter of "ONE TWO THREE" is 6 wide: TWO stands from 34 to 52, its capitals from 50 to 56. The drawing
// decorates the line without a colour of its own.
TEST(SplitLineProcessor, TakesOutWhatIsNoPartOfTheText) {
  const struct {
    const char* what;
    const char* drawing;
    bool is_apart;
  } cases[] = {
      {"an underline", "0.5 w 34 48 m 52 48 l S", false},
      {"a stroke through a word", "0.5 w 34 53 m 52 53 l S", false},
      {"a scribble over a word", "0.5 w 35 50 m 40 56 l 43 51 l 47 55 l 51 55 l S", false},
      {"a box around a word", "31 47 24 12 re S", true},
      {"a ring around a word",
       "0.7 w 30 53 m 30 57.4 35.8 61 43 61 c 50.2 61 56 57.4 56 53 c 56 48.6 50.2 45 43 45 c "
       "35.8 45 30 48.6 30 53 c s",
       true},
      {"a panel under a word", "1 0 0 rg 30 46 26 14 re f", true},
      {"a rule above the line", "0.5 w 34 62 m 52 62 l S", true},
  };
  // The box from 31 to 55 leaves 3 on either side of TWO and so encloses it. The rule at 62 lies
  // above the capitals, which end at 56, covers no word and is judged by its position.
  for (const auto& c : cases) {
    for (const Edition edition : {Edition::Full, Edition::Lite}) {
      SCOPED_TRACE(c.what);
      test::TestPage page(200, 200, edition);
      // Drawn before the words, so it is element 0 below and the words are elements 1 to 3.
      page.Draw(c.drawing);
      for (const auto& [word, x] : {std::pair("ONE", 10), {"TWO", 34}, {"THREE", 58}})
        page.Text(word, {.x = static_cast<float>(x), .y = 50});
      StructureList words;
      for (size_t i = 1; i < 4; ++i) {
        words.push_back(
            &NewLeaf(page.context(), StructureType::kSpan, {&page.Element(i)}, ContentsKind::kTextRun));
      }
      CJXQDFLR_StructureElement& line =
          NewGroup(page.context(), StructureType::kLine, words, ContentsKind::kFlow);
      CJXQDFLR_StructureElement& mark =
          NewLeaf(page.context(), StructureType::kDecoration, {&page.Element(0)});
      // Solid and without a colour, the mark gets past the earlier checks and is decided by
      // KeepDecorationInLine.
      mark.SetAttr(attr::kDecoration, Decoration::kSolid);
      line.GetContents().SetLeadingChildren({&mark});
      CJXQDFLR_StructureElement& section =
          NewGroup(page.context(), StructureType::kSection, {&line}, ContentsKind::kFlow);
      CJXQDFLR_StructureElement& root = NewGroup(page.context(), StructureType::kRoot, {&section});
      // The step starts its search from here and would find nothing without it.
      page.context().result_root = &root;

      CJXQDFLR_SplitLineProcessor step;
      AlwaysPause pause;
      step.Start(ContextRef(&page.context()));
      Status status = kToBeContinued;
      // Ten calls are the limit, so a step that never finishes fails the test instead of hanging
      // it.
      for (int calls = 0; status == kToBeContinued && calls < 10; ++calls) status = step.Continue(&pause);
      EXPECT_EQ(status, kFinished);
      EXPECT_EQ(CheckTree(root), std::nullopt);

      EXPECT_EQ(section.Is(StructureType::kGroup), c.is_apart);
      EXPECT_EQ(LeadingChildren(line).empty(), c.is_apart);
      if (!c.is_apart) continue;
      // Must stop the test on failure, because the second child is accessed next.
      ASSERT_EQ(Children(section).size(), 2u);
      // The old line and the new one know each other.
      const CJXQDFLR_StructureElement* drawings = Children(*Children(section)[1])[0];
      EXPECT_EQ(line.GetAttr(attr::kSplitLineRef).Get(), drawings);
      EXPECT_EQ(drawings->GetAttr(attr::kSplitLineRef).Get(), &line);
      EXPECT_EQ(mark.GetOwner(), drawings);
    }
  }
}

}  // namespace
}  // namespace layout
