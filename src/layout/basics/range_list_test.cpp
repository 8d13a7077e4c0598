/*
 * Checks ranges, range lists, the walk through two lists and the typical sizes, mostly on small
 * examples that can be followed by hand. Random insertions are compared with a bitset that marks
 * each covered integer, so they need no expected lists. Lists are tried in both walking
 * directions, because storage ascends either way while indices count from the start of the walk.
 */
#include "layout/basics/range_list.h"

#include <gmock/gmock.h>

#include <bitset>
#include <random>

#include "layout/basics/range_gaps.h"
#include "layout/basics/range_queries.h"
#include "layout/basics/typical_size.h"

namespace layout {
namespace {

using Range = CJXQDFLR_FloatRange;
using testing::ElementsAre;

TEST(FloatRange, TouchingIsNoIntersectionButForPoints) {
  EXPECT_FALSE((Range{0, 1}.Intersects({1, 2})));
  EXPECT_TRUE((Range{1, 1}.Intersects({1, 2})));
  EXPECT_FALSE((Range{0, 5}.Intersects({3, 2})));
  EXPECT_FALSE((Range{0, 5}.Contains({3, 2})));
  EXPECT_FALSE((Range{0, 10}.ContainsValue(10)));
  EXPECT_TRUE((Range{0, 100}.ContainsValue(100)));
  // Cutting 8 and 6 off the ends would leave 8 and 4, which have crossed; the result is the point
  // halfway, 6.
  EXPECT_EQ((Range{0, 10}.Deflate(8, 6)), (Range{6, 6}));
  EXPECT_EQ(Middle({0, 8}, 0.5f), (Range{2, 6}));
}

// Grows past the room inside the list and shrinks back, again and again.
TEST(RangeList, HoldsExactlyWhatWasInserted) {
  std::mt19937 random(1);
  for (int round = 0; round < 50; ++round) {
    // `Equals` compares the walking order too, so both results are given the same direction.
    CJXQDFLR_IntRangeSet one_by_one(round % 2 == 0), at_once(round % 2 == 0), unsorted, last;
    std::bitset<128> covered;
    for (int i = 0; i < 4 * round; ++i) {
      // The greatest end is 119 + 1 + 3 = 123, within the 128 bits.
      const int begin = random() % 120, end = begin + 1 + random() % 4;
      one_by_one.Insert({begin, end});
      (i < 4 * round - 3 ? unsorted : last).Append({begin, end});
      for (int index = begin; index < end; ++index) covered.set(index);
    }
    at_once.AddAll(unsorted);
    // The last three ranges come separately, so that in later rounds a short list joins a long
    // one.
    at_once.AddAll(last);

    EXPECT_TRUE(one_by_one.Equals(at_once));
    // A set bit whose lower neighbour is clear starts a run. Touching ranges unite, so {3, 5} and
    // {5, 6} count once.
    EXPECT_EQ(one_by_one.Count(), (covered & ~(covered << 1)).count());
    for (int index = 0; index < 128; ++index) {
      const auto here = CJXQDFLR_IntRange::At(index);
      ASSERT_EQ(one_by_one.ContainsRange(here), covered[index]);
      // Without a gap the index stays -1, for which GapAt returns the null range.
      const int gap = one_by_one.FlipGapIndex(one_by_one.FindContainingGap(here));
      ASSERT_EQ(one_by_one.GapAt(gap).Contains(here), !covered[index] && one_by_one.Extent().Contains(here));
    }
  }
}

TEST(RangeList, CountsFromTheFarEndWhenWalkedBackward) {
  CJXQDFLR_RangeList list({{0, 1}, {2, 3}, {}, {5, 8}, {10, 13}, {9, 8}}, false);
  EXPECT_THAT(list.Stored(), ElementsAre(Range{0, 1}, Range{2, 3}, Range{5, 8}, Range{10, 13}));
  EXPECT_EQ(list.LeadingEdgeAt(0), 13);
  EXPECT_EQ(list.GapAt(0), (Range{8, 10}));
  EXPECT_TRUE(list.GapAt(3).IsNull() && list.At(4).IsNull() && list.At(-1).IsNull());
  // In walking order the lengths are 3, 3, 1, 1, and the first of equal ones wins.
  EXPECT_EQ(list.ExtremeLengthIndex(Extreme::kLargest), 0);
  EXPECT_EQ(list.ExtremeLengthIndex(Extreme::kSmallest), 2);
  EXPECT_FLOAT_EQ(list.CoverageRatio(), 8.0f / 13);
  EXPECT_EQ(Gaps(list).Widest()->range, (Range{8, 10}));
  EXPECT_EQ(Gaps(list).Holding({1.2f, 1.4f})->before, (Range{2, 3}));
  EXPECT_EQ(Gaps(list).At(1).Padded(2), 1);
  EXPECT_EQ(std::ranges::count_if(Gaps(list), [](const RangeGap& gap) { return gap.Width() == 2; }), 2);
  EXPECT_THAT(WithoutGapsBelow(list, 2).Stored(), ElementsAre(Range{0, 3}, Range{5, 8}, Range{10, 13}));

  list.MergeWithNext(0);
  // {5, 13}, {2, 3}, {0, 1} are left in walking order, so index 2 has no next and nothing changes.
  list.MergeWithNext(2);
  list.RemoveAt(2);
  EXPECT_THAT(list.Stored(), ElementsAre(Range{2, 3}, Range{5, 13}));
}

TEST(OverlapWalk, FindsPartnersWhicheverWayTheListsRun) {
  for (const bool items_forward : {true, false}) {
    for (const bool others_forward : {true, false}) {
      const CJXQDFLR_RangeList items({{0, 2}, {5, 7}, {10, 11}, {12, 13}, {30, 31}}, items_forward);
      const CJXQDFLR_RangeList others({{-9, -8}, {2, 5}, {9, 14}, {20, 21}}, others_forward);
      const auto lone = [&](Touching touching) {
        CJXQDFLR_RangeList found;
        for (OverlapWalk walk(items, others, touching); walk.Next();) {
          if (!walk.Partner()) found.InsertRange(walk.Item());
        }
        return found;
      };
      // {0, 2} and {5, 7} merely touch {2, 5}, while {9, 14} is partner to both {10, 11} and {12,
      // 13}.
      EXPECT_TRUE(lone(Touching::DoesNotCount).Equals({{0, 2}, {5, 7}, {30, 31}}));
      EXPECT_TRUE(lone(Touching::Counts).Equals({{30, 31}}));
    }
  }
}

TEST(TypicalSize, IgnoresOutliers) {
  // The NaN takes no part. Without 1 and 100 the rest add up to 44, and 44 / 8 = 5.5.
  EXPECT_EQ(TrimmedMeanOfValues({5, 1, 100, 2, 3, kNaN, 4, 6, 7, 8, 9}), 5.5f);
  EXPECT_EQ(TrimmedMeanOfValues({1, 2, 6}), 3);
  EXPECT_TRUE(std::isnan(TrimmedMeanOfValues({})));
  EXPECT_EQ(Typical({10, 0, 40, 10, 10}), 10);
  EXPECT_EQ(Typical({10, 20}), 15);
  EXPECT_EQ(Typical({0, 1e-7f, kNaN}), std::nullopt);
}

}  // namespace
}  // namespace layout
