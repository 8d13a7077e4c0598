/*
 * Draws small pages as lines of text, builds the gaps of each prepared section in every edition,
 * and compares how many bands remain.
 */
#include <gtest/gtest.h>

#include "layout/columnsplit/context/column_context.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::Prepared;
using test::TestRegion;

TEST(BandsInOneText, StayTogetherAcrossWideBlanks) {
  struct Case {
    const char* what;
    int bands;  // that remain
    std::vector<std::string_view> drawing;
  };
  // The first two cases have the same blank lines and differ in their numbers: 1, 2, 3 give one
  // band, 1, 4, 9 give three. So the height of the blanks alone can't decide.
  const Case cases[] = {
      {"numbers that count on",
       1,
       {"1. Apples and pears", "", "", "2. Plums in spring", "", "", "3. Cherries too"}},
      {"numbers that don't",
       3,
       {"1. Apples and pears", "", "", "4. Plums in spring", "", "", "9. Cherries too"}},
      {"labels with a colon", 1, {"Name: Ann", "", "Town: Bath", "", "Road: High Street"}},
      {"sentences", 3, {"An apple a day.", "", "", "Plums grow here!", "", "", "Who ate cherries?"}},
      {"a table of contents",
       1,
       {"1 Introduction ........... 1", "2 Methods ................ 7", "", "",
        "3 Results ............... 12", "4 Discussion ............ 19", "", "",
        "5 Tables ................ 31", "6 Index ................. 40"}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      // A failed EXPECT_EQ lets the loops go on, so the trace has to tell which case and edition
      // it was.
      SCOPED_TRACE(std::string(c.what) + (edition == Edition::Lite ? ", lite" : ""));
      TestRegion drawn(c.drawing, {.edition = edition});
      ColumnContext& region = Prepared(drawn.section());
      // Bands are counted here, not the gaps between them: three bands have two gaps.
      EXPECT_EQ(ColumnContextBuildGaps(region).Count(), c.bands);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
