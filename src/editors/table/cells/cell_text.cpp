// Handles typing in cells. The contents are arranged again, and the row or the column grows if necessary.

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/text/unicode_classes.h"
#include "editors/manager/edit_manager.h"
#include "editors/section/section_edit.h"
#include "editors/section/typing_properties.h"
#include "editors/table/cells/content_moves.h"
#include "editors/table/cells/empty_fields.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_command.h"
#include "editors/text/text_editor.h"
#include "pdf/font/fonts/pdf_font.h"
#include "pdf/font/fonts/wingdings.h"
#include "pdf/form/controls/keys.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"
#include "pdf/page/solid_ground.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/merge_geometry.h"

using editors::IsNearZero;
using editors::SectionOf;
namespace flag = editors::handle_flag;

// ---- Changes of a text ----

// Returns how much wider a cell must be for a number or a long word in one piece, if the page has room for
// that.
static float GetRoomForCutWord(const CJXQPDF_TableEditHandle& table, const CJXQPDF_TableDataCell& cell,
                               CJXQPDF_EditHandle& text) {
  // Without this, a word exactly as wide as its room could still be broken by rounding.
  constexpr float kRounding = 0.1f;
  // A turned text counts as having no cut word, so no width is asked for it here.
  const float width = editors::IsUprightText(text) ? editors::WidthOfCutWord(text) : 0;
  // For a word of 110 in a content rectangle 97 wide this is 110 + 0.1 - 97 = 13.1. A word with
  // room to spare gives a negative number, which can't widen the column, as the caller stops at 0
  // or less.
  const float over = width > 0 ? width + kRounding - cell.GetContentRect().Width() : 0;
  // The table as a whole gets wider by this much, so its right edge is tested and not the cell's.
  // With the table ending at 590 on a page ending at 612, 13.1 is granted, but for 30 the answer
  // is 0 and the word stays cut.
  return table.GetObjectRect().right + over < table.GetPDFPage()->GetBBox().right ? over : 0;
}

