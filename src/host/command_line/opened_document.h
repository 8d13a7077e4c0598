#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "host/command_line/arguments.h"
#include "pdf/core/objects/fwd.h"

class CJXQPDF_Parser;
class CJXQ_CRTFileStream;

namespace host {

// Pages counted from 0, the last one included.
struct PageRange {
  int first, last;
};

// The document that a verb works on. It heeds "--password-file F" and "--certificate P12" where the verb
// declares them, and asks the terminal for a password that is needed and not given. Whatever goes wrong is
// a Failure that names the file.
class OpenedDocument {
 public:
  OpenedDocument(const std::string& path, const Arguments& arguments);
  ~OpenedDocument();

  CJXQPDF_Document& Document() const;
  const CJXQPDF_Parser& Parser() const { return *parser_; }

  // The index, from 0, of the page that a PAGE operand names; Document().GetPage gives a dictionary for it.
  int PageIndex(std::string_view operand) const;
  // The same for PAGE[-LAST], with dictionaries for the first and the last.
  PageRange Pages(std::string_view operand) const;
  // The same among so many pages, which the file need not have.
  PageRange Pages(std::string_view operand, int page_count) const;
  void FailIfLost(int page_index) const;

  // Must be called before the document is saved as `output`: throws a Failure if that is its own path, where
  // another program has put a new file since.
  void FailIfReplaced(const std::string& output) const;

  // Must be called when all is printed or written: throws a Failure if a limit on hostile files has left part
  // of these pages, counted from 0, out of it.
  void FailIfIncomplete(std::span<const int> incomplete_pages) const;

 private:
  int IndexOf(std::string_view number, std::string_view what, int page_count) const;

  std::string path_;
  std::shared_ptr<CJXQ_CRTFileStream> file_;
  std::unique_ptr<CJXQPDF_Parser> parser_;
};

// Says why a file was not opened; `error` is the errno of the attempt.
Failure CannotOpen(const std::string& path, int error);

// For files that are read by others, who would not say what is wrong: a missing certificate is none that
// does not fit, and a folder is no empty file.
void FailIfUnreadable(const std::string& path);

// All of a file that is read into memory: events, values, a picture for the clipboard. A Failure says why it
// can't be read, or that it is too long, as a device that never ends.
std::string ReadWholeFile(const std::string& path);

// The password comes from "--password-file F", else from the terminal; nothing without either.
std::optional<std::string> ObtainPassword(const std::string& path, const Arguments& arguments);

}  // namespace host
