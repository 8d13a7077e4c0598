/*
 * Checks how steps, pipelines and walks over the tree behave when they are paused, stopped or
 * refused. Most tests use tiny steps that add a letter to a log for what they do, so one string
 * shows both the order and any repetition. The log belongs to the job's context, and a new tree
 * therefore begins with an empty one. The last two tests look at a user's task that edits the tree
 * and at the start of a page job.
 */
#include "layout/steps/processor.h"

#include <gmock/gmock.h>

#include <string>

#include "layout/framework/observer.h"
#include "layout/job/page_context.h"
#include "layout/job/pipelines.h"
#include "layout/job/user_task.h"
#include "layout/steps/section_walk.h"
#include "layout/steps/tree_passes.h"
#include "testing/test_document.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

using enum StructureType;

// What the steps of a job have done, a letter each.
struct Log : std::string {};

std::string& LogOf(CJXQDFLR_RecognizeContext& context) { return context.PerJob<Log>(); }

struct PausingCallback : IJXQDFLR_CallBack {
  bool NeedToPauseNow() override { return true; }
};

// Returns the final status and the number of pauses.
std::pair<Status, int> RunToTheEnd(CJXQDFLR_Processor& processor, IJXQDFLR_CallBack* callback) {
  for (int pauses = 0;; ++pauses) {
    if (const Status status = processor.Continue(callback); status != kToBeContinued) return {status, pauses};
  }
}

// Logs "a" and then "123"; the third stage decides what follows. kDone leads to another "123",
// while kSkipRest and kFailed both end the log at "a123", the one as finished and the other as a
// failure.
template <StageResult kThirdStage>
class StagedStep final : public Step<> {
  Status Run(IJXQDFLR_CallBack* callback) override {
    std::string& log = LogOf(context());
    // Made anew each time the step is resumed. Only the cursor remembers how far the items have
    // been taken.
    std::string_view items = "123";
    const auto take = [&](char item) { log += item; };
    return RunStages(state_->cursor,
                     {[&] { log += 'a'; }, [&] { return ForEachItem(state_->cursor, items, take); },
                      [] { return kThirdStage; }, [&] { return ForEachItem(state_->cursor, items, take); }},
                     callback);
  }
};

constexpr PipelineStep kWhole{"whole", Make<StagedStep<kDone>>};
constexpr PipelineStep kShort{"short", Make<StagedStep<kSkipRest>>};
constexpr PipelineStep kFailing{"failing", Make<StagedStep<kFailed>>};

TEST(Pipeline, DoesEverythingOnceHoweverOftenItPauses) {
  struct Case {
    std::vector<PipelineStep> steps;
    Status status;
    const char* log;
    int pauses;
  };
  // In the first case the short step leaves "a123" and the whole one adds "a123123". In the second
  // the failure keeps the whole step from running, so nothing follows.
  const Case cases[] = {
      {{kShort, kWhole}, kFinished, "a123a123123", 11},
      {{kFailing, kWhole}, kFailure, "a123", 4},
      {{}, kFailure, "", 0},
  };
  PausingCallback pausing;
  for (const Case& c : cases) {
    // The same log is expected with and without pauses: a pause may neither repeat nor lose a
    // letter.
    for (IJXQDFLR_CallBack* callback : std::initializer_list<IJXQDFLR_CallBack*>{nullptr, &pausing}) {
      const test::TestTree tree;
      CJXQDFLR_TreeBuildProcessor pipeline(c.steps);
      pipeline.Start(tree.context_ref());
      EXPECT_EQ(RunToTheEnd(pipeline, callback), std::pair(c.status, callback ? c.pauses : 0));
      // One call too many. It must repeat the status, and the log compared next shows that it did
      // no further work.
      EXPECT_EQ(pipeline.Continue(callback), c.status);
      EXPECT_EQ(LogOf(tree.context()), c.log);
    }
  }
}

