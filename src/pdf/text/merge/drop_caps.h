#pragma once

// Large first letters that hang down beside the first lines of their paragraph.

#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// Returns whether the letter, with a quotation mark at most, hangs down beside a text that is one of its
// lines.
bool HangsBeside(const TextObjAttr& letter, const TextObjAttr& text);

// Puts each such letter, with a quotation mark before it, into the line whose first letter it is.
void JoinDropCaps(std::vector<TextBoxBlock>& blocks);

// Lines beside such a letter, and those below it, may have been taken for paragraphs of their own: they are
// added to the one that it begins.
void JoinLinesAtDropCaps(std::vector<TextBoxBlock>& blocks);

// A line that begins with one measures as if it began behind it: so it stands in a row with nothing but
// itself, and is indented as the lines below it are.
void LeaveOutDropCap(TextBoxLine& line);

}  // namespace pdf
