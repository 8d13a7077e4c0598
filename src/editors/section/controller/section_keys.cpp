// The keyboard. What a key does depends on what is selected: text, a section's box, several sections or
// nothing.

#include "editors/section/controller/drag_geometry.h"
#include "editors/section/controller/section_controller.h"
#include "pdf/form/controls/keys.h"
#include "pdf/interaction/edit_overlay.h"
#include "pdf/sdk/environment.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_annotation.h"
#include "pdf/sdk/sdk_document.h"

using Controller = CJXQPDF_PageSectionEditCtrl;
using editors::CommandTarget;
using editors::SectionCommand;
namespace section_flag = editors::section_flag;

namespace {

// Control alone, without Alt.
std::optional<SectionCommand> CommandOfKey(int key, pdf::EventFlags flags) {
  // Ctrl with Alt is what AltGr sends on Windows keyboards. Taking it as a command would swallow
  // characters that are typed that way.
  const bool control = (flags & pdf::kCtrlKey) && !(flags & pdf::kAltKey);
  if (!control) return {};
  switch (key) {
    case 'A':
      return SectionCommand::SelectAll;
    case 'C':
      return SectionCommand::Copy;
    case 'V':
      // Shift makes a difference here alone: Ctrl+Shift+C is still Copy, while Ctrl+Shift+V is
      // PasteAsText.
      return flags & pdf::kShiftKey ? SectionCommand::PasteAsText : SectionCommand::Paste;
    case 'X':
      return SectionCommand::Cut;
    default:
      return {};
  }
}

// A step of one unit on the page; nothing for another key.
std::optional<CJXQ_PointF> StepOfArrow(int key) {
  // The page's y axis points up, so the up arrow adds 1 to y and the down arrow takes 1 away.
  switch (key) {
    case pdf::key::kLeft:
      return CJXQ_PointF{-1, 0};
    case pdf::key::kUp:
      return CJXQ_PointF{0, 1};
    case pdf::key::kRight:
      return CJXQ_PointF{1, 0};
    case pdf::key::kDown:
      return CJXQ_PointF{0, -1};
    default:
      return {};
  }
}

}  // namespace

// OnKeyDown and OnTextInput refuse input while this holds. PressKeyOnBox and PressKeyOnGroup set
// moving_ themselves, but after OnKeyDown has made this test.
bool Controller::IsDragUnderWay() const { return moving_ || (IsResizing() && rotating_); }

// Returns whether the key was used. A focused section on this page gets it first, as a box or as
// text. If the focus is on another page, Paste alone does something here. With no focus, the key
// goes to the group or to the page.
bool Controller::OnKeyDown(Page* page, int key, Flags flags, Point point) {
  if (!page || !page->PageViewGetPDFPage()) return false;
  const std::lock_guard lock(GetLock());
  if (IsDragUnderWay()) return false;
  if (focus_ && focus_->GetPageView() == page) {
    Section& section = *focus_;
    // Taken before the key is handled, since the key may move the section or end the focus.
    // Afterwards the code asks focus_ again and no longer uses `section`.
    const Rect before = section.GetRect();
    const float angle = section.GetAngle();
    const bool is_box_selected = section.HasFlag(section_flag::kBoxSelected);
    const bool used = is_box_selected ? PressKeyOnBox(page, key, flags) : PressKeyInText(page, key, flags);
    if (focus_) focus_->MakeRoomBelow();
    // A selected box is repainted even after a key that did nothing; text is repainted only after
    // a key that was used.
    if (used || is_box_selected) {
      Rect both = before;
      if (focus_) both.UnionNonEmpty(focus_->GetRect());
      RepaintPageArea(page, both, angle);
    }
    return used;
  }
  const std::optional<SectionCommand> command = CommandOfKey(key, flags);
  if (focus_) {  // on another page
    // Without a command the comparison is already true, so *command is not read. Keys other than
    // Paste are thus reported as used, though nothing happens.
    return command != SectionCommand::Paste || RunCommand(page, *command, CommandTarget::Page, down_point_);
  }
  const bool used =
      multi_select_ ? PressKeyOnGroup(page, key, command) : PressKeyOnPage(page, key, command, point);
  if (used) RepaintPageArea(page, {}, 0);
  return used;
}

