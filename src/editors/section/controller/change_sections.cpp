/*
 * Applies a change to whole sections while their generated objects are off the page, then stores
 * the result and puts back what the page had drawn. Sections are named by id and looked up anew
 * each time, so a change kept for undoing holds no pointers to them. Showing the result is a
 * separate step.
 */
#include "editors/section/controller/change_sections.h"

#include "editors/section/controller/section_controller.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace editors {

std::vector<CJXQPDF_PageSectionEdit*> ChangeSections(
    CJXQPDF_PageSectionEditCtrl& controller, std::span<const SectionId> sections,
    base::FunctionRef<void(CJXQPDF_PageSectionEdit&)> change) {
  std::vector<CJXQPDF_PageSectionEdit*> changed;
  for (const SectionId id : sections) {
    CJXQPDF_PageSectionEdit* const section = controller.FindSection(id);
    if (!section || !section->GetPDFPage()) continue;
    CPDFSDK_ViewPage* const page = section->GetPageView();
    // Asked before the objects are removed: the state from before the change decides whether they
    // are placed again.
    const bool was_shown_by_page = section->IsShownByPage();
    controller.RemoveGeneratedObjects(page, section);
    change(*section);
    section->TakeCompanionsAlong();
    section->EndPushes();
    // Stored as the work of an undo item, after companions and pushes are settled and before the
    // objects return to the page.
    section->StoreChanges(CJXQPDF_PageSectionEdit::ChangedBy::UndoItem);
    if (!section->GetAnnot()) controller.UpdatePageEditFlag(page);
    if (was_shown_by_page) controller.PlaceGeneratedObjects(page, section);
    changed.push_back(section);
  }
  return changed;
}

void ShowChangedSection(CJXQPDF_PageSectionEditCtrl& controller, CJXQPDF_PageSectionEdit& section) {
  CPDFSDK_ViewPage* const page = section.GetPageView();
  if (!page || !section.GetPDFPage()) return;
  controller.SetCurrentPageView(page);
  RepaintPageArea(page, {}, 0);
  pdf::FormHost& host = page->GetEnvironment().GetHost();
  const int index = page->PageViewGetPageIndex();
  host.HostShowRect(index, section.GetTurnedBox().OnPage());
  // While sections are being edited, the host is only asked to show the place, and gets no word of
  // a changed page.
  if (page->GetSDKDocument().GetEditMode() != pdf::EditMode::Sections) host.HostPageChanged(index);
}

// Keeps order and duplicates; the pointers must not be null.
std::vector<SectionId> IdsOf(std::span<CJXQPDF_PageSectionEdit* const> sections) {
  std::vector<SectionId> ids;
  for (const CJXQPDF_PageSectionEdit* const section : sections) ids.push_back(section->GetId());
  return ids;
}

}  // namespace editors
