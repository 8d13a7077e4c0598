/*
 * Opens the PDF that a verb works on and turns its page operands into indexes from 0. The
 * constructor puts the credentials into the parser and parses; if a password could help and no
 * password file was named, it asks the terminal and parses once more. Any result but success is
 * thrown as a Failure, so an object that exists has a parsed document. The free functions at the
 * end read other files and passwords for verbs, and share the store of password files with the
 * constructor.
 */
#include "host/command_line/opened_document.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>

#include "base/file_stream.h"
#include "host/command_line/password_prompt.h"
#include "pdf/core/file/file_parser.h"
#include "pdf/core/objects/document.h"

namespace host {
namespace {

using pdf::ParseStatus;

// The first line. Read once and as a stream, since it may be a pipe that has to serve several documents.
const std::string& ReadPasswordFile(const std::string& path) {
  constexpr size_t kLongestPassword = 1024;
  // Lives as long as the process and is keyed by the path as it was written, so a second document
  // gets the password without a second read of the pipe.
  static std::map<std::string, std::string> known;
  if (const auto found = known.find(path); found != known.end()) return found->second;
  std::FILE* const file = std::fopen(path.c_str(), "rb");
  if (!file) throw Failure(path + ": cannot read the password: " + std::strerror(errno));
  std::string password;
  // The length is tested before a byte is fetched, so reading stops at 1024 bytes without taking
  // one more from the stream.
  for (int byte; password.size() < kLongestPassword && (byte = std::fgetc(file)) != EOF && byte != '\n';) {
    password += static_cast<char>(byte);
  }
  // Saved before fclose, which may set errno anew.
  const int error = std::ferror(file) ? errno : 0;  // a folder can be opened, but not read
  std::fclose(file);
  if (error != 0) throw Failure(path + ": cannot read the password: " + std::strerror(error));
  // The loop stops at the line feed, so a line that ends in CR LF leaves its CR behind.
  if (password.ends_with('\r')) password.pop_back();
  // Reads that failed have thrown by now, so what is remembered came from a stream without errors.
  return known[path] = std::move(password);
}

std::optional<std::string> AskForPasswordOf(const std::string& path) {
  return AskForPassword("Password for " + path + ": ");
}

// An empty password or certificate path means that none was given, and the answer then names the
// option that is lacking.
const char* Explain(ParseStatus status, const pdf::Credentials& credentials) {
  switch (status) {
    case ParseStatus::NoHeader:
      return "not a PDF file";
    case ParseStatus::FormatError:
      return "damaged beyond repair";
    case ParseStatus::WrongPassword:
      return credentials.password.empty() ? "needs a password (--password-file)" : "wrong password";
    case ParseStatus::WrongCertificate:
      return credentials.certificate.path.empty()
                 ? "encrypted for certificates (--certificate)"
                 : "the certificate does not open it, or the certificate's password is wrong";
    case ParseStatus::UnknownEncryption:
      return "encrypted in an unknown way";
    case ParseStatus::NoFile:
    case ParseStatus::Success:
      break;
  }
  return "cannot be read";
}

}  // namespace

OpenedDocument::OpenedDocument(const std::string& path, const Arguments& arguments)
    : path_(path),
      file_(CreateFileStreamFromPath(path, base::OpenMode::Read)),
      parser_(std::make_unique<CJXQPDF_Parser>()) {
  if (!file_) throw CannotOpen(path, errno);

  pdf::Credentials& credentials = parser_->GetCredentials();
  credentials.certificate.path = arguments.Value("--certificate").value_or("");
  const bool has_certificate = !credentials.certificate.path.empty();
  // A reference into the parser's own credentials: what is assigned to it below, from the file or
  // the terminal, is there for the next StartParse. With a certificate the password is the one
  // that opens the certificate, not the document.
  std::string& password = has_certificate ? credentials.certificate.password : credentials.password;
  const std::optional<std::string> password_file = arguments.Value("--password-file");
  if (password_file) password = ReadPasswordFile(*password_file);

  ParseStatus status = parser_->StartParse(file_);
  const bool password_may_help =
      status == (has_certificate ? ParseStatus::WrongCertificate : ParseStatus::WrongPassword);
  // A certificate file that can't be read is reported here, before anyone is asked for its
  // password.
  if (password_may_help && has_certificate) FailIfUnreadable(credentials.certificate.path);
  if (password_may_help && !password_file) {
    // There is one question and one more attempt. Without an answer the first status stands and is
    // explained below.
    if (const std::optional<std::string> typed = AskForPasswordOf(path)) {
      password = *typed;
      status = parser_->StartParse(file_);
    }
  }
  if (status != ParseStatus::Success) throw Failure(path + ": " + Explain(status, credentials));
}

OpenedDocument::~OpenedDocument() = default;

CJXQPDF_Document& OpenedDocument::Document() const { return *parser_->GetDocument(); }

int OpenedDocument::IndexOf(std::string_view word, std::string_view what, int count) const {
  // Operands count from 1: with 5 pages "5" gives index 4, and "6" is a Failure.
  const int number = ParseCount(word, what);
  if (number <= count) return number - 1;
  throw Failure(path_ + ": no page " + std::to_string(number) + "; it has " + std::to_string(count));
}

int OpenedDocument::PageIndex(std::string_view operand) const {
  const int index = IndexOf(operand, "PAGE", Document().GetPageCount());
  FailIfLost(index);
  return index;
}

PageRange OpenedDocument::Pages(std::string_view operand) const {
  const PageRange pages = Pages(operand, Document().GetPageCount());
  // Only the two ends are looked up. Pages between them may still be lost, so who walks the range
  // has to reckon with that.
  FailIfLost(pages.first);
  FailIfLost(pages.last);
  return pages;
}

PageRange OpenedDocument::Pages(std::string_view operand, int count) const {
  // The search starts at the second character, so a dash in front stays part of PAGE. "3-7" gives
  // {2, 6}; "3" has no dash and gives {2, 2}.
  const size_t dash = operand.find('-', 1);
  const int first = IndexOf(operand.substr(0, dash), "PAGE", count);
  const int last = dash == operand.npos ? first : IndexOf(operand.substr(dash + 1), "LAST", count);
  if (last < first) throw Failure("LAST comes before PAGE");
  return {first, last};
}

void OpenedDocument::FailIfLost(int index) const {
  if (!Document().GetPage(index)) throw Failure(path_ + ": page " + std::to_string(index + 1) + " is lost");
}

void OpenedDocument::FailIfReplaced(const std::string& output) const {
  std::error_code missing;
  // Compares the files behind the paths, so another name for the same file counts too. If the
  // output does not exist yet, equivalent sets the error code and gives false, and nothing is
  // thrown.
  if (std::filesystem::equivalent(path_, output, missing) && !file_->IsAt(path_))
    throw Failure(output + ": not written, since another program has replaced it meanwhile");
}

void OpenedDocument::FailIfIncomplete(std::span<const int> incomplete_pages) const {
  constexpr size_t kMaxNumbers = 10;
  if (incomplete_pages.empty()) return;
  std::string message =
      path_ + (incomplete_pages.size() == 1 ? ": incomplete, since page" : ": incomplete, since pages");
  // With 12 pages the first ten are named, and " ..." stands for the other two.
  for (const int index : incomplete_pages.first(std::min(incomplete_pages.size(), kMaxNumbers)))
    message += ' ' + std::to_string(index + 1);
  if (incomplete_pages.size() > kMaxNumbers) message += " ...";
  throw Failure(message + (incomplete_pages.size() == 1 ? " asks" : " ask") + " for too much work or memory");
}

Failure CannotOpen(const std::string& path, int error) {
  return Failure(path + ": cannot be opened: " +
                 (error == ESPIPE ? "a pipe or device, not a file" : std::strerror(error)));
}

void FailIfUnreadable(const std::string& path) {
  if (access(path.c_str(), R_OK) != 0) throw CannotOpen(path, errno);
  // A folder passes the test for reading above, so it has to be refused on its own.
  if (std::filesystem::is_directory(path)) throw CannotOpen(path, EISDIR);
}

std::string ReadWholeFile(const std::string& path) {
  constexpr size_t kMaxBytes = size_t{1} << 28, kStep = size_t{1} << 20;
  FailIfUnreadable(path);
  std::ifstream file(path, std::ios::binary);
  std::string content;
  // Each round adds room for 1 MB and cuts it back to what was read. A short read sets the
  // stream's end and stops the loop: 1.5 MB take two rounds. The limit is tested ahead of a read,
  // so even an endless device is given up soon after 256 MB.
  while (file) {
    const size_t length = content.size();
    if (length > kMaxBytes) throw Failure(path + ": longer than " + std::to_string(kMaxBytes >> 20) + " MB");
    content.resize(length + kStep);
    file.read(content.data() + length, kStep);
    content.resize(length + static_cast<size_t>(file.gcount()));
  }
  return content;
}

// Unlike the constructor, this asks at once, without trying first whether a password is needed.
std::optional<std::string> ObtainPassword(const std::string& path, const Arguments& arguments) {
  if (const std::optional<std::string> file = arguments.Value("--password-file"))
    return ReadPasswordFile(*file);
  return AskForPasswordOf(path);
}

}  // namespace host
