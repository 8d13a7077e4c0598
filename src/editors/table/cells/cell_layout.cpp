// Arranges the contents of a cell.

#include <algorithm>
#include <cmath>
#include <span>

#include "base/function_ref.h"
#include "editors/manager/edit_manager.h"
#include "editors/section/section_edit.h"
#include "editors/table/cells/cell_format.h"
#include "editors/table/cells/content_moves.h"
#include "editors/table/lines/table_operations.h"
#include "editors/table/table_editor.h"
#include "editors/text/text_editor.h"
#include "pdf/edit/row_texts.h"

using editors::IsNearZero;
using editors::IsUprightText;
using editors::kTolerance;
using editors::RectOfContent;
using editors::SetTextWidth;
using editors::ShiftForAlignment;
namespace alignment = editors::cell_alignment;

namespace {

struct PlacedContent {
  std::shared_ptr<CJXQPDF_EditHandle> handle;
  CJXQ_FloatRect rect;  // its new place
  // Whether it is a text with the width of the cell. Its paragraphs are aligned then, not its box.
  bool fills_width = false;
};

// Pictures that lie on each other, such as one and its shadow. They are placed as one.
struct Stack {
  CJXQ_FloatRect PlaceOf(const CJXQ_FloatRect& picture) const {
    const float left = now.left + (picture.left - before.left) * scale;
    const float top = now.top - (before.top - picture.top) * scale;
    return {left, left + picture.Width() * scale, top - picture.Height() * scale, top};
  }

  CJXQ_FloatRect before, now;
  float scale = 1;
};

CJXQ_FloatRect BoxAroundStack(const CJXQ_FloatRect& picture, std::span<const CJXQ_FloatRect> pictures) {
  constexpr float kMost = 0.5f;
  CJXQ_FloatRect box = picture;
  for (const CJXQ_FloatRect& other : pictures) {
    if (other.HorizontalOverlapAtLeast(picture, kMost) && other.VerticalOverlapAtLeast(picture, kMost))
      box.Union(other);
  }
  return box;
}

CJXQ_FloatRect WithTopAt(CJXQ_FloatRect rect, float top) {
  rect.Translate(0, top - rect.top);
  return rect;
}

// Whether a text of this size fits into the space beside a picture.
bool FitsInto(const CJXQ_FloatRect& room, const CJXQ_FloatRect& text) {
  constexpr float kUsableHeight = 0.95f;
  return !room.IsEmpty() &&
         room.Width() * room.Height() * kUsableHeight - text.Width() * text.Height() >= kTolerance;
}

// Whether the lines of a text would be like those that it has now if it had the width of this place.
bool KeepsLines(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, const CJXQ_FloatRect& place,
                base::FunctionRef<bool(const CJXQPVT_Line&, const CJXQPVT_Line&)> are_alike) {
  CJXQPDF_VariableText& layout = editors::SectionOf(text)->GetEdit().GetVariableText();
  const std::vector<CJXQPVT_Line> before = pdf::LinesOf(layout);
  bool keeps = false;
  editors::TryTextWidth(text_editor, text, place.left, place.right,
                        [&] { keeps = std::ranges::equal(pdf::LinesOf(layout), before, are_alike); });
  return keeps;
}

bool EndAlike(const CJXQPVT_Line& a, const CJXQPVT_Line& b) { return a.line_end == b.line_end; }

bool BeginAndEndAlike(const CJXQPVT_Line& a, const CJXQPVT_Line& b) {
  constexpr float kSamePlace = 1;
  return EndAlike(a, b) && std::abs(a.x - b.x) < kSamePlace;
}

// Whether lines that fit into this place end where they do for themselves, not at the edge of a cell that was
// so wide: they would take up words of the next ones, or break for less than a point.
bool HasLinesOfItsOwn(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, const CJXQ_FloatRect& place,
                      float old_width) {
  constexpr float kTolerated = 1;
  const float own_width = RectOfContent(text).Width();
  if (own_width > place.Width() + kTolerated) return false;
  // A narrower cell is no reason to join any lines. The paddings of the old one are not known exactly.
  const float spare = 2 * editors::SectionOf(text)->GetLetterSize();
  const float width =
      place.Width() < old_width ? place.Width() : std::max(old_width - spare, own_width + kTolerated);
  return !KeepsLines(text_editor, text, {place.left, place.left + width, place.bottom, place.top}, EndAlike);
}

// Typed letters lack the kerning of those that they replace. A line that stands by itself may get longer than
// its column by so much.
float RoomForKerning(CJXQPDF_PageSectionEdit& section) {
  constexpr float kUsualKerning = 0.1f;  // of all letters together, in font sizes
  const auto lines = section.GetSectionLineProps(0);
  const bool is_one_line = section.GetSectionCount() == 1 && lines && lines->size() == 1;
  return is_one_line && section.GetCurrentAlignment() == 0 ? kUsualKerning * section.GetLetterSize() : 0;
}

}  // namespace

