// A section takes the place of page objects. While nobody types into it, the page draws it: with its own
// objects if the text is as it was, else with new ones. What has not changed leaves no trace in the document.

#include <algorithm>
#include <unordered_set>

#include "editors/section/controller/section_controller.h"
#include "editors/section/moving.h"
#include "editors/section/room_below/neighbours.h"
#include "editors/section/text_converter.h"
#include "pdf/core/objects/object.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/page/text_object.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_turns.h"
#include "pdf/sdk/page_view.h"
#include "pdf/writing/content_generator.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
namespace section_flag = editors::section_flag;

namespace {

// A section that was added and deleted again has replaced nothing on the page, so it counts as
// unchanged whatever its marks say.
bool HasChanged(const CJXQPDF_PageSectionEdit& section) {
  const bool was_never_there = section.IsDeleted() && section.GetReplacedObjects().empty();
  return !was_never_there && (section.IsModified() || section.IsPositionChanged());
}

// The place of a text that the rectangle overlaps, looking from `index` down.
std::optional<size_t> FindOverlappingTextObject(const CJXQPDF_PageObjects& page, size_t end,
                                                const CJXQ_FloatRect& rect) {
  // `end` itself is not looked at. The place returned is lower than it, so a caller can pass it in
  // again to find the next text further down.
  while (end-- > 0) {
    const CJXQPDF_TextObject* const text = page.GetObjectAtIndex(end)->AsText();
    if (!text) continue;
    const CJXQ_Matrix matrix = text->GetTextMatrix();
    // The direction of the text's baseline: a = 1, b = 0 gives 0 degrees, a = 0, b = 1 gives 90.
    // The box is turned back by that angle before it is compared.
    const float degrees = VectorAngleDegrees({matrix.a, matrix.b});
    const CJXQ_Matrix upright = MakeRectCenterRotationMatrix(page.GetBBox(), degrees, /*reverse=*/true);
    if (upright.TransformRect(text->GetPaintedBox().Normalized()).Overlaps(rect)) return end;
  }
  return std::nullopt;
}

// Whoever writes the page gives it new ones.
const CJXQPDF_Object* ContentsOf(const CJXQPDF_Page& page) {
  return page.GetDict() ? page.GetDict()->GetDirectObjectFor("Contents") : nullptr;
}

void HideGuides(CPDFDoc_Environment& environment) {
  environment.GetHost().HostEditNotify({.code = pdf::EditNotice::HideGuides});
}

}  // namespace

void Controller::SetPageEditFlag(CJXQPDF_Page& page, bool on) {
  page.SetKindEdited(pdf::EditedKind::Text, on);
}

void Controller::UpdatePageEditFlag(Page* page) {
  if (!page || !page->PageViewGetPDFPage()) return;
  const std::vector<Section*> sections = GetSections(page);
  const bool has_changed =
      std::ranges::any_of(sections, [](const Section* section) { return HasChanged(*section); });
  // A page that is not in untouched_pages_ stays marked even if its open sections are back to how
  // they were, because a section closed earlier may have left new objects there.
  SetPageEditFlag(*page->PageViewGetPDFPage(), has_changed || !untouched_pages_.contains(page));
}

// Objects later in the list are painted over earlier ones. A tag of 0 or more puts the section on
// top; a negative one puts it below that many overlapping texts. With 10 objects, overlapping
// texts at 7 and 3 and a tag of -2, the index goes 10, 7, 3, and the section is inserted at 3.
// With no further overlap it ends at 0, the very bottom.
void Controller::InsertSectionObjects(CJXQPDF_PageObjects& page, SectionObjectsItem& item) {
  size_t index = page.CountObjects();
  if (item.tag == editors::kBottomPosition) {
    index = 0;
  } else {
    for (int count = item.tag; count < 0 && index > 0; ++count)
      index = FindOverlappingTextObject(page, index, item.rect).value_or(0);
  }
  // The index advances with each insertion, so the objects keep their order among themselves.
  for (auto& object : item.objects) page.InsertObject(index++, std::move(object));
  item.objects.clear();
}

