#include "layout/processors/navigation/outlines_processor.h"

#include "layout/framework/document_memory.h"
#include "layout/processors/navigation/printed_page_offset.h"

namespace layout {

Status CJXQDFLR_OutlinesProcessor::Run(IJXQDFLR_CallBack* callback) {
  const DocumentMemory* memory = context().options.memory;
  if (!context().result_root || !memory) return kFinished;
  return RunStages(state_->cursor,
                   {[&] { CorrectPrintedPages(context()); },
                    [&] {
                      CollectPageEntries();
                      return state_->page_outlines.empty() ? kSkipRest : kDone;
                    },
                    [&] { state_->targets.emplace(context()); },
                    [&] {
                      return ForEachItem(
                          state_->cursor, state_->page_outlines,
                          [&](const CJXQDFLR_OutlineEntry& entry) { AssignOutlineEntry(entry); });
                    }},
                   callback);
}

void CJXQDFLR_OutlinesProcessor::CollectPageEntries() {
  const auto outline = context().options.memory->outline;
  const int page = context().GetPageIndex();
  if (!outline || page < 0) return;
  const std::scoped_lock lock(outline->mutex);
  std::ranges::copy_if(outline->entries, std::back_inserter(state_->page_outlines),
                       [page](const auto& entry) { return entry.destination.MayBeOnPage(page); });
}

void CJXQDFLR_OutlinesProcessor::AssignOutlineEntry(const CJXQDFLR_OutlineEntry& entry) {
  if (entry.level <= 0) return;
  const TitleMatch match = state_->targets->Find(entry.destination, entry.title);
  for (CJXQDFLR_StructureElement* line : match.blocks) {
    const int level = line->GetOutlineLevel();
    if (level > 0 && entry.level > level) continue;  // a chapter may begin with its first section
    const auto known = state_->scores.find(line);
    if (known != state_->scores.end() && known->second > match.score) continue;

    line->SetOutlineLevel(entry.level);
    line->AppendOutlineLink({static_cast<int>(entry.object_number), entry.name});
    line->AppendOutlineTitle(entry.title);
    line->marks.outline_flag = entry.destination.from_contents;
    if (entry.destination.from_contents) state_->scores[line] = match.score;
  }
}

}  // namespace layout
