/*
 * Opens editors for notes, gives the focus to one at a time and stores what was typed in the
 * annotation. OpenAnnotEditor finds or makes the editor, FocusNote makes it current, and events
 * then go through the base class, after which StoreFocus writes the changes. LeaveNote is the way
 * out: it ends drag and composition, stores, and puts away a note that has lost its text. A
 * focused note is either selected as a box or open for typing, which text_editing_ tells. Locked
 * methods call one another, so a thread must be able to take the lock again while holding it.
 */
#include "editors/free_text/free_text_controller.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/utf8.h"
#include "editors/clipboard/section_clipboard.h"
#include "editors/free_text/text_from_annotation.h"
#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/section_undo.h"
#include "editors/section/text_converter.h"
#include "pdf/annot/annotation_display.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/annot/free_text/free_text_appearance.h"
#include "pdf/core/objects/doc_parser.h"
#include "pdf/core/objects/document.h"
#include "pdf/core/objects/object_writer.h"
#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/form/controls/keys.h"
#include "pdf/page/form.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_FreetextEditCtrl;
using BaseController = CJXQPDF_PageSectionEditCtrl;
namespace section_flag = editors::section_flag;

namespace {

// What a note looks like, but for its size.
constexpr std::array kBorderKeys = {"BE", "BS", "Border"};
// Kept apart from the border's keys, because ShowEntries also asks about the border alone.
constexpr std::array kOtherKeys = {"C",  "CA", "CL", "Contents", "DA", "DS",
                                   "IT", "LE", "Q",  "RC",       "RD", "Rotate"};

// Returns null if the file has no such object.
pdf::ObjectPtr ReadAgain(CJXQPDF_Document& document, uint32_t number) {
  // Parses the object anew, as the one in memory may have been changed since. A document without a
  // parser has nothing to read from.
  const std::scoped_lock lock(document.GetMutex());
  return document.GetParser() ? document.GetParser()->ParseIndirectObject(document, number) : nullptr;
}

// Compares an entry with that in the file, also if it is an object of its own.
bool IsAsInFile(const char* key, const CJXQPDF_Dictionary& now, const CJXQPDF_Dictionary& in_file,
                CJXQPDF_Document& document) {
  // A reference in the file's copy is followed by hand: the usual lookup would lead to the object
  // in memory, and compare it with itself. What was read is owned by the local pointer until the
  // comparison is done.
  const CJXQPDF_Object *const present = now.GetDirectObjectFor(key), *first = in_file.GetObjectFor(key);
  pdf::ObjectPtr named;
  if (const CJXQPDF_Reference* const reference = first ? first->AsReference() : nullptr) {
    named = ReadAgain(document, reference->GetRefObjNum());
    first = named.get();
  }
  // Missing on both sides counts as the same, missing on one side as a change.
  if (!present || !first) return present == first;
  std::string present_text, first_text;  // applications may write 1.0 where the file has 1
  WritePdfObject(present_text, present);
  WritePdfObject(first_text, first);
  return present->Equals(first) || present_text == first_text;
}

// Only the size counts, not the place, so that a note that was merely moved keeps its look. Widths
// of 100 and 100.005 are the same, 100 and 100.02 are not.
bool HasSameSize(const CJXQ_FloatRect& a, const CJXQ_FloatRect& b) {
  constexpr float kSame = 0.01f;
  return std::abs(a.Width() - b.Width()) < kSame && std::abs(a.Height() - b.Height()) < kSame;
}

}  // namespace

Controller::CJXQPDF_FreetextEditCtrl(CPDFDoc_Environment& environment) : BaseController(environment) {
  colors_[0] = 0xFF808080;
  colors_[1] = 0xFF4CABEA;
  colors_[2] = 0xFF4190C4;
  // Used for the outlines of a drag and of a new callout.
  colors_[3] = 0xFF498EF2;
  colors_[4] = 0x331F69E0;
}

// The permission to annotate, which a document may grant without that to change its pages.
bool Controller::MayEdit() const { return environment_.EnvGetSDKDocument().CheckPermission(0x20); }
int Controller::GetActiveEditorKind(Page* /*page*/) { return static_cast<int>(pdf::EditMode::Boxes); }

// ---- Editors ----

Controller::Note* Controller::FindEditor(const CPDFSDK_Annot* annot) const {
  if (!annot) return nullptr;
  for (Section* const section : GetSections(&annot->GetPageView())) {
    if (section->GetAnnot() == annot) return static_cast<Note*>(section);
  }
  return nullptr;
}

