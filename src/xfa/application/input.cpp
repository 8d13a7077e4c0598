// Fields of a form as they are typed into. Until the user leaves a field, its value stays what it was.

#include "xfa/application/input.h"

#include <algorithm>

#include "base/utf8.h"
#include "pdf/form/controls/keys.h"
#include "pdf/interaction/change.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/application/engine.h"
#include "xfa/application/form_events.h"
#include "xfa/application/text_input.h"
#include "xfa/fields/field_data.h"

using enum XfaElement;

namespace xfa {
namespace {

constexpr unsigned kCtrl = 0x1, kAlt = 0x2, kShift = 0x4;  // of XFA's events

// AltGr comes as Ctrl with Alt, and writes letters.
bool IsCommand(unsigned keys) { return (keys & kCtrl) != 0 && (keys & kAlt) == 0; }

}  // namespace

// A field whose "ui" names no element counts as a text field.
XfaElement KindOf(CXFA_Node& field) { return CXFA_FieldData(field).GetUiElement().value_or(kTextEdit); }

bool TakesText(XfaElement kind) {
  return kind == kTextEdit || kind == kNumericEdit || kind == kDateTimeEdit || kind == kPasswordEdit ||
         kind == kChoiceList || kind == kBarcode;
}

// Climbs from the field to the form node. An "access" that isn't set counts as open, and any other
// value than open on the way locks the field.
bool MayEdit(const CXFA_Node& field) {
  for (const CXFA_Node* part = &field; part && !part->Is(kForm); part = part->GetParent()) {
    const XfaEnum access = part->ReadEnumValue(XfaAttribute::kAccess, false).value_or(XfaEnum::kOpen);
    if (access != XfaEnum::kOpen) return false;
  }
  return true;
}

// One change of a text that is being typed, on the application's stack.
class FormDocument::TypedChange final : public IJXQPDF_EditUndoRedo {
 public:
  // Both pointers are weak, since the application's stack may outlive the input or the whole
  // document. Each new input is a new object, so entries of an earlier one are covered as soon as
  // it is gone.
  explicit TypedChange(FormDocument& form) : form_(form.self_), input_(form.input_) {}

  bool Undo() override { return !IsCovered() && (*form_.lock())->UndoInput(); }
  bool Redo() override {
    // The first call only clears the flag, because ChangeInput records a change after it has been
    // made. Doing it again here would redo a step that was never undone.
    if (std::exchange(is_new_, false)) return true;  // it has just been done
    return !IsCovered() && (*form_.lock())->RedoInput();
  }
  bool IsCovered() const override { return form_.expired() || input_.expired(); }

