// From a recognised text box, or from an empty place on the page, to an open section.

#include <algorithm>
#include <iterator>

#include "editors/section/controller/section_controller.h"
#include "editors/section/editable_text.h"
#include "editors/section/text_converter.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"
#include "pdf/text/merge/stamps.h"
#include "pdf/writing/editable_page.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
namespace section_flag = editors::section_flag;

namespace {

constexpr int kTextCursor = 208;

}  // namespace

// ---- Into the registry and out ----

Controller::Section* Controller::CreateSection(Page* page, const Rect& rect, CPDFSDK_Annot* /*annot*/,
                                               bool /*fill*/) {
  if (!page) return nullptr;
  std::unique_ptr<Section> made = text_converter_->CreateSectionEdit(*page, rect);
  // The plain pointer is taken before ownership moves into the registry, which keeps the section
  // alive from then on.
  Section* const section = made.get();
  return AddSectionToPage(page, std::move(made)) ? section : nullptr;
}

bool Controller::AddSectionToPage(Page* page, std::unique_ptr<Section> section) {
  if (!page || !section) return false;
  section->SetController(this);
  CJXQPDF_Page* const pdf_page = page->PageViewGetPDFPage();
  // Has to come before the section is added, as it asks whether the page had any. A page whose
  // text was not edited yet is noted as untouched when it gets its first section.
  if (!FindSections(page) && pdf_page && !pdf_page->IsKindEdited(pdf::EditedKind::Text))
    untouched_pages_.insert(page);
  sections_[page].push_back(std::move(section));
  return true;
}

std::unique_ptr<CJXQPDF_PageSectionEdit> Controller::RemoveSectionEdit(Page* page, const Section* section) {
  SectionList* const sections = FindSections(page);
  if (!sections) return nullptr;
  const auto found = std::ranges::find(*sections, section, &std::unique_ptr<Section>::get);
  if (found == sections->end()) return nullptr;
  // The focus must not point to a section that has left the registry. The caller receives
  // ownership, and dropping the result destroys the section.
  if (focus_ == section) focus_ = nullptr;
  std::unique_ptr<Section> removed = std::move(*found);
  sections->erase(found);
  return removed;
}

// ---- Text boxes ----

Controller::Section* Controller::CreateSectionFromBox(Page* page, TextBoxBlock& box, const Rect& rect,
                                                      bool consume, bool refresh) {
  if (!page || !page->PageViewGetPDFPage()) return nullptr;
  Section* const section = CreateSection(page, rect, nullptr, /*fill=*/true);
  if (!section) return nullptr;
  // The caller may hold back refreshing while the text is filled in; it is switched on again
  // whether or not that works.
  section->GetEdit().EnableRefresh(refresh);
  const bool filled = text_converter_->FillSection(*section, box, consume);
  section->GetEdit().EnableRefresh(true);
  if (filled) return section;
  // A half-filled section is taken out again and destroyed, so a failure leaves none in the
  // registry.
  RemoveSectionEdit(page, section);
  return nullptr;
}

Controller::OpenedBox Controller::CreateSectionFromTextBoxAt(Page* page, Point point) {
  const std::optional<editors::PageItem> hit = HitTestTextBox(page, point);
  if (!hit) return {};
  std::vector<TextBoxBlock>* const boxes = GetTextBoxes(page);
  // The hit points into the vector, so its offset gives the iterator that erase needs.
  const auto box = boxes->begin() + (hit->box - boxes->data());
  if (const auto reason = editors::ReasonAgainstEditing(*box)) {
    environment_.GetHost().HostNotifyUnsupported(*reason);
    // Tells a box that may not be edited apart from a miss, for which both members keep their
    // defaults.
    return {.refused = true};
  }
  Section* const section = CreateSectionFromBox(page, *box, box->rect, /*consume=*/false, /*refresh=*/true);
  // Erased only on success, so a box that could not be opened can still be hit later.
  if (section) boxes->erase(box);
  return {.section = section};
}

