#pragma once

// Groups the text of a page as the layout engine sees it: into paragraphs, and into the cells of tables.

#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "editors/clipboard/table_html.h"
#include "editors/section_merge/layout_records.h"
#include "editors/section_merge/layout_structure.h"
#include "layout/basics/callback.h"
#include "pdf/text/merge/text_box_merge.h"

namespace layout {
struct PublisherNotice;
}

// Ends the layout engine's work when it has taken too long.
class CJXQPDF_LRPause final : public layout::IJXQDFLR_CallBack {
 public:
  void SetTimeout(int milliseconds) { pause_.SetTimeout(milliseconds); }
  bool NeedToPauseNow() override { return pause_.NeedToPauseNow(); }

 private:
  CJX_Pause pause_;
};

class CPDFSDK_LrSectionMerge final : public CPDFSDK_TextBoxMerge {
 public:
  // Text that stands in several lines or cells is cut there, which changes the page's list of objects but not
  // what the page shows. False for anything but a page, for a crowded one, and if the layout engine fails or,
  // with merge_mode::kBlocks, takes more than 15 seconds.
  bool Merge(CJXQPDF_PageObjects* owner, uint32_t mode, const CJXQ_Matrix* matrix = nullptr) override;

  // By which the watermarks of a journal are known. It must outlive the merge; null for none.
  void SetPublisherNotice(const layout::PublisherNotice* notice) { publisher_notice_ = notice; }

  // The tables, with the text in their cells. It is not among the blocks.
  std::vector<MergeSectionRecord>& GetSectionRecords() { return tables_; }
  // Returns the tables that merges with merge_mode::kTables have found on the page that SetMergeOption names,
  // unless it is shown turned. They are handed out only once.
  std::vector<LayoutTableHtml> TakeTableLayouts() { return std::exchange(table_layouts_, {}); }
  // The blocks outside of tables.
  std::vector<TextBoxBlock>& GetBlocks() override { return blocks_; }
  bool WereObjectsSplit() const { return were_objects_split_; }

  void AddTextObject(std::shared_ptr<TextObjAttr> attr) override;

  using Blocks = std::vector<TextBoxBlock>;
  // Joins the lines of a paragraph or a cell, each a block when it comes here. Lines that lie beside the
  // text before them or are turned differently stay apart, and so do those of several columns.
  static Blocks MergeParagraphBlocks(Blocks blocks);

 private:
  // ---- Cutting text objects ----
  void SplitTextObjects(editors::LrPage& page);
  // ---- From lines to blocks; text_blocks.cpp ----
  std::shared_ptr<TextObjAttr> TakeRecord(const editors::LrPieceInfo& piece);
  std::vector<TextBoxLine> SpansToLines(const editors::LrLine& line);
  bool PutIntoLine(const editors::LrLine::Pieces& formula, TextBoxLine& line);
  Blocks FormulaToBlocks(const editors::LrLine::Pieces& formula);
  Blocks ParagraphToBlocks(const editors::LrParagraph& paragraph);
  void BuildTableSections(const std::vector<editors::LrTable>& tables, const CJXQ_Matrix& to_page);
  bool ExportTables(const CJXQPDF_Page& page);
  void PutDrawnBlanksIntoLines();
  void LeftoversToBlocks();

  std::vector<MergeSectionRecord> tables_;
  std::vector<LayoutTableHtml> table_layouts_;
  std::unordered_map<const CJXQPDF_TextObject*, std::shared_ptr<TextObjAttr>> records_;  // not yet in a block
  std::vector<std::shared_ptr<TextObjAttr>> order_;
  bool were_objects_split_ = false;
  const layout::PublisherNotice* publisher_notice_ = nullptr;
};

namespace editors {

struct PageTexts {
  // Returns also the paragraphs in the cells of tables, and leaves nothing here.
  std::vector<TextBoxBlock> TakeAllBlocks();

  std::vector<TextBoxBlock> blocks;        // outside of tables
  std::vector<MergeSectionRecord> tables;  // none where the layout engine failed
};

// Returns the paragraphs of a page, the same for all editing tools: those of the layout engine, or, where it
// fails, what geometry tells.
PageTexts FindPageTexts(CJXQPDF_Page& page, const layout::PublisherNotice* notice = nullptr);

}  // namespace editors
