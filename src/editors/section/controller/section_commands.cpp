// Commands of keys and context menus.

#include "editors/section/controller/section_commands.h"

#include <algorithm>
#include <array>

#include "editors/clipboard/clipboard_data.h"
#include "editors/clipboard/section_clipboard.h"
#include "editors/section/controller/change_sections.h"
#include "editors/section/controller/section_controller.h"
#include "editors/section/controller/section_undo.h"
#include "pdf/annot/annotation_entries.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::CommandTarget;
using editors::SectionCommand;
namespace section_flag = editors::section_flag;

namespace {

constexpr int kBusyCursor = -2;

// One row serves both menus. Host bits are combined into a mask, so each row needs a bit of its
// own; menu ids are compared with the answer, so those other than 0 must differ too.
struct CommandRow {
  SectionCommand command;
  unsigned host_bit;  // as an application's own menu knows it
  int menu_id;        // in a menu that is built here; 0: only the others have it
  int label;          // that the host has for it
  const char16_t* usual_label;
};

// In the order in which answers are looked through, which is also that of the menu.
constexpr CommandRow kCommands[] = {
    {SectionCommand::Cut, 0x4, 3, 2, u"Cu&t"},
    {SectionCommand::Copy, 0x8, 4, 3, u"&Copy"},
    {SectionCommand::Paste, 0x10, 5, 4, u"&Paste"},
    {SectionCommand::PasteAsText, 0x80, 0, 0, nullptr},
    {SectionCommand::Delete, 0x20, 6, 5, u"&Delete"},
    {SectionCommand::SelectAll, 0x40, 7, 6, u"&Select All"},
    {SectionCommand::SelectAllSections, 0x100, 0, 0, nullptr},
};

using Commands = std::vector<SectionCommand>;

bool Has(const Commands& commands, SectionCommand command) {
  return std::ranges::find(commands, command) != commands.end();
}

}  // namespace

// ---- Doing it ----

bool Controller::RunCommand(Page* page, SectionCommand command, CommandTarget target, Point point) {
  const bool selects = command == SectionCommand::SelectAll || command == SectionCommand::SelectAllSections;
  const bool takes = command == SectionCommand::Copy || command == SectionCommand::Cut;
  // Selecting needs no permission, Copy needs MayCopy, Cut needs both MayCopy and MayEdit, and the
  // rest need MayEdit.
  if ((takes && !MayCopy()) || (!selects && command != SectionCommand::Copy && !MayEdit())) return false;
  switch (command) {
    case SectionCommand::Copy:
    case SectionCommand::Cut: {
      const bool cuts = command == SectionCommand::Cut;
      if (target == CommandTarget::Page) return false;
      if (!(cuts ? clipboard_->CutSections(*page) : clipboard_->CopySections(*page))) return false;
      // The kind is noted only once the copy has succeeded. It is read from the focused section,
      // which says nothing about a group.
      if (target != CommandTarget::Group) NoteClipboardKind(page);
      return true;
    }
    case SectionCommand::Paste:
    case SectionCommand::PasteAsText:
      return PasteClipboard(*page, target, point, /*as_text=*/command == SectionCommand::PasteAsText);
    case SectionCommand::Delete:
      // In text the key goes to the section itself. A group or the page leads to the marked
      // sections, and only a box goes on to the lines below.
      if (target == CommandTarget::Text) return focus_->OnDeleteKey();
      if (target != CommandTarget::Box) return DeleteSelectedSections(page);
      if (focus_->HasFlag(section_flag::kEmpty)) return SetFocusEdit(page, nullptr);  // goes when it is left
      // Recording the item is what deletes the section, because the host applies an item when it
      // receives it.
      return RecordSectionUndo(environment_,
                               std::make_unique<CSectionDeleteUndoAction>(
                                   *this, editors::SectionIds{focus_->GetId()}, /*as_group=*/false));
    case SectionCommand::SelectAll:
      if (target == CommandTarget::Box || target == CommandTarget::Text) {
        const bool selected = focus_->SelectAll();
        // This is set whatever SelectAll returns, so that a later command can tell this selection
        // from one made with the mouse.
        all_wanted_ = true;
        RepaintSection(*focus_);
        return selected;
      }
      [[fallthrough]];
    case SectionCommand::SelectAllSections:
      return MarkAllOnPage(page, true);
  }
  return false;
}

