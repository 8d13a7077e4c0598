// Several sections of a page that are selected together.

#include <algorithm>

#include "editors/section/controller/section_controller.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
namespace section_flag = editors::section_flag;

std::vector<Controller::Section*> Controller::CollectMarkedSections(Page* page) const {
  std::vector<Section*> marked = GetSections(page);
  std::erase_if(marked, [](const Section* section) {
    return !section->HasFlag(section_flag::kMarked) || section->IsDeleted();
  });
  return marked;
}

bool Controller::MarkAllOnPage(Page* page, bool on) {
  if (!page || (on && !ConvertPageTextBoxes(page)) || !FindSections(page)) return false;
  bool changed = false;
  for (Section* const section : GetSections(page)) {
    if (on) RemoveGeneratedObjects(page, section);
    const bool is_marked = section->HasFlag(section_flag::kMarked);
    if (is_marked == on || (on && section->IsDeleted())) continue;
    section->SetFlag(section_flag::kMarked, on);
    changed = true;
  }
  if (!on) SetMultiSelectMode(page, false);
  if (!changed) return false;
  if (on) SetMultiSelectMode(page, true);
  UpdateSelectionRect(page);
  return true;
}

void Controller::SetCurrentPageView(Page* page) {
  if (current_page_ && current_page_ != page) MarkAllOnPage(current_page_, false);
  current_page_ = page;
}

bool Controller::SetMultiSelectMode(Page* page, bool on) {
  multi_select_ = on;
  if (!on) {
    for (Section* const section : GetSections(page)) section->SetFlag(section_flag::kMarked, false);
    selection_rect_ = {};
    return true;
  }
  hover_rect_ = {};
  if (!focus_) return true;
  if (focus_->GetPageView() == page) focus_->SetFlag(section_flag::kMarked, true);
  return SetFocusEdit(page, nullptr);
}

bool Controller::UpdateSelectionRect(Page* page) {
  if (!page || !FindSections(page)) return false;
  selection_rect_ = {};
  for (const Section* const section : CollectMarkedSections(page)) {
    if (!section->GetRect().IsEmpty()) selection_rect_.UnionNonEmpty(section->GetTurnedBox().OnPage());
  }
  RepaintPageArea(page, {}, 0);
  return true;
}
