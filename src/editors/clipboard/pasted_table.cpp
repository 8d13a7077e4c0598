#include "editors/clipboard/pasted_table.h"

#include <algorithm>

#include "editors/html_paste/table_grid.h"
#include "editors/manager/edit_manager.h"
#include "editors/table/table_undo.h"
#include "editors/text/text_editor.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"

namespace editors {
namespace {

constexpr uint32_t kRgb = 0xFFFFFF;

class CellMeasure {
 public:
  explicit CellMeasure(CPWL_FontMap& fonts) : fonts_(fonts), known_(fonts) {}

  CellSize Measure(const HtmlCell& cell) {
    constexpr float kSpare = 7;  // for the paddings and rounding errors
    constexpr float kLineHeight = 1.2f;
    CellSize size;
    float width = 0, line = 0, word_start = 0;
    const auto end_word = [&] {
      size.least_width = std::max(size.least_width, width - word_start + kSpare);
      word_start = width;
    };
    const auto end_line = [&] {
      end_word();
      size.width = std::max(size.width, width + kSpare);
      size.height += line * kLineHeight;
      width = line = word_start = 0;
    };
    for (const CJXQPVT_Word& word : WordsOfRichText({.runs = cell.text_items}, {}, known_)) {
      if (word.character == u'\n') end_line();
      line = std::max(line, word.font_size);
      const pdf::FontPtr font = fonts_.GetFontByIndex(word.font_index);
      const uint32_t code = word.props.char_code != pdf::kNoCharCode || word.character < u' '
                                ? word.props.char_code
                                : fonts_.GetCharCodeInFont(word.font_index, word.code_point);
      if (font && code != pdf::kNoCharCode)
        width += static_cast<float>(font->GetCharAdvance(code)) * word.font_size / 1000;
      if (word.character == u' ') end_word();
    }
    if (line > 0) end_line();
    return size;
  }

 private:
  CPWL_FontMap& fonts_;
  PasteFonts known_;
};

// Cells themselves are aligned to one side.
void JustifyCells(const CJXQPDF_TableEditHandle& handle, const HtmlTable& table) {
  for (const std::vector<HtmlCell>& row : table.rows) {
    for (const HtmlCell& source : row) {
      const TableCellPtr cell = handle.CellAt(source.row, source.column);
      if (!cell || source.para_align != HtmlParaAlign::Justify) continue;
      for (const auto& text : cell->GetContents()) {
        CJXQPDF_TextEditHandle* const block = CJXQPDF_TextEditor::AsTextHandle(text.get());
        if (!block || !block->section) continue;
        block->section->SelectAll();
        block->section->ApplyTextFormat({.mask = pdf::text_format::kAlignment, .alignment = 3}, Undoable::No);
        block->section->SelectNone();
      }
    }
  }
}

}  // namespace

MergeSectionRecord BuildTableModel(const HtmlTable& table, CJXQ_PointF corner) {
  MergeSectionRecord record;
  record.rect = table.bounds;
  record.rect.Translate(corner.x, corner.y);
  for (const std::vector<HtmlCell>& row : table.rows) {
    std::vector<MergeTableCell>& cells = record.rows.emplace_back();
    for (const HtmlCell& source : row) {
      MergeTableCell& cell = cells.emplace_back();
      cell.row = source.row;
      cell.column = source.column;
      cell.row_span = source.row_span;
      cell.column_span = source.col_span;
      if (source.background) cell.background = static_cast<int>(*source.background & kRgb);
      for (const base::Side side : base::kSides) {
        const HtmlBorder& border = source.borders[side];
        cell.sides[side] = {.color = static_cast<int>(border.color & kRgb),
                            .style = border.is_solid ? TableBorderSide::kSolid : TableBorderSide::kHidden,
                            .width = border.width,
                            .shown = border.is_set};
      }
      cell.alignment = static_cast<int>(source.h_align) | static_cast<int>(source.v_align);
      cell.rect = source.rect;
      cell.rect.Translate(corner.x, corner.y);
    }
  }
  return record;
}

std::shared_ptr<CJXQPDF_TableEditHandle> PasteTable(CJXQPDF_TableEditor& editor, CPDFSDK_ViewPage& page,
                                                    HtmlTable table, CJXQ_PointF corner, CPWL_FontMap& fonts,
                                                    Undoable undoable) {
  constexpr float kMargin = 10;
  CJXQPDF_EditManager* const manager = editor.GetManager();
  CellMeasure measure(fonts);
  const float room = page.PageViewGetPDFPage()->GetBBox().Width() - kMargin;
  if (!manager || !LayoutTableGrid(table, room, [&](const HtmlCell& cell) { return measure.Measure(cell); }))
    return nullptr;
  const std::shared_ptr<CJXQPDF_TableEditHandle> handle =
      editor.BuildTableFromDescription(page, BuildTableModel(table, corner));
  if (!handle) return nullptr;

  const NoRefresh no_refresh(editor);
  EditHandleLayerOrder& order = manager->GetLayerOrder();
  handle->SetLayer(order.HighestLayer(&page) + 1);
  order.AddAndSort(handle);
  PasteFonts known(fonts);
  for (const std::vector<HtmlCell>& row : table.rows) {
    for (const HtmlCell& source : row) {
      const TableCellPtr cell = handle->CellAt(source.row, source.column);
      if (!cell || source.text_items.empty()) continue;
      const auto text = editor.CreateCellText(*handle, *cell, cell->GetRect().Center());
      CJXQPDF_TextEditHandle* const block = CJXQPDF_TextEditor::AsTextHandle(text.get());
      if (!block || !block->section) continue;
      CJXQPDF_PageSectionEdit& section = *block->section;
      const std::vector<CJXQPVT_Word> words =
          WordsOfRichText({.runs = source.text_items}, section.GetWordProps(), known);
      section.GetEdit().InsertWords(words, /*undo=*/false);
      section.NotifyChanged();
      ClearFlagBits(block->flags, handle_flag::kNewText);
    }
  }
  editor.PlaceAllCellContents(handle.get(), Undoable::No);
  JustifyCells(*handle, table);
  handle->SetModified(true);
  handle->drawing.Show(*handle);
  handle->drawing.Update(*handle);
  editor.MarkDirty(&page, Kind::Path);
  editor.SetPageModified(&page, true);
  if (undoable == Undoable::Yes)
    editor.RecordUndo(&page, std::make_unique<CJXQPDF_TablePasteRedoUndo>(editor, *handle), Kind::Table);
  return handle;
}

}  // namespace editors
