#pragma once

#include "layout/processors/columns/column_facts.h"

namespace layout {

// The direction in which its children are read, if they stand side by side.
std::optional<WritingDirection> DirectionOfColumnsIn(CJXQDFLR_StructureElement& element);
// Makes them the columns of a set: the element itself if it is a plain group, else a new one in it. Groups
// among them that go on in the same way are dissolved, and their children take their place:
//
//   [a | [b | c] | d]  ->  [a | b | c | d]
void BuildColumnSet(CJXQDFLR_StructureElement& element, WritingDirection direction);

// The same for children that are stacked. The element keeps its type.
bool IsRowStackCandidate(const CJXQDFLR_StructureElement& element);
void FlattenRowStack(CJXQDFLR_StructureElement& element);

}  // namespace layout
