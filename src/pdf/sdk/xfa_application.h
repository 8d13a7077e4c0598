#pragma once

// The application as an XFA engine sees it, and the holder of that engine. Questions go to the host of the
// document whose events run, else to that of the oldest environment that still lives.

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "pdf/sdk/xfa_providers.h"

namespace pdf {

enum class XfaRuntimeState { Ready, NoEngine, ScriptingUnavailable, ScriptingRefused };

}  // namespace pdf

class CPDFXFA_App final : public IXFA_AppProvider {
 public:
  // Must be called before any document is opened.
  void SetXFAEngine(std::unique_ptr<IXFA_App> engine) { engine_ = std::move(engine); }
  IXFA_App* GetXFAEngine() const { return engine_.get(); }
  pdf::XfaRuntimeState CheckXFARuntime() const;
  // Whether the application wants XFA forms. Who opens a document for it asks here.
  void SetXFAEnabled(bool enabled) { enabled_ = enabled; }
  bool IsXFAEnabled() const { return enabled_; }

  // Environments are only watched. Both return whether they did anything.
  bool AddEnvironment(const std::shared_ptr<pdf::FormEnvironment>& environment);
  bool RemoveEnvironment(const pdf::FormEnvironment* environment);
  // Until the returned object goes, this thread's questions go to the host of this environment.
  std::shared_ptr<void> TakeTurn(const std::weak_ptr<pdf::FormEnvironment>& environment);

  void SetAppType(std::u16string_view type) override;
  std::u16string GetAppType() const override;
  std::u16string GetAppName() const override;
  std::u16string GetLanguage() const override;
  std::u16string GetPlatform() const override;
  std::u16string_view GetVariation() const override { return u"Full"; }
  std::u16string_view GetVersion() const override { return u"11"; }
  std::u16string_view GetHostVersion() const override { return u"7.0"; }
  std::string_view LoadString(int id) const override;  // in xfa_messages.cpp
  void Beep(int type) override;
  void SetCursor(int cursor) override;
  std::optional<pdf::MessageAnswer> MessageBox(std::u16string_view message, std::u16string_view title,
                                               int icon, int buttons) override;
  std::u16string Response(const pdf::Question& question) override;
  std::vector<std::u16string> ShowFileDialog(const pdf::FileDialog& dialog) override;
  std::shared_ptr<IJXQ_FileRead> DownloadURL(std::u16string_view url) override;
  std::optional<std::u16string> PostRequestURL(const pdf::WebRequest& request) override;
  bool PutRequestURL(const pdf::WebRequest& request) override;
  std::unique_ptr<IFWL_AdapterTimerMgr> NewAdapterTimerMgr() override;

 private:
  std::shared_ptr<pdf::FormHost> CurrentHost() const;

  mutable std::mutex mutex_;  // of the environments and the type
  std::vector<std::weak_ptr<pdf::FormEnvironment>> environments_;
  std::u16string type_ = u"Exchange";
  std::unique_ptr<IXFA_App> engine_;
  std::atomic<bool> enabled_ = true;
};

// The one of this process.
CPDFXFA_App& GetXFAApp();
