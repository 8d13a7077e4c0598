/*
 * Runs what a form does at an event and then brings it to rest. The entry points that may change
 * values hold a Scope; nested ones merely raise depth_, and the end of the outermost calls Settle.
 * Meanwhile OnValueChanged, MarkRowsChanged and OnNodeReady note what has changed in changed_,
 * have_rows_changed_ and new_pages_, and Settle works these off through view_, calculations before
 * layout, then reports on_settled. Values come in from the user, from PDF fields, from programs
 * and from restored states, each by a method with its own rules on events and on typing over
 * calculations.
 */
#include "xfa/application/form_events.h"

#include <algorithm>

#include "pdf/edit/xhtml/rich_text.h"
#include "pdf/sdk/xfa_providers.h"
#include "xfa/fields/field_data.h"
#include "xfa/fields/field_numbers.h"
#include "xfa/fields/property_views.h"
#include "xfa/model/document.h"
#include "xfa/pages/layout_processor.h"
#include "xfa/script/members/member.h"

using enum XfaElement;

namespace xfa {
namespace {

// Texts of the application, and how it shows them.
constexpr int kOverrideQuestion = 3, kOverrideRefusal = 4, kTitle = 5;
constexpr int kWarningIcon = 1, kOkButton = 0, kYesNoButtons = 2;

// A calculate element whose script is missing or blank does not count, so EnterValue lets such a
// field be filled in without asking about an override.
bool IsCalculated(const CXFA_Node& field) {
  const CXFA_Node* const calculate = field.FindChildByElement(kCalculate);
  CXFA_Node* const script = calculate ? calculate->FindChildByElement(kScript) : nullptr;
  return script &&
         CXFA_ScriptData(script).GetScriptText().find_first_not_of(u" \t\r\n") != CJXQ_WideView::npos;
}

// Of lists, the labels of what is chosen, each on its line.
CJXQ_WideString TextOfValue(CXFA_FieldData& data) {
  CJXQ_WideString text;
  // The line break goes in front of a label once there is text, so nothing trails: labels "Red"
  // and "Blue" give "Red\nBlue", and no choice gives an empty text.
  for (const CJXQ_WideString& value : data.GetSelectedValues())
    text.append(text.empty() ? u"" : u"\n").append(data.SaveToDisplay(value));
  return text;
}

// As people edit or see it. Numbers may be plain instead.
std::optional<CJXQ_WideString> ReadPdfValue(CXFA_FieldData& data, CJXQ_WideView value) {
  // A picture under the ui element decides which form is tried first, edited or shown; the other
  // is the second try.
  const CXFA_Node* const ui = data.GetNode().FindChildByElement(kUi);
  const bool has_edit_picture = ui && ui->FindChildByElement(kPicture);
  // "-7,94" may lack the money sign that the form shows, and fits only what the country writes.
  std::optional<CJXQ_WideString> read =
      data.ReadValue(value, has_edit_picture ? ValueKind::kEdit : ValueKind::kDisplay);
  if (!read) read = data.ReadValue(value, has_edit_picture ? ValueKind::kDisplay : ValueKind::kEdit);
  // Plain numbers come last, since the form's own pictures may read the same characters otherwise:
  // where a point groups thousands, "1.234" is 1234 to the picture and 1.234 as a raw value.
  // Nothing is returned if no way of reading fits.
  const bool may_be_plain = data.GetUiElement() == kNumericEdit && IsPlainNumber(value);
  return !read && may_be_plain ? data.ReadValue(value, ValueKind::kRaw) : read;
}

// A program that knows no XFA fills in the PDF fields alone. Where the form's own field has been filled in,
// too, that holds: the PDF field may show it as another country writes it, or rounded, or be older.
void AdoptPdfValue(CXFA_Node& field, CJXQ_WideView value) {
  // The template node holds the default, and only by comparing with it can a field be told to be
  // untouched. Without one, the form's value stays.
  CXFA_Node* const original = field.GetTemplateNode();
  if (!original) return;
  CXFA_FieldData data(field), blank(*original);
  // The text is not looked at for a mark: being listed means that it is on. A state that differs
  // from the template's was set in the form itself and holds.
  if (data.GetUiElement() == kCheckButton) {
    if (data.GetCheckIndex() == blank.GetCheckIndex()) data.SetCheckIndex(CheckState::kOn, /*notify=*/true);
    return;
  }
  const CJXQ_WideString known = data.GetRawValue();
  // An untouched field is empty or still has its default, compared as normalized numbers so that
  // another spelling of the same number is no difference.
  const bool is_blank = known.empty() || NormalizeNumber(known) == NormalizeNumber(blank.GetRawValue());
  // If the PDF field merely shows what the form already has, reading it back could lose digits
  // that the picture rounds away.
  const bool shows_default =
      pdf::WithoutBlanks(data.GetValue(ValueKind::kDisplay)) == pdf::WithoutBlanks(value);
  if (!is_blank || shows_default) return;
  std::optional<CJXQ_WideString> read = ReadPdfValue(data, value);
  // Text that fits no picture is kept as it stands, but just in an empty field that is not
  // numeric. An unreadable number is dropped, and the default stays.
  if (!read && known.empty() && data.GetUiElement() != kNumericEdit) read = CJXQ_WideString(value);
  if (read) data.SetValue(*read, ValueKind::kRaw);
}

}  // namespace

// When the outermost event has ended, calculations, validations and the layout follow.
class FormEvents::Scope {
 public:
  explicit Scope(FormEvents& events) : events_(events) {
    // The old depth is tested, so nested scopes take no turn. turn_ is a member and is released
    // after the destructor's body, which keeps the turn through settling and moving the focus.
    if (events_.depth_++ == 0 && events_.document_) turn_ = events_.document_->TakeTurn();
  }
  // A copy would lower depth_ once more than it was raised.
  Scope(const Scope&) = delete;
  Scope& operator=(const Scope&) = delete;
  ~Scope() {
    // Settle runs while depth_ is still 1. Scripts that it starts open scopes at depth 2, which
    // end without settling again. The focus moves after depth_ has reached 0, so events that this
    // causes are outermost ones and settle by themselves.
    if (events_.depth_ == 1) events_.Settle();
    if (--events_.depth_ == 0) events_.FocusAwaitedNode();
  }