bool CJXQPDF_TableEditor::PlaceCellContent(Cell& cell, const CJXQ_FloatRect& area, Undoable undoable,
                                           bool keep_order, std::optional<float> old_width) {
  if (area.IsEmpty() || !GetManager()) return false;
  if (!keep_order) cell.SortContentObjects();
  const editors::NoRefresh no_refresh(*this);
  if (cell.HasDrawings()) {
    if (cell.GetContentBounds().Width() - area.Width() >= kTolerance)
      BreakTextsBetweenDrawings(cell, area, undoable);
    const CJXQ_FloatRect all = cell.GetContentBounds();
    const int across = all.Width() > area.Width() ? alignment::kLeft : cell.GetHorizontalAlignment();
    const int down = all.Height() > area.Height() ? alignment::kTop : cell.GetVerticalAlignment();
    return MoveHandlesBy(cell.GetContents(), ShiftForAlignment(all, area, across | down), undoable);
  }
  std::vector<PlacedContent> placed;
  float top = area.top;
  CJXQ_FloatRect room;  // to the right of the last picture
  bool keeps_heights = old_width.has_value();
  std::vector<CJXQ_FloatRect> pictures;
  for (const auto& handle : cell.GetContents())
    if (!handle->IsTextHandle()) pictures.push_back(RectOfContent(*handle));
  Stack stack;
  for (auto& handle : cell.GetContents()) {
    IJXQPDF_EditorBase* const editor = GetManager()->GetEditorOf(handle.get());
    if (!editor || !editor->SelectHandle(handle.get(), false)) continue;
    if (IsUprightText(*handle)) {
      const int across = cell.GetHorizontalAlignment();
      const float old_height = RectOfContent(*handle).Height();
      if (editors::IsAlignedAs(*handle, across)) editors::AlignParagraphs(*handle, across, undoable);
      const bool keeps_lines = old_width && HasLinesOfItsOwn(*editor, *handle, area, *old_width);
      if (!keeps_lines) SetTextWidth(*editor, *handle, area.left, area.right, undoable);
      const bool is_beside = FitsInto(room, RectOfContent(*handle));
      if (is_beside) SetTextWidth(*editor, *handle, room.left, room.right, undoable);
      CJXQ_FloatRect rect = WithTopAt(RectOfContent(*handle), is_beside ? room.top : top);
      keeps_heights = keeps_heights && !is_beside && std::abs(rect.Height() - old_height) < kTolerance;
      if (keeps_lines && !is_beside) rect.Translate(ShiftForAlignment(rect, area, across).x, 0);
      room.top = rect.bottom;
      if (!is_beside) room = {};
      top = std::min(top, rect.bottom);
      placed.push_back({handle, rect, /*fills_width=*/!is_beside});
      continue;
    }
    keeps_heights = false;
    CJXQ_FloatRect rect = RectOfContent(*handle);
    const CJXQ_FloatRect whole = handle->IsTextHandle() ? rect : BoxAroundStack(rect, pictures);
    if (whole != stack.before) {
      const bool is_too_wide = !handle->IsTextHandle() && whole.Width() - area.Width() >= kTolerance;
      const float scale = is_too_wide ? area.Width() / whole.Width() : 1;
      const float right = area.left + whole.Width() * scale, bottom = top - whole.Height() * scale;
      stack = {.before = whole, .now = {area.left, right, bottom, top}, .scale = scale};
    }
    const CJXQ_FloatRect place = stack.PlaceOf(rect);
    if (stack.scale < 1) {
      editor->Resize(handle.get(), rect, place, /*bind_to_table=*/false, undoable);
      rect = RectOfContent(*handle);
    }
    rect = WithTopAt(rect, place.top);
    rect.Translate(place.left - rect.left, 0);
    top = stack.now.bottom;
    room = {stack.now.right, area.right, stack.now.bottom, stack.now.top};
    placed.push_back({handle, rect});
  }

  CJXQ_FloatRect all, group;  // `group` is aligned as a whole
  for (const PlacedContent& content : placed) {
    all.UnionNonEmpty(content.rect);
    if (!content.fills_width) group.UnionNonEmpty(content.rect);
  }
  const bool overflows = all.Height() - area.Height() >= kTolerance;
  const float down =
      ShiftForAlignment(all, area, overflows ? alignment::kTop : cell.GetVerticalAlignment()).y;
  const float across = ShiftForAlignment(group, area, cell.GetHorizontalAlignment()).x;
  for (const PlacedContent& content : placed) {
    const CJXQ_FloatRect now = RectOfContent(*content.handle);
    const CJXQ_PointF by = {content.rect.left - now.left + (content.fills_width ? 0 : across),
                            keeps_heights ? 0 : content.rect.top - now.top + down};
    MoveHandleBy(*content.handle, by, undoable);
  }
  return true;
}

