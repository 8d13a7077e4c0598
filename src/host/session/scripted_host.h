#pragma once

// An application without a window: a program or a test plays its user. Menus, the clipboard and the clock
// answer what they were told to.
//
//   host::ScriptedHost host(document);
//   host.Click(0, {100, 700});
//   host.Type(u"Zebu");
//   host.Press(pdf::key::kTab);
//   host.Commit();

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "graphics/bitmap/bitmap.h"
#include "host/file_writer.h"
#include "host/session/undo_stack.h"
#include "pdf/edit/text_format.h"
#include "pdf/interaction/event_scope.h"
#include "pdf/page/page.h"
#include "pdf/sdk/environment.h"

namespace xfa {
class FormDocument;
class ReadForm;
}  // namespace xfa

namespace host {

class TextTool;
struct Stamps;

// Something that the engine has asked of the application, or told it. What does not apply is empty.
struct HostCall {
  std::string_view what;
  int page = -1;  // from 0
  std::optional<CJXQ_FloatRect> box = {};
  std::optional<std::u16string> text = {};
  std::optional<std::string> html = {};  // that was copied
  std::optional<std::string> data = {};  // of a form that is sent
  std::optional<std::string> file = {};  // the whole document, if it is sent
  std::vector<pdf::MenuItem> items = {};
};

struct FindRequest {
  std::u16string text;
  bool match_case = false, whole_words = false;
  std::optional<std::u16string> replacement = {};
};

// Pages count from 0, points are in their coordinates.
class ScriptedHost final : public pdf::FormHost {
 public:
  using Flags = pdf::EventFlags;

  // The document must outlive the host.
  explicit ScriptedHost(CJXQPDF_Document& document, std::function<void(const HostCall&)> listener = {});
  ~ScriptedHost() override;

  // Makes what runs the document's scripts, if anybody shall. It must be set before anything happens to the
  // document.
  std::function<std::unique_ptr<pdf::ScriptRuntime>(pdf::FormEnvironment&)> make_scripts;

  // Writes pictures for the clipboard, if anybody can: a PNG file in Base64.
  std::function<std::string(const CJXQ_DIBitmap&)> write_png;

  // Hears of each area at once. The listener is told one for a page and event, around them all.
  std::function<void(int page, const CJXQ_FloatRect& area)> on_repaint;

  CPDFDoc_Environment& GetEnvironment() const { return *environment_; }
  const std::shared_ptr<CPDFDoc_Environment>& ShareEnvironment() const { return environment_; }
  // Runs what the document wants done when it is opened.
  void OpenDocument();
  // The document's XFA form, with its scripts if any run here; null without one that can be read. A form that
  // lays out its own pages is open from OpenDocument on, and those are then the document's pages.
  xfa::ReadForm* OpenForm();
  bool HasFormPages() const;  // whether it does
  // A program, not the user, gives a PDF field its value, in `fill`. An XFA form below it may put that right
  // at once, but not throw it away, and not change it later.
  void FillField(std::u16string_view full_name, const std::function<void()>& fill);
  int CountPages() const;
  CPDFSDK_ViewPage& OpenPage(int index);

  // Saves the document as it now stands, open pages and all. What is being typed is committed first, and an
  // XFA form gets the values that its user and its scripts have set since OpenDocument.
  SavingResult Save(const std::string& path);
  bool IsSigned() const;  // no signature holds in the saved file
  // Runs what the document wants done when it is printed. Nobody prints it.
  void Print();

  // ---- The user ----
  enum class Button { Left, Right };
  void Click(int page, CJXQ_PointF at, Flags flags = 0, int times = 1, Button button = Button::Left);
  void Drag(int page, CJXQ_PointF from, CJXQ_PointF to, Flags flags = 0);
  void TurnWheel(int page, CJXQ_PointF at, int delta);
  // A key sends its character too, as keyboards do. See pdf/form/controls/keys.h.
  void Press(int key, Flags flags = 0);
  void Type(std::u16string_view text);
  void Compose(std::u16string_view text, int caret);  // with an input method
  void Commit();                                      // leaves the field or text
  bool Undo();
  bool Redo();
  bool CanUndo() const { return undo_.CanUndo(); }
  bool CanRedo() const { return undo_.CanRedo(); }
  void ClosePage(int index);
  bool FollowBookmark(std::u16string_view title);  // false if there is none
  void Wait(int milliseconds);                     // while timers run

