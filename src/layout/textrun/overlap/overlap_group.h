#pragma once

// The steps by which the overlap organizer finds its runs. They read the line and cut its text, but leave its
// tree alone.

#include "layout/textrun/line_edit.h"

namespace layout {

// Content elements, and structure elements that stay whole.
using ItemList = std::vector<IJXQDFLR_Element*>;

struct OverlapGroup {
  OverlapGroup() = default;
  OverlapGroup(IJXQDFLR_Element& item, const CJXQDFLR_Rect& rect) : items{&item}, rect(rect) {}

  ItemList items;
  CJXQDFLR_Rect rect;  // around them
};

// overlapped_text.cpp
//
// Cuts text where other text or a drawing lies over it, so that what is covered can stand in another run. The
// items come to stand in the order of the line.
void SplitOverlappedText(ItemList& items, const ReadingFrame& frame);

// bands.cpp
//
// Parts the items into columns, of which each holds what overlaps along the line and what follows it closely;
// or a column into bands, the rows that lie above each other.
enum class DivideInto : bool { kColumns, kBands };
std::vector<OverlapGroup> PartitionOverlapGroup(ItemList items, const ReadingFrame& frame,
                                                DivideInto partition, LineTraits traits);

// stacked_runs.cpp
//
// What a line is to consist of: an element that exists already, a new run, or a new stack of them.
struct RunPlan {
  IJXQDFLR_Element* whole = nullptr;
  ElementList content{};
  ContentsKind kind = ContentsKind::kTextRun;
  std::vector<RunPlan> rows{};
};
std::vector<RunPlan> PlanRuns(ItemList items, const ReadingFrame& frame, LineTraits traits);
// One run for all that stands in a row.
RunPlan PlanRow(ElementList content, const ReadingFrame& frame);

// readings.cpp
//
// Takes the readings of words out of the items, each with its word. The results are stacks of both.
std::vector<RunPlan> TakeReadings(ItemList& items, const ReadingFrame& frame);

// whole_rows.cpp
//
// Takes long rows of text above each other out of the items. Each of the results is a stack of them.
std::vector<RunPlan> TakeWholeRows(ItemList& items, const ReadingFrame& frame);

}  // namespace layout
