#include "layout/textrun/stacks/stacks.h"

#include "layout/textrun/stacks/row_order_organizer.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

void StackRuns(LineEdit& line) { line.Wrap(line.children, StructureType::kSpan, ContentsKind::kStacked); }

TEST(Stacks, TellWhatStandsAboveWhat) {
  TestLine line;
  line.page().Ideographs(u"日本", {.x = 20, .y = 50, .size = 20});
  line.page().Ideographs(u"にほん", {.x = 25, .y = 71, .size = 10});
  line.SetRuns({{&line.page().Element(1)}, {&line.page().Element(0)}});
  line.After(StackRuns);
  int count = 0;
  ForEachStack(LineEdit(*line), [&](const Stack& stack) {
    ++count;
    ASSERT_EQ(stack.rows.size(), 2u);
    EXPECT_TRUE(stack.rows[0].HasOnly(kKana));
    EXPECT_TRUE(stack.rows[1].HasOnly(kHan | kLatin));
    EXPECT_FALSE(stack.rows[1].HasOnly(kKana));
    EXPECT_GT(stack.rows[1].height, stack.rows[0].height);
    EXPECT_FALSE(IsInsideRubyOrWarichu(*stack.rows[0].element));
    stack.element.SetType(StructureType::kRuby);
    EXPECT_TRUE(IsInsideRubyOrWarichu(*stack.rows[0].element));
  });
  EXPECT_GT(count, 0);
}

TEST(RowOrderOrganizer, TwoRowsThatFillALineAreTwoLines) {
  for (const StructureType type : {StructureType::kSpan, StructureType::kRuby}) {
    TestLine line;
    line.page().Text("A", {.x = 20, .y = 62});
    line.page().Text("B", {.x = 20, .y = 50});
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    line.After(StackRuns);
    Children(*line)[0]->SetType(type);
    CJXQDFLR_StructureElement& section =
        NewGroup(line.page().context(), StructureType::kSection, {&*line}, ContentsKind::kFlow);
    const bool is_split = type == StructureType::kSpan;
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_RowOrderOrganizer::Process), is_split ? "A" : "(A/B)");
    ASSERT_EQ(Children(section).size(), is_split ? 2u : 1u);
    EXPECT_EQ(TestLine::Describe(*Children(section).back()), is_split ? "B" : "(A/B)");
  }
}

}  // namespace
}  // namespace layout
