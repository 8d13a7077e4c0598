#include "layout/job/page_context.h"

#include <gtest/gtest.h>

#include <future>
#include <sstream>
#include <vector>

#include "testing/test_page.h"

namespace {

void Describe(const layout::IJXQDFLR_Element& element, std::ostream& text) {
  const layout::CJXQDFLR_Rect box = layout::BoxOf(element);
  text << box.left << ' ' << box.bottom << ' ' << box.right << ' ' << box.top;
  const layout::CJXQDFLR_StructureElement* structure = element.AsStructureElement();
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
  for (const float y : {443.f, 427.f, 415.f, 403.f}) page.Line({55, y}, {200, y});
  for (const float x : {55.f, 115.f, 160.f, 200.f}) page.Line({x, 403}, {x, 443});
  std::ostringstream text;
  Describe(*page.Recognize().root, text);
  return text.str();
}

TEST(PageContext, JobsOnDifferentThreadsDoNotDisturbEachOther) {
  std::vector<std::future<std::string>> reports;
  for (int i = 0; i < 8; ++i) {
    reports.push_back(std::async(std::launch::async, RecognizeReport,
                                 i % 2 ? layout::Edition::Lite : layout::Edition::Full));
  }
  const std::string full = RecognizeReport(layout::Edition::Full);
  const std::string lite = RecognizeReport(layout::Edition::Lite);
  for (size_t i = 0; i < reports.size(); ++i) EXPECT_EQ(reports[i].get(), i % 2 ? lite : full);
}

}  // namespace
