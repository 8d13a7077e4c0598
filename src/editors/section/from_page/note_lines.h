#pragma once

// Notes know their text, which tells how the lines belong together that are drawn for it.

#include <string>
#include <string_view>
#include <vector>

#include "editors/section/from_page/set_lines.h"

namespace editors {

// What the text of a note has between two of its lines.
struct LineJoint {
  int breaks = 1;
  bool has_blank = false;
  std::u16string line = {};  // the one before it, as it is read
};

// Returns one for each line; none if the lines show other letters than the text has.
std::vector<LineJoint> FindJoints(const std::vector<std::u16string>& lines, std::u16string_view text);

// Several texts may look the same where Hebrew or Arabic meets other words, numbers and brackets: the words
// take the order of the one that the note has.
void ReadAs(std::u16string_view text, std::vector<CJXQPVT_Word>& words);

// The paragraphs of a note are aligned in its box, which the plate then fills. Without a box, those are
// aligned in the plate that stand further in than any indent.
void AlignInBox(CJXQPDF_PageSectionEdit& section, const std::vector<SetLine>& lines,
                std::vector<CJXQPVT_SecProps>& paragraphs, LineExtent& plate);

}  // namespace editors
