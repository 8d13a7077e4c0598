#pragma once

// The steps of the organizer. Directions are those of upright content: kRight, kLeft, or none for text that
// fits in either way.

#include <string>

#include "layout/textrun/line_edit.h"

namespace layout {

struct DirectionCounts {
  int64_t right_to_left = 0;
  int64_t examined = 0;  // all characters
};

inline bool IsReadLeftwards(const CJXQDFLR_StructureElement& element) {
  return element.GetOrientation().GetWritingDirection() == WritingDirection::kRightToLeft;
}

// The same turn with another direction: kLeft, or any other for left to right.
inline BlockOrientation MakeBlockOrientation(BlockOrientation orientation, PageDirection direction) {
  return {orientation.GetRotation(), direction == PageDirection::kLeft ? WritingDirection::kRightToLeft
                                                                       : WritingDirection::kLeftToRight};
}

// Returns the direction of the element's first character that has one; none for what is no text.
PageDirection DirectionOf(const CJXQDFLR_ContentElement& element);

// direction_runs.cpp
//
// Cuts the runs at and below `element` into runs of one direction each. Where text was painted against its
// direction, each character becomes an element, in reading order.
void SplitRunsByDirection(LineEdit& line, CJXQDFLR_StructureElement& element, DirectionCounts& counts);

// line_direction.cpp
//
// Turns the runs, then the line if most of its text runs the other way.
void DecideContainerDirection(LineEdit& line, const DirectionCounts& counts);

// brackets.cpp
//
// In a line that has just become right-to-left: each bracket gets a run, and pairs that enclose other runs
// are turned.
void ReorderRightToLeftContainer(LineEdit& line);

// displayed_order.cpp
//
// Returns what the line shows, from left to right when it stands upright, with blanks for its gaps, and
// kWideGap between cells of a table and what else stands apart.
inline constexpr char32_t kWideGap = U'\t';
std::u32string DisplayedTextOf(const LineEdit& line);
// Joins the pieces of Latin phrases, addresses and the like within a line that is read from the right.
void JoinLatinRuns(LineEdit& line);

// mongolian_runs.cpp
//
// In vertical lines of a block whose first line is on the left.
void OrganizeMongolianRuns(LineEdit& line);

}  // namespace layout