Controller::Section* Controller::CreateSection(Page* page, const Rect& rect, CPDFSDK_Annot* annot,
                                               bool /*fill*/) {
  if (!page || !annot || !annot->GetPDFAnnot()) return nullptr;
  auto note = std::make_unique<Note>(*page, rect, *annot);
  if (!note->Init(page->GetSDKDocument().GetTextStyleFor().font_size, fonts_)) return nullptr;
  // Taken before the move, which leaves the owning pointer empty.
  Note* const made = note.get();
  return AddSectionToPage(page, std::move(note)) ? made : nullptr;
}

// An annotation has one editor at most, so an open one is returned as it is. Null means that it is
// no free text, or that its text could not be loaded.
Controller::Note* Controller::OpenAnnotEditor(CPDFSDK_Annot& annot) {
  if (Note* const open = FindEditor(&annot)) return open;
  Page* const page = &annot.GetPageView();
  if (annot.GetType() != "FreeText") return nullptr;
  auto* const note = static_cast<Note*>(CreateSection(page, {}, &annot, /*fill=*/true));
  if (!note) return nullptr;
  // The empty editor is on the page by now, and has to be taken off again.
  if (!editors::FillNote(*note, *text_converter_)) {
    RemoveSectionEdit(page, note);
    return nullptr;
  }
  note->RememberText();
  return note;
}

// Typing and dragging belong to the focused note and end with its editor. Nothing is stored here;
// callers that want to keep changes store them first.
void Controller::Close(Page* page, Note& note, bool delete_annot) {
  if (focus_ == &note) {
    note_drag_.reset();
    text_editing_ = false;
  }
  // Holds on to the section after it has left the page, as it still has to delete its annotation.
  const std::unique_ptr<Section> closed = RemoveSectionEdit(page, &note);
  if (closed && delete_annot) closed->DeleteAnnot();
}

void Controller::ForgetAnnot(const CPDFSDK_Annot& annot) {
  const std::lock_guard lock(GetLock());
  if (Note* const note = FindEditor(&annot)) Close(&annot.GetPageView(), *note, /*delete_annot=*/false);
}

// Closes the editor, whose text is out of date, then gives the note an appearance that fits its
// entries: the one from the file if nothing visible has changed, otherwise a new one. If somebody
// was typing, a new editor is opened at the same caret.
bool Controller::ShowEntries(CPDFSDK_Annot& annot) {
  const std::lock_guard lock(GetLock());
  if (annot.GetType() != "FreeText" || !annot.GetPDFAnnot()) return false;
  CJXQPDF_Annot& entries = *annot.GetPDFAnnot();
  Page& page = annot.GetPageView();
  Note* const open = FindEditor(&annot);
  // Has to be read before the editor is closed.
  const std::optional<int> caret = open && open == focus_ && text_editing_ ? GetCaretIndex() : std::nullopt;
  if (open) Close(&page, *open, /*delete_annot=*/false);

  const std::optional<pdf::RichText> rich =
      pdf::ReadRichText(WideStringToUtf8(entries.GetDict().GetUnicodeTextFor("RC")));
  // The rich text is dropped if its letters differ from the plain contents, so that the plain text
  // is what shows.
  if (rich && !HasLettersOf(*rich, pdf::FreeTextContentsOf(entries))) entries.GetDict().RemoveFor("RC");
  CJXQPDF_Document& document = *entries.GetDocument();
  // Null for a note that the file does not have; its appearance is then always built.
  const pdf::ObjectPtr in_file = ReadAgain(document, entries.GetDict().GetObjNum());
  CJXQPDF_Dictionary* const first = in_file ? in_file->AsDictionary() : nullptr;
  CJXQPDF_Stream* const first_look = first ? AnnotGetAppearanceStream(*first) : nullptr;
  const auto is_as_first = [&](const char* key) {
    return IsAsInFile(key, entries.GetDict(), *first, document);
  };
  // The look is tested first, because is_as_first reads the file's entries, which may be missing.
  const bool keeps_border = first_look && std::ranges::all_of(kBorderKeys, is_as_first);
  if (keeps_border && std::ranges::all_of(kOtherKeys, is_as_first) &&
      HasSameSize(first->GetRectFor("Rect"), entries.GetDict().GetRectFor("Rect"))) {
    // The appearance that came with the note moves along; its fonts need not be at hand.
    entries.GetDict().SetFor("AP", first->GetObjectFor("AP")->Clone());
  } else {
    // Some programs name a ground and a border that they do not paint. Who changes one of them means it.
    std::optional<pdf::FreeTextColors> colors;
    // Starts from the colors that the old appearance really paints, and lets an entry replace them
    // only if it was changed. A note whose C names a red ground that was never painted stays
    // without it until C gets another value.
    if (first_look && is_as_first("IT")) {
      CJXQPDF_Form form(&document, first_look);
      form.ParseContent();
      colors = editors::ShownColors(CJXQPDF_Annot(/*page=*/nullptr, *first), form);
      const bool has_box = AnnotIsFreeTextOrCallout(entries) || colors->HasBox();
      if (has_box && !is_as_first("C")) colors->ground = pdf::ColorOf(entries, "C");
      // A border that was painted keeps its color; only a missing one is taken from the entries.
      if (has_box && !keeps_border && colors->border.empty()) colors->border = pdf::FreeTextColorOf(entries);
    }
    pdf::MaybeAppearance look =
        pdf::BuildFreeTextAppearance(entries, document, pdf::FontAccess::MayAdd, colors ? &*colors : nullptr);
    if (!look) look.emplace();  // no text, and no box
    look->SetBox(AnnotGetRectFromDict(entries));
    CJXQPDF_Stream* const stream = AnnotOwnAppearanceStream(entries, pdf::AppearanceMode::Normal);
    if (!stream) return false;
    stream->InitStream(base::ToBytes(base::AsBytes(look->content.text())), std::move(look->form));
    stream->MarkChanged();
  }
  entries.GetDict().MarkChanged();
  AnnotClearAppearanceCache(entries);
  page.GetSDKDocument().SetChanged();
  // Focusing puts the caret at the end of the text, so the old place is set afterwards.
  if (caret && FocusAnnotSection(&page, &annot)) SetCaretIndex(*caret);
  RepaintPageArea(&page, {}, 0);
  return true;
}

