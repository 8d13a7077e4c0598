#pragma once

// What an XFA engine asks of the document that holds its form, and of the application.

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "base/wide_string.h"
#include "pdf/sdk/form_environment.h"
#include "pdf/sdk/form_host.h"
#include "pdf/sdk/xfa_engine.h"
#include "pdf/sdk/xfa_export.h"

namespace pdf {

enum class WidgetEvent { Added = 2, Removed = 3 };

struct PopupRequest {
  float min_height = 0, max_height = 0;
  XfaRect anchor;  // on the page
  XfaRect popup;   // from the anchor's corner
};

}  // namespace pdf

class IXFA_DocProvider {
 public:
  virtual ~IXFA_DocProvider() = default;

  // Until the returned object goes, messages and questions come up in the window of this document.
  virtual std::shared_ptr<void> TakeTurn() { return nullptr; }

  virtual void MarkDocumentChanged() = 0;
  virtual bool IsDocumentChanged() const = 0;

  virtual void RepaintViewRect(const IXFA_PageView& view, const pdf::XfaRect& rect) = 0;
  virtual void RepaintWidget(const IXFA_Widget& widget) = 0;
  virtual void ShowCaret(const IXFA_Widget& widget, bool visible, const pdf::XfaRect& anchor) = 0;
  // The popup, moved to the roomier side of its anchor; nothing if neither has room.
  virtual std::optional<pdf::XfaRect> PlacePopup(const IXFA_Widget& widget,
                                                 const pdf::PopupRequest& request) = 0;
  // One of the widget's menu items; 0 for no choice.
  virtual unsigned ShowWidgetMenu(IXFA_Widget& widget, CJXQ_PointF point) = 0;
  virtual pdf::UndoRecorder* GetUndoRecorder() const = 0;  // null if changes cannot be undone
  virtual std::u16string GetClipboardText() const = 0;
  virtual bool SetClipboardText(std::u16string_view text) = 0;  // false if nobody takes it
  // Shows the choices below a drop-down list. Returns the index of what the user has chosen; nothing for no
  // choice.
  virtual std::optional<int> ShowChoices(const IXFA_Widget& widget,
                                         std::span<const CJXQ_WideString> labels) = 0;
  virtual bool FocusWidget(IXFA_Widget* widget) = 0;
  virtual bool FocusPdfField(std::u16string_view full_name) = 0;

  // The PDF field over one of the form's has another value now: that which is saved, and its text.
  virtual void SetPdfField(std::u16string_view full_name, std::u16string_view value,
                           std::u16string_view shown) = 0;
  // A script has opened, locked, shown or hidden the form's field. `mark` chooses one of a group, by what it
  // stands for.
  virtual void SetPdfFieldUse(std::u16string_view full_name, std::u16string_view mark, pdf::FieldUse use) = 0;

  virtual void OnPageViewEvent(IXFA_PageView& view, pdf::PageViewEvent event) = 0;
  // `former_view` is where an added widget has moved from, or null.
  virtual void OnWidgetEvent(IXFA_Widget& widget, pdf::WidgetEvent event,
                             const IXFA_PageView* former_view) = 0;

  virtual int GetProviderPageCount() const = 0;
  virtual int GetCurrentPageIndex() const = 0;
  virtual void GoToPage(int index) = 0;

  virtual bool AreCalculationsOn() const = 0;
  virtual void SetCalculationsOn(bool calculates) = 0;
  virtual bool AreValidationsOn() const = 0;
  virtual void SetValidationsOn(bool validates) = 0;
  virtual uint32_t GetFieldHighlightColor() const = 0;

  virtual std::u16string GetDocumentTitle() const = 0;
  virtual void SetDocumentTitle(std::u16string_view title) = 0;

  virtual bool ExportFormData(std::u16string_view path, bool as_xdp) = 0;  // whether a file was written
  virtual bool SubmitXFAData(const pdf::XfaSubmission& submission) = 0;
  virtual void OpenURL(std::u16string_view url, bool append) = 0;
  virtual void PrintPages(const pdf::PrintJob& job) = 0;

  virtual bool AccessGlobalProperty(std::string_view name, pdf::ScriptValue& value) = 0;
  virtual bool SetGlobalProperty(std::string_view name, const pdf::ScriptValue& value) = 0;

  // ---- Offered to any engine; the one in src/xfa does without ----
  // Makes the nearest page that exists the current one, and returns its index.
  virtual int ClampPageIndex(int index) = 0;
  virtual std::u16string GetDocumentURL() const = 0;
  virtual std::shared_ptr<IJXQ_FileRead> OpenReadStream(std::u16string_view path) = 0;
};

class IFWL_AdapterTimerMgr {
 public:
  virtual ~IFWL_AdapterTimerMgr() = default;
  // Returns a number for the timer, which no other one gets. Where the host keeps no time, the timer never
  // fires. Timers end with their manager at the latest.
  virtual std::optional<int> Start(int milliseconds, std::function<void()> on_tick) = 0;
  // Returns true also for a timer that has been stopped already.
  virtual bool Stop(int timer) = 0;
};

class IXFA_AppProvider {
 public:
  virtual ~IXFA_AppProvider() = default;

  virtual void SetAppType(std::u16string_view type) = 0;
  virtual std::u16string GetAppType() const = 0;
  virtual std::u16string GetAppName() const = 0;
  virtual std::u16string GetLanguage() const = 0;
  virtual std::u16string GetPlatform() const = 0;
  virtual std::u16string_view GetVariation() const = 0;
  virtual std::u16string_view GetVersion() const = 0;
  virtual std::u16string_view GetHostVersion() const = 0;
  // A format for printf, in ASCII; empty for an unknown id.
  virtual std::string_view LoadString(int id) const = 0;

  virtual void Beep(int type) = 0;
  virtual void SetCursor(int cursor) = 0;
  // The numbers are a script's: those of MessageIcon and MessageButtons, or anything. Nothing without a host.
  virtual std::optional<pdf::MessageAnswer> MessageBox(std::u16string_view message, std::u16string_view title,
                                                       int icon, int buttons) = 0;
  virtual std::u16string Response(const pdf::Question& question) = 0;
  virtual std::vector<std::u16string> ShowFileDialog(const pdf::FileDialog& dialog) = 0;

  virtual std::shared_ptr<IJXQ_FileRead> DownloadURL(std::u16string_view url) = 0;
  virtual std::optional<std::u16string> PostRequestURL(const pdf::WebRequest& request) = 0;
  virtual bool PutRequestURL(const pdf::WebRequest& request) = 0;

  virtual std::unique_ptr<IFWL_AdapterTimerMgr> NewAdapterTimerMgr() = 0;
};
