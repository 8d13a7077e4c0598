#pragma once

// Questions about what is below or above an element. Walks go depth first, the leading children before the
// others.

#include "base/function_ref.h"
#include "layout/elements/element_kind.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {

// `visit` must not change the children of any element.
void ForEachContentElement(const CJXQDFLR_StructureElement& element,
                           base::FunctionRef<void(CJXQDFLR_ContentElement&)> visit);
ElementList GetContentElementsDeep(const CJXQDFLR_StructureElement& element);
// The same without what is below leading children: no decorations.
ElementList CollectChildContentElementsFrom(const CJXQDFLR_StructureElement& element);

enum class Formulas : uint8_t { kIncluded, kLeftOut };
// Collects for the text of a line: links without their own annotations. Formulas are left out if they are the
// element itself or its children.
ElementList CollectChildContentElementsNoForm(const CJXQDFLR_StructureElement& element,
                                              Formulas formulas = Formulas::kIncluded);

// Returns whether the items are content elements; also true without any items.
inline bool ContentsAreAllContentElements(const CJXQDFLR_StructureElement& element) {
  return Children(element).empty();
}

// These two go down through the first item of each level. The second takes the first of a kind in the leaf
// that it comes to. Null when there is none.
CJXQDFLR_ContentElement* GetFirstLeafContentElement(const CJXQDFLR_StructureElement& element);
CJXQDFLR_ContentElement* FindContentElementOfKind(const CJXQDFLR_StructureElement& element, ElementKind kind);

// Whether a search goes on inside what it has found.
enum class Nested : uint8_t { kNot, kToo };

// The elements of a type at any depth below `element`, each before those that it contains.
StructureList CollectDescendants(const CJXQDFLR_StructureElement& element, StructureType type,
                                 Nested nested = Nested::kNot);

// The nearest element of a type above `element`; null when there is none.
CJXQDFLR_StructureElement* FindAncestor(const IJXQDFLR_Element& element, StructureType type);
inline bool HasAncestorOfType(const IJXQDFLR_Element& element, StructureType type) {
  return FindAncestor(element, type);
}
// The same for any condition.
CJXQDFLR_StructureElement* FindAncestorIf(const IJXQDFLR_Element& element,
                                          base::FunctionRef<bool(const CJXQDFLR_StructureElement&)> test);
// The nearest text block, the element itself included, if its lines are in order; else null.
CJXQDFLR_StructureElement* FindTextBlockAround(CJXQDFLR_StructureElement& element);

// The page's root if the element is in its tree; else null.
CJXQDFLR_StructureElement* GetRootStructureElement(const CJXQDFLR_StructureElement& element);
bool IsRootStructureElement(const CJXQDFLR_StructureElement& element);
// Returns 0 for an element without an owner.
int DepthOf(const IJXQDFLR_Element& element);
// Returns whether another level may be added. Rules that could nest without end ask it: frames in frames.
bool MayNestBelow(const CJXQDFLR_StructureElement& element);

// The lines of the page in the order of the tree, without those inside other lines. Good until the tree
// changes.
StructureSpan PageLines(CJXQDFLR_RecognizeContext& context);
// Its place among them, as the names of links and legends tell it.
std::optional<int> LineNumber(const CJXQDFLR_StructureElement& line);

// The child of the page's root that holds what has been set aside; null when there is none.
CJXQDFLR_StructureElement* FindArtifactGroup(const CJXQDFLR_RecognizeContext& context);
// The same by an element of the page's tree; null for one that stands in no tree.
CJXQDFLR_StructureElement* GetStructureSubtreeRoot(const CJXQDFLR_StructureElement& element);

// ---- Painting order, by the indices of page objects

CJXQDFLR_IntRangeSet CollectContentIndexRangesDeep(const CJXQDFLR_StructureElement& element);
// Returns the indices of all content that has been set aside. They are good until the tree changes.
const CJXQDFLR_IntRangeSet& ArtifactIndices(CJXQDFLR_RecognizeContext& context);

// Returns whether only such content was painted in the gaps between the ranges; in a range; between two
// objects. False for an empty set, and for an object without an index.
bool GapsCoveredByContent(CJXQDFLR_RecognizeContext& context, const CJXQDFLR_IntRangeSet& indices);
bool IndexSpanCoveredByContent(CJXQDFLR_RecognizeContext& context, CJXQDFLR_IntRange indices);
bool SpanCoveredByContent(CJXQDFLR_RecognizeContext& context, int index, int other);

}  // namespace layout
