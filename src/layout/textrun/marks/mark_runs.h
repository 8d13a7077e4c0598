#pragma once

// Marks are groups and pictures within a line. All boxes here are turned so that the text runs to the right.

#include <vector>

#include "layout/textrun/line_edit.h"

namespace layout {

using MarkGroups = std::vector<StructureList>;

inline bool IsMark(const CJXQDFLR_StructureElement& child) {
  return child.IsLeaf() && (child.Is(StructureType::kDecoration) || child.Is(StructureType::kFigure));
}

inline CJXQDFLR_Rect TurnedBox(const LineEdit& line, const IJXQDFLR_Element& element,
                               Measure measure = Measure::kGlyphs) {
  return line.frame.Turn(BoxOf(element, line.frame, measure));
}

// Parts each group where its marks stand `distance` or more apart, and dotted leaders from other marks.
MarkGroups ClusterMarkRuns(const LineEdit& line, const MarkGroups& groups, float distance);

// Makes one mark of each run of several, and gives all of them their colours. Returns the marks; nothing, and
// nothing changes, when each run is a single one.
StructureList MergeRunsIntoGroups(const LineEdit& line, const MarkGroups& runs);

// Returns half the height of the tallest of these.
float HalfOfTallest(const LineEdit& line, const StructureList& children);

// shared_page_objects.cpp
void RegroupSharedPageObjects(LineEdit& line);
// Adds one mark for each stretch of the pieces that none of `text`, in turned boxes, interrupts.
void SplitSharedObjectGroup(const LineEdit& line, const ElementList& pieces, const CJXQDFLR_RangeList& text,
                            StructureList& marks);
// over_and_under.cpp
void RegroupOverUnderMarks(LineEdit& line);

}  // namespace layout
