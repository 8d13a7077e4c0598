#pragma once

// Indents tell paragraphs, lists and titles apart. Measured from the box of the block they mislead where its
// text flows around a figure, where a wide bracket brings its own blank, and in table cells.

#include "layout/paragraph/text_block_state.h"

namespace layout {

// Returns whether a line starts below or above the end of a wide gap in another one, as in a column of a
// table.
bool LineStartsAtGapOf(const CJXQDFLR_StatisticLine& line, const CJXQDFLR_StatisticLine& other);

// Finds the figures around which the block's text flows: `region_boxes`. False when there is none.
bool CollectObstacleRects(CJXQDFLR_TextBlockProcessorState& block);
// Collects what may be such a figure, below an element or the element itself.
void CollectFigureLikeElements(CJXQDFLR_StructureElement& element, StructureList& figures);

// These change the indents of the lines. None makes one negative.
void AdjustIndentsBesideObstacles(CJXQDFLR_TextBlockProcessorState& block);
void TrimBracketIndents(CJXQDFLR_TextBlockProcessorState& block);

// These measure further indents, where they apply: from the edges of the table cell around the block, and
// from those of the page.
void SetCellIndents(CJXQDFLR_TextBlockProcessorState& block);
void SetPageIndents(CJXQDFLR_TextBlockProcessorState& block);

}  // namespace layout
