#include "editors/table/table_editor.h"

#include <gtest/gtest.h>

#include <sstream>

#include "editors/table/table_change.h"
#include "editors/text/text_editor.h"
#include "pdf/page/path_object.h"
#include "pdf/page/text_object.h"
#include "testing/edit_session.h"

namespace {

using editors::TableSelect;
namespace command = editors::table_command;

// Three columns by three rows of 60 by 20 units. The first two cells are one, and coloured.
constexpr std::string_view kTable = R"(
1 0.8 0.4 rg 20 140 120 20 re f
0 g BT /F 9 Tf 25 146 Td (Region and place) Tj ET BT /F 9 Tf 145 146 Td (Year) Tj ET
BT /F 9 Tf 25 126 Td (North) Tj ET BT /F 9 Tf 85 126 Td (Kiel) Tj ET BT /F 9 Tf 145 126 Td (2021) Tj ET
BT /F 9 Tf 25 106 Td (South) Tj ET BT /F 9 Tf 85 106 Td (Rome) Tj ET BT /F 9 Tf 145 106 Td (2022) Tj ET
1 w 20 160 m 200 160 l S 20 140 m 200 140 l S 20 120 m 200 120 l S 20 100 m 200 100 l S
20 100 m 20 160 l S 80 100 m 80 140 l S 140 100 m 140 160 l S 200 100 m 200 160 l S
BT /F 9 Tf 20 50 Td (Text below) Tj ET)";

class TableSession : public test::FormSession {
 public:
  explicit TableSession(std::string_view content = kTable)
      : test::FormSession(Build(content)), view(Open(0)) {
    sdk().SetEditMode(pdf::EditMode::Content);
    manager().OpenPage(view);
    for (const auto& handle : manager().GetRegistry().GetPageHandles(&view)) {
      if (auto* const found = CJXQPDF_TableEditor::AsTableHandle(handle.get())) table = found;
    }
  }
  static std::string Build(std::string_view content) {
    test::PdfBuilder pdf;
    const std::string font =
        pdf.Add("<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>");
    pdf.AddPage(content, "/MediaBox[0 0 300 300]/Resources<</Font<</F " + font + ">>>>");
    return pdf.Build();
  }

  pdf::UndoRecorder* GetUndoRecorder() override { return &undo; }
  CJXQPDF_EditManager& manager() { return FormFillEnvGetEditManager(*environment); }
  CJXQPDF_TableEditor& editor() {
    return dynamic_cast<CJXQPDF_TableEditor&>(*manager().GetEditorByKind(editors::Kind::Table));
  }
  CJXQPDF_Page& page() { return *view.PageViewGetPDFPage(); }
  std::vector<const CJXQPDF_PageObject*> Objects() {
    std::vector<const CJXQPDF_PageObject*> objects;
    for (const auto& object : page().GetObjects()) objects.push_back(object.get());
    return objects;
  }
  // Each cell with its place, spans and text.
  std::string Cells() const {
    std::ostringstream text;
    table->ForEachCell([&](const TableCellPtr& cell) {
      text << cell->row << cell->column << cell->row_span << cell->column_span << '=';
      for (const auto& content : cell->GetContents()) {
        const auto* const block = CJXQPDF_TextEditor::AsTextHandle(content.get());
        if (!block) continue;
        for (const TextBoxLine& line : block->GetTextBoxRecord().lines) {
          for (const auto& object : line.objects) {
            for (const char16_t unit : std::u16string(object->object->GetUnicodeText()))
              text << static_cast<char>(unit);
          }
        }
      }
      text << ' ';
    });
    return text.str();
  }

  host::UndoStack undo;
  CPDFSDK_ViewPage& view;
  CJXQPDF_TableEditHandle* table = nullptr;
};

TEST(TableEditor, ARecognisedTableHasItsCells) {
  TableSession session;
  ASSERT_TRUE(session.table);
  EXPECT_EQ(session.Cells(),
            "0012=Region and place 0211=Year 1011=North 1111=Kiel 1211=2021 2011=South 2111=Rome 2211=2022 ");
  EXPECT_TRUE(session.table->IsWhole());
  EXPECT_EQ(session.table->CellAt(0, 0)->background, 0xFFCC66);
  EXPECT_EQ(session.table->CellAt(1, 1)->background, -1);
  const CJXQ_FloatRect rect = session.table->CellAt(1, 1)->GetRect();
  EXPECT_NEAR(rect.left, 80, 0.6);
  EXPECT_NEAR(rect.top, 140, 0.6);
  for (const base::Side side : base::kSides) {
    const TableBorderSide& border = session.table->CellAt(1, 1)->sides[side];
    EXPECT_TRUE(border.IsPresent());
    EXPECT_NEAR(border.width, 1, 0.01);
  }
}

TEST(TableEditor, ATableThatIsOnlyLookedAtChangesNothing) {
  TableSession session;
  ASSERT_TRUE(session.table);
  const auto before = session.Objects();
  session.editor().SelectHandle(session.table, true);
  session.editor().NotifyChanged(session.table);
  session.editor().SelectCells(session.table, TableSelect::All);
  session.manager().DeselectAllOnPage(&session.view);
  EXPECT_EQ(session.Objects(), before);
  EXPECT_EQ(session.page().edited_kinds, 0u);
}

}  // namespace
