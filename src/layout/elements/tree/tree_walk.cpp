/*
 * Answers questions about the tree without changing it: what content lies below an element, what
 * stands above it, and what was painted between page objects. Walks down pass through all children
 * or through the main ones only, which leaves decorations out; walks up follow the owners until
 * there is none. The lines of the page and the indices of set-aside content are cached for each
 * job. The questions about painting order at the end look up ranges of indices in that second
 * cache.
 */
#include "layout/elements/tree/tree_walk.h"

#include "base/limits.h"
#include "layout/elements/content_element.h"
#include "layout/elements/element_factory.h"

namespace layout {
namespace {

// The element itself is not tested, only what is below it.
void AppendOfType(const CJXQDFLR_StructureElement& element, StructureType type, Nested nested,
                  StructureList& found) {
  if (element.IsLeaf()) return;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(type)) found.push_back(child);
    // A match is entered only with kToo. If line A contains line B, kNot finds A alone and kToo
    // finds A, then B.
    if (!child->Is(type) || nested == Nested::kToo) AppendOfType(*child, type, nested, found);
  }
}

// Keeps to the main children at each level, so decorations deep in the tree are skipped as well as
// those at the top.
void AppendMainContent(const CJXQDFLR_StructureElement& element, ElementList& found) {
  for (const CJXQDFLR_StructureElement* child : MainChildren(element)) AppendMainContent(*child, found);
  found.insert(found.end(), Content(element).begin(), Content(element).end());
}

const CJXQDFLR_StructureElement& TopOf(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* top = &element;
  while (top->GetOwner()) top = top->GetOwner();
  return *top;
}

// Looks at the direct children of the root only and takes the first match.
CJXQDFLR_StructureElement* FindArtifactGroupIn(const CJXQDFLR_StructureElement& root) {
  const StructureSpan children = Children(root);
  const auto found =
      std::ranges::find(children, StructureType::kArtifacts, &CJXQDFLR_StructureElement::GetType);
  return found == children.end() ? nullptr : *found;
}

// Types of their own, because PerJob is asked for its object by type.
struct PageLineCache : UntilEdited<StructureList> {};
struct ArtifactIndexCache : UntilEdited<CJXQDFLR_IntRangeSet> {};

}  // namespace

void ForEachContentElement(const CJXQDFLR_StructureElement& element,
                           base::FunctionRef<void(CJXQDFLR_ContentElement&)> visit) {
  for (const CJXQDFLR_StructureElement* child : Children(element)) ForEachContentElement(*child, visit);
  for (CJXQDFLR_ContentElement* content : Content(element)) visit(*content);
}

ElementList GetContentElementsDeep(const CJXQDFLR_StructureElement& element) {
  ElementList all;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) { all.push_back(&content); });
  return all;
}

ElementList CollectChildContentElementsFrom(const CJXQDFLR_StructureElement& element) {
  ElementList found;
  AppendMainContent(element, found);
  return found;
}

ElementList CollectChildContentElementsNoForm(const CJXQDFLR_StructureElement& element, Formulas formulas) {
  const auto is_left_out = [formulas](const CJXQDFLR_StructureElement& part) {
    return formulas == Formulas::kLeftOut && part.Is(StructureType::kFormula);
  };
  // Without this a formula passed in directly would still give its own content, which is added
  // next.
  if (is_left_out(element)) return {};
  ElementList found(Content(element).begin(), Content(element).end());
  for (const CJXQDFLR_StructureElement* child : MainChildren(element)) {
    // Tested for direct children only. A formula inside a span of the line still gives its
    // content, since the walk below does not look at types.
    if (is_left_out(*child)) continue;
    ElementList below = CollectChildContentElementsFrom(*child);
    if (child->Is(StructureType::kLink)) {
      // Works on the collected list, so annotations at any depth below the link are dropped.
      std::erase_if(below, [](const auto* content) { return IsLinkAnnotElement(*content); });
    }
    found.insert(found.end(), below.begin(), below.end());
  }
  return found;
}

// Follows Children, so the way may lead into a decoration. It does not turn back: if the first
// leaf is empty, the result is null even when the next one has content.
CJXQDFLR_ContentElement* GetFirstLeafContentElement(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* leaf = &element;
  while (!Children(*leaf).empty()) leaf = Children(*leaf).front();
  return Content(*leaf).empty() ? nullptr : Content(*leaf).front();
}

CJXQDFLR_ContentElement* FindContentElementOfKind(const CJXQDFLR_StructureElement& element,
                                                  ElementKind kind) {
  const CJXQDFLR_StructureElement* leaf = &element;
  while (!Children(*leaf).empty()) leaf = Children(*leaf).front();
  // Later leaves are not searched, even if they hold an element of this kind.
  const auto found = std::ranges::find(Content(*leaf), kind, &CJXQDFLR_ContentElement::GetKind);
  return found == Content(*leaf).end() ? nullptr : *found;
}

StructureList CollectDescendants(const CJXQDFLR_StructureElement& element, StructureType type,
                                 Nested nested) {
  StructureList found;
  AppendOfType(element, type, nested, found);
  return found;
}

CJXQDFLR_StructureElement* FindAncestor(const IJXQDFLR_Element& element, StructureType type) {
  return FindAncestorIf(element, [type](const CJXQDFLR_StructureElement& above) { return above.Is(type); });
}

CJXQDFLR_StructureElement* FindAncestorIf(const IJXQDFLR_Element& element,
                                          base::FunctionRef<bool(const CJXQDFLR_StructureElement&)> test) {
  // Starts at the owner, so an element is never its own ancestor.
  CJXQDFLR_StructureElement* above = element.GetOwner();
  while (above && !test(*above)) above = above->GetOwner();
  return above;
}

