// What documents ask of their application and its user: other pages, messages, files, time.

#include <algorithm>
#include <unordered_set>

#include "base/memory_stream.h"
#include "base/scope_exit.h"
#include "host/session/scripted_host.h"
#include "pdf/core/objects/document.h"
#include "pdf/form/fonts/added_fonts.h"
#include "pdf/form/model/form_field.h"
#include "pdf/form/model/interactive_form.h"
#include "pdf/form/widgets/sdk_form.h"
#include "pdf/sdk/form_fill.h"
#include "pdf/sdk/page_view.h"
#include "pdf/sdk/sdk_document.h"

namespace host {
namespace {

// HostCall carries UTF-16 text, so names and addresses that arrive in UTF-8 are converted before
// they are reported.
std::u16string WideOf(std::string_view utf8) { return CJXQ_WideString::FromUTF8(utf8); }

// The first item of that title, from the top down. Null if there is none.
const CJXQPDF_Dictionary* FindBookmark(const CJXQPDF_Dictionary* parent, std::u16string_view title,
                                       std::unordered_set<const CJXQPDF_Dictionary*>& visited) {
  // A null parent is allowed: a document without outlines gives no first item, and so the result
  // is null.
  const CJXQPDF_Dictionary* item = parent ? parent->GetDictFor("First") : nullptr;
  // All levels of the recursion share visited, so links that lead back to an item already seen end
  // the loop instead of keeping it running forever. An item is compared before its children, and
  // these before its next sibling.
  for (; item && visited.insert(item).second; item = item->GetDictFor("Next")) {
    if (item->GetUnicodeTextFor("Title") == title) return item;
    if (const CJXQPDF_Dictionary* const below = FindBookmark(item, title, visited)) return below;
  }
  return nullptr;
}

}  // namespace

bool ScriptedHost::Permits(pdf::OutsideAccess, std::u16string_view target) {
  // The target has to equal an entry of permitted; the kind of access makes no difference. A
  // refusal is reported, a permission is not.
  if (permitted.contains(target)) return true;
  Tell({.what = "refused access", .text = std::u16string(target)});
  return false;
}

// ---- Other places ----

void ScriptedHost::ShowPage(int index) {
  // Steps past either end arrive as -1 or CountPages() and are dropped without a report, so
  // NextPage on the last page does nothing.
  if (index < 0 || index >= CountPages()) return;
  Tell({.what = "page", .page = index});
  if (!HasFormPages()) current_page_ = OpenPage(index).page;  // those of a form may just be laid out
}

void ScriptedHost::ExecuteNamedAction(std::string_view name) {
  const int shown = GetCurrentPageIndex();
  // With the third of five pages shown (index 2), NextPage leads to 3, PrevPage to 1 and LastPage
  // to 4. A name that is not in the table is reported as a command instead.
  const std::pair<std::string_view, int> pages[] = {
      {"NextPage", shown + 1}, {"PrevPage", shown - 1}, {"FirstPage", 0}, {"LastPage", CountPages() - 1}};
  const auto* const page = std::ranges::find(pages, name, &std::pair<std::string_view, int>::first);
  if (page != std::end(pages)) return ShowPage(page->second);
  Tell({.what = "command", .text = WideOf(name)});
}

void ScriptedHost::GoToDestination(int page_index, pdf::ZoomMode, std::span<const float>) {
  ShowPage(page_index);
}

bool ScriptedHost::FollowBookmark(std::u16string_view title) {
  const Event event(*this);
  std::unordered_set<const CJXQPDF_Dictionary*> visited;
  const CJXQPDF_Dictionary* const bookmark =
      FindBookmark(document_.GetRoot()->GetDictFor("Outlines"), title, visited);
  if (bookmark) FormFillFollowBookmark(environment_, *bookmark);
  // True means that the title was found, whatever following it led to.
  return bookmark != nullptr;
}

void ScriptedHost::OpenUri(std::string_view uri) { Tell({.what = "open", .text = WideOf(uri)}); }

void ScriptedHost::LaunchFile(std::u16string_view path, pdf::NewWindow) {
  Tell({.what = "open", .text = std::u16string(path)});
}

void ScriptedHost::SubmitForm(base::ByteSpan data, std::u16string_view url) {
  HostCall call{.what = "submit", .text = std::u16string(url)};
  // A body that begins with the PDF header goes to call.file, any other to call.data. The
  // conditional yields the member itself, so one assignment serves both.
  const std::string_view text = base::AsText(data);
  (text.starts_with("%PDF-") ? call.file : call.data) = text;
  Tell(std::move(call));
}

bool ScriptedHost::IsSigned() const {
  return std::ranges::any_of(
      environment_->EnvGetSDKDocument().FormFillGetOrCreateInterForm().GetInterForm().GetFields(),
      [](const CJXQPDF_FormField* field) {
        // A signature field without a value is still unsigned and does not count.
        return field->FormFieldGetPublicType() == pdf::FieldType::Signature && field->GetDict().KeyExist("V");
      });
}

// Pages that are being edited can't be written while a field is in use, and a signature would not hold.
std::optional<base::Bytes> ScriptedHost::WriteDocument() {
  CPDFSDK_FormFillDoc& document = environment_->EnvGetSDKDocument();
  bool can_write = !IsSigned();
  // The callback can't stop the iteration, so can_write is combined with each view and stays false
  // once it is. A view without a PDF page is no obstacle.
  document.ForEachPageView([&](CPDFSDK_ViewPage& view) {
    const CJXQPDF_Page* const page = view.PageViewGetPDFPage();
    can_write = can_write && (!page || page->edited_kinds == 0);
  });
  if (!can_write) return std::nullopt;
  // These steps come after the checks, so that a refused request does not reach them, and before
  // the writing, so that the file has their results.
  StoreForm();
  pdf::AddedFonts::Of(document_).Refresh();
  CJXQ_MemoryStream file;
  // The qualifier is needed: within the class, the plain name means this method, which takes no
  // arguments.
  if (!host::WriteDocument(document_, file)) return std::nullopt;
  return file.DetachBuffer();
}

void ScriptedHost::Print(const pdf::PrintJob&) {
  Tell({.what = "print"});
  // This calls the overload without a job, not itself.
  Print();
}

void ScriptedHost::SendMail(const pdf::MailRequest& mail) {
  HostCall call{.what = "mail", .text = mail.to};
  if (!mail.data.empty()) call.data = mail.data;
  Tell(std::move(call));
}

// ---- The user ----

std::optional<std::u16string> ScriptedHost::TakeAnswer() {
  // Null means that no answer is queued, which callers can tell from a queued empty one.
  if (answers.empty()) return std::nullopt;
  std::u16string answer = std::move(answers.front());
  answers.pop_front();
  return answer;
}

void ScriptedHost::Beep(int) { Tell({.what = "beep"}); }

int ScriptedHost::Alert(std::u16string_view message, std::u16string_view, pdf::MessageButtons buttons,
                        pdf::MessageIcon) {
  using enum pdf::MessageAnswer;
  constexpr std::pair<std::u16string_view, pdf::MessageAnswer> kAnswers[] = {
      {u"OK", Ok}, {u"Cancel", Cancel}, {u"No", No}, {u"Yes", Yes}};
  Tell({.what = "message", .text = std::u16string(message)});
  // An answer is taken only if it names a button. With "Yes" and "Anna" queued, a message takes
  // "Yes" and leaves "Anna" to the next Ask; with "Anna" in front, it takes nothing and falls
  // through to the default.
  for (const auto& [name, number] : kAnswers) {  // other answers are for questions
    if (answers.empty() || answers.front() != name) continue;
    TakeAnswer();
    return static_cast<int>(number);
  }
  const bool is_question =
      buttons == pdf::MessageButtons::YesNo || buttons == pdf::MessageButtons::YesNoCancel;
  return static_cast<int>(is_question ? Yes : Ok);
}

std::u16string ScriptedHost::Ask(const pdf::Question& question) {
  Tell({.what = "question", .text = std::u16string(question.text)});
  return TakeAnswer().value_or(u"");
}

void ScriptedHost::OnValueRefused(const pdf::RefusedValue& value) {
  std::u16string expected = value.date_format;
  if (value.kind == pdf::RefusedValue::Kind::Range) expected = value.least + u" to " + value.most;
  Tell({.what = "refused value", .text = expected});
}

void ScriptedHost::ShowScriptMenu(const std::vector<std::u16string>& items) {
  HostCall call{.what = "menu"};
  for (const std::u16string& item : items) call.items.push_back({.label = item});
  Tell(std::move(call));
}

std::vector<std::u16string> ScriptedHost::ChooseFiles(const pdf::FileDialog& dialog) {
  Tell({.what = "file dialog", .text = std::u16string(dialog.title)});
  // Without a queued answer the list is empty, as if the dialog had been cancelled.
  const std::optional<std::u16string> path = TakeAnswer();
  return path ? std::vector{*path} : std::vector<std::u16string>();
}

// ---- Time ----

std::optional<int> ScriptedHost::SetTimer(int milliseconds, std::function<void()> on_tick) {
  // With a period of 0, due would not advance and the loop in Wait would not end.
  const int period = std::max(milliseconds, 1);
  timers_[++last_timer_] = {.period = period, .due = waited_ + period, .on_tick = std::move(on_tick)};
  return last_timer_;
}

// Time is simulated, nothing sleeps. A timer of 30 set at time 0 ticks at 30, 60 and 90 during
// Wait(100); its next tick is due at 120, so a further Wait(20) runs it once more.
void ScriptedHost::Wait(int milliseconds) {
  const pdf::EventScope waiting;  // the scripts of all timers share their time
  const int64_t end = waited_ + milliseconds;
  while (!timers_.empty()) {
    // The earliest timer is searched anew in each round, because a tick may set or end timers. One
    // that is set during a tick counts from that tick and can still run within this wait.
    const auto next = std::ranges::min_element(
        timers_, {}, [](const std::pair<const int, Timer>& timer) { return timer.second.due; });
    if (next->second.due > end) break;
    waited_ = next->second.due;
    // The next due time is set and the function copied before the call, as next may no longer be
    // valid after it.
    next->second.due += next->second.period;
    const std::function<void()> on_tick = next->second.on_tick;  // which may end the timer
    const Event event(*this);
    on_tick();
  }
  waited_ = end;
}

}  // namespace host
