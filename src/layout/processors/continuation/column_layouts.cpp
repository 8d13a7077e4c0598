/*
 * Decides whether two blocks can be read as neighbouring columns and picks the elements that hold
 * the text on both sides. A pair has to share an owner and a writing direction; after that each
 * locator tests its own shape by the kinds, spans and lengths of the blocks and their children. A
 * shape that does not fit gives nothing. The result points either at the blocks passed in or at
 * elements found inside them, so the tree has to outlive it.
 */
#include "layout/processors/continuation/column_layouts.h"

#include "layout/processors/continuation/block_checks.h"

namespace layout {
namespace {

using Element = CJXQDFLR_StructureElement;

float LengthOf(const Element& element) {
  return element.GetOrientation().SelectAxisPair(BoxOf(element)).Length();
}

WritingDirection DirectionOf(const Element& element) {
  return element.GetOrientation().GetWritingDirection();
}

bool StandSideBySide(const Element& first, const Element& second) {
  return first.GetOwner() == second.GetOwner() && DirectionOf(first) == DirectionOf(second);
}

bool IsColumnBlock(const Element& element) {
  return !element.IsLeaf() &&
         (element.Is(StructureType::kSection) ||
          (element.Is(StructureType::kGroup) && ChildrenHaveNoSpan(element, SpanAxis::kColumns)));
}

// A group that is no column is counted too, so a column beside such a group gives nothing, and
// neither do two columns. A section split by new lines is not counted at all.
Element* FindSingleColumnChild(const Element& element) {
  Element* found = nullptr;
  int count = 0;
  for (Element* child : Children(element)) {
    const bool is_column =
        child->Is(StructureType::kGroup)
            ? IsColumnBlock(*child) || ChildrenHaveNoSpan(*child, SpanAxis::kRows)
            : child->Is(StructureType::kSection) && !HasCode(*child, attr::kSplitLine, SplitLine::kNewLines);
    count += is_column || child->Is(StructureType::kGroup);
    if (is_column) found = child;
  }
  return count == 1 ? found : nullptr;
}

// Blocks over each other, all about as wide as the column.
bool IsNarrowColumnStack(const Element& element, float width) {
  constexpr float kAlike = 25;  // points
  const StructureSpan children = Children(element);
  return children.size() >= 2 && children.size() <= 5 &&
         std::ranges::all_of(children, [&](const Element* child) {
           if (child->Is(StructureType::kDecoration)) return true;
           const CellSpan* span = child->FindAttr(attr::kRowColSpan);
           return span && !span->rows.IsValid() && std::fabs(LengthOf(*child) - width) <= kAlike;
         });
}

// For a width of 200, a section of 260 passes at once, being over 250. One of 220 is over 210, but
// passes only if it has no parent, the parent runs in another direction, or their starts lie at
// least 30 apart, the larger of 20 and 30.
bool IsWideSect(const Element& section, float width) {
  const float own = LengthOf(section);
  if (own > 1.25f * width) return true;
  const Element* parent = section.GetOwner();
  if (!(own > 1.05f * width)) return false;
  if (!parent || DirectionOf(*parent) != DirectionOf(section)) return true;
  const Axis axis = section.GetOrientation().LineAxis();
  return std::fabs(Along(BoxOf(section), axis).lo - Along(BoxOf(*parent), axis).lo) >=
         std::max(0.1f * width, 30.0f);
}

// The columns within a wide block: at most a wide text stands above them.
Element* FindColumnStack(Element& block, float width) {
  if (ChildrenHaveNoSpan(block, SpanAxis::kRows)) return &block;
  const StructureSpan children = Children(block);
  if (!IsColumnBlock(block) || children.size() < 2 || children.size() > 3) return nullptr;
  Element* stack = nullptr;
  bool has_wide_text = false;
  for (Element* child : children) {
    if (child->Is(StructureType::kSection)) {
      if (has_wide_text || stack || !IsWideSect(*child, width)) return nullptr;
      has_wide_text = true;
    } else if (child->Is(StructureType::kGroup) || child->Is(StructureType::kColumnSet)) {
      if (stack || !IsNarrowColumnStack(*child, width)) return nullptr;
      stack = child;
    } else if (!IsFigureLikeElement(*child) && !child->Is(StructureType::kDecoration)) {
      return nullptr;
    }
  }
  return stack;
}

}  // namespace

std::optional<ColumnBlocks> LocateLColumns(Element& first, Element& second) {
  // The lengths are read only after StandSideBySide has passed, so both are measured in the same
  // writing direction. A first block of 70 needs a second one of at least 140.
  const float width = LengthOf(first), other = LengthOf(second);
  if (!StandSideBySide(first, second) || !(width >= 70 && other >= 2 * width) || !IsColumnBlock(first) ||
      !(second.Is(StructureType::kGroup) || second.Is(StructureType::kColumnSet))) {
    return std::nullopt;
  }
  Element* stack = FindColumnStack(second, width);
  // The stack can be a child with an orientation of its own, which the check on the two outer
  // blocks does not cover.
  if (!stack || DirectionOf(*stack) != DirectionOf(first)) return std::nullopt;
  return ColumnBlocks{&first, stack};
}

std::optional<ColumnBlocks> LocateColumns(Element& first, Element& second) {
  if (!StandSideBySide(first, second) || !IsColumnBlock(first) || !IsColumnBlock(second)) return std::nullopt;
  return ColumnBlocks{&first, &second};
}

std::optional<ColumnBlocks> LocateCoverColumns(Element& first, Element& second) {
  const auto column_of = [](Element& element) {
    return IsColumnBlock(element) || ChildrenHaveNoSpan(element, SpanAxis::kRows)
               ? &element
               : FindSingleColumnChild(element);
  };
  if (!StandSideBySide(first, second)) return std::nullopt;
  Element *tail = column_of(first), *head = column_of(second);
  if (!tail || !head) return std::nullopt;
  return ColumnBlocks{tail, head};
}

}  // namespace layout