// Runs change on a text and lets the cell, its row and its column follow, all in one undo group.
// The bottom of the text before and after change tells how far its neighbours in the cell have to
// move. If text is no text handle in a table's cell, or can't be selected, change isn't run and
// the result is false. Otherwise the result is true, whatever change returned.
bool CJXQPDF_TableEditor::ChangeCellText(Handle* text, base::FunctionRef<bool()> change, bool may_widen) {
  Table* const table = text ? AsTableHandle(text->GetOwner()) : nullptr;
  const TableCellPtr cell = table ? table->CellOf(*text) : nullptr;
  CJXQPDF_TextEditor* const text_editor = GetTextEditor(text);
  if (!cell || !text->IsTextHandle() || !text_editor || !text_editor->SelectHandle(text, true)) return false;
  // The raw pointers are used nearly to the end, so both handles are held while change and the
  // table operations run.
  const HandlePtr keep_table = table->shared_from_this(), keep_text = text->shared_from_this();
  // Becomes the union of the old and the new bounds, so that places which the text or the table
  // has left are painted again, too.
  CJXQ_FloatRect area = table->GetObjectRect();
  area.UnionNonEmpty(text->GetBoundingRect());
  const float old_growth = table->room_below.growth;
  {
    const editors::NoRefresh no_refresh(*this);
    BeginUndoGroup();
    // A new text is added to the undo history together with its first characters.
    if (text->Has(flag::kNewText))
      RecordUndo(table->page, MakeTableBindUndo(*table, *text, /*contained=*/true), text->kind);
    // Texts often reach a little over the paddings that the others in their column and row have.
    const float overflow = table->has_new_layout ? 0 : TableOperationContext::GetOverflow(*cell);
    // How far the text already hung over the right padding. It is subtracted further down, so that
    // only new overhang widens the column: where the room ends at 148.5, a text that reached to
    // 150 and now reaches to 156 needs 156 - 148.5 - 1.5 = 6.
    const float overhang =
        std::max(text->GetBoundingRect(/*with_owner=*/false).right - cell->GetContentRect().right, 0.0f);
    // This comes before old_rect is taken, so that growth measures the change alone and not the
    // fitting.
    bool fits = FitTextBox(*text, Undoable::Yes, /*keep_lines=*/!text->Has(flag::kNewText));
    const CJXQ_FloatRect old_rect = text->GetObjectRect(false);
    // The result isn't needed: the steps below go by the measured rectangles, which stay the same
    // if nothing was changed.
    change();
    // Only a text that needs another line breaks the others elsewhere.
    if (!fits && text->GetObjectRect(false).Height() > old_rect.Height() + editors::kTolerance)
      fits = FitTextBox(*text, Undoable::Yes);
    // y goes up on a page, so a text that gets longer has a positive growth: from a bottom of 676
    // to one of 664 it is 12. Deleting a line gives a negative one.
    const float growth = old_rect.bottom - text->GetObjectRect(false).bottom;
    const bool keeps_places = editors::HasTextsInOneLine(*cell);
    constexpr float kLeastLine = 0.5f;  // in font sizes; digits of another font may just be a little higher
    // At a letter size of 10, a growth of 1.5 still counts as the same number of lines, while one
    // of 12 counts as a new line.
    const bool has_as_many_lines = std::abs(growth) < kLeastLine * SectionOf(*text)->GetLetterSize();
    // Either the contents keep their arrangement and only make way for the growth, or, in the
    // branch below, the whole cell is laid out afresh.
    if (!IsNearZero(growth) && (keeps_places || !fits || has_as_many_lines)) {
      for (const HandlePtr& other : cell->GetContents()) {
        const CJXQ_FloatRect rect = other->GetBoundingRect(/*with_owner=*/false);
        // old_rect is used because the text has already changed. Contents beside it, which share
        // none of its width, stay where they are.
        const bool is_below =
            rect.Center().y < old_rect.bottom && rect.left < old_rect.right && rect.right > old_rect.left;
        if (other.get() != text && is_below) MoveHandleBy(*other, {0, -growth}, Undoable::Yes);
      }
      // The text has grown downwards, so the contents are lifted by the part of the growth that
      // their alignment asks for. For a growth of 12 that is 12 at the bottom, 6 in the middle and
      // 0 at the top.
      const int down = cell->GetVerticalAlignment();
      const float share = down == editors::cell_alignment::kBottom   ? 1
                          : down == editors::cell_alignment::kMiddle ? 0.5f
                                                                     : 0;
      // The contents may rise only as far as there is room above them: of a lift of 12 with 4
      // free, 4 are left. A negative growth passes through the minimum unchanged and lowers them.
      const float free = std::max(cell->GetContentRect().top - cell->GetContentBounds().top, 0.0f);
      if (!keeps_places)
        MoveHandlesBy(cell->GetContents(), {0, std::min(growth * share, free)}, Undoable::Yes);
    } else if (!IsNearZero(growth)) {
      PlaceCellContent(*cell, cell->GetContentRect(), Undoable::Yes);
    }
    lines().GrowCellToContent(*table, *cell, Undoable::Yes, overflow);
    // The greater height of the two covers both reasons for a lower row: a text that has lost
    // lines by deletion, and one that needs fewer after the column was widened.
    const float room = std::max(old_rect.Height(), text->GetObjectRect(false).Height());
    // A cell that was too narrow for its paddings has them again after it has grown, and may need a second
    // step.
    for (int i = 0; may_widen && !keeps_places && i < 2; ++i) {
      const TableCellPtr now = table->CellOf(*text);  // the cell may have been replaced
      if (!now) break;
      const float right = text->GetBoundingRect(/*with_owner=*/false).right;
      // The larger of two needs: what newly hangs over the right padding, and what a cut word
      // lacks to stand in one piece.
      const float over =
          std::max(right - now->GetContentRect().right - overhang, GetRoomForCutWord(*table, *now, *text));
      if (over <= 0) break;
      lines().ResizeColumn(*table, now->column, base::Side::Right, over, Undoable::Yes, now.get());
      lines().GrowCellToContent(*table, *now, Undoable::Yes, overflow);
    }
    // In a wider cell the text may need fewer lines than the row has just grown for.
    if (text->GetObjectRect(false).Height() < room - editors::kTolerance)
      lines().ShrinkGrownRow(*table, cell->row, Undoable::Yes);
    area.UnionNonEmpty(table->GetObjectRect());
    // If room_below has changed, the table's own rectangle isn't enough, and the whole page is
    // drawn again.
    const bool has_pushed = table->room_below.growth != old_growth;
    if (has_pushed) area.UnionNonEmpty(table->GetPDFPage()->GetBBox());
    // Recorded after the changes it belongs to. The group is undone in reverse, but its last item
    // is asked to stay last, so that the refresh follows the changes in both directions.
    RecordUndo(table->page,
               std::make_unique<CJXQPDF_TableRefreshRedoUndo>(*this, *table, area, cell->GetRect()),
               table->kind);
    EndUndoGroup(/*reverse_undo=*/true, /*last_item_last=*/true);
  }
  InvalidateArea(table->page, area);
  ReportCommand("EditTableText", true);
  return true;
}

