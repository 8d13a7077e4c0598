/*
 * Checks the HTML and the plain text of a small table whose second cell has its own colour,
 * alignment and border.
 */
#include "editors/table/texts/table_text.h"

#include <gtest/gtest.h>

#include "testing/table_session.h"

namespace {

using editors::GetTableHtml;
using editors::GetTablePlainText;

TEST(TableText, TellsSpansBordersColorsAndTexts) {
  test::TableSession session({{"a < b", "c"}, {"d", ""}});
  CJXQPDF_TableDataCell& cell = *session.table().CellAt(0, 1);
  cell.background = 0xFF8000;
  cell.alignment = editors::cell_alignment::kCentre | editors::cell_alignment::kBottom;
  // Only the bottom side is shown, so the other three must be written as "none".
  for (const base::Side side : base::kSides) cell.sides[side].shown = side == base::Side::Bottom;
  cell.sides.bottom.width = 0.5f;
  cell.sides.bottom.color = 0xFF0000;
  const std::u16string html = GetTableHtml(session.editor, &session.table());
  // The cell is 100 by 30 points, which at 1.33 pixels each makes 133 by 39.9. The last two parts
  // look for the white ground of the other cells and for the escaped "<".
  for (const std::u16string_view part :
       {u"<td width=133 height=39.9 rowspan=1 colspan=1 style='vertical-align:bottom;background:#ff8000;"
        u"border-left-style:none;border-bottom-width:0.500000pt;border-bottom-style:solid;"
        u"border-bottom-color:#ff0000;border-right-style:none;border-top-style:none'>\r\n"
        u"<p style='text-align:center'>",
        u"background:#ffffff;", u"&lt;"}) {
    EXPECT_NE(html.find(part), html.npos) << std::string(part.begin(), part.end());
  }
  EXPECT_EQ(GetTablePlainText(session.editor, &session.table(), false), u"a < b c \nd ");
  session.Select(0, 1, 1, 1);
  // The selection is "c" and the empty cell below it, which adds nothing behind the line break.
  EXPECT_EQ(GetTablePlainText(session.editor, &session.table(), true), u"c \n");
  EXPECT_TRUE(GetTableHtml(session.editor, nullptr).empty());
}

}  // namespace
