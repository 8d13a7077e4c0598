#include "editors/manager/page_session.h"

#include "editors/manager/edit_manager.h"
#include "pdf/page/page.h"
#include "pdf/sdk/page_view.h"
#include "pdf/text/merge/text_box_merge.h"
#include "pdf/writing/content_generator.h"

namespace editors {

void PageSession::Open(CPDFSDK_ViewPage& page) {
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  EditHandleRegistry& registry = manager_.GetRegistry();
  if (!pdf_page || registry.HasPage(&page)) return;
  if (pdf_page->GetParseState() != pdf::ParseState::Parsed) pdf_page->ParseContent();
  registry.AddHandles(&page, {});
  if (!pdf_page->IsCompletelyParsed()) return;
  FindTexts(page);
  for (const Kind kind : {Kind::Image, Kind::Path, Kind::Shading}) {
    if (IJXQPDF_EditorBase* const editor = manager_.GetEditorByKind(kind)) editor->RebuildPageHandles(&page);
  }
  registry.NormalizeLayers(&page);
}

void PageSession::FindTexts(CPDFSDK_ViewPage& page) {
  IJXQPDF_EditorBase* const editor = manager_.GetEditorByKind(Kind::Text);
  if (!editor) return;
  CPDFSDK_TextBoxMerge merge;
  if (!merge.Merge(page.PageViewGetPDFPage(), pdf::merge_mode::kKeepForms | pdf::merge_mode::kBlocks)) return;
  for (const TextBoxBlock& block : merge.GetBlocks()) {
    for (const TextBoxLine& line : block.lines) {
      for (const MergePathRect& decoration : line.decorations) decorations_[&page].insert(decoration.path);
    }
  }
  editor->AddTextHandles(page, std::move(merge.GetBlocks()));
}

bool PageSession::IsTextDecoration(const CPDFSDK_ViewPage& page, const CJXQPDF_PathObject& path) const {
  const auto found = decorations_.find(&page);
  return found != decorations_.end() && found->second.contains(&path);
}

bool PageSession::Write(CPDFSDK_ViewPage& page) {
  manager_.DeselectAllOnPage(&page);
  CJXQPDF_Page* const pdf_page = page.PageViewGetPDFPage();
  if (!pdf_page || pdf_page->edited_kinds == 0) return true;
  if (!CJXQPDF_ContentGenerator(pdf_page).GenerateContent()) return false;
  pdf_page->edited_kinds = 0;
  return true;
}

}  // namespace editors
