// Several sections of a page that are selected together.

#include <algorithm>
#include <cmath>
#include <functional>

#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/editable_text.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
namespace section_flag = editors::section_flag;

namespace {

// An item is either a text box not yet opened or a section. A box that may not be edited does not
// count, nor does a section that is deleted or belongs to an annotation.
bool IsOneLine(const editors::PageItem& item) {
  if (item.box) return item.box->lines.size() == 1 && !editors::ReasonAgainstEditing(*item.box);
  return !item.section->IsDeleted() && !item.section->GetAnnot() && item.section->IsSingleLine();
}

}  // namespace

std::vector<Controller::Section*> Controller::CollectMarkedSections(Page* page) const {
  std::vector<Section*> marked = GetSections(page);
  std::erase_if(marked, [](const Section* section) {
    return !section->HasFlag(section_flag::kMarked) || section->IsDeleted();
  });
  return marked;
}

bool Controller::MarkAllOnPage(Page* page, bool on) {
  // Boxes are turned into sections first, because only sections can carry the mark. If one fails,
  // nothing is marked, though boxes converted before it remain sections.
  if (!page || (on && !ConvertPageTextBoxes(page)) || !FindSections(page)) return false;
  bool changed = false;
  for (Section* const section : GetSections(page)) {
    if (on) RemoveGeneratedObjects(page, section);
    const bool is_marked = section->HasFlag(section_flag::kMarked);
    // Deleted sections are never newly marked, but a mark they still carry can be taken off.
    if (is_marked == on || (on && section->IsDeleted())) continue;
    section->SetFlag(section_flag::kMarked, on);
    changed = true;
  }
  // Runs even when no mark changed, so that the mode and its rectangle are cleared in any case;
  // the return value still tells whether a mark changed.
  if (!on) SetMultiSelectMode(page, false);
  if (!changed) return false;
  if (on) SetMultiSelectMode(page, true);
  UpdateSelectionRect(page);
  return true;
}

void Controller::SetCurrentPageView(Page* page) {
  // The old page has to lose its marks before the pointer moves on, since MakeList looks only at
  // the current page.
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
  // The focused section joins the marked ones before it loses the focus; afterwards focus_ could
  // no longer name it.
  if (focus_->GetPageView() == page) focus_->SetFlag(section_flag::kMarked, true);
  return SetFocusEdit(page, nullptr);
}

bool Controller::UpdateSelectionRect(Page* page) {
  if (!page || !FindSections(page)) return false;
  selection_rect_ = {};
  for (const Section* const section : CollectMarkedSections(page)) {
    // The boxes are joined as they lie turned on the page, not as their upright frames.
    if (!section->GetRect().IsEmpty()) selection_rect_.UnionNonEmpty(section->GetTurnedBox().OnPage());
  }
  RepaintPageArea(page, {}, 0);
  return true;
}

// ---- Lists of short lines, of which each is a text ----

std::vector<Controller::Section*> Controller::OpenLinesBelow(Section& first) {
  constexpr float kSameEdge = 1;
  constexpr float kFarthest = 2.2f, kSameHeightShare = 0.1f;  // of a line's height
  Page* const page = first.GetPageView();
  std::vector<Section*> lines{&first};
  std::optional<float> distance;  // from line to line
  while (lines.back()->IsSingleLine()) {
    const Rect last = lines.back()->GetRect();
    const float slack = kSameHeightShare * last.Height();
    std::optional<editors::PageItem> next;
    // The items are fetched anew in each round, because opening a box turns it into a section.
    for (const editors::PageItem& item : ItemsOf(page)) {
      const float way = last.top - item.rect.top;
      const bool follows = item.angle == first.GetAngle() && way > last.Height() / 2 &&
                           way < kFarthest * last.Height() && item.rect.left < last.right &&
                           item.rect.right > last.left;
      if (follows && (!next || item.rect.top > next->rect.top)) next = item;
    }
    // The nearest line itself has to fit. If it does not, the list ends there instead of skipping
    // to one further down.
    if (!next || std::abs(next->rect.left - last.left) > kSameEdge ||
        std::abs(next->rect.Height() - last.Height()) > slack || !IsOneLine(*next))
      break;
    const float way = last.top - next->rect.top;
    // The first gap has nothing to compare with and passes. Later ones are held against the gap
    // just before: with height 10, a gap of 12 may be followed by 13 but not by 13.5.
    if (std::abs(distance.value_or(way) - way) > slack) break;
    distance = way;
    Section* section = next->section;
    if (!section) {
      std::vector<TextBoxBlock>& boxes = *GetTextBoxes(page);
      const auto box = boxes.begin() + (next->box - boxes.data());
      section = CreateSectionFromBox(page, *box, box->rect, /*consume=*/false, /*refresh=*/true);
      if (!section) break;
      // The box is erased only once its section exists; erasing also makes next->box invalid.
      boxes.erase(box);
      PlaceGeneratedObjects(page, section);
    }
    lines.push_back(section);
  }
  return lines;
}

bool Controller::MakeList(const CJXQPDF_SectionTextFormat& format) {
  std::vector<Section*> items;
  if (multi_select_) {
    items = CollectMarkedSections(current_page_);
    // Numbers are handed out from the top of the page down; sections at equal height keep their
    // order.
    std::ranges::stable_sort(items, std::greater(), [](const Section* item) { return item->GetRect().top; });
  } else if (focus_ && all_wanted_ && focus_->GetSelectionState() == editors::SelectionKind::WholeText) {
    items = OpenLinesBelow(*focus_);
  }
  if (items.size() < 2) return false;
  CJXQPDF_SectionTextFormat of_item = format;
  editors::ChangeSections(*this, editors::IdsOf(items), [&](Section& item) {
    item.SelectAll();
    item.ApplyTextFormat(of_item, editors::Undoable::Yes);
    // Selecting everything lets the format reach the whole text. Only the focused section keeps
    // that selection.
    if (&item != focus_) item.SelectNone();
    item.MakeRoomBelow();
    // Numbering carries on across sections: if one starts at 1 and has three paragraphs, the next
    // starts at 4.
    of_item.list_start += item.GetSectionCount();
  });
  return true;
}