void Controller::FindStampAt(Page& page, Point point) {
  CJXQPDF_Page& pdf_page = *page.PageViewGetPDFPage();
  if (pdf::OpenForEditing(pdf_page) != pdf::Editable::Yes) return;
  std::vector<TextBoxBlock> boxes = pdf::TakeStampAt(pdf_page, point);
  // The test keeps an empty result from creating an entry for the page in the map.
  if (!boxes.empty()) std::ranges::move(boxes, std::back_inserter(text_boxes_[&page]));
}

bool Controller::ConvertPageTextBoxes(Page* page) {
  std::vector<TextBoxBlock>* const boxes = GetTextBoxes(page);
  while (boxes) {
    // Each round searches from the start, since erasing shifts the boxes behind. Boxes with an
    // empty rectangle are passed over and stay; the loop ends when no others are left.
    const auto box =
        std::ranges::find_if(*boxes, [](const TextBoxBlock& candidate) { return !candidate.rect.IsEmpty(); });
    if (box == boxes->end()) break;
    if (!CreateSectionFromBox(page, *box, box->rect, /*consume=*/false, /*refresh=*/true)) return false;
    boxes->erase(box);
  }
  return true;
}

// ---- New text ----

Controller::Rect Controller::GetNewSectionRect(Page* page, const CJXQ_Matrix& matrix, Point point,
                                               float height) {
  const Point start = matrix.Transform(point);
  // The line is centred on the point: at y 500 with height 12 it runs from 494 to 506. Its right
  // end is the edge of the page.
  const float bottom = start.y - height / 2;
  const Rect box = matrix.TransformRect(page->PageViewGetPDFPage()->GetBBox());
  return {start.x, box.right, bottom, bottom + height};
}

Controller::Section* Controller::CreateSectionAtPoint(Page* page, Point point) {
  if (!page || !page->PageViewGetPDFPage()) return nullptr;
  constexpr int kFirstTextTool = 1, kLastTextTool = 3;
  const CPDFSDK_FormFillDoc& document = page->GetSDKDocument();
  const CJXQ_FloatRect& page_box = page->PageViewGetPDFPage()->GetBBox();
  const float rotation = page->PageViewGetRotationDegrees();
  // Turns page points back into upright axes, in which the new rectangle is laid out; SetAngle
  // below records the rotation to show it with.
  const CJXQ_Matrix upright = MakeRectCenterRotationMatrix(page_box, rotation, /*reverse=*/true);
  const CJXQPDF_SectionTextFormat style = document.GetTextStyleFor();
  const Rect new_rect = GetNewSectionRect(page, upright, point, style.font_size);
  const bool has_text_tool =
      document.GetEditTool() >= kFirstTextTool && document.GetEditTool() <= kLastTextTool;
  const Rect rect = has_text_tool ? upright.TransformRect(new_rect) : new_rect;
  CPDFSDK_Annot* const annot =
      CreateSectionAnnot(page, point, new_rect, /*is_pasted=*/false, /*is_plain=*/false);
  Section* const section = CreateSection(page, rect, annot, /*fill=*/true);
  if (!section) return nullptr;
  section->SetAngle(rotation);
  const CJXQ_Matrix text_matrix = MakeRectCenterRotationMatrix(page_box, rotation), plain;
  section->SetWordFormat(style, &text_matrix, &plain);
  // Marks the section as one without text of its own yet.
  section->SetFlag(section_flag::kEmpty, true);
  section->SetRunsOn(Section::RunsOn::Lines);
  section->GetEdit().GetVariableText().SetKeepsLineHeights(false);  // it has none of the page
  section->SetFocus(true);
  environment_.GetSystemHandler().SetCursor(kTextCursor);
  return section;
}

bool Controller::CreateAndFocusSectionAt(Page* page, Point point) {
  if (!page) return false;
  Section* const section = CreateSectionAtPoint(page, point);
  if (!section) return false;
  focus_ = section;
  RemoveGeneratedObjects(page, section);
  // While this flag is set GetCaretRect returns an empty rectangle, so it is cleared to let the
  // caret show.
  section->SetFlag(section_flag::kBoxSelected, false);
  section->SetWordFormat(page->GetSDKDocument().GetTextStyleFor());
  section->SetFocus(true);
  // The hover frame is set to the new section at once, without waiting for the pointer to move.
  hover_rect_ = section->GetRect();
  return true;
}
