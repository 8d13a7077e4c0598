#pragma once

// Operations on the contents of cells, for layout and alignment.

#include "editors/table/table_editor.h"

class CJXQPDF_PageSectionEdit;

namespace editors {

// Returns whether a content is a text that is not turned. Its lines are broken at the width of the cell,
// while turned texts are moved as pictures are.
bool IsUprightText(const CJXQPDF_EditHandle& handle);
bool AreInOneLine(const CJXQPDF_EditHandle& content, const CJXQPDF_EditHandle& other);
// Whether they are, and don't cover each other.
bool StandsBeside(const CJXQPDF_EditHandle& content, const CJXQPDF_EditHandle& other);
// Whether some texts of the cell share a line, or a watermark lies over them. These are no paragraphs below
// each other, and keep their places.
bool HasTextsInOneLine(const CJXQPDF_TableDataCell& cell);
// Returns the box of a content on the page. An empty text has the height of a line.
CJXQ_FloatRect RectOfContent(const CJXQPDF_EditHandle& handle);
// Breaks the lines of an upright text at this width, unless it has that already.
void SetTextWidth(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, float left, float right,
                  Undoable undoable);
// Calls `look` while the lines of an upright text are broken at this width. Then all is as before.
void TryTextWidth(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, float left, float right,
                  base::FunctionRef<void()> look);
// Returns whether the lines of a text stand as those of its cell do. One line alone always does. The widest
// line may count as one that begins at the left.
bool IsAlignedAs(const CJXQPDF_EditHandle& text, int code);
// Returns how wide a word at the head of the text may be before it covers the next text in its row.
float RoomForWord(const CJXQPDF_TableEditHandle& table, const CJXQPDF_EditHandle& text);
// Aligns all paragraphs of a text. Its box shrinks to the text, so set its width afterwards.
void AlignParagraphs(CJXQPDF_EditHandle& text, int code, Undoable undoable);
// Returns the width of the widest word that is cut at the end of a line, or 0 if there is none.
float WidthOfCutWord(CJXQPDF_EditHandle& text);
// Returns by how much a rectangle must move to be aligned in `area`.
CJXQ_PointF ShiftForAlignment(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& area, int code);

}  // namespace editors
