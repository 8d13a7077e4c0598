#include "layout/elements/layers/element_groups.h"

#include "layout/elements/content_element.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

CJXQDFLR_IntRangeSet CollectElementIndexRanges(ElementSpan elements, const CJXQDFLR_IntRangeSet& bridges) {
  std::vector<int> indices(elements.size());
  std::ranges::transform(elements, indices.begin(), &CJXQDFLR_ContentElement::GetPageObjectIndex);
  std::ranges::sort(indices);

  CJXQDFLR_IntRangeSet runs;
  for (const int index : indices) {
    const CJXQDFLR_IntRange last = runs.Back();
    if (!runs.IsEmpty() && (index <= last.end || bridges.ContainsRange({last.end, index}))) {
      runs.SetAt(runs.Count() - 1, {last.begin, index + 1});
    } else {
      runs.Append(CJXQDFLR_IntRange::At(index));
    }
  }
  return runs;
}

ElementGroups IndexRuns(ElementSpan elements, const CJXQDFLR_IntRangeSet& bridges) {
  const CJXQDFLR_IntRangeSet runs = CollectElementIndexRanges(elements, bridges);
  ElementGroups groups(runs.Count());
  for (CJXQDFLR_ContentElement* element : elements) {
    groups[runs.FindContainingRange(CJXQDFLR_IntRange::At(element->GetPageObjectIndex()))].push_back(element);
  }
  return groups;
}

ElementGroups GroupElementsByBridgedIndexRuns(ElementSpan elements) {
  if (elements.empty()) return {};
  return IndexRuns(elements, ArtifactIndices(elements.front()->GetRecognizeContext()));
}

ElementList TakeElementsIf(ElementList& elements,
                           base::FunctionRef<bool(const CJXQDFLR_ContentElement&)> test) {
  ElementList taken, rest;
  for (CJXQDFLR_ContentElement* element : elements) (test(*element) ? taken : rest).push_back(element);
  elements = std::move(rest);
  return taken;
}

}  // namespace layout
