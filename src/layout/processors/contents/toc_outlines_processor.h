#pragma once

#include "layout/framework/page_records.h"
#include "layout/steps/processor.h"

namespace layout {

// What an item of a printed table of contents says, which may go over several lines.
struct ContentsEntry {
  CJXQ_WideString title, number_text;
  int page = -1;  // in the file, if the printed number counted from the first page
  bool is_roman = false;
  int line = -1;  // that holds the number, among those of the page
};

struct CJXQDFLR_TOCOutlinesProcessorState : CJXQDFLR_ContextAggregateProcessorState {
  StructureList lines;                              // of the page
  const CJXQDFLR_StructureElement* item = nullptr;  // the last one that was read
  std::optional<ContentsEntry> entry;               // of that item, if its lines agree
  bool reads_line_by_line = false;                  // else each line of it speaks for itself
  bool tells_headings = false;                      // whether the contents on this page do
  CJXQDFLR_TocPageRecord record;
};

// Turns the lines of a printed table of contents into links and bookmarks, for callers that keep them. Only
// the first pages of a document have one. Also collects what headers and footers say of page numbers.
class CJXQDFLR_TOCOutlinesProcessor final : public Step<CJXQDFLR_TOCOutlinesProcessorState> {
 private:
  Status Run(IJXQDFLR_CallBack* callback) override;
  bool MayHoldContents() const;
  StageResult LinkContentsLines();
  void LinkContentsLine(int index);
  std::optional<ContentsEntry> MatchContentsEntry(int index);
  void ReadItem(const CJXQDFLR_StructureElement& item);
  CJXQDFLR_IntRange PossiblePages(int index) const;
  int GetLevelOffset(const CJXQDFLR_StructureElement& line) const;
  void CollectPageNumberTexts();
  void StoreContentsPageRecord();

  int PageCount() const;
};

}  // namespace layout
