#pragma once

// In which order the text of a block is read. Content streams may draw it in any.

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/function_ref.h"
#include "pdf/edit/text/reading_order.h"
#include "pdf/edit/text/records.h"
#include "pdf/text/merge/merge_records.h"

namespace editors {

// Sorts from top to bottom, and rows from left to right.
void SortLines(TextBoxBlock& block);
// Returns whether a paragraph ends with this line. `least_distance` is the block's pdf::LeastLineDistance.
bool EndsParagraph(const TextBoxBlock& block, size_t line, float least_distance);
// TextBoxBlock::flags of blocks that were joined: the indices are those of lines that end a paragraph.
inline constexpr int kJoinedBlocks = 2;

// Returns whether a line is read from right to left: one with Hebrew or Arabic letters in a text that runs
// so, else by most of its letters.
bool RunsToTheLeft(const std::vector<CJXQPVT_Word>& words,
                   CJXQPDF_Text_Layout::Paragraph direction = CJXQPDF_Text_Layout::Paragraph::ByFirstLetter);
// Sorts the words from left to right. Arabic marks go with the letters that they stand on: `middle_of` tells
// where that of their ink is.
void OrderByClusters(std::vector<CJXQPVT_Word>& words,
                     base::FunctionRef<float(const CJXQPVT_Word&)> middle_of);
// The same for other text: what lies over each other, such as an accent and its letter, keeps its order.
void OrderByPlace(std::vector<CJXQPVT_Word>& words);
// Returns whether the end of a line parts words as a blank does. Not behind a hyphen within a word, a blank
// or an ideograph.
bool StandsForBlank(std::u16string_view line_before);
// Returns whether blanks part ideographs from Latin words and numbers in a text, as in some Chinese ones.
bool PartsLatinWords(std::span<const std::u16string> lines);
bool IsIdeographBeforeLatin(char16_t before, char16_t behind);
// Returns the characters of a line.
std::u16string TextOf(const std::vector<CJXQPVT_Word>& words);
// Brackets of right-to-left runs look the other way on the page than in the text.
void MirrorRtlRuns(std::vector<CJXQPVT_Word>& words, CJXQPDF_Text_Layout::Paragraph direction);
// Blanks that lie on their neighbours, as some producers put them.
void RemoveOverlappingSpaces(std::vector<CJXQPVT_Word>& words);

// Shifts each line to where it begins on the page.
struct LineExtent {
  float start = 0, end = 0;
};
void ApplyLineAlignment(pdf::TextAlignment alignment, LineExtent line, LineExtent block,
                        CJXQPVT_LineProps& props);

}  // namespace editors