// ChangeCellText has checked that there is a text editor before the function passed to it runs, so
// that one needs no test of its own. True means that the text belongs to a cell, not that
// characters were inserted.
bool CJXQPDF_TableEditor::InsertText(Handle* text, std::u16string_view characters) {
  return ChangeCellText(text, [&] { return GetTextEditor(text)->InsertText(text, characters); });
}

bool CJXQPDF_TableEditor::InsertTextWithFont(Handle* text, std::u16string_view font,
                                             std::u16string_view characters) {
  return ChangeCellText(text,
                        [&] { return GetTextEditor(text)->InsertTextWithFont(text, font, characters); });
}

// The cell is arranged again after the input method has finished.
bool CJXQPDF_TableEditor::SetCompositionText(Handle* text, std::u16string_view characters, int cursor) {
  if (!text || !AsTableHandle(text->GetOwner()) || !GetTextEditor(text)) return false;
  // Only the text box is fitted, and without an undo step, as the characters are still
  // provisional. Row and column keep their sizes.
  FitTextBox(*text, Undoable::No);
  return GetTextEditor(text)->SetCompositionText(text, characters, cursor);
}

// Returns what the command itself returned, not the result of ChangeCellText. So it is false both
// for a text outside a cell and for a command that had no effect.
bool CJXQPDF_TableEditor::ApplyTextCommandToCellText(Handle& text, const CJXQPDF_SectionTextFormat& format,
                                                     bool many) {
  bool applied = false;
  const bool is_cell_text = ChangeCellText(&text, [&] {
    applied = GetTextEditor(&text)->ExecuteCommand(&text, TextCommand(format), text.page);
    return applied;
  });
  // With many set no notice is sent from here, which leaves it to the caller to send one for
  // several texts.
  if (is_cell_text && !many) NotifyChanged(&text);
  return applied;
}

// Takes either a text in a cell, of which characters are deleted, or the table itself. For a table
// the selection decides what goes: the table, whole rows, whole columns, or just the contents of
// cells.
bool CJXQPDF_TableEditor::DeleteCellSelection(Handle* handle, bool backwards) {
  Table* const table = AsTableHandle(handle);
  if (!table) {
    const auto delete_characters = [&] {
      CJXQPDF_TextEditor& text_editor = *GetTextEditor(handle);
      return backwards ? text_editor.OnBackDelete(handle) : text_editor.DeleteObject(handle);
    };
    // Deleting must not widen the column, even if the text has hung over or had a cut word before.
    return ChangeCellText(handle, delete_characters, /*may_widen=*/false);
  }
  if (!table->HasSelection() || table->Has(flag::kActive))
    return Delete(table, /*mark=*/false, Undoable::Yes);
  const auto covered = table->selection.CollectLinesToChange();
  const auto full = table->selection.CollectFullRowsAndColumns(table->GetRowCount(), table->GetColumnCount());
  // Rows go only if the selection consists of nothing but full rows. In a table of 3 by 3, rows 0
  // and 1 selected from end to end are deleted, while a block of 2 by 2 cells is merely emptied.
  // If everything is selected, rows come first.
  if (!full.rows.empty() && full.rows == covered.rows) return lines().DeleteSelectedRows(table);
  if (!full.columns.empty() && full.columns == covered.columns) return lines().DeleteSelectedColumns(table);
  return ClearTableContent(table, Undoable::Yes);
}