// ---- Other texts ----

editors::TextsAround Controller::GetTextsAround(const Section& text) {
  CJXQPDF_Page& page = *text.GetPDFPage();
  // Used below to tell objects that lie directly on the page from those inside a form.
  std::unordered_set<const CJXQPDF_PageObject*> on_page;
  for (const auto& object : page.GetObjects()) on_page.insert(object.get());
  // A text is known by what it was opened from, or else by itself.
  const auto key_of = [](const TextBoxBlock& box) -> const void* {
    return box.lines.empty() || box.lines[0].objects.empty() ? nullptr : box.lines[0].objects[0]->object;
  };
  editors::TextsAround around;
  for (Section* const section : GetSections(text.GetPageView())) {
    // Done before the test below, so the objects of the section itself, of deleted ones and of
    // notes are also listed, though none of these becomes a text that can be moved.
    for (const CJXQPDF_PageObject* const object : section->GetLoan().GetAll()) around.objects.insert(object);
    if (section == &text || section->IsDeleted() || section->GetAnnot()) continue;
    const void* const key = key_of(section->GetOpenedFrom());
    const editors::TurnedBox turned = section->GetTurnedBox();
    around.texts.push_back({.key = key ? key : section,
                            .on_page = turned.OnPage(),
                            .move = [section](Point by) { section->MoveBy(by); },
                            .is_text = true,
                            .slanted = turned.IfSlanted()});
  }
  std::vector<TextBoxBlock>* const boxes = GetTextBoxes(text.GetPageView());
  // Without recognised boxes, the open sections are the whole answer.
  if (!boxes) return around;
  for (TextBoxBlock& box : *boxes) {
    const std::vector<CJXQPDF_PageObject*> objects = editors::ObjectsOf(box);
    around.objects.insert(objects.begin(), objects.end());
    // True as soon as one object is not directly on the page. A box without objects passes this
    // test, but has no key and is skipped by the next one.
    const bool is_in_form = !std::ranges::all_of(
        objects, [&](const CJXQPDF_PageObject* object) { return on_page.contains(object); });
    if (is_in_form || !key_of(box)) continue;
    // Holds references to the box and the page, as the sections above are held by pointer. The
    // result must be used up before a section is closed or the list of boxes changes, since adding
    // a box may move the others in memory.
    const auto move = [&box, &page](Point by) {
      for (CJXQPDF_PageObject* const object : editors::ObjectsOf(box)) editors::MoveObject(*object, by);
      editors::MoveRecord(box, page, by);
    };
    const editors::TurnedBox turned(box.rect, editors::AngleOfBox(box), page);
    around.texts.push_back({.key = key_of(box),
                            .on_page = turned.OnPage(),
                            .move = move,
                            .is_text = true,
                            .slanted = turned.IfSlanted(),
                            .has_ink = editors::HaveInk(objects)});
  }
  return around;
}

// ---- Shown by the page, or by the section ----

bool Controller::FillTextObjects(Section& section) {
  TextBoxBlock layout;
  Section::Objects objects;
  const bool has_words = text_converter_->ConvertSectionToObjects(section, layout, objects);
  section.SetSourceSection(std::move(layout));
  section.SetGeneratedObjects(std::move(objects), text_converter_->TakePlaces());
  return has_words;
}

// The counterpart of PlaceGeneratedObjects, used by WriteSectionsToContent to undo what it placed
// for the writing.
bool Controller::RemoveGeneratedObjects(Page* page, Section* section) {
  if (!page || !section || !page->PageViewGetPDFPage()) return false;
  section->GetLoan().HideStandIns();
  return true;
}