bool Controller::PasteClipboard(Page& page, CommandTarget target, Point point, bool as_text) {
  const ClipboardData data = editors::ReadClipboard(environment_.GetHost());
  // Sections copied here count only while the clipboard still holds their text. Once another
  // program has put different text there, that text is pasted instead. An empty text never counts
  // as a match.
  const bool was_copied_here = !as_text && !data.text.empty() && clipboard_->ClipboardMatchesText(data.text);
  if (target == CommandTarget::Text) {
    return was_copied_here ? clipboard_->PasteSectionsIntoFocus(page, *focus_)
                           : focus_->Paste(/*plain_only=*/as_text);
  }
  // A note in the format for other programs lacks some of what it was. Where notes are edited, the one that
  // was copied here is better.
  const auto note = data.formats.find(editors::kSectionFormat);
  const bool has_note = !as_text && target == CommandTarget::Page && note != data.formats.end();
  const bool edits_notes = GetActiveEditorKind(&page) == static_cast<int>(pdf::EditMode::Boxes);
  // Take a page and a clipboard with a note. If the note came from elsewhere, it is pasted from
  // its XML; if it was copied here, that happens only outside Boxes mode, and within it the
  // sections themselves are pasted. PasteAsText skips both and makes a section of the plain text.
  if (has_note && !(was_copied_here && edits_notes))
    return clipboard_->PasteAnnotXml(page, point, note->second);
  return was_copied_here ? clipboard_->PasteSectionsAt(page, point)
                         : clipboard_->PasteTextAsSection(page, point, data.text);
}

bool Controller::DeleteSelectedSections(Page* page) {
  if (!MayEdit()) return false;
  const std::vector<Section*> marked = CollectMarkedSections(page);
  // With nothing marked nothing is deleted, but the command still counts as used if the page has
  // an entry for open sections.
  if (marked.empty()) return HasSections(page);
  // The focus must go before the item is recorded, since recording deletes the sections at once.
  // The item gets ids instead of pointers, because a section may be closed while the item still
  // waits to be undone.
  if (std::ranges::count(marked, focus_)) focus_ = nullptr;
  RecordSectionUndo(environment_, std::make_unique<CSectionDeleteUndoAction>(*this, editors::IdsOf(marked),
                                                                             /*as_group=*/true));
  return true;
}

// Remembers what sort of text was copied last, judged by the edit mode and, in Boxes mode, by the
// annotation of the focused section. In other modes, without such an annotation or with one of
// another type, the earlier kind stays.
void Controller::NoteClipboardKind(Page* page) {
  using enum SectionClipboard::CopyKind;
  const auto mode = static_cast<pdf::EditMode>(GetActiveEditorKind(page));
  const CPDFSDK_Annot* sdk_annot = focus_ ? focus_->GetAnnot() : nullptr;
  const CJXQPDF_Annot* annot = sdk_annot ? sdk_annot->GetPDFAnnot() : nullptr;
  if (mode == pdf::EditMode::Sections) {
    clipboard_->last_copy_kind = PageText;
  } else if (mode == pdf::EditMode::Boxes && annot) {
    clipboard_->last_copy_kind = AnnotIsFreeText(*annot)             ? Note
                                 : AnnotIsFreeTextTypewriter(*annot) ? Typewriter
                                 : AnnotIsFreeTextCallout(*annot)    ? Callout
                                                                     : clipboard_->last_copy_kind;
  }
}

// ---- Menus ----