CJXQDFLR_StructureElement* FindTextBlockAround(CJXQDFLR_StructureElement& element) {
  CJXQDFLR_StructureElement* block =
      element.Is(StructureType::kSection) ? &element : FindAncestor(element, StructureType::kSection);
  // Only the nearest section counts. If its contents are not kFlow, the search does not go on to a
  // section further out.
  return block && block->GetContentsKind() == ContentsKind::kFlow ? block : nullptr;
}

CJXQDFLR_StructureElement* GetRootStructureElement(const CJXQDFLR_StructureElement& element) {
  // An element that is not yet attached has a top too, but not one of type kRoot, hence the test.
  const CJXQDFLR_StructureElement& top = TopOf(element);
  // Elements belong to their context, which hands them out to be changed.
  return top.Is(StructureType::kRoot) ? const_cast<CJXQDFLR_StructureElement*>(&top) : nullptr;
}

bool IsRootStructureElement(const CJXQDFLR_StructureElement& element) {
  return !element.GetOwner() && element.Is(StructureType::kRoot);
}

int DepthOf(const IJXQDFLR_Element& element) {
  int depth = 0;
  // Counts the owners: 1 for a child of the root, 2 for a child of that.
  for (const CJXQDFLR_StructureElement* above = element.GetOwner(); above; above = above->GetOwner()) ++depth;
  return depth;
}

bool MayNestBelow(const CJXQDFLR_StructureElement& element) {
  // Strictly less, because the new level lies one deeper: from the limit minus one a child lands
  // exactly on the limit, and from the limit it may not be added.
  return DepthOf(element) < base::limits::kMaxStructureDepth;
}

StructureSpan PageLines(CJXQDFLR_RecognizeContext& context) {
  // Returns before the cache is asked, so no empty list is kept from the time before there was a
  // root.
  if (!context.result_root) return {};
  return context.PerJob<PageLineCache>().Get(
      context, [&] { return CollectDescendants(*context.result_root, StructureType::kLine); });
}

std::optional<int> LineNumber(const CJXQDFLR_StructureElement& line) {
  const StructureSpan lines = PageLines(line.GetRecognizeContext());
  // Compared by address and counted from 0. A line inside another line is not in the list and so
  // has no number.
  const auto found = std::ranges::find(lines, &line);
  return found == lines.end() ? std::nullopt : std::optional(static_cast<int>(found - lines.begin()));
}

CJXQDFLR_StructureElement* FindArtifactGroup(const CJXQDFLR_RecognizeContext& context) {
  return context.result_root ? FindArtifactGroupIn(*context.result_root) : nullptr;
}

// Finds the root by climbing from the element, not through the context, so an element outside the
// page's tree gives null even when the page has such a group.
CJXQDFLR_StructureElement* GetStructureSubtreeRoot(const CJXQDFLR_StructureElement& element) {
  const CJXQDFLR_StructureElement* root = GetRootStructureElement(element);
  return root ? FindArtifactGroupIn(*root) : nullptr;
}

CJXQDFLR_IntRangeSet CollectContentIndexRangesDeep(const CJXQDFLR_StructureElement& element) {
  CJXQDFLR_IntRangeSet indices;
  ForEachContentElement(element, [&](CJXQDFLR_ContentElement& content) {
    // Content without a page object has a negative index and must stay out of the set.
    if (content.GetPageObjectIndex() >= 0)
      indices.Insert(CJXQDFLR_IntRange::At(content.GetPageObjectIndex()));
  });
  return indices;
}

const CJXQDFLR_IntRangeSet& ArtifactIndices(CJXQDFLR_RecognizeContext& context) {
  return context.PerJob<ArtifactIndexCache>().Get(context, [&] {
    const CJXQDFLR_StructureElement* group = FindArtifactGroup(context);
    // Without a group the set is empty, so no range with anything in it counts as covered.
    return group ? CollectContentIndexRangesDeep(*group) : CJXQDFLR_IntRangeSet();
  });
}

bool GapsCoveredByContent(CJXQDFLR_RecognizeContext& context, const CJXQDFLR_IntRangeSet& indices) {
  // A set with a single range is another matter: it has no gaps, the loop does not run, and the
  // answer is true.
  if (indices.IsEmpty()) return false;
  for (int gap = 0; gap < indices.GapCount(); ++gap) {
    const CJXQDFLR_IntRange between = indices.GapAt(gap);
    // Each gap must be covered in full. Ranges 2 to 4 and 7 to 8, ends excluded, leave the gap 4
    // to 7, so 4, 5 and 6 must all have been set aside.
    if (between.begin < 0 || !ArtifactIndices(context).ContainsRange(between)) return false;
  }
  return true;
}

bool IndexSpanCoveredByContent(CJXQDFLR_RecognizeContext& context, CJXQDFLR_IntRange indices) {
  if (indices.begin < 0 || indices.end < 0) return false;
  // The end is excluded, so begin equal to or above end means that there is nothing to cover.
  return indices.begin >= indices.end || ArtifactIndices(context).ContainsRange(indices);
}

bool SpanCoveredByContent(CJXQDFLR_RecognizeContext& context, int index, int other) {
  // Must come before the sum below: an index of -1 would turn into a begin of 0 and pass the test
  // for negative values.
  if (index < 0 || other < 0) return false;
  // Both objects themselves are left out. 7 and 4 give 5 to 7, that is 5 and 6; 4 and 5 give the
  // empty 5 to 5; the same object twice gives 5 to 4, which is covered as well.
  return IndexSpanCoveredByContent(context, {std::min(index, other) + 1, std::max(index, other)});
}

}  // namespace layout