bool Controller::PlaceGeneratedObjects(Page* page, Section* section) {
  if (!page || !section || !page->PageViewGetPDFPage()) return false;
  // Makes repeated calls harmless: a section that the page already draws is not converted again.
  if (section->IsShownByPage()) return true;
  RepaintSection(*section);  // lines below words and what an input method marks look otherwise then
  editors::ObjectLoan& loan = section->GetLoan();
  // An untouched text gets back the very objects it was opened from, so nothing about them is
  // rewritten. A section without borrowed objects cannot take this way and is converted below.
  if (!section->IsDeleted() && !HasChanged(*section) && !loan.GetObjects().empty()) {
    section->RestoreSourceSection();
    loan.ShowBorrowed();
    return true;
  }
  if (section->IsDeleted()) {
    section->SetSourceSection({});  // nothing stands in for it
  } else {
    FillTextObjects(*section);
  }
  // Takes what the branch above prepared, so that branch has to run first. After a deletion there
  // is nothing to show, and the borrowed objects simply stay away.
  loan.ShowStandIns(*page->PageViewGetPDFPage(), section->WasMoved());
  return true;
}

// ---- Closing ----

void Controller::CloseSection(Page& page, std::unique_ptr<Section> section) {
  // The section is destroyed when this method returns, so focus_ must not go on pointing at it.
  if (focus_ == section.get()) {
    section->SetFocus(false);
    focus_ = nullptr;
  }
  CJXQPDF_Page& pdf_page = *page.PageViewGetPDFPage();
  // Three ways to close: an unchanged section hands the borrowed objects back, a deleted one
  // replaces them with nothing, and a changed one replaces them with newly generated ones.
  if (!HasChanged(*section)) {
    section->RestoreSourceSection();
    section->ReleaseReplacedObjects();
  } else if (section->IsDeleted()) {
    section->SetSourceSection({});
    section->GetLoan().Replace(pdf_page);
  } else {
    if (!section->GetLoan().AreStandInsShown()) {
      section->GetLoan().HideStandIns();
      FillTextObjects(*section);
    }
    if (section->GetObjectPosition() == 0) {
      section->GetLoan().Replace(pdf_page);
    } else {  // somebody has chosen another place
      section->GetLoan().HideStandIns();
      SectionObjectsItem item{.tag = section->GetObjectPosition(), .rect = section->GetTurnedBox().OnPage()};
      // The objects are moved out of the loan, so Replace then just removes the old ones. It has
      // to run before InsertSectionObjects, whose search for overlapping texts would otherwise
      // meet the objects being replaced.
      item.objects = section->GetLoan().TakeStandIns();
      section->GetLoan().Replace(pdf_page);
      InsertSectionObjects(pdf_page, item);
    }
    SetPageEditFlag(pdf_page, true);
    untouched_pages_.erase(&page);
  }
  TextBoxBlock& layout = section->GetSourceSection();
  // The layout returns to the page's text boxes, so that the text can be opened again. A deleted
  // section has an empty layout and leaves no box.
  if (!layout.lines.empty()) text_boxes_[&page].push_back(std::move(layout));
}

void Controller::CloseSections(Page& page) {
  const auto found = sections_.find(&page);
  if (found == sections_.end()) return;
  // The list is emptied first, so that whatever CloseSection calls does not find sections that are
  // about to be destroyed.
  for (auto& section : std::exchange(found->second, {})) CloseSection(page, std::move(section));
  sections_.erase(&page);
}

// Closes the sections nobody needs any longer. Those with changes or undo items stay open but are
// drawn by the page.
bool Controller::ReleaseSections(Page* page) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  SectionList* const sections = FindSections(page);
  if (!sections) return true;
  Rect area;
  for (auto& section : std::exchange(*sections, {})) {
    if (HasChanged(*section) || section->HasUndoItems()) {
      PlaceGeneratedObjects(page, section.get());
      // The list was emptied by the exchange above, so it ends up with just the sections that
      // stay, in their old order.
      FindSections(page)->push_back(std::move(section));
    } else {
      // Read before CloseSection, which destroys the section.
      area.UnionNonEmpty(section->GetTurnedBox().OnPage());
      CloseSection(*page, std::move(section));
      // CloseSection appends the layout it gives back, so that box is the last one.
      if (const auto* const boxes = GetTextBoxes(page); boxes && !boxes->empty()) {
        const TextBoxBlock& box = boxes->back();  // whose frame may be wider than that of the open text
        area.UnionNonEmpty(
            editors::TurnedBox(box.rect, editors::AngleOfBox(box), *page->PageViewGetPDFPage()).OnPage());
      }
    }
  }
  if (!area.IsEmpty()) RepaintPageArea(page, area, 0);
  return true;
}