 private:
  const std::weak_ptr<FormDocument*> form_;
  const std::weak_ptr<TextInput> input_;
  bool is_new_ = true;
};

struct FormDocument::ShownInput {
  TypedTextBox text;
  CJXQ_Matrix to_page;
};

// Needs a focused widget. Does nothing for a field that takes no text or is locked, so callers
// have to test input_ afterwards.
void FormDocument::StartInput() {
  CXFA_Node& node = focus_->node_;
  if (!TakesText(KindOf(node)) || !MayEdit(node)) return;
  CXFA_FieldData field(node);
  const CXFA_Node* const ui = field.GetUiNode();
  const bool has_lines =
      KindOf(node) == kTextEdit && ui && ui->ReadBooleanValue(XfaAttribute::kMultiLine).value_or(false);
  CJXQ_WideString text = field.GetValue(ValueKind::kEdit);
  // The pair has to be replaced first, or each "\r\n" would end up as two line breaks.
  text.Replace(u"\r\n", u"\n");
  text.Replace(u"\r", u"\n");
  // Read before input_ is replaced: if all of the running input was selected, the new one starts
  // fully selected as well.
  const bool was_selected =
      input_ && !input_->GetText().empty() && input_->GetSelectedText() == input_->GetText();
  input_ = std::make_shared<TextInput>(std::move(text), has_lines);
  if (was_selected || ShowsPlaceholder()) input_->SelectAll();
  ShowInput();
}

// True while the field shows a text although its raw value is empty and nothing has been typed
// yet. Such a text is selected as a whole, so that typing replaces it. Needs both an input and a
// focused widget.
bool FormDocument::ShowsPlaceholder() const {
  return !input_->HasChanged() && !input_->GetText().empty() &&
         CXFA_FieldData(focus_->node_).GetRawValue().empty();
}

// Drops what was typed without writing it to the field. ShowInput then finds no input and takes
// the caret and the typed text away.
void FormDocument::EndInput() {
  input_.reset();
  ShowInput();
}

std::optional<FormDocument::ShownInput> FormDocument::LayOutInput() const {
  CXFA_ContentLayoutItem* const item = focus_ && input_ ? focus_->FindItem() : nullptr;
  if (!item || !focus_->page_) return std::nullopt;
  const float above = item->height_above, height = item->whole_height;
  const Box place = item->GetItemRect(/*relative=*/false);
  const CJXQ_Matrix to_page = ReadForm::GetFieldMatrix(focus_->node_, place);
  // A quarter turn leaves no x scale in the matrix. Text then runs along the height of the place
  // on the page, so width and height change roles.
  const Size size = to_page.a == 0 ? Size{place.height, place.width} : Size{place.width, height};
  FieldMeasure& measure = form_->GetEvents().GetMeasure();
  return ShownInput{
      .text = TypedTextBox(
          measure.GetTextLayout(), focus_->node_,
          {.text = input_->GetText(), .anchor = input_->GetAnchor(), .caret = input_->GetCaret()},
          measure.GetParts(focus_->node_, size).content),
      .to_page = CJXQ_Matrix{1, 0, 0, 1, 0, -above} * to_page};
}

// Has to follow every change of the text, selection or caret, since the measure draws the typed
// text from the copy that it is given here. Without an input that can be laid out, the copy is
// cleared and a visible caret is hidden.
void FormDocument::ShowInput() {
  FieldMeasure& measure = form_->GetEvents().GetMeasure();
  const std::optional<ShownInput> shown = LayOutInput();
  if (!shown) {
    measure.SetTypedText(nullptr, {});
    if (std::exchange(caret_, std::nullopt) && focus_) provider_.ShowCaret(*focus_, false, {});
    if (focus_ && focus_->page_) provider_.RepaintWidget(*focus_);
    return;
  }
  measure.SetTypedText(
      &focus_->node_,
      {.text = input_->GetText(), .anchor = input_->GetAnchor(), .caret = input_->GetCaret()});
  const Box caret = shown->text.GetCaret();
  const CJXQ_FloatRect box =
      shown->to_page.TransformRect(CJXQ_FloatRect{caret.x, caret.Right(), caret.y, caret.Bottom()});
  const pdf::XfaRect rect{.x = box.left, .y = box.bottom, .width = box.Width(), .height = box.Height()};
  // The new place is stored before the application is told, and it is told only if the caret has
  // moved.
  if (std::exchange(caret_, rect) != rect) provider_.ShowCaret(*focus_, true, rect);
  if (focus_) provider_.RepaintWidget(*focus_);  // the application may have closed the document
}

// ---- The keyboard ----

int FormDocument::CountRoom(CXFA_Node& field) const {
  // Counts how many characters may still come in. The selection is about to be replaced and takes
  // no room: with at most 10 characters, 8 typed and 3 of them selected, 10 - (8 - 3) = 5 are
  // left. The limit is "maxChars", else the number of comb cells; without either there is none.
  const CXFA_Node* const value = field.FindChildByElement(kValue);
  const CXFA_Node* const text = value ? value->FindChildByElement(kText) : nullptr;
  int most = text ? text->GetIntegerOrZero(XfaAttribute::kMaxChars) : 0;
  const CXFA_Node* const ui = CXFA_FieldData(field).GetUiNode();
  const CXFA_Node* const comb = ui ? ui->FindChildByElement(kComb) : nullptr;
  if (most <= 0 && comb) most = comb->GetIntegerOrZero(XfaAttribute::kNumberOfCells);
  if (most <= 0) return std::numeric_limits<int>::max();
  const ptrdiff_t used = std::ssize(input_->GetText()) - std::ssize(input_->GetSelectedText());
  return std::max(most - static_cast<int>(used), 0);
}

bool FormDocument::ChangeInput(const TextInput& changed, const CJXQ_WideString& change) {
  // Scripts may end or replace the input while the change is offered. This copy keeps the old one
  // alive, so that its text and identity can still be compared below.
  const std::shared_ptr<TextInput> input = input_;
  const CJXQ_WideString before = input->GetText();
  if (!OfferChange(changed, change)) return false;
  provider_.MarkDocumentChanged();
  pdf::UndoRecorder* const recorder = provider_.GetUndoRecorder();
  // Nothing is recorded if a script swallowed the change or ended the input, as there would be
  // nothing to undo.
  if (recorder && input == input_ && input->GetText() != before)
    recorder->Record(std::make_unique<TypedChange>(*this));
  return true;
}

bool FormDocument::UndoInput() {
  // Works on a copy, so a refused undo leaves the input as it was. It goes to OfferChange
  // directly, because ChangeInput would record the undo as a new entry on the application's stack.
  TextInput undone = *input_;
  return undone.Undo() && OfferChange(undone, {});
}

bool FormDocument::RedoInput() {
  TextInput redone = *input_;
  return redone.Redo() && OfferChange(redone, {});
}

// Puts a changed copy of the input before the form's scripts and takes it over afterwards.
// `change` is the text that comes in, empty for deletions, undo and redo. Returns false only if
// the text was refused for lack of room; true may also mean that a script altered the change or
// ended the input.
bool FormDocument::OfferChange(const TextInput& changed, const CJXQ_WideString& change) {
  FormWidget& widget = *focus_;
  CXFA_Node& node = widget.node_;
  FormEvents& events = form_->GetEvents();
  const CJXQ_WideString& new_text = changed.GetText();
  const pdf::XfaRect rect = widget.GetWidgetRect();
  const bool fits = std::ssize(change) <= CountRoom(node) &&
                    events.GetMeasure().HasRoomFor(node, {rect.width, rect.height}, new_text);
  // Only a growing text is refused. One that is too long already can still be shortened.
  if (new_text.size() > input_->GetText().size() && !fits) {
    events.RunEvent(node, EventType::kFull, false, nullptr);
    return false;
  }
  Event event{.type = EventType::kChange, .target = &node, .change = change};
  event.previous_text = input_->GetText();
  event.new_text = event.full_text = new_text;
  events.RunEvent(node, event);
  // The widget may be gone by now, so only its address is compared.
  if (!input_ || focus_ != &widget) return true;  // a script has ended the input
  // Scripts may write capitals for small letters, or nothing for what doesn't belong there.
  if (event.change == change) {
    *input_ = changed;
  } else {
    // Goes into the old input, not into `changed`, which already has the original character. If
    // "a" is typed after "xy" and a script makes it "A", the result is "xyA" and not "xyaA".
    input_->Insert(event.change);
  }
  ShowInput();
  return true;
}

// Returns false for characters that the field doesn't use, such as Tab. An input is started by the
// first character if there is none yet.
bool FormDocument::OnChar(IXFA_Widget& widget, char32_t character, unsigned keys) {
  if (&widget != focus_ || !MayEdit(focus_->node_) || IsCommand(keys)) return false;
  CXFA_Node& node = focus_->node_;
  const XfaElement kind = KindOf(node);
  if (kind == kButton || kind == kCheckButton) {
    if (character != pdf::key::kSpace && character != pdf::key::kEnter) return false;
    // Buttons have no text, so Space and Enter act as a click on them.
    ChangeValue([&] { form_->GetEvents().Click(node); });
    return true;
  }
  if (!TakesText(kind) || character == pdf::key::kTab) return false;
  if (character == pdf::key::kEscape) {
    // Drops the typed text and starts again from the field's value; a choice list stays without an
    // input.
    EndInput();
    if (kind != kChoiceList) StartInput();
    return true;
  }
  if (!input_) {
    StartInput();
    if (!input_) return true;
    // The first character typed into a list replaces the shown item instead of being added to it.
    if (kind == kChoiceList) input_->SelectAll();
  }
  if (character == pdf::key::kEnter && !input_->HasLines()) {
    Commit(node, TakeInput());
    // Committing may move the focus, so a new input starts only if this widget still has it.
    if (focus_ == &widget && kind != kChoiceList) StartInput();
    return true;
  }
  TextInput typed = *input_;
  if (!typed.Type(character)) return false;
  CJXQ_WideString change;
  // Control characters such as a line break change the text but are not reported as `change`.
  if (character >= ' ') {
    std::string utf8;
    AppendUtf8CodePoint(utf8, character);
    change = CJXQ_WideString::FromUTF8(utf8);
  }
  return ChangeInput(typed, change);
}

bool FormDocument::OnKey(IXFA_Widget& widget, int key, unsigned keys, bool down) {
  if (!down || &widget != focus_ || !MayEdit(focus_->node_)) return false;
  CXFA_Node& node = focus_->node_;
  const XfaElement kind = KindOf(node);
  if (kind == kChoiceList && (key == pdf::key::kUp || key == pdf::key::kDown)) {
    // What was typed is committed first, so that the step starts from the resulting choice.
    Commit(node, TakeInput());
    CXFA_FieldData field(node);
    const std::vector<int> chosen = field.GetSelectedIndices();
    const std::vector<CJXQ_WideString> values = field.GetListItems(true);
    // With nothing chosen, Down leads from -1 to item 0. Up gives -2, which is out of range and,
    // like a step past the last item, uses up the key without effect.
    const int next = (chosen.empty() ? -1 : chosen[0]) + (key == pdf::key::kDown ? 1 : -1);
    if (next < 0 || next >= std::ssize(values)) return true;
    EnterValue(node, values[next]);
    return true;
  }
  if (!TakesText(kind) || key == pdf::key::kBackSpace) return false;
  const bool with_shift = (keys & kShift) != 0;
  constexpr std::pair<int, unsigned> kCommands[] = {
      {'A', pdf::kMenuSelectAll}, {'C', pdf::kMenuCopy}, {'V', pdf::kMenuPaste}, {'X', pdf::kMenuCut}};
  const auto command = std::ranges::find(kCommands, key, &std::pair<int, unsigned>::first);
  if (IsCommand(keys) && command != std::end(kCommands)) return RunCommand(command->second);
  if (IsCommand(keys) && key == 'Z') return RunCommand(with_shift ? pdf::kMenuRedo : pdf::kMenuUndo);
  if (with_shift && key == pdf::key::kInsert) return RunCommand(pdf::kMenuPaste);
  if (with_shift && key == pdf::key::kDelete) return RunCommand(pdf::kMenuCut);

  // Delete is the one key that may start an input at this point; without an input, the others are
  // left to the caller.
  if (!input_ && key == pdf::key::kDelete) StartInput();
  if (!input_) return false;
  TextInput pressed = *input_;
  if (input_->HasLines() && (key == pdf::key::kUp || key == pdf::key::kDown)) {
    const std::optional<ShownInput> shown = LayOutInput();
    if (!shown) return false;
    const Box caret = shown->text.GetCaret();
    // Aims half a caret's height beyond the caret, into the neighbouring line. For a caret from y
    // = 20 to 32, Up looks at 14 and Down at 38.
    const float y = key == pdf::key::kUp ? caret.y - caret.height / 2 : caret.Bottom() + caret.height / 2;
    pressed.MoveTo(shown->text.FindOffset({caret.x, y}), with_shift);
  } else if (!pressed.Press(key, with_shift, IsCommand(keys))) {
    return false;
  }
  // Changes of the text have to pass the scripts. Moves of the caret and the selection concern no
  // script and are taken over directly.
  if (pressed.GetText() != input_->GetText()) return ChangeInput(pressed, {});
  *input_ = std::move(pressed);
  ShowInput();
  return true;
}

// ---- Commands of the menu and the keyboard ----
// The application may close the document whenever it is asked for something. Nothing is typed any longer
// then.

unsigned FormDocument::GetMenuItems(const FormWidget& widget) const {
  if (!TakesText(KindOf(widget.node_))) return 0;
  // Only the focused widget has an input. The copy keeps it alive while the application is asked
  // for its clipboard, which may close the document.
  const std::shared_ptr<TextInput> input = &widget == focus_ ? input_ : nullptr;
  const bool has_selection = input && input->GetAnchor() != input->GetCaret();
  // Passwords are neither cut nor copied, so that they don't reach the clipboard.
  unsigned items =
      has_selection && KindOf(widget.node_) != kPasswordEdit ? pdf::kMenuCut | pdf::kMenuCopy : 0;
  if (MayEdit(widget.node_) && !provider_.GetClipboardText().empty()) items |= pdf::kMenuPaste;
  if (input && !input->GetText().empty()) items |= pdf::kMenuSelectAll;
  if (input && input->CanUndo()) items |= pdf::kMenuUndo;
  if (input && input->CanRedo()) items |= pdf::kMenuRedo;
  return items;
}

bool FormDocument::RunCommand(unsigned menu_item) {
  if (!input_ && focus_) StartInput();
  // Tested twice, since GetMenuItems asks the application, which may end the input. A command that
  // the menu wouldn't offer is refused for the keyboard too.
  if (!input_ || (GetMenuItems(*focus_) & menu_item) == 0 || !input_) return false;
  if (menu_item == pdf::kMenuUndo) return UndoInput();
  if (menu_item == pdf::kMenuRedo) return RedoInput();
  if (menu_item == pdf::kMenuSelectAll) {
    input_->SelectAll();
    ShowInput();
    return true;
  }
  TextInput changed = *input_;
  if (menu_item == pdf::kMenuPaste) {
    CJXQ_WideString text(provider_.GetClipboardText());
    if (!input_) return false;
    // Leaves "\n" as the only line break; in a field of one line each becomes a space.
    std::erase(text, u'\r');
    if (!input_->HasLines()) std::ranges::replace(text, u'\n', u' ');
    const size_t room = static_cast<size_t>(CountRoom(focus_->node_));
    // Cuts the text instead of refusing all of it. With 5 characters allowed and "abc" in the
    // field, pasting "defg" adds "de".
    if (text.size() > room) text = CJXQ_WideString(CJXQ_WideView(text).substr(0, room));
    changed.Insert(text);
    return ChangeInput(changed, text);
  }
  // What no clipboard takes would be lost.
  const bool is_taken = provider_.SetClipboardText(input_->GetSelectedText());
  if (menu_item == pdf::kMenuCopy || !is_taken || !input_) return true;
  // Inserting nothing over the selection deletes it.
  changed.Insert({});
  return ChangeInput(changed, {});
}

// ---- The mouse ----

// Sets the caret, and selects what the pointer passes over.
bool FormDocument::PointAtText(const pdf::PointerEvent& event) {
  using enum pdf::PointerKind;
  // Read before a release clears the point, so that the release which ends a selection still
  // counts as handled.
  const bool was_selecting = pressed_.has_value();
  if (event.kind == LeftDown) pressed_ = event.point;
  if (event.kind == LeftUp) pressed_.reset();
  if (event.kind != LeftDown && event.kind != LeftDoubleClick && !(event.kind == Move && was_selecting))
    return was_selecting;
  const std::optional<ShownInput> shown = LayOutInput();
  if (!shown) return false;
  // The pointer comes in the page's space, but offsets in the text are found in the field's
  // upright space.
  const CJXQ_Matrix to_field = shown->to_page.InverseOrIdentity();
  const CJXQ_PointF in_field = pdf::SelectionEnd(to_field.Transform(pressed_.value_or(event.point)),
                                                 to_field.Transform(event.point), /*scale=*/1);
  if (ShowsPlaceholder()) {
    input_->SelectAll();
  } else {
    // Dragging, or Shift with a click, keeps the anchor and extends the selection; a plain click
    // moves both ends.
    input_->MoveTo(shown->text.FindOffset(in_field), event.kind == Move || (event.keys & kShift) != 0);
    if (event.kind == LeftDoubleClick) input_->SelectWord();
  }
  ShowInput();
  return true;
}

}  // namespace xfa
