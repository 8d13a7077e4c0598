#include "layout/textrun/runs/interval_organizer.h"
#include "testing/test_line.h"

namespace layout {
namespace {

using test::TestLine;

TEST(IntervalOrganizer, WideGapsAndPicturesEndRuns) {
  TestLine line;
  line.page().Text("Name:", {.x = 10, .y = 50});
  line.page().Text("Smith", {.x = 44, .y = 50});  // 4 further on, where the run is some 8 high
  line.page().Text("Born:", {.x = 110, .y = 50});
  line.page().Image({142, 150, 50, 57});
  line.page().Text("1970", {.x = 152, .y = 50});
  EXPECT_EQ(line.After(CJXQDFLR_TextRun_IntervalOrganizer::Process), "Name:Smith|Born:|#|1970");
}

}  // namespace
}  // namespace layout
