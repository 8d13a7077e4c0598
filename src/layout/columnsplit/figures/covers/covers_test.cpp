/*
 * Checks both kinds of figure records on small drawn regions: one test sets a picture into running
 * text, the other lays pictures over two painted columns. Each case runs for each entry of
 * kEditions and expects one record or none. FiguresOf only reads what has been stored, so the
 * search has to have run while Prepared set up the region.
 */
#include <gtest/gtest.h>

#include "base/utf8.h"
#include "layout/columnsplit/context/column_context.h"
#include "layout/columnsplit/figures/covers/figure_record.h"
#include "testing/column_region.h"
#include "testing/test_region.h"

namespace layout::ColumnSplit {
namespace {

using test::PaintingOrder;
using test::Prepared;
using test::TestRegion;

// Which texts a figure has, one after the other.
std::string TextsOf(const FigureRecord& figure) {
  std::string texts;
  for (const CJXQDFLR_ContentElement* element : figure.elements) {
    if (element->IsText()) texts += Utf16ToUtf8String(element->GetText());
  }
  return texts;
}

// The three floating cases have text beside the picture and full lines above and below it. In the
// last one the picture takes the full width between blank lines, so no text can flow past.
TEST(FigureCovers, AFigureFloatsWhereTextFlowsPastIt) {
  struct Case {
    const char* what;
    bool floats;
    const char* texts;  // that belong to the figure
    std::vector<std::string_view> drawing;
  };
  const Case cases[] = {
      {"on the right of a text that goes on below",
       true,
       "",
       {"The quick brown fox jumps over the lazy dog and", "then it runs past    ##########################",
        "a picture that is    ##########################", "set into the text    ##########################",
        "on its right side    ##########################", "and as soon as that has come to an end the text",
        "takes up the whole width of the page once again"}},
      {"on the left",
       true,
       "",
       {"The quick brown fox jumps over the lazy dog and", "##########################    then it runs past",
        "##########################    a picture that is", "##########################    set into the text",
        "##########################    on its left side,", "and as soon as that has come to an end the text",
        "takes up the whole width of the page once again"}},
      {"with a label under it",
       true,
       "Fig. 1",
       {"The quick brown fox jumps over the lazy dog and", "then it runs past    ##########################",
        "a picture that is    ##########################", "set into the text    ##########################",
        "on its right side    Fig. 1", "and as soon as that has come to an end the text",
        "takes up the whole width of the page once again"}},
      {"between paragraphs",
       false,
       "",
       {"The quick brown fox jumps over the lazy dog and", "",
        "###############################################", "###############################################",
        "###############################################", "",
        "and as soon as that has come to an end the text",
        "takes up the whole width of the page once again"}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(static_cast<int>(edition));
      // The label is written after the text.
      const auto order = *c.texts ? PaintingOrder::kColumnByColumn : PaintingOrder::kLineByLine;
      TestRegion drawn(c.drawing, {.edition = edition, .order = order});
      ColumnContext& region = Prepared(drawn.section());
      const std::vector<FigureRecord>& figures = FiguresOf(region, FigureKind::kFloatsInText);
      // ASSERT leaves the test at once on a wrong count, so figures[0] is read only when it
      // exists; the cases that follow are not run then.
      ASSERT_EQ(figures.size(), c.floats ? 1u : 0u);
      if (c.floats) {
        // With a label, the record must hold the caption too, but none of the text beside the
        // picture.
        EXPECT_EQ(TextsOf(figures[0]), c.texts);
      }
    }
  }
}

// Two columns, written one after the other, with something drawn over them.
TEST(FigureCovers, AFigureCoversColumnsWhereItLiesOverTheirGap) {
  // Rectangles are given as left, right, bottom and top. The columns start at x 30 and 210, with
  // lines from y 340 down to 112 in steps of 12, so a picture from 200 to 260 has the five lines
  // from 256 to 208 at its height.
  struct Case {
    const char* what;
    bool covers;
    bool is_painted_first;
    CJXQDFLR_Rect picture;
    CJXQDFLR_Rect second = {};
  };
  // A picture that ends at 209 stops 1 short of the second column, and this is near enough to
  // count as covering. In the last case another picture starts at 209.5, so the first one meets a
  // picture there instead of text and no cover is expected.
  const Case cases[] = {
      {"under text on both sides", true, true, {120, 260, 200, 260}},
      {"over text that it hides", false, false, {120, 260, 200, 260}},
      {"within a column", false, true, {40, 100, 200, 260}},
      {"from a column up to the other", true, true, {40, 209, 200, 260}},
      {"up to a picture in the other", false, true, {40, 209, 200, 260}, {209.5f, 340, 200, 260}},
  };
  for (const Case& c : cases) {
    for (const Edition edition : kEditions) {
      SCOPED_TRACE(c.what);
      SCOPED_TRACE(static_cast<int>(edition));
      test::TestPage page(400, 400, edition);
      if (c.is_painted_first) page.Image(c.picture, 0xC0D0E0);
      for (const float x : {30.0f, 210.0f}) {
        // The second picture is painted after the text of the left column and before that of the
        // right one.
        if (x > 200 && !c.second.IsNull()) page.Image(c.second, 0xC0D0E0);
        for (int i = 0; i < 20; ++i) page.Text("words that fill one line", {.x = x, .y = 340.0f - 12 * i});
      }
      if (!c.is_painted_first) page.Image(c.picture, 0xC0D0E0);
      ColumnContext& region = Prepared(page);
      EXPECT_EQ(FiguresOf(region, FigureKind::kCoversColumns).size(), c.covers ? 1u : 0u);
    }
  }
}

}  // namespace
}  // namespace layout::ColumnSplit
