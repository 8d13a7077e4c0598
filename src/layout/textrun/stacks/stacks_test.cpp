/*
 * Checks the facts gathered about stacks and the organizers that use them. The tests draw text on
 * a page, make runs of its elements with the upper one first, and wrap these into stacks. An
 * organizer then runs on the line through After, and the result is compared as a description of
 * the line or as a list of types.
 */
#include "layout/textrun/stacks/stacks.h"

#include "layout/textrun/stacks/row_order_organizer.h"
#include "layout/textrun/stacks/ruby_organizer.h"
#include "layout/textrun/stacks/warichu_organizer.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

// Makes one stack of all the runs in the line, as a plain span that the organizers may then give
// another type.
void StackRuns(LineEdit& line) { line.Wrap(line.children, StructureType::kSpan, ContentsKind::kStacked); }

TEST(Stacks, TellWhatStandsAboveWhat) {
  TestLine line;
  line.page().Ideographs(u"日本", {.x = 20, .y = 50, .size = 20});
  line.page().Ideographs(u"にほん", {.x = 25, .y = 71, .size = 10});
  // The kana were drawn second but stand higher, at 71 against 50, so their element comes first.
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
    // The organizers change types during the visit too; the row must see the new type of its stack
    // at once.
    stack.element.SetType(StructureType::kRuby);
    EXPECT_TRUE(IsInsideRubyOrWarichu(*stack.rows[0].element));
  });
  // Without this the test would pass even if no stack were found, since the other checks are
  // inside the visitor.
  EXPECT_GT(count, 0);
}

TEST(RowOrderOrganizer, TwoRowsThatFillALineAreTwoLines) {
  // The same two rows are split as a span but must stay together as a ruby.
  for (const StructureType type : {StructureType::kSpan, StructureType::kRuby}) {
    TestLine line;
    line.page().Text("A", {.x = 20, .y = 62});
    line.page().Text("B", {.x = 20, .y = 50});
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    line.After(StackRuns);
    Children(*line)[0]->SetType(type);
    // The line needs an owner, or the organizer leaves it alone; the second line is looked for in
    // this section.
    CJXQDFLR_StructureElement& section =
        NewGroup(line.page().context(), StructureType::kSection, {&*line}, ContentsKind::kFlow);
    const bool is_split = type == StructureType::kSpan;
    EXPECT_EQ(line.After(CJXQDFLR_TextRun_RowOrderOrganizer::Process), is_split ? "A" : "(A/B)");
    ASSERT_EQ(Children(section).size(), is_split ? 2u : 1u);
    EXPECT_EQ(TestLine::Describe(*Children(section).back()), is_split ? "B" : "(A/B)");
  }
}

// Each row is drawn as "text x size"; the first one stands above the second.
struct RubyRow {
  const char16_t* text;
  float x, size;
};

// Gives the tag of each child with those of its rows after slashes, as in "Ruby/RT/RB", and a
// space between children.
std::string TypesIn(const CJXQDFLR_StructureElement& line) {
  std::string types;
  for (const CJXQDFLR_StructureElement* child : Children(line)) {
    types += types.empty() ? "" : " ";
    types += TagOf(child->GetType());
    for (const CJXQDFLR_StructureElement* row : Children(*child))
      types += "/" + std::string(TagOf(row->GetType()));
  }
  return types;
}

// A stack that is refused as a ruby may still become a warichu. With kana below, the lower row is
// no word, but sizes 10 and 5 differ by no more than a factor of two, so it is a note; 10 and 30
// differ by more, and the stack stays a span. The formula fails by its plus sign, and the index
// because it holds neither kana nor Han.
TEST(Stacks, WordsWithTheirReadingAndSmallNotes) {
  const struct {
    const char* what;
    RubyRow upper, lower;
    const char* types;
  } cases[] = {
      {"a reading", {u"にほん", 25, 10}, {u"日本", 20, 20}, "Ruby/RT/RB"},
      {"kana below", {u"日本", 20, 10}, {u"にほんご", 20, 5}, "Warichu/WT/WT"},
      {"far shorter than its word, and beside it", {u"にほん", 48, 10}, {u"日本", 20, 20}, "Warichu/WT/WT"},
      {"an index below a power", {u"ｎ", 20, 10}, {u"２", 20, 10}, "Span/Span/Span"},
      {"a formula", {u"一＋二", 20, 10}, {u"にほ", 20, 10}, "Span/Span/Span"},
      {"rows too different for a note", {u"は", 20, 10}, {u"にほ", 20, 30}, "Span/Span/Span"},
  };
  for (const auto& c : cases) {
    TestLine line;
    line.page().Ideographs(c.upper.text, {.x = c.upper.x, .y = 90, .size = c.upper.size});
    line.page().Ideographs(c.lower.text, {.x = c.lower.x, .y = 50, .size = c.lower.size});
    line.SetRuns({{&line.page().Element(0)}, {&line.page().Element(1)}});
    line.After(StackRuns);
    // Must come before the warichu pass, which would accept the first case as a note as well.
    line.After(CJXQDFLR_TextRun_RubyOrganizer::Process);
    line.After(CJXQDFLR_TextRun_WarichuOrganizer::Process);
    EXPECT_EQ(TypesIn(*line), c.types) << c.what;
  }
}

// Readings given character by character make one word; one that stands far away, another.
TEST(RubyOrganizer, NeighboursAreOneWord) {
  TestLine line;
  std::vector<ElementList> runs;
  // The words are 20 wide: the second begins 2 after the first ends, the third 68 after the
  // second, which is more than the length of either.
  for (const float x : {20, 42, 130}) {
    line.page().Ideographs(u"か", {.x = x + 5, .y = 75, .size = 10});
    line.page().Ideographs(u"日", {.x = x, .y = 50, .size = 20});
  }
  for (size_t i = 0; i < 6; ++i) runs.push_back({&line.page().Element(i)});
  line.SetRuns(runs);
  line.After([](LineEdit& edit) {
    // A copy, so that the indices stay those of the six runs while Wrap changes the children.
    const StructureList rows = edit.children;
    for (size_t i = 0; i < 6; i += 2)
      edit.Wrap({rows[i], rows[i + 1]}, StructureType::kSpan, ContentsKind::kStacked);
  });
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_RubyOrganizer::Process), "(かか/日日)|(か/日)");
}

}  // namespace
}  // namespace layout