 private:
  FormEvents& events_;
  std::shared_ptr<void> turn_;  // of the document, to speak with its user
};

// The form is kept by address and must outlive its use here, up to Detach.
void FormEvents::Attach(XfaDocument& form) {
  form_ = &form;
  view_ = std::make_unique<CXFA_FormDocView>(form);
}

void FormEvents::Open(const PdfValues& pdf_values) {
  const Scope scope(*this);
  // These go in before the form is opened, so that scripts and calculations at opening already
  // find them.
  for (const auto& [field, value] : pdf_values) AdoptPdfValue(*field, value);
  changed_.clear();  // all is calculated now
  view_->OpenForm();
}

void FormEvents::Settle() {
  if (!view_->IsOpen()) {  // the form has no content
    form_->EnsureLayoutProcessor()->RelayoutChanged();
    return;
  }
  IXFA_DocLayout& layout = *form_->EnsureLayoutProcessor();
  // Texts with page numbers may be longer than without, and move what follows.
  constexpr int kMaxLayouts = 3;
  // Each pass calculates, lays out and then runs the scripts of new pages, which may change values
  // and so call for another pass. It ends early once calculations leave no layout pending.
  for (int i = 0; i < kMaxLayouts; ++i) {
    RunDueCalculations();
    if (!layout.IsLayoutPending()) break;
    LayOutChanged();
    InitializeNewPages();
    view_->OnLayoutReady();
  }
  // The last pass may have ended with scripts, so their changes are calculated and laid out once
  // more before anybody is told.
  RunDueCalculations();
  LayOutChanged();
  if (on_settled) on_settled();
}

// The layout adds pages and leaders of its own.
void FormEvents::LayOutChanged() {
  // While this is set, MarkRowsChanged ignores nodes that come and go; otherwise a mere layout
  // would mark the document as changed and queue calculations again. The earlier value is put back
  // in case layouts nest.
  const bool was_laying_out = std::exchange(is_laying_out_, true);
  form_->EnsureLayoutProcessor()->RelayoutChanged();
  is_laying_out_ = was_laying_out;
}

// Calculations change values in their turn, until nothing new comes. The view ends those that never settle.
void FormEvents::RunDueCalculations() {
  constexpr int kMaxRounds = 20;
  for (int round = 0; round < kMaxRounds && (!changed_.empty() || have_rows_changed_); ++round) {
    // Any calculation may go through the rows, so there is no telling which ones are affected, and
    // all are queued.
    if (std::exchange(have_rows_changed_, false)) view_->QueueAllCalculations();
    // The list is emptied before it is walked, because handlers add to changed_. If B is
    // calculated from A, and C from B, then A's change is handled in the first round, B's in the
    // second and C's in the third.
    for (CXFA_Node* const node : std::exchange(changed_, {})) {
      if (!node->TestFlag(kNodeDetached)) view_->OnValueChanged(*node);
    }
    view_->RunCalculateQueue();
    view_->RunValidateQueue();
  }
  // What is left after the last round is dropped, or it would start the same circle again at the
  // next event.
  changed_.clear();
}

// ---- Events ----

int FormEvents::RunEvent(CXFA_Node& node, Event& event, bool recursive) {
  const Scope scope(*this);
  IXFA_ScriptContext& scripts = *form_->GetScriptContext();
  // Events nest, so the outer one is put back afterwards. Scripts hold just the address of
  // `event`, which may be a local variable of the caller.
  Event* const outer = scripts.GetCurrentEvent();
  scripts.SetCurrentEvent(&event);
  const int status = view_->RunEvent(node, event.type, recursive);
  scripts.SetCurrentEvent(outer);
  return status;
}

int FormEvents::RunEvent(CXFA_Node& node, EventType type, bool recursive, CXFA_Node* except) {
  const Scope scope(*this);
  return view_->RunEvent(node, type, recursive, except);
}

void FormEvents::InitializeNode(CXFA_Node& node) {
  const Scope scope(*this);
  // One event goes through the whole subtree before the next begins, so first calculations find
  // everything below the node initialized.
  for (const EventType type : {EventType::kInitialize, EventType::kInitCalculate, EventType::kFormReady})
    view_->RunEvent(node, type, /*recursive=*/true);
}

// What stands on a page whatever its content comes with the page, long after the form was opened. So do the
// leaders and trailers of what goes on there.
void FormEvents::OnNodeReady(CXFA_Node& node) {
  // The node is only noted here. Its scripts could change the form in the middle of a layout, so
  // they wait for InitializeNewPages.
  if ((node.Is(kPageArea) && node.IsIn(kFormPacket)) || node.TestFlag(kNodeLayoutMade))
    new_pages_.push_back(&node);
}

void FormEvents::InitializeNewPages() {
  for (CXFA_Node* const page : std::exchange(new_pages_, {})) {
    // Scripts of one page may remove another that is still in the list, hence the test just before
    // use. It relies on detached nodes staying allocated.
    if (!page->TestFlag(kNodeDetached)) InitializeNode(*page);
  }
}

void FormEvents::AddToCalculation(CXFA_Node& node) {
  const Scope scope(*this);
  // These are merely queued, and run when the outermost event settles.
  view_->QueueCalculate(view_->GetController(node));
  view_->QueueValidate(view_->GetController(node));
}

void FormEvents::OnSubformIndexChanged(CXFA_Node& subform) {
  RunEvent(subform, EventType::kIndexChange, false, nullptr);
}

bool FormEvents::RunBreakScript(CXFA_Node& script, CXFA_Node& container) {
  Event event{.type = EventType::kClick, .target = &container};
  Value value;
  // A script that does not run to its end counts as false, whatever it has left in `value`. There
  // is no Scope, so the script by itself makes nothing settle.
  return view_->GetController(container).RunScript(&script, event, &value) == kScriptDone &&
         FromValue<bool>(value);
}

// ---- Changes ----

void FormEvents::OnValueChanged(CXFA_Node& /*node*/, XfaAttribute attribute, CXFA_Node& part,
                                CXFA_Node& owner) {
  // Changes to other parts, to draws and to nodes outside the form packet, such as the template,
  // concern no calculation.
  const bool is_value = attribute == XfaAttribute::kValue && (part.Is(kValue) || &part == &owner);
  if (is_value && !owner.Is(kDraw) && owner.IsIn(kFormPacket)) {
    // A change made outside any event becomes an event of its own and settles at once; within one
    // it just waits in changed_.
    const Scope scope(*this);
    changed_.push_back(&owner);
    CXFA_Node* const group = owner.GetParent();
    // A group's value is that of its members, so calculations that follow the group must hear of
    // it too.
    if (group && group->Is(kExclGroup)) changed_.push_back(group);
    if (view_->IsOpen()) view_->QueueValidate(view_->GetController(owner));
  }
  const bool is_use = attribute == XfaAttribute::kAccess || attribute == XfaAttribute::kPresence;
  // Access or presence of a mere part, such as a border, does not change whether the owner can be
  // used.
  if (is_use && &part == &owner && on_use_changed) on_use_changed(owner);
  if (on_changed) on_changed(owner);
}

// Rows that come, go or move change what is to be saved, though no value may change.
void FormEvents::MarkRowsChanged(const CXFA_Node& node) {
  // A mark set earlier is kept until RunDueCalculations takes it. Rows that come while the form is
  // being opened need none.
  have_rows_changed_ |= node.IsIn(kFormPacket) && node.IsContainer() && view_->IsOpen() && !is_laying_out_;
  const bool is_saved = node.IsIn(kDatasetsPacket) || (node.IsIn(kFormPacket) && node.IsContainer());
  if (is_saved && document_ && view_->IsOpen() && !is_laying_out_) document_->MarkDocumentChanged();
}

// Scripts fill many lists while a form is opened, when nothing shows them yet.
void FormEvents::TellListChanged(CXFA_Node& field) {
  if (view_->IsOpen() && on_changed) on_changed(field);
}

void FormEvents::OnFormRebuilt(CXFA_Node& form) {
  // The focused node may have gone with the old content.
  focused_ = nullptr;
  if (document_ && view_->IsOpen()) document_->MarkDocumentChanged();
  if (view_->IsOpen()) InitializeNode(form);
}

void FormEvents::ResetField(CXFA_Node& field) {
  CXFA_Node* const original = field.GetTemplateNode();
  CXFA_FieldController& controller = view_->GetController(field);
  // The default comes from the template; a field without a template node becomes empty.
  controller.SetValue(original ? CXFA_FieldData(*original).GetRawValue() : CJXQ_WideString(),
                      ValueKind::kRaw);
  controller.ForgetValues();  // nobody has emptied it
  // Lets the calculation fill the field again, even if somebody had typed over it.
  controller.SetOverridden(false);
}

void FormEvents::ResetData(CXFA_Node* node) {
  const Scope scope(*this);
  if (!node) node = form_->GetPacket(u"form");
  if (!node) return;
  std::vector<CXFA_Node*> fields;
  if (node->Is(kField) || node->Is(kExclGroup)) {
    fields.push_back(node);
  } else {
    for (CXFA_Node& below : node->Descendants()) {
      if (below.Is(kField) || below.Is(kExclGroup)) fields.push_back(&below);
    }
  }
  // The fields were collected first because values are nodes themselves, and setting them during
  // the walk would change the tree being walked.
  for (CXFA_Node* const field : fields) ResetField(*field);
  view_->QueueAllCalculations();  // also those that follow no field, such as today's date
}

void FormEvents::SetFocusedNode(CXFA_Node* node) {
  focused_ = node;
  // Kept just if a listener has answered that the node is on no page yet. FocusAwaitedNode then
  // asks again after settling.
  awaited_ = on_focus_wanted && !on_focus_wanted(node) ? node : nullptr;
}

void FormEvents::FocusAwaitedNode() {
  // Cleared before asking, so a second refusal is final, and the listener may itself set a new
  // focus.
  CXFA_Node* const node = std::exchange(awaited_, nullptr);
  if (node && !node->TestFlag(kNodeDetached)) on_focus_wanted(node);
}

// ---- The user ----

bool FormEvents::EnterValue(CXFA_Node& field, CJXQ_WideView value, ValueKind kind, bool was_typed) {
  const Scope scope(*this);
  CXFA_FieldController& data = view_->GetController(field);
  // An unchanged value succeeds before any question about overriding is asked and without a change
  // event.
  if (data.GetValue(kind) == value) return true;
  if (IsCalculated(field)) {
    const XfaEnum rule = field.FindChildByElement(kCalculate)->GetEnumOrUnknown(XfaAttribute::kOverride);
    // Without an application there is no answer, which is not Yes: a field with the warning rule
    // then refuses the value.
    const auto ask = [&](int text, int buttons) {
      return application_
                 ? application_->MessageBox(CJXQ_WideString::FromUTF8(application_->LoadString(text)),
                                            CJXQ_WideString::FromUTF8(application_->LoadString(kTitle)),
                                            kWarningIcon, buttons)
                 : std::nullopt;
    };
    if (rule == XfaEnum::kError) {
      ask(kOverrideRefusal, kOkButton);
      return false;
    }
    if (rule == XfaEnum::kWarning && ask(kOverrideQuestion, kYesNoButtons) != pdf::MessageAnswer::Yes)
      return false;
    data.SetOverridden(true);
  }
  // Both are read before the value is set, for the comparison below and for what scripts see as
  // the previous text.
  const CJXQ_WideString before = data.GetRawValue(), text_before = TextOfValue(data);
  bool fits = data.SetValue(value, kind);
  if (was_typed && !fits) {  // an amount may be typed as the form shows it: "$1,000.00"
    fits = data.SetValue(value, ValueKind::kDisplay);
    if (!fits && data.GetUiElement() == kNumericEdit) data.TellInvalid();
  }
  // Typed text has had its change events key by key. For the rest, an event runs only if the raw
  // value differs.
  if (was_typed || data.GetRawValue() == before) return fits;
  Event event{.type = EventType::kChange, .target = &field};
  event.previous_text = text_before;
  // The value is already stored, so what a script writes into the event is not read back here.
  event.new_text = event.full_text = event.change = TextOfValue(data);
  RunEvent(field, event);
  return fits;
}

void FormEvents::RestoreState(const FormRows& rows,
                              std::vector<std::pair<CXFA_Node*, CJXQ_WideString>> values) {
  const Scope scope(*this);
  RestoreRows(*form_, rows);
  // Fields in rows that are gone after this step have nowhere to take a value.
  std::erase_if(values, [](const auto& value) { return value.first->TestFlag(kNodeDetached); });
  const std::vector<FormRow> restored = ReadRows(*form_);
  // Scripts may show and hide things by these values. They may also change values and rows once more.
  for (const auto& [field, value] : values) {
    // Calculated fields are left to the second pass, since entering a value there could put a
    // question to the user.
    if (!field->FindChildByElement(kCalculate)) EnterValue(*field, value, ValueKind::kRaw);
  }
  // Takes back just those rows that scripts have added, removed or moved since the first
  // restoring.
  RestoreRows(*form_, CompareRows(restored, ReadRows(*form_)).first);
  for (const auto& [field, value] : values) {
    CXFA_FieldController& data = view_->GetController(*field);
    // Set directly, without a change event, so that scripts do not alter the values once more.
    if (data.GetRawValue() != value) data.SetValue(value, ValueKind::kRaw);
  }
  // Waits until all values are back, because a result may depend on any of them.
  for (const auto& [field, value] : values) CompareWithResult(*field);
}

void FormEvents::CompareWithResult(CXFA_Node& field) {
  const Scope scope(*this);
  const bool calculates = !document_ || document_->AreCalculationsOn();
  if (calculates && IsCalculated(field)) view_->GetController(field).CompareWithResult();
}

bool FormEvents::TakePdfValue(CXFA_Node& field, CJXQ_WideView value, bool is_plain) {
  const Scope scope(*this);
  CXFA_FieldController& data = view_->GetController(field);
  // Decided before the value is set. A value filled in by a program counts as typed over the
  // calculation, which then does not replace it.
  if (field.FindChildByElement(kCalculate)) data.SetOverridden(is_plain || data.MayBeTypedOver());
  const bool is_group = field.Is(kExclGroup);
  if (is_group || data.GetUiElement() == kCheckButton) {  // nobody types there
    const CJXQ_WideString before = data.GetRawValue();
    if (is_group) {
      data.SetValue(value, ValueKind::kRaw);
    } else {
      const bool is_off = value.empty() || value == u"Off";  // as PDF names that state
      data.SetCheckIndex(is_off ? CheckState::kOff : CheckState::kOn, /*notify=*/true);
    }
    // Scripts hear of a change only if the raw value is another one; choosing the present state
    // again runs nothing.
    if (data.GetRawValue() != before) RunEvent(field, EventType::kChange, /*recursive=*/false, nullptr);
    return true;
  }
  if (data.GetUiElement() == kChoiceList) return data.SetValue(value, ValueKind::kRaw);
  const bool is_numeric = data.GetUiElement() == kNumericEdit;
  // A program's "1.234" is tried as a raw number before any picture can take the point for a
  // thousands separator.
  if (is_plain && is_numeric && IsPlainNumber(value) && data.SetValue(value, ValueKind::kRaw)) return true;
  const std::optional<CJXQ_WideString> read = ReadPdfValue(data, value);
  if (!read && is_numeric) return false;
  // Fields that are not numeric keep a text that no picture can read.
  return data.SetValue(read.value_or(CJXQ_WideString(value)), ValueKind::kRaw);
}

bool FormEvents::Fill(CXFA_Node& field, CJXQ_WideView value) {
  const Scope scope(*this);
  CXFA_FieldData data(field);
  if (data.GetRawValue() == value) return true;
  const bool is_group = field.Is(kExclGroup);
  const XfaElement kind = data.GetUiElement().value_or(kTextEdit);
  // Refused before the enter event, so no script runs for a field that holds no value of this
  // sort.
  if (kind == kButton || kind == kSignature) return false;
  view_->RunEvent(field, EventType::kEnter, /*recursive=*/false);
  // The member whose first item is the value gets the click. An empty value goes to EnterValue
  // instead, since a click on a group's mark cannot turn it off.
  if (is_group && !value.empty()) {
    for (CXFA_Node& member : field.Children()) {
      const CXFA_Node* const items = member.Is(kField) ? member.FindChildByElement(kItems) : nullptr;
      CXFA_Node* const on = items ? items->GetFirstChild() : nullptr;
      if (!on || on->GetContentText() != value) continue;
      Click(member);
      break;
    }
  } else if (kind == kCheckButton && !is_group) {
    // Clicks go round the states: with a neutral one, on becomes off, then neutral, then on. From
    // on to neutral takes two clicks. The limit ends the loop if no state has the wanted value, or
    // if scripts keep changing it.
    for (int clicks = 0; clicks < 3 && data.GetRawValue() != value; ++clicks) Click(field);
  } else if (kind == kChoiceList && !data.IsListBoxMode() && !value.empty() &&
             !data.GetUiNode()->ReadBooleanValue(XfaAttribute::kTextEntry).value_or(false) &&
             std::ranges::count(data.GetListItems(true), CJXQ_WideString(value)) == 0) {
    return false;
  } else if (kind == kNumericEdit && !value.empty() && !IsPlainNumber(value)) {
    return false;
  } else {
    EnterValue(field, value, ValueKind::kRaw);
  }
  view_->RunEvent(field, EventType::kExit, /*recursive=*/false);
  // Read afresh, since scripts of the events may have replaced the value. Calculations that wait
  // for the outermost scope have not run yet.
  return CXFA_FieldData(field).GetRawValue() == value;
}

void FormEvents::Click(CXFA_Node& field) {
  const Scope scope(*this);
  CXFA_FieldData data(field);
  const auto run = [&](EventType type) { view_->RunEvent(field, type, /*recursive=*/false); };
  run(EventType::kMouseDown);
  // Scripts for the click ask what has been ticked.
  if (data.GetUiElement() == kCheckButton) {
    CXFA_Node* const group = field.GetParent();
    const CheckState before = data.GetCheckIndex();
    const bool is_member = group && group->Is(kExclGroup);
    const bool has_third = data.GetUiNode()->ReadBooleanValue(XfaAttribute::kAllowNeutral).value_or(false);
    const CheckState after_on = is_member ? CheckState::kOn : CheckState::kOff;
    // A lone mark goes from on to off, while a member of a group stays on. From off it goes to
    // neutral if allowed, otherwise to on; from neutral it goes to on.
    data.SetCheckIndex(before == CheckState::kOn                 ? after_on
                       : before == CheckState::kOff && has_third ? CheckState::kNeutral
                                                                 : CheckState::kOn,
                       /*notify=*/true);
    // A click on a group's mark that is already on leaves it so, and then just the mouse and click
    // events run.
    if (data.GetCheckIndex() != before) run(EventType::kChange);
  }
  run(EventType::kMouseUp);
  run(EventType::kClick);
}

}  // namespace xfa