std::optional<Controller::MenuOffer> Controller::OfferCommands(Page* page, Point point) {
  using enum SectionCommand;
  // The two sources are asked separately: text offers pasting into text, copied sections offer it
  // on a box, and either will do for the page.
  const bool has_text = !editors::ReadClipboard(environment_.GetHost()).text.empty();
  const bool has_sections = !clipboard_->IsEmpty();
  const auto with_paste = [&](Commands commands, bool can_paste) {
    if (can_paste) commands.insert(commands.end(), {Paste, PasteAsText});
    return commands;
  };
  if (!focus_) {
    if (multi_select_) return MenuOffer{CommandTarget::Group, {Cut, Copy, Delete, SelectAllSections}, point};
    return MenuOffer{CommandTarget::Page, with_paste({SelectAllSections}, has_text || has_sections), point};
  }
  if (focus_->GetPageView() != page) return {};
  // The section's rectangle is upright even if the section is turned, so the point has to be
  // turned back before it is compared.
  const Point upright = UprightPoint(*focus_, point);
  // The border is tried before the inside, so a point that is on both means the box. Making this
  // offer also selects the box, and pasting then goes to the centre of the turned box, not to the
  // point.
  if (IsOnFrameBorder(focus_->GetRect(), upright)) {
    focus_->SetFlag(section_flag::kBoxSelected, true);
    const Point centre = focus_->GetTurnedBox().OnPage().Center();
    return MenuOffer{CommandTarget::Box, with_paste({Cut, Copy, Delete, SelectAll}, has_sections), centre};
  }
  if (!focus_->GetRect().ContainsPoint(upright.x, upright.y)) return {};
  // Without a selection there is nothing to cut, copy or delete, so only selecting and perhaps
  // pasting remain.
  const Commands commands =
      focus_->GetEdit().IsSelected() ? Commands{Cut, Copy, Delete, SelectAll} : Commands{SelectAll};
  return MenuOffer{CommandTarget::Text, with_paste(commands, has_text), point};
}

bool Controller::ShowHostContextMenu(Page* page, Point point) {
  if (!page || !page->page) return true;
  const std::optional<MenuOffer> offer = OfferCommands(page, point);
  if (!offer) return true;
  SetCursor(kBusyCursor);
  unsigned mask = 0;
  // Focused text without a selection, with text in the clipboard, gives 0x40 for SelectAll, 0x10
  // for Paste and 0x80 for PasteAsText, together 0xD0.
  for (const CommandRow& row : kCommands) {
    if (Has(offer->commands, row.command)) mask |= row.host_bit;
  }
  const unsigned answer = environment_.GetHost().HostShowContextMenu(mask, *page->page, point);
  // The mask drops bits that were not offered. If the answer has several bits left, the first row
  // of the table wins.
  const auto chosen = std::ranges::find_if(
      kCommands, [&](const CommandRow& row) { return (answer & mask & row.host_bit) != 0; });
  if (chosen != std::end(kCommands)) RunCommand(page, chosen->command, offer->target, offer->place);
  // The focus is looked up again here because the command may have taken it away.
  if (focus_) focus_->MakeRoomBelow();
  return true;
}

bool Controller::ShowContextMenu(Page* page, Point point) {
  if (!page || !page->page) return true;
  const std::optional<MenuOffer> offer = OfferCommands(page, point);
  if (!offer) return true;
  std::vector<pdf::MenuItem> items;
  for (const CommandRow& row : kCommands) {
    // Rows with id 0 have no place in this menu, so PasteAsText and SelectAllSections are left out
    // even when they are offered.
    if (!row.menu_id) continue;
    // The host's own label comes first; the usual one stands in when the host returns none.
    std::u16string label = environment_.GetHost().GetMenuLabel(row.label);
    if (label.empty()) label = row.usual_label;
    items.push_back(
        {.command = row.menu_id, .label = std::move(label), .enabled = Has(offer->commands, row.command)});
  }
  SetCursor(kBusyCursor);
  const int answer = environment_.GetSystemHandler().TrackPopupMenu(items, page->page, point);
  // An answer of 0 chooses nothing. Without that test it would match the first row whose id is 0.
  const auto chosen = std::ranges::find_if(
      kCommands, [&](const CommandRow& row) { return answer != 0 && row.menu_id == answer; });
  // Commands that were not offered are in the menu too, though disabled, so the answer is checked
  // against the offer again.
  if (chosen != std::end(kCommands) && Has(offer->commands, chosen->command)) {
    RunCommand(page, chosen->command, offer->target, offer->place);
    if (focus_) focus_->MakeRoomBelow();
  }
  return true;
}
