#pragma once

// Questions about what is below or above an element. Walks go depth first, the leading children before the
// others.

#include "base/function_ref.h"
#include "layout/elements/tree/structure_element.h"

namespace layout {

// `visit` must not change the children of any element.
void ForEachContentElement(const CJXQDFLR_StructureElement& element,
                           base::FunctionRef<void(CJXQDFLR_ContentElement&)> visit);
ElementList GetContentElementsDeep(const CJXQDFLR_StructureElement& element);

// Whether a search goes on inside what it has found.
enum class Nested : uint8_t { kNot, kToo };

// The elements of a type at any depth below `element`, each before those that it contains.
StructureList CollectChildrenOfKind(const CJXQDFLR_StructureElement& element, StructureType type,
                                    Nested nested = Nested::kNot);

// The nearest element of a type above `element`; null when there is none.
CJXQDFLR_StructureElement* FindAncestor(const IJXQDFLR_Element& element, StructureType type);
// 0 for an element without an owner.
int DepthOf(const IJXQDFLR_Element& element);
// A rule that can nest without end, such as frames in frames, asks before it adds a level.
bool MayNestBelow(const CJXQDFLR_StructureElement& element);

// The lines of the page in the order of the tree, without those inside other lines. Good until the tree
// changes.
StructureSpan PageLines(CJXQDFLR_RecognizeContext& context);
// Its place among them, as the names of links and legends tell it.
std::optional<int> LineNumber(const CJXQDFLR_StructureElement& line);

// The child of the page's root that holds what has been set aside; null when there is none.
CJXQDFLR_StructureElement* FindArtifactGroup(const CJXQDFLR_RecognizeContext& context);
// The page-object indices of all content in it. Good until the tree changes.
const CJXQDFLR_IntRangeSet& ArtifactIndices(CJXQDFLR_RecognizeContext& context);

}  // namespace layout