TEST(Pipeline, AnObserverCanEndItAfterAStep) {
  struct StopAfterShort : RecognitionObserver {
    bool StepFinished(std::string_view step, CJXQDFLR_RecognizeContext&) override { return step != "short"; }
  } observer;
  const test::TestTree tree;
  tree.context().options.observer = &observer;
  // If the failing step were still run, the pipeline would answer with a failure; that it finishes
  // shows the observer's refusal took effect.
  const PipelineStep steps[] = {kShort, kFailing};
  CJXQDFLR_TreeBuildProcessor pipeline(steps);
  pipeline.Start(tree.context_ref());
  EXPECT_EQ(pipeline.Continue(nullptr), kFinished);
}

// Sections are told apart by a letter in their outline level.
CJXQDFLR_StructureElement& Section(test::TestTree& tree, char name, StructureList children = {}) {
  CJXQDFLR_StructureElement& section = tree.Group(kSection, std::move(children));
  section.SetOutlineLevel(name);
  return section;
}

// Notes its section after a pause. In section N it makes a new one; in R it retires the first child.
class NotingStep final : public Step<CJXQDFLR_ElementAggregateProcessorState> {
  Status Run(IJXQDFLR_CallBack* callback) override {
    // The empty first stage gives the callback a chance to pause before the section is noted.
    return RunStages(state_->cursor, {[] {}, [&] { Note(*state_->element); }}, callback);
  }

  void Note(CJXQDFLR_StructureElement& section) {
    const char name = static_cast<char>(section.GetOutlineLevel());
    LogOf(context()) += name;
    // The walk has not yet come to this child, and must not visit it once it is retired.
    if (name == 'R') Retire(*TakeChildren(section).front());
    if (name != 'N') return;
    CJXQDFLR_StructureElement& made = NewStructure(context(), kSection);
    made.SetOutlineLevel('n');
    ChildEdit(section).Append(made);
  }
};

std::string WalkSections(test::TestTree& tree) {
  PausingCallback pausing;
  CJXQDFLR_SectionReverseProcessor<NotingStep> walk;
  walk.Start(tree.context_ref());
  EXPECT_EQ(RunToTheEnd(walk, &pausing).first, kFinished);
  return LogOf(tree.context());
}

TEST(SectionWalk, ReturnsToInnerSectionsAndSeesWhatStepsChange) {
  test::TestTree tree;
  tree.Root({&Section(tree, 'A', {&tree.Group(kTable, {&Section(tree, 'B')})}), &Section(tree, 'N'),
             &Section(tree, 'R', {&Section(tree, 'x')})});
  // A, N and R are noted once. B, which sits in a table inside A, is noted twice, the second time
  // after the outer sections. The section made in N appears as n, and x is missing because R has
  // retired it.
  EXPECT_EQ(WalkSections(tree), "ABNRBn");
}

TEST(SectionWalk, DeepNestingCostsTwoVisitsASection) {
  test::TestTree tree;
  CJXQDFLR_StructureElement* outermost = &Section(tree, 's');
  for (int level = 1; level < 40; ++level) outermost = &Section(tree, 's', {outermost});
  tree.Root({outermost});
  // 40 sections in all: the outermost is visited once and each of the 39 inside it twice, so the
  // cost grows with the depth and does not double at each level.
  EXPECT_EQ(WalkSections(tree).size(), 1 + 2 * 39);
}

