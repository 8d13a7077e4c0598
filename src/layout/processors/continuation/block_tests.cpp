/*
 * Tests how the children of an element are arranged, whether a child collides with its siblings,
 * and whether an element is a decoration of a given kind.
 */
#include "layout/processors/continuation/block_tests.h"

namespace layout {

bool ChildrenHaveNoSpan(const CJXQDFLR_StructureElement& element, SpanAxis axis) {
  bool has_passed = false;
  for (const CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(StructureType::kDecoration) || child->Is(StructureType::kFigure)) continue;
    const CellSpan* span = child->FindAttr(attr::kRowColSpan);
    // A child without the attribute settles nothing about the arrangement, so it fails the test
    // like a child with a span on this axis.
    if (!span || (axis == SpanAxis::kColumns ? span->columns : span->rows).IsValid()) return false;
    has_passed = true;
  }
  return has_passed;
}

bool HasOverlappingSibling(const CJXQDFLR_StructureElement& parent, const CJXQDFLR_StructureElement& child) {
  const CJXQDFLR_Rect box = BoxOf(child);
  const StructureSpan siblings = Children(parent);
  if (parent.IsLeaf() || box.IsInvalid()) return false;
  for (size_t i = 0; i < siblings.size(); ++i) {
    if (siblings[i] != &child) {
      if (box.Meets(BoxOf(*siblings[i]))) return true;
    } else if (i >= 2 && i + 1 == siblings.size() && !siblings[i - 1]->Is(StructureType::kTable)) {
      return true;
    }
  }
  return false;
}

bool IsDetected(const CJXQDFLR_StructureElement& element, Decoration kind) {
  return element.Is(StructureType::kDecoration) && HasCode(element, attr::kDecoration, kind);
}

}  // namespace layout
