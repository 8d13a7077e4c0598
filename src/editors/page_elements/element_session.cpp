#include "editors/page_elements/element_session.h"

#include <algorithm>
#include <ranges>

#include "editors/page_elements/element_change.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/fonts/widget_font_map.h"
#include "pdf/page/page.h"

using editors::ElementChange;
using editors::UndoItem;

namespace editors {

bool ChangeSequence::Undo() {
  bool has_changed = false;
  for (const UndoItem& change : std::views::reverse(changes_)) has_changed |= change->Undo();
  return has_changed;
}

bool ChangeSequence::Redo() {
  bool has_changed = false;
  for (const UndoItem& change : changes_) has_changed |= change->Redo();
  return has_changed;
}

bool ChangeSequence::CollectPageIndices(std::set<int>& pages) {
  pages.clear();
  for (const UndoItem& change : changes_) {
    std::set<int> more;
    if (!change->CollectPageIndices(more)) return false;
    pages.merge(more);
  }
  return true;
}

UndoItem JoinChanges(std::vector<UndoItem> changes) {
  std::erase(changes, nullptr);
  if (changes.empty()) return nullptr;
  if (changes.size() == 1) return std::move(changes[0]);
  return std::make_unique<ChangeSequence>(std::move(changes));
}

}  // namespace editors

std::vector<int> CVQZ_PdfPageFormEditor::SelectPages(const editors::PageRange& range) const {
  CJXQPDF_Document& document = source_->GetDocument();
  std::vector<int> pages;
  for (int i = 0; i < document.GetPageCount(); ++i) {
    if (PageRangeContains(range, i) && document.GetPage(i)) pages.push_back(i);
  }
  return pages;
}

UndoItem CVQZ_PdfPageFormEditor::MakeChange(const editors::PageRange& range,
                                            const BuildPageElementsForPage& build, OldElements old_elements) {
  CJXQPDF_Document& document = source_->GetDocument();
  editors::ElementWriter writer(document, kind_);
  std::vector<ElementChange::ChangedPage> changed;
  progress_ = 0;
  for (int i = 0; i < document.GetPageCount(); ++i) {
    progress_ = static_cast<int>(100LL * i / document.GetPageCount());
    CJXQPDF_Dictionary* const page = document.GetPage(i);
    if (!page || page->GetObjNum() == 0) continue;
    std::vector<editors::PlacedForm> elements;
    if (build && PageRangeContains(range, i)) {
      CJXQPDF_Page geometry;
      geometry.Load(&document, page, /*create_render_cache=*/false);
      editors::PageFrame frame = editors::PageFrame::Of(geometry);
      frame.index = i;
      elements = build(frame);
    }
    if (elements.empty() && old_elements == OldElements::Stay) continue;
    // Loaded pages keep pointers into their resources, so these must outlive the entry.
    if (page->GetObjectFor("Resources") && page->GetObjectFor("Resources")->IsDictionary()) {
      const uint32_t number = document.AddIndirectObject(page->RemoveFor("Resources"))->GetObjNum();
      page->SetReferenceFor("Resources", &document, number);
    }
    editors::PageEntries before = editors::PageEntries::Of(*page);
    editors::PageEntries after = writer.Write(*page, elements, old_elements == OldElements::Stay);
    if (!after.HasSameContent(before))
      changed.push_back({page->GetObjNum(), std::move(before), std::move(after)});
  }
  has_refused_page_ |= writer.HasRefused();
  if (changed.empty()) return nullptr;
  return std::make_unique<ElementChange>(source_, kind_, std::move(changed));
}

void CVQZ_PdfPageFormEditor::Make(UndoItem change, Undoable undoable) {
  has_refused_page_ = false;
  if (!change) return;
  undoable == Undoable::Yes ? source_->MakeUndoable(std::move(change)) : static_cast<void>(change->Redo());
}

bool CVQZ_PdfPageFormEditor::MakeUnlessRefused(UndoItem change, Undoable undoable) {
  if (std::exchange(has_refused_page_, false)) return false;
  Make(std::move(change), undoable);
  return true;
}

bool CVQZ_PdfPageFormEditor::RemoveAllPageElements() {
  Make(editors::JoinChanges(MakeChange({}, {}, OldElements::Go), RemoveOtherElements()), Undoable::Yes);
  return true;
}

bool CVQZ_PdfPageFormEditor::RemoveAllPageElementsWithoutUndo() {
  Make(editors::JoinChanges(MakeChange({}, {}, OldElements::Go), RemoveOtherElements()), Undoable::No);
  return true;
}

bool CVQZ_PdfPageFormEditor::IsPageElement(const CJXQPDF_PageObject& object) const {
  return editors::IsElement(object, kind_);
}

bool CVQZ_PdfPageFormEditor::CommitChanges() {
  source_->GetWidgetFontMap().RefreshEmbeddedFonts();
  return true;
}
