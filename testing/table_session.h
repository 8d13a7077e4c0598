#pragma once

// A page with a ruled table that is open for editing, for tests. Columns are 100 wide, rows 30 high.

#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>
#include <vector>

#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "testing/edit_session.h"

namespace test {

class TableSession : public EditSession {
 public:
  using Texts = std::vector<std::vector<std::string>>;
  static constexpr float kLeft = 50, kTop = 700, kWidth = 100, kHeight = 30;

  enum class Drawn { Here };

  // An empty text stands for a cell without one.
  explicit TableSession(const Texts& texts, int rotate = 0)
      : TableSession(Drawn::Here, Draw(texts), BoxAround(texts), rotate) {}
  // Content with a table, on a page of this size. Its fonts are F1 and Sign, its graphics state "Faint"
  // nearly transparent.
  TableSession(Drawn, const std::string& content, const std::string& box = "0 0 595 842", int rotate = 0)
      : EditSession(
            content,
            "/Rotate " + std::to_string(rotate) + "/MediaBox[" + box +
                "] /Resources << /ExtGState << /Faint << /ca 0.2 >> >> /Font << /F1 << "
                "/Type /Font /Subtype /Type1 /BaseFont /Helvetica >> /Sign << /Type /Font /Subtype /Type1 "
                "/BaseFont /Symbol >> >> >>"),
        editor(dynamic_cast<CJXQPDF_TableEditor&>(*manager().GetEditorByKind(editors::Kind::Table))) {
    for (const auto& handle : manager().GetRegistry().GetPageHandles(&view)) {
      if (handle->IsTableHandle()) table_ = std::static_pointer_cast<CJXQPDF_TableEditHandle>(handle);
    }
    Focus();
  }

  CJXQPDF_TableEditHandle& table() { return *table_.lock(); }
  void Focus() { manager().SetFocusHandle(&table()); }
  // From one cell to another.
  void Select(int row, int column, int last_row, int last_column) {
    Focus();
    table().selection.Clear();
    table().ForEachCell([&](const TableCellPtr& cell) {
      if (cell->row >= row && cell->row <= last_row && cell->column >= column && cell->column <= last_column)
        table().SelectCell(cell);
    });
  }
  // All texts of the cell, each followed by a bar.
  std::string TextAt(int row, int column) {
    std::string text;
    const TableCellPtr cell = table().CellAt(row, column);
    if (!cell) return "no cell";
    for (const auto& content : cell->GetContents()) {
      std::vector<CJXQPVT_Word> words;
      std::u16string characters;
      editor.GetTextEditor()->GetText(content.get(), words, characters);
      for (const char16_t c : characters) text += static_cast<char>(c);
      text += '|';
    }
    return text;
  }
  // What the page would be saved as, with nothing selected.
  std::string ContentAtRest() {
    manager().DropFocus(&view, /*keep_hover=*/false);
    return Content();
  }
  void UndoAll() {
    while (undo.Undo()) {
    }
  }
  void RedoAll() {
    while (undo.Redo()) {
    }
  }
  // `before`: the content before all that was done.
  void ExpectUndoAndRedo(const std::string& before) {
    const std::string after = ContentAtRest();
    EXPECT_NE(after, before);
    UndoAll();
    EXPECT_EQ(ContentAtRest(), before);
    RedoAll();
    EXPECT_EQ(ContentAtRest(), after);
  }

  void RepaintRect(IJXQ_Page&, const CJXQ_FloatRect& area) override { repainted.UnionNonEmpty(area); }
  void OnTablesCopied(IJXQ_Page&, const CJXQ_FloatRect& area, const std::set<CJXQPDF_PageObject*>&) override {
    copied_area = area;
  }
  void OnScriptReport(const std::map<std::string, std::string>& report) override {
    reports.push_back(report.at("funcname"));
  }

  CJXQPDF_TableEditor& editor;
  CJXQ_FloatRect repainted, copied_area;
  std::vector<std::string> reports;  // the names of commands

 private:
  static std::string BoxAround(const Texts& texts) {
    const int right = static_cast<int>(2 * kLeft + kWidth * static_cast<float>(texts.front().size()));
    const int bottom = static_cast<int>(kTop - kLeft - kHeight * static_cast<float>(texts.size()));
    return "0 " + std::to_string(std::min(bottom, 0)) + " " + std::to_string(std::max(right, 595)) + " 842";
  }
  static std::string Draw(const Texts& texts) {
    std::ostringstream content;
    for (size_t row = 0; row < texts.size(); ++row) {
      for (size_t column = 0; column < texts[row].size(); ++column) {
        const float left = kLeft + kWidth * static_cast<float>(column);
        const float bottom = kTop - kHeight * static_cast<float>(row + 1);
        content << left << ' ' << bottom << ' ' << kWidth << ' ' << kHeight << " re S\n";
        if (!texts[row][column].empty()) {
          content << "BT /F1 10 Tf " << left + 5 << ' ' << bottom + 11 << " Td (" << texts[row][column]
                  << ") Tj ET\n";
        }
      }
    }
    return content.str();
  }

  std::weak_ptr<CJXQPDF_TableEditHandle> table_;
};

}  // namespace test
