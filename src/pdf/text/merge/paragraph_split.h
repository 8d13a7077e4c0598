#pragma once

#include <optional>
#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// What tells where a paragraph begins.
enum class ParagraphSigns : uint8_t {
  Start,       // an indent
  StartOrEnd,  // also a short line before it
};

// Returns whether a line ends its paragraph: the next one's first word would have fitted, or that line stands
// further below than others. `least_distance` is the block's LeastLineDistance.
bool IsNextLineApart(const TextBoxBlock& block, size_t index, float least_distance);
// Returns whether a line, above 0, is the second one of a paragraph whose first line is indented.
bool GoesOnBelowIndent(const TextBoxBlock& block, size_t index, float least_distance);
// Returns how far lines stand below each other where they stand closest, leaving aside those in one row.
float LeastLineDistance(const TextBoxBlock& block);
// Returns the width of the line's first character, as a measure of what could still stand on a line.
float FirstCharWidth(const TextBoxLine& line);

// Returns how all lines of a block are aligned, if they agree. Full lines go with every alignment.
std::optional<BlockAlignment> CommonAlignment(const TextBoxBlock& block);

}  // namespace pdf

// Cuts blocks where their alignment changes, at bullets and where paragraphs begin, and sets all alignments.
void SplitBlocksByAlignment(std::vector<TextBoxBlock>& blocks,
                            pdf::ParagraphSigns signs = pdf::ParagraphSigns::Start);