// All notes go into one undo item. Annotations that are null, on another page or cannot be opened
// are passed over; without a single note left nothing is recorded and the result is false.
bool Controller::DeleteNotes(Page& page, const std::vector<CPDFSDK_Annot*>& annots) {
  const std::lock_guard lock(GetLock());
  if (!MayEdit()) return false;
  editors::SectionIds ids;
  for (CPDFSDK_Annot* const annot : annots) {
    Note* const note = annot && &annot->GetPageView() == &page ? OpenAnnotEditor(*annot) : nullptr;
    if (!note) continue;
    if (note == focus_) LeaveNote();
    ids.push_back(note->GetId());
  }
  return !ids.empty() && RecordSectionUndo(environment_, std::make_unique<CFreeTextBatchDeleteUndoAction>(
                                                             *this, std::move(ids)));
}

// ---- The focus ----

void Controller::FocusNote(Note& note) {
  if (focus_ != &note) {
    if (focus_) LeaveNote();
    focus_ = &note;
    note.Repaint();
  }
  current_page_ = note.GetPageView();
  CPDFSDK_FormFillDoc& document = note.GetPageView()->GetSDKDocument();
  // The document is told only if its focus is elsewhere.
  if (note.GetAnnot() && document.GetFocusAnnot() != note.GetAnnot())
    document.FormFillEnvSetFocusAnnot(note.GetAnnot());
  focus_ = &note;  // taking the focus from another note has cleared it
}

void Controller::StoreFocus() {
  if (Note* const note = GetFocusNote()) note->StoreChanges();
}

// Does nothing without a focused note. Otherwise the order matters: the composition is ended
// before the text is stored, and both happen while the note still has the focus.
void Controller::LeaveNote() {
  Note* const note = GetFocusNote();
  if (!note) return;
  note_drag_.reset();
  text_editing_ = false;
  Page* const page = note->GetPageView();
  note->Repaint();
  note->EndComposition(/*clear_composing=*/true);
  note->StoreChanges();
  focus_ = nullptr;
  note->SetFlag(section_flag::kBoxSelected, false);
  note->SetFocus(false);
  if (!note->HasLostText() || note->IsDeleted()) return;
  // Undo items know the note by its number and do nothing once its editor is closed. A note with
  // something to undo or redo therefore keeps its editor and only vanishes, as do all empty boxes
  // and callouts. Text on the bare page without such a history is deleted for good.
  if (note->GetEdit().CanUndo() || note->GetEdit().CanRedo() || !note->IsTypewriter()) {
    note->Vanish();
  } else {
    Close(page, *note, /*delete_annot=*/true);
  }
}

