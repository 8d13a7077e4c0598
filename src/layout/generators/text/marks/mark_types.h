#pragma once

// Does this line take the mark? One question for each kind of mark.

#include <span>

#include "layout/generators/text/marks/place.h"

namespace layout {

struct MarkType {
  bool (*recognize)(const Place&);
  MarkKind kept_as = MarkKind::kMember;
  bool gets_own_line = false;  // it stands between lines
};

// Returns the types in the order in which they are asked. There are none for a kind that no line takes.
std::span<const MarkType> MarkTypesOf(MarkKind kind);
// The same for a graphic or an annotation that belongs to no group.
std::span<const MarkType> MarkTypesOf(const CJXQDFLR_ContentElement& element);

// ---- The questions

// Returns whether it lies under the line, or through it.
bool IsUnderline(const Place& at);
// Returns whether it lies over a lone "C", or is drawn on from a radical sign.
bool IsOverline(const Place& at);

bool IsImageOfLine(const Place& at);
bool IsSingleImageOfLine(const Place& at);
// Returns whether it runs around words, or within the line.
bool IsPathOfLine(const Place& at);
// Returns whether it lies in the middle of this line, and of no other.
bool IsPathInLine(const Place& at);
bool IsUnified(const Place& at);

// Returns whether two boxes have rows in common.
inline bool RowsMeet(const CJXQDFLR_Rect& a, const CJXQDFLR_Rect& b) {
  return a.Vertical().Intersects(b.Vertical());
}

}  // namespace layout
