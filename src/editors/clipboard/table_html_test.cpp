/*
 * Checks the export of a table and the text runs it is built from, on small pages written as
 * content streams. Each test merges the page's text first, since the blocks and lines it hands on
 * come from that merge. One test looks for pieces of the HTML and compares the texts of the cell,
 * the other looks at the font size chosen for a replaced font.
 */
#include "editors/clipboard/table_html.h"

#include <gtest/gtest.h>

#include "base/utf8.h"
#include "editors/clipboard/page_text_runs.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/text/merge/text_box_merge.h"
#include "testing/test_content.h"

namespace {

TEST(TableHtml, LinesStandWhereThePageHasThem) {
  struct Case {
    const char* text_matrix;
    float angle;
    CJXQ_FloatRect cell;
  };
  // The same text and cell, once level and once running up the page. Both must give the same HTML,
  // which shows that the turn is undone.
  const Case cases[] = {{"1 0 0 1 50 100 Tm", 0, {40, 140, 90, 120}},
                        {"0 1 -1 0 100 50 Tm", 90, {80, 110, 40, 140}}};
  for (const auto& [text_matrix, angle, rect] : cases) {
    SCOPED_TRACE(text_matrix);
    // At 10 points the -500 moves "yz" away by 5 points, which must come back as the letter
    // spacing of "x". The second object begins 20 points after the first, whose text is 16.96
    // wide, so 3.04 remain.
    const test::TestContent page(std::string("BT 1 0 0 rg /F 10 Tf ") + text_matrix +
                                 " (a<b) Tj 20 0 Td [(x) -500 (yz)] TJ ET");
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, pdf::merge_mode::kKeepForms | pdf::merge_mode::kBlocks);
    CPWL_FontMap fonts(page.document());

    MergeTableCell cell;
    cell.row = cell.column = 0;
    cell.row_span = 1;
    cell.column_span = 2;
    cell.rect = rect;
    // Only the left side is set, so the bottom must be written as "none", and the outer width is
    // 100 + 2 / 2 = 101 points, or 134.33 pixels.
    cell.sides.left = {.color = 0x0000FF, .width = 2, .shown = true};
    cell.blocks = merge.GetBlocks();
    MergeSectionRecord table;
    table.angle = angle;
    table.rect = cell.rect;
    table.rows = {{cell}};
    const LayoutTableHtml exported = ExportLayoutTable(*page, fonts, table);
    const std::string html = Utf16ToUtf8String(exported.html);
    for (const char* part :
         {"<td width=134.330000 height=39.900000 valign=top rowspan=1 colspan=2 ",
          "border-left:1.0000pt solid rgb(0,0,255);mso-border-left-alt:2.000000pt solid "
          "rgb(0,0,255);border-bottom:none;",
          "position:absolute;left:8.0000pt;", ">a&lt;b</span>", "color:rgb(255,0,0);letter-spacing:5.0000pt;",
          // The gap of 3.04 points, in which a blank takes 2.78.
          "letter-spacing:0.2600pt;font-size:10.0000pt;mso-font-kerning:0.0000pt;\"> </span>"}) {
      EXPECT_NE(html.find(part), html.npos) << part << "\n" << html;
    }
    std::string text;
    for (const HtmlRun& run : exported.table.rows.at(0).at(0).text_items)
      text += Utf16ToUtf8String(run.text) + "|";
    // The blank in the gap is missing here on purpose: it belongs to the HTML only. The "<" is not
    // escaped in the structure.
    EXPECT_EQ(text, "a<b|x|y|z|\n|");
  }
}

// Other programs can't have the glyphs of a Type 3 font.
TEST(TableHtml, TextInAnotherFontIsNoWiderThanOnThePage) {
  // At 10 points the letter advances by 3 or by 9 points, so it is narrower or wider than an
  // ordinary "n".
  for (const int width : {300, 900}) {
    test::PdfBuilder pdf;
    const std::string glyph = pdf.AddStream("", std::to_string(width) + " 0 0 0 300 700 d1 0 0 300 700 re f");
    const test::TestContent page("BT /P 10 Tf 50 100 Td (nn) Tj ET",
                                 "/Font<</P<</Type/Font/Subtype/Type3/FontBBox[0 0 300 700]/FontMatrix[.001 "
                                 "0 0 .001 0 0]/FirstChar 110"
                                 "/Widths[" +
                                     std::to_string(width) +
                                     "]/Encoding<</Differences[110/n]>>/CharProcs<</n " + glyph + ">>>>>>",
                                 pdf);
    CPDFSDK_TextBoxMerge merge;
    merge.Merge(&*page, pdf::merge_mode::kLines);
    CPWL_FontMap fonts(page.document(), pdf::FontAccess::Read);
    const std::vector<editors::PageTextRun> runs =
        editors::TextRunsOf(*page, fonts, *merge.GetLines().at(0).objects.at(0));
    // Stops the test here if the count is wrong, as the next line reads the first run.
    ASSERT_EQ(runs.size(), 1u);
    const HtmlRun& run = runs[0].run;
    EXPECT_EQ(run.text, u"nn");
    EXPECT_FALSE(run.font_family.empty());
    if (width == 900) {
      // There is room enough, so the size stays; it is not raised to fill the wider advance.
      EXPECT_EQ(run.font_size, 10);
    } else {
      EXPECT_GT(run.font_size, 4);
      EXPECT_LT(run.font_size, 7);  // the letter takes half an em in most fonts
    }
  }
}

}  // namespace