// ---- New texts ----

std::u16string CJXQPDF_TableEditor::GetContentText(Handle& content, std::vector<CJXQPVT_Word>* words) const {
  CJXQPDF_TextEditor* const text_editor = GetTextEditor(&content);
  if (!text_editor || !content.IsTextHandle()) return {};
  // Reading may open a section for a text that had none. It is closed again below, while a text
  // that is being edited keeps its section and its caret.
  const bool was_idle = !SectionOf(content);
  std::vector<CJXQPVT_Word> found;
  std::u16string text;
  text_editor->GetText(&content, words ? *words : found, text);
  if (was_idle) text_editor->DeselectHandle(&content, true);
  return text;
}

// Fonts don't count: a letter that one of them lacks has given the whole text another one.
static bool LookAlike(const CJXQPVT_WordProps& a, const CJXQPVT_WordProps& b, CPWL_FontMap& fonts) {
  constexpr float kSameSize = 0.1f;
  // Bold letters may come from a bold face or from the synthetic style, and both count as the same
  // look. An index without a font is bold only by its style.
  const auto is_bold = [&](const CJXQPVT_WordProps& props) {
    const pdf::FontPtr font = fonts.GetFontByIndex(props.font_index);
    return props.HasStyle(pdf::word_style::kSyntheticBold) || (font && font->GetFace().IsBold());
  };
  return std::abs(a.font_size - b.font_size) < kSameSize && a.fill_color == b.fill_color &&
         is_bold(a) == is_bold(b);
}

// Turned texts are no model: their words would stand turned in a cell beside, too.
std::optional<CJXQPVT_WordProps> CJXQPDF_TableEditor::GetTextStyle(const Cell& cell) const {
  // The first upright content that has a usable letter or digit decides. Contents with nothing but
  // punctuation or signs are passed over, and if none is left the result is empty.
  for (const HandlePtr& content : cell.GetContents()) {
    if (!AnglesNearlyEqual(content->GetRotation(), 0)) continue;
    std::vector<CJXQPVT_Word> words;
    GetContentText(*content, &words);
    CPWL_FontMap& fonts = content->page->GetSDKDocument().FormFillGetOrCreateFontMap();
    // The signs of boxes to tick have fonts in which letters are other signs.
    const auto word = std::ranges::find_if(words, [&](const CJXQPVT_Word& each) {
      const base::MajorClass kind = base::MajorClassOf(each.code_point);
      const pdf::FontPtr font = fonts.GetFontByIndex(each.props.font_index);
      return (kind == base::MajorClass::Letter || kind == base::MajorClass::Number) && font &&
             !pdf::HasSignsForLetters(*font);
    });
    if (word == words.end()) continue;
    CJXQPVT_WordProps style = editors::TypingProps(word->props);
    style.baseline_offset = 0;  // in another cell's line
    return style;
  }
  return {};
}

// The white letters of a dark head, or of badges, would not be seen in the light cells below them.
static std::optional<CJXQPVT_WordProps> SeenIn(const CJXQPDF_TableEditHandle& table,
                                               const CJXQPDF_TableDataCell& cell, const TableCellPtr& model,
                                               std::optional<CJXQPVT_WordProps> style) {
  constexpr int kLeastContrast = 50;  // of 255
  // Without a style there may be no model either, so model must not be used above this line.
  if (!style) return style;
  // On equal backgrounds the colour can be taken over, unless the letters of the model stand on a
  // ground of their own. That shows if the ground under them differs from the one under this cell.
  if (model->background == cell.background) {
    CJXQ_FloatRect letters;
    for (const auto& content : model->GetContents()) {
      if (content->IsTextHandle()) letters.UnionNonEmpty(content->GetBoundingRect(/*with_owner=*/false));
    }
    const CJXQPDF_Page& page = *table.GetPDFPage();
    const bool has_badge = pdf::GroundUnder(letters, page) != pdf::GroundUnder(cell.GetRect(), page);
    // What is drawn in this cell may be a badge, too.
    if (!has_badge || cell.HasDrawings()) return style;
  }
  const pdf::Argb ground = table.GroundOf(cell);
  // Only a colour too close to the ground is replaced. White (255) on a ground of 230 differs by
  // 25 and is changed, while black (0) differs by 230 and stays.
  if (std::abs(pdf::GrayOf(style->fill_color) - pdf::GrayOf(ground)) < kLeastContrast)
    style->fill_color = pdf::BlackOrWhiteOn(ground);
  return style;
}

