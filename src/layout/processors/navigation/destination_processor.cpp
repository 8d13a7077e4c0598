/*
 * Marks the lines of a page with the keys of the links that lead to them. The links that may lead
 * here are first gathered from the store shared by the document, then the lookup is built, then
 * the keys are added link by link. The state carries links, lookup and cursor from one stage to
 * the next.
 */
#include "layout/processors/navigation/destination_processor.h"

#include "layout/framework/document_memory.h"

namespace layout {

Status CJXQDFLR_DestinationProcessor::Run(IJXQDFLR_CallBack* callback) {
  const DocumentMemory* memory = context().options.memory;
  if (!context().result_root || !memory || !memory->link_targets) return kFinished;
  return RunStages(state_->cursor,
                   {[&] {
                      CollectPageDestinations();
                      return state_->page_links.empty() ? kSkipRest : kDone;
                    },
                    [&] { state_->targets.emplace(context()); },
                    [&] {
                      return ForEachItem(state_->cursor, state_->page_links,
                                         [&](const LinkDestination& link) { LinkLines(link); });
                    }},
                   callback);
}

void CJXQDFLR_DestinationProcessor::CollectPageDestinations() {
  const int page = context().GetPageIndex();
  if (page < 0) return;
  CJXQDFLR_DestStore& store = *context().options.memory->link_targets;
  // Held only while gathering; the search for lines runs without it.
  const std::scoped_lock lock(store.mutex);
  for (const auto& [key, destination] : store.destinations) {
    if (destination.MayBeOnPage(page)) state_->page_links.push_back({key, destination});
  }
}

void CJXQDFLR_DestinationProcessor::LinkLines(const LinkDestination& link) {
  const LinkEntry key{static_cast<int>(link.key.object_number), link.key.name};
  for (CJXQDFLR_StructureElement* line : state_->targets->Find(link.info).blocks) {
    if (!LinkRefListContains(line->GetDestLinks(), key)) line->AppendLink(key);
  }
}

bool LinkRefListContains(const std::vector<LinkEntry>& references, const LinkEntry& key) {
  return std::ranges::any_of(references, [&](const LinkEntry& reference) {
    // Keys {7, "a"} and {7, "b"} are one object, while {0, "a"} and {0, "b"} are two.
    return reference.id == key.id && (key.id != 0 || reference.name == key.name);
  });
}

}  // namespace layout
