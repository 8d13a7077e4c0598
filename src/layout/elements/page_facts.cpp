#include "layout/elements/page_facts.h"

#include "layout/elements/element_factory.h"
#include "layout/elements/tree/tree_walk.h"

namespace layout {

ElementSpan PageFacts::LinkAnnotations(const CJXQDFLR_StructureElement& element) {
  if (!context_.result_root) return {};
  if (!links_) {
    links_.emplace();
    ForEachContentElement(*context_.result_root, [this](CJXQDFLR_ContentElement& content) {
      if (IsLinkAnnotElement(content)) links_->push_back(&content);
    });
  }
  const LinksByAncestor& sorted = links_below_.Get(context_, [this] { return SortLinks(); });
  const auto found = sorted.find(&element);
  return found == sorted.end() ? ElementSpan() : ElementSpan(found->second);
}

PageFacts::LinksByAncestor PageFacts::SortLinks() const {
  LinksByAncestor sorted;
  for (CJXQDFLR_ContentElement* link : *links_) {
    if (link->IsRetired()) continue;
    for (const CJXQDFLR_StructureElement* above = link->GetOwner(); above; above = above->GetOwner()) {
      sorted[above].push_back(link);
    }
  }
  return sorted;
}

}  // namespace layout