std::optional<CJXQPVT_WordProps> CJXQPDF_TableEditor::GetNeighbourTextStyle(Table& table, const Cell& cell) {
  Cells row, column;
  // The steps below rely on the cells coming from left to right and from top to bottom. The cell
  // itself lands in row, but not in column.
  table.ForEachCell([&](const TableCellPtr& other) {
    if (other->row == cell.row) {
      row.push_back(other);
    } else if (other->column == cell.column) {
      column.push_back(other);
    }
  });
  // The nearest first: those to the left, then those to the right; those above, then those below. A row may
  // be new; the head of a column looks different from what stands below it.
  const auto first_to_the_right =
      std::ranges::find_if(row, [&](const TableCellPtr& other) { return other->column > cell.column; });
  // For a cell in column 2 of 0 to 4, the order 0 1 2 3 4 becomes 2 1 0 3 4. The cell itself comes
  // first and is passed over if it has no text to copy from.
  std::reverse(row.begin(), first_to_the_right);
  // For a cell in row 2 of 0 to 4 this gives 1, 3, 4, 0. Rows 1 and 3 are equally near, and the
  // stable sort leaves the upper one first. Row 0 goes last, however near it is.
  std::ranges::stable_sort(column, {}, [&](const TableCellPtr& other) {
    return std::pair(other->row == 0, std::abs(other->row - cell.row));
  });
  // If no cell has a style, the last one tried is returned without one, or a null cell for an
  // empty list. So the style has to be looked at before the cell.
  const auto find_style = [&](const Cells& cells) {
    std::pair<TableCellPtr, std::optional<CJXQPVT_WordProps>> found;
    for (const TableCellPtr& other : cells) {
      found = {other, GetTextStyle(*other)};
      if (found.second) break;
    }
    return found;
  };
  const auto [beside, style_beside] = find_style(row);
  const auto [above, style_above] = find_style(column);
  bool is_as_above = !style_beside;
  if (style_beside && style_above) {
    // Where the text beside looks as its own column does, each column has its look, such as names in bold.
    const TableCellPtr model = above->row > 0 ? table.CellAt(above->row, beside->column) : nullptr;
    // The model stands in the column of the text beside and in the row of the text above. Suppose
    // names of size 14 stand beside values of size 10: the name beside and the model above it are
    // both 14, so the new value takes 10 from above. Row 0 is no model, as it may be a head.
    const std::optional<CJXQPVT_WordProps> style_of_model = model ? GetTextStyle(*model) : std::nullopt;
    CPWL_FontMap& fonts = table.page->GetSDKDocument().FormFillGetOrCreateFontMap();
    is_as_above = style_of_model && LookAlike(*style_beside, *style_of_model, fonts);
  }
  return is_as_above ? SeenIn(table, cell, above, style_above) : SeenIn(table, cell, beside, style_beside);
}