  // ---- The text of pages ----
  void ChooseTextTool();  // clicks and keys then go to the text
  // The next click or drag makes a note: 1 a text box, 2 a callout, 3 text on the bare page. Notes may fill
  // in the blanks of a printed form.
  void ChooseNoteTool(int tool, bool fill_in = false);
  // Clicks and drags then draw on the page; the tools are those of pdf::ShapeTool.
  void ChooseDrawingTool(int tool);
  // Formats the text that is selected, with whichever tool. False if none is, or if it may not be changed.
  bool SetTextFormat(const CJXQPDF_SectionTextFormat& format);
  // Opens every text box of a page and writes it back.
  void RewriteText(int page);
  // See TextTool::Find. All replacements are one step of undo.
  std::vector<std::vector<CJXQ_FloatRect>> FindText(int page, const FindRequest& request);

  // Watermarks and the like.
  Stamps& GetStamps();

  struct Place {
    int page;
    CJXQ_PointF centre;
  };
  // Finds the place of a field's nth widget; nothing if there is none.
  std::optional<Place> FindField(std::u16string_view full_name, int nth = 0);

  const CJXQPDF_Dictionary* FindWidget(std::u16string_view full_name, int nth) const;

  // Returns what the window shows. Empty if it is too large.
  CJXQ_DIBitmap Draw(int page, float scale);

  std::deque<std::u16string> menu_choices;  // labels, with or without "&"; each answers one menu
  // What the user answers to questions and messages, such as "Yes", and the files that they choose. Without
  // an answer messages are agreed to, and all else is cancelled.
  std::deque<std::u16string> answers;
  std::set<std::u16string, std::less<>> permitted;  // the addresses and files that documents may reach
  std::u16string document_path;
  pdf::SpellChecker* spell_checker = nullptr;  // null: nobody checks
  std::u16string clipboard;
  std::map<std::string, std::string> clipboard_formats;  // "HTML Format" and the like
  pdf::LocalTime now;                                    // year 0: the computer's clock

 private:
  // Stands around each event. Repaints are told once, when it has ended.
  class Event {
   public:
    explicit Event(ScriptedHost& host) : host_(host) {}
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;
    ~Event();

   private:
    ScriptedHost& host_;
    const pdf::EventScope scope_;
  };

  TextTool& GetTextTool();
  TextTool* ChosenTextTool();  // null while another tool is chosen
  CPDFSDK_ViewPage* KeyboardPage();
  void Tell(HostCall call) const;
  int IndexOf(const IJXQ_Page& page) const;
  xfa::FormDocument* GetFormDocument() const;  // null until the form is open
  CPDFSDK_ViewPage& OpenFormPage(int index);
  void FindHiddenObjects(CJXQPDF_Page& page);
  bool WriteEditedPages();
  void StoreForm();
  void ShowPage(int index);
  std::optional<std::u16string> TakeAnswer();
  CJXQ_PointF ToPage(int page, CJXQ_PointF at) const;  // those of a form count from the top

