#pragma once

// Are these columns of text, or those of a table without rules? Cheap questions about their shape, before
// anybody looks for rows.

#include "layout/processors/columns/column_facts.h"

namespace layout {

struct ColumnSetFacts {
  CJXQDFLR_StructureElement& set;
  WritingDirection direction;
  const CJXQDFLR_StructureElement& page;
  float line_height;
};

// Returns whether all that is asked below speaks for a table, and the lines of each column are aligned.
bool IsTableLikeColumnSet(const ColumnSetFacts& facts);

// Returns whether each child, separators apart, has a size.
bool HasMeasurableColumns(const CJXQDFLR_StructureElement& element, WritingDirection direction);
// Returns whether it is running text with notes in its margin, which are set in smaller type.
bool IsTextWithNotes(const CJXQDFLR_StructureElement& set);
// Returns whether each column is a list, whose bullets are equal or whose numbers count on.
bool AreListsSideBySide(const CJXQDFLR_StructureElement& set);
// Returns whether the columns are running text that was painted line by line across them. The text of a cell
// is painted as a whole.
bool AreTextsPaintedAcross(const CJXQDFLR_StructureElement& set);
// Returns whether there are only groups and columns of text, on grounds at most.
bool HasOnlyColumnContent(const CJXQDFLR_StructureElement& element, float line_height);
bool IsOutsideTableOrFigure(const CJXQDFLR_StructureElement& element);
// Returns whether all columns are about as high, and stand beside each other.
bool ColumnsShareVerticalBand(const CJXQDFLR_StructureElement& element);

// Columns of running text are wide, few and alike, and fill their region; those of a table are narrow, often
// unequal, and have nothing beside them.
enum class Proportions : uint8_t { kStrict, kRelaxed };
bool ColumnProportionsLookTabular(const ColumnSetFacts& facts, Proportions proportions);

}  // namespace layout