// A selected box takes nearly every key, so that none reaches the text behind it. The one thing
// reported as unused is a paste that failed.
bool Controller::PressKeyOnBox(Page* page, int key, Flags flags) {
  // A page shown at 90 degrees gives 270, an unturned one gives 360. MapArrowKey returns a key
  // again, which StepOfArrow reads in page axes.
  const float view_angle = 360 - page->PageViewGetRotationDegrees();
  const int mapped = editors::MapArrowKey(focus_->GetAngle(), view_angle, key);
  if (const std::optional<Point> step = StepOfArrow(mapped)) {
    // Without the right to edit, the arrow still counts as used.
    if (!MayEdit()) return true;
    // A key press runs through the same states as a drag: moving_ is set, the saved rectangle is
    // emptied, and FinishMove ends the move.
    moving_ = true;
    focus_->SetSavedRect({});
    // No repaint here, because OnKeyDown repaints the old and the new place together.
    MoveSectionBy(*focus_, *step, /*by_key=*/true, /*repaint=*/false);
    FinishMove(page);
    return true;
  }
  if (key == pdf::key::kBackSpace || key == pdf::key::kDelete) {
    // The result is ignored. The deletion may end the focus, so focus_ is not touched after it.
    RunCommand(page, SectionCommand::Delete, CommandTarget::Box, {});
    SetCursor(0);
    return true;
  }
  const std::optional<SectionCommand> command = CommandOfKey(key, flags);
  if (!command) return true;
  const bool done = RunCommand(page, *command, CommandTarget::Box, down_point_);
  return done || (command != SectionCommand::Paste && command != SectionCommand::PasteAsText);
}

// Unlike PressKeyOnBox, this reports keys it has no use for as unused.
bool Controller::PressKeyInText(Page* page, int key, Flags flags) {
  switch (key) {
    case pdf::key::kBackSpace:
      // MayEdit guards the keys that delete. Those that move the caret work without it.
      return MayEdit() && focus_->OnBackDeleteKey();
    case pdf::key::kDelete:
      return MayEdit() && focus_->OnDeleteKey();
    case pdf::key::kHome:
      return focus_->OnHomeKey(flags);
    case pdf::key::kEnd:
      return focus_->OnEndKey(flags);
    case pdf::key::kLeft:
    case pdf::key::kUp:
    case pdf::key::kRight:
    case pdf::key::kDown:
      return focus_->OnArrowKey(key, flags);
    case pdf::key::kEscape:
      focus_->SetFlag(section_flag::kBoxSelected, false);
      // focus_ is emptied before SetFocus runs, so whatever that call reaches no longer finds this
      // section focused. OnKeyDown then skips MakeRoomBelow.
      std::exchange(focus_, nullptr)->SetFocus(false);
      return true;
    default:
      break;
  }
  const std::optional<SectionCommand> command = CommandOfKey(key, flags);
  return command && RunCommand(page, *command, CommandTarget::Text, {});
}

bool Controller::PressKeyOnGroup(Page* page, int key, std::optional<SectionCommand> command) {
  // The sections of a group may be turned differently, so the angle given is 0 and just the view's
  // rotation counts.
  const int mapped = editors::MapArrowKey(0, 360 - page->PageViewGetRotationDegrees(), key);
  if (const std::optional<Point> step = StepOfArrow(mapped)) {
    if (!MayEdit()) return true;
    drag_rect_ = selection_rect_;
    moving_ = true;
    for (Section* section : CollectMarkedSections(page)) section->SetSavedRect({});
    // The target is a point, not a distance: with last_point_ at (100, 200), the right arrow gives
    // (101, 200).
    MoveSelectionTo(page, last_point_ + *step);
    FinishMove(page);
    return true;
  }
  // Backspace deletes a selected box but not a group: here it is no command and comes back as
  // unused.
  if (key == pdf::key::kDelete) return DeleteSelectedSections(page);
  return command && RunCommand(page, *command, CommandTarget::Group, down_point_);
}

