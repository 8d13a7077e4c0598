#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pdf/page/content/content_session.h"
#include "pdf/page/content/interpreter.h"
#include "pdf/page/form.h"

// Fills the object list of a page or form: gathers the content and runs the interpreter over it. A page is
// parsed in steps of one stream or a hundred objects, a form in one go.
class CJXQPDF_ContentParser {
 public:
  enum class Status : uint8_t { Ready = 0, ToBeContinued = 1, Done = 2 };

  // Neither does any work yet. What `setup` points to must live until Continue returns.
  void StartPage(CJXQPDF_Page& page, const CJXQPDF_ContentParseOptions& options);
  void StartForm(CJXQPDF_Form& form, const pdf::FormParseSetup& setup);
  void Continue(IJXQ_Pause* pause);

  Status GetStatus() const { return status_; }
  // Returns whether the list stands for all of the content, so that it may be written back.
  bool IsCompletelyParsed() const { return completely_parsed_; }
  // Returns whether a limit on hostile content has cut anything off, here or in a form within.
  bool HasLostContent() { return Session().HasLostContent(); }

 private:
  pdf::ContentSession& Session();
  // Both answer whether there is more to do.
  bool GatherNextStream();
  bool ParsePageStep();
  void ParseForm();
  void Finish();

  Status status_ = Status::Ready;
  CJXQPDF_PageObjects* owner_ = nullptr;
  CJXQPDF_ContentParseOptions options_;
  std::optional<pdf::ContentSession> own_session_;
  std::optional<CJXQPDF_ContentInterpreter> interpreter_;
  bool completely_parsed_ = true;

  CJXQPDF_Form* form_ = nullptr;  // the owner, if that is one
  pdf::FormParseSetup form_setup_;

  size_t next_stream_ = 0;
  std::string joined_streams_;
  std::string_view content_;
};
