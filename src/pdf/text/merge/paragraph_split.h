#pragma once

#include <cstdint>
#include <vector>

#include "pdf/text/merge/merge_records.h"

namespace pdf {

// What tells a new paragraph: an indent or a bullet, or also a short line before it.
enum class ParagraphSigns : uint8_t { Start = 0, StartOrEnd = 1 };

// Returns whether a line ends its paragraph: the next one's first word would have fitted, or that line stands
// further below than others. `least_distance` is the block's LeastLineDistance.
bool IsNextLineApart(const TextBoxBlock& block, size_t index, float least_distance);
// Returns whether a line, above 0, is the second one of a paragraph whose first line is indented.
bool GoesOnBelowIndent(const TextBoxBlock& block, size_t index, float least_distance);
// Returns how far lines stand below each other where they stand closest, leaving aside those in one row.
float LeastLineDistance(const TextBoxBlock& block);
// Returns the width of the line's first character, as a measure of what could still stand on a line.
float FirstCharWidth(const TextBoxLine& line);

}  // namespace pdf

// Cuts blocks where their alignment changes and where paragraphs begin, and sets all alignments.
void SplitBlocksByAlignment(std::vector<TextBoxBlock>& blocks, pdf::ParagraphSigns signs);