bool Controller::KillFocus() {
  const std::lock_guard lock(GetLock());
  LeaveNote();
  current_page_ = nullptr;
  is_creating_ = false;
  return true;
}

bool Controller::SetFocusEdit(Page* page, Section* section) {
  const std::lock_guard lock(GetLock());
  // No section, a deleted one or one without an annotation means that the focus is given up.
  if (section && !section->IsDeleted() && section->GetAnnot()) {
    FocusNote(static_cast<Note&>(*section));
  } else if (focus_) {
    LeaveNote();
  }
  current_page_ = page;
  return true;
}

// Goes further than FocusNote, which leaves the way of editing as it is: here typing starts at
// once, with the caret behind the last letter.
bool Controller::FocusAnnotSection(Page* page, CPDFSDK_Annot* annot) {
  const std::lock_guard lock(GetLock());
  Note* const note = page && annot && MayEdit() ? OpenAnnotEditor(*annot) : nullptr;
  if (!note) return false;
  FocusNote(*note);
  text_editing_ = true;
  note->SetFlag(section_flag::kBoxSelected, false);
  note->GetEdit().MoveEnd(/*shift=*/false, /*control=*/true);
  note->SetFocus(true);
  note->Repaint();
  return true;
}

// The rectangle is that of the box, while the undo item works with plates, hence the conversion.
// The change itself is left to the item.
bool Controller::SetFocusRect(const Rect& rect) {
  const std::lock_guard lock(GetLock());
  Note* const note = GetFocusNote();
  if (!note || !MayEdit()) return false;
  page_modified_ = true;
  using Plates = CSectionMoveUndoAction::Plates;
  return RecordSectionUndo(environment_, std::make_unique<CSectionMoveUndoAction>(
                                             *this, Plates{{note->GetId(), note->GetEdit().GetPlateRect()}},
                                             Plates{{note->GetId(), note->PlateFor(rect)}},
                                             /*as_group=*/false));
}

// 0 without a focus, 1 for a selected box, 2 while its text is edited.
int Controller::GetEditState() { return !focus_ ? 0 : text_editing_ ? 2 : 1; }

// ---- Leaving ----

bool Controller::ExitEditing(bool /*keep*/) { return KillFocus(); }

bool Controller::CommitPage(Page* page, CommitMode /*mode*/) {
  const std::lock_guard lock(GetLock());
  if (!page) return false;
  if (HasMarkedSections(page)) MarkAllOnPage(page, false);
  // Comes before the loop, as leaving may close an editor that the list would still name.
  if (FocusOn(page)) LeaveNote();
  for (Section* const section : GetSections(page)) section->StoreChanges(Section::ChangedBy::Event);
  page_modified_ = false;
  return true;
}

bool Controller::ReleasePage(Page* page) {
  const std::lock_guard lock(GetLock());
  if (!page) return false;
  // Has to come before the editors are closed, since closing stores nothing.
  CommitPage(page, CommitMode::Write);
  if (multi_select_) SetMultiSelectMode(page, false);
  if (current_page_ == page) is_creating_ = false;
  for (Section* const section : GetSections(page))
    Close(page, static_cast<Note&>(*section), /*delete_annot=*/false);
  sections_.erase(page);
  untouched_pages_.erase(page);
  if (current_page_ == page) current_page_ = nullptr;
  return true;
}

// Removes the notes without text on all pages, among them those that LeaveNote only let vanish.
// Undo items for them have no effect from then on. Notes marked as deleted are passed over.
void Controller::PurgeEmptySections() {
  const std::lock_guard lock(GetLock());
  for (const Page* const key : PagesWithSections()) {
    for (Section* const section : GetSections(key)) {
      auto& note = static_cast<Note&>(*section);
      if (note.HasLostText() && !note.IsDeleted()) Close(note.GetPageView(), note, /*delete_annot=*/true);
    }
  }
}

// ---- The keyboard ----