TEST(TreePasses, DescendSkipAndRepeatPassByPass) {
  constexpr auto kNote = [](CJXQDFLR_StructureElement& element) {
    const char name = static_cast<char>(element.GetOutlineLevel());
    LogOf(element.GetRecognizeContext()) += name;
    // The new name keeps the element from asking for another visit a second time. It also lasts
    // into the last pass, where the element is met as G at once.
    if (name == 'g') element.SetOutlineLevel('G');
    return name == 'g' ? Visit::kAgain : name == 'S' ? Visit::kSkip : Visit::kDescend;
  };
  // The default edition leaves out the lite pass, so two passes write to the log. The third asks
  // for another visit each time, and the loop below must still come to its end.
  constexpr TreePass kPasses[] = {
      {"first", kNote},
      {"lite", kNote, kLiteOnly},
      {"never content", [](CJXQDFLR_StructureElement&) { return Visit::kAgain; }},
      {"last", kNote},
  };
  test::TestTree tree;
  auto& root = Section(
      tree, 'r', {&Section(tree, 'g', {&Section(tree, 'c')}), &Section(tree, 'S', {&Section(tree, 'x')})});
  TreePasses passes;
  while (passes.Next(root, kPasses) == kMore) continue;
  // The child c comes after S, its parent's sibling, so a pass goes level by level. The child x
  // never appears, because S skips what is below it.
  EXPECT_EQ(LogOf(tree.context()),
            "rgGSc"
            "rGSc");
}

TEST(UserTask, RunsUntilItIsDoneAndCanSplitAParagraph) {
  struct Splitter : IJXQDFLR_UserTask {
    Status Run(CJXQDFLR_StructureElement* root, IJXQDFLR_SEOperation& operation,
               IJXQDFLR_CallBack*) override {
      CJXQDFLR_StructureElement* first = Children(*root).front();
      // A refused split ends the task; until then it is run again, each time on what is left of
      // the first paragraph.
      return operation.SplitAt(first, operation.GetSplitCount(first) - 1) ? kToBeContinued : kFinished;
    }
  };
  test::TestTree tree;
  const StructureList lines{&tree.Leaf(kLine), &tree.Leaf(kLine), &tree.Leaf(kLine), &tree.Leaf(kLine)};
  const auto& root = tree.Root(
      {&tree.Group(kParagraph, {lines[0], lines[1], lines[2]}), &tree.Group(kParagraph, {lines[3]})});

  CJXQDFLR_UserTaskProcessor processor(std::make_unique<Splitter>());
  processor.Start(tree.context_ref());
  EXPECT_EQ(processor.Continue(nullptr), kFinished);
  // Each of the four lines has a paragraph to itself now. The size is asserted first because the
  // loop indexes by it.
  ASSERT_EQ(Children(root).size(), lines.size());
  for (size_t i = 0; i < lines.size(); ++i)
    EXPECT_THAT(Children(*Children(root)[i]), testing::ElementsAre(lines[i]));
}

TEST(PageContext, ARefusedStartLeavesNothingToContinue) {
  test::TestDocument document;
  CJXQPDF_Page page;
  const auto dictionary = test::ParseDictionary("<</MediaBox[10 20 622 812]/Rotate -90>>");
  page.Load(document.get(), dictionary.get());
  CJXQDFLR_RecognizeOptions unknown_edition;
  unknown_edition.version = Edition{9};

  const std::unique_ptr<IJXQDFLR_Context> job = CreatePageContext();
  EXPECT_EQ(job->Continue(nullptr), kFailure);
  ASSERT_EQ(job->Start(&page, nullptr), kToBeContinued);
  // A rotation of -90 degrees is the same as 270, which is three quarter turns.
  EXPECT_EQ(job->GetOrientation(), 3);
  EXPECT_EQ(job->GetRotationMatrix(3), page.GetPageMatrix());
  // The job before it was still unfinished. The refused start must discard that one too, so the
  // next call fails and does not go on with the old page.
  EXPECT_EQ(job->Start(nullptr, nullptr), kFailure);
  EXPECT_EQ(job->Continue(nullptr), kFailure);
  ASSERT_EQ(job->Start(&page, nullptr), kToBeContinued);
  EXPECT_EQ(job->Start(&page, &unknown_edition), kFailure);
  EXPECT_EQ(job->Continue(nullptr), kFailure);
}

}  // namespace
}  // namespace layout
