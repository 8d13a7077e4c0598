// Several sections of a page that are selected together, and the guides that one section meets when it is
// moved.

#include <algorithm>

#include "editors/section/controller/section_controller.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
namespace section_flag = editors::section_flag;

std::vector<Controller::Section*> Controller::CollectMarkedSections(Page* page) const {
  std::vector<Section*> marked = GetSections(page);
  std::erase_if(marked, [](const Section* section) { return !section->HasFlag(section_flag::kMarked); });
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
    if (!section->IsDeleted() && !section->GetRect().IsEmpty())
      selection_rect_.UnionNonEmpty(section->GetTurnedBox().OnPage());
  }
  RepaintPageArea(page, {}, 0);
  return true;
}

// ---- Guides ----

std::vector<pdf::EditGuideLine> BuildGuideLines(const CJXQ_FloatRect& rect) {
  if (rect.IsEmpty()) return {};
  const CJXQ_PointF middle = rect.Center();
  std::vector<pdf::EditGuideLine> lines;
  for (const float x : {rect.left, rect.right, middle.x}) lines.push_back({{x, rect.top}, {x, rect.bottom}});
  for (const float y : {rect.top, rect.bottom, middle.y}) lines.push_back({{rect.left, y}, {rect.right, y}});
  return lines;
}

bool Controller::IsGuideAligned(Page* page, const pdf::EditGuideLine& guide, int index) {
  constexpr float kSameLinePixels = 0.8f;
  constexpr int kVerticalLines = 3;
  const CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page) return false;
  const float tolerance = kSameLinePixels / editors::ViewScale(*page);
  return std::ranges::any_of(ItemsOf(page), [&](const editors::PageItem& item) {
    const bool takes_part = item.section ? !item.section->IsDeleted() && item.section != focus_ &&
                                               !item.section->HasFlag(section_flag::kEmpty)
                                         : !item.box->lines.empty() && !item.box->lines[0].objects.empty();
    if (!takes_part) return false;
    const Rect rect = item.Turned(*pdf_page).OnPage(editors::kFrameMargin);
    const bool is_vertical = index < kVerticalLines;
    const float at = is_vertical ? guide.from.x : guide.from.y;
    const std::array<float, 3> edges = is_vertical ? std::array{rect.left, rect.right, rect.Center().x}
                                                   : std::array{rect.top, rect.bottom, rect.Center().y};
    return std::ranges::any_of(edges, [&](float edge) { return std::abs(at - edge) < tolerance; });
  });
}

void Controller::ReportSnapGuides(Page* page, float dx, float dy, Rect& rect) {
  if (!page || !focus_ || !moving_ || !page->PageViewGetPDFPage()) return;
  rect.Translate(dx, dy);
  const editors::TurnedBox box(rect, focus_->GetAngle(), *page->PageViewGetPDFPage());
  std::vector<pdf::EditGuideLine> met;
  const std::vector<pdf::EditGuideLine> guides = BuildGuideLines(box.OnPage(editors::kFrameMargin));
  for (size_t i = 0; i < guides.size(); ++i) {
    if (!IsGuideAligned(page, guides[i], static_cast<int>(i))) continue;
    met.push_back(guides[i]);
    met.back().page_index = page->PageViewGetPageIndex();
  }
  environment_.GetHost().HostEditNotify({.code = pdf::EditNotice::ShowGuides, .payload = std::move(met)});
}