bool Controller::PressKeyOnPage(Page* page, int key, std::optional<SectionCommand> command, Point point) {
  if (key == pdf::key::kDelete) return DeleteSelectedSections(page);
  // With nothing selected there is nothing to copy or cut. The test for no command also guards the
  // dereference below.
  if (command == SectionCommand::Copy || command == SectionCommand::Cut || !command) return false;
  // A point of exactly (0, 0) counts as not given, and down_point_ takes its place.
  return RunCommand(page, *command, CommandTarget::Page, point == Point{} ? down_point_ : point);
}

// ---- Typing ----

CJXQPDF_SectionTextFormat Controller::StyleOfNewText(Page* page) const {
  return page->GetSDKDocument().GetTextStyleFor();
}

bool Controller::OnChar(Page* page, char32_t character, Flags /*flags*/) {
  if (!page) return false;
  const std::lock_guard lock(GetLock());
  if (!focus_ || focus_->GetPageView() != page || !MayEdit()) return false;
  const Rect before = focus_->GetRect();
  // A refused character ends here, before room is made below or anything is repainted.
  if (!focus_->OnChar(character, StyleOfNewText(page))) return false;
  if (!focus_->HasFocus()) focus_->SetFocus(true);
  focus_->MakeRoomBelow();
  Rect both = before;
  both.UnionNonEmpty(focus_->GetRect());
  RepaintPageArea(page, both, focus_->GetAngle());
  return true;
}

// While composing, the text is provisional and `caret` applies; otherwise the text is inserted for
// good and `caret` is not used.
bool Controller::OnTextInput(Page* page, std::u16string_view text, bool composing, int caret) {
  if (!page) return false;
  const std::lock_guard lock(GetLock());
  if (IsDragUnderWay() || !focus_ || focus_->GetPageView() != page || !MayEdit()) return false;
  Rect area = focus_->GetRect();
  if (!(composing ? focus_->SetCompositionText(text, caret) : focus_->InsertText(text))) return false;
  if (!focus_->HasFocus()) focus_->SetFocus(true);
  focus_->MakeRoomBelow();

  const CPDFSDK_Annot* annot = focus_->GetAnnot();
  const bool is_callout = annot && annot->GetPDFAnnot() && AnnotIsFreeTextCallout(*annot->GetPDFAnnot());
  if (is_callout) {
    // A callout has a line outside its text box, so the annotation's whole rectangle is repainted,
    // unturned.
    area = annot->GetRect();
  } else {
    area.UnionNonEmpty(focus_->GetRect());
  }
  // The next input repaints what an input method has shown here.
  area.UnionNonEmpty(std::exchange(invalid_rect_, {}));
  RepaintPageArea(page, area, is_callout ? 0 : focus_->GetAngle());
  // Kept for the next input. If a long composition is replaced by a short word, the union above
  // still covers the long one.
  if (composing) invalid_rect_ = area;
  return true;
}

bool Controller::SetTextStyle(const CJXQPDF_SectionTextFormat& format) {
  const std::lock_guard lock(GetLock());
  // A list format goes to MakeList first. If that declines, the format is applied to the focused
  // section like any other.
  if ((format.mask & pdf::text_format::kListKind) && MayEdit() && MakeList(format)) return true;
  if (!focus_ || !MayEdit() || !focus_->ApplyTextFormat(format, editors::Undoable::Yes)) return false;
  focus_->MakeRoomBelow();
  return true;
}
