#pragma once

// What an element is, by its type and what is known of it.

#include <algorithm>
#include <initializer_list>

#include "layout/elements/tree/structure_element.h"

namespace layout {

inline bool IsTableCell(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kTableCell) || element.Is(StructureType::kTableHeaderCell);
}

// Returns whether it is a plain run of text along the line.
inline bool IsTextRun(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kSpan) && element.GetContentsKind() == ContentsKind::kTextRun;
}

inline bool IsDecoratedAs(const CJXQDFLR_StructureElement& element, std::initializer_list<Decoration> kinds) {
  return std::ranges::find(kinds, element.GetAttr(attr::kDecoration)) != kinds.end();
}
inline bool IsLineDecoration(const CJXQDFLR_StructureElement& element) {
  return IsDecoratedAs(element, {Decoration::kUnderline, Decoration::kOverline, Decoration::kLineThrough});
}

// Returns whether it is a row of dots that leads to a page number.
inline bool IsDottedLeader(const CJXQDFLR_StructureElement& element) {
  return element.Is(StructureType::kDecoration) && HasCode(element, attr::kAltDot, LeaderDots::kPlain);
}

}  // namespace layout
