#pragma once

// Where a language model is at hand, characters that stand apart and belong to one word, number or bracket
// close the gap between them, so that it does not look like one between columns. Without a model, nothing
// here changes a line.

#include "base/wide_string.h"
#include "layout/framework/fwd.h"
#include "layout/generators/tables/fill/measure/grid_band.h"

namespace layout {

class CJXQDF_LM_Module;

// Refines only lines that hold nothing but text.
void RefineBandIfModelPresent(const CJXQDFLR_RecognizeContext& context, TableGridBand& line);
void RefineLineBandWithLanguageModel(CJXQDF_LM_Module& model, TableGridBand& line);

// Returns what the line covers where words that follow each other are one piece, and so are brackets with all
// that stands in them; numbers stay apart. Needs no model.
CJXQDFLR_RangeList WrittenTogether(const TableGridBand& line);

// Returns whether the text is one word of two or more characters.
bool IsModelWord(CJXQDF_LM_Module& model, std::u16string_view text);
// Returns where its second and later words begin; nothing when the model does not know, or there is one word.
std::vector<int> SegmentTextByLanguageModel(CJXQDF_LM_Module& model, std::u16string_view text);
// Does the same for a text that also holds characters which the model does not know: returns their places
// too, and where the text behind them begins. Returns nothing when it ends in one.
std::vector<int> SplitTextByLanguageModel(CJXQDF_LM_Module& model, std::u16string_view text);
// The text with blanks between its words. With `only_known`, a character that the model does not know leaves
// it as it is.
CJXQ_WideString SegmentTextWithLanguageModel(const CJXQDFLR_RecognizeContext& context, CJXQ_WideString text,
                                             bool only_known);

}  // namespace layout
