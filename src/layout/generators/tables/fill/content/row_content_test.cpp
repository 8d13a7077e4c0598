/*
 * Checks on four overlapping entries how RowContent cuts, looks up, removes and joins them.
 * Expected lists are in drawing order, so a changed order fails as well.
 */
#include "layout/generators/tables/fill/content/row_content.h"

#include <gmock/gmock.h>

#include "testing/test_region.h"

namespace layout {
namespace {

using testing::ElementsAre;

TEST(RowContent, CutsOutRowsWithoutWhatSticksIn) {
  test::TestRegion region({"tall", "low", "inside", "below"});
  CJXQDFLR_ContentElement &tall = region.Text("tall"), &low = region.Text("low"),
                          &inside = region.Text("inside"), &below = region.Text("below");
  const RowContent content({{&tall, {0, 20}}, {&low, {4, 6}}, {&inside, {5, 10}}, {&below, {9, 12}}});
  // "low" reaches in from above by row 5 alone, and "below" from beneath by row 9 alone. Both lose
  // that row and vanish, while "tall" loses one at each end.
  const RowContent middle = content.Within({5, 10});
  EXPECT_THAT(middle.Entries(),
              ElementsAre(RowContent::Entry{&tall, {6, 9}}, RowContent::Entry{&inside, {5, 10}}));
  EXPECT_THAT(content.ElementsIn({10, 11}), ElementsAre(&tall, &below));
  EXPECT_THAT(content.ElementsIn({3, 4}), ElementsAre(&tall));
  // In a single row "tall" is already gone before Without is asked.
  EXPECT_TRUE(content.Within({5, 6}).Without(ElementList{&tall, &inside}).IsEmpty());
  // A second piece that touches the first weighs as one.
  EXPECT_THAT(content.With(std::vector<RowContent::Entry>{{&low, {6, 8}}}).In({0, 9}),
              ElementsAre(RowContent::Entry{&tall, {0, 9}}, RowContent::Entry{&low, {4, 8}},
                          RowContent::Entry{&inside, {5, 9}}));
}

}  // namespace
}  // namespace layout