// Makes an empty text at point, adds it to the cell above all other layers, and fits it to the
// cell's alignment and width. None of this is recorded for undo; ChangeCellText does that with the
// first characters. Returns null if the text can't be created or put in order.
IJXQPDF_EditorBase::HandlePtr CJXQPDF_TableEditor::CreateCellText(Table& table, Cell& cell, CJXQ_PointF point,
                                                                  const CJXQPVT_WordProps* style) {
  CJXQPDF_TextEditor* const text_editor = GetTextEditor();
  if (!text_editor || !table.GetPDFPage()) return nullptr;
  const HandlePtr text = text_editor->CreateTextBlockAt(*table.page, point);
  CJXQPDF_PageSectionEdit* const section = text ? SectionOf(*text) : nullptr;
  if (!section) return nullptr;
  if (style) {
    section->SetWordProps(*style);
    section->GetEdit().SetFontSize(style->font_size);
  }
  EditHandleLayerOrder& order = GetManager()->GetLayerOrder();
  text->SetLayer(order.HighestLayer(table.page) + 1);
  if (!order.AddAndSort(text)) return nullptr;
  AddContent(table, cell, *text);

  const CJXQ_FloatRect area = cell.GetContentRect();
  editors::AlignParagraphs(*text, cell.GetHorizontalAlignment(), Undoable::No);
  editors::SetTextWidth(*text_editor, *text, area.left, area.right, Undoable::No);
  // The new text is counted already. If it is alone, the alignment of the cell places it;
  // otherwise it stays near point and is only pushed into the cell.
  if (cell.CountLiveContentObjects() == 1) {
    PlaceCellContent(cell, area, Undoable::No);
  } else {
    const CJXQ_FloatRect rect = editors::RectOfContent(*text);
    const float up = std::max(area.bottom - rect.bottom, 0.0f);
    // A text that reaches 7 below the room moves up by 7, but by no more than the space above it.
    // If it sticks out at the top that space is negative, and the text moves down.
    MoveHandleBy(*text, {0, std::min(up, area.top - rect.top)}, Undoable::No);
  }
  // Font, width and place set here don't count as an edit of the text.
  section->ClearModified();
  return text;
}

// ---- The caret ----

bool CJXQPDF_TableEditor::PlaceCaretInTable(Handle* handle, CJXQ_PointF point) {
  Table* const table = AsTableHandle(handle);
  if (!table || !GetTextEditor() || !CheckPageIsUpright(table->page, /*notify=*/true)) return false;
  const HandlePtr keep_table = table->shared_from_this();
  GetManager()->DropFocus(table->page, /*keep_hover=*/true);
  // This must come before the cell is searched, or a new text left over from an earlier click
  // could be found there.
  GetManager()->GetRegistry().DiscardNewTextHandles(table->page);
  const TableCellPtr cell = table->CellAtPoint(point);
  // A point in the table but in no cell still counts as handled, though no caret is placed.
  if (!cell) return true;
  cell->SortContentObjects();
  if (const TableCellPtr model = editors::FindModelOfEmptyField(*table, *cell, point))
    return PlaceCaretInField(*table, *cell, *model);

  // The text under the pointer, or else the one at the nearest height.
  HandlePtr spare, nearest;
  float least_distance = std::numeric_limits<float>::max();
  for (const HandlePtr& content : cell->GetContents()) {
    if (!content->IsTextHandle()) continue;
    // The first empty text is kept for use if no other is found, so that clicks don't pile up
    // empty texts in a cell.
    if (content->IsEmpty()) {
      if (!spare) spare = content;
      continue;
    }
    const CJXQ_FloatRect rect = content->GetBoundingRect(/*with_owner=*/false);
    // A text under the pointer gets -1, which is less than any distance. Otherwise height decides:
    // for a click at 655, a text centred at 660 (5 away) wins over one at 640 (15 away). On a tie
    // the first one stays.
    const float distance = rect.ContainsPoint(point.x, point.y) ? -1 : std::abs(rect.Center().y - point.y);
    if (distance >= least_distance) continue;
    least_distance = distance;
    nearest = content;
  }
  if (nearest) {
    CJXQPDF_TextEditor& text_editor = *GetTextEditor(nearest.get());
    if (!text_editor.SelectHandle(nearest.get(), true)) return false;
    NotifyChanged(nearest.get());
    text_editor.OnPointerDownInObject(nearest.get(), 0, point);
    return true;
  }

  return PlaceCaretInNewText(*table, *cell, point, std::move(spare));
}