// Ends editing on all pages. With `keep` the sections stay open in any case; without it, a page's
// sections are closed if none of them is modified or has undo items.
bool Controller::ExitEditing(bool keep) {
  const std::lock_guard lock(GetLock());
  if (focus_) {
    focus_->SetFlag(section_flag::kBoxSelected, false);
    RepaintSection(*focus_);
    focus_->SetFocus(false);
    focus_ = nullptr;
  }
  HideGuides(environment_);
  for (const Page* const key : PagesWithSections()) {
    const std::vector<Section*> sections = GetSections(key);
    if (sections.empty()) continue;
    Page* const page = sections[0]->GetPageView();
    const auto is_needed = [](const Section* section) {
      return section->IsModified() || section->HasUndoItems();
    };
    // Decided for the page as a whole: a single section that is needed keeps its neighbours open
    // too.
    if (!keep && std::ranges::none_of(sections, is_needed)) {
      CloseSections(*page);
    } else {
      for (Section* const section : sections) PlaceGeneratedObjects(page, section);
    }
  }
  return true;
}

// Ends the focus of a section without text and leaves others alone. True in either case.
bool Controller::DropEmptyFocus() {
  const std::lock_guard lock(GetLock());
  if (focus_ && focus_->HasFlag(section_flag::kEmpty)) std::exchange(focus_, nullptr)->SetFocus(false);
  return true;
}

// Ends the focus without closing or placing anything, so the section stays open.
bool Controller::KillFocus() {
  const std::lock_guard lock(GetLock());
  current_page_ = nullptr;
  if (!focus_) return true;
  RepaintSection(*focus_);
  std::exchange(focus_, nullptr)->SetFocus(false);
  return true;
}

// ---- Writing back ----

bool Controller::CommitPage(Page* page, CommitMode mode) {
  // CloseUnwritten keeps changed sections open. Other modes close all sections of the page, even
  // those with undo items; such items look for their section by number and then find none.
  const std::lock_guard lock(GetLock());
  if (!page || !page->PageViewGetPDFPage()) return false;
  if (mode == CommitMode::CloseUnwritten) return ReleaseSections(page);
  // False with nothing modified, and the sections stay open as they are.
  if (!HasModifiedSections(page)) return false;
  page_modified_ = false;
  CloseSections(*page);
  RepaintPageArea(page, {}, 0);
  return true;
}

// Writes the page's content while its sections stay open. Those drawn by the editor are placed on
// the page for the moment of writing and taken off again afterwards.
bool Controller::WriteSectionsToContent(Page* page) {
  const std::lock_guard lock(GetLock());
  CJXQPDF_Page* const pdf_page = page ? page->PageViewGetPDFPage() : nullptr;
  if (!pdf_page || !pdf_page->IsKindEdited(pdf::EditedKind::Text)) return false;
  std::vector<Section*> placed;
  for (Section* const section : GetSections(page)) {
    // Not added to `placed`, since a section that the page was already drawing has to stay there
    // after the writing.
    if (section->IsShownByPage()) continue;
    PlaceGeneratedObjects(page, section);
    placed.push_back(section);
  }
  const bool written = CJXQPDF_ContentGenerator(pdf_page).GenerateContent();
  // Done whether or not the writing worked. The edited flag goes only on success, so a page that
  // failed is still due for writing.
  for (Section* const section : placed) RemoveGeneratedObjects(page, section);
  if (written) {
    SetPageEditFlag(*pdf_page, false);
    untouched_pages_.erase(page);
  }
  return written;
}