// Breaks the texts that are too wide for the cell and have no drawing beside them, and moves down what stands
// below them.
void CJXQPDF_TableEditor::BreakTextsBetweenDrawings(const Cell& cell, const CJXQ_FloatRect& area,
                                                    Undoable undoable) {
  const Cell::Handles contents = cell.GetContents();
  for (const HandlePtr& text : contents) {
    const CJXQ_FloatRect before = RectOfContent(*text);
    const auto is_beside = [&](const HandlePtr& other) {
      constexpr float kSameLine = 0.1f;  // of the smaller height
      return other != text && RectOfContent(*other).VerticalOverlapAtLeast(before, kSameLine);
    };
    IJXQPDF_EditorBase* const editor = text->IsTextHandle() ? GetTextEditor(text.get()) : nullptr;
    if (!editor || before.Width() - area.Width() < kTolerance || std::ranges::any_of(contents, is_beside) ||
        !editor->SelectHandle(text.get(), false) || !IsUprightText(*text))
      continue;
    SetTextWidth(*editor, *text, before.left, before.left + area.Width(), undoable);
    const float growth = before.bottom - RectOfContent(*text).bottom;
    for (const HandlePtr& other : contents) {
      if (other != text && RectOfContent(*other).Center().y < before.bottom)
        MoveHandleBy(*other, {0, -growth}, undoable);
    }
  }
}

bool CJXQPDF_TableEditor::PlaceAllCellContents(Table* table, Undoable undoable) {
  if (!AsTableHandle(table)) return false;
  for (const Table::Row& row : std::vector<Table::Row>(table->rows)) {
    for (const TableCellPtr& cell : row) PlaceCellContent(*cell, cell->GetContentRect(), undoable);
    if (!row.empty()) lines().GrowRowToContent(*table, row.front()->row, undoable);
  }
  return true;
}

bool CJXQPDF_TableEditor::MoveHandleBy(Handle& content, CJXQ_PointF by, Undoable undoable) {
  IJXQPDF_EditorBase* const editor = GetManager() ? GetManager()->GetEditorOf(&content) : nullptr;
  if (!editor) return false;
  if (IsNearZero(by.x) && IsNearZero(by.y)) return true;
  if (!editor->SelectHandle(&content, false)) return false;
  const editors::NoRefresh no_refresh(*this);
  // The boxes of turned texts are in their own coordinate system.
  const CJXQ_PointF in_object =
      editor->MapPointToObject(&content, by) - editor->MapPointToObject(&content, {});
  CJXQ_FloatRect target = content.GetObjectRect(false);
  target.Translate(in_object.x, in_object.y);
  // The undo history contains a new text only once something was typed into it.
  if (content.Has(editors::handle_flag::kNewText)) undoable = Undoable::No;
  const bool moved = editor->Move(&content, target, /*bind_to_table=*/false, undoable);
  content.SetTrackRect({});
  return moved;
}

bool CJXQPDF_TableEditor::MoveHandlesBy(const std::vector<HandlePtr>& contents, CJXQ_PointF by,
                                        Undoable undoable) {
  for (const HandlePtr& content : contents) {
    if (content) MoveHandleBy(*content, by, undoable);
  }
  return true;
}

bool CJXQPDF_TableEditor::FitTextBox(Handle& text, Undoable undoable, bool keep_lines) {
  Table* const table = AsTableHandle(text.GetOwner());
  CJXQPDF_TextEditor* const editor = GetTextEditor(&text);
  if (!table || !editor || !editor->SelectHandle(&text, false) || !IsUprightText(text)) return true;
  const editors::NoRefresh no_refresh(*this);
  // Lines may break elsewhere afterwards: the head of a line would be another place in the text.
  CJXQ_Edit& edit = editors::SectionOf(text)->GetEdit();
  const auto [begin, end] = edit.GetSel();
  const bool was_selected = edit.IsSelected();
  const TableCellPtr cell = table->CellOf(text);
  if (cell && undoable == Undoable::Yes && !text.Has(editors::handle_flag::kNewText) &&
      editors::IsAlignedAs(text, cell->GetHorizontalAlignment()))
    editors::AlignParagraphs(text, cell->GetHorizontalAlignment(), undoable);
  CJXQ_FloatRect place = format().GetTextPlacementRect(*table, text);
  CJXQPDF_PageSectionEdit& section = *editors::SectionOf(text);
  if (!place.IsEmpty()) place.right += RoomForKerning(section);
  const bool fits = !keep_lines || place.IsEmpty() ||
                    (!section.KeepsWidth() && KeepsLines(*editor, text, place, BeginAndEndAlike));
  section.SetKeepsWidth(!fits);
  if (fits && !place.IsEmpty()) SetTextWidth(*editor, text, place.left, place.right, undoable);
  // The cell does not widen for a long word then, which may rather run over a rule than be cut.
  if (cell && editors::HasTextsInOneLine(*cell)) edit.SetWordRoom(editors::RoomForWord(*table, text));
  if (was_selected) {
    edit.SetSelByIndex(begin, end);
  } else {
    edit.SetCaretByIndex(begin);
  }
  text.SetTrackRect({});
  return fits;
}