// Expects either an empty text of the cell that can be used again, or null, for which a new one is
// made.
bool CJXQPDF_TableEditor::PlaceCaretInNewText(Table& table, Cell& cell, CJXQ_PointF point, HandlePtr text) {
  const std::optional<CJXQPVT_WordProps> style = GetNeighbourTextStyle(table, cell);
  if (!text) text = CreateCellText(table, cell, point, style ? &*style : nullptr);
  if (!text || !GetTextEditor(text.get())->SelectHandle(text.get(), true)) return false;
  // A text that is used again hasn't been through CreateCellText, so it gets its style here.
  if (style) {
    CJXQPDF_PageSectionEdit& section = *SectionOf(*text);
    section.SetWordProps(*style);
    section.GetEdit().SetFontSize(style->font_size);
  }
  SelectHandle(&table, true);
  // Placed once more, as the style may have changed the height of the line.
  if (cell.CountLiveContentObjects() == 1) PlaceCellContent(cell, cell.GetContentRect(), Undoable::No);
  NotifyChanged(text.get());
  return true;
}

// The new text is level with those of its row, and looks like the others of its column.
bool CJXQPDF_TableEditor::PlaceCaretInField(Table& table, Cell& cell, const Cell& model) {
  const Cell::Handles row = cell.GetContents();
  const auto beside =
      std::ranges::find_if(row, [](const HandlePtr& content) { return content->IsTextHandle(); });
  const CJXQ_FloatRect level = (*beside)->GetBoundingRect(/*with_owner=*/false);
  const std::optional<CJXQPVT_WordProps> style = GetTextStyle(model);
  const CJXQ_FloatRect column = model.GetContentRect();
  const HandlePtr text =
      CreateCellText(table, cell, {column.left, level.Center().y}, style ? &*style : nullptr);
  if (!text || !GetTextEditor(text.get())->SelectHandle(text.get(), true)) return false;
  // Alignment and width of the model replace those that CreateCellText has taken from the cell.
  editors::AlignParagraphs(*text, model.GetHorizontalAlignment(), Undoable::No);
  editors::SetTextWidth(*GetTextEditor(text.get()), *text, column.left, column.right, Undoable::No);
  MoveHandleBy(*text, {0, level.top - editors::RectOfContent(*text).top}, Undoable::No);
  SelectHandle(&table, true);
  NotifyChanged(text.get());
  return true;
}

bool CJXQPDF_TableEditor::OnArrowKey(Handle* content, int key, pdf::EventFlags flags) {
  Table* const table = content ? AsTableHandle(content->GetOwner()) : nullptr;
  IJXQPDF_EditorBase* const editor = table ? GetManager()->GetEditorOf(content) : nullptr;
  if (!editor) return false;
  const CJXQPDF_PageSectionEdit* const section = SectionOf(*content);
  // Content without a section is moved by its own editor, unless it is a text that isn't being
  // edited.
  if (!section) return !content->IsTextHandle() && editor->OnArrowKey(content, key, flags);
  const CJXQPVT_WordPlace caret = section->GetEdit().GetCaretWordPlace();
  editor->OnArrowKey(content, key, flags);
  // A caret that hasn't moved stands at the end of the text in that direction, and only then does
  // the key lead to another cell.
  if (section->GetEdit().GetCaretWordPlace() != caret) return true;

  TableCellPtr cell = table->CellOf(*content);
  if (!cell) return false;
  if (key == pdf::key::kLeft) cell = table->CellBefore(*cell);
  if (key == pdf::key::kUp) cell = table->CellAbove(*cell);
  if (key == pdf::key::kRight) cell = table->CellAfter(*cell);
  if (key == pdf::key::kDown) cell = table->CellBelow(*cell);
  // At the edge of the table the key is left unhandled.
  if (!cell) return false;
  cell->SortContentObjects();
  const Cell::Handles contents = cell->GetContents();
  const auto found =
      std::ranges::find_if(contents, [](const HandlePtr& other) { return other->IsTextHandle(); });
  const HandlePtr text = found != contents.end() ? *found : nullptr;
  // An empty text is handed on to be used again; for null a new one is made in the middle of the
  // cell.
  if (!text || text->IsEmpty())
    return PlaceCaretInNewText(*table, *cell, cell->GetInnerRect().Center(), text);
  if (!GetTextEditor(text.get())->SelectHandle(text.get(), true)) return false;
  NotifyChanged(text.get());
  return true;
}
