#pragma once

// Contents of cells: what the layout of a cell and its alignment do with them.

#include "editors/table/table_editor.h"

class CJXQPDF_PageSectionEdit;

namespace editors {

// Null for what is no text, and for a text that nobody edits.
CJXQPDF_PageSectionEdit* SectionOfContent(const CJXQPDF_EditHandle& handle);
// Such a text breaks its lines by the width of the cell. Turned ones are moved like pictures.
bool IsUprightText(const CJXQPDF_EditHandle& handle);
// Where the content lies on the page. An empty text has the height of a line.
CJXQ_FloatRect RectOfContent(const CJXQPDF_EditHandle& handle);
// Breaks the lines of an upright text anew, unless they have this width already.
void SetTextWidth(IJXQPDF_EditorBase& text_editor, CJXQPDF_EditHandle& text, float left, float right,
                  bool record);
// All paragraphs of a text, as a cell's alignment says. Its box closes around it: set the width afterwards.
void AlignParagraphs(CJXQPDF_EditHandle& text, int code, bool record);
// By how much a rectangle must move to be aligned in another one.
CJXQ_PointF ShiftForAlignment(const CJXQ_FloatRect& rect, const CJXQ_FloatRect& area, int code);

}  // namespace editors
