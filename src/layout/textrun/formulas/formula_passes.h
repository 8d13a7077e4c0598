#pragma once

// The steps of the formula organizer, in their order, and what they ask of text.

#include "base/function_ref.h"
#include "layout/textrun/line_edit.h"

namespace layout {

// "a + √x" -> "a +" "√" "x"
void IsolateMathOperators(LineEdit& line);
// A rule that was kept as a decoration, with text above and below it.
void BuildBarFractions(LineEdit& line);
// The same where formulas stay text: two runs above each other, whose letters do not mix.
void StackBarFractions(LineEdit& line);
// Builds a formula of ∑ with what stands above or below it.
void BuildSumFormulas(LineEdit& line);
// Builds a formula of ∫ with its limits, which stand beside it.
void BuildIntegralFormulas(LineEdit& line);
// Two rows of equations above and below the middle of the line.
void BuildEquationBlocks(LineEdit& line);
// Tags stacked rows with an operator in them, or with a bar between them.
void TagSpanStackFormulas(LineEdit& line);
// Formulas take in what is close to them, and the marks that lie within them.
void GrowFormulas(LineEdit& line);
// Only their content is left, in reading order.
void FlattenFormulas(LineEdit& line);

// Puts the content of a formula that holds two equations below each other into their order. What stands
// beside both, such as a brace, comes before or behind them.
void ReadEquationsOneByOne(ElementList& content, const ReadingFrame& frame);

// ---- Questions

// Returns false if Chinese, Japanese or Korean writing can be seen, which is never part of a formula.
bool HasNoVisibleCjk(StructureSpan elements);
// Returns whether the element is a run of one text, all of whose characters pass.
bool IsRunOf(const CJXQDFLR_StructureElement& run, base::FunctionRef<bool(char32_t)> test);
// Returns the range shrunk at both ends by a share of its length; at most to a point.
CJXQDFLR_FloatRange Shrunk(CJXQDFLR_FloatRange range, float share);

// A formula around these children: stacks among them fall apart into their rows.
CJXQDFLR_StructureElement& MakeFormula(LineEdit& line, const StructureList& members, ContentsKind kind);

}  // namespace layout