bool Controller::OnKeyDown(Page* page, int key, Flags flags, Point point) {
  const std::lock_guard lock(GetLock());
  Note* const note = GetFocusNote();
  if (note && key == pdf::key::kEscape && text_editing_ && !note->IsTypewriter()) {
    // The box stays selected, to be moved or deleted.
    note->EndComposition(/*clear_composing=*/true);
    text_editing_ = false;
    note->SetFlag(section_flag::kBoxSelected, true);
    note->SetFocus(false);
    note->Repaint();
    return true;
  }
  // Reached by the second Escape in a box, or by the first one in text on the bare page, which has
  // no frame to stay selected.
  if (note && key == pdf::key::kEscape) {
    page->GetSDKDocument().KillFocusAnnot();
    return true;
  }
  const bool used = BaseController::OnKeyDown(page, key, flags, point);
  StoreFocus();
  return used;
}

// A box without text waits for some, also once its frame was clicked.
void Controller::TypeIntoEmptyNote() {
  const std::lock_guard lock(GetLock());
  Note* const note = GetFocusNote();
  // Not during a drag, and not if there is text: then a selected box stays selected.
  if (!note || text_editing_ || note_drag_ || note->GetTotalWords() > 0) return;
  text_editing_ = true;
  note->SetFlag(section_flag::kBoxSelected, false);
  note->SetFocus(true);
}

bool Controller::OnChar(Page* page, char32_t character, Flags flags) {
  const bool is_text = character >= ' ' || character == '\r' || character == '\n';
  // Other control characters add nothing, but count as used while a note has the focus. A tab, 9,
  // ends here; a carriage return, 13, goes on as text.
  if (!is_text || character == 0x7F) return focus_ != nullptr;
  // Before the base class gets the character, so that it finds the note open for typing.
  TypeIntoEmptyNote();
  const bool used = BaseController::OnChar(page, character, flags);
  StoreFocus();
  return used;
}

bool Controller::OnTextInput(Page* page, std::u16string_view text, bool composing, int caret) {
  TypeIntoEmptyNote();
  const bool used = BaseController::OnTextInput(page, text, composing, caret);
  StoreFocus();
  return used;
}

bool Controller::SetTextStyle(const CJXQPDF_SectionTextFormat& format) {
  return ApplyTextCommand(format, nullptr);
}

// Without an annotation the focused note is meant. A given one is opened if need be, but does not
// get the focus.
bool Controller::ApplyTextCommand(const CJXQPDF_SectionTextFormat& format, CPDFSDK_Annot* annot) {
  const std::lock_guard lock(GetLock());
  if (!MayEdit()) return false;
  Note* const note = annot ? OpenAnnotEditor(*annot) : GetFocusNote();
  if (!note) return false;
  // A command for the whole text works through a selection of everything, which is taken back
  // afterwards. A note without words has nothing to select.
  const bool takes_all = annot && (format.mask & pdf::text_format::kWholeText) && note->GetTotalWords() > 0;
  if (takes_all) note->SelectAll();
  const bool applied = note->ApplyTextFormat(format, editors::Undoable::Yes);
  if (takes_all) note->SelectNone();
  note->MarkStale();
  note->StoreChanges();
  return applied;
}

// ---- Menus ----

// The box of a note is meant wherever it is pressed, until somebody types into it.
std::optional<BaseController::MenuOffer> Controller::OfferCommands(Page* page, Point point) {
  std::optional<MenuOffer> offer = BaseController::OfferCommands(page, point);
  const Note* const note = GetFocusNote();
  // The base class's offer stands while somebody types, for text on the bare page, and for
  // whatever is not aimed at text.
  if (!offer || !note || text_editing_ || note->IsTypewriter() ||
      offer->target != editors::CommandTarget::Text)
    return offer;
  using enum editors::SectionCommand;
  const bool has_notes = clipboard_ && !clipboard_->IsEmpty();
  offer->target = editors::CommandTarget::Box;
  offer->commands = {Cut, Copy, Delete, SelectAll};
  // Pasting is offered only if there is something to paste: four commands with an empty clipboard,
  // six otherwise.
  if (has_notes) offer->commands.insert(offer->commands.end(), {Paste, PasteAsText});
  // The menu belongs to the box as a whole, so it opens at its center on the page and not where
  // the press was.
  offer->place = note->GetTurnedBox().OnPage().Center();
  return offer;
}

bool Controller::OnRButtonUp(Page* page, Flags flags, Point point) {
  const bool used = BaseController::OnRButtonUp(page, flags, point);
  // Stored at once, as after a key.
  StoreFocus();
  return used;
}