// ---- Taking turns with other editors ----

struct Controller::SuspendedTexts {
  // Optional, because a page without an entry differs from one with an empty list: ResumePage
  // creates entries just for what was there.
  std::optional<std::vector<TextBoxBlock>> boxes;
  std::optional<SectionList> sections;
  std::shared_ptr<void> loans;
  const CJXQPDF_Object* untouched_contents = nullptr;
};

bool Controller::OpenPage(Page& page) {
  const std::lock_guard lock(GetLock());
  environment_.GetPageTurns().Take(page, pdf::PageEditorKind::Sections);
  // True if the page has text boxes or a list of sections once the turn has been taken.
  return GetTextBoxes(&page) || FindSections(&page);
}

// Takes everything the controller knows about the page out of its maps and returns it as one
// opaque object for ResumePage. Marks and focus end first, then the page draws all its sections,
// and the loans are detached last, as placing the sections still needs them.
std::shared_ptr<void> Controller::SuspendPage(Page& page) {
  const std::lock_guard lock(GetLock());
  if (multi_select_ && current_page_ == &page) SetMultiSelectMode(&page, false);
  if (Section* const focus = FocusOn(&page)) {
    focus->EndComposition(/*clear_composing=*/true);
    focus->SetFlag(section_flag::kBoxSelected, false);
    focus->SetFocus(false);
    focus_ = nullptr;
    HideGuides(environment_);
  }
  for (Section* const section : GetSections(&page)) PlaceGeneratedObjects(&page, section);
  auto suspended = std::make_shared<SuspendedTexts>();
  CJXQPDF_Page& pdf_page = *page.PageViewGetPDFPage();
  // Extracting moves the entry without copying it. The sections keep their addresses, but lookups
  // by page no longer find them.
  if (auto boxes = text_boxes_.extract(&page)) suspended->boxes = std::move(boxes.mapped());
  if (auto sections = sections_.extract(&page)) suspended->sections = std::move(sections.mapped());
  // Remembers which content object the page had while it was untouched; ResumePage compares with
  // it.
  if (untouched_pages_.erase(&page) > 0) suspended->untouched_contents = ContentsOf(pdf_page);
  suspended->loans = editors::ObjectLoan::Detach(pdf_page);
  RepaintPageArea(&page, {}, 0);
  return suspended;
}

// Puts back what SuspendPage took out. The loans go first, so that the sections have them again
// when they are listed. Null means nothing was suspended.
void Controller::ResumePage(Page& page, const std::shared_ptr<void>& suspended) {
  const std::lock_guard lock(GetLock());
  if (!suspended) return;
  auto& texts = *std::static_pointer_cast<SuspendedTexts>(suspended);
  CJXQPDF_Page& pdf_page = *page.PageViewGetPDFPage();
  editors::ObjectLoan::Attach(pdf_page, texts.loans);
  if (texts.boxes) text_boxes_[&page] = std::move(*texts.boxes);
  if (texts.sections) sections_[&page] = std::move(*texts.sections);
  // Compares pointers, not content. If the page was written in between, it has another content
  // object and no longer counts as untouched. A page that had no content is not put back either.
  if (texts.untouched_contents && texts.untouched_contents == ContentsOf(pdf_page))
    untouched_pages_.insert(&page);
}

// ---- The page view closes ----

bool Controller::ReleasePage(Page* page) {
  const std::lock_guard lock(GetLock());
  if (!page || !page->PageViewGetPDFPage()) return false;
  if (current_page_ == page) current_page_ = nullptr;
  // Has to come before the two erasures: CloseSection adds to text_boxes_, and in the other order
  // an entry would stay behind under the key of a page view that is gone.
  CloseSections(*page);
  text_boxes_.erase(page);
  untouched_pages_.erase(page);
  return true;
}
