#include "layout/elements/tree/tree_walk.h"

#include "base/limits.h"
#include "layout/elements/content_element.h"

namespace layout {
namespace {

void AppendOfType(const CJXQDFLR_StructureElement& element, StructureType type, Nested nested,
                  StructureList& found) {
  if (element.IsLeaf()) return;
  for (CJXQDFLR_StructureElement* child : Children(element)) {
    if (child->Is(type)) found.push_back(child);
    if (!child->Is(type) || nested == Nested::kToo) AppendOfType(*child, type, nested, found);
  }
}

struct PageLineCache : UntilEdited<StructureList> {};
struct ArtifactIndexCache : UntilEdited<CJXQDFLR_IntRangeSet> {};

CJXQDFLR_IntRangeSet IndicesIn(const CJXQDFLR_StructureElement* group) {
  CJXQDFLR_IntRangeSet indices;
  if (!group) return indices;
  ForEachContentElement(*group, [&](CJXQDFLR_ContentElement& element) {
    if (element.GetPageObjectIndex() >= 0)
      indices.Insert(CJXQDFLR_IntRange::At(element.GetPageObjectIndex()));
  });
  return indices;
}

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

StructureList CollectChildrenOfKind(const CJXQDFLR_StructureElement& element, StructureType type,
                                    Nested nested) {
  StructureList found;
  AppendOfType(element, type, nested, found);
  return found;
}

CJXQDFLR_StructureElement* FindAncestor(const IJXQDFLR_Element& element, StructureType type) {
  CJXQDFLR_StructureElement* above = element.GetOwner();
  while (above && !above->Is(type)) above = above->GetOwner();
  return above;
}

int DepthOf(const IJXQDFLR_Element& element) {
  int depth = 0;
  for (const CJXQDFLR_StructureElement* above = element.GetOwner(); above; above = above->GetOwner()) ++depth;
  return depth;
}

bool MayNestBelow(const CJXQDFLR_StructureElement& element) {
  return DepthOf(element) < base::limits::kMaxStructureDepth;
}

StructureSpan PageLines(CJXQDFLR_RecognizeContext& context) {
  if (!context.result_root) return {};
  return context.PerJob<PageLineCache>().Get(
      context, [&] { return CollectChildrenOfKind(*context.result_root, StructureType::kLine); });
}

std::optional<int> LineNumber(const CJXQDFLR_StructureElement& line) {
  const StructureSpan lines = PageLines(line.GetRecognizeContext());
  const auto found = std::ranges::find(lines, &line);
  return found == lines.end() ? std::nullopt : std::optional(static_cast<int>(found - lines.begin()));
}

CJXQDFLR_StructureElement* FindArtifactGroup(const CJXQDFLR_RecognizeContext& context) {
  if (!context.result_root) return nullptr;
  const StructureSpan children = Children(*context.result_root);
  const auto found =
      std::ranges::find(children, StructureType::kArtifacts, &CJXQDFLR_StructureElement::GetType);
  return found == children.end() ? nullptr : *found;
}

const CJXQDFLR_IntRangeSet& ArtifactIndices(CJXQDFLR_RecognizeContext& context) {
  return context.PerJob<ArtifactIndexCache>().Get(context,
                                                  [&] { return IndicesIn(FindArtifactGroup(context)); });
}

}  // namespace layout
