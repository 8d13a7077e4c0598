/*
 * Checks IsSinglePathFrame on rectangles with sharp and round corners and on shapes that come
 * close. Each path is cut into single segments first, because the function counts elements.
 */
#include "layout/generators/figures/box_drawings.h"

#include <gtest/gtest.h>

#include "layout/elements/path_element.h"
#include "testing/test_page.h"

namespace layout {
namespace {

// A stroked path, each segment an element.
ElementList Segments(test::TestPage& page, std::string_view path) {
  page.Path(path, {.fill = std::nullopt, .stroke = 0});
  ElementList pieces{&page.Element(0)};
  // Each pass leaves one segment in the last piece and appends the remainder, which the next pass
  // cuts again, so the pieces stay in path order.
  while (AsPathElement(pieces.back())->GetSegmentRange().Length() > 1) {
    auto* rest = AsPathElement(pieces.back());
    pieces.push_back(&rest->SplitOffTail(rest->GetSegmentRange().begin + 1));
  }
  return pieces;
}

TEST(BoxDrawings, APathCanBeAFrame) {
  struct Case {
    const char* what;
    std::string_view path;
    bool is_frame;
  };
  // The cut corner still makes eight pieces, but five lines and three curves, so the count of
  // lines refuses it.
  const Case cases[] = {
      {"four sides", "20 20 m 180 20 l 180 120 l 20 120 l 20 20 l", true},
      {"a fifth line", "20 20 m 180 20 l 180 120 l 20 120 l 20 20 l 60 60 m 90 60 l", false},
      {"three sides and a slanted line", "20 20 m 180 20 l 180 120 l 20 120 l 100 20 l", false},
      {"four sides and round corners",
       "26 20 m 174 20 l 178 20 180 22 180 26 c 180 114 l 180 118 178 120 174 120 c 26 120 l "
       "22 120 20 118 20 114 c 20 26 l 20 22 22 20 26 20 c",
       true},
      {"one corner is cut off",
       "26 20 m 174 20 l 178 20 180 22 180 26 c 180 114 l 180 118 178 120 174 120 c 26 120 l "
       "22 120 20 118 20 114 c 20 26 l 26 20 l",
       false},
  };
  for (const Case& each : cases) {
    SCOPED_TRACE(each.what);
    // A new page for each case keeps its path at Element(0), where Segments looks for it.
    test::TestPage page;
    EXPECT_EQ(IsSinglePathFrame(Segments(page, each.path)), each.is_frame);
  }
}

}  // namespace
}  // namespace layout
