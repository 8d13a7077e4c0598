/*
 * Builds the handles of a page from its content and writes the content back after editing. Open
 * finds texts and tables first, then lets the editors of images, paths and shadings make their
 * handles, and fills the tables last. On the way it collects underlines and rulings in
 * `decorations_`, from which IsTextDecoration answers. Write ends the selection before it
 * generates anything.
 */
#include "editors/manager/page_session.h"

#include "editors/manager/edit_manager.h"
#include "editors/section_merge/section_merge.h"
#include "editors/table/table_editor.h"
#include "pdf/page/page.h"
#include "pdf/page/path_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/text/merge/stamps.h"
#include "pdf/writing/content_generator.h"
#include "pdf/writing/editable_page.h"

namespace editors {

void PageSession::Open(CPDFSDK_ViewPage& page) {
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  EditHandleRegistry& registry = manager_.GetRegistry();
  if (!pdf_page || registry.HasPage(&page)) return;
  manager_.GetEnvironment().GetPageTurns().Take(page, pdf::PageEditorKind::Content);
  // Registers the page even without handles, so a page that turns out not to be editable isn't
  // tried again by the next Open.
  registry.AddHandles(&page, {});
  if (pdf::OpenForEditing(*pdf_page) != pdf::Editable::Yes) return;
  std::vector<MergeSectionRecord> records = FindTexts(page);
  auto* const table_editor = dynamic_cast<CJXQPDF_TableEditor*>(manager_.GetEditorByKind(Kind::Table));
  IJXQPDF_EditorBase* const text_editor = manager_.GetEditorByKind(Kind::Text);
  std::vector<std::shared_ptr<CJXQPDF_TableEditHandle>> tables;
  PageTexts others;  // their texts are added all at once, since that goes through the whole page
  for (MergeSectionRecord& record : records) {
    // A null entry keeps `tables` in step with `records`, as the last loop uses one index for
    // both.
    tables.push_back(table_editor ? table_editor->BuildTableFromDescription(page, record) : nullptr);
    if (tables.back()) {
      // Must be known before the path editor rebuilds its handles below, or the rulings could be
      // taken for separate paths.
      for (const CJXQPDF_PageObject* const object : tables.back()->drawing.GetObjects())
        decorations_[&page].insert(object);
      continue;
    }
    // No table could be built, so its texts become ordinary text handles.
    others.tables.push_back(std::move(record));
  }
  if (text_editor && !others.tables.empty()) text_editor->AddTextHandles(page, others.TakeAllBlocks());
  for (const Kind kind : {Kind::Image, Kind::Path, Kind::Shading}) {
    if (IJXQPDF_EditorBase* const editor = manager_.GetEditorByKind(kind)) editor->RebuildPageHandles(&page);
  }
  for (size_t i = 0; i < records.size(); ++i) {
    // Records without a table were moved away above; the null entry skips them here. A table also
    // implies that `table_editor` isn't null.
    if (tables[i]) table_editor->FillTableFromDescription(tables[i], std::move(records[i]));
  }
  registry.NormalizeLayers(&page);
}

void PageSession::OpenStampAt(CPDFSDK_ViewPage& page, CJXQ_PointF point) {
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  IJXQPDF_EditorBase* const editor = manager_.GetEditorByKind(Kind::Text);
  if (!pdf_page || !editor || pdf::OpenForEditing(*pdf_page) != pdf::Editable::Yes) return;
  std::vector<TextBoxBlock> texts = pdf::TakeStampAt(*pdf_page, point);
  // With no stamp text at this point, handles and layers stay untouched.
  if (texts.empty()) return;
  editor->AddTextHandles(page, std::move(texts));
  manager_.GetRegistry().NormalizeLayers(&page);
}

std::vector<MergeSectionRecord> PageSession::FindTexts(CPDFSDK_ViewPage& page) {
  IJXQPDF_EditorBase* const editor = manager_.GetEditorByKind(Kind::Text);
  // Without a text editor no tables are found either, since both come from the same search.
  if (!editor) return {};
  const auto keep_decorations = [&](const std::vector<TextBoxBlock>& blocks) {
    for (const TextBoxBlock& block : blocks) {
      for (const TextBoxLine& line : block.lines) {
        for (const MergePathRect& decoration : line.decorations) decorations_[&page].insert(decoration.path);
      }
    }
  };
  PageTexts texts = FindPageTexts(*page.PageViewGetPDFPage(), manager_.GetPublisherNotice());
  // Must run before AddTextHandles, which gets the blocks by move.
  keep_decorations(texts.blocks);
  for (const MergeSectionRecord& table : texts.tables) {
    for (const auto& row : table.rows) {
      for (const MergeTableCell& cell : row) keep_decorations(cell.blocks);
    }
  }
  editor->AddTextHandles(page, std::move(texts.blocks));
  // A member of a local variable isn't moved by a plain return, so the move is spelled out.
  return std::move(texts.tables);
}

bool PageSession::IsTextDecoration(const CPDFSDK_ViewPage& page, const CJXQPDF_PageObject& object) const {
  const auto found = decorations_.find(&page);
  return found != decorations_.end() && found->second.contains(&object);
}

bool PageSession::Write(CPDFSDK_ViewPage& page) {
  manager_.DeselectAllOnPage(&page);
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  // Nothing was edited, which counts as success.
  if (!pdf_page || pdf_page->edited_kinds == 0) return true;
  if (!CJXQPDF_ContentGenerator(pdf_page).GenerateContent()) return false;
  // Cleared only after success, so a failed write can be tried again.
  pdf_page->edited_kinds = 0;
  return true;
}

}  // namespace editors
