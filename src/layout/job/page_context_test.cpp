/*
 * Tests whole recognitions, first for independence and then for endurance. Reports made on several
 * threads at once are written out as strings and compared with reports made on the test's own
 * thread; after that a very long page must get through within its work budget.
 */
#include "layout/job/page_context.h"

#include <gtest/gtest.h>

#include <future>
#include <sstream>
#include <vector>

#include "testing/test_page.h"

namespace {

// Writes the boxes and types of the whole tree, children in their order, so that two results can
// be compared as strings. The stream keeps its usual six significant digits, so smaller
// differences do not show.
void Describe(const layout::IJXQDFLR_Element& element, std::ostream& text) {
  const layout::CJXQDFLR_Rect box = layout::BoxOf(element);
  text << box.left << ' ' << box.bottom << ' ' << box.right << ' ' << box.top;
  const layout::CJXQDFLR_StructureElement* structure = element.AsStructureElement();
  // Of a content element only the box is told, not its text.
  if (!structure) return;
  text << " {" << static_cast<int>(structure->GetType()) << ' ';
  for (const auto* child : layout::Children(*structure)) Describe(*child, text);
  text << '}';
}

// A heading, two columns with a list and a picture, and a ruled table.
std::string RecognizeReport(layout::Edition edition) {
  test::TestPage page(595, 842, edition);
  page.Text("2 Measured heights", {.x = 50, .y = 780, .size = 18, .font = "Helvetica-Bold"});
  page.Typewriter({"A harbour lives by its tides.  Nobody here needs a clock.",
                   "Twice a day the water rises    They look at the quay, and",
                   "by more than four metres.      know what there is to do.",
                   "1. Read the gauge.             The boats leave with the",
                   "2. Note the hour.              ebb, all at a time."},
                  {.x = 50, .y = 740, .size = 9});
  page.Image({50, 300, 500, 600}, 0x3060A0);
  page.Typewriter({"Port      High   Low", "North      4.1   0.6", "South      3.8   0.4"},
                  {.x = 60, .y = 430, .size = 10});
  // Four lines each way make three rows and three columns around the typed table.
  for (const float y : {443.f, 427.f, 415.f, 403.f}) page.Line({55, y}, {200, y});
  for (const float x : {55.f, 115.f, 160.f, 200.f}) page.Line({x, 403}, {x, 443});
  std::ostringstream text;
  Describe(*page.Recognize().root, text);
  return text.str();
}

TEST(PageContext, JobsOnDifferentThreadsDoNotDisturbEachOther) {
  std::vector<std::future<std::string>> reports;
  // Four jobs for each edition, in turn. The launch policy makes each run on a thread of its own
  // instead of waiting for get.
  for (int i = 0; i < 8; ++i) {
    reports.push_back(std::async(std::launch::async, RecognizeReport,
                                 i % 2 ? layout::Edition::Lite : layout::Edition::Full));
  }
  // Made while the other jobs may still be running, so this thread takes part in the test as well.
  const std::string full = RecognizeReport(layout::Edition::Full);
  const std::string lite = RecognizeReport(layout::Edition::Lite);
  for (size_t i = 0; i < reports.size(); ++i) EXPECT_EQ(reports[i].get(), i % 2 ? lite : full);
}

// Each row reads on in the next, so that ever longer runs of them are looked at.
TEST(PageContext, CrowdedPagesAreReadWhole) {
  constexpr std::string_view kTexts[] = {"tides rise",  "four metres", "every ship",
                                         "keels clear", "of the mud",  "heights are"};
  constexpr int kRows = 300;
  test::TestPage page(600, 12 * kRows + 80);
  for (int row = 0; row < kRows; ++row) {
    for (int i = 0; i < 5; ++i) {
      // The shift of 0 to 14 units keeps the left edges from lining up: the first text stands at
      // 40 in row 0, at 47 in row 1 and at 54 in row 2.
      const auto x = static_cast<float>(40 + i * 110 + (row * 7 + i * 5) % 15);
      // Rows go from 3640 down to 52, on a page 3680 high.
      const auto y = static_cast<float>(40 + (kRows - row) * 12);
      page.Text(kTexts[(row * 7 + i * 3 + row / 4) % 6], {.x = x, .y = y, .size = 9, .font = "Helvetica"});
    }
  }
  // Only the budget is asked, not the text: it must not have refused any work for the 1500 pieces.
  EXPECT_FALSE(page.Recognize().root->GetRecognizeContext().budget.HasRefused());
}

}  // namespace
