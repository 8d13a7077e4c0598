/*
 * Links the first table of a page to the last one recorded for the page before. Run collects the
 * tables from top to bottom, gives a new key to those without one, and replaces the key of the
 * first if ContinuedHeaderRows accepts the pair. The tables are then recorded for the next page,
 * and as this happens after the linking, a table that runs over three pages carries one key
 * through. The history in the document memory is the state shared between pages.
 */
#include "layout/processors/continuation/continued_tables.h"

#include "layout/elements/tree/tree_walk.h"
#include "layout/framework/document_memory.h"
#include "layout/processors/continuation/para_line.h"
#include "layout/processors/continuation/table_comparison.h"
#include "layout/processors/continuation/table_record.h"
#include "layout/processors/continuation/text_marks.h"

namespace layout {
namespace {

// From top to bottom, those beside each other from left to right.
void SortByPosition(StructureList& tables) {
  StructureList sorted;
  for (CJXQDFLR_StructureElement* table : tables) {
    const CJXQDFLR_Rect box = BoxOf(*table);
    // Finds the first table that this one precedes. The relation can run in a circle when two
    // tables overlap a third but not each other, so it is no ordering that std::sort could work
    // with.
    const auto place = std::ranges::find_if(sorted, [&](const CJXQDFLR_StructureElement* other) {
      const CJXQDFLR_Rect other_box = BoxOf(*other);
      return box.Horizontal().Intersects(other_box.Horizontal())
                 ? box.Vertical().Center() > other_box.Vertical().Center()
                 : box.Horizontal().Center() < other_box.Horizontal().Center();
    });
    sorted.insert(place, table);
  }
  tables = std::move(sorted);
}

StructureList TablesOf(const CJXQDFLR_StructureElement& root) {
  StructureList tables;
  for (CJXQDFLR_StructureElement* child : Children(root)) {
    if (child->Is(StructureType::kArtifacts) || child->Is(StructureType::kDecoration) ||
        child->Is(StructureType::kFigure)) {
      continue;
    }
    if (child->Is(StructureType::kTable)) {
      tables.push_back(child);
    } else {
      const StructureList below = CollectDescendants(*child, StructureType::kTable);
      tables.insert(tables.end(), below.begin(), below.end());
    }
  }
  // More than any page of tables has; sorting them takes too long.
  constexpr size_t kMaxTables = 1000;
  if (tables.size() > kMaxTables) tables.clear();
  SortByPosition(tables);
  return tables;
}

bool MayBeContinued(const CJXQDFLR_StructureElement& table, const CJXQDFLR_Rect& page) {
  constexpr float kSmall = 2000, kMargin = 5;
  const CJXQDFLR_Rect box = BoxOf(table);
  // Both sides have to come within 5 of the page: a table as wide as the page but half as high may
  // still be continued. By area, 40 by 50 just passes and 40 by 49 does not.
  const bool fills_page = page.Height() - box.Height() < kMargin && page.Width() - box.Width() < kMargin;
  return !FindAncestor(table, StructureType::kSection) && !fills_page && box.Area() >= kSmall;
}

std::vector<CJXQDFLR_TableAttribute> CollectPageTables(const CJXQDFLR_StructureElement& root) {
  const CJXQDFLR_Rect page = root.GetRecognizeContext().GetPageRect();
  std::vector<CJXQDFLR_TableAttribute> records;
  for (CJXQDFLR_StructureElement* table : TablesOf(root)) {
    if (!table->HasAttr(attr::kCrossUKey)) SetCrossKey(*table, NextCrossParagraphId());
    if (!MayBeContinued(*table, page)) continue;
    CJXQDFLR_TableAttribute& record = records.emplace_back(*table);
    // On a page 800 high, a table that leaves more than 600 free down to the foot ends in the
    // first quarter and is not expected to go on.
    const ReadingFrame frame(table->GetOrientation());
    if (frame.Inset(BoxOf(*table), page, kFoot) > 0.75f * frame.Across(page).Length())
      record.ends_here = true;
  }
  return records;
}

void LinkToPreviousPage(CJXQDFLR_TableAttribute& table, const CJXQ_TableAttribute& previous) {
  const std::optional<int> repeated = table.starts_new ? std::nullopt : ContinuedHeaderRows(previous, table);
  if (!repeated) return;
  const bool is_read = table.element.GetRecognizeContext().options.read_continued_rows;
  const HeaderRefinement refined =
      is_read ? RefineHeaderRows(previous, table, table.element, *repeated) : HeaderRefinement{*repeated};
  // A negative count from the refinement drops the link, and the table keeps the key it has.
  if (refined.header_rows < 0) return;
  table.element.SetAttr(attr::kCrossUKey, {previous.key, refined.header_rows, refined.continued_cells});
}

}  // namespace

Status CJXQDFLR_CrossPageTableProcessor::Run(IJXQDFLR_CallBack*) {
  constexpr size_t kRecordedPages = 2;
  const DocumentMemory* memory = context().options.memory;
  const CJXQDFLR_StructureElement* root = context().result_root;
  if (!context().options.continue_tables || !memory || !memory->history || !root || root->IsLeaf())
    return kFinished;

  JXQDFLR_CrossPageHistory& history = *memory->history;
  const int page_index = context().GetPageIndex();
  std::vector<CJXQDFLR_TableAttribute> tables = CollectPageTables(*root);
  if (tables.empty()) return kFinished;
  const JXQDFLR_CrossPageRecord* last_page = page_index > 0 ? history.FindPage(page_index - 1) : nullptr;
  if (last_page && !last_page->tables.empty()) LinkToPreviousPage(tables.front(), last_page->tables.back());

  // Leaves before recording, so a table that stops this high is not offered to the next page.
  if (tables.back().ends_here) return kFinished;
  // The record of this page may exist already and is then used again. Otherwise older ones go
  // first, so that with the new one there are at most two.
  if (history.records.empty() || history.records.back().page_index != page_index) {
    while (history.records.size() >= kRecordedPages) history.records.pop_front();
    history.records.emplace_back().page_index = page_index;
  }
  std::vector<CJXQ_TableAttribute>& recorded = history.records.back().tables;
  recorded.clear();
  for (CJXQDFLR_TableAttribute& table : tables) {
    table.key = GetCrossKey(table.element);
    recorded.push_back(std::move(table));
  }
  return kFinished;
}

}  // namespace layout
