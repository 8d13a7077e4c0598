#pragma once

// How a block stands among its neighbours.

#include <optional>

#include "base/function_ref.h"
#include "layout/elements/element_access.h"

namespace layout {

// Whether the children are only counted along the other axis: with kRows, they are columns side by side.
enum class SpanAxis : uint8_t { kRows, kColumns };
bool ChildrenHaveNoSpan(const CJXQDFLR_StructureElement& element, SpanAxis axis);

bool HasOverlappingSibling(const CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& child);

struct Neighbours {
  CJXQDFLR_StructureElement *before = nullptr, *after = nullptr;
};
// Returns nothing unless the parent's children stand in a row along the axis.
std::optional<Neighbours> GetNeighbourSiblings(const CJXQDFLR_StructureElement& element, SpanAxis axis);

// The only section at or below it; null for several.
CJXQDFLR_StructureElement* FindSingleSect(CJXQDFLR_StructureElement& element);
// Returns whether it is nearly all that the element holds.
bool IsDominantSingleSect(const CJXQDFLR_StructureElement& element);
bool IsOnlyChild(const CJXQDFLR_StructureElement& element);
// Returns whether it is a table, a figure, or a detected drawing.
bool IsFigureLikeElement(const CJXQDFLR_StructureElement& element);
bool AreDisjointBibliographies(const CJXQDFLR_StructureElement& element);
// Returns whether all of its lines begin and end together, but for the end of the last.
bool IsJustifiedBlock(const CJXQDFLR_StructureElement& element, float tolerance);

// Weighs the sizes by length.
float GetLineMeanFontSize(const CJXQDFLR_StructureElement& line, float fallback);

// ---- Painting order. Ranges are of page objects; null for a line without text.

CJXQDFLR_IntRange GetLineCharIndexRange(const CJXQDFLR_StructureElement& line);
// Returns whether no other text was painted between the two.
bool AreIntRangesLinked(const CJXQDFLR_IntRangeSet& texts, CJXQDFLR_IntRange a, CJXQDFLR_IntRange b);

// ---- Searches through the document's order

enum class Taken : uint8_t { kOnly, kAndInside, kNot, kNotButInside };
// `visit` says of each element whether it is taken, and whether the search goes on inside it.
StructureList CollectStructureElementsDepthFirst(
    CJXQDFLR_StructureElement& root, base::FunctionRef<Taken(const CJXQDFLR_StructureElement&)> visit);

bool IsDetected(const CJXQDFLR_StructureElement& element, Decoration kind);

}  // namespace layout
