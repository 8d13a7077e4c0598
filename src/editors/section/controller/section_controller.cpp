/*
 * Sets up the controller and answers small questions about its state, which other parts of the
 * class use as well. Two maps hold that state, keyed by page view: one has the recognised text
 * boxes, the other owns the open sections. Lookups hand out plain pointers into these maps, so
 * they last only as long as the entry or section does. At the end stand two free functions that
 * pass repaints and undo items on to the environment.
 */
#include "editors/section/controller/section_controller.h"

#include "editors/clipboard/section_clipboard.h"
#include "editors/section/controller/frame_drawing.h"
#include "editors/section/text_converter.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_PageSectionEditCtrl;

float editors::ViewScale(const CPDFSDK_ViewPage& page) {
  // A view that has not been drawn may have a scale of 0. Anything below 0.0001 becomes 1, so that
  // callers can divide by the result.
  constexpr float kLeastScale = 0.0001f;
  const float scale = page.view_matrix.GetXUnit();
  return scale < kLeastScale ? 1 : scale;
}

// The order of the members matters: the converter needs the font map, which is declared before it.
// The clipboard receives a controller whose later members, such as the section maps, do not exist
// yet, so its constructor must not use them.
Controller::CJXQPDF_PageSectionEditCtrl(CPDFDoc_Environment& environment)
    : environment_(environment),
      fonts_(environment.EnvGetSDKDocument().FormFillGetOrCreateFontMap()),
      text_converter_(std::make_unique<CJXQPDF_SectionTextConverter>(fonts_)),
      clipboard_(std::make_unique<SectionClipboard>(*this)) {}

// Page views close before, and take their sections with them.
Controller::~CJXQPDF_PageSectionEditCtrl() = default;

// The mutex is recursive, so a method that holds the lock may call others that take it.
std::recursive_mutex& Controller::GetLock() const { return environment_.GetMutex(); }

bool Controller::IsEditing() {
  const std::lock_guard lock(GetLock());
  return focus_ || multi_select_;
}

bool Controller::SetColor(size_t index, uint32_t argb) {
  if (index >= colors_.size()) return false;
  colors_[index] = argb;
  return true;
}

// ---- What is open ----

Controller::SectionList* Controller::FindSections(const Page* page) {
  const auto found = sections_.find(page);
  return found == sections_.end() ? nullptr : &found->second;
}

std::vector<const CPDFSDK_ViewPage*> Controller::PagesWithSections() const {
  std::vector<const Page*> pages;
  // Goes through the document's views and not the map, whose order is only that of addresses.
  environment_.EnvGetSDKDocument().ForEachPageView([&](const Page& page) {
    if (sections_.contains(&page)) pages.push_back(&page);
  });
  return pages;
}

std::vector<Controller::Section*> Controller::GetSections(const Page* page) const {
  std::vector<Section*> sections;
  const auto found = sections_.find(page);
  if (found == sections_.end()) return sections;
  for (const auto& section : found->second) sections.push_back(section.get());
  return sections;
}

Controller::Section* Controller::FindSection(editors::SectionId id) const {
  for (const auto& [page, sections] : sections_) {
    const auto found = std::ranges::find(sections, id, &Section::GetId);
    if (found != sections.end()) return found->get();
  }
  return nullptr;
}

std::vector<TextBoxBlock>* Controller::GetTextBoxes(const Page* page) {
  const auto found = text_boxes_.find(page);
  return found == text_boxes_.end() ? nullptr : &found->second;
}

bool Controller::HasSections(Page* page) {
  const std::lock_guard lock(GetLock());
  return FindSections(page) != nullptr;
}

bool Controller::HasModifiedSections(Page* page) {
  // Once a change has been seen, the answer stays true without another look, even if the change is
  // undone, until the flag is cleared.
  if (page_modified_) return true;
  const SectionList* const sections = FindSections(page);
  page_modified_ = sections && std::ranges::any_of(*sections, [](const auto& section) {
                     return section->IsModified() || section->IsPositionChanged();
                   });
  return page_modified_;
}

int Controller::GetItemCount(Page* page) {
  const std::vector<TextBoxBlock>* const boxes = GetTextBoxes(page);
  const SectionList* const sections = FindSections(page);
  // Three text boxes and two open sections give 5; a page without an entry in a map adds 0.
  return static_cast<int>((boxes ? boxes->size() : 0) + (sections ? sections->size() : 0));
}

// ---- The host ----

void RepaintPageArea(CPDFSDK_ViewPage* page, const CJXQ_FloatRect& rect, float degrees) {
  if (!page || !page->PageViewGetPDFPage()) return;
  const CJXQ_FloatRect& box = page->PageViewGetPDFPage()->GetBBox();
  CJXQ_FloatRect area = box;
  if (!rect.IsEmpty()) {
    // The frame around the rectangle is added before the turn, because it turns along with the
    // section.
    area = MakeRectCenterRotationMatrix(box, degrees)
               .TransformRect(editors::AreaOfSelectionFrame(rect, editors::ViewScale(*page)));
  }
  page->GetEnvironment().FormFillEnvRepaintRect(page->page, area);
}

bool RecordSectionUndo(CPDFDoc_Environment& environment, std::unique_ptr<IJXQPDF_EditUndoRedo> item) {
  return environment.GetPageTurns().Record(std::move(item));
}
