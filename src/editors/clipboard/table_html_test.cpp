#include "editors/clipboard/table_html.h"

#include <gtest/gtest.h>

#include "base/utf8.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/text/merge/text_box_merge.h"
#include "testing/pdf_builder.h"
#include "testing/test_document.h"

namespace {

TEST(TableHtml, LinesStandWhereThePageHasThem) {
  test::PdfBuilder pdf;
  const std::string font =
      pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
  pdf.AddPage("BT 1 0 0 rg /F 10 Tf 50 100 Td (a<b) Tj 20 0 Td [(x) -500 (yz)] TJ ET",
              "/MediaBox[0 0 200 200]/Resources<</Font<</F " + font + ">>>>");
  const test::TestDocument document(pdf.Build());
  CJXQPDF_Page page;
  page.Load(&*document, document->GetPage(0));
  page.ParseContent();
  CPDFSDK_TextBoxMerge merge;
  merge.Merge(&page, pdf::merge_mode::kKeepForms | pdf::merge_mode::kBlocks);
  CPWL_FontMap fonts(*document);

  MergeTableCell cell;
  cell.row = cell.column = 0;
  cell.row_span = 1;
  cell.column_span = 2;
  cell.rect = {40, 140, 90, 120};
  cell.sides.left = {.colour = 0x0000FF, .width = 2, .shown = true};
  cell.blocks = merge.GetBlocks();
  MergeSectionRecord table;
  table.rect = cell.rect;
  table.rows = {{cell}};
  const LayoutTableHtml exported = ExportLayoutTable(page, fonts, table);
  const std::string html = Utf16ToUtf8String(exported.html);
  for (const char* part :
       {"<td width=134.330000 height=39.900000 valign=top rowspan=1 colspan=2 ",
        "border-left:1.0000pt solid rgb(0,0,255);mso-border-left-alt:2.000000pt solid "
        "rgb(0,0,255);border-bottom:none;",
        "position:absolute;left:8.0000pt;", ">a&lt;b</span>", "color:rgb(255,0,0);letter-spacing:5.0000pt;",
        // The gap of 3.04 points, in which a blank takes 2.78.
        "letter-spacing:0.2600pt;font-size:10.0000pt;"}) {
    EXPECT_NE(html.find(part), html.npos) << part << "\n" << html;
  }
  std::string text;
  for (const HtmlRun& run : exported.table.rows.at(0).at(0).text_items)
    text += Utf16ToUtf8String(run.text) + "|";
  EXPECT_EQ(text, "a<b|x|y|z|\n|");
}

}  // namespace
