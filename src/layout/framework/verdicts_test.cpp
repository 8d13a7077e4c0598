/*
 * Checks how rule arrays decide and what they tell the observer, whether the merging helper gives
 * the same result as a plain reference loop, and which style a merged header or footer line takes.
 * The rule tests pass edition and observer through the options of a test tree, then compare both
 * the answer and the last name told. The merge test runs both ways of merging on copies of the
 * same random ranges.
 */
#include "layout/framework/verdicts.h"

#include <gmock/gmock.h>

#include <random>
#include <string>

#include "layout/basics/merge_until_stable.h"
#include "layout/framework/page_records.h"
#include "testing/test_tree.h"

namespace layout {
namespace {

struct Decisions : RecognitionObserver {
  void RuleDecided(std::string_view rule) override { last = rule; }
  // Both reports write the same string, so the prefix alone tells a refusal from a decision.
  void RuleRefused(std::string_view rule) override { last = "not: " + std::string(rule); }

  std::string last;
};

TEST(Verdicts, TheFirstRuleOfTheEditionThatAnswersDecidesEvenWithNo) {
  constexpr Rule<std::optional<bool>(int)> kRules[] = {
      {"passes", [](int) -> std::optional<bool> { return std::nullopt; }},
      {"refuses", [](int) -> std::optional<bool> { return false; }, kFullOnly},
      {"accepts", [](int) -> std::optional<bool> { return true; }},
  };
  for (const Edition edition : kEditions) {
    Decisions decisions;
    CJXQDFLR_RecognizeOptions options;
    options.version = edition;
    options.observer = &decisions;
    const test::TestTree tree(options);
    // An empty optional equals neither true nor false, so a run in which no rule answers would
    // fail here in both editions.
    EXPECT_EQ(FirstAnswer(tree.context(), kRules, 0), edition == Edition::Lite);
    EXPECT_EQ(decisions.last, edition == Edition::Lite ? "accepts" : "not: refuses");
  }
}

TEST(Verdicts, TheFirstConditionThatDoesNotHoldIsToldAsARefusal) {
  constexpr Rule<bool(int)> kConditions[] = {
      {"positive", [](int number) { return number > 0; }},
      {"even", [](int number) { return number % 2 == 0; }},
      {"small", [](int number) { return number < 10; }},
  };
  Decisions decisions;
  CJXQDFLR_RecognizeOptions options;
  options.observer = &decisions;
  const test::TestTree tree(options);
  EXPECT_TRUE(AllOf(tree.context(), kConditions, 2));
  // Conditions that hold are not told, so success leaves the string empty.
  EXPECT_EQ(decisions.last, "");
  // 11 fails "even" and "small" alike; only the first of them is told.
  EXPECT_FALSE(AllOf(tree.context(), kConditions, 11));
  EXPECT_EQ(decisions.last, "not: even");
}

// A rule whose outcome depends on the order of the joins: near enough, and not too long together.
TEST(MergeUntilStable, EqualsStartingAgainAfterEveryJoin) {
  using Range = CJXQDFLR_IntRange;
  const auto may_join = [](const Range& a, const Range& b) {
    // The negated length of the intersection is the gap: 0 to 3 and 5 to 8 lie 2 apart, less than
    // the first one's length of 3, so they join. The union is longer and reaches further, which is
    // why the order of joins matters.
    return -a.Intersection(b).Length() < a.Length() && a.Length() + b.Length() < 30;
  };
  const auto join = [](Range& into, const Range& other) { into.Union(other); };
  const auto join_first_pair = [&](std::vector<Range>& items) {
    for (auto a = items.begin(); a != items.end(); ++a) {
      for (auto b = a + 1; b != items.end(); ++b) {
        if (!may_join(*a, *b)) continue;
        // One join per call: erasing invalidates `b` and the iterators after it, and the caller
        // starts again from the first pair.
        join(*a, *b);
        items.erase(b);
        return true;
      }
    }
    return false;
  };

  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    // The sizes run from 0 to 39, so empty lists and single items are covered; the fixed seed
    // repeats the same ranges in each run.
    std::vector<Range> items(round % 40);
    for (Range& item : items) {
      item.begin = random() % 200;
      item.end = item.begin + 1 + random() % 5;
    }
    std::vector<Range> expected = items;
    while (join_first_pair(expected)) continue;
    MergeUntilStable(items, may_join, join);
    ASSERT_EQ(items, expected);
  }
}

TEST(CrossPageText, TheLongerPartSetsTheStyleOnlyWhenItDominates) {
  struct Case {
    size_t own, other;
    float size;
    int weight;
  };
  // With 8 of 10 characters the own style stays; 7 of 10 is not more than 70 %, so the larger size
  // 12 and the larger weight 700 hold; with 2 of 10 the other part sets both.
  for (const Case& c : {Case{8, 2, 9, 700}, Case{7, 3, 12, 700}, Case{2, 8, 12, 400}}) {
    JXQDFLR_CrossPageText line{{0, 1, 0, 1}, std::u16string(c.own, u'a'), 9, 700};
    line.Merge({{2, 3, 0, 1}, std::u16string(c.other, u'b'), 12, 400});
    EXPECT_EQ(std::pair(line.size, line.weight), std::pair(c.size, c.weight)) << c.own;
  }
}

}  // namespace
}  // namespace layout
