#include "pdf/sdk/xfa_application.h"

#include <map>
#include <utility>

#include "pdf/sdk/form_environment.h"

using pdf::OutsideAccess;
using pdf::XfaRuntimeState;

namespace {

constexpr size_t kLongestResponse = 1023;

thread_local std::weak_ptr<pdf::FormEnvironment> environment_in_turn;

class CXFA_FWLAdapterTimerMgr final : public IFWL_AdapterTimerMgr {
 public:
  explicit CXFA_FWLAdapterTimerMgr(std::weak_ptr<pdf::FormHost> host) : host_(std::move(host)) {}

  ~CXFA_FWLAdapterTimerMgr() override {
    while (!running_.empty()) {
      const int timer = running_.begin()->first;
      if (!Stop(timer)) running_.erase(timer);
    }
  }

  std::optional<int> Start(int milliseconds, std::function<void()> on_tick) override {
    const auto host = host_.lock();
    if (!host) return std::nullopt;
    running_[++last_] = host->SetTimer(milliseconds, std::move(on_tick));
    return last_;
  }

  bool Stop(int timer) override {
    const auto host = host_.lock();
    if (!host) return false;
    const auto running = running_.extract(timer);
    if (running && running.mapped()) host->KillTimer(*running.mapped());
    return true;
  }

 private:
  std::weak_ptr<pdf::FormHost> host_;
  std::map<int, std::optional<int>, std::greater<>> running_;  // the host's numbers, if it has any
  int last_ = 0;
};

template <class Enum>
Enum ValueOr(int number, Enum first, Enum last, Enum fallback) {
  return number >= static_cast<int>(first) && number <= static_cast<int>(last) ? Enum{number} : fallback;
}

}  // namespace

CPDFXFA_App& GetXFAApp() {
  static CPDFXFA_App app;
  return app;
}

XfaRuntimeState CPDFXFA_App::CheckXFARuntime() const {
  if (!engine_) return XfaRuntimeState::NoEngine;
  switch (engine_->InitJSEngine()) {
    case pdf::ScriptEngineState::Ready:
      return XfaRuntimeState::Ready;
    case pdf::ScriptEngineState::Refused:
      return XfaRuntimeState::ScriptingRefused;
    case pdf::ScriptEngineState::Unavailable:
      break;
  }
  return XfaRuntimeState::ScriptingUnavailable;
}

bool CPDFXFA_App::AddEnvironment(const std::shared_ptr<pdf::FormEnvironment>& environment) {
  if (!environment) return false;
  const std::scoped_lock lock(mutex_);
  std::erase_if(environments_, [](const auto& watched) { return watched.expired(); });
  environments_.push_back(environment);
  return true;
}

bool CPDFXFA_App::RemoveEnvironment(const pdf::FormEnvironment* environment) {
  if (!environment) return false;
  const std::scoped_lock lock(mutex_);
  return std::erase_if(environments_,
                       [&](const auto& watched) { return watched.lock().get() == environment; }) > 0;
}

// A dialog may let the user work in another document, whose turn then lies within this one.
std::shared_ptr<void> CPDFXFA_App::TakeTurn(const std::weak_ptr<pdf::FormEnvironment>& environment) {
  const auto before = std::exchange(environment_in_turn, environment);
  return {nullptr, [before](void*) { environment_in_turn = before; }};
}

// Keeps its environment alive: a dialog may run long, and close documents.
std::shared_ptr<pdf::FormHost> CPDFXFA_App::CurrentHost() const {
  if (const auto environment = environment_in_turn.lock()) return {environment, &environment->GetHost()};
  const std::scoped_lock lock(mutex_);
  for (const auto& watched : environments_) {
    if (const auto environment = watched.lock()) return {environment, &environment->GetHost()};
  }
  return nullptr;
}

void CPDFXFA_App::SetAppType(std::u16string_view type) {
  const std::scoped_lock lock(mutex_);
  type_ = type;
}

std::u16string CPDFXFA_App::GetAppType() const {
  const std::scoped_lock lock(mutex_);
  return type_;
}

std::u16string CPDFXFA_App::GetAppName() const {
  const auto host = CurrentHost();
  const std::u16string name = host ? host->GetAppName() : std::u16string();
  return name.empty() ? u"Acrobat" : name;  // for which forms test
}

std::u16string CPDFXFA_App::GetLanguage() const {
  const auto host = CurrentHost();
  return host ? host->GetLanguage() : u"";
}

std::u16string CPDFXFA_App::GetPlatform() const {
  const auto host = CurrentHost();
  return host ? host->GetPlatform() : u"";
}

void CPDFXFA_App::Beep(int type) {
  if (const auto host = CurrentHost()) host->Beep(type);
}

void CPDFXFA_App::SetCursor(int cursor) {
  if (const auto host = CurrentHost()) host->SetCursor(cursor);
}

std::optional<pdf::MessageAnswer> CPDFXFA_App::MessageBox(std::u16string_view message,
                                                          std::u16string_view title, int icon, int buttons) {
  using pdf::MessageAnswer, pdf::MessageButtons, pdf::MessageIcon;
  const auto host = CurrentHost();
  if (!host) return std::nullopt;
  const int answer = host->Alert(
      message, title, ValueOr(buttons, MessageButtons::Ok, MessageButtons::YesNoCancel, MessageButtons::Ok),
      ValueOr(icon, MessageIcon::Error, MessageIcon::Status, MessageIcon::Error));
  return ValueOr(answer, MessageAnswer::Ok, MessageAnswer::No, MessageAnswer::Yes);
}

std::u16string CPDFXFA_App::Response(const pdf::Question& question) {
  const auto host = CurrentHost();
  return host ? host->Ask(question).substr(0, kLongestResponse) : u"";
}

std::vector<std::u16string> CPDFXFA_App::ShowFileDialog(const pdf::FileDialog& dialog) {
  const auto host = CurrentHost();
  return host ? host->ChooseFiles(dialog) : std::vector<std::u16string>();
}

std::shared_ptr<IJXQ_FileRead> CPDFXFA_App::DownloadURL(std::u16string_view url) {
  const auto host = CurrentHost();
  if (!host || !host->Permits(OutsideAccess::Download, url)) return nullptr;
  std::optional<HostFileHandler> file = host->Download(url);
  return file ? std::make_shared<CPDFSDK_FileStream>(std::move(*file)) : nullptr;
}

std::optional<std::u16string> CPDFXFA_App::PostRequestURL(const pdf::WebRequest& request) {
  const auto host = CurrentHost();
  if (!host || !host->Permits(OutsideAccess::Post, request.url)) return std::nullopt;
  return host->Post(request);
}

bool CPDFXFA_App::PutRequestURL(const pdf::WebRequest& request) {
  const auto host = CurrentHost();
  return host && host->Permits(OutsideAccess::Upload, request.url) && host->Put(request);
}

std::unique_ptr<IFWL_AdapterTimerMgr> CPDFXFA_App::NewAdapterTimerMgr() {
  const auto host = CurrentHost();
  return host ? std::make_unique<CXFA_FWLAdapterTimerMgr>(host) : nullptr;
}
