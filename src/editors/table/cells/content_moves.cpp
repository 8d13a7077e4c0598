/*
 * Measures the contents of table cells, breaks their lines at a width and works out where they
 * belong. The first functions compare boxes to tell which texts share a line and how much room
 * lies between them. The others work on a text through its section, which SectionOf returns and
 * which may be null. SetTextWidth, TryTextWidth, IsAlignedAs and WidthOfCutWord use it unchecked,
 * so they need a text known to have one.
 */
#include "editors/table/cells/content_moves.h"

#include <algorithm>
#include <limits>

#include "editors/manager/grips.h"
#include "editors/section/section_edit.h"
#include "pdf/edit/text/line_breaking.h"
#include "pdf/edit/text/text_breaks.h"

namespace editors {

bool IsUprightText(const CJXQPDF_EditHandle& handle) {
  return SectionOf(handle) && IsNearZero(handle.GetRotation());
}

bool AreInOneLine(const CJXQPDF_EditHandle& content, const CJXQPDF_EditHandle& other) {
  // Boxes 10 and 20 high are in one line once they overlap by 4 in height, so a small label beside
  // a tall text still counts.
  constexpr float kSameLine = 0.4f;  // of the smaller height
  return content.GetBoundingRect(/*with_owner=*/false)
      .VerticalOverlapAtLeast(other.GetBoundingRect(/*with_owner=*/false), kSameLine);
}

bool StandsBeside(const CJXQPDF_EditHandle& content, const CJXQPDF_EditHandle& other) {
  const CJXQ_FloatRect a = content.GetBoundingRect(/*with_owner=*/false),
                       b = other.GetBoundingRect(/*with_owner=*/false);
  return AreInOneLine(content, other) && (a.left >= b.right || a.right <= b.left);
}

bool HasTextsInOneLine(const CJXQPDF_TableDataCell& cell) {
  const CJXQPDF_TableDataCell::Handles contents = cell.GetContents();
  return std::ranges::any_of(contents, [&](const auto& text) {
    return text->IsTextHandle() && std::ranges::any_of(contents, [&](const auto& other) {
             // A text overlaps itself in full, so it must be left out of its own comparison.
             return other != text && other->IsTextHandle() && AreInOneLine(*other, *text);
           });
  });
}

float RoomForWord(const CJXQPDF_TableEditHandle& table, const CJXQPDF_EditHandle& text) {
  const float left = text.GetBoundingRect(/*with_owner=*/false).left;
  // Stays at the largest float when nothing stands to the right, so the room is then practically
  // without limit. Otherwise the nearest left edge wins: a text at 55 with others at 155 and 255
  // in its line has room for 100.
  float right = std::numeric_limits<float>::max();
  for (const auto& row : table.rows) {
    for (const auto& cell : row) {
      for (const auto& other : cell->GetContents()) {
        const float next = other->GetBoundingRect(/*with_owner=*/false).left;
        if (other->IsTextHandle() && next > left && StandsBeside(*other, text)) right = std::min(right, next);
      }
    }
  }
  return right - left;
}

CJXQ_FloatRect RectOfContent(const CJXQPDF_EditHandle& handle) {
  const CJXQPDF_PageSectionEdit* const section = SectionOf(handle);
  if (!section || !handle.IsEmpty()) return handle.GetBoundingRect(/*with_owner=*/false);
  CJXQ_FloatRect rect = section->GetEdit().GetPlateRect();
  rect.bottom = rect.top - section->GetEdit().GetFontSize();
  return rect;
}

void SetTextWidth(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, float left, float right,
                  Undoable undoable) {
  SectionOf(text)->SetRunsOn(CJXQPDF_PageSectionEdit::RunsOn::Nothing);  // not over the next cell
  const CJXQ_FloatRect box = SectionOf(text)->GetEdit().GetPlateRect();
  // The box never gets narrower than a letter, even if the right edge asked for lies before the
  // left one: from 50 to 40 with a letter size of 10 becomes 50 to 60.
  right = std::max(right, left + SectionOf(text)->GetLetterSize());
  if (IsNearZero(box.left - left) && IsNearZero(box.right - right)) return;
  if (text.Has(handle_flag::kNewText)) undoable = Undoable::No;  // as with moves; see MoveHandleBy
  text_editor.Resize(&text, box, {left, right, box.bottom, box.top}, /*bind_to_table=*/false, undoable);
}

void TryTextWidth(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, float left, float right,
                  base::FunctionRef<void()> look) {
  CJXQ_Edit& edit = SectionOf(text)->GetEdit();
  const CJXQ_FloatRect box = edit.GetPlateRect();
  const pdf::TypesetState state = edit.GetTypesetState();
  SetTextWidth(text_editor, text, left, right, Undoable::No);
  look();
  SetTextWidth(text_editor, text, box.left, box.right, Undoable::No);
  // Comes after the resize, which may break the lines anew and so undo a state restored earlier.
  edit.RestoreTypesetState(state);
}

bool IsAlignedAs(const CJXQPDF_EditHandle& text, int code) {
  CJXQPDF_PageSectionEdit& section = *SectionOf(text);
  const auto first_lines = section.GetSectionLineProps(0);
  if (section.GetSectionCount() == 1 && first_lines && first_lines->size() == 1) return true;
  constexpr float kSame = 1;
  const bool is_right = code & cell_alignment::kRight, is_centred = code & cell_alignment::kCentre;
  std::vector<float> places;
  CJXQPDF_VariableText_Iterator it = section.GetEdit().GetVariableText().GetIterator();
  do {
    const std::optional<CJXQPVT_Line> line = it.GetLine();
    if (!line) continue;
    const auto props = section.GetSectionLineProps(line->line_place.section);
    const size_t index = static_cast<size_t>(line->line_place.line);
    const float indent = props && index < props->size() ? (*props)[index].indent : 0;
    const float width = line->width - indent;
    // Right edges or middles are compared. Lines at 10 with width 60 and at 30 with width 20 both
    // have their middle at 40, so they are centred, but they end at 70 and 50, so they are not
    // aligned to the right.
    places.push_back(line->x + (is_right ? width : width / 2));
  } while (it.NextLine());
  if ((!is_right && !is_centred) || places.empty()) return false;
  const auto [least, most] = std::ranges::minmax(places);
  return most - least < kSame;
}

void AlignParagraphs(CJXQPDF_EditHandle& text, int code, Undoable undoable) {
  CJXQPDF_PageSectionEdit* const section = SectionOf(text);
  if (!section) return;
  CJXQPDF_SectionTextFormat format;
  format.mask = pdf::text_format::kAlignment;
  format.alignment = code & cell_alignment::kCentre ? 1 : code & cell_alignment::kRight ? 2 : 0;
  // A selected word is no reason to leave out the other paragraphs: their box is one.
  CJXQ_Edit& edit = section->GetEdit();
  // Read before SelectAll, which replaces the selection and the caret.
  const bool was_selected = edit.IsSelected();
  const auto [begin, end] = edit.GetSel();
  const int caret = edit.GetCaretIndex();
  section->SelectAll();
  CJXQPDF_SectionTextFormat present{.mask = pdf::text_format::kAlignment};
  section->GetTextFormat(present);
  // When the paragraphs differ, the bit is missing from the mask, and present.alignment then
  // cannot speak for all of them.
  const bool is_mixed = !(present.mask & pdf::text_format::kAlignment);
  if (is_mixed || present.alignment != format.alignment) section->ApplyTextFormat(format, undoable);
  if (was_selected) return edit.SetSelByIndex(begin, end);
  section->SelectNone();
  edit.SetCaretByIndex(caret);
}

float WidthOfCutWord(CJXQPDF_EditHandle& text) {
  const CJXQPDF_PageSectionEdit::Words words = SectionOf(text)->GetWords(/*selected_only=*/false);
  float widest = 0, width = 0;
  bool is_cut = false;
  for (size_t i = 0; i < words.size(); ++i) {
    const CJXQPVT_Word& word = words[i];
    const bool goes_on = i > 0 && word.character != u' ' && !pdf::IsBreakWord(word) &&
                         !pdf::IsBreakWord(words[i - 1]) &&
                         word.place.section == words[i - 1].place.section &&
                         !CanBreakBetween(words[i - 1].character, word.character);
    // A new word starts here, so neither the width nor the cut of the last one may carry over.
    if (!goes_on) {
      width = 0;
      is_cut = false;
    }
    width += word.width;
    is_cut = is_cut || (goes_on && word.place.line != words[i - 1].place.line);
    // The letters before the cut are already in the width: six letters of 5, broken after the
    // third, give 20, 25 and 30, so the whole word counts.
    if (is_cut) widest = std::max(widest, width);
  }
  return widest;
}

// Each axis has bits of its own. A box from 60 to 100 moves by 50 to end at the right of an area
// from 50 to 150.
CJXQ_PointF ShiftForAlignment(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& area, int code) {
  using namespace cell_alignment;
  CJXQ_PointF by;
  if (code & kLeft) by.x = area.left - rect.left;
  if (code & kCentre) by.x = area.Center().x - rect.Center().x;
  if (code & kRight) by.x = area.right - rect.right;
  if (code & kTop) by.y = area.top - rect.top;
  if (code & kMiddle) by.y = area.Center().y - rect.Center().y;
  if (code & kBottom) by.y = area.bottom - rect.bottom;
  return by;
}

}  // namespace editors