  void RepaintRect(IJXQ_Page& page, const CJXQ_FloatRect& area) override;
  void SetCursor(int cursor) override;
  pdf::LocalTime GetLocalTime() override { return now; }
  std::u16string GetDocumentPath() override { return document_path; }
  int ShowPopupMenu(const std::vector<pdf::MenuItem>& items, IJXQ_Page& page, CJXQ_PointF point) override;
  pdf::SpellChecker* GetSpellChecker() override { return spell_checker; }
  std::u16string GetClipboardText() override { return clipboard; }
  std::string GetPngAsBase64(const CJXQ_DIBitmap& picture) override {
    return write_png ? write_png(picture) : std::string();
  }
  bool SetClipboardText(std::u16string_view text) override { return SetClipboardData(text, {}); }
  std::string GetClipboardFormat(std::string_view name) override;
  bool SetClipboardData(std::u16string_view text, const std::map<std::string, std::string>& formats) override;
  pdf::UndoRecorder* GetUndoRecorder() override { return &undo_; }
  bool UndoLastStep() override { return undo_.Undo(); }
  bool RedoLastStep() override { return undo_.Redo(); }
  IJXQ_Page* GetShownPage(int index) override;
  IJXQ_Page* GetCurrentPage() override { return current_page_; }
  void SetCurrentPage(IJXQ_Page* page) override { current_page_ = page; }
  void OnFieldFocus(IJXQ_Page& page, const CJXQ_FloatRect& field) override;
  void OnFieldFocusLost() override;
  void OnCaretMoved(IJXQ_Page& page, const CJXQ_FloatRect& caret) override;
  void HostTextLacksRoom(int page_index) override;
  void HostNotifyUnsupported(pdf::UnsupportedEdit reason) override;
  void OnFieldValueChanged(int page_index, int annotation_index) override;
  std::unique_ptr<pdf::ScriptRuntime> MakeScriptRuntime(pdf::FormEnvironment& environment) override {
    return make_scripts ? make_scripts(environment) : nullptr;
  }
  int GetCurrentPageIndex() override { return current_page_ ? IndexOf(*current_page_) : 0; }
  void Repaint(CPDFXFA_Page& page, const CJXQ_FloatRect& area) override;
  void ShowCaret(CPDFXFA_Page& page, bool visible, const CJXQ_FloatRect& caret) override;

  // ---- In host_requests.cpp ----
  bool Permits(pdf::OutsideAccess access, std::u16string_view target) override;
  void ExecuteNamedAction(std::string_view name) override;
  void GoToDestination(int page_index, pdf::ZoomMode mode, std::span<const float> parameters) override;
  void GoToPage(int index) override { ShowPage(index); }
  void SetCurrentPageIndex(int index) override { ShowPage(index); }
  void OpenUri(std::string_view uri) override;
  void LaunchFile(std::u16string_view path, pdf::NewWindow window) override;
  void SubmitForm(base::ByteSpan data, std::u16string_view url) override;
  std::optional<base::Bytes> WriteDocument() override;
  void Print(const pdf::PrintJob& job) override;
  void SendMail(const pdf::MailRequest& mail) override;
  void Beep(int type) override;
  int Alert(std::u16string_view message, std::u16string_view title, pdf::MessageButtons buttons,
            pdf::MessageIcon icon) override;
  std::u16string Ask(const pdf::Question& question) override;
  void OnValueRefused(const pdf::RefusedValue& value) override;
  void ShowScriptMenu(const std::vector<std::u16string>& items) override;
  std::vector<std::u16string> ChooseFiles(const pdf::FileDialog& dialog) override;
  std::optional<int> SetTimer(int milliseconds, std::function<void()> on_tick) override;
  void KillTimer(int id) override { timers_.erase(id); }

  CJXQPDF_Document& document_;
  const std::function<void(const HostCall&)> listener_;
  UndoStack undo_;
  std::map<int, std::unique_ptr<CJXQPDF_Page>> pages_;
  std::map<int, std::shared_ptr<CPDFXFA_Page>> form_pages_;
  std::unique_ptr<CPDFXFA_Document> xfa_document_;  // null without an XFA form
  IJXQ_Page* current_page_ = nullptr;
  bool is_open_ = false;
  int cursor_ = 0;
  std::map<int, CJXQ_FloatRect> repaints_;  // of the present event, by page
  struct Timer {
    int period = 0;
    int64_t due = 0;
    std::function<void()> on_tick;
  };
  std::map<int, Timer> timers_;
  int last_timer_ = 0;
  int64_t waited_ = 0;  // milliseconds
  std::shared_ptr<CPDFDoc_Environment> environment_;
  std::unique_ptr<TextTool> text_tool_;
  std::unique_ptr<Stamps> stamps_;
};

}  // namespace host
