#pragma once

// What forms ask of the application that shows them. This class itself is an application without a user.

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "base/geometry.h"
#include "pdf/core/navigation/destinations.h"
#include "pdf/interaction/host_entries.h"
#include "pdf/interaction/script_host.h"
#include "pdf/sdk/fwd.h"
#include "pdf/sdk/host_file.h"

namespace pdf {

// How a document may reach beyond itself.
enum class OutsideAccess { OpenUrl, ReadFile, Download, Post, Upload, Launch, Mail, Print };

enum class NewWindow { No = 0, Yes = 1, AsUserPrefers = 2 };

enum class PageViewEvent { Added = 1, Removed = 3 };

enum class MessageIcon { Error = 0, Warning = 1, Question = 2, Status = 3 };
enum class MessageButtons { Ok = 0, OkCancel = 1, YesNo = 2, YesNoCancel = 3 };
enum class MessageAnswer { Ok = 1, Cancel = 2, No = 3, Yes = 4 };

struct Question {
  std::u16string_view text{}, title{}, default_answer{}, label{};
  bool is_password = false;
};

// Why a script has refused what was typed. Empty texts do not apply.
struct RefusedValue {
  enum class Kind { Number = 0, Date = 1, FormattedNumber = 2, Percentage = 3, Range = 4 };
  Kind kind = Kind::Number;
  std::u16string date_format = {};
  std::u16string least = {}, most = {};
};

struct WebRequest {
  std::u16string_view url{}, data{}, content_type{}, encoding{}, header{};
};

struct FileDialog {
  std::u16string_view title, filter;
  bool opens = true;  // else it saves
};

struct PrintJob {
  int first_page = 0, last_page = 0;
  bool shows_dialog = false, can_cancel = false, shrinks_to_fit = false;
  bool as_image = false, in_reverse = false, with_annotations = false;
};

struct MailRequest {
  bool shows_dialog = true;
  std::u16string to, cc, bcc, subject, message;
  std::string data = {};  // the form as FDF, or nothing
};

class FormHost : public HostEntries {
 public:
  void OnUsage(UsageEvent usage) override;  // goes to the thread's sink, if there is one; see usage_sink.h

  // This is asked before every access, with its target, which the user must be shown.
  virtual bool Permits(OutsideAccess, std::u16string_view /*target*/) { return false; }
  virtual void OpenUrl(std::u16string_view /*url*/, bool /*append*/) {}
  virtual std::optional<HostFileHandler> OpenFile(std::u16string_view /*path*/) { return {}; }
  // Opens an empty file for writing. Only asked for a path that the user has chosen.
  virtual std::optional<HostFileHandler> CreateFile(std::u16string_view /*path*/) { return {}; }
  virtual std::optional<HostFileHandler> Download(std::u16string_view /*url*/) { return {}; }
  virtual std::u16string Post(const WebRequest&) { return {}; }
  virtual bool Put(const WebRequest&) { return false; }

  virtual std::u16string GetAppName() { return {}; }
  virtual std::u16string GetLanguage() { return {}; }
  virtual std::u16string GetPlatform() { return {}; }
  virtual std::u16string GetDocumentUrl() { return {}; }

  virtual void Beep(int /*type*/) {}
  // Returns the number of a MessageAnswer.
  virtual int Alert(std::u16string_view /*message*/, std::u16string_view /*title*/, MessageButtons,
                    MessageIcon) {
    return 0;
  }
  virtual std::u16string Ask(const Question&) { return {}; }
  virtual void OnValueRefused(const RefusedValue&) {}
  virtual void ShowScriptMenu(const std::vector<std::u16string>& /*items*/) {}
  virtual std::vector<std::u16string> ChooseFiles(const FileDialog&) { return {}; }
  virtual void Print(const PrintJob&) {}
  virtual void SendMail(const MailRequest&) {}

  // Actions of links, bookmarks and fields. What leads outside is only called once it is permitted.
  virtual void ExecuteNamedAction(std::string_view /*name*/) {}
  virtual void OpenUri(std::string_view /*uri*/) {}
  virtual void LaunchFile(std::u16string_view /*path*/, NewWindow) {}
  // The parameters are those of the mode (ISO 32000-1, table 151). What is NaN stays as it is in the window,
  // and so does the zoom if it is 0.
  virtual void GoToDestination(int /*page_index*/, ZoomMode, std::span<const float> /*parameters*/) {}
  virtual void SubmitForm(base::ByteSpan /*data*/, std::u16string_view /*url*/) {}
  // Returns the document as a PDF file, with all that the user has entered, to be sent. Nothing if that can't
  // be had while a form is in use.
  virtual std::optional<base::Bytes> WriteDocument() { return {}; }
  virtual std::u16string GetDocumentPath() { return {}; }

  // Returns null if documents get no scripts.
  virtual std::unique_ptr<ScriptRuntime> MakeScriptRuntime(FormEnvironment&) { return nullptr; }

  // The pages of a dynamic form.
  virtual int GetCurrentPageIndex() { return -1; }
  virtual void SetCurrentPageIndex(int /*index*/) {}
  virtual void GoToPage(int /*index*/) {}
  virtual void OnPageViewEvent(int /*index*/, PageViewEvent) {}
  virtual CJXQ_FloatRect GetPageViewRect(CPDFXFA_Page&) { return {}; }  // the part that can be seen
  virtual void Repaint(CPDFXFA_Page&, const CJXQ_FloatRect&) {}
  virtual void ShowCaret(CPDFXFA_Page&, bool /*visible*/, const CJXQ_FloatRect&) {}
  virtual bool ShowMenu(CPDFXFA_Page&, IXFA_Widget&, unsigned /*items*/, CJXQ_PointF) { return false; }
};

}  // namespace pdf
